/*
 * Answers where a geometry is, which way it points and what it spans, by switching on its kind.
 * Kinds defined by data take a point and a direction from the source and move them by the current
 * transform. Curves and surfaces go through evaluate() and evaluate_surface(), which put the
 * master's start motion before that transform. position() and direction() switch on the declared
 * kind, surface_normal() and bounding_box() on the solving kind, so one geometry can take
 * different branches in them.
 */
#include "foundation/bounding_box.h"
#include "foundation/parameter.h"
#include "model/geometry.h"
#include "values/geo_3d.h"
#include "values/help_point.h"
#include "values/pole.h"

namespace {

// A derivative that vanishes, as at the pole of a sphere, has no direction to cross with the
// other. A tangent worked out from the other derivative and the mixed one then takes its place, so
// that there is still a normal.
HXL3_dir_3d normal_of_surface(const HXL3_surface_evaluation& at, const HXL3_surface_parameters& where,
                              const HXL3_parameter_range& u_range, const HXL3_parameter_range& v_range) {
  const HXL3_vec_3d along_u =
      HXL3_vanishes(at.u, u_range) ? HXL3_pole_tangent(at.v, at.uv, where.v, v_range).now : at.u;
  const HXL3_vec_3d along_v =
      HXL3_vanishes(at.v, v_range) ? HXL3_pole_tangent(at.u, at.uv, where.u, u_range).now : at.v;
  return common_normal(unit(along_u), unit(along_v));
}

}  // namespace

// --- Where it is ---

HXL3_vec_3d HXL3_geometry::position() const {
  // This compares enumerators, so the order of the enumeration matters: a kind at or before cone
  // is read from source_data() and isn't evaluated.
  if (declared_kind_ <= HXL3_g_node_type::cone) {  // defined by its data
    const HXL3_vec_3d& point = source_data().point;
    return has_changed() ? current_transform().apply_to_point(point) : point;
  }
  switch (declared_kind_) {
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve:
    // The point at the low end of the range stands for the whole curve. evaluate() has moved it
    // already, so no transform may follow here.
    case HXL3_g_node_type::sweep_surface: return evaluate(parameter_limits().low).point;
    case HXL3_g_node_type::parametric_surface: {
      HXL3_parameter_range u, v;
      parametric_surface_limits(u, v);
      return evaluate_surface(u.low, v.low).point;
    }
    default: return HXL3_vec_3d::origin();
  }
}

HXL3_dir_3d HXL3_geometry::direction() const {
  switch (declared_kind_) {
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::circle:
    case HXL3_g_node_type::ellipse:
    case HXL3_g_node_type::plane:
    case HXL3_g_node_type::cylinder:
    case HXL3_g_node_type::torus:
    case HXL3_g_node_type::cone:
    case HXL3_g_node_type::sweep_surface: {
      const HXL3_dir_3d& direction = source_data().direction;
      return has_changed() ? current_transform().apply_to_direction(direction) : direction;
    }
    default: return HXL3_dir_3d::z_axis();
  }
}

HXL3_dir_3d HXL3_geometry::reference_direction() const {
  return current_transform().apply_to_direction(source_data().reference);
}

HXL3_dir_3d HXL3_geometry::surface_normal(const HXL3_help_point& where) const {
  switch (solving_kind_) {
    // Outwards from the nearest point of the axis, so a point off the cylinder gets a normal as
    // well: about the z axis, (3, 4, 7) projects to (0, 0, 7) and gives (0.6, 0.8, 0).
    case HXL3_g_node_type::cylinder: return unit(where.point() - HXL3_ray_3d(*this).project(where.point()));
    case HXL3_g_node_type::sphere: return unit(where.point() - position());
    case HXL3_g_node_type::sweep_surface:
      // The tangent of the curve and the direction of the sweep both lie in the surface, so what
      // is normal to both is normal to it.
      return common_normal(unit(evaluate(where.parameter()).first), direction());
    case HXL3_g_node_type::parametric_surface: {
      HXL3_parameter_range u_range, v_range;
      parametric_surface_limits(u_range, v_range);
      return normal_of_surface(evaluate_surface(where.uv().u, where.uv().v), where.uv(), u_range, v_range);
    }
    default: return direction();
  }
}

HXL3_vec_3d HXL3_geometry::closest_point_to(const HXL3_vec_3d& point, bool to_centre) const {
  if (is_plane()) return HXL3_pla_3d(*this).project(point);
  if (is(HXL3_g_node_type::line)) return HXL3_ray_3d(*this).project(point);
  return HXL3_new_geo_3d(*this, to_centre).project(point);
}

bool HXL3_geometry::tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const {
  return HXL3_new_geo_3d(*this).tangent_at(tangent, where);
}

void HXL3_geometry::bounding_box(HXL3_bounding_box& box) const {
  // Curves and surfaces are approximated by samples. If the range is periodic, its end is the same point as
  // its start, and omitted.
  const auto for_samples = [](const HXL3_parameter_range& range, auto&& visit) {
    double t = 0.0;
    for (int i = 0; HXL3_sample_parameter(t, i, 3, !range.periodic, range.low, range.high); ++i) visit(t);
  };
  switch (solving_kind_) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::line:
    // Lines and planes are endless, so just their point counts and the box stays finite.
    case HXL3_g_node_type::plane: return box.extend(position());
    case HXL3_g_node_type::circle:
    case HXL3_g_node_type::cylinder:
    case HXL3_g_node_type::sphere: return box.extend_by_ball(position(), radius());
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve:
    case HXL3_g_node_type::sweep_surface:
      return for_samples(parameter_limits(), [&](double t) { box.extend(evaluate(t).point); });
    case HXL3_g_node_type::parametric_surface: {
      HXL3_parameter_range u_range, v_range;
      parametric_surface_limits(u_range, v_range);
      return for_samples(u_range, [&](double u) {
        for_samples(v_range, [&](double v) { box.extend(evaluate_surface(u, v).point); });
      });
    }
    default: return;
  }
}

void HXL3_geometry::add_to_size(HXL3_bounding_box& box) const {
  // bounding_box() has no case for a cone. Here it counts as a ball about its point, with its
  // radius.
  if (declared_kind() != HXL3_g_node_type::cone) return bounding_box(box);
  box.extend_by_ball(position(), radius());
}

// --- By parameter ---

HXL3_curve_evaluation HXL3_geometry::evaluate(double t, HXL3_discontinuity_side side) const {
  if (is(HXL3_g_node_type::circle)) return HXL3_cir_3d(*this).evaluate(t);
  HXL3_curve_evaluation at = source_curve(t, side);
  // The order matters: the source answers in its own coordinates, the start motion comes next and
  // the current transform last. Swapped, a rotation in one would also turn the shift in the other.
  if (const auto& start_motion = master()->start_motion_) at = HXL3_moved(at, *start_motion);
  return HXL3_moved(at, current_transform());
}

HXL3_surface_evaluation HXL3_geometry::evaluate_surface(double u, double v, HXL3_discontinuity_side side_u,
                                                        HXL3_discontinuity_side side_v) const {
  HXL3_surface_evaluation at = source_surface(u, v, side_u, side_v);
  if (const auto& start_motion = master()->start_motion_) at = HXL3_moved(at, *start_motion);
  return HXL3_moved(at, current_transform());
}

HXL3_surface_parameters HXL3_geometry::parameters_of_point(const HXL3_vec_3d& point) const {
  if (is(HXL3_g_node_type::circle)) return {HXL3_cir_3d(*this).angle_of(point), 0.0};
  return source_parameters(current_transform().inverse().apply_to_point(point));
}

HXL3_parameter_range HXL3_geometry::parameter_limits() const {
  if (is(HXL3_g_node_type::circle)) return HXL3_cir_3d().parameter_range();
  return {};
}

double HXL3_geometry::normalise_parameter(double t) const {
  const HXL3_parameter_range range = parameter_limits();
  // A periodic range of zero length leaves nothing to wrap into, so t comes back unchanged.
  const bool has_parameters = !range.periodic || range.length() > 0.0;
  return has_parameters ? HXL3_clamp_or_wrap_parameter(range, t) : t;
}
