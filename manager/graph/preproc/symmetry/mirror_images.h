#pragma once

#include <map>
#include <utility>

#include "graph/preproc/symmetry/symmetries.h"

// The same for all geometry that is in one place. Circles on one axis may still be apart.
const void* HXL3_place_of(const HXL3_g_node& node);
inline bool HXL3_are_in_one_place(const HXL3_g_node& a, const HXL3_g_node& b) {
  return HXL3_place_of(a) == HXL3_place_of(b);
}

// What the symmetries say is whose image, by the places of the geometry and of the mirror.
class HXL3_mirror_images {
 public:
  HXL3_mirror_images() = default;
  explicit HXL3_mirror_images(const HXL3_symmetries& symmetries) {
    for (const HXL3_symmetry_star* symmetry : symmetries) add(*symmetry);
  }
  void add(const HXL3_symmetry_star& symmetry);

  HXL3_g_node* find(const HXL3_g_node& node, const HXL3_g_node& plane) const;
  // The node itself, if it is its own image; null for none.
  HXL3_g_node* image_of(HXL3_g_node& node, const HXL3_g_node& plane) const;

 private:
  std::map<std::pair<const void*, const void*>, HXL3_g_node*> images_;
};
