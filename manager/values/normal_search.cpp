#include "values/normal_search.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "foundation/globals.h"

HXL3_vec_3d HXL3_normal_across(const std::array<const HXL3_moving_place*, 2>& places,
                               const std::array<HXL3_surface_evaluation, 2>& now) {
  constexpr double least_sine = 1e-3;
  for (const int end : {places[1]->slide_count() == 2 ? 1 : 0, places[1]->slide_count() == 2 ? 0 : 1}) {
    const HXL3_moving_place& place = *places[end];
    std::array<HXL3_vec_3d, 4> ways;
    int count = 0;
    for (int i = 0; i < place.count(); ++i)
      if (const HXL3_vec_3d& along = i == 0 ? now[end].u : now[end].v; length(along) > HXL3_singular)
        ways[count++] = unit(along);
    for (int i = 0; i < place.slide_count(); ++i) ways[count++] = place.slide(i);
    const HXL3_vec_3d normal = cross(ways[0], ways[1]);
    if (count == 2 && length(normal) > least_sine) return unit(normal);
  }
  return {};
}

namespace {

using moving_place = HXL3_moving_place;

// The unknowns are the parameters of both places, the normal, by its components across what slides freely,
// and how far the second place lies ahead along it.
class search {
 public:
  search(const moving_place& first, const moving_place& second,
         const std::array<moving_place::parameters, 2>& from, bool lie_along)
      : places_{&first, &second}, free_(first, second, lie_along) {
    for (const int end : {0, 1})
      for (int i = 0; i < places_[end]->count(); ++i) {
        unknowns_[count_++] = {end, i, from[end][i], &places_[end]->piece_at(i, from[end][i])};
      }
    add_across();
  }

  std::optional<HXL3_places_on_normal> run() {
    constexpr int most_steps = 40;
    if (across_count_ == 0 || !start()) return std::nullopt;
    for (int step = 0; step < most_steps; ++step) {
      if (!state()) return std::nullopt;
      if (is_met()) return answer();
      solve();
      take_step();
    }
    return std::nullopt;
  }

 private:
  static constexpr int most = 8;
  struct unknown {
    int end = 0, parameter = 0;
    double t = 0.0;
    const moving_place::piece* on = nullptr;
    double speed = 1.0;
  };

  // The directions that are left when nothing slides.
  void add_across() {
    const HXL3_vec_3d axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    for (int n = free_.count(); n < 3; ++n) {
      HXL3_vec_3d best;
      for (const HXL3_vec_3d& axis : axes) {
        HXL3_vec_3d rest = free_.across(axis);
        for (int i = 0; i < across_count_; ++i) rest -= dot(rest, across_[i]) * across_[i];
        if (length(rest) > length(best)) best = rest;
      }
      across_[across_count_++] = unit(best);
    }
  }

  void locate() {
    for (const int end : {0, 1}) {
      moving_place::parameters at{};
      moving_place::pieces_at on{};
      for (int k = 0; k < count_; ++k)
        if (unknowns_[k].end == end) {
          at[unknowns_[k].parameter] = unknowns_[k].t;
          on[unknowns_[k].parameter] = unknowns_[k].on;
        }
      now_[end] = places_[end]->evaluate(at, on);
    }
    offset_ = free_.across(now_[1].point - now_[0].point);
  }
  HXL3_vec_3d along(const unknown& of) const {
    return free_.across(of.parameter == 0 ? now_[of.end].u : now_[of.end].v);
  }
  HXL3_vec_3d bend(const unknown& of, const unknown& by) const {
    if (of.end != by.end) return {};
    const HXL3_surface_evaluation& e = now_[of.end];
    return free_.across(of.parameter != by.parameter ? e.uv : of.parameter == 0 ? e.uu : e.vv);
  }

  // Or else straight from one place to the other.
  bool start() {
    locate();
    leave_pole();
    const HXL3_vec_3d normal = free_.across(HXL3_normal_across(places_, now_));
    const bool is_told = length(normal) > 1e-6;
    normal_ = unit(is_told ? normal : offset_);
    ahead_ = dot(offset_, normal_);
    return is_told || ahead_ > HXL3_linear_resolution();
  }

  // Where one parameter stands still, the other one goes on a bit.
  void leave_pole() {
    constexpr double a_bit = 0.1;
    for (int k = 0; k < count_; ++k) {
      const unknown& still = unknowns_[k];
      if (length(still.parameter == 0 ? now_[still.end].u : now_[still.end].v) > HXL3_singular) continue;
      for (unknown& other : std::span(unknowns_).first(count_))
        if (other.end == still.end && &other != &still && std::isfinite(other.on->high))
          other.t += a_bit * (0.5 * (other.on->low + other.on->high) - other.t);
    }
    locate();
  }

  // The rows: no offset but along the normal, which is perpendicular to all tangents, and a unit vector.
  bool state() {
    locate();
    if (!std::isfinite(length(offset_))) return false;
    size_ = count_ + across_count_ + 1;
    for (auto& row : matrix_) row.fill(0.0);
    const int first_normal = count_, ahead = count_ + across_count_;
    scale_ = std::abs(ahead_);
    for (int k = 0; k < count_; ++k) {
      unknown& u = unknowns_[k];
      u.speed = length(u.parameter == 0 ? now_[u.end].u : now_[u.end].v);
      if (!(u.speed > HXL3_singular)) return false;
      scale_ = std::max(scale_, u.speed);
    }
    int row = 0;
    for (int i = 0; i < across_count_; ++i, ++row) {
      const HXL3_vec_3d& axis = across_[i];
      right_[row] = dot(offset_, axis) - ahead_ * dot(normal_, axis);
      for (int k = 0; k < count_; ++k)
        matrix_[row][k] =
            (unknowns_[k].end == 0 ? -1.0 : 1.0) * dot(along(unknowns_[k]), axis) / unknowns_[k].speed;
      matrix_[row][first_normal + i] = -ahead_;
      matrix_[row][ahead] = -dot(normal_, axis);
    }
    for (int k = 0; k < count_; ++k, ++row) {
      const unknown& u = unknowns_[k];
      const HXL3_vec_3d tangent = along(u) / u.speed;
      right_[row] = dot(tangent, normal_);
      for (int i = 0; i < across_count_; ++i) matrix_[row][first_normal + i] = dot(tangent, across_[i]);
      for (int j = 0; j < count_; ++j)
        matrix_[row][j] = dot(bend(u, unknowns_[j]), normal_) / (u.speed * unknowns_[j].speed);
    }
    right_[row] = 0.5 * (dot(normal_, normal_) - 1.0);
    for (int i = 0; i < across_count_; ++i) matrix_[row][first_normal + i] = dot(normal_, across_[i]);
    return true;
  }

  bool is_met() const {
    constexpr double exact = 1e-13;
    const double size = std::max({length(now_[0].point), length(now_[1].point), scale_});
    for (int row = 0; row < size_; ++row)
      if (std::abs(right_[row]) > (row < across_count_ ? 10.0 * exact * size : 1e-11)) return false;
    return true;
  }

  void solve() {
    for (int i = 0; i < size_; ++i) {
      int best = i;
      for (int r = i + 1; r < size_; ++r)
        if (std::abs(matrix_[r][i]) > std::abs(matrix_[best][i])) best = r;
      if (!(std::abs(matrix_[best][i]) > 1e-12)) {  // many are as good: this one stays
        matrix_[i].fill(0.0);
        matrix_[i][i] = 1.0;
        right_[i] = 0.0;
        continue;
      }
      std::swap(matrix_[i], matrix_[best]);
      std::swap(right_[i], right_[best]);
      for (int r = i + 1; r < size_; ++r) {
        const double factor = matrix_[r][i] / matrix_[i][i];
        if (factor == 0.0) continue;
        for (int c = i; c < size_; ++c) matrix_[r][c] -= factor * matrix_[i][c];
        right_[r] -= factor * right_[i];
      }
    }
    for (int i = size_ - 1; i >= 0; --i) {
      for (int c = i + 1; c < size_; ++c) right_[i] -= matrix_[i][c] * right_[c];
      right_[i] /= matrix_[i][i];
    }
  }

  // No farther than it can see: some of the piece, and of a turn.
  void take_step() {
    double part = 1.0;
    for (int k = 0; k < count_; ++k) {
      right_[k] /= unknowns_[k].speed;
      const double whole = unknowns_[k].on->high - unknowns_[k].on->low;
      if (const double step = std::abs(right_[k]); std::isfinite(whole) && step > 0.2 * whole)
        part = std::min(part, 0.2 * whole / step);
    }
    for (int i = 0; i < across_count_; ++i)
      if (const double turn = std::abs(right_[count_ + i]); turn > 0.5) part = std::min(part, 0.5 / turn);
    for (int k = 0; k < count_; ++k) move(unknowns_[k], -part * right_[k]);
    HXL3_vec_3d normal = normal_;
    for (int i = 0; i < across_count_; ++i) normal -= part * right_[count_ + i] * across_[i];
    normal_ = unit(normal);
    ahead_ -= part * right_[count_ + across_count_];
  }

  // From the end of a piece it goes on on the next one.
  void move(unknown& u, double step) {
    const bool is_at_high = u.t >= u.on->high, is_at_low = u.t <= u.on->low;
    if ((is_at_high && step > 0.0) || (is_at_low && step < 0.0))
      if (const moving_place::piece* next = places_[u.end]->next_piece(u.parameter, *u.on, step > 0.0)) {
        u.on = next;
        u.t = step > 0.0 ? next->low : next->high;
      }
    u.t += step;
    if (!u.on->is_closed) u.t = std::clamp(u.t, u.on->low, u.on->high);
  }

  // The normal always looks the same way from the same places.
  std::optional<HXL3_places_on_normal> answer() const {
    const double facing = dot(HXL3_normal_across(places_, now_), normal_),
                 sign = (facing == 0.0 ? ahead_ : facing) < 0.0 ? -1.0 : 1.0;
    HXL3_places_on_normal found{
        .points = {now_[0].point, now_[1].point}, .way = unit(sign * normal_), .ahead = sign * ahead_};
    for (int k = 0; k < count_; ++k) found.at[unknowns_[k].end][unknowns_[k].parameter] = unknowns_[k].t;
    free_.settle(found.points[0], found.points[1]);
    return found;
  }

  const std::array<const moving_place*, 2> places_;
  const HXL3_free_directions free_;
  std::array<HXL3_vec_3d, 3> across_;
  int across_count_ = 0;
  std::array<unknown, 4> unknowns_;
  int count_ = 0;
  std::array<HXL3_surface_evaluation, 2> now_;
  HXL3_vec_3d offset_, normal_;
  double ahead_ = 0.0, scale_ = 1.0;
  int size_ = 0;
  std::array<std::array<double, most>, most> matrix_;
  std::array<double, most> right_;
};

}  // namespace

std::optional<HXL3_places_on_normal> HXL3_find_common_normal(
    const HXL3_moving_place& first, const HXL3_moving_place& second,
    const std::array<HXL3_moving_place::parameters, 2>& from, bool lie_along) {
  return search(first, second, from, lie_along).run();
}
