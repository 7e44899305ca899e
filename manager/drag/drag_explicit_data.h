#pragma once

#include <vector>

#include "drag/drag_data.h"
#include "foundation/transform_3d.h"

// By a motion, which is told from where the drag began. Geometry with a move record has one of its own.
class HXL3_drag_explicit_data final : public HXL3_drag_data {
 public:
  using HXL3_drag_data::HXL3_drag_data;
  bool goes_on_with(const HXL3_drag_data& next) override;
  void take_hold() override;
  bool has_arrived() const override;

  HXL3_transform_3d motion;
  HXL3_g_node* axis = nullptr;  // stays where it is

 private:
  void go_to_hand() override;
  void stop_hand_at(double part) override;
  void draw_directions(HXL3_subdiagram& system, HXL3_g_node& body) const;
  HXL3_drag_trail::hand hand() const override;
  HXL3_drag_trail::hand hand_now() const override;
  bool may_slide_at_hand(const HXL3_g_node& body) const override;
  void hold_at_hand(HXL3_subdiagram& system) const override;
  HXL3_vec_3d place_at_hand(const HXL3_g_node& body) const override;
  HXL3_drag_trail::hand places_by(auto motion_of) const;
  HXL3_transform_3d motion_of_hand(const HXL3_g_node& body) const;  // since the drag began
  bool stays(const HXL3_g_node& body) const override;

  HXL3_transform_3d last_motion_, next_motion_;  // before this step, and after it
  std::vector<HXL3_vec_3d> places_;              // where each body was taken hold of
};
