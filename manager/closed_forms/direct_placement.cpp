/*
 * Places a body by a turn and a shift that follow from its constraints to known geometry. The
 * constraints are first read as directions, leans and places to be reached, or as ends on curves
 * and surfaces to be followed. The turn comes from the directions and, where these don't suffice,
 * from the ways between places; the shift comes from where planes, lines and points meet, or from
 * Newton's method where distances go around something. What this can't decide is left to steps
 * from where the body is. A place may also be given up for a nearer one with leaning axes laid
 * side by side.
 */
#include "closed_forms/direct_placement.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <memory_resource>
#include <numbers>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "closed_forms/closed_form.h"
#include "closed_forms/followed_place.h"
#include "closed_forms/meeting.h"
#include "closed_forms/point_resolver.h"
#include "closed_forms/short_steps.h"
#include "closed_forms/symmetry.h"
#include "closed_forms/told_turns.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/gap_row.h"
#include "numeric/rows/row_place.h"
#include "values/endless_cone.h"
#include "values/turn_and_shift.h"

namespace {

using kind = HXL3_g_node_type;

// read() comes first and fills turns_, places_ and followed_ with directions and points as they
// are at that moment. So an object serves from one start: once the body has moved, it has to be
// put back or read by a new object. place() itself puts the body back if it has turned it and then
// doesn't succeed.
class direct_placement {
 public:
  direct_placement(HXL3_g_node& body, std::size_t constraint_count, bool may_be_loose,
                   HXL3_branch_record* branches = nullptr)
      : body_(body),
        set_(body.as_set_g_node()),
        may_be_loose_(may_be_loose),
        is_alone_(constraint_count == 1),
        branches_(branches) {
    // memory_ gives nothing back before its end, so a vector that grows leaves its old room
    // unused. One more place is reserved since a rim or a section gives two.
    turns_.reserve(constraint_count);
    places_.reserve(constraint_count + 1);
  }

  // False when they ask for something else. How circles touch depends on how others turn them.
  bool read(std::span<HXL3_d_node* const> constraints) {
    const auto joins_circles = [](const HXL3_d_node* d) {
      return d->g_node_1()->type == kind::circle && d->g_node_2()->type == kind::circle;
    };
    // Two passes: pairs of circles come last, since read_rim() asks turns_ whether they are
    // parallel, and the other constraints may tell that.
    for (const bool is_last : {false, true})
      for (HXL3_d_node* d : constraints)
        if (joins_circles(d) == is_last && !read(*d)) return false;
    if (!turns_.settle_senses()) return false;
    // place() adds turns that follow from the places. What the constraints say themselves comes
    // first in the lists, and the steps get no more than that.
    told_turns_ = turns_.turns().size(), told_leans_ = turns_.leans().size();
    for (HXL3_meeting& each : places_) {
      if (!each.leaning || each.place.on != kind::line) continue;
      const auto [own, known] = axes_of(each);
      // Axes that the told directions make parallel no longer lean; the place then holds as a line
      // at a distance.
      if (turns_.tell_parallel(own, known)) each.leaning.reset();
    }
    return true;
  }

  bool leans_a_little() const { return std::ranges::any_of(places_, &leans); }
  void lay_side_by_side() {
    for (HXL3_meeting& each : places_) {
      if (!leans(each)) continue;
      const auto [own, known] = axes_of(each);
      turns_.add(HXL3_direction_pair{own, oriented(dot(own, known) < 0.0, known)});
      each.leaning.reset();
    }
    // Counts the new turns as told, so that the steps keep them as well.
    told_turns_ = turns_.turns().size();
  }
  double longest_way_to_known() const {
    const auto way = [this](const HXL3_meeting& each) { return distance(each.to, body_.centroid()); };
    return std::ranges::max(places_ | std::views::transform(way));
  }

  // Which distances change with its radius.
  void compare(const direct_placement& larger, double by) {
    for (std::size_t i = 0; i < places_.size(); ++i) {
      const HXL3_meeting& grown = larger.places_[i];
      HXL3_meeting& now = places_[i];
      now.growth = (grown.distance - now.distance) / by;
      // Near zero the root in read_section() has no usable slope, so half of its square is
      // compared instead. When a circle of radius 3 on a ball of radius 5 grows by 1, the distance
      // goes from 4 to 3: -1 times 7, plus 1, halved gives -3, which is exactly the slope of half
      // the square.
      if (now.squared != 0.0)
        now.growth = 0.5 * (now.growth * (grown.distance + now.distance) - now.squared * by);
      now.rim_growth = (grown.rim - now.rim) / by;
    }
  }

  // False when this choice leads to none, or it takes steps to tell.
  bool place_by_choice() {
    const bool is_there = followed_.empty() && place() == HXL3_placed::there;
    const bool is_turn_told = turns_.is_complete() || turns_.cross();
    // Followed ends take steps, and an open turn may hide further places, so the record can't
    // count as complete. The turn is asked after place(), which may complete it.
    if (!followed_.empty() || !is_turn_told) branches_->miss_some();
    return is_there;
  }

  // None when it takes the equations to tell.
  std::optional<HXL3_placed> go_there(bool may_be_far) {
    const HXL3_transform_3d before = body_.geometry->current_transform();
    if (const std::optional<HXL3_placed> found = followed_.empty() ? place() : std::nullopt) return found;
    const std::optional<HXL3_placed> found = step_there(false, may_be_far);
    // A far shift is dropped here unless the caller allows it; place() has just noted it and left
    // the body at its start.
    if (!may_be_far || !shifted_far_) return found;
    // A turn is only worth it for a place that is clearly nearer.
    const auto way = [&](const HXL3_transform_3d& to) {
      return HXL3_way_by(to * before.inverse(), body_, longest_way_to_known());
    };
    if (found == HXL3_placed::there &&
        way(body_.geometry->current_transform()) < HXL3_clearly_less * way(*shifted_far_))
      return found;
    body_.geometry->set_transform(*shifted_far_);
    if (set_) set_->rebase_free_members();
    return HXL3_placed::there;
  }

  // None when it takes more than a turn and a shift.
  std::optional<HXL3_placed> place() {
    // The turn is settled before the shift, since the way that is left to each known point depends
    // on it. It comes from directions, then from places, then from leans. None means undecided,
    // and go_there() goes on with steps.
    if (!may_be_loose_ && turns_freely()) return HXL3_placed::loose;
    // Noted before the places add to it: with a turn told by directions a clear miss is final,
    // with one derived from places another turn may still do.
    const bool is_turn_known = turns_.is_complete();
    turn_by_places();
    if (!turns_.is_complete()) {
      if (!may_be_loose_) HXL3_tell_leans(places_, !set_, turns_);
      if (!turns_.follow_leans(may_be_loose_)) return {};
    }
    if (!may_be_loose_ && turns_about_known()) return HXL3_placed::loose;
    const HXL3_rotation turn = turns_.rotation();
    if ((!may_be_loose_ && !turns_.is_complete()) || !turns_.are_met_by(turn)) return {};
    HXL3_transform_3d motion{turn, {}};
    // What may slide on is turned about its own middle, which moves it least.
    const HXL3_vec_3d middle = may_be_loose_ || places_.empty() ? body_.centroid() : places_.front().from;
    motion.place_point(middle, middle);
    // Finds a known point through which a lone line leads; find_place() measures from there on
    // which side other lines pass.
    const auto leads_through = [this](const HXL3_meeting& each) {
      return !set_ && each.turns && each.is_on(kind::line);
    };
    const auto held = std::ranges::find_if(places_, leads_through);
    std::pmr::vector<goal> places(&memory_);
    places.reserve(places_.size() + 1);
    for (const HXL3_meeting& told : places_) {
      goal& each = places.emplace_back(told.place, told.distance, told.way_apart);
      HXL3_held_place& place = each.place;
      if (told.turns) place.direction = HXL3_rotate_direction(turn, place.direction);
      // What is left to shift once the turn is done: a point at (2, 0, 0) that turns to (0, 2, 0)
      // and shall be at (0, 5, 0) has (0, 3, 0) to go.
      place.way = told.to - motion.apply_to_point(told.from);
      if (told.leaning) find_place(told, each, turn, held == places_.end() ? nullptr : &*held);
      // Has to follow find_place(), which may make a plane of a line. The distance goes into the
      // way: at distance 5 above the known plane z = 0, a point at z = 2 has 3 to go. If the plane
      // is the one that moves, it goes behind the known point, hence the other sign.
      if (place.on == kind::plane)
        place.way += (told.turns ? -each.distance : each.distance) * place.direction;
    }
    // A shift of a line along itself or of a plane within itself changes nothing, so this place
    // rules it out. A plane, with one freedom of position, shifts along its normal, and an axis,
    // with two, across itself.
    if (const int ways = body_.geometry->n_position_dof(); !set_ && ways < 3) {  // it stays along itself
      const HXL3_dir_3d along = HXL3_rotate_direction(turn, body_.geometry->direction());
      places.emplace_back(HXL3_held_place{ways == 1 ? kind::line : kind::plane, along, {}});
    }

    if (std::ranges::any_of(places, &goal::is_around)) {
      const HXL3_transform_3d before = body_.geometry->current_transform();
      // HXL3_point_resolver moves the body itself, so the turn is applied first. `from` is taken
      // between the two, as the shift alone counts for how far it leads.
      move(motion);
      const HXL3_vec_3d from = body_.geometry->current_transform().translation;
      const HXL3_placed found = shift_around(places);
      const bool is_far =
          may_be_loose_ && leads_far(body_.geometry->current_transform().translation - from, places);
      if (is_far && found == HXL3_placed::there) shifted_far_ = body_.geometry->current_transform();
      if (found != HXL3_placed::there || is_far) {
        body_.geometry->set_transform(before);
        if (found == HXL3_placed::loose) return found;
        return {};  // another turn may do
      }
    } else {
      HXL3_shift shift(HXL3_hardly_crossing);
      for (const goal& each : places) shift.go_to(each.place);
      const auto is_reached = [&](const goal& each) { return each.place.is_reached_by(shift.way()); };
      if (!may_be_loose_ && !shift.is_held()) return HXL3_placed::loose;
      if (!std::ranges::all_of(places, is_reached)) {
        // Lost is a final word, so it takes proof: a told turn with a plane clearly missed, or
        // heights that no turn about the told direction changes.
        if (is_turn_known ? are_clearly_missed(places, shift.way()) : are_heights_apart(places))
          return HXL3_placed::lost;
        return {};
      }
      motion.translation += shift.way();
      if (may_be_loose_ && leads_far(shift.way(), places)) {
        // Noted, not taken: go_there() weighs it against what the steps find.
        shifted_far_ = motion * body_.geometry->current_transform();
        return {};
      }
      move(motion);
    }
    if (set_) set_->rebase_free_members();
    return HXL3_placed::there;
  }

  // From where it is to a place near by, by nothing but what is asked.
  std::optional<HXL3_placed> step_there(bool may_grow, bool may_be_far) {
    const HXL3_asked_of_steps asked{
        turned_as_told(), places_,   turns_.turns().first(told_turns_), turns_.leans().first(told_leans_),
        followed_,        may_be_far};
    const std::optional<HXL3_placed> found = HXL3_step_there(body_, asked, may_grow, may_be_loose_);
    if (set_ && found == HXL3_placed::there) set_->rebase_free_members();
    return found;
  }

 private:
  // Where a place of the body shall be when that has turned: there, or at a distance.
  struct goal {
    HXL3_held_place place;
    double distance = 0.0;
    HXL3_vec_3d way_apart = {};

    // Such a place is on a ball or cylinder around the core, so the shift to it isn't straight.
    // Planes have their distance in `way` already.
    bool is_around() const { return place.on != kind::plane && !HXL3_is_zero_length(distance); }
  };

  bool read(HXL3_d_node& d) {
    if (d.joins_evaluated_axes()) return read_axes(d, ends_of(d));
    if (d.is_dimension(HXL3_SYMMETRIC)) return read_symmetry(d);
    const bool is_parallel = d.is_dimension(HXL3_PARALLEL);
    const ends both = ends_of(d);
    const HXL3_implied_directions implied =
        is_parallel ? HXL3_implied_directions::parallel : d.implied_directions();
    // Parallel directions tell two angles of the turn at once; perpendicular ones and stated
    // angles tell one, so they become leans.
    if (implied == HXL3_implied_directions::parallel) {
      const bool is_opposite = HXL3_shall_be_opposite(d, both.own, both.told);
      turns_.add({both.own, oriented(is_opposite, both.told), !d.symmetry_sign()});
    } else if (d.is_angle_like()) {
      return read_angle(d, both);
    } else if (implied == HXL3_implied_directions::perpendicular) {
      turns_.add(lean_by_angle(both, std::numbers::pi / 2.0));
    }
    return is_parallel || read_place(d, both);
  }

  bool read_symmetry(const HXL3_d_node& d) {
    const std::optional<HXL3_told_by_symmetry> told = HXL3_read_symmetry(d, body_);
    if (!told) return false;
    if (told->turn) turns_.add(*told->turn);
    places_.push_back(told->place);
    return true;
  }

  // That tell how it is turned.
  int directions() const {
    // A full turn takes two directions. A line or plane alone needs one, since turning about it
    // changes nothing, and a point needs none.
    return set_ || HXL3_has_evaluated_axis(*body_.geometry) ? 2 : body_.geometry->has_direction();
  }

  // Its own one and the known one.
  static std::pair<HXL3_dir_3d, HXL3_dir_3d> axes_of(const HXL3_meeting& leaning) {
    // `leaning` must be set. The place holds the direction of the wider geometry, which is the
    // body's own if `turns`.
    const HXL3_dir_3d &wider = leaning.place.direction, &other = *leaning.leaning;
    return leaning.turns ? std::pair(wider, other) : std::pair(other, wider);
  }

  static bool leans(const HXL3_meeting& each) {
    if (!each.leaning || each.place.on != kind::line) return false;
    const auto [own, known] = axes_of(each);
    return length(cross(own, known)) < HXL3_leaning_a_little;
  }

  // As far as directions alone tell it.
  HXL3_rotation turned_as_told() {
    // Built anew and without the branch record, so that asking where the steps start from doesn't
    // take a choice or pick up turns that place() derived.
    HXL3_told_turns told(directions(), memory_, nullptr);
    for (const HXL3_direction_pair& each : turns_.turns().first(told_turns_)) told.add(each);
    for (const HXL3_told_turns::lean& each : turns_.leans().first(told_leans_)) told.add(each);
    told.follow_leans(may_be_loose_);
    return told.rotation();
  }

  struct ends {
    const HXL3_geometry &moving, &known;
    bool is_second;         // the one that moves
    HXL3_dir_3d own, told;  // their directions

    const HXL3_dir_3d& direction_of_wider(bool turns) const { return turns ? own : told; }
  };
  ends ends_of(const HXL3_d_node& d) const {
    const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
    const bool is_second = d.g_node_2()->set_or_self() == &body_;
    const HXL3_geometry &moving = is_second ? g2 : g1, &known = is_second ? g1 : g2;
    return {moving, known, is_second, moving.direction(), known.direction()};
  }

  static HXL3_told_turns::lean lean_by_angle(const ends& both, double angle) {
    const double size = HXL3_current_globals().model_size;  // the longer the more exact
    // Asks that the body's direction, once turned, has the cosine of the angle along the told one.
    // Both sides are scaled: for 60 degrees and a size of 1000 the product shall be 500.
    return {{size * both.told, size * std::cos(angle)}, both.own};
  }

  // An axis gives the angle a sense of turning.
  bool read_angle(const HXL3_d_node& d, const ends& both) {
    double value = 0.0;
    HXL3_g_node* const axis = d.angle_axis();
    if (d.variable_link || (!axis && !is_zero(d.way_apart_from(*d.g_node_1())))) return false;
    if (d.is_dimension(HXL3_PERPENDICULAR))
      value = std::numbers::pi / 2.0;
    else if (!d.is_dimension(HXL3_ANGLE) || !d.stated_value(value))
      return false;
    HXL3_told_turns::lean told = lean_by_angle(both, value);
    if (axis) {
      if (axis->set_or_self() == &body_) return false;
      const HXL3_vec_3d across = cross(axis->geometry->direction(), both.told);
      // Turns the told direction about the axis by the angle. With the axis along z, the told
      // direction along x and 90 degrees, the body is meant to point along y if it is the second
      // end, and against y if it is the first.
      told.meant = unit(std::cos(value) * both.told + std::sin(both.is_second ? value : -value) * across);
    }
    turns_.add(told);
    return true;
  }

  // As soon as it is known how both lie. Lines that lean pass each other as if in two planes: on a known side
  // where the one that moves leads through a known place.
  void find_place(const HXL3_meeting& told, goal& each, const HXL3_rotation& turn,
                  const HXL3_meeting* held) const {
    HXL3_held_place& wider = each.place;
    const HXL3_dir_3d other = told.turns ? *told.leaning : HXL3_rotate_direction(turn, *told.leaning);
    HXL3_dir_3d normal;
    const double sine = normalise(cross(wider.direction, other), normal);
    if (wider.on == kind::plane) {
      // The centre of a tilted circle that touches a plane is off by the sine: radius 10 and 30
      // degrees between axis and normal make 5. `rim` is negative for the side ahead, so
      // subtracting it adds there.
      each.distance -= sine * told.rim;
    } else if (sine > HXL3_hardly_crossing) {
      const HXL3_vec_3d way = held ? told.to - held->to : wider.way;  // to the known one
      const bool is_behind = (dot(way, normal) < 0.0) == told.turns;
      const bool is_other = !held && !HXL3_is_zero_length(each.distance) && turns_.takes_other_way();
      wider = {kind::plane, oriented(is_behind != is_other, normal), wider.way};
    }
  }

  // By more than what holds least can add to rounding: no other shift leads to all of them.
  static bool are_clearly_missed(std::span<const goal> places, const HXL3_vec_3d& shift) {
    return std::ranges::any_of(places, [&shift](const goal& each) {
      return each.place.on == kind::plane &&
             std::abs(dot(each.place.way - shift, each.place.direction)) > clearly();
    });
  }
  // Along a told direction, where no turn about it changes them.
  bool are_heights_apart(std::span<const goal> places) const {
    if (told_turns_ == 0) return false;
    const HXL3_dir_3d& along = turns_.axis()->to;
    std::optional<double> first;
    for (const goal& each : places) {
      // Where normals run along the told direction, turning about it leaves the heights as they
      // are. If one place asks for 3 and another for 5, no shift meets both.
      if (each.place.on != kind::plane || !parallel(each.place.direction, along)) continue;
      const double height = dot(each.place.way, along);
      if (std::abs(height - first.value_or(height)) > clearly()) return true;
      if (!first) first = height;
    }
    return false;
  }
  static double clearly() { return HXL3_hardly_crossing * HXL3_current_globals().model_size; }

  // Where little is missing, a turn may lead there sooner.
  static bool leads_far(const HXL3_vec_3d& way, std::span<const goal> places) {
    // Compares the shift with the greatest miss. Two planes at a flat angle may be missed by 1
    // each and still meet 100 away, and then a small turn may do sooner.
    double missing = 0.0;
    for (const goal& each : places) {
      const HXL3_held_place& place = each.place;
      const double from = place.on == kind::plane  ? dot(place.way, place.direction)
                          : place.on == kind::line ? length(cross(place.way, place.direction))
                                                   : length(place.way);
      missing = std::max(missing, std::abs(place.on == kind::plane ? from : from - each.distance));
    }
    return length(way) > HXL3_close_by * missing;
  }

  bool read_place(HXL3_d_node& d, const ends& both) {
    const bool are_round = both.moving.has_declared_radius() && both.known.has_declared_radius();
    if (are_round && d.implies_equal_radii()) return read_same_round(both);
    const bool count_radii = are_round && d.is_radius_coincidence();
    if (count_radii && d.is_circle_on_plane_or_sphere()) return read_section(both);
    const auto has_place = [&d](const HXL3_g_node* end) { return HXL3_place_parameter_count(d, *end) > 0; };
    const bool touches_in_plane = d.is_dimension(HXL3_TANGENT) && d.common_plane();
    // Rims and cones that reduce to directions and places are tried first, and the rest is
    // followed. Both decline before they add a place, so there is nothing to undo for the next.
    if (!touches_in_plane && (has_place(d.g_node_1()) || has_place(d.g_node_2())))
      return read_rim(d, both) || read_cone_on_plane(d, both) || follow(d, both);
    const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
    // Of two alike the known one, beside which the body may turn over.
    const bool turns = breadth(both.moving) > breadth(both.known);
    const HXL3_g_node& wider_end = *(turns == both.is_second ? d.g_node_2() : d.g_node_1());
    const HXL3_geometry& wider = *wider_end.geometry;
    const std::optional<HXL3_pla_3d> wall = d.wall_on(wider_end);
    double distance = 0.0;
    if (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)) {
      if (!read_distance(d, distance)) return false;
      if (wider.is_plane()) distance *= d.side_ahead_of(wider_end);
    } else if (!d.is_coincident_or_concentric() || count_radii) {
      return false;
    } else if (!d.is_concentric() && !d.is_circle_on_plane_or_sphere()) {
      // Touching puts centres or axes as far apart as the radii together: a point on a cylinder of
      // radius 10 lies 10 from its axis.
      distance = g1.radius_or_none() + g2.radius_or_none();
      if (wider.is_plane()) distance *= d.side_ahead_of(wider_end);
    }
    const kind on = wider.is_plane() || wall ? kind::plane : wider.has_axis() ? kind::line : kind::point;
    places_.push_back({{on, wall ? wall->normal : both.direction_of_wider(turns), {}},
                       turns,
                       distance,
                       both.moving.position(),
                       both.known.position(),
                       d.way_apart_from(*(both.is_second ? d.g_node_1() : d.g_node_2()))});
    // At equal breadth `turns` is false, so the place has the known axis and this is the body's
    // own, as axes_of() takes them.
    if (on == kind::line && breadth(g1) == breadth(g2) && !d.implies_parallel())
      places_.back().leaning = both.own;
    return true;
  }

  // Ellipses, tori and cones that have an axis in common, or one place.
  bool read_axes(const HXL3_d_node& d, const ends& both) {
    const auto is_directed = [](const HXL3_geometry& g) {
      return g.has_axis() || HXL3_has_evaluated_axis(g);
    };
    const bool is_same = d.is_dimension(HXL3_COINCIDENT), turns = !is_directed(both.known),
               are_cones = both.moving.declared_kind() == kind::cone;
    if (is_same && both.moving.declared_kind() == kind::ellipse) return false;  // its longer axis counts, too
    if (!turns && is_directed(both.moving)) {
      // Cones that coincide have to open the same way, so the constraint isn't asked for an
      // opposite sense.
      const bool is_opposite = !(is_same && are_cones) && HXL3_shall_be_opposite(d, both.own, both.told);
      turns_.add(HXL3_direction_pair{both.own, oriented(is_opposite, both.told)});
    }
    places_.push_back({{is_same ? kind::point : kind::line, both.direction_of_wider(turns), {}},
                       turns,
                       0.0,
                       apex_or_middle(both.moving),
                       apex_or_middle(both.known)});
    return true;
  }
  static HXL3_vec_3d apex_or_middle(const HXL3_geometry& g) {
    if (g.declared_kind() != kind::cone) return g.position();
    // Behind the position by the radius over the tangent of half the angle: radius 10 at 45
    // degrees gives 10. The sine mustn't be zero, as it would be for a cylinder.
    return g.position() - g.major_radius() * g.cone_cos_alpha() / g.cone_sin_alpha() * g.direction();
  }

  // A plane that touches a cone goes through its apex, and leans to its axis by half of the angle at the
  // apex.
  bool read_cone_on_plane(const HXL3_d_node& d, const ends& both) {
    const bool is_moving = both.moving.declared_kind() == kind::cone;
    const HXL3_geometry &cone = is_moving ? both.moving : both.known,
                        &plane = is_moving ? both.known : both.moving;
    // Where a help point is held, the place of contact counts as well, and going through the apex
    // doesn't tell that.
    if (!d.is_dimension(HXL3_TANGENT) || cone.declared_kind() != kind::cone || !plane.is_plane() ||
        d.dimension_data()->help_point_fixed_for(cone) || d.dimension_data()->help_point_fixed_for(plane))
      return false;
    const HXL3_endless_cone endless{HXL3_cone_3d(cone)};
    turns_.add(lean_by_angle(both, std::acos(endless.lean_of_tangent_plane(HXL3_pla_3d(plane)))));
    places_.push_back({{kind::plane, plane.direction(), {}},
                       !is_moving,
                       0.0,
                       apex_or_middle(both.moving),
                       apex_or_middle(both.known)});
    return true;
  }

  bool follow(HXL3_d_node& d, const ends& both) {
    if (!HXL3_followed_place::can_follow(d)) return false;
    if (HXL3_followed_place::has_to_lie_along(d) && !d.implies_parallel()) {
      const bool may_lean = may_be_loose_ && is_alone_;  // and touch sooner
      if (may_lean && length(cross(both.own, both.told)) > HXL3_slight) return false;
      turns_.add({both.own, oriented(dot(both.own, both.told) < 0.0, both.told)});
    }
    // One such constraint keeps place() from being tried, so the whole body goes to the steps.
    followed_.push_back(&d);
    return true;
  }

  // Circles and balls that are one share their centre, all others an axis.
  bool read_same_round(const ends& both) {
    const bool turns = breadth(both.moving) > breadth(both.known);
    const HXL3_geometry& wider = turns ? both.moving : both.known;
    const kind on = breadth(wider) == 2 ? kind::line : kind::point;
    places_.push_back({{on, both.direction_of_wider(turns), {}},
                       turns,
                       0.0,
                       both.moving.position(),
                       both.known.position()});
    // Moving can't make radii equal. If they differ, read() fails as a whole and the place added
    // above isn't used.
    return HXL3_equal_lengths(both.moving.radius(), both.known.radius());
  }

  // Of a ball: its axis leads through the centre.
  bool read_section(const ends& both) {
    const bool turns = both.moving.solving_kind() == kind::circle;
    const HXL3_geometry &circle = turns ? both.moving : both.known, &ball = turns ? both.known : both.moving;
    // A circle of radius 3 on a ball of radius 5 has its centre 4 from the ball's, along its own
    // axis. A circle larger than the ball makes this negative, and there is no such place.
    const double squares = ball.radius() * ball.radius() - circle.radius() * circle.radius();
    if (squares < 0.0) return false;
    const HXL3_vec_3d &from = both.moving.position(), &to = both.known.position();
    places_.push_back({{kind::line, circle.direction(), {}}, turns, 0.0, from, to});
    places_.push_back({{kind::point, {}, {}}, false, std::sqrt(squares), from, to});
    // Tells compare() how the square changes: a larger ball adds to it, a larger circle takes away
    // from it.
    places_.back().squared = turns ? -1.0 : 1.0;
    return true;
  }

  // What meets the rim of a circle does so in its plane, or is a plane.
  bool read_rim(const HXL3_d_node& d, const ends& both) {
    const bool is_moving = both.moving.solving_kind() == kind::circle;
    const HXL3_geometry &circle = is_moving ? both.moving : both.known,
                        &other = is_moving ? both.known : both.moving;
    const bool is_tangent = d.is_dimension(HXL3_TANGENT);
    if (circle.solving_kind() != kind::circle || (!is_tangent && !d.is_dimension(HXL3_COINCIDENT)))
      return false;
    const auto meets = [&](const HXL3_held_place& wider, bool turns, double distance) {
      places_.push_back({wider, turns, distance, both.moving.position(), both.known.position()});
    };
    double distance = circle.radius();
    switch (other.solving_kind()) {
      case kind::plane: {
        if (!is_tangent) return false;
        const HXL3_g_node& plane = *(is_moving == both.is_second ? d.g_node_1() : d.g_node_2());
        meets({kind::plane, other.direction(), {}}, !is_moving, 0.0);
        places_.back().leaning = circle.direction();
        places_.back().rim = -circle.radius() * d.side_ahead_of(plane);
        return true;
      }
      case kind::line:
        if (!is_tangent) return false;
        // A line that touches the rim lies in the circle's plane: it is across the axis, and
        // passes it at the radius.
        turns_.add(lean_by_angle(both, std::numbers::pi / 2.0));
        meets({kind::line, other.direction(), {}}, !is_moving, distance);
        break;
      case kind::circle:
        // Two circles can be read like this when they are known to be parallel, which is why
        // read() leaves them to the end.
        if (!is_tangent || !turns_.tell_parallel(both.own, both.told) || !d.required_value(distance, false))
          return false;
        [[fallthrough]];
      case kind::point: meets({kind::point, {}, {}}, false, distance); break;
      default: return false;
    }
    // The distance from the centre alone would allow a whole ball; the circle's plane cuts it down
    // to the rim.
    meets({kind::plane, circle.direction(), {}}, is_moving, 0.0);
    return true;
  }

  static int breadth(const HXL3_geometry& g) {
    return g.is_plane() ? 3 : !g.has_axis() ? 0 : g.solving_kind() == kind::circle ? 1 : 2;
  }

  // Between centres, axes and planes. It is seen in the end whether it is that.
  static bool read_distance(const HXL3_d_node& d, double& distance) {
    const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
    const bool is_round = g1.has_radius() || g2.has_radius(), has_plane = g1.is_plane() || g2.is_plane();
    return has_plane && !is_round && !d.is_dimension(HXL3_TANGENT) ? d.stated_value(distance)
                                                                   : d.required_value(distance, false);
  }

  // By the ways between them, as far as no directions are told.
  void turn_by_places() {
    constexpr int enough = 2;  // two directions tell a turn
    for (int i = 0; i < enough && !turns_.is_complete(); ++i) {
      // Looked for anew after the first turn: once there is an axis, the next lever counts just
      // across it.
      const std::optional<lever> found = longest_lever();
      if (!found) return;
      turns_.add({unit(found->from), unit(found->to)});
    }
  }

  // Between two places, as they are in the body and as they shall be, as far as it leads across a turn.
  struct lever {
    HXL3_vec_3d from, to;
  };
  std::optional<lever> longest_lever() const {
    const HXL3_direction_pair* const axis = turns_.axis();
    const auto tells_it = [&](const HXL3_meeting& each) {
      if (!HXL3_is_zero_length(each.distance)) return false;
      // What lies at a distance doesn't say where exactly its point goes. A line along the axis
      // does, except for the way along it, which is taken out below.
      return each.place.on == kind::point || (each.place.on == kind::line && axis && each.is_along(*axis));
    };
    const HXL3_meeting* first = nullptr;
    lever longest;
    for (const HXL3_meeting& each : places_) {
      if (!tells_it(each)) continue;
      if (!first) first = &each;
      lever found{each.from - first->from, each.to - first->to};
      if (axis) {  // the others are parallel
        found.from -= dot(found.from, axis->from) * axis->from;
        found.to -= dot(found.to, axis->to) * axis->to;
      }
      if (length(found.to) > length(longest.to)) longest = found;
    }
    // Places that fall together, in the body or where they shall be, tell no direction. The
    // longest lever is taken as rounding turns it least.
    return HXL3_is_lever(longest.to) && HXL3_is_lever(longest.from) ? std::optional(longest) : std::nullopt;
  }

  // About the only place that holds it, if any does, and the only direction.
  bool turns_freely() const {
    if (turns_.is_complete() || turns_.has_leans()) return false;
    const auto holds = [this](const HXL3_meeting& each) {
      // A plane across the told direction lets the body turn about that, so it doesn't count as a
      // hold. With one hold at most, a turn about it stays free.
      return each.place.on != kind::plane || !turns_.axis() || !each.is_along(*turns_.axis());
    };
    return std::ranges::count_if(places_, holds) <= 1;
  }

  // What holds a line or plane at these places tells all about its direction, but it isn't enough.
  bool turns_about_known() const {
    return !set_ && !turns_.is_complete() && !turns_.cross() &&
           std::ranges::all_of(places_, [](const HXL3_meeting& each) {
             return each.place.on == kind::plane || HXL3_is_zero_length(each.distance);
           });
  }

  // To where its distances meet: by Newton's method, since these aren't straight.
  HXL3_placed shift_around(std::span<const goal> places) {
    std::vector<HXL3_offset_surface> surfaces;
    surfaces.reserve(places.size());
    // The unknown is the shift, so `way` serves as the core of the surface: a point with way (3,
    // 0, 0) and distance 5 asks for a shift that ends on the ball of radius 5 about (3, 0, 0). A
    // plane has its distance in `way` already, hence the 0.
    for (const goal& each : places) {
      const HXL3_ray_3d core(each.place.way, each.place.direction);
      surfaces.push_back(each.place.on == kind::plane
                             ? HXL3_offset_surface::from(HXL3_pla_3d(core.point, core.direction), 0.0)
                         : each.place.on == kind::line
                             ? HXL3_offset_surface::from(core, each.distance)
                             : HXL3_offset_surface::from(core.point, each.distance));
      surfaces.back().way_apart = each.way_apart;
    }
    return HXL3_point_resolver(body_, std::move(surfaces)).place(may_be_loose_, branches_);
  }

  void move(const HXL3_transform_3d& motion) {
    // A motion that changes nothing is left out, so a body that is in place keeps its transform
    // exactly.
    if (!motion.is_identity(HXL3_strict)) body_.geometry->apply_current(motion);
  }

  HXL3_g_node& body_;
  HXL3_set_g_node* const set_;          // none where one geometry is alone
  const bool may_be_loose_;             // then it goes no farther than it has to
  const bool is_alone_;                 // the only constraint
  HXL3_branch_record* const branches_;  // none where only the nearest place counts
  std::array<std::byte, 4096> room_;    // enough for most
  // Has to stand after room_ and before turns_ and places_: members are built in this order and
  // destroyed in reverse, and both take their memory from here. As it points into the object, that
  // can't be copied or moved.
  std::pmr::monotonic_buffer_resource memory_{room_.data(), room_.size()};
  std::size_t told_turns_ = 0, told_leans_ = 0;  // the first of all; others follow from these
  HXL3_told_turns turns_{directions(), memory_, branches_};
  std::pmr::vector<HXL3_meeting> places_{&memory_};
  std::vector<HXL3_d_node*> followed_;  // these end on curves or surfaces
  // A place to which a shift leads, but not close by.
  std::optional<HXL3_transform_3d> shifted_far_;
};

// Axes that lean only a little pass each other far off. So the body may go there sooner, or at all, by laying
// them side by side: `go` takes both ways.
std::optional<HXL3_placed> take_nearer(HXL3_g_node& body, const direct_placement& direct, auto go) {
  if (!direct.leans_a_little()) return go(false);
  const HXL3_geometry_change before = body.geometry->current_change();
  const double size = direct.longest_way_to_known();
  const auto way = [&] {
    return HXL3_way_by(body.geometry->current_transform() * before.motion.inverse(), body, size);
  };
  const std::optional<HXL3_placed> found = go(false);
  // Loose and lost are answers already, so the other way isn't tried after them.
  if (found && found != HXL3_placed::there) return found;
  const double far = found ? way() : HXL3_clearly_less * size;
  if (far <= HXL3_linear_resolution()) return found;
  const HXL3_geometry_change reached = body.geometry->current_change();
  HXL3_put(body, before);
  // Laying the axes side by side has to lead about as near as the plain way, with a slight
  // allowance. Otherwise the body goes back to what the plain way reached.
  if (go(true) == HXL3_placed::there && way() < (1.0 + HXL3_slight) * far) return HXL3_placed::there;
  HXL3_put(body, reached);
  return found;
}

}  // namespace

std::optional<HXL3_placed> HXL3_place_directly(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                                               bool may_be_loose, bool may_be_far) {
  direct_placement direct(body, constraints.size(), may_be_loose);
  if (!direct.read(constraints)) return {};
  return take_nearer(body, direct, [&](bool beside) {
    if (!beside) return direct.go_there(may_be_far);
    // Read by a new object, as `direct` may have added turns in its own attempt. The body stands
    // at its start again, so the same constraints are read as before.
    direct_placement laid(body, constraints.size(), may_be_loose);
    laid.read(constraints);
    laid.lay_side_by_side();
    return laid.go_there(may_be_far);
  });
}

bool HXL3_place_by_choice(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                          HXL3_branch_record& branches) {
  direct_placement direct(body, constraints.size(), false, &branches);
  if (direct.read(constraints)) return direct.place_by_choice();
  branches.miss_some();
  return false;
}

std::optional<HXL3_placed> HXL3_place_and_grow(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                                               bool may_be_loose, bool may_be_far) {
  direct_placement direct(body, constraints.size(), may_be_loose),
      larger(body, constraints.size(), may_be_loose);
  HXL3_geometry& g = *body.geometry;
  const double before = g.radius(), by = HXL3_hardly_crossing * before;
  const bool is_known = direct.read(constraints);
  // The radius grows just for the second reading and is set back before the function can return,
  // so a failure leaves the geometry as it was.
  g.move_radius_to(before + by);
  const bool is_larger_known = is_known && larger.read(constraints);
  g.move_radius_to(before);
  if (!is_larger_known) return {};
  direct.compare(larger, by);
  return take_nearer(body, direct, [&](bool beside) {
    // The same object does for both ways, since step_there() adds nothing to turns_, unlike
    // place().
    if (beside) direct.lay_side_by_side();
    return direct.step_there(true, may_be_far);
  });
}
