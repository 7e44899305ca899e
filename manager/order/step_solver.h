#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "closed_forms/placed.h"
#include "foundation/transform_3d.h"
#include "nodes/g_node.h"
#include "order/construction_plan.h"

// Geometry with a centre, which is its position.
inline constexpr std::uint32_t HXL3_centred_kinds = HXL3_kind_bit(HXL3_g_node_type::point) |
                                                    HXL3_kind_bit(HXL3_g_node_type::circle) |
                                                    HXL3_kind_bit(HXL3_g_node_type::sphere);

// Solves the steps of a construction plan, one at a time: the bodies of other steps stay where they are.
class HXL3_step_solver {
 public:
  // Bodies that get into the plan from now on count as moved.
  explicit HXL3_step_solver(HXL3_construction_plan& plan);

  // Moves the bodies to the nearest solution of the step, or leaves them where they are. After a change,
  // bodies had places before, and these are mostly close to the solution.
  HXL3_placed solve(const HXL3_construction_step& step, bool had_places = false);
  // If the geometry that places the bodies has moved rigidly, they move with it, unless fewer constraints are
  // satisfied there.
  bool move_with_neighbours(const HXL3_construction_step& step) const;

  // For bodies whose places depend on variables. If all constraints were satisfied before, the bodies first
  // move rigidly with one neighbour: with the one that leaves most constraints satisfied. From their old
  // places, lengths that have to be equal can all converge to zero.
  bool solve_beside_neighbour(const HXL3_linked_bodies& group) const;

  // Since the evaluation, or the present increment of changed values, began.
  HXL3_transform_3d motion_of(const HXL3_g_node& body) const;
  void begin_increment(const HXL3_g_node& body);
  bool note_moved(const HXL3_g_node& body);  // false when it has moved already

  // For a model in which all constraints are satisfied: bodies are solved, and then returned exactly to where
  // they were. If two faces only just touch, the solution is far less exact.
  bool keeps_places = false;
  const double size;  // of the model

 private:
  HXL3_placed solve_from_here(const HXL3_construction_step& step);
  void predict_start(const HXL3_construction_step& step) const;
  // In a new model, a fillet between a line and a circle that was drawn far off stays on its side of the
  // circle: it is displaced like its only neighbour with a centre. Returns false if there is none.
  bool follow_centre(const HXL3_construction_step& step) const;
  bool has_moved(const HXL3_g_node& body) const;
  bool stays(const HXL3_construction_step& step) const;  // none of its bodies has moved yet
  HXL3_vec_3d place_before(HXL3_g_node& end) const;      // its position before its body moved
  HXL3_transform_3d motion_of_neighbour(const HXL3_g_node& body) const;
  HXL3_transform_3d motion_with_joint(const HXL3_g_node& body) const;
  struct rigid_motion {
    HXL3_transform_3d motion;
    bool does_any_stay = false;  // of the neighbours
    bool is_reversal = false;    // one of the neighbours has turned over
  };
  bool was_reversed(const HXL3_g_node& body, const HXL3_transform_3d& motion) const;
  // The motion of all neighbours that have moved. None if they have moved against each other.
  std::optional<rigid_motion> find_common_motion(const HXL3_construction_step& step) const;

  HXL3_construction_plan& plan_;
  std::vector<char> has_moved_;  // bodies that were in the plan before, by their indices
  std::unordered_map<const HXL3_g_node*, HXL3_transform_3d> before_increment_;  // leads back to there
};
