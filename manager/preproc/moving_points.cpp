/*
 * Decides which points can move by giving them random velocities that respect their constraints to
 * first order. put_in_order() peels off points whose remaining constraints are independent, and
 * can_follow() stores these as equations on the way. find() then goes through that order
 * backwards, so that a point's velocity is computed after those it depends on. The tags of the
 * nodes serve as indices into the points throughout, so nothing else may change them meanwhile.
 */
#include "preproc/moving_points.h"

#include <algorithm>
#include <ranges>

#include "closed_forms/point_resolver.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "linked/stated_constraints.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"

namespace {

class moving_points {
 public:
  explicit moving_points(const HXL3_linked_nodes& linked) : points_(linked.nodes.size()) {
    // All nodes at the constraints are cleared before the linked ones get their index. What still
    // has no index afterwards counts as known geometry.
    for (HXL3_v_node* v : linked.constraints)
      for (HXL3_basic_g_node* node : HXL3_nodes_at(*v)) node->tag = none;
    for (std::size_t i = 0; i < points_.size(); ++i) {
      points_[i].node = linked.nodes[i];
      linked.nodes[i]->tag = static_cast<int>(i);
    }
    for (HXL3_v_node* v : linked.constraints)
      for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v))
        if (node->tag != none) points_[node->tag].held_by.push_back(v);
  }

  // By repeatedly removing a point that has few constraints left. False where some remain.
  bool put_in_order() {
    std::vector<point*> waiting;
    for (point& each : points_) waiting.push_back(&each);
    while (!waiting.empty()) {
      point& next = *waiting.back();
      waiting.pop_back();
      if (next.is_in_order || !can_follow(next)) continue;
      next.is_in_order = true;
      order_.push_back(&next);
      // The constraint is removed at the other end only. So it is left to the point that was taken
      // out first, which has to follow the other one.
      for (HXL3_v_node* v : next.held_by)
        if (point* other = other_end(*v, next)) {
          std::erase(other->held_by, v);
          waiting.push_back(other);
        }
    }
    return order_.size() == points_.size();
  }

  // The last point moves first. Each moves at random, as far as its constraints leave it free. Returns
  // nothing if a point rests although it follows a moving one: it may only be at its dead centre.
  std::optional<std::vector<HXL3_basic_g_node*>> find() {
    HXL3_random random;
    std::vector<HXL3_basic_g_node*> moving;
    for (point* each : order_ | std::views::reverse) {
      HXL3_vec_3d& way = each->way;
      for (double* part : {&way.x, &way.y, &way.z}) *part = 2.0 * random.uniform() - 1.0;
      double longest = 1.0;
      for (const equation& by : each->equations) {
        const HXL3_vec_3d other = by.to ? by.to->way : HXL3_vec_3d();
        longest = std::max(longest, length(other));
        // Moves the velocity along across until it agrees with the other end along the gradient.
        // As across is perpendicular to the earlier gradients, the equations already met stay met.
        // The divisor can't vanish, because can_follow() refuses short ones.
        way = way + dot(by.gradient, other - way) / dot(by.gradient, by.across) * by.across;
      }
      // Rounding errors (1e-16), when two of the constraints are nearly dependent: each amplifies them 1000
      // times.
      constexpr double rounding = 1e-9;
      if (length(way) > rounding * longest)
        moving.push_back(each->node);
      else if (follows_moving(*each))
        return {};
    }
    return moving;
  }

 private:
  static constexpr int none = -1;

  struct point;
  struct equation {
    HXL3_vec_3d gradient, across;  // its part that is perpendicular to those before it
    const point* to;               // null: known geometry
  };
  struct point {
    HXL3_basic_g_node* node;
    std::vector<HXL3_v_node*> held_by;
    std::vector<equation> equations;
    bool is_in_order = false;
    HXL3_vec_3d way;
  };

  static bool follows_moving(const point& resting) {
    return std::ranges::any_of(
        resting.equations, [](const equation& by) { return by.to && length(by.to->way) > HXL3_negligible; });
  }

  point* other_end(HXL3_v_node& v, const point& from) {
    for (const HXL3_basic_g_node* node : HXL3_nodes_at(v))
      if (node != from.node && node->tag != none) return &points_[node->tag];
    return nullptr;
  }

  // Whether all its constraints are independent.
  bool can_follow(point& next) {
    // A point may be tried several times as its neighbours go, so equations from a failed attempt
    // have to be dropped.
    next.equations.clear();
    for (HXL3_v_node* v : next.held_by) {
      HXL3_d_node* const d[] = {v->as_d_node()};
      if (!d[0] || d[0]->variable_link || HXL3_brings_centres_together(*d[0])) return false;
      auto alone = HXL3_point_resolver::read(*next.node->as_g_node(), d);
      if (!alone) return false;
      for (const auto& [residual, gradient] : alone->evaluate()) {
        // Gradients (1, 0, 0) and (0.6, 0.8, 0) leave (0, 0.8, 0) for the second, stored as (0, 1,
        // 0). After three independent ones nothing is left of a fourth, so it is refused.
        HXL3_vec_3d across = gradient;
        for (const equation& known : next.equations)
          across = across - dot(across, known.across) * known.across;
        const double size = length(across);
        if (size < HXL3_nearly_parallel) return false;
        next.equations.push_back({gradient, 1.0 / size * across, other_end(*v, next)});
      }
    }
    return true;
  }

  std::vector<point> points_;
  std::vector<point*> order_;
};

}  // namespace

std::optional<std::vector<HXL3_basic_g_node*>> HXL3_find_moving_points(const HXL3_linked_nodes& linked) {
  const auto is_point = [](HXL3_basic_g_node* node) {
    return node->as_g_node() && node->as_g_node()->type == HXL3_g_node_type::point;
  };
  // This has to precede the rest, since can_follow() dereferences each node as a g_node. Without
  // any nodes the result is an empty list rather than nothing.
  if (!std::ranges::all_of(linked.nodes, is_point)) return {};
  moving_points points(linked);
  if (!points.put_in_order()) return {};
  return points.find();
}
