#pragma once

#include <array>
#include <deque>
#include <optional>
#include <vector>

#include "foundation/mark.h"

class HXL3_g_node;
class HXL3_h_node;
class HXL3_split;
class HXL3_split_marker_g_node;

// The geometry that identities join stands at one vertex.
struct HXL3_split_vertex {
  HXL3_g_node* g_node;        // the first of them; none for the ground
  int number = 0;             // from 0
  bool is_reference = false;  // belongs to the set that the splitter cuts along, and is never cut itself
  bool is_known = false;      // one of them
  bool is_in_set = false;     // one of them is a member of a rigid set
  std::vector<HXL3_h_node*> to_ground{};  // what holds one of them to a common ground
};

// All that ties two vertices to each other: constraints, membership in one rigid set, or a piece that was cut
// off there. Then the constraints are those that stand for the piece.
struct HXL3_split_edge {
  HXL3_split_vertex* tail;
  HXL3_split_vertex* head;
  std::vector<HXL3_h_node*> halves{};          // of the constraints, those that hang on the tail
  HXL3_g_node* set = nullptr;                  // the rigid set
  HXL3_split_marker_g_node* marker = nullptr;  // of the piece, once it is cut off

  bool joins(const HXL3_split_vertex& vertex) const { return tail == &vertex || head == &vertex; }
};

// A piece that hangs on the rest of the graph at a single vertex or at two. The pieces form a tree.
struct HXL3_split_component {
  std::vector<HXL3_split_edge*> edges{};     // without the rest of the graph
  bool is_bond = false;                      // what joins the same two vertices
  HXL3_split_component* parent = nullptr;    // on which it hangs; the root has none
  std::array<HXL3_split_vertex*, 2> ends{};  // where; the second is null if a single vertex separates it
  HXL3_split_edge* stand_in = nullptr;       // stands for the piece in its parent, if it hangs at two
  HXL3_split_edge* joining = nullptr;        // ties the two ends to each other directly
};

// Geometry that a walk over several parts of the graph has met. It is marked as long as this lives.
class HXL3_met_nodes {
 public:
  HXL3_met_nodes() = default;
  ~HXL3_met_nodes();
  void add(HXL3_g_node& node);
  bool has(const HXL3_g_node& node) const;

 private:
  const HXL3_mark mark_;
  std::vector<HXL3_g_node*> nodes_;
};

// The constraint graph as a splitter sees it: what may be cut apart, and what holds together.
class HXL3_split_graph {
 public:
  explicit HXL3_split_graph(const HXL3_split& rules) : rules_(rules) {}
  ~HXL3_split_graph() { clear(); }
  HXL3_split_graph(const HXL3_split_graph&) = delete;
  HXL3_split_graph& operator=(const HXL3_split_graph&) = delete;

  // Enters all that constraints and rigid sets join to the start.
  void enter_all(HXL3_g_node& start, HXL3_met_nodes& met);
  const std::vector<HXL3_g_node*>& nodes() const { return nodes_; }
  void find_components();
  void clear();

  std::deque<HXL3_split_component> components;  // each one before its parent

 private:
  // What ties two vertices to each other.
  struct tie {
    HXL3_split_vertex *tail, *head;
    HXL3_h_node* half = nullptr;
    HXL3_g_node* set = nullptr;
  };

  HXL3_split_vertex& vertex_of(HXL3_g_node& node);
  void follow(HXL3_g_node& node);
  void hold_together(auto held, HXL3_g_node& holder);
  void add_tie(tie made);
  void make_edges();

  const HXL3_split& rules_;
  std::deque<HXL3_split_vertex> vertices_;
  HXL3_split_vertex hub_{nullptr};  // the reference set
  std::deque<HXL3_split_edge> edges_;
  std::vector<tie> ties_;
  std::vector<HXL3_g_node*> nodes_, hub_nodes_;
  HXL3_met_nodes* met_ = nullptr;
  std::optional<HXL3_met_nodes> holders_;  // of several geometries, whose members have been entered
  bool has_ground_ = false;
};
