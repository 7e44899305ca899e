/*
 * Puts the sweep surface first, whichever end it is, then accepts a coincident line, a tangent
 * plane, or a tangent cylinder parallel to the sweep. Without a sweep surface the answer is false.
 */
#include "preproc/parameters/sweep_contact.h"

bool HXL3_is_sweep_contact(const HXL3_d_node& contact) {
  const auto is_sweep = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::sweep_surface; };
  const HXL3_g_node *sweep = contact.g_node_1(), *other = contact.g_node_2();
  if (!is_sweep(sweep)) std::swap(sweep, other);
  if (!is_sweep(sweep)) return false;
  if (contact.is_dimension(HXL3_COINCIDENT)) return other->type == HXL3_g_node_type::line;
  return contact.is_dimension(HXL3_TANGENT) &&
         (other->geometry->is_plane() ||
          (other->type == HXL3_g_node_type::cylinder && other->is_parallel(*sweep)));
}
