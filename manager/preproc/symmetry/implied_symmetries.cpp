/*
 * Spreads known symmetries to the geometry around them. For each symmetry, geometry tied to its
 * first arm is taken in turn; where its ties can be followed across the plane to geometry that is
 * tied alike, a new symmetry between the two is made and marked as derived from the first. The
 * results are appended to the same list, so the outer loop works through them as well and the
 * search spreads outward until nothing new turns up.
 */
#include <algorithm>
#include <unordered_set>

#include "model/internal_dimension.h"
#include "nodes/make_d_node.h"
#include "nodes/symmetric_d_node.h"
#include "preproc/symmetry/mirrored_place.h"
#include "preproc/symmetry/symmetries.h"
#include "search/dependencies.h"
#include "search/edge_collectors.h"

namespace {

// Looks around the elements of a symmetry for geometry that is tied to both in the same way.
class image_search {
 public:
  image_search(HXL3_symmetry_star& symmetry, HXL3_node_lists& lists)
      : symmetry_(symmetry), plane_(*symmetry.plane_g_node()), lists_(lists) {}

  HXL3_symmetries run() {
    HXL3_symmetries found;
    std::unordered_set<const HXL3_g_node*> tried;
    for (HXL3_g_node* neighbour : neighbours_of(*symmetry_.arm1_g_node())) {
      // A neighbour reached by two constraints is tried once. One that already has an image, or
      // lies on the plane and is its own, needs no new symmetry.
      if (!tried.insert(neighbour).second || image_of(*neighbour)) continue;
      if (HXL3_g_node* image = find_image(*neighbour)) found.push_back(&make_symmetry(*neighbour, *image));
    }
    return found;
  }

 private:
  // A constraint on a geometry, and the image of what it ties it to.
  struct mirrored_tie {
    const HXL3_d_node* constraint;
    HXL3_g_node* image;
  };

  // Constraints that the mirror carries over: those without a value, on positions.
  static bool is_carried_over(const HXL3_d_node& d) {
    return d.is_logical() && !d.is_star() && !d.is_angle_like();
  }
  static std::vector<HXL3_g_node*> neighbours_of(const HXL3_g_node& node) {
    std::vector<HXL3_g_node*> found;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
      if (is_carried_over(half.d_node())) found.push_back(half.partner()->owner());
    return found;
  }

  // Null means that no image is known, not that there is none. Geometry on the plane is its own
  // image. Otherwise an existing symmetry decides, also one of coincident geometry, provided that
  // its plane is in the same place as this one.
  HXL3_g_node* image_of(HXL3_g_node& node) const {
    if (node.type == HXL3_g_node_type::circle) return nullptr;
    if (node.is_incident(plane_)) return &node;
    HXL3_half_edges arms;
    HXL3_collect_edges_across_coincidences(node, HXL3_STAR_ARM, arms);
    for (const HXL3_h_node* half : arms) {
      const HXL3_star_node& star = *half->d_node().star_node();
      if (HXL3_g_node::same_centre(*star.plane_g_node(), plane_)) return star.other_arm_g_node(half->owner());
    }
    return nullptr;
  }

  HXL3_g_node* find_image(HXL3_g_node& node) const {
    const bool can_be_placed = node.type <= HXL3_g_node_type::sphere && !node.is_in_rigid_set();
    if (!can_be_placed) return nullptr;  // members go with their bodies
    std::vector<mirrored_tie> ties;
    // Each tie with a known image takes its freedoms away. With 3 freedoms, none of them rotation,
    // and two ties of 1 each, 1 is left and 1 > 0 gives up; a third tie brings it to 0 and the
    // search goes on.
    int freedoms = node.geometry->n_dof();
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
      if (!is_carried_over(half.d_node())) continue;
      if (HXL3_g_node* image = image_of(*half.partner()->owner())) {
        ties.push_back({&half.d_node(), image});
        freedoms -= half.d_node().dof();
      }
    }
    if (ties.empty() || freedoms > node.geometry->n_rotation_dof()) return nullptr;

    // Any of the tie images could supply the candidates; the one with the lowest h_count keeps
    // their number small. The test above makes sure that there is a tie, without which the result
    // of min_element couldn't be dereferenced.
    const mirrored_tie& rarest =
        *std::ranges::min_element(ties, {}, [](const mirrored_tie& tie) { return tie.image->h_count; });
    // The node itself turns up here when a tie leads to geometry on the plane, which is its own
    // image.
    for (HXL3_g_node* candidate : neighbours_of(*rarest.image))
      if (candidate != &node && is_image(node, *candidate, ties)) return candidate;
    return nullptr;
  }

  bool is_image(HXL3_g_node& node, HXL3_g_node& candidate, const std::vector<mirrored_tie>& ties) const {
    if (candidate.type != node.type || candidate.is_in_rigid_set() || !have_same_radius(node, candidate))
      return false;
    HXL3_mirrored_place place(node, candidate, plane_);
    // A direction that lies in the plane is its own reflection, so two parallel ones match without
    // a tie that says so.
    if (node.is_parallel(candidate) && node.is_direction_incident(plane_)) place.know_direction();
    // The first constraint of the same type that leads to the same place answers a tie. The break
    // keeps a second one like it from being counted for that tie again.
    for (const mirrored_tie& tie : ties)
      for (HXL3_h_node& half : HXL3_open_h_nodes(candidate))
        if (half.d_node().is_dimension(tie.constraint->dimension_type()) &&
            HXL3_g_node::same_centre(*half.partner()->owner(), *tie.image)) {
          place.add(half);
          break;
        }
    return place.is_certain();
  }

  static bool have_same_radius(const HXL3_g_node& a, const HXL3_g_node& b) {
    if (!a.geometry->has_radius() || a.same_radius_class(b)) return true;
    // Without a common radius class, equal radii count only if both geometries are fixed; others
    // may be equal just for now.
    return a.level() == HXL3_level::fixed && b.level() == HXL3_level::fixed &&
           a.geometry->radius() == b.geometry->radius();
  }

  HXL3_symmetry_star& make_symmetry(HXL3_g_node& node, HXL3_g_node& image) const {
    auto& made =
        *new HXL3_symmetric_d_node(HXL3_int_dim_tv(HXL3_SYMMETRIC), node, image, plane_, lists_.d_nodes);
    HXL3_derive_from_symmetry(&made, symmetry_);
    HXL3_share_component(node, image);
    made.reset();
    return *made.star;
  }

  HXL3_symmetry_star& symmetry_;
  HXL3_g_node& plane_;
  HXL3_node_lists& lists_;
};

}  // namespace

void HXL3_add_implied_symmetries(HXL3_symmetries& symmetries, HXL3_node_lists& lists) {
  // What is found leads to more.
  for (std::size_t i = 0; i < symmetries.size(); ++i) {
    if (symmetries[i]->arm1_g_node()->type == HXL3_g_node_type::circle) continue;
    // The insertion may reallocate the list, so it is walked by index, and the finds are gathered
    // in a list of their own first.
    const HXL3_symmetries found = image_search(*symmetries[i], lists).run();
    symmetries.insert(symmetries.end(), found.begin(), found.end());
  }
}
