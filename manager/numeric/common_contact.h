#pragma once

#include <array>
#include <span>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;
class HXL3_subdiagram;
class HXL3_v_node;

// Three geometries that touch each other in one point, as two circles do from both sides of a line. Distances
// determine that point only to half of their digits, since the gap grows as the square of the displacement.
// But at the contact, the centres of two of them lie on one normal of the third.
struct HXL3_common_contact {
  std::array<HXL3_g_node*, 3> nodes;  // the first two have the centres
  HXL3_d_node* asked;                 // one of the constraints it was found for
  HXL3_d_node* contact;               // the tangency of the first and the last
  double off = 0.0;                   // the distance of the second centre from that normal

  bool is_exact() const;
  void state(HXL3_subdiagram& system) const;
};

// Those in which the constraints take part.
std::vector<HXL3_common_contact> HXL3_find_common_contacts(std::span<HXL3_v_node* const> constraints);
