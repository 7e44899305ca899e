/*
 * Represents a symmetry as a dimension between two mirror images that also depends on a third
 * node, the plane. The plane isn't an end, so it has no half-edge for the symmetry and lists it in
 * its symmetries instead. The queries on fixedness, rigid sets and nodes extend those of the base
 * class by the plane.
 */
#include "nodes/dimensions/symmetric_d_node.h"

#include "model/relations.h"
#include "nodes/caller_arrays.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/entry_nodes.h"
#include "values/pla_3d.h"

HXL3_symmetric_d_node::HXL3_symmetric_d_node(std::unique_ptr<HXL3_internal_dimension> internal,
                                             HXL3_g_node& g1, HXL3_g_node& g2, HXL3_g_node& plane,
                                             HXL3_node_list& list, void* application_pointer)
    : HXL3_d_node(std::move(internal), g1, g2, list, application_pointer, HXL3_SYMMETRIC), plane_(plane) {
  plane_.symmetries.push_back(this);
}

void HXL3_symmetric_d_node::destroy() {
  // HXL3_g_node::destroy takes the last symmetry until the list is empty, so the entry has to go
  // here, or that loop wouldn't end.
  std::erase(plane_.symmetries, this);
  HXL3_d_node::destroy();
}

bool HXL3_symmetric_d_node::ends_fixed() const { return HXL3_d_node::ends_fixed() && plane_.is_fixed(); }

HXL3_set_g_node* HXL3_symmetric_d_node::common_rigid_set() const {
  HXL3_set_g_node* set = HXL3_d_node::common_rigid_set();
  // Ends that share a set can still move against a plane outside it, so this counts as no common
  // set.
  return set == plane_.rigid_set() ? set : nullptr;
}

bool HXL3_symmetric_d_node::is_satisfied() const {
  return HXL3_symmetric_about(*g_node_1()->geometry, *g_node_2()->geometry, *plane_.geometry) &&
         directions_in_sense();
}

bool HXL3_symmetric_d_node::directions_in_sense() const {
  const HXL3_alignment requested = symmetry_sign();
  if (!requested) return true;
  const HXL3_dir_3d image = reflect(g_node_1()->geometry->direction(), HXL3_pla_3d(*plane_.geometry));
  // A direction z mirrored in the plane z = 0 gives -z, so aligned ends have directions z and -z.
  // Perpendicular directions count as opposed.
  return (dot(image, g_node_2()->geometry->direction()) > 0.0) == (requested == HXL3_ALIGNMENT_ALIGN);
}

int HXL3_symmetric_d_node::g_nodes(int room, HXL3_g_node** nodes, void** pointers) const {
  HXL3_caller_arrays all(room, nodes, pointers);
  for (HXL3_g_node* g : {g_node_1(), g_node_2(), &plane_}) all.add(*g);
  return all.count();
}
