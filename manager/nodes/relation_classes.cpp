/*
 * Groups geometry nodes that are identical, concentric or parallel into numbered classes. A member
 * record ties a node to its class and keeps three things in step: the member list, the link in the
 * node and, for classes of the whole system, the number on the geometry. Uniting two classes moves
 * the records to the one with the smaller number; the other stays empty until it is deleted.
 * Parallel classes also carry their perpendicular relations, which a merge hands over.
 */
#include "nodes/relation_classes.h"

#include <algorithm>

#include "model/class_pair_table.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"

namespace {}  // namespace

// --- Registries ---

template <typename Class>
void HXL3_relation_registry<Class>::clear() {
  while (!classes.is_empty()) classes.first()->destroy();
  // Numbering restarts once the classes are gone; in the system's registry, their records have by
  // then put 0 on the geometry.
  reset_counters();
}

template <typename Class>
void HXL3_relation_registry<Class>::delete_empty() {
  // destroy() takes the class out of the list being walked, hence the removable iteration.
  for (Class& related : HXL3_removable(classes))
    if (related.members.is_empty()) related.destroy();
}

void HXL3_relation_registries::clear() {
  identity.clear();
  same_centre.clear();
  parallel.clear();
}

void HXL3_relation_registries::delete_empty() {
  identity.delete_empty();
  same_centre.delete_empty();
  parallel.delete_empty();
}

// Touches nothing but the counters. While classes remain, new ones would get numbers that are
// already in use.
void HXL3_relation_registries::reset_counters() {
  identity.reset_counters();
  same_centre.reset_counters();
  parallel.reset_counters();
}

// --- Classes ---

template <typename Class>
HXL3_relation_class<Class>::HXL3_relation_class(HXL3_relation_registry<Class>& registry)
    : HXL3_node(&registry.classes), number(registry.next_number()) {
  // Numbers rise with each creation, so placing the new class last keeps the list in their order.
  move_to_back();
}

// Each record takes itself off the list, which ends the loop. The class has to outlast its
// records, because leave_links() asks the registry of the class whether it belongs to a set.
template <typename Class>
void HXL3_relation_class<Class>::destroy() {
  while (!members.is_empty()) members.first()->destroy();
  HXL3_node::destroy();
}

template <typename Class>
void HXL3_relation_class<Class>::merge(Class& other) {
  if (&other == this) return;
  for (HXL3_relation_node<Class>& member : HXL3_removable(other.members))
    member.move_to_class(static_cast<Class&>(*this));
}

template <typename Class>
Class& HXL3_relation_class<Class>::unite(Class& a, Class& b) {
  // Classes 3 and 7 end up in 3, whichever is passed first. The call below is made on the derived
  // type, so parallel classes use their own merge() although it isn't virtual.
  Class& kept = a.number < b.number ? a : b;
  kept.merge(&kept == &a ? b : a);
  return kept;
}

// --- Members ---

template <typename Class>
HXL3_relation_node<Class>::HXL3_relation_node(Class& joined, HXL3_g_node& member)
    : HXL3_node(&joined.members), g_node_(member) {
  take_place();
  enter_links();
  // Has to follow enter_links(): destroying an older record there sets the number on the geometry
  // to 0.
  write_number();
}

template <typename Class>
void HXL3_relation_node<Class>::destroy() {
  // Needs the owning class to choose the right links, so it precedes the removal from the list.
  leave_links();
  HXL3_node::destroy();
}

template <typename Class>
void HXL3_relation_node<Class>::move_to_class(Class& target) {
  if (&target == &class_owner()) return;
  // The record remains the same object, so the link in the node stays valid and isn't rewritten.
  // The target must therefore be in the same registry, or links() would look in the wrong place.
  move_to_list(&target.members);
  take_place();
  write_number();
}

template <typename Class>
void HXL3_relation_node<Class>::take_place() {
  // representative() answers the first member, so nodes for which level_not_0() holds are put
  // where it finds them.
  if (g_node_.level_not_0())
    move_to_front();
  else
    move_to_back();
}

template <typename Class>
HXL3_relation_links& HXL3_relation_node<Class>::links() const {
  // A node can be in a class of the system and in one of its rigid set at the same time, so each
  // has its own link.
  return is_in_set() ? g_node_.local_links : g_node_.links;
}

template <typename Class>
void HXL3_relation_node<Class>::enter_links() {
  auto& link = links().*Class::link;
  // The old record sets this same pointer to null as it goes, so the new one is stored afterwards.
  if (link) link->destroy();
  link = this;
}

template <typename Class>
void HXL3_relation_node<Class>::leave_links() {
  links().*Class::link = nullptr;
  // 0 stands for no class, as the first number given is 1.
  if (!is_in_set()) g_node_.geometry->relations().*Class::class_number = 0;
}

template <typename Class>
void HXL3_relation_node<Class>::write_number() {
  // The registry of a set counts from 1 as well, so its numbers on the geometry would be confused
  // with those of the system.
  if (!is_in_set()) g_node_.geometry->relations().*Class::class_number = class_owner().number;
}

// The member templates are defined in this source file, so they are instantiated here for use
// elsewhere. A further relation needs its own three lines.
template class HXL3_relation_registry<HXL3_identity_class>;
template class HXL3_relation_registry<HXL3_same_centre_class>;
template class HXL3_relation_registry<HXL3_parallel_class>;
template class HXL3_relation_class<HXL3_identity_class>;
template class HXL3_relation_class<HXL3_same_centre_class>;
template class HXL3_relation_class<HXL3_parallel_class>;
template class HXL3_relation_node<HXL3_identity_class>;
template class HXL3_relation_node<HXL3_same_centre_class>;
template class HXL3_relation_node<HXL3_parallel_class>;

// --- Parallel classes that are perpendicular to each other ---

HXL3_perp_relation::HXL3_perp_relation(HXL3_parallel_class& a, HXL3_parallel_class& b)
    : HXL3_node(&static_cast<HXL3_parallel_registry&>(a.registry()).perpendiculars), first(a), second(b) {
  first.perpendiculars.push_back(this);
  second.perpendiculars.push_back(this);
}

// The relation is known to both classes and to the registry's list, and has to leave all three.
void HXL3_perp_relation::destroy() {
  std::erase(first.perpendiculars, this);
  std::erase(second.perpendiculars, this);
  HXL3_node::destroy();
}

// The relations go first, since the classes at their other ends would otherwise keep pointers to
// them.
void HXL3_parallel_class::destroy() {
  while (!perpendiculars.empty()) perpendiculars.back()->destroy();
  HXL3_relation_class::destroy();
}

void HXL3_parallel_class::merge(HXL3_parallel_class& other) {
  if (&other == this) return;
  HXL3_relation_class::merge(other);
  while (!other.perpendiculars.empty()) {
    HXL3_perp_relation& relation = *other.perpendiculars.back();
    // Read before the relation is destroyed. If B is perpendicular to C and merges into A, the
    // relation B-C is replaced by A-C, unless A already has one with C. A relation between A and B
    // themselves is dropped, as a class isn't related to itself.
    HXL3_parallel_class& third = relation.other(other);
    relation.destroy();
    if (&third != this && !is_perpendicular_to(third)) new HXL3_perp_relation(*this, third);
  }
}

HXL3_perp_relation* HXL3_parallel_class::perpendicular_to(const HXL3_parallel_class& other) const {
  const auto found = std::ranges::find_if(
      perpendiculars, [&](const HXL3_perp_relation* relation) { return &relation->other(*this) == &other; });
  return found == perpendiculars.end() ? nullptr : *found;
}

// --- The classes of a geometry node ---

namespace {

template <typename Class>
Class* class_in(const HXL3_relation_links& links) {
  const auto* record = links.*Class::link;
  return record ? &record->class_owner() : nullptr;
}

// The pointers are cleared by the records themselves, through their nodes, which is why the links
// can be const here.
void leave_classes(const HXL3_relation_links& links) {
  if (links.identity) links.identity->destroy();
  if (links.same_centre) links.same_centre->destroy();
  if (links.parallel) links.parallel->destroy();
}

}  // namespace

HXL3_identity_class* HXL3_g_node::identity_class_record() const {
  return class_in<HXL3_identity_class>(links);
}
HXL3_same_centre_class* HXL3_g_node::same_centre_class_record() const {
  return class_in<HXL3_same_centre_class>(links);
}
HXL3_parallel_class* HXL3_g_node::parallel_class_record() const {
  return class_in<HXL3_parallel_class>(links);
}
HXL3_identity_class* HXL3_g_node::local_identity_class() const {
  return class_in<HXL3_identity_class>(local_links);
}
HXL3_same_centre_class* HXL3_g_node::local_same_centre_class() const {
  return class_in<HXL3_same_centre_class>(local_links);
}
HXL3_parallel_class* HXL3_g_node::local_parallel_class() const {
  return class_in<HXL3_parallel_class>(local_links);
}

const void* HXL3_centre_of(const HXL3_g_node& node) {
  const void* shared = node.same_centre_class_record();
  return shared ? shared : &node;
}
const void* HXL3_identity_of(const HXL3_g_node& node) {
  const void* shared = node.identity_class_record();
  return shared ? shared : &node;
}

void HXL3_g_node::leave_relation_classes() {
  leave_classes(links);
  leave_classes(local_links);
}

void HXL3_unite_parallels(HXL3_g_node& a, HXL3_g_node& b) {
  HXL3_parallel_class *kept = a.parallel_class_record(), *joined = b.parallel_class_record();
  // Also true when neither node has a class; then marks and table are left alone.
  if (kept == joined) return;
  const bool are_marked_alike = a.geometry->geometry_mark() == b.geometry->geometry_mark();
  // The marks contradict the geometry when opposed directions have equal marks, or agreeing
  // directions different ones. With marks 1 and 1 on opposed lines, the joined class is turned to
  // -1. This is done before uniting, while its list still holds its own members alone.
  if (joined && HXL3_directions_opposed(*a.geometry, *b.geometry) == are_marked_alike)
    for (const HXL3_parallel_node& member : joined->members) {
      HXL3_geometry& geometry = *member.g_node().geometry;
      geometry.set_geometry_mark(-geometry.geometry_mark());
    }
  // Comes before the classes are united, because that rewrites the class number on the geometry of
  // the members that move.
  HXL3_current_globals().class_pair_table->merge_classes(a.geometry->parallel_class(),
                                                         b.geometry->parallel_class());
  HXL3_unite_classes(kept, joined);
}

HXL3_d_node& HXL3_g_node::record_parallel(HXL3_g_node& other, HXL3_alignment alignment) {
  HXL3_unite_parallels(*this, other);
  HXL3_node_lists& lists = HXL3_current_graph();
  // A constraint on the representative of a rigid set is kept apart from the ordinary ones.
  const bool stands_for_set = is_set_representative() || other.is_set_representative();
  return HXL3_make_d_node(*this, other, HXL3_PARALLEL, stands_for_set ? lists.extra_d_nodes : lists.d_nodes,
                          alignment);
}
