#pragma once

#include "driver/driver_part.h"

class HXL3_basic_g_node;
class HXL3_d_node;
class HXL3_p_node;
class HXL3_v_node;
class HXL3_variable_g_node;
struct HXL3_freedoms;

// What the application asks about its model between evaluations. A null node gives a neutral answer.
class HXL3_enquiries : HXL3_driver_part {
 public:
  explicit HXL3_enquiries(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  HXL3_g_node_status status_g(const HXL3_basic_g_node* node) const;  // of geometry and variables
  HXL3_d_node_status status_d(const HXL3_v_node* node) const;        // of dimensions, radii and equations
  HXL3_g_node_status status_p(const HXL3_p_node* p) const;
  int underdefined_status_g(const HXL3_g_node* g) const;
  int enquire_transform2(HXL3_g_node* g, double (*matrix)[4], double* radius_change);
  double enquire_value(HXL3_variable_g_node* v) const;
  void enquire_help_point(HXL3_g_node* g, HXL3_d_node* d, double* point);
  double enquire_help_parameter(HXL3_g_node* g, HXL3_d_node* d);
  void enquire_help_parameters(HXL3_g_node* g, HXL3_d_node* d, double* first, double* second);
  HXL3_check_result check(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2);  // check.cpp
  HXL3_consbal_status constraint_balance(int* freedoms, int* constrained, int* rigid_freedoms);
  HXL3_dof_result_status underdefined_dof(HXL3_g_node* set, HXL3_freedoms* freedoms);  // body_freedoms.cpp
  bool debug_xmit(const char* path, int samples, bool in_phase);  // interface/debug_xmit_writer.cpp
};
