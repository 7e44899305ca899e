/*
 * Holds the two ends of a constraint and exchanges their help points, modes and half spaces with
 * the application. A reload queries HXL3_frustum for an end and writes the answers into the base
 * of its help point, or computes a start where no place is given. During the solution the points
 * are moved, and undo, merge and commit are passed on to both of them. At the end
 * output_help_points() reports what differs from the base and then makes the present place the
 * base.
 */
#include "model/dimension_data.h"

#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "model/dimension_help_points.h"
#include "model/frustum.h"
#include "model/geometry.h"
#include "values/closest_pair.h"
#include "values/swp_3d.h"

HXL3_dimension_data::HXL3_dimension_data(void* application_pointer,
                                         std::unique_ptr<HXL3_internal_dimension> internal,
                                         const HXL3_d_node* node, const HXL3_geometry* g1,
                                         const HXL3_geometry* g2, std::optional<std::int32_t> type)
    : node_(node), application_pointer_(application_pointer), is_internal_(internal != nullptr) {
  if (internal) {
    request_ = internal->request;
    ends_ = std::move(internal->ends);
  }
  // An explicit type comes first, then that of the internal dimension, then the application's
  // answer. With none of them type_ keeps its default, HXL3_DISTANCE.
  if (type)
    type_ = *type;
  else if (internal)
    type_ = internal->type;
  else if (application_pointer)
    type_ = HXL3_frustum::HXL3_dimension_type(application_pointer);

  // A geometry that came with the internal ends takes precedence; g1 and g2 fill just the gaps.
  if (!ends_[0].geometry) ends_[0].geometry = g1;
  if (!ends_[1].geometry) ends_[1].geometry = g2;
}

// --- Requested values ---

HXL3_half_space HXL3_dimension_data::half_space(const HXL3_geometry& end) const {
  const HXL3_dimension_end* found = end_for(end);
  if (!found || (end.has_radius() && is_to_centre(end))) return HXL3_HALF_SPACE_NOT_SPECIFIED;
  return found->half_space;
}

int HXL3_dimension_data::half_space_code(const HXL3_geometry& g1, const HXL3_geometry& g2) const {
  // The first geometry wins if both have a side. With none on the first and code 2 on the second,
  // the result is 2 + 2 = 4.
  if (const HXL3_half_space first = half_space(g1)) return first;
  const HXL3_half_space second = half_space(g2);
  return second ? second + 2 : 0;
}

// --- Help points ---

const HXL3_dimension_end* HXL3_dimension_data::end_for(const HXL3_geometry& g) const {
  // Ends are found by address, so a copy of the geometry has no end here. If both ends are on the
  // same object, the first one is returned.
  for (const HXL3_dimension_end& end : ends_)
    if (end.geometry == &g) return &end;
  return nullptr;
}

HXL3_dimension_end* HXL3_dimension_data::end_for(const HXL3_geometry& g) {
  return const_cast<HXL3_dimension_end*>(std::as_const(*this).end_for(g));
}

HXL3_help_points HXL3_dimension_data::help_status(const HXL3_geometry& g) const {
  // These cases are decided before the ends are looked up, so they override a stored mode or help
  // point.
  const bool has_centre_only = !g.has_radius() && g.n_parameters() == 0;
  if (has_centre_only || type_class() == HXL3_ANGLE_LIKE || type_ == HXL3_CONCENTRIC ||
      type_ == HXL3_RADIUS || type_ == HXL3_EQUAL_PARAMETER)
    return HXL3_DIM_TO_CENTRE;

  const HXL3_dimension_end* end = end_for(g);
  if (!end) return HXL3_DIM_TO_BOUNDARY;
  // On a geometry with parameters an existing help point counts whatever the mode says. On a
  // point, line or other kind without parameters the mode decides, even if a help point is still
  // stored.
  return end->help_point && g.n_parameters() > 0 ? HXL3_DIM_TO_HELP_POINT : end->mode;
}

const HXL3_dd_help_point* HXL3_dimension_data::help_point_for(const HXL3_geometry& g) const {
  const HXL3_dimension_end* end = end_for(g);
  return end ? end->help_point.get() : nullptr;
}

HXL3_dd_help_point* HXL3_dimension_data::help_point_for(const HXL3_geometry& g) {
  return const_cast<HXL3_dd_help_point*>(std::as_const(*this).help_point_for(g));
}

bool HXL3_dimension_data::is_place_given(const HXL3_geometry& g) const {
  const HXL3_dimension_end* end = end_for(g);
  return end && end->help_point && end->is_place_given;
}

bool HXL3_dimension_data::copy_help_point_for(const HXL3_geometry& g, HXL3_help_point& place) const {
  const HXL3_dd_help_point* found = help_point_for(g);
  if (found) found->copy_to_help_point(place);
  return found;
}

bool HXL3_dimension_data::help_parameters_for(const HXL3_geometry& g, double& t) const {
  const HXL3_dd_help_point* found = help_point_for(g);
  if (!found || !found->has_parameter()) return false;
  t = found->parameter();
  return true;
}

bool HXL3_dimension_data::help_uv_parameters_for(const HXL3_geometry& g, double& u, double& v) const {
  const HXL3_dd_help_point* found = help_point_for(g);
  if (!found || !found->has_uv()) return false;
  u = found->uv_parameters().u;
  v = found->uv_parameters().v;
  return true;
}

double HXL3_dimension_data::help_parameter_for(const HXL3_geometry& g) const {
  double t = 0.0;
  // The result is ignored, so 0 can mean a parameter of 0 or that there is none. Call
  // help_parameters_for() to tell them apart.
  help_parameters_for(g, t);
  return t;
}

HXL3_vec_3d HXL3_dimension_data::help_point_position(const HXL3_geometry& g) const {
  const HXL3_dd_help_point* found = help_point_for(g);
  return found ? found->position() : g.position();
}

// --- Changes of help points ---

void HXL3_dimension_data::set_help_parameters_for(const HXL3_geometry& g, const HXL3_help_point& place,
                                                  bool ends_step) {
  HXL3_dimension_end* end = end_for(g);
  if (!end || !end->help_point) return;
  if (g.n_parameters() > 0 || end->mode == HXL3_DIM_TO_HELP_POINT)
    end->help_point->move_to_help_point(place, ends_step ? nullptr : &g);
}

bool HXL3_dimension_data::help_point_fixed_for(const HXL3_geometry& g) const {
  const HXL3_dd_help_point* found = help_point_for(g);
  return found && found->is_fixed;
}

void HXL3_dimension_data::fix_help_point_for(const HXL3_geometry& g) {
  if (HXL3_dd_help_point* found = help_point_for(g)) found->is_fixed = true;
}

void HXL3_dimension_data::unfix_help_point_for(const HXL3_geometry& g) {
  if (HXL3_dd_help_point* found = help_point_for(g)) found->is_fixed = false;
}

// --- The help points in the course of an evaluation ---

void HXL3_dimension_data::reload_free_help_points() {
  for (HXL3_dimension_end& end : ends_) {
    if (!end.help_point) continue;
    // This also runs for internal and fixed points, whose changes have to be taken back although
    // no new query follows for them here.
    end.help_point->set_undo_change();
    if (is_internal_ || end.help_point->is_fixed) continue;
    reload_half_space(end);
    reload_end(end);
  }
}

void HXL3_dimension_data::reload_fixed_help_points() {
  if (is_internal_) return;
  for (HXL3_dimension_end& end : ends_) {
    if (!end.help_point || !end.help_point->is_fixed) continue;
    reload_half_space(end);
    reload_end(end);
  }
}

void HXL3_dimension_data::reset_help_points() {
  // reset() acts on the change regardless of is_fixed, whereas set_undo_change() spares the
  // parameters of a fixed point.
  for_each_help_point([this](HXL3_dd_help_point& p) { is_internal_ ? p.reset() : p.set_undo_change(); });
}

void HXL3_dimension_data::reset_help_point_for(const HXL3_geometry& g) {
  if (HXL3_dd_help_point* found = help_point_for(g)) found->reset();
}

void HXL3_dimension_data::undo_help_points() {
  for_each_help_point([](HXL3_dd_help_point& p) { p.undo(); });
}
void HXL3_dimension_data::merge_help_points() {
  for_each_help_point([](HXL3_dd_help_point& p) { p.merge(); });
}
void HXL3_dimension_data::commit_help_points() {
  for_each_help_point([](HXL3_dd_help_point& p) { p.commit(); });
}

// --- Exchange with the application ---

HXL3_help_need HXL3_dimension_data::help_need(const HXL3_dimension_end& end) const {
  // The other end is found by comparing addresses, so `end` has to be an element of ends_ and not
  // a copy.
  const HXL3_dimension_end& other = &end == &ends_[0] ? ends_[1] : ends_[0];
  return HXL3_help_point_class(end.geometry->solving_kind(), type_, other.geometry->solving_kind());
}

namespace {

// The side of a plane on which the other end has to lie: 1 or -1, or 0 if it isn't specified.
std::int8_t requested_side(const HXL3_dimension_end& end) {
  if (!end.geometry->is_plane() || end.half_space == HXL3_HALF_SPACE_NOT_SPECIFIED) return 0;
  return end.half_space == HXL3_HALF_SPACE_POSITIVE ? 1 : -1;
}

// Whether the offset from the help point to the other end is nearly normal to the geometry. Then the help
// point is still valid.
bool is_opposite(const HXL3_geometry& g, const HXL3_dd_help_point& place, const HXL3_vec_3d& point) {
  const HXL3_vec_3d offset = point - place.position();
  HXL3_vec_3d sideways;
  if (place.has_uv()) {
    const HXL3_surface_evaluation at = g.evaluate_surface(place.uv_parameters().u, place.uv_parameters().v);
    const HXL3_dir_3d normal = unit(cross(at.u, at.v));
    // Removing the normal part leaves the sideways one: for an offset (3, 0, 4) and a normal (0,
    // 0, 1) it is (3, 0, 0). On a curve the part along the tangent is taken directly.
    sideways = offset - dot(offset, normal) * normal;
  } else {
    const HXL3_dir_3d tangent = unit(g.evaluate(place.parameter()).first);
    sideways = dot(offset, tangent) * tangent;
  }
  // The limit scales with the larger of offset and radius. With the offset alone, rounding errors
  // would decide when the two ends nearly touch.
  return length(sideways) < HXL3_small_fraction * std::max(length(offset), g.major_radius());
}

}  // namespace

// The start for a help point that the application doesn't specify. The result of the last evaluation is kept
// if it is still opposite to the other end, and on the specified side. Otherwise it is the closest point.
HXL3_vec_3d HXL3_dimension_data::find_start(const HXL3_dimension_end& end) const {
  const HXL3_dimension_end& other_end = ends_[&end == ends_.data() ? 1 : 0];
  const HXL3_geometry& other = *other_end.geometry;
  const std::int8_t side = requested_side(other_end);
  const auto facing = [&](const HXL3_vec_3d& point) {
    const bool is_evaluated = other.n_parameters() > 0;
    // An end with parameters is represented by its own help point, not by the point closest to
    // this end.
    return is_evaluated ? help_point_position(other) : other.closest_point_to(point, is_to_centre(other));
  };
  if (end.help_point) {
    const HXL3_vec_3d last = end.help_point->position(), there = facing(last);
    // For a sweep the old point isn't tested; the caller projects the returned one onto the
    // ruling.
    if (end.geometry->solving_kind() == HXL3_g_node_type::sweep_surface) return there;
    // The sign of `side` folds both cases into one test: for side -1 and a height of -2 above the
    // plane, the product is 2 and the point may stay.
    const bool is_on_side = side == 0 || side * dot(last - there, other.direction()) >= 0.0;
    if (is_on_side && is_opposite(*end.geometry, *end.help_point, there)) return last;
  }
  const HXL3_vec_3d start = facing(end.geometry->position());
  // This start belongs to the other end and needn't lie on this geometry. set_base_point()
  // converts it where parameters are stored.
  if (end.geometry->declared_kind() == end.geometry->solving_kind() || other.n_parameters() > 0) return start;
  return HXL3_find_closest_pair(HXL3_new_geo_3d(*end.geometry), HXL3_new_geo_3d(other, is_to_centre(other)),
                                {0, side})
      .first;
}

bool HXL3_dimension_data::reload_half_space(HXL3_dimension_end& end) {
  if (type_ != HXL3_DISTANCE || !end.geometry->is_surface()) return false;
  const HXL3_half_space now =
      HXL3_frustum::HXL3_dimension_half_space(application_pointer_, end.geometry->app_pointer());
  // exchange() stores the new side and returns the old one, so the result tells whether it has
  // changed.
  return std::exchange(end.half_space, now) != now;
}

// The application's data refer to its own geometry, without the motion by the solver.
bool HXL3_dimension_data::reload_end(HXL3_dimension_end& end) {
  const HXL3_help_need need = help_need(end);
  if (need == HXL3_help_need::nothing)
    return std::exchange(end.mode, HXL3_DIM_TO_CENTRE) != HXL3_DIM_TO_CENTRE;
  // `view` has to live until the end of the function, since the queries, the search for a start
  // and the conversion to parameters below depend on the geometry as drawn.
  const HXL3_as_drawn view;
  void* const g = end.geometry->app_pointer();
  bool is_changed = false;
  HXL3_vec_3d point;
  // If parameters are needed, no point is queried here and `point` keeps its initial value.
  // reload_help_point() asks for one itself where the kind of geometry is specified by a point.
  const HXL3_help_points mode = need == HXL3_help_need::parameters
                                    ? HXL3_DIM_TO_HELP_POINT
                                    : HXL3_frustum::HXL3_dimension_point(point, application_pointer_, g);
  is_changed |= std::exchange(end.mode, mode) != mode;
  if (mode != HXL3_DIM_TO_HELP_POINT && end.geometry->n_parameters() == 0) return is_changed;
  if (!end.help_point) {
    // The start has to be found before the help point is created. Otherwise find_start() would
    // take the new, still unset place for the result of the last evaluation.
    const HXL3_vec_3d start = find_start(end);
    end.help_point = HXL3_make_dd_help_point(*end.geometry);
    end.help_point->set_base_point(start);
    is_changed = true;
  }
  const HXL3_stored_place before = end.help_point->base();
  const bool was_given = end.is_place_given;
  reload_help_point(end, need, point);
  // otherwise it was computed from the geometry, and isn't a change by the application
  const bool is_specified = was_given || end.is_place_given;
  return is_changed || (is_specified && !end.help_point->has_base(before));
}

void HXL3_dimension_data::reload_help_point(HXL3_dimension_end& end, HXL3_help_need need,
                                            const HXL3_vec_3d& given) {
  void* const g = end.geometry->app_pointer();
  HXL3_dd_help_point& place = *end.help_point;
  HXL3_vec_3d point = given;
  end.is_place_given = true;
  if (!place.is_specified_by_parameters()) {
    if (need == HXL3_help_need::parameters)
      end.is_place_given =
          HXL3_frustum::HXL3_dimension_point(point, application_pointer_, g) == HXL3_DIM_TO_HELP_POINT;
    // find_start() still sees the old base and change here, which lets it keep the last result.
    if (!end.is_place_given) point = find_start(end);
    place.set_base_point(point);
  } else if (place.has_uv()) {
    double u = 0.0, v = 0.0;
    HXL3_frustum::HXL3_dimension_parameters(u, v, application_pointer_, g);
    place.set_base_uv_parameters(u, v);
  } else {
    const double t = HXL3_frustum::HXL3_dimension_parameter(application_pointer_, g);
    place.set_application_parameter(t);
    if (place.is_specified_by_point()) {
      const HXL3_ray_3d ruling = HXL3_swp_3d(*end.geometry).ruling(t);
      // A computed start can lie off the sweep, so it is projected onto the ruling at t. A point
      // given by the application is used as it is.
      place.set_base_point(end.mode == HXL3_DIM_TO_HELP_POINT ? point : ruling.project(find_start(end)));
    }
  }
}

void HXL3_dimension_data::output_help_points() {
  for (HXL3_dimension_end& end : ends_) {
    if (!end.help_point) continue;
    // The report has to precede rebase(), which makes the present place the base and so removes
    // the differences that are tested for.
    if (application_pointer_) report_help_point(end);
    end.help_point->rebase();
  }
}

void HXL3_dimension_data::report_help_point(const HXL3_dimension_end& end) const {
  const HXL3_dd_help_point& place = *end.help_point;
  void* const g = end.geometry->app_pointer();
  if (place.is_specified_by_parameters() && place.has_moved()) {
    const HXL3_surface_parameters at = place.uv_parameters();
    if (place.has_uv())
      HXL3_frustum::HXL3_dimension_parameters_update(at.u, at.v, application_pointer_, g);
    else
      HXL3_frustum::HXL3_dimension_parameter_update(at.u, application_pointer_, g);
  }
  // A sweep surface reports its point just in the mode HXL3_DIM_TO_HELP_POINT, in addition to a
  // changed parameter. Kinds specified by a point alone don't depend on the mode.
  const bool ends_at_point = !place.is_specified_by_parameters() || end.mode == HXL3_DIM_TO_HELP_POINT;
  if (place.is_specified_by_point() && ends_at_point &&
      distance(place.position(), place.reported_point()) > HXL3_current_globals().numeric_length_tolerance)
    HXL3_frustum::HXL3_dimension_point_update(place.position(), application_pointer_, g);
}

void HXL3_dimension_data::report_status(HXL3_d_node_status previous, HXL3_d_node_status current) const {
  if (application_pointer_ && previous != current)
    HXL3_frustum::HXL3_d_status(previous, current, application_pointer_);
}
