#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <unordered_map>
#include <vector>

#include "foundation/timer.h"
#include "nodes/d_node.h"
#include "preproc/preproc.h"
#include "preproc/senses/loops_of_places.h"
#include "search/dependencies.h"

// Directions that are perpendicular to a common one lie in a plane, where angles add up: of the three angles
// of a triangle, one says nothing new. An angle doesn't tell which way it turns; the loops that it takes part
// in may tell.

namespace {

using std::numbers::pi;

// The directions across a normal, as places on a circle: two for each parallel class, which are opposite.
class directions_across {
 public:
  explicit directions_across(HXL3_g_node& normal) : normal_(normal) {}

  void add(HXL3_d_node& d) {
    HXL3_g_node &a = *d.given_g_node_1(), &b = *d.given_g_node_2();
    const bool is_angle = d.is_dimension(HXL3_ANGLE);
    double value = 0.5 * pi;
    if (is_angle && !d.stated_value(value)) return;
    const int from = place_of(a), to = place_of(b);
    angle found{&d, 1, HXL3_loops_of_places::known, std::remainder(value, 2.0 * pi)};
    if (const HXL3_g_node* axis = d.angle_axis()) {
      if (!axis->same_geometry_mark(normal_)) found.sign = -1;
    } else {
      const HXL3_dir_3d first = a.geometry->direction(), second = b.geometry->direction();
      if (dot(cross(first, second), normal_.geometry->direction()) < 0.0) found.sign = -1;
      found.choice = loops_.add_choice();
    }
    loops_.link(from, to, found.choice, found.sign * found.value,
                std::acos(std::clamp(dot(a.geometry->direction(), b.geometry->direction()), -1.0, 1.0)));
    if (is_angle) loops_.make_optional();
    links_by_.push_back(found);
  }

  void close(HXL3_node_list& dimensions) {
    loops_.close();
    for (const HXL3_loops_of_places::loop& loop : loops_.loops())
      if (loops_.closes(loop)) retire(loop);
    for (const angle& each : links_by_)
      if (each.by && each.by->is_dimension(HXL3_ANGLE) && !each.by->ends_not_open() &&
          loops_.is_turned(each.choice))
        turn(each, dimensions);
  }

 private:
  struct angle {
    HXL3_d_node* by;  // none between opposite directions
    int sign;         // of turning about the normal, as it is now
    int choice;
    double value;
  };

  int place_of(const HXL3_g_node& node) {
    const auto [place, is_new] = places_.try_emplace(node.geometry->parallel_class(), 0);
    if (is_new) {
      place->second = loops_.add_place();
      loops_.link(place->second, loops_.add_place(), HXL3_loops_of_places::known, pi, 0.0);
      links_by_.push_back({nullptr, 1, HXL3_loops_of_places::known, pi});
    }
    return place->second + (node.geometry->geometry_mark() < 0);
  }

  void retire(const HXL3_loops_of_places::loop& loop) {
    HXL3_d_node* last = links_by_[loop.last].by;
    if (!last || !last->is_dimension(HXL3_ANGLE) || last->ends_not_open()) return;
    for (int link : loop.others)
      if (links_by_[link].by) HXL3_record_implication(*links_by_[link].by, *last);
    last->make_pending();
  }
  // About the normal, an angle tells which way it turns.
  void turn(const angle& found, HXL3_node_list& dimensions) {
    HXL3_new_dimension asked =
        HXL3_int_dim_tv(HXL3_ANGLE, std::fmod(2.0 * pi - found.sign * found.value, 2.0 * pi));
    asked->request.angle_axis = normal_.reference();
    auto& made = *new HXL3_d_node(std::move(asked), *found.by->given_g_node_1(), *found.by->given_g_node_2(),
                                  dimensions);
    made.reset();
    HXL3_record_dependency(made, *found.by);
    found.by->make_pending();
  }

  HXL3_g_node& normal_;
  HXL3_loops_of_places loops_{2.0 * pi};
  std::unordered_map<std::int32_t, int> places_;  // by parallel class
  std::vector<angle> links_by_;
};

// Which classes of directions are perpendicular to each other, and a member of each.
class perpendicular_classes {
 public:
  explicit perpendicular_classes(const HXL3_typed_list<HXL3_d_node>& dimensions) {
    for (const HXL3_d_node& d : dimensions)
      if (d.is_dimension(HXL3_PERPENDICULAR) && !d.is_set_aside())
        for (HXL3_g_node* end : {d.given_g_node_1(), d.given_g_node_2()}) {
          HXL3_g_node* other = end == d.given_g_node_1() ? d.given_g_node_2() : d.given_g_node_1();
          across_[end->geometry->parallel_class()].push_back(other);
        }
  }

  // Null when the ends aren't known to lie in one plane.
  HXL3_g_node* find_normal(const HXL3_d_node& d) {
    if (HXL3_g_node* axis = d.angle_axis()) return d.is_planar_angle() ? axis : nullptr;
    const HXL3_g_node *a = d.given_g_node_1(), *b = d.given_g_node_2();
    if (across_of(*a).size() > across_of(*b).size()) std::swap(a, b);
    for (HXL3_g_node* normal : across_of(*a))
      if (normal->is_perpendicular(*b) && !normal->is_parallel(*b)) return normal;
    return nullptr;
  }

 private:
  const std::vector<HXL3_g_node*>& across_of(const HXL3_g_node& node) {
    return across_[node.geometry->parallel_class()];
  }

  std::unordered_map<std::int32_t, std::vector<HXL3_g_node*>> across_;
};

}  // namespace

void HXL3_preproc::close_angle_loops() {
  const HXL3_timer timer("HXL3_preproc::close_angle_loops");
  perpendicular_classes perpendiculars(node_lists.d_nodes);
  std::map<std::int32_t, directions_across> planes;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    const bool is_angle = d.is_dimension(HXL3_ANGLE) || d.is_dimension(HXL3_PERPENDICULAR);
    if (!is_angle || d.is_set_aside() || d.ends_not_open() || d.variable_link || d.is_between_known())
      continue;
    if (HXL3_g_node* normal = perpendiculars.find_normal(d))
      planes.try_emplace(normal->geometry->parallel_class(), *normal).first->second.add(d);
  }
  for (auto& [normal, plane] : planes) plane.close(node_lists.d_nodes);
}
