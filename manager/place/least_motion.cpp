#include "place/least_motion.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>
#include <span>
#include <utility>
#include <vector>

#include "foundation/dense_kernels.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/newton_iteration.h"

namespace {

using kind = HXL3_unknown_kind;
using equation = HXL3_subdiagram::equation;

// One that is asked for wherever the two meet. How a line lies that touches a circle follows from the place.
bool is_direction(const equation& each, const HXL3_subdiagram& system) {
  return each.is_angle && std::ranges::none_of(each.columns, [&system](int column) {
           return system.unknown_kinds()[column] == kind::parameter;
         });
}

bool take(const std::vector<double>& step, HXL3_subdiagram& system) {
  system.take_step(step.data());
  return system.evaluate();
}

// In radians, by how much one is off at most.
double error_of_directions(const HXL3_subdiagram& system) {
  double most = 0.0;
  for (const equation& each : system.equations())
    if (is_direction(each, system)) most = std::max(most, std::abs(each.residual));
  return most / system.length_per_radian();
}

// At first everything is held but what the constraints pull at that don't hold. Where others pull against
// that, more is let go.
class least_motion {
 public:
  least_motion(HXL3_subdiagram& system, HXL3_normal_equations& normal)
      : system_(system),
        normal_(normal),
        can_turn_(std::ranges::find(system.unknown_kinds(), kind::rotation) != system.unknown_kinds().end()),
        body_of_(system.unknown_count()),
        step_(system.unknown_count()),
        gradient_(system.unknown_count()),
        asked_(system.equations().size()),
        rest_(asked_),
        chosen_(asked_.size()) {
    // Points have nothing that might turn instead.
    steps_left_ = can_turn_ ? most_steps : 8;
    const std::span<const int> firsts = system.column_blocks();
    for (std::size_t i = 0; i < firsts.size(); ++i)
      std::fill(body_of_.begin() + firsts[i], body_of_.end(), static_cast<int>(i));
    ties_.resize(firsts.size());
    std::vector<const equation*> counted(firsts.size());
    for (const equation& each : system.equations())
      for (const int column : each.columns)
        if (std::exchange(counted[body_of_[column]], &each) != &each) ++ties_[body_of_[column]];
  }

  HXL3_termination run(std::initializer_list<kind> kinds, bool tries_again) {
    if (!system_.evaluate()) return HXL3_termination::undefined;
    if (HXL3_greatest_error(system_) <= HXL3_rounding_error()) return HXL3_termination::solved;
    system_.save(start_);
    read_asked();
    const double most = std::abs(std::ranges::max(asked_, {}, [](double each) { return std::abs(each); }));
    farthest_ = HXL3_astray * most, close_by_ = HXL3_close_by * most;
    const HXL3_subdiagram_state drawn = start_;
    const bool has_turned = turn_first();
    give_weights();
    const HXL3_termination end = move(kinds);
    if (end != HXL3_termination::stuck || !has_turned || !tries_again) return end;
    // It may have turned away from its place.
    start_ = drawn;
    system_.restore(start_);
    system_.evaluate();
    read_asked();
    steps_left_ = most_steps;
    return move(kinds);
  }

 private:
  static constexpr int none = -1;
  static constexpr double far = 2.0;  // so many times what is close by
  static constexpr int most_steps = 50;

  // What is let go, and what it leaves of the residuals.
  struct choice {
    std::vector<char> held;
    std::vector<double> rest;
    bool has_failed = false;
  };

  HXL3_termination move(std::initializer_list<kind> kinds) {
    for (const kind last_kind : kinds)
      if (std::ranges::find(system_.unknown_kinds(), last_kind) != system_.unknown_kinds().end() &&
          move_by(last_kind))
        return HXL3_termination::solved;
    if (kinds.size() > 1 && can_turn_ && nearest_ > far * close_by_ && move_all())
      return HXL3_termination::solved;
    // Where only shifts were asked for, a turn may lead to a nearer place.
    const double most = kinds.size() > 1 || !can_turn_ ? farthest_ : close_by_;
    if (nearest_ > most || !std::isfinite(nearest_)) return HXL3_termination::stuck;
    system_.restore(found_);
    return system_.evaluate() ? HXL3_termination::solved : HXL3_termination::undefined;
  }

  void read_asked() { std::ranges::transform(system_.equations(), asked_.begin(), &equation::residual); }

  // Where a direction is asked for that isn't there yet, shifts don't lead there. False when none is.
  bool turn_first() {
    const double nearly = 1e-3 * HXL3_angular_resolution(), leans = error_of_directions(system_);
    if (leans <= nearly) return false;
    for (std::size_t i = 0; i < rest_.size(); ++i) {
      const equation& each = system_.equations()[i];
      rest_[i] = is_direction(each, system_) ? each.residual : 0.0;
    }
    // Of two that lean to each other, the one turns that gets there sooner.
    const std::vector<double> leaning = rest_;
    HXL3_subdiagram_state turned = start_;
    double nearest = std::numeric_limits<double>::infinity();
    for (const bool of_others : {false, true}) {
      if (of_others && ties_.size() == 1) break;
      hold_all();
      rest_ = leaning;
      let_go(kind::rotation, of_others);
      HXL3_turn_first(system_, normal_, nearly);
      if (const double gone = way_gone();
          error_of_directions(system_) < leans && gone <= farthest_ && gone < HXL3_clearly_less * nearest) {
        nearest = gone;
        system_.save(turned);
      }
      system_.restore(start_);
      system_.evaluate();
    }
    system_.restore(turned);
    system_.evaluate();
    read_asked();
    system_.save(start_);
    return std::isfinite(nearest);
  }

  // With as few bodies as possible. False when no way is short; then the nearest one is known.
  bool move_by(kind last_kind) {
    hold_all();
    rest_ = asked_;
    let_go(last_kind);
    choice chosen{normal_.held(), rest_};
    return try_with(last_kind, chosen, false) || try_with(last_kind, chosen, true);
  }

  // Along a flat wedge it may be far, though all would be close by if others moved and turned a little. First
  // they still rather shift: what is held by a short lever would turn far.
  bool move_all() {
    choice free{std::vector<char>(system_.unknown_count()), asked_};
    std::ranges::transform(system_.unknown_kinds(), free.held.begin(),
                           [](kind each) { return each == kind::radius; });
    for (const double turns : {100.0, 1.0}) {
      std::ranges::transform(system_.unknown_kinds(), normal_.weights().begin(),
                             [turns](kind each) { return each == kind::rotation ? turns : 1.0; });
      steps_left_ = most_steps;
      if (choice all = free; try_with(kind::rotation, all, false)) return true;
    }
    return false;
  }

  bool try_with(kind last_kind, choice& free, bool may_grow) {
    constexpr double nearer = 0.9;  // by as many turns
    normal_.held() = free.held;
    rest_ = free.rest;
    // What is blocked when it goes straight may still be shifted there by a way that bends.
    const bool is_untried = !free.has_failed || let_go(last_kind);
    if ((is_untried && descend(last_kind, may_grow)) ||
        (may_grow && last_kind == kind::translation && can_turn_ && (is_untried || !may_turn()) &&
         shift_far())) {
      const double gone = way_gone();
      if (gone <= close_by_) return true;
      if (gone < (last_kind == found_by_ ? nearer : HXL3_clearly_less) * nearest_) {
        nearest_ = gone, found_by_ = last_kind;
        system_.save(found_);
      }
    }
    free = {free.held, rest_, true};
    system_.restore(start_);
    system_.evaluate();
    return false;
  }

  bool may_turn() const {
    for (int column = 0; column < system_.unknown_count(); ++column)
      if (system_.unknown_kinds()[column] == kind::rotation && !normal_.held()[column]) return true;
    return false;
  }
  // However the way there bends, that is better than to turn.
  bool shift_far() {
    system_.restore(start_);
    return HXL3_descend(system_, normal_, HXL3_held_briefly) == HXL3_termination::solved;
  }

  void give_weights() {
    std::ranges::transform(system_.unknown_kinds(), normal_.weights().begin(),
                           [&](kind each) { return HXL3_reluctance[static_cast<int>(each)]; });
  }
  void hold_all() {
    std::ranges::transform(system_.unknown_kinds(), normal_.held().begin(),
                           [](kind each) { return each != kind::parameter; });
  }

  // With what is free. What is asked for changes from what holds at the start to what shall hold: at once or,
  // where that leads astray, bit by bit.
  bool descend(kind last_kind, bool may_grow) {
    constexpr double least_part = 0.01;
    double done = 0.0, part = 1.0;
    while (done < 1.0) {
      system_.save(now_);
      const double next = std::min(1.0, done + part);
      const HXL3_newton_end found = go_to(1.0 - next);
      if (found == HXL3_newton_end::converged) {
        done = next;
        part *= 2.0;
        continue;
      }
      if (part *= 0.25; found == HXL3_newton_end::diverged && part >= least_part) {
        system_.restore(now_);
      } else {
        if (!may_grow || !let_go(last_kind)) return false;
        system_.restore(start_);
        done = 0.0, part = 1.0;
      }
      if (!system_.evaluate()) return false;
    }
    return true;
  }

  // To where that share of the first residuals is left.
  HXL3_newton_end go_to(double share) {
    constexpr double almost = 1e-2;  // on the way
    const double nothing = 1e-3 * HXL3_linear_resolution();
    double first = 0.0;
    const auto propose = [&] {
      normal_.read(system_);
      normal_.solve(HXL3_damping, step_);
      if (share > 0.0) {
        std::ranges::fill(gradient_, 0.0);
        for (std::size_t k = 0; k < asked_.size(); ++k)
          system_.equations()[k].add_to(gradient_, system_.equations()[k].residual - share * asked_[k]);
        normal_.solve_again(gradient_, step_);
      }
      return length(step_);
    };
    const auto judge = [&](double way, bool is_shorter) {
      if (first == 0.0) first = way;
      const bool is_met = share == 0.0 && HXL3_greatest_error(system_) <= 1.0;
      if (share > 0.0 ? way <= almost * first : is_met && (way <= nothing || !is_shorter))
        return HXL3_newton_end::converged;
      if (!is_met && find_rest(share) > HXL3_slight) return HXL3_newton_end::blocked;
      return steps_left_-- > 0 ? HXL3_newton_end::running : HXL3_newton_end::diverged;
    };
    return HXL3_iterate_newton(propose, judge, [&] { return take(step_, system_); });
  }

  // What the step will leave of the squares, as far as the equations are linear.
  double find_rest(double share) {
    double before = 0.0, after = 0.0;
    for (std::size_t i = 0; i < rest_.size(); ++i) {
      const equation& each = system_.equations()[i];
      const double missed = each.residual - share * asked_[i];
      rest_[i] = missed + each.change_by(step_);
      before += missed * missed;
      after += rest_[i] * rest_[i];
    }
    return after / before;
  }

  // Of each equation that isn't met, one body. False when all of them are free.
  bool let_go(kind last_kind, bool of_others = false) {
    constexpr double clearly = 0.3;
    double greatest = 0.0, greatest_held = 0.0;
    for (std::size_t i = 0; i < rest_.size(); ++i) {
      const double rest = std::abs(rest_[i]);
      chosen_[i] = rest == 0.0 ? none : body_to_let_go(system_.equations()[i], last_kind, of_others);
      greatest = std::max(greatest, rest);
      if (chosen_[i] != none) greatest_held = std::max(greatest_held, rest);
    }
    if (greatest_held <= HXL3_hardly_crossing * greatest) return false;
    for (std::size_t i = 0; i < rest_.size(); ++i)
      if (chosen_[i] != none && std::abs(rest_[i]) > clearly * greatest_held)
        let_go(chosen_[i], system_.equations()[i], last_kind);
    return true;
  }

  // That with the fewest ties, or the other one. What alone can meet the equation is free in any case.
  int body_to_let_go(const equation& pulling, kind last_kind, bool of_others) const {
    const kind first_kind = first_kind_of(pulling);
    int chosen = none;
    for (std::size_t i = 0; i < pulling.columns.size(); ++i) {
      const int body = body_of_[pulling.columns[i]];
      if (!pulls(pulling, i) || !may_go(pulling.columns[i], first_kind, last_kind) || body == chosen)
        continue;
      if (chosen == none || moves_before(body, chosen) != of_others) chosen = body;
    }
    return chosen;
  }
  void let_go(int chosen, const equation& pulling, kind last_kind) {
    const kind first_kind = first_kind_of(pulling);
    for (int column = 0; column < system_.unknown_count(); ++column)
      if (body_of_[column] == chosen && may_go(column, first_kind, last_kind)) normal_.held()[column] = false;
  }
  // Of two with as many, the one further along the axes, whichever was made first.
  bool moves_before(int body, int other) const {
    if (ties_[body] != ties_[other]) return ties_[body] < ties_[other];
    if (std::max(body, other) >= std::ssize(start_.movers)) return body > other;  // places on curves
    const HXL3_vec_3d apart = start_.movers[body].body.start - start_.movers[other].body.start;
    for (const double part : {apart.x, apart.y, apart.z})
      if (!HXL3_is_zero_length(part)) return part > 0.0;
    return body > other;
  }
  static bool pulls(const equation& pulling, std::size_t i) {
    return std::abs(pulling.derivatives[i]) > HXL3_hardly_crossing;
  }
  kind first_kind_of(const equation& pulling) const {
    kind first = kind::parameter;
    for (std::size_t i = 0; i < pulling.columns.size(); ++i)
      if (pulls(pulling, i)) first = std::min(first, system_.unknown_kinds()[pulling.columns[i]]);
    return first;
  }
  bool may_go(int column, kind first_kind, kind last_kind) const {
    const kind own = system_.unknown_kinds()[column];
    return normal_.held()[column] && (own == first_kind || own <= last_kind);
  }

  double way_gone() {
    system_.save(now_);
    double longest = 0.0;
    for (const HXL3_subdiagram_state::mover& each : now_.movers)
      longest = std::max(longest, each.body.way(system_.length_per_radian()));
    return longest;
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations& normal_;
  const bool can_turn_;
  std::vector<int> body_of_;  // of each column
  std::vector<int> ties_;     // of each body
  std::vector<double> step_, gradient_;
  std::vector<double> asked_, rest_;  // of each equation, at the start and after a step
  std::vector<int> chosen_;           // that of each equation
  HXL3_subdiagram_state start_, now_;
  double farthest_ = 0.0, close_by_ = 0.0;
  HXL3_subdiagram_state found_;  // so far the nearest place
  kind found_by_ = kind::translation;
  double nearest_ = std::numeric_limits<double>::infinity();
  int steps_left_;  // what takes more isn't a small change
};

HXL3_termination run(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                     std::initializer_list<kind> kinds, bool tries_again = true) {
  HXL3_subdiagram_state start;
  system.save(start);
  const HXL3_termination end = least_motion(system, normal).run(kinds, tries_again);
  std::ranges::fill(normal.weights(), 1.0);
  if (end != HXL3_termination::solved || HXL3_keep_radii(system, normal)) return end;
  system.restore(start);
  return HXL3_termination::stuck;
}

}  // namespace

void HXL3_turn_first(HXL3_subdiagram& system, HXL3_normal_equations& normal, double nearly) {
  std::ranges::transform(system.unknown_kinds(), normal.held(), normal.held().begin(),
                         [](kind each, char is_held) { return is_held || each != kind::rotation; });
  std::vector<double> step(system.unknown_count());
  const auto propose = [&] {
    for (const equation& each : system.equations())
      if (!is_direction(each, system)) std::ranges::fill(each.derivatives, 0.0);
    normal.read(system);
    normal.solve(HXL3_damping, step);
    return length(step);
  };
  const auto judge = [&](double, bool) {
    return error_of_directions(system) <= nearly ? HXL3_newton_end::converged : HXL3_newton_end::running;
  };
  HXL3_iterate_newton(propose, judge, [&] { return take(step, system); });
  system.evaluate();
}

HXL3_termination HXL3_move_least(HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  return run(system, normal, {kind::translation, kind::rotation, kind::radius});
}
HXL3_termination HXL3_move_less(HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  return run(system, normal, {kind::translation, kind::rotation, kind::radius}, false);
}
HXL3_termination HXL3_shift_least(HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  return run(system, normal, {kind::translation});
}

bool HXL3_keep_radii(HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  const double nothing = 1e3 * HXL3_linear_resolution();
  HXL3_subdiagram_state found;
  system.save(found);
  HXL3_subdiagram_state kept = found;
  std::vector<std::pair<HXL3_scalar_unknown*, HXL3_parameter_range>> changed;
  bool has_vanished = false;
  for (HXL3_subdiagram_state::mover& each : kept.movers) {
    if (!HXL3_may_have_any_radius(*each.node)) continue;
    const double before = each.start_number - each.node->as_any_g_node()->geometry->growth_since_start();
    if (HXL3_is_zero_length(each.number - before)) continue;
    has_vanished |= each.number < nothing;
    each.number = before;
    HXL3_scalar_unknown& radius = system.entry(*each.node).number;
    changed.emplace_back(&radius, std::exchange(radius.range, {before, before, false}));
  }
  if (changed.empty()) return true;
  system.restore(kept);
  const bool is_solved = HXL3_descend(system, normal, HXL3_briefly) == HXL3_termination::solved;
  for (const auto& [radius, range] : changed) radius->range = range;
  if (is_solved) return true;
  system.restore(found);
  system.evaluate();
  return !has_vanished;
}
