#include <algorithm>
#include <map>

#include "driver/idimension_system.h"
#include "nodes/make_d_node.h"
#include "nodes/relation_classes.h"
#include "nodes/star_nodes.h"
#include "preproc/symmetry/symmetries.h"
#include "search/dependencies.h"
#include "search/join_geometry.h"

namespace {

// What geometry has in common that is in one place. Circles on one axis may still be apart.
const void* place_of(const HXL3_g_node& node) {
  const void* shared = node.type == HXL3_g_node_type::circle
                           ? static_cast<const void*>(node.identity_class_record())
                           : node.same_centre_class_record();
  return shared ? shared : &node;
}

class merger {
 public:
  // Answers whether the symmetry was given up for one that was seen before.
  bool merge(HXL3_symmetry_star& symmetry) {
    HXL3_g_node &first = *symmetry.arm1_g_node(), &second = *symmetry.arm2_g_node();
    HXL3_g_node& plane = *symmetry.plane_g_node();
    const void *place = place_of(first), *image = place_of(second);
    if (place == image) return false;

    for (const auto& [element, other] : {std::pair(&first, &second), std::pair(&second, &first)}) {
      const auto [known, is_new] =
          images_.try_emplace({place_of(plane), place_of(*element)}, seen{&symmetry, other});
      if (!is_new && known->second.symmetry != &symmetry)
        return give_up(symmetry, *known->second.symmetry, *known->second.geometry, *other);
    }
    if (!has_one_mirror(first, second)) return false;
    const auto [known, is_new] = planes_.try_emplace(std::minmax(place, image), seen{&symmetry, &plane});
    return !is_new && give_up(symmetry, *known->second.symmetry, *known->second.geometry, plane);
  }

 private:
  struct seen {
    HXL3_symmetry_star* symmetry;
    HXL3_g_node* geometry;
  };
  using pair_of_places = std::pair<const void*, const void*>;

  // Two planes mirror lines that cross onto each other.
  static bool has_one_mirror(const HXL3_g_node& first, const HXL3_g_node& second) {
    return !first.geometry->has_direction() || first.type == HXL3_g_node_type::circle ||
           first.is_parallel(second);
  }

  static bool give_up(HXL3_symmetry_star& symmetry, HXL3_symmetry_star& kept, HXL3_g_node& geometry,
                      HXL3_g_node& same) {
    HXL3_join_places(geometry, same, symmetry);
    HXL3_record_dependency(*kept.arm_1, *symmetry.arm_1);
    HXL3_settle_symmetry(symmetry);
    return true;
  }

  std::map<pair_of_places, seen> images_;  // by plane and element: the other element
  std::map<pair_of_places, seen> planes_;  // by both elements
};

}  // namespace

void HXL3_join_places(HXL3_g_node& a, HXL3_g_node& b, HXL3_symmetry_star& reason) {
  for (HXL3_d_node* made : HXL3_make_same_centre(a, b, true)) HXL3_derive_from_symmetry(made, reason);
  if (a.type != HXL3_g_node_type::circle || a.is_identical(b)) return;
  HXL3_node_list& dimensions = HXL3_current_hxl3_globals().driver->node_lists.d_nodes;
  HXL3_derive_from_symmetry(&HXL3_make_d_node(a, b, HXL3_COINCIDENT, dimensions), reason);
}

void HXL3_merge_symmetries(HXL3_symmetries& symmetries) {
  // What becomes one may make others repeat each other.
  for (bool has_merged = true; has_merged;) {
    HXL3_drop_settled(symmetries);
    merger by_place;
    has_merged = false;
    for (HXL3_symmetry_star* symmetry : symmetries) has_merged |= by_place.merge(*symmetry);
  }
}
