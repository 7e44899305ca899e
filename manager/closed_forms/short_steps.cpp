#include "closed_forms/short_steps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <limits>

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
  short_steps(HXL3_g_node& body, std::span<const HXL3_meeting> places, std::span<const HXL3_turn> turns,
              std::span<const HXL3_told_turns::lean> leans, std::span<HXL3_d_node* const> followed,
              bool may_grow)
      : body_(body),
        places_(places),
        turns_(turns),
        leans_(leans),
        columns_(may_grow ? 7 : 6),
        middle_(body.centroid()) {
    double longest = 0.0;
    for (const HXL3_meeting& each : places)
      longest = std::max({longest, length(each.from - middle_), length(each.to - middle_)});
    for (HXL3_d_node* d : followed) {
      HXL3_followed_place& each = followed_.emplace_back(*d, body_);
      if (each.go_on(motion_, 1.0)) longest = std::max(longest, length(each.place() - middle_));
    }
    size_ = HXL3_is_lever({longest, 0.0, 0.0}) ? longest : HXL3_current_globals().model_size;
  }

  std::optional<HXL3_placed> place() {
    const auto propose = [this] { return find_step(); };
    const auto judge = [this](double way, bool is_shorter) {
      if (!is_held_) return HXL3_approached::blocked;
      const bool is_there =
          error_ <= HXL3_linear_resolution() && (!is_shorter || way <= 1e-3 * HXL3_linear_resolution());
      return is_there ? HXL3_approached::there : HXL3_approached::not_yet;
    };
    switch (HXL3_approach(propose, judge, [this] { return take_step(), true; })) {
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
    for (const HXL3_followed_place& each : followed_) each.keep();
    slide_back();
    if (!motion_.is_identity(HXL3_strict)) body_.geometry->apply_current(motion_);
    return HXL3_placed::there;
  }

 private:
  // Moving the place along `way` adds as much to what is off.
  void ask(double off, const HXL3_vec_3d& way, const HXL3_vec_3d& place, double by_growth = 0.0) {
    add(off, way, cross(place - middle_, way) / size_, by_growth);
  }
  void ask_to_turn(double off, const HXL3_dir_3d& direction, const HXL3_vec_3d& towards) {
    add(size_ * off, {}, cross(direction, towards));
  }
  void add(double off, const HXL3_vec_3d& shift, const HXL3_vec_3d& turn, double by_growth = 0.0) {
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
    square_ = {}, pull_ = {}, error_ = 0.0;
    for (const HXL3_meeting& each : places_) ask_for(each);
    for (HXL3_followed_place& each : followed_) {
      if (!each.go_on(motion_, size_)) return false;
      for (const HXL3_followed_place::equation& told : each.equations())
        add(told.off, told.way, (cross(each.place() - middle_, told.way) + told.turn) / size_);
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
    for (std::size_t i = 0; i < columns_; ++i) {
      const double whole = square_[i][i];
      for (std::size_t k = 0; k <= i; ++k) {
        double& left = square_[i][k];
        for (std::size_t j = 0; j < k; ++j) left -= square_[i][j] * square_[k][j];
        if (k < i) left /= square_[k][k];
      }
      is_held_ &= square_[i][i] > std::max(HXL3_hardly_any * whole, HXL3_hardly_felt);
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
    if (columns_ == 7) growth_ += step_[6];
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
  bool is_held_ = true;
};

}  // namespace

std::optional<HXL3_placed> HXL3_step_there(HXL3_g_node& body, std::span<const HXL3_meeting> places,
                                           std::span<const HXL3_turn> turns,
                                           std::span<const HXL3_told_turns::lean> leans,
                                           std::span<HXL3_d_node* const> followed, bool may_grow) {
  return short_steps(body, places, turns, leans, followed, may_grow).place();
}
