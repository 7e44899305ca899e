/*
 * Keeps pieces of known geometry and, at the same index, the constraint asked of each, and joins
 * them into a list for whatever geometry is to be placed. The frames give tests a scale and a
 * shift to repeat their models with.
 */
#pragma once

#include <deque>
#include <vector>

#include "closed_forms/fixed_constraint_list.h"
#include "model/geometry.h"
#include "support/current_system.h"

// Known geometry without a graph, and the constraints that a geometry has to it.
class known_geometry {
 public:
  void add(HXL3_g_node_type kind, const HXL3_ray_3d& place, double radius, std::int32_t type, double value) {
    geometry_.emplace_back(kind, HXL3_geometry_data(place, radius));
    asked_.push_back({type, value});
  }
  // All of it moves as one body, so angles and distances within it stay the same.
  void move(const HXL3_transform_3d& motion) {
    for (HXL3_geometry& each : geometry_) each.apply_current(motion);
  }
  HXL3_fixed_constraint_list constraints_of(HXL3_geometry& moving,
                                            const HXL3_freedom_status* chosen = nullptr) const {
    HXL3_fixed_constraint_list list(moving, false, chosen);
    for (std::size_t i = 0; i < geometry_.size(); ++i)
      list.add({moving, geometry_[i], asked_[i].type, asked_[i].value});
    return list;
  }

 private:
  struct constraint {
    std::int32_t type;
    double value;
  };
  // A deque leaves its elements where they are when more are appended, so references to them stay
  // valid.
  std::deque<HXL3_geometry> geometry_;
  std::vector<constraint> asked_;
};

// Models of other size, or far from the origin.
struct frame {
  const char* name;
  double scale;
  double shift;
};
inline constexpr frame frames[] = {
    {"at the origin", 1, 0}, {"far away", 1, 1e4}, {"large", 1000, 0}, {"small", 1e-3, 0}};
