#pragma once

#include <cstdint>

// How a node can be taken out of the graph: what its constraints determine, and what else is placed with it.
enum class HXL3_resolution_code : std::int32_t {
  not_now = 0,
  not_asked = 1,

  // Without its relatives.
  identical_to_one = 18,
  alone = 19,  // it has room for all of its constraints

  // Together with its relatives: all free geometry that constraints make identical, and parallel, to it.
  direction = 33,  // nothing says where it is
  position = 34,   // its direction is placed apart
  whole = 35,      // also said of what is known already

  centre_and_radius = 52,  // placed apart from each other

  // Rigid sets and their members.
  with_settled_set = 67,
  set_by_one_member = 70,
  set_by_two_members = 71,
  set_by_three_members = 72,
  set_by_one_position = 73,  // these three keep the directions
  set_by_two_positions = 74,
  set_by_three_positions = 75,
  set_by_directions_of_member = 77,
  set_by_position_of_member = 78,

  by_iteration = 94,
  with_mirror_image = 95,
  by_dependence = 129,  // its shape follows other geometry
};

constexpr bool HXL3_resolves_relatives(HXL3_resolution_code code) {
  return code == HXL3_resolution_code::direction || code == HXL3_resolution_code::position ||
         code == HXL3_resolution_code::whole;
}
constexpr bool HXL3_splits_direction(HXL3_resolution_code code) {
  return code == HXL3_resolution_code::identical_to_one || code == HXL3_resolution_code::position;
}
