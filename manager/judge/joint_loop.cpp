#include "judge/joint_loop.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <utility>

#include "foundation/thresholds.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "numeric/subdiagram.h"
#include "preproc/joint.h"

namespace {

// The choices that one of several restarts makes. The restarts enumerate the combinations of the first
// choices, as many as there are restarts for, and further choices are random.
class combination {
 public:
  combination(int number, int count, HXL3_random& random) : number_(number), count_(count), random_(random) {}

  int choose(int n_options) {
    if (count_ < n_options) return random_.next() % n_options;
    count_ /= n_options;
    return std::exchange(number_, number_ / n_options) % n_options;
  }

 private:
  int number_, count_;
  HXL3_random& random_;
};

// The other configurations of a joint: flipped about an axis, or with a face on the other side.
class flipped_joint {
 public:
  flipped_joint(const HXL3_joint_link& link, std::span<HXL3_d_node* const> constraints, double size)
      : size_(size) {
    std::vector<HXL3_dir_3d> directions, with_sense;
    for (const HXL3_d_node* d : constraints) {
      const bool is_first = HXL3_free_body_of(*d->g_node_1()) == &link.moved();
      const HXL3_g_node &own = *(is_first ? d->g_node_1() : d->g_node_2()),
                        &other = *(is_first ? d->g_node_2() : d->g_node_1());
      ends_.push_back({d, own.geometry.get(), other.geometry.get()});
      if (!own.geometry->has_direction()) continue;
      directions.push_back(own.geometry->direction());
      if (d->dimension_data()->alignment()) with_sense.push_back(own.geometry->direction());
    }
    find_axes(directions, with_sense);
  }

  int flip_count() const { return 1 + static_cast<int>(axes_.size()); }  // the first one is none
  // With faces on random sides. No motion where the constraints contradict each other there.
  HXL3_transform_3d motion_with(int flip, HXL3_random& random) {
    const HXL3_transform_3d turn = flip == 0 ? HXL3_transform_3d()
                                             : HXL3_transform_3d::rotation_about(
                                                   ends_.front().own->position(), axes_[flip - 1], 0.0, -1.0);
    known_.clear();
    translation_ = {};
    bool fits = true;
    for (const auto& [d, own, other] : ends_) {
      if (d->is_purely_angular()) continue;
      const HXL3_vec_3d at = own->position(), back = at - turn.apply_to_point(at);
      if (own->is_plane()) {
        const HXL3_dir_3d normal = own->direction();
        const double through = 2.0 * dot(other->position() - at, normal);
        fits &=
            add_component(normal, dot(back, normal) + (random.uniform() < HXL3_clearly_less ? through : 0.0));
        continue;
      }
      const HXL3_g_node_type centre =
          d->is_dimension(HXL3_CONCENTRIC) ? own->centre_kind() : own->surface_centre_kind();
      for (HXL3_vec_3d along : {HXL3_vec_3d(1, 0, 0), HXL3_vec_3d(0, 1, 0), HXL3_vec_3d(0, 0, 1)}) {
        if (centre == HXL3_g_node_type::line) along -= dot(along, own->direction()) * own->direction();
        fits &= add_component(along, dot(back, along));
      }
    }
    return fits ? HXL3_transform_3d::translation_by(translation_) * turn : HXL3_transform_3d();
  }

 private:
  // Half a turn about such an axis keeps or reverses each direction. Directions with a specified sense are
  // kept.
  void find_axes(std::span<const HXL3_dir_3d> directions, std::span<const HXL3_dir_3d> with_sense) {
    const auto add = [&](const HXL3_dir_3d& axis) {
      const auto stays = [&axis](const HXL3_dir_3d& each) {
        return parallel(each, axis) || perpendicular(each, axis);
      };
      const auto is_it = [&axis](const HXL3_dir_3d& each) { return parallel(each, axis); };
      if (std::ranges::none_of(axes_, is_it) && std::ranges::all_of(directions, stays) &&
          std::ranges::all_of(with_sense, is_it))
        axes_.push_back(axis);
    };
    for (const HXL3_dir_3d& each : directions) {
      add(each);
      HXL3_dir_3d across;
      if (normalise(cross(directions.front(), each), across) > HXL3_negligible) add(across);
    }
    const auto is_first = [&](const HXL3_dir_3d& each) { return parallel(each, directions.front()); };
    if (directions.empty() || !std::ranges::all_of(directions, is_first)) return;
    axes_.clear();  // half a turn about the only direction changes nothing
    add(any_perpendicular(directions.front()));
  }
  // Adds a component of the translation. False when it contradicts those before it.
  bool add_component(HXL3_vec_3d along, double way) {
    way -= dot(along, translation_);
    for (const HXL3_vec_3d& each : known_) along -= dot(along, each) * each;
    const double rest = length(along);
    if (rest < HXL3_negligible) return std::abs(way) < HXL3_negligible * size_;
    known_.push_back(1.0 / rest * along);
    translation_ += way / rest * known_.back();
    return true;
  }

  struct end {
    const HXL3_d_node* d;
    const HXL3_geometry *own, *other;
  };
  const double size_;
  std::vector<end> ends_;
  std::vector<HXL3_dir_3d> axes_;
  std::vector<HXL3_vec_3d> known_;
  HXL3_vec_3d translation_;
};

}  // namespace

HXL3_joint_loop::HXL3_joint_loop(HXL3_d_node& closing, std::vector<HXL3_joint_link> chain, double size)
    : closing_(closing), chain_(std::move(chain)), size_(size) {
  end_.bodies.push_back(chain_.back().to);
  end_.constraints.push_back(&closing);
  centre_ = chain_.back().to->centroid();
}

std::vector<HXL3_v_node*> HXL3_joint_loop::others() const {
  std::vector<HXL3_v_node*> all;
  for (const HXL3_joint_link& each : chain_)
    all.insert(all.end(), each.constraints.begin(), each.constraints.end());
  return all;
}

// Loops without rotations are left to the other proofs. With fewer starts, this method misses solutions that
// a search for all bodies finds.
bool HXL3_joint_loop::closes(const std::vector<HXL3_v_node*>& others, look how_far) {
  // The first start is the drawing. The next two are near it: there a straight chain of bars buckles.
  constexpr int starts_nearby = 3;
  constexpr int starts_without_flips = 6;  // with 3, the conflict of a robot arm is missed
  constexpr int all_starts = 46;           // 40 with flips: five plates have 32 combinations of them
  joints_.clear();
  std::vector<joint> translations;
  std::vector<std::vector<HXL3_d_node*>> held_by;
  bool is_open = false, do_rotate = false;
  for (const HXL3_joint_link& each : chain_) {
    std::vector<HXL3_d_node*>& own = held_by.emplace_back();
    std::ranges::copy_if(each.constraints, std::back_inserter(own), [&others](const HXL3_d_node* d) {
      return std::ranges::find(others, d) != others.end();
    });
    const HXL3_motion_space space = *each.find_motions(own, centre_, size_);
    is_open |= space.freedoms() == 6;
    do_rotate |= space.translations().freedoms() < space.freedoms();
    joints_.push_back({space.basis(), {}});
    translations.push_back({space.translations().basis(), {}});
  }
  if (is_open || (how_far != look::nearby && !do_rotate)) return true;
  // Translations alone lead straight to a solution far away, where rotations would lead astray.
  joints_.swap(translations);
  if (converges(true)) return true;
  joints_.swap(translations);
  if (converges(true)) return true;
  // Where all joints may flip, each further one doubles the number of combinations. At most four times as
  // many starts bound the time.
  const int further = closing_.has_value() ? 0 : std::clamp(static_cast<int>(chain_.size()) - 3, 0, 2);
  const int starts = how_far == look::nearby ? starts_without_flips : all_starts << further;
  constexpr double a_little = 0.1, half_a_turn = 3.0;  // in radians, or in sizes of the model
  for (int start = 1; start < starts; ++start) {
    restart_randomly(held_by, start < starts_nearby ? a_little : half_a_turn, start - starts_without_flips,
                     starts - starts_without_flips);
    if (converges(false, start >= starts_nearby && how_far == look::nearby)) return true;
  }
  return false;
}

// New parts may have been drawn upside down, so they may flip. A loose part at an end of the chain flips for
// a new constraint, and all joints do if that has no value. For a changed value, joints without freedom keep
// their configuration. Below 0, the number of the combination stands for no flips.
void HXL3_joint_loop::restart_randomly(const std::vector<std::vector<HXL3_d_node*>>& held_by, double farthest,
                                       int combination_number, int combination_count) {
  const auto is_new = [](const HXL3_g_node* body) { return body && body->status.is_new(); };
  const bool is_closing_new = !closing_.was_satisfied && !closing_.has_new_value;
  combination flips(combination_number, combination_count, random_);
  for (std::size_t i = 0; i < chain_.size(); ++i) {
    HXL3_small_motion any;
    for (const HXL3_small_motion& freedom : joints_[i].freedoms)
      any = any + farthest * size_ * (2.0 * random_.uniform() - 1.0) * freedom;
    joints_[i].motion = HXL3_go_along(any, centre_, size_);
    if (combination_number < 0 || (closing_.has_value() && joints_[i].freedoms.empty())) continue;
    const bool turns_end_alone = i + 1 == chain_.size() || (i == 0 && chain_[i].from);
    const bool may_turn_over = (is_closing_new && (turns_end_alone || !closing_.has_value())) ||
                               is_new(chain_[i].from) || is_new(chain_[i].to);
    flipped_joint flipped(chain_[i], held_by[i], size_);
    const int flip = may_turn_over ? flips.choose(flipped.flip_count()) : 0;
    const HXL3_transform_3d there = flipped.motion_with(flip, random_);
    joints_[i].motion = joints_[i].motion * (chain_[i].to ? there : there.inverse());
  }
}

HXL3_transform_3d HXL3_joint_loop::motion_of_end() const {
  HXL3_transform_3d all;
  for (const joint& each : joints_) all = all * each.motion;
  return all;
}

// Whether the loop closes from the present configuration of its joints. True also if that is in doubt.
bool HXL3_joint_loop::converges(bool is_as_drawn, bool keeps_sides) {
  const HXL3_trial only_a_look(end_);
  HXL3_g_node& body = *end_.bodies.front();
  if (!is_as_drawn) {
    body.geometry->apply_current(motion_of_end());
    HXL3_let_members_follow(end_.bodies);
    if (!keeps_sides) only_a_look.before.sides.update();
  }
  HXL3_subdiagram system(size_);
  system.add_mover(body, HXL3_g_node_type::set);
  HXL3_v_node* const row = &closing_;
  HXL3_build_rows_as_drawn(system, {&row, 1});
  if (system.unknown_count() != columns || system.equations().empty() ||
      system.equations().size() > most_equations)
    return true;  // such as a contact that may be anywhere on a curve
  return solve(system);
}

// Levenberg's method (1944).
bool HXL3_joint_loop::solve(HXL3_subdiagram& system) {
  constexpr int most_in_vain = 8;  // steps that are repeated with more damping: bounds the time
  // Of the squared residual, in a step. With half of it, a straight chain doesn't buckle in time.
  constexpr double least_gain = 0.05;
  // In tolerances. Each constraint of the chain may be off by one, and these errors add up. Where the loop
  // only just closes, they grow: up to 136 in random assemblies.
  constexpr double in_doubt = 1e3;
  constexpr double first_damping = 1e-3, damping_factor = 8.0;  // usual values: no known model needs others
  HXL3_subdiagram_state places;
  system.save(places);
  const HXL3_vec_3d start = places.movers.front().body.start;
  const HXL3_transform_3d back = motion_of_end().inverse();

  column residuals{};
  constexpr double none = std::numeric_limits<double>::infinity();
  double damping = first_damping, before = none, best_error = none;
  std::vector<joint> best = joints_;
  for (int in_vain = 0; in_vain < most_in_vain;) {
    const HXL3_transform_3d now = motion_of_end() * back;
    places.movers.front().body = {start, now.apply_to_point(start), now.rotation};
    system.restore(places);
    if (!system.evaluate()) return true;
    const double error = HXL3_greatest_error(system);
    if (error <= HXL3_rounding_error()) return true;
    double square = 0.0;
    for (const HXL3_subdiagram::equation& each : system.equations()) square += each.residual * each.residual;
    if (square < before) {
      if (square > (1.0 - least_gain) * before) return error <= in_doubt;
      before = square;
      best_error = error;
      best = joints_;
      damping /= damping_factor;
      for (std::size_t i = 0; i < system.equations().size(); ++i)
        residuals[i] = system.equations()[i].residual;
      read_jacobian(system);
    } else if (before == none) {
      return true;  // the residuals overflow
    } else {
      joints_ = best;
      if (best_error <= in_doubt) return true;
      damping *= damping_factor * damping_factor;
      ++in_vain;
    }
    take_step(residuals, damping);
  }
  return false;
}

// Each freedom of a joint moves the last body, and so changes the residuals.
void HXL3_joint_loop::read_jacobian(HXL3_subdiagram& system) {
  jacobian_.clear();
  const HXL3_body& body = system.entry(*end_.bodies.front()).body;
  HXL3_transform_3d before;
  for (const joint& each : joints_) {
    for (const HXL3_small_motion& freedom : each.freedoms) {
      const HXL3_vec_3d turn = before.apply_to_vector(1.0 / size_ * freedom.rotation);
      const HXL3_vec_3d shift = before.apply_to_vector(freedom.translation) +
                                cross(turn, body.pivot() - before.apply_to_point(centre_));
      std::array<double, columns> step{};
      for (const HXL3_body::freedom& f : body)
        step[f.column] = dot(f.is_turn() ? turn : shift, f.axis) / dot(f.axis, f.axis);
      column& derivatives = jacobian_.emplace_back();
      for (std::size_t i = 0; i < system.equations().size(); ++i)
        derivatives[i] = system.equations()[i].change_by(step);
    }
    before = before * each.motion;
  }
}

// The least damped step. There are mostly more freedoms than equations, so the small matrix J J' is
// decomposed (Cholesky).
void HXL3_joint_loop::take_step(const column& residuals, double damping) {
  std::array<column, most_equations> square{};
  for (const column& derivatives : jacobian_)
    for (int i = 0; i < most_equations; ++i)
      for (int k = 0; k <= i; ++k) square[i][k] += derivatives[i] * derivatives[k];
  column multipliers = residuals;
  for (int i = 0; i < most_equations; ++i) {
    square[i][i] += damping * square[i][i] + HXL3_relative_rounding;
    for (int k = 0; k <= i; ++k) {
      for (int j = 0; j < k; ++j) square[i][k] -= square[i][j] * square[k][j];
      if (k == i) break;
      square[i][k] /= square[k][k];
      multipliers[i] -= square[i][k] * multipliers[k];
    }
    square[i][i] = std::sqrt(std::max(square[i][i], HXL3_relative_rounding * HXL3_relative_rounding));
    multipliers[i] /= square[i][i];
  }
  for (int i = most_equations - 1; i >= 0; --i) {
    for (int k = i + 1; k < most_equations; ++k) multipliers[i] -= square[k][i] * multipliers[k];
    multipliers[i] /= square[i][i];
  }
  std::size_t next = 0;
  for (joint& each : joints_) {
    HXL3_small_motion step;
    for (const HXL3_small_motion& freedom : each.freedoms) {
      const column& derivatives = jacobian_[next++];
      double distance = 0.0;
      for (int i = 0; i < most_equations; ++i) distance -= derivatives[i] * multipliers[i];
      step = step + distance * freedom;
    }
    const double turned = length(step.rotation) / size_;
    if (turned > 1.0) step = 1.0 / turned * step;
    each.motion = HXL3_go_along(step, centre_, size_) * each.motion;
  }
}
