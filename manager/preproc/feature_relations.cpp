/*
 * Turns the constraints between linked bodies into relations between points, lines and planes: an
 * angle, a gap or an upper bound of it, and for planes a sense or side. A reader numbers the
 * bodies, reduces both ends of a constraint to features, lets the rule for its type fill in the
 * relation, and adds a second one where the ends also share a point. Positions are taken from an
 * origin that the reader sets for each body, so only features from the same reader can be
 * compared. The two functions that go through all linked constraints give nothing when the angular
 * resolution is too coarse; the one for a single constraint doesn't test this.
 */
#include "preproc/feature_relations.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_map>
#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "foundation/undoable.h"
#include "linked/linked_bodies.h"
#include "model/measure.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "preproc/offset_network.h"
#include "values/surface_3d.h"

// Taking the arc tangent of both products stays exact near 0 and near a right angle, where an arc
// cosine or arc sine alone would lose digits. The absolute value folds opposite senses together:
// directions 120 degrees apart have a dot product of -0.5, which counts as 0.5, and give 60
// degrees.
double HXL3_line_angle(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  return std::atan2(length(cross(a, b)), std::abs(dot(a, b)));
}
// Faces are only as exact as the file from which they were read. Angles below half of the resolution have
// no effect on any length in the model.
static double negligible_angle() { return std::max(HXL3_relative_rounding, 0.5 * HXL3_angular_resolution()); }
// The length of the cross product is the sine of the angle, which for such small angles equals the
// angle itself. Opposite directions count as parallel, too.
bool HXL3_are_parallel(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  return length(cross(a, b)) <= negligible_angle();
}
bool HXL3_are_perpendicular(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  return std::abs(dot(a, b)) <= negligible_angle();
}
// The order of the arguments matters. A point has a constant distance to anything, and a line to a
// plane that it runs along, but from a plane to a line or from a line to a point the result is
// none.
std::optional<double> HXL3_constant_distance(const HXL3_feature& from, const HXL3_feature& to) {
  using enum HXL3_feature::shape;
  const bool is_constant = from.kind == point ? true
                           : from.kind == to.kind
                               ? HXL3_are_parallel(from.along, to.along)
                               : to.kind == plane && HXL3_are_perpendicular(from.along, to.along);
  if (from.body != to.body || !is_constant) return {};
  // Any point of the first feature will do, now that the distance is known to be constant. For a
  // plane with normal (0, 0, 1) and a way of (4, 1, -3), the result is 3.
  const HXL3_vec_3d way = to.at - from.at;
  return to.kind == point  ? length(way)
         : to.kind == line ? length(cross(way, to.along))
                           : std::abs(dot(way, to.along));
}
bool HXL3_are_one_feature(const HXL3_feature& a, const HXL3_feature& b) {
  // Features without a constant distance count as 1.0 apart, far more than rounding allows at
  // ordinary positions. The tolerance grows with the distance from the origin of the body, and is
  // zero when both lie exactly there.
  return a.kind == b.kind &&
         HXL3_constant_distance(a, b).value_or(1.0) <= HXL3_relative_rounding * (length(a.at) + length(b.at));
}

namespace {

using relation = HXL3_feature_relation;
using shape = HXL3_feature::shape;

constexpr double right_angle = std::numbers::pi / 2.0;

bool is_cone(const HXL3_g_node& g) { return g.geometry->declared_kind() == HXL3_g_node_type::cone; }
bool is_circle(const HXL3_g_node& g) { return g.type == HXL3_g_node_type::circle; }
// Round about an axis, with a centre on that.
bool is_ring(const HXL3_g_node& g) {
  return is_circle(g) || g.geometry->declared_kind() == HXL3_g_node_type::torus;
}
bool are_alike(const HXL3_g_node& a, const HXL3_g_node& b) {
  return a.geometry->declared_kind() == b.geometry->declared_kind();
}

// Of planes that were drawn at their distance.
double drawn_sense(const HXL3_d_node& d) {
  // Gives 0, for either sense, unless the planes were drawn at the distance that is asked for: a
  // drawing that doesn't meet the constraint yet is no evidence of how the normals should point.
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  double asked = 0.0, drawn = 0.0;
  if (!d.is_dimension(HXL3_DISTANCE) || !d.stated_value(asked)) return 0.0;
  // Has to stay in scope until the return, so that the distance and both directions are read under
  // the same view.
  const HXL3_as_drawn view;
  if (!HXL3_distance_between(g1, g2, drawn) || !HXL3_equal_lengths(drawn, asked)) return 0.0;
  return dot(g1.direction(), g2.direction()) > 0.0 ? 1.0 : -1.0;
}

// An alignment that the constraint states itself comes before the drawing, even when bodies may
// flip. Only where it states none does flipping leave the sense open.
double find_sense(const HXL3_d_node& d, bool may_flip) {
  if (!d.g_node_1()->geometry->is_plane() || !d.g_node_2()->geometry->is_plane()) return 0.0;
  switch (d.dimension_data()->alignment()) {
    case HXL3_ALIGNMENT_ALIGN: return 1.0;
    case HXL3_ALIGNMENT_ANTI_ALIGN: return -1.0;
    default: return may_flip ? 0.0 : drawn_sense(d);
  }
}

// Gives 0 where no side is asked for. A negative distance gives none either, whatever half space
// is stated.
double find_side(const HXL3_d_node& d, const HXL3_g_node& end) {
  double value = 0.0;
  if (!end.geometry->is_plane() || !d.is_dimension(HXL3_DISTANCE) || !d.stated_value(value) || value < 0.0)
    return 0.0;
  const HXL3_half_space asked = d.dimension_data()->half_space(*end.geometry);
  return asked == HXL3_HALF_SPACE_POSITIVE ? 1.0 : asked == HXL3_HALF_SPACE_NEGATIVE ? -1.0 : 0.0;
}

// Reads constraints one after another and remembers the origin of each body between them. Use one
// reader for all relations that are to be compared or combined.
class reader {
 public:
  // There is one origin more than there are bodies, because number 0 stands for all known
  // geometry. The reader keeps only a reference to the linked bodies, which therefore have to
  // outlive it.
  reader(const HXL3_linked_bodies& linked, bool may_flip, bool are_contacts_wanted = false)
      : linked_(linked),
        may_flip_(may_flip),
        are_contacts_wanted_(are_contacts_wanted),
        origins_(linked.bodies.size() + 1) {
    // The size is read before the body is added, so numbers start at 1 and follow the order of the
    // list.
    for (const HXL3_g_node* body : linked.bodies) numbers_.emplace(body, numbers_.size() + 1);
  }

  // Adds no relation, one or two. Constraints with a variable link or parameter nodes are passed
  // over, as are ends on the same body, which includes two ends on known geometry.
  void read(HXL3_d_node& d, std::vector<relation>& relations) {
    const HXL3_dimension_data* data = d.dimension_data();
    if (!data || d.variable_link || data->keeps_places || data->has_parameter_nodes) return;
    HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    const std::optional<HXL3_feature> end1 = read_feature(g1), end2 = read_feature(g2);
    if (!end1 || !end2 || end1->body == end2->body) return;
    // When contacts are wanted, the constraint isn't even asked whether it is satisfied, and its
    // relations are never marked as holding.
    const bool holds = !are_contacts_wanted_ && d.is_satisfied();
    relation found{{*end1, *end2}, {}, {}, find_sense(d, may_flip_), &d, holds};
    found.ends[0].side = find_side(d, g1);
    found.ends[1].side = find_side(d, g2);
    // Stating the relation can change the kind of an end and clear the mark that it holds, if a
    // radius it depends on isn't satisfied. So the common point is made afterwards: it takes over
    // that mark, but starts from the ends as they were first read.
    if (state(found, d)) relations.push_back(found);
    if (states_common_point(d))
      relations.push_back({{point_of(g1, *end1), point_of(g2, *end2)}, {}, 0.0, 0.0, &d, found.holds});
  }

 private:
  // Points and spheres become points, planes stay planes, and everything else accepted here
  // becomes the line of its axis. Other geometry gives none, and the constraint is then skipped.
  std::optional<HXL3_feature> read_feature(HXL3_g_node& g) {
    using enum HXL3_g_node_type;
    constexpr std::uint32_t points = HXL3_kind_bit(point) | HXL3_kind_bit(sphere);
    constexpr std::uint32_t lines = HXL3_kind_bit(line) | HXL3_kind_bit(cylinder);
    if (!g.has_type(points | lines | HXL3_kind_bit(plane)) && !is_cone(g) && !is_ring(g)) return {};
    const auto found = numbers_.find(HXL3_free_body_of(g));
    // A body that isn't in the list counts as known geometry.
    const int body = found == numbers_.end() ? 0 : static_cast<int>(found->second);
    const HXL3_vec_3d at = g.geometry->position();
    // The first feature read on a body becomes its origin and is itself at zero. If that was at
    // (10, 0, 0), a later one at (10, 0, 5) is kept as (0, 0, 5). Small positions also keep the
    // tolerance for equal features small, since that grows with them.
    if (!origins_[body]) origins_[body] = at;
    const shape kind = g.has_type(points) ? shape::point : g.type == plane ? shape::plane : shape::line;
    const HXL3_dir_3d along = kind == shape::point ? HXL3_dir_3d() : g.geometry->direction();
    return HXL3_feature{body, kind, at - *origins_[body], along, *origins_[body]};
  }

  // Beside their axis: coincident cones have one apex, coincident circles and tori one centre. And a plane
  // that touches a cone goes through its apex.
  static bool states_common_point(const HXL3_d_node& d) {
    const HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    if (d.is_dimension(HXL3_COINCIDENT)) return are_alike(g1, g2) && (is_cone(g1) || is_ring(g1));
    return d.is_dimension(HXL3_TANGENT) &&
           ((is_cone(g1) && g2.geometry->is_plane()) || (g1.geometry->is_plane() && is_cone(g2)));
  }
  // The position of a ring is its centre already. The apex of a cone is calculated in space, so
  // the origin of the body has to be taken off. Anything else, such as the plane that touches a
  // cone, stays as it is.
  static HXL3_feature point_of(const HXL3_g_node& g, const HXL3_feature& end) {
    if (is_ring(g)) return {end.body, shape::point, end.at, {}, end.origin};
    if (!is_cone(g)) return end;
    return {end.body, shape::point, HXL3_cone_3d(*g.geometry).apex() - end.origin, {}, end.origin};
  }

  // --- What each type of constraint states. False where that is nothing of this kind ---

  bool state(relation& found, const HXL3_d_node& d) const {
    double value = 0.0;
    switch (d.dimension_type()) {
      case HXL3_PARALLEL: return state_angle(found, 0.0);
      case HXL3_PERPENDICULAR: return state_angle(found, right_angle);
      case HXL3_ANGLE:
        // Lines and normals have no sense here, so the angle is folded into 0 to 90 degrees: 120
        // degrees leave a remainder of -60 from half a turn, which gives 60. Angles about a stated
        // axis aren't read.
        return !d.angle_axis() && d.stated_value(value) &&
               state_angle(found, std::abs(std::remainder(value, std::numbers::pi)));
      case HXL3_COINCIDENT:
      case HXL3_CONCENTRIC: return state_coincidence(found, d);
      case HXL3_DISTANCE: return state_distance(found, d);
      case HXL3_TANGENT: return state_tangency(found, d);
      default: return false;
    }
  }

  // A point has no direction, so with one the result is false and the angle that was set mustn't
  // be used.
  static bool state_angle(relation& found, double angle) {
    found.angle = angle;
    return !found.has(shape::point);
  }
  // Lines and planes that keep their distance everywhere are parallel.
  static bool state_parallel(relation& found) {
    // The direction of a plane is its normal, so a line that runs along a plane is at a right
    // angle to it, while two lines or two planes are at 0.
    return found.has(shape::point) ||
           state_angle(found, found.ends[0].kind == found.ends[1].kind ? 0.0 : right_angle);
  }

  bool state_coincidence(relation& found, const HXL3_d_node& d) const {
    const HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    const bool have_cones = is_cone(g1) || is_cone(g2), is_coincident = d.is_dimension(HXL3_COINCIDENT);
    // Has to come first: the rules below would treat the ring as its axis alone and miss the plane
    // in which a circle lies.
    if (is_coincident && (is_ring(g1) || is_ring(g2)) && !are_alike(g1, g2))
      return state_on_circle(found, g1, g2);
    const bool are_round = have_cones || g1.geometry->has_radius() || g2.geometry->has_radius();
    if ((are_round && found.has(shape::plane)) || (is_coincident && is_cone(g1) != is_cone(g2))) return false;
    // Concentric or like geometry shares its axis, centre or plane, whatever the radii are.
    // Otherwise one lies on the surface of the other, and the radii decide how far apart the axes
    // and centres are.
    if (d.is_concentric() || are_alike(g1, g2))
      found.gap = 0.0;
    else if (!state_gap(found, known_radius(found, 0, d), known_radius(found, 1, d), 0.0))
      return false;
    return state_parallel(found);
  }
  // A circle lies in a plane, or has the axis of a cylinder; a point on the circle lies in its plane.
  static bool state_on_circle(relation& found, const HXL3_g_node& g1, const HXL3_g_node& g2) {
    using enum HXL3_g_node_type;
    constexpr std::uint32_t flat = HXL3_kind_bit(point) | HXL3_kind_bit(plane);
    constexpr std::uint32_t round = HXL3_kind_bit(cylinder) | HXL3_kind_bit(sphere);
    const int circle_end = is_circle(g1) ? 0 : 1;
    const HXL3_g_node& other = is_circle(g1) ? g2 : g1;
    if ((!is_circle(g1) && !is_circle(g2)) || !other.has_type(flat | round)) return false;
    // The direction of the circle is kept and now serves as the normal of its plane.
    if (other.has_type(flat)) found.ends[circle_end].kind = shape::plane;
    found.gap = 0.0;
    if (!found.has(shape::point)) found.angle = 0.0;
    return true;
  }

  bool state_distance(relation& found, const HXL3_d_node& d) const {
    HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    // Only when exactly one end is a circle and a plane takes part. Other distances to rings or
    // cones are refused below.
    if (is_circle(g1) != is_circle(g2) && found.has(shape::plane)) return state_height_of_centre(found, d);
    double value = 0.0;
    if (is_ring(g1) || is_ring(g2) || is_cone(g1) || is_cone(g2) || !d.stated_value(value)) return false;
    const HXL3_dimension_data& data = *d.dimension_data();
    // Whether the distance is measured from the axis, centre or plane itself, so that no radius
    // has to be added at this end.
    const auto ends_at_centre = [&data](const HXL3_g_node& g) {
      return !g.geometry->has_radius() || data.is_to_centre(*g.geometry);
    };
    const bool is_centre1 = ends_at_centre(g1), is_centre2 = ends_at_centre(g2);
    // In these cases the value needn't lie between the near sides of both surfaces, so adding the
    // radii to it could give a wrong gap. Nothing is stated then unless both ends are measured
    // from their centres.
    const bool may_end_elsewhere = HXL3_is_zero_length(value) || data.surface_orientation() ||
                                   data.half_space(*g1.geometry) || data.half_space(*g2.geometry);
    if (may_end_elsewhere && (!is_centre1 || !is_centre2)) return false;
    // A radius is looked up only where it counts, as the lookup also makes the relation depend on
    // it.
    if (!state_gap(found, is_centre1 ? 0.0 : known_radius(found, 0, d),
                   is_centre2 ? 0.0 : known_radius(found, 1, d), std::abs(value)))
      return false;
    return found.is_all(shape::line) || state_parallel(found);  // lines may be skew
  }
  // Over a plane, whether the circle lies flat or stands upright.
  static bool state_height_of_centre(relation& found, const HXL3_d_node& d) {
    const int circle_end = is_circle(*d.g_node_1()) ? 0 : 1;
    const HXL3_geometry& circle = *(circle_end == 0 ? d.g_node_1() : d.g_node_2())->geometry;
    double value = 0.0;
    if (!d.dimension_data()->is_to_centre(circle) || !d.stated_value(value)) return false;
    // The height of the centre says nothing about how the circle is tilted, so it becomes a point
    // without direction and no angle is stated.
    found.ends[circle_end].kind = shape::point;
    found.ends[circle_end].along = {};
    found.gap = std::abs(value);
    return true;
  }

  bool state_tangency(relation& found, const HXL3_d_node& d) const {
    const HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    if ((is_cone(g1) || is_cone(g2)) && found.has(shape::plane)) {
      // The normal of the touching plane leans away from the axis by what the half angle of the
      // cone leaves of a right angle: a sine of 0.5 is 30 degrees, which gives 60. No gap is set
      // here; that the apex lies in the plane is added by the caller.
      found.angle = right_angle - std::asin((is_cone(g1) ? g1 : g2).geometry->cone_sin_alpha());
      return true;
    }
    // Without usable radii, the relation has neither angle nor gap. It is passed on only to
    // callers that want to know of every contact.
    if (is_ring(g1) || is_ring(g2) ||
        !state_gap(found, known_radius(found, 0, d), known_radius(found, 1, d), 0.0))
      return are_contacts_wanted_;
    return found.is_all(shape::line) || state_parallel(found);
  }

  // The distance of axes and centres is the sum of radii and gap. Where one may also lie inside the other,
  // that is only an upper bound.
  static bool state_gap(relation& found, std::optional<double> radius1, std::optional<double> radius2,
                        double value) {
    if (!radius1 || !radius2) return false;
    // Radii of 2 and 3 at a distance of 4 give 9 outside and -3 inside, so only 9 is possible and
    // becomes the gap. At a distance of 0.5 they give 5.5 and 0.5; one may lie inside the other,
    // and 5.5 is only the most. Both agree for a zero radius at no distance, and a plane has no
    // inside.
    const double outside = *radius1 + *radius2 + value, inside = std::abs(*radius1 - *radius2) - value;
    const bool is_known = found.has(shape::plane) || inside < -HXL3_near_length(outside) || inside == outside;
    (is_known ? found.gap : found.most) = outside;
    return true;
  }
  // None for a cone, whose radius changes along its axis, and for a free radius that nothing asks
  // for. A free radius with a stated value is recorded in the relation, which then holds only if
  // that radius is satisfied as well.
  std::optional<double> known_radius(relation& found, int end, const HXL3_d_node& d) const {
    HXL3_g_node& g = *(end == 0 ? d.g_node_1() : d.g_node_2());
    if (is_cone(g)) return {};
    if (!g.radius_free()) return g.geometry->radius_or_none();
    HXL3_r_node* const radius = linked_.radius_asked_of(g);
    if (!radius) return {};
    found.radii[end] = radius;
    found.holds &= radius->is_satisfied();
    return radius->required_value();
  }

  const HXL3_linked_bodies& linked_;
  const bool may_flip_, are_contacts_wanted_;
  std::unordered_map<const HXL3_g_node*, std::size_t> numbers_;
  // By number of the body; empty until its first feature is read.
  std::vector<std::optional<HXL3_vec_3d>> origins_;
};

// Directions may be drawn as inexactly as the resolution. With larger errors than these, the theorems would
// prove conflicts that don't exist.
bool is_resolution_fine() { return HXL3_angular_resolution() <= HXL3_negligible; }

}  // namespace

std::vector<HXL3_feature_relation> HXL3_find_feature_relations(const HXL3_linked_bodies& linked,
                                                               bool may_flip) {
  std::vector<HXL3_feature_relation> relations;
  if (!is_resolution_fine()) return relations;
  relations.reserve(linked.constraints.size());
  // One reader for all constraints, so that all features of a body are seen from the same origin.
  reader constraints(linked, may_flip);
  for (HXL3_d_node* d : linked.constraints) constraints.read(*d, relations);
  return relations;
}

void HXL3_for_each_feature_relation(const HXL3_linked_bodies& linked,
                                    const std::function<void(const HXL3_feature_relation&)>& step) {
  if (!is_resolution_fine()) return;
  reader constraints(linked, false, true);
  // Used again for each constraint, so what the function is given lasts only until it returns. It
  // has to copy what it wants to keep.
  std::vector<HXL3_feature_relation> relations;
  for (HXL3_d_node* d : linked.constraints) {
    relations.clear();
    constraints.read(*d, relations);
    std::ranges::for_each(relations, step);
  }
}

std::optional<HXL3_feature_relation> HXL3_find_feature_relation(HXL3_d_node& d) {
  const HXL3_bodies_there there = HXL3_free_bodies_at(d);
  const HXL3_linked_bodies both{{there.begin(), there.end()}};
  std::vector<relation> found;
  reader(both, false, true).read(d, found);
  if (found.empty()) return {};
  for (HXL3_feature& end : found.front().ends) {
    // Adds the origin back and leaves it at zero, so that the position is now one in space and the
    // sum of both remains right.
    end.at += std::exchange(end.origin, {});
    // The reader counts bodies from 1, hence the step back by one. Known geometry keeps its 0.
    // Only the first relation is returned, not a common point that may follow it.
    if (end.body != 0) end.body = both.bodies[end.body - 1]->number;
  }
  return found.front();
}
