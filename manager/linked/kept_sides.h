#pragma once

#include <span>
#include <utility>
#include <vector>

#include "nodes/dimensions/d_node.h"

// Updates the sides of a constraint to where its geometry is now: in front of a plane or behind it, outside
// or inside of round geometry.
inline void HXL3_read_sides(HXL3_d_node& d) {
  d.update_record();
  d.update_position_code();
  d.recompute_position_code(false);
}

// Whether a constraint is satisfied, for a tangency on any side.
inline bool HXL3_is_satisfied_here(HXL3_d_node& d) {
  if (d.is_satisfied()) return true;
  if (!d.is_dimension(HXL3_TANGENT)) return false;
  HXL3_read_sides(d);
  return d.is_satisfied();
}

// The sides of constraints, so that a trial on others can be undone. Constraints between points have none.
class HXL3_kept_sides {
 public:
  HXL3_kept_sides() = default;
  explicit HXL3_kept_sides(std::span<HXL3_d_node* const> constraints) {
    kept_.reserve(constraints.size());
    for (HXL3_d_node* d : constraints) keep(*d);
  }
  void keep(HXL3_d_node& d) {
    if (d.dimension_data() && !d.joins_points()) kept_.push_back({&d, sides(*d.dimension_data())});
  }
  void restore() const {
    for (const auto& [d, kept] : kept_) kept.give_to(*d->dimension_data());
  }
  void restore_of(const HXL3_d_node* only) const {
    for (const auto& [d, kept] : kept_)
      if (d == only) kept.give_to(*d->dimension_data());
  }
  std::vector<HXL3_d_node*> find_changed() const {
    std::vector<HXL3_d_node*> found;
    for (const auto& [d, kept] : kept_)
      if (!(sides(*d->dimension_data()) == kept)) found.push_back(d);
    return found;
  }
  // Updates all sides. Returns false if none has changed.
  bool update() const {
    bool is_changed = false;
    for (const auto& [d, kept] : kept_) {
      const sides before(*d->dimension_data());
      HXL3_read_sides(*d);
      is_changed |= !(sides(*d->dimension_data()) == before);
    }
    return is_changed;
  }

 private:
  struct sides {
    explicit sides(const HXL3_dimension_data& record) : drawn(record.sides()), contact(record.contact) {}
    void give_to(HXL3_dimension_data& record) const {
      record.sides() = drawn;
      record.contact = contact;
    }
    // The place of a contact moves with the geometry; only its sides count.
    bool operator==(const sides& other) const {
      return drawn == other.drawn && bool(contact) == bool(other.contact) &&
             (!contact || contact->sides == other.contact->sides);
    }

    HXL3_drawn_sides drawn;
    HXL3_heap_optional<HXL3_contact> contact;
  };
  std::vector<std::pair<HXL3_d_node*, sides>> kept_;
};
