#include "model/curve_contact.h"

#include <cmath>

#include "model/geometry.h"
#include "values/curve_tangent.h"

namespace {

// A curve at a place, by its arc length.
struct curve_place {
  HXL3_vec_3d point;
  HXL3_dir_3d tangent;
  HXL3_vec_3d bend;  // the change of the tangent
  double speed = 1.0;

  curve_place(const HXL3_geometry& g, const HXL3_help_point& place) {
    if (g.solving_kind() == HXL3_g_node_type::line) {
      point = HXL3_ray_3d(g).project(place.point());
      tangent = g.direction();
      return;
    }
    const HXL3_curve_tangent at = evaluate_tangent(g, place.parameter());
    point = at.point;
    tangent = at.tangent;
    speed = at.speed;
    if (at.is_defined()) bend = at.tangent_change / speed;
  }

  bool is_defined() const { return speed > HXL3_singular && std::isfinite(length(point)); }
  void move(HXL3_help_point& place, double length) const {
    if (place.has_parameter())
      place.set_parameter(place.parameter() + length / speed);
    else
      place.set_point(point + length * tangent);
  }
};

}  // namespace

bool HXL3_find_curve_contact(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                             HXL3_help_point& place2) {
  constexpr int most_steps = 20;
  HXL3_help_point here = place1, there = place2;
  for (int step = 0; step < most_steps; ++step) {
    const curve_place on1(g1, here), on2(g2, there);
    if (!on1.is_defined() || !on2.is_defined()) return false;
    if (coincident(on1.point, on2.point) && parallel(on1.tangent, on2.tangent)) {
      place1 = here;
      place2 = there;
      return true;
    }
    // The second place comes next to the first, and both go on together until the directions agree best.
    const double sense = dot(on1.tangent, on2.tangent) < 0.0 ? -1.0 : 1.0;
    const double lag = dot(on1.point - on2.point, on1.tangent);
    const HXL3_vec_3d turn = on1.bend - on2.bend;
    const HXL3_vec_3d difference = on1.tangent - sense * on2.tangent - lag * on2.bend;
    const double turning = dot(turn, turn);
    const double ahead = turning > HXL3_singular ? -dot(difference, turn) / turning : 0.0;
    on1.move(here, ahead);
    on2.move(there, sense * (lag + ahead));
  }
  return false;
}
