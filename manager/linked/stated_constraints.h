#pragma once

#include <unordered_map>
#include <vector>

#include "interface/enumerations.h"
#include "nodes/node_lists.h"

class HXL3_set_g_node;
class HXL3_v_node;

// Whether a distance is 0 between points, or from an axis. It takes more freedoms than any other value, and
// the gradient of the distance doesn't show these.
bool HXL3_brings_centres_together(const HXL3_d_node& d);
// Whether a constraint keeps a shaft in a wider bore, parallel to it. If they weren't parallel, they would
// intersect. The gradient doesn't show that either.
bool HXL3_lies_within_other(const HXL3_d_node& d);

// Replaces constraints by temporary ones whose gradients show all freedoms that they take: directions that a
// constraint implies become constraints of their own. The destructor deletes them.
class HXL3_stated_constraints {
 public:
  HXL3_stated_constraints() = default;
  ~HXL3_stated_constraints();
  HXL3_stated_constraints(const HXL3_stated_constraints&) = delete;
  HXL3_stated_constraints& operator=(const HXL3_stated_constraints&) = delete;

  // Parallel directions have the given sense, unless the constraint asks for one.
  void state(HXL3_d_node& d, HXL3_alignment sense, bool lies_flat = false);
  // Only the directions. `lies_flat`: the geometry touches all along, as parallel axes or a circle in a
  // plane.
  void make_implied_directions(HXL3_d_node& d, HXL3_alignment sense, bool lies_flat = false);
  // Other constraints keep both axes parallel, so their distance is the same everywhere. This adds no
  // equation.
  void measure_as_parallel(HXL3_d_node& d);
  void state_radii(HXL3_g_node& body);
  void state_held_members(HXL3_set_g_node& set);  // fixed members of a free set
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
