#pragma once

#include <vector>

#include "nodes/basic_g_node.h"

// Marks that geometry with one centre, or one direction, is placed together: the leader first, the others
// after it, then this node, which passes on to them what became of the leader.
class HXL3_resolved_set : public HXL3_basic_g_node {
 public:
  HXL3_resolved_set(HXL3_g_node_list& list, HXL3_g_node& leader, bool same_centre)
      : HXL3_basic_g_node(&list), leader_(leader), by_centre_(same_centre) {}

  bool is_auxiliary() const override { return true; }
  int component_number() const override;

  HXL3_resolvability mark_resolved(bool) override { return HXL3_resolvability::now; }
  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                   HXL3_node_list& dimensions) override;
  bool compute_position(bool propagate) override;
  void mark_not_changed() override;

 private:
  std::vector<HXL3_g_node*> followers() const;

  HXL3_g_node& leader_;
  const bool by_centre_;
};
