/*
 * Finds the place of one body, directly where it mustn't be loose and that succeeds, and otherwise
 * through a single-body search; either way each constraint has to be met as given before the
 * answer is `there`.
 */
#include "numeric/bodies/place_body.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/direct_placement.h"
#include "numeric/bodies/single_body.h"

HXL3_placed HXL3_place_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                            bool may_be_loose) {
  if (may_be_loose || !HXL3_place_directly(body, constraints)) {
    HXL3_single_body alone(body, constraints, size);
    const HXL3_placed found = may_be_loose ? alone.place_loose() : alone.place();
    if (found != HXL3_placed::there) return found;
    if (HXL3_set_g_node* set = body.as_set_g_node()) set->rebase_free_members();
  }
  // Sides and senses may be asked that it doesn't have here.
  for (HXL3_d_node* d : constraints) {
    if (!d->is_met_as_given()) return HXL3_placed::lost;
    d->remember_met(true);
  }
  return HXL3_placed::there;
}
