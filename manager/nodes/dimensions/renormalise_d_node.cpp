/*
 * Keeps the two halves of a constraint that is cut by a split in step, through next_ and
 * is_active_. A new member is a ring of its own until join_ring pairs it. note_solved retires one
 * member, after which last_member finds the one that is left, and the value, the alignment and the
 * requeueing follow that one. While both are active, a value that isn't logical is measured on the
 * other side.
 */
#include "nodes/dimensions/renormalise_d_node.h"

#include <numbers>

#include "model/measure.h"
#include "model/relations.h"

HXL3_renormalise_d_node& HXL3_make_renormalise_d_node(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list,
                                                      std::int32_t type, bool at_boundary) {
  // Help points are needed as soon as one end has parameters, even if the other has none. A
  // boundary type takes precedence over this.
  const bool has_places = g1.n_parameters() > 0 || g2.n_parameters() > 0;
  HXL3_new_dimension dimension =
      at_boundary  ? HXL3_int_dim_tvb(type)
      : has_places ? HXL3_int_dim_tvhp(type, 0.0, *g1.geometry, *g2.geometry, nullptr, nullptr)
                   : HXL3_int_dim_tv(type);
  auto& made = *new HXL3_renormalise_d_node(std::move(dimension), g1, g2, list);
  made.reset();
  return made;
}

// --- The ring ---

void HXL3_renormalise_d_node::join_ring(HXL3_renormalise_d_node& other) {
  // Both links are set together, as the rest of the code relies on next_->next_ being this. Both
  // members must still be alone, or a former partner would keep its link to one of them.
  next_ = &other;
  other.next_ = this;
}

void HXL3_renormalise_d_node::destroy() {
  // The partner becomes a ring of its own, so it never follows a pointer to this node. It must
  // happen while next_ can still be read.
  next_->next_ = next_;
  HXL3_d_node::destroy();
}

HXL3_renormalise_d_node* HXL3_renormalise_d_node::last_member() {
  // A ring of one member also ends here, as it is compared with itself.
  if (is_active_ == next_->is_active_) return nullptr;
  return is_active_ ? this : next_;
}

// --- Its value ---

bool HXL3_renormalise_d_node::ends_at_help_points() const {
  // A distance may end at a place on the geometry that only the base class can find: on a circle
  // that the distance depends on, or on a geometry with parameters. One such end is enough.
  if (type_class() != HXL3_DISTANCE_LIKE) return false;
  const auto ends_at_one = [this](const HXL3_g_node& end) {
    const bool is_on_circle =
        end.type == HXL3_g_node_type::circle && is_dimension(HXL3_DISTANCE) && depends_on(end);
    return is_on_circle || end.geometry->n_parameters() > 0;
  };
  return ends_at_one(*g_node_1()) || ends_at_one(*g_node_2());
}

bool HXL3_renormalise_d_node::measure(double& value, const HXL3_geometry* g1, const HXL3_geometry* g2,
                                      bool try_hard, double expected, HXL3_help_point* help1,
                                      HXL3_help_point* help2) const {
  // Without help points the caller's geometries and the expected value are ignored, and the ends
  // are measured where they stand.
  if (ends_at_help_points()) return HXL3_d_node::measure(value, g1, g2, try_hard, expected, help1, help2);
  const HXL3_geometry &first = *g_node_1()->geometry, &second = *g_node_2()->geometry;
  return is_angle_like() ? HXL3_angle_between(first, second, value)
                         : HXL3_dimension_measure(first, type_class(), second, value);
}

bool HXL3_renormalise_d_node::required_value(double& value, bool circle_as_centre) const {
  value = 0.0;
  const bool are_both_active = is_active_ && next_->is_active_;
  if (are_both_active && is_logical()) return HXL3_d_node::required_value(value, circle_as_centre);
  // With both active or only the other one, the other is measured; with only this one active, this
  // one is. If both are retired, the choice falls on next_, and the check of its is_active_ makes
  // the call fail.
  const HXL3_renormalise_d_node& measured = is_active_ && !are_both_active ? *this : *next_;
  if (!measured.is_active_ || !measured.measure(value)) return false;
  // Reversed ends turn the angle by half a turn: 0.5 becomes about 3.64. The sum isn't brought
  // back into a range here.
  if (is_angle_like() && ends_reversed()) value += std::numbers::pi;
  return true;
}

bool HXL3_renormalise_d_node::known_value(double* value) const {
  double required;
  // The value only counts as known if the other side's ends can't move against each other. On
  // failure *value stays untouched, and a null pointer just asks whether it is known.
  if (!next_->is_between_fixed_or_set() || !required_value(required, false)) return false;
  if (value) *value = required;
  return true;
}

// Once a single member is left, the sides are those on which its geometry stands.
HXL3_alignment_code HXL3_renormalise_d_node::alignment_code_for(const HXL3_g_node& end) const {
  const bool has_radius = g_node_1()->geometry->has_radius() || g_node_2()->geometry->has_radius();
  if (is_active_ != next_->is_active_ && (has_radius || !is_logical())) {
    const HXL3_d_node& last = is_active_ ? *this : *next_;
    // The base class reads the sides from data_, so they must be taken from the remaining member
    // before it is called.
    data_->update(*last.g_node_1()->geometry, *last.g_node_2()->geometry);
  }
  return HXL3_d_node::alignment_code_for(end);
}

// The geometry of this side is laid onto the other: does the angle open the same way there?
bool HXL3_renormalise_d_node::angle_reversed_for(const HXL3_g_node& end) const {
  if (!is_angle_like() || (&end != g_node_1() && &end != g_node_2())) return false;
  HXL3_g_node* opposite = &end == g_node_1() ? given_g_node_2() : given_g_node_1();
  // The two members may list their ends in opposite order, so the partner's end that matches the
  // opposite one is looked up, not assumed.
  const bool is_end1 = next_->given_g_node_1()->as_basic_g_node() == opposite->as_basic_g_node();
  const HXL3_g_node &there = is_end1 ? *next_->g_node_1() : *next_->g_node_2(),
                    &target = is_end1 ? *next_->g_node_2() : *next_->g_node_1();

  const HXL3_dir_3d axis = target.geometry->direction();
  // This side is turned until its end points along the target, so that both cross products refer
  // to the same axis.
  const HXL3_rotation onto_target = HXL3_rotation_between(end.geometry->direction(), axis);
  const HXL3_vec_3d turn_there = cross(there.geometry->direction(), axis);
  const HXL3_vec_3d turn_here = cross(onto_target * opposite->geometry->direction(), axis);
  const double resolution = HXL3_angular_resolution();
  // A direction along the axis has no side to open to, and its cross product is too short to be
  // made a unit vector.
  if (length(turn_there) < resolution || length(turn_here) < resolution) return false;
  // With the axis along z, a direction x there and -x here give the turns -y and y. Their product
  // is -1, so the angle is reversed. A quarter turn, with product 0, counts as reversed too.
  return dot(unit(turn_there), unit(turn_here)) < resolution;
}

bool HXL3_renormalise_d_node::offset_vector(HXL3_vec_3d& offset) const {
  offset = HXL3_offset_between(*next_->g_node_1()->geometry, *next_->g_node_2()->geometry);
  return true;
}

// --- Solving ---

void HXL3_renormalise_d_node::requeue_linked(HXL3_g_node_list& list) {
  if (const HXL3_d_node* last = last_member())
    for (HXL3_g_node* end : {last->g_node_1(), last->g_node_2()}) end->requeue_with_relatives(list);
}

void HXL3_renormalise_d_node::note_solved() {
  // This must come first: last_member only finds the partner once the two states differ.
  is_active_ = false;
  if (HXL3_d_node* last = last_member()) last->mark_used_and_solved();
}

void HXL3_renormalise_d_node::use_last_member() {
  if (HXL3_d_node* last = last_member()) last->h_nodes_to_used();
}

void HXL3_renormalise_d_node::reopen_last_member() {
  if (HXL3_d_node* last = last_member()) last->reset_h_nodes();
}
