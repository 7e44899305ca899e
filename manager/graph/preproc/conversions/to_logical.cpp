#include <cmath>
#include <numbers>

#include "foundation/timer.h"
#include "graph/preproc/preproc.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"

// Where a rigid dimension asks for a right angle or no distance at all, it says the same as a constraint
// without a value, which is easier to see through. So does any other that asks for nothing: by an angle or
// distance alone, nothing could tell which way to go to zero. Another value resets the graph.

namespace {

using kind = HXL3_g_node_type;

constexpr std::int32_t none = -1;

constexpr int pair(kind a, kind b) { return 100 * static_cast<int>(a) + static_cast<int>(b); }

struct direction_constraint {
  std::int32_t type = none;
  HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED;
};

direction_constraint for_angle(const HXL3_d_node& d) {
  const double right_angles = d.dimension_data()->value() * 2.0 / std::numbers::pi;
  const double nearest = std::round(right_angles);
  if (!HXL3_is_zero_angle(right_angles - nearest)) return {};
  switch (static_cast<int>(std::remainder(nearest, 4.0))) {
    case 0: return {HXL3_PARALLEL, HXL3_ALIGNMENT_ALIGN};
    case 2:
    case -2: return {HXL3_PARALLEL, HXL3_ALIGNMENT_ANTI_ALIGN};
    default: return {HXL3_PERPENDICULAR};
  }
}

// What it means for two geometries, or for the axis or centre where the dimension ends there, to have no
// distance.
std::int32_t contact_of(kind k1, kind k2, bool touches_both) {
  if (k1 == kind::point)
    return k2 == kind::point || k2 == kind::line || k2 == kind::plane ? HXL3_CONCENTRIC : HXL3_COINCIDENT;
  switch (pair(k1, k2)) {
    case pair(kind::line, kind::plane):
    case pair(kind::plane, kind::plane): return HXL3_CONCENTRIC;

    case pair(kind::line, kind::sphere):
    case pair(kind::line, kind::torus):
    case pair(kind::line, kind::parametric_surface):
    case pair(kind::circle, kind::sweep_surface):
    case pair(kind::circle, kind::parametric_surface):
    case pair(kind::plane, kind::cylinder):
    case pair(kind::plane, kind::sphere):
    case pair(kind::plane, kind::sweep_surface):
    case pair(kind::plane, kind::parametric_surface): return HXL3_TANGENT;

    case pair(kind::circle, kind::sphere):
    case pair(kind::circle, kind::torus):
    case pair(kind::cylinder, kind::sphere): return touches_both ? HXL3_TANGENT : none;
    default: return none;
  }
}

std::int32_t for_no_distance(const HXL3_d_node& d) {
  const HXL3_g_node *e1 = d.g_node_1(), *e2 = d.g_node_2();
  if (e1->geometry->declared_kind() > e2->geometry->declared_kind()) std::swap(e1, e2);
  const auto kind_of = [&](const HXL3_g_node& end) {
    return d.can_solve_end(end) ? end.geometry->centre_kind() : end.geometry->declared_kind();
  };
  const kind k1 = kind_of(*e1), k2 = kind_of(*e2);
  const std::int32_t type = contact_of(k1, k2, d.depends_on(*e1) && d.depends_on(*e2));
  // By centres or axes two can only be concentric, and a plane has neither.
  const bool are_whole = k1 == e1->geometry->declared_kind() && k2 == e2->geometry->declared_kind();
  return are_whole || (type == HXL3_CONCENTRIC && k2 != kind::plane) ? type : none;
}

bool is_rule(const HXL3_d_node& d, HXL3_node_lists& lists) {
  if (d.is_rigid()) return true;
  if (d.angle_axis() || !HXL3_is_value_of_rule(&d)) return false;
  lists.taken_as_rules.push_back(&d);
  return true;
}

// Another constraint takes the place of the dimension.
void convert(HXL3_d_node& d, HXL3_node_list& list) {
  HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
  if (d.is_dimension(HXL3_ANGLE)) {
    const auto [type, alignment] = for_angle(d);
    if (type == none) return;
    HXL3_make_d_node(g1, g2, type, list, alignment);
  } else {
    if (!d.is_dimension(HXL3_DISTANCE) || !HXL3_is_zero_length(d.dimension_data()->value())) return;
    const std::int32_t type = for_no_distance(d);
    if (type == none) return;
    type == HXL3_CONCENTRIC ? HXL3_make_d_node(g1, g2, type, list)
                            : HXL3_make_d_node_from(g1, g2, type, list, d);
  }
  d.set_aside();
}

}  // namespace

bool HXL3_is_value_of_rule(const HXL3_d_node* d) {
  double value = 0.0;
  return d->stated_value(value) && d->brings_together(value);
}

void HXL3_preproc::convert_to_logical() {
  if (!node_lists.seen.has_dimension(HXL3_DISTANCE, HXL3_ANGLE)) return;
  for (HXL3_d_node& d : node_lists.d_nodes)
    if (!d.variable_link && !d.ends_not_open() && is_rule(d, node_lists)) convert(d, node_lists.d_nodes);
}
