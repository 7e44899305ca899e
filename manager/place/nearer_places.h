#pragma once

#include <span>

#include "place/joint_search.h"
#include "place/least_motion.h"
#include "place/other_sides.h"

// The first place that is found for all together may be farther than needed. From there it is looked for
// nearer ones: who can stay as it was drawn, stays.
class HXL3_nearer_places : protected HXL3_other_sides {
 protected:
  HXL3_nearer_places(const HXL3_linked_bodies& linked, from where, HXL3_look descents, bool has_choices)
      : HXL3_other_sides(linked, where), descents_(descents), has_choices_(has_choices) {}

  bool descend_in_line();
  bool descend_as_drawn();
  void come_near(std::span<HXL3_v_node* const> others = {});
  void look_back();

  const HXL3_look descents_;

 private:
  void keep_upright();
  void look_for_nearer();
  void look_across();
  bool may_be_nearer() const;
  void try_another(const auto& find);
  bool descend_from_across(const HXL3_d_node& d);
  bool descend_from_aside();

  void come_back();
  // On these sides. What holds them may leave them none but their places, or one motion as a whole.
  enum class common { place, motion, none };
  common find_common() const;
  void let_one_stay();
  void come_back_together();
  void let_stay();
  void let_each_return();
  void let_held_return();
  bool come_nearer(auto go, const iteration& iterate = HXL3_move_least);
  bool do_held_fit() const;
  bool are_many() const { return linked_.bodies.size() > HXL3_many; }
  double way_gone() const;

  const bool has_choices_;  // constraints that hold on several sides
  bool has_come_straight_ = false;
};
