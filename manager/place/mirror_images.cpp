#include "place/mirror_images.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>

#include "closed_forms/closed_form.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "place/local_subdiagram.h"

namespace {

using kind = HXL3_g_node_type;

// What distinguishes solutions for the application: the direction, and the point that is nearest to the
// origin. A translation of a line or plane along itself doesn't count.
struct solution_key {
  std::array<HXL3_vec_3d, 2> seen;

  explicit solution_key(const HXL3_geometry& g)
      : seen{g.has_direction() ? g.direction() : HXL3_vec_3d(), nearest_to({}, g)} {}
  static HXL3_vec_3d nearest_to(const HXL3_vec_3d& point, const HXL3_geometry& g) {
    if (g.is_plane()) return HXL3_pla_3d(g).project(point);
    const bool is_endless = g.has_axis() && g.solving_kind() != kind::circle;
    return is_endless ? HXL3_ray_3d(g).project(point) : g.position();
  }
  bool operator<(const solution_key& other) const {
    for (const int i : {0, 1})
      for (double HXL3_vec_3d::*const axis : {&HXL3_vec_3d::x, &HXL3_vec_3d::y, &HXL3_vec_3d::z})
        if (const double further = other.seen[i].*axis - seen[i].*axis; !HXL3_is_zero_length(further))
          return further > 0.0;
    return false;
  }
};

// A low-discrepancy sequence in five dimensions, between 0 and 1 (Roberts 2018). The base solves x^6 = x + 1.
double quasi_random(int number, int coordinate) {
  constexpr double base = 1.1347241384015194;
  const double sum = 0.5 + number * std::pow(base, -1 - coordinate);
  return sum - std::floor(sum);
}

HXL3_dir_3d quasi_random_direction(int number) {
  const double height = 2.0 * quasi_random(number, 0) - 1.0, width = std::sqrt(1.0 - height * height),
               angle = 2.0 * std::numbers::pi * quasi_random(number, 1);
  return unit(HXL3_vec_3d(width * std::cos(angle), width * std::sin(angle), height));
}

// Skew axes can pass each other on either side.
bool joins_skew_axes(const HXL3_d_node* d) {
  return !d->is_angle_like() && !d->implies_parallel() &&
         std::ranges::all_of(d->ends(),
                             [](const HXL3_g_node* end) { return end->has_type(HXL3_axial_kinds); });
}

// By closed forms, if these have all branches. Else by descents from starts on all sides, until each solution
// has been reached often.
class multistart_search {
 public:
  multistart_search(HXL3_g_node& g, std::span<HXL3_d_node* const> holding)
      : g_(g),
        geometry_(*g.geometry),
        holding_(holding),
        alone_{{&g}, {holding.begin(), holding.end()}},
        before_(alone_),
        from_(geometry_.position()),
        along_(geometry_.direction()),
        here_(geometry_.current_change()) {
    std::ranges::copy_if(holding, std::back_inserter(skew_axes_), joins_skew_axes);
    if (skew_axes_.size() > most_skew_axes) skew_axes_.resize(most_skew_axes);
    found_.emplace(solution_key(geometry_), image{});
  }

  std::vector<HXL3_transform_3d> run() {
    const auto add_if_solved = [this] {
      for (HXL3_d_node* d : skew_axes_) d->update_record();
      if (is_solved()) add_image();
    };
    const auto is_reached = [](const auto& each) { return each.second.count > 0; };
    if (HXL3_visit_places(g_, holding_, add_if_solved) && std::ranges::all_of(found_, is_reached))
      return motions();
    // Then a solution that is reached half as often as all others is missed in one of 3,000 cases.
    constexpr int enough = 16;
    constexpr std::size_t most_starts = 10;  // for each one that leads to a solution
    constexpr std::size_t too_many = 64;     // solutions: the geometry must be loose
    const auto is_reached_enough = [](const auto& each) { return each.second.count >= enough; };
    for (std::size_t i = 0; i < most_starts * enough * found_.size(); ++i) {
      start_from(static_cast<int>(i));
      if (HXL3_local_subdiagram(g_, holding_, size_).descend() && is_solved()) add_image();
      if (found_.size() == too_many) return {};
      if (std::ranges::all_of(found_, is_reached_enough)) break;
    }
    return motions();
  }

 private:
  std::vector<HXL3_transform_3d> motions() const {
    std::vector<HXL3_transform_3d> to_each;
    for (const auto& [place, found] : found_) to_each.push_back(found.motion);
    return to_each;
  }

  static constexpr std::size_t most_skew_axes = 4;  // a line has four degrees of freedom

  struct image {
    HXL3_transform_3d motion;
    int count = 0;  // of starts that have led there
  };

  void go_to(const HXL3_vec_3d& at, const HXL3_dir_3d& towards) {
    geometry_.set_change(here_);
    geometry_.apply_current(HXL3_transform_3d::align(from_, along_, at, towards));
  }

  // On all sides of the known geometry, which lies between the solutions.
  void start_from(int number) {
    if (only_angles_) return go_to(from_, quasi_random_direction(number));
    const int side_count = 1 << skew_axes_.size(), start = number / side_count, pair = start / 2;
    const HXL3_dir_3d towards = quasi_random_direction(pair);
    for (std::size_t i = 0; i < skew_axes_.size(); ++i) {
      const HXL3_geometry& other = *skew_axes_[i]->other_end(&g_)->geometry;
      const HXL3_vec_3d aside = cross(other.direction(), towards);
      go_to(other.position() + (number >> i & 1 ? size_ : -size_) * aside, towards);
      skew_axes_[i]->update_record();
    }
    const HXL3_d_node& near = *holding_[pair % holding_.size()];
    const HXL3_vec_3d about = near.help_point_position(*near.other_end(&g_));
    const HXL3_vec_3d aside(quasi_random(pair, 2) - 0.5, quasi_random(pair, 3) - 0.5,
                            quasi_random(pair, 4) - 0.5);
    go_to(about + (start % 2 == 0 ? 2.0 : -2.0) * size_ * aside, towards);
  }

  bool is_solved() const { return std::ranges::all_of(holding_, &HXL3_d_node::is_satisfied); }

  // With the direction as drawn, if the constraints are satisfied with it as well.
  void add_image() {
    const HXL3_vec_3d to = solution_key::nearest_to(from_, geometry_);
    if (const HXL3_dir_3d now = geometry_.direction(); dot(now, along_) < 0.0) {
      const HXL3_geometry_change there = geometry_.current_change();
      geometry_.apply_current(HXL3_transform_3d::align(to, now, to, -now));
      if (!is_solved()) geometry_.set_change(there);
    }
    const HXL3_transform_3d motion = HXL3_transform_3d::align(from_, along_, to, geometry_.direction());
    ++found_.emplace(solution_key(geometry_), image{motion}).first->second.count;
  }

  HXL3_g_node& g_;
  HXL3_geometry& geometry_;
  const std::span<HXL3_d_node* const> holding_;
  const HXL3_linked_bodies alone_;
  const HXL3_trial before_;
  const bool only_angles_ = std::ranges::all_of(holding_, &HXL3_d_node::is_angle_like);
  const double size_ = alone_.size();
  const HXL3_vec_3d from_;
  const HXL3_dir_3d along_;
  const HXL3_geometry_change here_;
  std::vector<HXL3_d_node*> skew_axes_;
  std::map<solution_key, image> found_;
};

}  // namespace

std::vector<HXL3_transform_3d> HXL3_find_mirror_images(HXL3_g_node& g,
                                                       std::span<HXL3_d_node* const> holding) {
  return multistart_search(g, holding).run();
}
