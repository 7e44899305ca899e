#pragma once

#include <optional>

#include "numeric/subdiagram_geometry_entry.h"

class HXL3_asked_distance;
class HXL3_d_node;
class HXL3_g_node;
class HXL3_p_node;
class HXL3_subdiagram;
class HXL3_v_node;
class HXL3_variable_g_node;
struct HXL3_row_place;

// A row states one constraint to the iteration: the residuals of its equations, and what they feel when
// something moves. A new kind of constraint is a class that derives from HXL3_matrix_row, fetches what it
// needs in its constructor (ends, numbers), and fills in its equations:
//
//   HXL3_two_points_row(HXL3_subdiagram& system, HXL3_d_node& d)
//       : HXL3_matrix_row(system, d, 1), first(end(*d.g_node_1())), second(end(*d.g_node_2())),
//         asked(asked_value(d)) {}
//
//   bool evaluate(HXL3_equation* equations) const override {
//     HXL3_dir_3d n;
//     const double distance = normalise(second->point - first->point, n);
//     equations[0].residual = distance - asked.value();
//     equations[0].push_apart(first, second, second->point, n);
//     equations[0].change(asked, -1.0);
//     return true;
//   }
//
// Where an end really hangs (alone, in a rigid set, on fixed geometry), which freedoms it has, whether a
// radius or a value is solved for or given: none of that concerns a row. Everything is as it was at the start
// in the nodes, and as it is now in what the constructor fetched. A row is tested by adding it to the cases
// of tests/numeric/row_derivatives_test.cpp.

// An end of a constraint. `end->point` is where it is now.
class HXL3_row_end {
 public:
  const HXL3_geometry_eval_cache* operator->() const { return &entry_->place; }
  const HXL3_geometry_eval_cache& operator*() const { return entry_->place; }
  const HXL3_body& body() const { return entry_->carrier->body; }  // that it moves with

 private:
  friend class HXL3_matrix_row;
  friend class HXL3_equation;
  HXL3_row_end(const HXL3_subdiagram_geometry_entry& entry, int derivative)
      : entry_(&entry), derivative_(derivative) {}

  const HXL3_subdiagram_geometry_entry* entry_;
  int derivative_;  // where those of its body start in each equation
};

// A number in an equation: solved for, or constant.
class HXL3_row_number {
 public:
  double value() const { return solved_ ? solved_->value : constant_; }
  // Of a parameter: from which side its curve or surface is evaluated, and where it may go.
  HXL3_discontinuity_side side() const { return solved_->side; }
  const HXL3_parameter_range& range() const { return solved_->range; }
  double unit() const { return solved_->unit; }  // the change that counts as a length of 1
  bool may_change() const { return derivative_ >= 0; }

 private:
  friend class HXL3_matrix_row;
  friend class HXL3_equation;
  explicit HXL3_row_number(double constant) : constant_(constant) {}
  HXL3_row_number(const HXL3_scalar_unknown& solved, int derivative)
      : solved_(&solved), derivative_(derivative) {}

  const HXL3_scalar_unknown* solved_ = nullptr;
  double constant_ = 0.0;
  int derivative_ = -1;  // its place in each equation; none while it is held
};

// One equation at the present places.
//
// Its derivatives are told as forces. A force f at a point p of a geometry says: when p moves by v, the
// residual grows by f · v. A torque t says: when the geometry turns by the small right-handed angles w (a
// direction d then changes by w × d), it grows by t · w. So the dot product of directions d1 and d2 turns the
// second end by d2 × d1. What has been pushed adds up.
//
// Most constraints don't care when both ends move as one. What pushes the second end of such an equation then
// pushes the first one back, at the same point and as much: state it once, by push_apart and turn_apart. This
// also holds for directions that are taken from one of the ends (`across`), but not for world axes.
class HXL3_equation {
 public:
  double residual;  // a length, or an angle in radians where the row says so

  void push(const HXL3_row_end& end, const HXL3_vec_3d& at, const HXL3_vec_3d& force) {
    end.entry_->carrier->body.add_force(derivatives_ + end.derivative_, at, force);
  }
  void turn(const HXL3_row_end& end, const HXL3_vec_3d& torque) {
    end.entry_->carrier->body.add_torque(derivatives_ + end.derivative_, torque);
  }
  void push_apart(const HXL3_row_end& first, const HXL3_row_end& second, const HXL3_vec_3d& at,
                  const HXL3_vec_3d& force) {
    push(second, at, force);
    push(first, at, -force);
  }
  void turn_apart(const HXL3_row_end& first, const HXL3_row_end& second, const HXL3_vec_3d& torque) {
    turn(second, torque);
    turn(first, -torque);
  }
  // The derivative with respect to a number.
  void change(const HXL3_row_number& number, double derivative) {
    if (number.derivative_ >= 0) derivatives_[number.derivative_] += derivative * number.unit();
  }

 private:
  friend class HXL3_subdiagram;
  double* derivatives_;
};

class HXL3_matrix_row {
 public:
  static constexpr int max_equations = 8;

  virtual ~HXL3_matrix_row() = default;
  HXL3_matrix_row(const HXL3_matrix_row&) = delete;
  HXL3_matrix_row& operator=(const HXL3_matrix_row&) = delete;

  // Fills in all equations, whose residuals and derivatives are 0 before. False where they aren't defined:
  // the application gave no answer, or a tangent vanishes. The iteration then doesn't go there.
  virtual bool evaluate(HXL3_equation* equations) const = 0;
  // Only the residuals, so close to where it was evaluated before that what it has searched for is still
  // there.
  virtual bool evaluate_beside(HXL3_equation* equations) const { return evaluate(equations); }

  // Whether the residual of an equation is an angle.
  virtual bool is_angle(int /*equation*/) const { return false; }
  // Whether the residuals needn't vanish, but shall become as small as the other equations allow: a pull,
  // which no constraint states.
  virtual bool is_goal() const { return !constraint_; }

  HXL3_v_node& constraint() const { return *constraint_; }  // not for a pull, which states none
  int equation_count() const { return equation_count_; }

 protected:
  HXL3_matrix_row(HXL3_subdiagram& system, HXL3_v_node& constraint, int equation_count);
  HXL3_matrix_row(HXL3_subdiagram& system, int equation_count);  // of a pull

  // --- For constructors ---

  HXL3_row_end end(HXL3_g_node& g_node) { return end(g_node, {}); }
  // Of a dimension that feels what bends a curve only around its place there.
  HXL3_row_end end_at_place(const HXL3_d_node& d, HXL3_g_node& g_node);
  HXL3_row_number radius(const HXL3_row_end& end);  // 0 for geometry without one
  // What the dimension asks for: its value, which a variable may drive. Radii and sides are not in it.
  HXL3_row_number asked_value(HXL3_d_node& d);
  // The same between centres and axes, see asked_distance.h. A circle may be measured by its places instead.
  HXL3_asked_distance asked_distance(HXL3_d_node& d, bool circle_as_centre = false);
  // Where the dimension ends on that geometry, see row_place.h.
  HXL3_row_place place(HXL3_d_node& d, HXL3_g_node& g_node);
  // A parameter of such a place: 0 for t or u, 1 for v. Any row may ask for that of any dimension, and gets
  // the same number.
  HXL3_row_number parameter(HXL3_d_node& d, HXL3_g_node& g_node, int index);
  HXL3_row_number parameter(const HXL3_p_node& place, int index);  // once its dimension has a row
  // A radius, or a variable.
  HXL3_row_number number_of(HXL3_basic_g_node& g_node);
  static HXL3_row_number constant(double value) { return HXL3_row_number(value); }

 private:
  HXL3_matrix_row(HXL3_subdiagram& system, HXL3_v_node* constraint, int equation_count);
  HXL3_row_end end(HXL3_g_node& g_node, std::optional<double> bent_near);
  HXL3_row_number use(const HXL3_scalar_unknown& number);

  HXL3_subdiagram& system_;
  HXL3_v_node* const constraint_;
  const int equation_count_;
};
