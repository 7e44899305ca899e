#pragma once

#include <optional>

#include "numeric/subdiagram_geometry_entry.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_p_node;
class HXL3_subdiagram;
class HXL3_target_distance;
class HXL3_v_node;
class HXL3_variable_g_node;
struct HXL3_row_place;

// A row states one constraint by its residuals and their derivatives. A new kind of constraint is a class
// that derives from HXL3_matrix_row, gets its ends and numbers in the constructor, and fills in its
// equations:
//
//   HXL3_two_points_row(HXL3_subdiagram& system, HXL3_d_node& d)
//       : HXL3_pair_row(system, d, 1), target_(target_value(d)) {}
//
//   bool evaluate(HXL3_equation* equations) const override {
//     HXL3_dir_3d n;
//     const double distance = normalise(second_->point - first_->point, n);
//     equations[0].residual = distance - target_.value();
//     equations[0].push_apart(first_, second_, second_->point, n);
//     equations[0].change(target_, -1.0);
//     return true;
//   }
//
// A row needn't know whether an end is alone, in a rigid set or fixed, and whether a radius or value is an
// unknown. Nodes are where they were at the start, and the members of the row are at the present state. To
// test a row, add it to the cases of tests/numeric/row_derivatives_test.cpp.

// An end of a constraint. `end->point` is where it is at the present state.
class HXL3_row_end {
 public:
  const HXL3_geometry_eval_cache* operator->() const { return &entry_->place; }
  const HXL3_geometry_eval_cache& operator*() const { return entry_->place; }
  const HXL3_body& body() const { return entry_->carrier->body; }  // that carries it

 private:
  friend class HXL3_matrix_row;
  friend class HXL3_equation;
  HXL3_row_end(const HXL3_subdiagram_geometry_entry& entry, int derivative)
      : entry_(&entry), derivative_(derivative) {}

  const HXL3_subdiagram_geometry_entry* entry_;
  int derivative_;  // the first one of its body, in each equation
};

// A number in an equation: a scalar unknown, or a constant.
class HXL3_row_value {
 public:
  double value() const { return solved_ ? solved_->value : constant_; }
  // Of a parameter: the side from which the curve or surface is evaluated, and its range.
  HXL3_discontinuity_side side() const { return solved_->side; }
  const HXL3_parameter_range& range() const { return solved_->range; }
  double unit() const { return solved_->unit; }  // the change that counts as a length of 1
  bool may_change() const { return derivative_ >= 0; }

 private:
  friend class HXL3_matrix_row;
  friend class HXL3_equation;
  explicit HXL3_row_value(double constant) : constant_(constant) {}
  HXL3_row_value(const HXL3_scalar_unknown& solved, int derivative)
      : solved_(&solved), derivative_(derivative) {}

  const HXL3_scalar_unknown* solved_ = nullptr;
  double constant_ = 0.0;
  int derivative_ = -1;  // its index in each equation; -1 while it is held
};

// An equation at the present state: its residual and its derivatives.
//
// Derivatives with respect to motions are stated as forces. A force f at a point p of a geometry means: when
// p moves by v, the residual grows by f · v. A torque t means: when the geometry turns by the small rotation
// vector w, so that a direction d changes by w × d, the residual grows by t · w. So the dot product of
// directions d1 and d2 has the torque d2 × d1 at the second end. Forces and torques add up.
//
// Most constraints don't change when both ends move as one. Then the force at the first end is opposite to
// that at the second one, at the same point: push_apart and turn_apart state both. This also holds for
// directions that turn with one of the ends (`across`), but not for world axes.
class HXL3_equation {
 public:
  double residual;  // a length, or an angle in radians where is_angle says so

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
  // Adds the derivative with respect to a number.
  void change(const HXL3_row_value& number, double derivative) {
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

  // Fills in all equations, whose residuals and derivatives are 0 before. False where they aren't defined,
  // since the application gives no answer or a tangent vanishes: solvers don't go there.
  virtual bool evaluate(HXL3_equation* equations) const = 0;
  // Only the residuals, very close to the last evaluated state: for difference quotients.
  virtual bool evaluate_beside(HXL3_equation* equations) const { return evaluate(equations); }

  // Whether the residual of an equation is an angle.
  virtual bool is_angle(int /*equation*/) const { return false; }
  // Whether the residuals needn't vanish, but shall become as small as the equations allow. No constraint
  // states such rows.
  virtual bool is_goal() const { return !constraint_; }

  HXL3_v_node& constraint() const { return *constraint_; }  // none states a goal
  int equation_count() const { return equation_count_; }

 protected:
  HXL3_matrix_row(HXL3_subdiagram& system, HXL3_v_node& constraint, int equation_count);
  HXL3_matrix_row(HXL3_subdiagram& system, int equation_count);  // a goal

  // --- For constructors ---

  HXL3_row_end end(HXL3_g_node& g_node) { return end(g_node, {}); }
  // The same for a dimension on a flexible curve: it depends only on what bends the curve near its help
  // point.
  HXL3_row_end end_at_place(const HXL3_d_node& d, HXL3_g_node& g_node);
  HXL3_row_value radius(const HXL3_row_end& end);  // 0 for geometry without one
  // The target value of the dimension, which a variable may drive. Radii and sides aren't in it.
  HXL3_row_value target_value(HXL3_d_node& d);
  // The target distance between centres and axes. A circle may be measured at a help point instead.
  HXL3_target_distance target_distance(HXL3_d_node& d, bool circle_as_centre = false);
  // The help point of the dimension on that geometry.
  HXL3_row_place place(HXL3_d_node& d, HXL3_g_node& g_node);
  // A parameter of a help point: 0 for t or u, 1 for v. All rows that ask for it get the same unknown.
  HXL3_row_value parameter(HXL3_d_node& d, HXL3_g_node& g_node, int index);
  HXL3_row_value parameter(const HXL3_p_node& place, int index);  // once the dimension has a row
  // A radius, or the value of a variable.
  HXL3_row_value number_of(HXL3_basic_g_node& g_node);
  static HXL3_row_value constant(double value) { return HXL3_row_value(value); }

 private:
  HXL3_matrix_row(HXL3_subdiagram& system, HXL3_v_node* constraint, int equation_count);
  HXL3_row_end end(HXL3_g_node& g_node, std::optional<double> bent_near);
  HXL3_row_value use(const HXL3_scalar_unknown& number);

  HXL3_subdiagram& system_;
  HXL3_v_node* const constraint_;
  const int equation_count_;
};

// A row between both ends of a dimension.
class HXL3_pair_row : public HXL3_matrix_row {
 protected:
  HXL3_pair_row(HXL3_subdiagram& system, HXL3_d_node& d, int equation_count);

  const HXL3_row_end first_, second_;
};
