#include "nodes/ap_node.h"

void HXL3_ap_node::destroy() {
  if (is_live_) --list()->live_count;
  HXL3_node::destroy();
}

void HXL3_ap_node::activate() {
  if (is_live_) return;
  is_live_ = true;
  ++list()->live_count;
  move_to_front();
}

void HXL3_ap_node::retire() {
  if (!is_live_) return;
  is_live_ = false;
  --list()->live_count;
  move_to_back();
}

void HXL3_ap_node::move_to(HXL3_node_list& target) {
  if (list() == &target) return;
  if (is_live_) {
    --list()->live_count;
    ++target.live_count;
  }
  move_to_list(&target);
  if (!is_live_) move_to_back();
}
