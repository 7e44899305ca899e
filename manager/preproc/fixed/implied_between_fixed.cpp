#include <algorithm>
#include <set>

#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "preproc/preproc.h"
#include "search/free_pieces.h"
#include "search/like_geometry.h"

// Fixed geometry needs no constraints to stay where it is. But the passes and stages go by constraints when
// they look for what is equal, parallel or in contact: a pin in two fixed holes has one concentricity too
// many, and that shows only if the holes are concentric in the graph too.

namespace {

// The pairs of fixed geometry that one free piece touches, each once. Of like geometry only the first counts.
class touched_pairs {
 public:
  explicit touched_pairs(HXL3_likeness likeness)
      : is_directional_(likeness == HXL3_likeness::direction), classes_(likeness) {}

  template <typename Step>
  void for_each_new(const HXL3_free_piece& piece, Step step) {
    std::vector<HXL3_g_node*> touched;
    for (HXL3_g_node* node : piece.fixed) {
      if (node->n_parameters() > 0 || (is_directional_ && !node->geometry->has_direction())) continue;
      HXL3_g_node& first = classes_.first_like(*node, node->component_number());
      if (std::ranges::find(touched, &first) == touched.end()) touched.push_back(&first);
    }
    for (std::size_t i = 0; i < touched.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        if (seen_.emplace(std::minmax(touched[i]->number, touched[j]->number)).second)
          step(*touched[j], *touched[i]);
  }

 private:
  const bool is_directional_;
  HXL3_like_geometry classes_;
  std::set<std::pair<int, int>> seen_;
};

}  // namespace

void HXL3_preproc::imply_between_fixed() {
  HXL3_like_geometry centres(HXL3_likeness::centre), directions(HXL3_likeness::direction);
  for (HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes)) {
    if (node.level() != HXL3_level::fixed || node.h_count == 0) continue;
    const int component = node.component_number();
    HXL3_g_node& same_centre = centres.first_like(node, component);
    if (&same_centre != &node) HXL3_imply_concentric(same_centre, node, node_lists.d_nodes);
    if (!node.geometry->has_direction()) continue;
    HXL3_g_node& parallel = directions.first_like(node, component);
    if (&parallel != &node) HXL3_imply_parallel(parallel, node, node_lists.d_nodes);
  }

  // Points have nothing else in common.
  constexpr std::uint32_t more_than_points =
      HXL3_kinds_seen::directed | HXL3_kinds_seen::round | HXL3_kinds_seen::evaluated;
  if (!node_lists.seen.has_geometry(more_than_points)) return;
  touched_pairs places(HXL3_likeness::whole), pairs_of_directions(HXL3_likeness::direction);
  for (const HXL3_free_piece& piece : HXL3_free_pieces(node_lists.unknown_g_nodes)) {
    places.for_each_new(piece, [&](HXL3_g_node& a, HXL3_g_node& b) {
      const int component = a.component_number();
      if (&centres.first_like(a, component) != &centres.first_like(b, component))
        HXL3_imply_contact(a, b, node_lists.d_nodes);
    });
    pairs_of_directions.for_each_new(
        piece, [&](HXL3_g_node& a, HXL3_g_node& b) { HXL3_imply_perpendicular(a, b, node_lists.d_nodes); });
  }
}

void HXL3_preproc::add_fixed_angles() {
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::directed)) return;
  touched_pairs pairs_of_directions(HXL3_likeness::direction);
  for (const HXL3_free_piece& piece : HXL3_free_pieces(node_lists.unknown_g_nodes))
    pairs_of_directions.for_each_new(piece, [&](HXL3_g_node& a, HXL3_g_node& b) {
      double angle = 0.0;
      if (!HXL3_directions_perpendicular(*a.geometry, *b.geometry) &&
          HXL3_angle_between(*a.geometry, *b.geometry, angle))
        HXL3_make_d_node_valued(a, b, HXL3_ANGLE, angle, node_lists.d_nodes);
    });
}
