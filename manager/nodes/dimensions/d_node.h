#pragma once

#include <array>
#include <optional>

#include "nodes/g_node.h"
#include "nodes/v_node.h"
#include "values/alignment_code.h"
#include "values/pla_3d.h"

// What a dimension says of the directions of its ends, without being a parallel dimension or an angle. Each
// value tells how many turns that takes.
enum class HXL3_implied_directions : std::int32_t { free = 0, perpendicular = 1, parallel = 2 };

// A dimension between two geometry nodes, hung into each by a half (h_node.h).
class HXL3_d_node : public HXL3_v_node {
 public:
  // The application is asked for the type, unless that was done already. A copy has only that.
  HXL3_d_node(std::unique_ptr<HXL3_internal_dimension> internal, HXL3_g_node& g1, HXL3_g_node& g2,
              HXL3_node_list& list, void* application_pointer = nullptr,
              std::optional<std::int32_t> type = {});
  ~HXL3_d_node() override;
  void destroy() override;

  // --- What it is ---

  HXL3_d_node* as_d_node() override { return this; }
  virtual HXL3_d_node* source() { return this; }         // what a copy was made from
  std::int32_t dimension_type() const { return type_; }  // HXL3_d_type or HXL3_internal_d_type
  // HXL3_dimension_class, or else the type.
  std::int32_t type_class() const { return HXL3_dimension_type_class(type_); }
  bool is_dimension(std::int32_t type) const { return dimension_type() == type; }
  bool is_dependence() const { return is_dimension(HXL3_DEPENDENCE); }
  // Then nothing of what else a dimension may have matters: sides and senses, radii, places where it ends.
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
  void update_record();           // reads off the geometry which of the mirror solutions is meant
  void update_record_in_place();  // the same, but it ends where it did
  void update_position_code();
  void report_status(HXL3_undo_mode since) override;
  void move_help_points() override;
  void output_help_points() override;
  void save_as_previous() override;

  // --- Its ends ---

  HXL3_h_node& h_node_1() const { return first_half_; }
  HXL3_h_node& h_node_2() const { return second_half_; }
  HXL3_g_node* g_node_1() const { return ends_[0]; }
  HXL3_g_node* g_node_2() const { return ends_[1]; }
  const std::array<HXL3_g_node*, 2>& ends() const { return ends_; }
  HXL3_g_node* other_end(const HXL3_g_node* end) const { return end == g_node_1() ? g_node_2() : g_node_1(); }

  // --- Whether its ends can move against each other. A variable may follow from it also when they can't ---

  HXL3_set_g_node* common_rigid_set() const override;  // with which both go
  virtual bool ends_fixed() const;
  // Nothing at all can follow from it.
  bool is_between_known() const override { return !variable_link && (ends_fixed() || common_rigid_set()); }

  void set_aside() override;  // with the dimensions that hold its parameters
  void restore_set_aside() override;

  // The freedoms that it removes.
  virtual int dof() const;
  int direction_dof() const;
  void compute_dof() const;
  bool is_purely_angular() const { return dof() == direction_dof(); }

  // --- What is asked for, and what is measured (dimension_measure.cpp) ---

  bool stated_value(double& value) const;
  // The value for the centres and axes of the ends: radii and alignment are taken into it.
  bool required_value(double& value, bool circle_as_centre) const;
  HXL3_g_node* angle_axis() const;
  virtual HXL3_g_node* symmetry_plane() const { return nullptr; }
  bool measure(double& value) const override;

  HXL3_alignment_code alignment_code() const;  // which of the mirror solutions
  // 1 when the other end shall lie ahead of this one, or -1 behind it.
  int side_of_other_end(const HXL3_g_node& end) const;
  bool brings_together(double value) const;  // its ends, so that no gap is left between them, or no angle
  // By which they part again, seen from this one. Zero: any way.
  HXL3_vec_3d separation_direction(const HXL3_g_node& end) const;
  // Where constraints hold both ends in one plane, another one stands there on a line: the other end shall
  // lie ahead of that, as ahead of any plane. None when no side is known.
  std::optional<HXL3_pla_3d> side_plane_through(const HXL3_g_node& line) const;
  HXL3_half_space half_space_of(const HXL3_g_node& end) const;
  int half_space_code() const;  // 0 none, 1 and 2 positive and negative on end 1, 3 and 4 on end 2
  bool has_surface_orientation() const;
  HXL3_position_code position_code() const;
  HXL3_position_code recompute_position_code(bool circle_as_centre) const;

  // Where it ends on its geometry.
  bool depends_on_help_points() const;
  HXL3_help_point place_at(const HXL3_g_node& end) const;  // where it ends there by now
  HXL3_vec_3d help_point_position(const HXL3_g_node& end) const;
  // On a curve, a sweep or a circle, as HXL3_geometry::evaluate counts it.
  double end_parameter(const HXL3_g_node& end) const;

  // --- Whether the present geometry meets it (dimension_satisfaction.cpp) ---

  // Who has placed an end by what it asks for needn't have it checked.
  void mark_satisfied() { remember(true); }
  // The same of one that asks for nothing but how its ends lie.
  void mark_satisfied_by_ends();
  bool is_satisfied() const override;

  // --- What it means for the geometry at its ends (dimension_predicates.cpp) ---

  bool has_value() const;   // which the application gives
  bool is_logical() const;  // a constraint without a value

  bool is_coincident() const;
  bool is_concentric() const;
  bool is_coincident_or_concentric() const {
    return is_dimension(HXL3_COINCIDENT) || is_dimension(HXL3_CONCENTRIC);
  }

  // A distance of nothing between points, or from an axis: it takes as much as if it were concentric.
  bool brings_centres_together() const;

  bool joins_evaluated_axes() const;  // of ellipses, tori and cones
  bool evaluated_axes_ok() const;
  bool is_radius_coincidence() const;  // holds only if the radii agree
  bool radius_coincidence_ok() const;
  bool is_curved_coincidence() const;  // touches round geometry
  bool is_circle_on_plane_or_sphere() const;
  double circle_on_plane_or_sphere_distance() const;

  bool fixes_direction() const;       // the directions are parallel, in one sense or the other
  bool brings_axes_together() const;  // or centres: it is concentric, or joins what is its own image
  bool implies_equal_radii();         // what is coincident or mirrored has one radius
  HXL3_implied_directions implied_directions() const;
  bool implies_parallel() const { return implied_directions() == HXL3_implied_directions::parallel; }
  bool implies_perpendicular() const {
    return implied_directions() == HXL3_implied_directions::perpendicular;
  }
  bool can_become_parallel() const;      // as far as that depends on where they are
  HXL3_alignment symmetry_sign() const;  // the sense
  bool is_planar_angle() const override;
  // About its axis, which only ends across that can: the other way round it would be less.
  bool turns_beyond_half() const;
  HXL3_g_node* common_plane() const;  // in which constraints hold both ends, see HXL3_common_planes

  bool depends_on(const HXL3_g_node& node) const;         // on where it touches that end
  bool is_redundant_to(const HXL3_g_node& circle) const;  // concerns the whole circle, not just its centre
  bool can_solve_end(const HXL3_g_node& node) const;  // that end can be placed by its centre and direction

  // --- Parameters of its ends: parameter nodes (p_node.h) ---

  virtual HXL3_p_node* parameter_p_node() const { return nullptr; }
  virtual int parameter_index() const { return 0; }
  int end_p_nodes(HXL3_p_node*& first, HXL3_p_node*& second) const;  // answers how many are fixed
  bool fix_help_point(const HXL3_g_node& end);
  void unfix_help_point(const HXL3_g_node& end);

  // The manager's own dimensions that keep its parameters where they are.
  std::vector<HXL3_d_node*> held_parameters() const;

  // --- For the caller, see caller_arrays.h; answers how many there are ---

  virtual int g_nodes(int room, HXL3_g_node** nodes, void** pointers) const;
  virtual int p_nodes(int room, HXL3_p_node** nodes, void** pointers);

  bool are_ends_exchanged = false;  // the application names the second one first
  bool has_fixed_p_node = false;    // a parameter node holds one of its parameters where it is
  bool was_satisfied = false;       // before. Until then it is new, and a loose part may turn over for it

 protected:
  mutable std::int32_t freedom_count_ = -1;  // -1: not counted yet

 private:
  HXL3_implied_directions directions_implied_by_distance() const;
  // The places where it ends on two geometries; `expected` apart, if they can be.
  struct end_places {
    end_places(const HXL3_d_node& d, const HXL3_g_node& end1, const HXL3_g_node& end2,
               const double* expected = nullptr);
    HXL3_help_point first, second;
  };

  void note_help_points() const;
  bool can_be_checked() const;
  bool sense_ok() const;
  bool sides_ok() const;
  bool flat_side_ok() const;
  bool directions_ok() const;
  bool is_value_met() const;
  bool is_angle_met() const;
  bool is_size_met(const HXL3_g_node& end1, const HXL3_g_node& end2) const;
  bool directions_in_sense() const;

  // Where its ends are, and on which sides they shall be: what was found there needn't be checked again.
  struct situation {
    std::uint32_t revision1 = 0, revision2 = 0;
    HXL3_drawn_sides sides = {};
    bool operator==(const situation&) const = default;
  };
  situation present_situation() const;
  void remember(bool is_met) const;

  // What is asked for most often stands together.
  std::int32_t type_;
  std::array<HXL3_g_node*, 2> ends_;
  mutable situation last_seen_;  // where it was checked
  mutable bool was_met_ = false;
  mutable HXL3_h_node first_half_;  // who reads a dimension may go on from it
  mutable HXL3_h_node second_half_;
};

inline HXL3_h_node* HXL3_h_node::partner() const {
  HXL3_h_node& first = d_node_.h_node_1();
  return this == &first ? &d_node_.h_node_2() : &first;
}
inline HXL3_g_node* HXL3_h_node::owner() const {
  return this == &d_node_.h_node_1() ? d_node_.g_node_1() : d_node_.g_node_2();
}
