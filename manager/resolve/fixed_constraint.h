#pragma once

#include <cstdint>
#include <optional>

#include "values/alignment_code.h"
#include "values/geo_3d.h"

class HXL3_dimension_data;
class HXL3_h_node;

// A constraint of a geometry that is being placed to one that is known. It holds both as values, so that the
// single-geometry resolvers (resolve_single/) compute without the graph, and can be asked about geometry that
// isn't in it.
class HXL3_fixed_constraint {
 public:
  HXL3_fixed_constraint() = default;
  // The moving geometry may be missing when only the known one is asked about.
  HXL3_fixed_constraint(const HXL3_geometry* moving, const HXL3_geometry& fixed, std::int32_t type,
                        double value = 0.0, bool fixed_is_end1 = false);
  HXL3_fixed_constraint(const HXL3_geo_3d& moving, const HXL3_geo_3d& fixed, std::int32_t type,
                        double value = 0.0);
  // The constraint that the half-edge belongs to, whose owner is the moving geometry.
  explicit HXL3_fixed_constraint(HXL3_h_node& half);

  // --- Its geometries ---

  // Reads both values again off the geometries.
  void set_geometries(const HXL3_geometry* moving, const HXL3_geometry& fixed);
  void refresh() { set_geometries(moving_geometry, *fixed_geometry); }
  // The known geometry takes part displaced, or looking the other way.
  void set_reversed(bool value);
  void set_offset(const HXL3_vec_3d& value);
  bool is_reversed() const { return reversed_; }
  const HXL3_vec_3d& offset() const { return offset_; }

  // The known geometry as what it is asked for: its point or centre, its line or axis, its plane, or the
  // plane across its axis; displaced and reversed as above.
  HXL3_vec_3d point() const;
  HXL3_ray_3d ray() const;
  HXL3_pla_3d plane() const;
  HXL3_dir_3d normal() const { return plane().normal; }

  // --- What is asked for ---

  std::int32_t type_class() const;   // see HXL3_dimension_type_class
  bool is_coincidence_type() const;  // concentric, coincident or identical
  // The type puts the point, axis or centre of the moving geometry onto that of the known one.
  bool is_reference_coincidence() const;
  // The same, or a distance that is measured to be 0.
  bool is_contact() const;

  // Which side of a boundary is meant.
  bool moving_side_given() const;
  bool fixed_side_given() const;
  // A circle that isn't parallel to the moving geometry and says on which side: it counts as the curve that
  // it is, not by its axis.
  bool sided_unrelated() const;
  bool same_holding_set(const HXL3_fixed_constraint& other) const {
    return holding_set && holding_set == other.holding_set;
  }
  // Where the constraint ends on one of its geometries.
  std::optional<double> help_parameter(const HXL3_geometry& end) const;

  const HXL3_geometry* moving_geometry = nullptr;
  const HXL3_geometry* fixed_geometry = nullptr;
  const HXL3_geometry* third_geometry = nullptr;  // of a symmetry: the mirror, or the other of the two
  std::optional<HXL3_geo_3d> moving_value;
  std::optional<HXL3_geo_3d> fixed_value;  // none for a set or a star
  HXL3_g_node_type fixed_kind = HXL3_g_node_type::point;

  std::int32_t type = 0;          // HXL3_d_type or HXL3_internal_d_type
  double value = 0.0;             // the distance or angle to keep; of a symmetry 1 or -1, its sense
  double collected_value = 0.0;   // what the constraint asks for
  double alternate_value = 0.0;   // the same, when a circle counts as a curve
  HXL3_alignment_code alignment;  // end 1 is the moving geometry
  HXL3_alignment_code second_alignment;
  HXL3_position_code position_code;      // ends in the order of the dimension
  std::optional<HXL3_dir_3d> direction;  // the axis of an angle, or the common normal of two axes
  const HXL3_dimension_data* dimension = nullptr;
  const void* holding_set = nullptr;  // of the geometry that the constraint was moved away from

  std::int32_t order = 0;            // number of the known node; higher ones are dealt with first
  std::int32_t freedoms = 0;         // that the constraint takes
  std::int32_t packed_freedoms = 0;  // of a symmetry: position and direction, 4 * p + d
  bool fixed_is_end1 = false;
  bool is_minimum = false;
  bool is_measured = false;  // no value is asked for, and it has one now
  bool in_same_set = false;  // both geometries are members of one rigid set
  bool ends_are_fixed = false;
  bool ends_fixed_or_in_one_set = false;  // rounding may have left them apart by more than the resolution

 private:
  void read_fixed_value();

  HXL3_vec_3d offset_;
  bool reversed_ = false;
};
