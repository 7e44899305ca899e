/*
 * Groups circles and planes that coincidence puts into one plane, by joining an element kept for
 * each node. The constructor builds the groups, and in_one_plane only compares the representatives
 * of two elements. A node without such a constraint has no element, so the answer for it is false.
 */
#include "graph/preproc/classes/flat_geometry.h"

#include "nodes/each_node.h"

using kind = HXL3_g_node_type;

HXL3_flat_geometry::HXL3_flat_geometry(const HXL3_node_lists& lists) {
  if (!lists.seen.has_geometry(HXL3_kind_bit(kind::circle))) return;
  constexpr std::uint32_t flat = HXL3_kind_bit(kind::circle) | HXL3_kind_bit(kind::plane);
  for (const HXL3_d_node& d : lists.d_nodes) {
    const HXL3_g_node &a = *d.g_node_1(), &b = *d.g_node_2();
    if (d.is_dimension(HXL3_COINCIDENT) && !d.ends_not_open() && a.has_type(flat) && b.has_type(flat))
      HXL3_eq_elt::join(elements_[&a], elements_[&b]);
  }
  std::unordered_map<std::int32_t, const HXL3_g_node*> planes;  // one of each class
  for (const HXL3_g_node& node : HXL3_geometry_of(lists.unknown_g_nodes)) {
    if (node.type != kind::plane || !elements_.contains(&node)) continue;
    // Planes of one centre class link groups that no constraint joins directly: circle A on plane
    // P and circle B on plane Q come together when P and Q are both in class 4.
    const auto [entry, is_first] = planes.try_emplace(node.geometry->relations().same_centre_class, &node);
    if (!is_first) HXL3_eq_elt::join(elements_[&node], elements_[entry->second]);
  }
}

bool HXL3_flat_geometry::in_one_plane(const HXL3_g_node& a, const HXL3_g_node& b) {
  const auto of_a = elements_.find(&a), of_b = elements_.find(&b);
  return of_a != elements_.end() && of_b != elements_.end() && of_a->second.find() == of_b->second.find();
}
