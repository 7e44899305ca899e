/*
 * Moves live entries ahead of retired ones, because HXL3_live_iterator stops at the first retired
 * entry, and keeps live_count in step.
 */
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

