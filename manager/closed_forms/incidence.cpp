#include "closed_forms/incidence.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "closed_forms/orientation.h"

namespace {

using kind = HXL3_g_node_type;

// Two incidences of one body, and the arm from the first to the second: in the body, and between the known
// geometry.
struct incidence_pair {
  const HXL3_incidence &first, &second;
  const bool is_single;  // a geometry in no rigid set, which looks the same when it slides along itself
  HXL3_orientation& orientation;
  const HXL3_vec_3d arm = second.own - first.own, known_arm = second.known - first.known;

  bool have_same_locus() const {
    return first.is_locus_on_body && first.locus == second.locus &&
           parallel(first.direction, second.direction);
  }
  void add_cone(const HXL3_vec_3d& axis, double projection, const HXL3_dir_3d& from) const {
    orientation.add(HXL3_cone_condition{{axis, projection}, from});
  }
};

// --- The theorems. Each returns false where its geometry is degenerate ---

// The triangle of both arms and the distance has known sides: its angle follows (law of cosines).
bool put_arm_at_distance(const incidence_pair& p, const HXL3_vec_3d& arm, const HXL3_vec_3d& known_arm) {
  if (!HXL3_is_lever(arm) || !HXL3_is_lever(known_arm)) return false;
  const double squares = dot(arm, arm) + dot(known_arm, known_arm) - p.second.distance * p.second.distance;
  p.add_cone(known_arm, 0.5 * squares / length(arm), unit(arm));
  return true;
}

// The same in the plane across a known axis, where a parallel line is a point.
bool turn_arm_about_axis(const incidence_pair& p, const HXL3_direction_pair& axis) {
  const bool is_hinge = p.first.is_on(kind::line) && p.first.is_parallel_to(axis);
  return (is_hinge || p.first.is_on(kind::point)) &&
         put_arm_at_distance(p, p.arm - dot(p.arm, axis.from) * axis.from,
                             p.known_arm - dot(p.known_arm, axis.to) * axis.to);
}

// The height of its end gives the angle between an arm and the normal of a plane.
bool put_arm_on_plane(const incidence_pair& p, const HXL3_dir_3d& normal, double distance) {
  const double size = HXL3_current_globals().model_size;  // long axes count as more exact
  p.add_cone(size * normal, size * (distance + dot(normal, p.known_arm)) / length(p.arm), unit(p.arm));
  return true;
}

// A line lies in two planes.
bool put_arm_on_line(const incidence_pair& p) {
  if (!p.second.is_on(kind::line)) return false;
  HXL3_dir_3d e1, e2;
  complete_frame(p.second.direction, e1, e2);
  return put_arm_on_plane(p, e1, 0.0) && put_arm_on_plane(p, e2, 0.0);
}

// Two known points differ in height over a plane of the body: that gives the angle between their connection
// and the normal.
bool lay_plane_through_points(const incidence_pair& p) {
  const HXL3_dir_3d& normal = p.second.direction;
  double height = 0.0;
  if (p.have_same_locus())
    height = dot(p.first.direction, normal) < 0.0 ? -p.first.distance : p.first.distance;
  else if (!p.first.is_on(kind::point))
    return false;
  if (!HXL3_is_lever(p.known_arm)) return false;
  p.add_cone(p.known_arm, p.second.distance - height + dot(normal, p.arm), normal);
  return true;
}

// A line through a point leads to another point, or touches the sphere about it.
bool lay_line_through_points(const incidence_pair& p) {
  if (!p.have_same_locus() || !p.first.is_on(kind::line) || !HXL3_is_lever(p.known_arm)) return false;
  const HXL3_dir_3d& now = p.second.direction;
  const double distance = p.second.distance;
  const bool is_tangent = !HXL3_is_zero_length(distance);
  const bool is_opposite =
      (dot(p.known_arm, now) < 0.0) != (is_tangent && p.orientation.takes_other_branch());
  if (!is_tangent) {
    p.orientation.add(HXL3_direction_pair{now, oriented(is_opposite, unit(p.known_arm))});
    return true;
  }
  const double tangent_length = std::sqrt(std::max(dot(p.known_arm, p.known_arm) - distance * distance, 0.0));
  p.add_cone(p.known_arm, is_opposite ? -tangent_length : tangent_length, now);
  return true;
}

// A line through a point, at a distance from a known line, lies in a plane that touches the cylinder about
// that one. There are two such planes.
bool lay_line_past_line(const incidence_pair& p) {
  if (!p.first.is_locus_on_body || !p.first.is_on(kind::line)) return false;
  const HXL3_dir_3d& now = p.first.direction;
  const HXL3_dir_3d& axis = p.second.is_locus_on_body ? *p.second.other_direction : p.second.direction;
  const HXL3_vec_3d across = p.known_arm - dot(p.known_arm, axis) * axis;
  if (!HXL3_is_lever(across)) return false;
  const double cosine = p.second.distance / length(across), squared_sine = 1.0 - cosine * cosine;
  const bool are_two = squared_sine > HXL3_angular_resolution() && !HXL3_is_zero_length(p.second.distance);
  const HXL3_vec_3d outward = cosine * unit(across),
                    sideways = std::sqrt(std::max(squared_sine, 0.0)) * cross(axis, unit(across));
  const bool is_nearer = dot(now, outward) * dot(now, sideways) < 0.0;
  const bool is_other = are_two && p.orientation.takes_other_branch();
  const double size = HXL3_current_globals().model_size;
  p.add_cone(size * (outward + (is_nearer != is_other ? sideways : -sideways)), 0.0, now);
  return true;
}

// --- Which of them applies ---

bool add_direction(const incidence_pair& p) {
  const HXL3_incidence& second = p.second;
  const HXL3_direction_pair* const axis = p.orientation.axis();
  const bool is_plane = second.locus == kind::plane, is_line = second.locus == kind::line;
  if (is_line && axis && second.is_parallel_to(*axis)) return turn_arm_about_axis(p, *axis);
  if (is_line && second.other_direction) return p.is_single && lay_line_past_line(p);
  if (second.is_locus_on_body && is_plane) return lay_plane_through_points(p);
  if (second.is_locus_on_body) return is_line && p.is_single && lay_line_through_points(p);
  if (!p.first.is_on(kind::point) || !HXL3_is_lever(p.arm)) return false;
  if (is_plane) return put_arm_on_plane(p, second.direction, second.distance);
  return is_line ? put_arm_on_line(p) : put_arm_at_distance(p, p.arm, p.known_arm);
}

// The point of the body that stays when the body rotates: a fixed one, or one on a hinge that can't slide
// along its axis.
std::optional<HXL3_incidence> find_pivot(std::span<const HXL3_incidence> incidences,
                                         const HXL3_direction_pair* axis) {
  const auto find_on = [incidences](kind locus) {
    return std::ranges::find_if(incidences, [locus](const auto& each) { return each.is_on(locus); });
  };
  if (const auto fixed = find_on(kind::point); fixed != incidences.end()) return *fixed;
  const auto hinge = find_on(kind::line);
  if (!axis || hinge == incidences.end() || !hinge->is_parallel_to(*axis)) return {};
  for (const HXL3_incidence& each : incidences) {
    if (each.locus != kind::plane || !each.is_parallel_to(*axis)) continue;
    const double ahead = dot(each.direction, each.is_locus_on_body ? axis->from : axis->to) * each.distance;
    const double along = dot(each.known - hinge->known, axis->to) - dot(each.own - hinge->own, axis->from);
    return HXL3_incidence{
        .locus = kind::point,
        .own = hinge->own,
        .known = hinge->known + (along + (each.is_locus_on_body ? -ahead : ahead)) * axis->to};
  }
  return {};
}

}  // namespace

void HXL3_add_directions_of_pairs(std::span<const HXL3_incidence> incidences, bool is_single,
                                  HXL3_orientation& orientation) {
  const std::optional<HXL3_incidence> pivot = find_pivot(incidences, orientation.axis());
  for (const HXL3_incidence& each : incidences) {
    const auto add_with = [&](const HXL3_incidence& other) {
      return &other != &each && !each.is_on_rim() && !other.is_on_rim() &&
             add_direction({other, each, is_single, orientation});
    };
    if (!pivot || !add_with(*pivot)) std::ranges::any_of(incidences, add_with);
  }
}
