#include "values/place_search.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/globals.h"
#include "model/geometry.h"

using moving_place = HXL3_moving_place;
constexpr double infinite = std::numeric_limits<double>::infinity();

HXL3_place_search::HXL3_place_search(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                     moving_place::taken_by how, bool lie_along)
    : ends_{member{{first, how}}, member{{second, how}}}, lie_along_(lie_along) {}

void HXL3_place_search::move(int which, const HXL3_transform_3d& motion, double radius) {
  member& moved = ends_[which];
  moved.place.move(motion);
  if (moved.place.change_radius(radius)) moved.is_sampled = false;
  free_.reset();
}

// --- Samples ---

// It is endless: next to where the other one is, the steps are short.
std::vector<HXL3_place_search::steps> HXL3_place_search::steps_along_cone(const member& cone,
                                                                          const member& other) const {
  const HXL3_geometry& geometry = *cone.place.value().geometry();
  const HXL3_vec_3d axis = cone.place.motion().rotation * geometry.direction(),
                    base = cone.place.motion().apply_to_point(geometry.position());
  // As far as it isn't endless itself. Of what slides, the place beside the axis.
  const bool is_cone = other.place.is_cone();
  const auto at = [&](int parameter, int i) {
    if (parameter >= other.place.count() || (is_cone && parameter == 0)) return 0.0;
    const auto& pieces = other.place.pieces_of(parameter);
    return std::lerp(pieces.front().low, pieces.back().high, i / 4.0);
  };
  double low = infinite, high = -infinite, aside = geometry.major_radius();
  for (int i = 0; i <= (other.place.count() > 0 ? 4 : 0); ++i)
    for (int k = 0; k <= (other.place.count() > 1 ? 4 : 0); ++k) {
      HXL3_vec_3d way = other.place.evaluate({at(0, i), at(1, k)}).point - base;
      if (other.place.slide_count() == 1) {
        const HXL3_vec_3d slide = other.place.slide(0), across = slide - dot(slide, axis) * axis;
        if (!HXL3_is_zero_angle(length(across))) way -= dot(way, across) / dot(across, across) * slide;
      }
      const double height = dot(way, axis);
      low = std::min(low, height);
      high = std::max(high, height);
      aside = std::max(aside, length(way - height * axis));
    }
  const moving_place::piece& whole = cone.place.pieces_of(0).front();
  const double middle = 0.5 * (low + high), step = std::max(high - low, aside);
  const double farthest = other.place.is_endless() ? whole.high - whole.low : 4.0 * step;
  std::vector<steps> boxes;
  for (const double sign : {1.0, -1.0})
    for (double from = 0.0, to = step; from < farthest; from = std::exchange(to, 4.0 * to)) {
      const double a = std::clamp(middle + sign * from, whole.low, whole.high),
                   b = std::clamp(middle + sign * to, whole.low, whole.high);
      if (a != b) boxes.push_back({&whole, std::min(a, b), std::max(a, b)});
    }
  if (boxes.empty()) boxes.push_back({&whole, whole.low, std::min(whole.high, whole.low + step)});
  return boxes;
}

std::vector<HXL3_place_search::steps> HXL3_place_search::steps_along(const member& sampled, int parameter,
                                                                     const member& other) const {
  const moving_place& along = sampled.place;
  if (parameter >= along.count()) return {{nullptr, 0.0, 0.0}};
  if (along.is_cone() && parameter == 0) return steps_along_cone(sampled, other);
  const std::vector<moving_place::piece>& pieces = along.pieces_of(parameter);
  const double whole = pieces.back().high - pieces.front().low;
  const int box_count = along.count() == 2 ? 5 : 12;
  std::vector<steps> boxes;
  for (const moving_place::piece& piece : pieces) {
    const int n =
        std::max(1, static_cast<int>(std::ceil(box_count * (piece.high - piece.low) / whole - 1e-9)));
    for (int i = 0; i < n; ++i)
      boxes.push_back({&piece, std::lerp(piece.low, piece.high, static_cast<double>(i) / n),
                       std::lerp(piece.low, piece.high, (i + 1.0) / n)});
  }
  return boxes;
}

void HXL3_place_search::take_samples(member& sampled, const member& other) {
  constexpr int steps_a_box = 4;
  sampled.samples.clear();
  sampled.boxes.clear();
  const HXL3_transform_3d back = sampled.place.motion().inverse();
  for (const steps& u : steps_along(sampled, 0, other))
    for (const steps& v : steps_along(sampled, 1, other)) {
      sample_box box{sampled.samples.size(), 0, 0.0, {}, {}};
      const int n_u = u.on ? steps_a_box : 0, n_v = v.on ? steps_a_box : 0;
      for (int i = 0; i <= n_u; ++i)
        for (int k = 0; k <= n_v; ++k) {
          const std::array at{n_u ? std::lerp(u.low, u.high, static_cast<double>(i) / n_u) : 0.0,
                              n_v ? std::lerp(v.low, v.high, static_cast<double>(k) / n_v) : 0.0};
          const HXL3_vec_3d point = back.apply_to_point(sampled.place.evaluate(at, {u.on, v.on}).point);
          const std::size_t last = sampled.samples.size();
          if (k > 0) box.spacing = std::max(box.spacing, distance(point, sampled.samples[last - 1].point));
          if (i > 0)
            box.spacing = std::max(box.spacing, distance(point, sampled.samples[last - n_v - 1].point));
          sampled.samples.push_back({point, {}, at, {u.on, v.on}});
        }
      box.end = sampled.samples.size();
      sampled.boxes.push_back(box);
    }
  sampled.is_sampled = true;
}

// Where they are now.
void HXL3_place_search::see_samples() {
  if (free_) return;
  free_.emplace(ends_[0].place, ends_[1].place, lie_along_);
  for (const int i : {0, 1}) {
    member& seen = ends_[i];
    if (!seen.is_sampled || seen.place.is_cone()) take_samples(seen, ends_[1 - i]);
    for (sample_box& box : seen.boxes) {
      box.low = {infinite, infinite, infinite};
      box.high = -box.low;
      for (std::size_t k = box.first; k < box.end; ++k) {
        const HXL3_vec_3d p = free_->across(seen.place.motion().apply_to_point(seen.samples[k].point));
        seen.samples[k].now = p;
        box.low = {std::min(box.low.x, p.x), std::min(box.low.y, p.y), std::min(box.low.z, p.z)};
        box.high = {std::max(box.high.x, p.x), std::max(box.high.y, p.y), std::max(box.high.z, p.z)};
      }
    }
  }
}

namespace {

// Between two boxes, one of them shifted.
double gap_between(const auto& a, const auto& b, const HXL3_vec_3d& shift) {
  const auto gap = [](double low1, double high1, double low2, double high2) {
    return std::max({low1 - high2, low2 - high1, 0.0});
  };
  const HXL3_vec_3d low = b.low + shift, high = b.high + shift;
  return length(HXL3_vec_3d{gap(a.low.x, a.high.x, low.x, high.x), gap(a.low.y, a.high.y, low.y, high.y),
                            gap(a.low.z, a.high.z, low.z, high.z)});
}

}  // namespace

// The nearest ones of each two boxes that may hold the nearest places.
std::vector<HXL3_place_search::sample_pair> HXL3_place_search::promising_pairs(
    const HXL3_vec_3d& shift) const {
  struct box_pair {
    double gap;
    const sample_box *first, *second;
  };
  const auto& [a, b] = ends_;
  std::vector<box_pair> boxes;
  boxes.reserve(a.boxes.size() * b.boxes.size());
  for (const sample_box& first : a.boxes)
    for (const sample_box& second : b.boxes)
      boxes.push_back({gap_between(first, second, shift), &first, &second});
  std::ranges::sort(boxes, {}, &box_pair::gap);
  std::vector<sample_pair> pairs;
  double nearest = infinite;
  for (const auto& [gap, first, second] : boxes) {
    const double slack = 0.5 * (first->spacing + second->spacing);
    if (gap - slack > nearest) continue;
    double least = infinite;
    sample_pair pair{};
    for (std::size_t i = first->first; i < first->end; ++i)
      for (std::size_t k = second->first; k < second->end; ++k) {
        const HXL3_vec_3d way = b.samples[k].now + shift - a.samples[i].now;
        const double square = dot(way, way);
        if (!(square < least)) continue;
        least = square;
        pair.first = &a.samples[i];
        pair.second = &b.samples[k];
      }
    pair.apart = std::sqrt(least);
    pair.least = pair.apart - slack;
    nearest = std::min(nearest, pair.apart);
    pairs.push_back(pair);
  }
  std::ranges::sort(pairs, {}, &sample_pair::apart);
  return pairs;
}

// --- The descent ---

class HXL3_place_search::descent {
 public:
  descent(const HXL3_place_search& search, const sample_pair& start, const HXL3_vec_3d& shift)
      : search_(search), shift_(shift) {
    for (const auto& [end, sample] : {std::pair{0, start.first}, {1, start.second}})
      for (int i = 0; i < place(end).count(); ++i) {
        on_[count_] = sample->on[i];
        at_[count_++] = sample->at[i];
      }
    evaluate(at_, now_);
  }

  void run() {
    constexpr int most_steps = 100;
    double damping = 0.0;
    const auto damp = [&damping] { damping = std::max(1e-3, 8.0 * damping); };
    for (int i = 0; i < most_steps && now_.apart > 0.0 && damping < 1e12; ++i) {
      numbers next = at_;
      if (!take_step(damping, next)) {
        damp();
        continue;
      }
      double way = 0.0;
      for (int k = 0; k < count_; ++k) way = std::max(way, std::abs(next[k] - at_[k]) * length(now_.ways[k]));
      const double size = now_.apart + std::max(length(now_.points[0]), length(now_.points[1]));
      if (way <= 1e-15 * size) return;
      state there;
      evaluate(next, there);
      if (there.apart < now_.apart) {
        at_ = next;
        now_ = there;
        damping = damping > 1e-3 ? 0.1 * damping : 0.0;
      } else if (way < 1e-9 * size) {
        return;
      } else {
        damp();
      }
    }
  }

  double apart() const { return now_.apart; }
  result answer() const {
    const int n = place(0).count();
    return {{{{now_.points[0], {n > 0 ? at_[0] : 0.0, n > 1 ? at_[1] : 0.0}},
              {now_.points[1], {at_[n], at_[n + 1]}}}},
            now_.gap,
            now_.apart};
  }

 private:
  static constexpr int most = 4;
  using numbers = std::array<double, most + 2>;
  struct state {
    std::array<HXL3_vec_3d, 2> points;
    HXL3_vec_3d gap;
    double apart = 0.0;
    std::array<HXL3_vec_3d, most> ways;  // of the gap, by each parameter
    std::array<std::array<HXL3_vec_3d, most>, most> bends;
  };

  const moving_place& place(int end) const { return search_.place_of(end); }

  void evaluate(const numbers& at, state& s) const {
    const HXL3_free_directions& free = *search_.free_;
    int first = 0;
    for (const int end : {0, 1}) {
      const int n = place(end).count();
      const HXL3_surface_evaluation e =
          place(end).evaluate({at[first], at[first + 1]}, {on_[first], on_[first + 1]});
      const double sign = end == 0 ? -1.0 : 1.0;
      s.points[end] = e.point;
      if (n > 0) {
        s.ways[first] = sign * free.across(e.u);
        s.bends[first][first] = sign * e.uu;
      }
      if (n > 1) {
        s.ways[first + 1] = sign * free.across(e.v);
        s.bends[first + 1][first + 1] = sign * e.vv;
        s.bends[first + 1][first] = sign * e.uv;
      }
      first += n;
    }
    s.points[1] += shift_;
    s.gap = free.across(s.points[1] - s.points[0]);
    s.apart = length(s.gap);
  }

  // Of Newton's method for half the square of the distance. What is at its end, and would go on, stays.
  bool take_step(double damping, numbers& next) const {
    std::array<int, most> free{};
    std::array<double, most> speed{};
    int n = 0;
    for (int k = 0; k < count_; ++k) {
      const double slope = dot(now_.gap, now_.ways[k]);
      const bool is_held = !on_[k]->is_closed && ((at_[k] <= on_[k]->low && slope >= 0.0) ||
                                                  (at_[k] >= on_[k]->high && slope <= 0.0));
      speed[n] = length(now_.ways[k]);
      if (!is_held && speed[n] > HXL3_singular) free[n++] = k;
    }
    double h[most][most] = {}, step[most] = {};
    for (int i = 0; i < n; ++i) {
      const HXL3_vec_3d& way = now_.ways[free[i]];
      step[i] = -dot(now_.gap, way) / speed[i];
      for (int k = 0; k <= i; ++k)
        h[i][k] = (dot(way, now_.ways[free[k]]) + dot(now_.gap, now_.bends[free[i]][free[k]])) /
                  (speed[i] * speed[k]);
      h[i][i] += damping;
      for (int k = 0; k <= i; ++k) {
        for (int m = 0; m < k; ++m) h[i][k] -= h[i][m] * h[k][m];
        if (i == k && !(h[i][i] > 1e-12)) return false;
        h[i][k] = i == k ? std::sqrt(h[i][i]) : h[i][k] / h[k][k];
      }
      for (int k = 0; k < i; ++k) step[i] -= h[i][k] * step[k];
      step[i] /= h[i][i];
    }
    for (int i = n - 1; i >= 0; --i) {
      for (int k = i + 1; k < n; ++k) step[i] -= h[k][i] * step[k];
      step[i] /= h[i][i];
      const int k = free[i];
      next[k] += step[i] / speed[i];
      if (!on_[k]->is_closed) next[k] = std::clamp(next[k], on_[k]->low, on_[k]->high);
    }
    return true;
  }

  const HXL3_place_search& search_;
  const HXL3_vec_3d shift_;
  std::array<const moving_place::piece*, most + 2> on_{};
  int count_ = 0;
  numbers at_{};
  state now_;
};

HXL3_place_search::result HXL3_place_search::nearest(const HXL3_vec_3d& shift) {
  constexpr int most_descents = 12;
  see_samples();
  result nearest{.places = {}, .gap = {}, .apart = infinite};
  int descents = 0;
  for (const sample_pair& pair : promising_pairs(free_->across(shift))) {
    if (pair.least >= nearest.apart) continue;
    descent down(*this, pair, shift);
    down.run();
    if (down.apart() < nearest.apart) nearest = down.answer();
    if (++descents == most_descents || nearest.apart <= HXL3_singular) break;
  }
  free_->settle(nearest.places[0].point, nearest.places[1].point);
  return nearest;
}

// --- Ways out ---

// Rather too much than too little. What is less than `little` needn't be told exactly.
double HXL3_place_search::sampled_gap(const HXL3_vec_3d& shift, double little) const {
  const auto& [a, b] = ends_;
  double least = infinite;
  for (const sample_box& first : a.boxes)
    for (const sample_box& second : b.boxes) {
      const double gap = gap_between(first, second, shift);
      if (gap * gap >= least) continue;
      for (std::size_t i = first.first; i < first.end; ++i)
        for (std::size_t k = second.first; k < second.end; ++k) {
          const HXL3_vec_3d way = b.samples[k].now + shift - a.samples[i].now;
          least = std::min(least, dot(way, way));
        }
      if (least < little * little) return 0.0;
    }
  return std::sqrt(least);
}

HXL3_vec_3d HXL3_place_search::across(const HXL3_vec_3d& v) {
  see_samples();
  return free_->across(v);
}

double HXL3_place_search::way_out(const HXL3_vec_3d& direction, double apart, double longest) {
  see_samples();
  const HXL3_vec_3d way = free_->across(direction);
  if (length(way) < 0.1) return infinite;
  const HXL3_dir_3d along = unit(way);
  // It goes past the first place that is far enough by no more than a share of the way, and back there.
  constexpr double share = 0.05;
  constexpr int halvings = 6;
  const auto is_out = [&](double gap) { return gap >= 0.999 * apart; };
  double before = 0.0;
  for (double out = 0.0; out < longest;) {
    const double gap = sampled_gap(out * along, 0.3 * apart);
    if (is_out(gap)) {
      for (int i = 0; i < halvings; ++i) {
        const double between = 0.5 * (before + out);
        (is_out(sampled_gap(between * along, 0.3 * apart)) ? out : before) = between;
      }
      return out;
    }
    before = out;
    out += std::max(apart - gap, share * (out + apart));
  }
  return infinite;
}
