/*
 * Wraps the callbacks of the application in typed functions. A wrapper has the name of its
 * callback, and the :: in the APPLICATION macro makes it call the application and not itself. The
 * usual path is through ask, which writes the call to the journal and tells a recording answer
 * cache either the answer or that the call can't be repeated. Vectors arrive in a triple, limits
 * are put in order, and unusable counts and zero directions are replaced before callers see them.
 * Wrappers that need special journal entries use HXL3_journalled themselves.
 */
#include "model/frustum.h"

#include <cmath>
#include <limits>

#include "foundation/journal.h"
#include "foundation/transform_3d.h"
#include "interface/application.h"
#include "model/answer_cache.h"

namespace {

// The name of a callback for the journal, and its address.
#define APPLICATION(callback) #callback, ::callback

// A larger or negative number of discontinuities is treated as an error of the application.
constexpr int most_discontinuities = 1 << 20;

using vector_output = HXL3_journal_vector_output;

// Marks a pointer as a place that the application writes, so that the journal can tell it from an
// input. The callback still receives a plain pointer.
template <class Value>
HXL3_journal_output<Value> output(Value* place) {
  return {place};
}

// Chosen for callbacks that take one pointer and return a value. The callback and its argument are
// recorded along with the answer, which is what it takes to put the same question again. Nothing
// happens unless a cache is recording.
template <typename Answer>
void note(const Answer& answer, Answer (*question)(void*), void* about) {
  if (HXL3_answer_cache* cache = HXL3_answer_cache::recording())
    cache->record_answer(answer, question, about);
}
// With two pointers, only enum answers are recorded. Other answers about two pointers fall to the
// overload below.
template <typename Answer>
requires std::is_enum_v<Answer>
void note(const Answer& answer, Answer (*question)(void*, void*), void* about, void* end) {
  if (HXL3_answer_cache* cache = HXL3_answer_cache::recording())
    cache->record_answer(answer, question, about, end);
}
// Takes whatever the overloads above don't match: void callbacks, for which ask passes just the
// name, and calls with other numbers or types of arguments. The recording then learns only that it
// can't be repeated.
void note(const auto&...) {
  if (HXL3_answer_cache* cache = HXL3_answer_cache::recording()) cache->record_unrepeatable();
}

// Calls the application, and writes the call to the journal. Arguments that the application writes are passed
// as outputs.
template <class Callback, class... Arguments>
auto ask(const char* name, Callback* callback, const Arguments&... arguments) {
  const auto call = [&] { return callback(arguments...); };
  // A void result can't be stored, hence the separate branch. There the note is made before the
  // call, whereas an answer can only be noted after it.
  if constexpr (std::is_void_v<decltype(call())>) {
    note(name);
    HXL3_journalled(name, nullptr, call, arguments...);
  } else {
    const auto answer = HXL3_journalled(name, nullptr, call, arguments...);
    note(answer, callback, arguments...);
    return answer;
  }
}

// A point or direction as it is exchanged with the application.
struct triple {
  // Starts as zero, so a callback that writes nothing yields the zero vector, and direction() then
  // yields NaN.
  double values[3] = {};

  // Points into this triple, which therefore has to outlive the call and the journal entry.
  vector_output out() { return {values}; }
  HXL3_vec_3d vector() const { return {values[0], values[1], values[2]}; }
  // NaN for a zero vector, so that no constraint on the geometry is satisfied.
  HXL3_dir_3d direction() const {
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    return length(vector()) > 0.0 ? unit(vector()) : HXL3_dir_3d(none, none, none);
  }
};

using read_triple = void(double*, void*);

// Doesn't go through ask, which would mark the recording as unrepeatable because the callback is
// void. The callers record the three numbers themselves, as a point or as a direction.
triple ask_triple(const char* name, read_triple* callback, void* geometry) {
  triple answer;
  const vector_output out = answer.out();
  HXL3_journalled(
      name, nullptr, [&] { callback(out, geometry); }, out, geometry);
  return answer;
}
HXL3_vec_3d ask_point(const char* name, read_triple* callback, void* geometry) {
  const triple answer = ask_triple(name, callback, geometry);
  if (HXL3_answer_cache* cache = HXL3_answer_cache::recording())
    cache->record_point(answer.values, callback, geometry);
  return answer.vector();
}
HXL3_dir_3d ask_direction(const char* name, read_triple* callback, void* geometry) {
  const triple answer = ask_triple(name, callback, geometry);
  // The numbers are recorded as the application gave them, before they are scaled to a unit
  // vector.
  if (HXL3_answer_cache* cache = HXL3_answer_cache::recording())
    cache->record_direction(answer.values, callback, geometry);
  return answer.direction();
}

using read_limits = HXL3_parametric_type(double*, double*, void*);

// The range between two limits in any order. An empty or infinite range becomes a single value.
HXL3_parameter_range range_between(double limit, double other, HXL3_parametric_type type) {
  // minmax returns references, which stay valid here because both limits are named parameters.
  // Limits 5 and 2 give the range from 2 to 5.
  const auto [low, high] = std::minmax(limit, other);
  // Written as a negation so that NaN is caught too. Limits 3 and infinity become the single value
  // 3, minus infinity and 7 become 7, and two infinite limits become 0. A single value is never
  // periodic.
  if (!(low < high) || !std::isfinite(high - low)) {
    const double place = std::isfinite(low) ? low : std::isfinite(high) ? high : 0.0;
    return {place, place, false};
  }
  return {low, high, type == HXL3_PARAMETRIC_PERIODIC};
}

HXL3_parameter_range ask_limits(const char* name, read_limits* callback, void* geometry) {
  // If the application writes neither limit, both are 0 and the range becomes the single value 0.
  double low = 0.0, high = 0.0;
  const HXL3_parametric_type type = ask(name, callback, output(&low), output(&high), geometry);
  return range_between(low, high, type);
}

// Evaluates a curve. `where` are the arguments after the outputs.
template <class Callback, class... Where>
HXL3_curve_evaluation ask_curve(const char* name, Callback* callback, const Where&... where) {
  // The callback has to take the point, the first and the second derivative in this order, before
  // the arguments in `where`. The three outputs have the same type, so the compiler wouldn't
  // notice if they were swapped.
  triple point, first, second;
  ask(name, callback, point.out(), first.out(), second.out(), where...);
  return {point.vector(), first.vector(), second.vector()};
}

// As for curves, the outputs come first and their order matters: the mixed derivative uv stands
// between uu and vv.
template <class Callback, class... Where>
HXL3_surface_evaluation ask_surface(const char* name, Callback* callback, const Where&... where) {
  triple point, u, v, uu, uv, vv;
  ask(name, callback, point.out(), u.out(), v.out(), uu.out(), uv.out(), vv.out(), where...);
  return {point.vector(), u.vector(), v.vector(), uu.vector(), uv.vector(), vv.vector()};
}

// Zero is unusable too, so nobody asks for the values when there are none. The limit itself,
// 1048576, is still accepted.
bool is_usable_count(int count) { return count > 0 && count <= most_discontinuities; }

// An array that the application fills. The journal shows its address before the call and its values after it.
auto array_output(std::vector<double>& values) {
  // The journal uses this both before and after the call. The vector is captured by reference, so
  // that the later use sees what the application wrote. It has to live and keep its size until
  // then.
  return [&values](HXL3_journal_call& call) {
    if (call.is_returning() && !values.empty()) {
      call << HXL3_journal_array{values.data(), static_cast<int>(values.size())};
    } else {
      call << static_cast<const void*>(values.empty() ? nullptr : values.data());
    }
  };
}

using read_values = void(void*, double*);

// The parameters of the discontinuities of a curve. `notes` are additional entries for the journal.
template <class... Notes>
std::vector<double> ask_discontinuities(const char* name, read_values* callback, int count, void* geometry,
                                        const Notes&... notes) {
  if (!is_usable_count(count)) return {};
  // The callback gets a pointer without a length, so the vector needs its full size beforehand,
  // and the application may write at most `count` values.
  std::vector<double> values(static_cast<std::size_t>(count));
  HXL3_journalled(
      name, nullptr, [&] { callback(geometry, values.data()); }, geometry, notes..., array_output(values));
  return values;
}

}  // namespace

namespace HXL3_frustum {

HXL3_g_node_type HXL3_g_identify(void* geometry) {
  switch (ask(APPLICATION(HXL3_g_identify), geometry)) {
    case HXL3_POINT: return HXL3_g_node_type::point;
    case HXL3_LINE: return HXL3_g_node_type::line;
    case HXL3_CIRCLE: return HXL3_g_node_type::circle;
    case HXL3_PLANE: return HXL3_g_node_type::plane;
    case HXL3_CYLINDER: return HXL3_g_node_type::cylinder;
    case HXL3_SPHERE: return HXL3_g_node_type::sphere;
    case HXL3_SWEEP_SURFACE: return HXL3_g_node_type::sweep_surface;
    case HXL3_PARAMETRIC_SURFACE: return HXL3_g_node_type::parametric_surface;
    case HXL3_PARAMETRIC_CURVE: return HXL3_g_node_type::parametric_curve;
    case HXL3_SPLINE_CURVE: return HXL3_g_node_type::spline_curve;
    case HXL3_SET: return HXL3_g_node_type::set;
    case HXL3_TORUS: return HXL3_g_node_type::torus;
    case HXL3_CONE: return HXL3_g_node_type::cone;
    case HXL3_ELLIPSE: return HXL3_g_node_type::ellipse;
  }
  return HXL3_g_node_type::point;  // applications rely on this for unknown types
}

// Relies on triple::direction giving NaN for a zero vector. All three components are NaN then, so
// testing x is enough.
bool HXL3_has_direction(void* geometry, HXL3_g_node_type kind) {
  const auto is_one = [](const HXL3_dir_3d& direction) { return !std::isnan(direction.x); };
  switch (kind) {
    case HXL3_g_node_type::line: return is_one(HXL3_line_direction(geometry));
    case HXL3_g_node_type::circle: return is_one(HXL3_circle_axis(geometry));
    case HXL3_g_node_type::plane: return is_one(HXL3_plane_normal(geometry));
    case HXL3_g_node_type::cylinder: return is_one(HXL3_cylinder_axis(geometry));
    // The application isn't asked about other kinds, so true says nothing about the axis of a cone
    // or a torus, for example.
    default: return true;
  }
}

HXL3_vec_3d HXL3_point_point(void* geometry) { return ask_point(APPLICATION(HXL3_point_point), geometry); }
HXL3_vec_3d HXL3_line_point(void* geometry) { return ask_point(APPLICATION(HXL3_line_point), geometry); }
HXL3_dir_3d HXL3_line_direction(void* geometry) {
  return ask_direction(APPLICATION(HXL3_line_direction), geometry);
}
HXL3_vec_3d HXL3_circle_center(void* geometry) {
  return ask_point(APPLICATION(HXL3_circle_center), geometry);
}
HXL3_dir_3d HXL3_circle_axis(void* geometry) {
  return ask_direction(APPLICATION(HXL3_circle_axis), geometry);
}
// One pointer in and one number out, so ask can record the answer itself, unlike for points and
// directions.
double HXL3_circle_radius(void* geometry) { return ask(APPLICATION(HXL3_circle_radius), geometry); }
HXL3_vec_3d HXL3_plane_point(void* geometry) { return ask_point(APPLICATION(HXL3_plane_point), geometry); }
HXL3_dir_3d HXL3_plane_normal(void* geometry) {
  return ask_direction(APPLICATION(HXL3_plane_normal), geometry);
}
HXL3_vec_3d HXL3_cylinder_center(void* geometry) {
  return ask_point(APPLICATION(HXL3_cylinder_center), geometry);
}
HXL3_dir_3d HXL3_cylinder_axis(void* geometry) {
  return ask_direction(APPLICATION(HXL3_cylinder_axis), geometry);
}
double HXL3_cylinder_radius(void* geometry) { return ask(APPLICATION(HXL3_cylinder_radius), geometry); }
HXL3_vec_3d HXL3_sphere_center(void* geometry) {
  return ask_point(APPLICATION(HXL3_sphere_center), geometry);
}
double HXL3_sphere_radius(void* geometry) { return ask(APPLICATION(HXL3_sphere_radius), geometry); }

cone HXL3_cone_data(void* geometry) {
  triple point, axis;
  cone answer;
  // The numbers are written straight into the answer, while the vectors pass through triples to be
  // converted. If the application gives a zero axis, the axis of the answer is NaN.
  ask(APPLICATION(HXL3_cone_data), geometry, point.out(), axis.out(), output(&answer.radius),
      output(&answer.sin_alpha), output(&answer.cos_alpha));
  answer.point = point.vector();
  answer.axis = axis.direction();
  return answer;
}

torus HXL3_torus_data(void* geometry) {
  triple centre, axis;
  torus answer;
  HXL3_torus_type type{};
  ask(APPLICATION(HXL3_torus_data), geometry, centre.out(), axis.out(), output(&answer.major_radius),
      output(&answer.minor_radius), output(&type));
  answer.centre = centre.vector();
  answer.axis = axis.direction();
  return answer;
}

ellipse HXL3_ellipse_data(void* geometry) {
  triple centre, axis, major_axis;
  ellipse answer;
  ask(APPLICATION(HXL3_ellipse_data), geometry, centre.out(), axis.out(), major_axis.out(),
      output(&answer.major_radius), output(&answer.minor_radius));
  // The two directions are converted independently, so one can be NaN while the other is usable.
  answer.centre = centre.vector();
  answer.axis = axis.direction();
  answer.major_axis = major_axis.direction();
  return answer;
}

HXL3_dof HXL3_dof_of_set(void* set) { return ask(APPLICATION(HXL3_dof_of_set), set); }

std::vector<HXL3_dir_3d> HXL3_axes_of_set(void* set) {
  triple first, second;
  ask(APPLICATION(HXL3_axes_of_set), first.out(), second.out(), set);
  // The axes are returned together or not at all: a zero second vector gives an empty list even if
  // the first isn't zero. As both start as zero, an application that writes nothing reports no
  // axes.
  if (length(second.vector()) == 0.0) return {};
  return {first.direction(), second.direction()};
}

void HXL3_transform(const HXL3_transform_3d& transform, void* geometry) {
  // The matrix is on the stack, so the application has to read it before it returns.
  double rows[4][4];
  transform.to_4x4(rows);
  const double(*const matrix)[4] = rows;
  ask(APPLICATION(HXL3_transform), matrix, geometry);
}

void HXL3_set_radius(double radius, void* geometry) { ask(APPLICATION(HXL3_set_radius), radius, geometry); }

// --- Curves, sweeps and surfaces ---

HXL3_parameter_range HXL3_parametric_curve_limits(void* geometry) {
  return ask_limits(APPLICATION(HXL3_parametric_curve_limits), geometry);
}

HXL3_curve_evaluation HXL3_parametric_curve_evaluator(void* geometry, double t) {
  return ask_curve(APPLICATION(HXL3_parametric_curve_evaluator), geometry, t);
}

std::vector<double> HXL3_pcurve_discon_values(void* geometry) {
  // The count is asked anew for each reading, because it sets the size of the array that the next
  // callback fills. It is also written to the journal there, although that callback doesn't
  // receive it.
  const int count = ask(APPLICATION(HXL3_pcurve_n_discons), geometry);
  return ask_discontinuities(APPLICATION(HXL3_pcurve_discon_values), count, geometry, count);
}

HXL3_curve_evaluation HXL3_pcurve_discon_data(void* geometry, int index, double t,
                                              HXL3_discontinuity_side side) {
  // Callers count discontinuities from 0 and the application from 1, so index 0 is sent as 1.
  return ask_curve(APPLICATION(HXL3_pcurve_discon_data), geometry, index + 1, t, side);
}

HXL3_parameter_range HXL3_sweep_limits(void* geometry) {
  return ask_limits(APPLICATION(HXL3_sweep_limits), geometry);
}

HXL3_curve_evaluation HXL3_sweep_evaluator(void* geometry, double t) {
  return ask_curve(APPLICATION(HXL3_sweep_evaluator), geometry, t);
}

std::vector<double> HXL3_sweep_discon_values(void* geometry) {
  const int count = ask(APPLICATION(HXL3_sweep_n_discons), geometry);
  return ask_discontinuities(APPLICATION(HXL3_sweep_discon_values), count, geometry);
}

HXL3_curve_evaluation HXL3_sweep_discon_data(void* geometry, int index, double t,
                                             HXL3_discontinuity_side side) {
  // The index is shifted by one, as for curves.
  return ask_curve(APPLICATION(HXL3_sweep_discon_data), geometry, index + 1, t, side);
}

HXL3_dir_3d HXL3_sweep_direction(void* geometry) {
  return ask_direction(APPLICATION(HXL3_sweep_direction), geometry);
}

void HXL3_parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v, void* geometry) {
  HXL3_parametric_type type_u{}, type_v{};
  double low_u = 0.0, high_u = 0.0, low_v = 0.0, high_v = 0.0;
  ask(APPLICATION(HXL3_parametric_surface_limits), output(&type_u), output(&low_u), output(&high_u),
      output(&type_v), output(&low_v), output(&high_v), geometry);
  // Each direction is ordered and checked by itself. An infinite range in u collapses to a single
  // value without affecting v.
  u = range_between(low_u, high_u, type_u);
  v = range_between(low_v, high_v, type_v);
}

HXL3_surface_evaluation HXL3_parametric_surface_evaluator(void* geometry, double u, double v) {
  return ask_surface(APPLICATION(HXL3_parametric_surface_evaluator), geometry, u, v);
}

surface_discontinuities HXL3_psurf_discon_values(void* geometry) {
  int n_u = 0;
  int n_v = 0;
  ask(APPLICATION(HXL3_psurf_n_discons), geometry, output(&n_u), output(&n_v));
  surface_discontinuities values;
  // An unusable count leaves the list of its direction empty, and the other direction is still
  // read. With counts 2 and 0, u gets two places and the callback gets null for v.
  if (is_usable_count(n_u)) values.u.resize(static_cast<std::size_t>(n_u));
  if (is_usable_count(n_v)) values.v.resize(static_cast<std::size_t>(n_v));
  // With nothing to fill in either direction, the second callback is skipped.
  if (values.u.empty() && values.v.empty()) return values;
  const auto place = [](std::vector<double>& list) { return list.empty() ? nullptr : list.data(); };
  HXL3_journalled(
      "HXL3_psurf_discon_values", nullptr,
      [&] { ::HXL3_psurf_discon_values(geometry, place(values.u), place(values.v)); }, geometry,
      array_output(values.u), array_output(values.v));
  return values;
}

HXL3_surface_evaluation HXL3_psurf_discon_data(void* geometry, int index_u, int index_v, double u, double v,
                                               HXL3_discontinuity_side side_u,
                                               HXL3_discontinuity_side side_v) {
  // Both indices are shifted by one. It is enough that one direction is at a discontinuity; the
  // side of the other can be HXL3_DS_NO_DISCONTINUITY.
  return ask_surface(APPLICATION(HXL3_psurf_discon_data), geometry, index_u + 1, index_v + 1, u, v, side_u,
                     side_v);
}

static std::optional<HXL3_transform_3d> read_motion(const double* rows) {
  // Null means that there is no motion. The caller gets an empty optional, which it can tell from
  // an identity transform.
  if (!rows) return {};
  // The application has to supply 16 consecutive numbers, row after row: element [1][0] is
  // rows[4].
  return HXL3_transform_3d::from_4x4(reinterpret_cast<const double(*)[4]>(rows));
}
std::optional<HXL3_transform_3d> HXL3_motion_within_set(void* geometry) {
  return read_motion(ask(APPLICATION(HXL3_motion_within_set), geometry));
}
std::optional<HXL3_transform_3d> HXL3_motion_of_all() {
  // There is no pointer to ask about, so no overload of note can record the answer, and a current
  // recording becomes unrepeatable.
  return read_motion(ask(APPLICATION(HXL3_motion_of_all)));
}
void HXL3_parametric_regenerate(void* geometry) { ask(APPLICATION(HXL3_parametric_regenerate), geometry); }
void HXL3_spline_changed(void* geometry) { ask(APPLICATION(HXL3_spline_changed), geometry); }

// --- Dimensions ---

HXL3_d_type HXL3_dimension_type(void* dimension) { return ask(APPLICATION(HXL3_dimension_type), dimension); }
double HXL3_dimension_value(void* dimension) { return ask(APPLICATION(HXL3_dimension_value), dimension); }
HXL3_g_node* HXL3_angle_axis(void* dimension) {
  return static_cast<HXL3_g_node*>(ask(APPLICATION(HXL3_angle_axis), dimension));
}
HXL3_alignment HXL3_dimension_align(void* dimension) {
  return ask(APPLICATION(HXL3_dimension_align), dimension);
}
HXL3_half_space HXL3_dimension_half_space(void* dimension, void* geometry) {
  return ask(APPLICATION(HXL3_dimension_half_space), dimension, geometry);
}
HXL3_surface_orientation HXL3_dimension_surface_orientation(void* dimension) {
  return ask(APPLICATION(HXL3_dimension_surface_orientation), dimension);
}
HXL3_d_rigidity HXL3_dimension_rigid(void* dimension) {
  return ask(APPLICATION(HXL3_dimension_rigid), dimension);
}
int HXL3_dimension_priority(void* dimension) { return ask(APPLICATION(HXL3_dimension_priority), dimension); }
void* HXL3_dimension_group(void* dimension) { return ask(APPLICATION(HXL3_dimension_group), dimension); }

HXL3_help_points HXL3_dimension_point(HXL3_vec_3d& point, void* dimension, void* geometry) {
  triple answer;
  // Assigned inside the call below, because write_point reads it when the journal completes the
  // entry after the call.
  HXL3_help_points where{};
  // After the call, the journal shows the point if it is a help point, its address for other valid answers,
  // and nothing for invalid ones.
  const auto write_point = [&](HXL3_journal_call& call) {
    if (!call.is_returning() || where == HXL3_DIM_TO_HELP_POINT) {
      call << answer.out();
    } else if (HXL3_name_of(where) != nullptr) {
      call << static_cast<const void*>(answer.values);
    }
  };
  HXL3_journalled(
      "HXL3_dimension_point", nullptr,
      [&] { return where = ::HXL3_dimension_point(answer.values, dimension, geometry); }, write_point,
      dimension, geometry);
  // For other answers `point` keeps its old value, so the caller has to look at the result before
  // using it.
  if (where == HXL3_DIM_TO_HELP_POINT) point = answer.vector();
  // record_end is given the kind of the end but no coordinates, so it couldn't represent a help
  // point. Such an answer makes the recording unrepeatable instead.
  if (HXL3_answer_cache* cache = HXL3_answer_cache::recording())
    where == HXL3_DIM_TO_HELP_POINT ? cache->record_unrepeatable()
                                    : cache->record_end(where, ::HXL3_dimension_point, dimension, geometry);
  return where;
}

double HXL3_dimension_parameter(void* dimension, void* geometry) {
  // The answer is a number about two pointers, which note doesn't record, so asking for it makes a
  // current recording unrepeatable.
  return ask(APPLICATION(HXL3_dimension_parameter), dimension, geometry);
}
void HXL3_dimension_parameters(double& u, double& v, void* dimension, void* geometry) {
  // The application writes directly into the caller's variables. One that it leaves alone keeps
  // its previous value.
  ask(APPLICATION(HXL3_dimension_parameters), output(&u), output(&v), dimension, geometry);
}
void HXL3_dimension_point_update(const HXL3_vec_3d& point, void* dimension, void* geometry) {
  // A temporary copy as three consecutive numbers, valid only during the call.
  const double values[3] = {point.x, point.y, point.z};
  ask(APPLICATION(HXL3_dimension_point_update), HXL3_journal_vector{values}, dimension, geometry);
}
void HXL3_dimension_parameter_update(double t, void* dimension, void* geometry) {
  ask(APPLICATION(HXL3_dimension_parameter_update), t, dimension, geometry);
}
void HXL3_dimension_parameters_update(double u, double v, void* dimension, void* geometry) {
  ask(APPLICATION(HXL3_dimension_parameters_update), u, v, dimension, geometry);
}

// --- Variables and equations ---

double HXL3_variable_start_value(void* variable) {
  return ask(APPLICATION(HXL3_variable_start_value), variable);
}
void HXL3_variable_new_value(double value, void* variable) {
  ask(APPLICATION(HXL3_variable_new_value), value, variable);
}
HXL3_e_type HXL3_equation_type(void* equation) { return ask(APPLICATION(HXL3_equation_type), equation); }
double HXL3_equation_constant_value(void* equation) {
  return ask(APPLICATION(HXL3_equation_constant_value), equation);
}
double HXL3_equation_coefficient_value(void* equation, void* variable, void* term) {
  // With three pointers, the answer isn't recorded either, in contrast to the constant value
  // above.
  return ask(APPLICATION(HXL3_equation_coefficient_value), equation, variable, term);
}

namespace {

// Shows the number in the journal only if the application could compute it.
auto number_if_ok(double& number, const HXL3_equation_status& status) {
  // Both references are read when the journal writes, not when this function is called. The number
  // and the status therefore have to outlive the call, and the status has to be set within it.
  return [&](HXL3_journal_call& call) {
    if (status == HXL3_EQUATION_OK) {
      call << output(&number);
    } else {
      call << static_cast<const void*>(&number);
    }
  };
}

}  // namespace

HXL3_equation_status HXL3_equation_residual(void* equation, double& residual) {
  HXL3_equation_status status{};
  // The status is stored inside the call, since number_if_ok needs it before HXL3_journalled
  // returns. The caller may use the residual only if the status is HXL3_EQUATION_OK.
  return HXL3_journalled(
      "HXL3_equation_residual", nullptr,
      [&] { return status = ::HXL3_equation_residual(equation, &residual); }, equation,
      number_if_ok(residual, status));
}

HXL3_equation_status HXL3_equation_derivative_value(void* equation, void* variable, void* term,
                                                    double& derivative) {
  HXL3_equation_status status{};
  // The same status serves the journal entry and, as the result of HXL3_journalled, the caller.
  // The derivative is passed on as the application left it, whatever the status.
  return HXL3_journalled(
      "HXL3_equation_derivative_value", nullptr,
      [&] { return status = ::HXL3_equation_derivative_value(equation, variable, term, &derivative); },
      equation, variable, term, number_if_ok(derivative, status));
}

// --- Statuses ---

void HXL3_g_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* geometry) {
  // This and the notifications below are void callbacks, so sending one while a cache is recording
  // marks the recording as unrepeatable, even before the application reacts.
  ask(APPLICATION(HXL3_g_status), previous, current, geometry);
}
void HXL3_new_underdefined_status(int previous, int current, void* geometry) {
  ask(APPLICATION(HXL3_new_underdefined_status), previous, current, geometry);
}
void HXL3_d_status(HXL3_d_node_status previous, HXL3_d_node_status current, void* dimension) {
  ask(APPLICATION(HXL3_d_status), previous, current, dimension);
}
void HXL3_v_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* variable) {
  ask(APPLICATION(HXL3_v_status), previous, current, variable);
}
void HXL3_p_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* parameter) {
  ask(APPLICATION(HXL3_p_status), previous, current, parameter);
}
void HXL3_e_status(HXL3_d_node_status previous, HXL3_d_node_status current, void* equation) {
  ask(APPLICATION(HXL3_e_status), previous, current, equation);
}
void HXL3_erased_node(HXL3_node_type type, void* node, void* application_pointer) {
  // The node is passed as an untyped pointer, so the application needs the type to know what was
  // erased.
  ask(APPLICATION(HXL3_erased_node), type, node, application_pointer);
}

}  // namespace HXL3_frustum
