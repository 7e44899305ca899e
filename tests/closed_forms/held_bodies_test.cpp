// Of random bodies that known geometry holds, nearly all are placed in closed form.

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "application/application.h"
#include "closed_forms/closed_form.h"
#include "foundation/transform_3d.h"
#include "interface/enumeration_names.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"

namespace {

using in_memory::geometry;

// A model filled from one random sequence. It adds bodies at random places, and known geometry
// that fits them where they are, so that the constraints hold from the start and a solution is
// known to exist. Equal seeds give equal models with the same standard library.
class drawing : public application {
 public:
  explicit drawing(unsigned seed) : random_(seed) {}

  // From 0 to n - 1; n has to be positive.
  int below(int n) { return static_cast<int>(random_() % static_cast<unsigned>(n)); }
  double number(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }
  vec place() {
    const double x = number(-6, 6), y = number(-6, 6);
    return {x, y, number(-6, 6)};
  }
  vec direction() { return unit(place()); }
  // A random unit vector square to the given one. A direction parallel to it would leave nothing
  // to normalise, which random numbers practically don't produce.
  vec beside(const vec& along) { return unit(cross(along, direction())); }

  // Place, direction and size are drawn for every type, also where one of them isn't used, so the
  // type doesn't change what is drawn next. A type that isn't named here becomes a circle.
  geometry* add(HXL3_g_type type) {
    const vec at = place(), along = direction();
    const double size = number(0.5, 3);
    geometry* made = type == HXL3_POINT      ? point(at)
                     : type == HXL3_LINE     ? line(at, along)
                     : type == HXL3_PLANE    ? plane(at, along)
                     : type == HXL3_SPHERE   ? sphere(at, size)
                     : type == HXL3_CYLINDER ? cylinder(at, along, size)
                                             : circle(at, along, size);
    // The size gets a dimension of its own, so that a radius isn't one more thing left to be
    // determined.
    if (made->radius > 0) radius(made, size);
    return made;
  }

  // Where it is, by something known that it touches, lies on or leans against; half of that may be bent.
  void hold(geometry* held, bool by_bent) {
    const bool is_point = held->type == HXL3_POINT, is_plane = held->type == HXL3_PLANE;
    // The normal at the place of contact: free to choose for a point or sphere, given for a plane,
    // and square to the axis or direction for the rest.
    const vec outward = is_point || held->type == HXL3_SPHERE ? direction()
                        : is_plane                            ? held->along
                                                              : beside(held->along);
    vec at = held->at + held->radius * outward;
    if (held->type == HXL3_CIRCLE)
      return by_bent && below(2) ? hold_by_bent(held, at, outward) : hold_circle(held, at, outward);
    // This shift stays within the plane, as the next one stays on the line or cylinder. It spreads
    // the contacts, so that several of them can determine more than one at the same place would.
    if (is_plane) at = at + 4 * beside(outward);
    if (held->type == HXL3_LINE || held->type == HXL3_CYLINDER) at = at + number(-4, 4) * held->along;
    if (by_bent && below(2)) return hold_by_bent(held, at, outward);
    const double size = number(0.5, 3);
    const auto touches = [&](geometry* known) {
      is_point ? coincident(held, fixed(known)) : tangent(held, fixed(known));
    };
    switch (below(5)) {
      // With its centre one radius further out, the sphere touches the body from outside, exactly
      // at the chosen place. The cylinder below does the same with its axis.
      case 0: return touches(sphere(at + size * outward, size));
      case 1: return touches(cylinder(at + size * outward, beside(outward), size));
      // The distance counts from the centre, axis or plane, so the body's radius is part of it:
      // for a radius of 2 and a size of 1, the point is 3 away.
      case 2: return void(distance(held, fixed(point(at + size * outward)), held->radius + size));
      case 3:
        // A plane through this place with this normal would be the held plane itself, so it gets
        // an angle instead.
        if (is_plane) return lean(held);
        return void(held->radius > 0 ? tangent(held, fixed(plane(at, outward)))
                                     : coincident(held, fixed(plane(at, outward))));
      default:
        return is_point || held->type == HXL3_SPHERE ? void(coincident(held, fixed(point(at)))) : lean(held);
    }
  }

 private:
  void lean(geometry* held) {
    const vec against = direction();
    // The angle is measured between the directions as they are, both of length 1, so it holds
    // already. Where the known line runs through doesn't matter for it.
    angle(held, fixed(line(place(), against)), std::acos(dot(against, held->along)));
  }
  // It bulges towards the place, and touches there what has that normal.
  void hold_by_bent(geometry* held, const vec& at, const vec& outward) {
    // A curve that touches a circle or line has to share its tangent there. For other bodies any
    // direction square to the normal will do.
    const vec along = held->type == HXL3_CIRCLE ? cross(held->along, outward)
                      : held->type == HXL3_LINE ? held->along
                                                : beside(outward);
    const vec third = cross(outward, along);
    const double bend = number(0.02, 0.2), other_bend = number(0.02, 0.2);
    // The functions keep copies of all that they use, because the model still calls them after
    // this method has returned.
    const in_memory::curve_function run = [=](double t) -> in_memory::curve_point {
      // At t = 0 it is at the place, with the tangent along. Elsewhere it is bend * t * t further
      // out, for example 0.8 at t = 2 with a bend of 0.2, so that it touches only there.
      return {at + t * along + bend * t * t * outward, along + 2 * bend * t * outward, 2 * bend * outward};
    };
    const in_memory::surface_function bulge = [=](double u, double v) -> in_memory::surface_point {
      return {at + u * along + v * third + (bend * u * u + other_bend * v * v) * outward,
              along + 2 * bend * u * outward,
              third + 2 * other_bend * v * outward,
              2 * bend * outward,
              {},
              2 * other_bend * outward};
    };
    const int shape = below(3);
    // The sweep's rulings are square to the normal, so it touches the same tangent plane. The
    // ranges contain the contact at 0, but not in their middle.
    geometry* known = fixed(shape == 0   ? curve(run, {-4, 5})
                            : shape == 1 ? sweep(run, third, {-4, 5})
                                         : surface(bulge, {-4, 5}, {-4, 5}));
    held->type == HXL3_POINT ? coincident(held, known) : tangent(held, known);
  }
  // The place is on the circle. What holds it is, in turn, a point on it, its tangent there, the
  // plane it lies in, or a plane that touches it from outside.
  void hold_circle(geometry* held, const vec& at, const vec& outward) {
    switch (below(4)) {
      case 0: return void(coincident(held, fixed(point(at))));
      case 1: return void(tangent(held, fixed(line(at, cross(held->along, outward)))));
      case 2: return void(coincident(held, fixed(plane(at, held->along))));
      default: return void(tangent(held, fixed(plane(at, outward))));
    }
  }

  std::mt19937 random_;
};

// The set has to stay last: features of a set are drawn from the first six, so that a set never
// contains another.
constexpr HXL3_g_type kinds[] = {HXL3_POINT,    HXL3_LINE,   HXL3_PLANE, HXL3_SPHERE,
                                 HXL3_CYLINDER, HXL3_CIRCLE, HXL3_SET};

// Moves a body off its place. Whether it finds back in closed form.
bool finds_back(drawing& model, HXL3_g_node& body, bool may_be_loose) {
  const vec along = model.direction(), away = model.direction();
  // The squares of the last two numbers add up to 0.01 + 0.99 = 1, as those of a sine and a cosine
  // must. The turn is about the body's own centroid, so it doesn't also carry the body far away.
  HXL3_transform_3d off =
      HXL3_transform_3d::rotation_about(body.centroid(), {along.x, along.y, along.z}, 0.1, std::sqrt(0.99));
  off.translation += 0.3 * HXL3_vec_3d(away.x, away.y, away.z);
  body.geometry->apply_current(off);
  HXL3_g_node* const moved[] = {&body};
  // The members of a set have to be taken along before constraints are collected, as it is the
  // members that these refer to.
  HXL3_let_members_follow(moved);
  HXL3_linked_bodies alone;
  alone.add_with_constraints(body);
  return HXL3_place_in_closed_form(body, alone.constraints, may_be_loose) == HXL3_placed::there;
}

void expect_most_find_back(HXL3_g_type kind, bool by_bent, int enough, bool is_loose = false) {
  SCOPED_TRACE(HXL3_name_of(kind));
  const bool is_set = kind == HXL3_SET;
  const HXL3_g_node_status expected = is_loose ? HXL3_G_UNDER_DEFINED : HXL3_G_WELL_DEFINED;
  int held = 0, found = 0;
  // Seeds are tried until enough models are usable. One that isn't solved, or that its random
  // constraints leave with another status, is skipped and doesn't count.
  for (unsigned seed = 0; held < enough; ++seed) {
    drawing model(seed);
    geometry* body = is_set ? model.set({}) : model.add(kind);
    // A rigid body has six freedoms, which six holds can take away and two often don't. In a set,
    // each hold gets a new feature of its own.
    for (int i = 0; i < (is_loose ? 2 : 6); ++i) {
      geometry* feature = is_set ? model.add(kinds[model.below(6)]) : body;
      if (is_set) model.move_to_set(feature, body);
      model.hold(feature, by_bent);
    }
    model.evaluate();
    if (!model.satisfied() || model.status(body) != expected) continue;
    ++held;
    found += finds_back(model, *model.node(body), is_loose);
  }
  // For what is loose, the equations may know a nearer place.
  const double share = !by_bent ? 0.9 : is_loose ? 0.7 : 0.75;
  // Without bent geometry, 0.9 * 300 = 270, so at least 271 of 300 have to be found.
  EXPECT_GT(found, share * enough) << found;
}

TEST(held_bodies, hardly_ever_need_equations) {
  for (const HXL3_g_type kind : kinds) expect_most_find_back(kind, false, 300);
}

TEST(held_bodies, seldom_need_equations_on_curves_and_surfaces) {
  for (const HXL3_g_type kind : kinds) expect_most_find_back(kind, true, 20);
}

TEST(loose_bodies, hardly_ever_need_equations) {
  for (const HXL3_g_type kind : kinds) expect_most_find_back(kind, false, 100, true);
}

TEST(loose_bodies, seldom_need_equations_on_curves_and_surfaces) {
  for (const HXL3_g_type kind : kinds) expect_most_find_back(kind, true, 20, true);
}

// Three points determine the place of a wire, however far its ends are from them.
TEST(held_bodies, have_no_freedom_however_long_they_are) {
  const auto wire_from = [](const vec& start) {
    return [start](double t) -> in_memory::curve_point {
      return {start + vec{t, 0.3 * t * t, 0.09 * t * t * t}, {1, 0.6 * t, 0.27 * t * t}, {0, 0.6, 0.54 * t}};
    };
  };
  for (const double half_length : {5.0, 50.0}) {
    application app;
    auto* wire = app.curve(wire_from({0.1, -0.2, 0.1}), {-half_length, half_length});
    // The points are on the wire's shape without its initial offset, so it has to move. They
    // aren't on one straight line: at t = 3 the point is (3, 2.7, 2.43). The longer wire ends as
    // far out as (50, 750, 11250), where a tiny turn is a large motion.
    for (const double t : {-2.0, 0.0, 3.0})
      app.coincident(app.fixed(app.point(wire_from({})(t).point)), wire);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(wire), HXL3_G_WELL_DEFINED) << half_length;
  }
}

// However it turns on the floor, its faces are as far apart.
TEST(loose_bodies, need_no_equations_to_have_no_place) {
  application app;
  const vec z{0, 0, 1};
  geometry *floor = app.fixed(app.plane({}, z)), *seat = app.plane(3 * z, z), *top = app.plane(9 * z, z);
  geometry* chair = app.set({seat, top});
  app.distance(floor, seat, 3);
  app.distance(floor, top, 9);
  app.evaluate();
  HXL3_linked_bodies alone;
  alone.add_with_constraints(*app.node(chair));
  // Seat and top are 6 apart within the rigid chair. Whichever distance becomes 7, the faces would
  // have to be 4 or 2 apart above the floor, or 10 or 16 across it, so no place is left.
  alone.constraints.back()->dimension_data()->value_holder() = 7;
  EXPECT_EQ(HXL3_place_in_closed_form(*app.node(chair), alone.constraints, true), HXL3_placed::lost);
}

// A box is reversed in its corner. Which of its other faces turns over doesn't depend on the order in which a
// construction plan lists the constraints.
TEST(held_bodies, turn_over_alike_for_constraints_in_any_order) {
  std::vector<HXL3_vec_3d> places;
  for (const bool is_backwards : {false, true}) {
    application app;
    const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
    geometry *front = app.plane({}, x), *side = app.plane({}, y), *top = app.plane({}, z);
    HXL3_g_node& box = *app.node(app.set({front, side, top}));
    auto* const reversed = app.coincident(app.fixed(app.plane({}, x)), front);
    app.coincident(app.fixed(app.plane({}, y)), side);
    app.coincident(app.fixed(app.plane({}, z)), top);
    app.evaluate();
    reversed->alignment = HXL3_ALIGNMENT_ANTI_ALIGN;
    HXL3_linked_bodies alone;
    alone.add_with_constraints(box);
    // The alignment was changed after the evaluation, so the data has to read it again before the
    // box is placed.
    for (HXL3_d_node* d : alone.constraints) d->dimension_data()->reload_cache();
    if (is_backwards) std::ranges::reverse(alone.constraints);
    EXPECT_EQ(HXL3_place_in_closed_form(box, alone.constraints, false), HXL3_placed::there);
    places.push_back(box.geometry->current_transform().apply_to_point({1, 2, 3}));
  }
  EXPECT_LT(length(places[0] - places[1]), 1e-9);
  // Turning the front over takes x = 1 to -1. As a rigid body can't be mirrored, exactly one of
  // the other two axes has to turn over as well: (-1, -2, 3) or (-1, 2, -3). Both satisfy the
  // constraints, and the check above asks for the same one in either order.
  EXPECT_NEAR(places[0].x, -1, 1e-9);
}

}  // namespace
