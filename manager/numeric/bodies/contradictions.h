#pragma once

#include <vector>

#include "nodes/node_lists.h"
#include "nodes/solve_state.h"
#include "numeric/bodies/linked_nodes.h"

// Bodies without a place, with the constraints that lead there and all that these hang on.
struct HXL3_lost_bodies {
  std::vector<HXL3_basic_g_node*> bodies;
  HXL3_linked_nodes around;
};

// What can't hold together. Of each contradiction one geometry stays where it was. All others are placed as
// if it were fixed, without the constraints that would have to move it: so what can hold does hold. Where
// planes can't be as far apart as all heights between them say, but others need the body elsewhere, one
// height is left out, and nothing stays.
class HXL3_contradictions {
 public:
  // Looks for more where something doesn't hold that was placed. False when there are none.
  bool find_more(const HXL3_node_lists& lists);
  // The same where some found no place beside others that have theirs.
  bool find_beside_placed(const HXL3_lost_bodies& lost);
  void forget(HXL3_node_lists& lists);
  bool is_empty() const { return out_.empty(); }

  // While the others are placed.
  void take_out(HXL3_node_lists& lists);
  void put_back(HXL3_node_lists& lists);

  // Why a constraint or a geometry couldn't be solved; `solved` for all that has no part in it.
  HXL3_solve_state reason_of(const HXL3_v_node& v) const;
  HXL3_solve_state reason_of(const HXL3_basic_g_node& node) const;

 private:
  struct blamed {
    const HXL3_node* node;
    HXL3_solve_state reason;
  };
  bool is_left(const HXL3_basic_g_node& node) const;
  bool touches_left(HXL3_v_node& v) const;
  bool is_out(const HXL3_v_node& v) const;
  void open_ring(const std::vector<HXL3_d_node*>& ring);
  bool take_up(std::vector<HXL3_v_node*> contradicting, const HXL3_linked_nodes& linked);
  void leave(HXL3_basic_g_node& node, const HXL3_linked_nodes& linked,
             const std::vector<HXL3_v_node*>& contradicting);

  std::vector<blamed> blamed_;
  std::vector<HXL3_basic_g_node*> left_;
  std::vector<HXL3_v_node*> out_;
  std::vector<HXL3_g_node*> fixed_;
  HXL3_typed_list<HXL3_d_node> constraints_out_;
  HXL3_typed_list<HXL3_r_node> radii_out_;
};
