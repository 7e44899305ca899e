#pragma once

#include <ranges>
#include <vector>

#include "judge/contradictions.h"
#include "nodes/each_node.h"
#include "nodes/g_node.h"

// Temporary changes of the graph during a placement.

// One constraint of each conflict is out of the graph.
class HXL3_left_out {
 public:
  explicit HXL3_left_out(HXL3_contradictions& contradictions) : contradictions_(contradictions) {
    contradictions_.take_out();
  }
  ~HXL3_left_out() { contradictions_.put_back(); }
  HXL3_left_out(const HXL3_left_out&) = delete;
  HXL3_left_out& operator=(const HXL3_left_out&) = delete;

 private:
  HXL3_contradictions& contradictions_;
};

// The placement may start elsewhere than where the geometry was drawn. In the end both motions count as one
// step, which an undo takes back.
class HXL3_moved_start {
 public:
  explicit HXL3_moved_start(HXL3_node_lists& lists) : lists_(lists) {}
  ~HXL3_moved_start() {
    for (const motion& each : motions_ | std::views::reverse)
      each.geometry->start_from(each.source, each.change);
  }
  HXL3_moved_start(const HXL3_moved_start&) = delete;
  HXL3_moved_start& operator=(const HXL3_moved_start&) = delete;

  void move_here() {  // to where the geometry is now
    HXL3_for_each_g_node(lists_, [this](HXL3_basic_g_node& node) {
      HXL3_g_node* g = node.as_any_g_node();
      if (!g || g->is_auxiliary() || !g->geometry->has_changed()) return;
      motions_.push_back({g->geometry.get(), g->geometry->source_data(), g->geometry->current_change()});
      g->geometry->start_from_here();
    });
  }

 private:
  struct motion {
    HXL3_geometry* geometry;
    HXL3_geometry_data source;
    HXL3_geometry_change change;
  };

  HXL3_node_lists& lists_;
  std::vector<motion> motions_;
};
