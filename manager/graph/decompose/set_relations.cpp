#include <algorithm>
#include <array>
#include <set>
#include <vector>

#include "model/internal_geometry.h"
#include "model/relations.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"
#include "search/find_in_set.h"
#include "search/like_geometry.h"

// What the members of a rigid set have in common is true wherever the set goes. It is gathered in relation
// classes of the set's own, and told to the preprocessor by constraints.

namespace {

template <typename Class>
Class& class_of(const HXL3_g_node& member) {
  return (member.local_links.*Class::link)->class_owner();
}

// Has every member that takes part join the class of what is like it, or found a new one.
template <typename Class>
void classify(const HXL3_set_g_node& set, HXL3_relation_registry<Class>& registry, HXL3_likeness likeness) {
  HXL3_like_geometry classes(likeness);
  for (HXL3_g_node& member : HXL3_members_to_place(set)) {
    if (likeness == HXL3_likeness::direction && !member.geometry->has_direction()) continue;
    const HXL3_g_node& like = classes.first_like(member);
    new HXL3_relation_node<Class>(&like == &member ? *new Class(registry) : class_of<Class>(like), member);
  }
}

void relate_if_perpendicular(HXL3_parallel_class& a, HXL3_parallel_class& b) {
  if (HXL3_directions_perpendicular(*a.representative()->geometry, *b.representative()->geometry))
    new HXL3_perp_relation(a, b);
}

// The classes of one registry, every pair once.
template <typename Class, typename Visit>
void for_each_pair(const HXL3_relation_registry<Class>& registry, Visit visit) {
  for (Class& b : registry.classes)
    for (Class& a : registry.classes) {
      if (&a == &b) break;
      visit(a, b);
    }
}

}  // namespace

void HXL3_set_g_node::build_internal_relations() {
  classify<HXL3_identity_class>(*this, local_relations.identity, HXL3_likeness::whole);
  classify<HXL3_same_centre_class>(*this, local_relations.same_centre, HXL3_likeness::centre);
  classify<HXL3_parallel_class>(*this, local_relations.parallel, HXL3_likeness::direction);
  for_each_pair(local_relations.parallel, relate_if_perpendicular);
}

void HXL3_set_g_node::add_internal_node_relations(HXL3_g_node& node, bool is_new_direction,
                                                  bool skip_perpendicular) {
  new HXL3_identity_node(*new HXL3_identity_class(local_relations.identity), node);
  new HXL3_same_centre_node(*new HXL3_same_centre_class(local_relations.same_centre), node);
  if (!node.geometry->has_direction()) return;
  if (!is_new_direction)
    if (const HXL3_g_node* known = HXL3_find_parallel_member(*this, node.geometry->direction())) {
      new HXL3_parallel_node(*known->local_parallel_class(), node);
      return;
    }
  auto& made = *new HXL3_parallel_class(local_relations.parallel);
  new HXL3_parallel_node(made, node);
  if (skip_perpendicular) return;
  for (HXL3_parallel_class& other : local_relations.parallel.classes)
    if (&other != &made) relate_if_perpendicular(other, made);
}

// --- Directions that follow from those of the members ---

// Two that are perpendicular have a third one across both. A plane stands for it.
void HXL3_set_g_node::build_internal_geometry() {
  std::vector<std::pair<const HXL3_geometry*, const HXL3_geometry*>> frames;
  for (const HXL3_perp_relation& relation : local_relations.parallel.perpendiculars)
    frames.emplace_back(relation.first.representative()->geometry.get(),
                        relation.second.representative()->geometry.get());
  for (const auto& [a, b] : frames) {
    const HXL3_dir_3d across = unit(cross(a->direction(), b->direction()));
    if (HXL3_find_parallel_member(*this, across)) continue;
    auto& made = *new HXL3_g_node(std::make_unique<HXL3_internal_plane>(HXL3_pla_3d{a->position(), across}),
                                  &direction_list);
    made.reset();
    add_internal_node_relations(made, true);
  }
}

// Unless something outside the set has it too, a direction only counts between two others.
void HXL3_set_g_node::prune_internal_geometry() {
  const std::int32_t last_shared = HXL3_current_globals().relations->parallel.tidied_count;
  const auto is_shared = [last_shared](const HXL3_g_node* node) {
    return node && node->geometry->parallel_class() <= last_shared;
  };
  for (HXL3_g_node& made : HXL3_removable(HXL3_geometry_of(direction_list))) {
    if (is_shared(&made)) continue;
    const HXL3_parallel_class& own = *made.local_parallel_class();
    const auto leads_to_shared = [&](const HXL3_perp_relation* relation) {
      return is_shared(relation->other(own).representative());
    };
    if (std::ranges::count_if(own.perpendiculars, leads_to_shared) < 2) made.destroy();
  }
}

// --- Constraints for what the members have in common ---

namespace {

bool is_fixed(const HXL3_g_node& member) { return member.level() == HXL3_level::fixed; }

// That the others of the class are tied to; none when all of them are fixed, and so tied already.
template <typename Class>
HXL3_g_node* reference_of(const Class& related) {
  for (const HXL3_relation_node<Class>& member : related.members)
    if (!is_fixed(member.g_node())) return &member.g_node();
  return nullptr;
}

// Identical members need it once.
void imply_parallels(const HXL3_parallel_class& parallels, HXL3_node_list& list) {
  HXL3_g_node* reference = reference_of(parallels);
  if (!reference) return;
  const HXL3_identity_class* own = reference->local_identity_class();
  std::set<const HXL3_identity_class*> tied{own};
  for (const HXL3_parallel_node& member : parallels.members)
    if (tied.insert(member.g_node().local_identity_class()).second)
      HXL3_imply_parallel(*reference, member.g_node(), list);
}

}  // namespace

void HXL3_set_g_node::add_internal_constraints(HXL3_typed_list<HXL3_d_node>& list,
                                               HXL3_typed_list<HXL3_d_node>& internal) {
  if (is_fixed(*this)) return;
  for (const HXL3_identity_class& equal : local_relations.identity.classes)
    if (HXL3_g_node* reference = reference_of(equal))
      for (const HXL3_identity_node& member : equal.members)
        if (&member.g_node() != reference)
          HXL3_imply_concentric_equal_radius(*reference, member.g_node(), list);
  // Two points, lines or planes that aren't one have nothing in common: each only meets those of other kinds.
  constexpr std::array straight{HXL3_g_node_type::point, HXL3_g_node_type::line, HXL3_g_node_type::plane};
  std::array<std::vector<HXL3_g_node*>, straight.size() + 1> others;  // of each of these kinds, and all
  for (const HXL3_identity_class& equal : local_relations.identity.classes) {
    HXL3_g_node& node = *equal.representative();
    if (node.is_set_representative()) continue;
    const auto own = static_cast<std::size_t>(std::ranges::find(straight, node.type) - straight.begin());
    for (HXL3_g_node* other : others[own])
      if (!is_fixed(*other) || !is_fixed(node)) HXL3_imply_contact(*other, node, list);
    for (std::size_t i = 0; i < others.size(); ++i)
      if (i != own || i == straight.size()) others[i].push_back(&node);
  }
  for (const HXL3_parallel_class& parallels : local_relations.parallel.classes)
    imply_parallels(parallels, list);
  for (const HXL3_perp_relation& relation : local_relations.parallel.perpendiculars) {
    HXL3_g_node &first = *relation.first.representative(), &second = *relation.second.representative();
    const bool is_internal = first.is_set_representative() || second.is_set_representative();
    if (!is_fixed(first) || !is_fixed(second))
      HXL3_imply_perpendicular(first, second, is_internal ? internal : list);
  }
}
