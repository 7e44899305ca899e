#include "closed_forms/rigid_placement.h"

#include <algorithm>
#include <cmath>
#include <memory_resource>
#include <vector>

#include "closed_forms/body_conditions.h"
#include "closed_forms/point_resolver.h"
#include "foundation/thresholds.h"
#include "nodes/g_node.h"

namespace {

using kind = HXL3_g_node_type;
using loci = std::pmr::vector<HXL3_offset_surface>;  // seen from the body, when it has been rotated

// --- The rotation ---

bool is_coincident(const HXL3_incidence& each, const HXL3_direction_pair* axis) {
  return HXL3_is_zero_length(each.distance) &&
         (each.locus == kind::point || (each.locus == kind::line && axis && each.is_parallel_to(*axis)));
}

// The longest vector between two points of the body that have known places, or between lines along the axis.
std::optional<HXL3_direction_pair> find_direction_between_points(const HXL3_body_conditions& conditions,
                                                                 const HXL3_direction_pair* axis) {
  const HXL3_incidence* first = nullptr;
  HXL3_vec_3d longest_own, longest_known;
  for (const HXL3_incidence& each : conditions.incidences) {
    if (!is_coincident(each, axis)) continue;
    if (!first) first = &each;
    HXL3_vec_3d own = each.own - first->own, known = each.known - first->known;
    if (axis) own -= dot(own, axis->from) * axis->from, known -= dot(known, axis->to) * axis->to;
    if (length(known) > length(longest_known)) longest_own = own, longest_known = known;
  }
  if (!HXL3_is_lever(longest_known) || !HXL3_is_lever(longest_own)) return {};
  return HXL3_direction_pair{unit(longest_own), unit(longest_known)};
}

// Whether nothing determines the rotation about the only point or axis.
bool rotates_freely(const HXL3_body_conditions& conditions) {
  const HXL3_orientation& known = conditions.orientation;
  if (known.is_determined() || !known.cones().empty()) return false;
  const auto is_off_axis = [&known](const HXL3_incidence& each) {
    return each.locus != kind::plane || !known.axis() || !each.is_parallel_to(*known.axis());
  };
  return std::ranges::count_if(conditions.incidences, is_off_axis) <= 1;
}

// Whether these incidences leave the direction of a single line or plane some freedom.
bool is_direction_open(const HXL3_body_conditions& conditions, const HXL3_orientation& found) {
  return conditions.is_single && !found.is_determined() && !found.have_cones_crossing_axes() &&
         std::ranges::all_of(conditions.incidences, [](const HXL3_incidence& each) {
           return each.locus == kind::plane || HXL3_is_zero_length(each.distance);
         });
}

// --- The translation ---

bool is_round(const HXL3_offset_surface& each) {
  return each.shape != HXL3_offset_surface::form::plane && !each.is_line() && !each.is_point();
}

double clear_gap() { return HXL3_nearly_parallel * HXL3_current_globals().model_size; }

// Whether no translation leads onto all planes, with this rotation: the greatest distance is more than
// rounding errors, even if nearly parallel normals amplify these.
bool are_planes_missed(const loci& all, const HXL3_vec_3d& translation) {
  return std::ranges::any_of(all, [&translation](const HXL3_offset_surface& each) {
    return each.shape == HXL3_offset_surface::form::plane &&
           std::abs(dot(each.core.point - translation, each.core.direction)) > clear_gap();
  });
}
// No rotation about the known axis changes the distances of planes that are perpendicular to it.
bool are_heights_different(const loci& all, const HXL3_direction_pair* axis) {
  if (!axis) return false;
  std::optional<double> first;
  for (const HXL3_offset_surface& each : all) {
    if (each.shape != HXL3_offset_surface::form::plane || !parallel(each.core.direction, axis->to)) continue;
    const double height = dot(each.core.point, axis->to);
    if (std::abs(height - first.value_or(height)) > clear_gap()) return true;
    if (!first) first = height;
  }
  return false;
}

// After a long translation for a small error, another rotation may lead to a nearer place.
bool leads_far(const HXL3_vec_3d& translation, const loci& all) {
  double greatest_error = 0.0;
  for (const HXL3_offset_surface& each : all)
    greatest_error = std::max(greatest_error, std::abs(each.from_core({}).distance - each.distance));
  return length(translation) > HXL3_nearby_factor * greatest_error;
}

// --- Both ---

struct translated {
  std::optional<HXL3_placed> found = {};  // none if there may be a place with another rotation
  HXL3_vec_3d translation = {};
};

class rigid_placement {
 public:
  rigid_placement(const HXL3_body_conditions& conditions, HXL3_branch_record* branches)
      : conditions_(conditions),
        may_have_freedom_(conditions.may_have_freedom),
        branches_(branches),
        orientation_(conditions.orientation, branches) {}

  HXL3_rigid_placement find() {
    if (!may_have_freedom_ && rotates_freely(conditions_)) return {HXL3_placed::loose};
    if (!find_directions()) return {};
    if (!may_have_freedom_ && is_direction_open(conditions_, orientation_)) return {HXL3_placed::loose};
    const HXL3_rotation rotation = orientation_.rotation();
    const bool is_determined = may_have_freedom_ || orientation_.is_determined();
    if (!is_determined || !orientation_.is_satisfied_by(rotation)) return {};
    return translate(rotation);
  }
  bool are_branches_known() const {
    return orientation_.is_determined() || orientation_.have_cones_crossing_axes();
  }

 private:
  // Two pairs of directions determine a rotation. They follow from pairs of points, and then from angles and
  // other incidences.
  bool find_directions() {
    constexpr int needed_pairs = 2;
    for (int i = 0; i < needed_pairs && !orientation_.is_determined(); ++i) {
      const auto found = find_direction_between_points(conditions_, orientation_.axis());
      if (!found) break;
      orientation_.add(*found);
    }
    if (orientation_.is_determined()) return true;
    if (!may_have_freedom_)
      HXL3_add_directions_of_pairs(conditions_.incidences, conditions_.is_single, orientation_);
    return orientation_.intersect_cones(may_have_freedom_);
  }

  HXL3_rigid_placement translate(const HXL3_rotation& rotation) const {
    HXL3_transform_3d motion{rotation, {}};
    // A body that may slide is rotated about its own centre, which moves it least.
    const HXL3_vec_3d centre = may_have_freedom_ || conditions_.incidences.empty()
                                   ? conditions_.body.centroid()
                                   : conditions_.incidences.front().own;
    motion.place_point(centre, centre);
    const loci all = find_loci(motion);
    const auto [found, translation] =
        std::ranges::any_of(all, is_round) ? intersect_loci(all) : move_onto_planes(all);
    if (found != HXL3_placed::there) return {found};
    motion.translation += translation;
    const bool is_far = may_have_freedom_ && leads_far(translation, all);
    return {is_far ? std::nullopt : found, motion, is_far};
  }

  loci find_loci(const HXL3_transform_3d& rotated) const {
    loci found(conditions_.incidences.get_allocator());
    found.reserve(conditions_.incidences.size() + 1);
    for (const HXL3_incidence& each : conditions_.incidences) {
      found.push_back(find_locus(each, rotated));
      found.back().separation_direction = each.separation_direction;
    }
    // A translation of a line or plane along itself has no effect, so it is excluded.
    const HXL3_geometry& g = *conditions_.body.geometry;
    if (const int freedoms = g.n_position_dof(); conditions_.is_single && freedoms < 3) {
      const HXL3_dir_3d own = HXL3_rotate_direction(rotated.rotation, g.direction());
      found.push_back(freedoms == 1 ? HXL3_offset_surface::from(HXL3_ray_3d({}, own), 0.0)
                                    : HXL3_offset_surface::from(HXL3_pla_3d({}, own), 0.0));
    }
    return found;
  }

  HXL3_offset_surface find_locus(const HXL3_incidence& each, const HXL3_transform_3d& rotated) const {
    const bool is_on_body = each.is_locus_on_body;
    const auto now = [&rotated](const HXL3_dir_3d& direction, bool does_rotate) {
      return does_rotate ? HXL3_rotate_direction(rotated.rotation, direction) : direction;
    };
    kind locus = each.locus;
    HXL3_dir_3d direction = now(each.direction, is_on_body);
    double distance = each.distance;
    const HXL3_vec_3d offset = each.known - rotated.apply_to_point(each.own);
    if (each.other_direction) {
      HXL3_dir_3d normal;
      const double sine = normalise(cross(direction, now(*each.other_direction, !is_on_body)), normal);
      if (locus == kind::plane) {
        distance -= sine * each.rim;
      } else if (sine > HXL3_nearly_parallel) {  // lines that pass each other lie in parallel planes
        locus = kind::plane;
        direction = oriented(is_behind(each, normal, offset), normal);
      }
    }
    switch (locus) {
      case kind::plane: {
        const HXL3_vec_3d on_plane = offset + (is_on_body ? -distance : distance) * direction;
        return HXL3_offset_surface::from(HXL3_pla_3d(on_plane, direction), 0.0);
      }
      case kind::line: return HXL3_offset_surface::from(HXL3_ray_3d(offset, direction), distance);
      default: return HXL3_offset_surface::from(offset, distance);
    }
  }

  // The side on which the body passes a known line: the present one. For a line through a known point, that
  // point tells the side.
  bool is_behind(const HXL3_incidence& passing, const HXL3_dir_3d& normal, const HXL3_vec_3d& offset) const {
    const auto leads_through_point = [this](const HXL3_incidence& each) {
      return conditions_.is_single && each.is_locus_on_body && each.is_on(kind::line);
    };
    const auto fixed = std::ranges::find_if(conditions_.incidences, leads_through_point);
    const bool is_fixed = fixed != conditions_.incidences.end();
    const HXL3_vec_3d to_known = is_fixed ? passing.known - fixed->known : offset;
    const bool is_other =
        !is_fixed && !HXL3_is_zero_length(passing.distance) && orientation_.takes_other_branch();
    return ((dot(to_known, normal) < 0.0) == passing.is_locus_on_body) != is_other;
  }

  translated move_onto_planes(const loci& all) const {
    HXL3_translation found(HXL3_nearly_parallel);
    for (const HXL3_offset_surface& each : all) found.move_onto(HXL3_flat_locus_from({}, each));
    if (!may_have_freedom_ && !found.is_determined()) return {HXL3_placed::loose};
    const auto is_reached = [&found](const HXL3_offset_surface& each) {
      return HXL3_flat_locus_from({}, each).is_reached_by(found.vector());
    };
    if (std::ranges::all_of(all, is_reached)) return {HXL3_placed::there, found.vector()};
    const HXL3_orientation& known = conditions_.orientation;
    const bool is_infeasible = known.is_determined() ? are_planes_missed(all, found.vector())
                                                     : are_heights_different(all, known.axis());
    return {is_infeasible ? std::optional(HXL3_placed::lost) : std::nullopt};
  }

  translated intersect_loci(const loci& all) const {
    HXL3_point_resolver intersection({all.begin(), all.end()}, {});
    const HXL3_placed found = intersection.find(may_have_freedom_, branches_);
    if (found == HXL3_placed::lost) return {};
    return {found, intersection.point()};
  }

  const HXL3_body_conditions& conditions_;
  const bool may_have_freedom_;
  HXL3_branch_record* const branches_;
  HXL3_orientation orientation_;
};

}  // namespace

HXL3_rigid_placement HXL3_find_rigid_placement(const HXL3_body_conditions& conditions,
                                               HXL3_branch_record* branches) {
  rigid_placement placement(conditions, branches);
  const HXL3_rigid_placement found = placement.find();
  if (branches && !placement.are_branches_known()) branches->miss_some();
  return found;
}
