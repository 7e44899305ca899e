#include "preproc/relation_classes.h"

#include <algorithm>
#include <utility>

#include "foundation/thresholds.h"

namespace {

using shape = HXL3_certain_tie::shape;

}  // namespace

int HXL3_relation_classes::find_member(relation of, const HXL3_certain_tie::end& as) {
  const bool is_anywhere = of == relation::parallel || of == relation::height;
  const double far = is_anywhere ? 0.0 : length(of == relation::line ? cross(as.at, as.along) : as.at);
  const double rounding = HXL3_hardly_any * (1.0 + far);
  std::vector<std::pair<double, int>>& known = on_bodies_[{of, as.on}];
  auto i = std::ranges::lower_bound(known, far - rounding, {}, &std::pair<double, int>::first);
  for (; i != known.end() && i->first <= far + rounding; ++i) {
    const HXL3_certain_tie::end& other = members_[i->second].as;
    if (is_anywhere ? HXL3_lie_parallel(other.along, as.along) : HXL3_lie_together(other, as))
      return i->second;
  }
  const int number = static_cast<int>(members_.size());
  members_.push_back({of, as, number, number});
  known.insert(std::ranges::upper_bound(known, far, {}, &std::pair<double, int>::first), {far, number});
  return number;
}

HXL3_relation_classes::relation HXL3_relation_classes::relation_of(const HXL3_certain_tie::end& place,
                                                                   bool is_place) {
  if (!is_place) return relation::parallel;
  return place.is == shape::plane  ? relation::height
         : place.is == shape::line ? relation::line
                                   : relation::point;
}

HXL3_relation_classes::pair HXL3_relation_classes::read(const HXL3_common_place& place) {
  const auto& [here, there, is_place] = place;
  const relation of = relation_of(here, is_place);
  pair found{find_member(of, here), find_member(of, there), {}};
  if (of == relation::point) return found;
  const HXL3_dir_3d &first = members_[found.first].as.along, &second = members_[found.second].as.along;
  found.between.way = dot(first, here.along) * dot(second, there.along) < 0.0 ? -1.0 : 1.0;
  if (of == relation::height)
    found.between.offset = dot(here.at, first) - found.between.way * dot(there.at, second);
  return found;
}

std::pair<int, HXL3_relation_classes::view> HXL3_relation_classes::find_class(int of) {
  view seen;
  while (members_[of].leads_to != of) {
    member& here = members_[of];
    const member& next = members_[here.leads_to];
    here.seen = {next.seen.way * here.seen.way, next.seen.way * here.seen.offset + next.seen.offset};
    here.leads_to = next.leads_to;
    seen = {here.seen.way * seen.way, here.seen.way * seen.offset + here.seen.offset};
    of = here.leads_to;
  }
  return {of, seen};
}

bool HXL3_relation_classes::add(const HXL3_common_place& known) {
  if (known.is_place && known.here.is != shape::point) add({known.here, known.there, false});
  const auto [first, second, between] = read(known);
  const auto [of_first, first_seen] = find_class(first);
  const auto [of_second, second_seen] = find_class(second);
  if (of_first == of_second) return false;
  member &all = members_[of_first], &others = members_[of_second];
  members_[std::exchange(all.last, others.last)].next = of_second;
  all.count += others.count;
  // Where the first is, by way of the second.
  const double way = first_seen.way * between.way * second_seen.way;
  others.leads_to = of_first;
  others.seen = {way, first_seen.way * between.offset + first_seen.offset - way * second_seen.offset};
  return true;
}

bool HXL3_relation_classes::tell(const HXL3_common_place& asked) {
  const auto [first, second, between] = read(asked);
  const auto [of_first, first_seen] = find_class(first);
  const auto [of_second, second_seen] = find_class(second);
  return of_first == of_second && first_seen.way * between.way == second_seen.way &&
         HXL3_is_zero_length(first_seen.way * between.offset + first_seen.offset - second_seen.offset);
}

std::optional<HXL3_dir_3d> HXL3_relation_classes::find_common_normal(const HXL3_certain_tie::end& here,
                                                                     const HXL3_certain_tie::end& there) {
  const auto& others = on_bodies_[{relation::parallel, there.on}];
  for (const auto& [far, first] : on_bodies_[{relation::parallel, here.on}])
    for (const auto& [other_far, second] : others)
      if (find_class(first).first == find_class(second).first &&
          HXL3_lie_square(members_[first].as.along, here.along) &&
          HXL3_lie_square(members_[second].as.along, there.along))
        return members_[first].as.along;
  return {};
}

HXL3_certain_tie::end HXL3_relation_classes::find_image(relation asked, const HXL3_certain_tie::end& of,
                                                        int own, int other) {
  HXL3_certain_tie::end image = members_[other].as;
  if (of.is == shape::point) return image;
  const HXL3_dir_3d& along = members_[own].as.along;
  const view from = find_class(own).second, seen = find_class(other).second;
  if (asked == relation::height)
    image.at = seen.way * (from.way * dot(of.at, along) + from.offset - seen.offset) * image.along;
  image.along = oriented(dot(along, of.along) * from.way * seen.way < 0.0, image.along);
  return image;
}

std::vector<HXL3_certain_tie::end> HXL3_relation_classes::find_images(const HXL3_certain_tie::end& of,
                                                                      bool is_place) {
  const relation asked = relation_of(of, is_place);
  const int own = find_member(asked, of);
  const int first = find_class(own).first;
  std::vector<HXL3_certain_tie::end> images{of};
  if (members_[first].count > most_images) return images;
  for (int each = first; each != none; each = members_[each].next)
    if (each != own) images.push_back(find_image(asked, of, own, each));
  return images;
}

std::optional<HXL3_certain_tie::end> HXL3_relation_classes::find_image_on(int body,
                                                                          const HXL3_certain_tie::end& of,
                                                                          bool is_place) {
  const relation asked = relation_of(of, is_place);
  const int own = find_member(asked, of);
  if (body == of.on) return of;
  for (const auto& [far, each] : on_bodies_[{asked, body}])
    if (find_class(each).first == find_class(own).first) return find_image(asked, of, own, each);
  return {};
}

std::vector<std::vector<const HXL3_certain_tie::end*>> HXL3_relation_classes::find_parallel() {
  std::vector<std::vector<const HXL3_certain_tie::end*>> found;
  std::vector<bool> is_listed(members_.size());  // by who stands for the class
  for (std::size_t i = 0; i < members_.size(); ++i) {
    const int first = find_class(static_cast<int>(i)).first;
    if (members_[i].of != relation::parallel || is_listed[first]) continue;
    is_listed[first] = true;
    found.emplace_back().reserve(members_[first].count);
    for (int each = first; each != none; each = members_[each].next)
      found.back().push_back(&members_[each].as);
  }
  return found;
}
