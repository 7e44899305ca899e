#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "nodes/node_lists.h"
#include "nodes/solve_state.h"
#include "numeric/bodies/linked_bodies.h"

// The order of placing that begins at known geometry and goes outwards: next comes a body that those before
// it hold to one place. Assemblies are mostly drawn near to where they belong, and then nothing else has to
// be found out about their graph.
//
// Where some body isn't held so, or would have to go further than to the nearest place, all that hangs
// together with it is left to the graph. That can choose between places, and tells what contradicts itself.
class HXL3_outward_order {
 public:
  // Takes up all parts of the model that it can place. Where the others are has no meaning then.
  void place(const HXL3_node_lists& lists);
  // Places those again that are no longer held where they are, and answers them with all constraints on them.
  // None when one can't be placed.
  std::optional<HXL3_linked_bodies> follow(const HXL3_changes& changes);
  bool covers(const HXL3_changes& changes);  // nothing else is concerned
  void forget();

  bool is_known() const { return !steps_.empty(); }
  bool is_complete() const { return is_complete_; }                      // nothing free was left out
  void settle(HXL3_solve_state of_geometry);                             // its constraints are solved
  std::span<HXL3_d_node* const> held_by(const HXL3_g_node& body) const;  // nothing when it isn't among them

  // While others are resolved in the graph, what has been placed stays out of it.
  void take_out();
  void put_back(HXL3_node_lists& lists);
  const HXL3_g_node_list& taken_out() const { return nodes_out_; }

 private:
  struct step {
    HXL3_g_node* body;
    std::uint32_t first, last;  // of the constraints that hold it
  };
  std::span<HXL3_d_node* const> held_by(const step& placed) const {
    return std::span(constraints_).subspan(placed.first, placed.last - placed.first);
  }

  static constexpr int none = -1;
  int step_of(const HXL3_g_node& body) const;

  std::vector<step> steps_;
  std::vector<HXL3_d_node*> constraints_;
  std::vector<HXL3_basic_g_node*> nodes_;  // the bodies and their members
  bool is_complete_ = false;
  double size_ = 0.0;  // of the model

  HXL3_g_node_list nodes_out_;
  HXL3_typed_list<HXL3_d_node> constraints_out_;
  HXL3_typed_list<HXL3_r_node> radii_out_;
};
