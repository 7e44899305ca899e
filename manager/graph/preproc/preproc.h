#pragma once

#include "foundation/stack.h"
#include "graph/preproc/senses/align_inference.h"
#include "nodes/node_lists.h"

// No distance, or an angle between parallels: what a constraint without a value can say.
bool HXL3_is_value_of_rule(const HXL3_d_node* d);

// Rewrites the constraint graph of a system before anything is placed: it finds geometry that must be equal,
// parallel or perpendicular, says explicitly what constraints imply together, and takes out of the graph what
// says nothing new.
//
// It lives for one preparation of the graph. The passes leave their results in the graph alone; a pass that
// can't use what it finds leaves it as it is.
class HXL3_preproc {
 public:
  explicit HXL3_preproc(HXL3_node_lists& graph) : node_lists(graph) {}

  // All passes, in order.
  void preprocess();

  // --- Order and numbers ---

  void enter_constraints();
  void sort_lists();         // so that the result doesn't depend on the order in which the model was built
  void number_components();  // of the graph that are connected

  // --- Rigid sets ---

  void set_aside_idle_members();  // which nothing constrains beyond their set
  void add_set_internal_geometries();
  void add_set_internal_constraints();
  void prune_set_parallels();
  void purge_set_classes();

  // --- Relation classes ---

  void tidy_centre();
  void tidy_radius();
  void tidy_identity();
  void tidy_parallel();
  void make_perpendicular_table();

  // --- Other constraints for the same ---

  void convert_to_logical();  // those without a value, for rigid dimensions of zero or a right angle
  void convert_conc_and_tang();
  void convert_to_equal_radius();
  void add_conc_to_eq_rad_and_tan();
  void restore_reassigned();

  // --- What constraints imply ---

  void add_implied_except_same_centre();
  void add_directions_to_circles();
  void add_parallel_to_same_centre();
  void occ_symmetry_bonds(bool with_angles);
  void fix_unidir_dis_loops();

  // --- Redundant constraints ---

  void make_multiple_constraints_redundant();

  // --- Places on curves and surfaces ---

  void imply_equal_p_nodes();

  HXL3_node_lists& node_lists;
  int component_count = 0;
  HXL3_g_node_list idle_members{&node_lists};  // out of the graph until the end
  HXL3_certain_senses certain_senses;          // once they are inferred
};
