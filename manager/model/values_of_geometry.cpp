// Values built from a geometry, as it now stands.

#include "model/geometry.h"
#include "values/geo_3d.h"

namespace {

HXL3_ray_3d axis_of(const HXL3_geometry& geometry, bool flip, const HXL3_vec_3d& offset) {
  return {geometry.position() + offset, oriented(flip, geometry.direction())};
}

}  // namespace

HXL3_vec_3d::HXL3_vec_3d(const HXL3_geometry& geometry) : HXL3_vec_3d(geometry.position()) {}

HXL3_ray_3d::HXL3_ray_3d(const HXL3_geometry& geometry)
    : point(geometry.position()), direction(geometry.direction()) {}
HXL3_ray_3d::HXL3_ray_3d(const HXL3_geometry& geometry, bool flip, const HXL3_vec_3d& offset)
    : HXL3_ray_3d(axis_of(geometry, flip, offset)) {}

HXL3_pla_3d::HXL3_pla_3d(const HXL3_geometry& geometry)
    : point(geometry.position()), normal(geometry.direction()) {}
HXL3_pla_3d::HXL3_pla_3d(const HXL3_geometry& geometry, bool flip, const HXL3_vec_3d& offset)
    : point(geometry.position() + offset), normal(oriented(flip, geometry.direction())) {}

// The angle on a circle starts where it does on the geometry, so that a parameter stays in its place on it.
HXL3_cir_3d::HXL3_cir_3d(const HXL3_geometry& source) : HXL3_cir_3d(source, false, {}) {}
HXL3_cir_3d::HXL3_cir_3d(const HXL3_geometry& source, bool flip, const HXL3_vec_3d& offset)
    : geometry(&source),
      axis(axis_of(source, flip, offset)),
      e1(source.reference_direction()),
      e2(unit(cross(axis.direction, e1))),
      radius(source.radius()) {}

HXL3_cyl_3d::HXL3_cyl_3d(const HXL3_geometry& source) : axis(source), radius(source.radius()) {}

HXL3_sph_3d::HXL3_sph_3d(const HXL3_geometry& source) : centre(source), radius(source.radius()) {}

HXL3_tor_3d::HXL3_tor_3d(const HXL3_geometry& source)
    : HXL3_sur_3d(source), circle(source), minor_radius(source.minor_radius()) {}

HXL3_cone_3d::HXL3_cone_3d(const HXL3_geometry& source)
    : HXL3_sur_3d(source),
      circle(source),
      sin_alpha(source.cone_sin_alpha()),
      cos_alpha(source.cone_cos_alpha()) {}

HXL3_ell_3d::HXL3_ell_3d(const HXL3_geometry& source)
    : HXL3_par_3d(source),
      plane(source),
      major_axis(plane.point, source.reference_direction()),
      major_radius(source.major_radius()),
      minor_radius(source.minor_radius()) {}
