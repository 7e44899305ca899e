/*
 * Decides when a node can be resolved and rates how well its constraints would place it.
 * mark_resolved answers for idle set records and members of rigid sets itself and sends the rest
 * to judge. That classifies the node and, where the code doesn't settle the answer, lets
 * placement_estimate gather the placing constraints in a fixed list and measure them.
 * HXL3_resolvable_with puts the same question to a representative of the node's group and restores
 * its resolution code afterwards. The code must be written to the node before the estimate is
 * built, which reads it from there.
 */
#include "closed_forms/fixed_constraint_list.h"
#include "closed_forms/single_resolver.h"
#include "foundation/timer.h"
#include "graph/resolve/classify_resolution.h"
#include "graph/resolve/node_tests.h"
#include "graph/resolve/placing_constraints.h"
#include "graph/resolve/resolving_trees.h"
#include "graph/resolve/set_members.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "place/place_body.h"

// Whether a geometry can be taken out of the graph, as far as its constraints go; and how well they would
// determine its place, with its neighbours where they are now.

namespace {

using code = HXL3_resolution_code;
using half_edges = HXL3_ptr_array<HXL3_h_node>;

bool touches_other(const HXL3_h_node& a, const HXL3_h_node& b) {
  const HXL3_g_node &end_a = *a.partner()->owner(), &end_b = *b.partner()->owner();
  if (end_a.geometry->is_plane() && end_b.geometry->is_plane()) return false;
  const HXL3_d_node* between = end_a.find_any_d_node_to(end_b);
  return between && between->is_dimension(HXL3_TANGENT);
}

// Where two surfaces touch, they have one normal, and still determine what lies on both.
bool lies_where_two_touch(const HXL3_g_node& node, const half_edges& placing) {
  // Two coincidences are required, with ends that have no parameters: surfaces for a line,
  // surfaces or curves for a point. A third placing constraint, or a distance other than a
  // coincidence, rules the case out.
  const bool is_point = node.type == HXL3_g_node_type::point;
  if ((!is_point && node.type != HXL3_g_node_type::line) || placing.count() != 2) return false;
  for (const HXL3_h_node* half : placing) {
    const HXL3_geometry& end = *half->partner()->owner()->geometry;
    const bool fits = end.n_parameters() == 0 && (end.is_surface() || (is_point && end.is_curve()));
    if (!fits || !half->d_node().is_coincident()) return false;
  }
  return touches_other(*placing[1], *placing[0]);
}

// The measure of a placement (single_resolver.h).
class placement_estimate {
 public:
  placement_estimate(HXL3_g_node& node, HXL3_resolving_sctree& centre_tree,
                     HXL3_resolving_partree& parallel_tree)
      : node_(node),
        identity_link_(centre_tree.identity_link),
        constraints_(node, node.resolution_code, centre_tree, parallel_tree),
        list_(*node.geometry, node.radius_entries.is_empty()) {}

  double run() {
    // Compared with the count after defer and prefer_deferred, so that the touching case is
    // accepted only if these leave as many placing constraints as there were.
    const int count = constraints_.placing.count();
    constraints_.defer();
    constraints_.prefer_deferred();
    const half_edges& placing = constraints_.placing;
    if (placing.count() == count && lies_where_two_touch(node_, placing)) return HXL3_surely_placeable;
    if (!collect()) return HXL3_unplaceable_measure;

    double measure = list_.measure();
    // A measure between placeable and unsolvable leaves the question open. Then the placing and
    // the deferred constraints are tried together, and success counts as 1.0.
    if (HXL3_measure_is_placeable(measure) || HXL3_measure_is_unsolvable(measure)) return measure;
    if (!node_.radius_nodes_satisfiable()) return HXL3_unplaceable_measure;
    std::vector<HXL3_d_node*> all;
    for (const half_edges* halves : {&placing, static_cast<const half_edges*>(&constraints_.deferred)})
      for (HXL3_h_node* half : *halves) all.push_back(&half->d_node());
    return HXL3_can_be_placed(node_, all) ? 1.0 : HXL3_unplaceable_measure;
  }

  half_edges used;

 private:
  // Stops at the first constraint that the list refuses, which makes the node unplaceable; used
  // then holds those before it.
  bool collect() {
    bool holds_direction = false;
    for (HXL3_h_node* half : constraints_.placing) {
      const HXL3_d_node& d = half->d_node();
      // When the direction is split off, one parallel condition to the node's own geometry, added
      // at the end, stands for what the constraints say of it. Purely angular ones then reach
      // neither the list nor used; those that also bear on the position are still collected.
      if (constraints_.splits_direction && !d.is_purely_positional()) {
        holds_direction = true;
        if (d.is_purely_angular()) continue;
      }
      if (!collect(*half)) return false;
      used.append(half);
    }
    // By then it will have what it keeps.
    const bool splits_centre = node_.resolution_code == code::centre_and_radius;
    // A centre that is a line has a direction to keep as well, so the parallel condition joins the
    // concentric one.
    holds_direction |= splits_centre && node_.geometry->centre_kind() == HXL3_g_node_type::line;
    return (!splits_centre || list_.add(*node_.geometry, HXL3_CONCENTRIC)) &&
           (!holds_direction || list_.add(*node_.geometry, HXL3_PARALLEL));
  }

  // What stands on geometry that the link puts some way off must do so by way of the link.
  bool collect(HXL3_h_node& half) {
    HXL3_d_node& d = half.d_node();
    const HXL3_g_node& near = *half.owner();
    if (!identity_link_ || !d.is_purely_positional() || HXL3_g_node::same_centre(near, node_))
      return list_.collect(node_, half);
    const HXL3_g_node &end_1 = *identity_link_->g_node_1(), &end_2 = *identity_link_->g_node_2();
    const auto joins = [&](const HXL3_g_node& a, const HXL3_g_node& b) {
      return HXL3_g_node::same_centre(a, node_) && HXL3_g_node::same_centre(b, near);
    };
    // The link may run either way, but it must join the centre of the node to that of the near
    // end. Otherwise the whole estimate fails.
    if (!joins(end_1, end_2) && !joins(end_2, end_1)) return false;
    // The substitute is there for this one call and is cleared whether or not the constraint could
    // be collected.
    d.substitute = identity_link_;
    const bool is_collected = list_.collect(node_, half);
    d.substitute = nullptr;
    return is_collected;
  }

  HXL3_g_node& node_;
  HXL3_d_node* const identity_link_;
  HXL3_placing_constraints constraints_;
  HXL3_fixed_constraint_list list_;
};

// Turns the resolution code, or else the measure, into an answer. If used is given, it receives
// what the estimate collected, even when the answer is not_now.
HXL3_resolvability judge(HXL3_g_node& node, bool nearest_first, half_edges* used = nullptr) {
  HXL3_resolving_sctree centre_tree(node);
  HXL3_resolving_partree parallel_tree(node);
  // Kept across the classification, because with nearest_first the node must end with the measure
  // it had.
  const double present_measure = node.measure;
  node.resolution_code = HXL3_classify_resolution(node, centre_tree, parallel_tree);
  if (nearest_first) node.measure = present_measure;
  switch (node.resolution_code) {
    case code::not_now: return HXL3_resolvability::not_now;
    case code::by_dependence: return HXL3_resolvability::now;
    case code::with_mirror_image: return HXL3_resolvability::after_others;
    default: break;
  }

  double measure = HXL3_surely_placeable;
  if (!node.level_not_0()) {
    placement_estimate estimate(node, centre_tree, parallel_tree);
    measure = estimate.run();
    if (used)
      for (HXL3_h_node* half : estimate.used) used->append(half);
  }
  // A placeable measure below the angular resolution is too weak for nearest_first, which gets
  // not_now; otherwise the node comes last, behind those with a firmer place.
  const bool is_vague = measure < HXL3_angular_resolution();
  if (!HXL3_measure_is_placeable(measure) || (nearest_first && is_vague)) return HXL3_resolvability::not_now;
  if (nearest_first) return HXL3_resolvability::after_others;
  node.measure = measure;
  return is_vague ? HXL3_resolvability::last : HXL3_resolvability::after_others;
}

}  // namespace

HXL3_resolvability HXL3_g_node::mark_resolved(bool nearest_first) {
  const HXL3_timer timer("HXL3_g_node::mark_resolved");
  if (set_record_idle()) {
    resolution_code = code::with_settled_set;
    return HXL3_resolvability::not_needed;
  }
  if (radial_source() && !radius_nodes_satisfiable()) return HXL3_resolvability::not_now;
  if (!is_in_rigid_set()) return judge(*this, nearest_first);

  resolution_code = HXL3_member_resolution_code(*this);
  if (resolution_code == code::not_now) return HXL3_resolvability::not_now;
  // As in judge, nearest_first leaves the measure alone.
  if (!nearest_first) measure = HXL3_surely_placeable;
  return HXL3_resolvability::now;
}

bool HXL3_resolvable_with(HXL3_g_node& node, const HXL3_d_node* dimension) {
  HXL3_resolving_sctree group(node);
  group.take_group();
  if (group.is_too_large) return false;
  HXL3_g_node* asked = HXL3_choose_representative(group.member_list, true);
  // A representative in a rigid set that isn't at level 0 can't answer for the group, so the
  // question returns to the node itself.
  if (asked->is_in_rigid_set() && asked->rigid_set()->level_not_0()) asked = &node;
  if (asked->is_in_rigid_set()) return HXL3_member_resolution_code(*asked) != code::not_now;

  const code present_code = asked->resolution_code;
  half_edges used;
  const HXL3_resolvability when = judge(*asked, false, &used);
  asked->resolution_code = present_code;
  // An open dimension must be among the constraints collected by the estimate. Without a
  // dimension, or with one whose ends are not open, being resolvable is enough.
  if (when == HXL3_resolvability::not_now || !dimension || dimension->ends_not_open())
    return when != HXL3_resolvability::not_now;
  for (const HXL3_h_node* half : used)
    if (&half->d_node() == dimension) return true;
  return false;
}
