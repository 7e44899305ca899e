/*
 * Takes changed constraint values to their targets over several steps. The constructor measures
 * what holds now and sets the number of steps by the greatest relative change, and go_to then
 * writes the values between. Nothing is collected when the changes are unknown or touch geometry.
 */
#include "order/value_steps.h"

#include <algorithm>
#include <cmath>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/r_node.h"

HXL3_value_steps::HXL3_value_steps(const HXL3_changes& changes) {
  constexpr double small_ratio = 1.25;
  constexpr double few = 4.0, most = 12.0;
  if (!changes.are_known() || !changes.geometry().empty()) return;
  double greatest = 0.0;
  for (HXL3_v_node* v : changes.constraints()) {
    const HXL3_d_node* d = v->as_d_node();
    const bool has_value = v->as_r_node() || (d && d->has_value());
    double now = 0.0;
    if (!has_value || !v->measure(now)) continue;
    if (v->variable_link) return;  // an equation sees to it
    const double from = std::abs(now), to = v->dimension_data()->value();
    ways_.push_back({v, from, to});
    // A logarithm needs positive lengths. Such values and angles still move along, but have no say
    // in the number of steps.
    if (from == 0.0 || to <= 0.0 || (d && d->is_angle_like())) continue;
    if (std::abs(std::log(to / from)) <= greatest) continue;
    greatest = std::abs(std::log(to / from));
    greatest_ratio_ = to / from;
  }
  // From 10 to 30, log 3 / log 1.25 is 4.92, which gives 5 steps.
  if (greatest > 0.0)
    count_ = static_cast<int>(std::clamp(std::ceil(greatest / std::log(small_ratio)), few, most));
}

// All have gone the same part of their way, so what only gets larger keeps its shape.
void HXL3_value_steps::go_to(int step) {
  if (count_ == 1) return;
  const double ratio = std::pow(greatest_ratio_, static_cast<double>(step) / count_);
  // Equal ratios, not equal differences: for 10 to 30 in 5 steps, the first ratio is 1.246 and the
  // part 0.123, so the value becomes 12.46.
  const double part = (ratio - 1.0) / (greatest_ratio_ - 1.0);
  for (const auto& [constraint, from, to] : ways_) {
    if (step == count_)
      constraint->clear_value_holder();
    else
      *constraint->value_holder() = from + part * (to - from);
    constraint->ask_application();  // forgets that it held
  }
}
