// Constraints that say the same in another way.

#include <gtest/gtest.h>

#include <numbers>

#include "graph/preproc/prepared_application.h"
#include "nodes/quantities/equal_radius.h"

namespace {

constexpr double right_angle = std::numbers::pi / 2;

class conversions : public testing::Test, protected prepared_application {
 protected:
  // The open constraint between the two that came of others, and its sense.
  std::string made(in_memory::geometry* a, in_memory::geometry* b) {
    std::string found;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(*app.node(a))) {
      const HXL3_d_node& d = half.d_node();
      if (half.partner()->owner() != app.node(b) || !d.is_internal()) continue;
      found += std::to_string(d.dimension_type());
      if (const HXL3_alignment sense = d.dimension_data()->alignment()) found += sense == 1 ? "+" : "-";
    }
    return found;
  }
};

TEST_F(conversions, of_rigid_dimensions_need_a_special_value) {
  auto line = [&] { return app.line({}, {1, 0, 0}); };
  auto plane = [&] { return app.plane({}, {0, 0, 1}); };
  auto point = [&] { return app.point({}); };
  auto ball = [&] { return app.sphere({}, 1); };
  struct row {
    in_memory::dimension* d;
    std::string expected;
  };
  const std::vector<row> rows{
      {app.angle(line(), line(), right_angle), "5"},
      {app.angle(line(), line(), 3 * right_angle), "5"},
      {app.angle(line(), line(), 2 * right_angle), "4-"},
      {app.angle(line(), line(), 0), "4+"},
      {app.angle(line(), line(), right_angle * (1 - 1e-15)), "5"},
      {app.angle(line(), line(), right_angle - 1e-9), ""},
      {app.distance(point(), point(), 0), "2"},
      {app.distance(point(), plane(), 0), "2"},
      {app.distance(point(), plane(), -1), ""},
      {app.distance(point(), ball(), 0), "2"},
      {app.distance(point(), ball(), 0)->to_boundary(), "6"},
      {app.distance(plane(), ball(), 0)->to_boundary(), "7"},
      {app.distance(plane(), ball(), 0), ""},
      {app.distance(line(), line(), 0), ""},
  };
  for (const row& c : rows) c.d->rigidity = HXL3_DIMENSION_RIGID;
  // Nothing at all is a rule, too, as long as it stays so.
  auto *loose = app.angle(line(), line(), right_angle), *nothing = app.distance(point(), point(), 0);
  prepare().convert_to_logical();
  for (const row& c : rows) {
    SCOPED_TRACE(&c - rows.data());
    EXPECT_EQ(made(c.d->first.on, c.d->second.on), c.expected);
    EXPECT_EQ(app.node(c.d)->is_solved(), !c.expected.empty());
  }
  EXPECT_EQ(made(loose->first.on, loose->second.on), "");
  EXPECT_EQ(made(nothing->first.on, nothing->second.on), "2");
}

TEST_F(conversions, tell_radii_from_centres) {
  auto cylinder = [&](double radius) { return app.cylinder({}, {0, 0, 1}, radius); };
  auto *a = cylinder(2), *b = cylinder(2), *c = cylinder(2), *d = cylinder(2);
  app.coincident(a, b)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
  app.concentric(c, d);
  auto* touches = app.tangent(c, d);
  HXL3_preproc& preproc = prepare();
  preproc.convert_conc_and_tang();
  preproc.convert_to_equal_radius();
  EXPECT_EQ(made(a, b), "2-");
  EXPECT_EQ(made(c, d), "");
  EXPECT_TRUE(app.node(touches)->ends_not_open());
  EXPECT_EQ(HXL3_equal_radius::group_of(*app.node(a)), HXL3_equal_radius::group_of(*app.node(b)));
  EXPECT_EQ(HXL3_equal_radius::group_of(*app.node(c)), HXL3_equal_radius::group_of(*app.node(d)));
  EXPECT_NE(HXL3_equal_radius::group_of(*app.node(a)), HXL3_equal_radius::group_of(*app.node(c)));
}

// Two of one radius that touch have one centre, unless they touch from outside.
TEST_F(conversions, find_what_touches_from_inside) {
  auto cylinder = [&](double x) { return app.cylinder({x, 0, 0}, {0, 0, 1}, 2); };
  auto *a = cylinder(0), *inside = cylinder(0.1), *b = cylinder(0), *outside = cylinder(4);
  for (auto [one, other] : {std::pair(a, inside), std::pair(b, outside)}) {
    app.tangent(one, other);
    app.parallel(one, other);
    app.equal_radius(one, other);
  }
  HXL3_preproc& preproc = prepare();
  classify();
  preproc.add_conc_to_eq_rad_and_tan();
  EXPECT_EQ(made(a, inside), "2");
  EXPECT_EQ(made(b, outside), "");
}

}  // namespace
