/*
 * Takes out points that can follow their neighbours, one after the other, together with their
 * constraints. Every point taken out frees its neighbours of some constraints, so these are tried
 * again until nothing more can go. Meanwhile the tag of each node holds its index in the list, so
 * nothing else may use the tags until they are reset at the end.
 */
#include "numeric/bodies/loose_points.h"

#include <algorithm>
#include <utility>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "numeric/bodies/single_body.h"

namespace {

class loose_points {
 public:
  explicit loose_points(HXL3_linked_nodes& linked)
      : linked_(linked), constraints_on_(linked.nodes.size()), is_gone_(linked.nodes.size()) {
    for (std::size_t i = 0; i < linked.nodes.size(); ++i) linked.nodes[i]->tag = static_cast<int>(i);
    for (HXL3_v_node* v : linked.constraints)
      for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v))
        if (is_among(*node)) constraints_on_[node->tag].push_back(v);
  }

  void leave_out() {
    std::vector<int> waiting;
    for (std::size_t i = 0; i < linked_.nodes.size(); ++i) waiting.push_back(static_cast<int>(i));
    while (!waiting.empty()) {
      const int i = waiting.back();
      waiting.pop_back();
      // A node may be waiting more than once. This ends, since only a node that goes adds others,
      // and it goes only once.
      if (is_gone_[i] || !can_follow(i)) continue;
      is_gone_[i] = true;
      for (HXL3_v_node* v : constraints_on_[i])
        for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v))
          if (is_among(*node) && node->tag != i) {
            // The node's own list is left alone, as the loop is still walking through it.
            std::erase(constraints_on_[node->tag], v);
            // A point that was held too firmly before may be able to follow now.
            waiting.push_back(node->tag);
          }
    }
    const auto is_gone = [this](const HXL3_basic_g_node* node) {
      return is_among(*node) && is_gone_[node->tag];
    };
    // Constraints go first, while each node still sits at the index in its tag.
    std::erase_if(linked_.constraints,
                  [&](HXL3_v_node* v) { return std::ranges::any_of(HXL3_nodes_at(*v), is_gone); });
    // Those taken out need their tags reset as well.
    const std::vector<HXL3_basic_g_node*> all = linked_.nodes;
    std::erase_if(linked_.nodes, is_gone);
    for (HXL3_basic_g_node* node : all) node->tag = -1;
  }

 private:
  bool is_among(const HXL3_basic_g_node& node) const {
    // A tag may stem from elsewhere, so the node at that index has to be this very one.
    return node.tag >= 0 && node.tag < std::ssize(linked_.nodes) && linked_.nodes[node.tag] == &node;
  }

  bool can_follow(int i) const {
    // The freedoms of a point. At least one has to be left, so constraints that ask for 3 or more
    // keep it in.
    constexpr int all = 3;
    HXL3_g_node* g = linked_.nodes[i]->as_g_node();
    if (!g || g->type != HXL3_g_node_type::point) return false;
    int asked = 0;
    std::vector<HXL3_d_node*> constraints;
    for (HXL3_v_node* v : constraints_on_[i]) {
      HXL3_d_node* d = v->as_d_node();
      if (!d || d->variable_link || !is_plain(*d)) return false;
      constraints.push_back(d);
      if ((asked += d->dof()) >= all) return false;
    }
    // Several constraints must also be independent. Distances to two parallel planes ask for 2 but
    // take only 1, so they can contradict each other when the planes move, and the point has to
    // stay.
    return constraints.size() < 2 ||
           HXL3_single_body(*g, constraints, HXL3_current_graph().bounding_box.largest_extent())
                   .freedoms_taken() == asked;
  }
  static bool is_plain(const HXL3_d_node& d) {
    const auto is_evaluated = [](const HXL3_g_node* end) {
      return end->has_type(HXL3_kinds_seen::evaluated);
    };
    return (d.is_dimension(HXL3_DISTANCE) || d.is_coincident_or_concentric()) &&
           !is_evaluated(d.given_g_node_1()) && !is_evaluated(d.given_g_node_2());
  }

  HXL3_linked_nodes& linked_;
  std::vector<std::vector<HXL3_v_node*>> constraints_on_;
  std::vector<char> is_gone_;
};

}  // namespace

void HXL3_leave_out_loose_points(HXL3_linked_nodes& linked) { loose_points(linked).leave_out(); }
