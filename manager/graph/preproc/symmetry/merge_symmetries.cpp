#include <algorithm>
#include <map>

#include "graph/preproc/classes/join_geometry.h"
#include "graph/preproc/symmetry/mirror_images.h"
#include "model/relations.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "nodes/star_nodes.h"

namespace {

class merger {
 public:
  // Answers whether the symmetry was given up for one that was seen before.
  bool merge(HXL3_symmetry_star& symmetry) {
    HXL3_g_node &first = *symmetry.arm1_g_node(), &second = *symmetry.arm2_g_node();
    HXL3_g_node& plane = *symmetry.plane_g_node();
    if (first.n_parameters() > 0) return false;  // no class tells which of these are one
    const void *place = HXL3_place_of(first), *image = HXL3_place_of(second);
    if (place == image) return false;

    if (HXL3_g_node* known = images_.find(first, plane)) return give_up(symmetry, *known, second);
    if (HXL3_g_node* known = images_.find(second, plane)) return give_up(symmetry, *known, first);
    images_.add(symmetry);

    if (!has_one_mirror(first, second)) return false;
    const auto [known, is_new] = by_pair_.try_emplace(std::minmax(place, image), &plane);
    return !is_new && give_up(symmetry, *known->second, plane);
  }

 private:
  // Two planes mirror lines that cross onto each other, or circles about one centre. And what is in one place
  // has many mirrors.
  static bool has_one_mirror(const HXL3_g_node& first, const HXL3_g_node& second) {
    const bool has_centre = !first.geometry->has_direction() || first.type == HXL3_g_node_type::circle;
    if (has_centre) return !coincident(first.geometry->position(), second.geometry->position());
    return first.is_parallel(second) && !HXL3_same_place(*first.geometry, *second.geometry);
  }

  static bool give_up(HXL3_symmetry_star& symmetry, HXL3_g_node& geometry, HXL3_g_node& same) {
    HXL3_join_places(geometry, same);
    HXL3_settle_symmetry(symmetry);
    return true;
  }

  HXL3_mirror_images images_;
  std::map<std::pair<const void*, const void*>, HXL3_g_node*> by_pair_;  // the mirror, by places
};

}  // namespace

void HXL3_join_places(HXL3_g_node& a, HXL3_g_node& b) {
  HXL3_make_same_centre(a, b, true);
  if (a.type == HXL3_g_node_type::circle && !a.is_identical(b))
    HXL3_make_d_node(a, b, HXL3_COINCIDENT, HXL3_current_graph().d_nodes);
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
