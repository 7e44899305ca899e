#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <memory>
#include <optional>

#include "foundation/heap_optional.h"
#include "model/internal_dimension.h"
#include "model/orientation_record.h"
#include "values/alignment_code.h"
#include "values/contact.h"

class HXL3_d_node;
enum class HXL3_help_need : std::int32_t;

// Which of the mirror solutions a dimension means, as it was read off the geometry. A contact moves on by
// itself, and isn't in it.
struct HXL3_drawn_sides {
  HXL3_half_space_pair half_space_pair;
  HXL3_alignment_value alignment_value = HXL3_alignment_value::none;
  HXL3_flat_side flat_side = HXL3_flat_side::none;
  HXL3_required_sides sides_to_face{};  // of surfaces that face each other as asked
  HXL3_position_code position_code;
  bool runs_side_by_side = false;  // see HXL3_plane_stacks

  bool operator==(const HXL3_drawn_sides& other) const {  // at once, as they are often compared
    return std::bit_cast<std::uint64_t>(*this) == std::bit_cast<std::uint64_t>(other);
  }
};

// The record of a constraint: what is asked for, and where it ends on its geometries.
//
// A dimension of the application is asked for these facts once before an evaluation (reload_cache), and told
// after it where solving has moved its help points. One of the manager's own is given them when it is made.
//
// The functions that name a geometry ask about the end there.
class HXL3_dimension_data : public HXL3_drawn_sides {
 public:
  // Either the application's or the manager's own. Without a type it is that of the internal dimension, or
  // the application tells it. A radius or an equation has neither node nor geometry here.
  HXL3_dimension_data(void* application_pointer, std::unique_ptr<HXL3_internal_dimension> internal,
                      const HXL3_d_node* node = nullptr, const HXL3_geometry* g1 = nullptr,
                      const HXL3_geometry* g2 = nullptr, std::optional<std::int32_t> type = {});
  HXL3_dimension_data(const HXL3_dimension_data&) = delete;
  HXL3_dimension_data& operator=(const HXL3_dimension_data&) = delete;

  void* application_pointer() const { return application_pointer_; }

  std::int32_t type() const { return type_; }
  std::int32_t type_class() const { return HXL3_dimension_type_class(type_); }

  // --- What is asked for ---

  // Asks the application again (nodes/dimensions/dimension_reload.cpp). True when it wants something else.
  bool reload_cache();

  double value() const { return value_holder_.value_or(request_.value); }
  bool has_alignment() const;  // whether the application is asked for it
  HXL3_alignment alignment() const { return request_.alignment; }
  HXL3_surface_orientation surface_orientation() const { return request_.surface_orientation; }
  bool is_rigid() const { return request_.rigidity == HXL3_DIMENSION_RIGID; }
  HXL3_g_node* angle_axis() const { return request_.angle_axis ? *request_.angle_axis : nullptr; }
  HXL3_half_space half_space(const HXL3_geometry& end) const;
  // 1 and 2: positive and negative on the first geometry; 3 and 4: on the second; 0: none.
  int half_space_code(const HXL3_geometry& g1, const HXL3_geometry& g2) const;

  // A solved value, which then goes before the one that is asked for.
  double& value_holder() { return value_holder_ ? *value_holder_ : value_holder_.emplace(0.0); }
  void clear_value_holder() { value_holder_.reset(); }

  // --- Which of the mirror solutions is meant (dimension_sides.cpp) ---

  // Reads the codes off the present geometry, for evaluations to stay with that solution, after the help
  // points have returned to where the application has them.
  void update(const HXL3_geometry& g1, const HXL3_geometry& g2);
  // Where constraints hold both ends in a plane with this normal.
  void update_flat_side(const HXL3_geometry& g1, const HXL3_geometry& g2, const HXL3_dir_3d& normal);
  // Without `has_position` there is nothing to tell.
  void store_position_code(const HXL3_geometry& g1, const HXL3_geometry& g2, bool has_position);

  // How its ends lay apart before its value brought them together: from the first to the second, or the axis
  // of their angle. They part that way again, as it has turned with them since.
  struct separation {
    HXL3_vec_3d way;
    std::array<HXL3_orientation_record, 2> bodies;
  };
  const HXL3_heap_optional<separation>& last_separation() const { return last_separation_; }

  HXL3_drawn_sides& sides() { return *this; }
  const HXL3_drawn_sides& sides() const { return *this; }
  bool images_coincide = false;  // of a symmetry: an end lies in the mirror, so both are one
  // It is measured at its places, which are given, though others are nearer.
  bool keeps_places = false;
  bool has_parameter_nodes = false;                  // of its places, which are solved for then
  std::shared_ptr<HXL3_g_node* const> common_plane;  // see HXL3_common_planes
  HXL3_heap_optional<HXL3_contact> contact;          // of a tangency, see tangency.h

  // --- Where it ends on a geometry ---

  HXL3_help_points help_status(const HXL3_geometry& end) const;
  bool is_to_centre(const HXL3_geometry& end) const { return help_status(end) == HXL3_DIM_TO_CENTRE; }
  const HXL3_dd_help_point* help_point_for(const HXL3_geometry& end) const;
  HXL3_dd_help_point* help_point_for(const HXL3_geometry& end);
  bool has_help_point_for(const HXL3_geometry& end) const { return help_point_for(end) != nullptr; }
  bool is_place_given(const HXL3_geometry& end) const;
  int n_help_points() const { return (ends_[0].help_point != nullptr) + (ends_[1].help_point != nullptr); }

  // Each is false, and writes nothing, where there is no such help point.
  bool copy_help_point_for(const HXL3_geometry& end, HXL3_help_point& place) const;
  bool help_parameters_for(const HXL3_geometry& end, double& t) const;
  bool help_uv_parameters_for(const HXL3_geometry& end, double& u, double& v) const;
  double help_parameter_for(const HXL3_geometry& end) const;
  HXL3_vec_3d help_point_position(const HXL3_geometry& end) const;  // or else the position of the geometry

  // As long as the dimension ends at the help point. The place is on the geometry as it now stands. With
  // `ends_step` it is kept for when the source of the geometry has been moved there too.
  void set_help_parameters_for(const HXL3_geometry& end, const HXL3_help_point& place,
                               bool ends_step = false);

  // By a parameter node.
  bool help_point_fixed_for(const HXL3_geometry& end) const;
  void fix_help_point_for(const HXL3_geometry& end);
  void unfix_help_point_for(const HXL3_geometry& end);

  // --- Its own help points in the course of an evaluation ---

  template <typename Step>
  void for_each_help_point(Step step) {
    for (HXL3_dimension_end& end : ends_)
      if (end.help_point) step(*end.help_point);
  }
  void reload_free_help_points();   // to where the application has them
  void reload_fixed_help_points();  // the others
  void reset_help_points();         // back, for a new attempt
  void reset_help_point_for(const HXL3_geometry& end);
  void undo_help_points();   // to the initial state
  void merge_help_points();  // to the previous state
  void commit_help_points();
  void output_help_points();  // tells the application what has moved

  // --- Statuses, for a dimension of the application; the same status isn't news ---

  void report_status(HXL3_d_node_status previous, HXL3_d_node_status current) const;

 private:
  const HXL3_dimension_end* end_for(const HXL3_geometry& g) const;
  HXL3_dimension_end* end_for(const HXL3_geometry& g);
  void record_separation();  // before they come together
  HXL3_help_need help_need(const HXL3_dimension_end& end) const;
  bool reload_half_space(HXL3_dimension_end& end);  // the same answer
  bool reload_end(HXL3_dimension_end& end);         // the same; the places depend on the half spaces
  void reload_help_point(HXL3_dimension_end& end, HXL3_help_need need, const HXL3_vec_3d& told);
  HXL3_vec_3d find_place(const HXL3_dimension_end& end) const;
  void begin_where_curves_touch(const HXL3_geometry& g1, const HXL3_geometry& g2);
  void report_help_point(const HXL3_dimension_end& end) const;

  std::optional<double> value_holder_;
  HXL3_dimension_request request_;
  std::array<HXL3_dimension_end, 2> ends_;
  HXL3_heap_optional<separation> last_separation_;
  const HXL3_d_node* node_;  // null for constraints that aren't dimensions
  void* application_pointer_;
  std::int32_t type_ = HXL3_DISTANCE;
  bool is_internal_;
};

// In a plane in which both lie.
HXL3_flat_side HXL3_find_flat_side(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                   const HXL3_dir_3d& normal);

// The sides on which the geometries now lie, or shall lie as the application wants it. Of two axes it is the
// side on which the first passes the second, seen along their common normal.
HXL3_half_space_pair HXL3_dimension_half_spaces(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                                const HXL3_geometry& g2);
