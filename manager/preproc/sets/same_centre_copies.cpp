/*
 * Joins two rigid sets at a shared centre again, where copied constraints whose ends are no longer
 * open had said so. For each such copy it looks for a member of the other set in the same class
 * and opens or makes a direct join to it. One constraint on the former path between the two is
 * then made pending, so that the join replaces a link rather than adding one.
 */
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/relation_classes.h"
#include "preproc/preproc.h"
#include "search/masked_paths.h"

// The constraints of a rigid set may have been copied to a member that has the same centre as another one.
// When the copies have left the graph, nothing there says any more that the two sets share that centre.

namespace {

bool is_copy_out_of_graph(HXL3_d_node& d) { return d.source() != &d && d.ends_not_open(); }

struct pair_constraints {
  HXL3_d_node* same_centre = nullptr;
  HXL3_d_node* parallel = nullptr;
};

// Takes the first match of each kind, open or not, so that join_pair can reopen a constraint
// instead of making a second one.
pair_constraints find_between(const HXL3_g_node& a, const HXL3_g_node& b) {
  const HXL3_search_mask same_centre = HXL3_search_mask_of_type(a.geometry->surface_centre_kind());
  pair_constraints found;
  for (const HXL3_h_node& half : a.h_nodes) {
    HXL3_d_node& d = half.d_node();
    if (half.partner()->owner() != &b) continue;
    if (!found.same_centre && HXL3_matches_search_mask(d, same_centre))
      found.same_centre = &d;
    else if (!found.parallel && d.is_dimension(HXL3_PARALLEL))
      found.parallel = &d;
  }
  return found;
}

// Has the pair joined by open constraints. False when it was.
bool join_pair(HXL3_g_node& a, HXL3_g_node& b, HXL3_node_list& list) {
  bool is_changed = false;
  const auto ensure = [&](HXL3_d_node*& d, std::int32_t type) {
    if (d && !d->ends_not_open()) return;
    is_changed = true;
    if (d) return d->reset_h_nodes();
    d = &HXL3_make_d_node(a, b, type, list);
  };
  pair_constraints between = find_between(a, b);
  ensure(between.same_centre, HXL3_CONCENTRIC);
  // By now there is a same-centre constraint, found or made, so it can be asked whether a
  // direction goes with it.
  if (between.parallel || between.same_centre->fixes_direction()) ensure(between.parallel, HXL3_PARALLEL);
  return is_changed;
}

HXL3_g_node* find_member_in(const HXL3_same_centre_class& same_centre, const HXL3_set_g_node* set) {
  for (const HXL3_same_centre_node& member : same_centre.members)
    if (member.g_node().rigid_set() == set) return &member.g_node();
  return nullptr;
}

void restore_for(HXL3_h_node& half, const HXL3_same_centre_class& same_centre, HXL3_node_list& list) {
  HXL3_g_node* other = find_member_in(same_centre, half.partner()->rigid_set());
  HXL3_ptr_array<HXL3_d_node> path;
  // The path is sought before the pair is joined; afterwards it could run over the new join
  // itself, which would then be made pending.
  if (!other || !HXL3_same_centre_path(*half.owner(), *other, path) || path.is_empty()) return;
  if (!join_pair(*other, *half.owner(), list)) return;
  HXL3_d_node& replaced = *path.get_from_end(0);
  if (replaced.fixes_direction())
    if (HXL3_d_node* parallel = replaced.g_node_1()->find_open_d_node_to(*replaced.g_node_2(), HXL3_PARALLEL))
      parallel->make_pending();
  replaced.make_pending();
}

}  // namespace

void HXL3_preproc::restore_same_centre_copies() {
  for (HXL3_same_centre_class& same_centre : HXL3_current_globals().relations->same_centre.classes) {
    if (!same_centre.relates_anything()) continue;
    for (const HXL3_same_centre_node& member : same_centre.members) {
      // Joining may add constraints to this same member, so its halves are gathered before any is
      // acted on.
      std::vector<HXL3_h_node*> copied;
      for (HXL3_h_node& half : member.g_node().h_nodes)
        if (is_copy_out_of_graph(half.d_node())) copied.push_back(&half);
      for (HXL3_h_node* half : copied) restore_for(*half, same_centre, node_lists.d_nodes);
    }
  }
}
