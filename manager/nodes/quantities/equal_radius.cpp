/*
 * Makes the radii of several geometries equal by tying them to one group. A geometry joins with a
 * radius node of its own, which asks the group for the required value; the group measures it at
 * one source member. That source is chosen when the group is placed and forgotten when the group
 * is resolved again. Groups that come to share a member are merged, so a geometry is found in one
 * group through its radius entries.
 */
#include "nodes/quantities/equal_radius.h"

#include <utility>

#include "nodes/node_lists.h"
#include "nodes/relation_classes.h"

namespace {

HXL3_r_node& radius_in(const HXL3_hes_node& entry) { return *entry.member.as_r_node(); }

}  // namespace

HXL3_r_node* HXL3_radius_entry_of(const HXL3_g_node& node) {
  // Retired entries are searched too: a settled radius still belongs to its group.
  for (const HXL3_hr_node& entry : node.radius_entries)
    if (entry.r_node.group_link()) return &entry.r_node;
  return nullptr;
}

HXL3_r_node* HXL3_own_radius_of(const HXL3_g_node& node) {
  double asked = 0.0;
  // Radii that take their value from a group or a variable are passed over, as are those that ask
  // for no value.
  for (HXL3_hr_node& entry : HXL3_live_entries(node.radius_entries))
    if (!entry.r_node.group_link() && !entry.r_node.variable_link && entry.r_node.required_value(asked))
      return &entry.r_node;
  return nullptr;
}

// --- The group ---

HXL3_equal_radius* HXL3_equal_radius::group_of(const HXL3_g_node& node) {
  const HXL3_r_node* radius = HXL3_radius_entry_of(node);
  return radius ? static_cast<HXL3_equal_radius*>(radius->group_of_link()) : nullptr;
}

bool HXL3_equal_radius::common_value(double& common) const {
  // The emptiness test protects the search for a source, which reads the first entry.
  return !members.is_empty() && (source_ ? *source_ : find_source()).member.measure(common);
}

const HXL3_hes_node& HXL3_equal_radius::find_source() const {
  for (const HXL3_hes_node& entry : members)  // one that can't change decides for all
    if (!radius_in(entry).g_node().radius_free()) return entry;
  return value_source();
}

void HXL3_equal_radius::set_class(std::int32_t radius_class) {
  for (const HXL3_hes_node& entry : members)
    radius_in(entry).g_node().geometry->relations().radius_class = radius_class;
}

void HXL3_equal_radius::refresh_value() {
  double sum = 0.0;
  int count = 0;
  for (const HXL3_hes_node& entry : members) {
    double radius = 0.0;
    // Members that can't be measured don't count: radii 2 and 4 beside an unmeasurable third give
    // 3. Without any measurement the value is 0.
    if (!entry.member.measure(radius)) continue;
    sum += radius;
    ++count;
  }
  value = count > 0 ? sum / count : 0.0;
}

void HXL3_equal_radius::publish_value() {
  for (const HXL3_hes_node& entry : members) entry.member.dimension_data()->set_value(value);
}

bool HXL3_equal_radius::compute_position(bool propagate) {
  // Chosen once per placing, so that all members that ask afterwards are given the radius of the
  // same source.
  source_ = members.is_empty() ? nullptr : &find_source();
  return HXL3_equal_size::compute_position(propagate);
}

void HXL3_equal_radius::resolve_group(HXL3_g_node_list* list) {
  // The choice of source is dropped before anything else, because the entry it points to may be
  // about to be destroyed, as in HXL3_equal_r_node::destroy().
  source_ = nullptr;
  if (member_count() > 1) return;  // the others still need a radius of each other
  if (member_count() == 1) {
    HXL3_hes_node& last = *members.first();
    last.member.mark_solved();
    last.retire();
    last.member.mark_ends_used();
    if (list) radius_in(last).g_node().requeue_with_relatives(*list);
  }
  if (list) move_to_list(list);
}

// --- Its members ---

HXL3_equal_r_node::HXL3_equal_r_node(HXL3_g_node& node, HXL3_equal_radius& group, HXL3_node_list& list)
    : HXL3_r_node(node, list, HXL3_int_dim_tv(HXL3_RADIUS, node.geometry->radius())),
      group_link_(new HXL3_hes_node(*this, group)) {}

void HXL3_equal_r_node::destroy() {
  // Retires first, so that the group counts only the remaining members. With 2 live members, 1 is
  // left and gets settled. The null list keeps nodes from being queued meanwhile.
  group_link_->retire();
  group().resolve_group(nullptr);
  group_link_->destroy();
  HXL3_r_node::destroy();
}

bool HXL3_equal_r_node::required_value(double& required) const {
  if (!group().common_value(required)) return false;
  // The value is also stored in the dimension's data, so asking for it changes this node although
  // the method is const.
  data_->set_value(required);
  return true;
}

void HXL3_equal_r_node::set_aside() {
  group_link_->retire();
  mark_ends_used();
  mark_solved();
  // The partner is set aside by the same method; it retires itself first, so the count is then 0
  // and the recursion stops.
  if (group().member_count() == 1) group().members.first()->member.set_aside();
}

void HXL3_equal_r_node::requeue_linked(HXL3_g_node_list& list) { group().resolve_group(&list); }

void HXL3_equal_r_node::mark_solved_numerically() {
  HXL3_r_node::mark_solved_numerically();
  if (ends_known()) {
    mark_ends_used();
  } else {
    group_link_->retire();
  }
}

void HXL3_equal_r_node::hand_over(HXL3_g_node_list& list) {
  if (ends_known()) g_node().requeue(list);
}

void HXL3_equal_r_node::on_solved() { group_link_->retire(); }

// --- Building groups ---

namespace {

void join_group(HXL3_g_node& node, HXL3_equal_radius& group, HXL3_node_lists& lists) {
  if (HXL3_r_node* radius = HXL3_radius_entry_of(node)) {
    // An existing member is reused and made live again. If it belongs to the other group, it stays
    // there until the merge.
    radius->group_link()->activate();
    radius->release_ends();
  } else {
    (new HXL3_equal_r_node(node, group, lists.r_nodes))->reset();
  }
}

}  // namespace

HXL3_equal_radius& HXL3_make_equal_radius_group(HXL3_g_node& a, HXL3_g_node& b) {
  HXL3_node_lists& lists = HXL3_current_graph();
  HXL3_equal_radius *of_a = HXL3_equal_radius::group_of(a), *of_b = HXL3_equal_radius::group_of(b);
  // Only live members are compared: with 2 in the first group and 5 in the second, the second
  // survives and fewer entries have to move.
  if (of_a && of_b && of_a->member_count() < of_b->member_count())
    std::swap(of_a, of_b);  // the larger one stays
  HXL3_equal_radius* group = of_a ? of_a : of_b;
  if (!group) group = new HXL3_equal_radius(lists.unknown_g_nodes);
  join_group(a, *group, lists);
  join_group(b, *group, lists);
  // Both geometries may already share one group; merging it with itself must be avoided, because
  // its list would never run empty.
  if (of_a && of_b && of_a != of_b) group->merge(*of_b);
  // All members of a group have one class.
  const std::int32_t radius_class = a.geometry->relations().radius_class;
  if (b.geometry->relations().radius_class != radius_class) group->set_class(radius_class);
  return *group;
}
