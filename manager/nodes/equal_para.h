#pragma once

#include "nodes/equal_size.h"

// Places on one curve or surface that have the same parameter: t of a curve, u or v of a surface. The members
// are dimensions between that geometry and the geometry that is in contact there; each names the parameter
// node of the place.
class HXL3_equal_para : public HXL3_equal_size {
 public:
  HXL3_equal_para(HXL3_g_node_list& list, int index) : HXL3_equal_size(list), parameter_index(index) {}

  HXL3_equal_para* as_equal_para() override { return this; }
  int check_members() override;

  bool common_value(double& common) const override;
  void refresh_value() override;  // from a parameter that is fixed, if any
  void apply_motion(const HXL3_transform_3d& motion, double step, bool own_members_only,
                    bool skip_geometry) override;

  void resolve_group(HXL3_g_node_list* list) override;
  HXL3_placement compute_position(bool real_pass, bool propagate) override;
  void hand_over_geometry() override;

  const int parameter_index;  // 0: t or u, 1: v

 private:
  double parameter_of(const HXL3_hes_node& entry) const;
  void set_parameter(const HXL3_hes_node& entry);  // to the common value

  bool is_solved_numerically_ = false;
};
