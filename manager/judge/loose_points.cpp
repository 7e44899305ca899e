/*
 * Peels points off a group of linked nodes, one at a time, as long as the constraints still on a
 * point are few, plain and independent enough for it to follow its neighbours. Each point that
 * goes takes its constraints with it, which may let a neighbour go next. One entry removes such
 * points and their constraints from the group. The other needs every node to go, then walks that
 * order backwards and gives each point a random velocity, corrected by its constraints. While a
 * search object lives, the tags of the nodes are their indices.
 */
#include "judge/loose_points.h"

#include <algorithm>
#include <ranges>

#include "foundation/random.h"
#include "linked/stated_constraints.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "place/single_body.h"
#include "place/single_point.h"

namespace {

class loose_points {
 public:
  // A point is left out when less than so much is asked of it.
  loose_points(const HXL3_linked_nodes& linked, int too_much)
      : linked_(linked),
        too_much_(too_much),
        constraints_on_(linked.nodes.size()),
        is_gone_(linked.nodes.size()) {
    for (std::size_t i = 0; i < linked.nodes.size(); ++i) linked.nodes[i]->tag = static_cast<int>(i);
    for (HXL3_v_node* v : linked.constraints)
      for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v))
        if (is_among(*node)) constraints_on_[node->tag].push_back(v);
  }

  ~loose_points() {
    for (HXL3_basic_g_node* node : linked_.nodes) node->tag = -1;
  }

  // Answers them in the order in which they go.
  std::vector<int> find() {
    // A node can wait several times: it is tried again whenever a neighbour has gone, since it
    // then has one constraint less.
    std::vector<int> found, waiting;
    for (std::size_t i = 0; i < linked_.nodes.size(); ++i) waiting.push_back(static_cast<int>(i));
    while (!waiting.empty()) {
      const int i = waiting.back();
      waiting.pop_back();
      if (is_gone_[i] || !can_follow(i)) continue;
      is_gone_[i] = true;
      found.push_back(i);
      for (HXL3_v_node* v : constraints_on_[i])
        for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v))
          if (is_among(*node) && node->tag != i) {
            // Only the neighbour forgets the constraint. The point that goes keeps its own list,
            // which by then holds none shared with points gone before, and find_moving relies on
            // that.
            std::erase(constraints_on_[node->tag], v);
            waiting.push_back(node->tag);
          }
    }
    return found;
  }
  bool is_gone(const HXL3_basic_g_node* node) const { return is_among(*node) && is_gone_[node->tag]; }

  // The last one goes first, each by chance as far as those before it leave it a choice.
  std::optional<std::vector<HXL3_basic_g_node*>> find_moving(const std::vector<int>& order) const {
    constexpr double nothing = 1e-9;
    HXL3_random random;
    // Indexed by node, not by place in the order, so the order must contain every node.
    std::vector<HXL3_vec_3d> ways(order.size());
    std::vector<HXL3_basic_g_node*> moving;
    for (const int i : order | std::views::reverse) {
      HXL3_vec_3d& way = ways[i];
      for (double* part : {&way.x, &way.y, &way.z}) *part = 2.0 * random.uniform() - 1.0;
      std::vector<HXL3_vec_3d> held;
      double longest = 1.0;
      for (HXL3_v_node* v : constraints_on_[i]) {
        HXL3_vec_3d with;
        for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v))
          if (is_among(*node) && node->tag != i) with = ways[node->tag];
        longest = std::max(longest, length(with));
        HXL3_d_node* const constraint[] = {v->as_d_node()};
        auto alone = HXL3_single_point::read(*linked_.nodes[i]->as_g_node(), constraint);
        if (!alone) return {};
        for (const auto& [residual, slope] : alone->evaluate()) {
          HXL3_vec_3d across = slope;
          for (const HXL3_vec_3d& known : held) across = across - dot(across, known) * known;
          across = 1.0 / length(across) * across;
          // Changes the way only along across, until its part along the slope equals that of the
          // neighbour. With slope (1, 0, 0), neighbour (2, 0, 0) and way (0.5, 0.3, 0.1), the way
          // becomes (2, 0.3, 0.1). As across is at right angles to the earlier slopes, their
          // equations still hold.
          way = way + dot(slope, with - way) / dot(slope, across) * across;
          held.push_back(across);
        }
      }
      if (length(way) > nothing * longest) moving.push_back(linked_.nodes[i]);
    }
    return moving;
  }

 private:
  // A node outside the group may carry a tag that is a valid index here, so the node at that index
  // must be this very one.
  bool is_among(const HXL3_basic_g_node& node) const {
    return node.tag >= 0 && node.tag < std::ssize(linked_.nodes) && linked_.nodes[node.tag] == &node;
  }

  bool can_follow(int i) const {
    HXL3_g_node* g = linked_.nodes[i]->as_g_node();
    if (!g || g->type != HXL3_g_node_type::point) return false;
    int asked = 0;
    std::vector<HXL3_d_node*> constraints;
    for (HXL3_v_node* v : constraints_on_[i]) {
      HXL3_d_node* d = v->as_d_node();
      if (!d || d->variable_link || !is_plain(*d)) return false;
      constraints.push_back(d);
      // With a limit of 3, two constraints that ask for one freedom each pass, and a third one
      // ends it.
      if ((asked += d->dof()) >= too_much_) return false;
    }
    // Two constraints that ask for one freedom each may take only one together, and then the point
    // cannot follow both. find_moving also needs them independent, as it divides by what is left
    // of each slope.
    return constraints.size() < 2 ||
           HXL3_single_body(*g, constraints, HXL3_size_of(HXL3_current_graph().bounding_box))
                   .freedoms_taken() == asked;
  }
  static bool is_plain(const HXL3_d_node& d) {
    const auto is_evaluated = [](const HXL3_g_node* end) {
      return end->has_type(HXL3_kinds_seen::evaluated);
    };
    return (d.is_dimension(HXL3_DISTANCE) || d.is_coincident_or_concentric()) &&
           !is_evaluated(d.given_g_node_1()) && !is_evaluated(d.given_g_node_2()) &&
           !HXL3_brings_centres_together(d);
  }

  const HXL3_linked_nodes& linked_;
  const int too_much_;
  std::vector<std::vector<HXL3_v_node*>> constraints_on_;
  std::vector<char> is_gone_;
};

}  // namespace

void HXL3_leave_out_loose_points(HXL3_linked_nodes& linked) {
  // The search refers to the nodes it was given and finds them by index, so it gets a copy that
  // stays whole while the original shrinks.
  const HXL3_linked_nodes all = linked;
  loose_points points(all, 3);
  points.find();
  const auto is_gone = [&points](const HXL3_basic_g_node* node) { return points.is_gone(node); };
  std::erase_if(linked.constraints,
                [&](HXL3_v_node* v) { return std::ranges::any_of(HXL3_nodes_at(*v), is_gone); });
  std::erase_if(linked.nodes, is_gone);
}

std::optional<std::vector<HXL3_basic_g_node*>> HXL3_find_moving_points(const HXL3_linked_nodes& linked) {
  const auto is_point = [](HXL3_basic_g_node* node) {
    return node->as_g_node() && node->as_g_node()->type == HXL3_g_node_type::point;
  };
  if (!std::ranges::all_of(linked.nodes, is_point)) return {};
  // A point has three freedoms. Here it may spend all of them, and then just follows its
  // neighbours, whereas a point that is left out must have one to spare.
  loose_points points(linked, 4);
  const std::vector<int> order = points.find();
  if (order.size() < linked.nodes.size()) return {};
  return points.find_moving(order);
}
