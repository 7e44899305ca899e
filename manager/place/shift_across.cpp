/*
 * Looks for translations that satisfy constraints on other sides of planes than those drawn.
 * Heights over planes become linear equations, which are made orthogonal and then solved by a
 * depth-first choice of sides. The resulting shifts are tried from the shortest on, each from the
 * starting places, and the first that satisfies all constraints is kept. Constraints that aren't
 * heights take no part in the choice; a short descent after a shift may still satisfy them. A
 * simpler path for bodies that are parallel already skips the search and descends with rotations
 * held.
 */
#include "place/shift_across.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "closed_forms/closed_form.h"
#include "foundation/dense_kernels.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "place/turned_over.h"

namespace {

// A few constraints mostly allow two sides each. The nearest solutions are tried first.
constexpr std::size_t most_solutions = 64;
// A choice is one call of `choose_sides`. Six independent heights with two sides each take 1 + 2 +
// ... + 64 = 127 calls and give 64 solutions, so they are searched completely; more of them may be
// cut short.
constexpr int most_choices = 200, most_descents = 4;  // bound the time of a search

using vector = std::vector<double>;  // of shifts: three components for each body

vector sum(vector a, double factor, const vector& b) {
  add_scaled(a, factor, b);
  return a;
}

// Holds all unknowns that aren't translations, so neither rotations nor radii change. The bodies
// move only at the commit, after a solved descent.
bool descend_by_translations(const HXL3_linked_bodies& linked) {
  HXL3_subdiagram system(linked.size());
  for (HXL3_g_node* body : linked.bodies) system.add_unknown(*body);
  const std::vector<HXL3_v_node*> rows(linked.constraints.begin(), linked.constraints.end());
  HXL3_build_rows_as_drawn(system, rows);
  if (!system.evaluate()) return false;
  HXL3_normal_equations normal(system);
  std::vector<char> held(system.unknown_count());
  std::ranges::transform(system.unknown_kinds(), held.begin(),
                         [](HXL3_unknown_kind kind) { return kind != HXL3_unknown_kind::translation; });
  if (HXL3_descend(system, normal, HXL3_briefly.holding(held)) != HXL3_termination::solved) return false;
  system.commit();
  HXL3_let_members_follow(linked.bodies);
  return true;
}

// Each constraint with a plane is a linear equation for the translations: a height over the plane, on either
// side. A depth-first search chooses the sides.
class shift_search {
 public:
  shift_search(const HXL3_linked_bodies& linked, double farthest)
      : linked_(linked), size_(linked.size()), farthest_(farthest) {
    for (HXL3_g_node* body : linked.bodies) {
      // The size before the insertion, so a body's number is its index in `linked.bodies` and
      // `centres_`. Its components in a shift begin at three times this number.
      number_of_.emplace(body, number_of_.size());
      centres_.push_back(body->centroid());
    }
    // One constraint that isn't on its side is enough to free the pair of bodies it joins: the
    // other constraints between them may then change sides too, unless `keeps_side` finds them
    // settled.
    for (HXL3_d_node* d : linked.constraints)
      if (!is_on_its_side(*d)) may_cross_.push_back(joined_by(*d));
  }

  bool run() {
    // Ends before anything has moved if a constraint is out of reach for translations, or if there
    // is no height and so no side to choose.
    if (!std::ranges::all_of(linked_.constraints, [this](HXL3_d_node* d) { return read(*d); }) ||
        heights_.empty())
      return false;
    HXL3_trial shifted(linked_);
    orthogonalise();
    choose_sides(0, no_shift());
    // By the length of all components together, not by that of the body that moves farthest.
    std::ranges::sort(solutions_, {}, [](const vector& shift) { return dot(shift, shift); });
    const auto is_solution = [&](const vector& shift) {
      // Each shift is counted from the start, so what the attempt before it has moved must be
      // undone first.
      shifted.before.places.put_back();
      return leads_to_solution(shift);
    };
    if (!shifted.keep(std::ranges::any_of(solutions_, is_solution))) return false;
    for (HXL3_d_node* d : linked_.constraints) d->mark_satisfied();
    return true;
  }

 private:
  struct height {
    double now;
    std::vector<double> targets;
    vector gradient;
    vector orthogonal = {};  // to the gradients before it; empty for a dependent one
  };

  using pair = std::pair<const HXL3_g_node*, const HXL3_g_node*>;  // of bodies; null for known geometry
  static pair joined_by(const HXL3_d_node& d) {
    const HXL3_g_node *a = HXL3_free_body_of(*d.g_node_1()), *b = HXL3_free_body_of(*d.g_node_2());
    // Ordered by address, so that constraints naming the same two bodies in either order give
    // equal pairs. `std::less` orders pointers to unrelated objects, which a plain comparison
    // needn't do.
    return std::less<>()(a, b) ? pair(a, b) : pair(b, a);
  }

  struct height_over_plane {
    HXL3_g_node *plane, *other;
    double now, target;  // the target on either side
  };
  static std::optional<height_over_plane> height_of(const HXL3_d_node& d) {
    HXL3_g_node *plane = d.g_node_1(), *other = d.g_node_2();
    // If both are planes, the first remains the reference. If neither is, there is no height.
    if (!plane->geometry->is_plane()) std::swap(plane, other);
    const std::optional<double> target =
        plane->geometry->is_plane() ? target_height(d, *other) : std::nullopt;
    if (!target) return {};
    const HXL3_vec_3d between = other->geometry->position() - plane->geometry->position();
    return height_over_plane{plane, other, dot(between, plane->geometry->direction()), *target};
  }
  // The constraint holds, or is a height that is nearly right while the other side of the plane is much
  // farther. To touch each other, round bodies needn't cross a plane.
  static bool is_on_its_side(const HXL3_d_node& d) {
    if (d.is_satisfied()) return true;
    const std::optional<height_over_plane> drawn = height_of(d);
    if (!drawn) return d.is_dimension(HXL3_TANGENT);
    // The sign tells the drawn side. With a height of 9.9 and a target of 10, the error is 0.1,
    // while the other side at -10 is 19.9 away. With a target of 0 both distances are equal, so an
    // unsatisfied coincidence isn't on its side.
    const double target = d.side_of_other_end(*drawn->plane) * drawn->target;
    return std::abs(drawn->now - target) < HXL3_small_fraction * std::abs(drawn->now + target);
  }

  // Returns false if translations can't satisfy the constraint. Constraints that aren't heights are only
  // checked at the end.
  bool read(HXL3_d_node& d) {
    // Translations don't change angles, so an angle has to be right already.
    if (d.is_purely_angular()) return d.is_satisfied();
    const std::optional<height_over_plane> found = height_of(d);
    if (!found) return has_other_constraints_ = true;
    const auto& [plane, other, now, target] = *found;
    const HXL3_dir_3d normal = plane->geometry->direction();
    // Planes that aren't parallel stay so under translations, and have no single height over each
    // other.
    if (other->geometry->is_plane() && !parallel(normal, other->geometry->direction())) return false;
    height& added = heights_.emplace_back(height{now, {}, no_shift()});
    const HXL3_half_space side = d.dimension_data()->half_space(*plane->geometry);
    const double drawn = d.side_of_other_end(*plane);
    // A half-space stated by the constraint decides the side alone. Otherwise both sides are open,
    // unless the drawn one has to be kept: a target of 5 gives 5 and -5, or just -5 if drawn on
    // the negative side.
    for (const double sign : {1.0, -1.0})
      if (side ? (sign > 0.0) == (side == HXL3_HALF_SPACE_POSITIVE) : !keeps_side(d) || sign == drawn)
        added.targets.push_back(sign * target);
    // Moving the other end along the normal raises the height, and moving the plane lowers it. If
    // both belong to the same body, the two parts cancel, and the height counts as dependent.
    add_gradient(added, *other, normal);
    add_gradient(added, *plane, -normal);
    return true;
  }
  bool keeps_side(HXL3_d_node& d) const {
    // Between bodies that may cross, a constraint keeps its side only if it was solved and all its
    // free bodies were well defined. Between others, it always does.
    const auto was_well_defined = [](const HXL3_g_node* body) {
      return body->status.current == HXL3_G_WELL_DEFINED;
    };
    return std::ranges::count(may_cross_, joined_by(d)) == 0 ||
           (d.reported.current == HXL3_D_SOLVED &&
            std::ranges::all_of(HXL3_free_bodies_at(d), was_well_defined));
  }
  static std::optional<double> target_height(const HXL3_d_node& d, const HXL3_g_node& other) {
    using enum HXL3_g_node_type;
    constexpr std::uint32_t with_height =
        HXL3_axial_kinds | HXL3_kind_bit(point) | HXL3_kind_bit(plane) | HXL3_kind_bit(sphere);
    const HXL3_geometry& g = *other.geometry;
    double value = 0.0;
    // A variable that isn't determined yet has no value to aim at.
    if (!other.has_type(with_height) || (d.variable_link && !d.variable_node()->is_determined)) return {};
    if (d.is_dimension(HXL3_TANGENT)) return g.radius_or_none();
    if (d.is_dimension(HXL3_COINCIDENT) && !g.has_radius()) return 0.0;
    if (!d.is_dimension(HXL3_DISTANCE) || !d.stated_value(value)) return {};
    // Heights are measured to the position of the other end, so a distance to a surface needs the
    // radius added: 5 to the surface of a cylinder with radius 2 gives 7.
    const bool is_to_centre = !g.has_radius() || d.dimension_data()->is_to_centre(g);
    return is_to_centre ? value : value + g.radius();
  }
  vector no_shift() const { return vector(3 * linked_.bodies.size()); }
  void add_gradient(height& of, HXL3_g_node& end, const HXL3_vec_3d& by_shift) const {
    const auto body = number_of_.find(HXL3_free_body_of(end));
    // Known geometry has no number and doesn't move, so it adds nothing to the gradient.
    if (body == number_of_.end()) return;
    double* gradient = &of.gradient[3 * body->second];
    gradient[0] += by_shift.x, gradient[1] += by_shift.y, gradient[2] += by_shift.z;
  }

  // The Gram-Schmidt process. A dependent height comes right after the heights that determine it, and a
  // height with one side comes before all heights with two.
  void orthogonalise() {
    const auto is_dependent = [](const height& each) {
      return dot(each.orthogonal, each.orthogonal) < HXL3_relative_rounding;
    };
    std::vector<height> ordered;
    for (height& each : heights_) each.orthogonal = each.gradient;
    // Heights with one side don't branch, so having them first keeps the tree narrow near its
    // root. The sort is stable, so heights with equally many sides keep their order.
    std::ranges::stable_sort(heights_, {}, [](const height& each) { return each.targets.size(); });
    while (!heights_.empty()) {
      // A dependent height can't be changed any more, only checked. Taking it at once ends wrong
      // branches early.
      auto next = std::ranges::find_if(heights_, is_dependent);
      const bool is_independent = next == heights_.end();
      if (is_independent) next = heights_.begin();
      height& added = ordered.emplace_back(std::move(*next));
      heights_.erase(next);
      if (!is_independent) added.orthogonal.clear();
      // Takes the part along the added height out of all that remain. After (1, 0, 0), a gradient
      // (0.6, 0.8, 0) leaves (0, 0.8, 0). Shifts along such a remainder don't change the heights
      // chosen earlier, which the search relies on.
      for (height& each : heights_)
        if (is_independent)
          add_scaled(each.orthogonal,
                     -dot(each.orthogonal, added.orthogonal) / dot(added.orthogonal, added.orthogonal),
                     added.orthogonal);
    }
    heights_ = std::move(ordered);
  }

  // The nearer side first.
  void choose_sides(std::size_t next, const vector& shift) {
    const double tolerance = HXL3_negligible * size_;
    if (solutions_.size() == most_solutions || choices_left_-- <= 0) return;
    if (next == heights_.size()) {
      // The limit applies to all bodies together here, so no single body is shifted farther
      // either.
      if (dot(shift, shift) <= farthest_ * farthest_) solutions_.push_back(shift);
      return;
    }
    const height& here = heights_[next];
    // The height after the shifts chosen so far, as the bodies themselves haven't moved yet.
    const double now = here.now + dot(here.gradient, shift);
    std::vector<double> changes;
    for (const double target : here.targets) changes.push_back(target - now);
    std::ranges::sort(changes, {}, [](double change) { return std::abs(change); });
    // An independent height is brought to each target in turn. For the gradient (0.6, 0.8, 0) with
    // remainder (0, 0.8, 0), the divisor is 0.64, so a change of 1 shifts by 1.25 along y, which
    // raises the height by 0.8 * 1.25 = 1. A dependent height has to be at a target already, or
    // the branch ends; it is followed once, even if both targets fit.
    for (const double change : changes)
      if (!here.orthogonal.empty())
        choose_sides(next + 1, sum(shift, change / dot(here.gradient, here.orthogonal), here.orthogonal));
      else if (std::abs(change) <= tolerance)
        return choose_sides(next + 1, shift);
  }

  bool leads_to_solution(const vector& shift) {
    for (std::size_t i = 0; i < linked_.bodies.size(); ++i)
      linked_.bodies[i]->geometry->apply_current(
          HXL3_transform_3d::translation_by({shift[3 * i], shift[3 * i + 1], shift[3 * i + 2]}));
    HXL3_let_members_follow(linked_.bodies);
    // The shift may have taken bodies across planes, so the sides are read again before the
    // constraints are checked.
    for (HXL3_d_node* d : linked_.constraints) HXL3_read_sides(*d);
    // A descent is used up only if the shift alone isn't enough and there are constraints that the
    // heights leave out. It may move bodies further, so the limit is checked afterwards, on the
    // centroids.
    return (linked_.hold() ||
            (has_other_constraints_ && descents_left_-- > 0 && descend() && linked_.hold())) &&
           longest_shift() <= farthest_ && !HXL3_have_turned_over_for_value(linked_.constraints);
  }
  double longest_shift() const {
    double longest = 0.0;
    for (std::size_t i = 0; i < centres_.size(); ++i)
      longest = std::max(longest, distance(linked_.bodies[i]->centroid(), centres_[i]));
    return longest;
  }

  // By translations alone. Closed forms are faster for a single body.
  bool descend() { return linked_.bodies.size() == 1 ? place_alone() : descend_by_translations(linked_); }
  bool place_alone() {
    HXL3_g_node& body = *linked_.bodies.front();
    // The closed form may rotate the body as well, so its result counts only if the body hasn't
    // turned noticeably from here.
    const HXL3_geometry_change before = body.geometry->current_change();
    return HXL3_place_in_closed_form(body, linked_.constraints, true) == HXL3_placed::there &&
           !HXL3_has_turned(body, before);
  }

  const HXL3_linked_bodies& linked_;
  const double size_, farthest_;
  std::unordered_map<const HXL3_g_node*, std::size_t> number_of_;
  std::vector<HXL3_vec_3d> centres_;  // at the start
  std::vector<pair> may_cross_;       // bodies that needn't stay on their sides
  std::vector<height> heights_;
  bool has_other_constraints_ = false;
  std::vector<vector> solutions_;
  int choices_left_ = most_choices, descents_left_ = most_descents;
};

bool can_turn(HXL3_g_node* body) { return body->as_set_g_node() || body->geometry->has_direction(); }
bool is_new(const HXL3_d_node* d) { return !d->was_satisfied; }
bool has_side(const HXL3_d_node* d) {
  return !d->is_coincident() &&
         std::ranges::any_of(d->ends(), [](const HXL3_g_node* end) { return end->geometry->is_plane(); });
}

}  // namespace

bool HXL3_shift_parallel_bodies(const HXL3_linked_bodies& linked) {
  const auto is_direction_there = [](const HXL3_d_node* d) {
    return d->implies_parallel() &&
           parallel(d->g_node_1()->geometry->direction(), d->g_node_2()->geometry->direction());
  };
  if (!std::ranges::all_of(linked.constraints, is_direction_there)) return false;
  HXL3_trial shifted(linked);
  // The trial keeps the places only if the descent is solved and all constraints hold then.
  return shifted.keep(descend_by_translations(linked) && linked.hold());
}

bool HXL3_shift_across(const HXL3_linked_bodies& linked, double farthest) {
  // The limit on constraints comes first, as the time of the search grows with each choice of
  // sides. Without a constraint that wasn't satisfied before, the bodies stay on their sides.
  return linked.constraints.size() <= HXL3_few && std::ranges::any_of(linked.constraints, is_new) &&
         std::ranges::any_of(linked.bodies, can_turn) &&
         std::ranges::none_of(linked.bodies, HXL3_has_fixed_member) && shift_search(linked, farthest).run();
}

bool HXL3_shift_across(const HXL3_linked_bodies& linked, std::span<const HXL3_geometry_change> before,
                       bool are_placed) {
  // The solution there is stays if no constraint has a side to change.
  if (are_placed && std::ranges::none_of(linked.constraints, has_side)) return false;
  const HXL3_kept_places reached(linked);
  const double size = linked.size();
  // After a solution, its longest motion is the limit: if two bodies have moved by 2 and 7,
  // neither may be shifted by more than 7. Without one, the limit stays infinite.
  double longest = are_placed ? 0.0 : std::numeric_limits<double>::infinity();
  for (std::size_t i = 0; i < before.size(); ++i) {
    HXL3_g_node& body = *linked.bodies[i];
    // The motion since `before`, which has to be read before the body is set back. Both lists have
    // the same order.
    const HXL3_transform_3d motion = body.geometry->current_transform() * before[i].motion.inverse();
    longest = std::max(longest, HXL3_motion_length(motion, body, size));
    body.geometry->set_change(before[i]);
  }
  HXL3_let_members_follow(linked.bodies);
  if (HXL3_shift_across(linked, longest)) return true;
  // Back to the places at the call, not to those in `before`.
  reached.put_back();
  return false;
}

bool HXL3_has_turned(HXL3_g_node& body, const HXL3_geometry_change& before) {
  if (!can_turn(&body)) return false;
  const HXL3_rotation &from = before.motion.rotation, &to = body.geometry->current_transform().rotation;
  const auto cosine = [&](int axis) { return dot(from.row[axis], to.row[axis]); };
  // The cosine of the angle between both rotations, from the trace of the relative one. Without a
  // turn the sum is 3, which gives 1; a quarter turn about one axis gives 0 + 0 + 1, and so 0. A
  // smaller cosine means a greater angle.
  return 0.5 * (cosine(0) + cosine(1) + cosine(2) - 1.0) < std::cos(HXL3_noticeable);
}
