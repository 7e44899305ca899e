#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"

// Of constraints that form a group the last one is left out until the geometry is placed.

namespace {

// One may open or close another one of the same node, so they are looked up beforehand.
std::vector<HXL3_d_node*> grouped_dimensions(const HXL3_g_node& node) {
  std::vector<HXL3_d_node*> found;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (half.d_node().is_renormalised() || half.d_node().as_equal_para_d_node())
      found.push_back(&half.d_node());
  return found;
}

}  // namespace

void HXL3_g_node::reopen_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->reopen_paired_member();
}

void HXL3_g_node::hold_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->use_last_member();
}

void HXL3_g_node::release_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->reopen_last_member();
}
