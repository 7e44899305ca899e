// The manager's callbacks, answered from the objects in memory.

#include <algorithm>
#include <cmath>

#include "application/model.h"
#include "interface/application.h"

using namespace in_memory;

namespace {

// Each callback casts the opaque pointer that the manager passes to the in_memory type it expects,
// then reads or writes that object's fields directly. Queries hand out coordinates, values, limits
// and help points; updates put solved positions, radii, parameters and statuses back into the same
// fields, so a later query sees the last result. Moves, radius changes and regenerations are also
// counted on the object. The casts are unchecked: the pointer must be the address of exactly that
// type, and the object must stay at that address while the manager holds it.
geometry& geometry_at(void* pointer) { return *static_cast<geometry*>(pointer); }
dimension& dimension_at(void* pointer) { return *static_cast<dimension*>(pointer); }
variable& variable_at(void* pointer) { return *static_cast<variable*>(pointer); }
equation& equation_at(void* pointer) { return *static_cast<equation*>(pointer); }

// A null output is skipped, so a caller that wants only some of the results can pass null for the
// others.
void write(double* out, const vec& value) {
  if (out == nullptr) return;
  out[0] = value.x;
  out[1] = value.y;
  out[2] = value.z;
}

void write(double* point, double* first, double* second, const curve_point& value) {
  write(point, value.point);
  write(first, value.first);
  write(second, value.second);
}

// Unlike the overloads for vectors, this one needs both pointers to be non-null. An interval is
// reported as either periodic or bounded, with its low and high as they stand.
HXL3_parametric_type write(double* low, double* high, const interval& range) {
  *low = range.low;
  *high = range.high;
  return range.is_periodic ? HXL3_PARAMETRIC_PERIODIC : HXL3_PARAMETRIC_BOUNDED;
}

// A corner has a different tangent on each side: it is evaluated slightly beside the corner.
double beside(double t, HXL3_discontinuity_side side) {
  const double step = 1e-9;
  // For a corner at 0.5, the lower side gives 0.499999999 and the upper side 0.500000001; for
  // other values of side, t is used unchanged. The step is absolute, in units of the parameter,
  // and doesn't scale with the interval.
  return side == HXL3_DS_LOWER ? t - step : side == HXL3_DS_UPPER ? t + step : t;
}

// The values are in the order of the terms, one for each term. HXL3_equation_derivative_value
// relies on this when it uses a term's index to pick the value to shift.
std::vector<double> values_of(const equation& asked) {
  std::vector<double> values;
  for (const term& each : asked.terms) values.push_back(asked.current_value(*each.of));
  return values;
}

}  // namespace

// --- Geometry ---

HXL3_g_type HXL3_g_identify(void* g) { return geometry_at(g).type; }
// The fields at and along serve several types: at is the position or centre, along the direction,
// normal or axis. The type isn't checked here.
void HXL3_point_point(double* point, void* g) { write(point, geometry_at(g).at); }
void HXL3_line_point(double* point, void* g) { write(point, geometry_at(g).at); }
void HXL3_line_direction(double* direction, void* g) { write(direction, geometry_at(g).along); }
void HXL3_circle_center(double* centre, void* g) { write(centre, geometry_at(g).at); }
void HXL3_circle_axis(double* axis, void* g) { write(axis, geometry_at(g).along); }
double HXL3_circle_radius(void* g) { return geometry_at(g).radius; }
void HXL3_plane_point(double* point, void* g) { write(point, geometry_at(g).at); }
void HXL3_plane_normal(double* normal, void* g) { write(normal, geometry_at(g).along); }
void HXL3_cylinder_center(double* point, void* g) { write(point, geometry_at(g).at); }
void HXL3_cylinder_axis(double* axis, void* g) { write(axis, geometry_at(g).along); }
double HXL3_cylinder_radius(void* g) { return geometry_at(g).radius; }
void HXL3_sphere_center(double* centre, void* g) { write(centre, geometry_at(g).at); }
double HXL3_sphere_radius(void* g) { return geometry_at(g).radius; }

// The half angle is stored in radians and converted on each call: pi/6 gives a sine of 0.5 and a
// cosine of about 0.866. The radius is the one at the cone's point.
void HXL3_cone_data(void* g, double* point, double* axis, double* radius, double* sin_alpha,
                    double* cos_alpha) {
  const geometry& cone = geometry_at(g);
  write(point, cone.at);
  write(axis, cone.along);
  *radius = cone.radius;
  *sin_alpha = std::sin(cone.half_angle);
  *cos_alpha = std::cos(cone.half_angle);
}

void HXL3_torus_data(void* g, double* centre, double* axis, double* major_radius, double* minor_radius,
                     HXL3_torus_type* type) {
  const geometry& torus = geometry_at(g);
  write(centre, torus.at);
  write(axis, torus.along);
  *major_radius = torus.radius;
  *minor_radius = torus.minor_radius;
  *type = HXL3_torus_type{};
}

// The field major is a direction, while the major radius is kept in radius, the field that circles
// and spheres use too.
void HXL3_ellipse_data(void* g, double* centre, double* axis, double* major_axis, double* major_radius,
                       double* minor_radius) {
  const geometry& ellipse = geometry_at(g);
  write(centre, ellipse.at);
  write(axis, ellipse.along);
  write(major_axis, ellipse.major);
  *major_radius = ellipse.radius;
  *minor_radius = ellipse.minor_radius;
}

HXL3_dof HXL3_dof_of_set(void* g) { return geometry_at(g).freedoms; }
void HXL3_axes_of_set(double* first, double* second, void*) { write(first, {}), write(second, {}); }

// The first three columns of rows 0 to 2 become the rows of the motion, and the fourth column its
// shift: a translation by 5 along x arrives as matrix[0][3] = 5. The fourth row isn't read.
void HXL3_transform(const double (*matrix)[4], void* g) {
  motion by;
  for (std::size_t i = 0; i < 3; ++i) by.rows[i] = {matrix[i][0], matrix[i][1], matrix[i][2]};
  by.shift = {matrix[0][3], matrix[1][3], matrix[2][3]};
  geometry& moved = geometry_at(g);
  moved.move(by);
  ++moved.n_moves;
  // The flag is sticky: once a fixed geometry has been moved, it stays true even if the geometry
  // is freed later. The move itself is applied in either case.
  moved.is_moved_while_fixed |= moved.is_fixed;
}

// The new radius replaces the old one, it isn't an increment. A minor radius stays as it is.
void HXL3_set_radius(double radius, void* g) {
  geometry_at(g).radius = radius;
  ++geometry_at(g).n_radius_changes;
}

// --- Curves, sweeps and surfaces ---

HXL3_parametric_type HXL3_parametric_curve_limits(double* low, double* high, void* g) {
  return write(low, high, geometry_at(g).u);
}
void HXL3_parametric_curve_evaluator(double* point, double* first, double* second, void* g, double t) {
  write(point, first, second, geometry_at(g).evaluate(t));
}
int HXL3_pcurve_n_discons(void* g) {
  const geometry& asked = geometry_at(g);
  // A false_count, even 0, overrides the real number of corners. With two corners and a
  // false_count of 3 this returns 3, while HXL3_pcurve_discon_values still writes two values.
  return asked.false_count.value_or(static_cast<int>(asked.u.corners.size()));
}
void HXL3_pcurve_discon_values(void* g, double* values) {
  std::ranges::copy(geometry_at(g).u.corners, values);
}
// The corner is found by t alone, the index is ignored. Point and derivatives are all taken at the
// shifted parameter.
void HXL3_pcurve_discon_data(double* point, double* first, double* second, void* g, int, double t,
                             HXL3_discontinuity_side side) {
  write(point, first, second, geometry_at(g).evaluate(beside(t, side)));
}

// A sweep keeps its profile in the same fields as a parametric curve, so the sweep callbacks
// forward to the curve ones; just the direction is its own.
HXL3_parametric_type HXL3_sweep_limits(double* low, double* high, void* g) {
  return HXL3_parametric_curve_limits(low, high, g);
}
void HXL3_sweep_evaluator(double* point, double* first, double* second, void* g, double t) {
  HXL3_parametric_curve_evaluator(point, first, second, g, t);
}
int HXL3_sweep_n_discons(void* g) { return HXL3_pcurve_n_discons(g); }
void HXL3_sweep_discon_values(void* g, double* values) { HXL3_pcurve_discon_values(g, values); }
void HXL3_sweep_discon_data(double* point, double* first, double* second, void* g, int index, double t,
                            HXL3_discontinuity_side side) {
  HXL3_pcurve_discon_data(point, first, second, g, index, t, side);
}
void HXL3_sweep_direction(double* direction, void* g) { write(direction, geometry_at(g).along); }

void HXL3_parametric_surface_limits(HXL3_parametric_type* type_u, double* low_u, double* high_u,
                                    HXL3_parametric_type* type_v, double* low_v, double* high_v, void* g) {
  *type_u = write(low_u, high_u, geometry_at(g).u);
  *type_v = write(low_v, high_v, geometry_at(g).v);
}
void HXL3_parametric_surface_evaluator(double* point, double* du, double* dv, double* duu, double* duv,
                                       double* dvv, void* g, double u, double v) {
  const surface_point value = geometry_at(g).evaluate(u, v);
  write(point, value.point);
  write(du, value.u);
  write(dv, value.v);
  write(duu, value.uu);
  write(duv, value.uv);
  write(dvv, value.vv);
}
// A false_count affects u only, because that count goes through the curve callback; v reports its
// real corners.
void HXL3_psurf_n_discons(void* g, int* n_u, int* n_v) {
  *n_u = HXL3_pcurve_n_discons(g);
  *n_v = static_cast<int>(geometry_at(g).v.corners.size());
}
void HXL3_psurf_discon_values(void* g, double* values_u, double* values_v) {
  std::ranges::copy(geometry_at(g).u.corners, values_u);
  std::ranges::copy(geometry_at(g).v.corners, values_v);
}
// The sides are applied to u and v independently, so at a corner in u alone v can stay exact.
void HXL3_psurf_discon_data(double* point, double* du, double* dv, double* duu, double* duv, double* dvv,
                            void* g, int, int, double u, double v, HXL3_discontinuity_side side_u,
                            HXL3_discontinuity_side side_v) {
  HXL3_parametric_surface_evaluator(point, du, dv, duu, duv, dvv, g, beside(u, side_u), beside(v, side_v));
}

void HXL3_parametric_regenerate(void* g) { ++geometry_at(g).n_regenerations; }
// The new shape isn't read here; the flag only marks the spline as changed.
void HXL3_spline_changed(void* g) {
  ++geometry_at(g).n_regenerations;
  geometry_at(g).has_new_shape = true;
}

// --- Dimensions ---

HXL3_d_type HXL3_dimension_type(void* d) { return dimension_at(d).type; }
double HXL3_dimension_value(void* d) { return dimension_at(d).value; }
// The answer is the hinge's node in the manager, not the address of the geometry. An erased hinge
// has a null node, so it gives the same answer as no hinge.
void* HXL3_angle_axis(void* d) {
  const geometry* hinge = dimension_at(d).hinge;
  return hinge != nullptr ? hinge->node : nullptr;
}
HXL3_alignment HXL3_dimension_align(void* d) { return dimension_at(d).alignment; }
HXL3_half_space HXL3_dimension_half_space(void* d, void* g) { return dimension_at(d).end(g).half_space; }
HXL3_surface_orientation HXL3_dimension_surface_orientation(void* d) { return dimension_at(d).orientation; }
HXL3_d_rigidity HXL3_dimension_rigid(void* d) { return dimension_at(d).rigidity; }
const double* HXL3_motion_within_set(void*) { return nullptr; }
const double* HXL3_motion_of_all() { return nullptr; }
int HXL3_dimension_priority(void* d) { return dimension_at(d).priority; }
void* HXL3_dimension_group(void*) { return nullptr; }

// The point is written whatever the returned value is. Each end has its own point, so g decides
// which one is meant.
HXL3_help_points HXL3_dimension_point(double* point, void* d, void* g) {
  const dimension_end& end = dimension_at(d).end(g);
  write(point, end.point);
  return end.meets;
}
double HXL3_dimension_parameter(void* d, void* g) { return dimension_at(d).end(g).u; }
void HXL3_dimension_parameters(double* u, double* v, void* d, void* g) {
  *u = dimension_at(d).end(g).u;
  *v = dimension_at(d).end(g).v;
}
// This overwrites the point that HXL3_dimension_point returns, so the next query starts from the
// updated one; meets is unchanged.
void HXL3_dimension_point_update(const double* point, void* d, void* g) {
  dimension_at(d).end(g).point = {point[0], point[1], point[2]};
}
void HXL3_dimension_parameter_update(double t, void* d, void* g) { dimension_at(d).end(g).u = t; }
void HXL3_dimension_parameters_update(double u, double v, void* d, void* g) {
  dimension_at(d).end(g).u = u;
  dimension_at(d).end(g).v = v;
}

// --- Variables and equations ---

double HXL3_variable_start_value(void* v) { return variable_at(v).value; }
// The result goes into the field that HXL3_variable_start_value reads, so the next solve starts
// from the last solution.
void HXL3_variable_new_value(double value, void* v) { variable_at(v).value = value; }
HXL3_e_type HXL3_equation_type(void* e) {
  // The presence of a residual function decides the type, even if that function happens to be
  // linear.
  return equation_at(e).residual ? HXL3_NON_LINEAR_EQUATION : HXL3_LINEAR_EQUATION;
}
double HXL3_equation_constant_value(void* e) { return equation_at(e).constant; }
double HXL3_equation_coefficient_value(void*, void*, void* t) { return static_cast<term*>(t)->coefficient; }

HXL3_equation_status HXL3_equation_residual(void* e, double* residual) {
  const equation& asked = equation_at(e);
  if (!asked.residual) return HXL3_EQUATION_FAIL;
  *residual = asked.residual(values_of(asked));
  // An infinite or NaN result, such as the square root of a negative value, is reported as a
  // failure, though it has already been written to the output.
  return std::isfinite(*residual) ? HXL3_EQUATION_OK : HXL3_EQUATION_FAIL;
}

// The derivative is a central difference on a copy of the values, so the variables keep theirs.
// For x * x at 3 it is (3.000001² - 2.999999²) / 0.000002 = 6.
HXL3_equation_status HXL3_equation_derivative_value(void* e, void*, void* t, double* derivative) {
  const equation& asked = equation_at(e);
  if (!asked.residual) return HXL3_EQUATION_FAIL;
  // The index comes from pointer arithmetic, so t must point into this equation's own terms, and
  // that vector must not reallocate while the manager holds pointers to them. If a variable occurs
  // in two terms, only the value of this term is shifted.
  const auto index = static_cast<std::size_t>(static_cast<term*>(t) - asked.terms.data());
  const double step = 1e-6;
  std::vector<double> values = values_of(asked);
  values[index] += step;
  const double above = asked.residual(values);
  // The value is already one step above the start, so two steps down put it one step below.
  values[index] -= 2 * step;
  *derivative = (above - asked.residual(values)) / (2 * step);
  // If the function isn't finite on one side, as for a square root at 0, neither is the
  // difference, and the call fails.
  return std::isfinite(*derivative) ? HXL3_EQUATION_OK : HXL3_EQUATION_FAIL;
}

// --- Statuses ---

void HXL3_g_status(HXL3_g_node_status, HXL3_g_node_status current, void* g) {
  // Only the current status is kept; the previous one is ignored, here and in the other status
  // callbacks.
  geometry_at(g).status = current;
}
void HXL3_new_underdefined_status(int, int current, void* g) { geometry_at(g).underdefined_status = current; }
void HXL3_d_status(HXL3_d_node_status, HXL3_d_node_status current, void* d) {
  dimension_at(d).status = current;
}
void HXL3_v_status(HXL3_g_node_status, HXL3_g_node_status current, void* v) {
  variable_at(v).status = current;
}
void HXL3_p_status(HXL3_g_node_status, HXL3_g_node_status current, void* p) {
  static_cast<parameter*>(p)->status = current;
}
void HXL3_e_status(HXL3_d_node_status, HXL3_d_node_status current, void* e) {
  equation_at(e).status = current;
}

// The object itself isn't destroyed: it loses its node and is marked as erased, so pointers to it
// can still be read.
void HXL3_erased_node(HXL3_node_type type, void*, void* pointer) {
  const auto forget = [](auto& object) {
    object.node = nullptr;
    object.is_erased = true;
  };
  switch (type) {
    case HXL3_G_NODE: return forget(geometry_at(pointer));
    // An r_node belongs to a dimension as well, so it is cleared first and the dimension is then
    // forgotten like one with a d node.
    case HXL3_R_NODE: dimension_at(pointer).r_node = nullptr; [[fallthrough]];
    case HXL3_D_NODE:
    case HXL3_MINIMUM_D_NODE: return forget(dimension_at(pointer));
    case HXL3_E_NODE: return forget(equation_at(pointer));
    case HXL3_V_NODE: return forget(variable_at(pointer));
    case HXL3_P_NODE: return forget(*static_cast<parameter*>(pointer));
  }
}
