/*
 * Reads constraints between bodies as facts that don't depend on where the bodies are: an angle, a
 * gap or the most it can be, between points, lines and planes. A tie_reader turns both nodes of a
 * constraint into ends, drops pairs on one body, and fills in the rest by the type of dimension.
 * Places count from an origin that the reader picks per body, so ends are only comparable on the
 * same body and from the same reader. HXL3_add_joined derives hinges, corners and distances from
 * finished ties.
 */
#include "preproc/certain_ties.h"

#include <algorithm>
#include <cmath>
#include <map>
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
#include "preproc/line_up.h"
#include "values/surface_3d.h"

namespace {

// Takes sines as well as cosines that ought to vanish, so the directions behind them must have
// unit length.
bool is_zero(double sine) { return std::abs(sine) <= HXL3_only_rounding; }  // but for rounding

}  // namespace

// Never more than a right angle, as the cosine loses its sign: directions 170 degrees apart give
// 10. The arc tangent stays accurate near 0 and 90 degrees, where an arc cosine or arc sine loses
// digits.
double HXL3_line_angle(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  return std::atan2(length(cross(a, b)), std::abs(dot(a, b)));
}
bool HXL3_lie_parallel(const HXL3_dir_3d& a, const HXL3_dir_3d& b) { return is_zero(length(cross(a, b))); }
bool HXL3_lie_square(const HXL3_dir_3d& a, const HXL3_dir_3d& b) { return is_zero(dot(a, b)); }
// Not symmetric: a point has a distance to a plane, but a plane has none to a point, since it
// differs from place to place on the plane.
std::optional<double> HXL3_way_between(const HXL3_certain_tie::end& from, const HXL3_certain_tie::end& to) {
  using enum HXL3_certain_tie::shape;
  const bool is_same_from_all_of_it = from.is == point ? true
                                      : from.is == to.is
                                          ? HXL3_lie_parallel(from.along, to.along)
                                          : to.is == plane && HXL3_lie_square(from.along, to.along);
  // Places on two bodies count from different origins, so their difference would mean nothing.
  if (from.on != to.on || !is_same_from_all_of_it) return {};
  const HXL3_vec_3d way = to.at - from.at;
  // Only what sliding along the target can't take up counts. A way of (3, 4, 0) is 5 to a point, 4
  // to a line along x and 3 to a plane with its normal along x.
  return to.is == point  ? length(way)
         : to.is == line ? length(cross(way, to.along))
                         : std::abs(dot(way, to.along));
}
bool HXL3_lie_together(const HXL3_certain_tie::end& a, const HXL3_certain_tie::end& b) {
  // The tolerance grows with the coordinates, whose rounding the difference inherits. With both
  // places at the origin it is 0, and an exact match still passes. A missing distance counts as 1,
  // far beyond the tolerance at ordinary sizes.
  return a.is == b.is &&
         HXL3_way_between(a, b).value_or(1.0) <= HXL3_only_rounding * (length(a.at) + length(b.at));
}

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

bool is_cone(const HXL3_g_node& g) { return g.geometry->declared_kind() == HXL3_g_node_type::cone; }
bool is_circle(const HXL3_g_node& g) { return g.type == HXL3_g_node_type::circle; }
// Round about an axis, and with a centre on it.
bool is_ring(const HXL3_g_node& g) {
  return is_circle(g) || g.geometry->declared_kind() == HXL3_g_node_type::torus;
}
bool are_alike(const HXL3_g_node& a, const HXL3_g_node& b) {
  return a.geometry->declared_kind() == b.geometry->declared_kind();
}

// How two planes look that were drawn at their distance: 1 alike, -1 at each other. Of others it is 0.
double drawn_way(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  double asked = 0.0, drawn = 0.0;
  if (!d.is_dimension(HXL3_DISTANCE) || !g1.is_plane() || !g2.is_plane() || !d.stated_value(asked))
    return 0.0;
  // Works by its lifetime: it has to be there before the distance and the directions are taken,
  // and until both are.
  const HXL3_as_drawn view;
  // A drawing that doesn't show the stated distance says nothing about how the planes should look,
  // so the sense stays open.
  if (!HXL3_distance_between(g1, g2, drawn) || !HXL3_equal_lengths(drawn, asked)) return 0.0;
  return dot(g1.direction(), g2.direction()) > 0.0 ? 1.0 : -1.0;
}

// An alignment that is asked for wins over the drawing, which is only consulted where bodies may
// not turn over.
double way_asked(const HXL3_d_node& d, bool may_turn_over) {
  if (!d.g_node_1()->geometry->is_plane() || !d.g_node_2()->geometry->is_plane()) return 0.0;
  switch (d.dimension_data()->alignment()) {
    case HXL3_ALIGNMENT_ALIGN: return 1.0;
    case HXL3_ALIGNMENT_ANTI_ALIGN: return -1.0;
    default: return may_turn_over ? 0.0 : drawn_way(d);
  }
}

double side_asked(const HXL3_d_node& d, const HXL3_g_node& end) {
  double value = 0.0;
  if (!end.geometry->is_plane() || !d.is_dimension(HXL3_DISTANCE) || !d.stated_value(value) || value < 0.0)
    return 0.0;
  const HXL3_half_space asked = d.dimension_data()->half_space(*end.geometry);
  return asked == HXL3_HALF_SPACE_POSITIVE ? 1.0 : asked == HXL3_HALF_SPACE_NEGATIVE ? -1.0 : 0.0;
}

// Bodies are numbered from 1, and 0 stands for whatever is on none of them. The reader keeps a
// reference to `linked`, which has to outlive it.
class tie_reader {
 public:
  // With `is_only_asked` no tie is marked as holding, and tangent contacts are passed on even when
  // no gap can be told.
  tie_reader(const HXL3_linked_bodies& linked, bool may_turn_over, bool is_only_asked = false)
      : linked_(linked),
        may_turn_over_(may_turn_over),
        is_only_asked_(is_only_asked),
        origins_(linked.bodies.size() + 1) {
    // The size is read before the insertion, so body n is linked.bodies[n - 1], on which
    // HXL3_find_certain_tie relies.
    for (const HXL3_g_node* body : linked.bodies) numbers_.emplace(body, numbers_.size() + 1);
  }

  void read(HXL3_d_node& d, std::vector<tie>& ties) {
    const HXL3_dimension_data* data = d.dimension_data();
    if (!data || d.variable_link || data->keeps_places || data->has_parameter_nodes) return;
    HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    const std::optional<tie::end> end1 = read_end(g1), end2 = read_end(g2);
    if (!end1 || !end2 || end1->on == end2->on) return;
    tie found{{*end1, *end2}, {}, {}, way_asked(d, may_turn_over_), &d, !is_only_asked_ && d.is_satisfied()};
    found.ends[0].side = side_asked(d, g1);
    found.ends[1].side = side_asked(d, g2);
    if (say_what_it_asks(found, d)) ties.push_back(found);
    // An axis on an axis, or at an angle to a face, still leaves room to slide. This second tie
    // takes that away with a gap of 0 between the centres, the apexes, or the apex and the face.
    if (holds_point(d))
      ties.push_back({{point_of(g1, *end1), point_of(g2, *end2)}, {}, 0.0, 0.0, &d, found.holds});
  }

 private:
  // None for kinds that can't be reduced to a point, a line or a plane. Cylinders, cones, circles
  // and tori become their axis.
  std::optional<tie::end> read_end(HXL3_g_node& g) {
    using enum HXL3_g_node_type;
    constexpr std::uint32_t points = HXL3_kind_bit(point) | HXL3_kind_bit(sphere);
    constexpr std::uint32_t lines = HXL3_kind_bit(line) | HXL3_kind_bit(cylinder);
    if (!g.has_type(points | lines | HXL3_kind_bit(plane)) && !is_cone(g) && !is_ring(g)) return {};
    const auto body = numbers_.find(HXL3_free_body_of(g));
    const int on = body == numbers_.end() ? 0 : static_cast<int>(body->second);
    const HXL3_vec_3d at = g.geometry->position();
    // The first place read on a body becomes its origin. This keeps coordinates small, and their
    // rounding too, however far out in space the body is.
    if (!origins_[on]) origins_[on] = at;
    const shape is = g.has_type(points) ? shape::point : g.type == plane ? shape::plane : shape::line;
    const HXL3_dir_3d along = is == shape::point ? HXL3_dir_3d() : g.geometry->direction();
    return tie::end{on, is, at - *origins_[on], along, *origins_[on]};
  }

  // The apex of a cone on a plane that it touches all along, or that of two which become one; or the centres
  // of rings that do.
  static bool holds_point(const HXL3_d_node& d) {
    const HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    if (d.is_dimension(HXL3_COINCIDENT)) return are_alike(g1, g2) && (is_cone(g1) || is_ring(g1));
    return d.is_dimension(HXL3_TANGENT) &&
           ((is_cone(g1) && g2.geometry->is_plane()) || (g1.geometry->is_plane() && is_cone(g2)));
  }
  static tie::end point_of(const HXL3_g_node& g, const tie::end& end) {
    if (is_ring(g)) return {end.on, shape::point, end.at, {}, end.from};
    if (!is_cone(g)) return end;
    // The apex comes in space and has to be brought to the body's origin, whereas the centre of a
    // ring is in `end.at` already.
    return {end.on, shape::point, HXL3_cone_3d(*g.geometry).apex() - end.from, {}, end.from};
  }

  // False when it is nothing of this kind.
  bool say_what_it_asks(tie& found, const HXL3_d_node& d) const {
    // Leaving the switch by `break` adds the angle at the end. An early `return true` means that
    // the angle is set already or can't be told.
    constexpr double right_angle = std::numbers::pi / 2.0;
    const bool have_directions = !found.has(shape::point), have_planes = found.has(shape::plane);
    HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    const bool have_cones = is_cone(g1) || is_cone(g2);
    const bool have_rings = is_ring(g1) || is_ring(g2);
    const bool are_round = have_cones || g1.geometry->has_radius() || g2.geometry->has_radius();
    double value = 0.0;
    switch (d.dimension_type()) {
      case HXL3_PARALLEL: found.angle = 0.0; return have_directions;
      case HXL3_PERPENDICULAR: found.angle = right_angle; return have_directions;
      case HXL3_ANGLE:
        if (!have_directions || d.angle_axis() || !d.stated_value(value)) return false;
        // Folded into 0 to 90 degrees, like HXL3_line_angle: 170 degrees leaves a remainder of -10
        // and gives 10, and 200 gives 20.
        found.angle = std::abs(std::remainder(value, std::numbers::pi));
        return true;
      case HXL3_COINCIDENT:
        if (have_rings && !are_alike(g1, g2)) return say_on_circle(found, g1, g2);
        [[fallthrough]];
      case HXL3_CONCENTRIC:
        if (are_round && have_planes) return false;
        if (d.is_dimension(HXL3_COINCIDENT) && is_cone(g1) != is_cone(g2)) return false;  // anywhere on it
        // Two of a kind become one.
        if (d.is_concentric() || are_alike(g1, g2))
          found.gap = 0.0;
        else if (!say_apart(found, known_radius(found, 0, d), known_radius(found, 1, d), 0.0))
          return false;
        break;
      case HXL3_DISTANCE:
        if (is_circle(g1) != is_circle(g2) && have_planes) return say_from_centre(found, d);
        if (have_rings || have_cones || !d.stated_value(value) || !say_distance(found, d, std::abs(value)))
          return false;
        if (found.is_all(shape::line)) return true;  // they may cross
        break;
      case HXL3_TANGENT:
        if (have_cones && have_planes) {
          const HXL3_g_node& cone = is_cone(g1) ? g1 : g2;
          // The axis is inclined to the face by half the opening of the cone, and to its normal by
          // what is left: a sine of 0.5 gives 90 - 30 = 60 degrees.
          found.angle = right_angle - std::asin(cone.geometry->cone_sin_alpha());
          return true;
        }
        // For rings, or when a radius is unknown, the contact has neither gap nor angle, and only
        // those who asked for bare contacts get it.
        if (have_rings || !say_apart(found, known_radius(found, 0, d), known_radius(found, 1, d), 0.0))
          return is_only_asked_;
        if (found.is_all(shape::line)) return true;
        break;
      default: return false;
    }
    // Two of a kind are parallel here, while an axis beside a plane is square to its normal.
    if (have_directions) found.angle = found.ends[0].is == found.ends[1].is ? 0.0 : right_angle;
    return true;
  }
  // It lies in a plane, or about the axis of what is round; and a point on it lies in its plane.
  static bool say_on_circle(tie& found, const HXL3_g_node& g1, const HXL3_g_node& g2) {
    using enum HXL3_g_node_type;
    constexpr std::uint32_t flat = HXL3_kind_bit(point) | HXL3_kind_bit(plane);
    constexpr std::uint32_t round = HXL3_kind_bit(cylinder) | HXL3_kind_bit(sphere);
    const int circle_end = is_circle(g1) ? 0 : 1;
    const HXL3_g_node& other = is_circle(g1) ? g2 : g1;
    if ((!is_circle(g1) && !is_circle(g2)) || !other.has_type(flat | round)) return false;
    // The circle's axis stays in `along` and now serves as the normal. Of a point on the circle
    // this tells that it is in the plane, but not how far it is from the centre.
    if (other.has_type(flat)) found.ends[circle_end].is = shape::plane;
    found.gap = 0.0;
    if (!found.has(shape::point)) found.angle = 0.0;
    return true;
  }
  // Of a circle, whether it lies flat or stands upright.
  static bool say_from_centre(tie& found, const HXL3_d_node& d) {
    const int circle_end = is_circle(*d.g_node_1()) ? 0 : 1;
    const HXL3_geometry& circle = *(circle_end == 0 ? d.g_node_1() : d.g_node_2())->geometry;
    double value = 0.0;
    if (!d.dimension_data()->is_to_centre(circle) || !d.stated_value(value)) return false;
    // Only the centre is bound and the circle may tilt, so its direction is dropped and no angle
    // is given.
    found.ends[circle_end].is = shape::point;
    found.ends[circle_end].along = {};
    found.gap = std::abs(value);
    return true;
  }
  // Between centres and axes, or where round geometry is nearest.
  bool say_distance(tie& found, const HXL3_d_node& d, double value) const {
    const HXL3_dimension_data& data = *d.dimension_data();
    const auto ends_at_centre = [&data](const HXL3_g_node& g) {
      return !g.geometry->has_radius() || data.is_to_centre(*g.geometry);
    };
    HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
    const bool is_centre1 = ends_at_centre(g1), is_centre2 = ends_at_centre(g2);
    // A distance of 0, or one with an orientation or a side, needn't be measured between the
    // nearest places, so radii can't simply be added to it.
    const bool may_end_elsewhere = HXL3_is_zero_length(value) || data.surface_orientation() ||
                                   data.half_space(*g1.geometry) || data.half_space(*g2.geometry);
    if (may_end_elsewhere && (!is_centre1 || !is_centre2)) return false;
    return say_apart(found, is_centre1 ? 0.0 : known_radius(found, 0, d),
                     is_centre2 ? 0.0 : known_radius(found, 1, d), value);
  }
  // Side by side. Where one may be in the other as well, that isn't known.
  static bool say_apart(tie& found, std::optional<double> radius1, std::optional<double> radius2,
                        double value) {
    if (!radius1 || !radius2) return false;
    // `inside` is how far apart the centres are with one in the other. Radii 3 and 2 at distance 4
    // give 9 and -3, so 9 is certain. At distance 0.5 they give 5.5 and 0.5, and 5.5 is merely the
    // most. With one radius and the distance 0, both agree.
    const double outside = *radius1 + *radius2 + value, inside = std::abs(*radius1 - *radius2) - value;
    const bool is_known = found.has(shape::plane) || inside < -HXL3_near_length(outside) || inside == outside;
    (is_known ? found.gap : found.most) = outside;
    return true;
  }
  std::optional<double> known_radius(tie& found, int end, const HXL3_d_node& d) const {
    HXL3_g_node& g = *(end == 0 ? d.g_node_1() : d.g_node_2());
    if (is_cone(g)) return {};
    if (!g.radius_free()) return g.geometry->radius_or_none();
    // A free radius is only known if something asks for its value; otherwise there is no gap to
    // tell.
    HXL3_r_node* const radius = linked_.radius_asked_of(g);
    if (!radius) return {};
    // The gap rests on this radius from here on, so the tie records it and holds only if the
    // radius does.
    found.radii[end] = radius;
    found.holds &= radius->is_satisfied();
    return radius->required_value();
  }

  const HXL3_linked_bodies& linked_;
  const bool may_turn_over_, is_only_asked_;
  std::unordered_map<const HXL3_g_node*, std::size_t> numbers_;
  std::vector<std::optional<HXL3_vec_3d>> origins_;
};

// A point at a point, or a line along a line.
bool is_place(const tie& each) {
  // Lines at distance 0 have no angle, as they may cross, and don't count.
  return each.gap == 0.0 && (each.is_all(shape::point) || (each.is_all(shape::line) && each.angle));
}

// What lies on two places of one body is as far apart as they are.
std::optional<tie> join(const tie& first, const tie& second, int at_first, int at_second) {
  // The indices pick the ends on the shared body. HXL3_way_between refuses wrong picks, so callers
  // may try them all. Points held at (0, 0, 0) and (3, 4, 0) of that body leave the outer ends 5
  // apart.
  const tie::end &one = first.ends[1 - at_first], &other = second.ends[1 - at_second];
  const std::optional<double> apart = HXL3_way_between(first.ends[at_first], second.ends[at_second]);
  if (!apart || one.is != other.is || one.on == other.on) return {};
  tie joined{{one, other}, first.angle, apart, 0.0, nullptr, first.holds && second.holds};
  joined.follows_from = {first.by, second.by};
  return joined;
}

// Where an axis goes through a face that it is square to, there is a point: a hinge is held there.
std::optional<tie::end> meet(const tie::end& line, const tie::end& plane) {
  if (line.on != plane.on || !HXL3_lie_parallel(line.along, plane.along)) return {};
  // Slides along the axis into the face: from (1, 2, 0) along z, a face through (5, 5, 7) is met
  // at (1, 2, 7).
  const HXL3_vec_3d at = line.at + dot(plane.at - line.at, line.along) * line.along;
  // `from` stays zero, so the point is known on its body but not in space.
  return tie::end{line.on, shape::point, at, {}};
}
std::optional<tie> find_hinge(const tie& axes, const tie& faces) {
  if (!axes.is_all(shape::line) || axes.gap != 0.0 || !axes.angle || !faces.is_all(shape::plane) ||
      !faces.gap)
    return {};
  // The two ties may list their bodies in opposite order, so the face is looked up by body.
  // Whether the other bodies match is left to meet().
  const tie::end* face = faces.end_on(axes.ends[0].on);
  if (!face) return {};
  const std::optional<tie::end> first = meet(axes.ends[0], *face),
                                second = meet(axes.ends[1], faces.other_than(*face));
  if (!first || !second) return {};
  // The axes coincide, so the points on them are exactly as far apart as the faces.
  tie hinge{{*first, *second}, {}, *faces.gap, 0.0, nullptr, axes.holds && faces.holds};
  hinge.follows_from = {axes.by, faces.by};
  return hinge;
}

// Both ties must be between the same two bodies, or end_on would give null; the map in add_corners
// sees to that.
bool are_square(const tie& faces, const tie& others) {
  return std::ranges::all_of(faces.ends, [&others](const tie::end& end) {
    return HXL3_lie_square(end.along, others.end_on(end.on)->along);
  });
}
// Where three faces of a body meet, on whichever side of the others they are, is as far from where those do.
tie find_corner(const std::vector<const tie*>& faces) {
  // Expects three faces that are square to each other, with known gaps. Gaps of 3, 4 and 12 make
  // 13: hypot(3, 4) = 5, then hypot(5, 12) = 13.
  tie found{{}, {}, 0.0};
  found.holds = std::ranges::all_of(faces, &tie::holds);
  std::ranges::transform(faces, found.follows_from.begin(), &tie::by);
  for (const int i : {0, 1}) found.ends[i] = {faces.front()->ends[i].on, shape::point, {}, {}};
  for (const tie* each : faces) {
    for (tie::end& corner : found.ends) {
      const tie::end& face = *each->end_on(corner.on);
      // Square faces each add their own share along their normal, whichever way it points: x = 1,
      // y = 2 and z = 3 meet at (1, 2, 3).
      corner.at += dot(face.at, face.along) * face.along;
    }
    found.gap = std::hypot(*found.gap, *each->gap);
  }
  return found;
}
void add_corners(const std::vector<tie>& ties, std::vector<tie>& points) {
  std::map<std::pair<int, int>, std::vector<const tie*>> square;  // between two bodies
  for (const tie& each : ties) {
    if (!each.is_all(shape::plane) || !each.gap) continue;
    // The smaller number comes first, so ties that list the two bodies in either order share an
    // entry.
    std::vector<const tie*>& known = square[std::minmax({each.ends[0].on, each.ends[1].on})];
    // The first face always fits. A later one that isn't square to those known is passed over, so
    // the choice can depend on the order of the ties.
    if (std::ranges::all_of(known, [&each](const tie* other) { return are_square(each, *other); }))
      known.push_back(&each);
  }
  for (const auto& [bodies, faces] : square)
    if (faces.size() == 3) points.push_back(find_corner(faces));
}

// With their bodies, in the order of these.
using ties_on_bodies = std::vector<std::pair<int, const tie*>>;
// A tie is listed under both its bodies. Within a body, sorting by address keeps the order of
// `ties`, which HXL3_add_joined needs. The pointers are good only until `ties` grows.
ties_on_bodies sort_by_body(const std::vector<tie>& ties, auto counts) {
  ties_on_bodies sorted;
  for (const tie& each : ties)
    if (counts(each))
      for (const tie::end& end : each.ends) sorted.emplace_back(end.on, &each);
  std::ranges::sort(sorted);
  return sorted;
}
auto find_on(int body, const ties_on_bodies& sorted) {
  return std::ranges::equal_range(sorted, body, {}, &ties_on_bodies::value_type::first);
}

// What holds within a coarse resolution may be too far off to tell more from it.
bool is_exact() {
  constexpr double coarse = 2e-8;
  return HXL3_angular_resolution() <= coarse;
}

}  // namespace

std::vector<HXL3_certain_tie> HXL3_find_certain_ties(const HXL3_linked_bodies& linked, bool may_turn_over) {
  std::vector<HXL3_certain_tie> ties;
  if (!is_exact()) return ties;
  ties.reserve(linked.constraints.size());
  // One reader serves all constraints, so that places on a body share an origin and the ties can
  // be joined later.
  tie_reader reader(linked, may_turn_over);
  for (HXL3_d_node* d : linked.constraints) reader.read(*d, ties);
  return ties;
}

void HXL3_for_each_certain_tie(const HXL3_linked_bodies& linked,
                               const std::function<void(const HXL3_certain_tie&)>& step) {
  if (!is_exact()) return;
  tie_reader reader(linked, false, true);
  std::vector<HXL3_certain_tie> ties;
  for (HXL3_d_node* d : linked.constraints) {
    ties.clear();
    reader.read(*d, ties);
    // The vector is cleared for the next constraint, so `step` has to copy what it wants to keep.
    std::ranges::for_each(ties, step);
  }
}

std::optional<HXL3_certain_tie> HXL3_find_certain_tie(HXL3_d_node& d) {
  const HXL3_bodies_there there = HXL3_free_bodies_at(d);
  const HXL3_linked_bodies both{{there.begin(), there.end()}};
  // There may be two, of which the first is returned: for coincident tori the one between their
  // axes, not their centres.
  std::vector<tie> found;
  tie_reader(both, false, true).read(d, found);
  if (found.empty()) return {};
  for (tie::end& end : found.front().ends) {
    // Clearing `from` as it is added keeps it from being added twice.
    end.at += std::exchange(end.from, {});
    if (end.on != 0) end.on = both.bodies[end.on - 1]->number;
  }
  return found.front();
}

void HXL3_add_joined(std::vector<HXL3_certain_tie>& ties) {
  const auto are_faces = [](const tie& each) { return each.is_all(shape::plane); };
  const ties_on_bodies faces = sort_by_body(ties, are_faces), places = sort_by_body(ties, is_place);
  // Kept apart until the end, since `faces` and `places` point into `ties`, whose elements may
  // move when it grows.
  std::vector<tie> joined;
  // Looking under one body of the axes is enough, because fitting faces are listed under both.
  for (const tie& axes : ties)
    if (axes.is_all(shape::line))
      for (const auto& [body, face] : find_on(axes.ends[0].on, faces))
        if (const std::optional<tie> hinge = find_hinge(axes, *face)) joined.push_back(*hinge);
  add_corners(ties, joined);
  for (const tie& each : ties)
    if (is_place(each))
      for (const int a : {0, 1})
        for (const auto& [body, other] : find_on(each.ends[a].on, places)) {
          // A pair is met only from its later tie, and no tie meets itself. Within a body the ties
          // come by address, so the rest can be skipped too.
          if (other >= &each) break;
          for (const int b : {0, 1})
            if (const std::optional<tie> found = join(each, *other, a, b)) joined.push_back(*found);
        }
  // What was joined isn't joined again, so a chain of places is followed across one shared body
  // only.
  ties.insert(ties.end(), joined.begin(), joined.end());
}
