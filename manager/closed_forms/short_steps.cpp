#include "closed_forms/short_steps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <limits>
#include <vector>

#include "closed_forms/followed_place.h"
#include "nodes/g_node.h"
#include "numeric/approach.h"
#include "values/offset_surface.h"
#include "values/ray_3d.h"

namespace {

using kind = HXL3_g_node_type;

// A shift, a turn about the middle, and a growth. Turns count as the way of what is farthest from there.
using step = std::array<double, 7>;

class short_steps {
 public:
  // So many columns of a step may change.
  enum class may : std::size_t { shift = 3, turn = 6, grow = 7 };

  short_steps(HXL3_g_node& body, std::span<const HXL3_meeting> places, std::span<const HXL3_turn> turns,
              std::span<const HXL3_told_turns::lean> leans, std::span<HXL3_d_node* const> followed,
              may freedom)
      : body_(body),
        places_(places),
        turns_(turns),
        leans_(leans),
        columns_(static_cast<std::size_t>(freedom)),
        middle_(body.centroid()) {
    double longest = 0.0;
    for (const HXL3_meeting& each : places)
      longest = std::max({longest, length(each.from - middle_), length(each.to - middle_)});
    for (HXL3_d_node* d : followed) {
      HXL3_followed_place& each = followed_.emplace_back(*d, body_);
      if (each.go_on(motion_, 0.0, 1.0)) longest = std::max(longest, length(each.place() - middle_));
    }
    size_ = HXL3_is_lever({longest, 0.0, 0.0}) ? longest : HXL3_current_globals().model_size;
  }

  std::optional<HXL3_placed> place() {
    switch (go_there()) {
      case HXL3_approached::there: break;
      case HXL3_approached::blocked:
        // On the way there, what holds it may seem to say the same.
        if (motion_.is_identity(HXL3_strict) || error_ <= HXL3_linear_resolution()) return HXL3_placed::loose;
        return {};
      default: return {};
    }
    if (growth_ != 0.0) {
      const double radius = body_.geometry->radius() + growth_;
      if (radius <= HXL3_linear_resolution()) return {};
      body_.geometry->move_radius_to(radius);
    }
    return stay();
  }

  // Where little is missing, a turn may lead there sooner.
  std::optional<HXL3_placed> shift(const HXL3_transform_3d& turned) {
    motion_ = turned;
    const HXL3_vec_3d start = middle_ = turned.apply_to_point(middle_);
    find_step();
    const double longest = HXL3_close_by * error_;
    if (go_to(0.0) != HXL3_approached::there || length(middle_ - start) > longest) return {};
    return stay();
  }

 private:
  // What is asked for changes from what holds at the start to what shall hold: at once or, where that leads
  // astray, bit by bit.
  HXL3_approached go_there() {
    constexpr double least_part = 0.01;
    double done = 0.0, part = 1.0;
    state reached = save();
    for (;;) {
      const double next = std::min(1.0, done + part);
      const HXL3_approached found = go_to(1.0 - next);
      if (found == HXL3_approached::there) {
        // Who turns far on such a way may have come to the farther one of two places.
        const bool has_turned = HXL3_rotation_axis_angle(motion_.rotation).cosine < HXL3_clearly_less;
        if (next == 1.0) return done > 0.0 && has_turned ? HXL3_approached::astray : found;
        reached = save();
        done = next, part *= 2.0;
      } else {
        if (found == HXL3_approached::blocked || (part *= 0.25) < least_part) return found;
        restore(reached);
      }
    }
  }

  // To where that share of what was off at the start is left.
  HXL3_approached go_to(double share) {
    constexpr double almost = 1e-2;  // on the way
    double first = 0.0;
    share_ = share;
    const auto judge = [&](double way, bool is_shorter) {
      if (!is_held_) return HXL3_approached::blocked;
      if (first == 0.0) first = way;
      const bool is_met = error_ <= HXL3_linear_resolution();
      const bool is_there = share > 0.0 ? way <= almost * first
                                        : is_met && (!is_shorter || way <= 1e-3 * HXL3_linear_resolution());
      return is_there ? HXL3_approached::there : HXL3_approached::not_yet;
    };
    return HXL3_approach([this] { return find_step(); }, judge, [this] { return take_step(), true; });
  }

  struct state {
    HXL3_transform_3d motion;
    HXL3_vec_3d middle;
    double growth;
    std::vector<HXL3_followed_place::parameters> followed;
  };
  state save() const {
    state now{motion_, middle_, growth_, {}};
    for (const HXL3_followed_place& each : followed_) now.followed.push_back(each.save());
    return now;
  }
  void restore(const state& before) {
    motion_ = before.motion, middle_ = before.middle, growth_ = before.growth;
    for (std::size_t i = 0; i < followed_.size(); ++i) followed_[i].restore(before.followed[i]);
  }

  HXL3_placed stay() {
    for (const HXL3_followed_place& each : followed_) each.keep();
    slide_back();
    if (!motion_.is_identity(HXL3_strict)) body_.geometry->apply_current(motion_);
    return HXL3_placed::there;
  }

  // Moving the place along `way` adds as much to what is off.
  void ask(double off, const HXL3_vec_3d& way, const HXL3_vec_3d& place, double by_growth = 0.0) {
    add(off, way, cross(place - middle_, way) / size_, by_growth);
  }
  void ask_to_turn(double off, const HXL3_dir_3d& direction, const HXL3_vec_3d& towards) {
    add(size_ * off, {}, cross(direction, towards));
  }
  void add(double off, const HXL3_vec_3d& shift, const HXL3_vec_3d& turn, double by_growth = 0.0) {
    if (count_ == off_at_start_.size()) off_at_start_.push_back(off);
    off -= share_ * off_at_start_[count_++];
    const step slope{shift.x, shift.y, shift.z, turn.x, turn.y, turn.z, by_growth};
    for (std::size_t i = 0; i < columns_; ++i) {
      pull_[i] -= off * slope[i];
      for (std::size_t k = 0; k <= i; ++k) square_[i][k] += slope[i] * slope[k];
    }
    error_ = std::max(error_, std::abs(off));
  }

  void ask_for(const HXL3_meeting& each) {
    const HXL3_vec_3d own = motion_.apply_to_point(each.from);
    const HXL3_vec_3d &wider = each.turns ? own : each.to, &other = each.turns ? each.to : own;
    const double side = each.turns ? -1.0 : 1.0;
    const HXL3_dir_3d along =
        each.turns ? motion_.apply_to_direction(each.place.direction) : each.place.direction;
    const HXL3_vec_3d between = other - wider;
    const double distance = each.distance + growth_ * each.growth;
    HXL3_dir_3d leaning;
    if (each.leaning) leaning = each.turns ? *each.leaning : motion_.apply_to_direction(*each.leaning);
    if (each.place.on == kind::plane) {
      const HXL3_dir_3d outward = unit(along - dot(along, leaning) * leaning);
      const HXL3_vec_3d to_rim = (each.rim + growth_ * each.rim_growth) * outward;
      return ask(dot(between + to_rim, along) - distance, side * along, other + to_rim,
                 each.rim_growth * dot(outward, along) - each.growth);
    }
    HXL3_vec_3d nearest, on_wider;
    if (each.leaning &&
        HXL3_ray_3d(other, leaning).closest_points(nearest, on_wider, HXL3_ray_3d(wider, along))) {
      const HXL3_dir_3d normal = unit(cross(along, leaning));
      const HXL3_dir_3d away = oriented(dot(between, normal) < 0.0, normal);
      return ask(dot(between, away) - distance, side * away, nearest, -each.growth);
    }
    const bool is_line = each.place.on == kind::line;
    if (HXL3_is_zero_length(distance)) {
      HXL3_dir_3d e1, e2;
      complete_frame(along, e1, e2);
      for (const HXL3_dir_3d& axis : {e1, e2}) ask(dot(between, axis), side * axis, other);
      if (!is_line) ask(dot(between, along), side * along, other);
      return;
    }
    const HXL3_separation apart =
        is_line ? HXL3_separation_from(HXL3_ray_3d(wider, along), other) : HXL3_separation_from(wider, other);
    ask(apart.distance - distance, side * apart.away, other, -each.growth);
  }

  // False where one doesn't say anything.
  bool ask_for_all() {
    square_ = {}, pull_ = {}, error_ = 0.0, count_ = 0;
    for (const HXL3_meeting& each : places_) ask_for(each);
    for (HXL3_followed_place& each : followed_) {
      if (!each.go_on(motion_, growth_, size_)) return false;
      for (const HXL3_followed_place::equation& told : each.equations())
        add(told.off, told.way, (cross(each.place() - middle_, told.way) + told.turn) / size_, told.growth);
    }
    for (const HXL3_turn& each : turns_) {
      const HXL3_dir_3d now = motion_.apply_to_direction(each.from);
      HXL3_dir_3d e1, e2;
      complete_frame(each.to, e1, e2);
      for (const HXL3_dir_3d& across : {e1, e2}) ask_to_turn(dot(now, across), now, across);
    }
    for (const HXL3_told_turns::lean& each : leans_) {
      const double scale = 1.0 / length(each.along);
      const HXL3_dir_3d now = motion_.apply_to_direction(each.from);
      ask_to_turn(scale * (dot(now, each.along) - each.reach), now, scale * each.along);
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

  // By Cholesky's method; answers its length.
  double find_step() {
    is_held_ = true;
    if (!ask_for_all()) return std::numeric_limits<double>::infinity();
    step_ = pull_;
    const bool may_be_loose = columns_ == static_cast<std::size_t>(may::shift);
    for (std::size_t i = 0; i < columns_; ++i) {
      if (may_be_loose) square_[i][i] += HXL3_damping;
      const double whole = square_[i][i];
      for (std::size_t k = 0; k <= i; ++k) {
        double& left = square_[i][k];
        for (std::size_t j = 0; j < k; ++j) left -= square_[i][j] * square_[k][j];
        if (k < i) left /= square_[k][k];
      }
      is_held_ &= may_be_loose || square_[i][i] > std::max(HXL3_hardly_any * whole, HXL3_hardly_felt);
      if (!is_held_) return 0.0;
      square_[i][i] = std::sqrt(square_[i][i]);
      for (std::size_t j = 0; j < i; ++j) step_[i] -= square_[i][j] * step_[j];
      step_[i] /= square_[i][i];
    }
    double squares = 0.0;
    for (std::size_t i = columns_; i-- > 0;) {
      for (std::size_t j = i + 1; j < columns_; ++j) step_[i] -= square_[j][i] * step_[j];
      step_[i] /= square_[i][i];
      squares += step_[i] * step_[i];
    }
    return std::sqrt(squares);
  }

  void take_step() {
    HXL3_dir_3d axis;
    const double angle = normalise(HXL3_vec_3d(step_[3], step_[4], step_[5]), axis) / size_;
    HXL3_transform_3d next =
        HXL3_transform_3d::rotation_about(middle_, axis, -std::sin(angle), std::cos(angle));
    const HXL3_vec_3d shift(step_[0], step_[1], step_[2]);
    next.translation += shift;
    middle_ += shift;
    motion_ = next * motion_;
    growth_ += step_[6];
  }

  // What it went along itself changes nothing.
  void slide_back() {
    if (body_.as_set_g_node() || body_.geometry->n_position_dof() == 3) return;
    const HXL3_dir_3d own = own_direction();
    const HXL3_vec_3d way = middle_ - body_.centroid(), along = dot(way, own) * own;
    motion_.translation -= body_.geometry->is_plane() ? way - along : along;
  }

  HXL3_g_node& body_;
  const std::span<const HXL3_meeting> places_;
  const std::span<const HXL3_turn> turns_;
  const std::span<const HXL3_told_turns::lean> leans_;
  std::deque<HXL3_followed_place> followed_;
  const std::size_t columns_;
  double size_;
  HXL3_vec_3d middle_;
  HXL3_transform_3d motion_;
  double growth_ = 0.0;
  std::array<step, 7> square_;  // of all that is asked; its lower half
  step pull_, step_;
  double error_ = 0.0;
  std::size_t count_ = 0;  // of what is asked
  std::vector<double> off_at_start_;
  double share_ = 0.0;  // of that, which may be left
  bool is_held_ = true;
};

}  // namespace

std::optional<HXL3_placed> HXL3_step_there(HXL3_g_node& body, std::span<const HXL3_meeting> places,
                                           std::span<const HXL3_turn> turns,
                                           std::span<const HXL3_told_turns::lean> leans,
                                           std::span<HXL3_d_node* const> followed, bool may_grow) {
  using may = short_steps::may;
  return short_steps(body, places, turns, leans, followed, may_grow ? may::grow : may::turn).place();
}

std::optional<HXL3_placed> HXL3_shift_there(HXL3_g_node& body, const HXL3_transform_3d& turned,
                                            std::span<const HXL3_meeting> places,
                                            std::span<HXL3_d_node* const> followed) {
  return short_steps(body, places, {}, {}, followed, short_steps::may::shift).shift(turned);
}
