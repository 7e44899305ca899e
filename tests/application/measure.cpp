/*
 * Measures distances and contacts by reducing geometry to points, lines, half lines and planes,
 * with an optional radius around them, or to families of these over one or two parameters.
 * `between` has closed formulas for two simple cores, and the numerical searches are built on it.
 * `approaches` lists local extrema through nested searches over one parameter at a time, `gap` and
 * `gap_on_side` look for the closest points overall, and `touch` solves for points with a common
 * normal. Approaches leave the radii out, so their callers have to add or subtract them, while the
 * other three take them into account.
 */
#include "application/measure.h"

#include <algorithm>
#include <deque>
#include <limits>
#include <numbers>
#include <numeric>
#include <ranges>
#include <utility>

namespace in_memory {

namespace {

constexpr double full_turn = 2 * std::numbers::pi;

shape point_shape(const vec& at) { return {.core = {element::a_point, at, {}}}; }
shape line_shape(const vec& at, const vec& along) { return {.core = {element::a_line, at, along}}; }

// A member may be a family itself, so a surface is a family of curves, and those are families of
// points.
shape family(interval over, std::function<shape(double)> member) {
  return {.member = std::move(member), .over = std::move(over)};
}

// The axis and the major direction must be perpendicular unit vectors, which makes `minor` one as
// well. At t = 0 the point is at the end of the major axis.
shape ellipse_shape(const vec& centre, const vec& axis, const vec& major, double a, double b) {
  const vec minor = cross(axis, major);
  return family({0, full_turn, true}, [=](double t) {
    return point_shape(centre + (a * std::cos(t)) * major + (b * std::sin(t)) * minor);
  });
}

shape circle_shape(const geometry& of) {
  return ellipse_shape(of.at, of.along, across(of.along), of.radius, of.radius);
}

shape cone_shape(const geometry& of) {
  const vec x = across(of.along), y = cross(of.along, x);
  // The radius is given at `of.at`, so the apex lies radius / tan(half angle) behind it: 1 for
  // radius 1 and 45 degrees.
  return family({0, full_turn, true}, [=, apex = of.at - (of.radius / std::tan(of.half_angle)) * of.along,
                                       along = of.along, alpha = of.half_angle](double t) {
    const vec out = std::cos(t) * x + std::sin(t) * y;
    const vec ruling = std::cos(alpha) * along + std::sin(alpha) * out;
    // Whole lines would add the opposite cone on the other side of the apex.
    return shape{.core = {element::a_half_line, apex, ruling}};
  });
}

double between(const element& a, const element& b);

// Beyond the end of a half line, its end is the closest point.
double between_half_line(const element& a, const element& b) {
  const element end{element::a_point, a.at, {}}, whole{element::a_line, a.at, a.along};
  const vec apart = b.at - a.at;
  // The parameter of the closest point if the half line were a whole line. The cases below correct
  // it for the kind of `b`; below zero, that point is missing and the end takes its place.
  double ahead = dot(apart, a.along);
  if (b.kind == element::a_plane) {
    const double slope = dot(a.along, b.along);
    // The line reaches the plane at this parameter. If it is nearly parallel, any of its points
    // has the same distance, so 0 will do.
    ahead = std::abs(slope) > 1e-7 ? dot(apart, b.along) / slope : 0;
  } else if (b.kind != element::a_point) {
    const double cosine = dot(a.along, b.along), square = 1 - cosine * cosine;
    // Minimises the distance of two skew lines for the parameter of `a`. The denominator is the
    // squared sine, so its bound 1e-14 corresponds to the 1e-7 for sines in `between`. For
    // parallel lines the projection is kept.
    if (square > 1e-14) ahead = (ahead - cosine * dot(apart, b.along)) / square;
    if (b.kind == element::a_half_line) {
      // Parallel half lines that point away from each other have no stretch side by side.
      const bool are_opposite = square <= 1e-14 && cosine < 0 && ahead < 0;
      const double there = square > 1e-14 ? dot(a.at + ahead * a.along - b.at, b.along)
                           : are_opposite ? -1
                                          : 0;
      // If one of the two closest points is missing, the closest pair includes at least one end,
      // so both ends are tried against the other half line.
      if (ahead < 0 || there < 0) return std::min(between(end, b), between({element::a_point, b.at, {}}, a));
      return between(whole, {element::a_line, b.at, b.along});
    }
  }
  return between(ahead < 0 ? end : whole, b);
}

double between(const element& a, const element& b) {
  // Puts the lower kind first. The cases below rely on the enumerators being ordered as point,
  // line, plane.
  if (a.kind > b.kind) return between(b, a);
  if (a.kind == element::a_half_line) return between_half_line(a, b);
  if (b.kind == element::a_half_line) return between_half_line(b, a);
  const vec apart = b.at - a.at;
  if (b.kind == element::a_plane) {
    // Unless they are parallel, an endless line or plane meets the other plane somewhere, and the
    // distance is zero.
    const bool meets = a.kind == element::a_line    ? std::abs(dot(a.along, b.along)) > 1e-7
                       : a.kind == element::a_plane ? length(cross(a.along, b.along)) > 1e-7
                                                    : false;
    return meets ? 0.0 : std::abs(dot(apart, b.along));
  }
  if (b.kind == element::a_point) return length(apart);
  if (a.kind == element::a_point) return length(cross(apart, b.along));
  const vec normal = cross(a.along, b.along);
  // Skew lines are apart by the offset along their common normal. For parallel lines that normal
  // vanishes, so the offset across the direction is used.
  return length(normal) > 1e-7 ? std::abs(dot(apart, unit(normal))) : length(cross(apart, b.along));
}

// Golden section search between the neighbours of the smallest sample. The function may be undefined beyond
// some parameter.
double smallest_between(const std::function<double(double)>& f, double low, double high) {
  // With this ratio, one of the two inner points can be used again after each cut, so a step takes
  // one new evaluation.
  const double ratio = (std::sqrt(5.0) - 1) / 2;
  double a = high - ratio * (high - low), b = low + ratio * (high - low);
  double at_a = f(a), at_b = f(b);
  // The bound grows with the parameter, because an interval can't shrink below the rounding error
  // of its ends.
  while (high - low > 1e-13 * (1 + std::abs(low))) {
    // The negated comparison also holds if `at_b` is NaN, so the search retreats from the upper
    // part, where the function may be undefined.
    if (!(at_b <= at_a)) {
      high = std::exchange(b, a);
      at_b = at_a;
      at_a = f(a = high - ratio * (high - low));
    } else {
      low = std::exchange(a, b);
      at_a = at_b;
      at_b = f(b = low + ratio * (high - low));
    }
  }
  return low;
}

// A narrow minimum may lie between two samples. If so, it is where the slope is smallest.
std::vector<double> hidden_minimum(const std::function<double(double)>& f, double low, double high) {
  // The sign turns a falling function into a rising one, so that a negative slope means that it
  // runs backwards somewhere.
  const double step = 1e-3 * (high - low), sign = f(high) > f(low) ? 1 : -1;
  const auto slope = [&](double t) { return sign * (f(t + step) - f(t - step)); };
  const double flattest = smallest_between(slope, low, high);
  if (slope(flattest) >= 0) return {};
  // Where f rises on the whole but falls at `flattest`, the minimum comes after that point. Where
  // it falls on the whole, the minimum comes before.
  return {sign > 0 ? smallest_between(f, flattest, high) : smallest_between(f, low, flattest)};
}

// All parameters where f has a local minimum. If f is constant, one of them.
std::vector<double> minima(const std::function<double(double)>& f, const interval& over) {
  // For a full turn, the samples are 4 degrees apart.
  constexpr int n = 90;
  const double step = (over.high - over.low) / n;
  std::vector<double> values;
  for (int i = 0; i <= n; ++i) values.push_back(f(over.low + i * step));
  const auto [least, most] = std::ranges::minmax(values);
  // Otherwise rounding errors would appear as many separate minima.
  if (most - least < 1e-12) return {over.low};

  std::vector<double> found;
  const auto value = [&](int i) {
    // The last sample of a period repeats the first, so there are n different ones, and the index
    // wraps around.
    if (over.is_periodic) return values[static_cast<std::size_t>((i + n) % n)];
    // Infinity beyond the ends lets the first or last sample be a minimum.
    return i < 0 || i > n ? std::numeric_limits<double>::infinity() : values[static_cast<std::size_t>(i)];
  };
  for (int i = 0; i <= (over.is_periodic ? n - 1 : n); ++i) {
    // Equal neighbours are allowed on the left but not on the right, so a level stretch yields a
    // single minimum, at its last sample.
    if (value(i) > value(i - 1) || value(i) >= value(i + 1)) continue;
    // The true minimum may be on either side of the smallest sample, so the search covers both
    // neighbouring intervals. On a periodic range it may cross the end.
    double low = over.low + (i - 1) * step, high = over.low + (i + 1) * step;
    if (!over.is_periodic) low = std::max(low, over.low), high = std::min(high, over.high);
    found.push_back(smallest_between(f, low, high));
  }
  const auto rise = [&](int i) { return value(i + 1) - value(i); };
  // The neighbouring steps are needed too, and an open range has none before the first or after
  // the last.
  const int margin = over.is_periodic ? 0 : 1;
  for (int i = margin; i < n - margin; ++i) {
    const bool goes_on = rise(i - 1) * rise(i) > 0 && rise(i) * rise(i + 1) > 0;
    // A hidden minimum is sought just where the function keeps its direction over three steps and
    // the middle one is the flattest.
    if (!goes_on || std::abs(rise(i)) > std::min(std::abs(rise(i - 1)), std::abs(rise(i + 1)))) continue;
    const std::vector<double> more = hidden_minimum(f, over.low + (i - 1) * step, over.low + (i + 2) * step);
    found.insert(found.end(), more.begin(), more.end());
  }
  return found;
}

// Near an intersection the distance grows linearly, near a contact quadratically. If the other curve ends
// there, only on one side.
bool is_abrupt(const std::function<double(double)>& f, double t, const interval& over) {
  const double step = 1e-3 * (over.high - over.low);
  const auto grows_at_once = [&](double by) {
    const bool is_outside = t + 2 * by > over.high || t + 2 * by < over.low;
    // At twice the step, linear growth doubles the value and quadratic growth quadruples it, so 3
    // separates them. A side beyond the end of an open range can't be tested and counts as abrupt.
    return (is_outside && !over.is_periodic) || f(t + 2 * by) < 3 * f(t + by);
  };
  return f(t) < 1e-6 && grows_at_once(step) && grows_at_once(-step);
}

}  // namespace

// The geometry must outlive the shape if it is a sweep or a parametric curve or surface, since the
// members then evaluate it by reference. With `to_centre`, round geometry is reduced to its axis
// or centre, and others keep their usual shape.
shape shape_of(const geometry& of, bool to_centre) {
  const bool has_axis = of.type == HXL3_ELLIPSE || of.type == HXL3_CONE || of.type == HXL3_TORUS;
  if (to_centre && has_axis) return line_shape(of.at, of.along);
  switch (of.type) {
    case HXL3_POINT: return point_shape(of.at);
    case HXL3_LINE: return line_shape(of.at, of.along);
    case HXL3_PLANE: return {.core = {element::a_plane, of.at, of.along}};
    case HXL3_CIRCLE: return to_centre ? line_shape(of.at, of.along) : circle_shape(of);
    case HXL3_CYLINDER:
      return {.core = {element::a_line, of.at, of.along}, .radius = to_centre ? 0 : of.radius};
    case HXL3_SPHERE: return {.core = {element::a_point, of.at, {}}, .radius = to_centre ? 0 : of.radius};
    case HXL3_ELLIPSE: return ellipse_shape(of.at, of.along, of.major, of.radius, of.minor_radius);
    case HXL3_CONE: return cone_shape(of);
    case HXL3_TORUS: {
      // The points within the minor radius of the centre circle form the tube, so the circle is
      // the core.
      shape tube = circle_shape(of);
      tube.radius = of.minor_radius;
      return tube;
    }
    case HXL3_SPLINE_CURVE:
    case HXL3_PARAMETRIC_CURVE:
      return family(of.u, [&of](double t) { return point_shape(of.evaluate(t).point); });
    case HXL3_SWEEP_SURFACE:
      return family(of.u, [&of](double t) { return line_shape(of.evaluate(t).point, of.along); });
    case HXL3_PARAMETRIC_SURFACE:
      // The outer family runs over u, and its members are curves over v with u fixed.
      return family(of.u, [&of](double u) {
        return family(of.v, [&of, u](double v) { return point_shape(of.evaluate(u, v).point); });
      });
    case HXL3_SET: break;
  }
  return {};
}

std::vector<approach> approaches(const shape& a, const shape& b) {
  if (!a.member && !b.member) return {{between(a.core, b.core)}};
  // Several minima along an open curve can correspond to one parameter of a closed curve.
  const bool is_open_curve = b.member && !b.over.is_periodic && !b.member(b.over.low).member;
  // The family of the outer loop must be the one with several minima. The recursion ends after one
  // exchange, as the new `a` has members and the new `b` is no open curve or `a` isn't periodic.
  if (!a.member || (is_open_curve && a.over.is_periodic)) return approaches(b, a);

  // For a fixed member of `a`, the remaining problem has one parameter less, and just its smallest
  // or greatest distance is kept.
  const auto extreme = [&](double t, bool farthest) {
    const std::vector<approach> all = approaches(a.member(t), b);
    const auto by_distance = [](const approach& x) { return x.distance; };
    return farthest ? std::ranges::max(all, {}, by_distance).distance
                    : std::ranges::min(all, {}, by_distance).distance;
  };
  const auto nearest = [&](double t) { return extreme(t, false); };
  // The negative sign lets `minima` find maxima. For a circle of radius 3 and a point in its plane
  // 5 from the centre, the two searches yield 2 and 8.
  const auto farthest = [&](double t) { return -extreme(t, true); };
  std::vector<approach> found;
  for (double t : minima(nearest, a.over)) found.push_back({nearest(t), is_abrupt(nearest, t, a.over)});
  for (double t : minima(farthest, a.over)) found.push_back({-farthest(t), false});
  return found;
}

namespace {

// --- Of all places ---

// A shape as a function of all its parameters, with samples.
class sampled {
 public:
  explicit sampled(const shape& s) : shape_(s) {
    // Descends along the first members to find the number of parameters and their ranges. This
    // expects the other members to have the same depth and ranges.
    for (const shape* each = &s; each->member; each = &inner_.emplace_back(each->member(each->over.low)))
      over_.push_back(each->over);
    // Two parameters give 25 * 25 = 625 samples, one gives 241, and a simple core gives one sample
    // without parameters.
    const int n = over_.size() == 2 ? 24 : 240;
    std::vector<double> at;
    add_samples(at, n);
  }

  struct sample {
    std::vector<double> at;
    element there;
  };
  const std::vector<interval>& over() const { return over_; }
  const std::vector<sample>& samples() const { return samples_; }
  // Expects one number for each range in `over()`, outermost first.
  element evaluate(const double* at) const {
    shape s = shape_;
    while (s.member) s = s.member(*at++);
    return s.core;
  }

 private:
  void add_samples(std::vector<double>& at, int n) {
    if (at.size() == over_.size()) return samples_.push_back({at, evaluate(at.data())});
    const interval over = over_[at.size()];
    for (int i = 0; i <= n; ++i) {
      at.push_back(std::lerp(over.low, over.high, static_cast<double>(i) / n));
      add_samples(at, n);
      at.pop_back();
    }
  }

  // A reference, so the shape has to live as long as this object.
  const shape& shape_;
  // Keeps the members alive while the constructor descends through them.
  std::deque<shape> inner_;
  std::vector<interval> over_;
  std::vector<sample> samples_;
};

// Pattern search by Hooke and Jeeves: changes one parameter after the other, and then continues in the
// resulting direction.
double lowest_around(const std::function<double(const std::vector<double>&)>& f, std::vector<double>& at,
                     const std::vector<interval>& over) {
  double least = f(at);
  const auto try_at = [&](std::vector<double> there) {
    // Periodic parameters may leave their range, so that the search can pass the seam.
    for (std::size_t i = 0; i < at.size(); ++i)
      if (!over[i].is_periodic) there[i] = std::clamp(there[i], over[i].low, over[i].high);
    const double value = f(there);
    // The negation rejects NaN too. On success `at` itself moves, which is how the caller learns
    // the place.
    if (!(value < least)) return false;
    least = value;
    at = there;
    return true;
  };
  constexpr int most_rounds = 100;  // in a narrow valley, the steps get smaller and smaller
  // Steps are fractions of the ranges, so that parameters of different scale are treated alike.
  // The size is halved about 40 times.
  for (double step = 0.02; step > 1e-14; step *= 0.5) {
    bool goes_on = true;
    for (int round = 0; goes_on && round < most_rounds; ++round) {
      const std::vector<double> before = at;
      for (std::size_t i = 0; i < at.size(); ++i)
        for (const double sign : {1.0, -1.0}) {
          std::vector<double> there = at;
          there[i] += sign * step * (over[i].high - over[i].low);
          if (try_at(there)) break;
        }
      goes_on = at != before;
      std::vector<double> way = at;
      for (std::size_t i = 0; i < at.size(); ++i) way[i] -= before[i];
      // Repeats the joint change of this round at 1, 2, 4 times its size and so on, until that no
      // longer helps. This follows valleys that run diagonally to the parameters.
      for (bool leads_on = goes_on; leads_on;) {
        std::vector<double> there = at;
        for (std::size_t i = 0; i < at.size(); ++i) there[i] += way[i], way[i] *= 2;
        leads_on = try_at(there);
      }
    }
  }
  return least;
}

// The distance between the cores, and the parameters of both at the closest points.
double least_distance(const sampled& a, const sampled& b, std::vector<double>* nearest_at = nullptr) {
  constexpr int most_starts = 12;
  // The joint parameters are those of `a` followed by those of `b`, and both functions that use
  // them split them at `a.over().size()`.
  std::vector<interval> over = a.over();
  over.insert(over.end(), b.over().begin(), b.over().end());
  struct start {
    double distance;
    std::vector<double> at;
  };
  std::vector<start> starts;
  for (const sampled::sample& s : a.samples()) {
    const auto distance = [&s](const sampled::sample& t) { return between(s.there, t.there); };
    // Pairing each sample of `a` with its closest one of `b` avoids a search from all
    // combinations.
    const sampled::sample& nearest = *std::ranges::min_element(b.samples(), {}, distance);
    starts.push_back({distance(nearest), s.at});
    starts.back().at.insert(starts.back().at.end(), nearest.at.begin(), nearest.at.end());
  }
  std::ranges::sort(starts, {}, &start::distance);
  const auto distance = [&](const std::vector<double>& at) {
    return between(a.evaluate(at.data()), b.evaluate(at.data() + a.over().size()));
  };
  std::vector<std::vector<double>> tried;
  double least = std::numeric_limits<double>::infinity();
  for (start& each : starts) {
    const auto is_near = [&](const std::vector<double>& other) {
      // Starts within 6 % of the ranges of an earlier one would mostly lead to the same minimum,
      // so the few searches are spread out.
      for (std::size_t i = 0; i < over.size(); ++i)
        if (std::abs(each.at[i] - other[i]) > 0.06 * (over[i].high - over[i].low)) return false;
      return true;
    };
    if (std::ranges::any_of(tried, is_near)) continue;
    tried.push_back(each.at);
    if (const double found = lowest_around(distance, each.at, over); found < least) {
      least = found;
      // The search has moved `each.at` from the start to the closest points by now.
      if (nearest_at) *nearest_at = each.at;
    }
    if (least == 0 || tried.size() == most_starts) break;
  }
  return least;
}

// The greatest distance of a point of the first core from the second.
double greatest_distance(const sampled& a, const shape& b) {
  const element &core = b.core, &any = a.samples().front().there;
  const bool runs_along = any.kind == element::a_line && core.kind == element::a_line &&
                          length(cross(core.along, any.along)) < 1e-7;
  // The distance has no upper limit if the core is endless, except for lines parallel to the other
  // core. Infinity makes the callers conclude that nothing encloses it.
  if (any.kind != element::a_point && !runs_along) return std::numeric_limits<double>::infinity();
  const sampled other(b);
  // Negative, because the search below looks for a minimum. If `b` is a family, one value already
  // takes a whole search for the closest point.
  const auto nearness = [&](const std::vector<double>& at) {
    const element here = a.evaluate(at.data());
    return b.member ? -least_distance(sampled(shape{.core = here}), other) : -between(here, core);
  };
  double least = std::numeric_limits<double>::infinity();
  std::vector<double> start;
  // With such costly values, about 25 samples have to suffice to find a start.
  const std::size_t stride = b.member ? std::max<std::size_t>(1, a.samples().size() / 24) : 1;
  for (std::size_t i = 0; i < a.samples().size(); i += stride)
    if (const double value = nearness(a.samples()[i].at); value < least)
      least = value, start = a.samples()[i].at;
  return -lowest_around(nearness, start, a.over());
}

}  // namespace

double gap(const shape& a, const shape& b) {
  const sampled in_a(a), in_b(b);
  const double apart = least_distance(in_a, in_b) - a.radius - b.radius;
  // Near a contact the distance hardly changes, so its minimum is inaccurate.
  if (apart > 0 && apart < 1e-2 && touch(a, b)) return 0;
  // A negative value means that the surfaces intersect or that one encloses the other. Without
  // radii it can't be negative.
  if (apart >= 0 || a.radius + b.radius == 0) return apart;
  double inside = 0;
  // For radii 5 and 1 and centres 2 apart, the inner sphere is 5 - 1 - 2 = 2 from the outer. With
  // radii 2 and 1 the result is -1, so they intersect and the gap is 0.
  if (b.radius > a.radius) inside = b.radius - a.radius - greatest_distance(in_a, b);
  if (a.radius > b.radius) inside = a.radius - b.radius - greatest_distance(in_b, a);
  return std::max(0.0, inside);
}

namespace {

// --- Where two touch ---

// The tangents of a core at a point: numerical derivatives by its parameters, and the direction of a line or
// plane. The generatrices of a cone only diverge beyond its apex.
std::vector<vec> tangents(const sampled& of, const double* at) {
  std::vector<vec> found;
  std::vector<double> there(at, at + of.over().size());
  for (std::size_t i = 0; i < there.size(); ++i) {
    const double step = 1e-5 * (of.over()[i].high - of.over()[i].low), middle = there[i];
    const auto beside = [&](double t) {
      there[i] = t;
      const element e = of.evaluate(there.data());
      // Adding the direction makes the derivative notice a line that turns about a fixed point, as
      // on a cone, where `e.at` is always the apex.
      return e.at + e.along;
    };
    const vec along = beside(middle + step) - beside(middle - step);
    there[i] = middle;
    // A parameter that doesn't move the point has no tangent, so the number of tangents can vary.
    if (length(along) > 1e-6 * step) found.push_back(unit(along));
  }
  const element e = of.evaluate(at);
  if (e.kind == element::a_plane) {
    found.push_back(across(e.along));
    found.push_back(cross(e.along, found.back()));
  } else if (e.kind != element::a_point) {
    found.push_back(e.along);
  }
  return found;
}

vec normal_to(const std::vector<vec>& tangents) {
  // A curve has no unique normal, and neither has a point with nearly parallel tangents. Both
  // yield the zero vector.
  const vec normal = tangents.size() == 2 ? cross(tangents[0], tangents[1]) : vec{};
  return length(normal) > 1e-9 ? unit(normal) : vec{};
}

// The sine of the angle between the tangents of one and the tangent plane of the other.
double lean(const std::vector<vec>& a, const std::vector<vec>& b) {
  // The one with two tangents supplies the normal. If neither has two, there is no plane to
  // compare with.
  if (a.size() != 2) return b.size() == 2 ? lean(b, a) : 0;
  const vec normal = normal_to(a);
  double most = 0;
  for (const vec& t : b) most = std::max(most, std::abs(dot(normal, t)));
  return most;
}

// The offset between two cores, without its parts along lines and planes.
vec across_slides(vec way, const element& a, const element& b) {
  std::vector<vec> slides;
  for (const element& e : {a, b}) {
    std::vector<vec> own;
    if (e.kind == element::a_plane) own = {across(e.along), cross(e.along, across(e.along))};
    if (e.kind == element::a_line || e.kind == element::a_half_line) own = {e.along};
    for (vec slide : own) {
      // Makes the directions perpendicular to each other, so that they can be removed one by one.
      // A direction that is already covered, as for parallel lines, is dropped. For two lines
      // along z, the offset (3, 0, 5) becomes (3, 0, 0).
      for (const vec& other : slides) slide = slide - dot(slide, other) * other;
      if (length(slide) > 1e-7) slides.push_back(unit(slide));
    }
  }
  for (const vec& slide : slides) way = way - dot(way, slide) * slide;
  return way;
}

// Solves a x = b for a positive definite matrix a.
std::vector<double> solution(std::vector<std::vector<double>> a, std::vector<double> b) {
  const std::size_t n = b.size();
  // Elimination needs no exchange of rows, since the pivots of a positive definite matrix are
  // positive.
  for (std::size_t i = 0; i < n; ++i)
    for (std::size_t k = i + 1; k < n; ++k) {
      const double factor = a[k][i] / a[i][i];
      for (std::size_t j = i; j < n; ++j) a[k][j] -= factor * a[i][j];
      b[k] -= factor * b[i];
    }
  for (std::size_t i = n; i-- > 0;) {
    for (std::size_t j = i + 1; j < n; ++j) b[i] -= a[i][j] * b[j];
    b[i] /= a[i][i];
  }
  return b;
}

using function_of_many = std::function<std::vector<double>(const std::vector<double>&)>;

double square_sum(const std::vector<double>& v) {
  double sum = 0;
  for (double x : v) sum += x * x;
  return sum;
}

// A zero of f, by the Levenberg-Marquardt method.
std::vector<double> zero_around(const function_of_many& f, std::vector<double> x) {
  std::vector<double> value = f(x);
  const std::size_t n = x.size();
  double damping = 1e-3;
  // Ends at a zero, or when no step helps any more. The best point so far is returned in either
  // case, so the caller has to check it.
  for (int round = 0; round < 40 && square_sum(value) > 1e-24 && damping < 1e8; ++round) {
    std::vector<std::vector<double>> slopes;
    for (std::size_t i = 0; i < n; ++i) {
      constexpr double step = 1e-6;
      std::vector<double> ahead = x, behind = x;
      ahead[i] += step, behind[i] -= step;
      slopes.push_back(f(ahead));
      const std::vector<double> there = f(behind);
      // `slopes[i]` holds the derivatives of all residuals by parameter i, which requires that f
      // returns the same number of residuals at each point.
      for (std::size_t k = 0; k < there.size(); ++k) slopes[i][k] = (slopes[i][k] - there[k]) / (2 * step);
    }
    const auto product = [](const std::vector<double>& a, const std::vector<double>& b) {
      return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
    };
    std::vector<std::vector<double>> matrix;
    std::vector<double> side;
    for (std::size_t i = 0; i < n; ++i) {
      std::vector<double>& row = matrix.emplace_back();
      for (const std::vector<double>& slope : slopes) row.push_back(product(slopes[i], slope));
      // Strong damping makes the step short and steepest downhill, weak damping makes it a Newton
      // step. The small constant keeps the diagonal positive for a parameter without effect.
      row[i] += damping * (row[i] + 1e-9);
      side.push_back(-product(slopes[i], value));
    }
    std::vector<double> next = solution(matrix, side);
    for (std::size_t i = 0; i < n; ++i) next[i] += x[i];
    std::vector<double> there = f(next);
    const bool is_better = square_sum(there) < square_sum(value);
    // Also raises the damping if the residuals became NaN, because the comparison fails.
    damping *= is_better ? 0.1 : 10;
    if (is_better) x = next, value = there;
  }
  return x;
}

// Searches for points with a common normal at a given distance.
class contact_search {
 public:
  contact_search(const sampled& a, const sampled& b) : a_(a), b_(b), over_(a.over()) {
    over_.insert(over_.end(), b.over().begin(), b.over().end());
    // The tangents of `b` are needed again for the samples of `a`, so they are computed once.
    for (const sampled::sample& s : b.samples()) along_b_.push_back(tangents(b, s.at.data()));
  }

  bool finds(double apart) const {
    constexpr int most_starts = 60;
    const function_of_many errors = [&](const std::vector<double>& x) { return errors_at(x, apart); };
    std::vector<std::vector<double>> starts;
    for (const sampled::sample& s : a_.samples())
      if (std::vector<double> x = start_from(s, apart); !x.empty()) starts.push_back(std::move(x));
    // Solving is expensive, so the starts with the smallest residuals come first and the rest is
    // dropped.
    std::ranges::sort(starts, {}, [&](const std::vector<double>& x) { return square_sum(errors(x)); });
    return std::ranges::any_of(starts | std::views::take(most_starts), [&](const std::vector<double>& x) {
      return is_contact(zero_around(errors, x), apart);
    });
  }

 private:
  // The residuals as a function of the parameters of both shapes and the normal.
  std::vector<double> errors_at(const std::vector<double>& x, double apart) const {
    const double* normal_at = x.data() + over_.size();
    const vec normal{normal_at[0], normal_at[1], normal_at[2]};
    const element p = a_.evaluate(x.data()), q = b_.evaluate(x.data() + a_.over().size());
    // The second point must lie at `apart` along the normal from the first. Offsets along lines
    // and planes are ignored, since their points aren't parameters.
    const vec gap = across_slides(q.at - p.at - apart * normal, p, q);
    std::vector<double> errors{gap.x, gap.y, gap.z, dot(normal, normal) - 1};
    for (const vec& t : tangents(a_, x.data())) errors.push_back(dot(normal, t));
    for (const vec& t : tangents(b_, x.data() + a_.over().size())) errors.push_back(dot(normal, t));
    // Three for the offset, one for the length of the normal and up to two tangents of each shape
    // make 8. Padding with zeros keeps the number constant for the derivatives.
    errors.resize(8);  // the apex of a cone has fewer tangents
    return errors;
  }

  std::vector<double> start_from(const sampled::sample& s, double apart) const {
    const std::vector<vec> along_a = tangents(a_, s.at.data());
    const auto error = [&](std::size_t i) {
      const double missing = std::abs(between(s.there, b_.samples()[i].there) - std::abs(apart));
      // At distance zero, intersections fit as well as contacts, so the pair whose tangents agree
      // best is preferred.
      return apart == 0 ? missing + lean(along_a, along_b_[i]) : missing;
    };
    const std::size_t best = std::ranges::min(std::views::iota(std::size_t{0}, along_b_.size()), {}, error);
    const sampled::sample& t = b_.samples()[best];
    // Points that coincide have no offset to take the normal from, so a tangent plane provides it.
    vec normal = apart == 0 ? normal_to(along_a.size() == 2 ? along_a : along_b_[best])
                            : across_slides(t.there.at - s.there.at, s.there, t.there);
    if (length(normal) < 1e-6) return {};
    // The residual expects the offset to be `apart` times the normal, so for a negative distance
    // the normal has to point the other way.
    normal = (apart < 0 ? -1 : 1) * unit(normal);
    std::vector<double> x = s.at;
    x.insert(x.end(), t.at.begin(), t.at.end());
    x.insert(x.end(), {normal.x, normal.y, normal.z});
    return x;
  }

  bool is_contact(const std::vector<double>& x, double apart) const {
    constexpr double beyond = 1e-5;  // tolerance for contacts at the end of a range
    const std::vector<double> errors = errors_at(x, apart);
    if (std::hypot(errors[0], errors[1], errors[2]) > 1e-7 || square_sum(errors) > 1e-10) return false;
    // The solver doesn't know the ranges and may have left them.
    for (std::size_t i = 0; i < over_.size(); ++i)
      if (!over_[i].is_periodic && (x[i] < over_[i].low - beyond || x[i] > over_[i].high + beyond))
        return false;
    // The distance also checks that the cone isn't continued beyond its apex.
    const double distance = between(a_.evaluate(x.data()), b_.evaluate(x.data() + a_.over().size()));
    return std::abs(distance - std::abs(apart)) < 1e-7;
  }

  const sampled& a_;
  const sampled& b_;
  std::vector<interval> over_;
  std::vector<std::vector<vec>> along_b_;
};

}  // namespace

double gap_on_side(const shape& a, int side, const shape& b) {
  const sampled other(b);
  if (a.core.kind == element::a_plane) {
    constexpr double back = 1e3;  // a start without contact
    shape behind = a;
    // Measuring from a plane 1000 behind keeps the sign. A ball of radius 2 centred 5 above the
    // plane gives 1005 - 2 - 1000 = 3, and one centred 1 below gives 999 - 2 - 1000 = -3.
    behind.core.at = a.core.at - (side * back) * a.core.along;
    return least_distance(sampled(behind), other) - b.radius - back;
  }
  if (a.member && a.radius == 0) {
    const sampled sheet(a);
    std::vector<double> at;
    double apart = least_distance(sheet, other, &at) - b.radius;
    if (apart > 0 && apart < 1e-2 && touch(a, b)) apart = 0;  // as in `gap`
    const element here = sheet.evaluate(at.data()), there = other.evaluate(at.data() + sheet.over().size());
    const vec normal = normal_to(tangents(sheet, at.data()));
    // The closest points give just the amount, and the normal tells the side. It follows the order
    // of the parameters, so exchanging u and v would exchange the sides.
    return side * dot(across_slides(there.at - here.at, here, there), normal) >= 0 ? apart : -apart;
  }
  // Outside, the radii are subtracted from the least distance. Inside, the farthest part of `b`
  // counts. Either way, a negative result means that `b` reaches across the boundary.
  return side > 0 ? least_distance(sampled(a), other) - a.radius - b.radius
                  : a.radius - b.radius - greatest_distance(other, a);
}

bool touch(const shape& a, const shape& b) {
  const sampled in_a(a), in_b(b);
  // The shape with more samples provides the starts. The strict comparison prevents an endless
  // exchange.
  if (in_a.samples().size() < in_b.samples().size()) return touch(b, a);
  const contact_search search(in_a, in_b);
  // Shapes touch from outside at the sum of the radii, and from inside at the difference. If one
  // radius is zero, both are the same contact.
  return search.finds(a.radius + b.radius) || (a.radius * b.radius > 0 && search.finds(a.radius - b.radius));
}

double distance_to(const shape& boundary, const vec& point) {
  double least = std::numeric_limits<double>::infinity();
  for (const approach& each : approaches(boundary, point_shape(point))) {
    // The approaches measure to the core, so for a sphere of radius 2 a point at 5 from the centre
    // is 3 away and one at 1 is 1 away.
    least = std::min(least, std::abs(each.distance - boundary.radius));
  }
  return least;
}

std::vector<vec> samples(const shape& boundary) {
  std::vector<vec> points;
  if (boundary.member) {
    const double length = boundary.over.high - boundary.over.low;
    // Four places a quarter of the range apart, away from its ends. A family of families yields 16
    // points.
    for (double part : {0.1, 0.35, 0.6, 0.85}) {
      const std::vector<vec> some = samples(boundary.member(boundary.over.low + part * length));
      points.insert(points.end(), some.begin(), some.end());
    }
    return points;
  }
  const auto& [kind, at, along] = boundary.core;
  const double r = boundary.radius;
  // The four points of a sphere aren't in one plane, so no other sphere contains them.
  if (kind == element::a_point)
    return r == 0 ? std::vector{at}
                  : std::vector{at + vec{r, 0, 0}, at - vec{0, r, 0}, at + vec{0, 0, r}, at - vec{r, 0, 0}};
  const vec x = across(along), y = cross(along, x);
  if (kind == element::a_plane) return {at, at + x, at + y};
  if (r == 0) return {at, at + along};
  // One point is moved along the axis, so that a cylinder with a tilted axis doesn't pass for the
  // same one.
  return {at + r * x, at + along + r * x, at - r * x, at + r * y};
}

}  // namespace in_memory
