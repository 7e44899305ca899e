#pragma once

#include "foundation/stack.h"

class HXL3_g_node;
class HXL3_h_node;
class HXL3_resolving_sctree;

// What constraints take away from the geometry that they stand on, and where they lead: enough to tell
// whether they can be met together wherever the other geometry will be.
//
// To be on a line takes two freedoms from a point, and to be on another two more; yet both can be met where
// the lines cross. The allowances say how many of the freedoms were taken twice in this way.
struct HXL3_freedom_tally {
  explicit HXL3_freedom_tally(const HXL3_ptr_array<HXL3_h_node>& constraints);

  int position_allowance(const HXL3_g_node& node, int position_freedoms) const;
  int orientation_allowance(const HXL3_g_node& node) const;
  // Two lines that a geometry lies on cross, as far as that can be known.
  bool line_partners_meet() const;
  // A point on several axes has a place: they aren't all in one surface that it could move in.
  bool axes_fix_point(const HXL3_resolving_sctree& tree) const;

  int count = 0;
  int angular_freedoms = 0;
  int positional_freedoms = 0;
  int net_positional = 0;  // without what a free radius, or the turn of a circle, sees to
  int parallels = 0;
  bool has_different_centres = false;   // constraints start from geometry that doesn't share a centre
  bool shapes_start = false;            // some constraint is a dependence that shapes the geometry itself
  bool has_parameter_conflict = false;  // two constraints hold one parameter of a geometry
  int variable_distances = 0;           // whose value a variable drives
  int variable_angles = 0;

  // What the geometry lies on, or shares a centre with.
  int coincidences = 0;
  int point_partners = 0;
  int line_partners = 0;
  int surface_partners = 0;
  int plane_partners = 0;       // among the surfaces
  int set_plane_distances = 0;  // to planes, across a split; within its set the constraint is settled
  HXL3_g_node* line_partner_1 = nullptr;
  HXL3_g_node* line_partner_2 = nullptr;

  // Arms of symmetries.
  int symmetry_directions = 0;
  int symmetry_positions = 0;
  int symmetry_axes = 0;

 private:
  void count_positional(const HXL3_h_node& half);
  void count_concentric_partner(const HXL3_h_node& half);
  void count_coincident_partner(const HXL3_h_node& half);
  void note_line_partner(HXL3_g_node& partner);
};
