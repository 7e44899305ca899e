/*
 * States that a ring member and the next one measure the same distance or angle, by the difference
 * of their two measures.
 */
#include "numeric/rows/ring_row.h"

#include <numbers>

#include "nodes/dimensions/renormalise_d_node.h"
#include "numeric/rows/angle_row.h"

HXL3_ring_row::side HXL3_ring_row::side_of(HXL3_d_node& member) {
  const HXL3_row_end first = end(*member.g_node_1()), second = end(*member.g_node_2());
  return {first, second, HXL3_measured_distance(member, first, second)};
}

HXL3_ring_row::HXL3_ring_row(HXL3_equation_system& system, HXL3_renormalise_d_node& member)
    : HXL3_matrix_row(system, member, 1),
      here_(side_of(member)),
      there_(side_of(*member.next_renormalised())),
      is_angle_(member.is_angle_like()),
      is_reversed_(member.ends_reversed() != member.next_renormalised()->ends_reversed()) {}

bool HXL3_ring_row::evaluate(HXL3_equation* equations) const {
  if (!is_angle_) {
    here_.distance.add_to(equations[0]);
    there_.distance.add_to(equations[0], -1.0);
    return true;
  }
  HXL3_add_angle(equations[0], here_.first, here_.second);
  HXL3_add_angle(equations[0], there_.first, there_.second, is_reversed_ ? 1.0 : -1.0);
  // Angles counted from opposite directions add up to half a turn, so here the second is added
  // instead of subtracted. With angles of 1.0 and pi - 1.0 the residual is 0.
  if (is_reversed_) equations[0].residual -= std::numbers::pi;
  return true;
}
