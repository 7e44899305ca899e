/*
 * Finds a line that is perpendicular to two values at once, by Newton's method for the places, the
 * normal and the signed distance along it together. Each round locates the places, states
 * residuals and derivatives, and tests them before it solves for a step, since solving replaces
 * the residuals. The sign of the normal is left open during the walk and settled in the answer, by
 * the normal of a surface or plane where there is one.
 */
#include "values/normal_search.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/shared_normal.h"

HXL3_vec_3d HXL3_normal_across(const std::array<const HXL3_moving_place*, 2>& places,
                               const std::array<HXL3_surface_evaluation, 2>& now) {
  // A second place with two slides is asked first; otherwise the first place is.
  for (const int end : {places[1]->slide_count() == 2 ? 1 : 0, places[1]->slide_count() == 2 ? 0 : 1}) {
    const HXL3_moving_place& place = *places[end];
    std::array<HXL3_vec_3d, 4> ways;
    int count = 0;
    for (int i = 0; i < place.count(); ++i)
      if (const HXL3_vec_3d& along = i == 0 ? now[end].u : now[end].v; length(along) > HXL3_singular)
        ways[count++] = unit(along);
    for (int i = 0; i < place.slide_count(); ++i) ways[count++] = place.slide(i);
    const HXL3_vec_3d normal = cross(ways[0], ways[1]);
    // Where a tangent vanished, fewer than two ways may be left, and nearly parallel ones hardly
    // fix a normal: then the other place is tried.
    if (count == 2 && length(normal) > HXL3_hardly_crossing) return unit(normal);
  }
  return {};
}

namespace {

// What is looked for is also how far the second place lies ahead along the normal.
class search : HXL3_shared_normal {
 public:
  search(const HXL3_moving_place& first, const HXL3_moving_place& second,
         const std::array<HXL3_moving_place::parameters, 2>& from, bool lie_along, double most_lean)
      : HXL3_shared_normal(first, second, from, lie_along), most_lean_(most_lean) {}

  std::optional<HXL3_places_on_normal> run() {
    constexpr int most_steps = 40;
    if (across_count_ == 0 || !start()) return std::nullopt;
    ahead_ = dot(offset_, normal_);
    for (int step = 0; step < most_steps; ++step) {
      if (!locate()) return std::nullopt;
      state();
      if (is_met()) return answer();
      solve(matrix_, right_, size_);
      // The system was solved for the residuals themselves, so the Newton step is its negative.
      // The distance then moves by the same factor that take_step returns.
      for (double& each : right_) each = -each;
      ahead_ += take_step(right_.data(), right_.data() + count_) * right_[count_ + across_count_];
    }
    return std::nullopt;
  }

 private:
  static constexpr int most = 8;

  // The rows: no offset but along the normal, which is perpendicular to all tangents, and a unit vector.
  void state() {
    size_ = count_ + across_count_ + 1;
    for (auto& row : matrix_) row.fill(0.0);
    const int first_normal = count_, ahead = count_ + across_count_;
    scale_ = std::abs(ahead_);
    for (int k = 0; k < count_; ++k) scale_ = std::max(scale_, unknowns_[k].speed);
    int row = 0;
    for (int i = 0; i < across_count_; ++i, ++row) {
      const HXL3_vec_3d& axis = across_[i];
      right_[row] = dot(offset_, axis) - ahead_ * dot(normal_, axis);
      for (int k = 0; k < count_; ++k)
        matrix_[row][k] = (unknowns_[k].end == 0 ? -1.0 : 1.0) * dot(tangent(unknowns_[k]), axis);
      // Only the normal's own component along this axis counts, as the axes are perpendicular to
      // each other. At distance 0 this part vanishes, and the rows below alone hold the normal.
      matrix_[row][first_normal + i] = -ahead_;
      matrix_[row][ahead] = -dot(normal_, axis);
    }
    for (int k = 0; k < count_; ++k, ++row) {
      const HXL3_vec_3d along = tangent(unknowns_[k]);
      right_[row] = dot(along, normal_);
      for (int i = 0; i < across_count_; ++i) matrix_[row][first_normal + i] = dot(along, across_[i]);
      for (int j = 0; j < count_; ++j) matrix_[row][j] = dot(bend(unknowns_[k], unknowns_[j]), normal_);
    }
    // Half the square, so that the derivative is the normal itself: a length of 1.1 leaves 0.105.
    right_[row] = 0.5 * (dot(normal_, normal_) - 1.0);
    for (int i = 0; i < across_count_; ++i) matrix_[row][first_normal + i] = dot(normal_, across_[i]);
  }

  // Of what leans as the model was rounded, no step makes that less.
  bool is_met() {
    constexpr double exact = 1e-13;
    // The tolerance for the offset grows with the coordinates: at 1000 from the origin it is 1e-9.
    // The last turn is saved before the maximum is gathered anew.
    const double size = std::max({length(now_[0].point), length(now_[1].point), scale_}),
                 last_turn = std::exchange(turn_, 0.0);
    double offset = 0.0;
    for (int row = 0; row < size_; ++row) {
      double& off = row < across_count_ ? offset : turn_;
      off = std::max(off, std::abs(right_[row]));
    }
    if (offset > 10.0 * exact * size) return false;
    // A larger lean is accepted only once it has stopped shrinking. In the first round the last
    // turn is infinite, so that can't happen yet.
    return turn_ <= 1e-11 || (turn_ <= most_lean_ && turn_ > HXL3_clearly_less * last_turn);
  }

  // The normal always looks the same way from the same places.
  std::optional<HXL3_places_on_normal> answer() const {
    // Without a normal to compare with, the distance decides: -3 becomes 3 and the way is
    // reversed. With one, the distance may stay below 0.
    const double facing = dot(HXL3_normal_across(places_, now_), normal_),
                 sign = (facing == 0.0 ? ahead_ : facing) < 0.0 ? -1.0 : 1.0;
    HXL3_places_on_normal found{
        .points = {}, .way = unit(sign * normal_), .ahead = sign * ahead_, .lean = turn_};
    tell(found.at, found.points);
    return found;
  }

  const double most_lean_;
  double ahead_ = 0.0, scale_ = 1.0;
  double turn_ = std::numeric_limits<double>::infinity();  // by which the normal is off
  int size_ = 0;
  std::array<std::array<double, most>, most> matrix_;
  // The residuals until the system is solved, then the step: first the places, then the normal,
  // last the distance.
  std::array<double, most> right_;
};

}  // namespace

std::optional<HXL3_places_on_normal> HXL3_find_common_normal(
    const HXL3_moving_place& first, const HXL3_moving_place& second,
    const std::array<HXL3_moving_place::parameters, 2>& from, bool lie_along, double most_lean) {
  return search(first, second, from, lie_along, most_lean).run();
}
