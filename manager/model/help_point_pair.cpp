#include "model/help_point_pair.h"

#include "model/geometry.h"
#include "values/geo_3d.h"

namespace {

// Onto what the value is round about: its axis or centre, or the line or plane itself. Curves and surfaces
// that are only evaluated have nothing of the kind and leave the point where it is.
HXL3_vec_3d onto_core(const HXL3_geo_3d& value, const HXL3_vec_3d& point) {
  const HXL3_geo_3d core = value.geo();
  const bool is_evaluated = core.has_parameter() || core.sur();
  return is_evaluated ? point : core.project(point);
}

HXL3_help_point guess(const HXL3_geometry& g, bool by_centre, const HXL3_geo_3d& value,
                      const HXL3_help_point* towards) {
  HXL3_help_point place(g, by_centre);
  const bool projects = towards && g.solving_kind() != HXL3_g_node_type::circle;
  if (projects)
    place.set_point(onto_core(value, towards->point()));
  else if (value.vec())
    place.set_point(*value.vec());
  return place;
}

// Across the axis or the centre; the same point where there is neither.
HXL3_vec_3d opposite(const HXL3_geo_3d& value, const HXL3_vec_3d& point) {
  return 2.0 * onto_core(value, point) - point;
}

}  // namespace

bool HXL3_help_point_pair(const HXL3_geometry& g1, const HXL3_help_point* hint1, const HXL3_geometry& g2,
                          const HXL3_help_point* hint2, HXL3_help_point& place1, HXL3_help_point& place2,
                          bool by_centre1, bool by_centre2) {
  const HXL3_geo_3d value1 = HXL3_new_geo_3d(g1, by_centre1), value2 = HXL3_new_geo_3d(g2, by_centre2);
  const HXL3_help_point start1 = hint1 ? *hint1 : guess(g1, by_centre1, value1, hint2);
  const HXL3_help_point start2 = hint2 ? *hint2 : guess(g2, by_centre2, value2, &start1);
  if (!value1.pair_solve(start1, value2, start2, place1, place2)) return false;

  const bool is_free1 = !hint1 && !by_centre1, is_free2 = !hint2 && !by_centre2;
  if (!is_free1 && !is_free2) return true;
  const HXL3_vec_3d found1 = place1.point(), found2 = place2.point();
  const HXL3_vec_3d sides1[] = {found1, is_free1 ? opposite(value1, found1) : found1};
  const HXL3_vec_3d sides2[] = {found2, is_free2 ? opposite(value2, found2) : found2};
  HXL3_vec_3d best1 = found1, best2 = found2;
  const double resolution = HXL3_linear_resolution();
  for (const HXL3_vec_3d& p1 : sides1)
    for (const HXL3_vec_3d& p2 : sides2)
      if (distance(p1, p2) < distance(best1, best2) - resolution) {
        best1 = p1;
        best2 = p2;
      }
  if (is_free1) place1.set_point(best1);
  if (is_free2) place2.set_point(best2);
  return true;
}
