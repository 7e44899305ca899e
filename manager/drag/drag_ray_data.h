#pragma once

#include <vector>

#include "drag/drag_data.h"
#include "values/ray_3d.h"

// By a ray from the eye through the hand. The first geometry is drawn to it, and each further one to a
// parallel ray through its own place. A rigid set is taken hold of where the ray of the first call starts,
// and a curve where that passes it.
class HXL3_drag_ray_data final : public HXL3_drag_data {
 public:
  using HXL3_drag_data::HXL3_drag_data;
  bool goes_on_with(const HXL3_drag_data& next) override;
  void take_hold() override;
  bool has_arrived() const override;

  HXL3_ray_3d ray;
  bool is_beside = false;  // the first geometry keeps its distance, too

 private:
  void go_to_hand() override;
  void stop_hand_at(double part) override;
  HXL3_drag_trail::hand hand() const override;
  HXL3_drag_trail::hand hand_now() const override;
  bool may_slide_at_hand(const HXL3_g_node& body) const override;
  void hold_at_hand(HXL3_subdiagram& system) const override;
  HXL3_vec_3d place_at_hand(const HXL3_g_node& body) const override;
  HXL3_vec_3d seen_from_hand(const HXL3_vec_3d& way) const override;
  HXL3_ray_3d ray_of(std::size_t i) const;
  HXL3_vec_3d place_now(std::size_t i) const;

  HXL3_ray_3d first_ray_;
  HXL3_ray_3d last_ray_, next_ray_;  // before this step, and after it
  std::vector<HXL3_vec_3d> places_;  // where each was taken hold of
};
