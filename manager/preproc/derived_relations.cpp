#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "preproc/feature_relations.h"

// What follows from several relations of features. Each rule is a theorem.

namespace {

using relation = HXL3_feature_relation;
using shape = HXL3_feature::shape;

// A point on a point, or a line on a line.
bool is_coincidence(const relation& each) {
  return each.gap == 0.0 && (each.is_all(shape::point) || (each.is_all(shape::line) && each.angle));
}
bool is_distance_of_planes(const relation& each) { return each.is_all(shape::plane) && each.gap; }

// The relations at each body, in the order of these.
using relations_at_bodies = std::vector<std::pair<int, const relation*>>;
relations_at_bodies sort_by_body(const std::vector<relation>& relations, bool (*counts)(const relation&)) {
  relations_at_bodies sorted;
  for (const relation& each : relations)
    if (counts(each))
      for (const HXL3_feature& end : each.ends) sorted.emplace_back(end.body, &each);
  std::ranges::sort(sorted);
  return sorted;
}
auto find_at(int body, const relations_at_bodies& sorted) {
  return std::ranges::equal_range(sorted, body, {}, &relations_at_bodies::value_type::first);
}

// --- A hinge: coincident axes meet planes that are perpendicular to them in two points, which are as far
// apart as the planes ---

std::optional<HXL3_feature> intersect(const HXL3_feature& line, const HXL3_feature& plane) {
  if (line.body != plane.body || !HXL3_are_parallel(line.along, plane.along)) return {};
  const HXL3_vec_3d at = line.at + dot(plane.at - line.at, line.along) * line.along;
  return HXL3_feature{line.body, shape::point, at, {}};
}
std::optional<relation> find_hinge(const relation& axes, const relation& planes) {
  const HXL3_feature& plane = *planes.end_on(axes.ends[0].body);
  const std::optional<HXL3_feature> first = intersect(axes.ends[0], plane),
                                    second = intersect(axes.ends[1], planes.other_than(plane));
  if (!first || !second) return {};
  relation hinge{{*first, *second}, {}, *planes.gap, 0.0, nullptr, axes.holds && planes.holds};
  hinge.follows_from = {axes.by, planes.by};
  return hinge;
}
void add_hinges(const std::vector<relation>& relations, std::vector<relation>& derived) {
  const relations_at_bodies planes = sort_by_body(relations, is_distance_of_planes);
  for (const relation& axes : relations)
    if (axes.is_all(shape::line) && is_coincidence(axes))
      for (const auto& [body, each] : find_at(axes.ends[0].body, planes))
        if (const std::optional<relation> hinge = find_hinge(axes, *each)) derived.push_back(*hinge);
}

// --- A corner: three perpendicular planes of a body meet in a point. It is as far from that of the other
// body as the distances of the planes say (Pythagoras), on whichever sides they are ---

bool are_perpendicular(const relation& planes, const relation& others) {
  return std::ranges::all_of(planes.ends, [&others](const HXL3_feature& end) {
    return HXL3_are_perpendicular(end.along, others.end_on(end.body)->along);
  });
}
relation find_corner(const std::vector<const relation*>& planes) {
  relation found{{}, {}, 0.0};
  found.holds = std::ranges::all_of(planes, &relation::holds);
  std::ranges::transform(planes, found.follows_from.begin(), &relation::by);
  for (const int i : {0, 1}) found.ends[i] = {planes.front()->ends[i].body, shape::point, {}, {}};
  for (const relation* each : planes) {
    for (HXL3_feature& corner : found.ends) {
      const HXL3_feature& plane = *each->end_on(corner.body);
      corner.at += dot(plane.at, plane.along) * plane.along;
    }
    found.gap = std::hypot(*found.gap, *each->gap);
  }
  return found;
}
void add_corners(const std::vector<relation>& relations, std::vector<relation>& derived) {
  std::map<std::pair<int, int>, std::vector<const relation*>> perpendicular;  // between two bodies
  for (const relation& each : relations) {
    if (!is_distance_of_planes(each)) continue;
    auto& known = perpendicular[std::minmax({each.ends[0].body, each.ends[1].body})];
    if (std::ranges::all_of(known,
                            [&each](const relation* other) { return are_perpendicular(each, *other); }))
      known.push_back(&each);
  }
  for (const auto& [bodies, planes] : perpendicular)
    if (planes.size() == 3) derived.push_back(find_corner(planes));
}

// --- Features of two bodies that coincide with features of a third one are as far apart as these ---

std::optional<relation> join(const relation& first, const relation& second, int at_first, int at_second) {
  const HXL3_feature &one = first.ends[1 - at_first], &other = second.ends[1 - at_second];
  const std::optional<double> gap = HXL3_constant_distance(first.ends[at_first], second.ends[at_second]);
  if (!gap || one.kind != other.kind || one.body == other.body) return {};
  relation joined{{one, other}, first.angle, gap, 0.0, nullptr, first.holds && second.holds};
  joined.follows_from = {first.by, second.by};
  return joined;
}
void add_joined(const std::vector<relation>& relations, std::vector<relation>& derived) {
  const relations_at_bodies coincidences = sort_by_body(relations, is_coincidence);
  for (const relation& each : relations)
    if (is_coincidence(each))
      for (const int a : {0, 1})
        for (const auto& [body, other] : find_at(each.ends[a].body, coincidences)) {
          if (other >= &each) break;
          for (const int b : {0, 1})
            if (const std::optional<relation> found = join(each, *other, a, b)) derived.push_back(*found);
        }
}

constexpr auto rules = {add_hinges, add_corners, add_joined};

}  // namespace

void HXL3_add_derived_relations(std::vector<HXL3_feature_relation>& relations) {
  std::vector<relation> derived;
  for (const auto add : rules) add(relations, derived);
  relations.insert(relations.end(), derived.begin(), derived.end());
}
