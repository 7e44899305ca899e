// Designs of plates, covers and fasteners that were drawn near their places.

#include <gtest/gtest.h>

#include <cmath>

#include "host/host.h"

namespace {

constexpr vec y{0, 1, 0}, z{0, 0, 1};

// A part of a design. Its geometry is specified where it belongs, and drawn elsewhere.
struct drawn_part {
  host& cad;
  motion drawn;
  object* body = cad.body();

  object* plane(const vec& at, const vec& normal) const {
    return cad.plane(body, drawn(at), drawn.turn(normal));
  }
  object* line(const vec& at, const vec& along) const { return cad.line(body, drawn(at), drawn.turn(along)); }
};
// Up to a length of 1 and a few degrees, different for each number.
motion a_little_off(int number) {
  const vec way{std::sin(7 * number), std::cos(5 * number), std::sin(3 * number)};
  return motion::translation(way) * motion::rotation({}, {way.y, way.z, way.x}, 0.06);
}

// The bolt and the nut have faces parallel to those of two covers.
TEST(designs, turn_no_nut_about_its_axis_without_need) {
  for (const int i : {0, 9}) {
    host cad;
    const drawn_part lower{cad, {}}, upper{cad, a_little_off(i)}, bolt{cad, a_little_off(i + 1)},
        nut{cad, a_little_off(i + 2)};
    const vec pin{2, -2, 0}, hole{17.5, -30.8, 0};
    cad.coincide(upper.plane({1, 2, 12}, -z), lower.plane({0, 0, 12}, z));
    cad.coincide(upper.line(pin, z), lower.line(pin, z));
    cad.coincide(upper.plane({4, 3, 7}, y), lower.plane({1, 3, 0}, y));
    cad.coincide(upper.line(hole, z), bolt.line(hole, z));
    cad.coincide(upper.plane({1, 1, 17.3}, z), bolt.plane({20, -30, 17.3}, -z));
    cad.coincide(lower.line(hole, z), nut.line(hole, z));
    cad.coincide(lower.plane({3, 2, 8}, -z), nut.plane({20, -30, 8}, z));
    object *const head = bolt.plane({18, -33, 14}, y), *const side_of_nut = nut.plane({16, -34, 5}, y);
    cad.parallel(head, side_of_nut);
    cad.parallel(head, upper.plane({1, 2, 3}, y));
    EXPECT_TRUE(cad.solve());
    EXPECT_GT(dot(head->along, side_of_nut->along), 0) << i;
  }
}

}  // namespace
