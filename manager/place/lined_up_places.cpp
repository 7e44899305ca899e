/*
 * Turns and shifts linked bodies until their shared directions are parallel and the distances
 * along them fit. Ties and shared directions are read first, then one direction after the other is
 * settled by backtracking: a choice moves working copies of the bodies, and is taken back when it
 * leaves no place further on. Among these copies, index 0 stands for what is known, and linked
 * body i is at i + 1. Geometry changes at the very end, so a search that gives up leaves the model
 * as it was.
 */
#include "place/lined_up_places.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "place/turned_over.h"
#include "preproc/certain_ties.h"
#include "preproc/line_up.h"
#include "preproc/shared_directions.h"

namespace {

using tie = HXL3_certain_tie;
using line_places = std::vector<HXL3_line_up::wish>;

// A body on its way into line.
class moved_body {
 public:
  void start_from(const HXL3_vec_3d& origin) { origin_ = origin; }
  void hold() { told_ = {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()}; }

  const HXL3_vec_3d& origin() const { return origin_; }
  std::size_t told_count() const { return told_.size(); }
  // A first direction still lets the body spin about it; a second one, square to it, fixes the
  // rotation.
  bool is_turned() const { return told_.size() > 1; }
  HXL3_dir_3d now(const HXL3_dir_3d& drawn) const { return HXL3_rotate_direction(turn_, drawn); }
  HXL3_vec_3d place_of(const HXL3_vec_3d& drawn) const { return origin_ + shift_ + turn_ * drawn; }

  // This way, with its origin so much further there; what was told before stays.
  void go_into_line(const HXL3_dir_3d& drawn, const HXL3_dir_3d& to, double further) {
    // A turn between two parts that are square to the first told direction has that direction as
    // its axis, so it stays in line.
    const auto beside = [this](const HXL3_dir_3d& each) {
      return unit(each - dot(each, told_.front()) * told_.front());
    };
    // The first direction turns the body freely, the second about the first, later ones not at
    // all. New turns are multiplied from the left, as they apply to the body as it is turned by
    // now.
    if (told_.empty()) turn_ = HXL3_rotation_between(now(drawn), to) * turn_;
    if (told_.size() == 1)
      turn_ = HXL3_rotation_between(beside(now(drawn)), beside(to), &told_.front()) * turn_;
    // A shift along what is square to all told directions keeps the places along those.
    HXL3_vec_3d open = to;
    for (const HXL3_dir_3d& each : told_) open = open - dot(open, each) * each;
    // The told directions span this one already. Going on would divide by nearly zero and throw
    // the body far off.
    if (length(open) < HXL3_hardly_crossing) return;
    // Dividing by the square makes the shift gain `further` along `to`, though it runs along
    // `open`. With `to` at 60 degrees to one told direction the square is 0.75: for 3 along `to`,
    // the shift is 4 times `open`, a length of 3.46.
    shift_ = shift_ + further / dot(open, open) * open;
    told_.push_back(unit(open));
  }
  HXL3_transform_3d motion() const {
    HXL3_transform_3d motion{turn_, {}};
    motion.place_point(origin_, origin_ + shift_);
    return motion;
  }

 private:
  HXL3_vec_3d origin_, shift_;
  HXL3_rotation turn_;
  std::vector<HXL3_dir_3d> told_;  // along which it lies in line, square to each other
};

// In the order of the ties: what is known comes first, and stays.
std::vector<moved_body> bodies_at(const std::vector<tie>& ties, std::size_t count) {
  std::vector<moved_body> bodies(count);
  for (const tie& each : ties)
    for (const tie::end& end : each.ends) bodies[end.on].start_from(end.from);
  // With three told directions it comes before less told bodies when `look_along` picks the one
  // that gives the direction.
  bodies.front().hold();
  return bodies;
}

// A body turns about the place from which its ties are told, and is as near as that comes to where it was.
std::vector<tie> told_from_middles(std::vector<tie> ties, const HXL3_linked_bodies& linked) {
  std::vector<HXL3_vec_3d> middles;
  for (const HXL3_g_node* body : linked.bodies) middles.push_back(body->centroid());
  for (tie& each : ties)
    for (tie::end& end : each.ends) {
      if (end.on == 0) continue;
      const HXL3_vec_3d& middle = middles[end.on - 1];
      // The sum of `from` and `at` has to stay: with 1 and 2 along some axis and the middle at 4,
      // `at` becomes -1, and the end is still at 3.
      end.at += end.from - middle;
      end.from = middle;
    }
  return ties;
}

// Of all together, where one may stay.
double way_by(const std::vector<HXL3_transform_3d>& motions, const HXL3_linked_bodies& linked) {
  const double size = linked.size();
  double least = std::numeric_limits<double>::infinity();
  // Free bodies matter by their motion relative to each other. So each in turn is taken as the one
  // that stays, by undoing its motion for all: two that both shift by 10 haven't moved apart.
  for (const HXL3_transform_3d& standing : motions) {
    const HXL3_transform_3d back = standing.inverse();
    double way = 0.0;
    for (std::size_t i = 0; i < motions.size(); ++i)
      way += HXL3_way_by(back * motions[i], *linked.bodies[i], size);
    least = std::min(least, way);
  }
  return least;
}

// One shared direction after the other. Where that leaves no place along the next one, other places are tried
// along those before.
class line_up_search {
 public:
  // Keeps references, so ties and directions have to outlive the search. `parts_` is in the order
  // of the ties.
  line_up_search(const std::vector<tie>& ties, const std::vector<HXL3_shared_direction>& directions)
      : ties_(ties), directions_(directions) {
    for (const tie& each : ties) parts_.push_back(HXL3_find_parts_of_gap(each, ties, directions));
  }

  // Tests each direction alone, before any choice is made. A no rules out a solution, whereas a
  // failed `run` may just have used up its tries.
  bool can_be() const {
    return std::ranges::all_of(directions_,
                               [this](const auto& each) { return HXL3_line_up(ties_, each).can_be(); });
  }
  bool run(std::vector<moved_body>& bodies) {
    constexpr int most_others = 4;
    // Larger models get fewer tries, as each costs more: 40 ties add 100 to the minimum, more than
    // 4000 add none. All passes share them.
    tries_left_ = HXL3_few + 4000 / static_cast<int>(ties_.size());
    // A pass that fails with tries left has put all bodies back, so the next one starts from the
    // same places with a larger allowance.
    for (int others = 0; tries_left_ > 0 && others <= most_others; ++others)
      if (place(bodies, others)) return true;
    return false;
  }

 private:
  // Places along one direction, tried one after the other.
  struct look {
    const HXL3_shared_direction& shared;
    HXL3_dir_3d along;  // that way now
    line_places before;
    std::vector<moved_body> bodies_before;
    HXL3_line_up places;
  };

  bool place(std::vector<moved_body>& bodies, int others) {
    std::vector<look> looks;
    while (looks.size() < directions_.size()) {
      if (std::optional<look> next = look_along(directions_[looks.size()], bodies)) {
        // Each direction gets what the one before has left of the allowance.
        next->places.start_near(next->before, looks.empty() ? others : looks.back().places.others_left());
        looks.push_back(std::move(*next));
      } else if (!take_back(looks, bodies)) {
        return false;
      }
      // When the last direction has no further place, it is dropped, and the one before goes on
      // from where its bodies were.
      while (!go_on(looks.back(), bodies)) {
        looks.pop_back();
        if (!take_back(looks, bodies)) return false;
      }
    }
    return true;
  }
  std::optional<look> look_along(const HXL3_shared_direction& shared,
                                 const std::vector<moved_body>& bodies) const {
    const auto told = [&bodies](const auto& each) { return bodies[each.body].told_count(); };
    // The body with the most told directions is the least free to turn, so the others are turned
    // to it.
    const auto& first = *std::ranges::max_element(shared.places(), {}, told);
    const HXL3_dir_3d along = bodies[first.body].now(first.along);
    std::vector<tie> left;
    if (!leave_rest(left, bodies, shared)) return {};
    look found{shared, along, {}, {}, HXL3_line_up(left, shared)};
    for (const auto& [number, drawn] : shared.places()) {
      const moved_body& body = bodies[number];
      found.before.push_back(
          {dot(body.now(drawn), along) < 0.0 ? -1.0 : 1.0, dot(body.origin(), along), body.is_turned()});
      found.bodies_before.push_back(body);
    }
    return found;
  }
  static bool go_on(look& last, std::vector<moved_body>& bodies) {
    const std::optional<line_places> found = last.places.find_next();
    if (!found) return false;
    for (std::size_t i = 0; i < found->size(); ++i) {
      const auto& [body, drawn] = last.shared.places()[i];
      const auto& [way, at, is_known] = (*found)[i];
      // For a body that looks the other way, direction and distance both change sign: from 2 to 5
      // with `way` -1, it goes -3 along the reversed direction, which is 3 along `along`.
      if (body != 0)
        bodies[body].go_into_line(drawn, way > 0.0 ? last.along : -last.along,
                                  way * (at - last.before[i].at));
    }
    return true;
  }
  // What the last one has led to. False when there is none, or it has taken too long.
  bool take_back(const std::vector<look>& looks, std::vector<moved_body>& bodies) {
    if (looks.empty()) return false;
    for (std::size_t i = 0; i < looks.back().bodies_before.size(); ++i)
      bodies[looks.back().shared.places()[i].body] = looks.back().bodies_before[i];
    // When the tries run out, bodies may still be moved along earlier directions; the caller drops
    // them then.
    return --tries_left_ > 0;
  }

  // Of distances between points or axes along this direction, so that the others can make the rest. False
  // when these can't.
  bool leave_rest(std::vector<tie>& left, const std::vector<moved_body>& bodies,
                  const HXL3_shared_direction& shared) const {
    for (std::size_t i = 0; i < ties_.size(); ++i) {
      if (!HXL3_counts_along(ties_[i], shared)) continue;
      left.push_back(ties_[i]);
      std::vector<HXL3_part_of_gap> parts = parts_[i];
      const auto here = std::ranges::find(parts, &shared, &HXL3_part_of_gap::along);
      if (here == parts.end()) continue;
      // Parts point into the vector of directions, which are settled in its order. So a lower
      // address means that the direction is settled and its distance can be measured; this needs
      // the vector to stay in place.
      for (HXL3_part_of_gap& each : parts)
        if (each.along < &shared) each.apart = {apart_along(*each.along, ties_[i], bodies)};
      left.back().left = HXL3_find_rest_for(*here, parts, *ties_[i].gap);
      if (left.back().left.empty()) return false;
    }
    return true;
  }
  // But for rounding.
  static std::pair<double, double> apart_along(const HXL3_shared_direction& shared, const tie& of,
                                               const std::vector<moved_body>& bodies) {
    const auto at = [&](const tie::end& end) { return bodies[end.on].place_of(end.at); };
    const int body = of.ends[0].on;
    const double apart = std::abs(dot(at(of.ends[0]) - at(of.ends[1]), bodies[body].now(*shared.on(body))));
    return {apart - HXL3_near_length(apart), apart + HXL3_near_length(apart)};
  }

  const std::vector<tie>& ties_;
  const std::vector<HXL3_shared_direction>& directions_;
  std::vector<std::vector<HXL3_part_of_gap>> parts_;  // of the gap of each tie
  int tries_left_ = 0;
};

}  // namespace

HXL3_line_up_end HXL3_go_into_line(const HXL3_linked_bodies& linked, bool may_turn_over) {
  const std::vector<tie> ties = HXL3_find_lasting_ties(linked, may_turn_over);
  HXL3_shared_directions directions;
  if (!directions.find(ties)) return HXL3_line_up_end::impossible;
  if (directions.all().empty()) return HXL3_line_up_end::unknown;
  if (!line_up_search(ties, directions.all()).can_be()) return HXL3_line_up_end::impossible;

  // What is nearest along one direction after the other needn't be so in the end: free bodies try it twice.
  std::vector<std::vector<tie>> starts{ties};
  const bool are_free = std::ranges::none_of(ties, [](const tie& each) { return each.end_on(0) != nullptr; });
  // With nothing known to hold on to, the place about which a body turns is open, so its centroid
  // is tried as well.
  if (are_free && linked.bodies.size() <= HXL3_few) starts.push_back(told_from_middles(ties, linked));
  double least = std::numeric_limits<double>::infinity();
  std::vector<HXL3_transform_3d> nearest;
  for (const std::vector<tie>& told : starts) {
    std::vector<moved_body> bodies = bodies_at(told, linked.bodies.size() + 1);
    if (!line_up_search(told, directions.all()).run(bodies)) continue;
    std::vector<HXL3_transform_3d> motions;
    for (std::size_t i = 0; i < linked.bodies.size(); ++i) motions.push_back(bodies[i + 1].motion());
    const double way = starts.size() > 1 ? way_by(motions, linked) : 0.0;
    // The second start has to be nearer by more than a tiny share, or rounding would decide. A
    // single start wins with 0 against infinity.
    if (way < (1.0 - HXL3_hardly_any) * least) least = way, nearest = std::move(motions);
  }
  if (nearest.empty()) return HXL3_line_up_end::unknown;
  for (std::size_t i = 0; i < linked.bodies.size(); ++i)
    linked.bodies[i]->geometry->apply_current(nearest[i]);
  return HXL3_line_up_end::lined_up;
}
