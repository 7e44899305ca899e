#include <cmath>
#include <limits>

#include "foundation/bounding_box.h"
#include "model/geometry.h"
#include "model/help_point.h"
#include "numeric/newton_solver.h"
#include "values/geo_3d.h"
#include "values/swp_3d.h"

// The distance between a sweep surface and another value is stationary along a ruling of the sweep. Newton's
// method finds the parameter of that ruling; what is left is to pair a line with the other value.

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

// --- The conditions for the ruling ---

class ruling_data : public HXL3_nr1_data {
 public:
  ruling_data(const HXL3_swp_3d& surface, HXL3_nr_status* status) : HXL3_nr1_data(status), sweep(surface) {
    unknown = surface.parameter_range();
  }

  bool evaluate(evaluation& result, double t) override {
    ruling_frame frame;
    if (!frame.evaluate(sweep, t, unknown.side)) return false;
    result = condition(frame);
    return true;
  }
  double step_scale(double t, double step) const override {
    return sweep.geometry->curve_step_to_discontinuity(t, step, unknown.side);
  }

 protected:
  virtual evaluation condition(const ruling_frame& frame) const = 0;
  ~ruling_data() = default;

  void compare_lengths() {
    root_tolerance = HXL3_current_g3_globals().numeric_length_tolerance;
    acceptable_tolerance = HXL3_current_g3_globals().linear_resolution;
  }
  void compare_angles() {
    root_tolerance = HXL3_singular;
    acceptable_tolerance = HXL3_current_g3_globals().angular_resolution;
  }

  const HXL3_swp_3d& sweep;
};

// The point lies in the plane of the ruling and the surface normal.
class HXL3_sweep_point_data final : public ruling_data {
 public:
  HXL3_sweep_point_data(const HXL3_vec_3d& p, const HXL3_swp_3d& surface, HXL3_nr_status* status)
      : ruling_data(surface, status), point(p) {
    compare_lengths();
  }

 private:
  evaluation condition(const ruling_frame& at) const override {
    const HXL3_vec_3d offset = point - at.profile.point;
    return {dot(offset, at.across), dot(offset, at.across_change) - dot(at.profile.first, at.across)};
  }

  HXL3_vec_3d point;
};

// The surface is tangent to a direction, that of a line ...
class HXL3_sweep_line_data final : public ruling_data {
 public:
  HXL3_sweep_line_data(const HXL3_dir_3d& d, const HXL3_swp_3d& surface, HXL3_nr_status* status)
      : ruling_data(surface, status), direction(d) {
    compare_angles();
  }

 private:
  evaluation condition(const ruling_frame& at) const override {
    return {dot(direction, at.normal), dot(direction, at.normal_change)};
  }

  HXL3_dir_3d direction;
};

// ... or to a plane, which contains the sweep direction.
class HXL3_sweep_plane_data final : public ruling_data {
 public:
  HXL3_sweep_plane_data(const HXL3_dir_3d& n, const HXL3_swp_3d& surface, HXL3_nr_status* status)
      : ruling_data(surface, status), normal(n) {
    compare_angles();
  }

  // The condition doesn't change where the profile is straight: go on from inside the next arc.
  double adjust_parameter(double t, double step) override {
    if (!sweep.is_negligible(sweep.evaluate(t).second)) return t;
    const double inside = 0.01 * (unknown.upper - unknown.lower);
    double ahead, behind;
    if (std::abs(step) >= HXL3_singular) {
      const double towards = std::copysign(inside, step);
      return sweep.next_curved_parameter(ahead, t, towards) ? ahead + towards : t;
    }
    if (!sweep.next_curved_parameter(ahead, t, inside) || !sweep.next_curved_parameter(behind, t, -inside))
      return t;
    return residual_size(behind - inside) < residual_size(ahead + inside) ? behind - inside : ahead + inside;
  }

 private:
  evaluation condition(const ruling_frame& at) const override {
    return {dot(normal, at.across), dot(normal, at.across_change)};
  }
  double residual_size(double t) {
    evaluation at;
    return evaluate(at, t) ? std::abs(at.residual) : std::numeric_limits<double>::infinity();
  }

  HXL3_dir_3d normal;
};

// Two sweeps along one direction have a common normal between two rulings. Others are tangent to a common
// plane at them.
class HXL3_sw_sw_tp_data final : public HXL3_nr2_data {
 public:
  HXL3_sw_sw_tp_data(const HXL3_swp_3d& a, const HXL3_swp_3d& b, HXL3_nr_status* status)
      : HXL3_nr2_data(status), first(a), second(b), same_direction(parallel(a.direction, b.direction)) {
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
    if (same_direction) {
      const HXL3_vec_3d offset = b.profile.point - a.profile.point;
      result.residual = {dot(offset, a.across) / size, dot(b.normal, a.across)};
      result.jacobian[0] = {(dot(offset, a.across_change) - dot(a.profile.first, a.across)) / size,
                            dot(b.profile.first, a.across) / size};
      result.jacobian[1] = {dot(b.normal, a.across_change), dot(b.normal_change, a.across)};
    } else {
      result.residual = {dot(b.across, a.normal), dot(second.direction, a.normal)};
      result.jacobian[0] = {dot(b.across, a.normal_change), dot(b.across_change, a.normal)};
      result.jacobian[1] = {dot(second.direction, a.normal_change), 0.0};
    }
    return true;
  }
  double step_scale(const vector& at, const vector& step) const override {
    return std::min(first.geometry->curve_step_to_discontinuity(at[0], step[0], unknowns[0].side),
                    second.geometry->curve_step_to_discontinuity(at[1], step[1], unknowns[1].side));
  }

 private:
  const HXL3_swp_3d& first;
  const HXL3_swp_3d& second;
  bool same_direction;
  double size;  // lengths are divided by it, to compare with angles
};

// A solve that stopped at a bound counts if its owner can use that. The parameter stays as it is when there
// is none.
bool solve(double& t, HXL3_nr1_data&& data) {
  double found = t;
  if (!HXL3_solve_nr1(found, data, t) && !data.has_flagged_status()) return false;
  t = found;
  return true;
}

bool solve(HXL3_nr2_data::vector& at, HXL3_nr2_data&& data) {
  HXL3_nr2_data::vector found = at;
  if (!HXL3_solve_nr2(found, data, at) && !data.has_flagged_status()) return false;
  at = found;
  return true;
}

}  // namespace

bool HXL3_swp_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other, HXL3_nr_status* status) const {
  double t = hint.parameter();
  // The line's own point stands level with the hint: that is where a plane along the sweep pairs with it.
  const auto pair_ruling = [&](const HXL3_geo_3d& partner) {
    const HXL3_geo_3d line = HXL3_ray_3d(ruling(t).project(hint.point()), direction);
    HXL3_help_point on_line(line);
    on_line.place_near(hint);
    line.pair_solve(on_line, partner, other_hint, on_line, on_other, nullptr);
    on_this.set_parameter(t);
    on_this.set_point(on_line.point());
    return true;
  };

  switch (other.solve_type()) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere:
      return solve(t, HXL3_sweep_point_data(*other.vec(), *this, status)) && pair_ruling(other);
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: {
      const HXL3_ray_3d& line = *other.ray();
      const bool found = parallel(line.direction, direction)
                             ? solve(t, HXL3_sweep_point_data(line.point, *this, status))
                             : solve(t, HXL3_sweep_line_data(line.direction, *this, status));
      return found && pair_ruling(other);
    }
    case HXL3_g_node_type::plane:
      return perpendicular(other.pla()->normal, direction) &&
             solve(t, HXL3_sweep_plane_data(other.pla()->normal, *this, status)) && pair_ruling(other);
    case HXL3_g_node_type::sweep_surface: {
      HXL3_nr2_data::vector at{t, other_hint.parameter()};
      if (!solve(at, HXL3_sw_sw_tp_data(*this, *other.swp(), status))) return false;
      t = at[0];
      on_other.set_parameter(at[1]);
      return pair_ruling(other.swp()->ruling(at[1]));
    }
    default: return other.pair_solve(other_hint, *this, hint, on_other, on_this, status);
  }
}
