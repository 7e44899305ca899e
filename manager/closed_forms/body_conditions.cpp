/*
 * Translates the constraints between one body and its known surroundings into conditions on the
 * body: directions for its orientation, incidences that put one end at a distance from a point,
 * line or plane, and contacts to be tracked. read() passes the constraints one by one to a reader,
 * which appends to these lists and gives up at the first constraint that does not fit. Then the
 * senses of the directions are chosen, and lines that have become parallel lose their second
 * direction. make_axes_parallel and add_radius work on the lists that read() has filled, so they
 * come after it.
 */
#include "closed_forms/body_conditions.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <ranges>
#include <utility>

#include "closed_forms/symmetry.h"
#include "closed_forms/tracked_contact.h"
#include "foundation/thresholds.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/row_place.h"
#include "numeric/singular_tangent.h"
#include "values/infinite_cone.h"

namespace {

using kind = HXL3_g_node_type;

constexpr double right_angle = std::numbers::pi / 2.0;

// Both ends of a constraint, with their directions.
struct ends {
  // The order of these members matters: own and target are initialized from moving and known. The
  // references point to the live geometry, while the directions are taken at construction.
  const HXL3_geometry &moving, &known;
  bool is_second_moving;
  HXL3_dir_3d own, target;

  ends(const HXL3_d_node& d, bool is_second)
      : moving(*(is_second ? d.g_node_2() : d.g_node_1())->geometry),
        known(*(is_second ? d.g_node_1() : d.g_node_2())->geometry),
        is_second_moving(is_second),
        own(moving.direction()),
        target(known.direction()) {}

  const HXL3_dir_3d& direction_of_locus(bool is_on_body) const { return is_on_body ? own : target; }
  const HXL3_g_node& node(const HXL3_d_node& d, bool is_on_body) const {
    // If the first node is the moving one, is_on_body = true compares unequal to is_second_moving
    // = false and gives node 1; is_on_body = false gives node 2, the known one.
    return *(is_on_body == is_second_moving ? d.g_node_2() : d.g_node_1());
  }
};

// Of two geometries that meet, the one with the higher rank is the locus.
int rank(const HXL3_geometry& g) {
  // Planes come before axes, axes before circles, and circles before what has no axis. So for a
  // point and a line, the line is the locus, whichever of them moves.
  return g.is_plane() ? 3 : !g.has_axis() ? 0 : g.solving_kind() == kind::circle ? 1 : 2;
}

HXL3_vec_3d apex_or_centre(const HXL3_geometry& g) {
  if (g.declared_kind() != kind::cone) return g.position();
  // The apex lies at the height of the cone from its position, against its direction. With the
  // apex, a tangent plane is a plain incidence at distance 0.
  return g.position() - g.cone_height() * g.direction();
}

// The target distance between centres, axes and planes.
bool read_distance(const HXL3_d_node& d, double& distance) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  const bool is_round = g1.has_radius() || g2.has_radius(), has_plane = g1.is_plane() || g2.is_plane();
  // The stated value is taken only if a plane is involved, nothing has a radius and it is no
  // tangency. Either call may fail, and then distance must not be used.
  return has_plane && !is_round && !d.is_dimension(HXL3_TANGENT) ? d.stated_value(distance)
                                                                 : d.required_value(distance, false);
}

// Each function returns false if the constraint can't be stated so.
class reader {
 public:
  explicit reader(HXL3_body_conditions& into) : into_(into) {}

  bool read(HXL3_d_node& d) {
    // The body may be a set, so its ends are recognized by the set they belong to. If the second
    // end is not on the body, the first is taken as the moving one.
    const ends both(d, d.g_node_2()->set_or_self() == &into_.body);
    if (d.joins_evaluated_axes()) return read_evaluated_axes(d, both);
    if (d.is_dimension(HXL3_SYMMETRIC)) return read_symmetry(d);
    const bool is_parallel = d.is_dimension(HXL3_PARALLEL);
    const HXL3_implied_directions implied =
        is_parallel ? HXL3_implied_directions::parallel : d.implied_directions();
    if (implied == HXL3_implied_directions::parallel) {
      // The known direction is turned around where the constraint wants opposite directions, so
      // the pair always asks for equal ones.
      const bool is_opposite = HXL3_shall_be_opposite(d, both.own, both.target);
      into_.orientation.add({both.own, oriented(is_opposite, both.target), !d.symmetry_sign()});
    } else if (d.is_angle_like()) {
      // An angle restricts only the orientation, so it returns without reading places.
      return read_angle(d, both);
    } else if (implied == HXL3_implied_directions::perpendicular) {
      into_.orientation.add(at_angle(both, right_angle));
    }
    // A parallel constraint is complete with its directions. Others, such as a coincidence that
    // implies parallel directions, still have to say where the ends lie.
    return is_parallel || read_places(d, both);
  }

 private:
  bool read_places(HXL3_d_node& d, const ends& both) {
    const auto ends_anywhere = [&d](const HXL3_g_node* end) {
      return HXL3_place_parameter_count(d, *end) > 0;
    };
    const bool are_round = both.moving.has_declared_radius() && both.known.has_declared_radius();
    if (are_round && d.implies_equal_radii()) return read_equal_radii(both);
    if (are_round && d.is_radius_coincidence() && d.is_circle_on_plane_or_sphere())
      return read_circle_on_sphere(both);
    const bool touches_in_plane = d.is_dimension(HXL3_TANGENT) && d.common_plane();
    // The three attempts share the same lists, so each one must return false before it adds
    // anything. A half-read attempt would leave its conditions beside those of the next.
    if (!touches_in_plane && (ends_anywhere(d.g_node_1()) || ends_anywhere(d.g_node_2())))
      return read_circle_rim(d, both) || read_cone_on_plane(d, both) || read_contact(d, both);
    return read_distance_or_coincidence(d, both, are_round && d.is_radius_coincidence());
  }

  bool read_symmetry(const HXL3_d_node& d) {
    const std::optional<HXL3_symmetry_conditions> found = HXL3_read_symmetry(d, into_.body);
    if (!found) return false;
    if (found->directions) into_.orientation.add(*found->directions);
    into_.incidences.push_back(found->incidence);
    return true;
  }

  static HXL3_cone_condition at_angle(const ends& both, double angle) {
    // Both sides of the cosine equation are scaled alike, which changes its weight but not its
    // solutions. With a model size of 1000 and 60 degrees, they become 1000 times the target
    // direction and 500.
    const double size = HXL3_current_globals().model_size;  // long axes count as more exact
    return {{size * both.target, size * std::cos(angle)}, both.own};
  }

  // About an axis, the angle has a sense of rotation.
  bool read_angle(const HXL3_d_node& d, const ends& both) {
    double angle = 0.0;
    HXL3_g_node* const axis = d.angle_axis();
    const double opening = length(d.separation_direction(*d.g_node_1()));  // a sine
    // Without an axis, only ends whose separation has a sine of zero are accepted.
    if (d.variable_link || (!axis && !HXL3_is_zero_angle(opening))) return false;
    if (d.is_dimension(HXL3_PERPENDICULAR))
      angle = right_angle;
    else if (!d.is_dimension(HXL3_ANGLE) || !d.stated_value(angle))
      return false;
    HXL3_cone_condition condition = at_angle(both, angle);
    if (axis) {
      // The solution below is built from the direction of the axis, which therefore has to be
      // known and can't move with the body.
      if (axis->set_or_self() == &into_.body) return false;
      // Turns the known direction about the axis. The angle counts from the first end to the
      // second, so its sign flips if the first one moves. With the axis along z, the target along
      // x and 90 degrees, a moving second end gets y and a moving first end gets -y.
      const HXL3_vec_3d across = cross(axis->geometry->direction(), both.target);
      condition.solution =
          unit(std::cos(angle) * both.target + std::sin(both.is_second_moving ? angle : -angle) * across);
    }
    into_.orientation.add(condition);
    return true;
  }

  bool read_distance_or_coincidence(HXL3_d_node& d, const ends& both, bool do_radii_count) {
    const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
    // Of two geometries of one kind, the known one is the locus, so that the body may turn over.
    const bool is_on_body = rank(both.moving) > rank(both.known);
    const HXL3_g_node& locus = both.node(d, is_on_body);
    const bool is_plane = locus.geometry->is_plane();
    double distance = 0.0;
    if (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)) {
      if (!read_distance(d, distance)) return false;
    } else if (!d.is_coincident_or_concentric() || do_radii_count) {
      // Where both radii have to agree, a distance between centres can't express the coincidence.
      return false;
    } else if (!d.is_concentric() && !d.is_circle_on_plane_or_sphere()) {
      // The other end lies on the surface of a round one, not on its centre or axis, so the radii
      // become the distance. Concentric ends keep 0.
      distance = g1.radius_or_none() + g2.radius_or_none();
    }
    // A distance from a plane is signed, so that the other end stays on its side: with a side of
    // -1, a distance of 3 becomes -3.
    if (is_plane && distance != 0.0) distance *= d.side_of_other_end(locus);
    const std::optional<HXL3_pla_3d> wall = d.side_plane_through(locus);
    // A side plane takes precedence over the axis or centre of the locus, and then supplies the
    // direction, too.
    const kind on = is_plane || wall ? kind::plane : locus.geometry->has_axis() ? kind::line : kind::point;
    into_.incidences.push_back({on, wall ? wall->normal : both.direction_of_locus(is_on_body), is_on_body,
                                distance, both.moving.position(), both.known.position(),
                                d.separation_direction(both.node(d, false))});
    // Equal ranks make the known line the locus, so the other direction is that of the body. It
    // marks two lines that may be skew, where the distance is not that of a point from a line.
    if (on == kind::line && rank(g1) == rank(g2) && !d.implies_parallel())
      into_.incidences.back().other_direction = both.own;
    return true;
  }

  // Ellipses, tori and cones that have an axis in common, or one place.
  bool read_evaluated_axes(const HXL3_d_node& d, const ends& both) {
    const auto has_axis = [](const HXL3_geometry& g) { return g.has_axis() || HXL3_has_evaluated_axis(g); };
    // The known end is the locus if it has an axis. Otherwise the axis of the body has to pass
    // through the known place.
    const bool are_one = d.is_dimension(HXL3_COINCIDENT), is_on_body = !has_axis(both.known),
               are_cones = both.moving.declared_kind() == kind::cone;
    if (are_one && both.moving.declared_kind() == kind::ellipse) return false;  // its longer axis counts, too
    if (!is_on_body && has_axis(both.moving)) {
      // Cones that coincide always get the same sense, since a cone that is turned around is a
      // different one.
      const bool is_opposite = !(are_one && are_cones) && HXL3_shall_be_opposite(d, both.own, both.target);
      into_.orientation.add(HXL3_direction_pair{both.own, oriented(is_opposite, both.target)});
    }
    add_incidence(both, are_one ? kind::point : kind::line, both.direction_of_locus(is_on_body), is_on_body);
    return true;
  }

  // A plane that touches a cone goes through its apex. Its normal has a known angle with the axis.
  bool read_cone_on_plane(const HXL3_d_node& d, const ends& both) {
    const bool is_moving = both.moving.declared_kind() == kind::cone;
    const HXL3_geometry &cone = is_moving ? both.moving : both.known,
                        &plane = is_moving ? both.known : both.moving;
    // A fixed help point says where the two touch, which the conditions below could not keep.
    if (!d.is_dimension(HXL3_TANGENT) || cone.declared_kind() != kind::cone || !plane.is_plane() ||
        d.dimension_data()->help_point_fixed_for(cone) || d.dimension_data()->help_point_fixed_for(plane))
      return false;
    const HXL3_infinite_cone endless{HXL3_cone_3d(cone)};
    // The normal of a tangent plane is inclined to the axis by the complement of the half angle,
    // so the sine of one is the cosine of the other. For a half angle of 30 degrees, that is 60
    // degrees, or 120 with the opposite normal.
    into_.orientation.add(at_angle(both, std::acos(endless.tangent_plane_sine(HXL3_pla_3d(plane)))));
    add_incidence(both, kind::plane, plane.direction(), !is_moving);
    return true;
  }

  bool read_contact(HXL3_d_node& d, const ends& both) {
    if (!HXL3_tracked_contact::can_track(d) || has_given_contact(d)) return false;
    if (HXL3_tracked_contact::has_to_lie_along(d) && !d.implies_parallel()) {
      // A single constraint leaves a body with freedom its present tilt, so a clearly leaning one
      // is refused instead of being made parallel.
      const bool is_only_one = into_.may_have_freedom && into_.constraints.size() == 1;
      if (is_only_one && length(cross(both.own, both.target)) > HXL3_small_fraction)
        return false;  // leaning as it is, it touches sooner
      // Parallel in the nearer sense: a negative dot product turns the known direction around, so
      // the body need not turn over.
      into_.orientation.add({both.own, oriented(dot(both.own, both.target) < 0.0, both.target)});
    }
    into_.contacts.push_back(&d);
    return true;
  }

  // A point that is given on two tangent cones determines the same direction as their gap. There, only the
  // equations of all constraints are regular.
  bool has_given_contact(const HXL3_d_node& tangency) const {
    if (!tangency.is_dimension(HXL3_TANGENT)) return false;
    const std::vector<HXL3_v_node*> all(into_.constraints.begin(), into_.constraints.end());
    const auto moves = [this](HXL3_g_node& g) { return g.set_or_self() == &into_.body; };
    // Two nodes count as rigid to each other if both belong to the body or neither does.
    return HXL3_singular_tangents(all).find_contact_of_cones(
        tangency, [&](HXL3_g_node& a, HXL3_g_node& b) { return moves(a) == moves(b); });
  }

  // Equal circles and spheres share their centre, equal cylinders their axis.
  bool read_equal_radii(const ends& both) {
    const bool is_on_body = rank(both.moving) > rank(both.known);
    // Ranks up to 1 are circles and spheres, which share a point. Rank 2 stands for an axis.
    const kind on = std::max(rank(both.moving), rank(both.known)) == 2 ? kind::line : kind::point;
    add_incidence(both, on, both.direction_of_locus(is_on_body), is_on_body);
    // The incidence alone does not make the surfaces one. With different radii, the whole reading
    // fails.
    return HXL3_equal_lengths(both.moving.radius(), both.known.radius());
  }

  // The axis of a circle on a sphere goes through the centre of that. Both radii give the distance
  // (Pythagoras).
  bool read_circle_on_sphere(const ends& both) {
    const bool is_circle_moving = both.moving.solving_kind() == kind::circle;
    const HXL3_geometry &circle = is_circle_moving ? both.moving : both.known,
                        &sphere = is_circle_moving ? both.known : both.moving;
    // A sphere of radius 5 and a circle of radius 3 give 25 - 9 = 16, so the centres are 4 apart.
    // A circle larger than the sphere gives a negative value and can't lie on it.
    const double squares = sphere.radius() * sphere.radius() - circle.radius() * circle.radius();
    if (squares < 0.0) return false;
    add_incidence(both, kind::line, circle.direction(), is_circle_moving);
    add_incidence(both, kind::point, {}, false, std::sqrt(squares));
    // The sign is that of the moving radius in the difference of squares. add_radius needs it,
    // because here the square of the distance, not the distance, is simple in the radius.
    into_.incidences.back().squared = is_circle_moving ? -1.0 : 1.0;
    return true;
  }

  // What touches the rim of a circle does so in the plane of that, or is a plane.
  bool read_circle_rim(const HXL3_d_node& d, const ends& both) {
    const bool is_circle_moving = both.moving.solving_kind() == kind::circle;
    const HXL3_geometry &circle = is_circle_moving ? both.moving : both.known,
                        &other = is_circle_moving ? both.known : both.moving;
    const bool is_tangent = d.is_dimension(HXL3_TANGENT);
    if (circle.solving_kind() != kind::circle || (!is_tangent && !d.is_dimension(HXL3_COINCIDENT)))
      return false;
    double distance = circle.radius();
    switch (other.solving_kind()) {
      case kind::plane:
        if (!is_tangent) return false;
        add_incidence(both, kind::plane, other.direction(), !is_circle_moving);
        into_.incidences.back().other_direction = circle.direction();
        // The centre stands off the plane by an amount that depends on the tilt: for a radius of 5
        // and normals 30 degrees apart, it is 2.5. So the radius is stored as rim beside the
        // normal of the circle, and the distance stays 0.
        into_.incidences.back().rim = -circle.radius() * d.side_of_other_end(both.node(d, !is_circle_moving));
        return true;
      case kind::line:
        if (!is_tangent) return false;
        // The line is perpendicular to the normal of the circle and, with the incidence added at
        // the end, lies in its plane at one radius from the centre.
        into_.orientation.add(at_angle(both, right_angle));
        add_incidence(both, kind::line, other.direction(), !is_circle_moving, distance);
        break;
      case kind::circle:
        // Needs the directions of the other constraints, which is why read() leaves pairs of
        // circles to its second pass. The distance read here replaces the radius.
        if (!is_tangent || !into_.orientation.makes_parallel(both.own, both.target) ||
            !d.required_value(distance, false))
          return false;
        [[fallthrough]];
      case kind::point: add_incidence(both, kind::point, {}, false, distance); break;
      default: return false;
    }
    // Distance alone would allow a whole sphere or cylinder around the centre. This keeps the
    // contact in the plane of the circle.
    add_incidence(both, kind::plane, circle.direction(), is_circle_moving);
    return true;
  }

  void add_incidence(const ends& both, kind locus, const HXL3_dir_3d& direction, bool is_on_body,
                     double distance = 0.0) {
    into_.incidences.push_back(
        {locus, direction, is_on_body, distance, apex_or_centre(both.moving), apex_or_centre(both.known)});
  }

  HXL3_body_conditions& into_;
};

// The directions of two skew lines: that of the body, and the known one.
std::pair<HXL3_dir_3d, HXL3_dir_3d> axes_of(const HXL3_incidence& passing) {
  // The direction of the locus belongs to whichever side the locus is on, so the pair is sorted by
  // owner. Requires other_direction to be set.
  const HXL3_dir_3d &locus = passing.direction, &other = *passing.other_direction;
  return passing.is_locus_on_body ? std::pair(locus, other) : std::pair(other, locus);
}

bool is_nearly_parallel(const HXL3_incidence& each) {
  if (!each.other_direction || each.locus != kind::line) return false;
  const auto [own, known] = axes_of(each);
  // The length of the cross product is the sine of the angle, so opposite directions count as
  // parallel, too.
  return length(cross(own, known)) < HXL3_roughly_parallel;
}

// A set, or a geometry with an evaluated axis, counts as 2 directions. Any other geometry has 1 or
// 0, from the conversion of a bool.
int count_directions(HXL3_g_node& body) {
  return body.as_set_g_node() || HXL3_has_evaluated_axis(*body.geometry) ? 2 : body.geometry->has_direction();
}

}  // namespace

HXL3_body_conditions::HXL3_body_conditions(HXL3_g_node& of, std::span<HXL3_d_node* const> by, HXL3_reach to)
    : body(of),
      constraints(by),
      reach(to),
      is_single(!of.as_set_g_node()),
      orientation(of, count_directions(of), memory_) {
  orientation.reserve(by.size());
  // An estimate, not a limit: a circle on a sphere, for example, adds two incidences for one
  // constraint.
  incidences.reserve(by.size() + 1);
}

// Call this once for a new object, since the lists are only appended to. After false they may be
// partly filled and must not be used.
bool HXL3_body_conditions::read() {
  const auto joins_circles = [](const HXL3_d_node* d) {
    return d->g_node_1()->type == kind::circle && d->g_node_2()->type == kind::circle;
  };
  reader conditions(*this);
  // If some faces have to turn over, those of older constraints keep their sense, in whichever order the plan
  // lists them. So a body that is turned back returns.
  std::pmr::vector<HXL3_d_node*> oldest_first(constraints.begin(), constraints.end(), &memory_);
  std::ranges::sort(oldest_first, {}, &HXL3_d_node::number);
  // How circles touch depends on whether other constraints make them parallel.
  for (const bool is_last : {false, true})
    for (HXL3_d_node* d : oldest_first)
      if (joins_circles(d) == is_last && !conditions.read(*d)) return false;
  // Only possible once all directions are known, and needed before the axes are compared below.
  if (!orientation.choose_senses()) return false;
  for (HXL3_incidence& each : incidences) {
    // A circle that touches a plane has an other direction as well. It is needed for the rim, so
    // only lines are looked at.
    if (!each.other_direction || each.locus != kind::line) continue;
    const auto [own, known] = axes_of(each);
    if (orientation.makes_parallel(own, known)) each.other_direction.reset();
  }
  return true;
}

bool HXL3_body_conditions::has_nearly_parallel_axes() const {
  return std::ranges::any_of(incidences, is_nearly_parallel);
}

// Takes the nearer of the two senses. Once their other direction is gone, these lines are no
// longer reported by has_nearly_parallel_axes.
void HXL3_body_conditions::make_axes_parallel() {
  for (HXL3_incidence& each : incidences) {
    if (!is_nearly_parallel(each)) continue;
    const auto [own, known] = axes_of(each);
    orientation.add(HXL3_direction_pair{own, oriented(dot(own, known) < 0.0, known)});
    each.other_direction.reset();
  }
}

// Finds by a finite difference how the conditions change with the radius of the body: they are
// read again with a slightly larger radius and compared. The radius must not be zero, because the
// increase is a divisor. If the larger body can't be read, the radius is not free and the growths
// stay as they were.
bool HXL3_body_conditions::add_radius() {
  const double radius = body.geometry->radius(), by = HXL3_nearly_parallel * radius;
  HXL3_body_conditions larger(body, constraints, reach);
  body.geometry->move_radius_to(radius + by);
  has_free_radius = larger.read();
  body.geometry->move_radius_to(radius);
  // Both objects read the same constraints in the same order, so equal indices belong to the same
  // condition.
  for (std::size_t i = 0; has_free_radius && i < incidences.size(); ++i) {
    const HXL3_incidence& grown = larger.incidences[i];
    HXL3_incidence& now = incidences[i];
    now.growth = (grown.distance - now.distance) / by;
    // Here growth is half the derivative of the squared distance, and the last term removes the
    // error of the finite step. For a sphere of 5 and a moving circle of 3 with a step of 0.1, the
    // squares change by -0.61, so 0.5 * (-6.1 + 0.1) = -3, exactly minus the radius.
    if (now.squared != 0.0)
      now.growth = 0.5 * (now.growth * (grown.distance + now.distance) - now.squared * by);
    now.rim_growth = (grown.rim - now.rim) / by;
  }
  return has_free_radius;
}

// Needs at least one incidence, since the maximum of an empty range is undefined. Contacts are not
// considered.
double HXL3_body_conditions::greatest_distance_to_known() const {
  const auto distance_to = [this](const HXL3_incidence& each) {
    return distance(each.known, body.centroid());
  };
  return std::ranges::max(incidences | std::views::transform(distance_to));
}
