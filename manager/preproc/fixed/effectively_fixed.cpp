/*
 * Finds free geometry that known geometry holds in place, and states how it relates to fixed
 * geometry in the same piece and to other such geometry. Nodes are placed first, then compared,
 * and only then released. Nothing happens without contacts.
 */
#include "preproc/fixed/effectively_fixed.h"

#include "foundation/timer.h"
#include "nodes/each_node.h"
#include "preproc/classes/join_geometry.h"
#include "preproc/fixed/held_by_known.h"
#include "preproc/preproc.h"
#include "search/free_pieces.h"
#include "search/like_geometry.h"

namespace {

// Says how the free geometry that is held in place stands to the fixed geometry, and to one another.
void relate(const HXL3_free_piece& piece, const HXL3_planes_of_known_circles& known_planes,
            HXL3_node_list& list) {
  std::vector<HXL3_g_node*> placed, related;
  for (HXL3_g_node* node : piece.free)
    if (HXL3_place_effectively_fixed(*node, known_planes)) placed.push_back(node);
  if (placed.empty()) return;

  HXL3_like_geometry centres(HXL3_likeness::centre);
  // Only the first fixed node with each centre is kept, so that no relation is stated twice.
  for (HXL3_g_node* node : piece.fixed)
    if (&centres.first_like(*node) == node) related.push_back(node);
  for (HXL3_g_node* node : placed) {
    HXL3_g_node& same_centre = centres.first_like(*node);
    // Joined to the earlier node instead of related, so it isn't compared with later ones either.
    if (&same_centre != node) {
      HXL3_make_same_centre(same_centre, *node, false);
      continue;
    }
    for (HXL3_g_node* other : related) HXL3_add_implied_fixed_constraints(*node, *other, list);
    related.push_back(node);
  }
  // Ends the temporary places, which all comparisons above needed.
  for (HXL3_g_node* node : placed) node->start_step();
}

}  // namespace

void HXL3_preproc::constrain_effective_fixed() {
  const HXL3_timer timer("HXL3_preproc::constrain_effective_fixed");
  if (!node_lists.seen.has_contact()) return;
  const HXL3_planes_of_known_circles known_planes(node_lists.unknown_g_nodes);
  for (const HXL3_free_piece& piece : HXL3_free_pieces(node_lists.unknown_g_nodes))
    if (!piece.fixed.empty()) relate(piece, known_planes, node_lists.d_nodes);
}
