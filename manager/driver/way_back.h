#pragma once

#include <deque>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "driver/driver_part.h"
#include "foundation/undoable_transform.h"
#include "linked/linked_bodies.h"

// Where changed values have lately moved something. When they are changed back, all that went for them
// returns.
class HXL3_way_back : HXL3_driver_part {
 public:
  explicit HXL3_way_back(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  void forget() { steps_.clear(); }                // something else has moved them, or holds them
  void go_along(const HXL3_transform_3d& motion);  // of all
  void remember(const std::vector<HXL3_g_node*>& bodies);
  void note_new_order() { n_followed_ = 0, has_left_order_ = false; }

  // Takes back as many steps as it takes for all to hold, and answers what has returned. None when there was
  // no such place; then all stay.
  std::optional<HXL3_linked_bodies> go(const HXL3_changes& changes);
  // To where all was before the present order of placing was found. That may not hold them there.
  bool has_left_order() const { return has_left_order_; }

 private:
  using step = std::vector<std::pair<HXL3_g_node*, HXL3_geometry_change>>;  // in order of their numbers

  static const HXL3_geometry_change* way_of(const HXL3_g_node* body, const step& gone);
  void take_back(const step& gone, std::span<HXL3_g_node* const> bodies) const;
  void stay(std::span<HXL3_g_node* const> bodies) const;
  void measure_numbers(const HXL3_linked_bodies& moved) const;
  HXL3_linked_bodies moved_in_last(std::size_t count, std::vector<HXL3_e_node*> equations) const;

  std::deque<step> steps_;      // the last one first
  std::size_t n_followed_ = 0;  // of these, since the order was found
  bool has_left_order_ = false;
};
