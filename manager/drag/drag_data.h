#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "drag/led_bodies.h"
#include "drag/trail.h"
#include "interface/enumerations.h"
#include "linked/linked_bodies.h"

class HXL3_kept_places;
class HXL3_normal_equations;
class HXL3_stated_constraints;
class HXL3_subdiagram;
class HXL3_v_node;
class HXL3_variable_g_node;
struct HXL3_subdiagram_state;

// How everything else shall behave, and whether the dragged geometry must get where the hand is.
struct HXL3_drag_settings {
  HXL3_drag_mode mode = HXL3_DRAG_MINIMUM_MOVE;
  HXL3_drag_option option = HXL3_DRAG_POSSIBLE;

  bool operator==(const HXL3_drag_settings&) const = default;
};

// A drag, from its first call on: the geometry that the hand has taken hold of, and what hangs on it. The
// driver keeps it as long as the calls go on with the same drag.
//
// In every step the dragged geometry goes to the hand, as far as the constraints allow near where everything
// is. The others stay as long as those that are nearer can make way (minimum move), or all share the movement
// (relaxation). Or else they come along (maximum move).
class HXL3_drag_data {
 public:
  HXL3_drag_data(std::span<HXL3_g_node* const> dragged, HXL3_drag_settings asked);
  virtual ~HXL3_drag_data() = default;
  HXL3_drag_data(const HXL3_drag_data&) = delete;
  HXL3_drag_data& operator=(const HXL3_drag_data&) = delete;

  // Whether the next call goes on with this drag. Then this takes over where the hand is now.
  virtual bool goes_on_with(const HXL3_drag_data& next) = 0;
  virtual void take_hold();  // once the first call has evaluated the model: finds out what may move
  void follow_hand();
  virtual bool has_arrived() const = 0;  // where the hand is
  // Only what is close to the dragged geometry moves, as long as that is enough. Answers what joins in now,
  // or nothing.
  HXL3_linked_bodies take_more();
  // Before a further step: the application may have changed values. They hold after it, or contradict others,
  // and nothing moves.
  void take_what_has_changed();
  bool has_contradiction() const { return has_contradiction_; }

  const std::vector<HXL3_g_node*>& dragged() const { return dragged_; }
  const HXL3_linked_bodies& moving() const { return moving_; }
  const std::vector<HXL3_variable_g_node*>& variables() const { return variables_; }

  HXL3_drag_settings settings;
  bool moves_fixed = true;        // when that is dragged itself
  bool is_by_hand_alone = false;  // the present step, without an evaluation

 protected:
  // Adds what draws the dragged geometry to the hand.
  using pulls = std::function<void(HXL3_subdiagram&)>;

  virtual void go_to_hand() = 0;
  // From now on the hand is only there, on its way from where it was before this step.
  virtual void stop_hand_at(double part) = 0;
  virtual HXL3_drag_trail::hand hand() const = 0;
  virtual HXL3_drag_trail::hand hand_now() const = 0;  // that would leave all where they are
  // Some dragged bodies may move as long as they are no farther from the hand.
  virtual bool may_slide_at_hand(const HXL3_g_node& body) const = 0;
  virtual void hold_at_hand(HXL3_subdiagram& system) const = 0;
  virtual HXL3_vec_3d place_at_hand(const HXL3_g_node& body) const = 0;  // where it is taken hold of, now
  virtual HXL3_vec_3d seen_from_hand(const HXL3_vec_3d& way) const { return way; }  // by the user
  bool is_dragged(const HXL3_g_node& body) const;
  virtual bool stays(const HXL3_g_node&) const { return false; }  // though it hangs on what is dragged

  enum class turning { free, if_needed, none };
  // Takes the dragged geometry to where it is drawn, turned so.
  void pull(const pulls& add_pulls, turning how);

  double felt_reach_of(HXL3_g_node& body) const;
  bool may_grow(HXL3_g_node& body) const;

  std::vector<HXL3_g_node*> dragged_;
  std::vector<HXL3_g_node*> dragged_bodies_;  // their rigid sets, or themselves

 private:
  void find_linked(bool drags_fixed);
  void enter_variable(HXL3_variable_g_node& variable);
  void find_felt();
  void part_changed();

  void state_constraints(HXL3_stated_constraints& stated) const;
  void add_body(HXL3_subdiagram& system, HXL3_g_node& body, bool as_set) const;
  void commit(HXL3_subdiagram& system) const;
  bool try_pull(const pulls& add_pulls);
  void go_close_by(HXL3_subdiagram& system);
  bool have_slipped_apart(HXL3_subdiagram& system, bool is_stuck);
  bool can_be_followed(HXL3_subdiagram& system) const;
  bool is_caught(HXL3_subdiagram& system, HXL3_normal_equations& normal) const;
  bool strains_others(HXL3_subdiagram& system) const;
  std::vector<char> kept_columns(HXL3_subdiagram& system, bool may_turn) const;
  std::vector<char> kept_at_first(HXL3_subdiagram& system) const;
  std::vector<HXL3_g_node*> shaping_bodies() const;
  bool reach_hand(HXL3_subdiagram& system, HXL3_normal_equations& normal);
  void begin_alike(HXL3_subdiagram& system, HXL3_normal_equations& normal, std::span<const char> kept) const;
  void come_near(HXL3_subdiagram& system, HXL3_normal_equations& normal);
  void bring_along(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                   const HXL3_subdiagram_state& start) const;

  // Where a step has led, in case that another way is no better.
  struct outcome;
  outcome reached() const;
  void return_to(const outcome& reached);

  void take_step(const HXL3_kept_places& start);
  void go_in_parts(const HXL3_kept_places& start);
  bool follow_in_parts();  // of the way of the hand; false where all would leap, or stay behind

  // Towards where the drag began, as far as the hand lets them.
  void come_off_dead_end(const HXL3_kept_places& start);
  void come_back_to_hand(const HXL3_kept_places& start);
  HXL3_linked_bodies moving_with_numbers() const;
  void settle();
  void slide_home(double longest_way, bool is_at_hand);
  void hold_directions(HXL3_subdiagram& system) const;
  void draw_home(HXL3_subdiagram& system, std::size_t i) const;
  std::array<HXL3_vec_3d, 2> arrows_of(HXL3_g_node& body) const;  // by which it can be seen how it is turned

  HXL3_linked_bodies add_next_bodies();

  HXL3_linked_bodies linked_;                     // nearest first
  std::vector<std::size_t> constraint_counts_;    // on each of these and all before it
  HXL3_linked_bodies moving_;                     // the first of them
  HXL3_led_bodies led_;                           // among all of these
  std::vector<HXL3_d_node*> felt_;                // of its constraints, those that don't join led ones
  std::vector<HXL3_variable_g_node*> variables_;  // on its constraints, and tied to these by equations
  std::vector<HXL3_v_node*> equations_;
  std::vector<int> levels_;  // from the dragged geometry, in constraints, of each moving body
  HXL3_drag_trail trail_;
  std::vector<HXL3_d_node*> side_by_side_;  // constraints whose axes have to stay parallel
  turning turning_ = turning::free;
  bool is_enough_ = true;   // that these move
  bool can_settle_ = true;  // they can move while the dragged geometry stays
  bool has_contradiction_ = false;
  bool goes_on_ = false;     // to the hand, with the next step
  bool went_on_ = false;     // so with this one
  bool comes_back_ = false;  // from where it hung, though that was nearer
  double left_ = 0.0;        // between the hand and what is dragged
  double size_ = 0.0;        // of all that hangs together
  double arm_ = 0.0;         // how far the largest of the bodies reaches
};
