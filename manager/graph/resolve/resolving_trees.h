#pragma once

#include "search/trees.h"

// What is placed together with a free geometry. Known geometry belongs to such a group, but nothing leads on
// from there: whatever else is tied to it has no bearing on the group.

// Nothing can be placed by more open constraints than this, not even with its relatives: those that hang on
// it alone go first. So geometry that much is tied to needn't be looked at until then.
inline constexpr int HXL3_most_open_constraints = 24;

// Of a longer chain, those at its ends go first, one by one: to look through all of it for each of them would
// take too long.
inline constexpr int HXL3_most_relatives = 200;

// All that constraints make identical to the start.
class HXL3_resolving_sctree : public HXL3_identity_tree {
 public:
  explicit HXL3_resolving_sctree(HXL3_g_node& start) : HXL3_identity_tree(true), start_(start) {}

  void take_start();                                                   // alone, with all of its constraints
  void take_group(int most_constraints = HXL3_most_open_constraints);  // with those that lead out

  bool has_loop = false;      // a constraint says again that they are identical
  bool is_too_large = false;  // a member has too many constraints; the group is incomplete

 private:
  void drop_constraints_within(HXL3_ptr_array<HXL3_h_node>& constraints);

  HXL3_g_node& start_;
};

// All that constraints make parallel to the start.
class HXL3_resolving_partree : public HXL3_parallel_tree {
 public:
  explicit HXL3_resolving_partree(HXL3_g_node& start) : start_(start) {}

  void take_group();  // happens when it is first needed, since most nodes can be judged without it

  // The directions can be placed together: nothing but angles holds them.
  bool is_valid();
  // And the constraints take fewer than so many rotations. Known geometry takes two.
  bool takes_fewer_than(int rotations) { return can_count() && rotations_taken() < rotations; }
  bool takes_just(int rotations) { return can_count() && rotations_taken() == rotations; }

 private:
  bool can_count();
  int rotations_taken() const { return angular_count + (known_node ? 2 : 0); }

  HXL3_g_node& start_;
  bool has_grown_ = false;
  bool is_too_large_ = false;
};

// Whether a constraint that stands in for one across a split says the same as another of the list.
bool HXL3_repeats_renormalised(const HXL3_ptr_array<HXL3_h_node>& constraints, std::int32_t type_class);

// Which of several geometries that are placed together gathers their constraints, to be placed first. They
// share a centre, or else only a direction. A known one goes before all others.
HXL3_g_node* HXL3_choose_representative(const HXL3_ptr_array<HXL3_g_node>& group, bool by_centre);
