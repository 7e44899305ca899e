/*
 * Gathers what a search needs from the values taking part: their common size, the ranges of their
 * parameters, and how far a step can go before a discontinuity. Parameters lie in flat arrays in
 * the order of the values, two for a surface and one for anything else, and the functions here
 * rely on that layout.
 */
#include "values/tangent_search.h"

#include "foundation/bounding_box.h"

double HXL3_common_size(HXL3_searched_values values, const HXL3_vec_3d* point) {
  HXL3_bounding_box box;
  if (point) box.extend(*point);
  for (const HXL3_geo_3d* value : values)
    if (const HXL3_geometry* geometry = value->geometry()) geometry->bounding_box(box);
  // The lower bound keeps a division by the size meaningful when everything lies in one point or
  // no value has a geometry.
  return std::max(box.largest_extent(), HXL3_linear_resolution());
}

void HXL3_list_ranges(HXL3_searched_values values, HXL3_nr_unknown* unknowns) {
  for (const HXL3_geo_3d* value : values) {
    if (const HXL3_sur_3d* surface = value->sur()) {
      HXL3_parameter_range u, v;
      surface->surface_limits(u, v);
      *unknowns++ = u;
      *unknowns++ = v;
    } else {
      *unknowns++ = value->parameter_range();
    }
  }
}

namespace {

// A curve that runs on a surface meets the discontinuities of that.
double step_along(const HXL3_iso_par_3d& curve, double t, double step, HXL3_discontinuity_side side) {
  const double fixed = curve.fixed_parameter;
  // The fixed parameter gets a step of 0, so only t moves across the surface.
  return curve.runs_along_u
             ? curve.geometry->surface_step_to_discontinuity(t, fixed, step, 0.0, side, HXL3_DS_UPPER)
             : curve.geometry->surface_step_to_discontinuity(fixed, t, 0.0, step, HXL3_DS_UPPER, side);
}

}  // namespace

double HXL3_step_to_discontinuity(HXL3_searched_values values, const double* at, const double* step,
                                  const HXL3_nr_unknown* unknowns) {
  // A fraction above 1 lies beyond the whole step, so 2 stands for nothing in the way, and a value
  // without geometry keeps it. Fractions of 0.4 and 2 give 0.4.
  double nearest = 2.0;
  for (const HXL3_geo_3d* value : values) {
    const HXL3_geometry* geometry = value->geometry();
    double fraction = 2.0;
    int count = 1;
    if (value->sur()) {
      count = 2;
      fraction = geometry->surface_step_to_discontinuity(at[0], at[1], step[0], step[1], unknowns[0].side,
                                                         unknowns[1].side);
    } else if (const HXL3_iso_par_3d* curve = value->iso_par()) {
      fraction = step_along(*curve, *at, *step, unknowns->side);
    } else if (geometry) {
      fraction = geometry->curve_step_to_discontinuity(*at, *step, unknowns->side);
    }
    nearest = std::min(nearest, fraction);
    at += count;
    step += count;
    unknowns += count;
  }
  return nearest;
}
