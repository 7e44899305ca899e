#pragma once

#include <memory>

#include "nodes/g_node.h"

class HXL3_subdiagram;

// The geometry nodes that the solving stages make for themselves, next to those of the application.

// A second node for the geometry of another one, which can be placed on its own. What is found out about the
// copy holds for the node that it was made from.
class HXL3_deputy_g_node : public HXL3_g_node {
 public:
  HXL3_basic_g_node* as_basic_g_node() override { return source_->as_basic_g_node(); }
  bool is_auxiliary() const override { return true; }
  void walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival) override;

 protected:
  HXL3_deputy_g_node(HXL3_g_node& source, HXL3_g_node_list& list);

  // Whether the visitor's walk over all that is linked goes on from here to the source.
  virtual bool leads_back(HXL3_all_connected_data& /*visitor*/) { return false; }
  // The classes of the source are also those of the copy. Where that may be elsewhere, or isn't identical, it
  // has classes of its own.
  void join_classes(bool is_at_its_place, bool is_identical);

  HXL3_g_node* source_;
};

// Keeps the direction: parallel to its source, free to be elsewhere.
class HXL3_angular_g_node : public HXL3_deputy_g_node {
 public:
  HXL3_angular_g_node(HXL3_g_node& source, HXL3_g_node_list& list);

  bool is_angular() const override { return true; }
  HXL3_g_node* angular_source() override { return source_; }

 private:
  bool leads_back(HXL3_all_connected_data& visitor) override;
};

// Keeps the place, and has a radius of its own; an equal-radius group ties it to that of its source.
class HXL3_radial_g_node : public HXL3_deputy_g_node {
 public:
  HXL3_radial_g_node(HXL3_g_node& source, HXL3_g_node_list& list);
  void destroy() override;

  bool is_radial() const override { return true; }
  HXL3_g_node* radial_source() override { return source_; }

 private:
  bool leads_back(HXL3_all_connected_data& visitor) override;
};

// Keeps centre, direction and radius, but isn't identical: a circle may turn about itself.
class HXL3_alias_g_node : public HXL3_deputy_g_node {
 public:
  HXL3_alias_g_node(HXL3_g_node& source, HXL3_g_node_list& list);
  void destroy() override;

  bool is_alias() const override { return true; }
  HXL3_g_node* alias_source() override { return source_; }
};

// A node without geometry that only marks something in the graph: base of the split markers.
class HXL3_marker_g_node : public HXL3_g_node {
 public:
  explicit HXL3_marker_g_node(HXL3_g_node_list& resolved)
      : HXL3_g_node(nullptr, &resolved, HXL3_g_node_type::none) {
    solve_state = HXL3_solve_state::solved;
  }

  bool is_auxiliary() const override { return true; }
  bool is_marker() const override { return true; }
};

// Stands for a group of geometry that is solved together by numerical iteration.
class HXL3_numerical_g_node : public HXL3_g_node {
 public:
  HXL3_numerical_g_node(std::unique_ptr<HXL3_subdiagram> group, HXL3_g_node_list& list);
  ~HXL3_numerical_g_node() override;

  bool is_auxiliary() const override { return true; }
  bool is_numerical() const override { return true; }
  bool compute_position(bool propagate) override;
  void mark_not_changed() override;

  const std::unique_ptr<HXL3_subdiagram> subdiagram;
};
