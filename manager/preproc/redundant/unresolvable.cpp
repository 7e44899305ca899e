#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>
#include <vector>

#include "foundation/mark.h"
#include "foundation/timer.h"
#include "foundation/tolerance.h"
#include "model/relations.h"
#include "nodes/each_node.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"
#include "preproc/preproc.h"

// Constraints may hold two geometries apart that others tie together. What takes part in such a contradiction
// is over-defined: the chain of ties from one to the other, or from both to fixed geometry.

namespace {

bool is_fixed(const HXL3_g_node& node) { return node.level() == HXL3_level::fixed; }

enum class tie { centre, direction };

struct step {
  HXL3_g_node* node;
  std::size_t previous;
};

// From a node to the nearest one that is wanted; empty when there is none.
template <typename Wanted>
std::vector<HXL3_g_node*> find_chain(HXL3_g_node& from, tie kind, Wanted is_wanted) {
  const HXL3_mark mark;
  std::vector<step> reached{{&from, 0}};
  from.set_mark(mark);
  std::size_t here = 0;
  while (here < reached.size() && !is_wanted(*reached[here].node)) {
    for (const HXL3_h_node& half : HXL3_open_h_nodes(*reached[here].node)) {
      HXL3_g_node& far = *half.partner()->owner();
      const HXL3_d_node& d = half.d_node();
      const bool is_tied = kind == tie::centre ? d.makes_identical() : d.is_dimension(HXL3_PARALLEL);
      if (!is_tied || far.is_marked(mark)) continue;
      far.set_mark(mark);
      reached.push_back({&far, here});
    }
    ++here;
  }
  for (const step& each : reached) each.node->clear_mark(mark);

  std::vector<HXL3_g_node*> chain;
  if (here == reached.size()) return chain;
  for (; here != 0; here = reached[here].previous) chain.push_back(reached[here].node);
  chain.push_back(&from);
  return chain;
}

void mark_contradiction(HXL3_g_node& a, HXL3_g_node& b, tie kind) {
  std::vector<HXL3_g_node*> involved =
      find_chain(a, kind, [&](const HXL3_g_node& node) { return &node == &b; });
  if (involved.empty()) {
    const std::vector<HXL3_g_node*> from_a = find_chain(a, kind, is_fixed),
                                    from_b = find_chain(b, kind, is_fixed);
    involved = {&a, &b};
    if (!from_a.empty() && !from_b.empty())
      for (const auto* chain : {&from_a, &from_b})
        involved.insert(involved.end(), chain->begin(), chain->end());
  }
  for (HXL3_g_node* node : involved) node->solve_state = HXL3_solve_state::over_defined;
}

struct separation {
  bool of_centres = false;
  bool of_directions = false;
};

separation separation_by(const HXL3_d_node& d) {
  if (d.implies_perpendicular()) return {true, true};
  double value = 0.0;
  if (d.is_angle_like()) {
    // Half a turn leaves them parallel.
    const bool turns =
        !d.is_dimension(HXL3_PARALLEL) && d.stated_value(value) && !HXL3_is_zero_angle(std::sin(value));
    return {turns, turns};
  }
  const bool separates =
      d.is_dimension(HXL3_DISTANCE) && d.stated_value(value) && !HXL3_is_zero_length(value);
  // Boundaries can be apart where centres aren't.
  return {separates && !d.depends_on(*d.given_g_node_1()) && !d.depends_on(*d.given_g_node_2()), false};
}

void mark_separated(const HXL3_d_node& d) {
  HXL3_g_node &a = *d.g_node_1(), &b = *d.g_node_2();
  const bool are_centres_tied = HXL3_g_node::same_centre(a, b), are_parallel = a.is_parallel(b);
  if (!are_centres_tied && !are_parallel) return;
  const separation found = separation_by(d);
  if (are_centres_tied && found.of_centres) mark_contradiction(a, b, tie::centre);
  if (are_parallel && found.of_directions) mark_contradiction(a, b, tie::direction);
}

// The distance or the sine of the angle that a constraint asks for between two centres or axes.
std::optional<double> asked_size(const HXL3_d_node& d) {
  double value = 0.0;
  const bool is_angle = d.is_dimension(HXL3_ANGLE);
  if (!is_angle && !d.is_dimension(HXL3_DISTANCE)) return std::nullopt;
  for (const HXL3_g_node* end : d.ends())
    if (end->n_parameters() > 0 || (!is_angle && d.depends_on(*end))) return std::nullopt;
  if (!d.stated_value(value)) return std::nullopt;
  return std::abs(is_angle ? std::sin(value) : value);
}

// Two values can't both hold between the same two.
bool has_second_value(const HXL3_d_node& d) {
  const auto [few, many] = std::minmax({d.g_node_1(), d.g_node_2()}, [](const auto* a, const auto* b) {
    return a->h_count < b->h_count;  // a datum plane may have thousands
  });
  for (const HXL3_h_node& half : HXL3_open_h_nodes(*few)) {
    const HXL3_d_node& other = half.d_node();
    if (&other == &d || half.partner()->owner() != many || other.variable_link ||
        other.dimension_type() != d.dimension_type())
      continue;
    const std::optional<double> asked = asked_size(d), also_asked = asked_size(other);
    if (asked && also_asked && !HXL3_is_zero_length(*asked - *also_asked)) return true;
  }
  return false;
}

// Members that constraints outside of a rigid set tie together, though the set holds them apart.
template <typename Related, typename Fits>
void mark_in_set(const HXL3_set_g_node& set, tie kind, Related class_of, Fits fit) {
  std::unordered_map<const void*, HXL3_g_node*> first_members;
  for (const HXL3_si_node& entry : set.member_list) {
    HXL3_g_node& member = entry.member;
    const void* related = entry.loose ? nullptr : class_of(member);
    if (!related) continue;
    HXL3_g_node& first = *first_members.try_emplace(related, &member).first->second;
    if (!fit(*first.geometry, *member.geometry)) mark_contradiction(first, member, kind);
  }
}

void mark_in_set(const HXL3_set_g_node& set) {
  mark_in_set(
      set, tie::centre, [](const HXL3_g_node& node) { return node.same_centre_class_record(); },
      [](const HXL3_geometry& a, const HXL3_geometry& b) { return HXL3_lies_on(a, true, b, true); });
  mark_in_set(
      set, tie::direction, [](const HXL3_g_node& node) { return node.parallel_class_record(); },
      HXL3_directions_parallel);
}

}  // namespace

void HXL3_preproc::mark_unresolvable() {
  const HXL3_timer timer("HXL3_preproc::mark_unresolvable");
  std::vector<HXL3_d_node*> contradicting;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (d.between_known || d.is_set_aside() || d.variable_link) continue;
    mark_separated(d);
    if (has_second_value(d)) contradicting.push_back(&d);
  }
  // Without them, the rest can be solved.
  for (HXL3_d_node* d : contradicting) d->set_aside(HXL3_solve_state::over_defined);
  for (const HXL3_set_g_node& set : HXL3_sets_of(node_lists.unknown_g_nodes))
    if (!is_fixed(set)) mark_in_set(set);
}
