#pragma once

#include <array>
#include <span>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;
class HXL3_subdiagram;
class HXL3_v_node;

// Three that touch each other in one place, as two circles do from both sides of a line. Distances tell that
// place only to half of its digits: beside it, the gap is still next to nothing. But the centres of two lie
// on one normal of the third there.
struct HXL3_common_contact {
  std::array<HXL3_g_node*, 3> nodes;  // the first two are those with centres
  HXL3_d_node* asked;                 // one of the constraints for which it was looked
  HXL3_d_node* contact;               // by which the first and the last touch
  double off = 0.0;                   // beside that normal

  bool is_exact() const;
  void state(HXL3_subdiagram& system) const;
};

// Those in which these constraints take part.
std::vector<HXL3_common_contact> HXL3_find_common_contacts(std::span<HXL3_v_node* const> constraints);
