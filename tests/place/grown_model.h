/*
 * Builds random geometry whose solution is known beforehand, to try the solver on. Growing adds
 * parts at their true places and records constraints as closures, with values measured there.
 * Drawing then makes the geometry in app and runs the closures, so all growth has to come first.
 * After that the drawn geometry can be disturbed and evaluated by the caller, and is compared with
 * the true places at the end. One seeded generator makes all choices, so the seed and the order of
 * calls determine the model within one build.
 */
#pragma once

#include <algorithm>
#include <functional>
#include <random>

#include "application/application.h"

// A model of points, lines and planes, each of which is placed from earlier ones. It is made as its
// constraints ask, then drawn in any order and disturbed.
class grown_model {
 public:
  // Fifteen fixed parts, five of each type, are the ground for all later ones. They give pick
  // something to find from the start.
  explicit grown_model(unsigned seed) : random_(seed) {
    for (int i = 0; i < 5; ++i)
      for (HXL3_g_type type : {HXL3_POINT, HXL3_LINE, HXL3_PLANE})
        add(type, place(), direction()).is_fixed = true;
  }

  void grow(int count) {
    while (count-- > 0) {
      // Parts tied to an earlier one would go on narrowing the choice of pick, which doesn't
      // return before it finds one that fits.
      tied_.clear();
      // One number chooses both type and recipe: 0 to 5 a point, 6 to 12 a line, 13 to 17 a plane.
      // For example, 9 becomes grow_line(3).
      const auto how = static_cast<unsigned>(random_() % 18);
      how < 6 ? grow_point(how) : how < 13 ? grow_line(how - 6) : grow_plane(how - 13);
    }
  }
  void draw() {
    std::vector<part*> order;
    for (part& each : parts_) order.push_back(&each);
    std::ranges::shuffle(order, random_);
    for (part* each : order) each->drawn = draw(*each, each->at, each->along);
    std::ranges::shuffle(constraints_, random_);
    // The closures read drawn when they run, so all parts have to be drawn before the first of
    // them.
    for (const auto& constrain : constraints_) constrain();
  }
  // Every part has an image in one mirror, and each constraint is said of the parts or of their images.
  void draw_with_images() {
    in_memory::geometry* mirror = app.fixed(app.plane({}, direction()));
    // The mirror goes through the origin, so one formula serves places and directions. With a
    // normal of (0, 0, 1), (1, 2, 3) becomes (1, 2, -3).
    const auto reflected = [&](const vec& v) { return v - (2 * dot(v, mirror->along)) * mirror->along; };
    for (part& each : parts_) {
      each.drawn = draw(each, each.at, each.along);
      each.image = draw(each, reflected(each.at), reflected(each.along));
      if (!each.is_fixed) app.symmetric(each.drawn, each.image, mirror);
    }
    for (const auto& constrain : constraints_) {
      // All parts are swapped together, so a constraint doesn't mix parts with images. Distances
      // and angles are the same in a mirror, so the recorded values hold for either. A swap lasts
      // until the next odd number.
      if (random_() % 2)
        for (part& each : parts_) std::swap(each.drawn, each.image);
      constrain();
    }
  }
  void disturb(double by) {
    for (part& each : parts_) {
      if (each.is_fixed) continue;
      // With by = 0.01, each coordinate shifts by up to 0.1. Fixed parts are left out, since the
      // solver couldn't bring them back.
      each.drawn->at = each.drawn->at + by * place();
      each.drawn->along = unit(each.drawn->along + by * place());
    }
  }

  int count_away() const {  // that aren't where they were made, or could be elsewhere
    return static_cast<int>(std::ranges::count_if(parts_, [this](const part& each) {
      // A line may have slid along itself and a plane within itself, so just the offset across the
      // line or along the normal counts. A reversed direction does count, as a turn of 2.
      const vec offset = each.drawn->at - each.at;
      const double away = each.type == HXL3_POINT  ? length(offset)
                          : each.type == HXL3_LINE ? length(cross(offset, each.along))
                                                   : std::abs(dot(offset, each.along));
      const double turned = each.type == HXL3_POINT ? 0.0 : length(each.drawn->along - each.along);
      return away + turned > 1e-4 || (!each.is_fixed && each.drawn->status != HXL3_G_WELL_DEFINED);
    }));
  }

  application app;

 private:
  struct part {
    HXL3_g_type type;
    vec at, along;
    bool is_fixed = false;
    in_memory::geometry* drawn = nullptr;
    in_memory::geometry* image = nullptr;
  };

  in_memory::geometry* draw(const part& of, const vec& at, const vec& along) {
    in_memory::geometry* drawn = of.type == HXL3_POINT  ? app.point(at)
                                 : of.type == HXL3_LINE ? app.line(at, along)
                                                        : app.plane(at, along);
    return of.is_fixed ? app.fixed(drawn) : drawn;
  }

  double number() { return std::uniform_real_distribution(-10.0, 10.0)(random_); }
  vec place() { return {number(), number(), number()}; }
  vec direction() { return unit(place()); }
  vec either_way(const vec& along) { return random_() % 2 ? along : -1.0 * along; }
  vec place_in(const part& plane) {
    const vec p = place();
    // Takes off the height over the plane, which needs a unit normal. For the plane z = 2, (1, 2,
    // 5) becomes (1, 2, 2).
    return p - dot(p - plane.at, plane.along) * plane.along;
  }
  part& add(HXL3_g_type type, const vec& at, const vec& along = {0, 0, 1}) {
    // The new part counts as tied too, so that what is picked for it afterwards is well apart from
    // it.
    return *tied_.emplace_back(&parts_.emplace_back(type, at, along));
  }

  // One that is well apart from the new part, and from what that is tied to already.
  part& pick(HXL3_g_type type) {
    for (;;) {
      part& found = parts_[random_() % parts_.size()];
      if (found.type == type &&
          std::ranges::none_of(tied_, [&](part* each) { return is_near(found, *each); }))
        return *tied_.emplace_back(&found);
    }
  }
  // Also one point behind the other, for whoever looks along a line that both are tied to.
  bool is_near(const part& a, const part& b) const {
    // For lines and planes just the directions matter. A sine below 0.1, about 5.7 degrees, is too
    // parallel, however far apart they are.
    if (a.type != HXL3_POINT && b.type != HXL3_POINT) return length(cross(a.along, b.along)) < 0.1;
    const vec offset = a.at - b.at;
    // A point isn't near a line or plane, wherever it lies, as their types differ.
    return a.type == b.type && (length(offset) < 0.5 || std::ranges::any_of(tied_, [&](const part* each) {
                                  return each->type == HXL3_LINE && length(cross(offset, each->along)) < 0.5;
                                }));
  }

  // --- Constraints, with the values that hold ---

  template <typename... Value>
  void ask(in_memory::dimension* (application::*make)(in_memory::geometry*, in_memory::geometry*, Value...),
           part& a, part& b, Value... value) {
    // Capturing the references binds the closure to the parts themselves, which outlive this call.
    // The values are copied.
    constraints_.push_back([=, this, &a, &b] { (app.*make)(a.drawn, b.drawn, value...); });
  }
  void on(part& a, part& b) { ask(&application::coincident, a, b); }
  void along(part& a, part& b) {
    // Chosen now and not in the closure, so that running the closures takes no random numbers.
    const bool asks_for_sense = random_() % 2;
    constraints_.push_back([=, this, &a, &b] {
      auto* parallel = app.parallel(a.drawn, b.drawn);
      if (asks_for_sense)
        parallel->aligned(dot(a.along, b.along) > 0 ? HXL3_ALIGNMENT_ALIGN : HXL3_ALIGNMENT_ANTI_ALIGN);
    });
  }
  void across(part& a, part& b) { ask(&application::perpendicular, a, b); }
  void at_angle(part& a, part& b) { ask(&application::angle, a, b, std::acos(dot(a.along, b.along))); }
  void at_distance(part& a, HXL3_g_type type, int count = 1) {
    for (; count > 0; --count) {
      part& b = pick(type);
      // One of the two has to be a point. For a line along z through the origin and the point (3,
      // 4, 7), the value is 5.
      const part &point = a.type == HXL3_POINT ? a : b, &other = a.type == HXL3_POINT ? b : a;
      const vec offset = point.at - other.at;
      ask(&application::distance, a, b,
          other.type == HXL3_POINT  ? length(offset)
          : other.type == HXL3_LINE ? length(cross(offset, other.along))
                                    : std::abs(dot(offset, other.along)));
    }
  }

  // --- What is held by them ---

  void grow_point(unsigned how) {
    // Three conditions place a point. Lying on a line counts for two and needs one distance more,
    // lying on a plane counts for one and needs two.
    if (how < 2) {
      part& line_or_plane = pick(how == 0 ? HXL3_LINE : HXL3_PLANE);
      part& p = add(HXL3_POINT,
                    how == 0 ? line_or_plane.at + number() * line_or_plane.along : place_in(line_or_plane));
      on(p, line_or_plane);
      return at_distance(p, HXL3_POINT, how == 0 ? 1 : 2);
    }
    part& p = add(HXL3_POINT, place());
    if (how == 5) at_distance(p, HXL3_LINE);
    // For 2, 3 and 4 this gives 0, 1 and 2 planes, with 3, 2 and 1 points. For 5 it is a line and
    // two planes. All add up to three distances.
    const int planes = how == 5 ? 2 : static_cast<int>(how) - 2;
    at_distance(p, HXL3_PLANE, planes);
    at_distance(p, HXL3_POINT, how == 5 ? 0 : 3 - planes);
  }

  // A line has four freedoms, two of direction and two of place, and each recipe takes all four.
  // Being parallel, or lying on a point or in a plane, takes two; an angle or a distance takes
  // one.
  void grow_line(unsigned how) {
    if (how < 2) {  // parallel to a line, or normal to a plane
      part& guide = pick(how == 0 ? HXL3_LINE : HXL3_PLANE);
      part& l = add(HXL3_LINE, place(), either_way(guide.along));
      along(l, guide);
      return at_distance(l, HXL3_POINT, 2);
    }
    if (how == 2) {
      part &p = pick(HXL3_POINT), &q = pick(HXL3_POINT);
      part& l = add(HXL3_LINE, p.at, unit(q.at - p.at));
      on(l, p);
      return on(l, q);
    }
    if (how == 3) {
      part& p = pick(HXL3_POINT);
      part& l = add(HXL3_LINE, p.at, direction());
      on(l, p);
      at_angle(l, pick(HXL3_LINE));
      return at_distance(l, HXL3_POINT);
    }
    if (how == 4) {
      part& s = pick(HXL3_PLANE);
      part& l = add(HXL3_LINE, place_in(s), unit(cross(s.along, place())));
      on(l, s);
      return at_distance(l, HXL3_POINT, 2);
    }
    part& guide = pick(HXL3_LINE);
    part& l = add(HXL3_LINE, place(), how == 5 ? direction() : unit(cross(guide.along, place())));
    how == 5 ? at_angle(l, guide) : across(l, guide);
    at_angle(l, pick(HXL3_LINE));
    at_distance(l, HXL3_POINT, 2);
  }

  // A plane has three freedoms, two of its normal and one of its height. Three points take them,
  // or a line and an angle, or a parallel plane and a distance, or two angles and a distance.
  void grow_plane(unsigned how) {
    if (how == 0) {
      part &a = pick(HXL3_POINT), &b = pick(HXL3_POINT), &c = pick(HXL3_POINT);
      part& s = add(HXL3_PLANE, a.at, unit(cross(b.at - a.at, c.at - a.at)));
      for (part* p : {&a, &b, &c}) on(s, *p);
      return;
    }
    if (how == 1) {
      part& l = pick(HXL3_LINE);
      part& s = add(HXL3_PLANE, l.at, unit(cross(l.along, place())));
      on(s, l);
      return at_angle(s, pick(HXL3_PLANE));
    }
    part& guide = pick(HXL3_PLANE);
    part& s = add(HXL3_PLANE, place(),
                  how == 2   ? either_way(guide.along)
                  : how == 3 ? unit(cross(guide.along, place()))
                             : direction());
    how == 2 ? along(s, guide) : how == 3 ? across(s, guide) : at_angle(s, guide);
    if (how != 2) at_angle(s, pick(HXL3_PLANE));
    at_distance(s, HXL3_POINT);
  }

  std::mt19937 random_;
  // A deque, because growing it at the end leaves references to its elements valid, and the
  // closures and tied_ hold such references.
  std::deque<part> parts_;
  std::vector<part*> tied_;
  std::vector<std::function<void()>> constraints_;
};
