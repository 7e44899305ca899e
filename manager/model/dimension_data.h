#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <memory>
#include <optional>

#include "foundation/heap_optional.h"
#include "foundation/pooled.h"
#include "model/internal_dimension.h"
#include "model/orientation_record.h"
#include "values/alignment_code.h"
#include "values/contact.h"

class HXL3_d_node;
enum class HXL3_help_need : std::int32_t;

// The sides on which the ends of a dimension lie, as read from the initial geometry: they select one of
// several solutions. The contact of a tangency isn't included, since it can move.
struct HXL3_drawn_sides {
  HXL3_half_space_pair half_space_pair;
  HXL3_alignment_value alignment_value = HXL3_alignment_value::none;
  HXL3_flat_side flat_side = HXL3_flat_side::none;
  HXL3_required_sides sides_to_face{};  // of surfaces with a specified orientation
  HXL3_position_code position_code;
  bool runs_side_by_side = false;  // see HXL3_plane_heights

  bool operator==(const HXL3_drawn_sides& other) const {  // compared as one number: this is called often
    return std::bit_cast<std::uint64_t>(*this) == std::bit_cast<std::uint64_t>(other);
  }
};

// The data of a constraint: its target value, its sides, and its help points.
//
// For a dimension of the application, the data are queried before an evaluation (reload_cache), and changed
// help points are reported after it. For an internal dimension they are given at its creation.
//
// Functions with a geometry as argument refer to the end of the dimension on that geometry.
class HXL3_dimension_data : public HXL3_drawn_sides, public HXL3_pooled {
 public:
  // Takes either an application pointer or an internal dimension. Without `type`, the type is that of the
  // internal dimension, or the application is queried for it. Radii and equations have no node and no
  // geometry here.
  HXL3_dimension_data(void* application_pointer, std::unique_ptr<HXL3_internal_dimension> internal,
                      const HXL3_d_node* node = nullptr, const HXL3_geometry* g1 = nullptr,
                      const HXL3_geometry* g2 = nullptr, std::optional<std::int32_t> type = {});
  HXL3_dimension_data(const HXL3_dimension_data&) = delete;
  HXL3_dimension_data& operator=(const HXL3_dimension_data&) = delete;

  void* application_pointer() const { return application_pointer_; }

  std::int32_t type() const { return type_; }
  std::int32_t type_class() const { return HXL3_dimension_type_class(type_); }

  // --- Requested values ---

  // Queries the application again (nodes/dimensions/dimension_reload.cpp). Returns whether its answers have
  // changed.
  bool reload_cache();

  double value() const { return value_holder_.value_or(request_.value); }
  bool has_alignment() const;  // whether it applies to this dimension
  HXL3_alignment alignment() const { return request_.alignment; }
  // Whether two planes face opposite ways, or have to turn so for the requested alignment.
  bool are_opposite(const HXL3_geometry& plane1, const HXL3_geometry& plane2) const;
  HXL3_surface_orientation surface_orientation() const { return request_.surface_orientation; }
  bool is_rigid() const { return request_.rigidity == HXL3_DIMENSION_RIGID; }
  HXL3_g_node* angle_axis() const { return request_.angle_axis ? *request_.angle_axis : nullptr; }
  HXL3_half_space half_space(const HXL3_geometry& end) const;
  // 0: none; 1, 2: positive, negative side of the first geometry; 3, 4: of the second.
  int half_space_code(const HXL3_geometry& g1, const HXL3_geometry& g2) const;

  // A solved value, which overrides the requested one.
  double& value_holder() { return value_holder_ ? *value_holder_ : value_holder_.emplace(0.0); }
  void clear_value_holder() { value_holder_.reset(); }

  // --- Sides (dimension_sides.cpp) ---

  // Returns the help points to the application's positions, and reads the sides from the present geometry.
  // The evaluation keeps them.
  void update(const HXL3_geometry& g1, const HXL3_geometry& g2);
  // For two ends that constraints keep in a common plane with this normal, see HXL3_find_flat_side.
  void update_flat_side(const HXL3_geometry& g1, const HXL3_geometry& g2, const HXL3_dir_3d& normal,
                        bool is_second_fixed);
  // Computes the position code, or clears it.
  void store_position_code(const HXL3_geometry& g1, const HXL3_geometry& g2, bool has_position);

  // The offset between the ends before a value of 0 brought them together: from the first to the second end,
  // or the axis of their angle. When the value is changed again, they separate in this direction, rotated
  // with the bodies.
  struct separation {
    HXL3_vec_3d offset;
    std::array<HXL3_orientation_record, 2> bodies;
  };
  const HXL3_heap_optional<separation>& last_separation() const { return last_separation_; }

  HXL3_drawn_sides& sides() { return *this; }
  const HXL3_drawn_sides& sides() const { return *this; }
  bool images_coincide = false;  // of a symmetry: an end lies in the mirror plane, so both ends coincide
  // The distance is measured at the specified help points, although it isn't the shortest distance there.
  bool keeps_places = false;
  bool has_parameter_nodes = false;  // for its help points, whose parameters are unknowns then
  std::shared_ptr<HXL3_g_node* const> common_plane;  // of both ends, see HXL3_common_planes
  HXL3_heap_optional<HXL3_contact> contact;          // of a tangency, see tangency.h

  // --- Help points ---

  HXL3_help_points help_status(const HXL3_geometry& end) const;
  bool is_to_centre(const HXL3_geometry& end) const { return help_status(end) == HXL3_DIM_TO_CENTRE; }
  const HXL3_dd_help_point* help_point_for(const HXL3_geometry& end) const;
  HXL3_dd_help_point* help_point_for(const HXL3_geometry& end);
  bool has_help_point_for(const HXL3_geometry& end) const { return help_point_for(end) != nullptr; }
  bool is_place_given(const HXL3_geometry& end) const;
  int n_help_points() const { return (ends_[0].help_point != nullptr) + (ends_[1].help_point != nullptr); }

  // These functions return false and write nothing if there is no such help point.
  bool copy_help_point_for(const HXL3_geometry& end, HXL3_help_point& place) const;
  bool help_parameters_for(const HXL3_geometry& end, double& t) const;
  bool help_uv_parameters_for(const HXL3_geometry& end, double& u, double& v) const;
  double help_parameter_for(const HXL3_geometry& end) const;
  // without a help point: the position of the geometry
  HXL3_vec_3d help_point_position(const HXL3_geometry& end) const;

  // Moves the help point of an end with HXL3_DIM_TO_HELP_POINT. `place` refers to the present position of the
  // geometry. With `ends_step`, the motion of the geometry is about to become part of its source data.
  void set_help_parameters_for(const HXL3_geometry& end, const HXL3_help_point& place,
                               bool ends_step = false);

  // Whether a parameter node fixes the help point.
  bool help_point_fixed_for(const HXL3_geometry& end) const;
  void fix_help_point_for(const HXL3_geometry& end);
  void unfix_help_point_for(const HXL3_geometry& end);

  // Of tangent surfaces whose contact is given: the help points start there, and no other one is searched
  // for.
  void start_at_contact(const HXL3_vec_3d& point, const HXL3_geometry& g1, const HXL3_geometry& g2);

  // --- Help points during an evaluation ---

  template <typename Step>
  void for_each_help_point(Step step) {
    for (HXL3_dimension_end& end : ends_)
      if (end.help_point) step(*end.help_point);
  }
  void reload_free_help_points();  // to the application's positions
  void reload_fixed_help_points();
  void reset_help_points();  // to the start of the step
  void reset_help_point_for(const HXL3_geometry& end);
  void undo_help_points();   // to the initial state
  void merge_help_points();  // to the previous state
  void commit_help_points();
  void output_help_points();  // reports changes to the application

  // --- Status. Only changes are reported ---

  void report_status(HXL3_d_node_status previous, HXL3_d_node_status current) const;

 private:
  const HXL3_dimension_end* end_for(const HXL3_geometry& g) const;
  HXL3_dimension_end* end_for(const HXL3_geometry& g);
  void record_separation();  // before the value becomes 0
  HXL3_help_need help_need(const HXL3_dimension_end& end) const;
  bool reload_half_space(HXL3_dimension_end& end);  // returns whether it has changed
  bool reload_end(HXL3_dimension_end& end);         // the same; call it after reload_half_space for both ends
  void reload_help_point(HXL3_dimension_end& end, HXL3_help_need need, const HXL3_vec_3d& given);
  HXL3_vec_3d find_start(const HXL3_dimension_end& end) const;
  void start_at_curve_contact(const HXL3_geometry& g1, const HXL3_geometry& g2);
  void report_help_point(const HXL3_dimension_end& end) const;

  std::optional<double> value_holder_;
  HXL3_dimension_request request_;
  std::array<HXL3_dimension_end, 2> ends_;
  HXL3_heap_optional<separation> last_separation_;
  const HXL3_d_node* node_;  // null for radii and equations
  void* application_pointer_;
  std::int32_t type_ = HXL3_DISTANCE;
  bool is_internal_;
};

// The side in a common plane with this normal. `is_second_fixed`: the reference point of a fixed line can lie
// far from the drawing, so the side is that of the other line's point.
HXL3_flat_side HXL3_find_flat_side(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                   const HXL3_dir_3d& normal, bool is_second_fixed);

// The sides on which the geometries lie, or have to lie if the application specifies them. For two axes: the
// side on which the first passes the second, seen along their common normal.
HXL3_half_space_pair HXL3_dimension_half_spaces(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                                const HXL3_geometry& g2);
