/*
 * Places one body against known geometry in closed form. Each constraint is first read into a
 * wanted direction, a meeting with a plane, axis or point, or both. Then a single rotation is
 * found for all directions, and after it a single shift for all meetings, since the points can
 * only be compared once the turn is known. The body moves only after rotation, shift and radius
 * have all passed their checks, so every answer of false leaves it where it was.
 */
#include "numeric/bodies/direct_placement.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "numeric/rows/angle_row.h"
#include "values/turn_and_shift.h"

namespace {

using kind = HXL3_g_node_type;

constexpr double least_share = 1e-3;  // what is nearly parallel holds nothing

// Where a geometry of the body meets a known one: on the wider of the two, or at a height over that plane.
struct meeting {
  // Its way stays empty while constraints are read, and is filled in once the rotation is known.
  HXL3_held_place place;
  bool turns;  // its direction, since the wider one belongs to the body
  // Signed, along the direction of the plane; zero for all but distances.
  double height;
  // A point of the body and one of the known geometry, both as they were before the turn.
  HXL3_vec_3d from, to;
};

// Once the body has its place, the others hold in all that they ask for.
bool may_ask_for_side(const HXL3_d_node& d) {
  return d.is_dimension(HXL3_DISTANCE) || d.dimension_data()->surface_orientation();
}

class direct_placement {
 public:
  direct_placement(HXL3_g_node& body, std::size_t constraint_count) : body_(body) {
    // A constraint adds at most one turn and one place.
    turns_.reserve(constraint_count);
    places_.reserve(constraint_count);
  }

  // False when it asks for something else.
  bool read(const HXL3_d_node& d) {
    const bool is_parallel = d.is_dimension(HXL3_PARALLEL);
    if (is_parallel || d.implies_parallel()) {
      const bool is_opposite = HXL3_shall_be_opposite(d);
      turns_.push_back({moving_end(d).direction(), oriented(is_opposite, known_end(d).direction())});
    } else if (d.is_angle_like() || d.implies_perpendicular()) {
      return false;
    }
    // Parallelism alone says nothing about where the body is, while a constraint that merely
    // implies it goes on to its place.
    return is_parallel || read_place(d);
  }

  bool place() {
    const HXL3_rotation turn = HXL3_find_rotation(turns_);
    if (!is_turned_by(turn)) return false;
    HXL3_transform_3d motion{turn, {}};
    // Turning about the first meeting point leaves that point where it is. So a plane or line that
    // is then held along itself doesn't drift away from there.
    if (!places_.empty()) motion.place_point(places_.front().from, places_.front().from);

    HXL3_shift shift(least_share);
    hold_along_itself(shift, turn);
    for (auto& [place, turns, height, from, to] : places_) {
      if (turns) place.direction = HXL3_rotate_direction(turn, place.direction);
      // From the turned point to where it should be. With a known plane at z = 0, a height of 5
      // and the point at z = 2, that is 3 upwards. If the plane belongs to the body, it has to lie
      // below the known point instead, hence the minus.
      place.way = to + (turns ? -height : height) * place.direction - motion.apply_to_point(from);
      shift.go_to(place);
    }
    // The shift may be settled by a few of the meetings. The rest have to agree with it, or the
    // constraints contradict each other.
    const auto is_reached = [&](const meeting& each) { return each.place.is_reached_by(shift.way()); };
    const std::optional<double> growth = find_growth();
    if (!growth || !shift.is_held() || !std::ranges::all_of(places_, is_reached)) return false;
    motion.translation += shift.way();
    if (!motion.is_identity(HXL3_strict)) body_.geometry->apply_current(motion);
    if (*growth != 0.0) body_.geometry->add_to_value(*growth);
    if (HXL3_set_g_node* set = body_.as_set_g_node()) set->rebase_free_members();
    return true;
  }

 private:
  // A constraint may end at a member of a set, so the owner is compared. What isn't second is
  // taken for first: one end must belong to the body.
  bool is_second(const HXL3_d_node& d) const { return d.g_node_2()->set_or_self() == &body_; }
  const HXL3_geometry& moving_end(const HXL3_d_node& d) const {
    return *(is_second(d) ? d.g_node_2() : d.g_node_1())->geometry;
  }
  const HXL3_geometry& known_end(const HXL3_d_node& d) const {
    return *(is_second(d) ? d.g_node_1() : d.g_node_2())->geometry;
  }

  bool read_place(const HXL3_d_node& d) {
    const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
    const bool has_plane = g1.is_plane() || g2.is_plane();
    const bool is_distance = d.is_dimension(HXL3_DISTANCE);
    // Distances are taken only to planes and without radii, as only there do they fix a height
    // along one direction.
    if (is_distance ? !has_plane || g1.has_radius() || g2.has_radius()
                    : d.is_radius_coincidence() || !(d.is_concentric() || d.is_circle_on_plane_or_sphere()))
      return false;
    const bool has_axis = g1.has_axis() || g2.has_axis();
    // A plane goes before an axis, and an axis before a point. If both ends are equally wide, the
    // second is taken.
    const auto is_wider = [&](const HXL3_geometry& g) {
      return has_plane ? g.is_plane() : !has_axis || g.has_axis();
    };
    const bool is_second_wider = is_wider(g2);
    double height = 0.0;
    if (is_distance) {
      d.stated_value(height);
      height *= d.side_ahead_of(*(is_second_wider ? d.g_node_2() : d.g_node_1()));
    }
    const kind on = has_plane ? kind::plane : has_axis ? kind::line : kind::point;
    places_.push_back({{on, (is_second_wider ? g2 : g1).direction(), {}},
                       is_second(d) == is_second_wider,
                       height,
                       moving_end(d).position(),
                       known_end(d).position()});
    return true;
  }

  // In all directions, and with no turn left that would change anything.
  bool is_turned_by(const HXL3_rotation& turn) const {
    const auto is_met = [&](const HXL3_turn& each) {
      return equal(HXL3_rotate_direction(turn, each.from), each.to);
    };
    const auto leads_across = [&](const HXL3_turn& each) {
      // For unit directions this is the sine of the angle between them.
      return length(cross(each.to, turns_.front().to)) > least_share;
    };
    if (!std::ranges::all_of(turns_, is_met)) return false;
    // One direction leaves a set free to spin about it, so a second one across it is needed.
    // Without any turns this is false, and the first is never looked at.
    if (body_.type == kind::set) return std::ranges::any_of(turns_, leads_across);
    // For a single geometry one direction is enough, since spinning about it changes nothing. One
    // without direction needs none.
    return !turns_.empty() || !body_.geometry->has_direction();
  }

  // A line or a plane that slides along itself stays where it is.
  void hold_along_itself(HXL3_shift& shift, const HXL3_rotation& turn) const {
    const HXL3_geometry& g = *body_.geometry;
    const HXL3_dir_3d direction = HXL3_rotate_direction(turn, g.direction());
    HXL3_dir_3d e1, e2;
    if (g.is_plane()) {
      complete_frame(direction, e1, e2);
      shift.hold(e1);
      shift.hold(e2);
    } else if (g.has_axis() && body_.type != kind::circle) {
      // A circle is left out, because its centre would move along the axis.
      shift.hold(direction);
    }
  }

  // Of its radius. None when nothing holds that, or not to one that it can have.
  std::optional<double> find_growth() const {
    if (!body_.radius_free()) return 0.0;
    std::optional<double> radius;
    for (const HXL3_hr_node& entry : body_.radius_entries) {
      double asked = 0.0;
      const bool is_possible = entry.r_node.required_value(asked) && asked > 2.0 * HXL3_linear_resolution();
      // The first radius is compared with itself and so passes. Entries of 4 and 4 on a radius of
      // 3 give a growth of 1, entries of 4 and 5 give none.
      if (!is_possible || !HXL3_equal_lengths(asked, radius.value_or(asked))) return {};
      radius = asked;
    }
    if (!radius) return {};
    return *radius - body_.geometry->radius();
  }

  HXL3_g_node& body_;
  std::vector<HXL3_turn> turns_;
  std::vector<meeting> places_;
};

}  // namespace

// All constraints are read before anything is placed, so one that can't be read ends it early.
// None is marked as met unless the body has been placed.
bool HXL3_place_directly(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints) {
  direct_placement found(body, constraints.size());
  for (const HXL3_d_node* d : constraints)
    if (!found.read(*d)) return false;
  if (!found.place()) return false;
  for (HXL3_d_node* d : constraints)
    if (!may_ask_for_side(*d)) d->remember_met(true);
  return true;
}
