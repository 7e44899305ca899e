#include "numeric/bodies/place_body.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/direct_placement.h"
#include "numeric/bodies/linked_bodies.h"
#include "numeric/bodies/single_body.h"

namespace {

// A radius that nobody asks for stays as it is where it can.
HXL3_placed iterate(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                    bool may_be_loose) {
  const bool may_keep_radius = may_be_loose && HXL3_may_have_any_radius(body);
  if (may_keep_radius && HXL3_single_body(body, constraints, size, true).place(true) == HXL3_placed::there)
    return HXL3_placed::there;
  return HXL3_single_body(body, constraints, size).place(may_be_loose);
}

}  // namespace

HXL3_placed HXL3_place_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                            bool may_be_loose) {
  if (may_be_loose || !HXL3_place_directly(body, constraints)) {
    const HXL3_placed found = iterate(body, constraints, size, may_be_loose);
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
