#include "numeric/minimisation.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <span>
#include <utility>
#include <vector>

#include "foundation/dense_kernels.h"
#include "foundation/globals.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/normal_equations.h"

namespace {

// A number for each column of the system: a step, or the derivatives of something.
using columns = std::vector<double>;

double length_of(std::span<const HXL3_subdiagram::equation> distances) {
  double sum = 0.0;
  for (const HXL3_subdiagram::equation& each : distances) sum += each.residual * each.residual;
  return std::sqrt(sum);
}

// Imagine a spring in place of each distance. The springs pull at the geometry, and the equations hold it by
// forces of their own. The distances are as small as they get where all of this is in balance, and any other
// place that the equations allow would stretch the springs.
//
// A step goes where the springs would come to rest if the geometry moved as straight, and the pull changed as
// evenly, as here. From there it returns to where the equations hold. If that is too far, or the springs are
// longer there, the next step is a shorter one. So the geometry slides into its place without a jump, and
// wherever that ends, the equations hold.
class held_descent {
 public:
  held_descent(HXL3_subdiagram& system, std::span<const char> kept)
      : system_(system),
        normal_(system),
        kept_(kept),
        forces_(system.equations().size()),
        pull_(system.unknown_count()),
        rest_(pull_),
        allowed_(pull_),
        direction_(pull_),
        change_(pull_),
        step_(pull_),
        gone_(pull_) {}

  // False when it mustn't go on.
  bool run(double longest_step, const std::function<bool()>& goes_on) {
    constexpr int max_steps = 300;
    if (!system_.evaluate()) return false;
    stay_here();
    const HXL3_subdiagram_state start = here_.places;
    const double at_start = distance_;
    longest_step_ = longest_step;
    radius_ = std::min(distance_, longest_step_);
    bool may_go_on = true;
    for (int i = 0; may_go_on && i < max_steps && distance_ > tiny_ && advance(); ++i)
      may_go_on = !goes_on || goes_on();
    if ((at_start - distance_) * (at_start + distance_) <= 2.0 * hardly_more_than_rounding())
      system_.restore(start);  // what turns freely would do so for nothing
    return may_go_on;
  }

  // How strongly the equations hold each column where it ends.
  columns strains() {
    system_.evaluate();
    balance_forces();
    columns strains(step_.size());
    for (std::size_t i = 0; i < forces_.size(); ++i) {
      const HXL3_subdiagram::equation& held = system_.equations()[i];
      for (std::size_t k = 0; k < held.columns.size(); ++k)
        strains[held.columns[k]] += std::abs(forces_[i] * held.derivatives[k]);
    }
    return strains;
  }

 private:
  void stay_here() {
    system_.save(here_);
    distance_ = distance();
    flat_ = 1e-4 * distance_ / system_.size();
    slight_pull_ = 0.1 * flat_ * tiny_;
  }
  double distance() const { return length_of(system_.goals()); }

  double lost_in_rounding() const { return 1e-16 * distance_ * distance_; }

  double hardly_more_than_rounding() const { return 1e3 * lost_in_rounding(); }

  // False when nothing is left to gain.
  bool advance() {
    // What lies in a row, such as a stretched chain of thousands, would take as many as it has links: for
    // hardly anything.
    constexpr std::size_t most_parts = 30;
    constexpr double worth_a_step = 1e-3;  // of the distance
    constexpr int most_idle = 8;           // what has slipped off a summit gains more by then
    double expected = propose(
        pull_, {HXL3_only_rounding * distance_, HXL3_only_rounding * distance_ * distance_, most_parts});
    if (length(step_) < rough_ && expected <= hardly_more_than_rounding())  // a summit is in balance too
      expected = propose(any_slight_pull(), {1e-3 * slight_pull_, 0.0, most_parts});
    const double way = length(step_);
    if (way < tiny_) return false;
    const double before = distance_;
    try_step(expected, way);
    n_idle_ = distance_ < (1.0 - worth_a_step) * before || way > 0.9 * longest_step_ ? 0 : n_idle_ + 1;
    return n_idle_ < most_idle;
  }

  void try_step(double expected, double way) {
    gone_ = step_;
    system_.take_step(step_.data());
    const bool has_returned = return_to_equations(way);
    const double gained = 0.5 * (distance_ - distance()) * (distance_ + distance());
    const double rounding = 0.1 * tiny_ * distance_;
    if (has_returned && gained > 0.1 * expected - rounding) {
      if (gained > 0.5 * expected) radius_ = std::min(std::max(radius_, 3.0 * way), longest_step_);
      stay_here();
    } else {
      radius_ = 0.25 * way;
      // Between two walls the equations see only the one that was met last. What ran into the other one, and
      // was pushed back to where it came from, goes on with that one in sight.
      const bool is_back = has_returned && length(gone_) < HXL3_slight * way && std::abs(gained) <= rounding;
      if (is_back)
        system_.save(here_);
      else
        system_.restore(here_);
    }
  }

  // When a step is good enough.
  struct enough {
    double pull;  // that is left
    double gain;  // of its last part
    std::size_t parts;
  };

  // Finds the step by which the geometry gives in to the pull. Answers what it should gain.
  double propose(const columns& pull, const enough& is_enough) {
    double gained = 0.0;
    const double part = keep_within_limits([&] {
      balance_forces();
      gained = find_step(pull, is_enough);
    });
    return part * gained;
  }

  // Finds a step anew as long as numbers would leave their range by it. Answers the part that can be taken.
  double keep_within_limits(auto find) {
    std::ranges::fill(normal_.held(), false);
    std::ranges::copy(kept_, normal_.held().begin());
    do find();
    while (system_.hold_at_limits(step_.data(), normal_.held()));
    return system_.limit_step(step_);
  }

  // By the shortest way. False when it is longer than that. Where the equations hardly slope, it takes many
  // steps, and rounding ends them early.
  bool return_to_equations(double longest) {
    constexpr double close = 0.1;  // resolutions
    const double exact = HXL3_rounding_error();
    double way = 0.0;
    for (int i = 0; way <= longest; ++i) {
      if (!system_.evaluate()) return false;
      const double error = HXL3_greatest_error(system_);
      if (error <= exact) return true;
      if (i == HXL3_most_steps) return error <= close;
      normal_.read(system_);
      keep_within_limits([this] { normal_.solve(HXL3_only_rounding, step_); });
      way += length(step_);
      add_scaled(gone_, 1.0, step_);
      system_.take_step(step_.data());
    }
    return false;
  }

  // --- Springs and forces ---

  // What all of them together do in each column: the derivatives of half the squared distances, and of the
  // equations times their forces.
  void find_pull(columns& pull) const {
    std::ranges::fill(pull, 0.0);
    for (const HXL3_subdiagram::equation& each : system_.goals()) each.add_to(pull, each.residual);
    for (std::size_t i = 0; i < forces_.size(); ++i) system_.equations()[i].add_to(pull, forces_[i]);
  }

  // Here the forces take up all of the pull that they can; the second time what rounding has left.
  void balance_forces() {
    normal_.read(system_);
    normal_.solve(HXL3_damping, allowed_);  // so that it can be solved again
    std::ranges::fill(forces_, 0.0);
    find_pull(pull_);
    for (int k = 0; k < 2; ++k) {
      normal_.solve_again(pull_, allowed_);
      for (std::size_t i = 0; i < forces_.size(); ++i)
        forces_[i] += system_.equations()[i].change_by(allowed_);
      find_pull(pull_);
    }
  }

  // By how much the pull changes along the direction, while the forces stay the same. Answers how strongly it
  // rises. What is level but for rounding counts as rising a little, so that it isn't moved far for nothing.
  double find_change() {
    const double part = 1e-6 * system_.size() / length(direction_);
    std::ranges::transform(direction_, change_.begin(), [part](double x) { return part * x; });
    system_.take_step(change_.data());
    system_.evaluate();
    find_pull(change_);
    system_.restore(here_);
    std::ranges::transform(change_, pull_, change_.begin(),
                           [part](double there, double here) { return (there - here) / part; });
    const double square = dot(direction_, direction_), curvature = dot(change_, direction_);
    if (std::abs(curvature) >= flat_ * square) return curvature;
    add_scaled(change_, flat_ - curvature / square, direction_);
    return flat_ * square;
  }

  // --- The next step ---

  // Conjugate gradients within a radius (Steihaug 1983), along what the equations allow (Gould, Hribar and
  // Nocedal 2001). They end early: what hardly pulls needn't move. Answers what the step should gain.
  double find_step(const columns& pull, const enough& is_enough) {
    std::ranges::fill(step_, 0.0);
    std::ranges::fill(direction_, 0.0);
    rest_ = pull;
    double slope = find_allowed(), share = 0.0, gained = 0.0;
    const double least_slope =
        std::max(is_enough.pull * is_enough.pull, slope * std::min(0.01, std::sqrt(slope) / system_.size()));
    for (std::size_t i = 0; i < is_enough.parts && slope > least_slope; ++i) {
      for (std::size_t k = 0; k < step_.size(); ++k) direction_[k] = share * direction_[k] - allowed_[k];
      const double gained_before = gained;
      if (!go_along_direction(slope, find_change(), gained)) break;
      if (gained - gained_before < is_enough.gain) break;
      const double before = slope;
      slope = find_allowed();
      share = slope / before;
    }
    return gained;
  }

  // To where the slope ends, and adds what that should gain. False when it is at the edge before.
  bool go_along_direction(double slope, double curvature, double& gained) {
    const double to_edge = part_to_edge();
    const bool ends_inside = slope < to_edge * curvature;
    const double part = ends_inside ? slope / curvature : to_edge;
    add_scaled(step_, part, direction_);
    gained += part * (slope - 0.5 * part * curvature);
    if (ends_inside) add_scaled(rest_, part, change_);
    return ends_inside;
  }

  // The part of the pull that only the damping resists. The second time takes out what was left of the other.
  // Answers its square.
  double find_allowed() {
    allowed_ = rest_;
    for (int k = 0; k < 2; ++k) {
      normal_.solve_again(allowed_, allowed_);
      for (double& column : allowed_) column *= -HXL3_damping;
    }
    return dot(allowed_, allowed_);
  }

  double part_to_edge() const {
    const double a = dot(direction_, direction_), b = dot(step_, direction_);
    return (std::sqrt(b * b + a * (radius_ * radius_ - dot(step_, step_))) - b) / a;
  }

  columns any_slight_pull() {
    columns pull(step_.size());
    for (double& column : pull) column = slight_pull_ * (random_.uniform() - 0.5);
    return pull;
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations normal_;
  const std::span<const char> kept_;
  const double tiny_ = 1e-2 * HXL3_linear_resolution();
  const double rough_ = 1e-9 * system_.size();

  HXL3_subdiagram::evaluated_places
      here_;  // where the equations hold, and the distances are shorter than before
  double distance_ = 0.0;
  double flat_ = 0.0;         // a curvature that can't be told from none
  double slight_pull_ = 0.0;  // too weak to move anything but what stands on a summit
  double longest_step_ = 0.0;
  double radius_ = 0.0;  // of the next step
  int n_idle_ = 0;       // steps that gain hardly anything
  columns forces_;       // of the equations
  columns pull_;         // of springs and forces
  columns rest_;         // of the pull, after the step so far
  columns allowed_;      // the part of it that the equations don't feel
  columns direction_;    // in which the step goes on
  columns change_;       // of the pull along that
  columns step_;
  columns gone_;  // by the last step, and back to the equations
  HXL3_random random_;
};

// Steps of Newton's method that lead much closer each time, and get much shorter: else they would lead to
// another place than where the first one went.
class close_approach {
 public:
  close_approach(HXL3_subdiagram& system, HXL3_normal_equations& normal, std::span<const char> kept)
      : system_(system), normal_(normal), kept_(kept), step_(system.unknown_count()), rest_(step_) {}

  bool meet() { return converge(true); }
  // What the equations leave open goes straight to where the distances are in balance, and the rest returns
  // to where the equations hold.
  HXL3_goal_step slide(double longest_way) {
    HXL3_subdiagram_state start;
    system_.save(start);
    columns free(step_.size());
    const double left = HXL3_distance_to_goals(system_);
    find_free_step(free);
    const double way = longest_way_by(free);
    if (way <= HXL3_hardly_any * left) return HXL3_goal_step::blocked;
    add_scaled(step_, std::min(1.0, longest_way / way), free);
    system_.limit_step(step_);
    system_.take_step(step_.data());
    if (converge(false) && HXL3_distance_to_goals(system_) < left) return HXL3_goal_step::closer;
    system_.restore(start);
    return HXL3_goal_step::diverged;
  }
  bool meet_in_parts() {
    HXL3_subdiagram_state start;
    system_.save(start);
    for (const int parts : {2, 4, 8}) {
      int left = parts;
      while (left > 1 && go(1.0 / left)) --left;
      if (left == 1 && meet()) return true;
      system_.restore(start);
    }
    return false;
  }

 private:
  bool converge(bool are_distances_asked) {
    constexpr double much = 0.5;
    const double exact = HXL3_rounding_error() * HXL3_linear_resolution();
    HXL3_subdiagram_state start;
    system_.save(start);
    double left = error(are_distances_asked), way = std::numeric_limits<double>::infinity();
    for (int i = 0; i < HXL3_most_steps && left > exact; ++i) {
      find_step(are_distances_asked);
      const double way_before = std::exchange(way, length(step_));
      if (way > much * way_before && way > HXL3_hardly_any * system_.size()) break;
      if (turns_far()) break;
      system_.take_step(step_.data());
      const double before = std::exchange(left, error(are_distances_asked));
      if (!(left < much * before)) break;
    }
    if (left <= 10.0 * exact) return true;
    system_.restore(start);
    return false;
  }
  double error(bool are_distances_asked) {
    if (!system_.evaluate()) return std::numeric_limits<double>::infinity();
    return length_of(are_distances_asked ? system_.all_equations() : system_.equations());
  }
  void find_step(bool are_distances_asked) {
    constexpr double damping =
        1e-12;  // more would hold a row of a thousand triangles, so easily does it bend
    are_distances_asked ? normal_.read_with_goals(system_) : normal_.read(system_);
    std::ranges::fill(normal_.held(), false);
    std::ranges::copy(kept_, normal_.held().begin());
    do normal_.solve(damping, step_);
    while (system_.hold_at_limits(step_.data(), normal_.held()));
    take_out_rounding(are_distances_asked ? system_.all_equations() : system_.equations(), damping);
    system_.limit_step(step_);
  }
  // Held by so little, what the equations leave open would go astray by it.
  void take_out_rounding(std::span<const HXL3_subdiagram::equation> equations, double damping) {
    for (int k = 0; k < 2; ++k) {
      for (std::size_t i = 0; i < rest_.size(); ++i) rest_[i] = damping * normal_.weights()[i] * step_[i];
      for (const HXL3_subdiagram::equation& each : equations)
        each.add_to(rest_, each.residual + each.change_by(step_));
      normal_.solve_again(rest_, rest_);
      add_scaled(step_, 1.0, rest_);
    }
  }
  // Of any body. A turn counts as much as the system's length per radian says.
  double longest_way_by(const columns& step) const {
    const std::span<const int> firsts = system_.column_blocks();
    double longest = 0.0;
    for (std::size_t i = 0; i < firsts.size(); ++i) {
      const std::size_t end = i + 1 < firsts.size() ? firsts[i + 1] : step.size();
      longest = std::max(longest, length(std::span(step).subspan(firsts[i], end - firsts[i])));
    }
    return longest;
  }
  // By conjugate gradients (Hestenes and Stiefel 1952), while all columns have the weights by which the
  // distances feel them. The step of the equations is beside.
  void find_free_step(columns& free) {
    constexpr int most_parts = 6;         // as many as a body has freedoms
    constexpr double least_slope = 1e-2;  // of the steepest: a tenth of the pull is left
    columns pull(free.size()), allowed(pull), direction(pull), change(pull);
    std::ranges::fill(normal_.weights(), HXL3_hardly_any);
    for (const HXL3_subdiagram::equation& each : system_.goals()) {
      each.add_to(pull, each.residual);
      for (std::size_t k = 0; k < each.columns.size(); ++k)
        normal_.weights()[each.columns[k]] += each.derivatives[k] * each.derivatives[k];
    }
    normal_.read(system_);
    normal_.solve(HXL3_damping, step_);
    double slope = 0.0, steepest = 0.0;
    for (int part = 0; part < most_parts; ++part) {
      give_way(pull, allowed);
      const double before = std::exchange(slope, -dot(pull, allowed));
      steepest = std::max(steepest, slope);
      if (slope <= least_slope * steepest) break;
      const double share = part > 0 ? slope / before : 0.0;
      for (std::size_t i = 0; i < free.size(); ++i) direction[i] = allowed[i] + share * direction[i];
      std::ranges::fill(change, 0.0);
      for (const HXL3_subdiagram::equation& each : system_.goals())
        each.add_to(change, each.change_by(direction));
      const double way = slope / dot(direction, change);
      add_scaled(free, way, direction);
      add_scaled(pull, way, change);
    }
    std::ranges::fill(normal_.weights(), 1.0);
  }
  // To a pull, as far as the equations don't resist it. The second time, hardly anything is left of what they
  // do.
  void give_way(columns pull, columns& allowed) {
    for (int k = 0; k < 2; ++k) {
      normal_.solve_again(pull, allowed);
      for (std::size_t i = 0; i < allowed.size(); ++i) {
        allowed[i] *= HXL3_damping;
        pull[i] = -allowed[i] * normal_.weights()[i];
      }
    }
  }
  // Further than the tangent can tell.
  bool turns_far() const {
    for (std::size_t i = 0; i < step_.size(); ++i)
      if (system_.unknown_kinds()[i] == HXL3_unknown_kind::rotation &&
          std::abs(step_[i]) > system_.length_per_radian())
        return true;
    return false;
  }
  // Along the tangent, and to where the equations hold.
  bool go(double part) {
    error(true);
    find_step(true);
    if (turns_far()) return false;
    for (double& column : step_) column *= part;
    system_.take_step(step_.data());
    return converge(false);
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations& normal_;
  const std::span<const char> kept_;
  columns step_;
  columns rest_;  // of the pull, and then of the step
};

}  // namespace

bool HXL3_reach_goals(HXL3_subdiagram& system, HXL3_normal_equations& normal, std::span<const char> kept) {
  close_approach approach(system, normal, kept);
  if (approach.meet()) return true;
  // From one side of a corner, the way along its other one can't be seen.
  HXL3_subdiagram_state start;
  system.save(start);
  for (const int parameter : {0, 1}) {
    HXL3_subdiagram_state turned = start;
    if (!turned.turn_corners(parameter)) continue;
    system.restore(turned);
    if (approach.meet()) return true;
    system.restore(start);
  }
  return false;
}

bool HXL3_reach_goals_in_steps(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                               std::span<const char> kept) {
  return close_approach(system, normal, kept).meet_in_parts();
}

HXL3_goal_step HXL3_step_towards_goals(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                       double longest_way) {
  return close_approach(system, normal, {}).slide(longest_way);
}

double HXL3_distance_to_goals(HXL3_subdiagram& system) {
  return system.evaluate() ? length_of(system.goals()) : std::numeric_limits<double>::infinity();
}

std::vector<double> HXL3_constraint_forces(HXL3_subdiagram& system) {
  return held_descent(system, {}).strains();
}

void HXL3_minimise(HXL3_subdiagram& system, double longest_step, std::span<const char> kept,
                   const std::function<bool()>& goes_on) {
  if (system.goals().empty()) return;
  held_descent descent(system, kept);
  HXL3_subdiagram_state start, nearest;
  system.save(start);
  if (!descent.run(longest_step, goes_on) || start.help_places.empty()) return;
  system.save(nearest);
  // Where it began or ended in a corner, another side of that may lead closer.
  const auto try_beside = [&](HXL3_subdiagram_state corner, int parameter) {
    if (!corner.turn_corners(parameter)) return;
    const double left = HXL3_distance_to_goals(system);
    system.restore(corner);
    descent.run(longest_step, goes_on);
    if (HXL3_distance_to_goals(system) < left)
      system.save(nearest);
    else
      system.restore(nearest);
  };
  for (const int parameter : {0, 1}) {
    try_beside(start, parameter);
    try_beside(nearest, parameter);
  }
}
