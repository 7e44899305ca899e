/*
 * Stores the places held as they were when the drag began, so that a body's motion since then is
 * enough to find them at any time.
 */
#include "drag/hand.h"

#include <algorithm>

#include "nodes/g_node.h"

HXL3_vec_3d HXL3_hand::at_start(const HXL3_g_node& body, const HXL3_vec_3d& place) {
  return body.geometry->motion_since_start().inverse().apply_to_point(place);
}

HXL3_vec_3d HXL3_hand::grip::place() const {
  return body->geometry->motion_since_start().apply_to_point(at_start);
}

HXL3_vec_3d HXL3_hand::place_held(const HXL3_g_node& body) const {
  // The body must have a grip, since the result of the search isn't tested.
  return std::ranges::find(grips_, &body, &grip::body)->place();
}
