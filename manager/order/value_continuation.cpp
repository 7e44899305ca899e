#include "order/value_continuation.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/r_node.h"

HXL3_value_continuation::HXL3_value_continuation(const HXL3_changes& changes) {
  const auto is_driven = [](const HXL3_v_node* v) { return v->variable_link != nullptr; };
  if (!changes.are_known() || !changes.geometry().empty() ||
      std::ranges::any_of(changes.constraints(), is_driven))
    return;
  for (HXL3_v_node* v : changes.constraints()) {
    const HXL3_d_node* d = v->as_d_node();
    const bool has_value = v->as_r_node() || (d && d->has_value());
    double now = 0.0;
    if (!has_value || !v->measure(now)) continue;
    const double to = v->dimension_data()->value();
    // An angle about an axis takes the shorter way around.
    const double from =
        v->is_angle_like() ? to - std::remainder(to - now, 2.0 * std::numbers::pi) : std::abs(now);
    values_.push_back({v, from, to});
    if (d && d->is_angle_like()) continue;
    // Almost without a length, two points have no direction that could be kept. This ratio also limits the
    // number of increments to 60.
    constexpr double most = 1e4;
    const double ratio = to / from;
    if (!(ratio > 1.0 / most && ratio < most)) continue;
    if (std::abs(std::log(ratio)) > std::abs(std::log(greatest_ratio_))) greatest_ratio_ = ratio;
  }
}

double HXL3_value_continuation::share_after(double share) const {
  // Of logarithms. Chosen for random trusses in which a bar gets up to three times as long or short: longer
  // increments turn more triangles over, and shorter ones take more time.
  constexpr double first = 0.02, growth = 3.0, most = 0.15;
  const double all = std::log(greatest_ratio_), done = std::abs(std::log1p(share * (greatest_ratio_ - 1.0)));
  const double next = done == 0.0 ? first : std::min(growth * done, done + most);
  return next < std::abs(all) ? std::expm1(std::copysign(next, all)) / (greatest_ratio_ - 1.0) : 1.0;
}

void HXL3_value_continuation::go_to(double share) {
  for (const auto& [constraint, from, to] : values_) {
    if (share == 1.0)
      constraint->clear_value_holder();
    else
      *constraint->value_holder() = from + share * (to - from);
    constraint->query_application();  // whether it holds is evaluated again
  }
}
