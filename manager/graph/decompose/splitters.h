#pragma once

#include "foundation/timer.h"
#include "graph/decompose/split.h"

// The kinds of splitters. Each one finds pieces that those before it had to leave together.

// Pieces that can move in any way.
class HXL3_split_with_angles : public HXL3_split {
 public:
  using HXL3_split::HXL3_split;

 protected:
  HXL3_split_kind kind() const override { return HXL3_split_kind::with_angles; }
};

// Pieces of a drawing in one plane, which is known. They can move within it.
class HXL3_split_drawing : public HXL3_split_with_angles {
 public:
  using HXL3_split_with_angles::HXL3_split_with_angles;

  bool accepts_g_node(HXL3_g_node& g_node) const override;
  bool has_common_ground() const override { return reference_ != nullptr; }

 protected:
  void split_connected_component(HXL3_g_node& start, HXL3_met_nodes& met) override {
    split_along_sets(start, met);
  }
  references find_references(const references& nodes) const override;
  bool splittable_g_node(HXL3_g_node& g_node) const override;
  bool compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const override;

 private:
  static bool is_drawn(const HXL3_g_node& g_node);
};

// Pieces whose directions are known, so that they only need to be shifted. Angles don't hold them together.
class HXL3_split_without_angles : public HXL3_split {
 public:
  using HXL3_split::HXL3_split;

  bool accepts_dimension(const HXL3_d_node& dimension) const override;

 protected:
  HXL3_split_kind kind() const override { return HXL3_split_kind::without_angles; }
  bool splittable_g_node(HXL3_g_node& g_node) const override;
  bool compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const override;
  bool keeps_direction(const HXL3_g_node& g_node) const override;
};

// Pieces that turn about one direction at most: that of parallel geometry at which they are cut.
class HXL3_split_direction_set : public HXL3_split {
 public:
  using HXL3_split::HXL3_split;

  bool accepts_dimension(const HXL3_d_node& dimension) const override;

 protected:
  HXL3_split_kind kind() const override { return HXL3_split_kind::direction_set; }
  void split_connected_component(HXL3_g_node& start, HXL3_met_nodes& met) override {
    const HXL3_timer timer("HXL3_split_direction_set::split_connected_component");
    split_along_sets(start, met);
  }
  references find_references(const references& nodes) const override;
  bool splittable_g_node(HXL3_g_node& g_node) const override;
  bool compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const override;
  bool keeps_direction(const HXL3_g_node& g_node) const override;
};

// Pieces that turn about one axis: they hang on what lies on the axis or across it, and on one geometry more.
class HXL3_split_axial_set : public HXL3_split_direction_set {
 public:
  using HXL3_split_direction_set::HXL3_split_direction_set;

  bool accepts_g_node(HXL3_g_node& g_node) const override;

 protected:
  HXL3_split_kind kind() const override { return HXL3_split_kind::axial_set; }
  void split_connected_component(HXL3_g_node& start, HXL3_met_nodes& met) override {
    const HXL3_timer timer("HXL3_split_axial_set::split_connected_component");
    split_along_sets(start, met);
  }
  references find_references(const references& nodes) const override;
  bool take_reference(HXL3_g_node& reference, const references& nodes) override;
  bool compatible_pair(HXL3_g_node& a, HXL3_g_node& b) const override;
  void tie_ends(HXL3_split_marker_g_node& marker, HXL3_split_component& piece) override;

 private:
  HXL3_g_node* plane_ = nullptr;       // across the axis
  std::vector<HXL3_g_node*> on_axis_;  // points and spheres
};

// Pieces that are shifted: they hang on parallel lines and planes along these, and on one geometry more.
class HXL3_split_line_set : public HXL3_split_without_angles {
 public:
  using HXL3_split_without_angles::HXL3_split_without_angles;

  bool accepts_g_node(HXL3_g_node& g_node) const override;

 protected:
  HXL3_split_kind kind() const override { return HXL3_split_kind::line_set; }
  void split_connected_component(HXL3_g_node& start, HXL3_met_nodes& met) override {
    const HXL3_timer timer("HXL3_split_line_set::split_connected_component");
    split_along_sets(start, met);
  }
  references find_references(const references& nodes) const override;
};
