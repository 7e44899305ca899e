#pragma once

#include <unordered_map>
#include <vector>

#include "interface/enumerations.h"
#include "interface/transmit_file.h"

class HXL3_basic_g_node;
class HXL3_d_node;
class HXL3_e_node;
class HXL3_g_node;
class HXL3_geometry;
class HXL3_idimension_system;
class HXL3_node;
class HXL3_node_list;
class HXL3_r_node;
class HXL3_set_g_node;
class HXL3_spline_g_node;
class HXL3_variable_g_node;

// Writes the whole model as text. Each object is a record with a class name, and a tag by which other records
// refer to it. Curves and surfaces that the application evaluates are written as samples.
class HXL3_debug_xmit_writer {
 public:
  HXL3_debug_xmit_writer(HXL3_idimension_system& model, HXL3_transmit_file& file, int samples)
      : model_(model), file_(file), samples_(samples) {}
  void write_model();

 private:
  void write_header();
  void list_nodes();
  void number_half_edges(const HXL3_node_list& half_edges);

  int begin_record(const char* class_name);  // returns its tag
  void end_record() { file_.line("#"); }
  void write_labels(const void* application_pointer, const void* node);
  // The tag of the node's last record. If it isn't written yet: its rank among the nodes of its kind.
  int reference_to(const HXL3_node* node) const;

  // --- Geometry. The functions return the tag of its last record ---

  void write_node_fields(const HXL3_g_node& node);
  int write_geometry(HXL3_g_node& node);
  int write_simple_geometry(const HXL3_g_node& node);
  void write_set(HXL3_set_g_node& set);
  int write_variable(const HXL3_variable_g_node& variable);

  // --- Curves and surfaces that are evaluated (debug_xmit_curves.cpp) ---

  int write_parametric_curve(HXL3_g_node& node);  // or a sweep
  int write_parametric_surface(HXL3_g_node& node);
  int write_spline(const HXL3_spline_g_node& spline);
  void write_curve_sample(const HXL3_geometry& curve, double t, HXL3_discontinuity_side side = HXL3_DS_UPPER);
  void write_surface_sample(const HXL3_geometry& surface, double u, double v, HXL3_discontinuity_side side_u,
                            HXL3_discontinuity_side side_v);

  // --- Constraints (debug_xmit_constraints.cpp) ---

  void write_valued_dimension(const HXL3_d_node& d);
  void write_dimension(const HXL3_d_node& d);
  int write_help_point(const HXL3_d_node& d, HXL3_g_node& end);
  void write_radius(const HXL3_r_node& r);
  void write_equation(const HXL3_e_node& e);
  std::string text_of(const HXL3_e_node& e, double constant) const;

  HXL3_idimension_system& model_;
  HXL3_transmit_file& file_;
  const int samples_;
  std::vector<HXL3_basic_g_node*> g_nodes_;  // including rigid sets and variables
  std::vector<HXL3_d_node*> d_nodes_;
  std::vector<HXL3_r_node*> r_nodes_;
  std::vector<HXL3_e_node*> e_nodes_;
  std::unordered_map<const HXL3_node*, int> ranks_;
  std::unordered_map<const HXL3_node*, int> tags_;
  std::unordered_map<const HXL3_node*, std::vector<const HXL3_g_node*>> members_;  // of each rigid set
  std::unordered_map<const HXL3_node*, int> variable_ranks_;  // among the variables alone
  int next_tag_ = 1;
  int position_ = 1;  // of the next node in the file
  int row_ = 0;       // viewers show variables and equations one below the other
};
