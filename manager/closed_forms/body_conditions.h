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

// Which place of a body counts as a solution.
enum class HXL3_reach {
  only_place,  // the constraints leave no freedom
  near,        // they may leave some: then the nearest place, if it is close by
  anywhere     // or however far it is
};

// The constraints between one body and known geometry, as conditions on its rotation and translation.
class HXL3_body_conditions {
  std::array<std::byte, 6144> room_;  // enough for about 15 constraints
  std::pmr::monotonic_buffer_resource memory_{room_.data(), room_.size()};

 public:
  HXL3_body_conditions(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, HXL3_reach reach);

  // Returns false if a constraint can't be stated so.
  bool read();
  // Makes the radius of the body an unknown. Its derivatives are differences to the conditions with a larger
  // radius.
  bool add_radius();

  bool has_nearly_parallel_axes() const;
  void make_axes_parallel();
  double greatest_distance_to_known() const;

  HXL3_g_node& body;
  const std::span<HXL3_d_node* const> constraints;
  const HXL3_reach reach;
  const bool may_have_freedom = reach != HXL3_reach::only_place;
  const bool is_single;  // a geometry in no rigid set
  bool has_free_radius = false;
  HXL3_orientation orientation;
  std::pmr::vector<HXL3_incidence> incidences{&memory_};
  std::vector<HXL3_d_node*> contacts;  // with curves and surfaces: see HXL3_tracked_contact
};
