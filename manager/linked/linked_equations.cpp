/*
 * Turns a part of the constraint graph into a system of equations over the unknowns of its nodes,
 * and counts the freedoms that they take. The constructor depends on its order: nodes first, then
 * the stated constraints, the rows built from them, and the saved start to which go_back()
 * returns.
 */
#include "linked/linked_equations.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/rank.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/angle_row.h"

HXL3_linked_equations::HXL3_linked_equations(const HXL3_linked_nodes& linked, double size)
    : nodes_(linked.nodes), system_(size) {
  for (HXL3_basic_g_node* node : linked.nodes) {
    system_.add_unknown(*node);
    if (HXL3_set_g_node* set = node->as_set_g_node()) stated_.state_held_members(*set);
  }
  // Read before rows are built, since these may add parameters as further unknowns behind those of
  // the nodes.
  node_columns_ = system_.unknown_count();
  for (HXL3_v_node* v : linked.constraints)
    if (HXL3_d_node* d = v->as_d_node()) {
      stated_.state(*d, HXL3_current_alignment(*d->g_node_1(), *d->g_node_2(), HXL3_PARALLEL),
                    HXL3_lies_within_other(*d));
    } else {
      stated_.state_as_it_is(*v);
    }
  HXL3_build_rows(system_, stated_.nodes());
  for (HXL3_v_node* v : stated_.nodes())
    if (HXL3_d_node* d = v->as_d_node(); d && HXL3_side_by_side_row::states(*d))
      system_.add_row<HXL3_side_by_side_row>(*d);
  system_.save(start_);
  is_defined_ = system_.evaluate();
}

int HXL3_linked_equations::freedoms_taken() {
  // Zero also where the equations can't be evaluated.
  return system_.evaluate() ? HXL3_rank_of(system_, normal()) : 0;
}

// Curves and surfaces that depend on others have changed their shape with them.
void HXL3_linked_equations::go_back() {
  system_.restore(start_);
  if (!system_.shapes().is_empty()) system_.evaluate();
}
