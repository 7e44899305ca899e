#include "judge/impossible_few.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <map>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

#include "foundation/thresholds.h"
#include "foundation/undoable.h"
#include "judge/certain_contradiction.h"
#include "linked/certain_ties.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"
#include "linked/mobility.h"
#include "nodes/dimensions/d_node.h"

namespace {

using constraints = HXL3_impossible_few::constraints;

// Distances between points, round in a ring through their bodies, of which one is longer than all others
// together: then there is no place, and each takes part.
bool is_open_ring(const constraints& some) {
  std::unordered_map<const HXL3_g_node*, std::vector<const HXL3_g_node*>> ends_on;  // known geometry is one
  double longest = 0.0, sum = 0.0;
  const auto add = [&](double length) {
    longest = std::max(longest, length);
    sum += length;
  };
  for (HXL3_v_node* v : some) {
    const HXL3_d_node* d = v->as_d_node();
    double value = 0.0;
    if (!d || d->variable_link || !(d->is_dimension(HXL3_COINCIDENT) || d->is_dimension(HXL3_DISTANCE)))
      return false;
    d->stated_value(value);
    add(std::abs(value));
    for (HXL3_g_node* end : {d->given_g_node_1(), d->given_g_node_2()}) {
      if (end->type != HXL3_g_node_type::point) return false;
      ends_on[HXL3_free_body_of(*end)].push_back(end);
    }
  }
  for (const auto& [body, ends] : ends_on) {
    if (ends.size() != 2) return false;
    add(length(ends[1]->geometry->position() - ends[0]->geometry->position()));
  }
  const double rounding = 10.0 * HXL3_linear_resolution() * static_cast<double>(some.size());
  return longest > sum - longest + rounding;
}

struct gap {
  double size;
  bool is_from_centres;  // and not from where the two are nearest
};

// How far its ends are apart, if it says that.
std::optional<gap> asked_gap(const HXL3_d_node& d) {
  const HXL3_dimension_data* data = d.dimension_data();
  if (!data || d.variable_link || data->keeps_places || data->has_parameter_nodes) return {};
  if (d.is_dimension(HXL3_TANGENT) || d.is_dimension(HXL3_COINCIDENT)) return gap{0.0, false};
  const HXL3_geometry &first = *d.given_g_node_1()->geometry, &second = *d.given_g_node_2()->geometry;
  const auto all_count_from = [&](HXL3_help_points place) {
    const auto counts = [&](const HXL3_geometry& g) {
      return !g.has_radius() || data->help_status(g) == place;
    };
    return counts(first) && counts(second);
  };
  const bool is_from_rims = all_count_from(HXL3_DIM_TO_BOUNDARY);
  double value = 0.0;
  // On an asked side it may end elsewhere.
  if (!d.is_dimension(HXL3_DISTANCE) || data->surface_orientation() || data->half_space(first) ||
      data->half_space(second) || !(is_from_rims || all_count_from(HXL3_DIM_TO_CENTRE)) ||
      !d.stated_value(value))
    return {};
  return gap{std::abs(value), !is_from_rims};
}

// Between the same two, which is known without a search. None when there aren't any.
constraints find_two_gaps(const constraints& some) {
  std::map<std::tuple<HXL3_g_node*, HXL3_g_node*, bool>, std::pair<HXL3_v_node*, double>> gaps;
  for (HXL3_v_node* v : some) {
    const HXL3_d_node* d = v->as_d_node();
    const std::optional<gap> asked = d ? asked_gap(*d) : std::nullopt;
    if (!asked) continue;
    const auto [end1, end2] = std::minmax({d->given_g_node_1(), d->given_g_node_2()});
    const auto [first, first_size] =
        gaps.try_emplace({end1, end2, asked->is_from_centres}, v, asked->size).first->second;
    if (!HXL3_equal_lengths(first_size, asked->size)) return {first, v};
  }
  return {};
}

// Of all, what doesn't hold beside some and joins the fewest others. Of these, rather the plane in which most
// lie than where one of them is. Null when there is none.
HXL3_v_node* find_unmet_beside(const constraints& some, const constraints& all) {
  const std::unordered_set<HXL3_basic_g_node*> nodes = HXL3_nodes_at(some);
  std::unordered_map<const HXL3_g_node*, std::ptrdiff_t> uses;
  for (HXL3_v_node* v : all)
    if (const HXL3_d_node* d = v->as_d_node())
      for (const HXL3_g_node* end : {d->given_g_node_1(), d->given_g_node_2()}) ++uses[end];
  HXL3_v_node* found = nullptr;
  std::pair fewest(std::numeric_limits<std::ptrdiff_t>::max(), std::ptrdiff_t(0));
  for (HXL3_v_node* v : all) {
    if (std::ranges::find(some, v) != some.end()) continue;
    const std::vector<HXL3_basic_g_node*> joined = HXL3_nodes_at(*v);
    const auto others = std::ranges::count_if(joined, [&](auto* node) { return !nodes.contains(node); });
    const HXL3_d_node* d = v->as_d_node();
    const std::pair now(others, d ? -std::min(uses[d->given_g_node_1()], uses[d->given_g_node_2()]) : 0);
    if (now >= fewest || HXL3_does_hold(v)) continue;
    found = v;
    fewest = now;
  }
  return found;
}

HXL3_linked_bodies joined_by(const constraints& some, const HXL3_linked_nodes& linked) {
  return linked.with_only(linked.with_dependences(some)).with_numbers();
}

// Those that pull against each other where all get stuck.
constraints find_pulling(const constraints& some, const HXL3_linked_nodes& linked) {
  constraints pulling = HXL3_mobility(linked.with_only(linked.with_dependences(some))).find_contradicting();
  std::erase_if(pulling, [](HXL3_v_node* v) { return v->as_d_node() && v->as_d_node()->is_dependence(); });
  return pulling.empty() ? some : pulling;
}

}  // namespace

bool HXL3_impossible_few::can_never_hold(const constraints& some, const HXL3_linked_nodes& linked) {
  return is_open_ring(some) || !find_two_gaps(some).empty() ||
         (some.size() <= most && HXL3_certainly_contradict(joined_by(some, linked)));
}

bool HXL3_impossible_few::have_place(const constraints& some, const HXL3_linked_nodes& linked,
                                     HXL3_look descents) {
  {  // All that held as it was drawn has a place there.
    const HXL3_phase_scope as_drawn(0);
    if (std::ranges::all_of(some, HXL3_does_hold)) return true;
  }
  const HXL3_linked_bodies few = joined_by(some, linked);
  const HXL3_kept_places here(few);
  HXL3_kept_sides sides;
  for (HXL3_d_node* d : few.constraints) sides.keep(*d);
  const bool is_found = find_place(some, linked, descents);
  here.put_back();
  sides.restore();
  return is_found;
}

bool HXL3_impossible_few::find_place(const constraints& some, const HXL3_linked_nodes& linked,
                                     HXL3_look descents) {
  if (can_never_hold(some, linked)) return false;
  const HXL3_linked_bodies few = joined_by(some, linked);
  if (descents == HXL3_look::first) return HXL3_find_joint_place(few, descents);

  std::pair proof(std::set(some.begin(), some.end()), std::set(few.bodies.begin(), few.bodies.end()));
  if (proven_.contains(proof)) return false;
  const HXL3_kept_places here(few);
  HXL3_kept_sides sides;
  for (HXL3_d_node* d : few.constraints) sides.keep(*d);
  bool is_found = HXL3_find_joint_place(few, descents);
  if (is_found && std::ranges::any_of(few.constraints, HXL3_has_turned_over)) {
    here.put_back();
    sides.restore();
    is_found = false;
  }
  // What the graph has made for itself comes and goes.
  if (!is_found && std::ranges::none_of(some, &HXL3_v_node::is_internal)) proven_.insert(std::move(proof));
  return is_found;
}

HXL3_impossible_few::constraints HXL3_impossible_few::find_known(HXL3_v_node& unmet,
                                                                 const HXL3_linked_nodes& linked) {
  if (constraints two = find_two_gaps(linked.constraints); !two.empty()) return two;
  const std::vector<HXL3_d_node*> found = HXL3_find_certain_contradiction(linked.with_numbers(), unmet);
  return {found.begin(), found.end()};
}

namespace {

// All hold where the smaller sets have led. A search from the start mostly finds a nearer place.
void stay_near(const HXL3_linked_nodes& linked, const HXL3_kept_places& start) {
  const HXL3_linked_bodies all = linked.with_numbers();
  const HXL3_kept_places found(all);
  start.put_back();
  if (!HXL3_find_joint_place(all, HXL3_look::all)) found.put_back();
}

}  // namespace

bool HXL3_impossible_few::find(constraints& few, const HXL3_linked_nodes& linked, bool may_move) {
  const HXL3_kept_places start(linked.with_numbers());
  constexpr std::size_t some_more = 12;  // constraints: among more, it takes long, and finds little more
  HXL3_look descents = HXL3_look::first;
  while (few.size() <= most) {
    if (find_place(few, linked, descents)) {
      HXL3_v_node* more = find_unmet_beside(few, linked.constraints);
      if (!more) {
        may_move ? stay_near(linked, start) : start.put_back();
        return false;
      }
      few.push_back(more);  // which may hold close to there
    } else if (can_never_hold(few, linked)) {
      HXL3_leave_out_innocent(few, [&](const constraints& others) { return can_never_hold(others, linked); });
      break;
    } else {
      // What was added on the way there may not be needed. Mostly those that pull are enough.
      constraints pulling = find_pulling(few, linked);
      if (pulling.size() < few.size() && !have_place(pulling, linked, descents)) few.swap(pulling);
      if (descents != HXL3_look::first) break;
      HXL3_leave_out_innocent(
          few, [&](const constraints& others) { return !have_place(others, linked, HXL3_look::first); });
      if (few.size() > some_more) break;
      descents = HXL3_look::all;
    }
  }
  start.put_back();
  return true;
}

bool HXL3_impossible_few::find_many(constraints& some, const HXL3_linked_nodes& linked) {
  constexpr int most_looks = 10;
  const HXL3_kept_places start(linked.with_numbers());
  const auto have_found_place = [&] {
    return find_place(some, linked, HXL3_look::first) ||
           (linked.constraints.size() <= HXL3_many_for_a_search && find_place(some, linked, HXL3_look::all));
  };
  for (int i = 0; i < most_looks && have_found_place(); ++i) {
    const std::size_t before = some.size();
    std::ranges::copy_if(linked.constraints, std::back_inserter(some), std::not_fn(HXL3_does_hold));
    if (some.size() == before) return false;
  }
  start.put_back();
  return true;
}
