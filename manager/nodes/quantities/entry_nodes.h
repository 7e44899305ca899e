#pragma once

#include "foundation/node.h"

class HXL3_g_node;
class HXL3_r_node;
class HXL3_set_g_node;

// Entries of lists that geometry nodes keep of related nodes. The related node refers to its entry, until the
// entry is destroyed.

// The entry of a member in the list of its rigid set.
class HXL3_si_node : public HXL3_node {
 public:
  HXL3_si_node(HXL3_set_g_node& set, HXL3_g_node& member);
  void destroy() override;

  HXL3_g_node& member;
};

// The entry of a radius node in the list of its geometry.
class HXL3_hr_node : public HXL3_node {
 public:
  HXL3_hr_node(HXL3_r_node& radius, HXL3_g_node& g_node);

  HXL3_g_node& owner() const { return *list_owner<HXL3_g_node>(); }

  HXL3_r_node& r_node;
};
