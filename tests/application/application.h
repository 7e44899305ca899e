#pragma once

// An application in memory: it holds geometry and constraints, answers what the manager asks, applies what
// it finds, and checks every constraint for itself.
//
//   application app;
//   auto* p = app.point({3, 3, 3});
//   for (const vec& corner : {vec{0, 0, 0}, vec{4, 0, 0}, vec{0, 4, 0}})
//     app.distance(p, app.fixed(app.point(corner)), 5);
//   app.evaluate();
//   EXPECT_TRUE(app.satisfied());
//
// Objects are the application's own and live as long as it does. The manager hears of them when it is first
// needed: at an evaluation, or when a test asks for a node. So they also serve tests of single classes,
// which take their addresses as application pointers and need no dimension system.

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
  geometry* cone(const vec& at, const vec& axis, double radius, double half_angle);  // widens along the axis
  geometry* ellipse(const vec& centre, const vec& axis, const vec& major_axis, double major_radius,
                    double minor_radius);
  geometry* curve(in_memory::curve_function evaluate, in_memory::interval t = {});
  geometry* spline(in_memory::spline description);
  geometry* sweep(in_memory::curve_function profile, const vec& along, in_memory::interval t = {});
  geometry* surface(in_memory::surface_function evaluate, in_memory::interval u = {},
                    in_memory::interval v = {});
  geometry* set(std::initializer_list<geometry*> members);  // rigid
  geometry* fixed(geometry* held);
  geometry* free(geometry* held);
  void move_to_set(geometry* member, geometry* set);  // null: out of its set

  // --- Constraints; more can be said behind them, see in_memory::dimension ---

  // Of circles, cylinders and spheres it is the distance of their centres, unless it is said to go
  // to_boundary().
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
  variable* number(double start);
  variable* value_of(dimension* driven);
  equation* linear(std::vector<term> terms, double constant = 0);  // their sum is 0
  equation* residual(std::vector<variable*> of, std::function<double(const std::vector<double>&)> function);

  const std::deque<geometry>& geometries() const { return geometries_; }

  void erase(geometry* erased);  // and all that hangs on it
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
                                         HXL3_move_eval_mode mode = HXL3_MOVE_EVAL_STANDARD);

  // --- What came of it ---

  // Measured from the application's own coordinates; a constraint that the manager has refused doesn't hold.
  verdict satisfied() const;
  verdict satisfied(const dimension* asked) const;

  HXL3_g_node_status status(geometry* asked) { return HXL3_status_g(system(), node(asked)); }
  HXL3_d_node_status status(dimension* asked);
  HXL3_g_node_status status(variable* asked) { return HXL3_status_v(system(), node(asked)); }
  HXL3_d_node_status status(equation* asked) { return HXL3_status_e(system(), node(asked)); }
  HXL3_g_node_status status(parameter* asked) { return HXL3_status_p(system(), node(asked)); }

  // --- The manager's side, for calls that have no word here ---

  HXL3_dimension_system* system();  // with all objects added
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
  void read_splines();  // whose shape has changed
  void add(dimension& object);
  void add(variable& object);
  void add(equation& object);
  void add(parameter& object);

  double linear_resolution_;
  double model_size_;
  HXL3_dimension_system* system_ = nullptr;  // made when it is first needed
  bool has_news_ = false;                    // objects that the manager hasn't heard of

  std::deque<geometry> geometries_;
  std::vector<geometry*> splines_;
  std::deque<dimension> dimensions_;
  std::deque<parameter> parameters_;
  std::deque<variable> variables_;
  std::deque<equation> equations_;
};
