#include "nodes/dimensions/symmetric_d_node.h"

#include <cmath>

#include "model/relations.h"
#include "nodes/caller_arrays.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/quantities/equal_radius.h"

HXL3_symmetric_d_node::HXL3_symmetric_d_node(std::unique_ptr<HXL3_internal_dimension> internal,
                                             HXL3_g_node& g1, HXL3_g_node& g2, HXL3_g_node& plane,
                                             HXL3_node_list& list, void* application_pointer)
    : HXL3_d_node(std::move(internal), g1, g2, list, application_pointer, HXL3_SYMMETRIC), plane_(plane) {
  plane_.symmetries.push_back(this);
}

void HXL3_symmetric_d_node::destroy() {
  if (star) star->symmetric_d_node = nullptr;
  std::erase(plane_.symmetries, this);
  HXL3_d_node::destroy();
}

// --- Making the star ---

void HXL3_symmetric_d_node::enter_graph() {
  start_star();
  if (!are_radii_contradicted()) join_radii();
  set_aside();
  mark_solved();
}

void HXL3_symmetric_d_node::build_star() {
  reset();
  start_star();
  star->drop_translations();
  set_aside();
}

void HXL3_symmetric_d_node::start_star() {
  star = new HXL3_symmetry_star(*this, HXL3_current_graph());
  star->reset();
  for (HXL3_star_d_node* arm : {star->arm_1, star->arm_2, star->plane_arm}) {
    arm->dimension_data()->half_space_pair = data_->half_space_pair;
    arm->reset();
  }
}

// Mirrored elements have one radius. Two that can't change any more either have it, or leave no solution.
bool HXL3_symmetric_d_node::are_radii_contradicted() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  const auto is_known = [](const HXL3_g_node& g) { return g.rigid_set() || g.level() == HXL3_level::fixed; };
  return g1.geometry->has_declared_radius() && is_known(g1) && is_known(g2) &&
         std::abs(g1.geometry->radius() - g2.geometry->radius()) >= HXL3_linear_resolution();
}

void HXL3_symmetric_d_node::join_radii() {
  HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  if (g1.geometry->has_declared_radius()) HXL3_make_equal_radius_group(g1, g2);
}

void HXL3_symmetric_d_node::update_record() {
  data_->update(*g_node_1()->geometry, *g_node_2()->geometry, plane_.geometry.get());
}

// --- What became of it ---

bool HXL3_symmetric_d_node::is_met_as_given() const {
  return HXL3_symmetric_about(*given_g_node_1()->geometry, *given_g_node_2()->geometry, *plane_.geometry,
                              true);
}

HXL3_satisfaction HXL3_symmetric_d_node::check_satisfied(HXL3_g_node*, HXL3_g_node*) const {
  if (star) return star->arm_1->check_satisfied();
  return is_met_as_given() ? HXL3_satisfaction::satisfied : HXL3_satisfaction::violated;
}

int HXL3_symmetric_d_node::g_nodes(int room, HXL3_g_node** nodes, void** pointers) const {
  HXL3_caller_arrays all(room, nodes, pointers);
  for (HXL3_g_node* g : {given_g_node_1(), given_g_node_2(), &plane_}) all.add(*g);
  return all.count();
}
