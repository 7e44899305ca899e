/*
 * Creates the copy of a geometry for a piece that is split off, and returns what it holds when it
 * ends: its own copies go to its parent, and merge_split_copy() moves constraint halves to a
 * target before it destroys the copy.
 */
#include "nodes/split_g_node.h"

#include "foundation/node_walk.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/quantities/equal_radius.h"

HXL3_split_g_node::HXL3_split_g_node(HXL3_g_node& parent, HXL3_g_node_list& list)
    : HXL3_deputy_g_node(parent, list), direction_source_(parent.angular_source()) {
  // The split copy has to be the first child, hence the insertion at the front.
  parent.children.insert(parent.children.begin(), this);
  geometry->relations().radius_class = parent.geometry->relations().radius_class;
  join_classes(!direction_source_, !direction_source_);
  if (parent.radius_free()) HXL3_make_equal_radius_group(parent, *this);  // found on either side
}

// Copies of the copy go over to its parent.
void HXL3_split_g_node::destroy() {
  while (!children.empty()) children.front()->set_split_parent(source_);
  std::erase(source_->children, this);
  HXL3_deputy_g_node::destroy();
}

void HXL3_split_g_node::set_split_parent(HXL3_g_node* parent) {
  std::erase(source_->children, this);
  source_ = parent;
  parent->children.push_back(this);
}

void HXL3_split_g_node::take_place_in_set() {
  // Both nodes must already have entries in the set. Exactly one of the two is left loose.
  source_->set_entry->loose = true;
  set_entry->loose = false;
}

// What was made for the copy ends with it.
void HXL3_split_g_node::merge_split_copy(HXL3_g_node* target) {
  for (HXL3_h_node& half : HXL3_removable(h_nodes))
    if (half.given_g_node() != this) half.move_to_g_node(*target);
  destroy();
}

HXL3_split_g_node& HXL3_make_split_g_node(HXL3_g_node& parent, HXL3_g_node_list& list) {
  return *new HXL3_split_g_node(parent, list);
}
