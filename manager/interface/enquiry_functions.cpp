/*
 * Forwards the application's questions about statuses, freedoms and values to the code that
 * answers them. Each function hands HXL3_call its own public name as text, the system, the work to
 * run and then the arguments. The work is mostly a pointer to a member function that takes these
 * arguments. Where the journal shows an argument in other pieces than the member function takes,
 * the work is a lambda, and the arguments after it are for the journal alone. Pointers that the
 * call fills are wrapped as journal outputs.
 */
#include "interface/call.h"
#include "interface/hxl3.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"

using system_driver = HXL3_idimension_system;

// --- Statuses ---

HXL3_g_node_status HXL3_status_g(HXL3_dimension_system* system, HXL3_g_node* geometry) {
  return HXL3_call("HXL3_status_g", system, &HXL3_enquiries::status_g, geometry);
}

// A variable goes through the same status_g as geometry. The conversion of its handle to a base
// class needs the full class definition, which enumerations.h doesn't give.
HXL3_g_node_status HXL3_status_v(HXL3_dimension_system* system, HXL3_variable_g_node* variable) {
  return HXL3_call("HXL3_status_v", system, &HXL3_enquiries::status_g, variable);
}

HXL3_g_node_status HXL3_status_p(HXL3_dimension_system* system, HXL3_p_node* parameter) {
  return HXL3_call("HXL3_status_p", system, &HXL3_enquiries::status_p, parameter);
}

// Dimensions, radii and equations share status_d and its result type, so a new enumerator there
// concerns the three functions from here on.
HXL3_d_node_status HXL3_status_d(HXL3_dimension_system* system, HXL3_d_node* dimension) {
  return HXL3_call("HXL3_status_d", system, &HXL3_enquiries::status_d, dimension);
}

HXL3_d_node_status HXL3_status_r(HXL3_dimension_system* system, HXL3_r_node* radius) {
  return HXL3_call("HXL3_status_r", system, &HXL3_enquiries::status_d, radius);
}

HXL3_d_node_status HXL3_status_e(HXL3_dimension_system* system, HXL3_e_node* equation) {
  return HXL3_call("HXL3_status_e", system, &HXL3_enquiries::status_d, equation);
}

// The result is a plain int, so HXL3_name_of has no enumerator name for it.
int HXL3_underdefined_status_g(HXL3_dimension_system* system, HXL3_g_node* geometry) {
  return HXL3_call("HXL3_underdefined_status_g", system, &HXL3_enquiries::underdefined_status_g, geometry);
}

// --- Freedoms ---

HXL3_consbal_status HXL3_constraint_balance(HXL3_dimension_system* system, int* freedoms, int* constrained,
                                            int* rigid_freedoms) {
  return HXL3_call("HXL3_constraint_balance", system, &HXL3_enquiries::constraint_balance,
                   HXL3_journal_output{freedoms}, HXL3_journal_output{constrained},
                   HXL3_journal_output{rigid_freedoms});
}

namespace {

// Holds the address and not a copy, because it is built before the work runs and the values are
// only known afterwards.
struct journal_freedom {
  HXL3_freedom* freedom;
};
// Must stay in the namespace of journal_freedom: a template in call.h finds it through the type of
// its argument. A null freedom still gives two outputs, both null, so the number of journal fields
// doesn't change.
HXL3_journal_call& operator<<(HXL3_journal_call& call, journal_freedom output) {
  return call << HXL3_journal_output{output.freedom ? &output.freedom->kind : nullptr}
              << HXL3_journal_vector_output{output.freedom ? output.freedom->vector : nullptr};
}

}  // namespace

HXL3_dof_result_status HXL3_underdefined_dof(HXL3_dimension_system* system, HXL3_g_node* set,
                                             HXL3_freedoms* freedoms) {
  // Takes a pointer to a field, so that null is tested before an address is formed from
  // `freedoms`.
  const auto count = [freedoms](int HXL3_freedoms::*field) {
    return HXL3_journal_output{freedoms ? &(freedoms->*field) : nullptr};
  };
  const auto freedom = [freedoms](HXL3_freedom HXL3_freedoms::*field) {
    return journal_freedom{freedoms ? &(freedoms->*field) : nullptr};
  };
  using f = HXL3_freedoms;
  // underdefined_dof fills one record, but the journal gets it as four counts and six freedoms, in
  // this order.
  return HXL3_call(
      "HXL3_underdefined_dof", system,
      [&](system_driver& current) { return current.enquiries.underdefined_dof(set, freedoms); }, set,
      count(&f::finite_rotations), count(&f::instantaneous_rotations), count(&f::finite_translations),
      count(&f::instantaneous_translations), freedom(&f::rotation_point_1), freedom(&f::rotation_axis_1),
      freedom(&f::rotation_point_2), freedom(&f::rotation_axis_2), freedom(&f::translation_1),
      freedom(&f::translation_2));
}

HXL3_chirality_status HXL3_enquire_chirality(HXL3_dimension_system* system, HXL3_g_node* node,
                                             int* n_placements, int* placement) {
  return HXL3_call("HXL3_enquire_chirality", system, &HXL3_chirality::enquire, node,
                   HXL3_journal_output{n_placements}, HXL3_journal_output{placement});
}

// Takes the same arguments as HXL3_enquire_chirality. The journal treats `placement` as an output
// here too.
HXL3_chirality_status HXL3_change_chirality(HXL3_dimension_system* system, HXL3_g_node* node,
                                            int* n_placements, int* placement) {
  return HXL3_call("HXL3_change_chirality", system, &HXL3_chirality::change, node,
                   HXL3_journal_output{n_placements}, HXL3_journal_output{placement});
}

// `dimension` is untyped, so the compiler accepts a pointer to anything, and no conversion to a
// base class takes place.
HXL3_check_result HXL3_check(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                             HXL3_g_node* second) {
  return HXL3_call("HXL3_check", system, &HXL3_enquiries::check, dimension, first, second);
}

// --- Values ---

int HXL3_enquire_transform2(HXL3_dimension_system* system, HXL3_g_node* geometry, double (*transform)[4],
                            double* radius_change) {
  const auto work = [&](system_driver& current) {
    return current.enquiries.enquire_transform2(geometry, transform, radius_change);
  };
  // Before the work has run, the matrix has no result to show, so only its address is written. On
  // return its rows are written, unless it is null.
  const auto journal_matrix = [transform](HXL3_journal_call& call) {
    if (call.is_returning() && transform)
      call << static_cast<const double(*)[4]>(transform);
    else
      call << static_cast<const void*>(transform);
  };
  // journal_matrix stands in the place of `transform`, which keeps the journal in the order of the
  // parameters.
  return HXL3_call("HXL3_enquire_transform2", system, work, geometry, journal_matrix,
                   HXL3_journal_output{radius_change});
}

double HXL3_enquire_value(HXL3_dimension_system* system, HXL3_variable_g_node* variable) {
  return HXL3_call("HXL3_enquire_value", system, &HXL3_enquiries::enquire_value, variable);
}

void HXL3_enquire_help_point(HXL3_dimension_system* system, HXL3_g_node* geometry, HXL3_d_node* dimension,
                             double* point) {
  HXL3_call("HXL3_enquire_help_point", system, &HXL3_enquiries::enquire_help_point, geometry, dimension,
            HXL3_journal_vector_output{point});
}

// A single parameter fits in the return value. For two, HXL3_enquire_help_parameters uses outputs.
double HXL3_enquire_help_parameter(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                   HXL3_d_node* dimension) {
  return HXL3_call("HXL3_enquire_help_parameter", system, &HXL3_enquiries::enquire_help_parameter, geometry,
                   dimension);
}

void HXL3_enquire_help_parameters(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                  HXL3_d_node* dimension, double* u, double* v) {
  HXL3_call("HXL3_enquire_help_parameters", system, &HXL3_enquiries::enquire_help_parameters, geometry,
            dimension, HXL3_journal_output{u}, HXL3_journal_output{v});
}
