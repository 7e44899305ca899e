/*
 * Builds random models of points and lines, disturbs them and checks that they are solved back to
 * where they were measured. The random_model class notes the place of each new geometry, then
 * picks partners among the earlier ones and constrains it by distances and angles as they are.
 * Measuring has to be finished before the disturbance, or the constraints would describe the wrong
 * places. A second test looks at the status of a single line under various constraints.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "application/application.h"

// Whole models, in which each geometry is placed from what was placed before it.

namespace {

class random_model {
 public:
  explicit random_model(unsigned seed) : random_(seed) {
    // Four of each kind are needed at least: a line may take two angles and two distances from
    // four different lines, and pick would not end if there were fewer.
    for (int i = 0; i < 4; ++i) {
      points_.push_back(app.fixed(app.point(place())));
      lines_.push_back(app.fixed(app.line(place(), unit(place()))));
      planes_.push_back(app.fixed(app.plane(place(), unit(place()))));
    }
  }

  // These are constrained as they stand, and disturbed before the evaluation.
  void add_point() {
    in_memory::geometry* p = app.point(place());
    // This has to come before the constraints, as it also resets what pick may choose from.
    add(p, points_);
    // A point has three freedoms, and each case takes them with three distances.
    switch (random_() % 4) {
      case 0: return to_point(p), to_point(p), to_point(p);
      case 1: return to_plane(p), to_point(p), to_point(p);
      case 2: return to_plane(p), to_plane(p), to_point(p);
      default: return to_plane(p), to_plane(p), to_line(p);
    }
  }
  void add_line() {
    in_memory::geometry* l = app.line(place(), unit(place()));
    add(l, lines_);
    // A line has four freedoms. An angle or a distance takes one, while passing through a point or
    // running along a plane at a distance takes two, so each case adds up to four.
    switch (random_() % 9) {
      case 0: return angle(l), angle(l), to_point(l), to_point(l);
      case 1: return angle(l), angle(l), to_line(l), to_line(l);
      case 2: return angle(l), angle(l), to_line(l), to_point(l);
      case 3: return through_point(l), through_point(l);
      case 4: return through_point(l), angle(l), to_line(l);
      case 5: return through_point(l), angle(l), to_point(l);
      case 6: return along_plane(l), angle(l), to_line(l);
      case 7: return along_plane(l), to_point(l), to_point(l);
      default: return along_plane(l), angle(l), to_point(l);
    }
  }
  void disturb(double by) {
    for (const solved& each : free_) {
      // Coordinates move by up to ten times the factor, so 1e-5 shifts them by at most 1e-4. The
      // fixed geometry isn't in this list and stays.
      each.geometry->at = each.geometry->at + by * place();
      // Directions have to keep length 1, since the measurements here rely on it.
      each.geometry->along = unit(each.geometry->along + by * place());
    }
  }
  int count_away() const {
    int n = 0;
    for (const solved& each : free_) {
      const in_memory::geometry& now = *each.geometry;
      const vec offset = now.at - each.at;
      const bool is_line = now.type == HXL3_LINE;
      // A line may slide along itself without being elsewhere, so only the offset across it
      // counts, together with the change of direction. A line that is turned around counts as
      // away.
      const double away =
          is_line ? length(cross(offset, each.along)) + length(now.along - each.along) : length(offset);
      n += away > 1e-4;
    }
    return n;
  }

  application app;

 private:
  struct solved {
    in_memory::geometry* geometry;
    vec at, along;
  };

  double number() { return std::uniform_real_distribution(-10.0, 10.0)(random_); }
  vec place() { return {number(), number(), number()}; }
  void add(in_memory::geometry* g, std::vector<in_memory::geometry*>& kind) {
    free_.push_back({g, g->at, g->along});
    kind.push_back(g);
    // The new geometry counts as used from the start, so it is never constrained to itself.
    used_ = {g};
  }
  in_memory::geometry* pick(const std::vector<in_memory::geometry*>& from) {
    for (;;) {
      in_memory::geometry* g = from[random_() % from.size()];
      // Each partner is taken once per geometry, for a second constraint to the same one could
      // repeat the first and leave a freedom open.
      if (std::ranges::find(used_, g) == used_.end()) return used_.emplace_back(g);
    }
  }

  void to_point(in_memory::geometry* g) {
    in_memory::geometry* q = pick(points_);
    const vec offset = g->at - q->at;
    // The cross product with a unit direction gives the distance across the line: an offset of (3,
    // 4, 9) from a line along z gives 5.
    app.distance(g, q, length(g->type == HXL3_LINE ? cross(offset, g->along) : offset));
  }
  void to_line(in_memory::geometry* g) {
    in_memory::geometry* l = pick(lines_);
    const vec offset = g->at - l->at;
    // Two lines are as far apart as their offset reaches along their common normal. For a point,
    // it is the distance across the line again.
    app.distance(g, l,
                 g->type == HXL3_LINE ? std::abs(dot(offset, unit(cross(g->along, l->along))))
                                      : length(cross(offset, l->along)));
  }
  void to_plane(in_memory::geometry* p) {
    in_memory::geometry* s = pick(planes_);
    app.distance(p, s, std::abs(dot(p->at - s->at, s->along)));
  }
  void angle(in_memory::geometry* l) {
    in_memory::geometry* other = pick(lines_);
    app.angle(l, other, std::acos(dot(l->along, other->along)));
  }
  void through_point(in_memory::geometry* l) {
    // The point is put anywhere on the line up to 10 from its origin, so the line already passes
    // through it.
    app.coincident(l, app.fixed(app.point(l->at + number() * l->along)));
  }
  void along_plane(in_memory::geometry* l) {
    // The normal is perpendicular to the line, so the plane runs along it, at a random distance
    // that is then measured.
    in_memory::geometry* s = app.fixed(app.plane(place(), unit(cross(l->along, place()))));
    app.perpendicular(l, s);
    app.distance(l, s, std::abs(dot(l->at - s->at, s->along)));
  }

  std::mt19937 random_;
  std::vector<in_memory::geometry*> points_, lines_, planes_, used_;
  std::vector<solved> free_;
};

TEST(models, of_points_and_lines_are_solved_to_where_they_were_measured) {
  for (unsigned seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    random_model model(seed);
    for (int i = 0; i < 5; ++i) {
      // Points and lines alternate, so later ones can be placed from the earlier ones of both
      // kinds and errors would pass down the chain.
      model.add_point();
      model.add_line();
    }
    model.disturb(1e-5);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied());
    EXPECT_EQ(model.count_away(), 0);
  }
}

TEST(models, of_a_line_tell_how_well_it_is_defined) {
  using geometry = in_memory::geometry;
  const struct {
    const char* name;
    // Each case gets the same fixed geometry and uses what it needs. The lambdas capture nothing,
    // which lets them turn into plain function pointers.
    void (*add)(application& app, geometry* l, geometry* x_axis, geometry* yz_plane, geometry* origin);
    HXL3_g_node_status status;
  } cases[] = {
      {"an angle", [](auto& app, auto* l, auto* x, auto*, auto*) { app.angle(l, x, 1); },
       HXL3_G_UNDER_DEFINED},
      {"parallel", [](auto& app, auto* l, auto* x, auto*, auto*) { app.parallel(l, x); },
       HXL3_G_UNDER_DEFINED},
      {"beside a line", [](auto& app, auto* l, auto* x, auto*, auto*) { app.distance(l, x, 2); },
       HXL3_G_UNDER_DEFINED},
      {"beside a plane", [](auto& app, auto* l, auto*, auto* s, auto*) { app.distance(l, s, 2); },
       HXL3_G_UNDER_DEFINED},
      {"through a point", [](auto& app, auto* l, auto*, auto*, auto* p) { app.coincident(l, p); },
       HXL3_G_UNDER_DEFINED},
      {"on a line", [](auto& app, auto* l, auto* x, auto*, auto*) { app.coincident(l, x); },
       HXL3_G_WELL_DEFINED},
      {"parallel through a point",
       [](auto& app, auto* l, auto* x, auto*, auto* p) { app.parallel(l, x), app.coincident(l, p); },
       HXL3_G_WELL_DEFINED},
      {"parallel, beside a line and a point",
       [](auto& app, auto* l, auto* x, auto*, auto*) {
         // Being parallel leaves two freedoms. Seen along x, the line is then where two circles of
         // radius 2 with centres 3 apart meet, which is at y = 1.5.
         app.parallel(l, x), app.distance(l, x, 2), app.distance(l, app.fixed(app.point({0, 3, 0})), 2);
       },
       HXL3_G_WELL_DEFINED},
      {"in two planes",
       [](auto& app, auto* l, auto*, auto* s, auto*) {
         // The planes x = 0 and z = 1 meet in one line along y, so nothing is left open.
         app.coincident(l, s), app.coincident(l, app.fixed(app.plane({0, 0, 1}, {0, 0, 1})));
       },
       HXL3_G_WELL_DEFINED},
      {"on a cylinder",
       [](auto& app, auto* l, auto*, auto*, auto*) {
         // The line can still go around the axis, so one freedom is left.
         app.coincident(l, app.fixed(app.cylinder({}, {0, 0, 1}, 2)));
       },
       HXL3_G_UNDER_DEFINED},
      {"beside a ball",
       [](auto& app, auto* l, auto*, auto*, auto*) {
         app.distance(l, app.fixed(app.sphere({}, 2)), 5)->to_boundary();
       },
       HXL3_G_UNDER_DEFINED},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    application app;
    geometry* l = app.line({1, 2, 3}, unit(vec{1, 2, 2}));
    c.add(app, l, app.fixed(app.line({}, {1, 0, 0})), app.fixed(app.plane({}, {1, 0, 0})),
          app.fixed(app.point({})));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(l), c.status);
  }
}

}  // namespace
