#include <cmath>
#include <numbers>

#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "preproc/classes/join_geometry.h"
#include "preproc/preproc.h"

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
// distance. With the relation classes known, more can be told.
std::int32_t contact_of(const HXL3_d_node& d, const HXL3_g_node& e1, const HXL3_g_node& e2, kind k1, kind k2,
                        bool classes_known) {
  const bool touches2 = d.depends_on(e2), touches_both = touches2 && d.depends_on(e1);
  const bool are_parallel = classes_known && e2.is_parallel(e1);
  const bool are_perpendicular = classes_known && e2.is_perpendicular(e1);
  const auto if_true = [](bool condition, std::int32_t type) { return condition ? type : none; };
  // Of two that are alike.
  const std::int32_t contact = HXL3_g_node::same_centre(e1, e2) ? HXL3_COINCIDENT : HXL3_TANGENT;

  if (k1 == kind::point)
    return k2 == kind::point || k2 == kind::line || k2 == kind::plane ? HXL3_CONCENTRIC : HXL3_COINCIDENT;
  switch (pair(k1, k2)) {
    case pair(kind::line, kind::plane):
    case pair(kind::plane, kind::plane): return HXL3_CONCENTRIC;
    case pair(kind::line, kind::line): return if_true(are_parallel, HXL3_CONCENTRIC);

    case pair(kind::line, kind::sphere):
    case pair(kind::line, kind::torus):
    case pair(kind::line, kind::parametric_surface):
    case pair(kind::circle, kind::sweep_surface):
    case pair(kind::circle, kind::parametric_surface):
    case pair(kind::plane, kind::cylinder):
    case pair(kind::plane, kind::sphere):
    case pair(kind::plane, kind::sweep_surface):
    case pair(kind::plane, kind::parametric_surface): return HXL3_TANGENT;

    case pair(kind::line, kind::circle):
    case pair(kind::line, kind::ellipse):
    case pair(kind::line, kind::cylinder):
    case pair(kind::line, kind::cone): return if_true(are_perpendicular && touches2, HXL3_TANGENT);
    case pair(kind::line, kind::sweep_surface):
      return are_parallel ? HXL3_COINCIDENT : if_true(are_perpendicular, HXL3_TANGENT);
    case pair(kind::circle, kind::plane):
      return if_true(classes_known, are_parallel ? HXL3_COINCIDENT : HXL3_TANGENT);

    case pair(kind::circle, kind::ellipse): return if_true(touches_both && are_parallel, HXL3_TANGENT);
    case pair(kind::circle, kind::sphere):
    case pair(kind::circle, kind::torus):
    case pair(kind::cylinder, kind::sphere): return if_true(touches_both, HXL3_TANGENT);
    case pair(kind::circle, kind::circle):
    case pair(kind::circle, kind::cylinder):
    case pair(kind::cylinder, kind::cylinder): return if_true(touches_both && are_parallel, contact);
    case pair(kind::sphere, kind::sphere): return if_true(touches_both && classes_known, contact);
    default: return none;
  }
}

std::int32_t for_no_distance(const HXL3_d_node& d, bool classes_known) {
  const HXL3_g_node *e1 = d.g_node_1(), *e2 = d.g_node_2();
  if (e1->geometry->declared_kind() > e2->geometry->declared_kind()) std::swap(e1, e2);
  const auto kind_of = [&](const HXL3_g_node& end) {
    return d.can_solve_end(end) ? end.geometry->centre_kind() : end.geometry->declared_kind();
  };
  const kind k1 = kind_of(*e1), k2 = kind_of(*e2);
  const std::int32_t type = contact_of(d, *e1, *e2, k1, k2, classes_known);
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

// True when another constraint has taken the place of the dimension.
bool convert(HXL3_d_node& d, bool classes_known, HXL3_node_list& list) {
  HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
  std::vector<HXL3_d_node*> made;
  if (d.is_dimension(HXL3_ANGLE)) {
    const auto [type, alignment] = classes_known ? direction_constraint() : for_angle(d);
    if (type != none) made = {&HXL3_make_d_node(g1, g2, type, list, alignment)};
  } else if (d.is_dimension(HXL3_DISTANCE) && HXL3_is_zero_length(d.dimension_data()->value())) {
    const std::int32_t type = for_no_distance(d, classes_known);
    if (type == none) return false;
    if (type != HXL3_CONCENTRIC) {
      made = {&HXL3_make_d_node_from(g1, g2, type, list, d)};
    } else if (!classes_known) {
      made = {&HXL3_make_d_node(g1, g2, type, list)};
    } else {
      made = HXL3_make_same_centre(g1, g2, true);
      if (made.empty()) d.make_pending();
    }
  }
  if (!made.empty()) d.set_aside();
  return !made.empty();
}

}  // namespace

bool HXL3_is_value_of_rule(const HXL3_d_node* d) {
  double value = 0.0;
  if (!d->stated_value(value)) return false;
  return d->is_dimension(HXL3_ANGLE) ? HXL3_is_zero_angle(std::sin(value)) : HXL3_is_zero_length(value);
}

void HXL3_preproc::convert_to_logical(bool late) {
  if (!node_lists.seen.has_dimension(HXL3_DISTANCE, HXL3_ANGLE)) return;
  for (bool is_changed = true; is_changed;) {
    is_changed = false;
    for (HXL3_d_node& d : node_lists.d_nodes)
      if (!d.variable_link && !d.ends_not_open() && is_rule(d, node_lists))
        is_changed |= convert(d, late, node_lists.d_nodes);
    if (!late) break;
  }
}
