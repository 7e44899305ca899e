#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "interface/enumerations.h"
#include "model/bs_curve.h"

// What defines a spline curve: control points with their knots and weights, or points that it runs through
// with their parameters. Either can be geometry of the model.
struct HXL3_spline_definition {
  std::uint32_t fields = 0;  // HXL3_bs_data_mask: all that define a spline of this kind
  bool is_rigid = true;
  bool is_periodic = false;
  bool is_rational = false;
  int degree = 0;
  std::vector<HXL3_g_node*> nodes;  // of the points; empty when they are no geometry
  std::vector<HXL3_vec_3d> points;
  std::vector<double> weights;     // of a rational spline
  std::vector<double> parameters;  // of an interpolated spline; a periodic one also has the end of its period
  std::vector<double> knots;       // of any other

  bool is_interpolated() const { return (fields & HXL3_BS_INTERP_PARAMETERS) != 0; }
  // None when the points and parameters don't determine it.
  std::optional<HXL3_bs_curve> make_curve() const;
};

// What the data say, and for the rest what the spline had before. None when that makes no spline. How it was
// defined at first, it stays: by its control points or others, with or without geometry.
std::optional<HXL3_spline_definition> HXL3_read_spline(const HXL3_bs_data& data,
                                                       const HXL3_spline_definition* before = nullptr);
