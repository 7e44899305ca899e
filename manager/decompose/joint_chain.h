#pragma once

#include <optional>
#include <span>
#include <vector>

#include "values/motion_space.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_v_node;
struct HXL3_linked_nodes;

// What holds two bodies to each other so that it says by itself how they can go on moving: faces on faces,
// axes in axes. Known geometry is one body, too: null.
struct HXL3_joint_link {
  HXL3_g_node *from, *to;
  std::vector<HXL3_d_node*> constraints;

  HXL3_g_node& moved() const { return to ? *to : *from; }
  // Seen from the centre. Some of the constraints may not count.
  std::optional<HXL3_motion_space> find_motions(std::span<HXL3_d_node* const> counting,
                                                const HXL3_vec_3d& centre, double size) const;
};

// The ends of a constraint may be joined by a chain of such links, which all hold. Of several chains it is
// the one that leaves the fewest freedoms, and then the shortest: only there a wrong value has to be looked
// for. Empty where there is none.
std::vector<HXL3_joint_link> HXL3_find_joint_chain(HXL3_v_node& last, const HXL3_linked_nodes& linked,
                                                   double size);
