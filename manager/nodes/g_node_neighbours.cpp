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

HXL3_d_node* HXL3_g_node::find_d_node_to(const HXL3_g_node& other) const {
  return first_dimension(*this, [&](const HXL3_d_node& d, const HXL3_g_node& end) {
    return &end == &other && d.is_coincident();
  });
}

HXL3_d_node* HXL3_g_node::find_any_d_node_to(const HXL3_g_node& other) const {
  return first_dimension(*this, [&](const HXL3_d_node&, const HXL3_g_node& end) { return &end == &other; });
}

HXL3_d_node* HXL3_g_node::find_open_d_node_to(const HXL3_g_node& other, std::int32_t dimension_type,
                                              HXL3_alignment alignment) const {
  if (h_count > other.h_count) return other.find_open_d_node_to(*this, dimension_type, alignment);
  for (const HXL3_h_node& half : HXL3_open_h_nodes(*this)) {
    HXL3_d_node& d = half.d_node();
    if (half.partner()->owner() == &other && d.is_dimension(dimension_type) &&
        (!alignment || d.dimension_data()->alignment() == alignment))
      return &d;
  }
  return nullptr;
}

HXL3_d_node* HXL3_g_node::find_concentric_to(const HXL3_g_node& other) const {
  return first_dimension(*this, [&](const HXL3_d_node& d, const HXL3_g_node& end) {
    return d.is_concentric() && same_centre(end, other);
  });
}

bool HXL3_g_node::has_dependence_from() const {
  return first_dimension(*this,
                         [&](const HXL3_d_node& d, const HXL3_g_node&) { return d.depends_on(*this); });
}

bool HXL3_g_node::has_set_renormalised_dimension() const {
  for (const HXL3_h_node& half : h_nodes) {
    if (half.state() == HXL3_h_state::used) break;
    if (half.d_node().is_renormalised() && half.d_node().common_rigid_set()) return true;
  }
  return false;
}

// Where the graph may be split: not at what is held by more than its own constraints.
bool HXL3_g_node::split_candidate() {
  const bool is_special = type == HXL3_g_node_type::circle || type == HXL3_g_node_type::star;
  return !is_special && !is_first_of_dependence() && !is_only_renormalised_in_set();
}

bool HXL3_g_node::is_only_renormalised_in_set() const {
  if (!has_copy_geometry() || !is_in_rigid_set()) return false;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(*this))
    if (!half.d_node().is_renormalised() || !same_rigid_set(*half.partner()->owner())) return false;
  return true;
}

void HXL3_g_node::collect_contacts(HXL3_ptr_array<HXL3_g_node>& others,
                                   HXL3_ptr_array<HXL3_d_node>& contacts) {
  const auto is_circle_on_cylinder = [](const HXL3_g_node& circle, const HXL3_g_node& cylinder) {
    return circle.type == HXL3_g_node_type::circle && cylinder.type == HXL3_g_node_type::cylinder &&
           circle.same_radius_class(cylinder);
  };
  for (HXL3_h_node& half : HXL3_open_h_nodes(*this)) {
    HXL3_d_node& d = half.d_node();
    HXL3_g_node &g1 = *d.given_g_node_1(), &g2 = *d.given_g_node_2();
    const bool touches = d.is_dimension(HXL3_COINCIDENT) || d.is_dimension(HXL3_TANGENT);
    const bool is_edge =
        d.is_dimension(HXL3_CONCENTRIC) && (is_circle_on_cylinder(g1, g2) || is_circle_on_cylinder(g2, g1));
    if (!touches && !is_edge) continue;
    others.append(half.partner()->given_g_node());
    contacts.append(&d);
  }
}

bool HXL3_g_node::is_first_of_dependence() const {
  return n_parameters() > 0 && first_dimension(*this, [&](const HXL3_d_node& d, const HXL3_g_node&) {
           return d.is_dependence() && d.g_node_1() == this;
         });
}
