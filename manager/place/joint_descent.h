#pragma once

#include <cmath>
#include <cstddef>
#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"
#include "linked/linked_bodies.h"
#include "linked/stated_constraints.h"
#include "numeric/iteration.h"

// Each of so many bodies can be asked by itself.
inline constexpr std::size_t HXL3_few_bodies = 8;

// A distance that can be kept on either side, or a mirror image that may look either way.
bool HXL3_has_sides(const HXL3_d_node& d);

// All bodies that hang together go downhill at once, by the equations of all their constraints.
class HXL3_joint_descent {
 public:
  enum class from { start, here };  // where the step began, or where they are

  HXL3_joint_descent(const HXL3_linked_bodies& linked, from where);

 protected:
  using iteration = std::function<HXL3_iteration_end(HXL3_equation_system&, HXL3_normal_equations&)>;
  static HXL3_iteration_end briefly(HXL3_equation_system& system, HXL3_normal_equations& normal);
  static HXL3_iteration_end hastily(HXL3_equation_system& system, HXL3_normal_equations& normal);
  static HXL3_iteration_end thoroughly(HXL3_equation_system& system, HXL3_normal_equations& normal);

  // False where not all hold then, or something has turned over that mustn't.
  bool descend(bool with_sides, const iteration& iterate = briefly);
  // What holds by a hair only comes close in short steps. Where a valley folds back, what is missing grows as
  // the square of the way aside.
  bool is_nearly_there() const { return std::sqrt(misfit_) < HXL3_noticeable * HXL3_noticeable * size_; }
  bool get_there();

  void go_to_start();
  void go_back();  // with the sides that were chosen
  void let_members_follow() { HXL3_let_members_follow(linked_.bodies); }
  void read_sides();

  const HXL3_linked_bodies& linked_;
  const double size_;
  const bool is_from_here_;
  const HXL3_kept_places places_;
  HXL3_kept_sides sides_;
  std::unordered_set<HXL3_d_node*> open_;                  // their sides, while others take theirs
  std::unordered_set<HXL3_d_node*> flat_;                  // said to be so
  std::vector<HXL3_g_node*> held_;                         // while others move
  const HXL3_d_node* left_out_ = nullptr;                  // of a descent
  bool may_loose_turn_ = true;                             // over, for a value
  std::unordered_map<const HXL3_v_node*, double> errors_;  // where the last descent has ended
  double misfit_ = 0.0;

 private:
  const double reach_;  // by which turns are compared with shifts: what has to go far shouldn't turn for it
  HXL3_stated_constraints held_members_;  // of free sets, which can only turn about them
};
