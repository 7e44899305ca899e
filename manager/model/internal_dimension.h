#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "interface/enumerations.h"
#include "model/dd_help_point.h"
#include "model/dimension_type.h"

// What a dimension asks for besides its type, as far as it asks at all.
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
  std::unique_ptr<HXL3_dd_help_point> help_point;  // where the dimension ends, if that is kept
  bool is_place_given = false;                     // by the application

  void place_at(const HXL3_geometry& end, const HXL3_help_point& place);
};

// A dimension that the manager makes for itself: a node is made with it, and takes it apart into its record.
struct HXL3_internal_dimension {
  std::int32_t type = HXL3_DISTANCE;
  HXL3_dimension_request request;
  std::array<HXL3_dimension_end, 2> ends;  // where they name no geometry, it is that of the node
};

using HXL3_new_dimension = std::unique_ptr<HXL3_internal_dimension>;

// --- The ways to make one, named after what it has: a type and a value, an alignment, an end at the
// boundary, or help points ---

HXL3_new_dimension HXL3_int_dim_tv(std::int32_t type, double value = 0.0);
HXL3_new_dimension HXL3_int_dim_ta(std::int32_t type, HXL3_alignment alignment);
HXL3_new_dimension HXL3_int_dim_tvb(std::int32_t type, double value = 0.0);
// An end without a place is measured to the boundary.
HXL3_new_dimension HXL3_int_dim_tvhp(std::int32_t type, double value, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2, const HXL3_help_point* place1,
                                     const HXL3_help_point* place2);
