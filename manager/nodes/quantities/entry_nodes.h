#pragma once

#include "nodes/ap_node.h"

class HXL3_g_node;
class HXL3_r_node;
class HXL3_set_g_node;

// The entries by which geometry nodes hang in one another's lists. The node knows its entry, and forgets it
// when the entry is destroyed.

// An angular copy, in the list of the node that it was made from.
class HXL3_ai_node : public HXL3_ap_node {
 public:
  HXL3_ai_node(HXL3_g_node& source, HXL3_g_node& copy);
  void destroy() override;

  HXL3_g_node& copy;
};

// A member of a rigid set, in the list of the set that holds it: the one it was added to, or that into which
// this one was merged.
class HXL3_si_node : public HXL3_ap_node {
 public:
  HXL3_si_node(HXL3_set_g_node& set, HXL3_g_node& member);
  void destroy() override;

  HXL3_set_g_node& holding_set() const { return *list_owner<HXL3_set_g_node>(); }
  void move_to_set(HXL3_set_g_node& set);
  void return_home();

  HXL3_g_node& member;
  HXL3_set_g_node& home;  // the set that it was added to
  bool loose = false;     // not held rigidly: a copy of a member, or one that was split
};

// A radius node, in the list of the geometry that carries the radius now.
class HXL3_hr_node : public HXL3_ap_node {
 public:
  HXL3_hr_node(HXL3_r_node& radius, HXL3_g_node& g_node);

  HXL3_g_node& owner() const { return *list_owner<HXL3_g_node>(); }

  HXL3_r_node& r_node;
  HXL3_g_node& given_g_node;  // that the radius node was made on
};
