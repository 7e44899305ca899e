#pragma once

#include <optional>
#include <vector>

#include "driver/driver_part.h"
#include "linked/linked_nodes.h"

class HXL3_basic_g_node;
class HXL3_d_node;
class HXL3_v_node;
struct HXL3_model_part;
struct HXL3_tied_numbers;

// Between two evaluations the application mostly changes a value or two, a constraint comes or goes, or
// nothing happens at all. What that doesn't concern stays where it is and keeps its status.
class HXL3_local_evaluation : HXL3_driver_part {
 public:
  explicit HXL3_local_evaluation(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  // What the application has to hear of it.
  struct news {
    bool is_new_graph = false;
    HXL3_linked_bodies moved = {};
    std::vector<HXL3_linked_nodes> judged = {};
    bool concerns_all = false;
  };

  // Places what the changes concern, and judges it. None when it takes more than that, or when something has
  // moved that should stay.
  std::optional<news> follow_changes(HXL3_evaluate_mode asked, HXL3_g_node_span staying = {});
  bool have_come_in_vain() const { return have_come_in_vain_; }  // newcomers, while it followed
  void tell(const news& found);
  void output_moved(const HXL3_linked_bodies& moved);

  bool is_graph_known() const;  // what the last evaluation found out about it still holds
  void expect_any_change();     // the next evaluation looks at everything
  void judge_later(const std::vector<HXL3_g_node*>& bodies);  // though they have their places
  void forget_unjudged() { unjudged_.clear(); }
  void leave_out(const HXL3_g_node& gone) { std::erase(unjudged_, &gone); }

  // --- A change of the graph (changed_graph.cpp) ---

  bool is_rest_known() const;
  bool is_rest_known(HXL3_driver_state reached) const;
  bool keeps_rest();  // what was found out about it; else the system is reset
  void open(HXL3_basic_g_node& node);
  void open_around(HXL3_g_node& g);
  void open_for_new(HXL3_d_node& d);
  void open_for_erasing(HXL3_g_node& g);

 private:
  std::optional<HXL3_linked_bodies> place(const HXL3_changes& changes, bool is_new_graph, bool keeps_order);
  std::optional<HXL3_linked_bodies> place_in_order(const HXL3_changes& changes);
  std::optional<HXL3_tied_numbers> tell_numbers_anew(HXL3_changes& changes, bool& keeps_order);
  void judge(news& found, const HXL3_changes& changes);
  // Not what numbers that only geometry tells, or curves and surfaces that are known by evaluation, have a
  // part in.
  static bool can_be_judged_alone(HXL3_v_node& v);
  std::optional<std::vector<HXL3_linked_nodes>> judge_around(const HXL3_linked_bodies& concerned,
                                                             bool is_new_graph);

  bool has_new_graph() const;
  bool misses(const HXL3_changes& changes) const;  // doesn't hold where all are now
  void take_in_members();
  std::optional<HXL3_linked_bodies> place_open(const HXL3_changes& changes);
  bool goes_with_model(const HXL3_model_part& part) const;

  bool have_come_in_vain_ = false;
  std::vector<HXL3_g_node*> unjudged_;  // a hand has moved them, or other members tell how they can move
};
