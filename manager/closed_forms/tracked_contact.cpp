/*
 * Follows one contact between a moving body and known geometry, and states it as linear equations
 * in the translation, rotation and growth of the body. The constructor chooses one of three ways:
 * a sweep touched on its profile, two help points that shall coincide, or a gap between closest
 * points. For the first two, update moves the curve parameters by one Newton step and then
 * eliminates them, so that the equations left speak of the body alone. save and restore let a
 * caller try places, and store writes the parameters found to the dimension, with the place that
 * the last update left.
 */
#include "closed_forms/tracked_contact.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "foundation/thresholds.h"
#include "model/dimension_help_points.h"
#include "model/nearest_ends.h"
#include "model/parameter_interval.h"
#include "nodes/dimensions/d_node.h"
#include "values/curve_tangent.h"

using kind = HXL3_g_node_type;

namespace {

bool is_to_centre(const HXL3_d_node& d, const HXL3_geometry& end) {
  return d.dimension_data()->is_to_centre(end);
}

// A dimension to the centre doesn't depend on the radius, so zero is returned, which also switches
// off the growth terms of the gap and of the help points.
double radius_of(const HXL3_d_node& d, const HXL3_geometry& end) {
  return is_to_centre(d, end) ? 0.0 : end.radius_or_none();
}

bool is_gap(const HXL3_d_node& d) {
  return HXL3_is_between_closest_points(*d.dimension_data(), *d.g_node_1()->geometry,
                                        *d.g_node_2()->geometry);
}

bool is_sweep(const HXL3_geometry& g) { return g.solving_kind() == kind::sweep_surface; }
bool is_straight(const HXL3_geometry& g) {
  return g.solving_kind() == kind::line || g.solving_kind() == kind::cylinder;
}

bool is_straight_on_sweep(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  return (d.is_dimension(HXL3_TANGENT) || d.is_dimension(HXL3_COINCIDENT)) &&
         ((is_sweep(g1) && is_straight(g2)) || (is_sweep(g2) && is_straight(g1)));
}

bool is_curve(const HXL3_g_node* end) {
  return end->type == kind::line || end->type == kind::circle || end->type == kind::parametric_curve ||
         end->type == kind::spline_curve;
}

}  // namespace

// Without a gap, touches_profile is true wherever the body starts; with one it depends on the
// directions at the start.
bool HXL3_tracked_contact::has_to_lie_along(const HXL3_d_node& d) {
  return is_straight_on_sweep(d) && !is_gap(d);
}

// A line or cylinder may be tangent or coincident with the sweep, but a plane or sphere has to be
// tangent.
bool HXL3_tracked_contact::can_touch_profile(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  const auto is_even = [](const HXL3_geometry& g) {
    return g.is_plane() || g.solving_kind() == kind::sphere;
  };
  return is_straight_on_sweep(d) ||
         (d.is_dimension(HXL3_TANGENT) && ((is_sweep(g1) && is_even(g2)) || (is_sweep(g2) && is_even(g1))));
}

// A line or cylinder at a distance follows the profile only if it is parallel to the sweep at the
// start; otherwise the closest points are followed. This reads dimension_ and moving_, which
// therefore have to be initialised before is_on_profile_.
bool HXL3_tracked_contact::touches_profile(const HXL3_transform_3d& start) const {
  if (!is_straight_on_sweep(dimension_) || !is_gap(dimension_)) return can_touch_profile(dimension_);
  const HXL3_dir_3d directions[] = {dimension_.g_node_1()->geometry->direction(),
                                    dimension_.g_node_2()->geometry->direction()};
  return parallel(start.apply_to_direction(directions[moving_]), directions[1 - moving_]);
}

// Has to be true before a contact is constructed, since the constructor dereferences the dimension
// data. Help points that are given, kept in place or have nodes of their own are refused, because
// update moves the parameters itself.
bool HXL3_tracked_contact::can_track(const HXL3_d_node& d) {
  const HXL3_dimension_data* const data = d.dimension_data();
  if (!data || d.variable_link) return false;
  if (is_gap(d)) return true;
  const HXL3_g_node *end1 = d.g_node_1(), *end2 = d.g_node_2();
  const auto is_given = [data](const HXL3_g_node* end) { return data->help_point_fixed_for(*end->geometry); };
  if (data->keeps_places || data->has_parameter_nodes || is_given(end1) || is_given(end2)) return false;
  double asked = 0.0;
  if (can_touch_profile(d)) return true;
  if (d.is_dimension(HXL3_TANGENT))
    return is_curve(end1) && is_curve(end2) && d.required_value(asked, true) && asked == 0.0;
  const bool has_point = end1->type == kind::point || end2->type == kind::point;
  // One end is a point without parameters, so the other one can use both parameter slots of an
  // equation. Two tangent curves need one slot each.
  return d.is_dimension(HXL3_COINCIDENT) && has_point && end1->n_parameters() + end2->n_parameters() > 0;
}

HXL3_tracked_contact::HXL3_tracked_contact(HXL3_d_node& d, const HXL3_g_node& body,
                                           const HXL3_transform_3d& start)
    : dimension_(d),
      moving_(d.g_node_2()->set_or_self() == &body ? 1 : 0),
      is_on_profile_(touches_profile(start)),
      radius_(radius_of(d, *(moving_ == 0 ? d.g_node_1() : d.g_node_2())->geometry)) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  HXL3_dimension_data& data = *d.dimension_data();
  if (is_on_profile_) {
    find_on_profile();
    return;
  }
  if (!is_gap(d)) {
    // The help points have to be initialised first, as read_end takes its starting parameters from
    // them.
    HXL3_initialise_help_points(data, g1, g2);
    ends_ = {read_end(d, *d.g_node_1()), read_end(d, *d.g_node_2())};
    return;
  }
  const HXL3_geo_3d value1 = HXL3_new_geo_3d(g1, is_to_centre(d, g1)),
                    value2 = HXL3_new_geo_3d(g2, is_to_centre(d, g2));
  // A recorded contact is followed as it is, without a search for the nearest pair.
  if (data.contact) {
    gap_.emplace(value1, value2, *data.contact);
    return;
  }
  d.stated_value(asked_);
  asked_ = std::abs(asked_);
  pair_.emplace(value1, value2, HXL3_requested_sides(data, g1, g2));
  const HXL3_closest_pair nearest = pair_->closest_pair();
  for (const int side : {1, -1}) {  // a normal may point away from the other geometry
    // The distance of gap_ is signed by the normals. If the nearest pair is 5 apart, side 1 needs
    // a reading of 5, and side -1 one of -5. If neither fits, gap_ is dropped and update_gap
    // relies on pair_.
    gap_.emplace(value1, value2, HXL3_contact{nearest.at, {side, side}});
    const std::optional<HXL3_closest_pair> there = gap_->closest_pair();
    if (there && HXL3_equal_lengths(side * there->distance, nearest.distance)) return;
  }
  gap_.reset();
}

// The parameter begins at the last contact, or else where the profile is nearest.
void HXL3_tracked_contact::find_on_profile() {
  const HXL3_g_node &end1 = *dimension_.g_node_1(), &end2 = *dimension_.g_node_2();
  // The index of the sweep among the two ends. It also selects its entry in the recorded contact,
  // and the ends are put back in that order below, because moving_ counts the same way.
  const int sweep = is_sweep(*end1.geometry) ? 0 : 1;
  const HXL3_geometry& other = *(sweep == 0 ? end2 : end1).geometry;
  end on_sweep = read_end(dimension_, sweep == 0 ? end1 : end2);
  const end on_other{&other, HXL3_new_geo_3d(other)};
  auto& [along, beside] = on_sweep.parameters;
  const HXL3_heap_optional<HXL3_contact>& contact = dimension_.dimension_data()->contact;
  const HXL3_geo_3d near_by = other.is_plane() ? on_other.value : HXL3_geo_3d(other.position());
  along.value = contact ? contact->at[sweep][0]
                        : HXL3_moving_pair(on_sweep.value, near_by, {}, true).closest_pair().at[0][0];
  if (other.is_plane()) {
    // Against a plane only the place on the profile counts, and build_equations_on_plane fills no
    // other parameter slot.
    on_sweep.count = 1;
  } else {
    const HXL3_curve_tangent there = evaluate_tangent(on_sweep.value, along.value);
    const HXL3_vec_3d offset = other.position() - there.point;
    const HXL3_dir_3d& direction = on_sweep.geometry->direction();
    beside.value = dot(offset, direction);
    // The sign tells on which side of the profile the round geometry lies, measured by the same
    // cross product as the normal in evaluate. With a radius of 3 on the far side the offset is
    // -3. It is set once here, and update leaves it alone.
    on_sweep.offset = std::copysign(other.radius_or_none(), dot(offset, cross(there.tangent, direction)));
  }
  ends_ = sweep == 0 ? std::array{on_sweep, on_other} : std::array{on_other, on_sweep};
}

// Returns false where the contact can't be stated, and the equations are not to be used then.
// Parameters are moved by a single step per call, so the caller has to repeat it to converge.
bool HXL3_tracked_contact::update(const HXL3_transform_3d& motion, double growth, double size) {
  if (!ends_) return update_gap(motion, growth);
  if (!build_equations(motion, growth, size)) return false;
  // These are the steps that bring the ends closest while the body stands still. They come in the
  // order of the parameter slots, those of the first end before those of the second, which next
  // counts along.
  std::array<double, 2> steps = eliminate_parameters({});
  std::array<bool, 2> are_fixed{};
  std::array<const parameter*, 2> at_corner{};
  std::size_t next = 0;
  for (end& each : *ends_)
    for (int i = 0; i < each.count; ++i, ++next) {
      parameter& along = each.parameters[i];
      if (along.stop_at_corner(steps[next])) at_corner[next] = &along;
      const double there = along.value + steps[next];
      along.value = along.range ? HXL3_clamp_or_wrap_parameter(*along.range, there) : there;
      // A parameter that was clamped at the end of an open range is held there. In a range from 0
      // to 1, 0.9 with a step of 0.3 becomes 1 and is fixed; a periodic one wraps round and stays
      // free.
      are_fixed[next] = along.range && !along.range->periodic && along.value != there;
    }
  // The first elimination has overwritten the equations, and they belonged to the old parameters,
  // so they are built anew at the new place.
  if (!build_equations(motion, growth, size)) return false;
  steps = eliminate_parameters(are_fixed);
  // Where the steps of both sides lead back to a corner, it stays there.
  bool stays = false;
  // The derivatives now come from beyond the corner. If they point back across it, the parameter
  // would jump to and fro, so it is held and eliminated no more.
  for (const std::size_t i : {0, 1})
    if (at_corner[i] && at_corner[i]->leads_back(steps[i])) stays = are_fixed[i] = true;
  if (stays && build_equations(motion, growth, size)) eliminate_parameters(are_fixed);
  return true;
}

bool HXL3_tracked_contact::parameter::stop_at_corner(double& step) {
  // The part of the step that leads to the corner. If a step of 0.5 meets a corner after 0.2, the
  // part is 0.4 and the step shrinks to 0.2. Without corners, 2.0 lets the whole step pass.
  const double part = corners ? corners->step_to_discontinuity(value, step, side) : 2.0;
  if (part > 1.0) return false;
  // The curve is evaluated from the side that the step was heading for, so the next derivatives
  // are those beyond the corner.
  side = step > 0.0 ? HXL3_DS_UPPER : HXL3_DS_LOWER;
  step *= part;
  return true;
}

bool HXL3_tracked_contact::update_gap(const HXL3_transform_3d& motion, double growth) {
  const double radius = radius_ > 0.0 ? radius_ + growth : 0.0;
  std::optional<HXL3_closest_pair> now;
  double side = 1.0;
  if (gap_) {
    gap_->move(moving_, motion, radius);
    now = gap_->closest_pair();
    // Undoes the sign of a reading taken with reversed normals: a distance of -5 with side -1 and
    // an asked value of 3 leaves a residual of 2.
    if (asked_ > 0.0) side = gap_->contact().sides[0];
  }
  // Falls back to a new search if the followed contact is lost. A contact that was recorded has no
  // pair_, and the update fails.
  if (!now && pair_) {
    pair_->move(moving_, motion, radius);
    now = pair_->find_separation(asked_);
    // Where the body has to grow first, only the equations of all constraints can tell how.
    HXL3_g_node& moving = *(moving_ == 0 ? dimension_.g_node_1() : dimension_.g_node_2());
    if (moving.may_have_any_radius() && pair_->radius_deficit(asked_, *now) != 0.0) return false;
    side = 1.0;
  }
  // The one equation below only holds a distance along a direction, so a pair that also asks for a
  // rotation is refused.
  if (!now || !std::isfinite(now->distance) || !is_zero(now->rotation)) return false;
  place_ = moving_ == 0 ? now->first : now->second;
  // The direction leads from the first geometry to the second: moving the second one along it
  // widens the gap, and moving the first one narrows it.
  equation& gap =
      equations_[0] = {side * now->distance - asked_, (moving_ == 0 ? -side : side) * now->direction};
  // Growth shifts the surface along its spoke, just as a translation would. The spoke is found on
  // the unmoved geometry, so the place is taken back by the inverse motion and the result is
  // rotated forward.
  if (radius_ > 0.0)
    gap.by_growth =
        dot(gap.by_translation, motion.rotation * outward(motion.inverse().apply_to_point(place_)));
  count_ = 1;
  return true;
}

// Expects a place in the coordinates before the motion. Around an axis only the part across it
// counts. On the centre or axis itself there is no spoke, and the zero returned makes growth
// ineffective there.
HXL3_vec_3d HXL3_tracked_contact::outward(const HXL3_vec_3d& place) const {
  const HXL3_geometry& g = *(moving_ == 0 ? dimension_.g_node_1() : dimension_.g_node_2())->geometry;
  HXL3_vec_3d spoke = place - g.position();
  if (g.has_axis()) spoke -= dot(spoke, g.direction()) * g.direction();
  return unit_or(spoke, {});
}

// --- Two help points that shall coincide ---

struct HXL3_tracked_contact::evaluated {
  HXL3_vec_3d point;
  std::array<HXL3_vec_3d, 2> by_parameter{};
  HXL3_dir_3d tangent{};
  HXL3_vec_3d tangent_change{};
  HXL3_vec_3d by_radius{};  // of a sweep that round geometry touches
};

HXL3_tracked_contact::end HXL3_tracked_contact::read_end(const HXL3_d_node& d, const HXL3_g_node& node) {
  const HXL3_geometry& g = *node.geometry;
  end read{&g, HXL3_new_geo_3d(g)};
  auto& [first, second] = read.parameters;
  if (node.type == kind::point) return read;
  // A point has returned with no parameter; a curve has one and a surface two.
  read.count = g.is_surface() ? 2 : 1;
  const HXL3_vec_3d other = d.other_end(&node)->geometry->position();
  if (node.type == kind::line) {
    // The parameter of a line is the length along its direction, measured from its position.
    first.value = dot(d.help_point_position(*d.other_end(&node)) - g.position(), g.direction());
  } else if (g.n_parameters() == 2) {
    first.range.emplace(), second.range.emplace();
    g.parametric_surface_limits(*first.range, *second.range);
    d.dimension_data()->help_uv_parameters_for(g, first.value, second.value);
    first.corners = g.discontinuity_record_u(), second.corners = g.discontinuity_record_v();
  } else {
    first.value = d.end_parameter(node);
    if (node.type != kind::circle) first.range = g.parameter_limits();
    if (!d.is_dimension(HXL3_TANGENT)) first.corners = g.discontinuity_record();
    // The second parameter of a sweep is the height over the profile point, so the first one has
    // to be known already. With the profile point at z = 2, the other geometry at z = 7 and a
    // sweep along z, it is 5.
    if (g.is_surface()) second.value = dot(other - g.evaluate(first.value).point, g.direction());
  }
  return read;
}

HXL3_tracked_contact::evaluated HXL3_tracked_contact::evaluate(const end& at) {
  const HXL3_geometry& g = *at.geometry;
  const auto& [along_first, along_second] = at.parameters;
  const double first = along_first.value, second = along_second.value;
  if (at.count == 0) return {g.position()};
  if (g.solving_kind() == kind::line)
    return {g.position() + first * g.direction(), {g.direction()}, g.direction()};
  if (g.n_parameters() == 2) {
    const HXL3_surface_evaluation there =
        g.evaluate_surface(first, second, along_first.side, along_second.side);
    return {there.point, {there.u, there.v}};
  }
  const HXL3_curve_tangent there = evaluate_tangent(at.value, first, along_first.side);
  if (at.count == 2) {
    const HXL3_dir_3d& along = g.direction();
    HXL3_dir_3d normal;
    const double sine = normalise(cross(there.tangent, along), normal);
    // The derivative of the unit normal by the profile parameter. Without it the steps would
    // ignore that the offset point swings round where the profile is curved.
    const HXL3_vec_3d bend = HXL3_project_out_direction(normal, sine, cross(there.tangent_change, along));
    // With an offset this is not the point of touch but the centre of the round geometry, one
    // radius away along the normal. The change by radius keeps its side even for a radius of zero,
    // since copysign also reads the sign of -0.0.
    return {.point = there.point + second * along + at.offset * normal,
            .by_parameter = {there.first + at.offset * bend, along},
            .by_radius = std::copysign(1.0, at.offset) * normal};
  }
  return {there.point, {there.first}, there.tangent, there.tangent_change};
}

// Three for the offset between them, and two for tangents that shall be parallel.
bool HXL3_tracked_contact::build_equations(const HXL3_transform_3d& motion, double growth, double size) {
  for (const int plane : {0, 1})
    if ((*ends_)[plane].geometry->is_plane()) return build_equations_on_plane(plane, motion, size);
  std::array<evaluated, 2> at{evaluate((*ends_)[0]), evaluate((*ends_)[1])};
  evaluated &own = at[moving_], &known = at[1 - moving_];
  HXL3_vec_3d spoke;
  if (radius_ > 0.0 && !is_on_profile_) {
    spoke = outward(own.point);
    // Growth is applied before the motion, in the coordinates of the unmoved geometry. From radius
    // 10 to 11, a step in the angle leads 1.1 times as far.
    own.point += growth * spoke;
    own.by_parameter[0] *= 1.0 + growth / radius_;
  }
  own.point = motion.apply_to_point(own.point), spoke = motion.rotation * spoke;
  for (HXL3_vec_3d* each : {&own.by_parameter[0], &own.by_parameter[1], &own.tangent_change})
    *each = motion.rotation * *each;
  // On a profile, growth pushes the wanted centre away from the known sweep, and the residual
  // falls accordingly. If the sweep itself moves, the known end has no change by radius and growth
  // plays no part.
  if (is_on_profile_) known.point += growth * known.by_radius, spoke = -known.by_radius;
  place_ = own.point;
  count_ = 0;
  // The slots are ordered by end and not by which one moves: if the second end moves and the first
  // has one parameter, its own begin at 1.
  const int first_own = moving_ == 0 ? 0 : (*ends_)[0].count,
            first_known = moving_ == 0 ? (*ends_)[0].count : 0;
  const HXL3_vec_3d between = own.point - known.point;
  for (const HXL3_dir_3d& axis : {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()}) {
    // The term for rotation is empty because the rotation is taken about place_, which is this
    // very point.
    equation& each = equations_[count_++] = {dot(between, axis), axis, {}, dot(spoke, axis)};
    for (int i = 0; i < (*ends_)[moving_].count; ++i)
      each.by_parameter[first_own + i] = dot(own.by_parameter[i], axis);
    for (int i = 0; i < (*ends_)[1 - moving_].count; ++i)
      each.by_parameter[first_known + i] = -dot(known.by_parameter[i], axis);
  }
  if (dimension_.is_dimension(HXL3_TANGENT) && !is_on_profile_) {
    const HXL3_dir_3d tangent = motion.apply_to_direction(own.tangent);
    HXL3_dir_3d e1, e2;
    complete_frame(known.tangent, e1, e2);
    for (const HXL3_dir_3d& across : {e1, e2}) {
      // The tangent has no part across the known one if both are parallel, in either sense. The
      // factor turns angles into lengths: with a size of 100, 0.01 radians weigh as much as an
      // offset of 1.
      equation& each =
          equations_[count_++] = {size * dot(tangent, across), {}, size * cross(tangent, across)};
      each.by_parameter[first_own] = size * dot(own.tangent_change, across);
      // When the known tangent turns, the directions across it turn along, which gives the minus
      // sign and the cosine.
      each.by_parameter[first_known] =
          -size * dot(known.tangent, tangent) * dot(known.tangent_change, across);
    }
  }
  return std::ranges::all_of(equations(), [](const equation& each) { return std::isfinite(each.residual); });
}

// The profile of a sweep touches a plane: it has a point there, and a parallel tangent.
bool HXL3_tracked_contact::build_equations_on_plane(int plane, const HXL3_transform_3d& motion, double size) {
  const bool is_moving = plane == moving_;
  const HXL3_geometry& wall = *(*ends_)[plane].geometry;
  const evaluated profile = evaluate((*ends_)[1 - plane]);
  const auto now = [&](const HXL3_vec_3d& v, bool moves) { return moves ? motion.rotation * v : v; };
  const HXL3_vec_3d normal = now(wall.direction(), is_moving), tangent = now(profile.tangent, !is_moving);
  place_ = is_moving ? profile.point : motion.apply_to_point(profile.point);
  const HXL3_vec_3d middle = is_moving ? motion.apply_to_point(wall.position()) : wall.position();
  // If the plane is what moves, shifting it along its normal lowers the height of the profile over
  // it, and its rotation counts the other way round too.
  const double side = is_moving ? -1.0 : 1.0;
  equations_[0] = {dot(place_ - middle, normal), side * normal};
  equations_[0].by_parameter[0] = dot(now(profile.by_parameter[0], !is_moving), normal);
  equations_[1] = {size * dot(tangent, normal), {}, side * size * cross(tangent, normal)};
  // Where the profile touches, its tangent lies in the plane and the slope of the height vanishes.
  // The parameter is then determined by this equation, through the curvature.
  equations_[1].by_parameter[0] = size * dot(now(profile.tangent_change, !is_moving), normal);
  count_ = 2;
  return std::isfinite(equations_[0].residual) && std::isfinite(equations_[1].residual);
}

void HXL3_tracked_contact::find_parallel_tangents(const HXL3_transform_3d& motion) {
  if (!ends_ || is_on_profile_ || !dimension_.is_dimension(HXL3_TANGENT)) return;
  constexpr int steps = 8;  // of Newton's method, from at most a quarter of a closed curve away
  // Used as the size, this makes the tangent equations outweigh the offsets, so the steps search
  // for parallel tangents. The distance only decides between the results.
  const double only_directions = HXL3_current_globals().model_size / HXL3_nearly_parallel;
  const auto go_half_round = [](end& each) {  // false where the curve isn't closed
    parameter& along = each.parameters[0];
    if (each.geometry->solving_kind() == kind::circle) return along.value += std::numbers::pi, true;
    if (!along.range || !along.range->periodic) return false;
    const double half = 0.5 * (along.range->high - along.range->low);
    along.value = HXL3_clamp_or_wrap_parameter(*along.range, along.value + half);
    return true;
  };
  const parameters start = save();
  parameters nearest = start;
  double least = std::numeric_limits<double>::infinity();
  // A closed curve has the same tangent line direction again on its opposite side, and Newton's
  // method only finds the one near its start. So all combinations of starts are tried, each from
  // the saved parameters.
  for (const bool is_first_opposite : {false, true})
    for (const bool is_second_opposite : {false, true}) {
      restore(start);
      if (is_first_opposite && !go_half_round((*ends_)[0])) continue;
      if (is_second_opposite && !go_half_round((*ends_)[1])) continue;
      for (int i = 0; i < steps; ++i) update(motion, 0.0, only_directions);
      const HXL3_vec_3d own = motion.apply_to_point(evaluate((*ends_)[moving_]).point);
      const double gap = distance(own, evaluate((*ends_)[1 - moving_]).point);
      if (gap < least) nearest = save(), least = gap;
    }
  // The equations still belong to the last start tried, so update has to run before they are used.
  restore(nearest);
}

// Eliminates one parameter after the other by Gram and Schmidt's method.
std::array<double, 2> HXL3_tracked_contact::eliminate_parameters(const std::array<bool, 2>& are_fixed) {
  std::array<double, 2> steps{}, lean{}, whole{};
  // The squares before any elimination are the measure of what is negligible. What remains of the
  // second column after the first is taken out may be nothing but rounding.
  for (const equation& each : equations())
    for (const int i : {0, 1}) whole[i] += each.by_parameter[i] * each.by_parameter[i];
  for (const int i : {0, 1}) {
    if (are_fixed[i]) continue;
    equation sum;
    double squares = 0.0;
    for (const equation& each : equations()) {
      const double by = each.by_parameter[i];
      squares += by * by;
      sum.residual += by * each.residual;
      sum.by_translation += by * each.by_translation, sum.by_rotation += by * each.by_rotation;
      sum.by_growth += by * each.by_growth;
      sum.by_parameter[1] += by * each.by_parameter[1];
    }
    if (!(squares > HXL3_negligible_square * whole[i])) continue;  // both curves are parallel
    // The least squares step for this parameter alone. With columns (1, 0) and (1, 1) and
    // residuals (-3, -2), the first step is 3 and its lean 1. The residuals become (0, -2) and the
    // second column (0, 1), so the second step is 2.
    steps[i] = -sum.residual / squares;
    lean[i] = sum.by_parameter[1] / squares;
    for (std::size_t k = 0; k < count_; ++k) {
      equation& each = equations_[k];
      const double by = each.by_parameter[i] / squares;
      each.residual -= by * sum.residual;
      each.by_translation -= by * sum.by_translation, each.by_rotation -= by * sum.by_rotation;
      each.by_growth -= by * sum.by_growth;
      if (i == 0) each.by_parameter[1] -= by * sum.by_parameter[1];
    }
  }
  // The first step was found as if the second parameter stood still. In the example above it
  // becomes 3 - 1 * 2 = 1, which solves both equations.
  steps[0] -= lean[0] * steps[1];
  return steps;
}

void HXL3_tracked_contact::store() const {
  if (!ends_ || is_gap(dimension_)) return;
  const parameters at = save();
  for (std::size_t i = 0; i < 2; ++i) {
    const HXL3_geometry& g = *(*ends_)[i].geometry;
    if (g.n_parameters() == 0) continue;
    HXL3_help_point there(g);
    // The single parameter of a sweep only tells the place on its profile, so the point itself is
    // stored as well. It comes from the last update.
    if (is_sweep(g)) there.set_point(place_);
    if (g.n_parameters() == 2)
      there.set_uv(at[i][0], at[i][1]);
    else
      there.set_parameter(at[i][0]);
    dimension_.dimension_data()->set_help_parameters_for(g, there);
  }
}

HXL3_tracked_contact::parameters HXL3_tracked_contact::save() const {
  // A followed gap keeps its parameters in its own contact. With neither gap_ nor ends_, the
  // result is all zeros and restore does nothing.
  if (gap_) return gap_->contact().at;
  parameters now{};
  for (std::size_t i = 0; ends_ && i < 2; ++i)
    for (std::size_t k = 0; k < 2; ++k) now[i][k] = (*ends_)[i].parameters[k].value;
  return now;
}

void HXL3_tracked_contact::restore(const parameters& before) {
  if (gap_) gap_->contact().at = before;
  for (std::size_t i = 0; ends_ && i < 2; ++i)
    for (std::size_t k = 0; k < 2; ++k) (*ends_)[i].parameters[k].value = before[i][k];
}
