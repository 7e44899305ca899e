/*
 * Gathers the unknowns, constraints and boundary around one geometry, then attempts to solve them.
 * Each half constraint brings in its own end, the geometry at its other end and the constraint
 * itself; radius entries of the centre add theirs. Elements are looked up before they are added,
 * since several constraints may reach the same variable or geometry.
 */
#include <algorithm>

#include "foundation/resolution_statistics.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/subdiagram.h"

// A geometry that is solved alone, with nothing but the variables that drive its own constraints: as long as
// they aren't known, they follow from its place.

HXL3_local_subdiagram::HXL3_local_subdiagram(HXL3_g_node& centre,
                                             const HXL3_ptr_array<HXL3_h_node>& constraints) {
  const auto add = [](auto& list, auto* element) {
    if (std::ranges::find(list, element) == list.end()) list.push_back(element);
  };
  const auto add_constraint = [&](HXL3_v_node& constraint) {
    add(constraints_, &constraint);
    HXL3_variable_g_node* variable = constraint.variable_node();
    // The constraint stays listed even when its variable adds no unknown. Equations linked to the
    // variable are followed one step only: their other variables aren't added here.
    if (!variable || constraint.as_e_node() || variable->is_taken_out()) return;
    add(unknowns_, static_cast<HXL3_basic_g_node*>(variable));
    for (HXL3_cf_node& link : HXL3_live_entries(variable->links))
      if (link.partner.as_e_node()) add(constraints_, &link.partner);
  };

  unknowns_.push_back(&centre);
  for (int i = 0; i < constraints.count(); ++i) {
    HXL3_h_node& half = *constraints[i];
    add(unknowns_, static_cast<HXL3_basic_g_node*>(half.g_node_or_set()));
    HXL3_g_node* other = half.partner()->owner();
    add(other->as_star_node() ? unknowns_ : boundary_, static_cast<HXL3_basic_g_node*>(other));
    add_constraint(half.d_node());
  }
  for (HXL3_hr_node& entry : HXL3_live_entries(centre.radius_entries)) add_constraint(entry.r_node);
  count_as(&HXL3_resolution_statistics::set_and_local_systems);
}

// The measure is handed on only if the system is solvable.
bool HXL3_local_subdiagram::solve(double& measure) { return is_solvable() && attempt(&measure); }
