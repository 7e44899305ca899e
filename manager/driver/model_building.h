#pragma once

#include <optional>

#include "driver/driver_part.h"

class HXL3_basic_g_node;
class HXL3_bs_curve;
class HXL3_d_node;
class HXL3_e_node;
class HXL3_node;
class HXL3_p_node;
class HXL3_r_node;
class HXL3_set_g_node;
class HXL3_spline_g_node;
class HXL3_v_node;
class HXL3_variable_g_node;
struct HXL3_bs_data;
struct HXL3_spline_definition;

// Adds, changes and erases the nodes that the application describes.
class HXL3_model_building : HXL3_driver_part {
 public:
  explicit HXL3_model_building(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  // --- Adding; null where the application's data are wrong ---

  HXL3_g_node* add_g(void* application_pointer);  // or a rigid set
  HXL3_d_node* add_d(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2);
  HXL3_d_node* add_d3(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2, HXL3_g_node* plane);
  HXL3_d_node* add_dp(void* application_pointer, HXL3_p_node* p1, HXL3_p_node* p2);
  HXL3_r_node* add_r(void* application_pointer, HXL3_g_node* g);
  HXL3_e_node* add_e(void* application_pointer);
  HXL3_e_node* add_e_const(void* application_pointer, double constant);
  HXL3_variable_g_node* add_v(void* application_pointer, HXL3_v_node* owner = nullptr);
  HXL3_p_node* parameter_node(void* application_pointer, HXL3_g_node* g, HXL3_d_node* d);
  // A second term between the same two takes the first one away, and returns false.
  bool add_v_to_e(void* application_pointer, HXL3_e_node* e, HXL3_variable_g_node* v);
  bool add_v_to_e_value(double coefficient, HXL3_e_node* e, HXL3_variable_g_node* v);

  // --- Erasing ---

  void erase_g(HXL3_g_node* g);
  void erase_d(HXL3_d_node* d);
  void erase_r(HXL3_r_node* r);
  void erase_e(HXL3_e_node* e);
  void erase_v(HXL3_variable_g_node* v);
  void erase_p(HXL3_p_node* p);

  // --- Changing ---

  void fix(HXL3_g_node* g);  // or frees it
  void fix_p(HXL3_p_node* p);
  bool move_to_set(HXL3_g_node* g, HXL3_g_node* set);  // null: out of its set
  void update_cache();  // reads everything again that the application may have changed

  // --- Settings ---

  void set_p3_mode(bool on);
  void set_option(HXL3_option option);
  void set_resolution(double linear, double model_size);
  void get_resolution(double* linear, double* model_size) const;

  // --- Spline curves (spline_curves.cpp) ---

  HXL3_g_node* add_spline_g(void* application_pointer, const HXL3_bs_data* data, HXL3_bs_status* status);
  HXL3_bs_status update_spline(HXL3_g_node* g, const HXL3_bs_data* data);
  HXL3_bs_status enquire_spline(HXL3_g_node* g, HXL3_bs_data* data);
  HXL3_bs_status transform_spline(HXL3_g_node* g, const double (*matrix)[4]);
  HXL3_bs_status spline_parameter_limits(HXL3_g_node* g, double* high, double* low);
  HXL3_bs_status spline_evaluator(HXL3_g_node* g, double t, int n_derivatives, HXL3_discontinuity_side side,
                                  double* values);
  HXL3_bs_status spline_discontinuities(HXL3_g_node* g, int continuity, int* count, double* values);

  bool is_mine(const HXL3_g_node* g) const;

 private:
  HXL3_g_node* take_in(HXL3_g_node& node);  // a new one
  HXL3_e_node* take_in(HXL3_e_node& equation);
  HXL3_spline_g_node* make_spline(void* application_pointer, const HXL3_bs_data& data);
  std::optional<HXL3_bs_curve> make_curve(const std::optional<HXL3_spline_definition>& definition);
  void redefine(HXL3_spline_g_node& spline, HXL3_spline_definition&& definition, HXL3_bs_curve&& shape);
  bool join(HXL3_g_node& g, HXL3_set_g_node& set);
  void note_terms(HXL3_e_node& e, HXL3_variable_g_node& v);  // of an equation, before one is added or removed
  void erase_node(HXL3_node* node);
};
