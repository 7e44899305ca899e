#pragma once

#include "driver/driver_part.h"

class HXL3_basic_g_node;
class HXL3_level_queue;
class HXL3_stuck_groups;
struct HXL3_level_queues;
enum class HXL3_resolvability : std::int32_t;

// Finds out in which order the nodes of the graph can be placed, from the last to the first.
class HXL3_resolution_loop : HXL3_driver_part {
 public:
  explicit HXL3_resolution_loop(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  void resolve_geometries();
  bool resolve_node(HXL3_basic_g_node& node);

 private:
  // What a search accepts for a group to be solved by iteration. The next one is tried when one finds none.
  enum class group_search {
    strict,   // constraints that lead into no rigid set
    lenient,  // also into rigid sets
  };

  void resolve_more();
  void empty_unknown_list(HXL3_level_queues& queues);
  void enter_level(HXL3_basic_g_node& node, HXL3_level_queues& queues);
  HXL3_resolvability when_to_resolve(HXL3_basic_g_node& node) const;
  bool resolve_level_zero(HXL3_g_node_list& level_zero);
  bool resolve_level_one(HXL3_level_queue& level);
  bool split();
  bool seek_numerical(group_search search, HXL3_stuck_groups& stuck);
  bool solve_group_from(HXL3_basic_g_node& seed, group_search search, HXL3_stuck_groups& stuck);
};
