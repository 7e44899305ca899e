/*
 * Builds constraint models whose solution is known beforehand, evaluates them and compares what
 * comes out with what went in. The random models put free geometry anywhere, measure its
 * dimensions to other geometry as it stands, shift it slightly and expect the solver to bring it
 * back. That needs a strict order: record, constrain, disturb, evaluate, count. Two further tests
 * use hand-picked numbers, one for the status a line gets from different sets of constraints, one
 * for the side on which it settles beside a parallel axis.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "application/application.h"

// Whole models, in which each geometry is placed from what was placed before it.

namespace {

// All random choices come from one generator, so the seed that a failing test reports builds the
// same model again. Each add function takes away exactly as much freedom as its geometry has,
// since anything left free would not return to its recorded place.
class random_model {
 public:
  explicit random_model(unsigned seed) : random_(seed) {
    // Four of a kind is the least that works. The first free line may need two angles and two
    // distances to lines, which uses up all four fixed ones; with three, pick() would never
    // return.
    for (int i = 0; i < 4; ++i) {
      points_.push_back(app.fixed(app.point(place())));
      lines_.push_back(app.fixed(app.line(place(), unit(place()))));
      planes_.push_back(app.fixed(app.plane(place(), unit(place()))));
    }
  }

  // These are constrained as they stand, and disturbed before the evaluation.
  void add_point() {
    in_memory::geometry* p = app.point(place());
    add(p, points_);
    // A point has three degrees of freedom and each distance takes one, so every case needs three
    // of them.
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
    // A line has four degrees of freedom, as sliding along itself or turning about itself changes
    // nothing. An angle or a distance takes one, through_point() and along_plane() take two each,
    // so case 6 counts 2 + 1 + 1 = 4. A new case has to add up to four as well.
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
  void add_plane() {
    in_memory::geometry* s = app.plane(place(), unit(place()));
    add(s, planes_);
    // A plane has three degrees of freedom: two of direction and one of offset along its normal.
    // parallel() settles the direction, and around_line() leaves only a turn about the line, so
    // one point completes either.
    switch (random_() % 5) {
      case 0: return to_point(s), to_point(s), to_point(s);
      case 1: return angle(s), to_point(s), to_point(s);
      case 2: return angle(s), angle(s), to_point(s);
      case 3: return parallel(s), to_point(s);
      default: return around_line(s), to_point(s);
    }
  }
  void add_sphere() {
    in_memory::geometry* s = app.sphere(place(), 1);
    // The radius is held, or it would be a fourth unknown beside the three coordinates of the
    // centre.
    app.radius(s, 1);
    add(s, balls_);
    random_() % 2 ? to_point(s) : to_plane(s);
    to_point(s), to_point(s);
  }
  void add_cylinder() {
    in_memory::geometry* c = app.cylinder(place(), unit(place()), 1);
    app.radius(c, 1);
    add(c, rods_);
    // Once its radius is given, a cylinder has the four degrees of freedom of its axis, and the
    // cases add up as for a line.
    switch (random_() % 3) {
      case 0: return angle(c), angle(c), to_point(c), to_point(c);
      case 1: return through_point(c), through_point(c);
      default: return through_point(c), angle(c), to_point(c);
    }
  }
  void add_circle() {
    in_memory::geometry* c = app.circle(place(), unit(place()), 2);
    app.radius(c, 2);
    add(c, rings_);
    // The fixed plane is the circle's own, given by another of its points. It leaves the centre
    // two ways to move, which a common axis takes at once and a point on the rim or a tangent line
    // takes one at a time.
    app.coincident(c, app.fixed(app.plane(c->at + 3 * across(c->along), c->along)));
    switch (random_() % 3) {
      case 0: app.concentric(c, app.fixed(app.line(c->at + number() * c->along, c->along))); return;
      case 1: return on_circle(c), on_circle(c);
      default: return on_circle(c), tangent_line(c);
    }
  }
  // Call this after all constraints are added, since they are measured from the current places. A
  // coordinate of place() is at most 10, so 1e-5 shifts each coordinate by at most 1e-4. The shift
  // has to stay small because the dimensions often fit a mirror image too: three distances to
  // points hold on both sides of the plane through them.
  void disturb(double by) {
    for (const solved& each : free_) {
      each.geometry->at = each.geometry->at + by * place();
      each.geometry->along = unit(each.geometry->along + by * place());
    }
  }
  int count_away() const {
    int n = 0;
    for (const solved& each : free_) {
      const in_memory::geometry& now = *each.geometry;
      const vec offset = now.at - each.at;
      // Only what can be seen of a difference counts. A line may come back with another point of
      // itself as its place, and so may a plane, so a line is compared across its direction and a
      // plane along its normal. The direction of a point or sphere means nothing.
      const bool is_line = now.type == HXL3_LINE || now.type == HXL3_CYLINDER;
      const double turned =
          now.type == HXL3_POINT || now.type == HXL3_SPHERE ? 0 : length(now.along - each.along);
      const double away = turned + (is_line                  ? length(cross(offset, each.along))
                                    : now.type == HXL3_PLANE ? std::abs(dot(offset, each.along))
                                                             : length(offset));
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
  // Has to run before the first constraint of g. It records the place to return to and starts
  // used_ with g itself, because g is already in the list that pick() may draw from.
  void add(in_memory::geometry* g, std::vector<in_memory::geometry*>& kind) {
    free_.push_back({g, g->at, g->along});
    kind.push_back(g);
    used_ = {g};
  }
  in_memory::geometry* pick(const std::vector<in_memory::geometry*>& from) {
    // Draws again until it meets a geometry that this one is not yet tied to, as a second
    // dimension to the same one could repeat the first and leave the model under-defined. The list
    // must still hold an unused entry.
    for (;;) {
      in_memory::geometry* g = from[random_() % from.size()];
      if (std::ranges::find(used_, g) == used_.end()) return used_.emplace_back(g);
    }
  }

  void to_point(in_memory::geometry* g) {
    in_memory::geometry* q = pick(points_);
    const vec offset = g->at - q->at;
    // The products give distances only because the directions have unit length. For spheres and
    // cylinders the measure goes to the centre or the axis, without the radius.
    const bool is_axial = g->type == HXL3_LINE || g->type == HXL3_CYLINDER;
    app.distance(g, q,
                 g->type == HXL3_PLANE ? std::abs(dot(offset, g->along))
                                       : length(is_axial ? cross(offset, g->along) : offset));
  }
  void to_line(in_memory::geometry* g) {
    in_memory::geometry* l = pick(lines_);
    const vec offset = g->at - l->at;
    // Two lines are measured along their common normal. Parallel lines have none, as their cross
    // product is zero, so this relies on random directions that are not parallel.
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
    in_memory::geometry* p = app.fixed(app.point(l->at + number() * l->along));
    // The point lies on the axis and not on the surface, so a cylinder has to be concentric with
    // it where a line is coincident.
    l->type == HXL3_CYLINDER ? app.concentric(l, p) : app.coincident(l, p);
  }
  void along_plane(in_memory::geometry* l) {
    // The normal is a cross product with the line's direction and so perpendicular to it. The line
    // therefore runs parallel to the plane, and its distance is the same wherever it is measured.
    in_memory::geometry* s = app.fixed(app.plane(place(), unit(cross(l->along, place()))));
    app.perpendicular(l, s);
    app.distance(l, s, std::abs(dot(l->at - s->at, s->along)));
  }

  void parallel(in_memory::geometry* s) { app.parallel(s, app.fixed(app.line(place(), s->along))); }
  void around_line(in_memory::geometry* s) {
    // A direction across the normal lies in the plane, so the line through a point of the plane
    // does too.
    const vec along = across(s->along);
    app.coincident(s, app.fixed(app.line(s->at + number() * along, along)));
  }
  vec spoke(const in_memory::geometry* c) {
    const vec x = across(c->along);
    // The angle is in radians, and -10 to 10 covers more than a full turn, so any point of the rim
    // can come up.
    const double angle = number();
    return c->radius * (std::cos(angle) * x + std::sin(angle) * cross(c->along, x));
  }
  void on_circle(in_memory::geometry* c) { app.coincident(c, app.fixed(app.point(c->at + spoke(c)))); }
  void tangent_line(in_memory::geometry* c) {
    const vec out = spoke(c);
    app.tangent(c, app.fixed(app.line(c->at + out, cross(c->along, out))));
  }

  std::mt19937 random_;
  std::vector<in_memory::geometry*> points_, lines_, planes_, balls_, rods_, rings_, used_;
  std::vector<solved> free_;
};

TEST(models, of_points_and_lines_are_solved_to_where_they_were_measured) {
  for (unsigned seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    random_model model(seed);
    for (int i = 0; i < 5; ++i) {
      // Points and lines are added in turn, so that later ones can be tied to earlier free ones
      // and errors could add up along the chain.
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
         // Seen along the x axis, the line is a point 2 away from both (0, 0) and (3, 0) in y and
         // z. That leaves y = 1.5 and z = 1.32 or -1.32, two separate places and no way to slide
         // between them, hence well defined.
         app.parallel(l, x), app.distance(l, x, 2), app.distance(l, app.fixed(app.point({0, 3, 0})), 2);
       },
       HXL3_G_WELL_DEFINED},
      {"in two planes",
       [](auto& app, auto* l, auto*, auto* s, auto*) {
         app.coincident(l, s), app.coincident(l, app.fixed(app.plane({0, 0, 1}, {0, 0, 1})));
       },
       HXL3_G_WELL_DEFINED},
      {"on a cylinder",
       [](auto& app, auto* l, auto*, auto*, auto*) {
         // A line on a cylinder runs parallel to its axis but can still be carried around it.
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

// Each kind for itself, so that a failure tells which.
TEST(models, of_a_line_beside_a_parallel_one_keep_it_on_its_side) {
  // The first line leans so that it meets the axis far down, at z = -447, and the shortest
  // distance between the two tells nothing of the side. The place at x = 9 has to decide, and
  // moves out by 1 at the same height. The last direction points the other way, which is parallel
  // as well.
  for (const vec& askew : {vec{0.02, 0, 1}, vec{-0.02, 0.02, 1}, vec{0.3, 0.1, -1}}) {
    application app;
    auto* axis = app.fixed(app.line({}, {0, 0, 1}));
    auto* beside = app.line({9, 0, 3}, unit(askew));
    app.parallel(axis, beside);
    app.distance(axis, beside, 10);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(beside->at - vec{10, 0, 3}), 1e-7);
  }
}

TEST(models, of_every_kind_are_solved_to_where_they_were_measured) {
  const struct {
    const char* name;
    void (random_model::*add)();
  } kinds[] = {{"planes", &random_model::add_plane},
               {"spheres", &random_model::add_sphere},
               {"cylinders", &random_model::add_cylinder},
               {"circles", &random_model::add_circle}};
  for (const auto& kind : kinds) {
    SCOPED_TRACE(kind.name);
    int away = 0, unsolved = 0;
    for (unsigned seed = 0; seed < 200; ++seed) {
      random_model model(seed);
      for (int i = 0; i < 5; ++i) (model.*kind.add)();
      model.disturb(1e-5);
      model.app.evaluate();
      away += model.count_away();
      const verdict holds = model.app.satisfied();
      // All failures are counted, but only the first three of a kind are printed with their seeds.
      if (!holds && unsolved++ < 3) std::printf("%s %u: %s\n", kind.name, seed, holds.objections.c_str());
    }
    EXPECT_EQ(unsolved, 0);
    EXPECT_EQ(away, 0);
  }
}

}  // namespace
