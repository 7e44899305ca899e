#pragma once

#include <array>
#include <cstddef>
#include <memory_resource>
#include <span>
#include <vector>

#include "closed_forms/incidence.h"
#include "closed_forms/orientation.h"

class HXL3_d_node;
class HXL3_g_node;

// What known geometry asks of one body, as conditions on its rotation and translation.
class HXL3_body_conditions {
  std::array<std::byte, 4096> room_;  // enough for most
  std::pmr::monotonic_buffer_resource memory_{room_.data(), room_.size()};

 public:
  HXL3_body_conditions(HXL3_g_node& body, std::size_t constraint_count);

  // False when they ask for anything else. A body that may keep some freedom moves as little as possible.
  bool read(std::span<HXL3_d_node* const> constraints, bool may_have_freedom);

  bool has_nearly_parallel_axes() const;
  void make_axes_parallel();
  // By the difference to what is asked of the same body with a larger radius.
  bool differentiate_by_radius(std::span<HXL3_d_node* const> constraints, bool may_have_freedom);
  double longest_way_to_known() const;

  HXL3_g_node& body;
  const bool is_single;  // a geometry in no rigid set
  HXL3_orientation orientation;
  std::pmr::vector<HXL3_incidence> incidences{&memory_};
  std::vector<HXL3_d_node*> contacts;  // with curves and surfaces: see HXL3_tracked_contact
};
