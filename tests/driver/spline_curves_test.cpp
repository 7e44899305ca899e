/*
 * Tests splines from their bare description up to their part in a solved model. The first tests
 * compare the library's evaluator with the application's own curve, with finite differences and
 * with the points to run through. The next ones spoil or update the data and check which status
 * comes back, and that a refused change leaves the curve as it was. The rest build a model in an
 * application, evaluate or drag it, and check that constraints hold and that curve and points
 * still agree. Rigid curves are expected to move as a whole, flexible ones to be regenerated from
 * changed points.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <utility>

#include "application/application.h"

namespace {

using in_memory::geometry, in_memory::spline;

// Returns just the derivative asked for, though the evaluator also writes the point and all lower
// derivatives. At a knot, side chooses which of the two adjoining pieces answers.
vec evaluate(application& app, geometry* curve, double t, int derivative = 0,
             HXL3_discontinuity_side side = HXL3_DS_UPPER) {
  std::vector<double> values(3 * (derivative + 1));
  EXPECT_EQ(HXL3_spline_evaluator(app.system(), curve->node, t, derivative, side, values.data()), HXL3_BS_OK);
  // Each derivative takes three numbers: for the second one the buffer holds nine, and the answer
  // starts at index 6.
  const double* last = &values[3 * derivative];
  return {last[0], last[1], last[2]};
}

// --- The curve itself ---

TEST(spline_curve, is_the_one_that_its_control_points_describe) {
  const vec a{0, 0, 0}, b{1, 3, 0}, c{4, 4, 2}, d{6, 1, 1}, e{5, -2, 0};
  // The outer points lie on the unit circle at 120 and 60 degrees, 30 to either side of the
  // middle, so cos(30°) is the weight for the short arc. Negated, it gives the other 300 degrees.
  // The denominator stays positive: halfway it is 0.25 - 0.5 * 0.866 + 0.25 = 0.067.
  const double weight = std::cos(std::numbers::pi / 6);
  // Besides plain curves there are a control point repeated three times, knots that nearly or
  // wholly coincide, uneven weights, and a periodic curve whose last three points repeat its first
  // three.
  const spline splines[] = {
      {.degree = 2, .points = {a, b, c}},
      {.points = {a, b, c, d, e}},
      {.degree = 5, .points = {a, b, c, d, e, a, b}},
      {.points = {a, b, b, b, c, d}},
      {.points = {a, b, c, d, e, a, b}, .knots = {0, 1e-6, 1, 1, 1.5, 900, 900, 901, 902, 902, 1e4}},
      {.degree = 2, .points = {a, b, c, d, e}, .weights = {1, 5, 0.1, 2, 1}},
      // Most of a circle.
      {.degree = 2,
       .points = {{-0.5, weight, 0}, {0, 1 / weight, 0}, {0.5, weight, 0}},
       .weights = {1, -weight, 1}},
      {.points = {a, b, c, d, e, a, b, c},
       .knots = {-3, -2, -1, 0, 1, 2, 3, 4, 5, 6, 7, 8},
       .is_periodic = true},
  };
  for (const spline& description : splines) {
    application app;
    geometry* curve = app.spline(description);
    // Called before curve->node is read. Within one call the order of arguments is unspecified, so
    // evaluate can't count on its own app.system() coming first.
    app.system();
    const auto [low, high, is_periodic, corners] = curve->u;
    for (int i = 0; i <= 50; ++i) {
      const double t = low + (high - low) * i / 50, step = 1e-4 * (high - low);
      EXPECT_LT(length(evaluate(app, curve, t) - curve->evaluate(t).point), 1e-12);
      // Leaves i = 2, 7, ... 47, which are 4%, 14%, ... 94% of the way. The step of 0.01% to
      // either side then stays within the range and doesn't cross a knot, where a difference would
      // mix two pieces.
      if (i % 5 != 2) continue;  // between the knots
      for (int k = 1; k <= 2; ++k) {
        // A central difference of the derivative one order lower, to compare with derivative k.
        // The tolerance grows with the derivative because close knots make it large.
        const vec change = evaluate(app, curve, t + step, k - 1) - evaluate(app, curve, t - step, k - 1);
        const vec derivative = evaluate(app, curve, t, k);
        EXPECT_LT(length(derivative - (0.5 / step) * change), 1e-4 * (1 + length(derivative))) << t;
      }
    }
    if (!is_periodic) continue;
    // Parameters beyond the end must wrap round. With knots 3 and 8 as its bounds the range is 0
    // to 5, so 5.3 gives the same point as 0.3.
    EXPECT_LT(length(evaluate(app, curve, high + 0.3) - evaluate(app, curve, low + 0.3)), 1e-12);
    EXPECT_LT(length(evaluate(app, curve, high) - evaluate(app, curve, high, 0, HXL3_DS_LOWER)), 1e-12);
  }
}

TEST(spline_curve, runs_through_the_points_that_it_interpolates) {
  // One point comes twice in a row, so the curve has to return to it at a different parameter. The
  // count of seven is odd, as periodic curves of degree 2 and 4 need.
  const std::vector<vec> points{{0, 0, 0}, {1, 3, 0}, {4, 4, 2}, {4, 4, 2}, {6, 1, 1}, {5, -2, 0}, {9, 9, 9}};
  // The gaps in uneven run from 0.001 to 493, which puts the interpolation under numerical strain.
  const std::vector<double> even{0, 1, 2, 3, 4, 5, 6}, uneven{-1, -0.999, 0, 7, 7.01, 500, 501};
  for (const int degree : {2, 3, 4, 5})
    for (const bool is_periodic : {false, true})
      for (std::vector<double> parameters : {even, uneven}) {
        // A closed curve needs one more parameter, at which it is back at its first point: seven
        // points take eight. The loop variable is a copy, so the next round starts from seven
        // again.
        if (is_periodic) parameters.push_back(parameters.back() + 1);
        application app;
        geometry* curve = app.spline(
            {.degree = degree, .points = points, .parameters = parameters, .is_periodic = is_periodic});
        app.system();
        // Stops the test here, as the evaluations below need a node.
        ASSERT_TRUE(curve->node);
        for (std::size_t i = 0; i < points.size(); ++i)
          EXPECT_LT(length(evaluate(app, curve, parameters[i]) - points[i]), 1e-9);
      }
}

TEST(spline_curve, tells_where_it_is_less_smooth) {
  application app;
  // A cubic loses one order of smoothness for each time a knot is repeated. At the single knot 1
  // its second derivative is still continuous; at the double knot 2 only the first is. Asking for
  // continuity 2 must therefore report the place 2 alone.
  geometry* curve =
      app.spline({.points = {{}, {1, 0, 0}, {1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {3, 2, 0}, {3, 3, 0}},
                  .knots = {0, 0, 0, 0, 1, 2, 2, 3, 3, 3, 3}});
  app.system();
  int count = 0;
  double values[4] = {};
  EXPECT_EQ(HXL3_spline_discontinuities(app.system(), curve->node, 2, &count, values), HXL3_BS_OK);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(values[0], 2);
  // The second derivative really jumps there, which only asking from both sides can show.
  const vec below = evaluate(app, curve, 2, 2, HXL3_DS_LOWER), above = evaluate(app, curve, 2, 2);
  EXPECT_GT(length(above - below), 0.1);
  // For a cubic, 0 and 3 are both outside the orders that can be asked for.
  for (const int continuity : {0, 3})
    EXPECT_EQ(HXL3_spline_discontinuities(app.system(), curve->node, continuity, &count, values),
              HXL3_BS_BAD_DATA);
}

// --- Its data ---

// A sound description that each test changes.
struct described : HXL3_bs_data {
  std::vector<double> places{0, 0, 0, 1, 2, 0, 3, 2, 0, 4, 0, 0, 5, 1, 0};
  // Five points of degree 3 need 5 + 3 + 1 = 9 knots. Four equal ones at either end make the curve
  // start and end on its outer control points.
  std::vector<double> numbers{0, 0, 0, 0, 1, 2, 2, 2, 2};
  std::vector<double> ones{1, 1, 1, 1, 1};
  std::vector<HXL3_g_node*> nodes;

  explicit described(bool is_interpolated = false) {
    mask = HXL3_BS_RIGIDITY | HXL3_BS_PERIODICITY | HXL3_BS_DEGREE | HXL3_BS_N_POINTS;
    mask |= is_interpolated ? HXL3_BS_INTERP_VECTORS | HXL3_BS_INTERP_PARAMETERS
                            : HXL3_BS_CP_VECTORS | HXL3_BS_RATIONALITY | HXL3_BS_KNOT_VECTOR;
    degree = 3;
    n_points = 5;
    // Has to come before the pointers are taken, since an assignment may move a vector's storage.
    if (is_interpolated) numbers = {0, 1, 2, 3, 4};
    cp_vectors = interp_vectors = places.data();
    cp_weights = ones.data();
    interp_parameters = knot_vector = numbers.data();
  }
  // A copy would still point into the vectors of the original.
  described(const described&) = delete;
};

TEST(spline_data, that_make_no_curve_are_refused) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  const auto be_rational = [](described& d) {
    d.mask |= HXL3_BS_CP_WEIGHTS;
    d.rationality = HXL3_BS_RATIONAL;
  };
  // Each entry spoils one thing in an otherwise good description. Three points are too few for
  // degree 3, the largest int overflows once degree + 1 is added for the knots, 3 before 2 is a
  // falling knot, and an inner knot repeated four times tears a cubic apart. New knots keep the
  // count of nine, so they fit the storage that knot_vector points to.
  const std::function<void(described&)> faults[] = {
      [](described& d) { d.mask &= ~HXL3_BS_DEGREE; },
      [](described& d) { d.mask |= HXL3_BS_INTERP_VECTORS; },
      [](described& d) { d.mask &= ~HXL3_BS_CP_VECTORS; },
      [](described& d) { d.mask |= HXL3_BS_INTERP_PARAMETERS; },
      [](described& d) { d.cp_vectors = nullptr; },
      [](described& d) { d.degree = 1; },
      [](described& d) { d.n_points = 3; },
      [](described& d) { d.n_points = -5; },
      [](described& d) { d.n_points = std::numeric_limits<int>::max(); },
      [](described& d) { d.periodicity = HXL3_BS_PERIODIC; },
      [](described& d) { d.numbers[4] = 3; },
      [](described& d) { d.numbers = {0, 0, 0, 1, 1, 1, 1, 2, 2}; },
      [](described& d) { d.numbers.assign(9, 0); },
      [&](described& d) { d.numbers[8] = nan; },
      [&](described& d) { d.places[7] = nan; },
      [&](described& d) {
        be_rational(d);
        d.ones[2] = 0;
      },
      [&](described& d) {
        be_rational(d);
        d.cp_weights = nullptr;
      },
      [](described& d) { d.rationality = HXL3_BS_RATIONAL; },
  };
  geometry curve;
  application app;
  const auto add = [&](const described& data) {
    // Starts with a status that none of the calls should give, so a status that was never written
    // is noticed.
    HXL3_bs_status status = HXL3_BS_NOT_A_SPLINE;
    const HXL3_g_node* node = HXL3_add_spline_g(app.system(), &curve, &data, &status);
    EXPECT_EQ(node != nullptr, status == HXL3_BS_OK);
    return status;
  };
  // The unspoiled data must pass, or the refusals below would prove nothing.
  EXPECT_EQ(add(described()), HXL3_BS_OK);
  int number = 0;
  for (const auto& spoil : faults) {
    described data;
    spoil(data);
    EXPECT_EQ(add(data), HXL3_BS_BAD_DATA) << "fault " << number;
    ++number;
  }

  EXPECT_EQ(add(described(true)), HXL3_BS_OK);
  described unordered(true);
  // The parameters become 0, 2, 1, 3, 4 and no longer rise.
  std::swap(unordered.numbers[1], unordered.numbers[2]);
  EXPECT_EQ(add(unordered), HXL3_BS_BAD_DATA);
  described ring(true);  // of even degree through an even number of points there is none
  ring.periodicity = HXL3_BS_PERIODIC;
  ring.degree = 2;
  // Four points of a ring need five parameters, which numbers already has, so only the parity is
  // at fault.
  ring.n_points = 4;
  EXPECT_EQ(add(ring), HXL3_BS_BAD_DATA);

  auto* line = app.line({}, {1, 0, 0});
  described from_nodes;
  // Clears the bit for vectors and sets the one for nodes, leaving a single source of control
  // points. The nodes belong to a line, and a line can't stand for a point.
  from_nodes.mask ^= HXL3_BS_CP_VECTORS | HXL3_BS_CP_G_NODES;
  from_nodes.nodes.assign(5, app.node(line));
  from_nodes.cp_g_nodes = from_nodes.nodes.data();
  EXPECT_EQ(add(from_nodes), HXL3_BS_BAD_DATA);
  // A node of another kind gets its own status; a null node counts as bad data.
  EXPECT_EQ(HXL3_update_spline(app.system(), line->node, &from_nodes), HXL3_BS_NOT_A_SPLINE);
  EXPECT_EQ(HXL3_update_spline(app.system(), nullptr, &from_nodes), HXL3_BS_BAD_DATA);
}

TEST(spline_data, of_an_update_go_with_what_was_there) {
  const std::vector<vec> points{{0, 0, 0}, {1, 3, 0}, {4, 4, 2}, {6, 1, 1}, {5, -2, 0}};
  application app;
  geometry* curve = app.spline({.points = points, .parameters = {0, 1, 2, 3, 4}});
  app.system();
  // Taken between two parameters, because at 0, 1, 2, 3 and 4 any degree has to give the same
  // points.
  const vec between = evaluate(app, curve, 1.5);

  HXL3_bs_data data;
  // Only the degree is marked, so points and parameters stay as they were. Five points are just
  // enough for degree 4, and the curve still runs through them while its course between them
  // changes.
  data.mask = HXL3_BS_DEGREE;
  data.degree = 4;
  EXPECT_EQ(HXL3_update_spline(app.system(), curve->node, &data), HXL3_BS_OK);
  EXPECT_GT(length(evaluate(app, curve, 1.5) - between), 1e-3);
  for (int i = 0; i < 5; ++i) EXPECT_LT(length(evaluate(app, curve, i) - points[i]), 1e-12);

  data.degree = 5;  // for that there are too few
  EXPECT_EQ(HXL3_update_spline(app.system(), curve->node, &data), HXL3_BS_BAD_DATA);
  // Replaces the mask, so the degree of 5 above no longer counts.
  data.mask = HXL3_BS_KNOT_VECTOR;  // its knots follow from its parameters
  EXPECT_EQ(HXL3_update_spline(app.system(), curve->node, &data), HXL3_BS_BAD_DATA);
  // Neither refusal may leave a half-changed curve behind.
  for (int i = 0; i < 5; ++i) EXPECT_LT(length(evaluate(app, curve, i) - points[i]), 1e-12);
}

TEST(spline_data, are_refused_when_a_point_is_nowhere) {
  application app;
  std::vector<geometry*> points;
  for (int i = 0; i < 4; ++i) points.push_back(app.point({1.0 * i, 1.0 * (i % 2), 0}));
  geometry* curve = app.spline({.nodes = points, .parameters = {0, 1, 2, 3}});
  app.system();
  // The point is spoiled after the curve was made. An update of nothing but the rigidity still has
  // to look at the positions of the nodes, and refuse.
  points[1]->at.y = std::numeric_limits<double>::quiet_NaN();
  HXL3_bs_data data;
  data.mask = HXL3_BS_RIGIDITY;
  data.rigidity = HXL3_BS_RIGID;
  EXPECT_EQ(HXL3_update_spline(app.system(), curve->node, &data), HXL3_BS_BAD_DATA);
}

TEST(spline_data, are_moved_by_any_matrix_that_keeps_the_curve_in_one_piece) {
  application app;
  geometry* curve = app.spline({.points = {{1, 0, 0}, {1, 3, 0}, {4, 4, 2}, {6, 1, 1}}});
  app.system();
  const vec before = evaluate(app, curve, 0.4);
  // The last row gives the weight w = 0.1x + 1 by which the other rows are divided. The control
  // points have x from 1 to 6, so w runs from 1.1 to 1.6 and never reaches zero.
  const double view[4][4] = {{2, 0, 0, 1}, {0, 1, 1, 0}, {0, 0, 1, 5}, {0.1, 0, 0, 1}};
  EXPECT_EQ(HXL3_transform_spline(app.system(), curve->node, view), HXL3_BS_OK);
  const double w = 0.1 * before.x + 1;
  const vec expected = (1 / w) * vec{2 * before.x + 1, before.y + before.z, before.z + 5};
  EXPECT_LT(length(evaluate(app, curve, 0.4) - expected), 1e-12);

  const vec now = evaluate(app, curve, 0.4);
  // Here w = 2 - x, applied to the curve as already moved. Its first control point is now at x = 3
  // / 1.1 = 2.73, which makes w = -0.73, and the others are farther out still.
  const double behind[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {-1, 0, 0, 2}};
  EXPECT_EQ(HXL3_transform_spline(app.system(), curve->node, behind), HXL3_BS_BAD_DATA);
  // Compared exactly: a refused matrix must not touch the curve at all.
  EXPECT_EQ(evaluate(app, curve, 0.4), now);
}

// --- In a model ---

const std::vector<vec> arch{{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}};

// Two fixed points off the curve force it to move. As it is rigid, the application is told of one
// move and of no new shape, and both sides must then agree on where the curve is.
TEST(spline_curve, moves_as_a_whole_when_it_is_rigid) {
  application app;
  geometry* curve = app.spline({.points = arch});
  for (const vec& at : {vec{1, 1, 1}, vec{3, 1, 1.1}}) app.coincident(app.fixed(app.point(at)), curve);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(curve->n_moves, 1);
  EXPECT_EQ(curve->n_regenerations, 0);
  EXPECT_LT(length(evaluate(app, curve, 0.3) - curve->evaluate(0.3).point), 1e-12);
  app.undo();
  EXPECT_LT(length(evaluate(app, curve, 0) - arch.front()), 1e-12);
}

TEST(spline_curve, bends_when_it_is_flexible) {
  const std::vector<double> each{0, 1, 2, 3};
  // Covers four cases: points given as plain vectors or as nodes, each used as control points or,
  // with parameters, as points to run through.
  for (const bool has_nodes : {false, true})
    for (const std::vector<double>& parameters : {std::vector<double>(), each}) {
      application app;
      std::vector<geometry*> nodes;
      if (has_nodes)
        for (const vec& at : arch) nodes.push_back(app.point(at));
      geometry* curve = app.spline({.points = has_nodes ? std::vector<vec>() : arch,
                                    .nodes = nodes,
                                    .parameters = parameters,
                                    .is_flexible = true});
      auto* bead = app.point({2, 1, 0});
      app.coincident(bead, curve);
      // The bead is held at {2, 2, 1}, which is out of the plane of the arch, so the curve can
      // only reach it by bending.
      app.coincident(bead, app.fixed(app.point({2, 2, 1})));
      auto* rail = app.fixed(app.line({0, -1, 0}, {1, 0, 0}));
      app.tangent(rail, curve)->to_parameter(curve, 0.1);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << has_nodes << parameters.size();
      EXPECT_EQ(curve->n_moves, 0);
      EXPECT_EQ(curve->n_regenerations, 1);
      // Nodes must have moved with the curve. Without parameters they are its control points; with
      // them they are compared with the curve at their parameters.
      for (std::size_t i = 0; i < nodes.size(); ++i)
        EXPECT_LT(
            length((parameters.empty() ? curve->as_spline->points[i] : evaluate(app, curve, parameters[i])) -
                   nodes[i]->at),
            1e-9);
      const vec bent = evaluate(app, curve, 0.5);
      app.undo();
      EXPECT_EQ(curve->n_regenerations, 2);
      EXPECT_LT(length(evaluate(app, curve, 0) - arch.front()), 1e-9);
      // A second undo takes back the first one, so the bent shape returns.
      app.undo();
      EXPECT_LT(length(evaluate(app, curve, 0.5) - bent), 1e-9);
    }
}

// An equation only feels the points around its place.
// The nearer its tangent is to perpendicular, the less that turns when a control point moves along the line.
TEST(spline_curve, goes_on_from_a_line_by_the_shortest_way) {
  const vec x{1, 0, 0};
  for (const double ahead : {20.0, 0.5, 0.001}) {
    application app;
    // At its start the curve heads from the first control point to the second, the only one that
    // is free to move. The smaller ahead is, the closer that direction is to perpendicular to the
    // line.
    const std::vector<geometry*> points{app.fixed(app.point({})), app.point({ahead, 10, 0}),
                                        app.fixed(app.point({40, 12, 0})), app.fixed(app.point({50, 30, 0}))};
    app.coincident(points[1], app.fixed(app.plane({}, {0, 0, 1})));
    geometry* curve = app.spline({.nodes = points, .is_flexible = true});
    in_memory::dimension* touch = app.tangent(curve, app.fixed(app.line({}, x)))->to_parameter(curve, 0);
    // Holds the place of contact at 0, so the tangent can't be met by sliding along the curve.
    app.fixed(app.parameter_of(touch, curve));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The shortest way is straight down: {20, 10, 0} becomes {20, 0, 0}, and even 0.001 ahead is
    // kept rather than stretched.
    EXPECT_LT(length(points[1]->at - ahead * x), 1e-6);
  }
}

// Where its control points are perpendicular to the line, whether there is a solution depends on the others.
// From infinitely far away, any angle holds.
TEST(spline_curve, keeps_its_points_near_where_it_is_perpendicular_to_a_line) {
  // Both curves start straight up, perpendicular to the line that they should touch.
  for (const std::vector<vec>& drawn : {std::vector<vec>{{0, 0, 0}, {0, 5, 0}, {2, 4, 0}, {5, 6, 0}},
                                        {{0, 0, 0}, {0, 2, 0}, {1, 1, 0}, {4, 4, 0}, {6, 3, 0}, {6, 6, 0}}}) {
    application app;
    geometry* sheet = app.fixed(app.plane({}, {0, 0, 1}));
    std::vector<geometry*> points;
    for (const vec& at : drawn) app.coincident(points.emplace_back(app.point(at)), sheet);
    app.fixed(points.front());
    app.fixed(points.back());
    geometry* curve = app.spline({.nodes = points, .is_flexible = true});
    in_memory::dimension* touch =
        app.tangent(app.fixed(app.line({}, {1, 0, 0})), curve)->to_parameter(curve, 0);
    app.fixed(app.parameter_of(touch, curve));
    app.evaluate();
    // Whether the tangent was met isn't asked, only that no point has run far away in the attempt.
    for (std::size_t i = 0; i < drawn.size(); ++i) EXPECT_LT(length(points[i]->at - drawn[i]), 100) << i;
  }
}

TEST(spline_curve, bends_to_many_places_when_it_is_long) {
  for (const bool runs_through_points : {false, true}) {
    application app;
    std::vector<geometry*> nodes;
    std::vector<double> parameters;
    for (int i = 0; i < 60; ++i) {
      nodes.push_back(app.point({double(i), 3 * std::sin(0.3 * i), 0}));
      if (runs_through_points) parameters.push_back(i);
    }
    geometry* curve = app.spline({.nodes = nodes, .parameters = parameters, .is_flexible = true});
    // Runs from 1.5 to 57.5 in steps of 4, so 15 fixed points lie on the curve and 15 others are 2
    // away from it, all spread along its length.
    for (double x = 1.5; x < 59; x += 4) {
      app.coincident(app.fixed(app.point({x, 3 * std::sin(0.3 * x) + 1, 0.5})), curve);
      app.distance(app.fixed(app.point({x + 2, 3 * std::sin(0.3 * x + 0.6), 3})), curve, 2);
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << runs_through_points;
  }
}

// The points on it are fixed where they are, or follow the curve.
TEST(spline_curve, bends_as_far_as_the_points_on_it_ask) {
  application app;
  geometry* curve = app.spline({.points = arch, .is_flexible = true});
  geometry* points[] = {app.point({0.5, 0.5, 0}), app.point({3, 0.5, 0}), app.point({2, 2, 0})};
  for (geometry* point : points) app.coincident(point, curve);
  // Each round solves first and then fixes one more point where it came to rest. In the last round
  // two are fixed and the curve must still have freedom left.
  for (geometry* point : points) {
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(curve), HXL3_G_UNDER_DEFINED);
    app.fixed(point);
  }
}

TEST(spline_curve, stays_where_a_bead_can_come_to_it) {
  application app;
  std::vector<geometry*> points;
  for (const vec& at : arch) points.push_back(app.point(at));
  geometry* bead = app.point({2, 1, 0});
  app.coincident(bead, app.spline({.nodes = points, .is_flexible = true}));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (int i = 0; i < 4; ++i) EXPECT_LT(length(points[i]->at - arch[i]), 1e-9);
  // Halfway the arch is at x = 0.375 * 1 + 0.375 * 3 + 0.125 * 4 = 2 and y = 0.375 * (2 + 2) =
  // 1.5. The bead goes up to it and the control points stay.
  EXPECT_LT(length(bead->at - vec{2, 1.5, 0}), 1e-6);
}

// Both of its ends go on in a line, and nothing else is held but the sheet.
TEST(spline_curve, is_free_between_two_free_lines) {
  application app;
  geometry* sheet = app.fixed(app.plane({}, {0, 0, 1}));
  // The comma operator adds the constraint and then hands back the geometry, so that it can be
  // used in place.
  const auto on_sheet = [&](geometry* made) { return app.coincident(made, sheet), made; };
  std::vector<geometry*> control;
  for (const vec& at : {vec{5, 0, 0}, vec{0, -10, 0}, vec{-10, 0, 0}, vec{0, 5, 0}})
    control.push_back(on_sheet(app.point(at)));
  geometry* curve = app.spline({.nodes = control, .is_flexible = true});
  // Each end gets a line towards {10, 10, 0} through two free points, and the curve is tangent to
  // it.
  for (geometry* end : {control.front(), control.back()}) {
    const vec corner{10, 10, 0};
    geometry *from = on_sheet(app.point(end->at)), *to = on_sheet(app.point(corner)),
             *line = on_sheet(app.line(end->at, corner - end->at));
    app.coincident(from, end);
    app.coincident(from, line);
    app.coincident(to, line);
    app.tangent(curve, line);
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (geometry* point : control) EXPECT_EQ(app.status(point), HXL3_G_UNDER_DEFINED);
}

TEST(spline_curve, leads_what_is_dragged_along_it) {
  for (const bool is_flexible : {false, true}) {
    application app;
    geometry* curve = app.spline({.points = arch, .is_flexible = is_flexible});
    // A rigid curve would otherwise be free to go along with the hand instead of leading the bead.
    if (!is_flexible) app.fixed(curve);
    auto* bead = app.point({1, 1, 0});
    app.coincident(bead, curve)->to_parameter(curve, 0.3);
    app.evaluate();
    EXPECT_TRUE(app.drag({bead}, motion::translation({0.5, 0, 0})));
    EXPECT_TRUE(app.satisfied());
  }
}

// Its first point is its last one, too.
TEST(spline_curve, leads_a_bead_all_round_a_loop) {
  application app;
  std::vector<geometry*> corners;
  for (const vec& at : {vec{2, 0, 0}, vec{0, 2, 0}, vec{-2, 0, 0}, vec{0, -2, 0}})
    corners.push_back(app.fixed(app.point(at)));
  // The same node is listed twice, so the loop closes without being periodic.
  corners.push_back(corners[0]);
  geometry* loop = app.spline({.nodes = corners, .parameters = {0, 1, 2, 3, 4}, .is_flexible = true});
  const vec start = corners[1]->at;
  geometry* bead = app.point(start);
  app.coincident(bead, loop);
  // 24 steps of 15 degrees, starting from 90. At i = 18 the hand is at 360 degrees, where the last
  // parameter meets the first, and the bead has to get across.
  for (int i = 1; i <= 24; ++i) {
    const double angle = (6 + i) * std::numbers::pi / 12;
    const vec hand{2 * std::cos(angle), 2 * std::sin(angle), 0};
    // The motion is measured from the start, not from the previous step.
    app.drag({bead}, motion::translation(hand - start));
    // Loose, because the loop shares its four corners with the circle but isn't that circle.
    EXPECT_LT(length(bead->at - hand), 0.3) << i;
  }
}

TEST(spline_curve, goes_with_the_hand_and_keeps_its_shape) {
  for (const bool is_flexible : {false, true})
    for (const bool has_points : {false, true})
      for (const bool is_seen : {false, true}) {
        application app;
        spline description{.points = arch, .is_flexible = is_flexible};
        if (has_points) {
          // Empties the vectors while walking through them, so the description names its points
          // only once, as nodes.
          for (const vec& at : std::exchange(description.points, {}))
            description.nodes.push_back(app.point(at));
        }
        geometry* curve = app.spline(description);
        app.evaluate();
        const vec middle = evaluate(app, curve, 0.5), end = evaluate(app, curve, 0);
        // Each way is measured from the first position. The end is checked as well as the middle,
        // since a curve that bent towards the hand would pass at the middle alone.
        for (const double way : {0.0, 0.5, 1.0}) {
          const vec by{0, way, 0};
          EXPECT_TRUE(is_seen ? app.drag_to_ray(curve, middle + by, {0, 0, 1})
                              : app.drag({curve}, motion::translation(by)));
          EXPECT_LT(length(evaluate(app, curve, 0.5) - middle - by), 1e-6)
              << is_flexible << has_points << is_seen;
          EXPECT_LT(length(evaluate(app, curve, 0) - end - by), 1e-6) << is_flexible << has_points << is_seen;
        }
      }
}

TEST(spline_curve, follows_a_control_point_with_the_beads_on_it) {
  application app;
  std::vector<geometry*> points;
  for (const vec& at : arch) points.push_back(app.point(at));
  geometry* curve = app.spline({.nodes = points, .is_flexible = true});
  app.coincident(app.point({3, 2, 0}), curve);
  for (const double way : {0.5, 1.0, 1.5}) {
    EXPECT_TRUE(app.drag({points[2]}, motion::translation({0, way, 0})));
    vec middle;
    for (int i = 0; i < 4; ++i) {
      // Only the dragged point may move, and just by the motion.
      EXPECT_LT(length(points[i]->at - arch[i] - (i == 2 ? way : 0) * vec{0, 1, 0}), 1e-9) << i;
      // At 0.5 the four control points of a cubic weigh 1/8, 3/8, 3/8 and 1/8; i % 3 is zero for
      // the outer two. With way = 1.5 the middle comes to y = 0.375 * (2 + 3.5) = 2.0625.
      middle = middle + (i % 3 ? 0.375 : 0.125) * points[i]->at;
    }
    EXPECT_LT(length(evaluate(app, curve, 0.5) - middle), 1e-9);
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(spline_curve, keeps_the_points_that_it_runs_through_when_it_is_rigid) {
  application app;
  std::vector<geometry*> nodes;
  for (const vec& at : arch) nodes.push_back(app.point(at));
  geometry* curve = app.spline({.nodes = nodes, .parameters = {0, 1, 2, 3}});
  // The first point is 1 away from the fixed one and has to get to 3, which takes the curve and
  // its other points along.
  app.distance(nodes[0], app.fixed(app.point({0, 0, -1})), 3);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (int i = 0; i < 4; ++i) EXPECT_LT(length(evaluate(app, curve, i) - nodes[i]->at), 1e-9);
  int count, number;
  EXPECT_EQ(HXL3_enquire_chirality(app.system(), app.node(nodes[1]), &count, &number),
            HXL3_CHIRALITY_NOT_CHANGEABLE);

  void* found[8] = {};
  // The curve answers with its four points in the order given, and a point answers with the curve
  // that it shapes.
  EXPECT_EQ(HXL3_get_g_of_g(app.system(), curve->node, 8, nullptr, found), 4);
  EXPECT_EQ(found[0], nodes[0]);
  EXPECT_GE(HXL3_get_g_of_g(app.system(), nodes[1]->node, 8, nullptr, found), 1);
  EXPECT_EQ(found[0], curve);
  app.erase(nodes[2]);
  EXPECT_TRUE(curve->is_erased) << "it can't be without its points";
}

TEST(spline_curve, stays_on_its_points_when_a_constraint_is_added) {
  for (const bool is_on_curve : {true, false}) {
    application app;
    std::vector<geometry*> nodes;
    for (const vec& at : arch) nodes.push_back(app.point(at));
    geometry *curve = app.spline({.nodes = nodes, .parameters = {0, 1, 2, 3}}), *peg = app.point({3, 5, 1});
    app.evaluate();
    // Added to a model that is already solved. Whether the peg holds the curve or one of its
    // points, both must move together.
    app.coincident(app.fixed(peg), is_on_curve ? curve : nodes[1]);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    for (int i = 0; i < 4; ++i) EXPECT_LT(length(evaluate(app, curve, i) - nodes[i]->at), 1e-6);
  }
}

TEST(flexible_spline, keeps_its_distance_while_what_shapes_it_moves) {
  for (const double y : {-3.0, -1.0, 4.0})
    for (const bool has_points : {false, true}) {
      application app;
      std::vector<geometry*> shaping;
      spline description{.degree = 2, .points = {{0, 0, 0}, {2, 2, 0}, {4, 0, 0}, {6, 2, 0}, {8, 0, 0}}};
      if (has_points) {
        // As nodes, the control points can be held by other geometry, too.
        for (const vec& each : std::exchange(description.points, {})) shaping.push_back(app.point(each));
        description.nodes = shaping;
        geometry* hung = app.point({2, 5, 0});
        app.set({shaping[1], hung});
        // hung starts 4 below the fixed point and must come to 3. Control point 1 is in a set with
        // it, so the curve changes shape while its distance is being solved.
        app.distance(hung, app.fixed(app.point({2, 9, 0})), 3);
      }
      description.is_flexible = true;
      geometry* point = app.point({3, y, 1});
      app.distance(app.spline(description), point, 3);
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      for (const double part : {0.5, 1.0}) {
        // The whole motion takes the point from z = 1 to 0, into the plane in which the curve was
        // drawn.
        app.drag({point}, motion::translation(part * vec{1, 1.5, -1}));
        EXPECT_TRUE(app.satisfied()) << y << ' ' << has_points << ' ' << part;
      }
    }
}

TEST(flexible_spline, leaves_with_its_points) {
  application app;
  geometry* curve = app.spline({.points = {{0, 0, 0}, {2, 1, 0}, {4, 0, 0}, {6, 1, 0}}, .is_flexible = true});
  app.value_of(app.distance(curve, app.point({3, 5, 0}), 3));
  app.evaluate();
  // The distance and its value still refer to the curve when it goes. The evaluation after that
  // has to manage without them and solve the new distance, from 1 to 2.
  app.erase(curve);
  app.distance(app.point({1, 2, 3}), app.point({2, 2, 3}), 2);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
