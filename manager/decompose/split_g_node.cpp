/*
 * Enters a copy among the children of the node it was made from, lets it share that node's radius
 * class, and on destruction takes it out and passes its own children on.
 */
#include "decompose/split_g_node.h"

#include "nodes/equal_radius.h"

HXL3_split_g_node::HXL3_split_g_node(HXL3_g_node& parent, HXL3_g_node_list& list, bool only_direction)
    : HXL3_deputy_g_node(parent, list),
      direction_source_(only_direction && !parent.angular_source() ? &parent : parent.angular_source()) {
  parent.children.insert(parent.children.begin(), this);
  geometry->relations().radius_class = parent.geometry->relations().radius_class;
  // Both flags are false for a copy with a direction source, which is the parent itself or one
  // that the parent already had.
  join_classes(!direction_source_, !direction_source_);
  follow_drag();
  if (parent.radius_free()) HXL3_make_equal_radius_group(parent, *this);  // found on either side
}

// Copies of the copy go over to its parent.
void HXL3_split_g_node::destroy() {
  std::erase(source_->children, this);
  for (HXL3_g_node* copy : children) {
    copy->set_split_parent(source_);
    source_->children.push_back(copy);
  }
  HXL3_deputy_g_node::destroy();
}

HXL3_g_node& HXL3_make_split_g_node(HXL3_g_node& parent, HXL3_g_node_list& list, bool only_direction) {
  return *new HXL3_split_g_node(parent, list, only_direction);
}
