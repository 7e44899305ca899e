#pragma once

#include <array>
#include <optional>

#include "nodes/g_node.h"
#include "nodes/v_node.h"
#include "values/alignment_code.h"
#include "values/pla_3d.h"

// The relation between the directions of its ends that a dimension implies, although it is neither a parallel
// dimension nor an angle. The value is the number of rotational freedoms that this removes.
enum class HXL3_implied_directions : std::int32_t { free = 0, perpendicular = 1, parallel = 2 };

// A dimension or constraint between two geometry nodes: an edge of the constraint graph. It is in the list of
// each end by a half-edge (h_node.h).
class HXL3_d_node : public HXL3_v_node {
 public:
  // Without `type`, the application is queried for it. A copy has neither an internal dimension nor an
  // application pointer.
  HXL3_d_node(std::unique_ptr<HXL3_internal_dimension> internal, HXL3_g_node& g1, HXL3_g_node& g2,
              HXL3_node_list& list, void* application_pointer = nullptr,
              std::optional<std::int32_t> type = {});
  ~HXL3_d_node() override;
  void destroy() override;

  // --- What it is ---

  HXL3_d_node* as_d_node() override { return this; }
  virtual HXL3_d_node* source() { return this; }         // the original of a copy
  std::int32_t dimension_type() const { return type_; }  // HXL3_d_type or HXL3_internal_d_type
  // HXL3_dimension_class, or the type itself.
  std::int32_t type_class() const { return HXL3_dimension_type_class(type_); }
  bool is_dimension(std::int32_t type) const { return dimension_type() == type; }
  bool is_dependence() const { return is_dimension(HXL3_DEPENDENCE); }
  // A dimension between points has no sides, alignment, radii or help points.
  bool joins_points() const {
    const auto is_point = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::point; };
    return is_point(g_node_1()) && is_point(g_node_2());
  }
  bool is_angle_like() const override { return type_class() == HXL3_ANGLE_LIKE; }
  bool is_rigid() const;  // the application won't change its value

  // --- An evaluation: start, results, undo ---

  void reset() override;
  bool query_application() override;
  void refresh_between_known() override;
  void update_record();           // reads the side and alignment from the present geometry
  void update_record_in_place();  // the same, but keeps the help points
  void update_position_code();
  void report_status(HXL3_undo_mode since) override;
  void move_help_points() override;
  void output_help_points() override;
  void save_as_previous() override;

  // --- Its ends ---

  HXL3_h_node& h_node_1() const { return first_half_edge_; }
  HXL3_h_node& h_node_2() const { return second_half_edge_; }
  HXL3_g_node* g_node_1() const { return ends_[0]; }
  HXL3_g_node* g_node_2() const { return ends_[1]; }
  const std::array<HXL3_g_node*, 2>& ends() const { return ends_; }
  HXL3_g_node* other_end(const HXL3_g_node* end) const { return end == g_node_1() ? g_node_2() : g_node_1(); }

  // --- Whether its ends can move relative to each other. Even if they can't, the dimension may determine a
  // variable ---

  HXL3_set_g_node* common_rigid_set() const override;  // which contains both ends
  virtual bool ends_fixed() const;
  // Its ends can't move relative to each other, and it doesn't determine a variable.
  bool is_between_known() const override { return !variable_link && (ends_fixed() || common_rigid_set()); }

  void set_aside() override;  // together with the dimensions that fix its parameters
  void restore_set_aside() override;

  // The degrees of freedom that it removes.
  virtual int dof() const;
  int direction_dof() const;
  void compute_dof() const;
  bool is_purely_angular() const { return dof() == direction_dof(); }

  // --- Target value, and measured value (dimension_measure.cpp) ---

  bool stated_value(double& value) const;
  // The target value between the centres or axes of the ends, with their radii taken into account.
  bool required_value(double& value, bool circle_as_centre) const;
  HXL3_g_node* angle_axis() const;
  virtual HXL3_g_node* symmetry_plane() const { return nullptr; }
  bool measure(double& value) const override;

  HXL3_alignment_code alignment_code() const;  // on which sides of each other its ends lie
  // 1 if the other end has to lie in front of this one, -1 if behind it.
  int side_of_other_end(const HXL3_g_node& end) const;
  bool brings_together(
      double value) const;  // whether this value leaves no distance or angle between its ends
  // The direction in which the ends were apart before the value became 0, seen from this end. When the value
  // is no longer 0, they separate in this direction. Zero if it isn't known.
  HXL3_vec_3d separation_direction(const HXL3_g_node& end) const;
  // If constraints keep both ends in a common plane: the plane through the line, perpendicular to the common
  // plane, in front of which the other end has to lie. None if the side isn't known.
  std::optional<HXL3_pla_3d> side_plane_through(const HXL3_g_node& line) const;
  HXL3_half_space half_space_of(const HXL3_g_node& end) const;
  int half_space_code() const;  // 0: none; 1, 2: positive, negative side of end 1; 3, 4: of end 2
  virtual bool directions_in_sense() const;  // as the application specifies their alignment
  bool has_surface_orientation() const;
  HXL3_position_code position_code() const;
  HXL3_position_code recompute_position_code(bool circle_as_centre) const;

  // Help points.
  bool depends_on_help_points() const;
  HXL3_help_point help_point_on(const HXL3_g_node& end) const;  // with the present geometry
  HXL3_vec_3d help_point_position(const HXL3_g_node& end) const;
  // The parameter on a curve, a sweep or a circle, for HXL3_geometry::evaluate.
  double end_parameter(const HXL3_g_node& end) const;

  // --- Whether the present geometry satisfies it (dimension_satisfaction.cpp) ---

  // Called when an end has been placed by a closed form that satisfies the dimension: it needn't be checked
  // again.
  void mark_satisfied() { store_result(true); }
  // The same for a dimension that only depends on the positions of its ends.
  void mark_satisfied_by_ends();
  bool is_satisfied() const override;
  bool is_on_its_sides() const;  // its ends have the senses and sides that it requires

  // --- Classification by the kinds of its ends (dimension_predicates.cpp) ---

  bool has_value() const;   // given by the application
  bool is_logical() const;  // a geometric constraint without a value

  bool is_coincident() const;
  bool is_concentric() const;
  bool is_coincident_or_concentric() const {
    return is_dimension(HXL3_COINCIDENT) || is_dimension(HXL3_CONCENTRIC);
  }

  // A distance of 0 between points, or between a point and an axis. It removes as many freedoms as a
  // concentric constraint.
  bool brings_centres_together() const;

  // puts the axis of an ellipse, torus or cone onto the other axis or centre
  bool joins_evaluated_axes() const;
  bool evaluated_axes_ok() const;
  bool is_radius_coincidence() const;  // requires certain radii
  bool radius_coincidence_ok() const;
  bool is_curved_coincidence() const;  // is a contact with round geometry
  bool is_circle_on_plane_or_sphere() const;
  double circle_on_plane_or_sphere_distance() const;

  bool fixes_direction() const;       // makes the directions parallel or antiparallel
  bool brings_axes_together() const;  // or centres: concentric, or a symmetry with an end in the mirror plane
  bool implies_equal_radii();         // between coincident or symmetric geometry
  HXL3_implied_directions implied_directions() const;
  bool implies_parallel() const { return implied_directions() == HXL3_implied_directions::parallel; }
  bool implies_perpendicular() const {
    return implied_directions() == HXL3_implied_directions::perpendicular;
  }
  bool can_become_parallel() const;      // depending on the present geometry
  HXL3_alignment symmetry_sign() const;  // the alignment, if the directions have one
  bool is_planar_angle() const override;
  // The angle is more than π. Only an angle about an axis, between directions perpendicular to it, can be.
  bool turns_beyond_half() const;
  HXL3_g_node* common_plane() const;  // in which constraints keep both ends, see HXL3_common_planes

  bool depends_on(const HXL3_g_node& node) const;         // on its help point on that end
  bool is_redundant_to(const HXL3_g_node& circle) const;  // constrains the whole circle, not only its centre
  // it only constrains the centre and direction of that end
  bool can_solve_end(const HXL3_g_node& node) const;

  // --- Parameters of its help points: parameter nodes (p_node.h) ---

  virtual HXL3_p_node* parameter_p_node() const { return nullptr; }
  virtual int parameter_index() const { return 0; }
  int end_p_nodes(HXL3_p_node*& first, HXL3_p_node*& second) const;  // returns how many are fixed
  bool fix_help_point(const HXL3_g_node& end);
  void unfix_help_point(const HXL3_g_node& end);

  // The internal dimensions that fix its parameters.
  std::vector<HXL3_d_node*> fixed_parameter_dimensions() const;

  // --- Lists for the application (caller_arrays.h); return the number of nodes ---

  virtual int g_nodes(int room, HXL3_g_node** nodes, void** pointers) const;
  virtual int p_nodes(int room, HXL3_p_node** nodes, void** pointers);

  bool are_ends_exchanged = false;  // the application gave the second end first
  bool has_fixed_p_node = false;    // a parameter node fixes one of its parameters
  bool was_satisfied = false;       // in an earlier evaluation; until then, a new part may be flipped for it

 protected:
  mutable std::int32_t freedom_count_ = -1;  // -1: not computed yet

 private:
  HXL3_implied_directions directions_implied_by_distance() const;
  // The help points on two geometries. With `expected`, they are this distance apart, if possible.
  struct help_point_pair {
    help_point_pair(const HXL3_d_node& d, const HXL3_g_node& end1, const HXL3_g_node& end2,
                    const double* expected = nullptr);
    HXL3_help_point first, second;
  };

  void note_help_points() const;
  bool can_be_checked() const;
  bool sense_ok() const;
  bool sides_ok() const;
  bool flat_side_ok() const;
  bool directions_ok() const;
  bool is_value_satisfied() const;
  bool is_angle_satisfied() const;
  bool is_distance_satisfied(const HXL3_g_node& end1, const HXL3_g_node& end2) const;
  void match_sides_to_directions();

  // The state for which the dimension was checked: the positions of its ends, and its sides. In the same
  // state, it needn't be checked again.
  struct checked_state {
    std::uint32_t revision1 = 0, revision2 = 0;
    HXL3_drawn_sides sides = {};
    bool operator==(const checked_state&) const = default;
  };
  checked_state present_state() const;
  void store_result(bool result) const;

  // Frequently read members come first.
  std::int32_t type_;
  std::array<HXL3_g_node*, 2> ends_;
  mutable checked_state checked_state_;  // state of the last check
  mutable bool last_result_ = false;
  mutable HXL3_h_node first_half_edge_;  // can be followed from a constant dimension
  mutable HXL3_h_node second_half_edge_;
};

inline HXL3_h_node* HXL3_h_node::partner() const {
  HXL3_h_node& first = d_node_.h_node_1();
  return this == &first ? &d_node_.h_node_2() : &first;
}
inline HXL3_g_node* HXL3_h_node::owner() const {
  return this == &d_node_.h_node_1() ? d_node_.g_node_1() : d_node_.g_node_2();
}
