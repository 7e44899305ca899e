#pragma once

#include "values/place_search.h"

// From a start to where the distance is least around there, by Newton's method for half its square.
class HXL3_place_search::descent {
 public:
  descent(const HXL3_place_search& search, const start& from, const HXL3_vec_3d& shift);

  // By short steps, to the first ones that are nearest around there.
  void walk();
  // False when others are known that are nearer, and it leads there or out of its cells.
  bool run(const result& nearest);

  double apart() const { return now_.apart; }
  int steps() const { return steps_; }
  result answer() const;

 private:
  static constexpr int most = 4;
  static constexpr double slack = 1.3;  // beyond its cells, in their halves
  using numbers = std::array<double, most + 2>;
  struct state {
    std::array<HXL3_vec_3d, 2> points;
    HXL3_vec_3d gap;
    double apart = 0.0;
    // Of the gap, by each parameter, and what isn't made up for by the place on a cone.
    std::array<HXL3_vec_3d, most> ways, counted;
    std::array<std::array<HXL3_vec_3d, most>, most> bends;
  };

  const HXL3_moving_place& place(int end) const { return search_.place_of(end); }
  int count(int end) const { return end == search_.cone_end_ ? 0 : place(end).count(); }
  void evaluate(const numbers& at, state& s) const;
  void see(const std::array<HXL3_surface_evaluation, 2>& there, state& s) const;
  bool is_next_to(const result& other, const numbers& at) const;
  double slope(int k) const { return dot(now_.gap, now_.ways[k]); }
  double way_to(const numbers& next) const;
  bool leads_beyond(int k, double low, double high) const;
  bool is_at_end(int k) const { return !on_[k]->is_closed && leads_beyond(k, on_[k]->low, on_[k]->high); }
  bool is_at_border(int k) const;
  bool leads_out() const;
  double confined(int k, double t) const;
  void leave_top();
  double least_damping() const;
  bool take_step(double damping, numbers& next) const;

  const HXL3_place_search& search_;
  const HXL3_vec_3d shift_;
  std::array<const HXL3_moving_place::piece*, most + 2> on_{};
  int count_ = 0;
  int steps_ = 0;
  bool stays_ = false;  // next to its cells
  bool walks_ = false;  // and takes them along
  numbers at_{}, middle_{}, half_{};
  state now_;
};
