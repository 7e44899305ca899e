#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "interface/enumerations.h"
#include "model/bs_curve.h"

// The definition of a spline curve: control points with knots and weights, or interpolation points with
// parameters. Either can be geometry of the model.
struct HXL3_spline_definition {
  std::uint32_t fields = 0;  // HXL3_bs_data_mask: all fields that define a spline of this kind
  bool is_rigid = true;
  bool is_periodic = false;
  bool is_rational = false;
  int degree = 0;
  std::vector<HXL3_g_node*> nodes;  // the points, if they are geometry of the model
  std::vector<HXL3_vec_3d> points;
  std::vector<double> weights;     // only of a rational spline
  std::vector<double> parameters;  // of an interpolated spline; if periodic, with the end of its period
  std::vector<double> knots;       // of a spline with control points

  bool is_interpolated() const { return (fields & HXL3_BS_INTERP_PARAMETERS) != 0; }
  // None if there is no unique curve through the points.
  std::optional<HXL3_bs_curve> make_curve() const;
};

// Reads the fields in the mask, and takes the others from the existing definition. None if this doesn't
// define a curve. The kind of definition can't change: control points or interpolation points, as geometry or
// coordinates.
std::optional<HXL3_spline_definition> HXL3_read_spline(const HXL3_bs_data& data,
                                                       const HXL3_spline_definition* before = nullptr);
