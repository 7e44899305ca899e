#pragma once

#include <array>
#include <unordered_map>
#include <vector>

#include "foundation/bounding_box.h"
#include "foundation/globals.h"
#include "foundation/main_axes.h"
#include "foundation/transform_3d.h"
#include "model/answer_cache.h"
#include "nodes/basic_g_node.h"
#include "nodes/kinds_seen.h"

class HXL3_d_node;
class HXL3_e_node;
class HXL3_preproc;
class HXL3_r_node;
class HXL3_v_node;

// The geometry and constraints that the application has changed since the last evaluation. If changes aren't
// tracked, anything may have changed.
class HXL3_changes {
 public:
  bool are_known() const { return are_known_; }
  bool are_none() const { return are_known_ && geometry_.empty() && constraints_.empty(); }
  const std::vector<HXL3_basic_g_node*>& geometry() const { return geometry_; }
  const std::vector<HXL3_v_node*>& constraints() const { return constraints_; }

  void add(HXL3_basic_g_node& moved) {
    if (are_known_) geometry_.push_back(&moved);
  }
  void add(HXL3_v_node& changed) {
    if (are_known_) constraints_.push_back(&changed);
  }
  void remove(const HXL3_v_node& erased) { std::erase(constraints_, &erased); }
  void remove(const HXL3_basic_g_node& erased) { std::erase(geometry_, &erased); }
  void start_tracking() { *this = {}, are_known_ = true; }
  void stop_tracking() {
    if (are_known_) *this = {};
  }

 private:
  std::vector<HXL3_basic_g_node*> geometry_;
  std::vector<HXL3_v_node*> constraints_;
  bool are_known_ = false;
};

// The constraint graph of a dimension system. The driver owns it.
struct HXL3_node_lists {
  HXL3_g_node_list unknown_g_nodes{this};   // new since the last evaluation, or all after a reset
  HXL3_g_node_list resolved_g_nodes{this};  // evaluated

  HXL3_typed_list<HXL3_d_node> d_nodes;
  HXL3_typed_list<HXL3_e_node> e_nodes;
  HXL3_typed_list<HXL3_r_node> r_nodes;

  HXL3_kinds_seen seen;
  int node_count = 0;  // geometry and constraints that have ever been created

  HXL3_changes changes;
  HXL3_answer_cache geometry_answers;  // and about variables
  HXL3_answer_cache dimension_answers;
  // Motions of geometry within its rigid set since the last evaluation, caused by the application's own
  // solves.
  std::unordered_map<HXL3_g_node*, HXL3_transform_3d> motions_within_sets;
  HXL3_bounding_box bounding_box;  // of the model at the start of the evaluation
  // For the unknowns of a body, for sizes, and for choices in which any axes would do. In a drawing, and if
  // parts have faces, these are the main axes of the model at the start of the evaluation. So parts and
  // corners end in the same places when the whole is rotated. Otherwise they are the coordinate axes.
  HXL3_main_axes reference_axes;

  // rigid sets that can't move because of fixed members, in this evaluation
  std::vector<HXL3_set_g_node*> determined_sets;
  HXL3_preproc* preproc = nullptr;  // implied constraints; owned by the driver

  std::array<HXL3_g_node_list*, 2> g_node_lists() { return {&unknown_g_nodes, &resolved_g_nodes}; }
};

// The graph of the current system.
inline HXL3_node_lists& HXL3_current_graph() { return *HXL3_current_globals().graph; }
