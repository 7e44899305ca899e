/*
 * Adds symmetries that follow from those already in the list. For a known symmetry the search
 * takes what is logically tied to its first element and looks for a geometry with the same ties to
 * the images; HXL3_mirrored_place then decides whether the two must be mirror images. A pair that
 * passes gets a symmetric dimension, and its star goes into the caller's list and into images_ at
 * once, so that later tries can build on it. Rounds are repeated until one finds nothing.
 */
#include <algorithm>
#include <set>

#include "graph/preproc/symmetry/mirror_images.h"
#include "graph/preproc/symmetry/mirrored_place.h"
#include "model/internal_dimension.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/dimensions/symmetric_d_node.h"

namespace {

// Looks around the elements of symmetries for geometry that is tied to both in the same way.
class image_search {
 public:
  image_search(HXL3_symmetries& symmetries, HXL3_node_lists& lists)
      : symmetries_(symmetries), images_(symmetries), lists_(lists) {}

  void run() {
    // What is found leads to more.
    for (std::size_t known = 0; known < symmetries_.size();) {
      // Fixed for the round, since try_neighbour appends: from 3 symmetries with 2 found, the next
      // round looks at 5, and a round that finds none ends the loop.
      known = symmetries_.size();
      // Renewed in each round, as a pair that failed may succeed once more images are known.
      std::set<std::pair<const HXL3_g_node*, const void*>> tried;
      for (std::size_t i = 0; i < known; ++i) {
        const HXL3_symmetry_star& symmetry = *symmetries_[i];
        HXL3_g_node& plane = *symmetry.plane_g_node();
        for (HXL3_g_node* neighbour : neighbours_of(*symmetry.arm1_g_node()))
          if (tried.insert({neighbour, HXL3_place_of(plane)}).second) try_neighbour(*neighbour, plane);
      }
    }
  }

 private:
  // A constraint on a geometry, and the image of what it ties it to.
  struct mirrored_tie {
    const HXL3_d_node* constraint;
    HXL3_g_node* image;
  };

  // Constraints without a value, which the mirror carries over.
  static bool is_on_place(const HXL3_d_node& d) {
    return d.is_logical() && !d.is_star() && !d.is_angle_like();
  }
  static bool is_carried_over(const HXL3_d_node& d) {
    return is_on_place(d) || d.is_dimension(HXL3_PERPENDICULAR);
  }
  static std::vector<HXL3_g_node*> neighbours_of(const HXL3_g_node& node) {
    std::vector<HXL3_g_node*> found;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
      if (is_on_place(half.d_node())) found.push_back(half.partner()->owner());
    return found;
  }

  void try_neighbour(HXL3_g_node& node, HXL3_g_node& plane) {
    if (images_.image_of(node, plane)) return;
    HXL3_g_node* image = find_image(node, plane);
    if (!image) return;
    auto& made =
        *new HXL3_symmetric_d_node(HXL3_int_dim_tv(HXL3_SYMMETRIC), node, *image, plane, lists_.d_nodes);
    HXL3_share_component(node, *image);
    made.reset();
    made.enter_graph();
    symmetries_.push_back(made.star);
    images_.add(*made.star);
  }

  HXL3_g_node* find_image(HXL3_g_node& node, HXL3_g_node& plane) const {
    const bool can_be_placed = node.type <= HXL3_g_node_type::sphere && !node.is_in_rigid_set();
    if (!can_be_placed) return nullptr;  // members go with their bodies
    std::vector<mirrored_tie> ties;
    int freedoms = node.geometry->n_dof();
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
      if (!is_carried_over(half.d_node())) continue;
      if (HXL3_g_node* image = images_.image_of(*half.partner()->owner(), plane)) {
        ties.push_back({&half.d_node(), image});
        freedoms -= half.d_node().dof();
      }
    }
    // As many freedoms as there are rotations may be left, since is_image may find the direction
    // known. A point with 3 freedoms and two ties that take 2 each comes to -1 and goes on; with
    // one such tie 1 is left, and it is refused.
    if (ties.empty() || freedoms > node.geometry->n_rotation_dof()) return nullptr;

    const mirrored_tie& rarest = *std::ranges::min_element(ties, {}, [](const mirrored_tie& tie) {
      // False sorts before true, so a tie by place wins over a right angle even if its image has
      // more constraints: neighbours_of follows no perpendicular ones. Among equals, the image
      // with the shortest list is searched.
      return std::pair(!is_on_place(*tie.constraint), tie.image->h_count);
    });
    for (HXL3_g_node* candidate : neighbours_of(*rarest.image))
      if (candidate != &node && is_image(node, *candidate, plane, ties)) return candidate;
    return nullptr;
  }

  bool is_image(HXL3_g_node& node, HXL3_g_node& candidate, HXL3_g_node& plane,
                const std::vector<mirrored_tie>& ties) const {
    const bool are_known = node.level_not_0() && candidate.level_not_0();
    if (are_known || candidate.type != node.type || candidate.is_in_rigid_set() ||
        !have_same_radius(node, candidate))
      return false;
    HXL3_mirrored_place place(node, candidate, plane);
    if (node.is_parallel(candidate) && node.is_direction_incident(plane)) place.know_direction();
    // A tie without a counterpart is passed over, not refused; whether those found are enough is
    // for is_certain to say. The break lets a tie count once.
    for (const mirrored_tie& tie : ties)
      for (HXL3_h_node& half : HXL3_open_h_nodes(candidate))
        if (half.d_node().is_dimension(tie.constraint->dimension_type()) &&
            HXL3_are_in_one_place(*half.partner()->owner(), *tie.image)) {
          place.add(half);
          break;
        }
    return place.is_certain();
  }

  static bool have_same_radius(const HXL3_g_node& a, const HXL3_g_node& b) {
    if (!a.geometry->has_radius() || a.same_radius_class(b)) return true;
    // Outside one radius class, equal numbers count only if both are fixed, since a free radius
    // may still change.
    return a.level() == HXL3_level::fixed && b.level() == HXL3_level::fixed &&
           a.geometry->radius() == b.geometry->radius();
  }

  HXL3_symmetries& symmetries_;
  HXL3_mirror_images images_;
  HXL3_node_lists& lists_;
};

}  // namespace

void HXL3_add_implied_symmetries(HXL3_symmetries& symmetries, HXL3_node_lists& lists) {
  image_search(symmetries, lists).run();
}
