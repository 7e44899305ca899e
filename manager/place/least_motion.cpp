#include "place/least_motion.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "foundation/dense_kernels.h"
#include "foundation/thresholds.h"
#include "nodes/node_lists.h"
#include "numeric/newton_iteration.h"
#include "place/align_directions.h"
#include "place/restore_radii.h"

namespace {

using kind = HXL3_unknown_kind;
using equation = HXL3_subdiagram::equation;

constexpr int none = -1;

// The kinds of unknowns that may change. Each attempt adds the next one.
constexpr std::array kinds{kind::translation, kind::rotation, kind::radius};

// Newton steps of an attempt. More lead to no solution near by. Points, which can't rotate, need fewer.
constexpr int most_steps = 50, most_steps_of_points = 8;
// A later solution with the same kinds of motion replaces an earlier one if it is nearer by this factor. So
// the choice between two that are as near doesn't depend on rounding.
constexpr double nearer = 0.9;
// In distances that count as near by: if the nearest solution is farther, all unknowns are solved for
// together. On a flat wedge, a part would otherwise slide much too far.
constexpr double far = 2.0;

// At first, only unknowns of unsatisfied constraints are free. If other constraints then prevent a solution,
// more unknowns are freed.
class least_motion {
 public:
  least_motion(HXL3_subdiagram& system, HXL3_normal_equations& normal,
               const HXL3_least_motion_options& options)
      : system_(system),
        normal_(normal),
        options_(options),
        can_turn_(has(kind::rotation)),
        body_of_(system.unknown_count()),
        step_(system.unknown_count()),
        gradient_(system.unknown_count()),
        initial_(system.equations().size()),
        left_(initial_),
        next_free_(initial_.size()),
        steps_left_(can_turn_ ? most_steps : most_steps_of_points) {
    const std::span<const int> firsts = system.column_blocks();
    for (std::size_t i = 0; i < firsts.size(); ++i)
      std::fill(body_of_.begin() + firsts[i], body_of_.end(), static_cast<int>(i));
    degree_.resize(firsts.size());
    std::vector<const equation*> counted(firsts.size());
    for (const equation& each : system.equations())
      for (const int column : each.columns)
        if (std::exchange(counted[body_of_[column]], &each) != &each) ++degree_[body_of_[column]];
  }

  HXL3_termination run() {
    if (!system_.evaluate()) return HXL3_termination::undefined;
    if (HXL3_greatest_error(system_) <= HXL3_rounding_error()) return HXL3_termination::solved;
    system_.save(start_);
    read_initial();
    const double greatest =
        std::abs(std::ranges::max(initial_, {}, [](double each) { return std::abs(each); }));
    farthest_ = HXL3_divergence_factor * greatest, near_ = HXL3_nearby_factor * greatest;
    const HXL3_subdiagram_state drawn = start_;
    const bool is_aligned = align_directions();
    std::ranges::transform(system_.unknown_kinds(), normal_.weights().begin(),
                           [](kind each) { return HXL3_unknown_weights[static_cast<int>(each)]; });
    const HXL3_termination end = move();
    if (end != HXL3_termination::stuck || !is_aligned || !options_.may_restart) return end;
    start_ = drawn;
    go_to_start();
    read_initial();
    steps_left_ = most_steps;
    return move();
  }

 private:
  bool has(kind some) const { return std::ranges::count(system_.unknown_kinds(), some) > 0; }
  void read_initial() { std::ranges::transform(system_.equations(), initial_.begin(), &equation::residual); }
  void go_to_start() {
    system_.restore(start_);
    system_.evaluate();
  }

  // --- The attempts ---

  HXL3_termination move() {
    for (const kind last_kind : std::span(kinds).first(options_.may_turn ? kinds.size() : 1))
      if (has(last_kind) && move_few(last_kind)) return HXL3_termination::solved;
    if (options_.may_turn && can_turn_ && nearest_distance_ > far * near_ && move_all())
      return HXL3_termination::solved;
    // If only translations were allowed, a rotation may lead to a nearer solution.
    const double most = options_.may_turn || !can_turn_ ? farthest_ : near_;
    if (nearest_distance_ > most || !std::isfinite(nearest_distance_)) return HXL3_termination::stuck;
    system_.restore(nearest_);
    return system_.evaluate() ? HXL3_termination::solved : HXL3_termination::undefined;
  }

  // Moves as few bodies as possible. Returns false without a solution near by, and stores the nearest one.
  bool move_few(kind last_kind) {
    hold_all();
    left_ = initial_;
    free_more(last_kind);
    return solve(last_kind, false) || solve(last_kind, true);
  }

  // Solves for all unknowns but radii that needn't change. At first rotations weigh more than translations: a
  // body with a short lever would rotate far.
  bool move_all() {
    const std::span<const kind> kinds_of = system_.unknown_kinds();
    std::ranges::transform(kinds_of, normal_.held().begin(), [](kind each) { return each == kind::radius; });
    left_ = initial_;
    free_more(kind::rotation);
    for (const double of_turns : {100.0, 1.0}) {
      std::ranges::transform(kinds_of, normal_.weights().begin(),
                             [of_turns](kind each) { return each == kind::rotation ? of_turns : 1.0; });
      steps_left_ = most_steps;
      if (solve(kind::rotation, false)) return true;
    }
    return false;
  }

  // Solves for the free unknowns, or for more.
  bool solve(kind last_kind, bool may_free_more) {
    const bool is_new = !may_free_more || free_more(last_kind);
    // A solution may be out of reach for the homotopy, which is nearly straight, but not for a descent.
    const bool may_descend = may_free_more && last_kind == kind::translation && can_turn_;
    if ((is_new && follow_homotopy(last_kind, may_free_more)) ||
        (may_descend && (is_new || !is_turn_free()) && descend_from_start())) {
      const double moved = distance_from_start();
      if (moved <= near_) return true;
      if (moved < (last_kind == nearest_kind_ ? nearer : HXL3_clearly_less) * nearest_distance_) {
        nearest_distance_ = moved, nearest_kind_ = last_kind;
        system_.save(nearest_);
      }
    }
    go_to_start();
    return false;
  }
  bool is_turn_free() const {
    for (int column = 0; column < system_.unknown_count(); ++column)
      if (system_.unknown_kinds()[column] == kind::rotation && !normal_.held()[column]) return true;
    return false;
  }
  bool descend_from_start() {
    system_.restore(start_);
    return HXL3_descend(system_, normal_, HXL3_briefly.holding(normal_.held())) == HXL3_termination::solved;
  }
  double distance_from_start() {
    system_.save(now_);
    double longest = 0.0;
    for (const HXL3_subdiagram_state::mover& each : now_.movers)
      longest = std::max(longest, each.body.motion_length(system_.length_per_radian()));
    return longest;
  }

  // While directions are wrong, translations lead to no solution. So directions are solved first, by the body
  // with the shorter rotation. Returns false if no body has rotated.
  bool align_directions() {
    const double tolerance = 1e-3 * HXL3_angular_resolution(), before = HXL3_direction_error(system_);
    if (before <= tolerance) return false;
    for (std::size_t i = 0; i < left_.size(); ++i) {
      const equation& each = system_.equations()[i];
      left_[i] = HXL3_is_for_direction(each, system_) ? each.residual : 0.0;
    }
    const std::vector<double> of_directions = left_;
    HXL3_subdiagram_state aligned = start_;
    double shortest = std::numeric_limits<double>::infinity();
    for (const bool is_other : {false, true}) {
      if (is_other && degree_.size() == 1) break;
      hold_all();
      left_ = of_directions;
      free_more(kind::rotation, is_other);
      HXL3_align_directions(system_, normal_, tolerance);
      if (const double moved = distance_from_start(); HXL3_direction_error(system_) < before &&
                                                      moved <= farthest_ &&
                                                      moved < HXL3_clearly_less * shortest) {
        shortest = moved;
        system_.save(aligned);
      }
      go_to_start();
    }
    system_.restore(aligned);
    system_.evaluate();
    read_initial();
    system_.save(start_);
    return std::isfinite(shortest);
  }

  // --- The path to a solution, for the free unknowns ---

  // A Newton homotopy: the residuals shrink from those at the start to 0, at once or in parts. If the
  // equations have no solution on the path, more unknowns may be freed, and it starts again.
  bool follow_homotopy(kind last_kind, bool may_free_more) {
    // The least part of the residuals that a step has to reduce. With 0.3, some bodies near their farthest
    // place would get other statuses.
    constexpr double least_part = 0.01;
    double done = 0.0, part = 1.0;
    while (done < 1.0) {
      system_.save(now_);
      const double next = std::min(1.0, done + part);
      const HXL3_newton_end end = reduce_residuals_to(1.0 - next);
      if (end == HXL3_newton_end::converged) {
        done = next;
        part *= 2.0;
        continue;
      }
      if (part *= 0.25; end == HXL3_newton_end::diverged && part >= least_part) {
        system_.restore(now_);
      } else {
        if (!may_free_more || !free_more(last_kind)) return false;
        system_.restore(start_);
        done = 0.0, part = 1.0;
      }
      if (!system_.evaluate()) return false;
    }
    return true;
  }

  // Solves for this share of the initial residuals.
  HXL3_newton_end reduce_residuals_to(double share) {
    // Of the length of the first step. On the path, a shorter step is the last one: only the end has to be
    // exact.
    constexpr double nearly = 1e-2;
    const double nothing = 1e-3 * HXL3_linear_resolution();
    double first_length = 0.0;
    const auto find_step = [&] {
      normal_.read(system_);
      normal_.solve(HXL3_damping, step_);
      if (share > 0.0) {
        std::ranges::fill(gradient_, 0.0);
        for (std::size_t k = 0; k < initial_.size(); ++k)
          system_.equations()[k].add_to(gradient_, system_.equations()[k].residual - share * initial_[k]);
        normal_.solve_again(gradient_, step_);
      }
      return length(step_);
    };
    const auto judge = [&](double step_length, bool is_shorter) {
      if (first_length == 0.0) first_length = step_length;
      const bool is_solved = share == 0.0 && HXL3_greatest_error(system_) <= 1.0;
      if (share > 0.0 ? step_length <= nearly * first_length
                      : is_solved && (step_length <= nothing || !is_shorter))
        return HXL3_newton_end::converged;
      if (!is_solved && predict_left(share) > HXL3_small_fraction) return HXL3_newton_end::blocked;
      return steps_left_-- > 0 ? HXL3_newton_end::running : HXL3_newton_end::diverged;
    };
    const auto take_step = [&] {
      system_.take_step(step_.data());
      return system_.evaluate();
    };
    return HXL3_iterate_newton(find_step, judge, take_step);
  }

  // The share of the squared residuals that the step will leave, as far as the equations are linear.
  double predict_left(double share) {
    double before = 0.0, after = 0.0;
    for (std::size_t i = 0; i < left_.size(); ++i) {
      const equation& each = system_.equations()[i];
      const double now = each.residual - share * initial_[i];
      left_[i] = now + each.change_by(step_);
      before += now * now;
      after += left_[i] * left_[i];
    }
    return after / before;
  }

  // --- Which unknowns are free ---

  void hold_all() {
    std::ranges::transform(system_.unknown_kinds(), normal_.held().begin(),
                           [](kind each) { return each != kind::parameter; });
  }

  // Frees one body for each equation with a great residual. Returns false if all unknowns that could reduce
  // these are free.
  bool free_more(kind last_kind, bool is_other = false) {
    // As a share of the greatest residual. With 0.9, bodies are freed one by one, and a frame moves farther.
    constexpr double great = 0.3;
    double greatest = 0.0, greatest_held = 0.0;
    for (std::size_t i = 0; i < left_.size(); ++i) {
      const double left = std::abs(left_[i]);
      next_free_[i] = left == 0.0 ? none : find_held_body(system_.equations()[i], last_kind, is_other);
      greatest = std::max(greatest, left);
      if (next_free_[i] != none) greatest_held = std::max(greatest_held, left);
    }
    if (greatest_held <= HXL3_nearly_parallel * greatest) return false;
    for (std::size_t i = 0; i < left_.size(); ++i)
      if (next_free_[i] != none && std::abs(left_[i]) > great * greatest_held)
        set_free(next_free_[i], system_.equations()[i], last_kind);
    return true;
  }

  // The body with the fewest equations; or the other one.
  int find_held_body(const equation& pulling, kind last_kind, bool is_other) const {
    const kind first_kind = first_kind_of(pulling);
    int found = none;
    for (std::size_t i = 0; i < pulling.columns.size(); ++i) {
      const int body = body_of_[pulling.columns[i]];
      if (!pulls(pulling, i) || !may_free(pulling.columns[i], first_kind, last_kind) || body == found)
        continue;
      if (found == none || comes_before(body, found) != is_other) found = body;
    }
    return found;
  }
  void set_free(int body, const equation& pulling, kind last_kind) {
    const kind first_kind = first_kind_of(pulling);
    for (int column = 0; column < system_.unknown_count(); ++column)
      if (body_of_[column] == body && may_free(column, first_kind, last_kind)) normal_.held()[column] = false;
  }
  // Of two with as many equations, the one with the greater coordinates: the order of creation mustn't
  // matter.
  bool comes_before(int body, int other) const {
    if (degree_[body] != degree_[other]) return degree_[body] < degree_[other];
    if (std::max(body, other) >= std::ssize(start_.movers)) return body > other;  // places on curves
    const HXL3_vec_3d apart = HXL3_current_graph().reference_axes.coordinates_of(
        start_.movers[body].body.start - start_.movers[other].body.start);
    for (const double part : {apart.x, apart.y, apart.z})
      if (!HXL3_is_zero_length(part)) return part > 0.0;
    return body > other;
  }
  static bool pulls(const equation& pulling, std::size_t i) {
    return std::abs(pulling.derivatives[i]) > HXL3_nearly_parallel;
  }
  kind first_kind_of(const equation& pulling) const {
    kind first = kind::parameter;
    for (std::size_t i = 0; i < pulling.columns.size(); ++i)
      if (pulls(pulling, i)) first = std::min(first, system_.unknown_kinds()[pulling.columns[i]]);
    return first;
  }
  // Besides the allowed kinds, the first kind that can satisfy the equation may be freed.
  bool may_free(int column, kind first_kind, kind last_kind) const {
    const kind own = system_.unknown_kinds()[column];
    return normal_.held()[column] && (own == first_kind || own <= last_kind);
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations& normal_;
  const HXL3_least_motion_options options_;
  const bool can_turn_;
  std::vector<int> body_of_;  // of each unknown
  std::vector<int> degree_;   // of each body: its equations
  std::vector<double> step_, gradient_;
  std::vector<double> initial_, left_;  // residuals of each equation, at the start and after the next step
  std::vector<int> next_free_;          // the body that is freed next for each equation
  HXL3_subdiagram_state start_, now_;
  double farthest_ = 0.0, near_ = 0.0;
  HXL3_subdiagram_state nearest_;  // solution so far
  double nearest_distance_ = std::numeric_limits<double>::infinity();
  kind nearest_kind_ = kind::translation;
  int steps_left_;
};

}  // namespace

HXL3_termination HXL3_move_least(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                 const HXL3_least_motion_options& options) {
  HXL3_subdiagram_state start;
  system.save(start);
  const HXL3_termination end = least_motion(system, normal, options).run();
  std::ranges::fill(normal.weights(), 1.0);
  if (end != HXL3_termination::solved || HXL3_restore_radii(system, normal)) return end;
  system.restore(start);
  return HXL3_termination::stuck;
}
