/*
 * Starts pair_solve() and the searches for common normals close to a solution and checks what they
 * settle on. Four shapes given by formulas meet points, lines, planes, cylinders, spheres, circles
 * and each other. Results are judged by geometry, not by stored numbers: the connection has to be
 * perpendicular to the tangents at both ends, or no neighbouring point may be closer. The last
 * tests look at the end of a curve, where a solution may lie a rounding error beyond the range.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "support/current_system.h"
#include "support/formula_geometry.h"
#include "support/random_values.h"
#include "values/common_normal_search.h"
#include "values/contact_search.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

using std::numbers::pi;

// A wave over the unit square, a tube that is closed both ways, a helix, and a wavy wall.
const HXL3_parameter_range unit_range{0.0, 1.0, false};
const HXL3_parameter_range turn{0.0, 2.0 * pi, true};

// The height depends on u + v alone, so the three second derivatives are equal.
formula_surface wave() {
  return {[](double u, double v) {
            const double s = std::sin(u + v), c = std::cos(u + v);
            return HXL3_surface_evaluation{{u, v, 0.3 * s},  {1, 0, 0.3 * c},  {0, 1, 0.3 * c},
                                           {0, 0, -0.3 * s}, {0, 0, -0.3 * s}, {0, 0, -0.3 * s}};
          },
          unit_range, unit_range};
}
// The six vectors are the point, the derivatives by u and v, and then those by uu, uv and vv. The
// tube has radius 1 and its middle runs at 3 from the z axis, so it reaches from 2 to 4.
formula_surface tube() {
  return {[](double u, double v) {
            const double su = std::sin(u), cu = std::cos(u), sv = std::sin(v), cv = std::cos(v), r = 3 + cv;
            return HXL3_surface_evaluation{{r * cu, r * su, sv},     {-r * su, r * cu, 0},
                                           {-sv * cu, -sv * su, cv}, {-r * cu, -r * su, 0},
                                           {sv * su, -sv * cu, 0},   {-cv * cu, -cv * su, -sv}};
          },
          turn, turn};
}
formula_curve helix() {
  return {[](double t) {
            const double s = std::sin(t), c = std::cos(t);
            return HXL3_curve_evaluation{{2 * c, 2 * s, 0.5 * t}, {-2 * s, 2 * c, 0.5}, {-2 * c, -2 * s, 0}};
          },
          {-6.0, 6.0, false}};
}
formula_sweep wall() {
  return {[](double t) {
            return HXL3_curve_evaluation{{t, std::sin(t), 0}, {1, std::cos(t), 0}, {0, -std::sin(t), 0}};
          },
          {-6.0, 6.0, false},
          unit(HXL3_vec_3d{0.2, 0.1, 1})};
}

// The tangents of a value at a help point.
std::vector<HXL3_vec_3d> tangents(const HXL3_geo_3d& value, const HXL3_help_point& at) {
  if (value.sur()) {
    const HXL3_surface_evaluation here = value.sur()->evaluate_surface(at.uv().u, at.uv().v);
    return {here.u, here.v};
  }
  // Asked before has_parameter(), because a sweep is evaluated at a parameter as well and would
  // otherwise lose the tangent along its direction.
  if (value.swp()) return {value.evaluate(at.parameter()).first, *value.dir()};
  if (value.has_parameter()) return {value.evaluate(at.parameter()).first};
  HXL3_dir_3d e1, e2;
  switch (value.solve_type()) {
    case HXL3_g_node_type::line: return {*value.dir()};
    case HXL3_g_node_type::plane: complete_frame(*value.dir(), e1, e2); return {e1, e2};
    // The second tangent runs round the cylinder, perpendicular to the axis and to the way from
    // the axis to the point. Its length is the radius, so callers make it a unit vector.
    case HXL3_g_node_type::cylinder: return {*value.dir(), cross(*value.dir(), at.point() - *value.vec())};
    case HXL3_g_node_type::sphere: complete_frame(unit(at.point() - *value.vec()), e1, e2); return {e1, e2};
    // A point has no tangents, so the loops over them check nothing at its end.
    default: return {};
  }
}

class closest_pair_near : public testing::Test, protected current_system {};

// The other value is placed on a normal, so that a common normal exists near the start.
TEST_F(closest_pair_near, ends_on_a_common_normal) {
  const formula_surface wave_geometry = wave(), tube_geometry = tube();
  const formula_curve helix_geometry = helix();
  const formula_sweep wall_geometry = wall();
  const HXL3_geo_3d evaluated[] = {HXL3_sur_3d(wave_geometry), HXL3_sur_3d(tube_geometry),
                                   HXL3_par_3d(helix_geometry), HXL3_swp_3d(wall_geometry)};
  random_values random;
  int found = 0, count = 0;
  for (const HXL3_geo_3d& value : evaluated)
    for (int round = 0; round < 300; ++round) {
      HXL3_help_point start(value);
      // Stays clear of the edges of the unit square, so that the foot of the normal isn't cut off
      // by them.
      const double u = random.number(0.2, 0.8), v = random.number(0.2, 0.8);
      if (value.sur())
        start.set_uv(u, v);
      else
        start.set_parameter(u);
      // A partner with the same normal, at a small distance.
      const std::vector<HXL3_vec_3d> here = tangents(value, start);
      const HXL3_dir_3d along = unit(here[0]);
      // A curve has only one tangent, and any direction perpendicular to it will do as its normal.
      const HXL3_dir_3d normal = unit(cross(along, here.size() > 1 ? here[1] : random.point()));
      const HXL3_vec_3d at = start.point() + random.number(0.02, 0.1) * normal;
      const HXL3_dir_3d level = unit(cross(normal, random.point()));
      // Each partner passes through the point at and has the same normal there. The sphere, for
      // instance, has its centre 0.3 further along the normal and the radius 0.3. The circle's
      // axis is perpendicular to the normal, so its plane contains the normal and its centre lies
      // 0.4 along it.
      const HXL3_geo_3d partners[] = {at,
                                      HXL3_ray_3d(at, level),
                                      HXL3_pla_3d(at, normal),
                                      HXL3_cyl_3d({at + 0.3 * normal, level}, 0.3),
                                      HXL3_sph_3d(at + 0.3 * normal, 0.3),
                                      HXL3_cir_3d(HXL3_ray_3d(at + 0.4 * normal, level), 0.4)};
      for (const HXL3_geo_3d& partner : partners) {
        HXL3_help_point there(partner), on_value(value), on_partner(partner);
        there.set_point(at);
        ++count;
        // A failure is tolerated here and only lowers the share found. Four values, 300 rounds and
        // six partners make 7200 attempts, of which more than 7128 have to succeed.
        if (!value.pair_solve(start, partner, there, on_value, on_partner)) continue;
        ++found;
        // On a common normal this vector is perpendicular to the tangents at both ends. They are
        // made unit vectors, so the limit of 1e-8 is a length.
        const HXL3_vec_3d between = on_partner.point() - on_value.point();
        for (const HXL3_vec_3d& t : tangents(value, on_value))
          ASSERT_NEAR(dot(between, unit(t)), 0, 1e-8)
              << static_cast<int>(value.solve_type()) << ' ' << static_cast<int>(partner.solve_type());
        for (const HXL3_vec_3d& t : tangents(partner, on_partner))
          ASSERT_NEAR(dot(between, unit(t)), 0, 1e-8)
              << static_cast<int>(value.solve_type()) << ' ' << static_cast<int>(partner.solve_type());
      }
    }
  EXPECT_GT(found, 0.99 * count);
}

// A solver leaves the point there with a small error.
TEST_F(closest_pair_near, finds_a_point_at_the_end_of_a_curve) {
  const formula_curve geometry = helix();
  const HXL3_geo_3d curve = HXL3_par_3d(geometry);
  for (const double end : {-6.0, 6.0})
    for (const double off : {-1e-11, 0.0, 1e-11})
      for (const double inside : {0.0, 1e-12}) {
        // Moves the point along the tangent. A positive off lies beyond the end at 6 but within
        // the curve at -6; the negative one is the other way round.
        const HXL3_geo_3d point = curve.evaluate(end).point + off * unit(curve.evaluate(end).first);
        HXL3_help_point start(curve), there(point), on_curve(curve), on_point(point);
        // Starts either exactly at the end or slightly towards the middle of the range, whichever
        // end it is.
        start.set_parameter(end > 0 ? end - inside : end + inside);
        ASSERT_TRUE(curve.pair_solve(start, point, there, on_curve, on_point)) << end << ' ' << off;
        EXPECT_NEAR(on_curve.parameter(), end, 1e-9);
      }
}

// Rings have several common normals. The starts lie on the halves that face each other.
TEST_F(closest_pair_near, finds_the_closest_points_of_closed_values) {
  const formula_surface ring = tube();
  const HXL3_geo_3d surface = HXL3_sur_3d(ring);
  const formula_curve curve(circle_formula({9, 0, 0}, 1.5), turn);
  const formula_sweep pillar(circle_formula({9, 0, 0}, 1.5), turn);
  formula_surface other_ring = tube();
  // Puts the near side of this ring at 11.5 - 4 = 7.5. The circle and the pillar reach 9 - 1.5 =
  // 7.5 too, and the first ring ends at 4, so the gap is 3.5 for all three.
  other_ring.set_transform(HXL3_transform_3d::translation_by({11.5, 0, 0}));
  for (const HXL3_geo_3d& other : {HXL3_geo_3d(HXL3_par_3d(curve)), HXL3_geo_3d(HXL3_swp_3d(pillar)),
                                   HXL3_geo_3d(HXL3_sur_3d(other_ring))})
    for (const double u : {-1.2, -0.4, 0.3, 1.1})
      for (double v = 0.2; v < 2 * pi; v += 0.9)
        for (const double t : {1.9, 2.7, 3.4, 4.3}) {
          HXL3_help_point on_surface(surface), on_other(other);
          // u stays around 0 and t around pi, the sides that face each other. From the far sides
          // the search could settle on another common normal.
          on_surface.set_uv(u, v);
          other.sur() ? on_other.set_uv(t, v) : on_other.set_parameter(t);
          // The starts are also the results, so the call has to cope with both being the same help
          // points.
          ASSERT_TRUE(surface.pair_solve(on_surface, other, on_other, on_surface, on_other));
          EXPECT_NEAR(distance(on_surface.point(), on_other.point()), 3.5, 1e-7)
              << "from " << u << ", " << v << " and " << t;
        }
}

// The surface ends before a common normal, so its closest point lies on an edge.
TEST_F(closest_pair_near, finds_the_closest_point_on_the_edge_of_a_surface) {
  const formula_surface patch = wave();
  const HXL3_geo_3d surface = HXL3_sur_3d(patch);
  formula_surface other_patch = wave();
  formula_curve curve = helix();
  formula_sweep sweep = wall();
  random_values random;
  int on_edge = 0;
  for (int round = 0; round < 300; ++round) {
    const auto displacement =
        HXL3_transform_3d::align({}, random.direction(), 3.0 * random.direction(), {0, 0, 1});
    for (HXL3_geometry* g : {static_cast<HXL3_geometry*>(&other_patch), static_cast<HXL3_geometry*>(&curve),
                             static_cast<HXL3_geometry*>(&sweep)})
      g->set_transform(displacement);
    const HXL3_ray_3d line(displacement.translation, random.direction());
    for (const HXL3_geo_3d& other :
         {HXL3_geo_3d(line.point), HXL3_geo_3d(line), HXL3_geo_3d(HXL3_cir_3d(line, 1)),
          HXL3_geo_3d(HXL3_pla_3d(line.point, line.direction)), HXL3_new_geo_3d(other_patch),
          HXL3_new_geo_3d(curve), HXL3_new_geo_3d(sweep)}) {
      HXL3_help_point here(surface), there(other);
      here.set_uv(random.number(0, 1), random.number(0, 1));
      there.set_point(line.point);
      ASSERT_TRUE(surface.pair_solve(here, other, there, here, there));
      const double gap = distance(here.point(), there.point());
      const auto [u, v] = here.uv();
      // Leaves out pairs that touch or nearly do, and those whose point lies strictly inside the
      // patch. What remains has u or v at a limit.
      if (gap < 0.1 || (u > 0 && u < 1 && v > 0 && v < 1)) continue;
      ++on_edge;
      // Tries the neighbours on the patch 1e-3 away, with the other point held still. Clamping
      // keeps them within the unit square, where no neighbour may be closer by more than 1e-8.
      for (const double du : {-1e-3, 0.0, 1e-3})
        for (const double dv : {-1e-3, 0.0, 1e-3}) {
          HXL3_help_point next = here;
          next.set_uv(std::clamp(here.uv().u + du, 0.0, 1.0), std::clamp(here.uv().v + dv, 0.0, 1.0));
          ASSERT_GT(distance(next.point(), there.point()), gap - 1e-8) << round;
        }
    }
  }
  // 300 rounds with seven partners make 2100 pairs. The limit ensures that the check of the
  // neighbours has really been made for many of them.
  EXPECT_GT(on_edge, 500);
}

// A plane touches the helix a rounding error beyond its end.
TEST_F(closest_pair_near, finds_the_normal_at_the_end_of_a_curve) {
  formula_curve curve = helix();
  // The formula is evaluated past the range. The second derivative of the helix is perpendicular
  // to its tangent at the same parameter, so a plane with this normal has its common normal with
  // the helix at 6 + 3e-9.
  const HXL3_curve_evaluation beyond = curve.source_curve(6.0 + 3e-9, HXL3_DS_UPPER);
  const HXL3_geo_3d rail = HXL3_new_geo_3d(curve), plane = HXL3_pla_3d({1, 2, 3}, unit(beyond.second));
  const HXL3_moving_shape on_rail(rail, HXL3_moving_shape::representation::core),
      on_plane(plane, HXL3_moving_shape::representation::core);
  const auto found = HXL3_find_common_normal(on_rail, on_plane, {{{5.9, 0.0}, {}}});
  ASSERT_TRUE(found);
  // Compared exactly: the search has to stop at the limit itself, not next to it or beyond it.
  EXPECT_EQ(found->at[0][0], 6.0);
}

// A tracked contact accepts a smaller error of the normal than a new search, so that the new search finds the
// contact too.
TEST_F(closest_pair_near, tracks_a_normal_at_the_end_of_a_curve_only_where_a_new_search_finds_it) {
  constexpr double angle = -5e-9;
  formula_curve curve = helix();
  const HXL3_geo_3d rail = HXL3_new_geo_3d(curve);
  const HXL3_dir_3d normal = unit(curve.source_curve(6.0, HXL3_DS_UPPER).second);
  const auto tilt = HXL3_transform_3d::rotation_about({1, 2, 3}, {0, 0, 1}, angle, 1.0);
  const HXL3_contact near_end{.at = {{{5.9, 0.0}, {}}}};
  HXL3_moving_contact tracked(rail, HXL3_pla_3d({1, 2, 3}, normal), near_end);
  // The untilted plane has its common normal right at the end, so the contact is found before the
  // plane moves.
  ASSERT_TRUE(tracked.closest_pair());
  // Index 1 is the plane, the second of the two shapes.
  tracked.move(1, tilt, 0.0);
  EXPECT_FALSE(tracked.closest_pair());
  // The same tilted plane, searched afresh from the same start. Its point (1, 2, 3) lies on the
  // axis of the tilt and stays, so only the normal is turned. The new search accepts the error
  // that the tracked contact has just rejected.
  EXPECT_TRUE(HXL3_moving_contact(rail, HXL3_pla_3d({1, 2, 3}, unit(tilt.apply_to_vector(normal))), near_end)
                  .closest_pair());
}

}  // namespace
