#pragma once

#include <span>
#include <vector>

#include "nodes/node_lists.h"

class HXL3_d_node;
class HXL3_g_node;

// Some bodies with their members, and all constraints on them. Other geometry is known.
struct HXL3_model_part {
  std::vector<HXL3_g_node*> nodes;
  std::vector<HXL3_d_node*> constraints;
};

// The constraint graph with free bodies as vertices: rigid sets, and geometry that is in none. Vertices are
// numbers, and all nodes of a body have its number as their tag. Constraints are the edges, except redundant
// ones.
//
// A body is excluded if its constraints don't tell in which order it can be placed: a constraint may touch a
// curve at several places, or is driven by a variable without a value.
class HXL3_body_graph {
 public:
  static constexpr int none = -1;
  // A constraint in the list of one of its bodies.
  struct edge {
    HXL3_d_node* constraint;
    int other;         // none if the other end is known
    int third = none;  // of a symmetry between three bodies
  };

  explicit HXL3_body_graph(const HXL3_node_lists& lists);
  explicit HXL3_body_graph(const HXL3_model_part& part);

  int count() const { return static_cast<int>(bodies.size()); }
  std::span<const edge> edges_at(int body) const {
    return std::span(edges_).subspan(starts_[body], ends_[body] - starts_[body]);
  }

  bool is_excluded(int body) const { return are_excluded_[body]; }
  void exclude(int body) {
    if (body != none) are_excluded_[body] = true;
  }
  void remove_edges_at(const std::vector<char>& are_among);
  // Removes redundant constraints between these bodies, and between them and placed ones. False when there
  // are none.
  bool remove_redundant(const std::vector<int>& among, const std::vector<char>& is_placed);
  bool do_redundant_hold() const;  // all constraints that have been removed
  // Whether a symmetry plane can move against both bodies between which it lies. Reads the tags of the latest
  // graph.
  static bool has_free_plane(HXL3_d_node& d);

  std::vector<HXL3_g_node*> bodies;

 private:
  struct hyperedge {
    HXL3_d_node* constraint;
    int first, second, third;
  };

  int add(HXL3_g_node* body);
  void add_body_of(HXL3_basic_g_node& node);
  std::vector<hyperedge> find_edges(auto&& constraints);
  void remove_repeated(std::vector<hyperedge>& edges);
  static hyperedge with_symmetry_plane(const hyperedge& ends, int plane);
  void set_edges(const std::vector<hyperedge>& all);
  void erase_edges(int body, auto is_removed);

  std::vector<int> starts_, ends_;  // of the edges of each body
  std::vector<edge> edges_;
  std::vector<char> are_excluded_;
  std::vector<char> is_seen_;  // while redundant constraints are looked for
  std::vector<const HXL3_d_node*> redundant_;
};
