#pragma once

#include <vector>

#include "graph/resolve/placing_transform.h"
#include "nodes/geometry_node_kinds.h"

class HXL3_renormalise_d_node;

// By what kind of split a piece of the graph was cut off, and so how it may be moved back.
enum class HXL3_split_kind : std::int32_t {
  with_angles,
  without_angles,  // only translated
  line_set,        // the same
  direction_set,   // keeps the direction of the reference node
  axial_set,       // keeps its axis
};

// What every marker knows of its piece.
struct HXL3_split_piece {
  HXL3_split_kind kind = HXL3_split_kind::with_angles;
  HXL3_g_node* reference_node = nullptr;
  std::vector<HXL3_g_node*> split_copies{};  // must end up on their parents
};

// A geometry where a piece hangs on the rest of the graph.
struct HXL3_split_end {
  HXL3_g_node* node = nullptr;
  bool is_split = true;  // and the node is the copy that went with the piece

  HXL3_g_node& outside() const { return is_split ? *node->split_parent() : *node; }
};

// Stands for a piece that was cut off and solved apart. Split copies of the nodes where it hung went with it;
// the marker is placed by moving the piece to where these copies meet their parents.
class HXL3_split_marker_g_node final : public HXL3_marker_g_node {
 public:
  HXL3_split_marker_g_node(std::vector<HXL3_split_end> where_it_hung, HXL3_split_piece cut_off,
                           HXL3_g_node_list& list);

  int component_number() const override;
  bool split_done() const override;
  bool compute_position(bool propagate) override;
  void mark_not_changed() override;
  void close_resolution() override;

  // What holds two geometries to each other on one side of the split does so on the other side, too. Answers
  // the tie between the copies; the other member of its ring is between their parents.
  HXL3_renormalise_d_node& tie(const HXL3_split_end& a, const HXL3_split_end& b, std::int32_t tie_type,
                               HXL3_node_list& dimensions);
  bool leads_on();  // some end can be taken out of the graph now
  void dissolve();  // merges the copies into their parents, and ends the marker
  void move_ends_to_list(HXL3_g_node_list& list);  // with their parents, and what is identical

  std::vector<HXL3_split_end> ends;  // up to three; one that wasn't split stays with the reference node
  std::vector<HXL3_renormalise_d_node*> ties;  // on the side of the piece
  HXL3_split_piece piece;

 private:
  bool move_piece(const std::vector<HXL3_split_end>& held);
  bool is_allowed(const HXL3_transform_3d& motion) const;
  bool only_translates() const {
    return piece.kind == HXL3_split_kind::without_angles || piece.kind == HXL3_split_kind::line_set;
  }
};
