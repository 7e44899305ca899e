#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "foundation/main_axes.h"
#include "foundation/short_list.h"

class HXL3_basic_g_node;
class HXL3_d_node;
class HXL3_e_node;
class HXL3_g_node;
class HXL3_hr_node;
class HXL3_r_node;
class HXL3_si_node;
class HXL3_variable_g_node;
struct HXL3_geometry_change;
struct HXL3_node_lists;
struct HXL3_transform_3d;

// --- Bodies at a constraint ---

// The body with which a node moves: its rigid set, or itself. Null where it is fixed.
HXL3_g_node* HXL3_free_body_of(HXL3_basic_g_node& node);

// The geometry that a constraint joins: three for a symmetry or equal parameters. Else the last one is null.
std::array<HXL3_g_node*, 3> HXL3_ends_of(const HXL3_d_node& d);
using HXL3_bodies_there = HXL3_short_list<HXL3_g_node*, 3>;
HXL3_bodies_there HXL3_free_bodies_at(HXL3_d_node& d);

// Whether a constraint comes from the application, or belongs to its geometry, as between a spline and its
// points.
bool HXL3_is_asked(HXL3_d_node& d);
// Whether a constraint joins points, or a point to the geometry on which it lies. It has no sides, and no
// body turns over for it.
bool HXL3_is_about_points(const HXL3_d_node& d);
// The same constraint between the same geometry, with the same value, senses and sides.
bool HXL3_are_duplicates(const HXL3_d_node& a, const HXL3_d_node& b);

// --- A body ---

// Whether a member of the rigid set is fixed. The set can only rotate about it, or slide along it.
bool HXL3_has_fixed_member(HXL3_g_node* body);
// Its radius is free: no constraint gives it a value.
bool HXL3_may_have_any_radius(HXL3_basic_g_node& node);
// Their radii are equal, and neither is free; or they have none.
bool HXL3_have_one_size(HXL3_g_node& a, HXL3_g_node& b);

void HXL3_put(HXL3_g_node& body, const HXL3_geometry_change& place);  // with its members
void HXL3_move_rigidly(std::span<HXL3_g_node* const> bodies, const HXL3_transform_3d& motion);
// Updates the members after rigid sets have moved.
void HXL3_let_members_follow(std::span<HXL3_g_node* const> bodies);

// The length of a motion of a body: the greatest displacement of its geometry, plus for rotations that of a
// point on a circle whose diameter is the given size.
double HXL3_motion_length(const HXL3_transform_3d& motion, HXL3_g_node& body, double size);
// The sum of these lengths over all bodies, since the evaluation step began. The nearer of two solutions is
// the one with the smaller sum.
double HXL3_total_motion(std::span<HXL3_g_node* const> bodies, double size);

// --- Connected bodies ---

// Free bodies with their constraints.
struct HXL3_linked_bodies {
  std::vector<HXL3_g_node*> bodies = {};
  std::vector<HXL3_d_node*> constraints = {};
  // Variables that are solved for with the bodies, and the equations between them.
  std::vector<HXL3_variable_g_node*> variables = {};
  std::vector<HXL3_e_node*> equations = {};
  // The radii that count; else all that are asked of the bodies.
  std::optional<std::vector<HXL3_r_node*>> radii = {};

  // Of all geometry that the constraints join, with the endless walls of cones, on which bodies may touch
  // anywhere. To compare motions, the base circles count instead: else each rotation would be a long motion.
  double size() const;
  double size_without_walls() const;
  // The main axes of the model, if the constraints only join planes. A search that uses these instead of the
  // coordinate axes finds the same places in a rotated model.
  std::optional<HXL3_main_axes> axes_of_faces() const;
  double longest_asked() const;               // of all target lengths
  double mean_neighbour_distance() const;     // of two bodies that a constraint joins
  double greatest_motion(double size) const;  // of a body, since the evaluation step began
  // Translates all bodies back to the start of the evaluation step. Loose bodies, such as parts on pins, may
  // have moved far in a search. A descent from the start finds them a nearer place.
  void slide_back() const;
  void add(const HXL3_linked_bodies& more);
  void add_with_constraints(HXL3_g_node& body);
  bool asks_for(const HXL3_r_node& radius) const;
  // The constraint that gives a geometry its radius; null where that is free, or an equation drives it.
  HXL3_r_node* radius_asked_of(const HXL3_g_node& g) const;
  bool hold() const;
  bool can_be_placed() const;         // no variable without a value takes part
  bool are_joined_to_others() const;  // known geometry, or bodies that aren't among these
};
