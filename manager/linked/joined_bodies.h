#pragma once

#include <algorithm>
#include <span>
#include <unordered_set>
#include <vector>

#include "nodes/node_lists.h"

class HXL3_d_node;
class HXL3_g_node;

// Some bodies with their members, and all constraints on them. Other geometry stays where it is.
struct HXL3_model_part {
  std::vector<HXL3_g_node*> nodes;
  std::vector<HXL3_d_node*> constraints;
};

// The free bodies of a graph and what joins them, by numbers, which their nodes have as tags. Some are left
// to the graph, since contacts that may lie at several places need it. Others wait until the numbers are
// found that drive their constraints, or are left out for these, too.
class HXL3_joined_bodies {
 public:
  static constexpr int none = -1;
  struct joint {
    HXL3_d_node* constraint;
    int other;         // none when it is known
    int third = none;  // where a plane mirrors two others, and all three can move apart
  };

  HXL3_joined_bodies(const HXL3_node_lists& lists, bool can_wait_for_numbers);
  explicit HXL3_joined_bodies(const HXL3_model_part& part);

  int count() const { return static_cast<int>(bodies.size()); }
  std::span<const joint> joints_of(int body) const {
    return std::span(joints_).subspan(starts_[body], starts_[body + 1] - starts_[body]);
  }

  bool is_left_out(int body) const { return are_left_out_[body]; }
  bool needs_graph(int body) const { return are_left_out_[body] && !are_waiting_[body]; }
  void leave_out(int body, bool waits_for_numbers = false) {
    if (body == none) return;
    are_waiting_[body] = waits_for_numbers && !needs_graph(body);
    are_left_out_[body] = true;
  }
  // Whether a plane mirrors what moves apart from it and from each other. All have their numbers still.
  static bool has_free_mirror(HXL3_d_node& d);
  static int freedoms_taken(const HXL3_d_node& d);  // directions that others may take as well included

  // With all that hangs together with them.
  void leave_out_parts_of(const std::unordered_set<HXL3_g_node*>& some);

  std::vector<HXL3_g_node*> bodies;

 private:
  struct edge {
    HXL3_d_node* constraint;
    int first, second, third;
  };

  int enter(HXL3_g_node* body);
  void enter_node(HXL3_basic_g_node& node);
  std::vector<edge> find_edges(auto&& constraints, bool can_wait_for_numbers);
  static edge with_mirror(const edge& ends, int mirror);
  void enter_joints(const std::vector<edge>& edges);

  std::vector<int> starts_;
  std::vector<joint> joints_;
  std::vector<char> are_left_out_;
  std::vector<char> are_waiting_;  // of these
};
