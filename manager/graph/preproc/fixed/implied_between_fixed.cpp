#include <algorithm>
#include <set>

#include "graph/preproc/preproc.h"
#include "model/relations.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "search/free_pieces.h"
#include "search/like_geometry.h"

// Fixed geometry needs no constraints to stay where it is. But the passes and stages go by constraints when
// they look for what is equal or parallel: a pin in two fixed holes has one concentricity too
// many, and that shows only if the holes are concentric in the graph too.

namespace {

// The directions of fixed geometry that one free piece touches, in pairs, each pair once.
class touched_directions {
 public:
  template <typename Step>
  void for_each_new(const HXL3_free_piece& piece, Step step) {
    std::vector<HXL3_g_node*> touched;
    for (HXL3_g_node* node : piece.fixed) {
      if (node->n_parameters() > 0 || !node->geometry->has_direction()) continue;
      HXL3_g_node& first = classes_.first_like(*node, node->component_number());
      if (std::ranges::find(touched, &first) == touched.end()) touched.push_back(&first);
    }
    for (std::size_t i = 0; i < touched.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        if (seen_.emplace(std::minmax(touched[i]->number, touched[j]->number)).second)
          step(*touched[j], *touched[i]);
  }

 private:
  HXL3_like_geometry classes_{HXL3_likeness::direction};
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

  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::directed)) return;
  touched_directions pairs;
  for (const HXL3_free_piece& piece : HXL3_free_pieces(node_lists.unknown_g_nodes))
    pairs.for_each_new(
        piece, [&](HXL3_g_node& a, HXL3_g_node& b) { HXL3_imply_perpendicular(a, b, node_lists.d_nodes); });
}
