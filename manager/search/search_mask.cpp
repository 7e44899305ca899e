#include "search/search_mask.h"

#include "nodes/d_node.h"

using mask_code = HXL3_search_mask;

mask_code HXL3_search_mask_of_type(HXL3_g_node_type type) {
  switch (type) {
    case HXL3_g_node_type::point: return mask_code::point;
    case HXL3_g_node_type::line: return mask_code::line;
    case HXL3_g_node_type::circle: return mask_code::circle;
    case HXL3_g_node_type::plane: return mask_code::plane;
    case HXL3_g_node_type::cylinder: return mask_code::cylinder;
    case HXL3_g_node_type::sphere: return mask_code::sphere;
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve: return mask_code::curve;
    case HXL3_g_node_type::sweep_surface: return mask_code::sweep_surface;
    case HXL3_g_node_type::parametric_surface: return mask_code::surface;
    default: return mask_code::radius;
  }
}

mask_code HXL3_half_edge_mask(const HXL3_h_node& half) {
  const HXL3_g_node& node = *half.owner();
  HXL3_d_node& d = half.d_node();
  const mask_code whole = HXL3_search_mask_of_type(node.type);
  if (d.is_identity_making() || d.depends_on(node)) return whole;
  const mask_code centre = HXL3_search_mask_of_type(node.geometry->centre_kind());
  // All that such a constraint says of a circle is where its plane lies.
  return whole != centre && d.dof() == 1 && d.is_redundant_to(node) ? mask_code::plane : centre;
}

bool HXL3_matches_search_mask(const HXL3_d_node& d, mask_code mask) {
  switch (mask) {
    case mask_code::direction: return d.is_dimension(HXL3_PARALLEL);
    case mask_code::point:
    case mask_code::line: return d.makes_identical();
    case mask_code::circle_in_plane: return false;
    default: return d.is_identity_making();
  }
}

bool HXL3_related_by_mask(const HXL3_g_node& a, mask_code mask, const HXL3_g_node& b) {
  switch (mask) {
    case mask_code::direction: return a.is_parallel(b);
    case mask_code::radius: return a.same_radius_class(b);
    case mask_code::plane: return a.geometry->shares_tag(*b.geometry);
    case mask_code::circle_in_plane:
      return HXL3_g_node::same_centre(a, b) && a.geometry->shares_tag(*b.geometry);
    default: return HXL3_g_node::same_centre(a, b);
  }
}
