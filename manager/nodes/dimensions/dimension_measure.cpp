/*
 * Works out which value a dimension should have, which value the present geometry gives it, on
 * which sides its ends lie and where its help points are. The methods draw on the data record and
 * the geometry of the two ends, and without a record many fall back to a neutral answer such as 0.
 * Target and measured distance share the position code in the record: required_value can rewrite
 * it through recompute_position_code, whereas measure and the help points read it as it stands.
 * The order of these calls can therefore affect a result.
 */
#include "model/dimension_help_points.h"
#include "model/dimension_value.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

// The target value of a dimension, its sides, and its measured value.

// --- Target value ---

bool HXL3_d_node::stated_value(double& value) const {
  value = 0.0;
  const HXL3_dimension_data* record = dimension_data();
  if (!record || !has_value()) return false;
  value = record->value();
  return true;
}

bool HXL3_d_node::required_value(double& value, bool circle_as_centre) const {
  value = 0.0;
  const HXL3_dimension_data* record = dimension_data();
  // Between points there are no sides or radii to allow for. If the constraint has no value,
  // stated_value fails but leaves 0, which is then the target, and the answer is still true.
  if (record && joins_points()) {
    stated_value(value);
    return true;
  }
  if (!record) return false;
  value = HXL3_dimension_required_value(*record, *g_node_1()->geometry, *g_node_2()->geometry,
                                        recompute_position_code(circle_as_centre), circle_as_centre);
  return true;
}

// An end of the angle can't be its axis.
HXL3_g_node* HXL3_d_node::angle_axis() const {
  const HXL3_dimension_data* record = type_class() == HXL3_ANGLE_LIKE ? dimension_data() : nullptr;
  HXL3_g_node* axis = record ? record->angle_axis() : nullptr;
  return axis == g_node_1() || axis == g_node_2() ? nullptr : axis;
}

// --- Sides ---

HXL3_alignment_code HXL3_d_node::alignment_code() const {
  const HXL3_dimension_data* record = dimension_data();
  if (!record || joins_points()) return {};
  return HXL3_alignment_code::from_dimension(*record, *g_node_1()->geometry, *g_node_2()->geometry);
}

bool HXL3_d_node::brings_together(double value) const {
  // The sine treats 0 and π alike, since antiparallel directions leave no angle open either. At
  // π/2 it is 1, and the ends stay apart.
  return is_dimension(HXL3_ANGLE) ? HXL3_is_zero_angle(std::sin(value)) : HXL3_is_zero_length(value);
}

HXL3_vec_3d HXL3_d_node::separation_direction(const HXL3_g_node& end) const {
  double value = 0.0;
  if (!dimension_data() || !dimension_data()->last_separation() || !stated_value(value) ||
      brings_together(value))
    return {};

  // While the ends were together, one of them may have rotated alone. The offset follows the end that has
  // rotated less.
  const auto& [offset, bodies] = *dimension_data()->last_separation();
  const HXL3_rotation rotation1 = bodies[0].rotation_since(*g_node_1()),
                      rotation2 = bodies[1].rotation_since(*g_node_2());
  const auto cosine = [](const HXL3_rotation& rotation) { return HXL3_rotation_axis_angle(rotation).cosine; };
  // The smaller cosine belongs to the larger rotation. If end 1 has turned by 90° (cosine 0) and
  // end 2 by 10° (about 0.98), rotation2 carries the offset. With equal cosines it is rotation1.
  const HXL3_vec_3d rotated = (cosine(rotation1) < cosine(rotation2) ? rotation2 : rotation1) * offset;
  const bool is_opposite = &end != g_node_1();
  return is_opposite ? -rotated : rotated;
}

int HXL3_d_node::side_of_other_end(const HXL3_g_node& end) const {
  const HXL3_alignment_code code = alignment_code();
  // A code of 0 counts as in front, so the result is never 0.
  return (&end == g_node_2() ? code.end2 : code.end1) < 0 ? -1 : 1;
}

HXL3_g_node* HXL3_d_node::common_plane() const {
  const HXL3_dimension_data* record = dimension_data();
  return record && record->common_plane ? *record->common_plane : nullptr;
}

std::optional<HXL3_pla_3d> HXL3_d_node::side_plane_through(const HXL3_g_node& line) const {
  const HXL3_g_node* plane = common_plane();
  if (!plane || line.type != HXL3_g_node_type::line) return {};
  // The record needn't be tested again, because common_plane only returns a plane if there is one.
  const HXL3_flat_side side = dimension_data()->flat_side;
  if (side != HXL3_flat_side::left && side != HXL3_flat_side::right) return {};
  const bool is_first = &line == g_node_1();
  const HXL3_g_node &given = is_first ? *g_node_1() : *g_node_2(), &first = *g_node_1();
  // Two lines with opposite directions see each other on the same hand, so the stored side is kept
  // for the second one. It is also kept if end 1 isn't a line.
  bool is_left = side == HXL3_flat_side::left;
  // The side is stored for the first line. Seen from a second line with the same direction, it is the
  // opposite one.
  if (!is_first && first.type == HXL3_g_node_type::line)
    is_left ^= HXL3_direction_cosine(*first.geometry, *given.geometry) > 0.0;
  // With the normal of the plane along z and the line along x, the cross product is y: the left of
  // the line, seen from the tip of the normal. It can't vanish while the line lies in the plane.
  return HXL3_pla_3d(
      line.geometry->position(),
      oriented(!is_left, unit(cross(plane->geometry->direction(), line.geometry->direction()))));
}

HXL3_half_space HXL3_d_node::half_space_of(const HXL3_g_node& end) const {
  const HXL3_dimension_data* record = dimension_data();
  return record ? record->half_space(*end.geometry) : HXL3_HALF_SPACE_NOT_SPECIFIED;
}

int HXL3_d_node::half_space_code() const {
  const HXL3_dimension_data* record = dimension_data();
  return record && is_dimension(HXL3_DISTANCE)
             ? record->half_space_code(*g_node_1()->geometry, *g_node_2()->geometry)
             : 0;
}

bool HXL3_d_node::has_surface_orientation() const {
  const HXL3_dimension_data* record = dimension_data();
  if (!record || type_class() != HXL3_DISTANCE_LIKE) return false;
  // A plane counts in any case, another surface only if the dimension isn't measured to its
  // centre.
  const auto is_oriented = [record](const HXL3_geometry& g) {
    return g.is_plane() || (g.is_surface() && !record->is_to_centre(g));
  };
  return is_oriented(*g_node_1()->geometry) && is_oriented(*g_node_2()->geometry);
}

HXL3_position_code HXL3_d_node::position_code() const {
  const HXL3_dimension_data* record = dimension_data();
  return record ? record->position_code : HXL3_position_code{};
}

void HXL3_d_node::update_position_code() {
  if (data_ && !joins_points())
    data_->store_position_code(*g_node_1()->geometry, *g_node_2()->geometry, depends_on_help_points());
}

// Sides that the application specifies override those that were read from the geometry.
HXL3_position_code HXL3_d_node::recompute_position_code(bool circle_as_centre) const {
  const auto is_circle = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::circle; };
  const HXL3_g_node *end1 = g_node_1(), *end2 = g_node_2();
  const bool is_trial = HXL3_current_globals().undo_phase == 2;  // radii are perturbed in this phase
  // The stored code is returned unchanged here. A code found with perturbed radii, or with a
  // circle reduced to its centre, would otherwise remain in the record for later calls.
  if (!data_ || variable_link || is_trial || (circle_as_centre && (is_circle(end1) || is_circle(end2))))
    return position_code();
  // Although the method is const, this writes through data_ and changes what position_code returns
  // from now on.
  return data_->position_code = HXL3_dimension_requested_position(*data_, *end1->geometry, *end2->geometry,
                                                                  data_->position_code);
}

// --- Measured value ---

bool HXL3_d_node::measure(double& value) const {
  const HXL3_geometry &g1 = *g_node_1()->geometry, &g2 = *g_node_2()->geometry;
  // is_planar_angle is only true if there is an axis, so it can be dereferenced. If an end is
  // clearly inclined to the plane of rotation, the angle is measured without the axis.
  if (is_angle_like())
    return HXL3_angle_between(g1, g2, value, is_planar_angle() ? angle_axis()->geometry.get() : nullptr);
  const HXL3_dimension_data* record = dimension_data();
  return record ? HXL3_dimension_measured_distance(*record, value, g1, g2, position_code())
                : HXL3_closest_distance(g1, g2, value);
}

// --- Help points ---

bool HXL3_d_node::depends_on_help_points() const {
  const HXL3_dimension_data* record = dimension_data();
  return record && !joins_points() &&
         HXL3_dimension_uses_help_points(*record, *g_node_1()->geometry, *g_node_2()->geometry);
}

// Needs a data record, which the caller has to make sure of. Each point is first set up on its own
// geometry, and then both are updated together.
HXL3_d_node::help_point_pair::help_point_pair(const HXL3_d_node& d, const HXL3_g_node& end1,
                                              const HXL3_g_node& end2, const double* expected) {
  const HXL3_dimension_data& record = *d.dimension_data();
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  first = HXL3_help_point(g1, record.is_to_centre(g1));
  second = HXL3_help_point(g2, record.is_to_centre(g2));
  HXL3_update_help_points(record, g1, g2, d.position_code(), first, second, expected);
}

HXL3_help_point HXL3_d_node::help_point_on(const HXL3_g_node& end) const {
  const help_point_pair places(*this, *g_node_1(), *g_node_2());
  // A node that is not end 1 gets the second point, even if it isn't an end at all. That is why
  // help_point_position tests for an end first.
  return &end == g_node_1() ? places.first : places.second;
}

HXL3_vec_3d HXL3_d_node::help_point_position(const HXL3_g_node& end) const {
  const bool is_end = &end == g_node_1() || &end == g_node_2();
  return dimension_data() && is_end ? help_point_on(end).point() : HXL3_vec_3d();
}

void HXL3_d_node::move_help_points() {
  if (!data_ || data_->n_help_points() == 0) return;
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  // is_between_known can also hold because the ends are fixed, so the common rigid set is tested
  // separately. Without the test for null, two ends that have no rigid set would count as one
  // body.
  if (is_between_known() && g1.rigid_set() && g1.rigid_set() == g2.rigid_set()) {
    // The ends have moved as one rigid body: the help points move with them.
    for (const HXL3_geometry* g : {g1.geometry.get(), g2.geometry.get()}) {
      HXL3_help_point place(*g);
      if (HXL3_help_point_location(*g, *data_, place)) data_->set_help_parameters_for(*g, place, true);
    }
    return;
  }
  // The target is only passed on if the dimension is solved, as otherwise the geometry may not
  // match it. A logical constraint has the target 0.
  const bool is_solved = reported.current == HXL3_D_SOLVED;
  const double value = is_logical() ? 0.0 : data_->value();
  HXL3_dimension_refresh_help_points(*data_, *g1.geometry, *g2.geometry, position_code(),
                                     is_solved ? &value : nullptr);
}

double HXL3_d_node::end_parameter(const HXL3_g_node& end) const {
  const HXL3_dimension_data* record = dimension_data();
  if (!record) return 0.0;
  // A single parameter is read from the record as it was stored. In other cases both help points
  // are computed anew, and a node that isn't an end gets 0.
  if (end.n_parameters() == 1) return record->help_parameter_for(*end.geometry);
  const help_point_pair places(*this, *g_node_1(), *g_node_2());
  return &end == g_node_1() ? places.first.parameter() : &end == g_node_2() ? places.second.parameter() : 0.0;
}
