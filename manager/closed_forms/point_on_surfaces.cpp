/*
 * Places a point on several offset surfaces at once. Planes, lines and points are met straight
 * away in one flat, while spheres and cylinders wait in lists. Pairs of round surfaces, or a round
 * one and the flat, are then turned into a smaller flat until nothing more can be, and a finishing
 * step for the dimension that is left places the point. Wherever there are two solutions the
 * branch is asked, by the side on which the point was, so the point keeps its old position until
 * the finishing step.
 */
#include "closed_forms/point_on_surfaces.h"

#include <algorithm>
#include <cmath>

#include "foundation/short_list.h"
#include "values/chord.h"
#include "values/cyl_3d.h"
#include "values/place_point.h"
#include "values/sph_3d.h"

namespace {

// What planes, lines and points have in common: at first all of space.
class flat {
 public:
  // 3 for all of space, 2 for a plane, 1 for a line and 0 for a point.
  int dimension() const { return dimension_; }
  const HXL3_vec_3d& point() const { return core_.point; }
  const HXL3_ray_3d& line() const { return core_; }
  HXL3_pla_3d plane() const { return {core_.point, core_.direction}; }

  // Each is false when they have nothing in common.
  bool meet(const HXL3_pla_3d& plane);
  bool meet(const HXL3_ray_3d& line);
  bool meet(const HXL3_vec_3d& point);

  HXL3_vec_3d project(const HXL3_vec_3d& p) const;

 private:
  bool contains(const HXL3_vec_3d& p) const { return coincident(project(p), p); }
  // Returns true so that meet can pass it on as its own result.
  bool narrow(int dimension, const HXL3_ray_3d& core) {
    dimension_ = dimension;
    core_ = core;
    return true;
  }

  int dimension_ = 3;
  // Not set while the dimension is 3; at 0 only its point counts.
  HXL3_ray_3d core_;  // of a plane its normal
};

bool flat::meet(const HXL3_pla_3d& other) {
  switch (dimension_) {
    case 3: return narrow(2, {other.point, other.normal});
    case 2: {
      HXL3_ray_3d common;
      const HXL3_meeting meeting = plane().intersect_plane(common, other);
      // Many common points mean that it is the same plane, so the flat stays as it is. With none
      // the result is false.
      return meeting == HXL3_meeting::one ? narrow(1, common) : meeting == HXL3_meeting::many;
    }
    case 1: {
      HXL3_vec_3d common;
      const HXL3_meeting meeting = other.intersect_line(common, core_);
      // A line that lies in the plane is kept whole.
      return meeting == HXL3_meeting::one ? narrow(0, {common, {}}) : meeting == HXL3_meeting::many;
    }
    default: return other.contains_point(core_.point);
  }
}

bool flat::meet(const HXL3_ray_3d& other) {
  HXL3_vec_3d common;
  switch (dimension_) {
    case 3: return narrow(1, other);
    case 2: {
      const HXL3_meeting meeting = plane().intersect_line(common, other);
      if (meeting == HXL3_meeting::none) return false;
      // A line within the plane is the smaller of the two, so the flat becomes that line.
      return meeting == HXL3_meeting::one ? narrow(0, {common, {}}) : narrow(1, other);
    }
    case 1: {
      const HXL3_meeting meeting = core_.intersect(common, other);
      return meeting == HXL3_meeting::one ? narrow(0, {common, {}}) : meeting == HXL3_meeting::many;
    }
    default: return other.contains_point(core_.point);
  }
}

// In all of space each point projects to itself, so the first one is always taken. A point off the
// flat leaves it unchanged.
bool flat::meet(const HXL3_vec_3d& other) { return contains(other) && narrow(0, {other, {}}); }

HXL3_vec_3d flat::project(const HXL3_vec_3d& p) const {
  switch (dimension_) {
    case 3: return p;
    case 2: return plane().project(p);
    case 1: return core_.project(p);
    default: return core_.point;
  }
}

template <typename Value>
using few = HXL3_short_list<Value, HXL3_most_surfaces>;

// What is still to be met: a flat, and round surfaces. Each step turns one of these into a part of the flat.
class placement {
 public:
  placement(HXL3_vec_3d& point, HXL3_branch& branch) : point_(point), branch_(branch) {}

  HXL3_closed_form run(std::span<const HXL3_offset_surface> surfaces) {
    for (const HXL3_offset_surface& surface : surfaces) add(surface);
    // This comes to an end, since each reduction that succeeds removes a cylinder or a sphere, and
    // a sphere is added only in exchange for a cylinder. The lists therefore never need more room
    // than the surfaces took at first.
    while (!has_failed_ && flat_.dimension() > 1 && reduce()) {
    }
    return has_failed_ ? HXL3_closed_form::failed : finish();
  }

 private:
  void add(HXL3_offset_surface surface);
  // Once failed, it stays failed, whatever is met later.
  void require(bool can_be_met) { has_failed_ |= !can_be_met; }
  HXL3_freedom_status side_of(const HXL3_vec_3d& middle, const HXL3_dir_3d& direction) {
    // A point in the middle, within the resolution, counts as not ahead.
    const bool is_ahead = dot(point_ - middle, direction) > HXL3_linear_resolution();
    return branch_.next(HXL3_freedom_status().set(is_ahead));
  }

  // Whether there was something to turn into a flat.
  bool reduce();
  bool reduce_parallel_cylinders();
  bool reduce_cylinders_in_plane();
  bool reduce_spheres();
  bool reduce_circles();
  bool reduce_sphere_on_axis();
  void continue_on_ruling(HXL3_meeting meeting, const HXL3_ray_3d& first, const HXL3_ray_3d& second);

  HXL3_closed_form finish();
  HXL3_closed_form settle(const HXL3_vec_3d& placed);
  HXL3_closed_form finish_on_line();
  HXL3_closed_form finish_in_plane();
  HXL3_closed_form finish_in_space();
  void move_along_both(const HXL3_vec_3d& start, const HXL3_freedom_status& side);

  // The caller's point. It is read as the present position until a finishing step writes to it.
  HXL3_vec_3d& point_;
  HXL3_branch& branch_;
  flat flat_;
  few<HXL3_sph_3d> spheres_;
  few<HXL3_cyl_3d> cylinders_;
  bool has_failed_ = false;
};

void placement::add(HXL3_offset_surface surface) {
  if (surface.is_line()) {
    require(flat_.meet(surface.core));
  } else if (surface.is_point()) {
    require(flat_.meet(surface.core.point));
  } else {
    // With the present distance the point already lies on the surface, so the sides can be read
    // off where it stands. The surface is a copy, and the caller's distance stays.
    if (branch_.finds_present()) surface.distance = surface.from_core(point_).distance;
    switch (surface.shape) {
      case HXL3_offset_surface::form::plane: return require(flat_.meet(surface.plane()));
      case HXL3_offset_surface::form::cylinder: return cylinders_.add({surface.core, surface.distance});
      case HXL3_offset_surface::form::sphere: return spheres_.add({surface.core.point, surface.distance});
    }
  }
}

// --- From round surfaces to flats ---

bool placement::reduce() {
  // Stops at the first reduction that succeeds; the loop in run then starts again with the new
  // dimension. The order also fixes the order in which the branch is asked, which has to match
  // that of the chosen status.
  const bool is_in_plane = flat_.dimension() == 2;
  return (is_in_plane && reduce_cylinders_in_plane()) || reduce_parallel_cylinders() ||
         (is_in_plane ? reduce_circles() : reduce_spheres()) || reduce_sphere_on_axis();
}

void placement::continue_on_ruling(HXL3_meeting meeting, const HXL3_ray_3d& first,
                                   const HXL3_ray_3d& second) {
  if (meeting == HXL3_meeting::none) return require(false);
  const HXL3_vec_3d on_first = first.project(point_), on_second = second.project(point_);
  // Halfway between the feet on both rulings. With the first at x = 3, the second at x = -3 and
  // the point at x = 1, the point is ahead of 0 and goes on with the first.
  const HXL3_vec_3d middle = 0.5 * (on_first + on_second);
  require(flat_.meet(side_of(middle, unit(on_first - on_second)).choice() ? first : second));
}

bool placement::reduce_parallel_cylinders() {
  for (int i = 0; i < cylinders_.size(); ++i)
    for (int j = i + 1; j < cylinders_.size(); ++j) {
      // Copies, because both may leave the list before they are intersected.
      const HXL3_cyl_3d a = cylinders_[i], b = cylinders_[j];
      if (!parallel(a.axis.direction, b.axis.direction)) continue;
      // The later one goes first, so that index i still holds for the second removal.
      cylinders_.remove(j);
      // Of two equal cylinders one is enough, and the flat stays as it is.
      if (a.equals(b)) return true;
      cylinders_.remove(i);
      HXL3_ray_3d first, second;
      const HXL3_meeting meeting = a.intersect_cylinder(first, second, b);
      // The ruling stands for both cylinders. With radii of 5 and axes 6 apart, the two rulings
      // lie 3 along from each axis and 4 to either side.
      continue_on_ruling(meeting, first, second);
      return true;
    }
  return false;
}

// A cylinder along the plane leaves two lines in it; one across leaves a circle.
bool placement::reduce_cylinders_in_plane() {
  const HXL3_pla_3d plane = flat_.plane();
  for (int i = 0; i < cylinders_.size(); ++i) {
    const HXL3_cyl_3d cylinder = cylinders_[i];
    // An axis across the normal runs along the plane.
    if (perpendicular(cylinder.axis.direction, plane.normal)) {
      cylinders_.remove(i);
      HXL3_ray_3d first, second;
      const HXL3_meeting meeting = cylinder.intersect_plane(first, second, plane);
      continue_on_ruling(meeting, first, second);
      return true;
    }
    HXL3_vec_3d centre;
    if (parallel(cylinder.axis.direction, plane.normal)) {
      plane.intersect_line(centre, cylinder.axis);
      cylinders_.remove(i);
      // In this plane a sphere around the crossing has the same circle as the cylinder. For the
      // plane z = 2 and a radius of 3 around the z axis, it is centred at (0, 0, 2) with radius 3.
      // A cylinder at a slant is left for later steps.
      spheres_.add({centre, cylinder.radius});
      return true;
    }
  }
  return false;
}

// The circle of two spheres is that of a plane and a smaller sphere.
bool placement::reduce_spheres() {
  if (spheres_.size() < 2) return false;
  const HXL3_sph_3d a = spheres_[0], b = spheres_[1];
  spheres_.remove(1);
  if (a.equals(b)) return true;
  const HXL3_dir_3d between = unit(a.centre - b.centre);
  const HXL3_chord chord = HXL3_chord::of_circles(a.centre, a.radius, b.centre, b.radius, between);
  // Spheres of radius 5 with centres 6 apart meet in a circle of radius 4, halfway between them. A
  // sphere of radius 4 around its middle, with the plane across, describes the same circle.
  spheres_[0] = {chord.middle, chord.half_length};
  require(chord.meeting != HXL3_meeting::none && flat_.meet(HXL3_pla_3d(chord.middle, between)));
  return true;
}

// In the plane, the chord of two circles is that of a line and a smaller circle.
bool placement::reduce_circles() {
  if (spheres_.size() < 2) return false;
  const HXL3_pla_3d plane = flat_.plane();
  const auto cut = [&plane](const HXL3_sph_3d& sphere) {
    // The circle of a sphere in the plane lies around the foot of its centre. A sphere of radius 5
    // whose centre is 3 off the plane leaves a circle of radius 4.
    return HXL3_chord::of_line(sphere.centre, plane.project(sphere.centre), plane.normal, sphere.radius);
  };
  const HXL3_chord a = cut(spheres_[0]), b = cut(spheres_[1]);
  spheres_.remove(1);
  const bool are_cut = a.meeting != HXL3_meeting::none && b.meeting != HXL3_meeting::none;
  const HXL3_chord chord =
      HXL3_chord::of_circles(a.middle, a.half_length, b.middle, b.half_length, plane.normal);
  require(are_cut && chord.meeting != HXL3_meeting::none);
  // Many common points mean the same circle twice. One sphere is gone by now and the other still
  // describes it, so the plane is kept.
  if (has_failed_ || chord.meeting == HXL3_meeting::many) return true;
  // The new sphere cuts the chord's line at the two points where the circles cross, between which
  // finish_on_line chooses.
  spheres_[0] = {chord.middle, chord.half_length};
  require(flat_.meet(HXL3_ray_3d(chord.middle, unit(chord.direction))));
  return true;
}

// A sphere around a point of the axis cuts a circle out of the cylinder. In a plane the sphere only counts by
// its circle there, so that its centre may slide along the normal until it meets the axis.
bool placement::reduce_sphere_on_axis() {
  for (int i = 0; i < cylinders_.size(); ++i)
    for (int j = 0; j < spheres_.size(); ++j) {
      const HXL3_cyl_3d cylinder = cylinders_[i];
      HXL3_sph_3d sphere = spheres_[j];
      if (flat_.dimension() == 2) {
        const HXL3_vec_3d centre = sphere.centre;
        const HXL3_vec_3d foot = flat_.project(centre);
        // The meeting is written into the local copy. The sphere in the list keeps its own centre
        // and radius, which describe the same circle in the plane.
        if (cylinder.axis.intersect(sphere.centre, {centre, flat_.plane().normal}) != HXL3_meeting::one)
          continue;
        const double before = distance(centre, foot), after = distance(sphere.centre, foot);
        // Keeps the circle in the plane the same. With radius 13 and the centre 5 off the plane
        // the circle has radius 12; a centre 9 off needs sqrt(169 + 81 - 25) = 15. The sum is
        // negative only where the sphere falls short of the plane, and the maximum keeps the root
        // real.
        sphere.radius =
            std::sqrt(std::max(0.0, sphere.radius * sphere.radius + after * after - before * before));
      } else if (!cylinder.axis.contains_point(sphere.centre)) {
        continue;
      }
      // A cylinder of radius 3 and a sphere of radius 5 around a point of its axis meet in two
      // circles, 4 to either side along the axis. The branch says which.
      const HXL3_freedom_status side = side_of(sphere.centre, cylinder.axis.direction);
      HXL3_cir_3d circle;
      const HXL3_meeting meeting = cylinder.sphere_section(circle, sphere, &side);
      require(meeting != HXL3_meeting::none && flat_.meet(HXL3_pla_3d(circle)));
      // Only the cylinder goes. The sphere and the plane of the circle together describe what is
      // left.
      cylinders_.remove(i);
      return true;
    }
  return false;
}

// --- The point itself ---

HXL3_closed_form placement::finish() {
  switch (flat_.dimension()) {
    case 3: return finish_in_space();
    case 2: return finish_in_plane();
    case 1: return finish_on_line();
    default: return settle(flat_.point());
  }
}

// What is left says nothing new, or can't be met.
HXL3_closed_form placement::settle(const HXL3_vec_3d& placed) {
  const auto contains = [&placed](const auto& surface) { return surface.contains_point(placed); };
  // The point is written only after all the remaining surfaces agree. On failure it is untouched,
  // so another candidate can be tried.
  if (!std::ranges::all_of(spheres_, contains) || !std::ranges::all_of(cylinders_, contains))
    return HXL3_closed_form::failed;
  point_ = placed;
  return HXL3_closed_form::placed;
}

// The line meets the first round surface in two points. One that runs along a cylinder is on it everywhere.
HXL3_closed_form placement::finish_on_line() {
  const HXL3_ray_3d& line = flat_.line();
  // From the end, so that a removal doesn't shift those still to be looked at.
  for (int i = cylinders_.size() - 1; i >= 0; --i)
    if (parallel(cylinders_[i].axis.direction, line.direction)) {
      if (!cylinders_[i].contains_point(line.point)) return HXL3_closed_form::failed;
      cylinders_.remove(i);
    }
  HXL3_vec_3d meetings[2];
  HXL3_meeting meeting;
  const auto meet = [&](const auto& surface, const HXL3_vec_3d& middle) {
    // The branch is asked once for the pair of meetings: the chosen one comes first, the other
    // follows by flipping the code.
    HXL3_freedom_status side = side_of(middle, line.direction);
    for (HXL3_vec_3d& each : meetings) {
      meeting = surface.intersect_line(each, line, &side);
      side.code = !side.code;
    }
  };
  if (spheres_.size() > 0) {
    meet(spheres_[0], line.project(spheres_[0].centre));
    // Both meetings lie on this surface, so settle only has to check the others.
    spheres_.remove(0);
  } else if (cylinders_.size() > 0) {
    HXL3_vec_3d on_line, on_axis;
    line.closest_points(on_line, on_axis, cylinders_[0].axis);
    meet(cylinders_[0], on_line);
    cylinders_.remove(0);
  } else {
    return settle(line.project(point_));
  }
  if (meeting == HXL3_meeting::none) return HXL3_closed_form::failed;
  const HXL3_closed_form result = settle(meetings[0]);
  // The other surfaces may rule out the chosen side. On the x axis, a sphere of radius 5 around 0
  // gives 5 and -5, but one of radius 3 around 8 allows only 5.
  return result == HXL3_closed_form::placed ? result : settle(meetings[1]);
}

HXL3_closed_form placement::finish_in_plane() {
  // No reduction applied to these, so they have no closed form here. The point hasn't been moved
  // yet.
  if (spheres_.size() + cylinders_.size() > 1) return HXL3_closed_form::needs_iteration;
  const HXL3_pla_3d plane = flat_.plane();
  if (spheres_.size() == 1) {
    HXL3_cir_3d circle;
    if (spheres_[0].plane_section(circle, plane) == HXL3_meeting::none) return HXL3_closed_form::failed;
    point_ = circle.project(point_);
  } else if (cylinders_.size() == 1) {
    // Along the ruling next to the point.
    plane.intersect_line(point_, {cylinders_[0].project(point_), cylinders_[0].axis.direction});
  } else {
    point_ = flat_.project(point_);
  }
  return HXL3_closed_form::placed;
}

// The ruling next to where the point was misses the sphere, so it went to the end of the reach. The nearest
// place lies further along the curve that the two have in common.
void placement::move_along_both(const HXL3_vec_3d& start, const HXL3_freedom_status& side) {
  constexpr int steps = 5;
  const HXL3_cyl_3d& cylinder = cylinders_[0];
  const HXL3_sph_3d& sphere = spheres_[0];
  for (int i = 0; i < steps; ++i) {
    // The radius directions of cylinder and sphere are both across the common curve, so their
    // cross product runs along it. Where they are parallel, the axis direction stands in.
    const HXL3_vec_3d outward = point_ - cylinder.axis.project(point_);
    const HXL3_dir_3d along = unit_or(cross(outward, point_ - sphere.centre), cylinder.axis.direction);
    // Steps along the tangent as far as the start lies in that direction, which leaves the curve a
    // little. The next two calls bring the point back, first to the sphere, then to both surfaces.
    HXL3_vec_3d next = point_ + dot(start - point_, along) * along;
    HXL3_place_point_at_distance_from_point(next, sphere.centre, sphere.radius);
    // Without a meeting the last point that lay on both is kept.
    if (cylinder.intersect_sphere(next, sphere, &side) == HXL3_meeting::none) return;
    point_ = next;
  }
}

HXL3_closed_form placement::finish_in_space() {
  // Cylinders that aren't parallel can be left over here.
  if (spheres_.size() > 1 || cylinders_.size() > 1) return HXL3_closed_form::needs_iteration;
  const bool has_sphere = spheres_.size() == 1, has_cylinder = cylinders_.size() == 1;
  if (has_sphere && has_cylinder) {
    const HXL3_freedom_status side = side_of(spheres_[0].centre, cylinders_[0].axis.direction);
    // A copy, since the intersection overwrites the point, and both the ruling and the walk along
    // the curve need the old position.
    const HXL3_vec_3d start = point_;
    if (cylinders_[0].intersect_sphere(point_, spheres_[0], &side) == HXL3_meeting::none)
      return HXL3_closed_form::failed;
    const HXL3_ray_3d ruling(cylinders_[0].project(start), cylinders_[0].axis.direction);
    // A ruling further from the centre than the radius never reaches the sphere.
    if (ruling.distance_to_point(spheres_[0].centre) > spheres_[0].radius) move_along_both(start, side);
    return HXL3_closed_form::placed;
  }
  // With no round surface left the point is free, and stays where it is.
  if (has_sphere)
    HXL3_place_point_at_distance_from_point(point_, spheres_[0].centre, spheres_[0].radius);
  else if (has_cylinder)
    HXL3_place_point_at_distance_from_line(point_, cylinders_[0].axis, cylinders_[0].radius);
  return HXL3_closed_form::placed;
}

}  // namespace

// Changes the point in place. When the result is needs_iteration, it is still where it was.
HXL3_closed_form HXL3_place_on_surfaces(HXL3_vec_3d& point, std::span<const HXL3_offset_surface> surfaces,
                                        HXL3_branch& branch) {
  return placement(point, branch).run(surfaces);
}
