#include <algorithm>
#include <cmath>

#include "drag/hand.h"
#include "drag/mechanism.h"
#include "foundation/thresholds.h"
#include "linked/body_places.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"
#include "values/ray_3d.h"

namespace {

constexpr HXL3_dir_3d world_axes[] = {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()};

// A body that is dragged by a point of it is held there.
const HXL3_g_node* point_held_of(const HXL3_g_node& body, const std::vector<HXL3_g_node*>& dragged) {
  const auto held = std::ranges::find_if(dragged, [&body](HXL3_g_node* node) {
    return node != &body && node->set_or_self() == &body &&
           node->has_type(HXL3_kind_bit(HXL3_g_node_type::point));
  });
  return held == dragged.end() ? nullptr : *held;
}

// Pulled beside its axis, a wheel or a shaft would only spin. So it is held at a joint close to its middle.
// Any other body is held at the mean position of its geometry. Its middle may be at a joint in which its
// faces meet, and the body would turn quickly about that.
HXL3_vec_3d place_to_hold(HXL3_g_node& body, double arm, std::span<HXL3_d_node* const> constraints) {
  const HXL3_vec_3d middle = HXL3_middle_of(body);
  HXL3_vec_3d place = body.centroid();
  double nearest = HXL3_small_fraction * arm;
  const auto try_place = [&](const HXL3_vec_3d& joint) {
    if (distance(joint, middle) >= nearest) return;
    nearest = distance(joint, middle);
    place = joint;
  };
  for (const HXL3_d_node* d : constraints)
    for (HXL3_g_node* end : HXL3_ends_of(*d)) {
      if (!end || end->set_or_self() != &body) continue;
      const HXL3_geometry& geometry = *end->geometry;
      if (geometry.has_axis()) try_place(HXL3_ray_3d(geometry).project(middle));
      if (end->has_type(HXL3_kind_bit(HXL3_g_node_type::point) | HXL3_kind_bit(HXL3_g_node_type::sphere)))
        try_place(geometry.position());
    }
  return place;
}

class motion_hand final : public HXL3_hand {
 public:
  motion_hand(std::vector<HXL3_g_node*> dragged, const HXL3_transform_3d& motion, HXL3_g_node* axis)
      : HXL3_hand(std::move(dragged), axis), motion_(motion), next_motion_(motion) {}

  bool goes_on_with(const HXL3_hand& next) override {
    const auto* by_motion = dynamic_cast<const motion_hand*>(&next);
    if (!by_motion || dragged_ != by_motion->dragged_ || axis_ != by_motion->axis_) return false;
    has_turned_ |= !next_motion_.rotation_is_identity();
    last_motion_ = next_motion_;
    motion_ = next_motion_ = by_motion->motion_;
    return true;
  }

  void take_hold(const HXL3_dragged_mechanism& mechanism) override {
    for (HXL3_g_node* body : mechanism.dragged()) {
      const double arm = mechanism.arm_of(*body);
      const HXL3_g_node* point = point_held_of(*body, dragged_);
      const HXL3_vec_3d place =
          point ? point->geometry->position() : place_to_hold(*body, arm, mechanism.moving().constraints);
      grips_.push_back({body, at_start(*body, place), arm});
    }
  }

  // --- The target ---

  // The rotation comes first: if a door is dragged about a distant axis, it turns by the same angle on its
  // hinges. If it is only translated, it turns as far as its place requires.
  std::vector<HXL3_hand_goal> goals() const override {
    using rotation = HXL3_dragged_rotation;
    const auto to_directions = [this](HXL3_subdiagram& system) { add_direction_rows(system); };
    const auto to_places = [this](HXL3_subdiagram& system) {
      for (const grip& each : grips_) {
        // About this pivot, no rotation changes the gap. So Newton's method needs fewer steps.
        system.entry(*each.body).carrier->body.start_at(each.place());
        system.add_row<HXL3_point_goal_row>(*each.body, each.place(),
                                            motion_of(*each.body).apply_to_point(each.at_start));
      }
    };
    if (!turns()) return {{to_places, rotation::if_needed}};
    return {{to_directions, rotation::free}, {to_places, rotation::none}};
  }

  bool turns() const override {
    return !std::ranges::all_of(grips_, [this](const grip& each) { return leaves_freedom(*each.body); });
  }

  bool has_arrived() const override {
    return std::ranges::all_of(grips_, [this](const grip& each) { return is_there(each); });
  }

  void stop_at(double part) override {
    const HXL3_vec_3d& place = grips_.front().at_start;
    const HXL3_vec_3d from = last_motion_.apply_to_point(place), to = next_motion_.apply_to_point(place);
    const HXL3_axis_angle turn = HXL3_rotation_axis_angle((next_motion_ * last_motion_.inverse()).rotation);
    const double angle = part * std::atan2(turn.sine, turn.cosine);
    motion_.rotation =
        HXL3_rotation_from_axis_angle(turn.axis, std::sin(angle), std::cos(angle)) * last_motion_.rotation;
    motion_.place_point(place, from + part * (to - from));
  }

  HXL3_drag_trail::hand target() const override {
    return points_by([this](const HXL3_g_node& body) { return motion_of(body); });
  }
  HXL3_drag_trail::hand target_here() const override {
    return points_by([](const HXL3_g_node& body) { return body.geometry->motion_since_start(); });
  }

  // --- What it holds ---

  // A body is free to turn if the hand has never turned it. After a full turn, the hand still holds it.
  bool leaves_freedom(const HXL3_g_node& body) const override {
    return !has_turned_ && motion_of(body).rotation_is_identity();
  }

  void add_held_rows(HXL3_subdiagram& system) const override {
    for (const grip& each : grips_)
      if (const HXL3_vec_3d place = each.place(); leaves_freedom(*each.body))
        system.add_row<HXL3_held_row<HXL3_point_goal_row>>(*each.body, place, place);
  }

 private:
  HXL3_transform_3d motion_of(const HXL3_g_node& body) const {
    for (HXL3_g_node* node : dragged_)
      if (node->move_record && node->set_or_self() == &body) return node->move_record->transform;
    return motion_;
  }

  HXL3_drag_trail::hand points_by(auto motion_of_body) const {
    HXL3_drag_trail::hand points;
    for (const grip& each : grips_) {
      const HXL3_transform_3d motion = motion_of_body(*each.body);
      points.push_back(motion.apply_to_point(each.at_start));
      for (const HXL3_dir_3d& along : world_axes) points.push_back(motion.apply_to_vector(each.arm * along));
    }
    return points;
  }

  void add_direction_rows(HXL3_subdiagram& system) const {
    for (const grip& each : grips_) {
      HXL3_g_node& body = *each.body;
      if (body.geometry->n_rotation_dof() == 0) continue;
      const HXL3_transform_3d now = body.geometry->motion_since_start(), to = motion_of(body);
      const double length = each.arm / std::sqrt(3.0);  // of each of three arrows, which count together
      for (const HXL3_dir_3d& along : world_axes)
        system.add_row<HXL3_arrow_goal_row>(body, length * now.apply_to_vector(along),
                                            length * to.apply_to_vector(along));
    }
  }

  bool is_there(const grip& each) const {
    const HXL3_g_node& body = *each.body;
    const HXL3_transform_3d missing = motion_of(body) * body.geometry->motion_since_start().inverse();
    const auto stays = [&missing](const HXL3_vec_3d& point) {
      return coincident(missing.apply_to_point(point), point);
    };
    if (const HXL3_g_node* held = point_held_of(body, dragged_)) return stays(held->geometry->position());
    const HXL3_vec_3d centre = body.centroid();
    return stays(centre) &&
           (body.geometry->n_rotation_dof() == 0 || std::ranges::all_of(world_axes, [&](const auto& along) {
              return stays(centre + each.arm * along);
            }));
  }

  HXL3_transform_3d motion_, last_motion_, next_motion_;  // now, and before and after this step
  bool has_turned_ = false;                               // before this step
};

}  // namespace

std::unique_ptr<HXL3_hand> HXL3_hold_by_motion(std::vector<HXL3_g_node*> dragged,
                                               const HXL3_transform_3d& motion, HXL3_g_node* axis) {
  return std::make_unique<motion_hand>(std::move(dragged), motion, axis);
}
