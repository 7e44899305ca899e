#include "application/measure.h"

#include <algorithm>
#include <limits>
#include <numbers>
#include <utility>

namespace in_memory {

namespace {

constexpr double full_turn = 2 * std::numbers::pi;

shape point_shape(const vec& at) { return {.core = {element::a_point, at, {}}}; }
shape line_shape(const vec& at, const vec& along) { return {.core = {element::a_line, at, along}}; }

shape family(interval over, std::function<shape(double)> member) {
  return {.member = std::move(member), .over = std::move(over)};
}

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
  return family({0, full_turn, true},
                [=, at = of.at, along = of.along, r = of.radius, alpha = of.half_angle](double t) {
                  const vec out = std::cos(t) * x + std::sin(t) * y;
                  return line_shape(at + r * out, std::cos(alpha) * along + std::sin(alpha) * out);
                });
}

double between(const element& a, const element& b) {
  if (a.kind > b.kind) return between(b, a);
  const vec apart = b.at - a.at;
  if (b.kind == element::a_plane) {
    const bool meets = a.kind == element::a_line    ? std::abs(dot(a.along, b.along)) > 1e-7
                       : a.kind == element::a_plane ? length(cross(a.along, b.along)) > 1e-7
                                                    : false;
    return meets ? 0.0 : std::abs(dot(apart, b.along));
  }
  if (b.kind == element::a_point) return length(apart);
  if (a.kind == element::a_point) return length(cross(apart, b.along));
  const vec normal = cross(a.along, b.along);
  return length(normal) > 1e-7 ? std::abs(dot(apart, unit(normal))) : length(cross(apart, b.along));
}

// The golden section between two neighbours of a smallest value.
double smallest_between(const std::function<double(double)>& f, double low, double high) {
  const double ratio = (std::sqrt(5.0) - 1) / 2;
  double a = high - ratio * (high - low), b = low + ratio * (high - low);
  double at_a = f(a), at_b = f(b);
  while (high - low > 1e-13 * (1 + std::abs(low))) {
    if (at_a < at_b) {
      high = std::exchange(b, a);
      at_b = at_a;
      at_a = f(a = high - ratio * (high - low));
    } else {
      low = std::exchange(a, b);
      at_a = at_b;
      at_b = f(b = low + ratio * (high - low));
    }
  }
  return 0.5 * (low + high);
}

// Every parameter where f has a local minimum; one is enough where it is constant.
std::vector<double> minima(const std::function<double(double)>& f, const interval& over) {
  constexpr int n = 90;
  const double step = (over.high - over.low) / n;
  std::vector<double> values;
  for (int i = 0; i <= n; ++i) values.push_back(f(over.low + i * step));
  const auto [least, most] = std::ranges::minmax(values);
  if (most - least < 1e-12) return {over.low};

  std::vector<double> found;
  const auto value = [&](int i) {
    if (over.is_periodic) return values[static_cast<std::size_t>((i + n) % n)];
    return i < 0 || i > n ? std::numeric_limits<double>::infinity() : values[static_cast<std::size_t>(i)];
  };
  for (int i = 0; i <= (over.is_periodic ? n - 1 : n); ++i) {
    if (value(i) > value(i - 1) || value(i) >= value(i + 1)) continue;
    double low = over.low + (i - 1) * step, high = over.low + (i + 1) * step;
    if (!over.is_periodic) low = std::max(low, over.low), high = std::min(high, over.high);
    found.push_back(smallest_between(f, low, high));
  }
  return found;
}

// Near a crossing the distance grows with the step, near a touch with its square.
bool is_abrupt(const std::function<double(double)>& f, double t, const interval& over) {
  const double step = 1e-3 * (over.high - over.low);
  const double forward = t + 2 * step <= over.high || over.is_periodic ? step : -step;
  return f(t) < 1e-6 && f(t + 2 * forward) < 3 * f(t + forward);
}

}  // namespace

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
      return family(of.u, [&of](double u) {
        return family(of.v, [&of, u](double v) { return point_shape(of.evaluate(u, v).point); });
      });
    case HXL3_SET: break;
  }
  return {};
}

std::vector<approach> approaches(const shape& a, const shape& b) {
  if (!a.member && !b.member) return {{between(a.core, b.core)}};
  // Along an open curve there may be several, and each goes to one place of a closed one.
  const bool is_open_curve = b.member && !b.over.is_periodic && !b.member(b.over.low).member;
  if (!a.member || (is_open_curve && a.over.is_periodic)) return approaches(b, a);

  const auto extreme = [&](double t, bool farthest) {
    const std::vector<approach> all = approaches(a.member(t), b);
    const auto by_distance = [](const approach& x) { return x.distance; };
    return farthest ? std::ranges::max(all, {}, by_distance).distance
                    : std::ranges::min(all, {}, by_distance).distance;
  };
  const auto nearest = [&](double t) { return extreme(t, false); };
  const auto farthest = [&](double t) { return -extreme(t, true); };
  std::vector<approach> found;
  for (double t : minima(nearest, a.over)) found.push_back({nearest(t), is_abrupt(nearest, t, a.over)});
  for (double t : minima(farthest, a.over)) found.push_back({-farthest(t), false});
  return found;
}

double distance_to(const shape& boundary, const vec& point) {
  double least = std::numeric_limits<double>::infinity();
  for (const approach& each : approaches(boundary, point_shape(point))) {
    least = std::min(least, std::abs(each.distance - boundary.radius));
  }
  return least;
}

std::vector<vec> samples(const shape& boundary) {
  std::vector<vec> points;
  if (boundary.member) {
    const double length = boundary.over.high - boundary.over.low;
    for (double part : {0.1, 0.35, 0.6, 0.85}) {
      const std::vector<vec> some = samples(boundary.member(boundary.over.low + part * length));
      points.insert(points.end(), some.begin(), some.end());
    }
    return points;
  }
  const auto& [kind, at, along] = boundary.core;
  const double r = boundary.radius;
  if (kind == element::a_point)
    return r == 0 ? std::vector{at}
                  : std::vector{at + vec{r, 0, 0}, at - vec{0, r, 0}, at + vec{0, 0, r}, at - vec{r, 0, 0}};
  const vec x = across(along), y = cross(along, x);
  if (kind == element::a_plane) return {at, at + x, at + y};
  if (r == 0) return {at, at + along};
  return {at + r * x, at + along + r * x, at - r * x, at + r * y};
}

}  // namespace in_memory
