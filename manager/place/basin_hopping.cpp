#include "place/basin_hopping.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

#include "model/relations.h"
#include "place/constraint_sides.h"
#include "place/joint_solver.h"

namespace {

// Descents whose squared residuals differ by less than this share have mostly ended in the same minimum.
// After so many returns to it, most restarts from there have been tried.
constexpr double same_minimum = 0.1;
constexpr int most_returns = 10;
// If many bodies have a solution, they are near it after so many restarts.
constexpr std::size_t restarts_to_come_near = 30;
// In sizes of the model. Residuals of angles shrink when a body moves away, so a distant minimum isn't closer
// to a solution.
constexpr double too_far = 10.0;
// In sizes of the model. Farther away, angles hold within rounding wherever the body is.
constexpr double farthest_solution = 1000.0;
// In sizes of the model: the greatest random translation along each axis. Nets of 24 to 40 blocks and rollers
// are solved as fast with 1.
constexpr double random_translation = 0.3;
// Restarts move bodies whose constraints have at least this share of the greatest residual. Among a few
// bodies, any may be in a wrong place.
constexpr double least_residual_of_few = 1e-3;

class basin_hopping {
 public:
  explicit basin_hopping(HXL3_joint_solver& solver) : solver_(solver) {}

  bool run(std::size_t restarts) {
    int returns = 0;
    double least = solver_.squared_residuals();
    HXL3_kept_places best(solver_.linked);
    std::vector<HXL3_g_node*> candidates = find_candidates();
    solver_.has_restarted = true;
    const bool are_few = solver_.linked.bodies.size() <= HXL3_few_bodies;
    for (std::size_t i = 1; i <= restarts && !candidates.empty(); ++i) {
      if (!are_few && i > restarts_to_come_near && std::sqrt(least) > HXL3_noticeable * solver_.size) break;
      // Some solutions can only be reached from the start, or by moving two bodies.
      const bool is_from_start = i % 8 >= 5;
      is_from_start ? solver_.go_to_start() : best.put_back();
      HXL3_g_node& body = *any_of(candidates);
      const bool is_random = i % 2 == 0;
      is_random ? move_at_random(body) : flip(body);
      if (is_from_start) move_at_random(*any_of(candidates));
      solver_.let_members_follow();
      take_some_as_parallel();
      if (!is_random) descend_without(any_of(solver_.constraints_on(body)));
      solver_.read_sides();
      // A hasty descent ends before its minimum. Only the best one is continued.
      if (solver_.descend(HXL3_hastily) && is_near_enough()) return true;
      const double now = solver_.squared_residuals();
      if (std::abs(now - least) < same_minimum * least && ++returns == most_returns) break;
      if (now >= least || motion_in_sizes() > too_far) continue;
      least = now;
      const bool is_solved = solver_.descend(HXL3_descent_options());
      if (!is_near_enough()) continue;
      if (is_solved) return true;
      returns = 0;
      best = HXL3_kept_places(solver_.linked);
      candidates = find_candidates();
    }
    solver_.options.parallel.clear();
    return false;
  }

 private:
  double motion_in_sizes() const { return solver_.linked.greatest_motion(solver_.size) / solver_.size; }
  bool is_near_enough() const { return motion_in_sizes() <= farthest_solution; }

  // The bodies to move: once for each constraint with a great residual, so that a body with many of these is
  // moved more often.
  std::vector<HXL3_g_node*> find_candidates() const {
    const double share = solver_.linked.bodies.size() > HXL3_few ? HXL3_clearly_less : least_residual_of_few;
    const double least = share * solver_.greatest_residual();
    std::vector<HXL3_g_node*> found;
    for (HXL3_d_node* d : solver_.linked.constraints)
      if (solver_.residual_of(d) >= least)
        for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
          if (std::ranges::count(solver_.linked.bodies, body) > 0) found.push_back(body);
    return found;
  }

  // A constraint may keep the body from a solution in which it is satisfied.
  void descend_without(const HXL3_d_node* left_out) {
    solver_.read_sides();
    solver_.options.left_out = left_out;
    solver_.descend(HXL3_hastily);
    solver_.options.left_out = nullptr;
  }

  void move_at_random(HXL3_g_node& body) {
    const double angle = std::numbers::pi * any();
    const HXL3_dir_3d axis = unit(any_vector());
    if (body.type != HXL3_g_node_type::point && body.type != HXL3_g_node_type::sphere)
      turn(body, axis, angle);
    shift(body, random_translation * solver_.size * any_vector());
    go_across_some(body);
  }

  // Reverses a direction that a constraint compares, or rotates the body to the other solution of an angle.
  void flip(HXL3_g_node& body) {
    if (const std::optional<HXL3_vec_3d> offset = offset_to_mirror_image(body)) return shift(body, *offset);
    const HXL3_d_node& d = *any_of(solver_.constraints_on(body));
    const HXL3_geometry *own = d.g_node_1()->geometry.get(), *other = d.g_node_2()->geometry.get();
    if (HXL3_free_body_of(*d.g_node_1()) != &body) std::swap(own, other);
    if (own->has_direction()) {
      const bool is_angle = other->has_direction() && !HXL3_directions_parallel(*own, *other) && any() > 0.0;
      turn(body, is_angle ? other->direction() : unit(cross(own->direction(), any_vector())),
           std::numbers::pi);
    }
    go_across_some(body);
  }

  // A point with distances from three others has a second solution, mirrored at their plane.
  std::optional<HXL3_vec_3d> offset_to_mirror_image(const HXL3_g_node& body) const {
    if (body.type != HXL3_g_node_type::point) return {};
    std::vector<HXL3_vec_3d> others;
    HXL3_vec_3d sum;
    for (const HXL3_d_node* d : solver_.constraints_on(body)) {
      if (!d->is_dimension(HXL3_DISTANCE) || !HXL3_is_about_points(*d)) return {};
      const bool is_first = HXL3_free_body_of(*d->g_node_1()) == &body;
      others.push_back((is_first ? d->g_node_2() : d->g_node_1())->geometry->position());
      sum += others.back();
    }
    if (others.size() < 3) return {};
    const HXL3_vec_3d middle = 1.0 / static_cast<double>(others.size()) * sum;
    HXL3_vec_3d normal;  // of the polygon
    for (const HXL3_vec_3d& a : others)
      for (const HXL3_vec_3d& b : others) {
        const HXL3_vec_3d across = cross(a - middle, b - middle);
        normal += dot(across, normal) < 0.0 ? -1.0 * across : across;
      }
    HXL3_dir_3d along;
    if (normalise(normal, along) == 0.0) return {};
    return 2.0 * dot(middle - body.geometry->position(), along) * along;
  }

  void go_across_some(HXL3_g_node& body) {
    for (const HXL3_d_node* d : solver_.constraints_on(body))
      if (any() > 0.0) shift(body, HXL3_translation_across(*d, body));
  }

  void take_some_as_parallel() {
    solver_.options.parallel.clear();
    for (const HXL3_d_node* d : solver_.linked.constraints)
      if (HXL3_may_be_parallel(*d) && any() > 0.0) solver_.options.parallel.insert(d);
  }

  static void turn(HXL3_g_node& body, const HXL3_dir_3d& axis, double angle) {
    body.geometry->apply_current(
        HXL3_transform_3d::rotation_about(body.centroid(), axis, std::sin(angle), std::cos(angle)));
  }
  static void shift(HXL3_g_node& body, const HXL3_vec_3d& displacement) {
    body.geometry->apply_current(HXL3_transform_3d::translation_by(displacement));
  }

  double any() { return 2.0 * solver_.random.uniform() - 1.0; }
  HXL3_vec_3d any_vector() {
    HXL3_vec_3d sum;
    for (const HXL3_dir_3d& each : axes_.axes()) sum += any() * each;
    return sum;
  }
  template <typename T>
  T any_of(const std::vector<T>& some) {
    return some[static_cast<std::size_t>(solver_.random.uniform() * static_cast<double>(some.size()))];
  }

  HXL3_joint_solver& solver_;
  const HXL3_main_axes axes_ = solver_.linked.axes_of_faces().value_or(HXL3_main_axes());
};

}  // namespace

bool HXL3_hop_basins(HXL3_joint_solver& solver, std::size_t restarts) {
  return basin_hopping(solver).run(restarts);
}
