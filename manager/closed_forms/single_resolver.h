#pragma once

#include "closed_forms/fixed_constraint_list.h"

// Places one kind of geometry: its answers to the three questions of the list (fixed_constraint_list.h),
// which has at least one constraint. How they come about is in placing_cases.h.
class HXL3_single_resolver {
 public:
  virtual ~HXL3_single_resolver() = default;
  virtual HXL3_freedom_status freedom_status(HXL3_fixed_constraint_list& list) const = 0;
  virtual double measure(HXL3_fixed_constraint_list& list) const = 0;
  virtual HXL3_closed_form solve(HXL3_fixed_constraint_list& list) const = 0;
  // In which order it deals with constraints.
  virtual bool goes_before(const HXL3_fixed_constraint& a, const HXL3_fixed_constraint& b) const = 0;
};

// Each lives as long as the program.
const HXL3_single_resolver* HXL3_point_resolver();
const HXL3_single_resolver* HXL3_line_resolver();
const HXL3_single_resolver* HXL3_circle_resolver();
const HXL3_single_resolver* HXL3_plane_resolver();
const HXL3_single_resolver* HXL3_cylinder_resolver();
const HXL3_single_resolver* HXL3_sphere_resolver();
const HXL3_single_resolver* HXL3_curve_resolver();  // splines too
const HXL3_single_resolver* HXL3_sweep_resolver();
const HXL3_single_resolver* HXL3_surface_resolver();
// By solving kind; null for a kind that isn't placed.
const HXL3_single_resolver* HXL3_single_resolver_for(HXL3_g_node_type solving_kind);

// Why a freedom status has no choices.
enum HXL3_unplaceable : std::int32_t {
  HXL3_UNKNOWN_CASE = -1,
  HXL3_TOO_MANY_CONSTRAINTS = -2,  // or they contradict each other, wherever the geometry is
  HXL3_NO_CLOSED_FORM = -3,
};

// --- Measures: how well a solution is determined; the larger the better ---

inline constexpr double HXL3_surely_placeable = 2.0;
inline constexpr double HXL3_not_placeable_as_it_stands = -1.0;  // by iteration, perhaps
inline constexpr double HXL3_no_kernel = -2.0;
inline constexpr double HXL3_unplaceable_measure = -3.0;
constexpr bool HXL3_measure_is_placeable(double m) { return m > -0.5; }
constexpr bool HXL3_measure_is_unsolvable(double m) { return m < -2.5; }
