/*
 * Finds where two values are nearest, which way leads from the first to the second, and how far
 * apart they are, with respect to the sides asked for. It searches between the cores and accounts
 * for the radii afterwards. Planes with a side and round values that hold the other one inside
 * take their own routes, and boundaries are searched only when the cores can't tell. Where the
 * side depends on a surface normal, the answer is checked at the end and its sign reversed if need
 * be. A shift displaces the second value for one search, and its reported place includes it.
 */
#include "values/nearest_places.h"

#include <algorithm>
#include <limits>
#include <tuple>

#include "foundation/globals.h"
#include "values/farthest_place.h"

using taken_by = HXL3_moving_place::taken_by;

namespace {

// What is outside of a round one is so by its core, unless the other one has it inside.
std::array<bool, 2> told_by_normal(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                   const HXL3_asked_sides& sides) {
  // A torus can be judged by its core if the other value is to be outside of it or is a ball. Any
  // other torus with a side, like other surfaces and sweeps, needs the normal.
  const auto is_bent = [](const HXL3_geo_3d& value, int side, const HXL3_geo_3d& other) {
    const bool has_core = value.g_type() == HXL3_g_node_type::torus && (side > 0 || other.sph());
    return side != 0 && (value.swp() || value.sur()) && !has_core;
  };
  const auto is_outside = [](const HXL3_geo_3d& value, int side) { return side > 0 && !value.pla(); };
  // A value told by its core changes over to the normal when its partner is bent and its own side
  // is positive. A torus and a cone, both with side 1, are thus both told by normal, though the
  // torus alone wouldn't be.
  const bool is_first_bent = is_bent(first, sides[0], second),
             is_second_bent = is_bent(second, sides[1], first);
  return {is_first_bent || (is_second_bent && is_outside(first, sides[0])),
          is_second_bent || (is_first_bent && is_outside(second, sides[1]))};
}

}  // namespace

// by_normal_ is read to set are_solid_, so it must be declared before it in the class: members are
// initialised in the order of declaration.
HXL3_moving_pair::HXL3_moving_pair(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                   const HXL3_asked_sides& sides, bool lie_along)
    : sides_(sides),
      lie_along_(lie_along),
      cores_(first, second, taken_by::core, lie_along),
      by_normal_(told_by_normal(first, second, sides)),
      are_solid_((sides[0] > 0 && !by_normal_[0] && !first.pla()) ||
                 (sides[1] > 0 && !by_normal_[1] && !second.pla())) {}

void HXL3_nearest_places::place(HXL3_help_point& on_first, HXL3_help_point& on_second) const {
  for (const auto& [on, point, t] : {std::tuple{&on_first, &first, &at[0]}, {&on_second, &second, &at[1]}}) {
    on->set_uv((*t)[0], (*t)[1]);
    on->set_parameter((*t)[0]);
    on->set_point(*point);  // also of a torus, whose core has other parameters
  }
}

void HXL3_moving_pair::move(int end, const HXL3_transform_3d& motion, double radius) {
  cores_.move(end, motion, radius);
  if (boundaries_) boundaries_->move(end, motion, radius);
  // Kept for boundaries that are built later, as by_boundaries() has to catch up with the motion
  // and radius set so far.
  moved_[end] = {motion, radius};
}

void HXL3_moving_pair::change_shape(int end) {
  cores_.change_shape(end);
  if (boundaries_) boundaries_->change_shape(end);
}

HXL3_nearest_places HXL3_moving_pair::nearest_places() { return nearest_places({}); }

HXL3_dir_3d HXL3_way_between(const HXL3_place_search& search, const HXL3_place_search::result& found) {
  // Once the places coincide the gap has no direction, so the way is taken from the tangents
  // instead.
  if (!HXL3_is_zero_length(found.apart)) return unit(found.gap);
  HXL3_vec_3d along[2];
  for (const int end : {0, 1}) {
    const HXL3_moving_place& place = search.place_of(end);
    const HXL3_surface_evaluation at = place.evaluate(found.places[end].at);
    const HXL3_vec_3d other = place.count() > 1         ? at.v
                              : place.slide_count() > 0 ? place.slide(place.slide_count() - 1)
                                                        : HXL3_vec_3d();
    const HXL3_vec_3d own = place.count() > 0         ? at.u
                            : place.slide_count() > 0 ? place.slide(0)
                                                      : HXL3_vec_3d();
    // Two parameters, a parameter and a slide, or two slides span a surface, and its normal is the
    // way. A line has the same slide in both roles and a curve has no second direction, so their
    // product vanishes and only the tangent is kept.
    const HXL3_vec_3d normal = cross(own, other);
    if (length(normal) > HXL3_singular) return unit(normal);
    along[end] = own;
  }
  if (length(along[0]) == 0.0) std::swap(along[0], along[1]);
  return common_normal(unit(along[0]), unit(along[1]));
}

namespace {

// None slides where the other one doesn't: then all places of a core without parameters are as far from the
// other.
bool keeps_distance(const HXL3_moving_place& place, const HXL3_moving_place& other) {
  // The centre of a ball keeps its distance from the axis of a cylinder, as it adds no direction
  // to that axis. The other way round it fails: the axis slides where the centre doesn't.
  return place.count() == 0 &&
         HXL3_free_directions(other, place).count() == HXL3_free_directions(other, other).count();
}

}  // namespace

// All of it is in front once the plane has gone back so far that the two don't meet.
HXL3_nearest_places HXL3_moving_pair::before_plane(int plane, const HXL3_vec_3d& shift) {
  const HXL3_moving_place &first = cores_.place_of(0), &second = cores_.place_of(1);
  const HXL3_vec_3d normal =
      cores_.place_of(plane).motion().rotation * cores_.place_of(plane).value().pla()->normal;
  // The way leads from the first value to the second, so the sign turns when the plane is the
  // second one.
  const HXL3_dir_3d way = unit((plane == 0 ? sides_[plane] : -sides_[plane]) * normal);
  const double farthest = HXL3_current_globals().model_size;
  // Where the two cross, a search would only find a place they share, not the one farthest behind
  // the plane. The second value is therefore pushed ahead until they are clear. With a model size
  // of 1000 and a start at 0, the steps are 1, 4, 16, 64, 256 and 1024. ahead_ keeps its value, so
  // the next call starts with a push that was enough before.
  for (;; ahead_ = std::max(4.0 * ahead_, 1e-3 * farthest)) {
    const HXL3_place_search::result found = cores_.nearest(shift + ahead_ * way);
    const double clear = dot(found.gap, way);
    if (clear <= HXL3_linear_resolution() && ahead_ < farthest) continue;
    const bool runs_through = clear <= HXL3_linear_resolution();
    // The push is taken off again. Take a plane as the first value and a ball of radius 2 with its
    // centre 3 behind it: a push of 4 leaves the centre 1 clear, and 1 - 4 - 2 = -5 is where the
    // far side of the ball lies. What still isn't clear after the largest push has no distance,
    // hence NaN.
    return {found.places[0].point + first.radius() * way,
            found.places[1].point - (ahead_ + second.radius()) * way,
            way,
            runs_through ? std::numeric_limits<double>::quiet_NaN()
                         : clear - ahead_ - first.radius() - second.radius(),
            {found.places[0].at, found.places[1].at}};
  }
}

// All of the other one is inside when its farthest place is.
HXL3_nearest_places HXL3_moving_pair::within(int round, const HXL3_vec_3d& shift) {
  const HXL3_moving_place &drum = cores_.place_of(round), &other = cores_.place_of(1 - round);
  const HXL3_free_directions free(drum, drum);
  const double r1 = drum.radius(), r2 = other.radius();
  // The other value stays where it is and the drum takes the shift, reversed if the other one is
  // second. The return for that case adds the shift to both places again.
  HXL3_vec_3d core = drum.evaluate({}).point + (round == 0 ? -shift : shift);
  if (drum.count() > 0)  // a torus around a ball
    core = cores_.nearest(shift).places[round].point - (round == 0 ? shift : HXL3_vec_3d());
  // A cone, or a value that slides where the drum doesn't, reaches out of any drum. It has no
  // farthest place, so the distance is NaN.
  const bool has_end = !other.is_cone() && HXL3_free_directions(drum, other).count() == free.count();
  HXL3_farthest_place far{other.evaluate({}).point, free.across(other.evaluate({}).point - core)};
  if (has_end) far = HXL3_find_farthest_place(other, core, free);
  // A ball of radius 2 whose centre is 3 off the axis of a cylinder of radius 10 has 10 - 2 - 3 =
  // 5 left. Below 0 it sticks out by that much.
  const double apart = has_end ? r1 - r2 - length(far.out) : std::numeric_limits<double>::quiet_NaN();
  const HXL3_dir_3d out = unit(far.out);
  const HXL3_vec_3d on_other = far.point + r2 * out, on_drum = on_other + apart * out;
  if (round == 0) return {on_drum + shift, on_other + shift, -out, apart, {{{}, far.at}}};
  return {on_other, on_drum, out, apart, {{far.at, {}}}};
}

bool HXL3_moving_pair::is_on_side(int end, const HXL3_nearest_places& places,
                                  const HXL3_vec_3d& shift) const {
  const HXL3_dir_3d away = end == 0 ? places.way : -places.way;
  // The place itself isn't shifted, so the shift is taken off before its normal is asked for.
  const HXL3_vec_3d point = end == 0 ? places.first : places.second - shift;
  return sides_[end] * dot(away, cores_.place_of(end).normal(point, places.at[end])) >= 0.0;
}

// Those on the other side are as far below 0 apart.
HXL3_nearest_places HXL3_moving_pair::nearest_places(const HXL3_vec_3d& shift) {
  HXL3_nearest_places found = places_beside(shift);
  for (const int end : {0, 1}) {
    // Only the first end that fails turns the answer round. A second turn would cancel the first,
    // hence the break.
    if (!by_normal_[end] || is_on_side(end, found, shift)) continue;
    found.way = -found.way;
    found.apart = -found.apart;
    const bool is_held_to_side = sides_[1 - end] != 0 && !by_normal_[1 - end] && !are_solid_;
    if (is_held_to_side)
      found.apart = std::numeric_limits<double>::quiet_NaN();  // it would have to turn round
    break;
  }
  return found;
}

HXL3_nearest_places HXL3_moving_pair::places_beside(const HXL3_vec_3d& shift) {
  for (const int end : {0, 1}) {
    // These two routes answer for a side directly, with a distance that may be negative, so the
    // general search below isn't reached.
    if (sides_[end] != 0 && cores_.place_of(end).value().pla()) return before_plane(end, shift);
    if (sides_[end] < 0 && !by_normal_[end]) return within(end, shift);
  }
  const HXL3_place_search::result found = cores_.nearest(shift);
  const HXL3_moving_place &first = cores_.place_of(0), &second = cores_.place_of(1);
  const double r1 = first.radius(), r2 = second.radius(), between = found.apart;
  const HXL3_dir_3d way = HXL3_way_between(cores_, found);
  // side1 and side2 tell whether a boundary place lies ahead of its core along the way or behind
  // it. A negative distance turns the way round, so that it still leads from the first place to
  // the second.
  const auto answer = [&](double side1, double side2, double apart) -> HXL3_nearest_places {
    return {found.places[0].point + side1 * r1 * way,
            found.places[1].point - side2 * r2 * way,
            apart < 0.0 ? -way : way,
            std::abs(apart),
            {found.places[0].at, found.places[1].at}};
  };
  const double outside = between - r1 - r2;
  // The distance keeps its sign here: below 0 it tells how deep the two overlap, and neither
  // containment nor the boundaries are looked at.
  if (are_solid_)
    return {found.places[0].point + r1 * way,
            found.places[1].point - r2 * way,
            way,
            outside,
            {found.places[0].at, found.places[1].at}};
  if (outside >= 0.0) return answer(1.0, 1.0, outside);
  // One lies in the other, or they cut each other.
  if (first.count() == 0 && second.count() == 0) {
    // With radii of 2 and 10 and centres 3 apart, the first lies inside the second by 3 + 2 - 10 =
    // -5. Both places are then taken behind their cores, at -2 and 3 - 10 = -7 along the way,
    // which are 5 apart. keeps_distance() is needed because a core that runs on would leave the
    // other value somewhere.
    if (keeps_distance(first, second) && r2 > between + r1) return answer(-1.0, 1.0, between + r1 - r2);
    if (keeps_distance(second, first) && r1 > between + r2) return answer(1.0, -1.0, between + r2 - r1);
  }
  return by_boundaries(shift);
}

HXL3_nearest_places HXL3_moving_pair::by_boundaries(const HXL3_vec_3d& shift) {
  if (!boundaries_) {
    // Built on first use, as many pairs never need it, and from the values the cores hold. From
    // then on move() and change_shape() keep both searches in step.
    boundaries_.emplace(cores_.place_of(0).value(), cores_.place_of(1).value(), taken_by::boundary,
                        lie_along_);
    for (const int end : {0, 1})
      if (moved_[end]) boundaries_->move(end, moved_[end]->motion, moved_[end]->radius);
  }
  const HXL3_place_search::result found = boundaries_->nearest(shift);
  // These places are on the boundaries already, so no radius is added or taken off.
  return {found.places[0].point,
          found.places[1].point,
          HXL3_way_between(*boundaries_, found),
          found.apart,
          {found.places[0].at, found.places[1].at}};
}
