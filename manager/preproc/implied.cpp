#include "preproc/implied.h"

#include <algorithm>
#include <limits>
#include <map>
#include <numbers>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "model/dimension_data.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "preproc/common_places.h"
#include "preproc/relation_classes.h"

namespace {

// What is driven or measured at places of its own may change without the other one.
bool asks_by_itself(const HXL3_d_node& d) {
  const HXL3_dimension_data* data = d.dimension_data();
  return data && !d.variable_link && !d.angle_axis() && !d.symmetry_plane() && !data->has_parameter_nodes &&
         data->n_help_points() == 0;
}

bool ask_the_same(const HXL3_d_node& a, const HXL3_d_node& b) {
  if (a.g_node_1() != b.g_node_1() || a.g_node_2() != b.g_node_2() ||
      a.dimension_type() != b.dimension_type() || !asks_by_itself(a) || !asks_by_itself(b))
    return false;
  const HXL3_dimension_data &data_a = *a.dimension_data(), &data_b = *b.dimension_data();
  const auto end_alike = [&](const HXL3_g_node* end) {
    const HXL3_geometry& g = *end->geometry;
    return data_a.half_space(g) == data_b.half_space(g) && data_a.help_status(g) == data_b.help_status(g);
  };
  const auto sides = [](const HXL3_dimension_data& data) {
    return std::tuple(data.alignment(), data.surface_orientation(), data.half_space_pair,
                      data.alignment_value, data.flat_side, data.position_code);
  };
  return data_a.value() == data_b.value() && sides(data_a) == sides(data_b) && end_alike(a.g_node_1()) &&
         end_alike(a.g_node_2());
}

}  // namespace

HXL3_implied HXL3_find_repeated(std::span<HXL3_v_node* const> constraints) {
  using between = std::pair<std::pair<int, int>, const HXL3_d_node*>;
  std::vector<between> sorted;
  sorted.reserve(constraints.size());
  for (HXL3_v_node* v : constraints)
    if (const HXL3_d_node* d = v->as_d_node())
      sorted.push_back({{d->g_node_1()->number, d->g_node_2()->number}, d});
  std::ranges::stable_sort(sorted, {}, &between::first);
  HXL3_implied repeated;
  for (auto first = sorted.begin(), next = first; next != sorted.end(); ++next) {
    if (next->first != first->first) first = next;
    const auto asks_again = [next](const between& before) {
      return ask_the_same(*before.second, *next->second);
    };
    if (std::any_of(first, next, asks_again)) repeated.insert(next->second);
  }
  return repeated;
}

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

// Than what it holds together. Round geometry that is one also has one size.
bool asks_for_no_more(const HXL3_d_node& d) {
  const auto has_size = [](const HXL3_g_node* end) { return end->geometry->has_radius(); };
  return !d.is_dimension(HXL3_TANGENT) &&
         (!d.is_dimension(HXL3_COINCIDENT) || (!has_size(d.g_node_1()) && !has_size(d.g_node_2())));
}

// On which side of a plane the other one lies: 0 where that isn't known.
double side_of(const HXL3_d_node& d, int end) {
  const HXL3_half_space_pair& sides = d.dimension_data()->half_space_pair;
  const HXL3_side side = end == 0 ? sides.end1 : sides.end2;
  return HXL3_is_positive(side) ? 1.0 : HXL3_is_negative(side) ? -1.0 : 0.0;
}

std::optional<HXL3_common_place> find_common_place(const tie& of) {
  HXL3_common_place found{of.ends[0], of.ends[1]};
  auto& [here, there, is_place] = found;
  if (here.is != there.is || (here.is != shape::point && (!of.angle || !HXL3_is_zero_angle(*of.angle))))
    return {};
  if (here.is != shape::point) {
    const double cosine = dot(here.along, there.along);
    if (std::abs(cosine) < HXL3_slight) return {};
    there.along = oriented((of.way != 0.0 ? of.way : cosine) < 0.0, there.along);
  }
  if (of.by->is_dimension(HXL3_PARALLEL)) {
    is_place = false;
  } else if (!of.gap || *of.gap != 0.0) {
    const double side = side_of(*of.by, 0);
    if (!of.gap || here.is != shape::plane || side == 0.0) return {};
    here.at += side * *of.gap * here.along;
  }
  return found;
}

// Who has what in common with whom.
class known_places {
 public:
  // Where both are turned about one direction, an angle leads from one to what is parallel to the other. They
  // stay on the side where they are, if that is clear.
  std::optional<HXL3_common_place> find_turned(const tie& angle) {
    HXL3_common_place found{angle.ends[0], angle.ends[1], false};
    const auto normal = classes_.find_common_normal(found.here, found.there);
    double asked = 0.5 * std::numbers::pi;
    if (!normal || (angle.by->is_dimension(HXL3_ANGLE) && !angle.by->stated_value(asked))) return {};
    const HXL3_dir_3d from = found.here.along, across(cross(*normal, from));
    for (const double side : {asked, -asked}) {
      found.here.along = unit(std::cos(side) * from + std::sin(side) * across);
      if (dot(found.here.along, found.there.along) > 1.0 - HXL3_slight) return found;
    }
    return {};
  }
  void add(const HXL3_common_place& place) {
    for_each_image(place, [this](const HXL3_common_place& each) {
      known_[joined(each)].add(each);
      return false;
    });
    classes_.add(place);
  }
  bool tell(const HXL3_common_place& asked) {
    return classes_.tell(asked) || for_each_image(asked, [this](const HXL3_common_place& each) {
             const auto both = known_.find(joined(each));
             return both != known_.end() && both->second.tell(each);
           });
  }

 private:
  static std::pair<int, int> joined(const HXL3_common_place& place) {
    return std::minmax({place.here.on, place.there.on});
  }
  // What two bodies have in common, others have that share it with them.
  bool for_each_image(const HXL3_common_place& of, auto step) {
    const auto first = classes_.find_images(of.here, of.is_place),
               second = classes_.find_images(of.there, of.is_place);
    for (const tie::end& here : first)
      for (const tie::end& there : second)
        if (here.on != there.on && step(HXL3_common_place{here, there, of.is_place})) return true;
    return false;
  }

  HXL3_relation_classes classes_;
  std::map<std::pair<int, int>, HXL3_common_places> known_;
};

struct stated {
  HXL3_common_place place;
  const HXL3_d_node* by;
};

// Who hangs on one body by more than on others shall hang on that alone. So the bodies that most joins come
// first, and then the older.
void put_in_order(std::vector<stated>& all) {
  struct joint {
    int count = 0, first = std::numeric_limits<int>::max();
  };
  std::map<std::pair<int, int>, joint> joints;
  const auto joint_of = [&joints](const stated& each) -> joint& {
    return joints[std::minmax({each.place.here.on, each.place.there.on})];
  };
  for (const stated& each : all) {
    joint& at = joint_of(each);
    ++at.count;
    at.first = std::min(at.first, each.by->number);
  }
  std::vector<std::tuple<int, int, int, const stated*>> order;
  for (const stated& each : all)
    order.emplace_back(-joint_of(each).count, joint_of(each).first, each.by->number, &each);
  std::ranges::sort(order);
  std::vector<stated> sorted;
  sorted.reserve(all.size());
  for (const auto& each : order) sorted.push_back(*std::get<3>(each));
  all.swap(sorted);
}

}  // namespace

HXL3_implied HXL3_find_implied(const HXL3_linked_bodies& linked) {
  HXL3_implied implied;
  std::vector<stated> all;
  std::vector<tie> angles;
  HXL3_for_each_certain_tie(linked, [&](const tie& each) {
    if (const auto place = find_common_place(each))
      all.push_back({*place, each.by});
    else if (each.by->is_dimension(HXL3_ANGLE) || each.by->is_dimension(HXL3_PERPENDICULAR))
      angles.push_back(each);
  });
  if (all.size() + angles.size() < 3) return implied;
  known_places known;
  put_in_order(all);
  const auto take_up = [&](const HXL3_common_place& place, const HXL3_d_node& by) {
    if (!known.tell(place))
      known.add(place);
    else if (asks_for_no_more(by))
      implied.insert(&by);
  };
  for (const auto& [place, by] : all) take_up(place, *by);
  for (const tie& each : angles)
    if (const auto place = known.find_turned(each)) take_up(*place, *each.by);
  return implied;
}
