#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "drag/trail.h"

class HXL3_dragged_mechanism;
class HXL3_subdiagram;
struct HXL3_ray_3d;

// Whether the dragged bodies may turn while they are drawn to the hand.
enum class HXL3_dragged_rotation {
  free,
  if_needed,  // the hand only translates them: they turn if it isn't reached otherwise
  none,       // an earlier goal of the hand has turned them
};

// Rows that draw a system to the hand. Their distances are minimised.
struct HXL3_hand_goal {
  std::function<void(HXL3_subdiagram&)> add_rows;
  HXL3_dragged_rotation rotation = HXL3_dragged_rotation::free;
};

// The hand of the user: where it holds the dragged bodies, and the target of each step.
class HXL3_hand {
 public:
  HXL3_hand(std::vector<HXL3_g_node*> dragged, HXL3_g_node* axis = nullptr)
      : dragged_(std::move(dragged)), axis_(axis) {}
  virtual ~HXL3_hand() = default;

  const std::vector<HXL3_g_node*>& dragged() const { return dragged_; }
  HXL3_g_node* axis() const { return axis_; }  // of a rotation: geometry that stays. Null if it isn't given
  // Whether the next call continues the same drag. Then this hand takes over its target.
  virtual bool goes_on_with(const HXL3_hand& next) = 0;
  // Chooses the points at which the hand holds the dragged bodies, at their present places.
  virtual void take_hold(const HXL3_dragged_mechanism& mechanism) = 0;

  // --- The target of a step ---

  virtual std::vector<HXL3_hand_goal> goals() const = 0;  // in the order in which they are reached
  virtual bool turns() const { return false; }            // whether the hand rotates a body
  virtual bool has_arrived() const = 0;                   // whether the dragged geometry is at the target
  // Shortens the step to this part of the path from the last target.
  virtual void stop_at(double part) = 0;
  virtual HXL3_drag_trail::hand target() const = 0;
  virtual HXL3_drag_trail::hand target_here() const = 0;  // the target that the dragged geometry has reached
  // The part of a displacement that the user sees.
  virtual HXL3_vec_3d visible_part(const HXL3_vec_3d& displacement) const { return displacement; }

  // --- What it holds ---

  HXL3_vec_3d place_held(const HXL3_g_node& body) const;
  // Whether the body can still move while the hand holds that place.
  virtual bool leaves_freedom(const HXL3_g_node& body) const = 0;
  virtual void add_held_rows(HXL3_subdiagram& system) const = 0;  // equations that keep these places

 protected:
  struct grip {
    HXL3_g_node* body;
    HXL3_vec_3d at_start;  // the place held, as the body was when the drag began
    double arm = 0.0;      // by which its rotation counts as a length

    HXL3_vec_3d place() const;  // now
  };
  static HXL3_vec_3d at_start(const HXL3_g_node& body, const HXL3_vec_3d& place);

  const std::vector<HXL3_g_node*> dragged_;
  HXL3_g_node* const axis_;
  std::vector<grip> grips_;
};

// The target is a rigid motion, counted from where the drag began. Geometry with a move record has one of its
// own.
std::unique_ptr<HXL3_hand> HXL3_hold_by_motion(std::vector<HXL3_g_node*> dragged,
                                               const HXL3_transform_3d& motion = {},
                                               HXL3_g_node* axis = nullptr);
// The target is a ray from the eye through the point of the screen where the user sees the hand. The first
// geometry is drawn to that, and each further one to a parallel ray through its own place. The points of a
// curve all keep their distance from the ray.
std::unique_ptr<HXL3_hand> HXL3_hold_by_ray(std::vector<HXL3_g_node*> dragged, const HXL3_ray_3d& ray,
                                            bool are_points_of_curve);
