/*
 * Tells which geometry is the image of another in a given mirror, by a map whose keys are the
 * places of both, so that anything in the same place finds the same answer.
 */
#include "graph/preproc/symmetry/mirror_images.h"

#include "nodes/relation_classes.h"
#include "nodes/star_nodes.h"

const void* HXL3_place_of(const HXL3_g_node& node) {
  return node.type == HXL3_g_node_type::circle ? HXL3_identity_of(node) : HXL3_centre_of(node);
}

void HXL3_mirror_images::add(const HXL3_symmetry_star& symmetry) {
  HXL3_g_node &first = *symmetry.arm1_g_node(), &second = *symmetry.arm2_g_node();
  const void* plane = HXL3_place_of(*symmetry.plane_g_node());
  // Entered from both elements, so that either finds the other. A key that is there already keeps
  // its first image.
  images_.try_emplace({HXL3_place_of(first), plane}, &second);
  images_.try_emplace({HXL3_place_of(second), plane}, &first);
}

HXL3_g_node* HXL3_mirror_images::find(const HXL3_g_node& node, const HXL3_g_node& plane) const {
  const auto known = images_.find({HXL3_place_of(node), HXL3_place_of(plane)});
  return known == images_.end() ? nullptr : known->second;
}

HXL3_g_node* HXL3_mirror_images::image_of(HXL3_g_node& node, const HXL3_g_node& plane) const {
  if (HXL3_g_node* image = find(node, plane)) return image;
  const bool is_on_mirror = node.type != HXL3_g_node_type::circle && node.is_incident(plane) != 0;
  return is_on_mirror ? &node : nullptr;
}
