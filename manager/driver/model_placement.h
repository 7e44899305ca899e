#pragma once

#include <optional>
#include <vector>

#include "driver/driver_part.h"
#include "driver/placement_scopes.h"
#include "linked/linked_nodes.h"

struct HXL3_kept_state;

// Places the whole model from where it was drawn. As long as this lives, all nodes are as a placement needs
// them, and one constraint of each conflict is left out of the graph.
class HXL3_model_placement : HXL3_driver_part {
 public:
  HXL3_model_placement(HXL3_idimension_system& system, HXL3_g_node_span listed);

  // Satisfies all constraints but one of each conflict. If new parts are moved to the assembly first, the
  // placement starts from there, and `start` notes it.
  void run(HXL3_moved_start& start, bool may_join_new_parts);

  // --- Its steps ---

  void prepare_curves();  // the points that shape flexible curves enter the graph
  void start_pass();      // from where the application has asked geometry to be
  // False when some bodies have no solution. Known bodies only move if there is no solution otherwise.
  bool place_simultaneously(const HXL3_known_nodes& are_known = {}, bool one_by_one = true,
                            HXL3_contradictions* contradictions = nullptr);
  HXL3_linked_bodies all_free() const;  // with their constraints

 private:
  void start_over();
  void go_back(HXL3_moved_start& start);
  void join_new_parts(HXL3_moved_start& start);
  void place(const std::optional<HXL3_kept_state>& reached);
  bool place_by_plan();
  void find_plan_from_here();

  const HXL3_g_node_span listed_;
  const bool has_plan_;  // else all bodies of a connected component are placed simultaneously
  const bool was_solved_, are_first_parts_;
  std::optional<HXL3_left_out> left_out_;
};

std::vector<HXL3_g_node*> HXL3_find_free_bodies(HXL3_node_lists& lists);
// The application shapes geometry that depends on other geometry, which may have moved since.
void HXL3_reshape_dependent_geometry(HXL3_node_lists& lists);
// Most models have many solutions. In relaxation mode all bodies share the motion. Listed bodies return to
// where they were, and the bodies that are connected with them follow.
void HXL3_choose_among_solutions(HXL3_idimension_system& system, HXL3_g_node_span listed);
