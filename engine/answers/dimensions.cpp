/*
 * Answers the solver's questions about dimensions: type, value, rigidity, alignment, side, and the
 * place on a geometry where a dimension acts. The callbacks turn a handle back into an engine
 * constraint, ask it, and translate the reply into the solver's enumerations. Data also flows
 * back: alignment and half-space are recorded on the constraint when they are handed out, and
 * parameters that the solver finds are stored with setpoon. Questions wrapped in
 * call_without_throwing get a neutral answer once an exception is pending.
 */
#include <array>

#include "engine/answers/answer.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/host/engine_values.h"
#include "engine/package/conflicts.h"
#include "interface/application.h"

namespace {

void trace(const char* text, void* dimension, void* geometry, double* u, double* v) {
  if (TRACE_ON != nullptr) passage(text, geometry, dimension, u, v);
}

}  // namespace

// A null dimension goes through the same table as the others, as ZYR_NO_CONSTRAINT, so the table
// alone decides what the solver sees.
HXL3_d_type HXL3_dimension_type(void* dimension) {
  const ZYR_type_cst type =
      dimension == nullptr ? ZYR_NO_CONSTRAINT : dimension_at(dimension)->type_viewforhxl();
  return constraint_type::of(type).in_solver;
}

double HXL3_dimension_value(void* dimension) {
  if (dimension == nullptr) return 0;
  // The neutral value must be 0.0 and not 0, because its type becomes the return type: with an
  // int, a value of 12.7 would reach the solver as 12.
  return call_without_throwing(0.0, [dimension] { return value_for_solver(*dimension_at(dimension)); });
}

// The hinge is a line of the engine, but the solver needs its own node for it. That node is looked
// up in the package that the dimension belongs to, so without a hinge or a package there is no
// axis.
void* HXL3_angle_axis(void* dimension) {
  if (dimension == nullptr) return nullptr;
  eng_ln* const hinge = dimension_at(dimension)->get_hinge();
  eng_s* const package = dimension_at(dimension)->inpaq();
  return hinge == nullptr || package == nullptr ? nullptr : package->getnode_in_DSP(hinge);
}

HXL3_d_rigidity HXL3_dimension_rigid(void* dimension) {
  // Only a rigidity of exactly 1 counts as rigid. Other values, and a null dimension, give a
  // non-rigid dimension.
  return dimension != nullptr && dimension_at(dimension)->get_rigidity() == 1 ? HXL3_DIMENSION_RIGID
                                                                              : HXL3_DIMENSION_NON_RIGID;
}

int HXL3_dimension_priority(void* dimension) { return priority_of(dimension_at(dimension)); }
void* HXL3_dimension_group(void* dimension) { return dimension_at(dimension)->defined_with(); }

// --- Alignment and sides: a value that the solver has received is recorded and doesn't change ---

HXL3_alignment HXL3_dimension_align(void* dimension) {
  if (dimension == nullptr) return HXL3_ALIGNMENT_NOT_SPECIFIED;
  return call_without_throwing(HXL3_ALIGNMENT_NOT_SPECIFIED, [requested = dimension_at(dimension)] {
    // Each branch records the answer just before returning it, as 1, -1 or 0, so the record and
    // what the solver was told agree.
    switch (requested->get_aligned()) {
      case ZYR_ALIGN: requested->set_align(1); return HXL3_ALIGNMENT_ALIGN;
      case ZYR_ANTI_ALIGN: requested->set_align(-1); return HXL3_ALIGNMENT_ANTI_ALIGN;
      default: requested->set_align(0); return HXL3_ALIGNMENT_NOT_SPECIFIED;
    }
  });
}

HXL3_half_space HXL3_dimension_half_space(void* dimension, void* geometry) {
  if (dimension == nullptr || geometry == nullptr || REFENGINE == nullptr)
    return HXL3_HALF_SPACE_NOT_SPECIFIED;
  return call_without_throwing(
      HXL3_HALF_SPACE_NOT_SPECIFIED, [requested = dimension_at(dimension), element = element_at(geometry)] {
        const ZYR_HALF_SPACE side = REFENGINE->get_space_hxl(requested, element);
        const auto [first, second] = selected_ends(requested);
        // Records for which end the side was given: 1 for the first, 2 for the second, 0 if the
        // element is neither. The second end is tested first, so if both ends were the same
        // element, 2 would be recorded.
        requested->set_halfspace(side, element == second ? 2 : element == first ? 1 : 0);
        return side == ZYR_IN_FRONT ? HXL3_HALF_SPACE_POSITIVE
               : side == ZYR_BEHIND ? HXL3_HALF_SPACE_NEGATIVE
                                    : HXL3_HALF_SPACE_NOT_SPECIFIED;
      });
}

HXL3_surface_orientation HXL3_dimension_surface_orientation(void* dimension) {
  if (dimension == nullptr) return HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED;
  return call_without_throwing(HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED, [requested = dimension_at(dimension)] {
    // Orientation is passed on for tangencies only. Other types report it as not specified,
    // whatever the constraint holds.
    if (requested->type_viewforhxl() != ZYR_TANGENCY) return HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED;
    const ZYR_orientation_cst orientation = requested->get_orientation();
    return orientation == ZYR_ORIENTATION_ALIGNED        ? HXL3_SURFACE_ORIENTATION_ALIGN
           : orientation == ZYR_ORIENTATION_ANTI_ALIGNED ? HXL3_SURFACE_ORIENTATION_ANTI_ALIGN
                                                         : HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED;
  });
}

// --- Help points ---

// The distance of a cylinder or sphere is that of its axis or centre.
HXL3_help_points HXL3_dimension_point(double*, void* dimension, void* geometry) {
  // Elements of class ZYR_EVALUATED are measured to their boundary. The centre is used only for a
  // distance on another kind of element. The unnamed point is not written in either case.
  const bool has_centre = geometry != nullptr && element_at(geometry)->class_elem() != ZYR_EVALUATED;
  return has_centre && dimension != nullptr && dimension_at(dimension)->type_viewforhxl() == ZYR_DISTANCE
             ? HXL3_DIM_TO_CENTRE
             : HXL3_DIM_TO_BOUNDARY;
}
void HXL3_dimension_point_update(const double*, void*, void*) {}

// Asks for both parameters but passes null for the second, which HXL3_dimension_parameters
// accepts.
double HXL3_dimension_parameter(void* dimension, void* geometry) {
  double t = 1;
  HXL3_dimension_parameters(&t, nullptr, dimension, geometry);
  return t;
}
void HXL3_dimension_parameters(double* u, double* v, void* dimension, void* geometry) {
  // Without a geometry, both parameters are 1.
  std::array<double, 2> at{1, 1};
  if (geometry != nullptr) at = parameters_on(dimension_at(dimension), element_at(geometry));
  if (u != nullptr) *u = at[0];
  if (v != nullptr) *v = at[1];
}
void HXL3_dimension_parameter_update(double t, void* dimension, void* geometry) {
  trace("dimension_parameter_update", dimension, geometry, &t, nullptr);
  // There is only one parameter here, so the second pointer is null. The two-parameter callback
  // below passes both.
  if (dimension != nullptr) dimension_at(dimension)->setpoon(element_at(geometry), &t, nullptr);
}
void HXL3_dimension_parameters_update(double u, double v, void* dimension, void* geometry) {
  trace("dimension_parameters_update", dimension, geometry, &u, &v);
  if (dimension != nullptr) dimension_at(dimension)->setpoon(element_at(geometry), &u, &v);
}

// --- Variables and equations: the engine has none ---

double HXL3_variable_start_value(void*) { return 0; }
void HXL3_variable_new_value(double, void*) {}
HXL3_e_type HXL3_equation_type(void*) { return HXL3_LINEAR_EQUATION; }
double HXL3_equation_constant_value(void*) { return 0; }
double HXL3_equation_coefficient_value(void*, void*, void* term) {
  // The term's handle is itself a pointer to the coefficient. A null term counts as 0.
  return term == nullptr ? 0 : *static_cast<double*>(term);
}
HXL3_equation_status HXL3_equation_residual(void*, double*) { return HXL3_EQUATION_FAIL; }
HXL3_equation_status HXL3_equation_derivative_value(void*, void*, void*, double*) {
  return HXL3_EQUATION_FAIL;
}
