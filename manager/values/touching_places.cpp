/*
 * Walks from two given places to where the second one, lying out_ along the shared normal, has the
 * shortest gap left. In each round find_step() has state() set up linear equations and solves
 * them, and try_step() takes the step or goes back. see() derives gap_ and slack_ from the
 * unknowns and the normal, so it has to follow a change of either. There is no result if the start
 * fails or the conditions aren't met to 1e-9.
 */
#include "values/touching_places.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/shared_normal.h"

namespace {

// By sequential quadratic programming, after Han (1977): of what is to be short, the gap, the first
// derivatives are enough.
class search : HXL3_shared_normal {
 public:
  search(const moving_place& first, const moving_place& second,
         const std::array<moving_place::parameters, 2>& from, double out)
      : HXL3_shared_normal(first, second, from, true), out_(out) {}

  std::optional<HXL3_touching_places> run() {
    constexpr int most_steps = 80, most_free_steps = 12;
    constexpr double exact = 1e-9, nearly = 1e-7;
    if (across_count_ == 0) return std::nullopt;
    locate();
    stay_inside();
    if (!start() || !see()) return std::nullopt;
    double damping = 1e-4;
    // A success divides the damping by 5 and a failure multiplies it by 8, so from 1e-4 fifteen
    // failures in a row pass 1e9 and end the loop.
    for (int step = 0, free_steps = 0; step < most_steps && damping < 1e9; ++step) {
      find_step(damping);
      free_steps = is_at_end_ ? 0 : free_steps + 1;
      // A slow approach also counts as arrival after more than twelve steps in a row with nothing
      // held; a held one starts that count anew.
      const bool is_there = step_length() < nearly * (1.0 + length(gap_)) || free_steps > most_free_steps;
      // This answers with the place before the step, which gap_ and slack_ still describe.
      if (is_there && slack_ < exact) return answer();
      damping = try_step() ? 0.2 * damping : std::max(8.0 * damping, 1e-6);
    }
    return slack_ < exact ? std::optional(answer()) : std::nullopt;
  }

 private:
  static constexpr int most = 12;

  double step_length() const {
    double longest = 0.0;
    for (int i = 0; i < count_ + across_count_; ++i) longest = std::max(longest, std::abs(step_[i]));
    return longest;
  }

  // Back again if that makes the gap longer, or violates the conditions by more than it is worth.
  bool try_step() {
    const double *turns = step_.data() + count_, *pulls = turns + across_count_;
    // With a weight above each pull, violating a condition costs more than it can save on the gap.
    // It is raised before the first cost is taken, so that both are weighed alike.
    for (int i = 0; i <= count_; ++i) weight_ = std::max(weight_, 1.5 * std::abs(pulls[i]));
    const auto cost = [this] { return 0.5 * dot(gap_, gap_) + weight_ * slack_; };
    const double before = cost();
    const std::array last_unknowns = unknowns_;
    const HXL3_vec_3d last_normal = normal_;
    take_step(step_.data(), turns);
    stay_inside();
    if (see() && cost() <= before * (1.0 + HXL3_only_rounding)) return true;
    unknowns_ = last_unknowns;
    normal_ = last_normal;
    // The next state() needs the gap of the restored unknowns again.
    see();
    return false;
  }

  bool see() {
    if (!locate()) return false;
    gap_ = offset_ - out_ * normal_;
    // Half of the square, so that the derivative is the normal itself, as in the last row of
    // state().
    slack_ = 0.5 * std::abs(dot(normal_, normal_) - 1.0);
    for (int k = 0; k < count_; ++k) slack_ += std::abs(dot(tangent(unknowns_[k]), normal_));
    return true;
  }

  // How far it is from the ends of what isn't closed, where it doesn't go on.
  std::array<double, 2> limits(const unknown& u) const {
    // The speed turns a length into a parameter. At most a tenth of the range keeps low below
    // high: from 0 to 1, the limits are 0.1 and 0.9 at the tightest.
    const double whole = u.on->high - u.on->low,
                 a_bit = std::min(1e5 * HXL3_linear_resolution() / u.speed, 0.1 * whole);
    const auto limit = [&](bool is_high) {
      const double end = is_high ? u.on->high : u.on->low;
      const bool goes_on = u.on->is_closed || places_[u.end]->next_piece(u.parameter, *u.on, is_high);
      return goes_on ? (is_high ? infinite : -infinite) : is_high ? end - a_bit : end + a_bit;
    };
    return {limit(false), limit(true)};
  }
  void stay_inside() {
    for (int k = 0; k < count_; ++k) {
      const auto [low, high] = limits(unknowns_[k]);
      unknowns_[k].t = std::clamp(unknowns_[k].t, low, high);
    }
  }

  // What would leave is held at its end.
  void find_step(double damping) {
    std::array<bool, 4> held{};
    is_at_end_ = false;
    // What is held stays so in the next pass, which bounds the passes by count_ + 1. Each call
    // starts with nothing held, so an unknown can leave its end again.
    for (bool is_inside = false; !is_inside;) {
      state(damping, held);
      solve(matrix_, step_, 2 * count_ + across_count_ + 1);
      is_inside = true;
      for (int k = 0; k < count_; ++k) {
        const auto [low, high] = limits(unknowns_[k]);
        const double t = unknowns_[k].t;
        if (held[k] || !((t <= low && step_[k] < 0.0) || (t >= high && step_[k] > 0.0))) continue;
        held[k] = is_at_end_ = true;
        is_inside = false;
      }
    }
  }

  // The unknowns are the steps along the tangents, the turn of the normal, and what the conditions pull: that
  // the normal is perpendicular to all tangents, and a unit vector.
  void state(double damping, const std::array<bool, 4>& held) {
    // The rows are count_ steps, across_count_ turns, count_ pulls of the tangents and one of the
    // length. With 2 steps and 2 turns these are rows 0-1, 2-3, 4-5 and 6.
    const int conditions = count_ + across_count_;
    for (auto& row : matrix_) row.fill(0.0);
    step_.fill(0.0);
    std::array<HXL3_vec_3d, 7> by;  // the gap
    for (int k = 0; k < count_; ++k) by[k] = (unknowns_[k].end == 0 ? -1.0 : 1.0) * tangent(unknowns_[k]);
    for (int i = 0; i < across_count_; ++i) by[count_ + i] = -out_ * across_[i];
    // Gives the damping of a turn the measure of a squared length; 1e-6 keeps it above zero where
    // gap_ and out_ vanish.
    const double turn = dot(gap_, gap_) + out_ * out_ + 1e-6;
    for (int a = 0; a < conditions; ++a) {
      for (int b = 0; b < conditions; ++b) matrix_[a][b] = dot(by[a], by[b]);
      matrix_[a][a] += damping * (a < count_ ? 1.0 : turn);
      step_[a] = -dot(by[a], gap_);
    }
    const auto put = [this](int row, int column, double x) {
      matrix_[row][column] = matrix_[column][row] = x;
    };
    for (int k = 0; k < count_; ++k) {
      const HXL3_vec_3d along = tangent(unknowns_[k]);
      step_[conditions + k] = -dot(along, normal_);
      for (int i = 0; i < across_count_; ++i) put(conditions + k, count_ + i, dot(along, across_[i]));
      for (int j = 0; j < count_; ++j) put(conditions + k, j, dot(bend(unknowns_[k], unknowns_[j]), normal_));
    }
    const int length = conditions + count_;
    step_[length] = 0.5 * (1.0 - dot(normal_, normal_));
    for (int i = 0; i < across_count_; ++i) put(length, count_ + i, dot(normal_, across_[i]));
    // This comes last because it clears entries written above. Row k then says that the step is 0,
    // while the condition on its tangent still binds the normal.
    for (int k = 0; k < count_; ++k) {
      if (!held[k]) continue;
      for (int i = 0; i <= length; ++i) put(i, k, 0.0);
      matrix_[k][k] = 1.0;
      step_[k] = 0.0;
    }
  }

  HXL3_touching_places answer() const {
    HXL3_touching_places found{.points = {}, .normal = unit(normal_), .gap = gap_, .is_at_end = is_at_end_};
    tell(found.at, found.points);
    return found;
  }

  static constexpr double infinite = std::numeric_limits<double>::infinity();
  const double out_;
  HXL3_vec_3d gap_;
  double slack_ = 0.0;   // by which the conditions don't hold
  double weight_ = 0.0;  // of that, against the gap
  bool is_at_end_ = false;
  std::array<std::array<double, most>, most> matrix_;
  std::array<double, most> step_;
};

}  // namespace

std::optional<HXL3_touching_places> HXL3_find_touching_places(
    const HXL3_moving_place& first, const HXL3_moving_place& second,
    const std::array<HXL3_moving_place::parameters, 2>& from, double out) {
  return search(first, second, from, out).run();
}
