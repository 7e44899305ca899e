#pragma once

#include <optional>

#include "foundation/transform_3d.h"
#include "search/all_connected_data.h"

// Gathers what has to make a motion along with a geometry: the piece of the graph behind a split, which a
// marker moves back to where it was cut off. The piece ends at known geometry, and at what the motion leaves
// as it is.
class HXL3_piece_data : public HXL3_all_connected_data {
 public:
  bool ok = true;  // the motion takes no known geometry from its place

  bool visit(HXL3_g_node& node) final;
  bool cross_edge(HXL3_h_node& half) final;
  bool cross_to_rigid_set(HXL3_set_g_node&) final { return true; }
  bool cross_to_outer(HXL3_g_node& copy) final;
  bool cross_to_member(HXL3_g_node& copy) final;

 protected:
  // A motion that `only_translates` changes no angles. One that keeps the `direction` of a node changes none
  // with geometry that is parallel to that node.
  HXL3_piece_data(const HXL3_transform_3d& motion, bool only_translates, const HXL3_g_node* direction,
                  HXL3_ptr_array<HXL3_g_node>& nodes)
      : motion_(motion), only_translates_(only_translates), direction_(direction), nodes_(nodes) {}

  // Dimensions that a translation doesn't change aren't crossed.
  void keep_unaffected(bool strict);
  virtual bool stays(const HXL3_g_node& node) = 0;  // free geometry that the motion leaves as it is

 private:
  bool keeps_angle(const HXL3_h_node& half) const;

  const HXL3_transform_3d& motion_;
  const bool only_translates_;
  const HXL3_g_node* const direction_;
  std::optional<HXL3_vec_3d> translation_;
  HXL3_ptr_array<HXL3_g_node>& nodes_;
};

// The piece behind two or three split geometries. A motion along `orientation` leaves what runs the same way,
// and one about `position` what lies there.
class HXL3_two_point_data final : public HXL3_piece_data {
 public:
  HXL3_two_point_data(const HXL3_transform_3d& motion, bool only_translates, const HXL3_g_node* direction,
                      const HXL3_g_node* orientation, const HXL3_g_node* position, bool keeps_unaffected,
                      HXL3_ptr_array<HXL3_g_node>& nodes);

 private:
  bool stays(const HXL3_g_node& node) override;

  const HXL3_g_node* const orientation_;
  const HXL3_g_node* const position_;
};
