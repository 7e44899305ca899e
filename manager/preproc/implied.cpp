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
#include "preproc/common_places.h"
#include "preproc/common_plane.h"
#include "preproc/known_places.h"

namespace {

// What is driven or measured at places of its own may change without the other one.
bool asks_by_itself(const HXL3_d_node& d) {
  const HXL3_dimension_data* data = d.dimension_data();
  return data && !d.variable_link && !d.angle_axis() && !d.symmetry_plane() && !data->has_parameter_nodes &&
         data->n_help_points() == 0;
}

bool is_duplicate_constraint(const HXL3_d_node& a, const HXL3_d_node& b) {
  if (!HXL3_say_the_same(a, b) || !asks_by_itself(a) || !asks_by_itself(b)) return false;
  const HXL3_dimension_data &data_a = *a.dimension_data(), &data_b = *b.dimension_data();
  const auto end_alike = [&](const HXL3_g_node* end) {
    const HXL3_geometry& g = *end->geometry;
    return data_a.half_space(g) == data_b.half_space(g) && data_a.help_status(g) == data_b.help_status(g);
  };
  const auto sides = [](const HXL3_dimension_data& data) {
    return std::tuple(data.alignment(), data.surface_orientation(), data.sides());
  };
  return sides(data_a) == sides(data_b) && end_alike(a.g_node_1()) && end_alike(a.g_node_2());
}

}  // namespace

HXL3_implied HXL3_find_duplicate_constraints(std::span<HXL3_v_node* const> constraints) {
  using between = std::pair<std::pair<int, int>, const HXL3_d_node*>;
  std::vector<between> sorted;
  sorted.reserve(constraints.size());
  for (HXL3_v_node* v : constraints)
    if (const HXL3_d_node* d = v->as_d_node())
      sorted.push_back({{d->g_node_1()->number, d->g_node_2()->number}, d});
  if (!std::ranges::is_sorted(sorted, std::greater(), &between::first))  // as they mostly are listed
    std::ranges::stable_sort(sorted, std::greater(), &between::first);
  HXL3_implied repeated;
  for (auto first = sorted.begin(), next = first; next != sorted.end(); ++next) {
    if (next->first != first->first) first = next;
    const auto asks_again = [next](const between& before) {
      return is_duplicate_constraint(*before.second, *next->second);
    };
    if (std::any_of(first, next, asks_again)) repeated.insert(next->second);
  }
  return repeated;
}

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

// Than what it holds together. Round geometry that is one also has one size, and a point on a circle is as
// far from its centre.
bool asks_for_no_more(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  return !d.is_dimension(HXL3_COINCIDENT) || g1.is_plane() || g2.is_plane() ||
         (!g1.has_radius() && !g2.has_radius());
}

std::optional<HXL3_common_place> find_common_place(const tie& of) {
  HXL3_common_place found{of.ends[0], of.ends[1]};
  auto& [here, there, is_place] = found;
  const bool are_directions = of.by->is_dimension(HXL3_PARALLEL);
  if ((here.is != there.is && !are_directions) ||
      (here.is != shape::point && (!of.angle || !HXL3_is_zero_angle(*of.angle))))
    return {};
  if (here.is != shape::point) {
    const double cosine = dot(here.along, there.along);
    if (std::abs(cosine) < HXL3_slight) return {};
    there.along = oriented((of.way != 0.0 ? of.way : cosine) < 0.0, there.along);
  }
  if (are_directions) {
    is_place = false;
  } else if (here.is == shape::plane) {
    const auto over = HXL3_find_over(of, 0);
    if (!over) return {};
    here = *over;
  } else if (of.gap != 0.0) {
    return {};
  }
  return found;
}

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

struct look {
  bool (*is_for)(const tie&);
  std::optional<HXL3_common_place> (HXL3_known_places::*find)(const tie&);
};
constexpr look looks[] = {
    {[](const tie& of) { return of.gap && of.has(shape::line) && of.has(shape::plane); },
     &HXL3_known_places::find_through},
    {[](const tie& of) { return of.by->is_dimension(HXL3_ANGLE) || of.by->is_dimension(HXL3_PERPENDICULAR); },
     &HXL3_known_places::find_turned},
    {[](const tie& of) { return of.gap && of.is_all(shape::line); }, &HXL3_known_places::find_beside}};

// A point on a line or circle lies in the plane in which that lies. But a plane that can move needs its
// points: without them it is placed by the lines alone, and all may go far.
bool lies_there_anyway(const HXL3_d_node& d, HXL3_common_planes& planes) {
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

// Such distances follow from nothing else that is certain.
bool keeps_points_apart(const HXL3_d_node* d) {
  return d->is_dimension(HXL3_DISTANCE) && d->joins_points() && d->dof() == 1;
}

// Nor is any point of such a drawing told by others that it lies on the paper.
bool is_drawn_of_points(std::span<HXL3_d_node* const> constraints) {
  const HXL3_g_node* paper = nullptr;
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
                             [&](HXL3_d_node* d) { return keeps_points_apart(d) || lays_on_paper(*d); });
}

}  // namespace

HXL3_implied HXL3_find_implied(const HXL3_linked_bodies& linked, HXL3_common_planes& planes) {
  if (is_drawn_of_points(linked.constraints)) return {};
  HXL3_implied implied, asking;  // some say several things
  std::vector<stated> all;
  std::vector<tie> others;
  for (const HXL3_d_node* d : linked.constraints)
    if (lies_there_anyway(*d, planes)) implied.insert(d);
  HXL3_for_each_certain_tie(linked, [&](const tie& each) {
    if (implied.contains(each.by)) return;
    if (const auto place = find_common_place(each))
      all.push_back({*place, each.by});
    else
      others.push_back(each);
  });
  const auto may_be_told = [](const tie& of) { return !of.gap || of.is_all(shape::line); };
  if (all.size() + others.size() < 3 || (all.empty() && std::ranges::count_if(others, may_be_told) < 2))
    return implied;
  HXL3_known_places known(linked);
  put_in_order(all);
  const auto take_up = [&](const HXL3_common_place& place, const HXL3_d_node& by) {
    const bool is_told = known.tell(place);
    if (!is_told) known.add(place);
    (is_told && asks_for_no_more(by) ? implied : asking).insert(&by);
  };
  for (const auto& [place, by] : all) take_up(place, *by);
  for (const look& next : looks)
    std::erase_if(others, [&](const tie& each) {
      const auto place = next.is_for(each) ? (known.*next.find)(each) : std::nullopt;
      if (place) take_up(*place, *each.by);
      return place.has_value();
    });
  std::ranges::sort(others, std::greater(), [](const tie& each) { return each.by->number; });
  for (const tie& each : others) known.note_asked(each);
  for (const tie& each : others) (known.is_asked_again(each, implied) ? implied : asking).insert(each.by);
  std::erase_if(implied, [&asking](const HXL3_v_node* v) { return asking.contains(v); });
  return implied;
}
