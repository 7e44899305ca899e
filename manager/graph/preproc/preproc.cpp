#include "graph/preproc/preproc.h"

#include "foundation/timer.h"
#include "graph/decompose/make_super_sets.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/relation_classes.h"
#include "nodes/spline_g_node.h"

void HXL3_preproc::enter_constraints() {
  for (HXL3_d_node& d : node_lists.d_nodes)
    if (!d.between_known) d.enter_graph();
}

void HXL3_preproc::preprocess() {
  const HXL3_timer timer("HXL3_preproc::preprocess");
  HXL3_g_node_list& g_nodes = node_lists.unknown_g_nodes;

  enter_constraints();  // equal radii as groups, symmetries as stars
  sort_lists();         // the same model gives the same answers, in whatever order it was built
  for (HXL3_basic_g_node& node : g_nodes)
    if (HXL3_spline_g_node* spline = node.as_spline_g_node()) spline->prepare_internal_nodes();

  // Rigid sets take in what moves with them.
  convert_to_logical();              // a distance of 0 is a coincidence
  HXL3_make_super_sets(node_lists);  // sets that hold each other move as one
  number_components();               // what isn't connected needn't be compared
  set_aside_idle_members();          // held by nothing but their set: out of the way until the end
  add_set_internal_geometries();     // the direction across two perpendicular ones, to refer to
  add_set_internal_constraints();    // what members have in common, for the passes below

  // What is equal: centres, radii, whole geometries.
  convert_conc_and_tang();           // coaxial and touching: of one radius
  convert_to_equal_radius();         // one cylinder in another: coaxial, and of one radius
  add_implied_except_same_centre();  // planes at a distance are parallel
  tidy_centre();    // classes of what shares a centre; links that only repeat it are set aside
  tidy_radius();    // what has one radius, by groups that share members
  tidy_identity();  // what is the same in every respect

  // What is parallel or perpendicular.
  tidy_parallel();               // classes of directions, and their links as above
  make_perpendicular_table();    // which classes are perpendicular, or at a known angle
  add_directions_to_circles();   // lying flat beside a plane, or upright
  add_conc_to_eq_rad_and_tan();  // of one radius and touching where they can't be side by side: coaxial
  occ_symmetry_bonds(false);     // symmetries that say something simpler

  // What says nothing new, and what follows once that is out of the way.
  make_multiple_constraints_redundant();  // two between the same geometry, when one is enough
  occ_symmetry_bonds(true);               // symmetries again, with the angles that are known by now
  add_parallel_to_same_centre();          // the sense of what coincides, said apart
  make_multiple_constraints_redundant();  // again, with all that has been implied

  restore_reassigned();   // by now all is seen that one member told for its class
  prune_set_parallels();  // directions of sets that nobody refers to
  HXL3_current_globals().relations->delete_empty();
  imply_equal_p_nodes();  // contacts at one place of a curve: a tie between them says nothing new

  // Which way things look.
  certain_senses = HXL3_infer_alignments(node_lists);  // from all constraints together, the surest first
  fix_unidir_dis_loops();  // distances around a loop come to nothing, which tells sides and senses

  // What was only needed up to here.
  idle_members.move_all_to(g_nodes);
  node_lists.extra_d_nodes.destroy_nodes();
  purge_set_classes();

  for (const HXL3_d_node& d : node_lists.d_nodes) d.compute_dof();
}
