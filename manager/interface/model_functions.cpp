/*
 * Lets the application change the graph: add nodes, link variables to equations, fix geometry,
 * move it into a rigid set and erase nodes. Most functions just pass their journal name, the
 * system, a member of HXL3_model_building and their arguments to HXL3_call, and make no checks of
 * their own. The result of the member, where there is one, goes straight back to the caller.
 * HXL3_add_r and HXL3_add_v pass a lambda instead, because they need something that a pointer to
 * member can't give.
 */
#include "interface/call.h"
#include "interface/hxl3.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"

using system_driver = HXL3_idimension_system;

// --- Adding ---

HXL3_g_node* HXL3_add_g(HXL3_dimension_system* system, void* geometry) {
  // Given a pointer to member, HXL3_call takes the trailing arguments both for the call and for
  // the journal, so their order must be that of the member's parameters.
  return HXL3_call("HXL3_add_g", system, &HXL3_model_building::add_g, geometry);
}

HXL3_d_node* HXL3_add_d(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                        HXL3_g_node* second) {
  return HXL3_call("HXL3_add_d", system, &HXL3_model_building::add_d, dimension, first, second);
}

HXL3_d_node* HXL3_add_d3(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                         HXL3_g_node* second, HXL3_g_node* plane) {
  return HXL3_call("HXL3_add_d3", system, &HXL3_model_building::add_d3, dimension, first, second, plane);
}

HXL3_d_node* HXL3_add_dp(HXL3_dimension_system* system, void* dimension, HXL3_p_node* first,
                         HXL3_p_node* second) {
  return HXL3_call("HXL3_add_dp", system, &HXL3_model_building::add_dp, dimension, first, second);
}

HXL3_r_node* HXL3_add_r(HXL3_dimension_system* system, void* dimension, HXL3_g_node* geometry) {
  // A null geometry skips the update but still reaches add_r, which decides the answer.
  const auto work = [&](system_driver& current) {
    if (geometry) geometry->update_dependants();  // the application is queried even if the radius is refused
    return current.building.add_r(dimension, geometry);
  };
  // The lambda already holds its arguments, so dimension and geometry are passed here for the
  // journal.
  return HXL3_call("HXL3_add_r", system, work, dimension, geometry);
}

HXL3_variable_g_node* HXL3_add_v(HXL3_dimension_system* system, void* variable) {
  // A pointer to member carries no default arguments, and add_v is otherwise used with two.
  // Calling it from a lambda allows the variable to be given alone.
  return HXL3_call(
      "HXL3_add_v", system, [&](system_driver& current) { return current.building.add_v(variable); },
      variable);
}

HXL3_variable_g_node* HXL3_add_vd(HXL3_dimension_system* system, void* variable, HXL3_d_node* dimension) {
  // The same member as in HXL3_add_vr: the two differ in the journal name and in whether the
  // second argument is a dimension or a radius.
  return HXL3_call("HXL3_add_vd", system, &HXL3_model_building::add_v, variable, dimension);
}

HXL3_variable_g_node* HXL3_add_vr(HXL3_dimension_system* system, void* variable, HXL3_r_node* radius) {
  return HXL3_call("HXL3_add_vr", system, &HXL3_model_building::add_v, variable, radius);
}

HXL3_e_node* HXL3_add_e(HXL3_dimension_system* system, void* equation) {
  return HXL3_call("HXL3_add_e", system, &HXL3_model_building::add_e, equation);
}

HXL3_e_node* HXL3_add_e_const(HXL3_dimension_system* system, void* equation, double constant) {
  return HXL3_call("HXL3_add_e_const", system, &HXL3_model_building::add_e_const, equation, constant);
}

HXL3_p_node* HXL3_parameter_node(HXL3_dimension_system* system, void* parameter, HXL3_g_node* geometry,
                                 HXL3_d_node* dimension) {
  return HXL3_call("HXL3_parameter_node", system, &HXL3_model_building::parameter_node, parameter, geometry,
                   dimension);
}

bool HXL3_add_v_to_e(HXL3_dimension_system* system, void* term, HXL3_e_node* equation,
                     HXL3_variable_g_node* variable) {
  // The term is a pointer of the application, while HXL3_add_v_to_e_value takes the coefficient as
  // a number; in both, the equation comes before the variable.
  return HXL3_call("HXL3_add_v_to_e", system, &HXL3_model_building::add_v_to_e, term, equation, variable);
}

bool HXL3_add_v_to_e_value(HXL3_dimension_system* system, double coefficient, HXL3_e_node* equation,
                           HXL3_variable_g_node* variable) {
  return HXL3_call("HXL3_add_v_to_e_value", system, &HXL3_model_building::add_v_to_e_value, coefficient,
                   equation, variable);
}

// --- Fixing, and rigid sets ---

void HXL3_fix(HXL3_dimension_system* system, HXL3_g_node* geometry) {
  HXL3_call("HXL3_fix", system, &HXL3_model_building::fix, geometry);
}

void HXL3_fix_p(HXL3_dimension_system* system, HXL3_p_node* parameter) {
  HXL3_call("HXL3_fix_p", system, &HXL3_model_building::fix_p, parameter);
}

bool HXL3_move_to_set(HXL3_dimension_system* system, HXL3_g_node* geometry, HXL3_g_node* set) {
  // Unlike fixing, this reports a result, which is passed back unchanged.
  return HXL3_call("HXL3_move_to_set", system, &HXL3_model_building::move_to_set, geometry, set);
}

// --- Erasing ---

void HXL3_erase_g(HXL3_dimension_system* system, HXL3_g_node* geometry) {
  HXL3_call("HXL3_erase_g", system, &HXL3_model_building::erase_g, geometry);
}

void HXL3_erase_d(HXL3_dimension_system* system, HXL3_d_node* dimension) {
  HXL3_call("HXL3_erase_d", system, &HXL3_model_building::erase_d, dimension);
}

void HXL3_erase_r(HXL3_dimension_system* system, HXL3_r_node* radius) {
  HXL3_call("HXL3_erase_r", system, &HXL3_model_building::erase_r, radius);
}

void HXL3_erase_v(HXL3_dimension_system* system, HXL3_variable_g_node* variable) {
  HXL3_call("HXL3_erase_v", system, &HXL3_model_building::erase_v, variable);
}

void HXL3_erase_e(HXL3_dimension_system* system, HXL3_e_node* equation) {
  HXL3_call("HXL3_erase_e", system, &HXL3_model_building::erase_e, equation);
}

void HXL3_erase_p(HXL3_dimension_system* system, HXL3_p_node* parameter) {
  HXL3_call("HXL3_erase_p", system, &HXL3_model_building::erase_p, parameter);
}
