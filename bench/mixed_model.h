/*
 * Draws geometry whose constraints hold by construction, then shifts all free geometry slightly so
 * that a solver has something to do. The constructor runs the whole process: ground() supplies
 * fixed partners, and each later group starts as a copy of an earlier one in near_ and gains
 * members through add_any() or add_body(). These pick partners from near_ and return false before
 * creating anything if the partners are missing or badly placed. The shift comes last because
 * constraint values and later geometry are computed from the exact positions.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <random>
#include <utility>
#include <vector>

#include "application/application.h"

// A random, well-constrained assembly of points, lines, planes, circles, cylinders, spheres and bodies.
// Geometries come in groups. Each group is constrained to an earlier one, the first to fixed geometry. The
// constraints get their values from the drawn geometry, which is then perturbed.
class mixed_model {
 public:
  using geometry = in_memory::geometry;
  using dimension = in_memory::dimension;

  application app;
  std::vector<geometry*> free;  // a body counts as one
  std::vector<dimension*> dimensions;
  dimension* last_distance = nullptr;

  mixed_model(int n, bool has_only_bodies, unsigned seed) : app(1e-8, 1000), random_(seed) {
    std::vector<group> groups{ground()};
    while (count() < n) {
      // Group k starts from group (k - 1) / 3, so groups 1 to 3 build on the ground, 4 to 6 on
      // group 1, and chains of dependence stay short.
      near_ = groups[(groups.size() - 1) / 3];
      near_.centre = near_.centre + 60.0 * any_direction();
      // New members are appended, so the first `inherited` entries are exactly the copied ones and
      // can be erased as a block.
      const auto inherited = static_cast<std::ptrdiff_t>(near_.members.size());
      const int full = std::min(n, count() + group_size);
      for (int tries = 0; tries < 100 && count() < full; ++tries) has_only_bodies ? add_body() : add_any();
      // An incomplete group had too few partners, so it also leaves its inherited ones to the next groups.
      if (count() >= full) near_.members.erase(near_.members.begin(), near_.members.begin() + inherited);
      groups.push_back(std::move(near_));
    }
    // Fixed geometry is not in `free` and stays put. A body turns about its first member, its
    // bottom plane, so its parts keep their relative positions.
    for (geometry* each : free) {
      const vec off = number(0.2, 0.4) * any_direction();
      const vec& about = each->members.empty() ? each->at : each->members.front()->at;
      move(*each, motion::translation(off) * motion::rotation(about, any_direction(), 0.005));
    }
  }

  int count() const { return static_cast<int>(free.size()); }

  // All constraints are satisfied, and all geometry is well defined.
  bool is_solved() {
    const auto is_defined = [](const geometry* g) { return g->status == HXL3_G_WELL_DEFINED; };
    const auto is_met = [](const dimension* d) { return d->status == HXL3_D_SOLVED; };
    return std::ranges::all_of(free, is_defined) && std::ranges::all_of(dimensions, is_met) &&
           app.satisfied();
  }

 private:
  static constexpr int group_size = 12;

  struct group {
    vec centre;
    std::vector<geometry*> members;  // those of its bodies, too
  };
  struct body {
    geometry *bottom, *top, *side, *pin, *corner, *set = nullptr;
  };

  // --- Partners for constraints ---

  group ground() {
    // The body made below enters near_ through make_body(). It is needed even here, since
    // add_body() accepts only planes that belong to a body.
    const auto add_fixed = [this](geometry* made) { near_.members.push_back(app.fixed(made)); };
    for (const vec& at : {vec{0, 0, 0}, vec{100, 0, 10}, vec{20, 100, 0}}) add_fixed(app.point(at));
    for (const vec& normal : {vec{0, 0, 1}, vec{1, 0, 0}, vec{0, 1, 0}}) add_fixed(app.plane({}, normal));
    add_fixed(app.line({5, 5, 0}, {0, 0, 1}));
    app.fixed(make_body({50, 50, 0}, {0, 0, 1}, {1, 0, 0}).set);
    return std::exchange(near_, {});
  }

  geometry* any(HXL3_g_type type) {
    std::vector<geometry*> found;
    for (geometry* each : near_.members)
      if (each->type == type) found.push_back(each);
    // Null if the group has no such member; callers must check.
    return found.empty() ? nullptr : found[random_() % found.size()];
  }
  // The type is chosen first, so this can return null although a member of the other type exists.
  geometry* any(HXL3_g_type one, HXL3_g_type other) { return any(one_in(2) ? one : other); }

  bool one_in(unsigned n) { return random_() % n == 0; }
  double number(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }
  vec any_direction() {
    for (;;) {
      const vec made{number(-1, 1), number(-1, 1), number(-1, 1)};
      // Dropping points outside the unit ball keeps the cube's corners from being favoured, and
      // dropping those near zero keeps unit() well conditioned.
      if (length(made) < 1 && length(made) > 0.1) return unit(made);
    }
  }
  vec any_place() { return near_.centre + number(10, 50) * any_direction(); }

  // Nearest point on a plane or line; `along` must have unit length. With g.at at the origin,
  // along {0, 0, 1} and place {3, 4, 12}, a plane gives {3, 4, 0} and a line {0, 0, 12}.
  static vec onto(const geometry& g, const vec& place) {
    const double along = dot(place - g.at, g.along);
    return g.type == HXL3_PLANE ? place - along * g.along : g.at + along * g.along;
  }

  static void move(geometry& g, const motion& by) {
    for (geometry* member : g.members) member->move(by);
    g.move(by);
  }

  // --- Constraints and geometry ---

  void add(dimension* made) { dimensions.push_back(made); }
  // The value is unsigned: to a plane it is measured along the normal, otherwise between the two
  // `at` points.
  void add_distance(geometry* of, geometry* from) {
    const vec away = of->at - from->at;
    last_distance =
        app.distance(of, from, from->type == HXL3_PLANE ? std::abs(dot(away, from->along)) : length(away));
    add(last_distance);
  }
  bool add(geometry* made) {
    free.push_back(made);
    near_.members.push_back(made);
    return true;
  }

  bool add_any() {
    switch (random_() % 10) {
      case 0:
      case 1:
      case 2: return add_point();
      case 3: return add_line();
      case 4: return add_plane();
      case 5: return add_circle();
      case 6: return add_cylinder();
      case 7: return add_sphere();
      default: return add_body();
    }
  }

  // On a line, a plane or neither. Distances determine its other coordinates.
  bool add_point() {
    vec at = any_place();
    geometry* on = one_in(2) ? any(HXL3_LINE, HXL3_PLANE) : nullptr;
    std::vector<vec> normals;  // gradients of its constraints, nearly perpendicular
    if (on) {
      at = onto(*on, at);
      if (on->type == HXL3_LINE) normals.push_back(across(on->along));
      normals.push_back(on->type == HXL3_LINE ? cross(on->along, normals[0]) : on->along);
    }
    std::vector<geometry*> from;
    // A line already gives two normals and a plane one, so one, two or, without either, three
    // distances follow. The limits of 5 also reject the plane that the point lies on, as its
    // distance is 0.
    while (normals.size() < 3) {
      geometry* each = any(HXL3_POINT, HXL3_PLANE);
      if (!each || length(at - each->at) < 5) return false;
      if (each->type == HXL3_PLANE && std::abs(dot(at - each->at, each->along)) < 5) return false;
      normals.push_back(each->type == HXL3_PLANE ? each->along : unit(at - each->at));
      from.push_back(each);
    }
    // The determinant is 1 for perpendicular unit normals and 0 if one partner was drawn twice, so
    // this keeps the point's position clearly determined.
    if (std::abs(dot(normals[0], cross(normals[1], normals[2]))) < 0.4) return false;
    geometry* made = app.point(at);
    if (on) add(app.coincident(made, on));
    for (geometry* each : from) add_distance(made, each);
    return add(made);
  }

  bool add_line() {
    geometry *a = any(HXL3_POINT), *b = any(HXL3_POINT), *beside = any(HXL3_LINE, HXL3_PLANE);
    if (!a || !b) return false;
    const bool is_through_both = one_in(2);
    // Also rejects a and b being the same point, which would leave no direction.
    if (is_through_both ? length(a->at - b->at) < 20 : !beside) return false;
    // For a plane, `along` is the normal, so a line "parallel" to it stands upright on it.
    geometry* made = app.line(a->at, is_through_both ? unit(b->at - a->at) : beside->along);
    add(app.coincident(made, a));
    add(is_through_both ? app.coincident(made, b) : app.parallel(made, beside));
    return add(made);
  }

  bool add_plane() {
    geometry *a = any(HXL3_POINT), *b = any(HXL3_POINT), *c = any(HXL3_POINT);
    geometry* beside = any(HXL3_LINE, HXL3_PLANE);
    if (!a || !b || !c) return false;
    const vec normal = cross(b->at - a->at, c->at - a->at);
    const bool is_through_all = one_in(2);
    // The cross product is twice the triangle's area: legs of 20 and 25 at a right angle just
    // pass, while repeated or collinear points give 0.
    if (is_through_all ? length(normal) < 500 : !beside) return false;
    geometry* made = app.plane(a->at, is_through_all ? unit(normal) : beside->along);
    add(app.coincident(made, a));
    if (is_through_all)
      for (geometry* each : {b, c}) add(app.coincident(made, each));
    else
      add(app.parallel(made, beside));
    return add(made);
  }

  bool add_circle() {
    geometry *plane = any(HXL3_PLANE), *around = any(HXL3_POINT);
    if (!plane || !around) return false;
    // The centre is the foot of the point on the plane, so the point itself may lie off the plane.
    geometry* made = app.circle(onto(*plane, around->at), plane->along, number(2, 10));
    add(app.coincident(made, plane));
    add(app.concentric(made, around));
    add(app.radius(made, made->radius));
    return add(made);
  }
  bool add_cylinder() {
    geometry* around = any(HXL3_LINE);
    if (!around) return false;
    geometry* made = app.cylinder(around->at, around->along, number(2, 10));
    add(app.concentric(made, around));
    add(app.radius(made, made->radius));
    return add(made);
  }
  bool add_sphere() {
    geometry* around = any(HXL3_POINT);
    if (!around) return false;
    geometry* made = app.sphere(around->at, number(2, 10));
    add(app.concentric(made, around));
    add(app.radius(made, made->radius));
    return add(made);
  }

  // --- Bodies ---

  body make_body(const vec& at, const vec& up, const vec& aside) {
    const double height = number(10, 30), width = number(10, 30);
    const vec far = at + height * up + width * aside;
    body made{.bottom = app.plane(at, -up),
              .top = app.plane(far, up),
              .side = app.plane(far, aside),
              .pin = app.line(at, up),
              .corner = app.point(far + width * cross(up, aside))};
    // add_body() reads top, side and pin by their positions 1, 2 and 3, so this order must stay.
    made.set = app.set({made.bottom, made.top, made.side, made.pin, made.corner});
    near_.members.insert(near_.members.end(), made.set->members.begin(), made.set->members.end());
    return made;
  }

  // On or above another body and coaxial with it, or with its corner at a point. Its faces are parallel to
  // those of the other body.
  bool add_body() {
    geometry *plane = any(HXL3_PLANE), *place = any(HXL3_POINT);
    if (!plane || !plane->set || !place) return false;
    const std::vector<geometry*>& host = plane->set->members;
    geometry *top = host[1], *side = host[2], *pin = host[3];
    if (one_in(3)) {
      // Up and aside are swapped against the host. The body is built at the origin first because
      // its corner depends on the height and width drawn in make_body(); the move then brings that
      // corner to the point.
      const body made = make_body({}, side->along, top->along);
      move(*made.set, motion::translation(place->at - made.corner->at));
      add(app.coincident(made.corner, place));
      add(app.parallel(made.bottom, side));
      add(app.parallel(made.side, top));
      free.push_back(made.set);
    } else {
      const double gap = one_in(2) ? number(5, 10) : 0.0;
      // Projecting the top's point onto the pin gives the spot where the host's axis leaves its
      // top. The new pin starts there or `gap` above it, so the constraints below already hold.
      const body made = make_body(onto(*pin, top->at) + gap * top->along, top->along, side->along);
      gap > 0 ? add_distance(made.bottom, top) : add(app.coincident(made.bottom, top));
      add(app.coincident(made.pin, pin));
      add(app.parallel(made.side, side));
      free.push_back(made.set);
    }
    return true;
  }

  // All draws share this generator, so one more or one fewer changes everything drawn after it for
  // a given seed.
  std::mt19937 random_;
  group near_;  // the present group, with the partners that it inherits
};
