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

// By which the application finds its places again: how it looks, and where it comes nearest to the origin.
// Where it is along itself doesn't matter.
struct look {
  std::array<HXL3_vec_3d, 2> seen;

  explicit look(const HXL3_geometry& g)
      : seen{g.has_direction() ? g.direction() : HXL3_vec_3d(), nearest_to({}, g)} {}
  static HXL3_vec_3d nearest_to(const HXL3_vec_3d& point, const HXL3_geometry& g) {
    if (g.is_plane()) return HXL3_pla_3d(g).project(point);
    const bool is_endless = g.has_axis() && g.solving_kind() != kind::circle;
    return is_endless ? HXL3_ray_3d(g).project(point) : g.position();
  }
  bool operator<(const look& other) const {
    for (const int i : {0, 1})
      for (double HXL3_vec_3d::*const axis : {&HXL3_vec_3d::x, &HXL3_vec_3d::y, &HXL3_vec_3d::z})
        if (const double further = other.seen[i].*axis - seen[i].*axis; !HXL3_is_zero_length(further))
          return further > 0.0;
    return false;
  }
};

// Between 0 and 1. Points with five such coordinates fill their space more evenly, the more there are
// (Roberts 2018): the base solves x^6 = x + 1.
double spread_evenly(int number, int coordinate) {
  constexpr double base = 1.1347241384015194;
  const double sum = 0.5 + number * std::pow(base, -1 - coordinate);
  return sum - std::floor(sum);
}

HXL3_dir_3d any_direction(int number) {
  const double height = 2.0 * spread_evenly(number, 0) - 1.0, width = std::sqrt(1.0 - height * height),
               angle = 2.0 * std::numbers::pi * spread_evenly(number, 1);
  return unit(HXL3_vec_3d(width * std::cos(angle), width * std::sin(angle), height));
}

// Whether it keeps the centre on a plane or a ball. All of these together leave two places at most, since
// balls meet in planes.
bool holds_centre(const HXL3_d_node* d) {
  return std::ranges::none_of(d->ends(), [d](const HXL3_g_node* end) {
    const bool is_rim = end->type == kind::circle && d->depends_on(*end) && !d->common_plane();
    return is_rim || end->has_type(HXL3_axial_kinds) || end->n_parameters() > 0;
  });
}

// Axes that aren't parallel can pass each other on either side.
bool joins_passing_axes(const HXL3_d_node* d) {
  return !d->is_angle_like() && !d->implies_parallel() &&
         std::ranges::all_of(d->ends(),
                             [](const HXL3_g_node* end) { return end->has_type(HXL3_axial_kinds); });
}

// It is placed from all around, until every place has been reached often.
class search {
 public:
  search(HXL3_g_node& g, std::span<HXL3_d_node* const> holding)
      : g_(g),
        geometry_(*g.geometry),
        holding_(holding),
        alone_{{&g}, {holding.begin(), holding.end()}},
        before_(alone_),
        from_(geometry_.position()),
        along_(geometry_.direction()),
        here_(geometry_.current_change()) {
    std::ranges::copy_if(holding, std::back_inserter(passed_), joins_passing_axes);
    if (passed_.size() > most_passed) passed_.resize(most_passed);
    found_.emplace(look(geometry_), image{});
  }

  std::vector<HXL3_transform_3d> run() {
    const auto add_if_met = [this] {
      for (HXL3_d_node* d : passed_) d->update_record();
      if (is_met()) add_image();
    };
    const auto is_reached = [](const auto& each) { return each.second.count > 0; };
    if (HXL3_visit_places(g_, holding_, add_if_met) && std::ranges::all_of(found_, is_reached))
      return motions();
    // One that is reached half as often as all others stays unseen in one of 3,000 cases.
    constexpr int often = 16;
    constexpr std::size_t most_in_vain = 10;  // starts for each that leads to a place
    constexpr std::size_t too_many = 64;      // it can move then, though its equations don't tell it here
    const bool are_two = std::ranges::all_of(holding_, holds_centre);
    const auto is_known_well = [](const auto& each) { return each.second.count >= often; };
    for (std::size_t i = 0; i < most_in_vain * often * found_.size(); ++i) {
      start_from(static_cast<int>(i));
      if (find_place()) add_image();
      if (found_.size() == too_many) return {};
      if ((are_two && found_.size() == 2) || std::ranges::all_of(found_, is_known_well)) break;
    }
    return motions();
  }

 private:
  std::vector<HXL3_transform_3d> motions() const {
    std::vector<HXL3_transform_3d> to_each;
    for (const auto& [place, found] : found_) to_each.push_back(found.motion);
    return to_each;
  }

  static constexpr std::size_t most_passed = 4;  // as many as a line has freedoms: others say nothing new

  struct image {
    HXL3_transform_3d motion;
    int count = 0;  // how often it was reached
  };

  void go_to(const HXL3_vec_3d& at, const HXL3_dir_3d& towards) {
    geometry_.set_change(here_);
    geometry_.apply_current(HXL3_transform_3d::align(from_, along_, at, towards));
  }

  // They begin around everything that holds it, on either side of that: it parts the places from each other.
  void start_from(int number) {
    if (only_turns_) return go_to(from_, any_direction(number));
    const int ways = 1 << passed_.size(), start = number / ways, pair = start / 2;
    const HXL3_dir_3d towards = any_direction(pair);
    for (std::size_t i = 0; i < passed_.size(); ++i) {
      const HXL3_geometry& other = *passed_[i]->other_end(&g_)->geometry;
      const HXL3_vec_3d aside = cross(other.direction(), towards);
      go_to(other.position() + (number >> i & 1 ? size_ : -size_) * aside, towards);
      passed_[i]->update_record();
    }
    const HXL3_d_node& near = *holding_[pair % holding_.size()];
    const HXL3_vec_3d about = near.help_point_position(*near.other_end(&g_));
    const HXL3_vec_3d aside(spread_evenly(pair, 2) - 0.5, spread_evenly(pair, 3) - 0.5,
                            spread_evenly(pair, 4) - 0.5);
    go_to(about + (start % 2 == 0 ? 2.0 : -2.0) * size_ * aside, towards);
  }

  bool is_met() const { return std::ranges::all_of(holding_, &HXL3_d_node::is_satisfied); }

  // A closed form passes an axis on the side where it begins, whichever is asked for.
  bool find_place() {
    return (passed_.empty() && HXL3_place_in_closed_form(g_, holding_, false) == HXL3_placed::there) ||
           (HXL3_local_subdiagram(g_, holding_, size_).descend() && is_met());
  }

  // It turns over only where it has to.
  void add_image() {
    const HXL3_vec_3d to = look::nearest_to(from_, geometry_);
    if (const HXL3_dir_3d now = geometry_.direction(); dot(now, along_) < 0.0) {
      const HXL3_geometry_change there = geometry_.current_change();
      geometry_.apply_current(HXL3_transform_3d::align(to, now, to, -now));
      if (!is_met()) geometry_.set_change(there);
    }
    const HXL3_transform_3d motion = HXL3_transform_3d::align(from_, along_, to, geometry_.direction());
    ++found_.emplace(look(geometry_), image{motion}).first->second.count;
  }

  HXL3_g_node& g_;
  HXL3_geometry& geometry_;
  const std::span<HXL3_d_node* const> holding_;
  const HXL3_linked_bodies alone_;
  const HXL3_trial before_;
  const bool only_turns_ = std::ranges::all_of(holding_, &HXL3_d_node::is_angle_like);
  const double size_ = alone_.size();
  const HXL3_vec_3d from_;
  const HXL3_dir_3d along_;
  const HXL3_geometry_change here_;
  std::vector<HXL3_d_node*> passed_;
  std::map<look, image> found_;
};

}  // namespace

std::vector<HXL3_transform_3d> HXL3_find_mirror_images(HXL3_g_node& g,
                                                       std::span<HXL3_d_node* const> holding) {
  return search(g, holding).run();
}
