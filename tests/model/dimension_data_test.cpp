#include "model/dimension_data.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <vector>

#include "application/application.h"
#include "interface/frustum.h"
#include "model/copy_geometry.h"
#include "model/dimension_help_points.h"
#include "model/dimension_value.h"
#include "model/evaluated_geometry.h"
#include "support/current_system.h"

namespace {

class dimension_data : public testing::Test, protected current_system {
 protected:
  // What the manager knows of an object of the application.
  HXL3_geometry& known(std::unique_ptr<HXL3_geometry> made) {
    made->update_cache();
    return *geometries.emplace_back(std::move(made));
  }
  HXL3_geometry& known(application::geometry* g) {
    switch (HXL3_frustum::HXL3_g_identify(g)) {
      case HXL3_g_node_type::ellipse: return known(std::make_unique<HXL3_ellipse>(g));
      case HXL3_g_node_type::parametric_curve: return known(std::make_unique<HXL3_parametric_curve>(g));
      case HXL3_g_node_type::sweep_surface: return known(std::make_unique<HXL3_sweep_surface>(g));
      case HXL3_g_node_type::parametric_surface: return known(std::make_unique<HXL3_para_surface>(g));
      default: return known(std::make_unique<HXL3_geometry>(g, nullptr));
    }
  }

  struct joined {
    joined(dimension_data& test, application::dimension* d)
        : g1(test.known(d->first.on)), g2(test.known(d->second.on)), data(d, nullptr, nullptr, &g1, &g2) {
      data.reload_cache();
      data.update(g1, g2);
      data.store_position_code(g1, g2, true);
    }
    HXL3_geometry& g1;
    HXL3_geometry& g2;
    HXL3_dimension_data data;
  };

  application app;
  std::vector<std::unique_ptr<HXL3_geometry>> geometries;
};

TEST_F(dimension_data, asks_where_it_ends_on_curved_geometry_only) {
  auto* ball = app.sphere({5, 0, 0}, 2);
  auto* distance = app.distance(app.point({0, 0, 0}), ball, -3);
  EXPECT_EQ(joined(*this, distance->to_centre()).data.n_help_points(), 0);
  EXPECT_EQ(joined(*this, distance->to_boundary()).data.n_help_points(), 0);

  const joined d(*this, distance->to_point(ball, {3, 0, 0}));
  EXPECT_EQ(d.data.value(), 3);
  EXPECT_FALSE(d.data.has_help_point_for(d.g1));
  EXPECT_EQ(d.data.help_status(d.g1), HXL3_DIM_TO_CENTRE);
  HXL3_vec_3d point;
  EXPECT_EQ(d.data.help_status(d.g2, &point), HXL3_DIM_TO_HELP_POINT);
  EXPECT_TRUE(coincident(point, {3, 0, 0}));
}

TEST_F(dimension_data, tells_the_application_what_has_moved) {
  auto* ball = app.sphere({5, 0, 0}, 2);
  auto* distance = app.distance(app.point({0, 0, 0}), ball, 3)->to_point(ball, {3, 0, 0});
  joined d(*this, distance);
  d.data.set_help_position_for(d.g2, {5, 2, 0});
  d.data.output_help_points();
  EXPECT_EQ(distance->second.point.y, 2);

  distance->second.point = {5, 0, 2};  // without a further move, the application isn't told again
  d.data.reset_help_point_for(d.g2);
  d.data.output_help_points();
  EXPECT_EQ(distance->second.point.z, 2);
}

TEST_F(dimension_data, speaks_of_parameters_on_curves_and_of_points_on_what_has_a_formula) {
  auto* curve = app.curve([](double t) {
    return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
  });
  auto* ellipse = app.ellipse({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 3, 2);
  auto* tangent = app.tangent(curve, ellipse)->to_parameter(curve, 0.25)->to_point(ellipse, {0, 2, 0});
  const HXL3_geometry &g1 = known(curve), &g2 = known(ellipse);
  HXL3_dimension_data data(tangent, nullptr, nullptr, &g1, &g2);
  data.reload_cache();
  EXPECT_EQ(data.help_parameter_for(g1), 0.25);
  EXPECT_TRUE(coincident(data.help_point_position(g2), {0, 2, 0}));

  data.set_help_parameter_for(g1, 0.5);
  data.set_help_position_for(g2, {-3, 0, 0});
  data.output_help_points();
  EXPECT_EQ(tangent->first.u, 0.5);
  EXPECT_NEAR(tangent->second.point.x, -3, 1e-12);
}

TEST_F(dimension_data, records_the_side_on_which_its_geometry_lies) {
  using enum HXL3_side;
  auto* up = app.plane({0, 0, 0}, {0, 0, 1});
  auto* also_up = app.plane({0, 0, 4}, {0, 0, 1});
  auto* down = app.plane({0, 0, 4}, {0, 0, -1});
  auto* above = app.point({1, 1, 2});
  auto* x_axis = app.line({0, 0, 0}, {1, 0, 0});
  auto* over_it = app.line({0, 0, 3}, {0, 1, 0});
  auto* small = app.sphere({0, 0, 0}, 3);
  auto* large = app.sphere({10, 0, 0}, 15);
  auto* pipe = app.cylinder({0, 0, 7}, {1, 0, 0}, 2);
  auto* curtain = app.sweep(in_memory::along_x, {0, 1, 0});
  const struct {
    const char* description;
    application::dimension* dimension;
    HXL3_half_space_pair sides;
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

// The axis of a circle passes a line like any other, while its plane has the line on one side.
TEST_F(dimension_data, takes_a_circle_by_its_axis_and_by_its_plane) {
  using enum HXL3_side;
  auto* circle = app.circle({0, 0, 0}, {0, 0, 1}, 1);
  const joined beside(*this, app.distance(circle, app.line({0, 5, 2}, {1, 0, 0}), 4));
  EXPECT_EQ(beside.data.half_space_pair, (HXL3_half_space_pair{inferred_negative, inferred_negative}));
  EXPECT_EQ(beside.data.centre_half_space_pair, (HXL3_half_space_pair{inferred_positive, none}));
  const joined above(*this, app.distance(app.point({0, 0, 2}), circle, 2));
  EXPECT_TRUE(above.data.half_space_pair.is_unspecified());
  EXPECT_EQ(above.data.centre_half_space_pair, (HXL3_half_space_pair{none, inferred_positive}));
}

TEST_F(dimension_data, records_how_symmetric_directions_face_each_other_and_the_mirror) {
  auto* mirror = app.plane({0, 0, 0}, {1, 0, 0});
  const HXL3_geometry& plane = known(mirror);
  const struct {
    vec first, second;
    int code;
  } cases[] = {{{1, 0, 1}, {-1, 0, 1}, 1},
               {{1, 0, 1}, {1, 0, -1}, 2},
               {{-1, 0, 1}, {1, 0, 1}, 3},
               {{-1, 0, 1}, {-1, 0, -1}, 4}};
  for (const auto& c : cases) {
    joined d(*this, app.symmetric(app.line({1, 0, 0}, c.first), app.line({-1, 0, 0}, c.second), mirror));
    d.data.update(d.g1, d.g2, &plane);
    EXPECT_EQ(static_cast<int>(d.data.half_space_pair.end1), c.code);
  }
}

TEST_F(dimension_data, requires_what_its_type_and_the_way_its_ends_lie_make_of_the_value) {
  const HXL3_geometry &point = known(app.point({})), &line = known(app.line({}, {0, 0, 1})),
                      &plane = known(app.plane({}, {0, 0, 1})), &ball = known(app.sphere({}, 2)),
                      &large = known(app.circle({}, {0, 0, 1}, 3)),
                      &small = known(app.circle({}, {0, 0, 1}, 1));
  constexpr auto outside = HXL3_position_code::from_sides(0, 2, true);
  const struct {
    const char* description;
    std::int32_t type;
    const HXL3_geometry &g1, &g2;
    HXL3_position_code code;
    double required;
  } cases[] = {
      {"distance from the near side of a ball", HXL3_DISTANCE, point, ball, outside, 3},
      {"distance that has no sides", HXL3_DISTANCE, point, plane, {}, 5},
      {"point on a ball", HXL3_COINCIDENT, point, ball, outside, -2},
      {"ball whose centre lies in a plane", HXL3_COINCIDENT, plane, ball, outside, 0},
      {"one centre", HXL3_CONCENTRIC, ball, ball, outside, 0},
      {"right angle", HXL3_PERPENDICULAR, line, plane, {}, std::numbers::pi / 2},
      {"circles that touch from outside", HXL3_BOUNDARY_MEETING, large, small, {1}, 4},
      {"circles that touch from inside", HXL3_BOUNDARY_MEETING, large, small, {2}, 2},
      {"line that touches a circle", HXL3_BOUNDARY_MEETING, line, large, {}, 3},
  };
  for (const auto& c : cases) {
    const HXL3_dimension_data data(nullptr, HXL3_int_dim_tvb(c.type, 5), nullptr, &c.g1, &c.g2);
    EXPECT_DOUBLE_EQ(HXL3_dimension_required_value(data, c.g1, c.g2, c.code, true, false), c.required)
        << c.description;
  }
}

// What is asked between boundaries must be the distance of the centres that has them so far apart.
TEST_F(dimension_data, requires_the_distance_of_centres_that_keeps_the_boundaries_apart) {
  const struct {
    const char* description;
    application::geometry* first;
    application::geometry* second;
  } cases[] = {
      {"point outside a sphere", app.point({8, 0, 0}), app.sphere({1, 0, 0}, 2)},
      {"point in a sphere", app.point({2, 0, 0}), app.sphere({1, 0, 0}, 2)},
      {"sphere around a point", app.sphere({1, 0, 0}, 2), app.point({2, 0, 0})},
      {"spheres apart", app.sphere({-4, 3, 0}, 2), app.sphere({9, 3, 0}, 5)},
      {"sphere in a sphere", app.sphere({1, 0, 0}, 1), app.sphere({3, 0, 0}, 7)},
      {"sphere around a sphere", app.sphere({3, 0, 0}, 7), app.sphere({1, 0, 0}, 1)},
      {"spheres that touch", app.sphere({-4, 3, 0}, 2), app.sphere({3, 3, 0}, 5)},
      {"sphere that touches another from inside", app.sphere({1, 0, 0}, 1), app.sphere({3, 0, 0}, 3)},
      {"and the other way round", app.sphere({3, 0, 0}, 3), app.sphere({1, 0, 0}, 1)},
      {"pipe beside a line", app.line({7, 0, 1}, {0, 0, 1}), app.cylinder({1, 0, 0}, {0, 0, 1}, 2)},
      {"pipe in a pipe", app.cylinder({1, 0, 0}, {0, 0, 1}, 2), app.cylinder({2, 0, 0}, {0, 0, 1}, 6)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    auto* asked = app.distance(c.first, c.second, 0)->to_boundary();
    HXL3_geometry &g1 = known(c.first), &g2 = known(c.second);
    HXL3_vec_3d p1, p2, centre1, centre2;
    HXL3_closest_points(p1, p2, g1, g2);
    HXL3_closest_points(centre1, centre2, g1, g2, true, true);
    asked->value = distance(p1, p2);
    const joined d(*this, asked);
    EXPECT_NEAR(
        std::abs(HXL3_dimension_required_value(d.data, d.g1, d.g2, d.data.position_code, true, false)),
        distance(centre1, centre2), 1e-9);
  }
}

TEST_F(dimension_data, stays_on_the_side_of_round_geometry_that_it_started_on) {
  auto* ball = app.sphere({0, 0, 0}, 2);
  const struct {
    const char* description;
    HXL3_vec_3d start, end;
    double distance;
  } cases[] = {
      {"farther out", {5, 0, 0}, {9, 0, 0}, 7},
      {"round to the back", {5, 0, 0}, {-5, 0, 0}, 3},
      {"into the ball, where there is no outside", {5, 0, 0}, {1.5, 0, 0}, -0.5},
      {"out of the ball, still within its far side", {1.5, 0, 0}, {5, 0, 0}, 7},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    auto* point = app.point({c.start.x, c.start.y, c.start.z});
    joined d(*this, app.distance(ball, point, 3)->to_point(ball, {2, 0, 0}));
    d.g2.apply_current(HXL3_transform_3d::translation_between(c.start, c.end));
    double measured = 0;
    EXPECT_TRUE(HXL3_dimension_measured_distance(d.data, measured, d.g1, d.g2, d.data.position_code));
    EXPECT_NEAR(measured, c.distance, 1e-9);

    HXL3_dimension_refresh_help_points(d.data, d.g1, d.g2, d.data.position_code);
    EXPECT_NEAR(distance(d.data.help_point_position(d.g1), c.end), std::abs(c.distance), 1e-9);
  }
}

// The application has moved the ball since, but each evaluation starts from where the first one did.
TEST_F(dimension_data, starts_each_step_at_the_same_place_of_its_geometry) {
  auto* ball = app.sphere({0, 0, 0}, 2);
  auto* distance = app.distance(ball, app.point({0, 5, 0}), 3)->to_point(ball, {0, 2, 0});
  joined d(*this, distance);
  const auto for_both = [&d](auto step) { step(d.g1), step(d.g2); };
  const auto output = [&] {
    d.data.output_help_points();
    for_both([](HXL3_geometry& g) { g.output_to_application(); });
  };
  const auto undo = [&] {
    for_both([](HXL3_geometry& g) { g.undo(); });
    d.data.undo_help_points();
    output();
  };
  for (int step = 0; step < 2; ++step) {
    for_both([](HXL3_geometry& g) { g.set_undo_change(); });
    d.data.reload_free_help_points();
    HXL3_help_point place(d.g1);
    HXL3_help_point_location(d.g1, d.data, place);
    EXPECT_TRUE(coincident(place.point(), {0, 2, 0}));

    for_both([](HXL3_geometry& g) { g.apply_current(HXL3_transform_3d::translation_by({9, 0, 0})); });
    HXL3_dimension_refresh_help_points(d.data, d.g1, d.g2, d.data.position_code);
    output();
    EXPECT_NEAR(distance->first.point.x, 9, 1e-9);
    undo();
    EXPECT_NEAR(distance->first.point.x, 0, 1e-9);
    undo();
    EXPECT_NEAR(distance->first.point.x, 9, 1e-9);

    for_both([](HXL3_geometry& g) { g.commit(), g.update_cache(); });
    d.data.commit_help_points();
  }
}

TEST_F(dimension_data, carries_a_help_point_along_where_no_better_one_is_found) {
  auto* ball = app.sphere({0, 0, 0}, 2);
  joined d(*this, app.distance(ball, app.sphere({9, 0, 0}, 1), 6)->to_boundary()->to_point(ball, {2, 0, 0}));
  for (HXL3_geometry* g : {&d.g1, &d.g2}) g->apply_current(HXL3_transform_3d::translation_by({0, 7, 0}));
  HXL3_help_point place1(d.g1), place2(d.g2);
  HXL3_update_help_points(d.data, d.g1, d.g2, d.data.position_code, place1, place2);
  EXPECT_TRUE(coincident(place1.point(), {2, 7, 0}));
  EXPECT_TRUE(coincident(place2.point(), {8, 7, 0}));
}

TEST_F(dimension_data, keeps_no_place_on_other_geometry_that_may_be_either_end) {
  auto *ball = app.sphere({0, 0, 0}, 2), *other = app.sphere({9, 0, 0}, 1);
  auto* asked = app.distance(ball, other, 6)->to_point(ball, {2, 0, 0})->to_point(other, {8, 0, 0});
  const joined d(*this, asked);
  EXPECT_EQ(d.data.help_status(d.g1), HXL3_DIM_TO_HELP_POINT);
  EXPECT_EQ(d.data.help_status(known(app.sphere({0, 0, 0}, 2))), HXL3_DIM_TO_BOUNDARY);
}

TEST_F(dimension_data, knows_its_ends_by_their_copies) {
  HXL3_geometry ball(HXL3_g_node_type::sphere, HXL3_geometry_data({{0, 0, 0}, {}}, 2));
  HXL3_geometry other(HXL3_g_node_type::sphere, HXL3_geometry_data({{5, 0, 0}, {}}, 3));
  HXL3_help_point place1(ball), place2(other);
  place1.set_point({0, 2, 0});
  place2.set_point({5, 3, 0});
  const HXL3_dimension_data data(nullptr, HXL3_int_dim_tvhp(HXL3_DISTANCE, 0, ball, other, &place1, &place2));
  EXPECT_TRUE(coincident(data.help_point_position(HXL3_copy_geometry(ball)), {0, 2, 0}));
  EXPECT_TRUE(coincident(data.help_point_position(HXL3_copy_geometry(other)), {5, 3, 0}));
}

TEST_F(dimension_data, measures_centres_where_radii_are_in_the_value) {
  auto* curtain = app.sweep(in_memory::along_x, {0, 1, 0});
  auto* ball = app.sphere({0.5, 0, 5}, 2);
  const joined d(*this, app.distance(curtain, ball, 3)->to_boundary()->to_parameter(curtain, 0));
  double measured = 0;
  EXPECT_TRUE(HXL3_dimension_measured_distance(d.data, measured, d.g1, d.g2, d.data.position_code));
  EXPECT_NEAR(measured, 3, 1e-9);
  EXPECT_TRUE(HXL3_dimension_centre_distance(d.data, measured, d.g1, d.g2));
  EXPECT_NEAR(measured, 5, 1e-9);
}

TEST_F(dimension_data, follows_a_dimension_of_the_application_and_takes_over_one_of_its_own) {
  auto* ball = app.sphere({5, 0, 0}, 2);
  auto* asked = app.distance(app.point({0, 0, 0}), ball, 3)->to_point(ball, {3, 0, 0});
  joined original(*this, asked);
  HXL3_dimension_data copy(nullptr, HXL3_copy_dimension(original.data), nullptr, &original.g1, &original.g2);
  asked->value = 4;
  original.data.reload_cache();
  original.data.set_help_position_for(original.g2, {5, 2, 0});
  EXPECT_EQ(copy.value(), 4);
  EXPECT_TRUE(coincident(copy.help_point_position(original.g2), {5, 2, 0}));

  HXL3_help_point place(original.g2);
  place.set_point({3, 0, 0});
  HXL3_dimension_data own(nullptr,
                          HXL3_int_dim_tvhp(HXL3_TANGENT, 0, original.g1, original.g2, nullptr, &place));
  HXL3_dimension_data snapshot(nullptr, HXL3_copy_dimension(own));
  own.set_help_position_for(original.g2, {5, 2, 0});
  EXPECT_EQ(snapshot.type(), HXL3_TANGENT);
  EXPECT_TRUE(coincident(snapshot.help_point_position(original.g2), {3, 0, 0}));
}

TEST_F(dimension_data, ends_at_the_boundary_where_it_was_made_so) {
  const HXL3_geometry& ball = known(app.sphere({5, 0, 0}, 2));
  const HXL3_geometry& point = known(app.point({0, 0, 0}));
  HXL3_dimension_data to_centre(nullptr, HXL3_int_dim_tv(HXL3_DISTANCE, 1), nullptr, &point, &ball);
  HXL3_dimension_data to_boundary(nullptr, HXL3_int_dim_tvb(HXL3_DISTANCE, 1), nullptr, &point, &ball);
  HXL3_dimension_data copy(nullptr, HXL3_copy_dimension(to_boundary), nullptr, &point, &ball);
  EXPECT_EQ(to_centre.help_status(ball), HXL3_DIM_TO_CENTRE);
  EXPECT_EQ(to_boundary.help_status(ball), HXL3_DIM_TO_BOUNDARY);
  EXPECT_EQ(copy.help_status(ball), HXL3_DIM_TO_BOUNDARY);

  double measured = 0;
  EXPECT_TRUE(HXL3_dimension_measured_distance(to_centre, measured, point, ball, {}));
  EXPECT_NEAR(measured, 5, 1e-12);
  EXPECT_TRUE(HXL3_dimension_measured_distance(to_boundary, measured, point, ball, {}));
  EXPECT_NEAR(measured, 3, 1e-12);
}

TEST_F(dimension_data, gives_one_alignment_whichever_end_comes_first) {
  auto* up = app.plane({0, 0, 0}, {0, 0, 1});
  auto* high = app.plane({0, 0, 4}, {0, 0, 1});
  auto* pipe = app.cylinder({0, 0, 7}, {1, 0, 0}, 2);
  auto* line = app.line({0, 0, 9}, {0, 1, 0});
  const struct {
    application::geometry* first;
    application::geometry* second;
  } cases[] = {{up, high}, {up, pipe}, {up, line}, {pipe, line}, {up, app.point({0, 0, -1})}};
  for (const auto& c : cases) {
    const joined d(*this, app.distance(c.first, c.second, 1)->to_boundary());
    const joined turned(*this, app.distance(c.second, c.first, 1)->to_boundary());
    const auto code = HXL3_alignment_code::from_dimension(d.data, d.g1, d.g2, false);
    EXPECT_FALSE(code.is_unspecified());
    EXPECT_EQ(code.swapped(), HXL3_alignment_code::from_dimension(turned.data, turned.g1, turned.g2, true));
  }
}

// Only what the application has asked for can be contradicted, not what was found.
TEST_F(dimension_data, objects_to_an_alignment_on_another_side_than_asked) {
  using enum HXL3_side;
  const HXL3_geometry &plane = known(app.plane({}, {0, 0, 1})),
                      &high = known(app.plane({0, 0, 4}, {0, 0, 1})), &point = known(app.point({0, 0, 2}));
  const struct {
    const HXL3_geometry &g1, &g2;
    HXL3_half_space_pair sides;
    bool agrees_in_front, agrees_behind;  // of the first
  } cases[] = {
      {plane, point, {given_positive, none}, true, false},
      {plane, point, {given_negative, none}, false, true},
      {plane, point, {inferred_negative, none}, true, true},
      {plane, high, {given_positive, inferred_negative}, true, false},
      {plane, high, {inferred_positive, given_negative}, true, false},
  };
  const HXL3_alignment_code in_front(1, 2, HXL3_alignment_code::meaning::per_end);
  for (const auto& c : cases) {
    const auto agrees = [&c](const HXL3_alignment_code& code, bool opposed) {
      return code.agrees_with_dimension(c.sides, c.sides, c.g1, c.g2, opposed);
    };
    EXPECT_EQ(agrees(in_front, false), c.agrees_in_front);
    EXPECT_EQ(agrees(in_front.reversed(), false), c.agrees_behind);
    EXPECT_EQ(agrees(in_front.reversed(), true), c.agrees_in_front);
  }
}

TEST_F(dimension_data, turns_its_alignment_with_geometry_that_looks_the_other_way) {
  using enum HXL3_alignment_code::meaning;
  HXL3_geometry& plane = known(app.plane({0, 0, 0}, {0, 0, 1}));
  HXL3_geometry& line = known(app.line({0, 0, 0}, {0, 0, 1}));
  HXL3_geometry opposite_plane = plane, opposite_line = line;
  for (HXL3_geometry* g : {&plane, &line}) g->set_geometry_mark(1);
  for (HXL3_geometry* g : {&opposite_plane, &opposite_line}) g->set_geometry_mark(-1);
  EXPECT_EQ(HXL3_alignment_code(1, 2, per_end).transfer(plane, plane, opposite_plane, plane),
            HXL3_alignment_code(2, 2, per_end));
  EXPECT_EQ(HXL3_alignment_code(1, 1, per_end).transfer(line, line, opposite_line, line),
            HXL3_alignment_code(2, 2, per_end));
  EXPECT_EQ(HXL3_alignment_code(1, 1, per_end).transfer(line, line, opposite_line, opposite_line),
            HXL3_alignment_code(1, 1, per_end));
  EXPECT_EQ(HXL3_alignment_code(3, 3, symmetric).transfer(plane, plane, plane, opposite_plane),
            HXL3_alignment_code(4, 4, symmetric));
}

TEST_F(dimension_data, counts_the_freedoms_that_it_takes) {
  auto* point = app.point({0, 0, 0});
  auto* line = app.line({0, 0, 0}, {1, 0, 0});
  auto* plane = app.plane({0, 0, 0}, {0, 0, 1});
  auto* ball = app.sphere({0, 0, 0}, 1);
  const struct {
    application::dimension* dimension;
    int freedoms;
  } cases[] = {
      {app.coincident(point, app.point({0, 0, 0})), 3},
      {app.coincident(point, plane), 1},
      {app.coincident(line, point), 2},
      {app.coincident(ball, app.sphere({0, 0, 0}, 1)), 4},
      {app.concentric(ball, app.sphere({0, 0, 0}, 2)), 3},
      {app.coincident(app.circle({}, {0, 0, 1}, 2), app.cylinder({}, {0, 0, 1}, 2)), 3},
      {app.tangent(line, app.circle({}, {0, 0, 1}, 2)), 1},
      {app.distance(line, app.line({0, 1, 0}, {1, 0, 0}), 1), 1},
      {app.parallel(line, app.line({0, 1, 0}, {1, 0, 0})), 2},
      {app.perpendicular(line, plane), 1},
  };
  for (const auto& c : cases) {
    const joined d(*this, c.dimension);
    EXPECT_EQ(HXL3_dimension_n_dof(d.data, d.g1, d.g2), c.freedoms) << c.dimension->type;
  }
}

}  // namespace
