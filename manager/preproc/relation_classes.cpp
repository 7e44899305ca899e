/*
 * Records which features of the bodies are parallel, at known heights or in one place, and derives
 * the relations that follow. Each entry or question first turns its features into members, so that
 * the same geometry of a body leads to the same number again, and then joins or compares the roots
 * of their trees. Transitions along the tree carry heights and senses from a member to its root
 * and back. Questions register members and shorten trees too, so references into the member list
 * last until a lookup adds one.
 */
#include "preproc/relation_classes.h"

#include <algorithm>
#include <utility>

#include "foundation/thresholds.h"

namespace {

using shape = HXL3_feature::shape;

// Two lines or points of a body count as one if they are closer than this, such as the axes of two bores. The
// axes of the shaft in the bores may differ as much, and both errors together have to be within the
// resolution.
double shortest_gap() { return 0.5 * HXL3_linear_resolution(); }
bool are_one(const HXL3_feature& a, const HXL3_feature& b) {
  return HXL3_are_one_feature(a, b) ||
         HXL3_constant_distance(a, b).value_or(HXL3_linear_resolution()) < shortest_gap();
}

}  // namespace

int HXL3_relation_classes::find_member(relation of, const HXL3_feature& feature) {
  // Directions and heights have no place to sort by, so all of them get the key 0. Parallel planes
  // of one body share one member, whatever their heights: the offsets tell these apart.
  const bool is_anywhere = of == relation::parallel || of == relation::height;
  const double far = is_anywhere            ? 0.0
                     : of == relation::line ? length(cross(feature.at, feature.along))
                                            : length(feature.at);
  // Two points or parallel lines within the gap differ by no more than that in their distance from
  // the origin. Far out, the rounding of the distance itself is larger.
  const double rounding = std::max(HXL3_negligible * (1.0 + far), shortest_gap());
  std::vector<std::pair<double, int>>& known = on_bodies_[{of, feature.body}];
  auto i = std::ranges::lower_bound(known, far - rounding, {}, &std::pair<double, int>::first);
  for (; i != known.end() && i->first <= far + rounding; ++i) {
    const HXL3_feature& other = members_[i->second].feature;
    if (is_anywhere ? HXL3_are_parallel(other.along, feature.along) : are_one(other, feature))
      return i->second;
  }
  const int number = static_cast<int>(members_.size());
  members_.push_back({of, feature, number, number});
  known.insert(std::ranges::upper_bound(known, far, {}, &std::pair<double, int>::first), {far, number});
  return number;
}

HXL3_relation_classes::relation HXL3_relation_classes::relation_of(const HXL3_feature& feature,
                                                                   bool is_coincident) {
  if (!is_coincident) return relation::parallel;
  return feature.kind == shape::plane  ? relation::height
         : feature.kind == shape::line ? relation::line
                                       : relation::point;
}

HXL3_relation_classes::pair HXL3_relation_classes::read(const HXL3_shared_feature& shared) {
  const auto& [here, there, is_coincident] = shared;
  const relation of = relation_of(here, is_coincident);
  pair found{find_member(of, here), find_member(of, there), {}};
  if (of == relation::point) return found;
  const HXL3_dir_3d &first = members_[found.first].feature.along,
                    &second = members_[found.second].feature.along;
  auto& [sense, offset] = found.to_first;
  if (dot(first, here.along) * dot(second, there.along) < 0.0) sense = -1.0;
  // Takes the height of one plane to that of the other: with heights 5 here and 2 there and
  // opposite senses, the offset is 5 + 2 = 7, and -1 * 2 + 7 gives 5 again.
  if (of == relation::height) offset = dot(here.at, first) - sense * dot(there.at, second);
  return found;
}

// Shortens the way to the root.
std::pair<int, HXL3_relation_classes::transition> HXL3_relation_classes::find_root(int of) {
  transition to_root;
  while (members_[of].parent != of) {
    member& here = members_[of];
    const member& parent = members_[here.parent];
    // Each step links to the grandparent instead of the parent. At a child of the root that is the
    // root itself, whose own transition is the identity, so nothing changes.
    here.to_parent = parent.to_parent.after(here.to_parent);
    here.parent = parent.parent;
    to_root = here.to_parent.after(to_root);
    of = here.parent;
  }
  return {of, to_root};
}

bool HXL3_relation_classes::add(const HXL3_shared_feature& known) {
  // Coincident lines or planes are parallel too. The nested call is not coincident, so it goes no
  // deeper, and its result is dropped: the answer tells of the coincident relation alone.
  if (known.is_coincident && known.here.kind != shape::point) add({known.here, known.there, false});
  const auto [first, second, to_first] = read(known);
  const auto [root, from_first] = find_root(first);
  const auto [other_root, from_second] = find_root(second);
  // What is already in one class leaves it as it is, and the offset first recorded stands.
  if (root == other_root) return false;
  member &all = members_[root], &others = members_[other_root];
  // Hangs the member list of the other class behind this one: when 0, 1 and 2, 3 join, 1 leads on
  // to 2 and the last is 3.
  members_[std::exchange(all.last, others.last)].next = other_root;
  all.count += others.count;
  others.parent = root;
  // Read from the right: from the other root down to the second member, over to the first one, and
  // up to the root.
  others.to_parent = from_first.after(to_first).after(from_second.inverse());
  return true;
}

bool HXL3_relation_classes::implies(const HXL3_shared_feature& asked) {
  const auto [first, second, to_first] = read(asked);
  const auto [root, from_first] = find_root(first);
  const auto [other_root, from_second] = find_root(second);
  // Takes a coordinate of the second member to the root by way of the first one. The relation
  // holds if the direct way gives the same.
  const transition by_first = from_first.after(to_first);
  return root == other_root && by_first.sense == from_second.sense &&
         HXL3_is_zero_length(by_first.offset - from_second.offset);
}

std::optional<HXL3_dir_3d> HXL3_relation_classes::find_common_normal(const HXL3_feature& here,
                                                                     const HXL3_feature& there) {
  const auto& others = on_bodies_[{relation::parallel, there.body}];
  for (const auto& [far, first] : on_bodies_[{relation::parallel, here.body}])
    for (const auto& [other_far, second] : others)
      if (find_root(first).first == find_root(second).first &&
          HXL3_are_perpendicular(members_[first].feature.along, here.along) &&
          HXL3_are_perpendicular(members_[second].feature.along, there.along))
        return members_[first].feature.along;
  return {};
}

HXL3_feature HXL3_relation_classes::find_image(relation asked, const HXL3_feature& of, int own, int other) {
  HXL3_feature image = members_[other].feature;
  if (of.kind == shape::point) return image;
  const HXL3_dir_3d& along = members_[own].feature.along;
  const transition to_root = find_root(own).second, from_root = find_root(other).second.inverse();
  // Has to come before the direction is turned, since the coordinate counts along the member as
  // stored. With the transition {-1, 7} between the two members, height 5 becomes 2.
  if (asked == relation::height) image.at = from_root(to_root(dot(of.at, along))) * image.along;
  image.along = oriented(dot(along, of.along) * to_root.sense * from_root.sense < 0.0, image.along);
  return image;
}

std::vector<HXL3_feature> HXL3_relation_classes::find_images(const HXL3_feature& of, bool is_coincident) {
  const relation asked = relation_of(of, is_coincident);
  const int own = find_member(asked, of), root = find_root(own).first;
  std::vector<HXL3_feature> images{of};
  if (members_[root].count > static_cast<int>(HXL3_few)) return images;
  for (int each = root; each != none; each = members_[each].next)
    if (each != own) images.push_back(find_image(asked, of, own, each));
  return images;
}

std::optional<HXL3_feature> HXL3_relation_classes::find_image_on(int body, const HXL3_feature& of,
                                                                 bool is_coincident) {
  const relation asked = relation_of(of, is_coincident);
  const int own = find_member(asked, of);
  if (body == of.body) return of;
  for (const auto& [far, each] : on_bodies_[{asked, body}])
    if (find_root(each).first == find_root(own).first) return find_image(asked, of, own, each);
  return {};
}

std::vector<std::vector<const HXL3_feature*>> HXL3_relation_classes::find_parallel() {
  std::vector<std::vector<const HXL3_feature*>> found;
  std::vector<bool> is_listed(members_.size());  // by the root
  for (std::size_t i = 0; i < members_.size(); ++i) {
    const int root = find_root(static_cast<int>(i)).first;
    if (members_[i].of != relation::parallel || is_listed[root]) continue;
    is_listed[root] = true;
    found.emplace_back().reserve(members_[root].count);
    // The pointers lead into the member list and hold until another member is added.
    for (int each = root; each != none; each = members_[each].next)
      found.back().push_back(&members_[each].feature);
  }
  return found;
}
