/*
 * Places a body by one turn and one shift computed from its constraints, without a descent on
 * their equations. Reading the constraints gives pairs of directions to be brought together and
 * places where the body shall meet known geometry. Placing then completes the turn from the places
 * if directions are missing, works out what way is left after the turn, and finds a shift that
 * serves all places. All constraints have to be read first, since placing alters both lists. An
 * empty result hands the case on to other methods.
 */
#include "place/direct_placement.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <memory_resource>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/gap_row.h"
#include "numeric/rows/row_place.h"
#include "place/least_motion.h"
#include "place/single_point.h"
#include "values/turn_and_shift.h"

namespace {

using kind = HXL3_g_node_type;

// Where a geometry of the body meets a known one: on the wider of the two, or at a distance from that, which
// counts along the normal of a plane.
struct meeting {
  // Its way stays zero while constraints are read, and is filled in once the turn is known.
  HXL3_held_place place;
  bool turns = false;  // its direction, since the wider one belongs to the body
  // For a plane it has a sign, which tells the side along the normal.
  double distance = 0.0;
  HXL3_vec_3d from{}, to{};
  HXL3_vec_3d way_apart{};  // of the body

  // Such a place is a sphere or a cylinder about the known geometry, so the shift can't be found
  // by linear steps. A distance from a plane just moves the plane.
  bool is_around() const { return place.on != kind::plane && !HXL3_is_zero_length(distance); }
};

class direct_placement {
 public:
  direct_placement(HXL3_g_node& body, std::size_t constraint_count)
      : body_(body), set_(body.as_set_g_node()) {
    // Each constraint adds one turn at most, and the places add up to two more. The extra place is
    // for a single geometry that stays along itself.
    turns_.reserve(constraint_count + 2);
    places_.reserve(constraint_count + 1);
  }

  // False when it asks for something else.
  bool read(const HXL3_d_node& d) {
    if (d.joins_evaluated_axes()) return false;
    const bool is_parallel = d.is_dimension(HXL3_PARALLEL);
    const ends both = ends_of(d);
    if (is_parallel || d.implies_parallel()) {
      const bool is_opposite = HXL3_shall_be_opposite(d);
      // The first direction is the body's as it is now, the second the one it shall have.
      turns_.push_back({both.moving.direction(), oriented(is_opposite, both.known.direction())});
    } else if (d.is_angle_like() || (set_ && d.implies_perpendicular())) {
      // A perpendicular constraint on a single geometry gets past this without a turn of its own.
      // It is checked after the placement instead.
      return false;
    }
    return is_parallel || read_place(d, both);
  }

  // None when it takes the equations to tell.
  std::optional<HXL3_placed> place(bool may_be_loose) {
    // This comes before any motion, so a loose body stays where it is.
    if (!may_be_loose && turns_freely()) return HXL3_placed::loose;
    turn_by_places();
    const HXL3_rotation turn = HXL3_find_rotation(turns_);
    if ((!may_be_loose && !is_turned()) || !leads_everywhere(turn)) return {};
    HXL3_transform_3d motion{turn, {}};
    // The turn leaves this point where it is, so the way of the first place is simply from its
    // point to its goal.
    const HXL3_vec_3d middle = places_.empty() ? body_.centroid() : places_.front().from;
    motion.place_point(middle, middle);
    for (auto& [place, turns, distance, from, to, way_apart] : places_) {
      if (turns) place.direction = HXL3_rotate_direction(turn, place.direction);
      place.way = to - motion.apply_to_point(from);
      // With a known plane at height 0, its normal upwards, distance 5 and the body's point at
      // height 2, the way is 0 - 2 + 5 = 3 upwards. If the plane belongs to the body, the body has
      // to go back by the distance instead, hence the other sign.
      if (place.on == kind::plane) place.way += (turns ? -distance : distance) * place.direction;
    }

    // A geometry with one way to move, such as a plane, is held on a line along its direction, and
    // one with two ways in a plane across it. This place is added after the loop above, which
    // would overwrite its zero way, and after the pivot was taken from the first place.
    if (const int ways = body_.geometry->n_position_dof(); !set_ && ways < 3) {  // it stays along itself
      const HXL3_dir_3d along = HXL3_rotate_direction(turn, body_.geometry->direction());
      places_.insert(places_.begin(), {{ways == 1 ? kind::line : kind::plane, along, {}}});
    }

    const HXL3_transform_3d before = body_.geometry->current_transform();
    if (std::ranges::any_of(places_, &meeting::is_around)) {
      if (may_be_loose) return {};
      // The turn is made first, because the ways were measured from the turned body. If the shift
      // fails, the old transform undoes it.
      move(motion);
      if (const HXL3_placed found = shift_around(); found != HXL3_placed::there) {
        body_.geometry->set_transform(before);
        if (found == HXL3_placed::lost) return {};  // another turn may do
        return found;
      }
    } else {
      HXL3_shift shift(HXL3_hardly_crossing);
      for (const meeting& each : places_) shift.go_to(each.place);
      const auto is_reached = [&](const meeting& each) { return each.place.is_reached_by(shift.way()); };
      if (!may_be_loose && !shift.is_held()) return HXL3_placed::loose;
      // Places may contradict each other: two parallel planes that ask for ways of 3 and 5 along
      // the same normal can't both be reached.
      if (!std::ranges::all_of(places_, is_reached)) return {};
      if (may_be_loose && leads_far(shift.way())) return {};
      // The ways were computed after the turn, so the shift is added behind it and the body moves
      // once.
      motion.translation += shift.way();
      move(motion);
    }
    if (set_) set_->rebase_free_members();
    return HXL3_placed::there;
  }

 private:
  struct ends {
    const HXL3_geometry &moving, &known;
    bool is_second;  // the one that moves
  };
  ends ends_of(const HXL3_d_node& d) const {
    const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
    const bool is_second = d.g_node_2()->set_or_self() == &body_;
    return {is_second ? g2 : g1, is_second ? g1 : g2, is_second};
  }

  // Where little is missing, a turn may lead there sooner.
  bool leads_far(const HXL3_vec_3d& way) const {
    // The largest miss of a single place is compared with the whole way. If a body held in one
    // plane misses another by 1, and the sine of the angle between the planes is 0.01, it has to
    // slide by 100 to reach it.
    double missing = 0.0;
    for (const meeting& each : places_) {
      const HXL3_held_place& place = each.place;
      missing = std::max(missing, place.on == kind::plane  ? std::abs(dot(place.way, place.direction))
                                  : place.on == kind::line ? length(cross(place.way, place.direction))
                                                           : length(place.way));
    }
    return length(way) > HXL3_close_by * missing;
  }

  bool read_place(const HXL3_d_node& d, const ends& both) {
    const auto has_place = [&d](const HXL3_g_node* end) { return HXL3_place_parameter_count(d, *end) > 0; };
    const bool touches_in_plane = d.is_dimension(HXL3_TANGENT) && d.common_plane();
    if (!touches_in_plane && (has_place(d.g_node_1()) || has_place(d.g_node_2())))
      return false;  // anywhere on a curve or surface
    const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
    // Of two equally wide ends the second one counts as the wider.
    const bool is_second_wider = breadth(g2) >= breadth(g1);
    const HXL3_g_node& wider_end = *(is_second_wider ? d.g_node_2() : d.g_node_1());
    const HXL3_geometry& wider = *wider_end.geometry;
    const std::optional<HXL3_pla_3d> wall = d.wall_on(wider_end);
    double distance = 0.0;
    if (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)) {
      if (!read_distance(d, distance)) return false;
      // The stated distance has no side, so the side of the plane that the constraint asks for
      // gives it its sign.
      if (wider.is_plane()) distance *= d.side_ahead_of(wider_end);
    } else if (d.is_radius_coincidence() || !(d.is_concentric() || d.is_circle_on_plane_or_sphere())) {
      return false;
    }
    // The wider end decides what holds the other one: a point on an axis is held by a line, and
    // two points hold each other by a point. A wall takes precedence over an axis.
    const kind on = wider.is_plane() || wall ? kind::plane : wider.has_axis() ? kind::line : kind::point;
    // Both flags are equal when the wider end is the one that moves. Its direction then has to
    // follow the turn.
    places_.push_back({{on, wall ? wall->normal : wider.direction(), {}},
                       both.is_second == is_second_wider,
                       distance,
                       both.moving.position(),
                       both.known.position(),
                       d.way_apart_from(*(both.is_second ? d.g_node_1() : d.g_node_2()))});
    return true;
  }

  // Ranks the kinds by how much room they leave the other end: plane, axis, circle, then whatever
  // has no axis. The numbers serve for comparison alone.
  static int breadth(const HXL3_geometry& g) {
    return g.is_plane() ? 3 : !g.has_axis() ? 0 : g.solving_kind() == kind::circle ? 1 : 2;
  }

  // Between centres, axes and planes.
  bool read_distance(const HXL3_d_node& d, double& distance) const {
    const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
    const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
    if (d.is_dimension(HXL3_TANGENT)) return d.common_plane() && d.required_value(distance, false);
    if (g1.is_plane() || g2.is_plane())
      return !g1.has_radius() && !g2.has_radius() && d.stated_value(distance);
    // Axes that may cross have their distance at one spot along them, which no cylinder about one
    // of them describes.
    const bool may_cross = g1.has_axis() && g2.has_axis() && !d.implies_parallel();
    return !may_cross && !HXL3_gap_row::states(d) && d.required_value(distance, false);
  }

  // By the ways between them, as far as no directions are told.
  void turn_by_places() {
    // For a set this may take two rounds, the second lever lying across the first turn. A single
    // geometry needs one turn at most, and none if it has no direction.
    while (!is_turned()) {
      const std::optional<lever> found = longest_lever();
      if (!found) return;
      turns_.push_back({unit(found->from), unit(found->to)});
    }
  }

  // Between two places, as they are in the body and as they shall be, as far as it leads across a turn.
  struct lever {
    HXL3_vec_3d from, to;
  };
  std::optional<lever> longest_lever() const {
    const double least = HXL3_hardly_any * HXL3_current_globals().model_size;
    // Places at a distance don't fix where their point goes. A line does so across itself, which
    // is enough once the first turn runs along it.
    const auto tells_it = [&](const meeting& each) {
      if (!HXL3_is_zero_length(each.distance)) return false;
      return each.place.on == kind::point ||
             (each.place.on == kind::line && !turns_.empty() && is_along(each, turns_.front()));
    };
    const meeting* first = nullptr;
    lever longest;
    for (const meeting& each : places_) {
      if (!tells_it(each)) continue;
      // All levers start from the first place that tells the turn, whose own lever is zero.
      if (!first) first = &each;
      lever found{each.from - first->from, each.to - first->to};
      if (!turns_.empty()) {  // the others are parallel
        // After the first turn the body can still rotate about that direction, so the part along
        // it tells nothing. With a turn along z, a lever (3, 0, 4) becomes (3, 0, 0).
        const HXL3_turn& turn = turns_.front();
        found.from -= dot(found.from, turn.from) * turn.from;
        found.to -= dot(found.to, turn.to) * turn.to;
      }
      if (length(found.to) > length(longest.to)) longest = found;
    }
    // Both ends need some length, or their unit directions would be arbitrary.
    const bool is_long = length(longest.to) > least && length(longest.from) > least;
    return is_long ? std::optional(longest) : std::nullopt;
  }
  static bool is_along(const meeting& each, const HXL3_turn& turn) {
    return parallel(each.place.direction, each.turns ? turn.from : turn.to);
  }

  // About the only place that holds it, if any does, and the only direction.
  bool turns_freely() const {
    if (is_turned()) return false;
    const auto holds = [this](const meeting& each) {
      return each.place.on != kind::plane || turns_.empty() || !is_along(each, turns_.front());
    };
    // A plane across the only known direction doesn't hinder a rotation about it, so it isn't
    // counted. A body flat on a table with one pin is free to turn; a second pin holds it.
    return std::ranges::count_if(places_, holds) <= 1;
  }

  // No turn is left that would change anything.
  bool is_turned() const {
    // A single geometry looks the same when rotated about its own direction, so one turn settles
    // it. A set needs two turns whose goals aren't parallel.
    if (!set_) return !turns_.empty() || !body_.geometry->has_direction();
    const auto leads_across = [&](const HXL3_turn& each) {
      return length(cross(each.to, turns_.front().to)) > HXL3_hardly_crossing;
    };
    return std::ranges::any_of(turns_, leads_across);
  }

  // The first turn is made in any case.
  bool leads_everywhere(const HXL3_rotation& turn) const {
    // A rotation can bring the first pair together whatever the others ask, so the others show
    // whether the directions fit each other.
    return std::ranges::all_of(turns_ | std::views::drop(1), [&](const HXL3_turn& each) {
      return equal(HXL3_rotate_direction(turn, each.from), each.to);
    });
  }

  // To where its distances meet: by Newton's method, since these aren't straight.
  HXL3_placed shift_around() {
    std::vector<HXL3_offset_surface> surfaces;
    surfaces.reserve(places_.size());
    for (const meeting& each : places_) {
      // The unknown here is the shift itself: a point with a way of (10, 0, 0) and distance 4 may
      // be shifted by (6, 0, 0), which ends 4 short of it. Planes get an offset of 0, since their
      // way includes the distance already.
      const HXL3_ray_3d core(each.place.way, each.place.direction);
      surfaces.push_back(each.place.on == kind::plane
                             ? HXL3_offset_surface::from(HXL3_pla_3d(core.point, core.direction), 0.0)
                         : each.place.on == kind::line
                             ? HXL3_offset_surface::from(core, each.distance)
                             : HXL3_offset_surface::from(core.point, each.distance));
      surfaces.back().way_apart = each.way_apart;
    }
    return HXL3_single_point(body_, std::move(surfaces)).place(false);
  }

  void move(const HXL3_transform_3d& motion) {
    if (!motion.is_identity(HXL3_strict)) body_.geometry->apply_current(motion);
  }

  HXL3_g_node& body_;
  HXL3_set_g_node* const set_;        // none where one geometry is alone
  // These members are declared in the order they depend on each other: the vectors draw on the
  // resource and the resource on the room, so both must outlive them.
  std::array<std::byte, 2048> room_;  // enough for most
  std::pmr::monotonic_buffer_resource memory_{room_.data(), room_.size()};
  std::pmr::vector<HXL3_turn> turns_{&memory_};
  std::pmr::vector<meeting> places_{&memory_};
};

}  // namespace

std::optional<HXL3_placed> HXL3_place_directly(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                                               bool may_be_loose) {
  direct_placement direct(body, constraints.size());
  for (const HXL3_d_node* d : constraints)
    if (!direct.read(*d)) return {};
  const HXL3_geometry_change before = body.geometry->current_change();
  const std::optional<HXL3_placed> found = direct.place(may_be_loose);
  if (found != HXL3_placed::there) return found;
  // For a single geometry some constraints were read without all they ask for, so each is checked,
  // and one that isn't met puts the geometry back.
  if (!body.as_set_g_node() && !std::ranges::all_of(constraints, &HXL3_d_node::is_met_as_given)) {
    body.geometry->set_change(before);
    return {};
  }
  for (HXL3_d_node* d : constraints) {
    if (HXL3_asks_for_more(*d) && !d->is_met_as_given()) return HXL3_placed::lost;
    d->remember_met();
  }
  return found;
}
