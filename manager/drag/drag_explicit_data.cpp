/*
 * Draws bodies to where a rigid motion, counted from the start of the drag, would take them.
 * take_hold chooses one place on each dragged body and keeps it in start coordinates in places_,
 * which runs parallel to dragged_bodies_ and has to be filled before the other steps read it. Each
 * further call hands its motion over through goes_on_with, go_to_hand turns that into goal rows
 * for the base class to pull by, and has_arrived compares the bodies with the motion asked for.
 * hand and hand_now describe the goal and the present state in the same layout.
 */
#include "drag/drag_explicit_data.h"

#include <algorithm>
#include <span>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"
#include "values/ray_3d.h"

namespace {

// Three arrows at right angles pin down a rotation completely; with one alone, a turn about it
// would go unseen.
constexpr HXL3_dir_3d world_axes[] = {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()};

// A body that is dragged by a point of it goes with the hand there.
const HXL3_g_node* point_held_of(const HXL3_g_node& body, std::span<HXL3_g_node* const> dragged) {
  const auto held = std::ranges::find_if(dragged, [&body](HXL3_g_node* node) {
    // The body itself is left out, so a point that is its own body gets its place by way of the
    // centre in take_hold.
    return node != &body && node->set_or_self() == &body &&
           node->has_type(HXL3_kind_bit(HXL3_g_node_type::point));
  });
  return held == dragged.end() ? nullptr : *held;
}

}  // namespace

bool HXL3_drag_explicit_data::goes_on_with(const HXL3_drag_data& next) {
  const auto* by_motion = dynamic_cast<const HXL3_drag_explicit_data*>(&next);
  if (!by_motion || dragged_ != by_motion->dragged_ || axis != by_motion->axis) return false;
  // next_motion_ is the full motion of the previous call, while motion may have been cut short by
  // stop_hand_at.
  last_motion_ = next_motion_;
  motion = next_motion_ = by_motion->motion;
  return true;
}

bool HXL3_drag_explicit_data::stays(const HXL3_g_node& body) const {
  return axis && axis->set_or_self() == &body && !is_dragged(body);
}

// Held near its centre, a wheel or shaft is taken hold of there: pulled beside that, it would only spin.
void HXL3_drag_explicit_data::take_hold() {
  // The base goes first, because the search below runs through the constraints in moving().
  HXL3_drag_data::take_hold();
  next_motion_ = motion;
  for (HXL3_g_node* body : dragged_bodies_) {
    if (const HXL3_g_node* held = point_held_of(*body, dragged_)) {
      // Undoing the motion so far gives start coordinates: with the body already moved by 2 along
      // x, a point at x = 5 is kept as 3, and a later motion of 7 finds it at 10.
      places_.push_back(
          body->geometry->motion_since_start().inverse().apply_to_point(held->geometry->position()));
      continue;
    }
    const HXL3_vec_3d centre = body->centroid();
    HXL3_vec_3d place = centre;
    // Also the limit for the first candidate: an axis or point that is no nearer to the centre
    // than this is passed over, and the centre stays the place.
    double nearest = HXL3_slight * felt_reach_of(*body);
    const auto try_place = [&](const HXL3_vec_3d& held) {
      if (distance(held, centre) >= nearest) return;
      nearest = distance(held, centre);
      place = held;
    };
    for (const HXL3_d_node* d : moving().constraints)
      for (HXL3_g_node* end : HXL3_ends_of(*d)) {
        if (!end || end->set_or_self() != body) continue;
        const HXL3_geometry& held = *end->geometry;
        if (held.has_axis()) try_place(HXL3_ray_3d(held).project(centre));
        if (end->has_type(HXL3_kind_bit(HXL3_g_node_type::point) | HXL3_kind_bit(HXL3_g_node_type::sphere)))
          try_place(held.position());
      }
    places_.push_back(body->geometry->motion_since_start().inverse().apply_to_point(place));
  }
}

// A turn comes first: asked to turn about an axis far off, a door turns as much on its hinges. Pushed without
// one, it swings as far as it has to.
void HXL3_drag_explicit_data::go_to_hand() {
  const bool turns = std::ranges::any_of(dragged_bodies_, [this](const HXL3_g_node* body) {
    return !motion_of_hand(*body).rotation_is_identity();
  });
  // The second pull must not turn anything, or it could undo the directions that the first has
  // reached.
  if (turns)
    pull(
        [this](HXL3_subdiagram& system) {
          for (HXL3_g_node* body : dragged_bodies_) draw_directions(system, *body);
        },
        turning::free);
  const auto draw = [this](HXL3_subdiagram& system) {
    for (std::size_t i = 0; i < dragged_bodies_.size(); ++i) {
      HXL3_g_node& body = *dragged_bodies_[i];
      system.add_row<HXL3_point_goal_row>(body,
                                          body.geometry->motion_since_start().apply_to_point(places_[i]),
                                          motion_of_hand(body).apply_to_point(places_[i]));
    }
  };
  pull(draw, turns ? turning::none : turning::if_needed);
}

void HXL3_drag_explicit_data::stop_hand_at(double part) {
  // The first place travels on a straight line while the rotation goes evenly about one axis. With
  // part = 0.25, a way of 4 and a turn of 80 degrees become 1 and 20.
  const HXL3_vec_3d& place = places_.front();
  const HXL3_vec_3d from = last_motion_.apply_to_point(place), to = next_motion_.apply_to_point(place);
  const HXL3_axis_angle turn = HXL3_rotation_axis_angle((next_motion_ * last_motion_.inverse()).rotation);
  // atan2 stays within half a turn, so 270 degrees are taken as 90 the other way round.
  const double angle = part * std::atan2(turn.sine, turn.cosine);
  motion.rotation =
      HXL3_rotation_from_axis_angle(turn.axis, std::sin(angle), std::cos(angle)) * last_motion_.rotation;
  motion.place_point(place, from + part * (to - from));
}

// From where they were when the drag began.
void HXL3_drag_explicit_data::draw_directions(HXL3_subdiagram& system, HXL3_g_node& body) const {
  if (body.geometry->n_rotation_dof() == 0) return;
  const HXL3_transform_3d now = body.geometry->motion_since_start(), to = motion_of_hand(body);
  // Divided so that the squares of the three lengths add up to the square of the reach: for a
  // reach of 3, each arrow is about 1.73 long, and 3 + 3 + 3 = 9.
  const double length = felt_reach_of(body) / std::sqrt(3.0);
  for (const HXL3_dir_3d& along : world_axes)
    system.add_row<HXL3_arrow_goal_row>(body, length * now.apply_to_vector(along),
                                        length * to.apply_to_vector(along));
}

HXL3_drag_trail::hand HXL3_drag_explicit_data::hand() const {
  return places_by([this](const HXL3_g_node& body) { return motion_of_hand(body); });
}

HXL3_drag_trail::hand HXL3_drag_explicit_data::hand_now() const {
  return places_by([](const HXL3_g_node& body) { return body.geometry->motion_since_start(); });
}

// What isn't turned by hand may turn.
bool HXL3_drag_explicit_data::may_slide_at_hand(const HXL3_g_node& body) const {
  return motion_of_hand(body).rotation_is_identity();
}

void HXL3_drag_explicit_data::hold_at_hand(HXL3_subdiagram& system) const {
  // Goal and present place are the same, so a row asks only that the place is kept. Bodies that
  // the hand turns get none.
  for (HXL3_g_node* body : dragged_bodies_)
    if (const HXL3_vec_3d place = place_at_hand(*body); may_slide_at_hand(*body))
      system.add_row<HXL3_held_row<HXL3_point_goal_row>>(*body, place, place);
}

HXL3_vec_3d HXL3_drag_explicit_data::place_at_hand(const HXL3_g_node& body) const {
  // Expects one of dragged_bodies_, as the index goes into places_ unchecked.
  const auto i = std::ranges::find(dragged_bodies_, &body) - dragged_bodies_.begin();
  return body.geometry->motion_since_start().apply_to_point(places_[i]);
}

HXL3_drag_trail::hand HXL3_drag_explicit_data::places_by(auto motion_of) const {
  HXL3_drag_trail::hand places;
  for (std::size_t i = 0; i < dragged_bodies_.size(); ++i) {
    const HXL3_transform_3d by = motion_of(*dragged_bodies_[i]);
    // Each body gives four entries, so the second begins at index 4. Arrows as long as the reach
    // make a turn comparable to a shift: 0.1 radians at a reach of 10 count as about 1.
    places.push_back(by.apply_to_point(places_[i]));
    for (const HXL3_dir_3d& along : world_axes)
      places.push_back(by.apply_to_vector(felt_reach_of(*dragged_bodies_[i]) * along));
  }
  return places;
}

HXL3_transform_3d HXL3_drag_explicit_data::motion_of_hand(const HXL3_g_node& body) const {
  // The first dragged node with a move record decides, so a record on one member speaks for its
  // whole rigid set.
  for (HXL3_g_node* node : dragged_)
    if (node->move_record && node->set_or_self() == &body) return node->move_record->transform;
  return motion;
}

bool HXL3_drag_explicit_data::has_arrived() const {
  return std::ranges::all_of(dragged_bodies_, [this](HXL3_g_node* body) {
    const HXL3_vec_3d centre = body->centroid();
    // What remains to be done after the present motion; the identity once the body has followed
    // completely.
    const HXL3_transform_3d missing = motion_of_hand(*body) * body->geometry->motion_since_start().inverse();
    const auto is_there = [&missing](const HXL3_vec_3d& point) {
      return coincident(missing.apply_to_point(point), point);
    };
    // Held by a point, a body may be turned otherwise than the hand and still count as arrived.
    if (const HXL3_g_node* held = point_held_of(*body, dragged_)) return is_there(held->geometry->position());
    return is_there(centre) && (body->geometry->n_rotation_dof() == 0 ||
                                std::ranges::all_of(world_axes, [&](const HXL3_dir_3d& along) {
                                  return is_there(centre + felt_reach_of(*body) * along);
                                }));
  });
}
