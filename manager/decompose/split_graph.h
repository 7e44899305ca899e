#pragma once

#include <array>
#include <deque>
#include <vector>

class HXL3_g_node;
class HXL3_h_node;
class HXL3_split_marker_g_node;

// The constraint graph as a splitter sees it: what may be cut apart, and what holds together.

// The geometry that identities join stands at one vertex.
struct HXL3_split_vertex {
  HXL3_g_node* g_node;        // the first of them; none for the ground
  int number = 0;             // in the order of the walk, from 0
  bool is_reference = false;  // belongs to the set that the splitter cuts along, and is never cut itself
};

// All that ties two vertices to each other: constraints, membership in one rigid set, or a piece that was cut
// off there. Then the constraints are those that stand for the piece.
struct HXL3_split_edge {
  HXL3_split_vertex* tail;
  HXL3_split_vertex* head;
  std::vector<HXL3_h_node*> halves{};  // of the constraints, those that hang on the tail
  HXL3_g_node* set = nullptr;          // the rigid set
  bool stands_for_piece = false;
  HXL3_split_marker_g_node* marker = nullptr;  // of that piece, once it is cut off

  bool joins(const HXL3_split_vertex& vertex) const { return tail == &vertex || head == &vertex; }
};

// A piece that hangs on the rest of the graph at a single vertex or at two. The pieces form a tree.
struct HXL3_split_component {
  enum class shape { bond, polygon, rigid };  // parallel edges, a ring, or what no two vertices cut apart

  shape kind;
  std::vector<HXL3_split_edge*> edges{};     // without the rest of the graph
  HXL3_split_component* parent = nullptr;    // on which it hangs; the root has none
  std::array<HXL3_split_vertex*, 2> ends{};  // where; the second is null if a single vertex separates it
  HXL3_split_edge* stand_in = nullptr;       // stands for the piece in its parent, if it hangs at two
};

struct HXL3_split_graph {
  std::deque<HXL3_split_vertex> vertices;
  std::deque<HXL3_split_edge> edges;
  std::deque<HXL3_split_component> components;  // each one before its parent
};
