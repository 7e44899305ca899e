// Problems that everybody knows, none of which can be solved one geometry after the other. Each is built
// where its constraints hold, and then disturbed.

#include <gtest/gtest.h>

#include <array>
#include <numbers>
#include <random>

#include "place/joint_search.h"
#include "support/application_graph.h"
#include "support/random_values.h"

namespace {

using std::numbers::pi;

// Gathers bodies, joints and dimensions in one graph and solves them together in expect_solved.
// Only what was made through body() is displaced there; other geometry starts where it was drawn.
class problem : public application_graph {
 public:
  // A rigid body, made of the geometry that its joints need.
  HXL3_set_g_node& body(std::initializer_list<HXL3_g_node*> parts) {
    bodies.push_back(&rigid_set(parts));
    return *bodies.back();
  }

  // Two bodies turn about a common axis.
  struct hinge {
    HXL3_g_node* centre;
    HXL3_g_node* axis;
  };
  hinge hinge_at(const HXL3_ray_3d& axis) { return {&point(axis.point), &line(axis)}; }
  // The points fall together and the lines stay parallel, which takes three shifts and two tilts.
  // Only the turn about the axis is left, so a hinge costs a body five of its six freedoms.
  void join(const hinge& a, const hinge& b) {
    dimension(HXL3_CONCENTRIC, *a.centre, *b.centre);
    dimension(HXL3_PARALLEL, *a.axis, *b.axis);
  }

  // Moves the bodies off, searches for a place for all of them at once, and then asks each
  // dimension as well, not only the search, whether it is satisfied.
  void expect_solved(double disturbance) {
    // The dimensions are read and reset before anything moves, so they start from the drawing and
    // not from the disturbed places.
    for (HXL3_d_node& d : lists.d_nodes) {
      d.update_from_application();
      d.reset();
    }
    // A fixed body stays put and holds the rest in space.
    for (HXL3_set_g_node* each : bodies)
      if (!each->is_fixed()) {
        each->geometry->apply_current(small_motion(each->centroid(), disturbance));
        each->rebase_free_members();
      }
    // A node counts as an unknown only if it is its own free body. One that belongs to another is
    // placed through that one, and would otherwise be searched for twice.
    HXL3_linked_bodies all;
    for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
      if (HXL3_free_body_of(node) == &node) all.bodies.push_back(node.as_any_g_node());
    for (HXL3_d_node& d : lists.d_nodes) all.constraints.push_back(&d);
    EXPECT_TRUE(HXL3_search_joint_place({.linked = all, .effort = HXL3_effort::descent}));
    for (HXL3_d_node& d : lists.d_nodes) EXPECT_TRUE(d.is_satisfied()) << d.dimension_type();
  }

  std::vector<HXL3_set_g_node*> bodies;

 private:
  HXL3_transform_3d small_motion(const HXL3_vec_3d& centre, double size) {
    // A turn of size radians about the centre and a shift of length size. With 0.1, a point 3 from
    // the centre moves by at most 0.1 * 3 + 0.1 = 0.4.
    HXL3_transform_3d motion =
        HXL3_transform_3d::rotation_about(centre, random.direction(), std::sin(size), std::cos(size));
    motion.translation += size * random.direction();
    return motion;
  }

  random_values random;
};

// A chain of bars whose hinges are given, closed in itself. The first bar is fixed.
void expect_loop_solved(const std::vector<HXL3_ray_3d>& axes) {
  problem p;
  // Each axis is drawn twice, as the end of one bar and the begin of the next, because both bars
  // need a hinge of their own. With four axes, bar 3 runs from axis 3 back to axis 0.
  std::vector<problem::hinge> begins, ends;
  const std::size_t n = axes.size();
  for (std::size_t i = 0; i < n; ++i) {
    begins.push_back(p.hinge_at(axes[i]));
    ends.push_back(p.hinge_at(axes[(i + 1) % n]));
    HXL3_set_g_node& bar = p.body({begins[i].centre, begins[i].axis, ends[i].centre, ends[i].axis});
    if (i == 0) bar.toggle_fixed();
  }
  // Both hinges of a joint come from the same axis, so the joints hold until expect_solved
  // disturbs the bars.
  for (std::size_t i = 0; i < n; ++i) p.join(ends[i], begins[(i + 1) % n]);
  p.expect_solved(0.1);
}

// All hinges are upright, so some of their equations repeat others: three free bars have 18
// freedoms and four hinges take 20, yet the linkage of four bars can still turn.
TEST(known_problems, linkages_in_a_plane) {
  const auto upright = [](double x, double y) { return HXL3_ray_3d({x, y, 0}, {0, 0, 1}); };
  expect_loop_solved({upright(0, 0), upright(5, 0), upright(6, 3), upright(1, 2)});
  expect_loop_solved(
      {upright(0, 0), upright(4, -1), upright(7, 1), upright(6, 4), upright(2, 5), upright(-1, 3)});
}

// Five free bars have 30 freedoms and six hinges take five each, also 30. No two of the axes are
// parallel.
TEST(known_problems, a_chain_of_six_hinges) {
  expect_loop_solved({{{0, 0, 0}, {0.1, 0.2, 1}},
                      {{4, 0, 1}, {1, 0.3, 0}},
                      {{6, 3, 0}, {0, 1, 0.4}},
                      {{5, 6, 2}, {0.5, 0.5, 1}},
                      {{1, 7, 1}, {1, -1, 0}},
                      {{-2, 4, 0}, {0.2, 1, 1}}});
}

// Four hinges in space that can turn only because the lengths and the twists of the bars match.
TEST(known_problems, the_loop_of_bennett) {
  // The bars match when length / sin(twist) is the same for both kinds: 3 / sin(0.6) = 5.313, so
  // length2 is 5.313 * sin(1.1) = 4.735.
  const double twist1 = 0.6, twist2 = 1.1, length1 = 3.0,
               length2 = length1 * std::sin(twist2) / std::sin(twist1);
  const double turn1 = 1.0;
  // In a closed loop the second turn follows from the first: for 1.0 it is 2 * atan(0.7513 /
  // 0.2474 / 0.5463) = 2.786.
  const double turn2 = 2.0 * std::atan(std::sin(0.5 * (twist2 + twist1)) / std::sin(0.5 * (twist2 - twist1)) /
                                       std::tan(0.5 * turn1));
  std::vector<HXL3_ray_3d> axes;
  HXL3_transform_3d place;
  for (int i = 0; i < 4; ++i) {
    // The axis is taken before the step along the bar, so the first one goes through the origin
    // and the fourth step has to lead back to it.
    axes.push_back({place.apply_to_point({}), place.apply_to_direction(HXL3_dir_3d::z_axis())});
    // Opposite bars are alike, and opposite turns differ in sign: 1.0, 2.786, -1.0, -2.786.
    const double turn = (i % 2 == 0 ? turn1 : turn2) * (i < 2 ? 1.0 : -1.0),
                 twist = i % 2 == 0 ? twist1 : twist2, length = i % 2 == 0 ? length1 : length2;
    place = place *
            HXL3_transform_3d::rotation_about({}, HXL3_dir_3d::z_axis(), -std::sin(turn), std::cos(turn)) *
            HXL3_transform_3d::translation_by({length, 0, 0}) *
            HXL3_transform_3d::rotation_about({}, HXL3_dir_3d::x_axis(), -std::sin(twist), std::cos(twist));
  }
  // The last bar is drawn back to the first axis whatever its length comes to, so a wrong figure
  // above would quietly make this another problem. The position is compared here, not the
  // direction.
  ASSERT_LT(distance(place.apply_to_point({}), {}), 1e-12) << "it isn't closed";
  expect_loop_solved(axes);
}

// Six legs of given lengths carry a platform.
TEST(known_problems, the_platform_of_stewart) {
  problem p;
  std::vector<HXL3_g_node*> feet, heads;
  for (int i = 0; i < 6; ++i) {
    // The feet stand in pairs, at 0 and 30, 120 and 150, 240 and 270 degrees. The heads of a pair
    // are spread by 0.6 radians each, so head 1 at 64 degrees comes near head 2 at 86.
    const double at_foot = (i / 2 * 2.0 + i % 2 * 0.5) * pi / 3.0,
                 at_head = at_foot + (i % 2 == 0 ? -0.6 : 0.6);
    feet.push_back(&p.point({5 * std::cos(at_foot), 5 * std::sin(at_foot), 0}));
    heads.push_back(&p.point({3 * std::cos(at_head), 3 * std::sin(at_head), 4}));
    feet.back()->toggle_fixed();
  }
  p.body({heads[0], heads[1], heads[2], heads[3], heads[4], heads[5]});
  // The lengths are measured before the platform is displaced. Six of them face its six freedoms.
  for (int i = 0; i < 6; ++i)
    p.dimension(HXL3_DISTANCE, *feet[i], *heads[i],
                distance(feet[i]->geometry->position(), heads[i]->geometry->position()));
  p.expect_solved(0.2);
}

// Each circle touches the two others and two sides of a triangle (Malfatti).
TEST(known_problems, three_circles_in_a_triangle) {
  problem p;
  const HXL3_vec_3d corners[] = {{0, 0, 0}, {10, 0, 0}, {3, 8, 0}};
  HXL3_g_node& paper = p.plane();
  paper.toggle_fixed();
  std::vector<HXL3_g_node*> sides, circles;
  const HXL3_vec_3d middle = (corners[0] + corners[1] + corners[2]) / 3.0;
  for (int i = 0; i < 3; ++i) {
    // Side i runs from corner i to the next one, so the sides that meet at corner i are i and i +
    // 2: at corner 0, sides 0 and 2.
    sides.push_back(&p.line({corners[i], unit(corners[(i + 1) % 3] - corners[i])}));
    sides.back()->toggle_fixed();
    // This is only a guess. Circles 0 and 1 start 0.55 * 10 = 5.5 apart with radii of 1.2, which
    // leaves a gap of 3.1 that the search has to close.
    circles.push_back(&p.circle({0.55 * corners[i] + 0.45 * middle, {0, 0, 1}}, 1.2));
  }
  for (int i = 0; i < 3; ++i) {
    p.dimension(HXL3_COINCIDENT, *circles[i], paper);
    p.dimension(HXL3_TANGENT, *circles[i], *sides[i]);
    p.dimension(HXL3_TANGENT, *circles[i], *sides[(i + 2) % 3]);
    p.dimension(HXL3_TANGENT, *circles[i], *circles[(i + 1) % 3]);
  }
  // There are no bodies to displace; the guess is off by itself.
  p.expect_solved(0.0);
  // The tangencies ask for no size, so circles that shrank to almost nothing are ruled out here.
  for (const HXL3_g_node* circle : circles) EXPECT_GT(circle->geometry->radius(), 0.5);
}

// A cam turns about one axis, and moves a follower that turns about another.
TEST(known_problems, a_cam_and_its_follower) {
  problem p;
  const auto cam = [](double t) {
    // The derivatives follow from the product rule for r * (cos t, sin t) and must be kept in step
    // with r. At t = 0, r is 2.4, dr is 0 and ddr is -1.6: the point is (2.4, 0), the first
    // derivative (0, 2.4) and the second (-4, 0).
    const double r = 2 + 0.4 * std::cos(2 * t), dr = -0.8 * std::sin(2 * t), ddr = -1.6 * std::cos(2 * t);
    const double c = std::cos(t), s = std::sin(t);
    return in_memory::curve_point{{r * c, r * s, 0},
                                  {dr * c - r * s, dr * s + r * c, 0},
                                  {ddr * c - 2 * dr * s - r * c, ddr * s + 2 * dr * c - r * s, 0}};
  };
  const in_memory::interval around{0, 2 * pi, true};
  // The roller starts a little inside the cam: its centre is 3.126 from the shaft, less 0.8 makes
  // 2.326, while the outline is 2.387 out at that angle.
  auto *outline_drawn = p.app.curve(cam, around), *roller_drawn = p.app.circle({3.1, 0.4, 0}, {0, 0, 1}, 0.8);
  HXL3_g_node& outline = p.of_application(outline_drawn, HXL3_g_node_type::parametric_curve);
  HXL3_g_node& roller = p.of_application(roller_drawn, HXL3_g_node_type::circle);
  const HXL3_ray_3d shaft({0, 0, 0}, {0, 0, 1}), pivot({5, 5, 0}, {0, 0, 1});
  // Each axis gets two hinges, one on the fixed base and one on the part that turns. Once they are
  // joined, each part has one turn left, and the tangency ties the two turns together.
  const problem::hinge held[] = {p.hinge_at(shaft), p.hinge_at(pivot)},
                       turning[] = {p.hinge_at(shaft), p.hinge_at(pivot)};
  HXL3_set_g_node& base = p.body({held[0].centre, held[0].axis, held[1].centre, held[1].axis});
  base.toggle_fixed();
  p.body({turning[0].centre, turning[0].axis, &outline});
  p.body({turning[1].centre, turning[1].axis, &roller});
  for (int i : {0, 1}) p.join(held[i], turning[i]);
  // The contact starts at parameter 0.1 of the outline, near the angle of the roller's centre,
  // atan(0.4 / 3.1) = 0.128.
  new HXL3_d_node(nullptr, outline, roller, p.lists.d_nodes,
                  p.app.tangent(outline_drawn, roller_drawn)->to_parameter(outline_drawn, 0.1));
  p.expect_solved(0.05);
}

// The sides of a triangle between fixed points, when equations tie them to one another.
TEST(known_problems, lengths_that_equations_tie_together) {
  for (const bool is_linear : {true, false}) {
    application app;
    in_memory::geometry* held[] = {app.fixed(app.point({0, 0, 0})), app.fixed(app.point({5, 0, 0})),
                                   app.fixed(app.point({0, 6, 0}))};
    std::vector<in_memory::geometry*> corners;
    std::vector<in_memory::variable*> sides;
    for (int i = 0; i < 3; ++i) corners.push_back(app.point({1.0 + i, 2.0 - 0.3 * i * i, 3}));
    for (int i = 0; i < 3; ++i) {
      // The length becomes a variable that an equation can tie to another, and is 2 to begin with.
      // The distances to the held points stay as given.
      sides.push_back(app.value_of(app.distance(corners[i], corners[(i + 1) % 3], 2)));
      app.distance(corners[i], held[0], 4);
      // Corner 1 hangs from held points 0 and 2, the others from 0 and 1. By these distances alone
      // each corner could still swing on a circle.
      app.distance(corners[i], held[i == 1 ? 2 : 1], 4.2);
    }
    // Either twice side 0 equals side 1, or their product is 2. With both sides at 2, neither
    // holds at first.
    if (is_linear)
      app.linear({{2, sides[0]}, {-1, sides[1]}});
    else
      app.residual({sides[0], sides[1]}, [](const std::vector<double>& x) { return x[0] * x[1] - 2; });
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

in_memory::surface_point hill(double u, double v) {
  // The derivatives share the factor fall: the slope in u is u * fall. At (1, 0) the height is
  // 1.810 and fall is -0.362, so the slope is -0.362 and the second derivative 0.8 * -0.362 =
  // -0.290.
  const double height = 2 * std::exp(-0.1 * (u * u + v * v)), fall = -0.2 * height;
  return {{u, v, height},
          {1, 0, u * fall},
          {0, 1, v * fall},
          {0, 0, (1 - 0.2 * u * u) * fall},
          {0, 0, -0.2 * u * v * fall},
          {0, 0, (1 - 0.2 * v * v) * fall}};
}

// Two of the equations say it all.
TEST(known_problems, a_triangle_whose_sides_are_equal_each_to_the_next) {
  for (const double off : {0.0, 0.1}) {
    application app;
    auto* paper = app.fixed(app.plane({}, {0, 0, 1}));
    // An equilateral triangle on a side of 4 is 3.464 high, so both starts are off: the slanted
    // sides are 4.031 or 4.118 long.
    const std::array corners = {app.point({0, 0, 0}), app.point({4, 0, 0}), app.point({2, 3.5 + off, 0})};
    std::vector<in_memory::variable*> sides;
    for (std::size_t i = 0; i < 3; ++i) {
      app.coincident(corners[i], paper);
      sides.push_back(app.value_of(app.distance(corners[i], corners[(i + 1) % 3], 4)));
    }
    // The drawing is evaluated after each equation, so the last one arrives when the sides are
    // equal already. It is the negative sum of the first two, and still has to count as solved.
    for (std::size_t i = 0; i < 3; ++i) {
      auto* equal = app.linear({{1, sides[i]}, {-1, sides[(i + 1) % 3]}});
      app.evaluate();
      EXPECT_EQ(app.status(equal), HXL3_D_SOLVED);
    }
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(known_problems, points_that_hold_each_other_on_a_curve_and_a_surface) {
  application app;
  auto* ridge = app.fixed(app.curve(
      [](double t) {
        // With v held at 1, the derivatives along the ridge are those of the hill in u.
        return in_memory::curve_point{hill(t, 1).point, hill(t, 1).u, hill(t, 1).uu};
      },
      {-10, 10}));
  auto* ground = app.fixed(app.surface(hill, {-10, 10}, {-10, 10}));
  auto *mast = app.fixed(app.point({0, 0, 4})), *on_ridge = app.point({1, 1.2, 1.2}),
       *on_ground = app.point({3, 0, 1});
  app.coincident(on_ridge, ridge);
  app.coincident(on_ground, ground);
  // On their curve and surface the two points have three freedoms, and these two distances leave
  // them one. The pair can still slide, and takes the kite with it.
  app.distance(on_ridge, on_ground, 2.5);
  app.distance(on_ground, mast, 4);
  auto* kite = app.point({1, 1, 5});
  app.distance(kite, on_ridge, 3.5);
  app.distance(kite, on_ground, 4.5);
  app.distance(kite, mast, 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Bars between points on a table, or on one line, as long as they are there: they fit nowhere else, and
// nothing to first order tells the points to lie down.
TEST(known_problems, frames_that_only_fit_lying_flat) {
  // Width 5 spreads the points over the plane z = 0, width 0 puts them all on the x axis.
  for (const double width : {5.0, 0.0}) {
    int solved = 0;
    for (int seed = 0; seed < 100; ++seed) {
      application app;
      std::vector<in_memory::geometry*> points;
      for (int i = 0; i < 9; ++i)
        points.push_back(
            app.point({5 * std::sin(seed + 3.0 * i), width * std::sin(1 + 2.0 * seed + 5.0 * i), 0}));
      // The length is taken from where the points are now, so the bars must be joined before the
      // points are moved off below.
      const auto join = [&](int i, int k) {
        app.distance(points[i], points[k], length(points[i]->at - points[k]->at));
      };
      // Six free points have 18 coordinates in space and 12 in the plane. The 18 bars fit in the
      // plane all the same, because they were measured there.
      for (int i = 0; i < 6; ++i) {
        join(3 + i, 3 + (i + 1) % 6);
        join(3 + i, 3 + (i + 2) % 6);
        join(3 + i, i % 3);
      }
      for (int i = 0; i < 9; ++i)
        if (i < 3)
          app.fixed(points[i]);
        else
          points[i]->at =
              points[i]->at + 0.4 * vec{std::sin(1.0 + 5 * i), std::sin(2.0 + 7 * i), std::sin(3.0 + 9 * i)};
      app.evaluate();
      solved += static_cast<bool>(app.satisfied());
    }
    EXPECT_GE(solved, 99) << "width " << width;
  }
}

// It sags by the square root of what its links are off, and nearly as easily one way as another.
TEST(known_problems, chains_that_are_just_long_enough) {
  for (const int links : {3, 5, 8, 12}) {
    application app;
    std::vector<in_memory::geometry*> joints{app.point({})};
    for (int i = 0; i < links; ++i) {
      // The links are between 0.3 and 1.7 long and lie along x, so together they just span the two
      // ends: three of them make 1 + 1.637 + 0.470 = 3.107.
      joints.push_back(app.point(joints.back()->at + (1 + 0.7 * std::sin(2.0 * i)) * vec{1, 0, 0}));
      app.distance(joints[i], joints[i + 1], length(joints[i + 1]->at - joints[i]->at));
    }
    // The inner joints leave the line by up to 0.4 along each axis. On the way back, a link of
    // length 1 that is off by 1e-6 still lets a joint stand sqrt(2e-6) = 0.0014 aside.
    for (int i = 1; i < links; ++i)
      joints[i]->at =
          joints[i]->at + 0.4 * vec{std::sin(1.0 + 5 * i), std::sin(2.0 + 7 * i), std::sin(3.0 + 9 * i)};
    app.fixed(joints.front());
    app.fixed(joints.back());
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << links << " links";
  }
}

// The post of one frame just reaches across the plane of the other to the mirror image of its tip.
TEST(known_problems, frames_that_just_reach_their_mirror_images) {
  random_values random;
  for (int i = 0; i < 20; ++i) {
    application app;
    // A turn of up to 0.2 radians about the origin and a shift of up to 0.5. The two frames and
    // the single foot each get their own.
    const auto placement = [&random] {
      const HXL3_vec_3d axis = random.direction(), shift = random.direction();
      motion by = motion::rotation({}, {axis.x, axis.y, axis.z}, random.number(-0.2, 0.2));
      by.shift = random.number(0, 0.5) * vec{shift.x, shift.y, shift.z};
      return by;
    };
    const motion first = placement(), second = placement(), third = placement();
    auto* mirror = app.fixed(app.plane({}, {1, 0, 0}));
    // Without the placements everything holds: foot and tip mirror (1, 0, 0) and (1, 1, 0), both
    // feet lie in y = 0, and the braces are perpendicular, since -1 + 1 = 0. The post from foot to
    // tip is 1 long, just as far as other_tip is from ground.
    auto* foot = app.point(first({-1, 0, 0}));
    auto* tip = app.point(first({-1, 1, 0}));
    auto* brace = app.line(first({0, -1, 0}), first.turn({1, 1, 0}));
    app.set({foot, tip, brace});
    auto* ground = app.plane(second({0, 0, 1}), second.turn({0, 1, 0}));
    auto* other_tip = app.point(second({1, 1, 0}));
    auto* other_brace = app.line(second({0, -1, 0}), second.turn({-1, 1, 0}));
    app.set({ground, other_tip, other_brace});
    auto* other_foot = app.point(third({1, 0, 0}));
    app.symmetric(tip, other_tip, mirror);
    app.symmetric(foot, other_foot, mirror);
    app.perpendicular(brace, other_brace);
    app.coincident(foot, ground);
    app.coincident(other_foot, ground);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << i;
  }
}

// Each has six distances to the next ones and to the ground, and starts far off.
TEST(known_problems, large_rings_of_bodies) {
  constexpr int count = 60;
  int solved = 0;
  for (unsigned seed = 1; seed <= 20; ++seed) {
    application app;
    // The seeds are given, but the standard leaves it to the library how uniform_real_distribution
    // uses them, so the number solved may differ between platforms.
    std::mt19937 random(seed);
    const auto number = [&random] { return std::uniform_real_distribution(-1.0, 1.0)(random); };
    const auto place = [&number] { return vec{number(), number(), number()}; };
    std::vector<std::array<in_memory::geometry*, 6>> bodies(count);
    for (int i = 0; i < count; ++i) {
      const double turn = 2.0 * std::numbers::pi * i / count;
      const vec centre = 40 * vec{0, std::cos(turn), std::sin(turn)};
      for (in_memory::geometry*& point : bodies[i]) point = app.point(centre + place());
    }
    std::array<in_memory::geometry*, 3> ground;
    for (in_memory::geometry*& point : ground) point = app.fixed(app.point(3 * place()));
    for (int i = 0; i < count; ++i)
      for (int k = 0; k < 6; ++k) {
        // Points 0 and 1 go to the next body, 2 and 3 to the one after it, 4 and 5 to the ground.
        // The remainder closes the ring: body 59 with k = 2 meets body 1 at its point 61 % 6 = 1.
        in_memory::geometry* other =
            k < 4 ? bodies[(i + 1 + k / 2) % count][(k + i) % 6] : ground[(k + i) % 3];
        app.distance(bodies[i][k], other, length(bodies[i][k]->at - other->at));
      }
    for (const auto& body : bodies) {
      in_memory::geometry* set = app.set({});
      // One motion serves all six points, so the body keeps its shape. The distances were measured
      // before it, and are now off.
      const motion away =
          motion::translation(0.3 * place()) * motion::rotation(body[0]->at, place(), 0.3 * number());
      for (in_memory::geometry* point : body) {
        point->move(away);
        app.move_to_set(point, set);
      }
    }
    app.evaluate();
    solved += static_cast<bool>(app.satisfied());
  }
  EXPECT_GE(solved, 15);
}

// More than a thousand joints, and three bars too many: all of them fit.
TEST(known_problems, a_large_net_that_is_held_too_often) {
  constexpr int around = 255, across = 4;
  application app;
  std::vector<in_memory::geometry*> joints;
  for (int i = 0; i < around * across; ++i) {
    // The division drops its rest: i / across counts the rings and i % across the corners of one,
    // so joint 5 is corner 1 of ring 1. The net is a tube of radius 1 bent round a circle of 80,
    // and roughened by up to 0.2.
    const double a = 2 * pi * (i / across) / around, b = 2 * pi * (i % across) / across;
    const double radius = 80 + std::cos(b) + 0.2 * std::sin(7.0 * i);
    joints.push_back(
        app.point({radius * std::cos(a), radius * std::sin(a), std::sin(b) + 0.2 * std::sin(3.0 * i)}));
  }
  // The indices wrap round both ways, so joint(255, 0) is joint(0, 0) and the net has no edge.
  const auto joint = [&](int i, int k) { return joints[i % around * across + k % across]; };
  for (auto* held : {joint(0, 0), joint(0, 1), joint(1, 0)}) app.fixed(held);
  // Each of the 1020 joints starts three bars, 3060 in all. Two of them lie between held joints
  // and are left out, so 3058 bars face the 3051 coordinates of the free joints.
  for (int i = 0; i < around; ++i)
    for (int k = 0; k < across; ++k)
      for (auto* next : {joint(i + 1, k), joint(i, k + 1), joint(i + 1, k + 1)})
        if (auto* from = joint(i, k); !from->is_fixed || !next->is_fixed)
          app.distance(from, next, length(next->at - from->at));
  // The joints leave their places only now that the bars have their lengths, by at most 0.003
  // along x and y.
  for (int i = 0; i < around * across; ++i)
    if (!joints[i]->is_fixed)
      joints[i]->at = joints[i]->at + 0.003 * vec{std::sin(1.0 + 5 * i), std::sin(2.0 * i), 0};
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
