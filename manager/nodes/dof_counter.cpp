#include "nodes/dof_counter.h"

#include <vector>

#include "foundation/node_walk.h"
#include "model/locus.h"
#include "nodes/set_g_node.h"

namespace {

// Whether the node is fixed, by itself or with its rigid set.
bool counts_as_fixing(const HXL3_g_node& node) {
  return node.free_dof() == 0 || (node.rigid_set() && node.rigid_set()->is_fixed());
}

int freedoms_left_by_fixed(std::vector<HXL3_g_node*> body) {
  std::erase_if(body, [](const HXL3_g_node* node) { return !counts_as_fixing(*node); });
  return HXL3_rigid_freedoms_of_geometries(body);
}

int freedoms_of_geometry(const HXL3_g_node& node) {
  if (node.is_first_of_dependence())
    return 0;  // its shape follows other geometry, whose freedoms are counted
  if (node.type <= HXL3_g_node_type::parametric_surface && node.rigid_set()) return 0;
  const bool can_grow = node.geometry->has_radius() && !node.is_fixed();
  return node.free_dof() + can_grow;
}

// The freedoms of the set as one body, without those that its fixed members remove.
int set_freedoms(const HXL3_set_g_node& set) {
  if (set.is_fixed()) return 0;
  return freedoms_left_by_fixed(set.own_members()) + set.dof_count() - 6;
}

}  // namespace

int HXL3_rigid_freedoms_of_geometries(const std::vector<HXL3_g_node*>& geometry) {
  HXL3_locus motions;
  for (const HXL3_g_node* node : geometry) {
    motions.reduce(*node->geometry);
    if (motions.freedoms_left() == 0) break;
  }
  return motions.freedoms_left();
}

int HXL3_freedoms_of(const HXL3_g_node_list& g_nodes) {
  int sum = 0;
  for (HXL3_basic_g_node& node : g_nodes) sum += HXL3_freedoms_of(node);
  return sum;
}

int HXL3_freedoms_of(HXL3_basic_g_node& node) {
  const HXL3_g_node* geometry = node.as_any_g_node();
  if (geometry ? geometry->is_temporary() : node.is_auxiliary()) return 0;
  if (HXL3_set_g_node* set = node.as_set_g_node()) return set_freedoms(*set);
  return geometry ? freedoms_of_geometry(*geometry) : node.free_dof();
}

int HXL3_count_rigid_freedoms(HXL3_node_lists& lists) {
  std::vector<HXL3_g_node*> geometry;
  bool has_all_freedoms = false;
  for (const HXL3_g_node_list* list : lists.g_node_lists())
    for (HXL3_g_node& node : HXL3_views(*list, [](HXL3_basic_g_node& n) { return n.as_any_g_node(); })) {
      if (node.as_set_g_node()) {
        if (!node.geometry->dof_of_set_is_6()) continue;
        if (node.is_fixed()) return 0;
        has_all_freedoms = true;
      } else if (!node.is_auxiliary()) {
        geometry.push_back(&node);
      }
    }
  // Motions that map all geometry onto itself only count if a rigid set has all six freedoms (HXL3_DOF_ALL).
  const int left_by_fixed = freedoms_left_by_fixed(geometry);
  return has_all_freedoms ? left_by_fixed : left_by_fixed - HXL3_rigid_freedoms_of_geometries(geometry);
}
