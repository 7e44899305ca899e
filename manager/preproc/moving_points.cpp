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

  // False when some can't follow the others.
  bool put_in_order() {
    std::vector<point*> waiting;
    for (point& each : points_) waiting.push_back(&each);
    while (!waiting.empty()) {
      point& next = *waiting.back();
      waiting.pop_back();
      if (next.is_in_order || !can_follow(next)) continue;
      next.is_in_order = true;
      order_.push_back(&next);
      for (HXL3_v_node* v : next.held_by)
        if (point* other = other_end(*v, next)) {
          std::erase(other->held_by, v);
          waiting.push_back(other);
        }
    }
    return order_.size() == points_.size();
  }

  // The last one goes first, each by chance as far as those before it leave it a choice.
  std::vector<HXL3_basic_g_node*> find() {
    HXL3_random random;
    std::vector<HXL3_basic_g_node*> moving;
    for (point* each : order_ | std::views::reverse) {
      HXL3_vec_3d& way = each->way;
      for (double* part : {&way.x, &way.y, &way.z}) *part = 2.0 * random.uniform() - 1.0;
      double longest = 1.0;
      for (const tie& held : each->ties) {
        const HXL3_vec_3d with = held.to ? held.to->way : HXL3_vec_3d();
        longest = std::max(longest, length(with));
        way = way + dot(held.slope, with - way) / dot(held.slope, held.across) * held.across;
      }
      constexpr double nothing = 1e-9;
      if (length(way) > nothing * longest) moving.push_back(each->node);
    }
    return moving;
  }

 private:
  static constexpr int none = -1;

  struct point;
  struct tie {
    HXL3_vec_3d slope, across;  // the ties before it
    const point* to;            // null: what can't move
  };
  struct point {
    HXL3_basic_g_node* node;
    std::vector<HXL3_v_node*> held_by;
    std::vector<tie> ties;
    bool is_in_order = false;
    HXL3_vec_3d way;
  };

  point* other_end(HXL3_v_node& v, const point& from) {
    for (const HXL3_basic_g_node* node : HXL3_nodes_at(v))
      if (node != from.node && node->tag != none) return &points_[node->tag];
    return nullptr;
  }

  // In up to three directions that cross each other clearly.
  bool can_follow(point& next) {
    next.ties.clear();
    for (HXL3_v_node* v : next.held_by) {
      HXL3_d_node* const d[] = {v->as_d_node()};
      if (!d[0] || d[0]->variable_link || HXL3_brings_centres_together(*d[0])) return false;
      auto alone = HXL3_point_resolver::read(*next.node->as_g_node(), d);
      if (!alone) return false;
      for (const auto& [residual, slope] : alone->evaluate()) {
        HXL3_vec_3d across = slope;
        for (const tie& known : next.ties) across = across - dot(across, known.across) * known.across;
        const double left = length(across);
        if (left < HXL3_hardly_crossing) return false;
        next.ties.push_back({slope, 1.0 / left * across, other_end(*v, next)});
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
  if (!std::ranges::all_of(linked.nodes, is_point)) return {};
  moving_points points(linked);
  if (!points.put_in_order()) return {};
  return points.find();
}
