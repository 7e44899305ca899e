#include <cmath>
#include <numbers>

#include "foundation/parameter.h"
#include "foundation/tolerance.h"
#include "nodes/dimensions/d_node.h"
#include "search/reached_nodes.h"

// When two constraints ask for the same, because their ends belong to the same rigid pieces.

namespace {

enum class chain { broken, ends_at_known, complete };

// Parallel constraints from node to node. Two chains that end at known geometry are as good as a whole one.
chain follow_parallels(HXL3_g_node& start, const HXL3_g_node& target) {
  chain result = chain::broken;
  const auto crosses = [](const HXL3_h_node& half) {
    return half.is_open() && half.d_node().is_dimension(HXL3_PARALLEL) && !half.owner()->level_not_0();
  };
  for (const HXL3_g_node& node : HXL3_reached_nodes(start, crosses)) {
    if (&node == &target) return chain::complete;
    if (node.level_not_0()) result = chain::ends_at_known;
  }
  return result;
}

bool equal_values(const HXL3_d_node& a, const HXL3_d_node& b) {
  double p = 0.0, q = 0.0;
  return a.stated_value(p) && b.stated_value(q) && std::abs(p - q) <= HXL3_linear_resolution();
}

// Seen from opposite directions, the angles differ by a half turn.
bool equal_angles(const HXL3_d_node& a, const HXL3_d_node& b, bool opposite) {
  constexpr double half_turn = std::numbers::pi;
  double p = 0.0, q = 0.0;
  if (!a.stated_value(p) || !b.stated_value(q)) return false;
  // Either sense of turning will do.
  const auto unsigned_angle = [](double angle) {
    return std::abs(HXL3_wrap_periodic(angle, -half_turn, half_turn, HXL3_angular_resolution()));
  };
  return HXL3_is_zero_angle(unsigned_angle(p) - unsigned_angle(opposite ? q + half_turn : q));
}

bool same_element(const HXL3_g_node& a, const HXL3_g_node& b) {
  const bool is_circle = a.type == HXL3_g_node_type::circle || b.type == HXL3_g_node_type::circle;
  return a.is_identical(b) || (!is_circle && HXL3_g_node::same_centre(a, b));
}

}  // namespace

bool HXL3_g_node::parallel_chain_linked(HXL3_g_node& other) {
  const chain found = follow_parallels(*this, other);
  return found == chain::complete ||
         (found == chain::ends_at_known && follow_parallels(other, *this) != chain::broken);
}

bool HXL3_g_node::parallel_and_chain_linked(HXL3_g_node& other) {
  return is_parallel(other) && parallel_chain_linked(other);
}

bool HXL3_h_node::is_equivalent(const HXL3_h_node& other) const {
  HXL3_d_node &mine = d_node(), &others = other.d_node();
  const bool concentric = mine.is_concentric();
  if (this == &other || mine.variable_link || others.variable_link || concentric != others.is_concentric())
    return false;
  if (!concentric && mine.dimension_type() != others.dimension_type()) return false;

  HXL3_g_node &a1 = *owner(), &b1 = *partner()->owner();
  HXL3_g_node &a2 = *other.owner(), &b2 = *other.partner()->owner();
  const auto same_centre = &HXL3_g_node::same_centre;
  const auto same_mark = [](const HXL3_g_node& a, const HXL3_g_node& b) {
    return a.geometry->geometry_mark() == b.geometry->geometry_mark();
  };
  const auto in_same_sets = [&] { return a1.same_rigid_set(b1) && a2.same_rigid_set(b2); };
  switch (mine.dimension_type()) {
    case HXL3_DISTANCE:
      return same_centre(a1, a2) && same_centre(b1, b2) && in_same_sets() && equal_values(mine, others);
    case HXL3_ANGLE: {
      const bool opposite = same_mark(a1, a2) != same_mark(b1, b2);
      return a1.is_parallel(a2) && b1.parallel_and_chain_linked(b2) && in_same_sets() &&
             equal_angles(mine, others, opposite);
    }
    case HXL3_PARALLEL: return false;
    case HXL3_PERPENDICULAR: return a1.is_parallel(a2) && b1.parallel_and_chain_linked(b2);
    default: break;
  }
  if (!same_element(a1, a2) || !same_element(b1, b2)) return false;
  const HXL3_g_node *mirror = mine.symmetry_plane(), *other_mirror = others.symmetry_plane();
  return !mirror || (other_mirror && same_centre(*mirror, *other_mirror));
}
