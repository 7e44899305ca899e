/*
 * Builds small models, partly through application and partly by direct calls, and checks what the
 * system accepts, refuses and reports. Most tests evaluate nothing: the statuses follow from what
 * is fixed, what shares a set and what has been erased. Calls that list or get nodes with size 0
 * and null buffers are used just for the count they return. A refused addition shows as a null
 * node, and the tests go on to pass such nodes to other calls.
 */
#include <gtest/gtest.h>

#include <map>
#include <numbers>
#include <string>

#include "application/application.h"

namespace {

using geometry = application::geometry;

// The point at t, then its first and second derivatives.
in_memory::curve_point parabola(double t) { return {{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; }
in_memory::surface_point saddle(double u, double v) {
  // The point, the two first derivatives, then the second ones with the mixed one in the middle.
  // At u = 2, v = 3 the height is 6, and it rises by 3 along u and by 2 along v.
  return {{u, v, u * v}, {1, 0, v}, {0, 1, u}, {}, {0, 0, 1}, {}};
}

// One geometry of each kind, by name.
class every_kind {
 public:
  explicit every_kind(application& app)
      : kinds{{"point", app.point({1, 2, 3})},
              {"line", app.line({0, 0, 0}, {1, 0, 0})},
              {"circle", app.circle({0, 0, 0}, {0, 0, 1}, 2)},
              {"ellipse", app.ellipse({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 3, 2)},
              {"plane", app.plane({0, 0, 0}, {0, 0, 1})},
              {"cylinder", app.cylinder({5, 0, 0}, {0, 0, 1}, 1)},
              {"sphere", app.sphere({0, 5, 0}, 1)},
              {"torus", app.torus({0, 0, 9}, {0, 0, 1}, 4, 1)},
              {"cone", app.cone({0, 0, 0}, {0, 0, 1}, 1, 0.5)},
              {"curve", app.curve(parabola)},
              {"sweep", app.sweep(parabola, {0, 0, 1})},
              {"surface", app.surface(saddle)},
              {"set", app.set({})}} {}
  // A misspelt name throws here, where the map's own operator would quietly add a null geometry.
  geometry* operator[](const std::string& name) const { return kinds.at(name); }
  auto begin() const { return kinds.begin(); }
  auto end() const { return kinds.end(); }

 private:
  std::map<std::string, geometry*> kinds;
};

TEST(geometry, of_every_kind_can_be_fixed_and_put_into_a_set_and_erased) {
  application app;
  const every_kind kinds(app);
  auto* body = app.set({});
  HXL3_dimension_system* system = app.system();
  int left = HXL3_list_g_nodes(system, 0, nullptr, nullptr);
  // The thirteen kinds and body.
  EXPECT_EQ(left, 14);
  for (const auto& [name, each] : kinds) {
    const bool is_set = each->type == HXL3_SET;
    app.fixed(each);
    EXPECT_EQ(each->status, HXL3_G_FIXED) << name;
    app.free(each);
    EXPECT_EQ(each->status, HXL3_G_UNKNOWN) << name;
    // A set can't go into a set, so for that kind the move is refused and body stays empty. The
    // others have to be counted as members until they are erased.
    EXPECT_EQ(HXL3_move_to_set(system, each->node, body->node), !is_set) << name;
    EXPECT_EQ(HXL3_get_g_of_g(system, body->node, 0, nullptr, nullptr), !is_set) << name;
    app.erase(each);
    EXPECT_TRUE(each->is_erased) << name;
    EXPECT_EQ(HXL3_get_g_of_g(system, body->node, 0, nullptr, nullptr), 0) << name;
    // One fewer after each round, so that only body is left at the end. A node that outlived its
    // erasure would throw off the count of this round and those after it.
    EXPECT_EQ(HXL3_list_g_nodes(system, 0, nullptr, nullptr), --left) << name;
  }
}

TEST(geometry, without_a_direction_that_it_needs_is_refused) {
  application app;
  // A zero vector can't be scaled to a unit direction, so none of these gets a node.
  for (geometry* each : {app.line({}, {}), app.plane({}, {}), app.circle({}, {}, 1), app.cylinder({}, {}, 1)})
    EXPECT_EQ(app.node(each), nullptr);
}

TEST(add_d, accepts_dimensions_by_what_they_join) {
  // The names are keys of every_kind. Order counts: a curve may depend on a point in this table,
  // but not a point on a curve.
  struct rule {
    HXL3_d_type type;
    const char *first, *second;
    bool is_accepted;
  };
  static constexpr rule rules[] = {
      {HXL3_DISTANCE, "point", "surface", true},     {HXL3_DISTANCE, "point", "set", false},
      {HXL3_ANGLE, "line", "torus", true},           {HXL3_ANGLE, "line", "sphere", false},
      {HXL3_CONCENTRIC, "cone", "sphere", true},     {HXL3_CONCENTRIC, "plane", "circle", false},
      {HXL3_PARALLEL, "plane", "sweep", true},       {HXL3_PERPENDICULAR, "point", "plane", false},
      {HXL3_COINCIDENT, "point", "surface", true},   {HXL3_COINCIDENT, "line", "cylinder", true},
      {HXL3_COINCIDENT, "sphere", "line", false},    {HXL3_COINCIDENT, "sphere", "circle", true},
      {HXL3_COINCIDENT, "plane", "cylinder", false}, {HXL3_TANGENT, "line", "plane", false},
      {HXL3_TANGENT, "line", "circle", true},        {HXL3_TANGENT, "point", "circle", false},
      {HXL3_EQUAL_RADIUS, "circle", "cone", true},   {HXL3_EQUAL_RADIUS, "circle", "line", false},
      {HXL3_DEPENDENCE, "curve", "point", true},     {HXL3_DEPENDENCE, "point", "curve", false},
      {HXL3_RADIUS, "circle", "circle", false},
  };
  application app;
  const every_kind kinds(app);
  for (const rule& each : rules) {
    in_memory::dimension asked;
    asked.type = each.type;
    asked.first.on = kinds[each.first];
    asked.second.on = kinds[each.second];
    HXL3_d_node* node = HXL3_add_d(app.system(), &asked, app.node(asked.first.on), app.node(asked.second.on));
    EXPECT_EQ(node != nullptr, each.is_accepted) << each.type << ' ' << each.first << ' ' << each.second;
    // For a refused dimension node is null, and the count asked of it has to be 0.
    EXPECT_EQ(HXL3_get_g_of_d(app.system(), node, 0, nullptr, nullptr), each.is_accepted ? 2 : 0);
    // Either 1 or 0, which holds only because each round erases its dimension: point, for one,
    // comes first in several rules.
    EXPECT_EQ(HXL3_get_d_of_g(app.system(), app.node(asked.first.on), 0, nullptr, nullptr), each.is_accepted);
    HXL3_erase_d(app.system(), node);
  }
  in_memory::dimension to_itself;
  HXL3_g_node* point = app.node(kinds["point"]);
  EXPECT_EQ(HXL3_add_d(app.system(), &to_itself, point, point), nullptr);
  EXPECT_EQ(HXL3_list_d_nodes(app.system(), 0, nullptr, nullptr), 0);
}

TEST(add_d3, wants_two_of_a_kind_and_a_plane) {
  application app;
  auto* mirror = app.plane({0, 0, 0}, {1, 0, 0});
  auto *left = app.sphere({-2, 0, 0}, 1), *right = app.sphere({2, 0, 0}, 1);
  EXPECT_NE(app.node(app.symmetric(left, right, mirror)), nullptr);
  // Refused in turn: a sphere with a point, a line in place of the mirror, and the same sphere on
  // both sides.
  EXPECT_EQ(app.node(app.symmetric(left, app.point({2, 0, 0}), mirror)), nullptr);
  EXPECT_EQ(app.node(app.symmetric(left, right, app.line({0, 0, 0}, {1, 0, 0}))), nullptr);
  EXPECT_EQ(app.node(app.symmetric(left, left, mirror)), nullptr);
}

TEST(add_g, leaves_splines_to_their_own_functions) {
  application app;
  in_memory::geometry spline{.type = HXL3_SPLINE_CURVE};
  EXPECT_EQ(HXL3_add_g(app.system(), &spline), nullptr);
  EXPECT_EQ(HXL3_add_g(app.system(), nullptr), nullptr);
}

TEST(add_v, gives_a_value_one_variable) {
  application app;
  auto* length = app.distance(app.point({0, 0, 0}), app.point({3, 0, 0}), 3);
  auto* radius = app.radius(app.sphere({0, 0, 0}, 2), 2);
  in_memory::variable another;
  // The second variable gets no node of its own; the call returns the one that the value already
  // has. The two arguments may be evaluated in either order, and the nodes have to be the same
  // both ways.
  EXPECT_EQ(HXL3_add_vd(app.system(), &another, app.node(length)), app.node(app.value_of(length)));
  EXPECT_EQ(HXL3_add_vr(app.system(), &another, radius->r_node), app.node(app.value_of(radius)));
}

TEST(add_vd, refuses_a_constraint_without_a_value) {
  application app;
  auto *plane = app.plane({0, 0, 0}, {0, 0, 1}), *left = app.point({0, 0, 3}), *right = app.point({0, 0, -3});
  auto* curve = app.curve(in_memory::along_x, {-5, 5});
  // These three say how things lie and hold no number that a variable could stand for.
  for (in_memory::dimension* each :
       {app.symmetric(left, right, plane), app.dependence(curve, plane), app.coincident(left, curve)})
    EXPECT_EQ(app.node(app.value_of(each)), nullptr);
}

TEST(add_v_to_e, takes_a_term_out_again_when_it_is_there) {
  application app;
  auto* x = app.free_variable(1);
  auto* sum = app.linear({{1, x}});
  auto* product = app.residual({}, [](const auto&) { return 0.0; });
  HXL3_dimension_system* system = app.system();
  EXPECT_EQ(HXL3_get_v_of_e(system, sum->node, 0, nullptr, nullptr), 1);
  // False here means that the term was taken out, and further down it means a refusal, so the
  // count has to be checked as well. The term was made with 1 and is removed by a call with 2: the
  // coefficient plays no part in finding it.
  EXPECT_FALSE(HXL3_add_v_to_e_value(system, 2, sum->node, x->node));
  EXPECT_EQ(HXL3_get_v_of_e(system, sum->node, 0, nullptr, nullptr), 0);
  EXPECT_TRUE(HXL3_add_v_to_e_value(system, 2, sum->node, x->node));
  EXPECT_FALSE(HXL3_add_v_to_e_value(system, 2, product->node, x->node)) << "it isn't linear";
  EXPECT_FALSE(HXL3_add_v_to_e(system, nullptr, nullptr, x->node));
}

TEST(erase_v, leaves_a_constraint_between_fixed_geometry_to_itself) {
  application app;
  auto* length = app.distance(app.fixed(app.point({0, 0, 0})), app.fixed(app.point({3, 0, 0})), 3);
  EXPECT_EQ(app.status(length), HXL3_D_BETWEEN_FIXED);
  // Asking for the value gives the distance a variable. Its number may then change, so there is
  // something to solve even between fixed points, and the status goes back to unknown until the
  // variable is erased.
  auto* value = app.value_of(length);
  EXPECT_EQ(app.status(value), HXL3_G_UNKNOWN);
  EXPECT_EQ(app.status(length), HXL3_D_UNKNOWN);
  app.erase(value);
  EXPECT_EQ(app.status(length), HXL3_D_BETWEEN_FIXED);
}

TEST(erase_g, takes_with_it_what_hangs_on_the_geometry) {
  application app;
  auto *ball = app.sphere({0, 0, 0}, 1), *point = app.point({5, 0, 0});
  auto* gap = app.distance(ball, point, 5);
  auto* size = app.radius(ball, 1);
  auto* size_number = app.value_of(size);
  app.erase(ball);
  // Erasing goes two steps deep: the ball takes its radius with it, and the radius takes the
  // variable of its value. The point at the other end of the gap survives.
  EXPECT_TRUE(ball->is_erased && gap->is_erased && size->is_erased && size_number->is_erased);
  EXPECT_FALSE(point->is_erased);
  EXPECT_EQ(HXL3_list_d_nodes(app.system(), 0, nullptr, nullptr), 0);
}

TEST(erase_g, frees_the_members_of_a_set_and_what_lies_between_them) {
  application app;
  auto *a = app.point({0, 0, 0}), *b = app.point({1, 0, 0});
  auto* length = app.distance(a, b, 1);
  auto* body = app.fixed(app.set({a, b}));
  // Both points are fixed through their set, yet the status names the set: that reason comes
  // before being fixed.
  EXPECT_EQ(app.status(length), HXL3_D_BETWEEN_SET_MEMBERS);
  EXPECT_EQ(a->status, HXL3_G_FIXED);
  app.erase(body);
  EXPECT_EQ(app.status(length), HXL3_D_UNKNOWN);
  // The points were held only through body, so nothing holds them once it is gone.
  EXPECT_EQ(a->status, HXL3_G_UNKNOWN);
}

TEST(erase_g, leaves_an_angle_that_turned_about_the_geometry) {
  application app;
  auto *a = app.fixed(app.line({0, 0, 0}, {1, 0, 0})), *b = app.fixed(app.line({0, 0, 0}, {0, 1, 0}));
  auto* axis = app.line({0, 0, 0}, {0, 0, 1});
  auto* angle = app.angle(a, b, 1)->about(axis);
  app.system();
  app.erase(axis);
  EXPECT_FALSE(angle->is_erased);
  HXL3_variable_g_node* value = app.node(app.value_of(angle));  // measured without the axis
  // The dimension asks for 1, but nothing has been evaluated and the lines are fixed at right
  // angles, so the enquiry gives the measured pi / 2.
  EXPECT_NEAR(HXL3_enquire_value(app.system(), value), std::numbers::pi / 2, 1e-12);
}

TEST(fix, toggles_and_is_told_at_once) {
  application app;
  auto* ball = app.sphere({0, 0, 0}, 2);
  auto* size = app.radius(ball, 2);
  // The same call fixes and frees, so calling it twice leaves the ball as it was. The status kept
  // by ball is read before app.status asks for anything, which shows that the news arrived during
  // the call.
  HXL3_fix(app.system(), app.node(ball));
  EXPECT_EQ(ball->status, HXL3_G_FIXED);
  EXPECT_EQ(app.status(ball), HXL3_G_FIXED);
  EXPECT_EQ(app.status(size), HXL3_D_BETWEEN_FIXED);
  HXL3_fix(app.system(), app.node(ball));
  EXPECT_EQ(ball->status, HXL3_G_UNKNOWN);
  EXPECT_EQ(app.status(size), HXL3_D_UNKNOWN);
}

TEST(move_to_set, puts_geometry_where_it_is_asked_to) {
  application app;
  auto *a = app.point({0, 0, 0}), *b = app.point({1, 0, 0});
  auto *first = app.set({a}), *second = app.set({});
  HXL3_dimension_system* system = app.system();
  const auto set_of = [&](geometry* member) {
    // Starts as null, so that a member of no set gives null whether or not the call writes to it.
    HXL3_g_node* set = nullptr;
    HXL3_get_s_of_g(system, member->node, &set, nullptr);
    return set;
  };
  EXPECT_EQ(set_of(a), first->node);
  EXPECT_TRUE(HXL3_move_to_set(system, a->node, second->node));
  EXPECT_TRUE(HXL3_move_to_set(system, a->node, second->node)) << "it is there already";
  EXPECT_EQ(set_of(a), second->node);
  // A null set takes the geometry out of the one it is in, whereas a null geometry is refused
  // below.
  EXPECT_TRUE(HXL3_move_to_set(system, a->node, nullptr));
  EXPECT_EQ(set_of(a), nullptr);
  EXPECT_FALSE(HXL3_move_to_set(system, second->node, first->node)) << "a set in a set";
  EXPECT_FALSE(HXL3_move_to_set(system, a->node, b->node)) << "into a point";
  EXPECT_FALSE(HXL3_move_to_set(system, nullptr, first->node));
}

// Others go back to where they were before the evaluation.
TEST(move_to_set, keeps_who_joins_in_place_there_when_an_evaluation_is_undone) {
  for (const bool is_new : {false, true}) {
    application app;
    geometry *const wall = app.fixed(app.point({-50, 0, 0})), *const hook = app.point({100, 0, 0});
    geometry *const lamp = app.set({hook, app.line({0, 100, 0}, {0, 0, 1})}), *bulb = app.point({5, 0, 0});
    // The hook is 150 from the wall and should be 100, the bulb is 55 away and should be 70. Both
    // have to move, so undoing has an effect on each.
    app.distance(wall, hook, 100);
    app.distance(wall, bulb, 70);
    app.evaluate();
    // A point added after the evaluation has no earlier place to return to, but it still has to
    // travel with the lamp.
    if (is_new) bulb = app.point({1, 2, 3});
    app.system();
    app.move_to_set(bulb, lamp);
    const double apart = length(bulb->at - hook->at);
    app.undo();
    // The lamp goes back and has to carry the bulb along. Returning to their own old places, hook
    // at 100 and bulb at 5, would leave them 95 apart instead.
    EXPECT_NEAR(length(bulb->at - hook->at), apart, 1e-9) << is_new;
  }
}

TEST(p3_mode, holds_all_geometry_that_is_in_no_set) {
  application app;
  auto *loose = app.point({0, 0, 0}), *member = app.point({1, 0, 0});
  app.set({member});
  HXL3_set_p3_mode(app.system(), true);
  // The mode is set, not toggled: asking for it twice must not free anything.
  HXL3_set_p3_mode(app.system(), true);
  EXPECT_EQ(loose->status, HXL3_G_FIXED);
  EXPECT_EQ(member->status, HXL3_G_UNKNOWN);
  auto* late = app.point({2, 0, 0});
  // Geometry added while the mode is on is held too, and so is the spline that comes after an
  // evaluation.
  EXPECT_EQ(app.status(late), HXL3_G_FIXED);
  app.evaluate();
  auto* wire = app.spline({.points = {{}, {1, 0, 0}, {1, 1, 0}, {2, 1, 0}}});
  EXPECT_EQ(app.status(wire), HXL3_G_FIXED);
  // loose, member, the set of member, late and wire.
  EXPECT_EQ(HXL3_list_g_nodes(app.system(), 0, nullptr, nullptr), 5) << "without the set that holds them";
  HXL3_set_p3_mode(app.system(), false);
  EXPECT_EQ(loose->status, HXL3_G_UNKNOWN);
  EXPECT_EQ(HXL3_list_g_nodes(app.system(), 0, nullptr, nullptr), 5);
}

TEST(resolution, falls_back_when_it_is_unusable) {
  application app(1e-6, 500);
  double linear = 0, size = 0;
  HXL3_get_resolution(app.system(), &linear, &size);
  EXPECT_EQ(linear, 1e-6);
  EXPECT_EQ(size, 500);
  // NaN compares false with everything, so a test for zero or less would let it through. An
  // unusable resolution doesn't spoil the call: the size given with it still takes effect.
  for (const double unusable : {0.0, -1.0, 1e20, std::numeric_limits<double>::quiet_NaN()}) {
    HXL3_set_resolution(app.system(), unusable, 1000);
    HXL3_get_resolution(app.system(), &linear, &size);
    EXPECT_EQ(linear, 1e-8);
    EXPECT_EQ(size, 1000);
  }
}

// Two points at the same place of a curve. Nothing is left to solve when none of the three can move against
// the others.
TEST(equal_parameters, lie_between_three_geometries) {
  application app;
  geometry *curve = app.curve(parabola), *p = app.point({0, 0, 0}), *q = app.point({1, 1, 0});
  const auto place_of = [&](geometry* point, double t) {
    // Puts the point on the curve at t and returns the variable for that parameter. The parabola
    // passes through p at 0 and through q at 1, so the points start where they are asked to be,
    // but with unequal parameters.
    return app.parameter_of(app.coincident(point, curve)->to_parameter(curve, t), curve);
  };
  auto* equal = app.equal_parameter(place_of(p, 0), place_of(q, 1));
  for (geometry* held : {curve, p, q}) {
    // Checked before each one is fixed, so it sees none, one and two of them held. Only the third
    // may change the status.
    EXPECT_EQ(app.status(equal), HXL3_D_UNKNOWN);
    app.fixed(held);
  }
  EXPECT_EQ(app.status(equal), HXL3_D_BETWEEN_FIXED);
  for (geometry* held : {q, p, curve}) app.free(held);
  EXPECT_EQ(app.status(equal), HXL3_D_UNKNOWN);

  geometry* body = app.set({});
  // The same for a shared set: two members out of three are not enough.
  for (geometry* member : {curve, p, q}) {
    EXPECT_EQ(app.status(equal), HXL3_D_UNKNOWN);
    app.move_to_set(member, body);
  }
  EXPECT_EQ(app.status(equal), HXL3_D_BETWEEN_SET_MEMBERS);
}

// What was found to contradict each other may end before anything is evaluated again.
TEST(erased_constraint, takes_part_in_no_drag) {
  application app;
  geometry *const wall = app.fixed(app.point({0, 0, 0})), *const lamp = app.point({3, 0, 0});
  geometry* const hook = app.point({6, 0, 0});
  auto* const wrong = app.distance(wall, lamp, 4);
  // The lamp can't be both 4 and 9 from the wall, so the evaluation meets a contradiction.
  app.distance(wall, lamp, 9);
  app.distance(lamp, hook, 3);
  app.evaluate();
  app.erase(wrong);
  // No evaluation comes between the erasure and the drag. The lengths 9 and 3 that are left can be
  // met together, so the drag fails only if the erased 4 still counts.
  app.drag({hook}, motion::translation({1, 0, 0}));
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
