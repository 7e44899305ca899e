#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "model/internal_geometry.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_h_node;

// Where a geometry has to be when its contacts with other geometry are taken at their word.

// Geometry that lies on a node, or shares its centre, and the constraint that says so.
struct HXL3_incidence {
  HXL3_g_node* node;
  HXL3_d_node* constraint;
};

struct HXL3_fit {
  std::unique_ptr<HXL3_internal_geometry> geometry;  // none when the contacts leave it a choice
  std::array<HXL3_g_node*, 3> defined_by{};

  explicit operator bool() const { return geometry != nullptr; }
};

// A point for a point or sphere, a line for a line or cylinder, a plane or a circle; of other kinds there is
// no fit. The geometry is parallel to the direction, if one is given.
HXL3_fit HXL3_fit_to_contacts(const HXL3_g_node& node, std::span<const HXL3_incidence> contacts,
                              HXL3_g_node* direction = nullptr);

// Whether constraints hold for a geometry that takes the place of their near ends. The far ends are those of
// the halves, unless others are given.
bool HXL3_meets_constraints(const HXL3_geometry& geometry, std::span<HXL3_h_node* const> halves,
                            std::span<HXL3_g_node* const> far_ends = {});
