#pragma once

#include "nodes/g_node.h"
#include "nodes/quantities/entry_nodes.h"

class HXL3_drag_data;

// Stands for a geometry that is pulled along a ray, together with its neighbours, which move with it.
class HXL3_drag_node : public HXL3_basic_g_node {
 public:
  // For one item of the drag, with the neighbours that it gathers.
  HXL3_drag_node(HXL3_g_node_list& list, HXL3_g_node& item, HXL3_drag_data& drag, int index);

  bool is_drag_node() const override { return true; }
  bool is_auxiliary() const override { return true; }

  HXL3_resolvability mark_resolved(bool nearest_first) override;
  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown, HXL3_node_list* dimensions,
                   int& freedoms) override;
  HXL3_placement compute_position(bool real_pass, bool propagate) override;
  void mark_not_changed(bool real_pass) override;
  void settle_failure() override;
  void reopen(HXL3_g_node_list& list);  // back into the graph, with its neighbours gathered anew
  void dissolve();                      // the drag pulls at the geometry itself then

  HXL3_typed_list<HXL3_di_node, HXL3_drag_node> members{this};
};
