#pragma once

#include "values/closest_pair_search.h"

// Minimises half the squared distance of two shapes, from a pair of cells, by Newton's method with damping
// (Levenberg and Marquardt).
class HXL3_closest_pair_search::descent {
 public:
  descent(const HXL3_closest_pair_search& search, const cell_pair& from, const HXL3_vec_3d& shift);

  // To the first local minimum, by short steps.
  void run_locally();
  // False when it was abandoned: it leaves its cells, or approaches the closest pair that is known already.
  bool run(const result& closest);

  double gap_length() const { return now_.gap_length; }
  int steps() const { return steps_; }
  result answer() const;

 private:
  static constexpr int most = 4;                 // parameters of both shapes
  static constexpr double region_size = 1.3;     // in half widths of the cells
  using numbers = std::array<double, most + 2>;  // two more, since a shape is always evaluated at (u, v)
  struct state {
    std::array<HXL3_vec_3d, 2> points;
    HXL3_vec_3d gap;
    double gap_length = 0.0;
    // Of the gap by each parameter. The total derivatives include the motion of the closest point on a cone.
    std::array<HXL3_vec_3d, most> derivatives, total_derivatives;
    std::array<std::array<HXL3_vec_3d, most>, most> second_derivatives;
  };

  const HXL3_moving_shape& shape(int end) const { return search_.shape_of(end); }
  int count(int end) const { return end == search_.cone_end_ ? 0 : shape(end).parameter_count(); }
  void evaluate(const numbers& at, state& s) const;
  void set_state(const std::array<HXL3_surface_evaluation, 2>& there, state& s) const;
  bool is_near(const result& other, const numbers& at) const;
  double gradient(int k) const { return dot(now_.gap, now_.derivatives[k]); }
  double step_length(const numbers& next) const;
  bool descends_beyond(int k, double low, double high) const;
  bool is_at_end(int k) const {
    return !on_[k]->is_periodic && descends_beyond(k, on_[k]->low, on_[k]->high);
  }
  bool is_at_region_border(int k) const;
  bool leaves_region() const;
  double clamped(int k, double t) const;
  void leave_maximum();
  double least_damping() const;
  bool take_step(double damping, numbers& next) const;

  const HXL3_closest_pair_search& search_;
  const HXL3_vec_3d shift_;
  std::array<const HXL3_moving_shape::interval*, most + 2> on_{};
  int count_ = 0;
  int steps_ = 0;
  bool is_confined_ = false;       // to the region around its cells
  bool is_region_moving_ = false;  // with each step
  numbers at_{}, region_centre_{}, half_width_{};
  state now_;
};
