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
  by_its_members = 94,  // by all constraints on these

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
