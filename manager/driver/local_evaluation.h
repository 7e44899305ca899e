#pragma once

#include <optional>
#include <vector>

#include "driver/driver_part.h"
#include "linked/linked_nodes.h"

class HXL3_basic_g_node;
class HXL3_changes;
class HXL3_d_node;
class HXL3_v_node;
struct HXL3_model_part;
struct HXL3_tied_numbers;

// Between two evaluations the application mostly changes a value or two, a constraint comes or goes, or
// nothing happens at all. What that doesn't concern stays where it is and keeps its status.
class HXL3_local_evaluation : HXL3_driver_part {
 public:
  explicit HXL3_local_evaluation(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  // What has to be told of it.
  struct news {
    HXL3_linked_bodies moved = {};
    std::vector<HXL3_linked_nodes> judged = {};
    bool concerns_all = false;
  };

  // --- Where only values or places have changed (small_step.cpp) ---

  bool is_all_known(HXL3_evaluate_mode asked) const;  // what was found out about the graph still holds
  void expect_any_change();                           // the next evaluation looks at everything
  void follow_undo() { are_statuses_undone_ = true; }
  bool may_follow_changes(HXL3_evaluate_mode asked) const;
  // Places what the changes concern, if that is all that they concern, and none of it could stay that should.
  enum class small_step { done, leaves_others, impossible };
  small_step follow_changes(news& found, HXL3_g_node_span staying = {});
  void tell(const news& found);
  void output_moved(const HXL3_linked_bodies& moved);
  void judge_led(const HXL3_linked_bodies& led);  // by a drag

  // --- A change of the graph, and the evaluation after it (changed_graph.cpp) ---

  bool is_rest_known() const;
  bool keeps_rest();  // what was found out about it; else the system is reset
  void open(HXL3_basic_g_node& node);
  void open_around(HXL3_g_node& g);
  void open_for_new(HXL3_d_node& d);
  void open_for_erasing(HXL3_g_node& g);
  std::optional<news> place_changed_graph(HXL3_evaluate_mode asked);  // none when it takes more than that
  void forget_members() { with_other_members_.clear(); }
  void has_lost_member(HXL3_g_node& set) { with_other_members_.push_back(&set); }
  void leave_out(HXL3_g_node& g) { std::erase(with_other_members_, &g); }

 private:
  std::optional<HXL3_tied_numbers> tell_numbers_anew(HXL3_changes& changes);
  // Not what numbers that only geometry tells, or curves and surfaces that are known by evaluation, have a
  // part in.
  static bool can_be_judged_alone(HXL3_v_node& v);
  std::optional<std::vector<HXL3_linked_nodes>> judge_around(const HXL3_linked_bodies& moved);
  void judge_all_anew();
  static void report_statuses(const HXL3_linked_nodes& part);
  void take_in_members();
  bool goes_with_model(const HXL3_model_part& part) const;
  std::vector<HXL3_linked_nodes> judge_anew(const HXL3_model_part& part,
                                            const std::vector<HXL3_g_node*>& bodies);

  bool are_statuses_undone_ = false;  // told are those of an earlier evaluation
  std::vector<HXL3_g_node*>
      with_other_members_;  // sets to be judged: the one that told how they move has gone
};
