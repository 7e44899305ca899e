#include "closed_forms/motion_iteration.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <initializer_list>
#include <limits>
#include <numbers>
#include <numeric>
#include <utility>
#include <vector>

#include "closed_forms/body_conditions.h"
#include "closed_forms/tracked_contact.h"
#include "foundation/bounding_box.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"
#include "numeric/newton_iteration.h"
#include "values/offset_surface.h"
#include "values/ray_3d.h"

namespace {

using kind = HXL3_g_node_type;

constexpr double infinity = std::numeric_limits<double>::infinity();

// A translation, a rotation about the centre of the body, and a growth of its radius. Rotations are lengths
// on the longest lever.
using step = std::array<double, 7>;
// The number of these that are solved for.
enum class unknowns : std::size_t { translation = 3, rotation = 6, radius = 7 };

// An open curve or sweep has its position at one end.
HXL3_vec_3d centre_of(HXL3_g_node& body) {
  const HXL3_geometry& g = *body.geometry;
  if (body.as_set_g_node() || g.n_parameters() != 1) return body.centroid();
  const HXL3_parameter_range& range = g.parameter_limits();
  return range.periodic ? body.centroid() : g.evaluate(0.5 * (range.low + range.high)).point;
}

// --- The equations, and a step by least squares ---

class motion_equations {
 public:
  struct residuals {
    std::array<step, 7> normal_matrix{};  // its lower half
    step right_side{};
    double squares = 0.0, greatest = 0.0;
    double greatest_angle = 0.0;   // between directions
    double greatest_offset = 0.0;  // of points from points and lines on which they have to lie
  };
  struct state {
    HXL3_transform_3d motion;
    HXL3_vec_3d centre;
    double growth;
    std::vector<HXL3_tracked_contact::parameters> contacts;
  };

  explicit motion_equations(const HXL3_body_conditions& conditions)
      : body(conditions.body),
        solved_for(conditions.has_free_radius ? unknowns::radius : unknowns::rotation),
        conditions_(conditions),
        start_centre_(centre_of(body)),
        centre_(start_centre_) {
    HXL3_orientation known(conditions.orientation, nullptr);
    known.intersect_cones(conditions.may_have_freedom);
    start_.rotation = known.rotation();
    start_.place_point(start_centre_, start_centre_);
    length_per_radian_ = find_longest_lever() / std::numbers::pi;
  }

  // The start of all searches: the body is rotated as far as directions alone determine it.
  void go_to_start() { motion_ = start_; }
  state save() const {
    state saved{motion_, centre_, growth_, {}};
    for (const HXL3_tracked_contact& each : contacts) saved.contacts.push_back(each.save());
    return saved;
  }
  void restore(const state& before) {
    motion_ = before.motion, centre_ = before.centre, growth_ = before.growth;
    for (std::size_t i = 0; i < contacts.size(); ++i) contacts[i].restore(before.contacts[i]);
  }

  static double negligible() { return 1e-3 * HXL3_linear_resolution(); }
  bool are_solved() const {
    return std::max(now.greatest, now.greatest_offset) <= HXL3_linear_resolution() &&
           now.greatest_angle <= HXL3_angular_resolution();
  }
  double nearly_solved() const { return HXL3_double_root_error * length_per_radian_; }
  // Since the start.
  double motion_length() const {
    const HXL3_axis_angle turn = HXL3_rotation_axis_angle(motion_.rotation);
    return length(centre_ - start_centre_) + length_per_radian_ * std::atan2(turn.sine, turn.cosine);
  }
  const HXL3_transform_3d& motion() const { return motion_; }
  HXL3_dir_3d own_direction() const { return motion_.apply_to_direction(body.geometry->direction()); }

  // False where an equation isn't defined.
  bool build() {
    now = {};
    for (const HXL3_incidence& each : conditions_.incidences) add_incidence(each);
    for (HXL3_tracked_contact& each : contacts) {
      if (!each.update(motion_, growth_, length_per_radian_)) return false;
      for (const auto& [residual, by_translation, by_rotation, by_growth, by_parameter] : each.equations())
        add(residual, by_translation,
            (cross(each.place() - centre_, by_translation) + by_rotation) / length_per_radian_, by_growth);
    }
    for (const HXL3_direction_pair& each : conditions_.orientation.pairs()) {
      const HXL3_dir_3d own = motion_.apply_to_direction(each.from);
      HXL3_dir_3d e1, e2;
      complete_frame(each.to, e1, e2);
      for (const HXL3_dir_3d& across : {e1, e2}) add_angle(dot(own, across), own, across);
      now.greatest_angle = std::max(now.greatest_angle, length(cross(own, each.to)));
    }
    for (const auto& [cone, from, solution] : conditions_.orientation.cones()) {
      const double scale = 1.0 / length(cone.axis);
      const HXL3_dir_3d own = motion_.apply_to_direction(from);
      add_angle(scale * (dot(own, cone.axis) - cone.projection), own, scale * cone.axis);
    }
    if (conditions_.is_single) fix_invisible_motions();
    return true;
  }

  // Returns the length of the next step.
  double find_step(double damping = 0.0) {
    is_determined = true;
    return build() ? solve(damping) : infinity;
  }
  // By Cholesky's method.
  double solve(double damping) {
    is_determined = true;
    std::array<step, 7> matrix = now.normal_matrix;
    step_ = now.right_side;
    const bool is_damped = damping > 0.0 || conditions_.may_have_freedom;
    for (std::size_t i = 0; i < count(); ++i) {
      if (is_damped) matrix[i][i] += (damping + HXL3_damping) * weight_of(i);
      const double whole = matrix[i][i];
      for (std::size_t k = 0; k <= i; ++k) {
        double& entry = matrix[i][k];
        for (std::size_t j = 0; j < k; ++j) entry -= matrix[i][j] * matrix[k][j];
        if (k < i) entry /= matrix[k][k];
      }
      is_determined &= is_damped || matrix[i][i] > std::max(HXL3_negligible * whole, least_square());
      if (!is_determined) return 0.0;
      matrix[i][i] = std::sqrt(matrix[i][i]);
      for (std::size_t j = 0; j < i; ++j) step_[i] -= matrix[i][j] * step_[j];
      step_[i] /= matrix[i][i];
    }
    double squares = 0.0;
    for (std::size_t i = count(); i-- > 0;) {
      for (std::size_t j = i + 1; j < count(); ++j) step_[i] -= matrix[j][i] * step_[j];
      step_[i] /= matrix[i][i];
      squares += step_[i] * step_[i];
    }
    return std::sqrt(squares);
  }
  // The decrease of the squared residuals by the step, if the equations were linear.
  double expected_decrease() const {
    return std::inner_product(step_.begin(), step_.begin() + count(), now.right_side.begin(), 0.0);
  }

  void rotate(double angle, const HXL3_dir_3d& axis) {
    motion_ = HXL3_transform_3d::rotation_about(centre_, axis, -std::sin(angle), std::cos(angle)) * motion_;
  }
  void take_step() {
    HXL3_dir_3d axis;
    const double angle = normalise(HXL3_vec_3d(step_[3], step_[4], step_[5]), axis) / length_per_radian_;
    rotate(angle, axis);
    const HXL3_vec_3d translation(step_[0], step_[1], step_[2]);
    motion_.translation += translation;
    centre_ += translation;
    has_moved = true;
    growth_ += step_[6];
  }

  // Moves the body there. Returns false if its radius would vanish.
  bool apply() {
    if (growth_ != 0.0) {
      const double radius = body.geometry->radius() + growth_;
      if (radius <= HXL3_linear_resolution()) return false;
      body.geometry->move_radius_to(radius);
    }
    motion_.translation -= body.invariant_part(centre_ - start_centre_, own_direction());
    if (!motion_.is_identity(HXL3_strict)) body.geometry->apply_current(motion_);
    for (const HXL3_tracked_contact& each : contacts) each.store();
    return true;
  }

  HXL3_g_node& body;
  unknowns solved_for;
  std::deque<HXL3_tracked_contact> contacts;
  residuals now;
  bool is_determined = true, has_moved = false;

 private:
  std::size_t count() const { return static_cast<std::size_t>(solved_for); }
  // The least squared derivative that determines an unknown.
  double least_square() const {
    const double lever = HXL3_shortest_lever() / length_per_radian_;
    return std::max(HXL3_negligible_square, lever * lever);
  }

  double find_longest_lever() {
    double longest = 0.0;
    for (const HXL3_incidence& each : conditions_.incidences)
      longest = std::max({longest, length(each.own - centre_), length(each.known - centre_)});
    for (HXL3_d_node* d : conditions_.contacts) {
      HXL3_tracked_contact& each = contacts.emplace_back(*d, body, start_);
      if (each.update(start_, 0.0, 1.0)) longest = std::max(longest, length(each.place() - centre_));
    }
    // The shortest lever of a body with some freedom, as a share of its extent: half of its radius.
    constexpr double least_share = 0.25;
    const auto is_wide = [](const HXL3_bounding_box& box) {
      return box.is_valid() && HXL3_is_lever({box.largest_extent(), 0.0, 0.0});
    };
    HXL3_bounding_box own(HXL3_current_graph().reference_axes);
    body.geometry->add_to_size(own);
    // A body with some freedom may be held next to its centre. Then its lever is as long as the body, or for
    // a line as the geometry that it touches. Whether there is any freedom depends on the levers of the
    // constraints alone: a curve may be a thousand times as long. A rigid set has no size of its own.
    if (conditions_.is_single && conditions_.may_have_freedom && !conditions_.contacts.empty()) {
      HXL3_bounding_box met = own;
      if (!is_wide(own))
        for (const HXL3_d_node* d : conditions_.contacts) d->other_end(&body)->geometry->bounding_box(met);
      if (is_wide(met)) longest = std::max(longest, least_share * met.largest_extent());
    }
    if (HXL3_is_lever({longest, 0.0, 0.0})) return longest;
    return own.is_valid() ? own.largest_extent() : HXL3_current_globals().model_size;  // held in its middle
  }

  void add(double residual, const HXL3_vec_3d& by_translation, const HXL3_vec_3d& by_rotation,
           double by_growth = 0.0) {
    const step gradient{by_translation.x, by_translation.y, by_translation.z, by_rotation.x,
                        by_rotation.y,    by_rotation.z,    by_growth};
    for (std::size_t i = 0; i < count(); ++i) {
      now.right_side[i] -= residual * gradient[i];
      for (std::size_t k = 0; k <= i; ++k) now.normal_matrix[i][k] += gradient[i] * gradient[k];
    }
    now.greatest = std::max(now.greatest, std::abs(residual));
    now.squares += residual * residual;
  }
  // Of a point of the body, whose distance grows along the normal.
  void add_distance(double residual, const HXL3_vec_3d& normal, const HXL3_vec_3d& point,
                    double by_growth = 0.0) {
    add(residual, normal, cross(point - centre_, normal) / length_per_radian_, by_growth);
  }
  void add_angle(double residual, const HXL3_dir_3d& direction, const HXL3_vec_3d& towards) {
    add(length_per_radian_ * residual, {}, cross(direction, towards));
    now.greatest_angle = std::max(now.greatest_angle, std::abs(residual));
  }

  void add_incidence(const HXL3_incidence& each) {
    const bool is_on_body = each.is_locus_on_body;
    const auto present = [&](const HXL3_dir_3d& direction, bool does_move) {
      return does_move ? motion_.apply_to_direction(direction) : direction;
    };
    const HXL3_vec_3d own = motion_.apply_to_point(each.own);
    const HXL3_vec_3d &locus = is_on_body ? own : each.known, &other = is_on_body ? each.known : own;
    const double side = is_on_body ? -1.0 : 1.0;
    const HXL3_dir_3d along = present(each.direction, is_on_body);
    const HXL3_vec_3d between = other - locus;
    const auto [distance, growth] = each.with_larger_radius(growth_);
    HXL3_dir_3d other_direction;
    if (each.other_direction) other_direction = present(*each.other_direction, !is_on_body);
    if (each.locus == kind::plane) {
      const HXL3_dir_3d outward = unit(along - dot(along, other_direction) * other_direction);
      const HXL3_vec_3d to_rim = (each.rim + growth_ * each.rim_growth) * outward;
      return add_distance(dot(between + to_rim, along) - distance, side * along, other + to_rim,
                          each.rim_growth * dot(outward, along) - growth);
    }
    HXL3_vec_3d nearest, on_locus;
    if (each.other_direction &&
        HXL3_ray_3d(other, other_direction).closest_points(nearest, on_locus, HXL3_ray_3d(locus, along))) {
      const HXL3_dir_3d normal = unit(cross(along, other_direction));
      const HXL3_dir_3d away = oriented(dot(between, normal) < 0.0, normal);
      return add_distance(dot(between, away) - distance, side * away, nearest, -growth);
    }
    const bool is_line = each.locus == kind::line;
    if (HXL3_is_zero_length(distance)) {
      HXL3_dir_3d e1, e2;
      complete_frame(along, e1, e2);
      for (const HXL3_dir_3d& axis : {e1, e2}) add_distance(dot(between, axis), side * axis, other);
      if (!is_line) add_distance(dot(between, along), side * along, other);
      now.greatest_offset = std::max(now.greatest_offset, length(is_line ? cross(between, along) : between));
      return;
    }
    const HXL3_separation apart =
        is_line ? HXL3_separation_from(HXL3_ray_3d(locus, along), other) : HXL3_separation_from(locus, other);
    add_distance(apart.distance - distance, side * apart.away, other, -growth);
  }

  // A geometry looks the same when it turns about its axis, a line or plane also when it slides along itself,
  // and a sphere however it turns.
  void fix_invisible_motions() {
    const HXL3_geometry& g = *body.geometry;
    HXL3_dir_3d own, e1, e2;
    if (g.has_direction()) own = own_direction();
    complete_frame(own, e1, e2);
    const int rotations = g.n_dof() - g.n_position_dof();
    if (rotations < 3) add(0.0, {}, own);
    if (rotations == 0)
      for (const HXL3_dir_3d& across : {e1, e2}) add(0.0, {}, across);
    if (g.is_plane())
      for (const HXL3_dir_3d& along : {e1, e2}) add(0.0, along, {});
    else if (g.n_position_dof() < 3)
      add(0.0, own, {});
  }

  // A body with some freedom rather translates: a rotation counts by the whole lever.
  double weight_of(std::size_t unknown) const {
    constexpr double of_rotation = std::numbers::pi * std::numbers::pi;
    return unknown == 6                                   ? HXL3_unknown_weights[2]
           : unknown >= 3 && conditions_.may_have_freedom ? of_rotation
                                                          : 1.0;
  }

  const HXL3_body_conditions& conditions_;
  const HXL3_vec_3d start_centre_;
  HXL3_transform_3d start_;
  double length_per_radian_;
  HXL3_vec_3d centre_;
  HXL3_transform_3d motion_;
  double growth_ = 0.0;
  step step_;
};

// --- The search for a solution near by ---

class motion_search {
 public:
  explicit motion_search(const HXL3_body_conditions& conditions)
      : equations_(conditions),
        may_be_far_(conditions.reach == HXL3_reach::anywhere),
        is_bent_(conditions.is_single && conditions.body.geometry->n_parameters() == 1) {}

  // For a body without freedom.
  std::optional<HXL3_placed> find_only_place() {
    equations_.go_to_start();
    const state start = equations_.save();
    const HXL3_newton_end found = iterate_newton();
    if (found == HXL3_newton_end::blocked && !equations_.has_moved) return HXL3_placed::loose;
    if (found != HXL3_newton_end::converged) {
      equations_.restore(start);
      if (!descend() && !restart_if_bent(start)) return fail();
      equations_.find_step();
      if (!equations_.is_determined) return HXL3_placed::loose;
    }
    if (equations_.contacts.empty() && !may_be_far_ && has_rotated_far(start)) look_for_nearer(start);
    return accept();
  }

  // For a body with some freedom. It rather translates than rotates, even if it has to go twice as far. If
  // that leads to no place close by, the equations of all constraints may have a nearer solution. For a curve
  // or sweep they mostly don't, unless the way to the place is much longer than the greatest error.
  std::optional<HXL3_placed> find_nearest_place() {
    constexpr double close_by_translation = 2.0 * HXL3_nearby_factor;
    equations_.find_step();
    const double error_as_drawn = equations_.now.greatest;
    equations_.go_to_start();
    // Contacts with surfaces are only defined once directions are right.
    if (!std::isfinite(equations_.find_step())) return {};
    const double greatest_error = std::max(error_as_drawn, equations_.now.greatest);
    const state start = equations_.save();
    const bool may_be_far = may_be_far_ || is_bent_;
    state nearest = start;
    double least = infinity;
    for (const unknowns some : {unknowns::translation, equations_.solved_for}) {
      const bool is_translation = some == unknowns::translation;
      equations_.restore(start);
      equations_.solved_for = some;
      if (is_translation)
        for (HXL3_tracked_contact& each : equations_.contacts)
          each.find_parallel_tangents(equations_.motion());
      bool is_solved = iterate_newton() == HXL3_newton_end::converged;
      if (!is_solved) {
        equations_.restore(start);
        is_solved = descend();
      }
      const double length = equations_.motion_length();
      const double most = (is_translation ? close_by_translation : HXL3_nearby_factor) * greatest_error;
      if (is_solved && length <= most && !has_rotated_far(start)) return accept();
      if (may_be_far && is_solved && length < HXL3_clearly_less * least)
        nearest = equations_.save(), least = length;
    }
    if (std::isfinite(least))
      equations_.restore(nearest);
    else if (is_nearly_solved_ || !restart_if_bent(start))
      return fail();
    if (!may_be_far_ && equations_.motion_length() > HXL3_divergence_factor * greatest_error) return fail();
    return accept();
  }

 private:
  using state = motion_equations::state;

  static constexpr double quarter = 0.5 * std::numbers::pi;

  std::optional<HXL3_placed> accept() {
    return equations_.apply() ? std::optional(HXL3_placed::there) : std::nullopt;
  }
  // At a contact that is about to open, the equations of all constraints are more exact.
  std::optional<HXL3_placed> fail() const {
    return is_nearly_solved_ ? std::nullopt : std::optional(HXL3_placed::stuck);
  }

  HXL3_newton_end iterate_newton() {
    const auto judge = [this](double way, bool is_shorter) {
      if (!equations_.is_determined) return HXL3_newton_end::blocked;
      if (!std::isfinite(way)) return HXL3_newton_end::diverged;
      if (way <= equations_.negligible() || !is_shorter)
        return equations_.are_solved() ? HXL3_newton_end::converged : HXL3_newton_end::diverged;
      return HXL3_newton_end::running;
    };
    return HXL3_iterate_newton([this] { return equations_.find_step(); }, judge,
                               [this] { return equations_.take_step(), true; });
  }

  // Steps are damped until each reduces the error (Levenberg 1944). Returns false also after a slow
  // convergence: then equations are dependent, and only half of the digits are exact.
  bool descend() {
    constexpr int most = 60;     // steps
    constexpr int patience = 8;  // steps in which the squared error has to be halved. Else it is a minimum
    constexpr double most_damping = 1e6;  // steps are a millionth as long then
    // The convergence is slow if the last step has left more than this share of the squared error: a Newton
    // step towards a double root leaves a quarter of it.
    constexpr double slowly = 0.01;
    constexpr double least_gain = 0.01;  // the share of the squared error that a step has to remove
    double damping = HXL3_small_fraction, growth = 2.0, left = 0.0, last_checked = infinity;
    const motion_equations::residuals& now = equations_.now;
    if (!std::isfinite(equations_.find_step(damping))) return false;
    const double first = now.greatest;
    for (int i = 0; i < most && damping < most_damping && now.greatest > equations_.negligible(); ++i) {
      if (i % patience == 0 && now.squares > HXL3_clearly_less * std::exchange(last_checked, now.squares))
        break;
      if (!equations_.are_solved() && equations_.expected_decrease() < least_gain * now.squares) break;
      const state here = equations_.save();
      const motion_equations::residuals before = now;
      equations_.take_step();
      if (equations_.build() && now.squares < before.squares) {
        left = now.squares / before.squares;
        damping *= std::max(HXL3_small_fraction, left);
        growth = 2.0;
      } else {
        equations_.restore(here);
        equations_.now = before;
        damping *= growth;
        growth *= 2.0;
      }
      // Each evaluation makes contacts more exact.
      if (!equations_.contacts.empty() && !equations_.build()) return false;
      equations_.solve(damping);
    }
    const bool is_solved = equations_.are_solved() && (may_be_far_ || left < slowly);
    const double nearly_solved = std::max(
        equations_.nearly_solved(), equations_.body.as_set_g_node() ? 0.0 : HXL3_small_fraction * first);
    is_nearly_solved_ |= !is_solved && now.greatest <= nearly_solved;
    return is_solved;
  }

  // Such a solution may be the farther one of two.
  bool has_rotated_far(const state& start) const {
    const HXL3_rotation turn = equations_.motion().rotation * HXL3_rotation_inverse(start.motion.rotation);
    return HXL3_rotation_axis_angle(turn).cosine < HXL3_clearly_less;
  }

  void look_for_nearer(const state& start) {
    const HXL3_dir_3d axis = HXL3_rotation_axis_angle(equations_.motion().rotation).axis;
    restart_rotated(start, axis, {quarter, -quarter}, equations_.save(), equations_.motion_length());
  }
  // Other bodies are restarted by place/closed_form_starts.h.
  bool restart_if_bent(const state& start) {
    if (!is_bent_) return false;
    equations_.restore(start);
    return restart_rotated(start, equations_.own_direction(), {quarter, -quarter, 2.0 * quarter}, start,
                           infinity);
  }
  // Returns false without a solution. Else the nearest one is the result.
  bool restart_rotated(const state& start, const HXL3_dir_3d& axis, std::initializer_list<double> angles,
                       state nearest, double least) {
    constexpr double nearer = 1.0 - HXL3_small_fraction;
    HXL3_dir_3d e1, e2;
    complete_frame(axis, e1, e2);
    for (const HXL3_dir_3d& about : {axis, e1, e2})
      for (const double angle : angles) {
        equations_.restore(start);
        equations_.rotate(angle, about);
        if (iterate_newton() != HXL3_newton_end::converged && !descend()) continue;
        if (const double now = equations_.motion_length(); now < nearer * least)
          nearest = equations_.save(), least = now;
      }
    equations_.restore(nearest);
    return std::isfinite(least);
  }

  motion_equations equations_;
  const bool may_be_far_;
  const bool is_bent_;  // a curve or sweep
  bool is_nearly_solved_ = false;
};

}  // namespace

std::optional<HXL3_placed> HXL3_iterate_motion(const HXL3_body_conditions& conditions) {
  motion_search search(conditions);
  return conditions.may_have_freedom ? search.find_nearest_place() : search.find_only_place();
}
