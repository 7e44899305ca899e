#pragma once

#include <span>

#include "foundation/transform_3d.h"
#include "search/all_connected_data.h"

// Carries what is linked to dragged geometry along, so that solving starts from there.
class HXL3_transform_for_drag_data final : public HXL3_all_connected_data {
 public:
  // `place` and `motion` are those of HXL3_undoable_transform::apply_change. The order table has the rank of
  // the dragged geometry in every component of the graph, from number 1; 0 is none. What ranks lower is left
  // to its constraints.
  HXL3_transform_for_drag_data(const HXL3_transform_3d& place, const HXL3_transform_3d* motion,
                               bool with_angles, const HXL3_g_node* exempt, std::span<const int> order_table)
      : place_(place),
        motion_(motion),
        with_angles_(with_angles),
        exempt_(exempt),
        order_table_(order_table) {}

  bool visit(HXL3_g_node& node) override;
  bool cross_edge(HXL3_h_node& half) override;
  HXL3_g_node* edge_target(HXL3_h_node& half) override;
  bool cross_to_rigid_set(HXL3_set_g_node&) override { return true; }
  bool cross_to_outer(HXL3_g_node&) override { return false; }
  bool cross_to_member(HXL3_g_node&) override { return false; }
  bool cross_to_linked(HXL3_g_node&) override { return true; }
  bool cross_from_angular(HXL3_g_node&) override { return true; }

 private:
  int dragged_rank(const HXL3_g_node& node) const;  // in the component of the node
  bool moves(HXL3_g_node& node) const;

  const HXL3_transform_3d& place_;
  const HXL3_transform_3d* const motion_;
  const bool with_angles_;
  const HXL3_g_node* const exempt_;
  const std::span<const int> order_table_;
};
