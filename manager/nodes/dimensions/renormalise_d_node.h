#pragma once

#include "nodes/dimensions/d_node.h"

// Where a split cuts the graph, a constraint across the cut is made twice: on either side, between
// that side's copies of the geometries. The two form a ring and stand for one another, as the constraint
// holds once. Solving retires the member that it uses first; the other one carries the constraint, and the
// value of both is what it measures.
class HXL3_renormalise_d_node : public HXL3_d_node {
 public:
  HXL3_renormalise_d_node(std::unique_ptr<HXL3_internal_dimension> internal, HXL3_g_node& g1, HXL3_g_node& g2,
                          HXL3_node_list& list)
      : HXL3_d_node(std::move(internal), g1, g2, list) {}
  void destroy() override;

  void join_ring(HXL3_renormalise_d_node& other);
  bool is_renormalised() const override { return true; }
  HXL3_renormalise_d_node* next_renormalised() override { return next_; }

  bool marker_split_done() const override { return marker && marker->split_done(); }
  HXL3_g_node* marker = nullptr;  // the split marker that refers to this ring

  // --- Its value ---

  // Between the ends as they stand; the arguments are for dimensions that end at help points.
  bool measure(double& value, const HXL3_geometry* g1 = nullptr, const HXL3_geometry* g2 = nullptr,
               bool try_hard = false, double expected = 0.0, HXL3_help_point* help1 = nullptr,
               HXL3_help_point* help2 = nullptr) const override;
  bool stated_value(double& value) const override { return required_value(value, false); }
  bool required_value(double& value, bool circle_as_centre) const override;
  bool known_value(double* value) const override;
  HXL3_alignment_code alignment_code_for(const HXL3_g_node& end) const override;
  bool angle_reversed_for(const HXL3_g_node& end) const override;
  bool offset_vector(HXL3_vec_3d& offset) const override;

  // --- Solving ---

  void walk_ends(HXL3_all_connected_data& visitor) override;
  void requeue_linked(HXL3_g_node_list& list) override;
  void note_solved() override;
  void reopen_paired_member() override { reopen_last_member(); }
  void use_last_member() override;
  void reopen_last_member() override;

 private:
  HXL3_renormalise_d_node* last_member();  // none while both are active, or neither
  bool ends_at_help_points() const;

  HXL3_renormalise_d_node* next_ = this;
  bool is_active_ = true;
};

// With the value 0, and ready for the evaluation that runs.
HXL3_renormalise_d_node& HXL3_make_renormalise_d_node(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list,
                                                      std::int32_t type, bool at_boundary = false);
