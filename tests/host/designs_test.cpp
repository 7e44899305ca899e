// Designs of plates, covers and fasteners that were drawn near their places.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "host/host.h"

namespace {

constexpr vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// A part of a design. Its geometry is specified where it belongs, and drawn elsewhere.
struct drawn_part {
  host& cad;
  motion drawn;
  object* body = cad.body();

  object* plane(const vec& at, const vec& normal) const {
    return cad.plane(body, drawn(at), drawn.turn(normal));
  }
  object* line(const vec& at, const vec& along) const { return cad.line(body, drawn(at), drawn.turn(along)); }
  vec now(const vec& at) const { return body->parts[0]->moved(drawn(at)); }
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

// Many applications create the faces and axes of a part only with its constraints.
TEST(designs, end_in_the_same_places_whichever_mate_was_added_first) {
  std::vector<vec> places;
  for (const bool is_reversed : {false, true}) {
    host cad;
    const drawn_part vice{cad, {}}, jaw{cad, a_little_off(3)}, spindle{cad, a_little_off(4)};
    std::vector<std::function<void()>> mates = {
        [&] {
          cad.coincide(vice.plane({4, 9, 2}, x), jaw.plane({4, 7, 0}, x));
        },
        [&] {
          cad.distance(vice.plane({3, 0, 2}, y), jaw.plane({4, 6, 5}, y), 6);
        },
        [&] {
          cad.coincide(vice.line({0, 1, 8}, y), spindle.line({0, 4, 8}, y));
        },
        [&] {
          cad.coincide(jaw.plane({5, 14, 9}, y), spindle.plane({1, 14, 6}, -y));
        },
    };
    if (is_reversed) std::ranges::reverse(mates);
    for (const auto& add : mates) add();
    EXPECT_TRUE(cad.solve());
    for (const drawn_part* each : {&vice, &jaw, &spindle}) places.push_back(each->now({7, 8, 9}));
  }
  for (std::size_t k = 0; k < 3; ++k) EXPECT_LT(length(places[k] - places[k + 3]), 1e-6);
}

}  // namespace
