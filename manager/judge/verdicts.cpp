/*
 * Turns the places of the geometry into the statuses that are reported. Constraints are judged
 * first, by whether they hold or are to blame for a contradiction. Then each node gets its freedom
 * as if it were alone, and the constraints of its connected component restrict that. Geometry is
 * judged last, as its status is read from the solve_state that the mobility steps leave behind.
 * Between these steps the class carries the mirror images and the places that slide.
 */
#include "judge/verdicts.h"

#include <algorithm>
#include <functional>
#include <unordered_set>
#include <vector>

#include "foundation/timer.h"
#include "judge/contradictions.h"
#include "linked/kept_sides.h"
#include "linked/mobility.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "preproc/implied_motions.h"
#include "preproc/preproc.h"

namespace {

class verdicts {
 public:
  verdicts(HXL3_node_lists& lists, const HXL3_contradictions& contradictions)
      : lists_(lists), contradictions_(contradictions) {}

  void run() {
    HXL3_for_each_v_node(lists_, [this](HXL3_v_node& v) {
      if (v.is_internal()) return;
      if (v.between_known)
        v.update_internal_status();  // the application may have changed which statuses it wants
      else
        judge(v);
    });
    // Has to come before geometry is judged: it sets solve_state and fills sliding_, in which the
    // places below are looked up.
    find_mobility();
    HXL3_for_each_g_node(lists_, [this](HXL3_basic_g_node& node) {
      if (!node.is_auxiliary()) judge(node);
      if (HXL3_g_node* g = node.as_any_g_node())
        for (HXL3_p_node& place : g->p_nodes) place.update_status(sliding_.contains(&place));
    });
  }
  // For a component without help points that can slide along a curve or surface.
  void run(const HXL3_linked_nodes& part) {
    for (HXL3_v_node* v : part.constraints) judge(*v);
    for (HXL3_basic_g_node* node : part.nodes)
      for_each_member(*node, [this](auto& each) { find_mobility_alone(each); });
    // Without constraints, what each node can do alone is already the answer.
    if (!part.constraints.empty()) find_mobility_of_component(part);
    for (HXL3_basic_g_node* node : part.nodes) {
      if (HXL3_set_g_node* set = node->as_set_g_node()) set->collect_member_changes();
      for_each_member(*node, [this](auto& each) { judge(each); });
    }
  }

 private:
  static void for_each_member(HXL3_basic_g_node& node, auto step) {
    step(node);
    if (HXL3_set_g_node* set = node.as_set_g_node())
      for (HXL3_si_node& entry : set->member_list) step(entry.member);
  }

  void judge(HXL3_v_node& v) {
    HXL3_d_node_status found = HXL3_D_SOLVED;
    switch (contradictions_.blame_of(v)) {
      case HXL3_blame::none:
        if (!(v.as_d_node() ? HXL3_is_satisfied_here(*v.as_d_node()) : v.is_satisfied()))
          found = HXL3_D_NOT_SOLVED;
        break;
      case HXL3_blame::one_too_many: found = HXL3_D_OVER_DEFINED; break;
      case HXL3_blame::value: found = HXL3_D_NOT_CONSISTENT_DIMENSIONS; break;
    }
    v.reported.current = HXL3_reported_status(found);
    if (HXL3_d_node* d = v.as_d_node(); d && (!d->was_satisfied || d->has_new_value)) {
      // A constraint that is blamed but happens to hold counts as satisfied here, whatever its
      // reported status says. Once it holds, was_satisfied stays set and has_new_value is cleared;
      // until then a new value stays marked as new.
      const bool holds = found == HXL3_D_SOLVED || d->is_satisfied();
      d->was_satisfied |= holds;
      d->has_new_value &= !holds;
    }
  }

  void judge(HXL3_basic_g_node& node) {
    const HXL3_blame blame = blame_of(node);
    if (blame != HXL3_blame::none) {
      node.solve_state = HXL3_solve_state::failed;
      if (HXL3_g_node* g = node.as_any_g_node()) g->under_status.current = HXL3_G_UNKNOWN;
    }
    HXL3_g_node_status found =
        node.solve_state == HXL3_solve_state::determined ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED;
    // Fixed goes before blame: a fixed node that takes part in a contradiction is still reported
    // as fixed.
    if (node.is_fixed())
      found = HXL3_G_FIXED;
    else if (blame != HXL3_blame::none)
      found = blame == HXL3_blame::value ? HXL3_G_NOT_CONSISTENT_DIMENSIONS : HXL3_G_OVER_DEFINED;
    node.status.current = HXL3_reported_status(found);
  }
  // That of the node itself, or else of its body.
  HXL3_blame blame_of(HXL3_basic_g_node& node) const {
    if (contradictions_.is_empty()) return HXL3_blame::none;
    const HXL3_blame own = contradictions_.blame_of(node);
    // Only geometry without blame of its own asks its body. Where it belongs to known geometry
    // there is no such body, and its own answer stands.
    const HXL3_g_node* body =
        own == HXL3_blame::none && node.as_any_g_node() ? HXL3_free_body_of(node) : nullptr;
    return body ? contradictions_.blame_of(*body) : own;
  }

  // Here placed stands for geometry that still has freedom, determined for geometry that has none.
  // The under_status tells whether that freedom includes a turn.
  static void set_mobility(HXL3_basic_g_node& node, bool can_move, bool can_rotate) {
    node.solve_state = can_move ? HXL3_solve_state::placed : HXL3_solve_state::determined;
    if (HXL3_g_node* g = node.as_any_g_node())
      g->under_status.current = can_rotate ? HXL3_G_WELL_DEFINED : HXL3_G_UNKNOWN;
  }
  static void set_immobile(HXL3_basic_g_node& node) {
    set_mobility(node, false, false);
    if (const HXL3_set_g_node* set = node.as_set_g_node())
      for (HXL3_si_node& entry : set->member_list) set_mobility(entry.member, false, false);
  }

  static void set_mobility(const HXL3_linked_nodes& linked,
                           const std::vector<HXL3_mobility::movable>& movable) {
    // All are made immobile first, since the list names just those that can move.
    for (HXL3_basic_g_node* node : linked.nodes) set_immobile(*node);
    for (const HXL3_mobility::movable& each : movable) set_mobility(*each.node, true, each.turns);
  }

  // A curve or surface whose shape depends on other geometry can change when that can move or change.
  static bool can_change(const HXL3_g_node& shape) {
    for (const HXL3_h_node& half : shape.h_nodes)
      if (const HXL3_d_node& d = half.d_node(); d.is_dependence() && d.g_node_1() == &shape &&
                                                d.g_node_2()->solve_state == HXL3_solve_state::placed)
        return true;
    return false;
  }
  // Shapes start as determined and become movable until a pass changes nothing. If A depends on B,
  // B on a line that moves, and A comes first in the list, the first pass marks B, the second A,
  // and the third ends the loop. No shape goes back to determined, so it ends even where shapes
  // depend on each other in a circle.
  void find_mobility_of_shapes() {
    std::vector<HXL3_g_node*> shapes;
    HXL3_for_each_g_node(lists_, [&shapes](HXL3_basic_g_node& node) {
      HXL3_g_node* g = node.as_g_node();
      if (!g || !g->is_first_of_dependence()) return;
      set_mobility(*g, false, false);
      shapes.push_back(g);
    });
    for (bool is_complete = false; !is_complete;) {
      is_complete = true;
      for (HXL3_g_node* shape : shapes)
        if (shape->solve_state != HXL3_solve_state::placed && can_change(*shape)) {
          set_mobility(*shape, true, false);
          is_complete = false;  // other shapes may depend on this one
        }
    }
  }

  // A variable has its own flag, which the mobility steps here don't write, so its solve_state
  // isn't asked.
  bool is_determined(HXL3_basic_g_node& node) const {
    const HXL3_variable_g_node* variable = node.as_variable_g_node();
    return variable ? variable->is_determined : node.solve_state == HXL3_solve_state::determined;
  }

  // Ignores the constraints to other bodies. False if the mobility is known already.
  bool find_mobility_alone(HXL3_basic_g_node& node) const {
    if (is_determined(node) || node.is_auxiliary()) return false;
    if (node.is_fixed()) {
      set_mobility(node, false, false);
      return false;
    }
    const HXL3_g_node* g = node.as_any_g_node();
    // Geometry on a known body can't move, even if it isn't fixed itself. Anything else starts
    // free, and can turn if it is a set or its geometry has rotations.
    const bool goes_with_fixed = g && !HXL3_free_body_of(node);
    set_mobility(node, !goes_with_fixed,
                 !goes_with_fixed && g && (node.as_set_g_node() || g->geometry->n_rotation_dof() > 0));
    return true;
  }

  void find_mobility() {
    bool are_all_determined = true;
    // The &= calls find_mobility_alone for every node. A short-circuit would leave later nodes
    // with the state they had before.
    HXL3_for_each_g_node(lists_,
                         [&](HXL3_basic_g_node& node) { are_all_determined &= !find_mobility_alone(node); });
    if (are_all_determined) return;
    if (contradictions_.is_empty()) symmetry_bonds_ = HXL3_current_preproc().symmetry_bonds();
    const auto is_known = [this](HXL3_basic_g_node& node) { return is_determined(node); };
    for (HXL3_linked_nodes& linked :
         HXL3_find_connected_components(lists_, is_known, &HXL3_v_node::is_satisfied))
      find_mobility_of_component(std::move(linked));
    // Follows the components, because a shape can change only if something it depends on was found
    // to be movable.
    if (lists_.seen.has_geometry(HXL3_kinds_seen::evaluated)) find_mobility_of_shapes();
    for (const HXL3_g_node_list* list : lists_.g_node_lists())
      for (HXL3_set_g_node& set : HXL3_sets_of(*list)) set.collect_member_changes();
  }

  // Works on its own copy, since determined nodes, repeated constraints and mirror images with all
  // that is tied to them are dropped on the way. The images get their freedom from their originals
  // at the end, so the bodies have to be done before.
  void find_mobility_of_component(HXL3_linked_nodes linked) {
    std::erase_if(linked.nodes, [this](HXL3_basic_g_node* node) { return is_determined(*node); });
    const auto is_to_blame = [this](const HXL3_basic_g_node* node) {
      return contradictions_.blame_of(*node) != HXL3_blame::none;
    };
    // This also holds for an empty list, so a component whose nodes are all determined ends here.
    if (std::ranges::all_of(linked.nodes, is_to_blame)) return;  // their status is that of the conflict
    const HXL3_implied implied = HXL3_current_preproc().find_repeated(linked.constraints);
    std::erase_if(linked.constraints, [&implied](HXL3_v_node* v) { return implied.contains(v); });
    const auto is_image = [this](HXL3_basic_g_node* node) {
      return symmetry_bonds_.contains(node->as_any_g_node());
    };
    // The range that is returned holds the images, now at the end of the list. They are copied out
    // before the erase makes it invalid.
    const auto seen = std::ranges::stable_partition(linked.nodes, std::not_fn(is_image));
    const std::vector<HXL3_basic_g_node*> images(seen.begin(), seen.end());
    linked.nodes.erase(seen.begin(), seen.end());
    if (!images.empty())
      std::erase_if(linked.constraints,
                    [&is_image](HXL3_v_node* v) { return std::ranges::any_of(HXL3_nodes_at(*v), is_image); });
    find_mobility_of_bodies(std::move(linked));
    for (HXL3_basic_g_node* node : images)
      copy_mobility(*node, *symmetry_bonds_.at(node->as_any_g_node()).original);
  }
  // A mirror image has the same freedoms as its original.
  static void copy_mobility(HXL3_basic_g_node& image, HXL3_g_node& original) {
    if (!HXL3_free_body_of(original)) return set_immobile(image);
    image.solve_state = original.solve_state;
    image.as_any_g_node()->under_status.current = original.under_status.current;
  }
  void find_mobility_of_bodies(HXL3_linked_nodes linked) {
    // The result must not depend on the order of the lists, which changes in a session.
    std::ranges::sort(linked.nodes, {}, &HXL3_basic_g_node::number);
    std::ranges::sort(linked.constraints, {}, &HXL3_v_node::number);
    // When this gives an answer, no place of the component is entered in sliding_.
    if (const auto found = HXL3_find_implied_motions(linked)) {
      set_mobility(linked, *found);
      return;
    }
    linked.stay_on_sides();
    HXL3_mobility mobility(linked);
    set_mobility(linked, mobility.find_movable());
    // Each end of a dimension may have a place of its own on a curve or surface. Those that can
    // move are remembered until run reports them.
    for (HXL3_v_node* v : linked.constraints)
      if (HXL3_d_node* d = v->as_d_node())
        for (HXL3_g_node* end : {d->g_node_1(), d->g_node_2()})
          if (const HXL3_p_node* place = end->find_p_node(*d); place && mobility.can_move(*place))
            sliding_.insert(place);
  }

  HXL3_node_lists& lists_;
  const HXL3_contradictions& contradictions_;
  HXL3_symmetry_bonds symmetry_bonds_;
  std::unordered_set<const HXL3_p_node*> sliding_;  // along a curve or surface
};

}  // namespace

void HXL3_judge(HXL3_node_lists& lists, const HXL3_contradictions& contradictions) {
  const HXL3_timer timer("HXL3_judge");
  // One object serves one run, as sliding_ is added to but not cleared.
  verdicts(lists, contradictions).run();
}

void HXL3_judge(const HXL3_linked_nodes& part, HXL3_node_lists& lists,
                const HXL3_contradictions& contradictions) {
  const HXL3_timer timer("HXL3_judge");
  verdicts(lists, contradictions).run(part);
}
