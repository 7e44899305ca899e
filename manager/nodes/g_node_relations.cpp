/*
 * Compares the relation numbers stored with two geometries, so no positions are calculated here.
 * Centre, identity, radius and parallel queries share one test for equal class numbers.
 * Perpendicularity instead looks up the pair of parallel classes in a global table, so one mark
 * covers all members of both classes.
 */
#include "model/class_pair_table.h"
#include "nodes/g_node.h"

// The relations that the constraints imply between geometries, told by the numbers of their relation classes.

namespace {

// Number 0 means no class: two different nodes with 0 and 0 are unrelated, while 4 and 4 match. A
// node matches itself even with 0.
bool in_one_class(const HXL3_g_node& a, const HXL3_g_node& b, std::int32_t HXL3_relation_numbers::*kind) {
  const std::int32_t number = a.geometry->relations().*kind;
  return &a == &b || (number != 0 && number == b.geometry->relations().*kind);
}

bool have_directions(const HXL3_g_node& a, const HXL3_g_node& b) {
  return a.geometry->has_direction() && b.geometry->has_direction();
}

const HXL3_class_pair_table& direction_pairs() { return *HXL3_current_globals().class_pair_table; }

}  // namespace

bool HXL3_g_node::same_centre(const HXL3_g_node& a, const HXL3_g_node& b) {
  return in_one_class(a, b, &HXL3_relation_numbers::same_centre_class);
}

bool HXL3_g_node::is_identical(const HXL3_g_node& other) const {
  return in_one_class(*this, other, &HXL3_relation_numbers::identity_class);
}

bool HXL3_g_node::same_radius_class(const HXL3_g_node& other) const {
  return in_one_class(*this, other, &HXL3_relation_numbers::radius_class);
}

// A node without a direction isn't parallel even to itself.
bool HXL3_g_node::is_parallel(const HXL3_g_node& other) const {
  return have_directions(*this, other) && in_one_class(*this, other, &HXL3_relation_numbers::parallel_class);
}

bool HXL3_g_node::is_perpendicular(const HXL3_g_node& other) const {
  return have_directions(*this, other) &&
         direction_pairs().is_marked(geometry->parallel_class(), other.geometry->parallel_class());
}

bool HXL3_g_node::same_geometry_mark(const HXL3_g_node& other) const {
  return geometry->same_geometry_mark(*other.geometry);
}

// Two geometries of the same kind outside these four still give false.
bool HXL3_g_node::compatible_types(const HXL3_g_node& other) const {
  switch (geometry->surface_centre_kind()) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::circle:
    case HXL3_g_node_type::plane:
      return geometry->surface_centre_kind() == other.geometry->surface_centre_kind();
    default: return false;
  }
}
