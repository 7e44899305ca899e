#pragma once

#include <vector>

class HXL3_g_node;
class HXL3_h_node;

// Which geometry must be a mirror image, though no symmetry says so.
//
// Say a plane mirrors one pair of lines onto another pair. A point that lies on the first two and a point
// that lies on the others are mirror images too, since there is only one place for each. For this it doesn't
// matter what kinds of geometry meet:
//
//   If every constraint of the one is the image of a constraint of the other, then the image of the first
//   would be a solution for the second. If there is but one solution, the second is that image.
//
// So there is nothing to be found out here that isn't asked whenever a geometry is placed: whether its
// constraints leave it any freedom, and where they have several solutions, in which of them it stands. The
// second question goes to both, the geometry itself and the image of the other in its place.
class HXL3_mirrored_place {
 public:
  HXL3_mirrored_place(const HXL3_g_node& original, HXL3_g_node& image, const HXL3_g_node& plane)
      : original_(original), image_(image), plane_(plane) {}

  void know_direction() { knows_direction_ = true; }  // it is that of an image already
  // A constraint on the image, to the image of what the same constraint ties the original to.
  void add(HXL3_h_node& half);
  bool is_certain() const;

 private:
  int freedoms_left() const;

  const HXL3_g_node& original_;
  HXL3_g_node& image_;
  const HXL3_g_node& plane_;
  bool knows_direction_ = false;
  std::vector<HXL3_h_node*> constraints_;  // of which none follows from the others
};
