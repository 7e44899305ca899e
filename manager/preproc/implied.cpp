#include "preproc/implied.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <map>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "model/dimension_data.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "preproc/common_plane.h"
#include "preproc/shared_features.h"

namespace {

// A value that is driven, or measured at given points, may change without that of the other one.
bool has_own_value(const HXL3_d_node& d) {
  const HXL3_dimension_data* data = d.dimension_data();
  return data && !d.variable_link && !d.angle_axis() && !d.symmetry_plane() && !data->has_parameter_nodes &&
         data->n_help_points() == 0;
}

bool is_duplicate_constraint(const HXL3_d_node& a, const HXL3_d_node& b) {
  if (!HXL3_are_duplicates(a, b) || !has_own_value(a) || !has_own_value(b)) return false;
  const HXL3_dimension_data &data_a = *a.dimension_data(), &data_b = *b.dimension_data();
  const auto is_end_alike = [&](const HXL3_g_node* end) {
    return data_a.help_status(*end->geometry) == data_b.help_status(*end->geometry);
  };
  return data_a.sides() == data_b.sides() && std::ranges::all_of(a.ends(), is_end_alike);
}

}  // namespace

HXL3_implied HXL3_find_duplicate_constraints(std::span<HXL3_v_node* const> constraints) {
  using entry = std::pair<std::pair<int, int>, const HXL3_d_node*>;  // by both ends
  std::vector<entry> sorted;
  sorted.reserve(constraints.size());
  for (HXL3_v_node* v : constraints)
    if (const HXL3_d_node* d = v->as_d_node())
      sorted.push_back({{d->g_node_1()->number, d->g_node_2()->number}, d});
  if (!std::ranges::is_sorted(sorted, std::greater(), &entry::first))  // as they mostly are listed
    std::ranges::stable_sort(sorted, std::greater(), &entry::first);
  HXL3_implied duplicates;
  for (auto first = sorted.begin(), next = first; next != sorted.end(); ++next) {
    if (next->first != first->first) first = next;
    const auto is_same = [next](const entry& before) {
      return is_duplicate_constraint(*before.second, *next->second);
    };
    if (std::any_of(first, next, is_same)) duplicates.insert(next->second);
  }
  return duplicates;
}

namespace {

using relation = HXL3_feature_relation;
using shape = HXL3_feature::shape;

// --- Rules by which a relation states that two bodies share a feature ---

// Two points, lines or planes of one kind coincide, or directions are parallel; or parallel planes have a
// distance, which makes one of them coincide with an offset plane of the other.
std::optional<HXL3_shared_feature> find_shared_feature(const relation& of) {
  HXL3_shared_feature found{of.ends[0], of.ends[1]};
  auto& [here, there, is_coincident] = found;
  const bool are_directions = of.by->is_dimension(HXL3_PARALLEL);
  if ((here.kind != there.kind && !are_directions) ||
      (here.kind != shape::point && (!of.angle || !HXL3_is_zero_angle(*of.angle))))
    return {};
  if (here.kind != shape::point) {
    const double cosine = dot(here.along, there.along);
    if (std::abs(cosine) < HXL3_small_fraction) return {};
    there.along = oriented((of.sense != 0.0 ? of.sense : cosine) < 0.0, there.along);
  }
  if (are_directions) {
    is_coincident = false;
  } else if (here.kind == shape::plane) {
    const auto offset = HXL3_find_offset_plane(of, 0);
    if (!offset) return {};
    here = *offset;
  } else if (of.gap != 0.0) {
    return {};
  }
  return found;
}

// Coincident round geometry also has one radius, and a point on a circle is as far from its centre.
bool states_only_feature(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  return !d.is_dimension(HXL3_COINCIDENT) || g1.is_plane() || g2.is_plane() ||
         (!g1.has_radius() && !g2.has_radius());
}

bool is_line_over_plane(const relation& of) { return of.gap && of.has(shape::line) && of.has(shape::plane); }
bool is_angle(const relation& of) {
  return of.by->is_dimension(HXL3_ANGLE) || of.by->is_dimension(HXL3_PERPENDICULAR);
}
bool are_lines_apart(const relation& of) { return of.gap && of.is_all(shape::line); }

// The first rule suffices for most. The others need what it has found.
constexpr struct {
  bool (*applies)(const relation&);
  std::optional<HXL3_shared_feature> (HXL3_shared_features::*find)(const relation&);
} further_rules[] = {
    {is_line_over_plane, &HXL3_shared_features::find_plane_through_line},
    {is_angle, &HXL3_shared_features::find_rotated_direction},
    {are_lines_apart, &HXL3_shared_features::find_planes_through_lines},
};

// A point on a line or circle lies in each fixed plane in which that lies. A plane that can move still needs
// its points: by lines alone it might be placed far off.
bool lies_on_line_in_plane(const HXL3_d_node& d, HXL3_common_planes& planes) {
  constexpr std::uint32_t flat =
      HXL3_kind_bit(HXL3_g_node_type::line) | HXL3_kind_bit(HXL3_g_node_type::circle);
  HXL3_g_node *point = d.g_node_1(), *plane = d.g_node_2();
  if (point->geometry->is_plane()) std::swap(point, plane);
  if (!d.is_dimension(HXL3_COINCIDENT) || point->type != HXL3_g_node_type::point ||
      !plane->geometry->is_plane() || HXL3_free_body_of(*plane))
    return false;
  for (const HXL3_h_node& half : point->h_nodes)
    if (const HXL3_g_node& other = *half.partner()->owner();
        half.d_node().is_dimension(HXL3_COINCIDENT) && other.has_type(flat) && planes.lies_in(other, *plane))
      return true;
  return false;
}

// --- Their order ---

struct stated {
  HXL3_shared_feature feature;
  const HXL3_d_node* by;
  std::tuple<int, int, int> order = {};
};

// The last constraint of a loop counts as implied. So that a body hangs on one neighbour by as much as
// possible, the bodies come first that share most, and then the older constraints.
void put_in_order(std::vector<stated>& all) {
  struct joint {
    int count = 0, first = std::numeric_limits<int>::max();
  };
  std::map<std::pair<int, int>, joint> joints;
  const auto joint_of = [&joints](const stated& each) -> joint& {
    return joints[std::minmax({each.feature.here.body, each.feature.there.body})];
  };
  for (const stated& each : all) {
    joint& at = joint_of(each);
    ++at.count;
    at.first = std::min(at.first, each.by->number);
  }
  for (stated& each : all) each.order = {-joint_of(each).count, joint_of(each).first, each.by->number};
  std::ranges::stable_sort(all, {}, &stated::order);
}

// --- Where nothing can be implied ---

// In a sketch of points, distances are independent, and a point lies on the paper only if a constraint says
// so.
bool is_sketch_of_points(std::span<HXL3_d_node* const> constraints) {
  const HXL3_g_node* paper = nullptr;
  const auto is_distance_of_points = [](const HXL3_d_node& d) {
    return d.is_dimension(HXL3_DISTANCE) && d.joins_points() && d.dof() == 1;
  };
  const auto lays_on_paper = [&paper](HXL3_d_node& d) {
    HXL3_g_node *point = d.g_node_1(), *plane = d.g_node_2();
    if (point->geometry->is_plane()) std::swap(point, plane);
    if (!d.is_dimension(HXL3_COINCIDENT) || !plane->geometry->is_plane() || HXL3_free_body_of(*plane) ||
        point->type != HXL3_g_node_type::point || point->rigid_set())
      return false;
    if (!paper) paper = plane;
    return plane == paper;
  };
  return std::ranges::all_of(constraints,
                             [&](HXL3_d_node* d) { return is_distance_of_points(*d) || lays_on_paper(*d); });
}

// A line is parallel to another one, or at an angle: two relations may imply a third one.
bool are_too_few(const std::vector<stated>& shared, const std::vector<relation>& others) {
  const auto may_share = [](const relation& of) { return !of.gap || of.is_all(shape::line); };
  return shared.size() + others.size() < 3 ||
         (shared.empty() && std::ranges::count_if(others, may_share) < 2);
}

}  // namespace

HXL3_implied HXL3_find_implied(const HXL3_linked_bodies& linked, HXL3_common_planes& planes) {
  if (is_sketch_of_points(linked.constraints)) return {};
  HXL3_implied implied, needed;  // a constraint may state several relations
  for (const HXL3_d_node* d : linked.constraints)
    if (lies_on_line_in_plane(*d, planes)) implied.insert(d);
  std::vector<stated> shared;
  std::vector<relation> others;
  HXL3_for_each_feature_relation(linked, [&](const relation& each) {
    if (implied.contains(each.by)) return;
    if (const auto feature = find_shared_feature(each))
      shared.push_back({*feature, each.by});
    else
      others.push_back(each);
  });
  if (are_too_few(shared, others)) return implied;

  HXL3_shared_features known(linked);
  const auto add = [&](const HXL3_shared_feature& feature, const HXL3_d_node& by) {
    const bool is_implied = known.implies(feature);
    if (!is_implied) known.add(feature);
    (is_implied && states_only_feature(by) ? implied : needed).insert(&by);
  };
  put_in_order(shared);
  for (const stated& each : shared) add(each.feature, *each.by);
  for (const auto& [applies, find] : further_rules)
    std::erase_if(others, [&](const relation& each) {
      const auto feature = applies(each) ? (known.*find)(each) : std::nullopt;
      if (feature) add(*feature, *each.by);
      return feature.has_value();
    });

  std::ranges::sort(others, std::greater(), [](const relation& each) { return each.by->number; });
  for (const relation& each : others) known.add_relation(each);
  for (const relation& each : others) (known.is_repeated(each, implied) ? implied : needed).insert(each.by);
  std::erase_if(implied, [&needed](const HXL3_v_node* v) { return needed.contains(v); });
  return implied;
}
