#include "model/geometry.h"

#include <algorithm>
#include <cmath>

#include "foundation/thresholds.h"
#include "model/frustum.h"

HXL3_geometry_data::HXL3_geometry_data(const HXL3_ray_3d& axis, double r)
    : point(axis.point), direction(axis.direction), reference(any_perpendicular(axis.direction)), radius(r) {}

void HXL3_geometry_data::move(const HXL3_transform_3d& motion) {
  point = motion.apply_to_point(point);
  direction = motion.apply_to_direction(direction);
  reference = motion.apply_to_direction(reference);
}

HXL3_geometry::HXL3_geometry(void* app_pointer, HXL3_g_node_type kind) : app_pointer_(app_pointer) {
  set_kind(kind);
}

HXL3_geometry::HXL3_geometry(HXL3_g_node_type kind, const HXL3_geometry_data& data) : data_(data) {
  set_kind(kind);
}

void HXL3_geometry::set_kind(HXL3_g_node_type kind) {
  declared_kind_ = solving_kind_ = kind;
  if (kind == HXL3_g_node_type::torus || kind == HXL3_g_node_type::cone)
    solving_kind_ = HXL3_g_node_type::parametric_surface;
  if (kind == HXL3_g_node_type::ellipse) solving_kind_ = HXL3_g_node_type::parametric_curve;
}

// --- What kinds have in common ---

HXL3_g_node_type HXL3_geometry::centre_kind() const {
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

struct freedoms {
  int position = 0;
  int rotation = 0;
};

freedoms freedoms_of(HXL3_g_node_type solving_kind) {
  switch (solving_kind) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: return {3, 0};
    case HXL3_g_node_type::plane: return {1, 2};
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: return {2, 2};
    case HXL3_g_node_type::circle: return {3, 2};
    case HXL3_g_node_type::sweep_surface: return {2, 2};
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve: return {3, 3};
    case HXL3_g_node_type::parametric_surface: return {3, 3};
    case HXL3_g_node_type::set: return {3, 3};
    default: return {};
  }
}

}  // namespace

int HXL3_geometry::n_dof() const {
  // A variable has its value, and a sweep can also turn about its direction.
  const bool has_another = is(HXL3_g_node_type::variable, HXL3_g_node_type::sweep_surface);
  return n_position_dof() + n_rotation_dof() + has_another;
}
int HXL3_geometry::n_position_dof() const { return freedoms_of(solving_kind_).position; }
int HXL3_geometry::n_rotation_dof() const { return freedoms_of(solving_kind_).rotation; }

// --- Exchange with the source ---

namespace {

// As with a length that is asked for, its sign doesn't matter.
double read_radius(HXL3_g_node_type round_kind, void* geometry) {
  switch (round_kind) {
    case HXL3_g_node_type::circle: return std::abs(HXL3_frustum::HXL3_circle_radius(geometry));
    case HXL3_g_node_type::cylinder: return std::abs(HXL3_frustum::HXL3_cylinder_radius(geometry));
    default: return std::abs(HXL3_frustum::HXL3_sphere_radius(geometry));
  }
}

// All but where angles start.
struct told_data : HXL3_geometry_data {
  told_data() = default;
  told_data(const HXL3_vec_3d& at, const HXL3_dir_3d& along = {}, double r = 1.0) {
    point = at;
    direction = along;
    radius = r;
  }
};

// Where there are several questions, braces keep them in this order.
HXL3_geometry_data read_from_application(HXL3_g_node_type kind, void* geometry) {
  using namespace HXL3_frustum;
  switch (kind) {
    case HXL3_g_node_type::point: return told_data{HXL3_point_point(geometry)};
    case HXL3_g_node_type::line: return told_data{HXL3_line_point(geometry), HXL3_line_direction(geometry)};
    case HXL3_g_node_type::plane: return told_data{HXL3_plane_point(geometry), HXL3_plane_normal(geometry)};
    case HXL3_g_node_type::circle:
      return told_data{HXL3_circle_center(geometry), HXL3_circle_axis(geometry), read_radius(kind, geometry)};
    case HXL3_g_node_type::cylinder:
      return told_data{HXL3_cylinder_center(geometry), HXL3_cylinder_axis(geometry),
                       read_radius(kind, geometry)};
    case HXL3_g_node_type::sphere:
      return told_data{HXL3_sphere_center(geometry), {}, read_radius(kind, geometry)};
    case HXL3_g_node_type::sweep_surface: return told_data{{}, HXL3_sweep_direction(geometry)};
    case HXL3_g_node_type::torus: {
      const torus t = HXL3_torus_data(geometry);
      told_data result{t.centre, t.axis, t.major_radius};
      // Without a tube it has no normals. As thick as the resolution, which nobody sees, it can be touched.
      result.minor_radius = std::max(t.minor_radius, HXL3_linear_resolution());
      return result;
    }
    case HXL3_g_node_type::cone: {
      const cone c = HXL3_cone_data(geometry);
      told_data result{c.point, c.axis, c.radius};
      result.sin_alpha = c.sin_alpha;
      result.cos_alpha = c.cos_alpha;
      return result;
    }
    case HXL3_g_node_type::ellipse: {
      const ellipse e = HXL3_ellipse_data(geometry);
      told_data result{e.centre, e.axis, e.major_radius};
      result.reference = e.major_axis;
      result.minor_radius = std::max(e.minor_radius, HXL3_linear_resolution());  // else it has no tangents
      return result;
    }
    case HXL3_g_node_type::set: {
      told_data result;
      result.freedoms = HXL3_dof_of_set(geometry);
      return result;
    }
    default: return {};
  }
}

// The application makes the motions that it is told by itself, and leaves out those that mean nothing to it.
bool is_same_source(const HXL3_geometry_data& a, const HXL3_geometry_data& b) {
  const double length_tolerance = HXL3_small_fraction * HXL3_linear_resolution(),
               sine_tolerance = HXL3_small_fraction * HXL3_angular_resolution();
  const auto are_near = [length_tolerance](double x, double y) {
    return std::abs(x - y) <= length_tolerance;
  };
  return distance(a.point, b.point) <= length_tolerance &&
         distance(a.direction, b.direction) <= sine_tolerance &&
         distance(a.reference, b.reference) <= sine_tolerance && are_near(a.radius, b.radius) &&
         are_near(a.minor_radius, b.minor_radius) && a.sin_alpha == b.sin_alpha &&
         a.cos_alpha == b.cos_alpha && a.freedoms == b.freedoms;
}

bool are_identical(const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
  return a.x == b.x && a.y == b.y && a.z == b.z;
}

// Told to the last bit: mostly nothing has changed.
bool says_the_same(const HXL3_geometry_data& a, const HXL3_geometry_data& b) {
  return are_identical(a.point, b.point) && are_identical(a.direction, b.direction) && a.radius == b.radius &&
         a.minor_radius == b.minor_radius && a.sin_alpha == b.sin_alpha && a.cos_alpha == b.cos_alpha &&
         a.freedoms == b.freedoms;
}

HXL3_dir_3d turned(const HXL3_geometry_data& last, const HXL3_dir_3d& direction) {
  return HXL3_rotate_direction(HXL3_rotation_between(last.direction, direction), last.reference);
}

}  // namespace

bool HXL3_geometry::update_cache() {
  if (!app_pointer_) return false;
  HXL3_geometry_data now = read_from_application(declared_kind_, app_pointer_);
  if (was_read_ && declared_kind_ != HXL3_g_node_type::ellipse && says_the_same(now, data_)) return false;
  // Where angles start stays with the geometry: from there it follows the axis by the shortest turn.
  const bool has_start = was_read_ && std::isfinite(data_.reference.x);  // not while it had no axis
  if (declared_kind_ != HXL3_g_node_type::ellipse && declared_kind_ != HXL3_g_node_type::point)
    now.reference = !has_start                                      ? any_perpendicular(now.direction)
                    : are_identical(data_.direction, now.direction) ? data_.reference
                                                                    : turned(data_, now.direction);
  if (was_read_ && is_same_source(now, data_)) return false;
  was_read_ = true;
  data_ = now;
  note_other_source();
  return true;
}

// As far as the kind has any: what is known by evaluation has none, but for the direction of a sweep.
void HXL3_geometry::move_data(const HXL3_transform_3d& motion) {
  switch (declared_kind_) {
    case HXL3_g_node_type::set:
    case HXL3_g_node_type::spline_curve:
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::parametric_surface: return;
    case HXL3_g_node_type::sweep_surface: return data_.move({motion.rotation});
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: data_.point = motion.apply_to_point(data_.point); return;
    default: data_.move(motion);
  }
}

void HXL3_geometry::output_to_application() {
  const HXL3_transform_3d& motion = current_transform();
  const double growth = current_value();
  const bool is_moved = !motion.is_identity(HXL3_strict);
  const bool is_resized = has_radius() && std::abs(growth) >= HXL3_current_globals().numeric_length_tolerance;
  if (app_pointer_ && is_moved) HXL3_frustum::HXL3_transform(motion, app_pointer_);
  // The change counts from what the application has now.
  if (app_pointer_ && is_resized)
    HXL3_frustum::HXL3_set_radius(read_radius(solving_kind_, app_pointer_) + growth, app_pointer_);
  if (is_moved) move_data(motion);
  if (is_resized) data_.radius += growth;
  take_in_change();
}

namespace {

bool is_known_by_evaluation(HXL3_g_node_type kind) {
  using enum HXL3_g_node_type;
  return kind == parametric_curve || kind == parametric_surface || kind == sweep_surface ||
         kind == spline_curve;
}

}  // namespace

void HXL3_geometry::start_from_here() {
  if (is_known_by_evaluation(declared_kind_)) led_ = led_ ? current_transform() * *led_ : current_transform();
  move_data(current_transform());
  if (has_radius()) data_.radius += current_value();
  clear_change();
  note_other_source();
}

void HXL3_geometry::start_from(const HXL3_geometry_data& source, const HXL3_geometry_change& since) {
  const HXL3_transform_3d motion = current_transform() * since.motion;
  const double growth = current_value() + since.value;
  data_ = source;
  led_ = std::nullopt;  // the last one that is taken back was the first
  set_transform(motion);
  set_value(growth);
}

void HXL3_geometry::report_status(HXL3_g_node_status previous, HXL3_g_node_status current) const {
  if (app_pointer_ && previous != current) HXL3_frustum::HXL3_g_status(previous, current, app_pointer_);
}

void HXL3_geometry::report_underdefined_status(int previous, int current) const {
  if (app_pointer_ && previous != current)
    HXL3_frustum::HXL3_new_underdefined_status(previous, current, app_pointer_);
}
