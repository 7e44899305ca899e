/*
 * Works out what a dimension demands of its two geometries: the distance or angle to reach, and
 * the number of degrees of freedom it removes. A required distance is held as three factors, for
 * the dimension's value and for both radii, and the signs of the position code decide whether a
 * radius adds or subtracts. HXL3_dimension_required_value applies these factors to the current
 * value and radii, except for angles, which need neither sides nor radii. The freedoms come from a
 * table built at compile time. Both parts read flat_side, and the distance also alignment_value,
 * so the dimension's update functions must have set these first.
 */
#include "model/dimension_value.h"

#include <array>
#include <numbers>

#include "model/geometry.h"

namespace {

using kind = HXL3_g_node_type;

bool is_circle(const HXL3_geometry& g) { return g.solving_kind() == kind::circle; }
bool is_thin(const HXL3_geometry& g) {
  return g.solving_kind() == kind::point || g.solving_kind() == kind::line;
}

// The signs make the result the larger radius minus the smaller, so it is never negative: radii 2
// and 5 give the factors -1 and 1, hence 3.
HXL3_required_distance difference(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  const double sign = g1.radius_or_none() < g2.radius_or_none() ? -1.0 : 1.0;
  return {0.0, sign, -sign};
}

}  // namespace

HXL3_required_distance HXL3_dimension_required_distance(const HXL3_dimension_data& dimension,
                                                        const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                        HXL3_position_code code, bool circle_as_centre) {
  const std::int32_t type = dimension.type();
  switch (type) {
    case HXL3_CONCENTRIC:
    case HXL3_COINCIDENT:
      // Radii matter here only if a point or line lies on geometry with a radius, as its distance
      // to the axis or centre is then that radius.
      if (!(is_thin(g1) && g2.has_radius()) && !(is_thin(g2) && g1.has_radius())) return {};
      break;
    default: break;
  }

  // The distance between the centres of two circles in a common plane, or between a centre and a line.
  if (HXL3_touch_on_flat_side(dimension) && !circle_as_centre)
    return dimension.flat_side == HXL3_flat_side::within ? difference(g1, g2)
                                                         : HXL3_required_distance{0.0, 1.0, 1.0};

  const double target = HXL3_dimension_type::of(type).has_value ? 1.0 : 0.0;
  const HXL3_alignment_value alignment = dimension.alignment_value;
  if (g1.is_surface() && g2.is_surface() && dimension.surface_orientation() && type != HXL3_DISTANCE) {
    // Even with a given orientation, surface_alignment yields none if an end that isn't radial has
    // no reference plane.
    if (alignment == HXL3_side::none) return {};
    // Aligned surfaces touch with one inside the other, opposed ones side by side: radii 2 and 5
    // need 3 or 7.
    return HXL3_is_positive(alignment) ? difference(g1, g2) : HXL3_required_distance{0.0, 1.0, 1.0};
  }
  // Without a code no side is known, so neither radius can be given a sign.
  if (code.is_unspecified()) return {target, 0.0, 0.0};

  // A circle taken as its centre loses its radius here, while cylinders and spheres keep theirs.
  const auto counts = [circle_as_centre](const HXL3_geometry& g) {
    return g.has_radius() && !(circle_as_centre && is_circle(g));
  };
  const HXL3_position_signs sign = code.signs();
  // With third 1, end1 -1 and end2 1, a value of 10 and radii 2 and 3 require 10 + 2 + 3 = 15;
  // with end1 1 it is 11.
  const HXL3_required_distance required{sign.third * target,
                                        counts(g1) ? -double(sign.third * sign.end1) : 0.0,
                                        counts(g2) ? double(sign.third * sign.end2) : 0.0};
  const bool has_no_sense = circle_as_centre && (is_circle(g1) || is_circle(g2)) && !code.has_sides();
  if (!has_no_sense || required.value(dimension.value(), g1.radius_or_none(), g2.radius_or_none()) >= 0.0)
    return required;
  // Without sides the overall sign means nothing, so a negative distance is turned round. Negating
  // all three factors keeps the radii's signs relative to the target.
  return {-required.target, -required.radius1, -required.radius2};
}

double HXL3_dimension_required_value(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2, HXL3_position_code code,
                                     bool circle_as_centre) {
  switch (dimension.type()) {
    case HXL3_ANGLE: return dimension.value();
    case HXL3_PERPENDICULAR: return std::numbers::pi / 2.0;
    case HXL3_PARALLEL: return 0.0;
    default:
      return HXL3_dimension_required_distance(dimension, g1, g2, code, circle_as_centre)
          .value(dimension.value(), g1.radius_or_none(), g2.radius_or_none());
  }
}

// --- Freedoms ---

namespace {

struct type_dof {
  std::int8_t coincident;
  std::int8_t concentric;
  std::int8_t tangent;
};

// List a pair once, in either order. The matrix mirrors it, and a later row for the same pair
// would replace it.
struct pair_dof {
  kind first;
  kind second;
  type_dof dof;
};

// The degrees of freedom that each type removes from a pair of kinds. Pairs that aren't listed lose one.
constexpr pair_dof special_pairs[] = {
    {kind::point, kind::point, {3, 3, 1}},
    {kind::point, kind::line, {2, 2, 1}},
    {kind::point, kind::circle, {2, 2, 1}},
    {kind::point, kind::cylinder, {1, 2, 1}},
    {kind::point, kind::sphere, {1, 3, 1}},
    {kind::point, kind::parametric_curve, {2, 1, 1}},
    {kind::line, kind::line, {2, 2, 1}},
    {kind::line, kind::circle, {2, 2, 1}},
    {kind::line, kind::cylinder, {1, 2, 1}},
    {kind::line, kind::sphere, {2, 2, 1}},
    {kind::line, kind::parametric_curve, {1, 1, 3}},
    {kind::circle, kind::circle, {3, 2, 3}},
    {kind::circle, kind::cylinder, {3, 2, 1}},
    {kind::circle, kind::sphere, {1, 2, 1}},
    {kind::circle, kind::parametric_curve, {1, 1, 3}},
    {kind::cylinder, kind::cylinder, {3, 2, 1}},
    {kind::cylinder, kind::sphere, {2, 2, 1}},
    {kind::sphere, kind::sphere, {4, 3, 1}},
    {kind::parametric_curve, kind::parametric_curve, {1, 1, 3}},
    {kind::sweep_surface, kind::sweep_surface, {3, 1, 1}},
};

// The same as a symmetric matrix.
constexpr int kind_count = static_cast<int>(kind::parametric_surface) + 1;
constexpr auto dof_by_kinds = [] {
  std::array<std::array<type_dof, kind_count>, kind_count> all{};
  for (auto& row : all) row.fill({1, 1, 1});
  for (const pair_dof& pair : special_pairs) {
    const int first = static_cast<int>(pair.first), second = static_cast<int>(pair.second);
    all[first][second] = all[second][first] = pair.dof;
  }
  return all;
}();

// Splines share the rows of parametric curves, so the table needs none for them.
int kind_for_dof(const HXL3_geometry& g) {
  const bool is_spline = g.solving_kind() == kind::spline_curve;
  return static_cast<int>(is_spline ? kind::parametric_curve : g.solving_kind());
}

}  // namespace

int HXL3_dimension_n_dof(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                         const HXL3_geometry& g2) {
  const std::int32_t type = dimension.type();
  if (dimension.type_class() == HXL3_ANGLE_LIKE) return HXL3_dimension_type::of(type).direction_freedoms;
  // One freedom for each parameter of the first end; the second isn't consulted.
  if (type == HXL3_EQUAL_PARAMETER) return g1.n_parameters();
  const int first = kind_for_dof(g1), second = kind_for_dof(g2);
  // Kinds after parametric_surface lie outside the matrix, so this check must precede the lookup.
  if (first >= kind_count || second >= kind_count) return 0;
  const type_dof& dof = dof_by_kinds[first][second];
  switch (type) {
    case HXL3_COINCIDENT: return dof.coincident;
    case HXL3_CONCENTRIC: return dof.concentric;
    case HXL3_TANGENT: {
      // Once a flat side is known, touching circles lose one freedom instead of the three in the
      // table.
      const bool are_in_plane = is_circle(g1) && is_circle(g2) && dimension.flat_side != HXL3_flat_side::none;
      return are_in_plane ? 1 : dof.tangent;
    }
    default: return 1;
  }
}
