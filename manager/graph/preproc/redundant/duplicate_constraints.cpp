/*
 * Makes pending the constraints that repeat another one between the same two nodes. Each list is
 * filtered to candidates, sorted by a key that begins with the pair of nodes, and cut into runs
 * with equal pairs. In a run, each constraint is compared with those already kept, so the sort
 * order decides which one stays, and the comparison isn't symmetric: it counts on that order.
 */
#include <algorithm>
#include <array>
#include <span>
#include <tuple>
#include <vector>

#include "foundation/timer.h"
#include "foundation/tolerance.h"
#include "graph/preproc/preproc.h"
#include "nodes/dimensions/d_node.h"

namespace {

using ends = std::pair<std::int32_t, std::int32_t>;

// The smaller number comes first, so that constraints from 3 to 7 and from 7 to 3 fall into one
// run.
ends ends_of(const HXL3_d_node& d) { return std::minmax({d.g_node_1()->number, d.g_node_2()->number}); }

// What says most comes first, so that it stays.
int rank_of(std::int32_t type) {
  constexpr std::array order{HXL3_COINCIDENT + 0, HXL3_CONCENTRIC + 0, HXL3_PARALLEL + 0,
                             HXL3_PERPENDICULAR + 0, HXL3_TANGENT + 0};
  return static_cast<int>(std::ranges::find(order, type) - order.begin());
}

using sort_key = std::tuple<ends, int, int, bool>;

sort_key key_of(const HXL3_d_node& d) {
  // Negated, so that a larger alignment comes first: a tangent with 1 is kept before one with 0,
  // which is then dropped against it. In the other order both would stay. On a tie, false sorts
  // first, which favours constraints between fixed or set geometry.
  return {ends_of(d), rank_of(d.dimension_type()), -d.dimension_data()->alignment(),
          !d.is_between_fixed_or_set()};
}

// A rigid distance or angle is a rule like the constraints without a value.
bool is_candidate(const HXL3_d_node& d) {
  const bool is_rule = d.is_logical() || (d.has_value() && d.is_rigid() && !d.variable_link);
  return !d.is_set_aside() && !d.ends_not_open() && is_rule && !d.is_star() && !d.is_symmetry();
}

// One end of two constraints that hang on the same node there, and may have been made on other geometry.
struct common_end {
  const HXL3_d_node &first, &second;
  const HXL3_g_node &of_first, &of_second;

  bool is_identical() const { return of_first.is_identical(of_second); }
  bool is_same() const {
    return is_identical() || (HXL3_g_node::same_centre(of_first, of_second) &&
                              first.can_solve_end(of_first) && second.can_solve_end(of_second));
  }
  // A curve or surface can be touched at several places.
  bool is_at_one_place() const {
    if (of_first.n_parameters() == 0) return true;
    const HXL3_dimension_data &a = *first.dimension_data(), &b = *second.dimension_data();
    // Unless both have a help point here, nothing tells the places apart, and they count as one.
    if (!a.has_help_point_for(*of_first.geometry) || !b.has_help_point_for(*of_second.geometry)) return true;
    return coincident(a.help_point_position(*of_first.geometry), b.help_point_position(*of_second.geometry));
  }
};

bool ask_for_one_value(const HXL3_d_node& kept, const HXL3_d_node& other) {
  double value = 0.0, other_value = 0.0;
  if (!kept.known_value(&value) || !other.known_value(&other_value)) return false;
  if (kept.angle_axis() != other.angle_axis() || kept.half_space_code() != other.half_space_code())
    return false;
  return kept.is_dimension(HXL3_ANGLE) ? HXL3_equal_angles(value, other_value)
                                       : HXL3_equal_lengths(value, other_value);
}

bool say_the_same(const HXL3_d_node& kept, const HXL3_d_node& other) {
  const auto either = [&](std::int32_t type) { return kept.is_dimension(type) || other.is_dimension(type); };
  const bool have_one_type = kept.dimension_type() == other.dimension_type();
  // For perpendiculars the type decides alone; senses, places and the given geometry aren't
  // compared.
  if (either(HXL3_PERPENDICULAR)) return have_one_type;

  // If the kept one runs from 3 to 7 and the other from 7 to 3, the other's given ends are swapped
  // to match.
  const bool is_crossed = kept.g_node_1() != other.g_node_1();
  const HXL3_g_node &other1 = *other.given_g_node_1(), &other2 = *other.given_g_node_2();
  const common_end end1{kept, other, *kept.given_g_node_1(), is_crossed ? other2 : other1};
  const common_end end2{kept, other, *kept.given_g_node_2(), is_crossed ? other1 : other2};
  if (!end1.is_at_one_place() || !end2.is_at_one_place()) return false;

  const HXL3_alignment kept_sense = kept.dimension_data()->alignment(),
                       other_sense = other.dimension_data()->alignment();
  // A shared centre isn't enough here, both ends must be identical. A sense of 0 in the other adds
  // nothing to the kept one.
  if (either(HXL3_TANGENT))
    return have_one_type && end1.is_identical() && end2.is_identical() &&
           (!other_sense || other_sense == kept_sense);
  if (kept.is_coincident() && other.is_coincident() && kept_sense != other_sense) return false;
  if (kept.is_concentric() || other.is_concentric()) return kept.is_concentric() && other.is_concentric();
  return have_one_type && end1.is_same() && end2.is_same() &&
         (!kept.has_value() || (kept_sense == other_sense && ask_for_one_value(kept, other)));
}

struct candidate {
  sort_key key;
  HXL3_d_node* d;
};

void reduce(std::span<const candidate> between_two_nodes) {
  std::vector<HXL3_d_node*> kept;
  for (const auto& [key, d] : between_two_nodes) {
    // Compared with all that are kept, not just the last: of distances 5, 8 and 5, the third
    // repeats the first.
    if (std::ranges::any_of(kept, [&](const HXL3_d_node* k) { return say_the_same(*k, *d); }))
      d->make_pending();
    else
      kept.push_back(d);
  }
}

void reduce_list(const HXL3_typed_list<HXL3_d_node>& list) {
  std::vector<candidate> candidates;
  for (HXL3_d_node& d : list)
    if (is_candidate(d)) candidates.push_back({key_of(d), &d});
  // Stable, so that of equal keys the earlier in the list stays.
  std::ranges::stable_sort(candidates, {}, &candidate::key);
  const auto have_other_ends = [](const candidate& a, const candidate& b) {
    return std::get<ends>(a.key) != std::get<ends>(b.key);
  };
  for (auto first = candidates.begin(); first != candidates.end();) {
    // Finds the last candidate of the run, hence the step beyond it: for pairs A, A, B it stops at
    // the second A. Without a change of pair, the run reaches the end.
    auto last = std::ranges::adjacent_find(first, candidates.end(), have_other_ends);
    if (last != candidates.end()) ++last;
    reduce({first, last});
    first = last;
  }
}

}  // namespace

void HXL3_preproc::make_multiple_constraints_redundant() {
  const HXL3_timer timer("HXL3_preproc::make_multiple_constraints_redundant");
  if (!node_lists.seen.has_rule()) return;
  // Each list is reduced by itself, so a constraint isn't dropped for its like in the other list.
  reduce_list(node_lists.d_nodes);
  reduce_list(node_lists.extra_d_nodes);
}
