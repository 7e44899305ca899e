/*
 * Turns the gap between the nearest points of two ends into one equation: the distance minus the
 * absolute target. The constructor chooses between following one contact and searching anew at
 * each state. From then on find_places moves the shapes to the present bodies and radii and finds
 * the nearest points, and evaluate turns them into forces and derivatives. Each new answer is
 * stored, both to be returned for a repeated state and as the base from which evaluate_beside
 * extrapolates. The contact and the answers are mutable, so the const evaluations change them and
 * depend on the states visited before.
 */
#include "numeric/rows/gap_row.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "model/nearest_ends.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/subdiagram.h"

namespace {

bool is_to_centre(const HXL3_d_node& d, const HXL3_g_node& end) {
  return d.dimension_data()->is_to_centre(*end.geometry);
}

// An end measured to its centre enters the search as its centre, so its radius must be the
// constant 0 in the constructor as well.
HXL3_geo_3d measured(const HXL3_d_node& d, const HXL3_g_node& end) {
  return HXL3_new_geo_3d(*end.geometry, is_to_centre(d, end));
}

bool is_solid(const HXL3_g_node& end) {
  return end.type == HXL3_g_node_type::cylinder || end.type == HXL3_g_node_type::sphere;
}

HXL3_required_sides sides_of(const HXL3_d_node& d) {
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (d.dimension_data()->contact) return {is_solid(end1), is_solid(end2)};  // solids don't intersect
  return HXL3_requested_sides(*d.dimension_data(), *end1.geometry, *end2.geometry);
}

// The normal of a round geometry.
HXL3_vec_3d outwards(const HXL3_geometry_eval_cache& round, const HXL3_vec_3d& place) {
  // With a direction, the part of the spoke along the axis is removed: for an axis along z, the
  // spoke (3, 4, 5) becomes (3, 4, 0) and the normal (0.6, 0.8, 0). Without one, the spoke itself
  // is the normal.
  const HXL3_vec_3d spoke = place - round.point;
  return unit(round.geometry().has_direction() ? spoke - dot(spoke, round.direction) * round.direction
                                               : spoke);
}

// Compares exactly, without a tolerance. A stored answer for a slightly different state would hide
// the small steps that solvers take.
bool is_same(const HXL3_transform_3d& a, const HXL3_transform_3d& b) {
  const auto is_equal = [](const HXL3_vec_3d& v, const HXL3_vec_3d& w) { return distance(v, w) == 0.0; };
  return is_equal(a.translation, b.translation) &&
         std::ranges::equal(a.rotation.row, b.rotation.row, is_equal);
}

}  // namespace

// Dimension data may be null, and then the ends aren't looked at. The constructor relies on this
// test, since it uses the data unchecked.
bool HXL3_gap_row::states(const HXL3_d_node& d) {
  const HXL3_dimension_data* data = d.dimension_data();
  return data && HXL3_is_between_closest_points(*data, *d.g_node_1()->geometry, *d.g_node_2()->geometry);
}

// The members are initialised in the order of the class, and later ones use earlier ones: the
// radii need their ends, and may_grow_ needs the radii. The ends and values also add their columns
// in this order.
HXL3_gap_row::HXL3_gap_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_matrix_row(system, d, 1),
      first_(end_at_place(d, *d.g_node_1())),
      second_(end_at_place(d, *d.g_node_2())),
      radius1_(is_to_centre(d, *d.g_node_1()) ? constant(0.0) : radius(first_)),
      radius2_(is_to_centre(d, *d.g_node_2()) ? constant(0.0) : radius(second_)),
      target_(target_value(d)),
      is_tangency_(d.dimension_data()->contact),
      pair_(measured(d, *d.g_node_1()), measured(d, *d.g_node_2()), sides_of(d), true),
      are_rigid_(system.shapes().is_empty()),
      may_grow_((radius1_.may_change() && d.g_node_1()->may_have_any_radius()) ||
                (radius2_.may_change() && d.g_node_2()->may_have_any_radius())),
      is_bent_{!system.shapes().columns_of(*d.g_node_1()).empty(),
               !system.shapes().columns_of(*d.g_node_2()).empty()} {
  const HXL3_heap_optional<HXL3_contact>& touching = d.dimension_data()->contact;
  if (touching) follow(*touching);
  // A tangency qualifies with side 1 at both ends and at least one solid. Any other gap needs
  // rigid shapes and a target that isn't zero.
  const bool may_run_into_others =
      touching ? touching->sides == std::array{1, 1} && (is_solid(*d.g_node_1()) || is_solid(*d.g_node_2()))
               : are_rigid_ && !HXL3_is_zero_length(target_.value());
  if (may_run_into_others) stay_nearest();
  // Comes after stay_nearest, which may create the contact or drop it again.
  if (contact_) system.follow(contact_->contact());
}

// Sets is_nearest_ only if the shapes start at the target distance; a target of -5 matches a
// nearest distance of 5. A tangency keeps the contact it has. For other gaps a contact is tried at
// the nearest points, and dropped if tracking it doesn't give the same distance, so that the row
// searches instead.
void HXL3_gap_row::stay_nearest() {
  const HXL3_closest_pair nearest = pair_.closest_pair();
  if (!HXL3_equal_lengths(nearest.distance, std::abs(target_.value()))) return;
  is_nearest_ = true;
  if (is_tangency_) return;
  follow({nearest.at});
  const std::optional<HXL3_closest_pair> there = contact_->closest_pair();
  is_nearest_ = there && HXL3_equal_lengths(there->distance, nearest.distance);
  if (!is_nearest_) contact_.reset();
}

void HXL3_gap_row::follow(const HXL3_contact& place) const {
  contact_.emplace(pair_.shape_of(0).value(), pair_.shape_of(1).value(), place);
}

std::array<HXL3_vec_3d, 2> HXL3_gap_row::points_of_shapes(const HXL3_closest_pair& places) const {
  // Rigid shapes don't bend, so there is no change for evaluate_beside to add.
  if (are_rigid_) return {};
  return {pair_.shape_of(0).unmoved_point(places.at[0]), pair_.shape_of(1).unmoved_point(places.at[1])};
}

HXL3_closest_pair HXL3_gap_row::find_places() const {
  const std::array motions{first_.body().place().motion(), second_.body().place().motion()};
  const std::array numbers{radius1_.value(), radius2_.value(), target_.value()};
  // Motions, radii and target describe a state fully only while shapes are rigid, so with flexible
  // ones no stored answer is reused. The count runs on past the size of the array, hence the
  // minimum: after 6 answers, 4 are known.
  const std::span known(answers_.data(), are_rigid_ ? std::min(answer_count_, answers_.size()) : 0);
  for (const answer& each : known)
    if (each.numbers == numbers && is_same(each.motions[0], motions[0]) &&
        is_same(each.motions[1], motions[1]))
      return each.places;
  const auto move = [&](auto& pair) {
    for (const int end : {0, 1}) pair.move(end, motions[end], numbers[end]);
  };
  // The pair is only brought up to date where it is used: for a search, or to compare the followed
  // contact with the nearest points.
  if (!contact_ || is_nearest_) {
    move(pair_);
    for (const int end : {0, 1})
      if (is_bent_[end]) pair_.change_shape(end);
  }
  if (contact_) move(*contact_);
  HXL3_closest_pair found = contact_ ? next_places() : pair_.find_separation(std::abs(target_.value()));
  // Only a searched answer gets a deficit, and only if a radius is free to make up for it.
  if (!contact_ && may_grow_) found.radius_deficit = pair_.radius_deficit(std::abs(target_.value()), found);
  // Overwrites the oldest answer: the sixth has count 5 and goes to index 5 % 4 = 1. Answers of
  // flexible shapes are stored too, since evaluate_beside starts from them.
  answers_[answer_count_++ % answers_.size()] = {motions, numbers, found, points_of_shapes(found)};
  return found;
}

// The closest points are tracked from the last state until another wall or a corner is nearer, which is
// tracked from then on. If two walls are equally near, the one that was met last counts.
HXL3_closest_pair HXL3_gap_row::next_places() const {
  // Stands for a lost contact. Its NaN fails the comparison below, so the nearest points take
  // over; if it is returned instead, evaluate gives false.
  HXL3_closest_pair nowhere;
  nowhere.distance = std::numeric_limits<double>::quiet_NaN();
  const HXL3_closest_pair there = contact_->closest_pair().value_or(nowhere);
  if (!is_nearest_) return there;
  const HXL3_closest_pair nearest = pair_.closest_pair();
  // The tolerance keeps rounding from switching between walls that are equally near.
  if (there.distance <= nearest.distance + HXL3_rounding_error() * HXL3_linear_resolution()) return there;
  const bool is_off =
      pair_.shape_of(0).is_at_end(nearest.at[0]) || pair_.shape_of(1).is_at_end(nearest.at[1]);
  // A tangency doesn't jump to a point at the end of a shape, even if that is nearer.
  if (is_tangency_ && is_off) return there;
  follow({nearest.at});
  return nearest;
}

// Two parallel lines are equally near everywhere. The force acts at their middle, so that neither line
// rotates the other.
HXL3_vec_3d HXL3_gap_row::beside_its_middle(int end, const HXL3_vec_3d& place,
                                            const HXL3_geometry_eval_cache& geometry) const {
  // Shifts the place along the line until it is level with the geometry's own point. On a line
  // along z, the place (0, 0, 2) and the point (1, 0, 7) give (0, 0, 7).
  const HXL3_moving_shape &own = pair_.shape_of(end), &other = pair_.shape_of(1 - end);
  const bool run_along = own.extrusion_count() == 1 && other.extrusion_count() == 1 &&
                         length(cross(own.extrusion(0), other.extrusion(0))) < HXL3_angular_resolution();
  return run_along ? place + dot(geometry.point - place, own.extrusion(0)) * own.extrusion(0) : place;
}

bool HXL3_gap_row::evaluate(HXL3_equation* equations) const {
  const HXL3_closest_pair now = find_places();
  if (!std::isfinite(now.distance)) return false;
  equations[0].residual = now.distance - std::abs(target_.value());
  // Here the gap depends on how the ends are turned, so the equation gets a torque and no forces.
  if (!is_zero(now.rotation)) {
    equations[0].turn_apart(first_, second_, now.rotation);
    return true;
  }
  // No translation closes the gap. With this derivative, a step changes the radius by the deficit.
  if (now.radius_deficit != 0.0) {
    // Taking off the deficit keeps the residual from vanishing while the radius is wrong. With
    // distance 2, target 5 and deficit 1, the residual is -3 - 1 = -4 and the derivative by the
    // first radius is 4, so a step of 1 solves it. The second radius has the opposite sign.
    equations[0].residual -= std::abs(now.radius_deficit);
    equations[0].change(radius1_, -equations[0].residual / now.radius_deficit);
    equations[0].change(radius2_, equations[0].residual / now.radius_deficit);
    return true;
  }
  equations[0].push(second_, beside_its_middle(1, now.second, *second_), now.direction);
  equations[0].push(first_, beside_its_middle(0, now.first, *first_), -now.direction);
  // The residual contains the absolute target: raising a target from -5 to -4 shrinks it to 4, so
  // the residual grows.
  equations[0].change(target_, target_.value() < 0.0 ? 1.0 : -1.0);
  // A growing radius moves its nearest point outwards. If that is towards the other end the gap
  // shrinks; if one end lies inside the other, the sign turns by itself.
  equations[0].change(radius1_, -dot(now.direction, outwards(*first_, now.first)));
  equations[0].change(radius2_, dot(now.direction, outwards(*second_, now.second)));
  return true;
}

// To first order, the gap grows by the displacement of its help points along it, even if others are nearest
// now.
bool HXL3_gap_row::evaluate_beside(HXL3_equation* equations) const {
  if (answer_count_ == 0) return evaluate(equations);
  const answer& before = answers_[(answer_count_ - 1) % answers_.size()];
  // Displacements of points don't describe these two cases, so they are evaluated in full.
  if (!is_zero(before.places.rotation) || before.places.radius_deficit != 0.0) return evaluate(equations);
  const std::array<HXL3_vec_3d, 2> shapes = points_of_shapes(before.places);
  const auto moved = [&](int end, const HXL3_row_end& on, const HXL3_vec_3d& point) {
    // The point is taken back to the start by the old motion, shifted there by the bending since,
    // and carried forward by the present motion. What remains is its displacement.
    const HXL3_vec_3d at_start = before.motions[end].inverse().apply_to_point(point);
    return on.body().place().motion().apply_to_point(at_start + shapes[end] - before.shapes[end]) - point;
  };
  const auto& [first, second, way, apart, at, turn, growth] = before.places;
  // Example: with distance and target 10, the second point moving 0.002 along the way and the
  // first radius growing by 0.001 towards it, the residual is 0.002 - 0.001 = 0.001.
  equations[0].residual = apart + dot(way, moved(1, second_, second) - moved(0, first_, first)) -
                          (radius1_.value() - before.numbers[0]) * dot(way, outwards(*first_, first)) +
                          (radius2_.value() - before.numbers[1]) * dot(way, outwards(*second_, second)) -
                          std::abs(target_.value());
  return true;
}
