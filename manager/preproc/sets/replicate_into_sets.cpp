/*
 * Gives rigid sets their own copy of geometry that they hold in place, and ties copy and original
 * together with new constraints. A count of freedoms first turns away geometry that its contacts
 * can't hold. Then the contacts are grouped by the set they reach, a place is fitted to each
 * group, and that place is checked against the other constraints to the same set. The graph is
 * changed only once a place has passed.
 */
#include "preproc/sets/replicate_into_sets.h"

#include <algorithm>
#include <map>

#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"
#include "preproc/fixed/fitting.h"
#include "search/find_in_set.h"
#include "search/reached_nodes.h"
#include "search/trees.h"

namespace {

bool is_contact(const HXL3_h_node& half) {
  return half.d_node().is_concentric() && !half.d_node().makes_identical();
}

// Most nodes don't have enough constraints to be held in place by anything.
bool can_be_held(const std::vector<HXL3_g_node*>& equal_nodes) {
  // A bound that is cheap to get: the contacts of all the equal nodes count together, whatever set
  // they reach. With 3 position freedoms, contacts that take 1 and 2 leave 0 and pass; two that
  // take 1 each leave 1 and fail.
  int freedoms = equal_nodes.front()->geometry->n_position_dof();
  for (const HXL3_g_node* node : equal_nodes)
    for (const HXL3_h_node& half : HXL3_open_h_nodes(*node))
      if (is_contact(half)) freedoms -= half.d_node().dof();
  return freedoms <= 0;
}

// The rigid sets that hold something identical to the node.
template <typename Visit>
void for_each_identical_member(HXL3_g_node& node, Visit visit) {
  for (HXL3_g_node& identical : HXL3_reached_nodes(node, HXL3_joins_identical, HXL3_h_state::open))
    if (HXL3_set_g_node* set = identical.rigid_set()) visit(*set, identical);
}

// What the geometry touches of one set.
struct set_contacts {
  HXL3_set_g_node* set = nullptr;
  std::vector<HXL3_incidence> contacts;
};

std::map<int, set_contacts> find_contacts(const std::vector<HXL3_g_node*>& equal_nodes) {
  std::map<int, set_contacts> found;  // by the number of the set
  for (HXL3_g_node* node : equal_nodes)
    for (HXL3_h_node& half : HXL3_open_h_nodes(*node)) {
      if (!is_contact(half)) continue;
      // One contact counts for each set that holds something identical to its partner, so it may
      // be listed under several numbers.
      for_each_identical_member(*half.partner()->owner(), [&](HXL3_set_g_node& set, HXL3_g_node& member) {
        found[set.number].set = &set;
        found[set.number].contacts.push_back({&member, &half.d_node()});
      });
    }
  if (found.empty()) return found;
  for (HXL3_g_node* node : equal_nodes)  // it needn't go where it is
    for_each_identical_member(*node, [&](HXL3_set_g_node& set, HXL3_g_node&) { found.erase(set.number); });
  return found;
}

// All that ties the geometry to the set must hold there.
bool fits_into(const HXL3_set_g_node& set, const std::vector<HXL3_g_node*>& equal_nodes,
               const HXL3_geometry& place) {
  std::vector<HXL3_h_node*> halves;
  std::vector<HXL3_g_node*> members;
  for (HXL3_g_node* node : equal_nodes)
    for (HXL3_h_node& half : HXL3_open_h_nodes(*node)) {
      // Open constraints that aren't concentric are taken in here, too, so a place that suits the
      // contacts may still be refused.
      if (half.d_node().makes_identical()) continue;
      for_each_identical_member(*half.partner()->owner(), [&](HXL3_set_g_node& reached, HXL3_g_node& member) {
        if (&reached != &set) return;
        halves.push_back(&half);
        members.push_back(&member);
      });
    }
  return HXL3_meets_constraints(place, halves, members);
}

HXL3_fit fit_in_set(const std::vector<HXL3_g_node*>& equal_nodes, const set_contacts& touched) {
  using kind = HXL3_g_node_type;
  HXL3_g_node& node = *equal_nodes.front();
  if (node.type == kind::circle) return {};
  // Only geometry that is centred on a line is given a direction, which the set may supply beside
  // the contacts.
  HXL3_g_node* direction = node.geometry->surface_centre_kind() == kind::line
                               ? HXL3_find_parallel_in_set(node, *touched.set, nullptr)
                               : nullptr;
  HXL3_fit fit = HXL3_fit_to_contacts(node, touched.contacts, direction);
  const auto is_circle = [](const HXL3_g_node* by) { return by && by->type == kind::circle; };
  if (!fit || (node.type == kind::sphere && std::ranges::any_of(fit.defined_by, is_circle))) return {};
  const HXL3_geometry place(fit.geometry->g_type(), fit.geometry->value());
  return fits_into(*touched.set, equal_nodes, place) ? std::move(fit) : HXL3_fit();
}

}  // namespace

bool HXL3_replicate_into_sets(const std::vector<HXL3_g_node*>& equal_nodes, HXL3_node_list& list) {
  if (!can_be_held(equal_nodes)) return false;
  HXL3_g_node& node = *equal_nodes.front();
  bool is_changed = false;
  // The contacts are collected once, before the first copy, so the constraints made in this loop
  // don't add sets to it.
  for (const auto& [number, touched] : find_contacts(equal_nodes)) {
    HXL3_fit fit = fit_in_set(equal_nodes, touched);
    if (!fit) continue;
    HXL3_g_node_list& nodes = HXL3_current_graph().unknown_g_nodes;
    // The fit gives up its geometry here and is not read again.
    auto& copy = *new HXL3_g_node(std::move(fit.geometry), &nodes);
    touched.set->add_member(copy);
    copy.reset();
    if (node.geometry->has_direction()) HXL3_make_d_node(node, copy, HXL3_PARALLEL, list);
    HXL3_make_d_node(node, copy, HXL3_CONCENTRIC, list);
    is_changed = true;
  }
  return is_changed;
}
