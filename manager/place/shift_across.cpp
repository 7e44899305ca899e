#include "place/shift_across.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "closed_forms/closed_form.h"
#include "foundation/dense_kernels.h"
#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "place/turned_over.h"

namespace {

using numbers = std::vector<double>;  // three for each body

numbers sum(numbers a, double factor, const numbers& b) {
  add_scaled(a, factor, b);
  return a;
}

class shifts_across {
 public:
  shifts_across(const HXL3_linked_bodies& linked, double farthest)
      : linked_(linked), size_(linked.size()), farthest_(farthest), start_(linked) {
    for (HXL3_g_node* body : linked.bodies) {
      number_of_.emplace(body, number_of_.size());
      from_.push_back(body->centroid());
    }
    for (HXL3_d_node* d : linked.constraints) {
      sides_.keep(*d);
      if (!d->is_satisfied()) apart_.push_back(joined_by(*d));
    }
  }

  bool run() {
    if (!std::ranges::all_of(linked_.constraints, [this](HXL3_d_node* d) { return read(*d); }) ||
        heights_.empty())
      return false;
    put_in_order();
    choose(0, numbers(3 * linked_.bodies.size()));
    std::ranges::sort(found_, {}, [](const numbers& shift) { return dot(shift, shift); });
    if (std::ranges::any_of(found_, [this](const numbers& shift) { return leads_there(shift); })) {
      for (HXL3_d_node* d : linked_.constraints) d->remember_met();
      return true;
    }
    start_.put_back();
    sides_.restore();
    return false;
  }

 private:
  // Of something over a plane: how shifts change it, and what it may be, on either side.
  struct height {
    double now;
    std::vector<double> asked;
    numbers slope;
    numbers upright = {};  // to the slopes before it; none where it follows from these
  };

  using pair = std::pair<const HXL3_g_node*, const HXL3_g_node*>;  // of bodies; null for what is fixed
  static pair joined_by(const HXL3_d_node& d) {
    const HXL3_g_node *a = HXL3_free_body_of(*d.g_node_1()), *b = HXL3_free_body_of(*d.g_node_2());
    return std::less<>()(a, b) ? pair(a, b) : pair(b, a);
  }

  // False when shifts can't meet it. What is no height is only looked at in the end.
  bool read(HXL3_d_node& d) {
    if (d.is_purely_angular()) return d.is_satisfied();
    HXL3_g_node *plane = d.g_node_1(), *other = d.g_node_2();
    if (!plane->geometry->is_plane()) std::swap(plane, other);
    const std::optional<double> asked = plane->geometry->is_plane() ? height_asked(d, *other) : std::nullopt;
    if (!asked) return has_others_ = true;
    const HXL3_dir_3d normal = plane->geometry->direction();
    if (other->geometry->is_plane() && !parallel(normal, other->geometry->direction())) return false;
    height& added = heights_.emplace_back(
        height{dot(other->geometry->position() - plane->geometry->position(), normal), {}, no_shift()});
    const auto had_one_place = [](const HXL3_g_node* body) {
      return body->status.current == HXL3_G_WELL_DEFINED;
    };
    const bool has_held =
        std::ranges::count(apart_, joined_by(d)) == 0 ||
        (d.reported.current == HXL3_D_SOLVED && std::ranges::all_of(HXL3_free_bodies_at(d), had_one_place));
    const HXL3_half_space side = d.dimension_data()->half_space(*plane->geometry);
    const double drawn = d.side_ahead_of(*plane);
    for (const double way : {1.0, -1.0})
      if (side ? (way > 0.0) == (side == HXL3_HALF_SPACE_POSITIVE) : !has_held || way == drawn)
        added.asked.push_back(way * *asked);
    add_slope(added, *other, normal);
    add_slope(added, *plane, -normal);
    return true;
  }
  static std::optional<double> height_asked(const HXL3_d_node& d, const HXL3_g_node& other) {
    using enum HXL3_g_node_type;
    constexpr std::uint32_t known =
        HXL3_axial_kinds | HXL3_kind_bit(point) | HXL3_kind_bit(plane) | HXL3_kind_bit(sphere);
    const HXL3_geometry& g = *other.geometry;
    double value = 0.0;
    if (!other.has_type(known) || (d.variable_link && !d.variable_node()->is_told)) return {};
    if (d.is_dimension(HXL3_TANGENT)) return g.radius_or_none();
    if (d.is_dimension(HXL3_COINCIDENT) && !g.has_radius()) return 0.0;
    if (!d.is_dimension(HXL3_DISTANCE) || !d.stated_value(value)) return {};
    const bool is_to_centre = !g.has_radius() || d.dimension_data()->is_to_centre(g);
    return is_to_centre ? value : value + g.radius();
  }
  numbers no_shift() const { return numbers(3 * linked_.bodies.size()); }
  void add_slope(height& of, HXL3_g_node& end, const HXL3_vec_3d& way) const {
    const auto body = number_of_.find(HXL3_free_body_of(end));
    if (body == number_of_.end()) return;
    double* slope = &of.slope[3 * body->second];
    slope[0] += way.x, slope[1] += way.y, slope[2] += way.z;
  }

  // What follows from others comes right behind them, and what has no choice before what has one.
  void put_in_order() {
    const auto follows = [](const height& each) {
      return dot(each.upright, each.upright) < HXL3_only_rounding;
    };
    std::vector<height> ordered;
    for (height& each : heights_) each.upright = each.slope;
    std::ranges::stable_sort(heights_, {}, [](const height& each) { return each.asked.size(); });
    while (!heights_.empty()) {
      auto next = std::ranges::find_if(heights_, follows);
      const bool is_free = next == heights_.end();
      if (is_free) next = heights_.begin();
      height& added = ordered.emplace_back(std::move(*next));
      heights_.erase(next);
      if (!is_free) added.upright.clear();
      for (height& each : heights_)
        if (is_free)
          add_scaled(each.upright, -dot(each.upright, added.upright) / dot(added.upright, added.upright),
                     added.upright);
    }
    heights_ = std::move(ordered);
  }

  // The nearer side first.
  void choose(std::size_t next, const numbers& shift) {
    constexpr std::size_t most = 64;
    const double near = HXL3_hardly_any * size_;
    if (found_.size() == most || choices_left_-- <= 0) return;
    if (next == heights_.size()) {
      if (dot(shift, shift) <= farthest_ * farthest_) found_.push_back(shift);
      return;
    }
    const height& here = heights_[next];
    const double now = here.now + dot(here.slope, shift);
    std::vector<double> ways;
    for (const double asked : here.asked) ways.push_back(asked - now);
    std::ranges::sort(ways, {}, [](double way) { return std::abs(way); });
    for (const double way : ways)
      if (!here.upright.empty())
        choose(next + 1, sum(shift, way / dot(here.slope, here.upright), here.upright));
      else if (std::abs(way) <= near)
        return choose(next + 1, shift);
  }

  bool leads_there(const numbers& shift) {
    start_.put_back();
    for (std::size_t i = 0; i < linked_.bodies.size(); ++i)
      linked_.bodies[i]->geometry->apply_current(
          HXL3_transform_3d::translation_by({shift[3 * i], shift[3 * i + 1], shift[3 * i + 2]}));
    HXL3_let_members_follow(linked_.bodies);
    for (HXL3_d_node* d : linked_.constraints) HXL3_read_sides(*d);
    return (linked_.hold() || (has_others_ && descents_left_-- > 0 && descend() && linked_.hold())) &&
           way_gone() <= farthest_ && !HXL3_have_turned_over_for_value(linked_.constraints);
  }
  double way_gone() const {
    double longest = 0.0;
    for (std::size_t i = 0; i < from_.size(); ++i)
      longest = std::max(longest, distance(linked_.bodies[i]->centroid(), from_[i]));
    return longest;
  }
  bool descend() { return linked_.bodies.size() == 1 ? go_alone() : go_together(); }
  // Without equations, and without a turn.
  bool go_alone() {
    HXL3_g_node& body = *linked_.bodies.front();
    const HXL3_geometry_change before = body.geometry->current_change();
    return HXL3_place_in_closed_form(body, linked_.constraints, true) == HXL3_placed::there &&
           !HXL3_has_turned(body, before);
  }
  bool go_together() {
    HXL3_subdiagram system(size_);
    for (HXL3_g_node* body : linked_.bodies) system.add_unknown(*body);
    const std::vector<HXL3_v_node*> rows(linked_.constraints.begin(), linked_.constraints.end());
    HXL3_build_rows_as_drawn(system, rows);
    if (!system.evaluate()) return false;
    HXL3_normal_equations normal(system);
    std::ranges::transform(system.unknown_kinds(), normal.held().begin(),
                           [](HXL3_unknown_kind kind) { return kind != HXL3_unknown_kind::translation; });
    if (HXL3_descend(system, normal, HXL3_held_briefly) != HXL3_termination::solved) return false;
    system.commit();
    HXL3_let_members_follow(linked_.bodies);
    return true;
  }

  const HXL3_linked_bodies& linked_;
  const double size_, farthest_;
  const HXL3_kept_places start_;
  HXL3_kept_sides sides_;
  std::unordered_map<const HXL3_g_node*, std::size_t> number_of_;
  std::vector<HXL3_vec_3d> from_;  // the middle of each
  std::vector<pair> apart_;        // between which something doesn't hold yet: all others stay on their sides
  std::vector<height> heights_;
  bool has_others_ = false;
  std::vector<numbers> found_;
  int choices_left_ = 200, descents_left_ = 4;
};

bool can_turn(HXL3_g_node* body) { return body->as_set_g_node() || body->geometry->has_direction(); }
bool is_new(const HXL3_d_node* d) { return !d->has_held; }
// What lies in a plane isn't before or behind it.
bool has_side(const HXL3_d_node* d) {
  return !d->is_coincident() &&
         std::ranges::any_of(d->ends(), [](const HXL3_g_node* end) { return end->geometry->is_plane(); });
}

}  // namespace

bool HXL3_shift_across(const HXL3_linked_bodies& linked, double gone) {
  return linked.constraints.size() <= HXL3_few && std::ranges::any_of(linked.constraints, is_new) &&
         std::ranges::any_of(linked.bodies, can_turn) &&
         std::ranges::none_of(linked.bodies, HXL3_has_fixed_member) && shifts_across(linked, gone).run();
}

bool HXL3_shift_across(const HXL3_linked_bodies& linked, std::span<const HXL3_geometry_change> before,
                       bool are_placed) {
  if (are_placed && std::ranges::none_of(linked.constraints, has_side)) return false;
  const HXL3_kept_places reached(linked);
  const double size = linked.size();
  double gone = are_placed ? 0.0 : std::numeric_limits<double>::infinity();
  for (std::size_t i = 0; i < before.size(); ++i) {
    HXL3_g_node& body = *linked.bodies[i];
    const HXL3_transform_3d motion = body.geometry->current_transform() * before[i].motion.inverse();
    gone = std::max(gone, HXL3_way_by(motion, body, size));
    body.geometry->set_change(before[i]);
  }
  HXL3_let_members_follow(linked.bodies);
  if (HXL3_shift_across(linked, gone)) return true;
  reached.put_back();
  return false;
}

bool HXL3_has_turned(HXL3_g_node& body, const HXL3_geometry_change& before) {
  if (!can_turn(&body)) return false;
  const HXL3_rotation &from = before.motion.rotation, &to = body.geometry->current_transform().rotation;
  const auto cosine = [&](int axis) { return dot(from.row[axis], to.row[axis]); };
  return 0.5 * (cosine(0) + cosine(1) + cosine(2) - 1.0) < std::cos(HXL3_noticeable);
}
