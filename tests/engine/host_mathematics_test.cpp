/*
 * Feeds the geometry functions of the host with configurations whose answers are known from how
 * they were built, such as a direction turned by a given angle or two lines set 7 apart. The
 * helpers carry data between vec and motion on this side and the arrays and vector_3D that the
 * functions take. Random vectors are combined with chosen angles close to 0 and pi, where rounding
 * does harm. Unit directions are held to about 1e-14, while points with coordinates of several
 * hundred get more room.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <random>

#include "application/vec.h"
#include "engine/host.h"

namespace {

constexpr double pi = std::numbers::pi;

// The same vectors in every run, up to 500 from the origin.
class random_vectors {
 public:
  vec point() { return {number(), number(), number()}; }
  vec direction() { return unit(point()); }
  double number() { return std::uniform_real_distribution(-500.0, 500.0)(engine_); }

 private:
  std::mt19937 engine_;
};

struct matrix {
  double rows[4][4];
};

// The shift becomes the fourth column, so these matrices act on column vectors: a shift of {0,
// 0.002, 0} lands in rows[1][3].
matrix of(const motion& m) {
  const vec &x = m.rows[0], &y = m.rows[1], &z = m.rows[2], &t = m.shift;
  return {{{x.x, x.y, x.z, t.x}, {y.x, y.y, y.z, t.y}, {z.x, z.y, z.z, t.z}, {0, 0, 0, 1}}};
}

vec moved(matrix m, const vec& v, bool is_point) {
  vector_3D result{v.x, v.y, v.z};
  ProductM(is_point, result, m.rows);
  return {result.x, result.y, result.z};
}

TEST(host_mathematics, angles_are_measured_accurately) {
  random_vectors random;
  // cos(1e-9) rounds to 1, so an arc cosine alone would return 0 for it and miss the tolerance;
  // near pi / 2 an arc sine has the same trouble.
  for (const double angle : {0.0, 1e-9, 1e-6, 0.5, pi / 2 - 1e-8, pi / 2, pi / 2 + 1e-8, 3.0, pi - 1e-9, pi})
    for (int i = 0; i < 20; ++i) {
      vec axis = random.direction(), from = across(axis);
      vec to = motion::rotation({}, axis, angle).turn(from),
          back = motion::rotation({}, axis, -angle).turn(from);
      EXPECT_NEAR(Angle3D(&from.x, &to.x), angle, 1e-14);
      EXPECT_NEAR(Angle2D(&from.x, &to.x, &axis.x), angle, 1e-14);
      // Angle2D counts one way round the axis, from 0 up to 2 pi: a turn by -0.5 reads as 2 pi -
      // 0.5, but no turn reads as 0.
      EXPECT_NEAR(Angle2D(&from.x, &back.x, &axis.x), angle == 0 ? 0 : 2 * pi - angle, 1e-14);
    }
}

TEST(host_mathematics, a_frame_is_right_handed_and_repeatable) {
  random_vectors random;
  for (int i = 0; i < 50; ++i) {
    const vec direction = i == 0 ? vec{0, 0, 2} : i == 1 ? vec{1, 1, 1} : random.point();
    vector_3D x, y, z{direction.x, direction.y, direction.z};
    triedre(x, y, z);
    const vec ex{x.x, x.y, x.z}, ey{y.x, y.y, y.z}, ez{z.x, z.y, z.z};
    EXPECT_LT(length(ez - unit(direction)), 1e-14);
    EXPECT_NEAR(length(ex), 1, 1e-14);
    EXPECT_LT(length(cross(ex, ey) - ez), 1e-14);
    if (i < 2) {
      EXPECT_LT(length(ex - unit(i == 0 ? vec{-1, 1, 0} : vec{0, -1, 1})), 1e-14);
    }
  }
}

TEST(host_mathematics, distances_between_points_lines_and_planes) {
  double p[] = {3, 4, 5}, q[] = {3, 4, 17};
  // Lines and planes are a point followed by a direction or normal, which needn't have length 1:
  // x_axis starts with 2.
  double x_axis[] = {-7, 0, 0, 2, 0, 0}, above[] = {1, 1, 6, 0, 3, 0};
  double floor[] = {0, 0, 0, 0, 0, 1}, ceiling[] = {9, 9, 5, 0, 0, -2}, slope[] = {0, 0, 1, 1, 0, 1};
  double no_direction[] = {1, 2, 3, 0, 0, 0};
  EXPECT_DOUBLE_EQ(dist_pt_pt(p, q), 12);
  EXPECT_DOUBLE_EQ(dist_pt_dt(p, x_axis), std::hypot(4, 5));
  EXPECT_DOUBLE_EQ(dist_pt_pl(p, ceiling), 0);
  EXPECT_DOUBLE_EQ(dist_pt_pl(q, floor), 17);
  EXPECT_DOUBLE_EQ(dist_pl_dt(floor, above), 6);
  EXPECT_DOUBLE_EQ(dist_pl_dt(floor, slope), 1) << "the line crosses the plane, so its point counts";
  EXPECT_DOUBLE_EQ(dist_pl_pl(floor, ceiling), 5);
  EXPECT_DOUBLE_EQ(dist_dt_dt(0.001, x_axis, above), 6);
  EXPECT_DOUBLE_EQ(x_axis[3], 1) << "directions are normalised in place";

  // A zero or null line or plane gives 0, which is also the answer for contact, so the result
  // alone can't tell the two apart.
  for (double* line : {no_direction, static_cast<double*>(nullptr)}) {
    EXPECT_EQ(dist_pt_dt(p, line), 0);
    EXPECT_EQ(dist_pt_pl(p, line), 0);
    EXPECT_EQ(dist_pl_dt(floor, line), 0);
    EXPECT_EQ(dist_pl_pl(line, floor), 0);
    EXPECT_EQ(dist_dt_dt(0.001, line, above), 0);
  }
}

// Lines that cross far away, at all angles down to the least one that isn't considered parallel.
TEST(host_mathematics, lines_are_closest_on_their_common_normal) {
  random_vectors random;
  for (const double angle : {1e-5, 1e-3, 0.04, 1.0, pi / 2, pi - 0.04, pi - 1e-5})
    for (int i = 0; i < 20; ++i) {
      const vec meeting = random.point(), normal = random.direction(), first = across(normal);
      const vec second = motion::rotation({}, normal, angle).turn(first);
      // Each line starts 500 away from its closest point, and normal is perpendicular to both, so
      // the closest points are meeting and meeting + 7 * normal.
      const vec p1 = meeting + 500 * first, p2 = meeting + 7 * normal - 500 * second;
      double line1[] = {p1.x, p1.y, p1.z, first.x, first.y, first.z};
      double line2[] = {p2.x, p2.y, p2.z, second.x, second.y, second.z};
      vec h1, h2;
      h1h2_dt_dt(0.001, line1, line2, &h1.x, &h2.x);
      // On nearly parallel lines the closest points slide easily: at 1e-5 this allows about 1e-4,
      // at pi / 2 about 1e-12. The distance hardly changes with such a slide, so its limit below
      // stays tight.
      const double rounding = 1e-12 + 1e-14 / std::pow(std::sin(angle), 2);
      EXPECT_LT(length(h1 - meeting), rounding);
      EXPECT_LT(length(h2 - meeting - 7 * normal), rounding);
      EXPECT_NEAR(dist_dt_dt(0.001, line1, line2), 7, 1e-9);
    }
}

TEST(host_mathematics, a_line_intersects_a_plane_unless_they_are_parallel) {
  // The line along climbs only 1e-5 per unit, less than the tolerance of 0.001, and so counts as
  // parallel. From q, up reaches height 2 after two steps, at {3, 1, 2}.
  double p[] = {0, 0, 2}, normal[] = {0, 0, 1}, q[] = {1, 1, 0}, up[] = {1, 0, 1}, along[] = {1, 0, 1e-5};
  double meeting[] = {8, 8, 8};
  EXPECT_EQ(xpln_ln(0.001, p, normal, q, along, meeting), 0);
  EXPECT_EQ(xpln_ln(0.001, p, normal, q, nullptr, meeting), 0);
  EXPECT_EQ(meeting[0], 8);
  EXPECT_EQ(xpln_ln(0.001, p, normal, q, up, meeting), 1);
  EXPECT_EQ((vec{meeting[0], meeting[1], meeting[2]}), (vec{3, 1, 2}));
}

TEST(host_mathematics, a_ray_is_moved_onto_another_by_the_smallest_rotation) {
  random_vectors random;
  for (const double angle : {0.0, 1e-13, 1e-8, 1e-5, 1e-4, 1e-3, 2.0, pi - 1e-3, pi - 1e-5, pi - 1e-13, pi})
    for (int i = 0; i < 20; ++i) {
      vec p0 = random.point(), p1 = random.point(), d0 = random.direction();
      vec d1 = motion::rotation({}, across(d0), angle).turn(d0);
      matrix m, back;
      matrice(&p0.x, &d0.x, &p1.x, &d1.x, m.rows);
      EXPECT_LT(length(moved(m, p0, true) - p1), 1e-11);
      EXPECT_LT(length(moved(m, d0, false) - d1), 1e-14) << angle;
      const vec x = moved(m, {1, 0, 0}, false), y = moved(m, {0, 1, 0}, false),
                z = moved(m, {0, 0, 1}, false);
      EXPECT_LT(length(cross(x, y) - z), 1e-14) << "not a rotation at " << angle;
      // The trace of a rotation is 1 + 2 cos(angle). Rounding can push the cosine past 1, where
      // acos gives NaN, hence the clamp. Near 0 and pi, acos magnifies an error of 1e-16 to about
      // 1e-8, hence the loose limit.
      EXPECT_NEAR(std::acos(std::clamp((x.x + y.y + z.z - 1) / 2, -1.0, 1.0)), angle, 1e-7)
          << "not the smallest rotation";

      back = m;
      rotation_inv(*back.rows);
      // The product is written over one of its own factors, which prod_mat has to cope with. A
      // matrix times its inverse must then leave p0 in place.
      prod_mat(*m.rows, *back.rows, 4, *back.rows);
      EXPECT_LT(length(moved(back, p0, true) - p0), 1e-11);
    }
}

TEST(host_mathematics, a_frame_becomes_the_coordinate_axes) {
  random_vectors random;
  const vec o = random.point();
  vector_3D x, y, z{1, 2, 3};
  triedre(x, y, z);
  matrix into;
  calcul_mat(into.rows, x, y, z, {o.x, o.y, o.z});
  EXPECT_LT(length(moved(into, o, true)), 1e-12);
  EXPECT_LT(length(moved(into, {y.x, y.y, y.z}, false) - vec{0, 1, 0}), 1e-14);

  double flat[] = {1, 2, 3, 2, 4, 6, 0, 0, 1};
  inverse_mat(flat);
  EXPECT_EQ(flat[1], 2) << "a singular matrix is unchanged";
}

TEST(host_mathematics, the_identity_is_recognised_within_the_tolerance) {
  // The rotations lie on both sides of tolerance / size = 1e-6. Turning by 2e-6 about {1, 1, 1}
  // changes each entry off the diagonal by about 1.15e-6, and the half turn about z shows only on
  // the diagonal.
  const double tolerance = 0.001, size = 1000;
  const struct {
    motion tested;
    int is_identity;
  } table[] = {
      {{}, 1},
      {motion::translation({0, 0.0005, 0}), 1},
      {motion::translation({0, 0.002, 0}), 0},
      {motion::rotation({}, {1, 2, 3}, 0.5e-6), 1},
      {motion::rotation({}, {1, 1, 1}, 2e-6), 0},
      {motion::rotation({}, {0, 0, 1}, pi), 0},
  };
  for (const auto& [tested, is_identity] : table)
    EXPECT_EQ(egal_id2(of(tested).rows, tolerance, size), is_identity);
  EXPECT_EQ(egal_id2(of({}).rows, tolerance, 0), 0);
}

}  // namespace
