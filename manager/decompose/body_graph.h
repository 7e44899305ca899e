#pragma once

#include <span>
#include <vector>

#include "nodes/node_lists.h"

class HXL3_d_node;
class HXL3_g_node;

// Some bodies with their members, and all constraints on them. Other geometry stays where it is.
struct HXL3_model_part {
  std::vector<HXL3_g_node*> nodes;
  std::vector<HXL3_d_node*> constraints;
};

// The constraint graph with bodies as vertices, by numbers, which their nodes have as tags: free rigid sets,
// and free geometry that is in none. Some are left out: contacts that may lie at several places, and what
// numbers drive that aren't told yet. What a constraint says again joins nobody.
class HXL3_body_graph {
 public:
  static constexpr int none = -1;
  struct joint {
    HXL3_d_node* constraint;
    int other;         // none when it is known
    int third = none;  // where a plane mirrors two others, and all three can move apart
  };

  explicit HXL3_body_graph(const HXL3_node_lists& lists);
  explicit HXL3_body_graph(const HXL3_model_part& part);

  int count() const { return static_cast<int>(bodies.size()); }
  std::span<const joint> joints_of(int body) const {
    return std::span(joints_).subspan(starts_[body], ends_[body] - starts_[body]);
  }

  bool is_left_out(int body) const { return are_left_out_[body]; }
  void leave_out(int body) {
    if (body != none) are_left_out_[body] = true;
  }
  // As if the constraints on these bodies weren't asked.
  void leave_out_joints_of(const std::vector<char>& are_left_out);
  // What others say of these bodies, and of them and what has its place, joins nobody from now on. False when
  // there is nothing of the kind.
  bool leave_out_implied(const std::vector<int>& among, const std::vector<char>& is_placed);
  bool do_implied_hold() const;
  // Whether a plane mirrors what moves apart from it and from each other. All have their numbers still.
  static bool has_free_mirror(HXL3_d_node& d);

  std::vector<HXL3_g_node*> bodies;

 private:
  struct edge {
    HXL3_d_node* constraint;
    int first, second, third;
  };

  int enter(HXL3_g_node* body);
  void enter_node(HXL3_basic_g_node& node);
  std::vector<edge> find_edges(auto&& constraints);
  void leave_out_repeated(std::vector<edge>& edges);
  static edge with_mirror(const edge& ends, int mirror);
  void enter_joints(const std::vector<edge>& edges);
  void erase_joints(int body, auto is_left_out);

  std::vector<int> starts_, ends_;  // of the joints of each body
  std::vector<joint> joints_;
  std::vector<char> are_left_out_;
  std::vector<char> is_before_;  // in what is being looked through
  std::vector<const HXL3_d_node*> implied_;
};
