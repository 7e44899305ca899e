#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "foundation/bounding_box.h"
#include "model/geometry.h"
#include "model/help_point.h"
#include "numeric/newton_solver.h"
#include "values/geo_3d.h"
#include "values/swp_3d.h"

// The distance between a sweep surface and another value is stationary along a ruling of the sweep. Once the
// parameter of that ruling is found, what is left is to pair a line with the other value.

namespace {

// The surface along one ruling: its normal, the tangent across the ruling, and how they change with the
// parameter. Newton's method needs the true derivatives, which HXL3_sweep_frame doesn't have.
struct ruling_frame {
  HXL3_curve_tangent profile;
  HXL3_dir_3d normal;
  HXL3_dir_3d across;
  HXL3_vec_3d normal_change;
  HXL3_vec_3d across_change;

  // False where the profile stands still or runs along the sweep.
  bool evaluate(const HXL3_swp_3d& sweep, double t, HXL3_discontinuity_side side) {
    profile = evaluate_tangent(sweep, t, side);
    const double sine = normalise(cross(profile.tangent, sweep.direction), normal);
    if (!profile.is_defined() || sine < HXL3_singular) return false;
    normal_change = HXL3_project_out_direction(normal, sine, cross(profile.tangent_change, sweep.direction));
    across = {cross(sweep.direction, normal), -1};
    across_change = cross(sweep.direction, normal_change);
    return true;
  }
};

// --- The ruling with a given tangent plane, or nearest to a point ---

// What a ruling is to fulfil, as a number that changes its sign where it does.
struct ruling_condition {
  HXL3_vec_3d point;
  HXL3_dir_3d normal;
  bool is_foot;

  // The point lies in the plane of the ruling and the surface normal,
  static ruling_condition foot_of(const HXL3_vec_3d& p) { return {p, {}, true}; }
  // or the surface has this normal there. It is perpendicular to the sweep.
  static ruling_condition tangent_plane(const HXL3_dir_3d& n) { return {{}, n, false}; }

  double value(const ruling_frame& at) const {
    return is_foot ? dot(point - at.profile.point, at.across) : dot(normal, at.across);
  }
  double root_tolerance() const {
    return is_foot ? HXL3_current_g3_globals().numeric_length_tolerance : HXL3_singular;
  }
  double acceptable_tolerance() const {
    return is_foot ? HXL3_current_g3_globals().linear_resolution
                   : HXL3_current_g3_globals().angular_resolution;
  }
};

// Looks for a change of sign on both sides of the start, the nearest places first. A profile may consist of
// straight pieces, on which a tangent plane doesn't change, and short arcs: no piece is stepped over, since
// all steps end at its discontinuities.
class ruling_search {
 public:
  ruling_search(const HXL3_swp_3d& sweep, const ruling_condition& condition, bool accepts_end = false)
      : sweep_(sweep),
        condition_(condition),
        accepts_end_(accepts_end && condition.is_foot && !sweep.parameter_range().periodic),
        range_(sweep.parameter_range()),
        root_(condition.root_tolerance()),
        acceptable_(condition.acceptable_tolerance()) {}

  std::optional<double> nearest_to(double start) const {
    constexpr double first_step = 1.0 / 1024, longest_step = 1.0 / 32;
    const double around = 0.5 * range_.length();
    walk up{start, value(start, HXL3_DS_UPPER), 1, range_.periodic ? around : range_.high - start};
    walk down{start, value(start, HXL3_DS_LOWER), -1, range_.periodic ? around : start - range_.low};
    if (std::abs(up.value) < root_) return start;
    for (double step = first_step; up.way_left > 0 || down.way_left > 0;
         step = std::min(2 * step, longest_step)) {
      for (walk* each : {&up, &down})
        if (const auto found = advance(*each, step * range_.length())) return found;
      if (step == first_step && std::abs(up.value) < acceptable_) return start;
    }
    return std::nullopt;
  }

 private:
  struct walk {
    double t;
    double value;
    int sense;
    double way_left;

    // From which a place is seen before and after it was passed.
    HXL3_discontinuity_side near_side() const { return sense > 0 ? HXL3_DS_LOWER : HXL3_DS_UPPER; }
    HXL3_discontinuity_side far_side() const { return sense > 0 ? HXL3_DS_UPPER : HXL3_DS_LOWER; }
  };

  double value(double t, HXL3_discontinuity_side side) const {
    ruling_frame frame;
    return frame.evaluate(sweep_, t, side) ? condition_.value(frame)
                                           : std::numeric_limits<double>::quiet_NaN();
  }

  std::optional<double> advance(walk& w, double longest) const {
    if (w.way_left <= 0) return end_for_what_lies_beyond(w);
    const double step = w.sense * std::min(longest, w.way_left);
    const double part = sweep_.geometry->curve_step_to_discontinuity(w.t, step, w.far_side());
    const walk before = w;
    w.t += std::min(part, 1.0) * step;
    w.way_left -= std::min(part, 1.0) * std::abs(step);
    w.value = value(w.t, w.near_side());

    const bool changes_sign = before.value * w.value < 0;
    const bool is_clear = std::max(std::abs(before.value), std::abs(w.value)) > acceptable_;
    if (changes_sign && is_clear) {
      if (const auto found = root_between(before, w)) return found;
    }
    const bool ends_piece = part <= 1 || w.way_left <= 0;
    if (ends_piece && is_clear && std::abs(w.value) < acceptable_) return w.t;
    if (w.way_left <= 0) return end_for_what_lies_beyond(w);
    if (part <= 1) w.value = value(w.t, w.far_side());
    return std::nullopt;
  }

  std::optional<double> end_for_what_lies_beyond(const walk& w) const {
    return accepts_end_ && w.sense * w.value > 0 ? std::optional(w.t) : std::nullopt;
  }

  // Regula falsi. An end that stays counts half each time, so that it goes too (the Illinois method); when
  // that isn't quick, bisection. Nothing is found where the condition jumps: there it changes by more than
  // the last digits of the parameter make up.
  std::optional<double> root_between(walk a, walk b) const {
    const double slope = (b.value - a.value) / (b.t - a.t);
    const double near_zero = std::max(acceptable_, 100 * range_.tolerance() * std::abs(slope));
    for (int i = 0; i < 80; ++i) {
      const double part = i < 10 ? a.value / (a.value - b.value) : 0.5;
      const double t = std::lerp(a.t, b.t, part);
      const double at_t = value(t, HXL3_DS_UPPER);
      if (std::abs(at_t) < root_) return t;
      if (std::abs(b.t - a.t) < range_.tolerance())
        return std::abs(at_t) < near_zero ? std::optional(t) : std::nullopt;
      if (at_t * b.value < 0)
        a = b;
      else
        a.value *= 0.5;
      b.t = t;
      b.value = at_t;
    }
    return std::nullopt;
  }

  const HXL3_swp_3d& sweep_;
  const ruling_condition condition_;
  const bool accepts_end_;
  const HXL3_parameter_range range_;
  const double root_;
  const double acceptable_;
};

// The parameter of the ruling that fulfils the condition. An owner who can use the end of the profile gets
// the nearer one where there is none.
std::optional<double> solve(const HXL3_swp_3d& sweep, const ruling_condition& condition, double start,
                            const HXL3_geo_3d& other, HXL3_nr_status* status) {
  const bool accepts_end = status && status->accept_bound;
  const auto found = ruling_search(sweep, condition, accepts_end).nearest_to(start);
  if (status) status->code = found ? HXL3_nr_code::root : HXL3_nr_code::not_converged;
  const HXL3_parameter_range range = sweep.parameter_range();
  if (found || !accepts_end || range.periodic) return found;

  const auto gap = [&](double t) {
    HXL3_vec_3d on_ruling, on_other;
    HXL3_geo_3d(sweep.ruling(t)).pair_solve_2(on_ruling, on_other, other.geo());
    return distance(on_ruling, on_other);
  };
  const bool is_high_nearer = gap(range.low) - gap(range.high) > HXL3_current_g3_globals().linear_resolution;
  status->code = is_high_nearer ? HXL3_nr_code::upper_bound : HXL3_nr_code::lower_bound;
  return is_high_nearer ? range.high : range.low;
}

// --- The common normal of two sweeps along one direction ---

class HXL3_sw_sw_tp_data final : public HXL3_nr2_data {
 public:
  HXL3_sw_sw_tp_data(const HXL3_swp_3d& a, const HXL3_swp_3d& b, HXL3_nr_status* status)
      : HXL3_nr2_data(status), first(a), second(b) {
    unknowns = {a.parameter_range(), b.parameter_range()};
    root_tolerance = HXL3_singular;
    acceptable_tolerance = HXL3_current_g3_globals().angular_resolution;
    HXL3_bounding_box box;
    a.geometry->bounding_box(box);
    b.geometry->bounding_box(box);
    size = box.largest_extent();
  }

  bool evaluate(evaluation& result, const vector& at) override {
    ruling_frame a, b;
    if (!a.evaluate(first, at[0], unknowns[0].side) || !b.evaluate(second, at[1], unknowns[1].side))
      return false;
    const HXL3_vec_3d offset = b.profile.point - a.profile.point;
    result.residual = {dot(offset, a.across) / size, dot(b.normal, a.across)};
    result.jacobian[0] = {(dot(offset, a.across_change) - dot(a.profile.first, a.across)) / size,
                          dot(b.profile.first, a.across) / size};
    result.jacobian[1] = {dot(b.normal, a.across_change), dot(b.normal_change, a.across)};
    return true;
  }
  double step_scale(const vector& at, const vector& step) const override {
    return std::min(first.geometry->curve_step_to_discontinuity(at[0], step[0], unknowns[0].side),
                    second.geometry->curve_step_to_discontinuity(at[1], step[1], unknowns[1].side));
  }

 private:
  const HXL3_swp_3d& first;
  const HXL3_swp_3d& second;
  double size;  // lengths are divided by it, to compare with angles
};

// Between straight pieces Newton's method doesn't know where to go. Then each sweep in turn offers its
// nearest ruling to the other, until it does or nothing moves any more.
bool find_common_normal(const HXL3_swp_3d& a, const HXL3_swp_3d& b, HXL3_nr2_data::vector& at,
                        HXL3_nr_status* status) {
  constexpr int most_rounds = 30;
  const auto foot = [status](const HXL3_swp_3d& sweep, double start, const HXL3_vec_3d& point) {
    return solve(sweep, ruling_condition::foot_of(point), start, point, status);
  };
  HXL3_sw_sw_tp_data data(a, b, status);
  HXL3_nr2_data::vector now = at;
  for (int round = 0; round < most_rounds; ++round) {
    if (HXL3_nr2_data::vector found = now; HXL3_solve_nr2(found, data, now)) {
      at = found;
      return true;
    }
    const auto on_a = foot(a, now[0], b.evaluate(now[1]).point);
    const auto on_b = on_a ? foot(b, now[1], a.evaluate(*on_a).point) : std::nullopt;
    if (!on_b) return false;
    const HXL3_nr2_data::vector before = std::exchange(now, {*on_a, *on_b});
    if (std::abs(now[0] - before[0]) < a.parameter_range().tolerance() &&
        std::abs(now[1] - before[1]) < b.parameter_range().tolerance()) {
      at = now;
      return true;
    }
  }
  return false;
}

}  // namespace

bool HXL3_swp_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other, HXL3_nr_status* status) const {
  // The line's own point stands level with the hint: that is where a plane along the sweep pairs with it.
  const auto pair_ruling = [&](double t, const HXL3_geo_3d& partner) {
    const HXL3_geo_3d line = HXL3_ray_3d(ruling(t).project(hint.point()), direction);
    HXL3_help_point on_line(line);
    on_line.place_near(hint);
    line.pair_solve(on_line, partner, other_hint, on_line, on_other, nullptr);
    on_this.set_parameter(t);
    on_this.set_point(on_line.point());
    return true;
  };
  const auto pair_where = [&](const ruling_condition& condition) {
    const auto t = solve(*this, condition, hint.parameter(), other, status);
    return t && pair_ruling(*t, other);
  };

  switch (other.solve_type()) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: return pair_where(ruling_condition::foot_of(*other.vec()));
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: {
      const HXL3_ray_3d& line = *other.ray();
      return pair_where(parallel(line.direction, direction)
                            ? ruling_condition::foot_of(line.point)
                            : ruling_condition::tangent_plane(common_normal(line.direction, direction)));
    }
    case HXL3_g_node_type::plane:
      return perpendicular(other.pla()->normal, direction) &&
             pair_where(ruling_condition::tangent_plane(other.pla()->normal));
    case HXL3_g_node_type::sweep_surface: {
      const HXL3_swp_3d& sweep = *other.swp();
      HXL3_nr2_data::vector at{hint.parameter(), other_hint.parameter()};
      if (parallel(direction, sweep.direction)) {
        if (!find_common_normal(*this, sweep, at, status)) return false;
      } else {
        const auto condition = ruling_condition::tangent_plane(common_normal(direction, sweep.direction));
        const auto t = ruling_search(*this, condition).nearest_to(at[0]);
        const auto other_t = ruling_search(sweep, condition).nearest_to(at[1]);
        if (!t || !other_t) return false;
        at = {*t, *other_t};
      }
      on_other.set_parameter(at[1]);
      return pair_ruling(at[0], sweep.ruling(at[1]));
    }
    default: return other.pair_solve(other_hint, *this, hint, on_other, on_this, status);
  }
}
