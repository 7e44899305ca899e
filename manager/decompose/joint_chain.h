#pragma once

#include <optional>
#include <span>
#include <vector>

#include "values/motion_space.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_v_node;
struct HXL3_linked_nodes;

// A kinematic joint: constraints between two bodies that tell by themselves how these can move against each
// other, such as faces on faces and axes in axes. Null stands for known geometry.
struct HXL3_joint_link {
  HXL3_g_node *from, *to;
  std::vector<HXL3_d_node*> constraints;

  HXL3_g_node& moved() const { return to ? *to : *from; }
  // The motions that these constraints allow, about the centre.
  std::optional<HXL3_motion_space> find_motions(std::span<HXL3_d_node* const> counting,
                                                const HXL3_vec_3d& centre, double size) const;
};

// The chain of satisfied joints between the ends of a constraint. Of several chains, the one with the fewest
// freedoms, and then the shortest: a constraint that contradicts others most likely contradicts these. Empty
// if there is none.
std::vector<HXL3_joint_link> HXL3_find_joint_chain(HXL3_v_node& closing, const HXL3_linked_nodes& linked,
                                                   double size);
