/*
 * Links kinds of geometry, single dimensions and relation classes through one mask. A caller gets
 * the mask for a type, then asks whether a dimension provides that likeness or whether two nodes
 * already have it.
 */
#include "search/search_mask.h"

#include "nodes/dimensions/d_node.h"

HXL3_search_mask HXL3_search_mask_of_type(HXL3_g_node_type type) {
  switch (type) {
    case HXL3_g_node_type::point: return HXL3_search_mask::point;
    case HXL3_g_node_type::line: return HXL3_search_mask::line;
    case HXL3_g_node_type::circle: return HXL3_search_mask::circle;
    case HXL3_g_node_type::plane: return HXL3_search_mask::plane;
    case HXL3_g_node_type::cylinder: return HXL3_search_mask::cylinder;
    case HXL3_g_node_type::sphere: return HXL3_search_mask::sphere;
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve: return HXL3_search_mask::curve;
    case HXL3_g_node_type::sweep_surface: return HXL3_search_mask::sweep_surface;
    case HXL3_g_node_type::parametric_surface: return HXL3_search_mask::surface;
    default: return HXL3_search_mask::radius;
  }
}

// The mask is compared as a whole value, not bit by bit: sphere (0x6) contains the bit of point
// (0x4), yet takes the default and not the case for point. No dimension matches `circle_in_plane`,
// so a cluster collected with it is the start node alone.
bool HXL3_matches_search_mask(const HXL3_d_node& d, HXL3_search_mask mask) {
  switch (mask) {
    case HXL3_search_mask::direction: return d.is_dimension(HXL3_PARALLEL);
    case HXL3_search_mask::point:
    case HXL3_search_mask::line: return d.makes_identical();
    case HXL3_search_mask::circle_in_plane: return false;
    default: return d.is_identity_making();
  }
}

bool HXL3_related_by_mask(const HXL3_g_node& a, HXL3_search_mask mask, const HXL3_g_node& b) {
  switch (mask) {
    case HXL3_search_mask::direction: return a.is_parallel(b);
    case HXL3_search_mask::radius: return a.same_radius_class(b);
    case HXL3_search_mask::plane: return a.geometry->shares_tag(*b.geometry);
    case HXL3_search_mask::circle_in_plane:
      return HXL3_g_node::same_centre(a, b) && a.geometry->shares_tag(*b.geometry);
    default: return HXL3_g_node::same_centre(a, b);
  }
}
