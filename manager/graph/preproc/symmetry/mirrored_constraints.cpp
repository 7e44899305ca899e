#include <utility>

#include "graph/preproc/symmetry/mirror_images.h"
#include "nodes/star_nodes.h"

// What ties one element to its surroundings ties the other to the images of these, and needn't be said again.
// So the element that has more constraints is placed by them, and the other one follows it.

namespace {

int freedoms_left_by_constraints(const HXL3_g_node& element) {
  int left = element.free_dof();
  for (const HXL3_h_node& half : HXL3_open_h_nodes(element)) left -= half.d_node().dof();
  return left;
}

bool can_be_repeated(const HXL3_d_node& d) {
  return d.is_logical() && !d.is_star() && !d.makes_identical() && !d.is_dimension(HXL3_PARALLEL);
}

HXL3_d_node* find_repeated(const HXL3_d_node& d, const HXL3_g_node& a, const HXL3_g_node& b) {
  if (a.h_count > b.h_count) return find_repeated(d, b, a);
  for (const HXL3_h_node& half : HXL3_open_h_nodes(a)) {
    HXL3_d_node& other = half.d_node();
    if (&other != &d && other.list() == d.list() && other.is_dimension(d.dimension_type()) &&
        HXL3_are_in_one_place(*half.partner()->owner(), b))
      return &other;
  }
  return nullptr;
}

}  // namespace

void HXL3_retire_mirrored_constraints(const HXL3_symmetries& symmetries) {
  const HXL3_mirror_images images(symmetries);
  for (HXL3_symmetry_star* symmetry : symmetries) {
    HXL3_g_node *leader = symmetry->arm1_g_node(), *follower = symmetry->arm2_g_node();
    if (freedoms_left_by_constraints(*leader) > freedoms_left_by_constraints(*follower))
      std::swap(leader, follower);
    for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(*follower))) {
      HXL3_d_node& d = half.d_node();
      if (!can_be_repeated(d)) continue;
      const HXL3_g_node* image = images.image_of(*half.partner()->owner(), *symmetry->plane_g_node());
      HXL3_d_node* repeated = image ? find_repeated(d, *leader, *image) : nullptr;
      if (repeated) (d.is_given_between_fixed_or_set() ? *repeated : d).make_pending();
    }
  }
}
