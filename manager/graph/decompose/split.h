#pragma once

#include <vector>

#include "graph/decompose/split_graph.h"
#include "graph/resolve/pair_ties.h"
#include "graph/resolve/split_marker_g_node.h"
#include "nodes/node_lists.h"

// Cuts the graph into pieces that can be solved apart. A piece that hangs on the rest at one geometry, or at
// two, gets copies of these; a marker puts it back in its place when both sides are solved
// (split_pieces.cpp).
//
// The kinds of splitters differ in what they take for an edge, where they cut, and how the pieces may move.
class HXL3_split {
 public:
  explicit HXL3_split(HXL3_node_lists& lists) : lists_(lists) {}
  virtual ~HXL3_split() = default;
  HXL3_split(const HXL3_split&) = delete;
  HXL3_split& operator=(const HXL3_split&) = delete;

  // Splits the unresolved part of the graph. The markers that are kept lie among the resolved nodes.
  void split_all_components();

  // What belongs to the graph.
  virtual bool accepts_dimension(const HXL3_d_node& /*dimension*/) const { return true; }
  // Some splitters cut along a set of geometry that all pieces share, and that a single node can stand for.
  virtual bool accepts_g_node(HXL3_g_node&) const { return false; }
  HXL3_g_node* reference_node() const { return reference_; }
  // Whether that set stays where it is, so that pieces may hang on it besides, and all of them do.
  virtual bool has_common_ground() const { return false; }

  std::vector<HXL3_split_marker_g_node*> accepted_markers;

 protected:
  // --- In what the kinds differ (splitters.cpp) ---

  virtual HXL3_split_kind kind() const = 0;
  virtual void split_connected_component(HXL3_g_node& start, HXL3_met_nodes& met);

  using references = std::vector<HXL3_g_node*>;
  void split_along_sets(HXL3_g_node& start, HXL3_met_nodes& met);
  virtual references find_references(const references& /*nodes*/) const { return {}; }
  virtual bool take_reference(HXL3_g_node& reference, const references& /*nodes*/) {
    reference_ = &reference;
    return true;
  }

  virtual bool splittable_g_node(HXL3_g_node& g_node) const;  // where a single geometry separates a piece
  virtual bool compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const;
  // Whether a copy of this geometry stays parallel to it, as the piece doesn't turn.
  virtual bool keeps_direction(const HXL3_g_node&) const { return false; }
  bool only_translates() const {
    return kind() == HXL3_split_kind::without_angles || kind() == HXL3_split_kind::line_set;
  }
  // The dimensions that stand for what lies between two geometries.
  std::vector<HXL3_pair_tie> ties_between(HXL3_g_node& a, HXL3_g_node& b) const;

  // --- Cutting (split_pieces.cpp) ---

  // A piece that can't be cut off here, or isn't worth it.
  bool unsplittable_piece(const HXL3_split_component& piece) const;
  void cut_off(HXL3_split_component& piece);
  void copy_constraint(HXL3_d_node& d, HXL3_g_node& first, HXL3_g_node& second);
  void copy_end(const HXL3_split_vertex& end, const HXL3_split_component& piece,
                std::vector<HXL3_g_node*>& made);
  // Between the two ends of a piece that was cut off, on either side.
  virtual void tie_ends(HXL3_split_marker_g_node& marker, HXL3_split_component& piece);
  std::vector<HXL3_d_node*> repeat_constraints(const HXL3_split_component& piece);
  void find_between(const HXL3_split_end& a, const HXL3_split_end& b, std::int32_t type,
                    HXL3_split_marker_g_node& marker, HXL3_split_component& piece);
  void keep_markers();  // accepts those that lead on, and dissolves the others

  void merge_into_parent(HXL3_split_component& piece);

  HXL3_node_lists& lists_;
  HXL3_g_node* reference_ = nullptr;  // of the set that the splitter cuts along
  HXL3_split_graph graph_{*this};
  HXL3_g_node_list copies_{lists_.unknown_g_nodes.owner()};  // enter the graph when all of it is split
  std::vector<HXL3_split_marker_g_node*> new_markers_;
};
