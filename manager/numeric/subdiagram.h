#pragma once

#include <vector>

#include "nodes/g_node.h"
#include "numeric/subdiagram_geometry_entry.h"

enum class HXL3_subdiagram_outcome : std::int32_t {
  not_solved = 0,
  solved = 1,
  partly_over_defined = 2,  // solved but for a part
  graph_changed = 3,        // a constraint was replaced, before anything was solved
};

// A group of geometry that can't be placed one after the other, and is solved as one system of equations.
class HXL3_subdiagram {
 public:
  // Grows from the owner. A strict one stops at rigid sets, and isn't solved when it is over-defined.
  HXL3_subdiagram(HXL3_basic_g_node& owner, bool is_strict);
  virtual ~HXL3_subdiagram();

  HXL3_subdiagram_outcome solve(bool allow_partial);
  // Hands the solved nodes to the graph, and counts the freedoms that the constraints have taken.
  void mark_nodes(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown, int& freedoms);
  bool solve_dense();         // leaves the geometry at the solution
  void solve_over_defined();  // as far as it goes
  void prepare_entries(int rank);

  bool contains(const HXL3_basic_g_node& node) const;  // unlike the known geometry around it
  void move_nodes_to_list(HXL3_g_node_list& list);
  void set_node_statuses(HXL3_solve_state state);
  std::vector<HXL3_basic_g_node*> g_nodes() const;  // also sets, without their members, and variables
  void release_numerical_data();
};

// Built around one geometry, from the given constraints and the radii that are asked of it.
class HXL3_local_subdiagram : public HXL3_subdiagram {
 public:
  HXL3_local_subdiagram(HXL3_g_node& centre, const HXL3_ptr_array<HXL3_h_node>& constraints);

  // Only a trial: the geometry stays where it is. The measure tells how well the solution is determined.
  bool solve(double& measure);
  void measure_conditioning(double& measure);
  int freedom_count() const;
};
