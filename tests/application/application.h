#pragma once

// An application in memory. It has geometry and constraints, answers the manager's callbacks, applies the
// results, and checks each constraint independently.

#include <deque>
#include <initializer_list>
#include <vector>

#include "application/model.h"
#include "application/vec.h"
#include "interface/hxl3.h"
#include "support/verdict.h"

class application {
 public:
  using geometry = in_memory::geometry;
  using dimension = in_memory::dimension;
  using variable = in_memory::variable;
  using equation = in_memory::equation;
  using parameter = in_memory::parameter;
  using term = in_memory::term;

  explicit application(double linear_resolution = 1e-8, double model_size = 1000);
  application(const application&) = delete;
  application& operator=(const application&) = delete;
  ~application();

  // --- Geometry ---

  geometry* point(const vec& at);
  geometry* line(const vec& at, const vec& along);
  geometry* plane(const vec& at, const vec& normal);
  geometry* circle(const vec& centre, const vec& axis, double radius);
  geometry* cylinder(const vec& at, const vec& axis, double radius);
  geometry* sphere(const vec& centre, double radius);
  geometry* torus(const vec& centre, const vec& axis, double major_radius, double minor_radius);
  // the radius increases along the axis
  geometry* cone(const vec& at, const vec& axis, double radius, double half_angle);
  geometry* ellipse(const vec& centre, const vec& axis, const vec& major_axis, double major_radius,
                    double minor_radius);
  geometry* curve(in_memory::curve_function evaluate, in_memory::interval t = {});
  geometry* spline(in_memory::spline description);
  geometry* sweep(in_memory::curve_function profile, const vec& along, in_memory::interval t = {});
  geometry* surface(in_memory::surface_function evaluate, in_memory::interval u = {},
                    in_memory::interval v = {});
  geometry* set(std::initializer_list<geometry*> members);  // a rigid set
  geometry* fixed(geometry* held);
  geometry* free(geometry* held);
  void move_to_set(geometry* member, geometry* set);  // null: removes it from its set

  // --- Constraints. in_memory::dimension has functions to specify details ---

  // Distances from circles, cylinders and spheres are measured at their centre, unless to_boundary() is
  // called.
  dimension* distance(geometry* a, geometry* b, double value);
  dimension* angle(geometry* a, geometry* b, double value);
  dimension* concentric(geometry* a, geometry* b);
  dimension* parallel(geometry* a, geometry* b);
  dimension* perpendicular(geometry* a, geometry* b);
  dimension* coincident(geometry* a, geometry* b);
  dimension* tangent(geometry* a, geometry* b);
  dimension* equal_radius(geometry* a, geometry* b);
  dimension* dependence(geometry* a, geometry* b);
  dimension* symmetric(geometry* a, geometry* b, geometry* plane);
  dimension* radius(geometry* of, double value);
  dimension* equal_parameter(parameter* a, parameter* b);

  parameter* parameter_of(dimension* of, geometry* on);
  parameter* fixed(parameter* held);
  variable* free_variable(double start);
  variable* value_of(dimension* driven);
  // the sum of the terms and the constant is 0
  equation* linear(std::vector<term> terms, double constant = 0);
  equation* residual(std::vector<variable*> of, std::function<double(const std::vector<double>&)> function);

  const std::deque<geometry>& geometries() const { return geometries_; }

  void erase(geometry* erased);  // with all its constraints
  void erase(dimension* erased);
  void erase(variable* erased);
  void erase(equation* erased);
  void erase(parameter* erased);

  // --- Evaluation ---

  void evaluate(HXL3_evaluate_mode mode = HXL3_EVALUATE_STANDARD);
  HXL3_solve_type re_evaluate(bool full = false, HXL3_evaluate_mode mode = HXL3_EVALUATE_STANDARD);
  void undo(HXL3_undo_mode mode = HXL3_UNDO_TO_INITIAL);
  bool drag(std::vector<geometry*> dragged, const motion& by, HXL3_drag_mode mode = HXL3_DRAG_MINIMUM_MOVE,
            HXL3_drag_option option = HXL3_DRAG_POSSIBLE);
  bool drag_to_ray(geometry* dragged, const vec& point, const vec& direction,
                   HXL3_drag_mode mode = HXL3_DRAG_MINIMUM_MOVE,
                   HXL3_drag_option option = HXL3_DRAG_POSSIBLE);
  HXL3_m_and_e_outcome move_and_evaluate(geometry* moved, const motion& by,
                                         HXL3_move_eval_mode mode = HXL3_MOVE_EVAL_STANDARD,
                                         double growth = 0.0);  // of the radius

  // --- Results ---

  // Measured with the application's own coordinates. Constraints that the manager has refused aren't
  // satisfied.
  verdict satisfied() const;
  verdict satisfied(const dimension* asked) const;

  HXL3_g_node_status status(geometry* asked) { return HXL3_status_g(system(), node(asked)); }
  HXL3_d_node_status status(dimension* asked);
  HXL3_g_node_status status(variable* asked) { return HXL3_status_v(system(), node(asked)); }
  HXL3_d_node_status status(equation* asked) { return HXL3_status_e(system(), node(asked)); }
  HXL3_g_node_status status(parameter* asked) { return HXL3_status_p(system(), node(asked)); }

  // --- Handles, for functions of the manager that have no counterpart here ---

  HXL3_dimension_system* system();  // adds all new objects first
  HXL3_g_node* node(geometry* of) { return system(), of->node; }
  HXL3_d_node* node(dimension* of) { return system(), of->node; }
  HXL3_variable_g_node* node(variable* of) { return system(), of->node; }
  HXL3_e_node* node(equation* of) { return system(), of->node; }
  HXL3_p_node* node(parameter* of) { return system(), of->node; }

 private:
  geometry* make(geometry made);
  dimension* make(HXL3_d_type type, geometry* a, geometry* b, double value = 0);
  void add(geometry& object);
  HXL3_g_node* add_spline(geometry& object);
  void read_splines();  // reads changed shapes
  void add(dimension& object);
  void add(variable& object);
  void add(equation& object);
  void add(parameter& object);

  double linear_resolution_;
  double model_size_;
  HXL3_dimension_system* system_ = nullptr;  // created on demand
  bool has_news_ = false;                    // there are objects that aren't added yet

  std::deque<geometry> geometries_;
  std::vector<geometry*> splines_;
  std::deque<dimension> dimensions_;
  std::deque<parameter> parameters_;
  std::deque<variable> variables_;
  std::deque<equation> equations_;
};
