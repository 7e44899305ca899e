#include "numeric/rows/gap_row.h"

#include <cmath>

#include "model/dimension_help_points.h"
#include "nodes/dimensions/d_node.h"

namespace {

bool is_to_centre(const HXL3_d_node& d, const HXL3_g_node& end) {
  return d.dimension_data()->help_status(*end.geometry) == HXL3_DIM_TO_CENTRE;
}

HXL3_geo_3d measured(const HXL3_d_node& d, const HXL3_g_node& end) {
  return HXL3_new_geo_3d(*end.geometry, is_to_centre(d, end));
}

// Away from the axis or centre of a round geometry.
HXL3_vec_3d outwards(const HXL3_geometry_eval_cache& round, const HXL3_vec_3d& place) {
  const HXL3_vec_3d spoke = place - round.point;
  return unit(round.geometry().has_direction() ? spoke - dot(spoke, round.direction) * round.direction
                                               : spoke);
}

}  // namespace

bool HXL3_gap_row::states(const HXL3_d_node& d) {
  const HXL3_dimension_data* data = d.dimension_data();
  return data && !d.is_renormalised() && d.g_node_1() == d.given_g_node_1() &&
         d.g_node_2() == d.given_g_node_2() &&
         HXL3_ends_where_nearest(*data, *d.g_node_1()->geometry, *d.g_node_2()->geometry);
}

HXL3_gap_row::HXL3_gap_row(HXL3_equation_system& system, HXL3_d_node& d)
    : HXL3_matrix_row(system, d, 1),
      first_(end_at_place(d, *d.g_node_1())),
      second_(end_at_place(d, *d.g_node_2())),
      radius1_(is_to_centre(d, *d.g_node_1()) ? constant(0.0) : radius(first_)),
      radius2_(is_to_centre(d, *d.g_node_2()) ? constant(0.0) : radius(second_)),
      asked_(asked_value(d)),
      pair_(measured(d, *d.g_node_1()), measured(d, *d.g_node_2()),
            HXL3_sides_asked_by(*d.dimension_data(), *d.g_node_1()->geometry, *d.g_node_2()->geometry),
            true) {}

bool HXL3_gap_row::evaluate(HXL3_equation* equations) const {
  pair_.move(0, first_.body().place().motion(), radius1_.value());
  pair_.move(1, second_.body().place().motion(), radius2_.value());
  const HXL3_nearest_places now = pair_.places_for(std::abs(asked_.value()));
  if (!std::isfinite(now.apart)) return false;
  equations[0].residual = now.apart - std::abs(asked_.value());
  if (!is_zero(now.turn)) {
    equations[0].turn_apart(first_, second_, now.turn);
    return true;
  }
  equations[0].push(second_, now.second, now.way);
  equations[0].push(first_, now.first, -now.way);
  equations[0].change(asked_, asked_.value() < 0.0 ? 1.0 : -1.0);
  equations[0].change(radius1_, -dot(now.way, outwards(*first_, now.first)));
  equations[0].change(radius2_, dot(now.way, outwards(*second_, now.second)));
  return true;
}
