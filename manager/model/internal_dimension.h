#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "interface/enumerations.h"
#include "model/dd_help_point.h"
#include "model/dimension_type.h"

// The requested values of a dimension. Which of them are used depends on its type.
struct HXL3_dimension_request {
  double value = 0.0;
  HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED;
  HXL3_surface_orientation surface_orientation = HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED;
  HXL3_d_rigidity rigidity = HXL3_DIMENSION_NON_RIGID;
  std::shared_ptr<HXL3_g_node* const> angle_axis;  // see HXL3_g_node::reference
};

// One end of a dimension.
struct HXL3_dimension_end {
  const HXL3_geometry* geometry = nullptr;
  HXL3_help_points mode = HXL3_DIM_TO_CENTRE;
  HXL3_half_space half_space = HXL3_HALF_SPACE_NOT_SPECIFIED;
  std::unique_ptr<HXL3_dd_help_point> help_point;  // null if it isn't stored
  bool is_place_given = false;                     // specified by the application

  void set_help_point(const HXL3_geometry& end, const HXL3_help_point& place);
};

// The definition of an internal dimension, from which its node is created.
struct HXL3_internal_dimension {
  std::int32_t type = HXL3_DISTANCE;
  HXL3_dimension_request request;
  std::array<HXL3_dimension_end, 2> ends;  // without a geometry, the geometry of the node is used
};

using HXL3_new_dimension = std::unique_ptr<HXL3_internal_dimension>;

// --- Create an internal dimension with a type and value (tv), an alignment (ta), ends at the boundary (tvb),
// or help points (tvhp) ---

HXL3_new_dimension HXL3_int_dim_tv(std::int32_t type, double value = 0.0);
HXL3_new_dimension HXL3_int_dim_ta(std::int32_t type, HXL3_alignment alignment);
HXL3_new_dimension HXL3_int_dim_tvb(std::int32_t type, double value = 0.0);
// An end without a help point is measured to the boundary.
HXL3_new_dimension HXL3_int_dim_tvhp(std::int32_t type, double value, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2, const HXL3_help_point* place1,
                                     const HXL3_help_point* place2);
