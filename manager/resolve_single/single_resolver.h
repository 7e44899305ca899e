#pragma once

#include <span>
#include <string_view>

#include "resolve/fixed_constraint_list.h"

// How one geometry is placed from its constraints to known geometry.
//
// Every kind has a table of cases, one for each combination of constraints that has a closed form. A case is
// looked up by a word with a letter for each constraint: "ALP" is a line at an angle, at a distance from a
// line and at one from a point. It knows three things, which stand together: which of its mirror solutions
// the present place belongs to, how well the solution is determined, and the solution itself.
//
//   constexpr HXL3_placing_case<HXL3_vec_3d> cases[] = {
//       {"P", at_distance_from_point},
//       {"PP", on_two_spheres},
//       ...
//
// A kernel gets the geometry as a value and moves only that. What it leaves free stays as it is.

// Why the status of a geometry has no choices.
enum HXL3_unplaceable : std::int32_t {
  HXL3_UNKNOWN_CASE = -1,
  HXL3_TOO_MANY_CONSTRAINTS = -2,
  HXL3_NO_CLOSED_FORM = -3,
};

// --- Measures: how well a solution is determined; the larger the better ---

inline constexpr double HXL3_surely_placeable = 2.0;
inline constexpr double HXL3_not_placeable_as_it_stands = -1.0;
inline constexpr double HXL3_no_kernel = -2.0;
inline constexpr double HXL3_unplaceable_measure = -3.0;
constexpr bool HXL3_measure_is_placeable(double m) { return m > -0.5; }
constexpr bool HXL3_measure_is_unsolvable(double m) { return m < -2.5; }
double HXL3_combine_measures(double a, double b);

// --- Cases ---

template <typename Value>
struct HXL3_kernel {
  HXL3_freedom_status (*status)(const Value& now, HXL3_fixed_constraint_list& to);
  double (*measure)(const Value& now, HXL3_fixed_constraint_list& to);
  HXL3_closed_form (*solve)(Value& placed, HXL3_fixed_constraint_list& to);  // takes the solution to.chosen
};

template <typename Value>
struct HXL3_placing_case {
  std::string_view constraints;
  HXL3_kernel<Value> kernel;
};

template <typename Value>
const HXL3_kernel<Value>* HXL3_find_kernel(std::span<const HXL3_placing_case<Value>> cases,
                                           std::string_view constraints) {
  for (const HXL3_placing_case<Value>& each : cases)
    if (each.constraints == constraints) return &each.kernel;
  return nullptr;
}

// --- The resolvers ---

// The answers of one kind to the three questions of the list, which it sorts first.
struct HXL3_single_resolver {
  HXL3_freedom_status (*freedom_status)(HXL3_fixed_constraint_list& list) = nullptr;
  double (*measure)(HXL3_fixed_constraint_list& list) = nullptr;
  HXL3_closed_form (*solve)(HXL3_fixed_constraint_list& list) = nullptr;
};

HXL3_single_resolver HXL3_point_resolver();
HXL3_single_resolver HXL3_line_resolver();
HXL3_single_resolver HXL3_circle_resolver();
HXL3_single_resolver HXL3_plane_resolver();
HXL3_single_resolver HXL3_cylinder_resolver();
HXL3_single_resolver HXL3_sphere_resolver();
HXL3_single_resolver HXL3_curve_resolver();
HXL3_single_resolver HXL3_sweep_resolver();
HXL3_single_resolver HXL3_surface_resolver();
// By solving kind; with nothing in it for a kind that isn't placed.
HXL3_single_resolver HXL3_single_resolver_for(HXL3_g_node_type solving_kind);
