/*
 * Keeps each geometry as source data plus a pending change by the solver, and moves both between
 * solver and application. update_cache reads the application's data and replaces the source data
 * if they differ. output_to_application reports the pending motion and growth, then adds them to
 * the source data so that both sides agree again. start_from_here adds the change without
 * reporting it, and start_from restores the earlier split between data and change.
 */
#include "model/geometry.h"

#include <algorithm>
#include <cmath>

#include "foundation/thresholds.h"
#include "model/frustum.h"

HXL3_geometry_data::HXL3_geometry_data(const HXL3_ray_3d& axis, double r)
    : point(axis.point), direction(axis.direction), reference(any_perpendicular(axis.direction)), radius(r) {}

// The reference is turned together with the direction. They stay perpendicular, and angles
// measured from the reference still denote the same places on the geometry.
void HXL3_geometry_data::move(const HXL3_transform_3d& motion) {
  point = motion.apply_to_point(point);
  direction = motion.apply_to_direction(direction);
  reference = motion.apply_to_direction(reference);
}

HXL3_geometry::HXL3_geometry(void* app_pointer, HXL3_g_node_type kind) : app_pointer_(app_pointer) {
  set_kind(kind);
}

// The application pointer stays null, so update_cache leaves these data alone and nothing is
// reported for this geometry.
HXL3_geometry::HXL3_geometry(HXL3_g_node_type kind, const HXL3_geometry_data& data) : data_(data) {
  set_kind(kind);
}

// The two kinds differ for a torus, cone and ellipse alone. has_declared_direction and
// has_declared_radius rely on this: a cone solved as a parametric surface has no has_radius, but
// has a declared radius.
void HXL3_geometry::set_kind(HXL3_g_node_type kind) {
  declared_kind_ = solving_kind_ = kind;
  if (kind == HXL3_g_node_type::torus || kind == HXL3_g_node_type::cone)
    solving_kind_ = HXL3_g_node_type::parametric_surface;
  if (kind == HXL3_g_node_type::ellipse) solving_kind_ = HXL3_g_node_type::parametric_curve;
}

// --- Kinds ---

HXL3_g_node_type HXL3_geometry::centre_kind() const {
  // The circle is treated here because surface_centre_kind returns it unchanged.
  return is(HXL3_g_node_type::circle) ? HXL3_g_node_type::line : surface_centre_kind();
}

HXL3_g_node_type HXL3_geometry::surface_centre_kind() const {
  switch (solving_kind_) {
    case HXL3_g_node_type::cylinder: return HXL3_g_node_type::line;
    case HXL3_g_node_type::sphere: return HXL3_g_node_type::point;
    default: return solving_kind_;
  }
}

namespace {

// Counts the independent shifts and turns that change a geometry. Those that map it onto itself
// are left out, as is a change of radius.
struct freedoms {
  int position = 0;
  int rotation = 0;
};

freedoms freedoms_of(HXL3_g_node_type solving_kind) {
  switch (solving_kind) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: return {3, 0};
    // Sliding a plane within itself or turning it about its normal changes nothing, which leaves
    // one shift and two turns.
    case HXL3_g_node_type::plane: return {1, 2};
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: return {2, 2};
    case HXL3_g_node_type::circle: return {3, 2};
    case HXL3_g_node_type::sweep_surface: return {2, 2};
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve: return {3, 3};
    case HXL3_g_node_type::parametric_surface: return {3, 3};
    case HXL3_g_node_type::set: return {3, 3};
    // Includes a variable, which has no position. n_dof adds its single freedom.
    default: return {};
  }
}

}  // namespace

int HXL3_geometry::n_dof() const {
  // The value of a variable, and the rotation of a sweep about its direction.
  const bool has_another = is(HXL3_g_node_type::variable, HXL3_g_node_type::sweep_surface);
  // The bool adds 0 or 1: a sweep has 2 + 2 + 1 = 5, a variable 0 + 0 + 1 = 1 and a circle 3 + 2 +
  // 0 = 5.
  return n_position_dof() + n_rotation_dof() + has_another;
}
int HXL3_geometry::n_position_dof() const { return freedoms_of(solving_kind_).position; }
int HXL3_geometry::n_rotation_dof() const { return freedoms_of(solving_kind_).rotation; }

// --- Exchange with the source ---

namespace {

// The sign of a radius is ignored, like that of a distance.
double read_radius(HXL3_g_node_type round_kind, void* geometry) {
  // Any kind other than circle and cylinder is queried as a sphere, so call this for kinds with a
  // radius only.
  switch (round_kind) {
    case HXL3_g_node_type::circle: return std::abs(HXL3_frustum::HXL3_circle_radius(geometry));
    case HXL3_g_node_type::cylinder: return std::abs(HXL3_frustum::HXL3_cylinder_radius(geometry));
    default: return std::abs(HXL3_frustum::HXL3_sphere_radius(geometry));
  }
}

// The data from the application. The reference direction is set later.
struct application_data : HXL3_geometry_data {
  application_data() = default;
  // Kinds without a radius get 1, as in HXL3_geometry_data. Until update_cache sets it,
  // `reference` is the default x axis, which needn't be perpendicular to `along`.
  application_data(const HXL3_vec_3d& at, const HXL3_dir_3d& along = {}, double r = 1.0) {
    point = at;
    direction = along;
    radius = r;
  }
};

// Braces guarantee that several callbacks are called in this order.
HXL3_geometry_data read_from_application(HXL3_g_node_type kind, void* geometry) {
  using namespace HXL3_frustum;
  // Expects the declared kind. By its solving kind a torus, cone or ellipse would reach the
  // default case and lose its axis and radii.
  switch (kind) {
    case HXL3_g_node_type::point: return application_data{HXL3_point_point(geometry)};
    case HXL3_g_node_type::line:
      return application_data{HXL3_line_point(geometry), HXL3_line_direction(geometry)};
    case HXL3_g_node_type::plane:
      return application_data{HXL3_plane_point(geometry), HXL3_plane_normal(geometry)};
    case HXL3_g_node_type::circle:
      return application_data{HXL3_circle_center(geometry), HXL3_circle_axis(geometry),
                              read_radius(kind, geometry)};
    case HXL3_g_node_type::cylinder:
      return application_data{HXL3_cylinder_center(geometry), HXL3_cylinder_axis(geometry),
                              read_radius(kind, geometry)};
    case HXL3_g_node_type::sphere:
      return application_data{HXL3_sphere_center(geometry), {}, read_radius(kind, geometry)};
    case HXL3_g_node_type::sweep_surface: return application_data{{}, HXL3_sweep_direction(geometry)};
    case HXL3_g_node_type::torus: {
      const torus t = HXL3_torus_data(geometry);
      application_data result{t.centre, t.axis, t.major_radius};
      // A tube of radius 0 has no normals. The resolution as minimum makes tangencies possible, and is too
      // small to be seen.
      result.minor_radius = std::max(t.minor_radius, HXL3_linear_resolution());
      return result;
    }
    case HXL3_g_node_type::cone: {
      const cone c = HXL3_cone_data(geometry);
      application_data result{c.point, c.axis, c.radius};
      result.sin_alpha = c.sin_alpha;
      result.cos_alpha = c.cos_alpha;
      return result;
    }
    case HXL3_g_node_type::ellipse: {
      const ellipse e = HXL3_ellipse_data(geometry);
      application_data result{e.centre, e.axis, e.major_radius};
      result.reference = e.major_axis;
      // an ellipse without width has no tangents at its ends
      result.minor_radius = std::max(e.minor_radius, HXL3_linear_resolution());
      return result;
    }
    case HXL3_g_node_type::set: {
      application_data result;
      result.freedoms = HXL3_dof_of_set(geometry);
      return result;
    }
    // Curves and surfaces known by evaluation give the same default data at each reading, so
    // update_cache finds no difference after the first.
    default: return {};
  }
}

// The application applies the reported motions itself, with other rounding errors, and ignores motions that
// don't change its geometry, such as a line along itself.
bool is_same_source(const HXL3_geometry_data& a, const HXL3_geometry_data& b) {
  // Directions have unit length, so for small angles the distance between two of them is
  // practically the sine of the angle.
  const double length_tolerance = HXL3_small_fraction * HXL3_linear_resolution(),
               sine_tolerance = HXL3_small_fraction * HXL3_angular_resolution();
  const auto are_near = [length_tolerance](double x, double y) {
    return std::abs(x - y) <= length_tolerance;
  };
  // The angle of a cone and the freedoms of a set are compared exactly, because no motion changes
  // them. A NaN in a compared number makes the result false, so the data count as new.
  return distance(a.point, b.point) <= length_tolerance &&
         distance(a.direction, b.direction) <= sine_tolerance &&
         distance(a.reference, b.reference) <= sine_tolerance && are_near(a.radius, b.radius) &&
         are_near(a.minor_radius, b.minor_radius) && a.sin_alpha == b.sin_alpha &&
         a.cos_alpha == b.cos_alpha && a.freedoms == b.freedoms;
}

bool are_identical(const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
  return a.x == b.x && a.y == b.y && a.z == b.z;
}

// A fast exact comparison: most geometry hasn't changed.
bool are_identical(const HXL3_geometry_data& a, const HXL3_geometry_data& b) {
  // The reference is left out, since update_cache hasn't set it yet when it calls this. For an
  // ellipse it is real input, which is why update_cache skips this shortcut there.
  return are_identical(a.point, b.point) && are_identical(a.direction, b.direction) && a.radius == b.radius &&
         a.minor_radius == b.minor_radius && a.sin_alpha == b.sin_alpha && a.cos_alpha == b.cos_alpha &&
         a.freedoms == b.freedoms;
}

// Applies the turn from the old axis to the new one to the old reference. If the axis goes from z
// to x, a reference along x ends at -z and one along y stays, so angles don't jump to an unrelated
// start.
HXL3_dir_3d turned(const HXL3_geometry_data& last, const HXL3_dir_3d& direction) {
  return HXL3_rotate_direction(HXL3_rotation_between(last.direction, direction), last.reference);
}

}  // namespace

bool HXL3_geometry::update_cache() {
  if (!app_pointer_) return false;
  // Read into a local copy, because the old data are still needed to compare and to carry the
  // reference over.
  HXL3_geometry_data now = read_from_application(declared_kind_, app_pointer_);
  if (was_read_ && declared_kind_ != HXL3_g_node_type::ellipse && are_identical(now, data_)) return false;
  // The reference direction is kept, and rotated with the axis by the smallest angle.
  // NaN while the direction was a zero vector
  const bool has_start = was_read_ && std::isfinite(data_.reference.x);
  // An ellipse has brought its own reference and a point needs none. With an unchanged axis the
  // old reference is copied rather than turned, which avoids new rounding errors. One that isn't
  // finite is chosen afresh, as turning it would keep it NaN.
  if (declared_kind_ != HXL3_g_node_type::ellipse && declared_kind_ != HXL3_g_node_type::point)
    now.reference = !has_start                                      ? any_perpendicular(now.direction)
                    : are_identical(data_.direction, now.direction) ? data_.reference
                                                                    : turned(data_, now.direction);
  // The old data are kept, not replaced by the nearly equal new ones. Small differences over
  // several readings are thus measured from the same data and can't creep past the tolerance
  // unnoticed.
  if (was_read_ && is_same_source(now, data_)) return false;
  was_read_ = true;
  data_ = now;
  note_other_source();
  return true;
}

// Evaluated geometry has no data of its own, except for the direction of a sweep.
void HXL3_geometry::move_data(const HXL3_transform_3d& motion) {
  switch (declared_kind_) {
    case HXL3_g_node_type::set:
    case HXL3_g_node_type::spline_curve:
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::parametric_surface: return;
    // A shift doesn't alter a direction, so the rotation alone is passed on.
    case HXL3_g_node_type::sweep_surface: return data_.move({motion.rotation});
    case HXL3_g_node_type::point:
    // Direction and reference stay unturned, as they mean nothing here. The application can't
    // return turned ones, so the next update_cache would take them for a change.
    case HXL3_g_node_type::sphere: data_.point = motion.apply_to_point(data_.point); return;
    default: data_.move(motion);
  }
}

void HXL3_geometry::output_to_application() {
  // A body with a point at infinity may have been rotated about it. It stays where it was.
  if (!std::isfinite(length(current_transform().translation))) clear_change();
  const HXL3_transform_3d& motion = current_transform();
  const double growth = current_value();
  const bool is_moved = !motion.is_identity(HXL3_strict);
  // A growth below the tolerance is neither sent nor added to the source radius, so both sides
  // keep the same radius.
  const bool is_resized = has_radius() && std::abs(growth) >= HXL3_current_globals().numeric_length_tolerance;
  if (app_pointer_ && is_moved) HXL3_frustum::HXL3_transform(motion, app_pointer_);
  // The change is added to the application's present radius.
  if (app_pointer_ && is_resized)
    HXL3_frustum::HXL3_set_radius(read_radius(solving_kind_, app_pointer_) + growth, app_pointer_);
  // Done for internal geometry too. For the application's geometry the source data follow the
  // motion just reported, so the next update_cache finds them equal within its tolerances.
  if (is_moved) move_data(motion);
  if (is_resized) data_.radius += growth;
  // Must come last, since the source data now contain the change. With a source radius of 5 and a
  // growth of 0.5 they hold 5.5, and a change still pending would make radius() return 6.
  take_in_change();
}

namespace {

bool is_known_by_evaluation(HXL3_g_node_type kind) {
  using enum HXL3_g_node_type;
  // A sweep belongs here although its direction is stored, because its profile still comes from
  // the application's position.
  return kind == set || kind == parametric_curve || kind == parametric_surface || kind == sweep_surface ||
         kind == spline_curve;
}

}  // namespace

void HXL3_geometry::start_from_here() {
  // Must precede clear_change, which discards the current transform. The product applies the
  // earlier start motion first and the current one after it, so it leads from the application's
  // position to the new start.
  if (is_known_by_evaluation(declared_kind_))
    start_motion_ = start_motion_ ? current_transform() * *start_motion_ : current_transform();
  move_data(current_transform());
  // Added without a tolerance, unlike in output_to_application: the change is cleared next, and
  // even a tiny growth would otherwise be lost.
  if (has_radius()) data_.radius += current_value();
  clear_change();
  note_other_source();
}

void HXL3_geometry::start_from(const HXL3_geometry_data& source, const HXL3_geometry_change& since) {
  // Both sums are formed before anything is overwritten. `since` leads from the old source to the
  // later start, so it is applied before the current motion.
  const HXL3_transform_3d motion = current_transform() * since.motion;
  const double growth = current_value() + since.value;
  // `source` and `since` must belong together, or the geometry jumps. With a source radius of 5,
  // an earlier growth of 0.5 and a current one of 0.2, the value becomes 0.7 and radius() stays
  // 5.7.
  data_ = source;
  start_motion_ = std::nullopt;  // the undo has returned to the first start
  set_transform(motion);
  set_value(growth);
}

void HXL3_geometry::report_status(HXL3_g_node_status previous, HXL3_g_node_status current) const {
  // Internal geometry has no object to report on, and an unchanged status isn't sent, so the
  // application sees transitions only.
  if (app_pointer_ && previous != current) HXL3_frustum::HXL3_g_status(previous, current, app_pointer_);
}

// Follows the same rule as report_status, for the numeric status.
void HXL3_geometry::report_underdefined_status(int previous, int current) const {
  if (app_pointer_ && previous != current)
    HXL3_frustum::HXL3_new_underdefined_status(previous, current, app_pointer_);
}
