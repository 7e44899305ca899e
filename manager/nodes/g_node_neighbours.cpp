#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "nodes/quantities/entry_nodes.h"

// What is said about a geometry by the constraints that stand on it.

namespace {

// `accepts` is asked for a dimension and the geometry at its other end.
template <typename Accepts>
HXL3_d_node* first_dimension(const HXL3_g_node& node, Accepts accepts) {
  for (const HXL3_h_node& half : node.h_nodes)
    if (accepts(half.d_node(), *half.partner()->owner())) return &half.d_node();
  return nullptr;
}

}  // namespace

bool HXL3_g_node::is_first_of_dependence() const {
  return n_parameters() > 0 && first_dimension(*this, [&](const HXL3_d_node& d, const HXL3_g_node&) {
           return d.is_dependence() && d.g_node_1() == this;
         });
}
