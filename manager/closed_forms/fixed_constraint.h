#pragma once

#include <cstdint>
#include <optional>

#include "model/dimension_type.h"
#include "values/alignment_code.h"
#include "values/cir_3d.h"
#include "values/pla_3d.h"

class HXL3_d_node;
class HXL3_dimension_data;
class HXL3_g_node;
class HXL3_h_node;

// A constraint of a geometry that is being placed to one that is known. It holds all that the single-geometry
// resolvers (closed_forms/) want to know of it, so that they compute without the graph.
//
// It reads the known geometry when it is asked, so it is never out of date. Plain data: the lists of these
// are built for every analysis of every node.
struct HXL3_fixed_constraint {
  HXL3_fixed_constraint(const HXL3_geometry& moving, const HXL3_geometry& fixed, std::int32_t constraint_type,
                        double constraint_value = 0.0)
      : moving_geometry(&moving),
        fixed_geometry(&fixed),
        type(constraint_type),
        value(constraint_value),
        alternate_value(constraint_value) {}
  // The constraint of a half-edge, which hangs on the moving node or on one that is identical to it.
  HXL3_fixed_constraint(const HXL3_g_node& moving, const HXL3_h_node& half);

  // --- The known geometry, as what it is asked for: displaced and reversed as below ---

  HXL3_vec_3d point() const { return HXL3_vec_3d(*fixed_geometry) + offset; }  // or its centre
  HXL3_ray_3d ray() const { return {*fixed_geometry, reversed, offset}; }      // or its axis
  HXL3_pla_3d plane() const { return {*fixed_geometry, reversed, offset}; }    // or across its axis
  HXL3_cir_3d circle() const { return HXL3_cir_3d(*fixed_geometry, reversed, offset); }
  HXL3_dir_3d normal() const { return ray().direction; }
  HXL3_g_node_type fixed_kind() const;

  // --- What is asked for ---

  std::int32_t type_class() const { return HXL3_dimension_type_class(type); }
  // How far ahead of the known surface the other end shall lie.
  double value_ahead() const { return alignment.sign2() * value; }
  // A known circle counts as the curve that it is, not by its axis.
  double value_to_curve() const { return fixed_kind() == HXL3_g_node_type::circle ? alternate_value : value; }
  bool is_coincidence_type() const;  // concentric, coincident or identical
  // The type puts the point, axis or centre of the moving geometry onto that of the known one.
  bool is_reference_coincidence() const;

  // Whether it is said on which side of a boundary the other geometry lies.
  bool moving_side_given() const { return side_given(!fixed_is_end1); }
  bool fixed_side_given() const { return side_given(fixed_is_end1); }
  // Where the constraint ends on one of its geometries, as the parameter of a curve or circle.
  std::optional<double> help_parameter(const HXL3_geometry& end) const;

  const HXL3_geometry* moving_geometry;
  const HXL3_geometry* fixed_geometry;
  const HXL3_geometry* third_geometry = nullptr;  // of a symmetry: the mirror, or the other of the two
  HXL3_vec_3d offset;                             // of the known geometry from where it stands
  bool reversed = false;                          // the known geometry looks the other way

  std::int32_t type;              // HXL3_d_type or HXL3_internal_d_type
  double value;                   // the distance or angle to keep; of a symmetry 1 or -1, its sense
  double alternate_value;         // the same, when a circle counts as a curve
  bool has_value = true;          // there is one, if the constraint needs it
  HXL3_alignment_code alignment;  // end 1 is the moving geometry
  HXL3_alignment_code second_alignment;
  HXL3_position_code position_code;      // ends in the order of the dimension
  std::optional<HXL3_pla_3d> wall;       // that stands on a known line, see HXL3_d_node::wall_on
  std::optional<HXL3_dir_3d> direction;  // the axis of an angle, or the common normal of two axes
  const HXL3_dimension_data* dimension = nullptr;

  std::int32_t order = 0;     // number of the known node; higher ones are dealt with first
  std::int32_t freedoms = 1;  // that the constraint takes
  bool fixed_is_end1 = false;
  bool ends_fixed_or_in_one_set = false;

 private:
  bool read_value(const HXL3_d_node& d);
  bool side_given(bool at_end1) const {
    const HXL3_position_signs signs = position_code.signs();
    return (at_end1 ? signs.end1 : signs.end2) != 0;
  }
};
