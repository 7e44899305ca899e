#pragma once

#include <unordered_map>
#include <vector>

#include "interface/enumerations.h"
#include "nodes/node_lists.h"

class HXL3_set_g_node;
class HXL3_v_node;

// A distance of nothing between points, or from an axis. It takes more than any other does, which its slope
// doesn't tell.
bool HXL3_brings_centres_together(const HXL3_d_node& d);
// A shaft in a wider bore, parallel to it. It has a distance from that only as long as it doesn't lean,
// however little, which its slope doesn't tell either.
bool HXL3_lies_within_other(const HXL3_d_node& d);

// Constraints as the application has made them. What they imply about directions is stated apart. The
// statements last as long as this.
class HXL3_stated_constraints {
 public:
  HXL3_stated_constraints() = default;
  ~HXL3_stated_constraints();
  HXL3_stated_constraints(const HXL3_stated_constraints&) = delete;
  HXL3_stated_constraints& operator=(const HXL3_stated_constraints&) = delete;

  // Where it asks for no sense itself, parallel directions keep the given one.
  void state(HXL3_d_node& d, HXL3_alignment sense, bool lies_flat = false);
  // Only what it implies about them. Axes may be said to lie side by side, and a circle flat.
  void make_implied_directions(HXL3_d_node& d, HXL3_alignment sense, bool lies_flat = false);
  void state_radii(HXL3_g_node& body);            // that are asked of it
  void state_held_members(HXL3_set_g_node& set);  // of a free set; they stay where they are
  void state_as_it_is(HXL3_v_node& v);            // a radius or an equation

  const std::vector<HXL3_v_node*>& nodes() const { return nodes_; }
  const HXL3_v_node* original(const HXL3_v_node& stated) const { return originals_.at(&stated); }

 private:
  void make_implied_parallel(HXL3_d_node& d, HXL3_alignment sense);
  void enter(HXL3_d_node& made, HXL3_d_node& original);

  HXL3_node_lists lists_;
  std::vector<HXL3_v_node*> nodes_;
  std::unordered_map<const HXL3_v_node*, const HXL3_v_node*> originals_;
};
