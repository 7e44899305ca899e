#pragma once

#include "nodes/quantities/equal_size.h"
#include "nodes/quantities/r_node.h"

// Circles, cylinders and spheres of one radius; the members are HXL3_equal_r_nodes.
class HXL3_equal_radius : public HXL3_equal_size {
 public:
  explicit HXL3_equal_radius(HXL3_g_node_list& list) : HXL3_equal_size(list) {}

  static HXL3_equal_radius* group_of(const HXL3_g_node& node);

  bool common_value(double& common) const override;
  void set_class(std::int32_t radius_class) override;
  void refresh_value() override;  // the mean of the radii
  void publish_value();           // to the members, as the radius that they shall have
  void resolve_group(HXL3_g_node_list* list) override;
  bool compute_position(bool propagate) override;

 private:
  const HXL3_hes_node& find_source() const;

  const HXL3_hes_node* source_ = nullptr;  // of the common value, once the order of placing is known
};

// The radius of a geometry in an equal-radius group, which tells how large it shall be.
class HXL3_equal_r_node : public HXL3_r_node {
 public:
  HXL3_equal_r_node(HXL3_g_node& g_node, HXL3_equal_radius& group, HXL3_node_list& list);
  void destroy() override;

  HXL3_hes_node* group_link() const override { return group_link_; }
  bool required_value(double& value) const override;

  void set_aside() override;
  void requeue_linked(HXL3_g_node_list& list) override;
  void mark_solved_numerically() override;
  void hand_over(HXL3_g_node_list& list) override;
  void on_solved() override;

 private:
  HXL3_equal_size& group() const { return group_link_->group(); }

  HXL3_hes_node* const group_link_;
};

// The radius by which a geometry is a member of a group; null without one.
HXL3_r_node* HXL3_radius_entry_of(const HXL3_g_node& node);
// The one that asks for a value for this geometry alone; null without one.
HXL3_r_node* HXL3_own_radius_of(const HXL3_g_node& node);

// Puts two geometries with radii into one group, where they get the radius class of the first.
HXL3_equal_radius& HXL3_make_equal_radius_group(HXL3_g_node& a, HXL3_g_node& b);
