#pragma once

#include "nodes/g_node.h"

// What came of solving one geometry in closed form.
enum class HXL3_closed_form : std::int32_t {
  placed = 0,
  needs_iteration = 1,
  unknown_case = 2,
  failed = 3,
  contradiction = 4,
};

// The constraints that tie one geometry to known ones: the input of the resolvers for a single geometry.
class HXL3_fixed_constraint_list {
 public:
  // The freedom status chooses among mirror solutions; without one the resolvers choose.
  HXL3_fixed_constraint_list(HXL3_geometry& moving, bool radius_free,
                             const HXL3_freedom_status* chosen = nullptr);

  // False when there is no room; such a geometry can't be solved in closed form.
  bool collect(HXL3_g_node& moving, HXL3_g_node& known, HXL3_h_node& half, bool value_required,
               bool reversed);

  HXL3_freedom_status freedom_status();
  void choose(const HXL3_freedom_status& status);
  HXL3_closed_form solve();  // moves the geometry
};

// Whether the resolver of the moving geometry deals with the second constraint first.
bool HXL3_resolver_goes_first(const HXL3_g_node& moving, const HXL3_h_node& first, const HXL3_h_node& second);
