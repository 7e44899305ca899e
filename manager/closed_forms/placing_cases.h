#pragma once

#include <span>
#include <string_view>

#include "closed_forms/single_resolver.h"

// How the resolver of a kind is written: as a table of cases, one for each combination of constraints that
// has a closed form. A case is looked up by a word with a letter for each constraint, which says what the
// known geometry is to it:
//
//   A  a direction, to be parallel, perpendicular or at an angle to
//   M  one of a mirrored pair
//   S  a surface that is known by evaluation
//   W  a sweep surface
//   C  a curve that is known by evaluation, or a circle that counts as a curve
//   F  a plane
//   L  a line, or an axis
//   P  a point, or a centre
//   D  any of the last three: the tables don't tell them apart, but their kernels may
//
// The letters of a word stand in this order, and so do the constraints in the list: "ADD" is at an angle to
// something, and at two distances.
//
//   constexpr HXL3_placing_case<HXL3_ray_3d> cases[] = {
//       {"ADD", hold, measure},
//       {"C", beside_curve},
//       ...
//
// A kernel gets the geometry as a value and moves only that. What the constraints leave free stays as it is.

// Which of two solutions to take. A kernel that has two asks here, and says on which side the geometry is
// now.
//
// So one kernel serves two questions. Run for the freedom status, it is answered with the present side, and
// the answers make up the status. Run to solve, it is answered from the status that was chosen.
class HXL3_branch {
 public:
  HXL3_branch() = default;
  explicit HXL3_branch(const HXL3_freedom_status& chosen) : chosen_(chosen), finds_present_(false) {}
  // The geometry counts as a solution as it stands. A kernel may then put the present distances in the place
  // of those that are asked for.
  bool finds_present() const { return finds_present_; }

  // For the side tests in values/place_point.h and place_line.h, which may answer several choices at once.
  HXL3_freedom_status next(const HXL3_freedom_status& present);
  bool next(bool present) { return next(HXL3_freedom_status().set(present)).choice() != 0; }
  // Behind a surface, by the end of an HXL3_alignment_code that tells. Where it doesn't, that is a choice,
  // and now it lies so far ahead.
  bool is_behind(int asked_side, double ahead) {
    return asked_side != 0 ? asked_side == 2 : next(HXL3_is_behind(ahead));
  }


  // By the present sides; or why there is no closed form for it.
  HXL3_freedom_status present() const;

  // How well what is placed is determined (single_resolver.h). A kernel says so where that isn't sure.
  double measure = HXL3_surely_placeable;

 private:
  HXL3_freedom_status chosen_;  // what is left of it: after that, the geometry stays on its side
  HXL3_freedom_status present_;
  bool finds_present_ = true;
};

template <typename Value>
struct HXL3_placing_case {
  std::string_view constraints;
  HXL3_closed_form (*place)(Value& placed, const HXL3_fixed_constraint_list& to, HXL3_branch& branch);
};

// The letter of a constraint, as most kinds see it.
char HXL3_letter_of(const HXL3_fixed_constraint& constraint);

// What tells one kind from another.
template <typename Value>
struct HXL3_placing_rules {
  std::span<const HXL3_placing_case<Value>> cases;
  char (*letter)(const HXL3_fixed_constraint& constraint) = HXL3_letter_of;
};

// The constraints of a list in the order of their letters.
class HXL3_case_word {
 public:
  HXL3_case_word(HXL3_fixed_constraint_list& list, char (*letter)(const HXL3_fixed_constraint&));
  operator std::string_view() const { return {letters_, size_}; }

 private:
  char letters_[HXL3_fixed_constraint_list::room];
  std::size_t size_;
};
// Among those of one letter, what was made last comes first.
bool HXL3_constraint_goes_before(char letter_a, const HXL3_fixed_constraint& a, char letter_b,
                                 const HXL3_fixed_constraint& b);

// Moves the geometry of the list as one body, by the motion that takes one value to the other.
void HXL3_move_along(HXL3_fixed_constraint_list& list, const HXL3_vec_3d& from, const HXL3_vec_3d& to);
void HXL3_move_along(HXL3_fixed_constraint_list& list, const HXL3_ray_3d& from, const HXL3_ray_3d& to);
void HXL3_move_along(HXL3_fixed_constraint_list& list, const HXL3_pla_3d& from, const HXL3_pla_3d& to);

template <typename Value>
class HXL3_table_resolver : public HXL3_single_resolver {
 public:
  explicit constexpr HXL3_table_resolver(const HXL3_placing_rules<Value>& rules) : rules_(rules) {}

  HXL3_freedom_status freedom_status(HXL3_fixed_constraint_list& list) const override {
    return as_it_is(list).present();
  }
  double measure(HXL3_fixed_constraint_list& list) const override { return as_it_is(list).measure; }
  HXL3_closed_form solve(HXL3_fixed_constraint_list& list) const override {
    const HXL3_placing_case<Value>* found = find_case(list);
    if (!found) return HXL3_closed_form::needs_iteration;
    const Value now(list.moving);
    Value placed = now;
    HXL3_branch branch(list.chosen);
    const HXL3_closed_form result = found->place(placed, list, branch);
    list.determined = branch.measure;
    if (result == HXL3_closed_form::placed || result == HXL3_closed_form::contradiction)
      HXL3_move_along(list, now, placed);
    return result;
  }
  bool goes_before(const HXL3_fixed_constraint& a, const HXL3_fixed_constraint& b) const override {
    return HXL3_constraint_goes_before(rules_.letter(a), a, rules_.letter(b), b);
  }

 private:
  const HXL3_placing_case<Value>* find_case(HXL3_fixed_constraint_list& list) const {
    const HXL3_case_word word(list, rules_.letter);
    for (const HXL3_placing_case<Value>& each : rules_.cases)
      if (each.constraints == word) return &each;
    return nullptr;
  }
  // Whether there is a solution is of no interest yet: the known geometry may still move.
  HXL3_branch as_it_is(HXL3_fixed_constraint_list& list) const {
    HXL3_branch branch;
    Value placed(list.moving);
    if (const HXL3_placing_case<Value>* found = find_case(list))
      found->place(placed, list, branch);
    else
      branch.measure = HXL3_not_placeable_as_it_stands;
    return branch;
  }

  HXL3_placing_rules<Value> rules_;
};
