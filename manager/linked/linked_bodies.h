#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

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

// What a node moves with: its rigid set, or the original alone. None for what is known.
HXL3_g_node* HXL3_free_body_of(HXL3_basic_g_node& node);

// Null behind the last one. A symmetry and equal parameters have three.
std::array<HXL3_g_node*, 3> HXL3_ends_of(const HXL3_d_node& d);
// The free bodies there.
using HXL3_bodies_there = HXL3_short_list<HXL3_g_node*, 3>;
HXL3_bodies_there HXL3_free_bodies_at(HXL3_d_node& d);

// The members of those that are rigid sets go where these are now.
void HXL3_let_members_follow(std::span<HXL3_g_node* const> bodies);

// Such a rigid set can only turn about it or slide along it.
bool HXL3_has_fixed_member(HXL3_g_node* body);

// By the application, or by the manager for it: what holds a spline to its points.
bool HXL3_is_asked(HXL3_d_node& d);

// Such have no sides, and nothing turns round.
bool HXL3_is_about_points(const HXL3_d_node& d);

// Of the same geometry, with one value.
bool HXL3_say_the_same(const HXL3_d_node& a, const HXL3_d_node& b);

// Nothing asks for one.
bool HXL3_may_have_any_radius(HXL3_basic_g_node& node);
// That stays so, if they are round.
bool HXL3_have_one_size(HXL3_g_node& a, HXL3_g_node& b);

// Free bodies that hang together by constraints of the application.
struct HXL3_linked_bodies {
  std::vector<HXL3_g_node*> bodies = {};
  std::vector<HXL3_d_node*> constraints = {};
  // Where these are solved for as well: the values that drive constraints, and what ties them together.
  std::vector<HXL3_variable_g_node*> numbers = {};
  std::vector<HXL3_e_node*> equations = {};
  // Those that count; else all that are asked of the bodies.
  std::optional<std::vector<HXL3_r_node*>> radii = {};

  double size() const;                        // of all that they hang on
  double longest_asked() const;               // of all lengths
  double way_between() const;                 // two that a constraint joins, on average
  double greatest_motion(double size) const;  // of a body since the step began; with turns as in this size
  // To where each stood when the step began, turned as it is now. What nothing holds, such as a part along
  // its pin, may have gone anywhere: from there it finds a place close by.
  void slide_back() const;
  void add(const HXL3_linked_bodies& more);
  void add_with_constraints(HXL3_g_node& body);
  bool asks_for(const HXL3_r_node& radius) const;
  // By which the radius of a geometry is given; none where it may have any, or an equation drives it.
  HXL3_r_node* radius_asked_of(const HXL3_g_node& g) const;
  bool hold() const;
  bool can_be_placed() const;  // by their constraints alone
};

void HXL3_put(HXL3_g_node& body, const HXL3_geometry_change& place);  // with its members

// How far it takes this body, wherever that goes farthest; turns are added as in this size.
double HXL3_way_by(const HXL3_transform_3d& motion, HXL3_g_node& body, double size);
// How far bodies are from where the step began, all together: of two solutions, the one with less is nearer.
double HXL3_total_motion(std::span<HXL3_g_node* const> bodies, double size);
