// Conversions from a geometry at its present position to value types.

#include "model/geometry.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

HXL3_vec_3d::HXL3_vec_3d(const HXL3_geometry& geometry) : HXL3_vec_3d(geometry.position()) {}

HXL3_ray_3d::HXL3_ray_3d(const HXL3_geometry& geometry)
    : point(geometry.position()), direction(geometry.direction()) {}

// The same direction() that is the axis of a ray serves as the normal here, so its meaning depends
// on the kind of geometry.
HXL3_pla_3d::HXL3_pla_3d(const HXL3_geometry& geometry)
    : point(geometry.position()), normal(geometry.direction()) {}

// Angles are measured from the reference direction of the geometry, so that parameters agree.
HXL3_cir_3d::HXL3_cir_3d(const HXL3_geometry& source)
    : geometry(&source),
      axis(source),
      e1(source.reference_direction()),
      e2(unit(cross(axis.direction, e1))),
      radius(source.radius()) {}

// Unlike the circle, this takes no reference direction, so it can't tell where an angle starts.
HXL3_cyl_3d::HXL3_cyl_3d(const HXL3_geometry& source) : axis(source), radius(source.radius()) {}

// The centre is built by the conversion to HXL3_vec_3d above, that is, from the position.
HXL3_sph_3d::HXL3_sph_3d(const HXL3_geometry& source) : centre(source), radius(source.radius()) {}

// The circle takes radius(), so it is the one along which the centre of the tube runs; the radius
// of the tube is kept apart.
HXL3_tor_3d::HXL3_tor_3d(const HXL3_geometry& source)
    : HXL3_sur_3d(source), circle(source), minor_radius(source.minor_radius()) {}

HXL3_cone_3d::HXL3_cone_3d(const HXL3_geometry& source)
    : HXL3_sur_3d(source),
      circle(source),
      sin_alpha(source.cone_sin_alpha()),
      cos_alpha(source.cone_cos_alpha()) {}

// major_axis reads plane.point, so plane has to be declared before it in the class: members are
// initialised in the order of declaration, whatever the order here.
HXL3_ell_3d::HXL3_ell_3d(const HXL3_geometry& source)
    : HXL3_par_3d(source),
      plane(source),
      major_axis(plane.point, source.reference_direction()),
      major_radius(source.major_radius()),
      minor_radius(source.minor_radius()) {}

// --- Evaluated curves and surfaces ---

HXL3_curve_evaluation HXL3_par_3d::evaluate(double t, HXL3_discontinuity_side side) const {
  // Passed on to the geometry through its pointer, whereas the radii were copied by the
  // constructors. The geometry therefore has to outlive this value.
  return geometry->evaluate(t, side);
}
HXL3_parameter_range HXL3_par_3d::parameter_range() const { return geometry->parameter_limits(); }
bool HXL3_par_3d::tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const {
  const HXL3_curve_tangent at = evaluate_tangent(*this, where.parameter());
  // Without a defined tangent the caller's variable is left as it was, so the result has to be
  // tested first.
  if (at.is_defined()) tangent = at.tangent;
  return at.is_defined();
}

HXL3_surface_evaluation HXL3_sur_3d::evaluate_surface(double u, double v, HXL3_discontinuity_side side_u,
                                                      HXL3_discontinuity_side side_v) const {
  return geometry->evaluate_surface(u, v, side_u, side_v);
}
void HXL3_sur_3d::surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const {
  geometry->parametric_surface_limits(u, v);
}
