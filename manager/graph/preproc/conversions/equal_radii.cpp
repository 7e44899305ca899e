#include "foundation/timer.h"
#include "graph/preproc/classes/join_geometry.h"
#include "graph/preproc/preproc.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/quantities/equal_radius.h"

// Constraints on round geometry often say something about both its centre and its radius. These passes say it
// apart, by a constraint between the centres and a group of equal radii, since one can be found without the
// other.

namespace {

using kind = HXL3_g_node_type;

constexpr std::uint32_t around_axis = HXL3_kind_bit(kind::circle) | HXL3_kind_bit(kind::cylinder);

bool are_both(const HXL3_g_node& a, const HXL3_g_node& b, std::uint32_t kinds) {
  return a.has_type(kinds) && b.has_type(kinds);
}

}  // namespace

// What is concentric can only touch when it has one radius, but for a ball: that rests on a ring above or
// below it.
void HXL3_preproc::convert_conc_and_tang() {
  const HXL3_timer timer("HXL3_preproc::convert_conc_and_tang");
  if (!node_lists.seen.has_dimension(HXL3_TANGENT)) return;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    HXL3_g_node &a = *d.g_node_1(), &b = *d.g_node_2();
    if (!d.is_concentric() || !a.geometry->has_radius() || !b.geometry->has_radius()) continue;
    if (a.type != b.type && are_both(a, b, HXL3_kind_bit(kind::sphere) | HXL3_kind_bit(kind::circle)))
      continue;
    if (HXL3_d_node* tangent = a.find_open_d_node_to(b, HXL3_TANGENT)) {
      HXL3_make_equal_radius_group(a, b);
      tangent->make_pending();
    }
  }
}

// What lies on one another has one radius, and is concentric. Circles must have their plane in common too.
void HXL3_preproc::convert_to_equal_radius() {
  const HXL3_timer timer("HXL3_preproc::convert_to_equal_radius");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::round)) return;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    HXL3_g_node &a = *d.g_node_1(), &b = *d.g_node_2();
    if (!d.is_dimension(HXL3_COINCIDENT) || d.ends_not_open()) continue;
    if (!are_both(a, b, around_axis) && !are_both(a, b, HXL3_kind_bit(kind::sphere))) continue;
    HXL3_make_equal_radius_group(a, b);
    if (are_both(a, b, HXL3_kind_bit(kind::circle))) continue;
    HXL3_make_d_node(a, b, HXL3_CONCENTRIC, node_lists.d_nodes, d.symmetry_sign());
    d.make_pending();
  }
}

// --- Tangents inside geometry of the same radius ---

namespace {

// A circle counts as the cylinder that it is a section of. The axes shall be parallel, but may still lean.
HXL3_geometry endless(const HXL3_geometry& g, const HXL3_dir_3d& along) {
  return HXL3_geometry(g.solving_kind() == kind::circle ? kind::cylinder : g.solving_kind(),
                       HXL3_geometry_data(HXL3_ray_3d(g.position(), along), g.radius()));
}

bool touch_from_outside(const HXL3_d_node& tangent, const HXL3_g_node& a, const HXL3_g_node& b) {
  HXL3_surface_orientation facing = tangent.surface_orientation();
  const HXL3_dir_3d along = (a.geometry->has_direction() ? a : b).geometry->direction();
  if (!facing) facing = HXL3_tangency_side(endless(*a.geometry, along), endless(*b.geometry, along));
  return facing == HXL3_SURFACE_ORIENTATION_ANTI_ALIGN;
}

bool are_one_in_the_other(const HXL3_d_node& tangent) {
  const HXL3_g_node &a = *tangent.given_g_node_1(), &b = *tangent.given_g_node_2();
  if (!a.geometry->has_radius() || !b.geometry->has_radius()) return false;
  if (HXL3_g_node::same_centre(a, b) || !a.same_radius_class(b)) return false;
  if (a.geometry->has_direction() && b.geometry->has_direction() && !a.is_parallel(b)) return false;
  return !touch_from_outside(tangent, a, b);
}

// What the tangent comes to then.
void make_substitute(HXL3_d_node& tangent, HXL3_node_list& list) {
  HXL3_g_node &a = *tangent.given_g_node_1(), &b = *tangent.given_g_node_2();
  HXL3_g_node &end1 = *tangent.g_node_1(), &end2 = *tangent.g_node_2();
  if (a.type == b.type) {
    HXL3_make_same_centre(end1, end2, false);
    return;
  }
  const bool has_circle_on_sphere = are_both(a, b, HXL3_kind_bit(kind::circle) | HXL3_kind_bit(kind::sphere));
  if (!has_circle_on_sphere) {
    HXL3_make_d_node(end1, end2, HXL3_CONCENTRIC, list);
    return;
  }
  HXL3_d_node& made = HXL3_make_d_node(a, b, HXL3_COINCIDENT, list);
  if (!HXL3_g_node::same_centre(b, end1)) made.h_node_1().move_to_g_node(end1);
  if (!HXL3_g_node::same_centre(end1, end2)) made.h_node_2().move_to_g_node(end2);
}

}  // namespace

void HXL3_preproc::add_conc_to_eq_rad_and_tan() {
  const HXL3_timer timer("HXL3_preproc::add_conc_to_eq_rad_and_tan");
  if (!node_lists.seen.has_dimension(HXL3_TANGENT)) return;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (!d.is_dimension(HXL3_TANGENT) || d.is_set_aside() || !are_one_in_the_other(d)) continue;
    make_substitute(d, node_lists.d_nodes);
    d.make_pending();
  }
}
