#include "driver/soft_reference.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "driver/placing_transform.h"
#include "linked/linked_bodies.h"
#include "model/copy_geometry.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"

namespace {

// Free bodies that move together, up to the known geometry around them.
struct free_group {
  std::vector<HXL3_g_node*> bodies, known;
};

free_group group_of(HXL3_g_node& start, bool across_angles) {
  free_group found{{start.set_or_self()}, {}};
  const auto reach = [&found](HXL3_g_node& end) {
    HXL3_g_node* body = end.set_or_self();
    std::vector<HXL3_g_node*>& reached = end.is_fixed() ? found.known : found.bodies;
    if (std::ranges::find(reached, body) == reached.end()) reached.push_back(body);
  };
  for (std::size_t next = 0; next < found.bodies.size(); ++next)
    HXL3_for_each_in_body(*found.bodies[next], [&](HXL3_g_node& node) {
      if (node.is_fixed()) found.known.push_back(&node);  // the body can only turn about it
      HXL3_for_each_d_node_at(node, [&](const HXL3_d_node& d) {
        if (d.is_dimension(HXL3_EQUAL_RADIUS) || (!across_angles && d.is_angle_like())) return;
        for (HXL3_g_node* end : HXL3_ends_of(d))
          if (end) reach(*end);
      });
    });
  return found;
}

// Nothing when the known geometry around the group holds it in place.
std::optional<HXL3_reference_collector> references_of(const free_group& group) {
  HXL3_reference_collector references;
  for (HXL3_g_node* node : group.known) references.add(*node);
  if (references.is_complete()) return {};
  std::vector<HXL3_g_node*> listed;  // members of the group that the application has listed
  for (HXL3_g_node* body : group.bodies)
    HXL3_for_each_in_body(*body, [&listed](HXL3_g_node& node) {
      if (node.reference_index >= 0) listed.push_back(&node);
    });
  std::ranges::sort(listed, {}, &HXL3_g_node::reference_index);
  for (HXL3_g_node* node : listed) references.add(*node);
  return references;
}

}  // namespace

// --- References ---

bool HXL3_reference_collector::tells_more(const HXL3_g_node& node) const {
  HXL3_locus left_then = left_free_;
  left_then.reduce(*node.geometry);
  return left_then.kind() != left_free_.kind();
}

void HXL3_reference_collector::add(HXL3_g_node& node) {
  if (is_complete_ || !tells_more(node)) return;
  if (node.geometry->n_dof() == 6) {
    // Tells everything by itself, and is only needed as a reference when it is the first one.
    if (count_ == 0) references_[count_++] = &node;
    is_complete_ = true;
    return;
  }
  references_[count_++] = &node;
  left_free_.reduce(*node.geometry);
  is_complete_ = count_ == references_.size() || left_free_.kind() == HXL3_locus_kind::set;
}

HXL3_transform_3d HXL3_reference_collector::placing_transform() const {
  std::vector<std::unique_ptr<HXL3_geometry>> wanted;
  std::vector<HXL3_placing_pair> pairs;
  for (HXL3_g_node* reference : references()) {
    wanted.push_back(std::make_unique<HXL3_copy_geometry>(*reference->geometry));
    pairs.push_back({reference->geometry.get(), wanted.back().get()});
    if (reference->is_fixed()) continue;
    wanted.back()->clear_change();
    if (reference->move_record) wanted.back()->set_transform(reference->move_record->transform);
  }

  // A body whose places can't be fitted has its motion taken back.
  if (count_ > 0 && references_[0]->geometry->n_dof() == 6)
    return wanted[0]->current_transform() * references_[0]->geometry->current_transform().inverse();
  HXL3_transform_3d motion;
  while (!pairs.empty() && !HXL3_find_placing_transform(motion, pairs)) pairs.pop_back();
  return pairs.empty() ? HXL3_transform_3d() : motion;
}

HXL3_soft_reference::HXL3_soft_reference(HXL3_g_node& start, const HXL3_reference_collector& references,
                                         bool may_turn, HXL3_node_list& list)
    : HXL3_node(&list), start_(start), references_(references), may_turn_(may_turn) {
  move_to_back();
}

void HXL3_soft_reference::apply() {
  const HXL3_transform_3d motion = references_.placing_transform();
  if (motion.is_identity(HXL3_strict) || (!may_turn_ && !motion.rotation_is_identity(HXL3_strict))) return;
  for (HXL3_g_node* body : group_of(start_, may_turn_).bodies) {
    body->geometry->apply_current(motion);
    if (HXL3_set_g_node* set = body->as_set_g_node()) set->rebase_free_members();
  }
}

// --- In an evaluation ---

void HXL3_evaluation::process_soft_references(HXL3_g_node_span listed) {
  const HXL3_timer timer("HXL3_idimension_system::process_soft_references");
  node_lists_.soft_reference_nodes.destroy_nodes();
  if (listed.empty()) return;

  // The order in which the application lists its geometry decides which of it is taken for reference.
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) { node.reference_index = -1; });
  for (std::size_t i = 0; i < listed.size(); ++i)
    if (listed[i]) listed[i]->reference_index = static_cast<std::int32_t>(i);

  // First what may move in any way, then what is left to shift.
  for (const bool may_turn : {true, false}) {
    std::vector<HXL3_g_node*> seen;
    for (HXL3_g_node* node : listed) {
      if (!node || node->is_fixed() || std::ranges::count(seen, node->set_or_self()) > 0) continue;
      const free_group group = group_of(*node, may_turn);
      seen.insert(seen.end(), group.bodies.begin(), group.bodies.end());
      if (const auto references = references_of(group))
        new HXL3_soft_reference(*node, *references, may_turn, node_lists_.soft_reference_nodes);
    }
  }
}

void HXL3_evaluation::apply_soft_references() {
  for (HXL3_soft_reference& reference : node_lists_.soft_reference_nodes) reference.apply();
}
