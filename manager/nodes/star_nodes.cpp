/*
 * Represents a symmetry as a node of its own, the star, with one arm to each of the two mirrored
 * elements and one to the plane. The arms belong together: destroying one or setting it aside
 * affects the whole star. pair_code holds the rotations and translations that the star still has
 * to take care of, and when none are left, the arms are released. Resolving a star places no
 * geometry; it retires the arms and puts elements with open arms back into the queue.
 */
#include "nodes/star_nodes.h"

#include "model/relations.h"
#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/node_lists.h"
#include "values/pla_3d.h"

// --- The mirrored geometry ---

bool HXL3_mirrored_g_nodes::are_fixed() const {
  const auto is_fixed = [](const HXL3_g_node* g) { return g->level() == HXL3_level::fixed; };
  return is_fixed(first) && is_fixed(second) && is_fixed(plane);
}

HXL3_set_g_node* HXL3_mirrored_g_nodes::common_rigid_set() const {
  HXL3_set_g_node* set = first->rigid_set();
  // If none of the three is in a set, the nulls agree and the result is null as well.
  return set == second->rigid_set() && set == plane->rigid_set() ? set : nullptr;
}

HXL3_set_g_node* HXL3_mirrored_g_nodes::common_home_set() const {
  HXL3_set_g_node* set = first->home_set();
  return set == second->home_set() && set == plane->home_set() ? set : nullptr;
}

// --- Beginning and end of a star ---

HXL3_star_node::HXL3_star_node(HXL3_g_node_list& list)
    : HXL3_g_node(nullptr, &list, HXL3_g_node_type::star) {}

HXL3_symmetry_star::HXL3_symmetry_star(HXL3_symmetric_d_node& symmetry, HXL3_node_lists& lists)
    : HXL3_star_node(lists.unknown_g_nodes), symmetric_d_node(&symmetry) {
  // The element is the first node of an arm and the star the second. The accessors below rely on
  // this order.
  const auto make_arm = [&](std::int32_t arm_type, HXL3_g_node* end) {
    return new HXL3_symmetry_d_node(arm_type, *end, *this, lists.d_nodes);
  };
  const HXL3_g_node& element = *symmetry.g_node_1();
  arm_1 = make_arm(HXL3_STAR_ARM, symmetry.g_node_1());
  arm_2 = make_arm(HXL3_STAR_ARM, symmetry.g_node_2());
  plane_arm = make_arm(HXL3_STAR_PLANE, symmetry.symmetry_plane());
  pair_code = HXL3_join_index4(element.geometry->n_rotation_dof(), element.geometry->n_position_dof());
  set_component_number(element.component_number());
}

void HXL3_star_node::destroy() {
  // The qualified call ends just the arm. A virtual one would lead through
  // HXL3_star_d_node::destroy() back to the star, and so on without end.
  for (HXL3_star_d_node* arm : {arm_1, arm_2, plane_arm}) arm->HXL3_d_node::destroy();
  HXL3_g_node::destroy();
}

void HXL3_symmetry_star::destroy() {
  // The symmetry would otherwise keep a pointer to a star that is gone. The pointer is null if
  // there is no symmetry to tell.
  if (symmetric_d_node) symmetric_d_node->star = nullptr;
  HXL3_star_node::destroy();
}

HXL3_star_d_node::HXL3_star_d_node(std::int32_t type, HXL3_g_node& end, HXL3_star_node& star,
                                   HXL3_node_list& list)
    : HXL3_d_node(HXL3_int_dim_tv(type), end, star, list) {}

void HXL3_star_d_node::destroy() { star().destroy(); }

// --- The geometry at the arms ---

HXL3_g_node* HXL3_star_node::arm1_g_node() const { return arm_1->g_node_1(); }
HXL3_g_node* HXL3_star_node::arm2_g_node() const { return arm_2->g_node_1(); }
HXL3_g_node* HXL3_star_node::plane_g_node() const { return plane_arm->g_node_1(); }
HXL3_g_node* HXL3_star_node::arm1_original_g_node() const { return arm_1->given_g_node_1(); }
HXL3_g_node* HXL3_star_node::arm2_original_g_node() const { return arm_2->given_g_node_1(); }
HXL3_g_node* HXL3_star_node::recorded_plane_g_node() const { return plane_arm->given_g_node_1(); }

// Null if the element is at neither of these arms, as for the plane.
HXL3_g_node* HXL3_star_node::other_arm_g_node(const HXL3_g_node* element) const {
  return element == arm1_g_node() ? arm2_g_node() : element == arm2_g_node() ? arm1_g_node() : nullptr;
}

bool HXL3_star_d_node::is_given_between_fixed_or_set() const {
  const HXL3_mirrored_g_nodes given = star().original_g_nodes();
  return given.are_fixed() || given.common_home_set();
}

// --- Taking the symmetry up in parts ---

void HXL3_star_node::drop_rotations() {
  if (has_pair_rotation()) keep_freedoms(0, pair_translations());
}

void HXL3_star_node::drop_translations() {
  if (has_pair_translation()) keep_freedoms(pair_rotations(), 0);
}

void HXL3_star_node::keep_freedoms(int rotations, int translations) {
  // An ellipse, a torus or a cone has more to it than a direction and a centre, which is all that others can
  // see to.
  if (arm1_g_node()->geometry->n_parameters() > 0) return;
  // With 2 rotations and 1 translation, drop_rotations() leaves 0 and 1, and the star stays in
  // use. If drop_translations() follows, 0 and 0 remain and the arms are released. The order of
  // the two calls makes no difference.
  pair_code = HXL3_join_index4(rotations, translations);
  if (pair_code == 0) release_arms();
}

void HXL3_star_node::release_arms() {
  // Qualified for the same reason as in destroy(): the override in HXL3_star_d_node calls this
  // method.
  for (HXL3_star_d_node* arm : {arm_1, arm_2, plane_arm}) arm->HXL3_d_node::set_aside();
  pair_code = 0;
}

bool HXL3_star_node::all_arms_set_aside() const {
  return arm_1->is_set_aside() && arm_2->is_set_aside() && plane_arm->is_set_aside();
}

void HXL3_star_d_node::set_aside() { star().release_arms(); }

// --- Closed-form resolution: a star has nothing to place, and can go when no arm is open any more ---

HXL3_resolvability HXL3_star_node::mark_resolved(bool) {
  return h_count == 0 ? HXL3_resolvability::now : HXL3_resolvability::not_now;
}

bool HXL3_star_node::try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown, HXL3_node_list&) {
  solve_state = HXL3_solve_state::solved;
  retire_arms();
  move_to_list(&resolved);
  requeue_elements(unknown);
  return true;
}

void HXL3_star_node::retire_arms() {
  for (HXL3_h_node& half : h_nodes) {
    // The arms are retired together, so the first used half ends the walk.
    if (half.state() == HXL3_h_state::used) return;
    half.d_node().mark_solved();
    half.partner()->set_used();
  }
}

void HXL3_star_node::requeue_elements(HXL3_g_node_list& list) {
  // Without open halves, the star keeps its state and its list. Otherwise it counts as solved, and
  // the elements at its open arms go to the given list with their relatives.
  if (h_count == 0) return;
  solve_state = HXL3_solve_state::solved;
  move_to_list(&HXL3_current_graph().resolved_g_nodes);
  for (HXL3_h_node& half : HXL3_open_h_nodes(*this)) half.partner()->owner()->requeue_with_relatives(list);
}

bool HXL3_star_node::compute_position(bool) {
  close_resolution();
  return true;
}

// --- The mirrored positions ---

HXL3_alignment HXL3_symmetry_d_node::symmetry_sign() const {
  const HXL3_symmetric_d_node* symmetry = star().as_symmetry_star()->symmetric_d_node;
  // Without a symmetry there is no sign to ask for, and the alignment stays open.
  return symmetry ? symmetry->symmetry_sign() : HXL3_ALIGNMENT_NOT_SPECIFIED;
}

HXL3_alignment_code HXL3_symmetry_d_node::alignment_code_for(const HXL3_g_node&) const {
  const int side = static_cast<int>(data_->half_space_pair.end1);
  const HXL3_mirrored_g_nodes given = star().original_g_nodes(), now = star().g_nodes();
  // The recorded side refers to the geometry that the symmetry was given for. Other nodes may be
  // at the arms now, so the code is transferred from the given pair to the present one.
  return HXL3_alignment_code(side, side, HXL3_alignment_code::meaning::symmetric)
      .transfer(*given.first->geometry, *given.second->geometry, *now.first->geometry, *now.second->geometry);
}

HXL3_satisfaction HXL3_symmetry_d_node::check_satisfied(HXL3_g_node*, HXL3_g_node*) const {
  // The star is checked as a whole, from the present ends of its arms. The arguments aren't
  // needed, and the answer doesn't depend on which arm is asked.
  const HXL3_mirrored_g_nodes now = star().g_nodes();
  const HXL3_geometry &first = *now.first->geometry, &second = *now.second->geometry,
                      &plane = *now.plane->geometry;
  // Where others see to the positions, only the directions are left to it. Radii are up to the equal-radius
  // group.
  const bool is_met = first.has_direction() && !star().has_pair_translation()
                          ? parallel(reflect(first.direction(), HXL3_pla_3d(plane)), second.direction())
                          : HXL3_symmetric_about(first, second, plane, false);
  return is_met ? HXL3_satisfaction::satisfied : HXL3_satisfaction::violated;
}
