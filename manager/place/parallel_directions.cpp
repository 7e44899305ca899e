#include "place/parallel_directions.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/body_axes.h"
#include "nodes/dimensions/d_node.h"
#include "place/turned_over.h"
#include "preproc/feature_relations.h"
#include "preproc/offset_network.h"
#include "preproc/parallel_registry.h"

namespace {

using tie = HXL3_feature_relation;
using line_places = std::vector<HXL3_offset_network::position>;

// A body whose place becomes known along one direction after the other. It rotates about its origin.
class moved_body {
 public:
  void start_from(const HXL3_vec_3d& origin, HXL3_g_node* node) {
    origin_ = origin;
    node_ = node;
  }
  void fix() { known_ = {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()}; }

  const HXL3_vec_3d& origin() const { return origin_; }
  std::size_t known_count() const { return known_.size(); }
  bool is_turned() const { return known_.size() > 1; }
  HXL3_dir_3d now(const HXL3_dir_3d& drawn) const { return HXL3_rotate_direction(turn_, drawn); }
  HXL3_vec_3d place_of(const HXL3_vec_3d& drawn) const { return origin_ + shift_ + turn_ * drawn; }

  // Rotates a direction of the body to another one, and translates the body along that. Known directions
  // stay.
  void align(const HXL3_dir_3d& drawn, const HXL3_dir_3d& to, double further) {
    const auto beside = [this](const HXL3_dir_3d& each) {
      return unit(each - dot(each, known_.front()) * known_.front());
    };
    if (known_.empty()) turn_ = HXL3_shortest_rotation(*node_, drawn, to);
    if (known_.size() == 1)
      turn_ = HXL3_rotation_between(beside(now(drawn)), beside(to), &known_.front()) * turn_;
    HXL3_vec_3d open = to;
    for (const HXL3_dir_3d& each : known_) open = open - dot(open, each) * each;
    if (length(open) < HXL3_nearly_parallel) return;
    shift_ = shift_ + further / dot(open, open) * open;
    known_.push_back(unit(open));
  }
  HXL3_transform_3d motion() const {
    HXL3_transform_3d motion{turn_, {}};
    motion.place_point(origin_, origin_ + shift_);
    return motion;
  }

 private:
  HXL3_g_node* node_ = nullptr;  // none for known geometry
  HXL3_vec_3d origin_, shift_;
  HXL3_rotation turn_;
  std::vector<HXL3_dir_3d> known_;  // an orthonormal basis of the directions along which its place is known
};

// As numbered by the ties. Body 0 is all known geometry, which doesn't move.
std::vector<moved_body> bodies_at(const std::vector<tie>& ties, const HXL3_linked_bodies& linked) {
  std::vector<moved_body> bodies(linked.bodies.size() + 1);
  for (const tie& each : ties)
    for (const tie::end& end : each.ends)
      bodies[end.body].start_from(end.origin, end.body > 0 ? linked.bodies[end.body - 1] : nullptr);
  bodies.front().fix();
  return bodies;
}

// With the origin of each body in its middle. The shortest motion of an origin elsewhere may be a long one of
// the body.
std::vector<tie> with_origins_in_middles(std::vector<tie> ties, const HXL3_linked_bodies& linked) {
  std::vector<HXL3_vec_3d> middles;
  for (const HXL3_g_node* body : linked.bodies) middles.push_back(body->centroid());
  for (tie& each : ties)
    for (tie::end& end : each.ends) {
      if (end.body == 0) continue;
      const HXL3_vec_3d& middle = middles[end.body - 1];
      end.at += end.origin - middle;
      end.origin = middle;
    }
  return ties;
}

// The total motion of free bodies relative to one of them, whichever makes it least.
double relative_motion(const std::vector<HXL3_transform_3d>& motions, const HXL3_linked_bodies& linked) {
  const double size = linked.size();
  double least = std::numeric_limits<double>::infinity();
  for (const HXL3_transform_3d& standing : motions) {
    const HXL3_transform_3d back = standing.inverse();
    double total = 0.0;
    for (std::size_t i = 0; i < motions.size(); ++i)
      total += HXL3_motion_length(back * motions[i], *linked.bodies[i], size);
    least = std::min(least, total);
  }
  return least;
}

// A depth-first search with backtracking: the choices are places along one shared direction after the other.
// It begins with the nearest places, and allows more and more exceptions from these (the limited discrepancy
// search of Harvey and Ginsberg 1995).
class directions_search {
 public:
  directions_search(const std::vector<tie>& ties, const std::vector<HXL3_parallel_class>& directions)
      : ties_(ties), directions_(directions) {}

  bool is_feasible() const {
    return std::ranges::all_of(
        directions_, [this](const auto& each) { return HXL3_offset_network(ties_, each).is_feasible(); });
  }
  bool run(std::vector<moved_body>& bodies) {
    for (const tie& each : ties_) parts_.push_back(HXL3_find_gap_components(each, ties_, directions_));
    // A row of blocks with some reversed ones needs one exception. From 1 to 40, random models have the same
    // solutions.
    constexpr int most_exceptions = 4;
    // Choices that are undone: a few in any case, and more where there are few ties, so that each takes
    // little time.
    constexpr int least_tries = 20, most_tries_by_ties = 4000;
    tries_left_ = least_tries + most_tries_by_ties / static_cast<int>(ties_.size());
    for (int exceptions = 0; tries_left_ > 0 && exceptions <= most_exceptions; ++exceptions)
      if (place(bodies, exceptions)) return true;
    return false;
  }

 private:
  struct choice {
    const HXL3_parallel_class& shared;
    HXL3_dir_3d along;  // the shared direction where the bodies are now
    line_places before;
    std::vector<moved_body> bodies_before;
    HXL3_offset_network places;
  };

  bool place(std::vector<moved_body>& bodies, int exceptions) {
    std::vector<choice> choices;
    while (choices.size() < directions_.size()) {
      if (std::optional<choice> next = find_choice(directions_[choices.size()], bodies)) {
        next->places.begin_search(choices.empty() ? exceptions : choices.back().places.exceptions_left());
        choices.push_back(std::move(*next));
      } else if (!backtrack(choices, bodies)) {
        return false;
      }
      while (!take_next(choices.back(), bodies)) {
        choices.pop_back();
        if (!backtrack(choices, bodies)) return false;
      }
    }
    return true;
  }
  std::optional<choice> find_choice(const HXL3_parallel_class& shared,
                                    const std::vector<moved_body>& bodies) const {
    const auto known = [&bodies](const auto& each) { return bodies[each.body].known_count(); };
    const auto& first = *std::ranges::max_element(shared.places(), {}, known);
    const HXL3_dir_3d along = bodies[first.body].now(first.along);
    std::vector<tie> left;
    if (!find_rest(left, bodies, shared)) return {};
    line_places before;
    std::vector<moved_body> bodies_before;
    for (const auto& [number, drawn] : shared.places()) {
      const moved_body& body = bodies[number];
      const bool is_opposite = dot(body.now(drawn), along) < -HXL3_angular_resolution();
      before.push_back({is_opposite ? -1.0 : 1.0, dot(body.origin(), along), body.is_turned()});
      bodies_before.push_back(body);
    }
    return choice{shared, along, before, std::move(bodies_before),
                  HXL3_offset_network(left, shared, {}, before)};
  }
  static bool take_next(choice& last, std::vector<moved_body>& bodies) {
    const std::optional<line_places> found = last.places.find_next();
    if (!found) return false;
    for (std::size_t i = 0; i < found->size(); ++i) {
      const auto& [body, drawn] = last.shared.places()[i];
      const auto& [sense, offset, is_sense_known] = (*found)[i];
      if (body != 0)
        bodies[body].align(drawn, sense > 0.0 ? last.along : -last.along,
                           sense * (offset - last.before[i].offset));
    }
    return true;
  }
  // Undoes the last choice. Returns false if there is none, or after too many tries.
  bool backtrack(const std::vector<choice>& choices, std::vector<moved_body>& bodies) {
    if (choices.empty()) return false;
    for (std::size_t i = 0; i < choices.back().bodies_before.size(); ++i)
      bodies[choices.back().shared.places()[i].body] = choices.back().bodies_before[i];
    return --tries_left_ > 0;
  }

  // A distance between points or axes has a component along each direction. Those along earlier directions
  // bound the component along this one. Returns false if none is possible.
  bool find_rest(std::vector<tie>& left, const std::vector<moved_body>& bodies,
                 const HXL3_parallel_class& shared) const {
    for (std::size_t i = 0; i < ties_.size(); ++i) {
      if (!HXL3_has_gap_along(ties_[i], shared)) continue;
      left.push_back(ties_[i]);
      std::vector<HXL3_gap_component> parts = parts_[i];
      const auto here = std::ranges::find(parts, &shared, &HXL3_gap_component::along);
      if (here == parts.end()) continue;
      for (HXL3_gap_component& each : parts)
        if (each.along < &shared) each.ranges = {apart_along(*each.along, ties_[i], bodies)};
      left.back().left = HXL3_find_rest_for(*here, parts, *ties_[i].gap);
      if (left.back().left.empty()) return false;
    }
    return true;
  }
  // As a range, since places are rounded.
  static std::pair<double, double> apart_along(const HXL3_parallel_class& shared, const tie& of,
                                               const std::vector<moved_body>& bodies) {
    const auto at = [&](const tie::end& end) { return bodies[end.body].place_of(end.at); };
    const int body = of.ends[0].body;
    const double apart = std::abs(dot(at(of.ends[0]) - at(of.ends[1]), bodies[body].now(*shared.on(body))));
    return {apart - HXL3_near_length(apart), apart + HXL3_near_length(apart)};
  }

  const std::vector<tie>& ties_;
  const std::vector<HXL3_parallel_class>& directions_;
  std::vector<std::vector<HXL3_gap_component>> parts_;  // of the gap of each tie
  int tries_left_ = 0;
};

}  // namespace

HXL3_directions_end HXL3_solve_parallel_directions(const HXL3_linked_bodies& linked, bool may_flip_planes) {
  const std::vector<tie> ties = HXL3_find_lasting_ties(linked, may_flip_planes);
  HXL3_parallel_registry directions;
  if (!directions.find(ties)) return HXL3_directions_end::infeasible;
  if (directions.all().empty()) return HXL3_directions_end::unknown;
  if (!directions_search(ties, directions.all()).is_feasible()) return HXL3_directions_end::infeasible;
  // The search moves bodies as a whole, also those that have to rotate about a fixed member.
  if (std::ranges::any_of(linked.bodies, HXL3_has_fixed_member)) return HXL3_directions_end::unknown;

  // The nearest places along one direction after the other needn't be the nearest in all. Free bodies take
  // the better one of two origins.
  std::vector<std::vector<tie>> starts{ties};
  const bool are_free = std::ranges::none_of(ties, [](const tie& each) { return each.end_on(0) != nullptr; });
  if (are_free && linked.bodies.size() <= HXL3_few) starts.push_back(with_origins_in_middles(ties, linked));
  double least = std::numeric_limits<double>::infinity();
  std::vector<HXL3_transform_3d> nearest;
  for (const std::vector<tie>& start : starts) {
    std::vector<moved_body> bodies = bodies_at(start, linked);
    if (!directions_search(start, directions.all()).run(bodies)) continue;
    std::vector<HXL3_transform_3d> motions;
    for (std::size_t i = 0; i < linked.bodies.size(); ++i) motions.push_back(bodies[i + 1].motion());
    const double total = starts.size() > 1 ? relative_motion(motions, linked) : 0.0;
    if (total < (1.0 - HXL3_negligible) * least) least = total, nearest = std::move(motions);
  }
  if (nearest.empty()) return HXL3_directions_end::unknown;
  for (std::size_t i = 0; i < linked.bodies.size(); ++i)
    linked.bodies[i]->geometry->apply_current(nearest[i]);
  return HXL3_directions_end::solved;
}
