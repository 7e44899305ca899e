#pragma once

#include <algorithm>
#include <array>
#include <type_traits>

#include "closed_forms/fixed_constraint.h"
#include "values/freedom_status.h"

class HXL3_d_node;
class HXL3_g_node;

// What came of solving one geometry in closed form.
enum class HXL3_closed_form : std::int32_t {
  placed,
  needs_iteration,  // the constraints can be met, but there is no closed form for it
  unknown_case,
  failed,         // the constraints can't be met together
  contradiction,  // one of them can't be; the geometry was moved to meet the others
};

// The constraints that tie one geometry to known ones, and what follows from them: the input of the
// single-geometry resolvers. It answers three questions, in this order where more than one is asked:
// how many freedoms remain and which mirror solution is the present one, how well the solution is determined,
// and where the geometry goes.
class HXL3_fixed_constraint_list {
 public:
  static constexpr int room = 11;

  // The freedom status chooses among mirror solutions; without one the geometry stays on its side.
  HXL3_fixed_constraint_list(HXL3_geometry& moving_geometry, bool may_change_radius,
                             const HXL3_freedom_status* status = nullptr)
      : moving(moving_geometry),
        radius_free(may_change_radius),
        chosen(status ? *status : HXL3_freedom_status()) {}

  // --- The three questions (closed_forms/) ---

  HXL3_freedom_status freedom_status();  // a negative code is an HXL3_unplaceable
  double measure();                      // the larger the better; see single_resolver.h
  HXL3_closed_form solve();              // moves the geometry
  double determined = 2.0;               // the measure of where that has led

  HXL3_geometry& moving;
  const bool radius_free;
  HXL3_freedom_status chosen;
  void choose(const HXL3_freedom_status& status) { chosen = status; }

  // --- Its constraints ---

  // The constraint of a half-edge, whose partner hangs on known geometry. False when there is no room, or no
  // value where one is required: such a geometry can't be solved in closed form.
  bool collect(const HXL3_g_node& moving_node, const HXL3_h_node& half, bool value_required = false);
  bool add(const HXL3_fixed_constraint& constraint);  // false when there is no room
  bool add(const HXL3_geometry& known, std::int32_t type) { return add({moving, known, type}); }

  int count() const { return count_; }
  bool is_empty() const { return count_ == 0; }
  HXL3_fixed_constraint& operator[](int i) { return items_[order_[i]]; }
  const HXL3_fixed_constraint& operator[](int i) const { return items_[order_[i]]; }
  void swap(int i, int j) { std::swap(order_[i], order_[j]); }

 private:
  // Empty slots are left as they are: most lists have two or three constraints.
  static_assert(std::is_trivially_copyable_v<HXL3_fixed_constraint>);
  union {
    HXL3_fixed_constraint items_[room];
  };
  std::array<std::uint8_t, room> order_{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10};  // in which slot each of them is
  int count_ = 0;
};

