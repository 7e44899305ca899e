/*
 * Builds definitions of dimensions on the heap: the HXL3_int_dim functions lead to make(), which
 * gives both ends the same mode, and set_help_point() can then turn a single end to a stored
 * place.
 */
#include "model/internal_dimension.h"

namespace {

HXL3_new_dimension make(std::int32_t type, double value, HXL3_help_points mode) {
  auto made = std::make_unique<HXL3_internal_dimension>();
  made->type = type;
  made->request.value = value;
  for (HXL3_dimension_end& end : made->ends) end.mode = mode;
  return made;
}

}  // namespace

// The old help point goes even when none can be made for this geometry; geometry and mode then
// keep their values. The geometry is kept by pointer and must outlive its use here.
void HXL3_dimension_end::set_help_point(const HXL3_geometry& end, const HXL3_help_point& place) {
  help_point = HXL3_make_dd_help_point(end);
  if (!help_point) return;
  geometry = &end;
  mode = HXL3_DIM_TO_HELP_POINT;
  help_point->set_base_from_help_point(place);
}

// Distances run between centres, other types between boundaries.
HXL3_new_dimension HXL3_int_dim_tv(std::int32_t type, double value) {
  return make(type, value, type == HXL3_DISTANCE ? HXL3_DIM_TO_CENTRE : HXL3_DIM_TO_BOUNDARY);
}

HXL3_new_dimension HXL3_int_dim_ta(std::int32_t type, HXL3_alignment alignment) {
  HXL3_new_dimension made = HXL3_int_dim_tv(type);
  made->request.alignment = alignment;
  return made;
}

HXL3_new_dimension HXL3_int_dim_tvb(std::int32_t type, double value) {
  return make(type, value, HXL3_DIM_TO_BOUNDARY);
}

HXL3_new_dimension HXL3_int_dim_tvhp(std::int32_t type, double value, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2, const HXL3_help_point* place1,
                                     const HXL3_help_point* place2) {
  HXL3_new_dimension made = HXL3_int_dim_tvb(type, value);
  if (place1) made->ends[0].set_help_point(g1, *place1);
  if (place2) made->ends[1].set_help_point(g2, *place2);
  return made;
}
