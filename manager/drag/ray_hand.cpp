
/*
 * A hand that draws geometry to a ray rather than to a point, so that places stay free along the
 * ray. `take_hold` stores one grip for each dragged node, and the targets and tests use these
 * grips by the same index. With each step `goes_on_with` takes over the next ray, and `stop_at`
 * can then choose a ray between the last and the next.
 */
#include "drag/hand.h"
#include "nodes/set_g_node.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"
#include "values/cir_3d.h"
#include "values/ray_3d.h"

namespace {

class ray_hand final : public HXL3_hand {
 public:
  ray_hand(std::vector<HXL3_g_node*> dragged, const HXL3_ray_3d& ray, bool are_points_of_curve)
      : HXL3_hand(std::move(dragged)),
        are_points_of_curve_(are_points_of_curve),
        ray_(ray),
        first_ray_(ray),
        last_ray_(ray),
        next_ray_(ray) {}

  // The next hand must drag the same nodes in the same order, because the grips are kept.
  // Otherwise nothing changes.
  bool goes_on_with(const HXL3_hand& next) override {
    const auto* by_ray = dynamic_cast<const ray_hand*>(&next);
    if (!by_ray || dragged_ != by_ray->dragged_) return false;
    // The present ray and not `next_ray_`: after `stop_at`, the new step starts where the last one
    // was cut short.
    last_ray_ = ray_;
    ray_ = next_ray_ = by_ray->ray_;
    return true;
  }

  // Holds a rigid set at the point of the first ray, where the user has picked it, and a curve where the ray
  // passes it.
  void take_hold(const HXL3_dragged_mechanism&) override {
    for (HXL3_g_node* node : dragged_) {
      HXL3_g_node& body = *node->set_or_self();
      const HXL3_vec_3d at = node->geometry->position();
      const bool is_curve = node->type == HXL3_g_node_type::spline_curve;
      grips_.push_back(
          {&body, node->as_set_g_node() ? ray_.point : at_start(body, is_curve ? ray_.project(at) : at)});
    }
  }

  // --- The target ---

  std::vector<HXL3_hand_goal> goals() const override {
    // The ray is read when the rows are added, so a later `stop_at` counts. The hand has to
    // outlive its goals.
    return {{[this](HXL3_subdiagram& system) {
      for (std::size_t i = 0; i < dragged_.size(); ++i) {
        HXL3_g_node& node = *dragged_[i];
        // A line or circle may meet the ray anywhere along itself. Of other nodes, the place held
        // has to come to it.
        if (node.type == HXL3_g_node_type::line || node.type == HXL3_g_node_type::circle)
          system.add_row<HXL3_curve_to_ray_row>(node, ray_of(i));
        else
          system.add_row<HXL3_point_goal_row>(*grips_[i].body, grips_[i].place(), ray_of(i));
      }
    }}};
  }

  bool has_arrived() const override {
    for (std::size_t i = 0; i < dragged_.size(); ++i) {
      const HXL3_geometry& geometry = *dragged_[i]->geometry;
      const HXL3_ray_3d to = ray_of(i);
      // Holds for points and sets; lines and circles replace it with the distance of the whole
      // curve, to match their goal rows.
      double distance = to.distance_to_point(grips_[i].place());
      if (geometry.solving_kind() == HXL3_g_node_type::line)
        distance = to.distance_to_line(HXL3_ray_3d(geometry));
      else if (geometry.solving_kind() == HXL3_g_node_type::circle)
        distance = to.distance_to_point(HXL3_cir_3d(geometry).closest_to_line(to));
      if (!HXL3_is_zero_length(distance)) return false;
    }
    return true;
  }

  void stop_at(double part) override {
    // The rays are compared near the place held, as their own points may lie anywhere along them.
    // From (0, 0, 0) to (8, 0, 0), a part of 0.25 gives (2, 0, 0). The direction is that of the
    // next ray for any part.
    const HXL3_vec_3d& place = grips_.front().at_start;
    const HXL3_vec_3d from = last_ray_.project(place), to = next_ray_.project(place);
    ray_ = {from + part * (to - from), next_ray_.direction};
  }

  HXL3_drag_trail::hand target() const override { return {ray_of(0).project(grips_.front().at_start)}; }
  HXL3_drag_trail::hand target_here() const override { return {grips_.front().place()}; }
  HXL3_vec_3d visible_part(const HXL3_vec_3d& displacement) const override {
    // With a ray along z, a displacement of (3, 0, 50) leaves (3, 0, 0). `can_be_followed` thus
    // doesn't reject a body for sliding along the ray.
    return displacement - dot(displacement, ray_.direction) * ray_.direction;
  }

  // --- What it holds ---

  // Along the ray, and about the place held.
  bool leaves_freedom(const HXL3_g_node& body) const override {
    return body.type == HXL3_g_node_type::set || body.type == HXL3_g_node_type::point;
  }

  void add_held_rows(HXL3_subdiagram& system) const override {
    for (const grip& each : grips_)
      if (const HXL3_vec_3d place = each.place(); leaves_freedom(*each.body))
        system.add_row<HXL3_held_row<HXL3_point_goal_row>>(*each.body, place,
                                                           HXL3_ray_3d(place, ray_.direction));
  }

 private:
  HXL3_ray_3d ray_of(std::size_t i) const {
    if ((i == 0 && !are_points_of_curve_) || dragged_[i]->as_set_g_node()) return ray_;
    // Other nodes get parallel rays that keep their distances. If a ray along z shifts by 5 in x,
    // a place that started at (1, 2, 0) is drawn to the ray through (6, 2, 0).
    const HXL3_transform_3d moved = HXL3_transform_3d::align(first_ray_.point, first_ray_.direction,
                                                             ray_.project(first_ray_.point), ray_.direction);
    return {moved.apply_to_point(grips_[i].at_start), ray_.direction};
  }

  // If set, the first node too gets a ray through its own grip, unless it is a set.
  const bool are_points_of_curve_;
  HXL3_ray_3d ray_, first_ray_, last_ray_, next_ray_;  // now, at first, and before and after this step
};

}  // namespace

std::unique_ptr<HXL3_hand> HXL3_hold_by_ray(std::vector<HXL3_g_node*> dragged, const HXL3_ray_3d& ray,
                                            bool are_points_of_curve) {
  // The grips are still empty here: `take_hold` has to come before goals and targets are asked
  // for.
  return std::make_unique<ray_hand>(std::move(dragged), ray, are_points_of_curve);
}
