#pragma once

#include "search/all_connected_data.h"

// Look for one geometry among all that is linked to another, on the same side of every split.
class HXL3_seek_data : public HXL3_all_connected_data {
 public:
  bool cross_edge(HXL3_h_node& half) override;
  bool cross_to_rigid_set(HXL3_set_g_node&) override { return true; }
  bool cross_to_outer(HXL3_g_node&) override { return false; }
  bool cross_to_member(HXL3_g_node&) override { return false; }
};

// Finds known geometry that holds a rigid set from outside. Constraints along a given direction don't count,
// so lines that run that way and planes across it are passed over; nor do angles, if asked for.
class HXL3_seek_fixed_data final : public HXL3_seek_data {
 public:
  HXL3_seek_fixed_data(const HXL3_set_g_node* set, bool without_angles, const HXL3_g_node* direction)
      : set_(set), without_angles_(without_angles), direction_(direction) {}

  HXL3_g_node* found = nullptr;

  bool visit(HXL3_g_node& node) override;
  bool cross_edge(HXL3_h_node& half) override;

 private:
  const HXL3_set_g_node* const set_;
  const bool without_angles_;
  const HXL3_g_node* const direction_;
};
