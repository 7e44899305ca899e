#include "driver/soft_reference.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "driver/placing_transform.h"
#include "model/copy_geometry.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "search/all_connected_data.h"

namespace {

// What holds the node in place, if anything does: the node itself, or the rigid set that it belongs to.
HXL3_g_node* known_body(HXL3_g_node& node) {
  HXL3_g_node* body = node.set_or_self();
  if (body->level_not_0()) return body;
  const HXL3_set_g_node* set = body->as_set_g_node();
  if (set && set->outer_set && set->outer_set->level_not_0()) return set->outer_set;
  return node.level_not_0() ? &node : nullptr;
}

// The walk over free geometry that moves together, up to the known geometry around it.
class free_group : public HXL3_all_connected_data {
 public:
  explicit free_group(bool across_angles) : across_angles_(across_angles) {
    with_all_members = true;  // of rigid sets, for those without constraints follow too
  }

  bool cross_edge(HXL3_h_node& half) override {
    const HXL3_d_node& d = half.d_node();
    if (d.is_dimension(HXL3_EQUAL_RADIUS) || (!across_angles_ && d.is_angle_like())) return false;
    return is_free(*half.partner()->owner());
  }
  bool cross_to_outer(HXL3_g_node& copy) override { return is_free(*copy.split_parent()); }
  bool cross_to_rigid_set(HXL3_set_g_node&) override { return true; }
  bool cross_from_angular(HXL3_g_node&) override { return true; }

 protected:
  virtual void meet_known(HXL3_g_node&) {}

  bool is_free(HXL3_g_node& node) {
    HXL3_g_node* known = known_body(node);
    if (known) meet_known(*known);
    return !known;
  }

 private:
  const bool across_angles_;
};

// Finds one group after the other.
class reference_search : public free_group {
 public:
  using free_group::free_group;

  // Nothing when the known geometry around the group holds it in place.
  std::optional<HXL3_reference_collector> references_of_group(HXL3_g_node& start) {
    references_ = {};
    listed_.clear();
    start.walk_connected(*this);
    if (references_.is_complete()) return {};
    std::ranges::sort(listed_, {}, &HXL3_g_node::reference_index);
    for (HXL3_g_node* node : listed_) references_.add(*node);
    return references_;
  }

  bool visit(HXL3_g_node& node) override {
    if (!is_free(node)) return false;
    if (node.reference_index >= 0) listed_.push_back(&node);
    return true;
  }

 private:
  void meet_known(HXL3_g_node& known) override { references_.add(known); }

  HXL3_reference_collector references_;
  std::vector<HXL3_g_node*> listed_;  // members of the group that the application has listed
};

class group_motion : public free_group {
 public:
  group_motion(const HXL3_transform_3d& motion, bool across_angles)
      : free_group(across_angles), motion_(motion) {}

  bool visit(HXL3_g_node& node) override {
    if (!is_free(node)) return false;
    node.geometry->apply_current(motion_);
    return true;
  }

 private:
  const HXL3_transform_3d& motion_;
};

}  // namespace

// --- References ---

namespace {

// Constraints will place both of them, so where they are now says nothing yet.
bool await_placing(const HXL3_g_node& a, const HXL3_g_node& b) {
  const auto awaits = [](const HXL3_g_node& node) {
    return node.solve_state == HXL3_solve_state::solved && node.constrained_or_active();
  };
  return awaits(a) && awaits(b);
}

// Known by the relation classes alone: the node will be where the reference is.
bool will_follow(const HXL3_g_node& node, const HXL3_g_node& reference) {
  return node.type == HXL3_g_node_type::circle ? reference.is_identical(node)
                                               : HXL3_g_node::same_centre(reference, node);
}

}  // namespace

bool HXL3_reference_collector::tells_more(const HXL3_g_node& node) const {
  bool awaits_placing = false;
  for (const HXL3_g_node* reference : references()) {
    if (!await_placing(*reference, node)) continue;
    if (will_follow(node, *reference)) return false;
    awaits_placing = true;
  }
  if (awaits_placing) return true;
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
  const bool is_in_place = std::ranges::none_of(
      references(), [&](const HXL3_g_node* reference) { return await_placing(*reference, node); });
  references_[count_++] = &node;
  if (is_in_place) left_free_.reduce(*node.geometry);
  is_complete_ = count_ == references_.size() || left_free_.kind() == HXL3_locus_kind::set;
}

HXL3_transform_3d HXL3_reference_collector::placing_transform() const {
  std::vector<std::unique_ptr<HXL3_geometry>> wanted;
  std::vector<HXL3_placing_pair> pairs;
  for (HXL3_g_node* reference : references()) {
    wanted.push_back(std::make_unique<HXL3_copy_geometry>(*reference->geometry));
    pairs.push_back({reference->geometry.get(), wanted.back().get()});
    if (reference->level_not_0()) continue;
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
  group_motion group(motion, may_turn_);
  start_.walk_connected(group);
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
    reference_search search(may_turn);
    for (HXL3_g_node* node : listed) {
      if (!node || known_body(*node) || search.has_entered(*node->set_or_self())) continue;
      if (const auto references = search.references_of_group(*node))
        new HXL3_soft_reference(*node, *references, may_turn, node_lists_.soft_reference_nodes);
    }
  }
}

void HXL3_evaluation::apply_soft_references() {
  for (HXL3_soft_reference& reference : node_lists_.soft_reference_nodes) reference.apply();
}
