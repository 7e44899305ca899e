#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "foundation/transform_3d.h"
#include "model/locus.h"
#include "nodes/g_node.h"

// Geometry, up to three pieces, whose places together tell the place of a body.
class HXL3_reference_collector {
 public:
  void add(HXL3_g_node& node);  // unless it tells nothing new
  bool is_complete() const { return is_complete_; }
  bool includes(const HXL3_g_node& node) const { return std::ranges::count(references(), &node) > 0; }

  // The motion that brings the references back to where they were before the evaluation, or were asked to be;
  // those that the solver may not move stay.
  HXL3_transform_3d placing_transform() const;

 private:
  bool tells_more(const HXL3_g_node& node) const;

  std::span<HXL3_g_node* const> references() const { return {references_.data(), count_}; }

  std::array<HXL3_g_node*, 3> references_{};
  std::size_t count_ = 0;
  HXL3_locus left_free_;  // the motions of the body that leave the references in place
  bool is_complete_ = false;
};

// Keeps an under-defined group of geometry in place. What its constraints leave open an evaluation may
// change, so that the group drifts as a whole; after the evaluation it is moved back by its references.
class HXL3_soft_reference : public HXL3_node {
 public:
  HXL3_soft_reference(HXL3_g_node& start, const HXL3_reference_collector& references, bool may_turn,
                      HXL3_node_list& list);

  void apply();
  bool leads_to(const HXL3_g_node& node) const { return &start_ == &node || references_.includes(node); }

 private:
  HXL3_g_node& start_;  // from where the group is reached
  const HXL3_reference_collector references_;
  // Otherwise the group is only shifted. Angles hold in a shift, so they don't make geometry part of the
  // group.
  const bool may_turn_;
};
