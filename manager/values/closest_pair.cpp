/*
 * Computes the signed distance and closest points of two moving values, reducing each to a core
 * with a radius around it where it can. `closest_pair` takes its answer from `unsigned_pair` and
 * then corrects the sign for ends whose side is told by a normal. `unsigned_pair` picks the
 * method: a plane with a side, a container with an inner side, the core distance less the radii,
 * or a search on the boundaries. The `shift` passed along translates the second value only. A NaN
 * distance means that no translation can satisfy the required sides.
 */
#include "values/closest_pair.h"

#include <algorithm>
#include <limits>
#include <tuple>

#include "foundation/globals.h"
#include "values/farthest_point.h"

using representation = HXL3_moving_shape::representation;

namespace {

// The normal at the closest point determines the side of a sweep or evaluated surface. For a cylinder, sphere
// or torus, the core does. But beside a value with a normal, the normal determines its outer side, too.
std::array<bool, 2> find_sides_by_normal(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                         const HXL3_required_sides& sides) {
  const auto has_only_normal = [](const HXL3_geo_3d& value, int side, const HXL3_geo_3d& other) {
    const bool has_core = value.g_type() == HXL3_g_node_type::torus && (side > 0 || other.sph());
    return side != 0 && (value.swp() || value.sur()) && !has_core;
  };
  const auto is_outside = [](const HXL3_geo_3d& value, int side) { return side > 0 && !value.pla(); };
  const bool is_first = has_only_normal(first, sides[0], second),
             is_second = has_only_normal(second, sides[1], first);
  // An end whose core could tell its outer side still switches to the normal when the other end
  // depends on one, so that both signs come from the same closest points. A plane is exempt.
  return {is_first || (is_second && is_outside(first, sides[0])),
          is_second || (is_first && is_outside(second, sides[1]))};
}

}  // namespace

// `are_solid_` reads `is_side_by_normal_`, which the class declares earlier and so initialises
// first. Swapping the two declarations would make it read an unset value.
HXL3_moving_pair::HXL3_moving_pair(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                   const HXL3_required_sides& sides, bool assume_parallel)
    : sides_(sides),
      assume_parallel_(assume_parallel),
      cores_(first, second, representation::core, assume_parallel),
      is_side_by_normal_(find_sides_by_normal(first, second, sides)),
      are_solid_((sides[0] > 0 && !is_side_by_normal_[0] && !first.pla()) ||
                 (sides[1] > 0 && !is_side_by_normal_[1] && !second.pla())) {}

void HXL3_closest_pair::place(HXL3_help_point& on_first, HXL3_help_point& on_second) const {
  for (const auto& [on, point, t] : {std::tuple{&on_first, &first, &at[0]}, {&on_second, &second, &at[1]}}) {
    on->set_uv((*t)[0], (*t)[1]);
    on->set_parameter((*t)[0]);
    on->set_point(*point);  // the core of a torus has other parameters than its surface
  }
}

// The motion is also kept in `moved_`, because the boundaries may not exist yet. It counts from
// construction, so the latest one replaces those before it.
void HXL3_moving_pair::move(int end, const HXL3_transform_3d& motion, double radius) {
  cores_.move(end, motion, radius);
  if (boundaries_) boundaries_->move(end, motion, radius);
  moved_[end] = {motion, radius};
}

void HXL3_moving_pair::change_shape(int end) {
  cores_.change_shape(end);
  if (boundaries_) boundaries_->change_shape(end);
}

HXL3_closest_pair HXL3_moving_pair::closest_pair() { return closest_pair({}); }

// A gap of zero length has no direction. Then the normal of the first end that has two independent
// tangents is used, and for two curves the common normal of their tangents.
HXL3_dir_3d HXL3_direction_between(const HXL3_closest_pair_search& search,
                                   const HXL3_closest_pair_search::result& closest) {
  if (!HXL3_is_zero_length(closest.distance)) return unit(closest.gap);
  HXL3_vec_3d tangents[2];
  for (const int end : {0, 1}) {
    const HXL3_moving_shape& shape = search.shape_of(end);
    const HXL3_surface_evaluation at = shape.evaluate(closest.points[end].at);
    // Extrusion directions stand in for missing parameters. A plane gives its two extrusions and a
    // cylinder-like surface one derivative and one extrusion. A line gives the same extrusion
    // twice, so the cross product below vanishes and the line counts as a curve.
    const HXL3_vec_3d second = shape.parameter_count() > 1   ? at.v
                               : shape.extrusion_count() > 0 ? shape.extrusion(shape.extrusion_count() - 1)
                                                             : HXL3_vec_3d();
    const HXL3_vec_3d first = shape.parameter_count() > 0   ? at.u
                              : shape.extrusion_count() > 0 ? shape.extrusion(0)
                                                            : HXL3_vec_3d();
    const HXL3_vec_3d normal = cross(first, second);
    if (length(normal) > HXL3_singular) return unit(normal);
    tangents[end] = first;
  }
  // An end without a tangent, such as a point, goes second.
  if (length(tangents[0]) == 0.0) std::swap(tangents[0], tangents[1]);
  return common_normal(unit(tangents[0]), unit(tangents[1]));
}

namespace {

// Whether all points of a core without parameters have the same distance from the other one: it has no
// extrusion direction that the other lacks.
bool has_constant_distance(const HXL3_moving_shape& core, const HXL3_moving_shape& other) {
  // Parallel lines pass, since together they span one direction, as the other does alone. Crossed
  // lines span two against one and fail.
  return core.parameter_count() == 0 &&
         HXL3_free_directions(other, core).count() == HXL3_free_directions(other, other).count();
}

}  // namespace

// The whole value has to lie in front of the plane, so its lowest point counts. That is the closest one after
// the plane was moved back until the two don't intersect.
HXL3_closest_pair HXL3_moving_pair::pair_before_plane(int plane, const HXL3_vec_3d& shift) {
  const HXL3_moving_shape &first = cores_.shape_of(0), &second = cores_.shape_of(1);
  const HXL3_vec_3d normal =
      cores_.shape_of(plane).motion().rotation * cores_.shape_of(plane).value().pla()->normal;
  // Points from the first value to the second when both are on their required sides, hence the
  // opposite sign for a plane that comes second.
  const HXL3_dir_3d direction = unit((plane == 0 ? sides_[plane] : -sides_[plane]) * normal);
  const double farthest = HXL3_current_globals().model_size;
  // From 0, the clearance grows to 0.001, 0.004, 0.016 and so on, times the model size, until the
  // cores are apart. It stays in the member, so the next call starts from the last value.
  for (;; clearance_ = std::max(4.0 * clearance_, 1e-3 * farthest)) {
    const HXL3_closest_pair_search::result found = cores_.find(shift + clearance_ * direction);
    const double height = dot(found.gap, direction);
    if (height <= HXL3_linear_resolution() && clearance_ < farthest) continue;
    const bool is_infinite = height <= HXL3_linear_resolution();  // it intersects the plane everywhere
    // The clearance is taken out again. For a sphere of radius 2 with its centre 1 behind the
    // plane, a clearance of 4 gives the height 3 and the distance 3 − 4 − 2 = −3.
    return {found.points[0].point + first.radius() * direction,
            found.points[1].point - (clearance_ + second.radius()) * direction,
            direction,
            is_infinite ? std::numeric_limits<double>::quiet_NaN()
                        : height - clearance_ - first.radius() - second.radius(),
            {found.points[0].at, found.points[1].at}};
  }
}

// A value lies inside a cylinder, sphere or torus when its point farthest from the core does.
HXL3_closest_pair HXL3_moving_pair::pair_inside(int container, const HXL3_vec_3d& shift) {
  const HXL3_moving_shape &outer = cores_.shape_of(container), &other = cores_.shape_of(1 - container);
  const HXL3_free_directions free(outer, outer);
  const double r1 = outer.radius(), r2 = other.radius();
  // Everything here is computed where the other value stands without the shift. So a container
  // that comes first moves by the opposite shift, and the results get the shift added back at the
  // end.
  HXL3_vec_3d core = outer.evaluate({}).point + (container == 0 ? -shift : shift);
  if (outer.parameter_count() > 0)  // a torus around a sphere
    core = cores_.find(shift).points[container].point - (container == 0 ? shift : HXL3_vec_3d());
  // A value that extends in a direction the container lacks, like a cylinder in a sphere, can't
  // fit, and its depth is NaN.
  const bool is_bounded = !other.is_cone() && HXL3_free_directions(outer, other).count() == free.count();
  HXL3_farthest_point farthest{other.evaluate({}).point,
                               free.perpendicular_part(other.evaluate({}).point - core)};
  if (is_bounded) farthest = HXL3_find_farthest_point(other, core, free);
  // With radii 10 and 3 and an offset of 5, there is room for 2. With an offset of 9, the value
  // sticks out by 2 and the depth is −2.
  const double depth =
      is_bounded ? r1 - r2 - length(farthest.offset) : std::numeric_limits<double>::quiet_NaN();
  const HXL3_dir_3d outwards = unit(farthest.offset);
  const HXL3_vec_3d on_other = farthest.point + r2 * outwards, on_outer = on_other + depth * outwards;
  if (container == 0) return {on_outer + shift, on_other + shift, -outwards, depth, {{{}, farthest.at}}};
  return {on_other, on_outer, outwards, depth, {{farthest.at, {}}}};
}

// The shift is taken off the second point because the shape itself doesn't know it. A direction at
// right angles to the normal still counts as the right side.
bool HXL3_moving_pair::is_on_side(int end, const HXL3_closest_pair& pair, const HXL3_vec_3d& shift) const {
  const HXL3_dir_3d to_other = end == 0 ? pair.direction : -pair.direction;
  const HXL3_vec_3d point = end == 0 ? pair.first : pair.second - shift;
  return sides_[end] * dot(to_other, cores_.shape_of(end).normal(point, pair.at[end])) >= 0.0;
}

HXL3_closest_pair HXL3_moving_pair::closest_pair(const HXL3_vec_3d& shift) {
  HXL3_closest_pair found = unsigned_pair(shift);
  for (const int end : {0, 1}) {
    if (!is_side_by_normal_[end] || is_on_side(end, found, shift)) continue;
    found.direction = -found.direction;
    found.distance = -found.distance;
    const bool has_other_side = sides_[1 - end] != 0 && !is_side_by_normal_[1 - end] && !are_solid_;
    if (has_other_side)
      found.distance = std::numeric_limits<double>::quiet_NaN();  // only a rotation satisfies both sides
    // A second reversal would undo the first.
    break;
  }
  return found;
}

HXL3_closest_pair HXL3_moving_pair::unsigned_pair(const HXL3_vec_3d& shift) {
  for (const int end : {0, 1}) {
    if (sides_[end] != 0 && cores_.shape_of(end).value().pla()) return pair_before_plane(end, shift);
    if (sides_[end] < 0 && !is_side_by_normal_[end]) return pair_inside(end, shift);
  }
  const HXL3_closest_pair_search::result found = cores_.find(shift);
  const HXL3_moving_shape &first = cores_.shape_of(0), &second = cores_.shape_of(1);
  const double r1 = first.radius(), r2 = second.radius(), between = found.distance;
  const HXL3_dir_3d direction = HXL3_direction_between(cores_, found);
  const auto answer = [&](double side1, double side2, double distance) -> HXL3_closest_pair {
    return {found.points[0].point + side1 * r1 * direction,
            found.points[1].point - side2 * r2 * direction,
            distance < 0.0 ? -direction : direction,
            std::abs(distance),
            {found.points[0].at, found.points[1].at}};
  };
  const double outside = between - r1 - r2;
  // Solid values keep the negative distance as penetration: cores 7 apart with radii 4 and 5 give
  // −2.
  if (are_solid_)
    return {found.points[0].point + r1 * direction,
            found.points[1].point - r2 * direction,
            direction,
            outside,
            {found.points[0].at, found.points[1].at}};
  if (outside >= 0.0) return answer(1.0, 1.0, outside);
  // One lies inside the other, or they intersect.
  if (first.parameter_count() == 0 && second.parameter_count() == 0) {
    // The far side of the first value is closest to the second one around it. With radii 2 and 10
    // and cores 3 apart, `answer` gets −5, reverses the direction and returns 5.
    if (has_constant_distance(first, second) && r2 > between + r1)
      return answer(-1.0, 1.0, between + r1 - r2);
    if (has_constant_distance(second, first) && r1 > between + r2)
      return answer(1.0, -1.0, between + r2 - r1);
  }
  // Where the core distance varies, the closest core points needn't belong to the closest boundary
  // points, so the surfaces themselves are searched.
  return pair_of_boundaries(shift);
}

HXL3_closest_pair HXL3_moving_pair::pair_of_boundaries(const HXL3_vec_3d& shift) {
  if (!boundaries_) {
    boundaries_.emplace(cores_.shape_of(0).value(), cores_.shape_of(1).value(), representation::boundary,
                        assume_parallel_);
    // The values are held unmoved, so new boundaries have to catch up with the motions given so
    // far.
    for (const int end : {0, 1})
      if (moved_[end]) boundaries_->move(end, moved_[end]->motion, moved_[end]->radius);
  }
  return find_pair(*boundaries_, shift);
}

HXL3_closest_pair HXL3_moving_pair::find_pair(HXL3_closest_pair_search& search, const HXL3_vec_3d& shift) {
  const HXL3_closest_pair_search::result found = search.find(shift);
  return {found.points[0].point,
          found.points[1].point,
          HXL3_direction_between(search, found),
          found.distance,
          {found.points[0].at, found.points[1].at}};
}
