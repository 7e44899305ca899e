/*
 * Prepares one node for a solve: where its geometry stands, its radius or value, and the
 * directions in which it may move. The constructor only reads the node. free_body then sets the
 * pivot and adds the freedoms of the kind that the caller names, which need not be the node's own
 * kind.
 */
#include "numeric/subdiagram_geometry_entry.h"

#include <span>

#include "nodes/g_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/v_node.h"

namespace {

// The empty geometry is static because a reference to it is returned.
const HXL3_geometry& geometry_of(HXL3_basic_g_node& node) {
  static const HXL3_geometry nothing;
  const HXL3_g_node* g_node = node.as_any_g_node();
  return g_node ? *g_node->geometry : nothing;
}

// The middle of a rigid set, so that a rotation doesn't carry it away.
HXL3_vec_3d pivot_of(HXL3_basic_g_node& node) {
  const HXL3_g_node* g_node = node.as_any_g_node();
  return g_node ? g_node->centroid() : HXL3_vec_3d();
}

// A radius counts only if it is declared. What has neither a value nor such a radius starts at 0.
double number_of(HXL3_basic_g_node& node) {
  if (const HXL3_variable_g_node* variable = node.as_variable_g_node()) return variable->value();
  const HXL3_geometry& geometry = geometry_of(node);
  return geometry.has_declared_radius() ? geometry.radius() : 0.0;
}

// Without those that map the geometry onto itself.
std::span<const HXL3_body_freedom> freedoms_of(HXL3_g_node_type kind) {
  using enum HXL3_body_freedom;
  // The translations have to stay in front: points and spheres take just the first three.
  static constexpr HXL3_body_freedom all[] = {along_1, along_2, along_3, about_1, about_2, about_3};
  static constexpr HXL3_body_freedom of_axis[] = {along_2, along_3, about_2, about_3};
  static constexpr HXL3_body_freedom of_circle[] = {along_1, along_2, along_3, about_2, about_3};
  static constexpr HXL3_body_freedom of_sweep[] = {along_2, along_3, about_1, about_2, about_3};
  static constexpr HXL3_body_freedom of_plane[] = {along_1, about_2, about_3};
  switch (kind) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: return std::span(all).first(3);
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: return of_axis;
    case HXL3_g_node_type::circle: return of_circle;
    case HXL3_g_node_type::plane: return of_plane;
    case HXL3_g_node_type::sweep_surface: return of_sweep;
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve:
    case HXL3_g_node_type::parametric_surface:
    case HXL3_g_node_type::set: return all;
    default: return {};
  }
}

}  // namespace

HXL3_subdiagram_geometry_entry::HXL3_subdiagram_geometry_entry(HXL3_basic_g_node& g_node)
    : node(g_node), body(geometry_of(g_node).has_direction()), place(geometry_of(g_node)) {
  // Both are equal at first, so change() reports no change of radius before a step.
  number.start = number.value = number_of(g_node);
}

// Steps depend a little on these axes. So they don't follow from where the parameter of a circle starts,
// which depends on earlier evaluations.
void HXL3_subdiagram_geometry_entry::free_body(double length_per_radian, HXL3_g_node_type kind) {
  std::array axes = HXL3_current_graph().reference_axes.axes();
  if (place.geometry().has_direction()) {
    // The lists above rely on this: for a plane, along_1 leads off it, while about_2 and about_3
    // tilt it.
    axes[0] = place.direction;
    complete_frame(axes[0], axes[1], axes[2]);
  }
  body.start_at(pivot_of(node));
  for (const HXL3_body_freedom freedom : freedoms_of(kind)) {
    const int i = static_cast<int>(freedom);
    // The enum has to run from along_1 to about_3: about_2 is number 4 and takes axes[1]. The
    // division makes the unknown of a rotation a length: at 50 per radian, a step of 5 turns by
    // 0.1.
    body.add_freedom({freedom, -1, i < 3 ? axes[i] : axes[i - 3] / length_per_radian});
  }
}
