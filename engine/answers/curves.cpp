// Callbacks about curves and surfaces.

#include <cmath>
#include <initializer_list>
#include <limits>

#include "engine/answers/answer.h"
#include "engine/mathematics/vectors.h"
#include "interface/application.h"

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

void trace(const char* text, void* geometry) {
  if (TRACE_ON != nullptr) passage(text, geometry, nullptr, nullptr, nullptr);
}

// The range is the first two values of the packed definition. The array starts as zeros, so a null
// geometry reports the bounded range 0 to 0 instead of unset numbers.
HXL3_parametric_type read_limits(const char* text, double* low, double* high, void* geometry) {
  double definition[9] = {};
  trace(text, geometry);
  if (geometry != nullptr) element_at(geometry)->getbmat(definition);
  *low = definition[0];
  *high = definition[1];
  return HXL3_PARAMETRIC_BOUNDED;
}

// After an exception of the host, NaN ends every search on the curve or surface.
void write_default(std::initializer_list<double*> outputs) {
  // The check comes before the element is asked. Once an exception has been stored,
  // call_without_throwing skips the evaluation, so the NaN written here is what the solver
  // receives. Without an exception, 0 is the answer for a null geometry.
  const double value = pending_error::exists() ? std::numeric_limits<double>::quiet_NaN() : 0;
  for (double* out : outputs) write_if_wanted({value, value, value}, out);
}

// Shared by curves and swept surfaces, which differ only in the trace text. The outputs get their
// defaults first and the element then overwrites them, so they are defined even when the
// evaluation is skipped.
void evaluate(const char* text, double* point, double* first, double* second, void* geometry, double t) {
  write_default({point, first, second});
  if (geometry == nullptr) return;
  // The results come back through the pointers. The returned status is dropped, and the 0 only
  // fixes the return type.
  call_without_throwing(0, [&] { return element_at(geometry)->evaluator1(point, first, second, t); });
  if (TRACE_ON == nullptr) return;
  trace(text, geometry);
  // Traced after the evaluation, so that the trace shows the values that the solver gets.
  passage(geometry, &t, nullptr, point, first, nullptr, second, nullptr, nullptr);
}

// At a join, the chain evaluates the piece before it.
void evaluate_beside(const char* text, double* point, double* first, double* second, void* geometry,
                     int index, HXL3_discontinuity_side side) {
  const double join = geometry == nullptr ? 0 : element_at(geometry)->C1(index);
  // For the upper side, the parameter moves up to the next representable double, which already
  // belongs to the following piece: a join at 1 is evaluated at about 1.0000000000000002. The step
  // is far too small to change the point noticeably. The lower side can use the join itself.
  evaluate(text, point, first, second, geometry,
           side == HXL3_DS_UPPER ? std::nextafter(join, infinity) : join);
}

// Zero for a null geometry also keeps the loop in write_joins from running, so the element is
// never asked for a join through a null pointer.
int n_joins(void* geometry) { return geometry == nullptr ? 0 : element_at(geometry)->nC1(); }
// C1 counts from 1 and the array from 0, so join 1 goes to values[0]. The caller's array must have
// room for n_joins(geometry) values.
void write_joins(void* geometry, double* values) {
  for (int i = 1; i <= n_joins(geometry); ++i) values[i - 1] = element_at(geometry)->C1(i);
}

}  // namespace

// --- Curves ---

HXL3_parametric_type HXL3_parametric_curve_limits(double* low, double* high, void* geometry) {
  return read_limits("curve_LIMITS", low, high, geometry);
}
void HXL3_parametric_curve_evaluator(double* point, double* first, double* second, void* geometry, double t) {
  evaluate("curve_EVALUATOR", point, first, second, geometry, t);
}
int HXL3_pcurve_n_discons(void* geometry) { return n_joins(geometry); }
void HXL3_pcurve_discon_values(void* geometry, double* values) { write_joins(geometry, values); }
// The unnamed double is not used. The parameter is read again from the element by index, so that
// nextafter starts from exactly the engine's own value of the join.
void HXL3_pcurve_discon_data(double* point, double* first, double* second, void* geometry, int index, double,
                             HXL3_discontinuity_side side) {
  evaluate_beside("curve_EVALUATOR_discon", point, first, second, geometry, index, side);
}

// --- Swept surfaces ---

HXL3_parametric_type HXL3_sweep_limits(double* low, double* high, void* geometry) {
  return read_limits("sweep_LIMITS", low, high, geometry);
}
void HXL3_sweep_evaluator(double* point, double* first, double* second, void* geometry, double t) {
  evaluate("sweep_EVALUATOR", point, first, second, geometry, t);
}
int HXL3_sweep_n_discons(void* geometry) { return n_joins(geometry); }
void HXL3_sweep_discon_values(void* geometry, double* values) { write_joins(geometry, values); }
void HXL3_sweep_discon_data(double* point, double* first, double* second, void* geometry, int index, double,
                            HXL3_discontinuity_side side) {
  evaluate_beside("sweep_EVALUATOR_discon", point, first, second, geometry, index, side);
}
void HXL3_sweep_direction(double* direction, void* geometry) {
  trace("sweep_DIRECTION", geometry);
  double definition[9] = {};
  if (geometry != nullptr) element_at(geometry)->getbmat(definition);
  // The direction occupies values 4 to 6 of the definition, after the limits. A null geometry
  // gives the zero vector.
  write_if_wanted(read_vector(definition + 4), direction);
}

// --- Surfaces; they have no discontinuities ---

void HXL3_parametric_surface_limits(HXL3_parametric_type* type_u, double* low_u, double* high_u,
                                    HXL3_parametric_type* type_v, double* low_v, double* high_v,
                                    void* geometry) {
  *type_u = *type_v = read_limits("surface_LIMITS", low_u, high_u, geometry);
  // Read a second time because read_limits only hands out values 0 and 1, the range of u. The
  // range of v follows in values 2 and 3.
  double definition[9] = {};
  if (geometry != nullptr) element_at(geometry)->getbmat(definition);
  *low_v = definition[2];
  *high_v = definition[3];
}
void HXL3_parametric_surface_evaluator(double* point, double* du, double* dv, double* duu, double* duv,
                                       double* dvv, void* geometry, double u, double v) {
  // All six outputs, including the second derivatives, get a default before the element is asked,
  // as in evaluate.
  write_default({point, du, dv, duu, duv, dvv});
  if (geometry == nullptr) return;
  call_without_throwing(0,
                        [&] { return element_at(geometry)->evaluator2(point, du, dv, duu, duv, dvv, u, v); });
  if (TRACE_ON == nullptr) return;
  trace("surface_EVALUATOR", geometry);
  passage(geometry, &u, &v, point, du, dv, duu, duv, dvv);
}
// With both counts at zero there are no values or data to deliver, so the two callbacks below can
// stay empty.
void HXL3_psurf_n_discons(void*, int* n_u, int* n_v) { *n_u = *n_v = 0; }
void HXL3_psurf_discon_values(void*, double*, double*) {}
void HXL3_psurf_discon_data(double*, double*, double*, double*, double*, double*, void*, int, int, double,
                            double, HXL3_discontinuity_side, HXL3_discontinuity_side) {}

// The solver can't change the shape of these curves and surfaces.
void HXL3_parametric_regenerate(void*) {}
void HXL3_spline_changed(void*) {}
