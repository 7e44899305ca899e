#include "preproc/sets/replicate_into_sets.h"

#include <algorithm>
#include <map>

#include "decompose/find_in_set.h"
#include "decompose/set_g_node.h"
#include "driver/idimension_system.h"
#include "nodes/d_node.h"
#include "nodes/make_d_node.h"
#include "preproc/fixed/fitting.h"
#include "search/dependencies.h"
#include "search/reached_nodes.h"
#include "search/trees.h"

namespace {

// The constraints that tie the geometry to one set, and the members that they lead to.
struct ties {
  std::vector<HXL3_h_node*> halves;
  std::vector<HXL3_g_node*> members;
  std::vector<HXL3_contact> contacts;  // of those that are concentric

  void add(HXL3_h_node& half, HXL3_g_node& member) {
    halves.push_back(&half);
    members.push_back(&member);
    if (half.d_node().is_concentric()) contacts.push_back({&member, &half.d_node()});
  }
};

template <typename Visit>
void for_each_identical_member(HXL3_g_node& node, Visit visit) {
  for (HXL3_g_node& identical : HXL3_reached_nodes(node, HXL3_joins_identical, HXL3_h_state::open))
    if (HXL3_set_g_node* set = identical.rigid_set()) visit(*set, identical);
}

// By the number of the set.
std::map<int, std::pair<HXL3_set_g_node*, ties>> find_ties(const std::vector<HXL3_g_node*>& equal_nodes) {
  std::map<int, std::pair<HXL3_set_g_node*, ties>> found;
  for (HXL3_g_node* node : equal_nodes)
    for (HXL3_h_node& half : HXL3_open_h_nodes(*node)) {
      if (half.d_node().makes_identical()) continue;
      for_each_identical_member(*half.partner()->owner(), [&](HXL3_set_g_node& set, HXL3_g_node& member) {
        auto& [tied_set, to_set] = found[set.number];
        tied_set = &set;
        to_set.add(half, member);
      });
    }
  for (HXL3_g_node* node : equal_nodes)  // it needn't go where it is
    for_each_identical_member(*node, [&](HXL3_set_g_node& set, HXL3_g_node&) { found.erase(set.number); });
  return found;
}

HXL3_fit fit_in_set(HXL3_g_node& node, HXL3_set_g_node& set, const ties& to_set) {
  using kind = HXL3_g_node_type;
  const kind centre = node.geometry->surface_centre_kind();
  if (to_set.contacts.empty() || (centre != kind::point && centre != kind::line && centre != kind::plane))
    return {};
  HXL3_g_node* direction = centre == kind::line ? HXL3_find_parallel_in_set(node, set, nullptr) : nullptr;
  HXL3_fit fit = HXL3_fit_to_contacts(node, to_set.contacts, direction);
  const auto is_circle = [](const HXL3_g_node* by) { return by && by->type == kind::circle; };
  if (!fit || (node.type == kind::sphere && std::ranges::any_of(fit.defined_by, is_circle))) return {};
  const HXL3_geometry place(fit.geometry->g_type(), fit.geometry->value());
  return HXL3_meets_constraints(place, to_set.halves, to_set.members) ? std::move(fit) : HXL3_fit();
}

}  // namespace

bool HXL3_replicate_into_sets(const std::vector<HXL3_g_node*>& equal_nodes, HXL3_node_list& list) {
  HXL3_g_node& node = *equal_nodes.front();
  bool is_changed = false;
  for (const auto& [number, tied] : find_ties(equal_nodes)) {
    const auto& [set, to_set] = tied;
    HXL3_fit fit = fit_in_set(node, *set, to_set);
    if (!fit) continue;
    HXL3_g_node_list& nodes = HXL3_current_hxl3_globals().driver->node_lists.unknown_g_nodes;
    auto& copy = *new HXL3_g_node(std::move(fit.geometry), &nodes);
    set->add_member(copy);
    copy.reset();
    if (node.geometry->has_direction()) HXL3_make_d_node(node, copy, HXL3_PARALLEL, list);
    HXL3_d_node& made = HXL3_make_d_node(node, copy, HXL3_CONCENTRIC, list);
    for (const HXL3_contact& contact : to_set.contacts) HXL3_record_dependency(made, *contact.constraint);
    is_changed = true;
  }
  return is_changed;
}
