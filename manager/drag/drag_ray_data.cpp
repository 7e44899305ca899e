/*
 * Draws geometry to a ray, which leaves it free to be anywhere along the view. take_hold remembers
 * the first ray and a place for each dragged geometry, with places_ parallel to dragged_. From
 * these, ray_of tells which ray geometry i is drawn to and place_now where its place has got to;
 * pulling, holding and the test for arrival all rest on these two. Only the first geometry stands
 * for the hand in the trail.
 */
#include "drag/drag_ray_data.h"

#include <algorithm>

#include "nodes/g_node.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"
#include "values/cir_3d.h"

bool HXL3_drag_ray_data::goes_on_with(const HXL3_drag_data& next) {
  const auto* by_ray = dynamic_cast<const HXL3_drag_ray_data*>(&next);
  if (!by_ray || dragged_ != by_ray->dragged_) return false;
  // The way of this step starts where the ray stands now, which after stop_hand_at can be short of
  // next_ray_.
  last_ray_ = ray;
  ray = next_ray_ = by_ray->ray;
  return true;
}

void HXL3_drag_ray_data::take_hold() {
  HXL3_drag_data::take_hold();
  first_ray_ = last_ray_ = next_ray_ = ray;
  for (HXL3_g_node* node : dragged_) {
    const HXL3_transform_3d to_start = node->set_or_self()->geometry->motion_since_start().inverse();
    const HXL3_vec_3d at = node->geometry->position();
    const bool is_curve = node->type == HXL3_g_node_type::spline_curve;
    places_.push_back(node->as_set_g_node() ? ray.point
                                            : to_start.apply_to_point(is_curve ? ray.project(at) : at));
  }
}

HXL3_ray_3d HXL3_drag_ray_data::ray_of(std::size_t i) const {
  if ((i == 0 && !is_beside) || dragged_[i]->as_set_g_node()) return ray;
  // Projecting the first starting point makes it irrelevant where on its line the new ray starts.
  // If the first ray runs down z through x = 0 and the new one through x = 2, a place at x = 3
  // gets a parallel ray through x = 5.
  const HXL3_transform_3d moved = HXL3_transform_3d::align(first_ray_.point, first_ray_.direction,
                                                           ray.project(first_ray_.point), ray.direction);
  return {moved.apply_to_point(places_[i]), ray.direction};
}

HXL3_vec_3d HXL3_drag_ray_data::place_now(std::size_t i) const {
  return dragged_[i]->set_or_self()->geometry->motion_since_start().apply_to_point(places_[i]);
}

void HXL3_drag_ray_data::go_to_hand() {
  const auto draw = [this](HXL3_subdiagram& system) {
    for (std::size_t i = 0; i < dragged_.size(); ++i) {
      HXL3_g_node& node = *dragged_[i];
      // A line or circle may meet the ray anywhere along itself, so its own place isn't used;
      // anything else is pulled by its place, and its rigid set comes along.
      if (node.type == HXL3_g_node_type::line || node.type == HXL3_g_node_type::circle)
        system.add_row<HXL3_curve_to_ray_row>(node, ray_of(i));
      else
        system.add_row<HXL3_point_to_ray_row>(*node.set_or_self(), place_now(i), ray_of(i));
    }
  };
  pull(draw, turning::free);
}

void HXL3_drag_ray_data::stop_hand_at(double part) {
  // Only the starting point is interpolated: between x = 0 and x = 4, part = 0.25 gives x = 1. The
  // direction is that of the new ray from the first part on.
  const HXL3_vec_3d from = last_ray_.project(places_.front()), to = next_ray_.project(places_.front());
  ray = {from + part * (to - from), next_ray_.direction};
}

HXL3_drag_trail::hand HXL3_drag_ray_data::hand() const { return {ray_of(0).project(places_.front())}; }

HXL3_drag_trail::hand HXL3_drag_ray_data::hand_now() const { return {place_now(0)}; }

// Along the view, and it may turn there.
bool HXL3_drag_ray_data::may_slide_at_hand(const HXL3_g_node& body) const {
  return body.type == HXL3_g_node_type::set || body.type == HXL3_g_node_type::point;
}

void HXL3_drag_ray_data::hold_at_hand(HXL3_subdiagram& system) const {
  for (std::size_t i = 0; i < dragged_.size(); ++i) {
    HXL3_g_node& body = *dragged_[i]->set_or_self();
    const HXL3_vec_3d place = place_now(i);
    // The row's ray runs through the present place, so the body can still slide in depth but not
    // sideways.
    if (may_slide_at_hand(body))
      system.add_row<HXL3_held_row<HXL3_point_to_ray_row>>(body, place, HXL3_ray_3d(place, ray.direction));
  }
}

HXL3_vec_3d HXL3_drag_ray_data::place_at_hand(const HXL3_g_node& body) const {
  const auto is_its = [&body](HXL3_g_node* node) { return node->set_or_self() == &body; };
  // Expects a body with a dragged node; where several belong to it, the first one's place counts.
  return place_now(std::ranges::find_if(dragged_, is_its) - dragged_.begin());
}

// Not along the view.
HXL3_vec_3d HXL3_drag_ray_data::seen_from_hand(const HXL3_vec_3d& way) const {
  // Takes away the share along the ray, relying on a direction of unit length: seen along z, (1,
  // 2, 3) becomes (1, 2, 0).
  return way - dot(way, ray.direction) * ray.direction;
}

bool HXL3_drag_ray_data::has_arrived() const {
  for (std::size_t i = 0; i < dragged_.size(); ++i) {
    const HXL3_geometry& geometry = *dragged_[i]->geometry;
    const HXL3_ray_3d to = ray_of(i);
    double distance = to.distance_to_point(place_now(i));
    // Lines and circles have arrived as soon as they touch the ray, wherever their place is by
    // then.
    if (geometry.solving_kind() == HXL3_g_node_type::line)
      distance = to.distance_to_line(HXL3_ray_3d(geometry));
    else if (geometry.solving_kind() == HXL3_g_node_type::circle)
      distance = to.distance_to_point(HXL3_cir_3d(geometry).closest_to_line(to));
    if (!HXL3_is_zero_length(distance)) return false;
  }
  return true;
}
