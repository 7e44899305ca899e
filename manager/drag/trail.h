#pragma once

#include <cstddef>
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

  // An earlier place, and which part of the way there is taken.
  struct return_way {
    const place* to = nullptr;
    double part = 0.0;
  };

  // The hand goes on from where it was when the bodies came to where they are now. Answers how far it takes
  // back its way by that.
  return_way go_on(const hand& start, const hand& now, const std::vector<HXL3_g_node*>& bodies);
  double way() const { return way_; }  // that it has gone by that
  // It has led them there.
  void add(hand now, const std::vector<HXL3_g_node*>& bodies);

 private:
  void thin_out();

  std::vector<place> places_;
  double way_ = 0.0;
  std::size_t taken_back_ = 0;  // of the places, by the present step
};
