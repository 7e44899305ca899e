// What small rings of constraints come to.

#include "preproc/rings/strip.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>

#include "preproc/prepared_application.h"
#include "preproc/rings/ring_graph.h"

namespace {

using geometry = application::geometry;

// The rows share one application, and each is drawn, prepared, classified and stripped before its
// question is asked. The drawing lambdas set the pointers below and the questions read them, so
// they name the geometry of the latest row.
class strip : public testing::Test, protected prepared_application {
 protected:
  struct row {
    const char* what;
    std::function<void()> draw;
    bool expected;
  };

  // The model of each row is drawn beside those of the others.
  template <typename Question>
  void expect(const std::vector<row>& rows, Question question) {
    for (const row& r : rows) {
      SCOPED_TRACE(r.what);
      r.draw();
      HXL3_preproc& preproc = prepare();
      classify();
      HXL3_strip(preproc.node_lists).strip();
      EXPECT_EQ(question(), r.expected);
    }
  }
  bool are_one(geometry* g1, geometry* g2) { return HXL3_g_node::same_centre(*app.node(g1), *app.node(g2)); }
  bool touch(geometry* g1, geometry* g2) { return app.node(g1)->find_d_node_to(*app.node(g2)) != nullptr; }

  geometry *a = nullptr, *b = nullptr, *c = nullptr, *d = nullptr;
};

// Parallels that share a point have to be the same line or plane. Without the parallel constraint
// the lines may just cross at the point.
TEST_F(strip, unites_parallels_with_a_common_place) {
  const auto lines = [this](bool are_parallel) {
    // The drawing doesn't fulfil the constraints: b leans a little and stands 1 away from a, with
    // c halfway between. The answer has to come from the constraints and not from the positions.
    a = app.line({0, 0, 0}, {0, 0, 1}), b = app.line({1, 0, 0}, {0.1, 0, 1}), c = app.point({0.5, 0, 0});
    app.concentric(c, a);
    app.concentric(c, b);
    if (are_parallel) app.parallel(a, b);
  };
  expect({{"parallel lines", [&] { lines(true); }, true},
          {"any lines", [&] { lines(false); }, false},
          {"parallel planes",
           [&] {
             a = app.plane({0, 0, 0}, {0, 0, 1}), b = app.plane({0, 0, 1}, {0, 0, 1}), c = app.point({});
             app.coincident(c, a);
             app.coincident(c, b);
             app.parallel(a, b);
           },
           true}},
         [this] { return are_one(a, b); });
}

TEST_F(strip, puts_things_onto_surfaces) {
  const auto line_and_plane = [this](bool runs_along) {
    // The direction of a plane is its normal, here z, so a line perpendicular to it runs along the
    // plane. Together with the common point c, this puts the whole line into the plane.
    a = app.line({0, 0, 1}, {1, 0, 0}), b = app.plane({}, {0, 0, 1}), c = app.point({});
    app.coincident(c, a);
    app.coincident(c, b);
    if (runs_along) app.perpendicular(a, b);
  };
  expect({{"a line along a plane", [&] { line_and_plane(true); }, true},
          {"a line that can cross it", [&] { line_and_plane(false); }, false},
          {"a line along a cylinder",
           [&] {
             // The point at (1, 0, 0) is on the surface of radius 1, and a line through it that is
             // parallel to the axis never leaves the surface.
             a = app.line({1, 0, 0}, {0, 0, 1}), b = app.cylinder({}, {0, 0, 1}, 1), c = app.point({1, 0, 0});
             app.coincident(c, a);
             app.coincident(c, b);
             app.parallel(a, b);
           },
           true},
          {"the third side of a triangle, two of which lie in the plane",
           [&] {
             geometry* corners[] = {app.point({0, 0, 0}), app.point({4, 0, 0}), app.point({0, 4, 0})};
             geometry* sides[] = {app.line({0, 0, 0}, {1, 0, 0}), app.line({4, 0, 0}, {-1, 1, 0}),
                                  app.line({0, 4, 0}, {0, -1, 0})};
             b = app.plane({}, {0, 0, 1});
             for (int i = 0; i < 3; ++i) {
               app.coincident(corners[i], sides[i]);
               // Each corner also lies on the side before its own: corner 0 on sides 0 and 2,
               // corner 1 on sides 1 and 0, corner 2 on sides 2 and 1.
               app.coincident(corners[i], sides[(i + 2) % 3]);
             }
             app.coincident(sides[0], b);
             app.coincident(sides[1], b);
             // Nothing asks for this side to be in b. It runs through corner 2, which is on side
             // 1, and corner 0, which is on side 0, so two of its points are in the plane.
             a = sides[2];
           },
           true}},
         [this] { return touch(a, b); });
}

// Two lines through the same two points leave two ways out: either the lines are one or the points
// are. Whatever keeps one pair apart decides for the other.
TEST_F(strip, tells_from_two_common_points_whether_lines_are_one) {
  const auto lines_and_points = [this](double between_points) {
    a = app.line({0, 0, 0}, {1, 0.3, 0}), b = app.line({0, 0, 0}, {1, -0.3, 0});
    c = app.point({0, 0, 0}), d = app.point({between_points, 0, 0});
    for (geometry* point : {c, d})
      for (geometry* line : {a, b}) app.concentric(point, line);
  };
  // A distance between the points unites the lines, even though the points are drawn in one place.
  // With an angle between the lines it is the points that unite, though they are drawn 5 apart. In
  // the last row no constraint decides, so the drawing does.
  const std::vector<row> rows{
      {"points that are kept apart", [&] { lines_and_points(0), app.distance(c, d, 2); }, true},
      {"lines that are kept at an angle", [&] { lines_and_points(5), app.angle(a, b, 0.6); }, false},
      {"lines that are perpendicular", [&] { lines_and_points(5), app.perpendicular(a, b); }, false},
      {"points that are drawn in one place", [&] { lines_and_points(0); }, false}};
  expect(rows, [this] {
    // Exactly one of the two pairs may be united, whichever the row expects.
    EXPECT_NE(are_one(a, b), are_one(c, d));
    return are_one(a, b);
  });
}

// In a ring of four perpendiculars, b and d are both perpendicular to a and c. Unless a and c are
// parallel, that leaves b and d a single direction, so one opposite pair has to be parallel.
TEST_F(strip, makes_opposite_directions_parallel) {
  const auto ring = [this](const vec& along_c) {
    a = app.line({}, {1, 0, 0}), b = app.line({}, {0, 1, 0}), c = app.line({}, along_c);
    d = app.line({}, {0.2, 1, 0.3});
    app.perpendicular(a, b);
    app.perpendicular(b, c);
    app.perpendicular(c, d);
    app.perpendicular(d, a);
  };
  expect({{"as they are drawn",
           [&] {
             ring({1, 0, 0});
           },
           true},
          {"the others",
           [&] {
             // Here c is about 63 degrees away from a, while d is only about 20 degrees away from
             // b, so the second pair is the one that is drawn closer.
             ring({1, 0, 2});
           },
           false},
          {"not those at an angle",
           [&] {
             // Now a and c are drawn less than 6 degrees apart and would be the closer pair, but
             // the angle between them rules them out.
             ring({1, 0, 0.1}), app.angle(a, c, 0.5);
           },
           false}},
         [this] {
           const bool are_parallel = app.node(a)->is_parallel(*app.node(c));
           EXPECT_NE(are_parallel, app.node(b)->is_parallel(*app.node(d)));
           return are_parallel;
         });
}

// Compares the rings found in random graphs with a plain search over all corners. The seed is
// fixed, so each run sees the same graphs.
TEST(ring_graph, finds_each_ring_of_four_once) {
  std::mt19937 random(1);
  for (int trial = 0; trial < 50; ++trial) {
    constexpr int size = 9;
    bool joined[size][size] = {};
    HXL3_ring_graph<int> graph;
    for (int edge = 0; edge < 14; ++edge) {
      const int a = static_cast<int>(random() % size), b = static_cast<int>(random() % size);
      // A random edge may join a corner to itself, which counts as no edge here, or repeat an
      // earlier one. The graph gets both kinds as they come.
      joined[a][b] = joined[b][a] = a != b;
      // The label is the sum of both ends, so it is the same from either side: 3 and 5 give 8.
      graph.connect({0, a}, {0, b}, a + b);
    }
    using corners_across = std::set<int>;
    // A ring is known by its two diagonals, wherever it starts and whichever way it runs. The
    // multiset keeps duplicates, so a ring that is found twice fails the comparison.
    std::multiset<std::set<corners_across>> expected, found;
    // Corner a is the smallest and b is less than d, which leaves one order for each ring: 0-1-2-3
    // comes up just as a = 0, b = 1, c = 2, d = 3.
    for (int a = 0; a < size; ++a)
      for (int c = a + 1; c < size; ++c)
        for (int b = a + 1; b < size; ++b)
          for (int d = b + 1; d < size; ++d)
            if (b != c && c != d && joined[a][b] && joined[b][c] && joined[c][d] && joined[d][a])
              expected.insert({corners_across{a, c}, corners_across{b, d}});
    for (const auto& [corners, sides] : graph.find_rings()) {
      found.insert({corners_across{corners[0].second, corners[2].second},
                    corners_across{corners[1].second, corners[3].second}});
      // Side i leads from corner i to the next, and side 3 closes the ring at corner 0.
      for (int i = 0; i < 4; ++i) EXPECT_EQ(sides[i], corners[i].second + corners[(i + 1) % 4].second);
    }
    EXPECT_EQ(found, expected);
  }
}

}  // namespace
