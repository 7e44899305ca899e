/*
 * Polishes bodies that are already placed, by a brief descent on all their equations at once. It
 * goes to work where there is a tangent constraint and either a common contact is still inexact or
 * a constraint lies beside a singular tangent. The result is kept on condition that the linked
 * constraints hold with it.
 */
#include "place/common_contact.h"

#include <algorithm>
#include <vector>

#include "linked/linked_bodies.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/common_contact.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "numeric/singular_tangent.h"

void HXL3_refine_common_contacts(std::span<HXL3_g_node* const> bodies,
                                 std::span<HXL3_d_node* const> constraints) {
  const auto touches = [](const HXL3_d_node* d) { return d->is_dimension(HXL3_TANGENT); };
  if (std::ranges::none_of(constraints, touches)) return;
  std::vector<HXL3_v_node*> rows(constraints.begin(), constraints.end());
  const std::vector<HXL3_common_contact> contacts = HXL3_find_common_contacts(rows);
  HXL3_singular_tangents points(rows);
  if (std::ranges::all_of(contacts, &HXL3_common_contact::is_exact) &&
      std::ranges::none_of(constraints, [&](const HXL3_d_node* d) { return points.is_beside(*d); }))
    return;

  const HXL3_linked_bodies linked{{bodies.begin(), bodies.end()}, {constraints.begin(), constraints.end()}};
  HXL3_subdiagram system(linked.size());
  for (HXL3_g_node* body : bodies) {
    system.add_unknown(*body);
    for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
  }
  HXL3_build_rows(system, rows);
  // Inexact contacts state their own equations here, on top of the rows of constraints and radii.
  for (const HXL3_common_contact& each : contacts)
    if (!each.is_exact()) each.state(system);
  HXL3_normal_equations normal(system);
  HXL3_trial there(linked);
  // Without a solution the system isn't committed to the bodies.
  if (HXL3_descend(system, normal, HXL3_briefly) != HXL3_termination::solved) return;
  system.commit();
  HXL3_let_members_follow(bodies);
  there.keep(linked.hold());
}
