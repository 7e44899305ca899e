// Callbacks about simple elements. A cylinder or sphere may be represented by its axis or centre.

#include <algorithm>
#include <array>
#include <vector>

#include "engine/answers/answer.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/mathematics/vectors.h"
#include "engine/package/package.h"
#include "interface/application.h"

namespace {

// The answer for a null handle and for element types that HXL3_g_identify has no case for.
constexpr auto no_geometry = HXL3_g_type(1000);

// The handle may be the axis or centre that represents a cylinder or sphere, so the definition is
// read from the round surface, where the radius callbacks find their value. A null geometry gives
// nine zeros, hence a radius of 0.
std::array<double, 9> definition_of(void* geometry) {
  std::array<double, 9> definition{};
  if (geometry != nullptr) round_surface_of(element_at(geometry))->getbmat(definition.data());
  return definition;
}
// Copies three values starting at an offset: 0 for a point, 3 for a direction. When either pointer
// is null, the output is left as it was. The temporary array lives until the copy is complete.
void write(void* geometry, int from, double* out) {
  if (geometry != nullptr && out != nullptr) std::copy_n(definition_of(geometry).data() + from, 3, out);
}
void write_point(void* geometry, double* out) { write(geometry, 0, out); }
void write_direction(void* geometry, double* out) { write(geometry, 3, out); }

}  // namespace

HXL3_g_type HXL3_g_identify(void* geometry) {
  if (geometry == nullptr) return no_geometry;
  // This test must precede the switch, which would otherwise report a cylinder that is a package
  // as HXL3_CYLINDER.
  if (is_package(element_at(geometry))) return HXL3_SET;  // also a cylinder, whose axis is a member
  switch (element_at(geometry)->type_viewforhxl()) {
    case ZYR_POINT: return HXL3_POINT;
    case ZYR_LINE: return HXL3_LINE;
    case ZYR_PLANE: return HXL3_PLANE;
    case ZYR_PACKAGE:
    case ZYR_AXIS_SYSTEM: return HXL3_SET;
    case ZYR_CYLINDER: return HXL3_CYLINDER;
    case ZYR_SPHERE: return HXL3_SPHERE;
    case ZYR_CURVE: return HXL3_PARAMETRIC_CURVE;
    case ZYR_SWEPT_SURFACE: return HXL3_SWEEP_SURFACE;
    case ZYR_SURFACE: return HXL3_PARAMETRIC_SURFACE;
    default: return no_geometry;
  }
}

void HXL3_point_point(double* point, void* geometry) { write_point(geometry, point); }
void HXL3_line_point(double* point, void* geometry) { write_point(geometry, point); }
void HXL3_line_direction(double* direction, void* geometry) { write_direction(geometry, direction); }
void HXL3_plane_point(double* point, void* geometry) { write_point(geometry, point); }
void HXL3_plane_normal(double* normal, void* geometry) { write_direction(geometry, normal); }
void HXL3_cylinder_center(double* point, void* geometry) { write_point(geometry, point); }
void HXL3_cylinder_axis(double* axis, void* geometry) { write_direction(geometry, axis); }
// A cylinder is packed as point, direction, radius, which puts the radius at index 6.
double HXL3_cylinder_radius(void* geometry) { return definition_of(geometry)[6]; }
void HXL3_sphere_center(double* centre, void* geometry) { write_point(geometry, centre); }
// A sphere has no direction, so its radius directly follows the centre, at index 3.
double HXL3_sphere_radius(void* geometry) { return definition_of(geometry)[3]; }

// Motions are kept by the solver object of the package that is being evaluated. When no package is
// set, there is no motion to report.
const double* HXL3_motion_within_set(void* geometry) {
  return PAQUET_EVALUE == nullptr ? nullptr
                                  : PAQUET_EVALUE->as_package->solver->motion_of(element_at(geometry));
}
// The same query for the evaluated package itself, instead of for one of its members.
const double* HXL3_motion_of_all() {
  return PAQUET_EVALUE == nullptr ? nullptr : PAQUET_EVALUE->as_package->solver->motion_of(PAQUET_EVALUE);
}

// All other kinds are rigid sets in the solver.
void HXL3_circle_center(double*, void*) {}
void HXL3_circle_axis(double*, void*) {}
double HXL3_circle_radius(void*) { return 0; }
void HXL3_cone_data(void*, double*, double*, double*, double*, double*) {}
void HXL3_torus_data(void*, double*, double*, double*, double*, HXL3_torus_type*) {}
void HXL3_ellipse_data(void*, double*, double*, double*, double*, double*) {}
HXL3_dof HXL3_dof_of_set(void*) { return HXL3_DOF_ALL; }

// The directions of the first line or plane of a package, and of the first one that is perpendicular to it.
void HXL3_axes_of_set(double* first, double* second, void* set) {
  // Both outputs start as zero vectors and stay so unless a complete perpendicular pair is found.
  // A single direction is not reported.
  write_vector({}, first);
  write_vector({}, second);
  if (set == nullptr || !is_package(element_at(set))) return;
  std::vector<eng_n*> elements;
  // The cast relies on the is_package test above.
  add_leaves(static_cast<eng_s*>(element_at(set)), elements);
  std::vector<HXL3_dir_3d> found;
  for (eng_n* each : elements) {
    // Elements without a position yet are skipped, since their directions mean nothing.
    if ((each->identify() != ZYR_LINE && each->identify() != ZYR_PLANE) || !is_located(each)) continue;
    const HXL3_dir_3d along = unit(read_vector(definition_of(each).data() + 3));
    // The first direction is taken as it is, and later ones must be perpendicular to it. With
    // directions (0,0,1), (0,0,1) and (1,0,0), the second is skipped and the third completes the
    // pair.
    if (found.empty() || perpendicular(found.front(), along)) found.push_back(along);
    if (found.size() == 2) break;
  }
  if (found.size() < 2) return;
  write_vector(found[0], first);
  write_vector(found[1], second);
}
