#pragma once

#include <vector>

#include "foundation/undoable_transform.h"

class HXL3_g_node;

// Where a hand has been since a drag began, and where everything was then. Led back along its way, all
// returns as it came, though other places may be as good; also from where the hand was out of reach.
class HXL3_drag_trail {
 public:
  using hand = std::vector<HXL3_vec_3d>;  // points that move with it
  struct place {
    hand at;
    std::vector<HXL3_geometry_change> changes;  // of the moving bodies since the drag began
  };

  // The hand goes on from where it was when the bodies came to where they are now. Answers an earlier place
  // to which it has come nearer than it was, or null.
  const place* go_on(const hand& start, const hand& now, const std::vector<HXL3_g_node*>& bodies);
  double way() const { return way_; }            // that it has gone by that
  bool goes_back() const { return goes_back_; }  // to where it has come from, not there by another way
  // It has led them there.
  void add(hand now, const std::vector<HXL3_g_node*>& bodies);

 private:
  void thin_out();

  std::vector<place> places_;
  double way_ = 0.0;
  bool goes_back_ = false;
};
