#pragma once

#include <functional>
#include <span>
#include <vector>

#include "drag/trail.h"
#include "foundation/transform_3d.h"
#include "interface/enumerations.h"
#include "linked/linked_bodies.h"
#include "values/ray_3d.h"

class HXL3_equation_system;
class HXL3_kept_turn_row;
class HXL3_normal_equations;
class HXL3_v_node;
class HXL3_variable_g_node;
struct HXL3_group_places;

// How everything else shall behave, and whether the dragged geometry must get where the hand is.
struct HXL3_drag_manner {
  HXL3_drag_mode mode = HXL3_DRAG_MINIMUM_MOVE;
  HXL3_drag_option option = HXL3_DRAG_POSSIBLE;

  bool operator==(const HXL3_drag_manner&) const = default;
};

// A drag, from its first call on: the geometry that the hand has taken hold of, and what hangs on it. The
// driver keeps it as long as the calls go on with the same drag.
//
// In every step the dragged geometry goes to the hand, as far as the constraints allow near where everything
// is. The others change as little as they can from where they are: those that are further away last (minimum
// move), or all alike (relaxation). Or else they come along (maximum move).
class HXL3_drag_data {
 public:
  HXL3_drag_data(std::span<HXL3_g_node* const> dragged, HXL3_drag_manner asked);
  virtual ~HXL3_drag_data() = default;
  HXL3_drag_data(const HXL3_drag_data&) = delete;
  HXL3_drag_data& operator=(const HXL3_drag_data&) = delete;

  // Whether the next call goes on with this drag. Then this takes over where the hand is now.
  virtual bool goes_on_with(const HXL3_drag_data& next) = 0;
  // Once the first call has evaluated the model: finds out what may move. That needn't look at all when the
  // constraints hang where they were made.
  virtual void take_hold(const HXL3_node_lists& lists, bool are_constraints_in_place);
  void follow_hand();
  virtual bool has_arrived() const = 0;  // where the hand is
  // Only what is close to the dragged geometry moves, as long as that is enough. Answers what joins in now,
  // or nothing.
  HXL3_linked_bodies take_more();
  // Before a further step: the application may have changed values. They hold after it, or contradict others,
  // and nothing moves.
  void take_what_has_changed();
  bool has_contradiction() const { return has_contradiction_; }

  // Its rigid set, or the one that this was merged into, or itself.
  static HXL3_g_node& body_of(HXL3_g_node& node);

  const std::vector<HXL3_g_node*>& dragged() const { return dragged_; }
  const HXL3_linked_bodies& moving() const { return moving_; }
  const std::vector<HXL3_variable_g_node*>& variables() const { return variables_; }

  HXL3_drag_manner manner;
  bool moves_fixed = true;        // when that is dragged itself
  bool is_by_hand_alone = false;  // the present step, without an evaluation

 protected:
  // Adds what draws the dragged geometry to the hand.
  using pulls = std::function<void(HXL3_equation_system&)>;

  virtual void go_to_hand() = 0;
  virtual HXL3_drag_trail::hand hand() const = 0;
  virtual HXL3_drag_trail::hand hand_at_start() const = 0;
  bool is_dragged(const HXL3_g_node& body) const;
  double way_of_hand() const { return trail_.way(); }             // in this step
  virtual bool stays(const HXL3_g_node&) const { return false; }  // though it hangs on what is dragged

  // Tries another place before all go to the one that was found.
  using revision = std::function<void(HXL3_equation_system&, const HXL3_group_places& start)>;

  // Takes the dragged geometry to where it is drawn.
  void pull(const pulls& add_pulls, const revision& revise = {});
  HXL3_group_places go_close_by(HXL3_equation_system& system);  // answers from where
  // Draw a body to where a motion takes it from its place when the drag began, or only turn it so.
  static void draw_centre(HXL3_equation_system& system, HXL3_g_node& body, const HXL3_transform_3d& motion);
  void draw_directions(HXL3_equation_system& system, HXL3_g_node& body,
                       const HXL3_transform_3d& motion) const;

  double felt_reach_of(HXL3_g_node& body) const;
  bool may_grow(HXL3_g_node& body) const;

  std::vector<HXL3_g_node*> dragged_;
  std::vector<HXL3_g_node*> dragged_bodies_;  // their rigid sets, or themselves

 private:
  void enter_variable(HXL3_variable_g_node& variable);

  bool try_pull(const pulls& add_pulls, const revision& revise);
  bool have_slipped_apart(HXL3_equation_system& system, bool is_stuck);
  bool strains_others(HXL3_equation_system& system) const;
  void weigh(HXL3_equation_system& system, std::span<double> weights) const;
  std::vector<char> kept_at_first(HXL3_equation_system& system) const;
  bool lead_back(HXL3_equation_system& system, HXL3_normal_equations& normal) const;
  bool reach_hand(HXL3_equation_system& system, HXL3_normal_equations& normal) const;
  void come_near(HXL3_equation_system& system, HXL3_normal_equations& normal);
  void bring_along(HXL3_equation_system& system, HXL3_normal_equations& normal,
                   const HXL3_group_places& start) const;

  HXL3_linked_bodies add_next_bodies();

  HXL3_linked_bodies linked_;                     // nearest first
  std::vector<std::size_t> constraint_counts_;    // on each of these and all before it
  HXL3_linked_bodies moving_;                     // the first of them
  std::vector<HXL3_variable_g_node*> variables_;  // on its constraints, and tied to these by equations
  std::vector<HXL3_v_node*> equations_;
  std::vector<int> steps_away_;  // from the dragged geometry, in constraints, of each moving body
  HXL3_drag_trail trail_;
  HXL3_drag_trail::return_way way_back_;    // that the hand takes in this step
  std::vector<HXL3_d_node*> side_by_side_;  // constraints whose axes have to stay parallel
  bool is_enough_ = true;                   // of them
  bool has_contradiction_ = false;
  double left_ = 0.0;  // between the hand and what is dragged, since the last step
  double size_ = 0.0;  // of all that hangs together
  double arm_ = 0.0;   // how far the largest of the bodies reaches
};

// By a motion, which is told from where the drag began. Geometry with a move record has one of its own.
class HXL3_drag_explicit_data final : public HXL3_drag_data {
 public:
  using HXL3_drag_data::HXL3_drag_data;
  bool goes_on_with(const HXL3_drag_data& next) override;
  bool has_arrived() const override;

  HXL3_transform_3d motion;
  HXL3_g_node* axis = nullptr;  // stays where it is

 private:
  void go_to_hand() override;
  void spare_turns(HXL3_equation_system& system, const HXL3_group_places& start,
                   std::span<HXL3_kept_turn_row* const> turns_kept);
  HXL3_drag_trail::hand hand() const override;
  HXL3_drag_trail::hand hand_at_start() const override;
  HXL3_drag_trail::hand places_by(auto motion_of) const;
  HXL3_transform_3d motion_of_hand(const HXL3_g_node& body) const;  // since the drag began
  bool stays(const HXL3_g_node& body) const override;

  std::vector<HXL3_g_node*> only_shifted_;  // come along without being turned
};

// By a ray from the eye through the hand. The first geometry is drawn to it, and each further one to a
// parallel ray through its own place. A rigid set is taken hold of where the ray of the first call starts.
class HXL3_drag_ray_data final : public HXL3_drag_data {
 public:
  using HXL3_drag_data::HXL3_drag_data;
  bool goes_on_with(const HXL3_drag_data& next) override;
  void take_hold(const HXL3_node_lists& lists, bool are_constraints_in_place) override;
  bool has_arrived() const override;

  HXL3_ray_3d ray;

 private:
  void go_to_hand() override;
  HXL3_drag_trail::hand hand() const override;
  HXL3_drag_trail::hand hand_at_start() const override;
  HXL3_ray_3d ray_of(std::size_t i) const;
  HXL3_vec_3d place_now(std::size_t i) const;

  HXL3_ray_3d first_ray_;
  std::vector<HXL3_vec_3d> places_;  // where each was taken hold of
};
