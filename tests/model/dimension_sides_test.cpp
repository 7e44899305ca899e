/*
 * Checks which sides and which alignment a dimension takes from the initial position of its
 * geometries. Each case joins a dimension and compares the half-space pair and the alignment in
 * its data with the expected ones. Sides that were read from the geometry are told apart from
 * those the application has given. Where a side or an alignment has no meaning, as for parallel
 * lines or angles, it stays unspecified.
 */
#include <gtest/gtest.h>

#include "support/dimension_fixture.h"

namespace {

class dimension_sides : public dimension_fixture {};

TEST_F(dimension_sides, are_read_from_the_geometry) {
  using enum HXL3_side;
  auto* up = app.plane({0, 0, 0}, {0, 0, 1});
  auto* also_up = app.plane({0, 0, 4}, {0, 0, 1});
  auto* down = app.plane({0, 0, 4}, {0, 0, -1});
  auto* above = app.point({1, 1, 2});
  auto* x_axis = app.line({0, 0, 0}, {1, 0, 0});
  auto* over_it = app.line({0, 0, 3}, {0, 1, 0});
  auto* small = app.sphere({0, 0, 0}, 3);
  // With a sphere of radius 12 around the origin, the centres are 10 apart. That is nearer to 15 -
  // 12 = 3 than to 15 + 12 = 27, which makes it a contact from inside.
  auto* large = app.sphere({10, 0, 0}, 15);
  auto* pipe = app.cylinder({0, 0, 7}, {1, 0, 0}, 2);
  auto* curtain = app.sweep(in_memory::along_x, {0, 1, 0});
  const struct {
    const char* description;
    application::dimension* dimension;
    // Each side belongs to the geometry at the same place in the dimension and tells where the
    // other one lies. For planes that face the same way, the second is in front of the first, but
    // the first is behind the second. For skew lines, swapping the two reverses both the cross
    // product of their directions and the offset between them, so the sign stays.
    HXL3_half_space_pair sides;
    // Positive for planes with equal normals and for round geometry inside the other, negative for
    // opposite normals and for round geometry side by side. A pipe in front of a plane counts as
    // negative too.
    HXL3_alignment_value alignment;
  } cases[] = {
      {"point above plane", app.distance(above, up, 2), {none, inferred_positive}, none},
      {"the application's choice goes first",
       app.distance(above, up, 2)->on_side(up, HXL3_HALF_SPACE_NEGATIVE),
       {none, given_negative},
       none},
      {"planes that face the same way",
       app.distance(up, also_up, 4),
       {inferred_positive, inferred_negative},
       inferred_positive},
      {"planes that face each other",
       app.distance(up, down, 4),
       {inferred_positive, inferred_positive},
       inferred_negative},
      {"line past another", app.distance(over_it, x_axis, 3), {inferred_negative, inferred_negative}, none},
      {"and the other way round",
       app.distance(x_axis, over_it, 3),
       {inferred_negative, inferred_negative},
       none},
      {"parallel lines", app.distance(x_axis, app.line({0, 0, 3}, {1, 0, 0}), 3), {}, none},
      {"spheres side by side", app.tangent(small, app.sphere({10, 0, 0}, 4)), {}, inferred_negative},
      {"pipes side by side",
       app.tangent(pipe, app.cylinder({0, 0, 17}, {1, 0, 0}, 3)),
       {},
       inferred_negative},
      {"pipe in a pipe", app.tangent(pipe, app.cylinder({0, 0, 8}, {1, 0, 0}, 4)), {}, inferred_positive},
      {"pipe above a plane",
       app.distance(up, pipe, 5)->to_boundary(),
       {inferred_positive, none},
       inferred_negative},
      {"line over a curtain",
       app.distance(over_it, curtain, 3)->to_parameter(curtain, 0),
       {none, inferred_positive},
       none},
      {"one sphere around another's centre",
       app.tangent(app.sphere({0, 0, 0}, 12), large),
       {},
       inferred_positive},
      {"angles have no sides", app.angle(up, down, 0), {}, none},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    const joined d(*this, c.dimension);
    EXPECT_EQ(d.data.half_space_pair, c.sides);
    EXPECT_EQ(d.data.alignment_value, c.alignment);
  }
}

// The axis of a circle has a side like any other line.
TEST_F(dimension_sides, of_a_circle_are_those_of_its_axis) {
  using enum HXL3_side;
  auto* circle = app.circle({0, 0, 0}, {0, 0, 1}, 1);
  // The axis of the circle, along z, and the line, along x, are skew, so they have sides just like
  // two lines. The point used below lies on the axis and has no direction, which leaves the sides
  // unspecified.
  const joined beside(*this, app.distance(circle, app.line({0, 5, 2}, {1, 0, 0}), 4));
  EXPECT_EQ(beside.data.half_space_pair, (HXL3_half_space_pair{inferred_negative, inferred_negative}));
  const joined above(*this, app.distance(app.point({0, 0, 2}), circle, 2));
  EXPECT_TRUE(above.data.half_space_pair.is_unspecified());
}

}  // namespace
