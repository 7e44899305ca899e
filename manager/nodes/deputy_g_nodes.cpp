/*
 * Makes copies that stand beside a geometry node and differ in the relation classes they share
 * with it. The base constructor takes over the source's state; each kind's constructor then links
 * source and copy and calls join_classes. An angular copy shares only the parallel class, an alias
 * copy also the same-centre class, a radial copy the identity class too.
 */
#include "nodes/geometry_node_kinds.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"
#include "search/all_connected_data.h"

namespace {

// Puts the copy into the class of its source, or gives it a class of its own.
template <typename Class>
void join_class(HXL3_g_node& copy, const HXL3_relation_links& source, bool is_shared = true) {
  const auto* record = source.*Class::link;
  if (!record) return;
  // A source without a record leaves the copy without a class as well; a new one is made only
  // beside an existing class.
  Class& found = record->class_owner();
  new HXL3_relation_node<Class>(is_shared ? found : *new Class(found.registry()), copy);
}

}  // namespace

HXL3_deputy_g_node::HXL3_deputy_g_node(HXL3_g_node& source, HXL3_g_node_list& list)
    : HXL3_g_node(&list, *source.geometry), source_(&source) {
  // Must come before join_classes, which enters the copy into classes under its own name.
  geometry->relations() = {};
  if (geometry->has_direction()) geometry->set_geometry_mark(source.geometry->geometry_mark());
  tag = source.tag;
  measure = source.measure;
  move_record = source.move_record;
  if (move_record) apply_move_record();

  if (HXL3_set_g_node* set = source.rigid_set()) {
    set->add_member(*this);
    // The set entry belongs to the membership just made, so this can't precede add_member.
    set_entry->loose = true;
  }
  set_component_number(source.component_number());
}

void HXL3_deputy_g_node::join_classes(bool is_at_its_place, bool is_identical) {
  for (const HXL3_relation_links* classes : {&source_->links, &source_->local_links}) {
    join_class<HXL3_parallel_class>(*this, *classes);
    join_class<HXL3_same_centre_class>(*this, *classes, is_at_its_place);
    join_class<HXL3_identity_class>(*this, *classes, is_identical);
  }
}

// --- Angular copies ---

HXL3_angular_g_node::HXL3_angular_g_node(HXL3_g_node& source, HXL3_g_node_list& list)
    : HXL3_deputy_g_node(source, list) {
  new HXL3_ai_node(source, *this);
  join_classes(false, false);
}

bool HXL3_angular_g_node::leads_back(HXL3_all_connected_data& visitor) {
  return visitor.cross_from_angular(*this);
}

// --- Radial copies ---

HXL3_radial_g_node::HXL3_radial_g_node(HXL3_g_node& source, HXL3_g_node_list& list)
    : HXL3_deputy_g_node(source, list) {
  source.radial_copy = this;
  join_classes(true, true);
}

void HXL3_radial_g_node::destroy() {
  // The source must not keep pointing to a copy that ends.
  source_->radial_copy = nullptr;
  HXL3_deputy_g_node::destroy();
}

bool HXL3_radial_g_node::leads_back(HXL3_all_connected_data& visitor) {
  return visitor.cross_to_attached(*this);
}

// --- Alias copies ---

HXL3_alias_g_node::HXL3_alias_g_node(HXL3_g_node& source, HXL3_g_node_list& list)
    : HXL3_deputy_g_node(source, list) {
  source.alias_copy = this;
  // The base constructor emptied the relations, so the radius class has to be taken over after it.
  geometry->relations().radius_class = source.geometry->relations().radius_class;
  join_classes(true, false);
}

void HXL3_alias_g_node::destroy() {
  source_->alias_copy = nullptr;
  HXL3_deputy_g_node::destroy();
}
