#include "closed_forms/short_steps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <initializer_list>
#include <limits>
#include <numbers>
#include <numeric>
#include <utility>
#include <vector>

#include "closed_forms/body_conditions.h"
#include "closed_forms/tracked_contact.h"
#include "foundation/bounding_box.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "numeric/newton_iteration.h"
#include "values/offset_surface.h"
#include "values/ray_3d.h"

namespace {

using kind = HXL3_g_node_type;

// A shift, a turn about the middle, and a growth. Turns count as the way of what is farthest from there.
using step = std::array<double, 7>;

HXL3_rotation find_rotation(const HXL3_body_conditions& conditions, bool may_have_freedom) {
  HXL3_orientation found(conditions.orientation, nullptr);
  found.intersect_cones(may_have_freedom);
  return found.rotation();
}

// Where it turns without going away. An open curve or sweep has its position at one end.
HXL3_vec_3d middle_of(HXL3_g_node& body) {
  const HXL3_geometry& g = *body.geometry;
  if (body.as_set_g_node() || g.n_parameters() != 1) return body.centroid();
  const HXL3_parameter_range& range = g.parameter_limits();
  return range.periodic ? body.centroid() : g.evaluate(0.5 * (range.low + range.high)).point;
}

class short_steps {
 public:
  // So many columns of a step may change.
  enum class may : std::size_t { shift = 3, turn = 6, grow = 7 };

  short_steps(const HXL3_body_conditions& conditions, bool may_have_freedom, bool may_be_far, may freedom)
      : body_(conditions.body),
        asked_{conditions, may_be_far, find_rotation(conditions, may_have_freedom)},
        freedom_(freedom),
        columns_(static_cast<std::size_t>(freedom)),
        is_bent_(conditions.is_single && body_.geometry->n_parameters() == 1),
        start_middle_(middle_of(body_)),
        middle_(start_middle_) {
    const HXL3_transform_3d turned = turned_as_told();
    double longest = 0.0;
    for (const HXL3_incidence& each : conditions.incidences)
      longest = std::max({longest, length(each.own - middle_), length(each.known - middle_)});
    for (HXL3_d_node* d : conditions.contacts) {
      HXL3_tracked_contact& each = followed_.emplace_back(*d, body_, turned);
      if (each.go_on(turned, 0.0, 1.0)) longest = std::max(longest, length(each.place() - middle_));
    }
    // It may be held next to its middle. Then it has a lever as long as itself, or a line as what it meets.
    constexpr double least_share = 0.25;
    const auto is_wide = [](const HXL3_bounding_box& box) {
      return box.is_valid() && HXL3_is_lever({box.largest_extent(), 0.0, 0.0});
    };
    HXL3_bounding_box own;
    body_.geometry->bounding_box(own);
    HXL3_bounding_box met = own;
    if (!is_wide(own))
      for (const HXL3_d_node* d : conditions.contacts) d->other_end(&body_)->geometry->bounding_box(met);
    if (!conditions.contacts.empty() && is_wide(met))
      longest = std::max(longest, least_share * met.largest_extent());
    if (!HXL3_is_lever({longest, 0.0, 0.0}))  // it is held in its middle
      longest = own.is_valid() ? own.largest_extent() : HXL3_current_globals().model_size;
    size_ = longest / std::numbers::pi;
  }

  // Where it is held, to the place near by.
  std::optional<HXL3_placed> place() {
    motion_ = turned_as_told();
    const state start = save();
    const HXL3_newton_end found = go_straight();
    if (found == HXL3_newton_end::blocked && !has_moved_) return HXL3_placed::loose;
    if (found != HXL3_newton_end::converged) {
      restore(start);
      if (!go_downhill() && !look_around(start)) return get_stuck();
      find_step();
      if (!is_held_) return HXL3_placed::loose;
    }
    if (followed_.empty() && !asked_.may_be_far && has_turned_far(start.motion)) look_nearer(start);
    return stay();
  }

  // What may be loose goes no farther than it has to, and rather without a turn: that is worth a longer way.
  // Where no place close by is found, the equations may know a nearer one. Of a curve or sweep they mostly
  // don't, unless this one is far beyond what is missing.
  std::optional<HXL3_placed> move_least() {
    constexpr double close_by_shift = 2.0 * HXL3_close_by;
    may_be_loose_ = true;
    find_step();
    const double off_as_drawn = off_.greatest;
    motion_ = turned_as_told();
    // Only now a surface may tell how far off it is. Else no shift or turn can be told either.
    if (!std::isfinite(find_step())) return {};
    const double missing = std::max(off_as_drawn, off_.greatest);
    const state start = save();
    const bool may_be_far = asked_.may_be_far || is_bent_;
    state nearest = start;
    double least = std::numeric_limits<double>::infinity();
    for (const may freedom : {may::shift, freedom_}) {
      restore(start);
      columns_ = static_cast<std::size_t>(freedom);
      if (freedom == may::shift)
        for (HXL3_tracked_contact& each : followed_) each.find_parallel_tangents(motion_);
      bool is_there = go_straight() == HXL3_newton_end::converged;
      if (!is_there) {
        restore(start);
        is_there = go_downhill();
      }
      const double most = (freedom == may::shift ? close_by_shift : HXL3_close_by) * missing;
      if (is_there && way() <= most && !has_turned_far(start.motion)) return stay();
      if (may_be_far && is_there && way() < HXL3_clearly_less * least) nearest = save(), least = way();
    }
    if (std::isfinite(least))
      restore(nearest);
    else if (touches_ || !look_around(start))
      return get_stuck();
    if (!asked_.may_be_far && way() > HXL3_astray * missing) return get_stuck();
    return stay();
  }

 private:
  static constexpr double quarter = 0.5 * std::numbers::pi;

  // What only just touches, or nearly does, is led there more exactly by equations.
  std::optional<HXL3_placed> get_stuck() const {
    return touches_ ? std::nullopt : std::optional(HXL3_placed::stuck);
  }
  static double nothing() { return 1e-3 * HXL3_linear_resolution(); }
  bool is_met() const {
    return off_.greatest <= HXL3_linear_resolution() && off_.leaning <= HXL3_angular_resolution();
  }

  HXL3_transform_3d turned_as_told() const {
    HXL3_transform_3d motion{asked_.rotation, {}};
    motion.place_point(start_middle_, start_middle_);
    return motion;
  }

  HXL3_newton_end go_straight() {
    const auto judge = [&](double way, bool is_shorter) {
      if (!is_held_) return HXL3_newton_end::blocked;
      if (!std::isfinite(way)) return HXL3_newton_end::diverged;
      if (way <= nothing() || !is_shorter)
        return is_met() ? HXL3_newton_end::converged : HXL3_newton_end::diverged;
      return HXL3_newton_end::running;
    };
    return HXL3_iterate_newton([this] { return find_step(); }, judge, [this] { return take_step(), true; });
  }

  // Where that leads astray, steps are damped until each leads down (Levenberg 1944). False also where it
  // comes to a place slowly, since what holds it there says nearly the same: that place has only half of its
  // digits, and is only for who has no other.
  bool go_downhill() {
    const bool is_there = go_down();
    damping_ = 0.0;
    return is_there;
  }
  bool go_down() {
    constexpr int most = 60, patience = 8;  // in which what is off has to become half as much
    constexpr double most_damping = 1e6;
    constexpr double hardly_faster = 0.01;  // than to half of the way with each step
    constexpr double least_gain = 0.01;     // of what is off; else it is stuck
    damping_ = HXL3_slight;
    double growth = 2.0, left = 0.0, last_checked = std::numeric_limits<double>::infinity();
    if (!std::isfinite(find_step())) return false;
    const double first = off_.greatest;
    for (int i = 0; i < most && damping_ < most_damping && off_.greatest > nothing(); ++i) {
      if (i % patience == 0 && off_.squares > HXL3_clearly_less * std::exchange(last_checked, off_.squares))
        break;
      if (!is_met() && expected_gain() < least_gain * off_.squares) break;
      const state here = save();
      const equations before = off_;
      take_step();
      if (ask_for_all() && off_.squares < before.squares) {
        left = off_.squares / before.squares;
        damping_ *= std::max(HXL3_slight, left);
        growth = 2.0;
      } else {
        restore(here);
        off_ = before;
        damping_ *= growth;
        growth *= 2.0;
      }
      // Each time that it is asked for, a place on a curve or surface is found more exactly.
      if (!followed_.empty() && !ask_for_all()) return false;
      solve();
    }
    const bool is_there = is_met() && (asked_.may_be_far || left < hardly_faster);
    const double hardly_off =
        std::max(HXL3_hardly_room * size_, body_.as_set_g_node() ? 0.0 : HXL3_slight * first);
    touches_ |= !is_there && off_.greatest <= hardly_off;
    return is_there;
  }

  // Then it may have come to the farther one of two places.
  bool has_turned_far(const HXL3_transform_3d& start) const {
    const HXL3_rotation turn = motion_.rotation * HXL3_rotation_inverse(start.rotation);
    return HXL3_rotation_axis_angle(turn).cosine < HXL3_clearly_less;
  }
  // Since it was drawn. A turn counts as the way on a circle as large as what holds it.
  double way() const {
    const HXL3_axis_angle turn = HXL3_rotation_axis_angle(motion_.rotation);
    return length(middle_ - start_middle_) + size_ * std::atan2(turn.sine, turn.cosine);
  }

  // All that is asked, by how much it is off and where that changes.
  struct equations {
    std::array<step, 7> square{};  // its lower half
    step pull{};
    double squares = 0.0, greatest = 0.0;
    double leaning = 0.0;  // the greatest of the directions, as an angle
  };
  struct state {
    HXL3_transform_3d motion;
    HXL3_vec_3d middle;
    double growth;
    std::vector<HXL3_tracked_contact::parameters> followed;
  };
  state save() const {
    state now{motion_, middle_, growth_, {}};
    for (const HXL3_tracked_contact& each : followed_) now.followed.push_back(each.save());
    return now;
  }
  void restore(const state& before) {
    motion_ = before.motion, middle_ = before.middle, growth_ = before.growth;
    for (std::size_t i = 0; i < followed_.size(); ++i) followed_[i].restore(before.followed[i]);
  }

  // Who turns so far may pass a nearer place. From other turns the way leads there.
  void look_nearer(const state& start) {
    state nearest = save();
    double least = way();
    const HXL3_dir_3d axis = HXL3_rotation_axis_angle(nearest.motion.rotation).axis;
    look_from_turns(start, axis, {quarter, -quarter}, nearest, least);
    restore(nearest);
  }
  // A curve or sweep may find a place from other turns, though not from here. Others come from all around.
  bool look_around(const state& start) {
    if (!is_bent_) return false;
    state nearest = start;
    double least = std::numeric_limits<double>::infinity();
    restore(start);
    look_from_turns(start, own_direction(), {quarter, -quarter, 2.0 * quarter}, nearest, least);
    restore(nearest);
    return std::isfinite(least);
  }
  void look_from_turns(const state& start, const HXL3_dir_3d& axis, std::initializer_list<double> angles,
                       state& nearest, double& least) {
    constexpr double nearer = 1.0 - HXL3_slight;
    HXL3_dir_3d e1, e2;
    complete_frame(axis, e1, e2);
    for (const HXL3_dir_3d& about : {axis, e1, e2})
      for (const double angle : angles) {
        restore(start);
        turn_by(angle, about);
        if (go_straight() != HXL3_newton_end::converged && !go_downhill()) continue;
        if (const double now = way(); now < nearer * least) nearest = save(), least = now;
      }
  }

  std::optional<HXL3_placed> stay() {
    if (growth_ != 0.0) {
      const double radius = body_.geometry->radius() + growth_;
      if (radius <= HXL3_linear_resolution()) return {};
      body_.geometry->move_radius_to(radius);
    }
    slide_back();
    if (!motion_.is_identity(HXL3_strict)) body_.geometry->apply_current(motion_);
    for (const HXL3_tracked_contact& each : followed_) each.keep();
    return HXL3_placed::there;
  }

  // Moving the place along `way` adds as much to what is off.
  void ask(double off, const HXL3_vec_3d& way, const HXL3_vec_3d& place, double by_growth = 0.0) {
    add(off, way, cross(place - middle_, way) / size_, by_growth);
  }
  void ask_to_turn(double off, const HXL3_dir_3d& direction, const HXL3_vec_3d& towards) {
    add(size_ * off, {}, cross(direction, towards));
    off_.leaning = std::max(off_.leaning, std::abs(off));
  }
  void add(double off, const HXL3_vec_3d& shift, const HXL3_vec_3d& turn, double by_growth = 0.0) {
    const step slope{shift.x, shift.y, shift.z, turn.x, turn.y, turn.z, by_growth};
    for (std::size_t i = 0; i < columns_; ++i) {
      off_.pull[i] -= off * slope[i];
      for (std::size_t k = 0; k <= i; ++k) off_.square[i][k] += slope[i] * slope[k];
    }
    off_.greatest = std::max(off_.greatest, std::abs(off));
    off_.squares += off * off;
  }

  void ask_for(const HXL3_incidence& each) {
    const bool is_on_body = each.is_locus_on_body;
    const auto now = [&](const HXL3_dir_3d& direction, bool does_turn) {
      return does_turn ? motion_.apply_to_direction(direction) : direction;
    };
    const HXL3_vec_3d own = motion_.apply_to_point(each.own);
    const HXL3_vec_3d &locus = is_on_body ? own : each.known, &other = is_on_body ? each.known : own;
    const double side = is_on_body ? -1.0 : 1.0;
    const HXL3_dir_3d along = now(each.direction, is_on_body);
    const HXL3_vec_3d between = other - locus;
    const auto [distance, growth] = each.with_larger_radius(growth_);
    HXL3_dir_3d other_direction;
    if (each.other_direction) other_direction = now(*each.other_direction, !is_on_body);
    if (each.locus == kind::plane) {
      const HXL3_dir_3d outward = unit(along - dot(along, other_direction) * other_direction);
      const HXL3_vec_3d to_rim = (each.rim + growth_ * each.rim_growth) * outward;
      return ask(dot(between + to_rim, along) - distance, side * along, other + to_rim,
                 each.rim_growth * dot(outward, along) - growth);
    }
    HXL3_vec_3d nearest, on_locus;
    if (each.other_direction &&
        HXL3_ray_3d(other, other_direction).closest_points(nearest, on_locus, HXL3_ray_3d(locus, along))) {
      const HXL3_dir_3d normal = unit(cross(along, other_direction));
      const HXL3_dir_3d away = oriented(dot(between, normal) < 0.0, normal);
      return ask(dot(between, away) - distance, side * away, nearest, -growth);
    }
    const bool is_line = each.locus == kind::line;
    if (HXL3_is_zero_length(distance)) {
      HXL3_dir_3d e1, e2;
      complete_frame(along, e1, e2);
      for (const HXL3_dir_3d& axis : {e1, e2}) ask(dot(between, axis), side * axis, other);
      if (!is_line) ask(dot(between, along), side * along, other);
      return;
    }
    const HXL3_separation apart =
        is_line ? HXL3_separation_from(HXL3_ray_3d(locus, along), other) : HXL3_separation_from(locus, other);
    ask(apart.distance - distance, side * apart.away, other, -growth);
  }

  // False where one doesn't say anything.
  bool ask_for_all() {
    off_ = {};
    for (const HXL3_incidence& each : asked_.conditions.incidences) ask_for(each);
    for (HXL3_tracked_contact& each : followed_) {
      if (!each.go_on(motion_, growth_, size_)) return false;
      for (const HXL3_tracked_contact::equation& told : each.equations())
        add(told.off, told.way, (cross(each.place() - middle_, told.way) + told.turn) / size_, told.growth);
    }
    for (const HXL3_direction_pair& each : asked_.conditions.orientation.pairs()) {
      const HXL3_dir_3d now = motion_.apply_to_direction(each.from);
      HXL3_dir_3d e1, e2;
      complete_frame(each.to, e1, e2);
      for (const HXL3_dir_3d& across : {e1, e2}) ask_to_turn(dot(now, across), now, across);
    }
    for (const auto& [cone, from, solution] : asked_.conditions.orientation.cones()) {
      const double scale = 1.0 / length(cone.axis);
      const HXL3_dir_3d now = motion_.apply_to_direction(from);
      ask_to_turn(scale * (dot(now, cone.axis) - cone.projection), now, scale * cone.axis);
    }
    if (!body_.as_set_g_node()) hold_along_itself();
    return true;
  }

  // A single geometry looks the same however it turns about its direction, and lines and planes wherever they
  // slide along themselves. A ball needn't turn at all, and curves and surfaces turn like a set.
  void hold_along_itself() {
    const HXL3_geometry& g = *body_.geometry;
    HXL3_dir_3d own, e1, e2;
    if (g.has_direction()) own = own_direction();
    complete_frame(own, e1, e2);
    const int turns = g.n_dof() - g.n_position_dof();
    if (turns < 3) add(0.0, {}, own);
    if (turns == 0)
      for (const HXL3_dir_3d& across : {e1, e2}) add(0.0, {}, across);
    if (g.is_plane())
      for (const HXL3_dir_3d& along : {e1, e2}) add(0.0, along, {});
    else if (g.n_position_dof() < 3)
      add(0.0, own, {});
  }
  HXL3_dir_3d own_direction() const { return motion_.apply_to_direction(body_.geometry->direction()); }

  // What is held has to turn in any case. Else a turn counts as the way of what is farthest from the middle.
  double reluctance(std::size_t column) const {
    constexpr double to_turn = std::numbers::pi * std::numbers::pi;  // see size_
    return column == 6 ? HXL3_reluctance[2] : column >= 3 && may_be_loose_ ? to_turn : 1.0;
  }

  // Answers its length.
  double find_step() {
    is_held_ = true;  // also where nothing can be asked
    return ask_for_all() ? solve() : std::numeric_limits<double>::infinity();
  }
  // By Cholesky's method.
  double solve() {
    is_held_ = true;
    std::array<step, 7> square = off_.square;
    step_ = off_.pull;
    const bool is_damped = damping_ > 0.0 || may_be_loose_;
    for (std::size_t i = 0; i < columns_; ++i) {
      if (is_damped) square[i][i] += (damping_ + HXL3_damping) * reluctance(i);
      const double whole = square[i][i];
      for (std::size_t k = 0; k <= i; ++k) {
        double& left = square[i][k];
        for (std::size_t j = 0; j < k; ++j) left -= square[i][j] * square[k][j];
        if (k < i) left /= square[k][k];
      }
      is_held_ &= is_damped || square[i][i] > std::max(HXL3_hardly_any * whole, HXL3_hardly_felt);
      if (!is_held_) return 0.0;
      square[i][i] = std::sqrt(square[i][i]);
      for (std::size_t j = 0; j < i; ++j) step_[i] -= square[i][j] * step_[j];
      step_[i] /= square[i][i];
    }
    double squares = 0.0;
    for (std::size_t i = columns_; i-- > 0;) {
      for (std::size_t j = i + 1; j < columns_; ++j) step_[i] -= square[j][i] * step_[j];
      step_[i] /= square[i][i];
      squares += step_[i] * step_[i];
    }
    return std::sqrt(squares);
  }

  // From the squares of what is off, by the step.
  double expected_gain() const {
    return std::inner_product(step_.begin(), step_.begin() + columns_, off_.pull.begin(), 0.0);
  }

  void turn_by(double angle, const HXL3_dir_3d& axis) {
    motion_ = HXL3_transform_3d::rotation_about(middle_, axis, -std::sin(angle), std::cos(angle)) * motion_;
  }

  void take_step() {
    HXL3_dir_3d axis;
    const double angle = normalise(HXL3_vec_3d(step_[3], step_[4], step_[5]), axis) / size_;
    turn_by(angle, axis);
    const HXL3_vec_3d shift(step_[0], step_[1], step_[2]);
    motion_.translation += shift;
    middle_ += shift;
    has_moved_ = true;
    growth_ += step_[6];
  }

  void slide_back() { motion_.translation -= body_.idle_part(middle_ - start_middle_, own_direction()); }

  HXL3_g_node& body_;
  const struct {
    const HXL3_body_conditions& conditions;
    bool may_be_far;
    HXL3_rotation rotation;  // as far as directions alone determine it
  } asked_;
  std::deque<HXL3_tracked_contact> followed_;
  const may freedom_;
  std::size_t columns_;
  bool may_be_loose_ = false;
  double size_;
  const bool is_bent_;  // a curve or sweep
  const HXL3_vec_3d start_middle_;
  HXL3_vec_3d middle_;
  HXL3_transform_3d motion_;
  double growth_ = 0.0;
  equations off_;
  step step_;
  double damping_ = 0.0;
  bool is_held_ = true, has_moved_ = false, touches_ = false;
};

}  // namespace

std::optional<HXL3_placed> HXL3_iterate_motion(const HXL3_body_conditions& conditions, bool has_free_radius,
                                               bool may_have_freedom, bool may_be_far) {
  short_steps steps(conditions, may_have_freedom, may_be_far,
                    has_free_radius ? short_steps::may::grow : short_steps::may::turn);
  return may_have_freedom ? steps.move_least() : steps.place();
}
