#include "preproc/preproc.h"

#include "decompose/make_super_sets.h"
#include "decompose/strip.h"
#include "driver/idimension_system.h"
#include "foundation/mark.h"
#include "nodes/d_node.h"
#include "nodes/relation_classes.h"
#include "nodes/spline_g_node.h"

HXL3_preproc::HXL3_preproc(HXL3_idimension_system& owner) : driver(owner), node_lists(owner.node_lists) {}

void HXL3_preproc::preprocess(bool count_freedoms) {
  const HXL3_timer timer("HXL3_preproc::preprocess");
  HXL3_g_node_list& g_nodes = node_lists.unknown_g_nodes;

  sort_lists();
  for (HXL3_basic_g_node& node : g_nodes)
    if (HXL3_spline_g_node* spline = node.as_spline_g_node()) spline->prepare_internal_nodes();
  settle_self_dimensions();

  // Rigid sets take in what moves with them.
  prepare_set_dimensions();
  convert_to_logical(false);
  HXL3_make_super_sets(node_lists);
  number_components();
  set_aside_idle_members();
  replicate_into_sets();
  add_set_internal_geometries();
  add_set_internal_constraints();

  // What is equal: centres, radii, whole geometries.
  imply_between_fixed();
  add_planes();
  convert_conc_and_tang();
  convert_to_equal_radius();
  add_implied_except_same_centre();
  tidy_centre();
  tidy_radius();
  tidy_identity();
  imply_constraints_from_equal_para();
  replace_to_same_centre();
  replace_to_identical();
  process_dependence_duplicates(true);

  // What is parallel or perpendicular.
  tidy_parallel();
  add_fixed_angles();
  make_perpendicular_table();
  add_conc_to_eq_rad_and_tan();
  occ_symmetry_bonds(false);
  constrain_effective_fixed();
  replace_parallel();

  // What says nothing new, and what follows once that is out of the way.
  make_multiple_constraints_redundant();
  convert_to_logical(true);
  l_l_pl_triangles();
  HXL3_strip strip(node_lists);
  strip.strip();
  occ_symmetry_bonds(true);
  tidy_coplanar();
  make_excess_tangents_redundant();
  make_excess_concentrics_redundant();
  make_excess_intersects_redundant();
  add_parallel_to_same_centre();
  imp_align_surf_orient_loops();
  prune_planes();
  if (count_freedoms) recount_freedoms();

  const HXL3_mark between_fixed;
  process_fixed_constraints(between_fixed, false);
  make_cu_po_sf_redundant();
  make_excess_fixed_redundant();
  reassign_circles();
  restore_reassigned();
  strip.strip_parallel_diamonds();
  imply_to_fixed_parametrics();
  prune_set_parallels();
  HXL3_current_idimsys_hxl3_globals().relations->delete_empty();
  imply_equal_p_nodes();
  process_equal_parameter_constraints();

  // Which way things look.
  certain_senses = HXL3_infer_alignments(node_lists);
  make_align_excess_red();
  fix_unidir_dis_loops();
  process_fixed_constraints(between_fixed, true);
  check_equal_size_groups();

  // What was only needed up to here.
  idle_members.move_all_to(g_nodes);
  delete_pruned_planes();
  node_lists.extra_d_nodes.destroy_nodes();
  if (driver.drag_data) transfer_plane_orientations();
  purge_set_classes();

  convert_first_minimum_distances();
  mark_unresolvable();
  for (const HXL3_d_node& d : node_lists.d_nodes) d.compute_dof();
  process_dependence_duplicates(false);
  restore_same_centre_copies();
}

// Pruned planes and their constraints don't count.
void HXL3_preproc::recount_freedoms() {
  HXL3_g_node_list uncounted;
  for (HXL3_g_node* plane : pruned_planes) plane->move_to_list(&uncounted);
  make_multiple_constraints_redundant();
  node_lists.resolution_tally.count(node_lists.unknown_g_nodes);
  uncounted.move_all_to(node_lists.unknown_g_nodes);
}
