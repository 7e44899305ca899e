/*
 * Answers which constraints follow from others, and keeps the answers by constraint number. Both
 * searches go through look_up, which runs them only when an answer is lacking; symmetry bonds are
 * stored whole. A restart drops everything.
 */
#include "preproc/preproc.h"

#include <algorithm>

#include "foundation/timer.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"

HXL3_implied HXL3_preproc::look_up(answers& known, const auto& constraints, auto find) {
  // Numbers are used as indices, so number node_count needs one place more; added places start as
  // unknown.
  known.resize(HXL3_current_graph().node_count + 1);
  // A single unknown sends the whole list through the search: of needed, implied and unknown, all
  // three are judged and stored again.
  if (std::ranges::any_of(constraints,
                          [&known](const auto* v) { return known[v->number] == answer::unknown; })) {
    const HXL3_implied found = find();
    for (const HXL3_v_node* v : constraints)
      known[v->number] = !found.empty() && found.contains(v) ? answer::is_implied : answer::is_needed;
    return found;
  }
  HXL3_implied found;
  for (const HXL3_v_node* v : constraints)
    if (known[v->number] == answer::is_implied) found.insert(v);
  return found;
}

HXL3_implied HXL3_preproc::find_repeated(std::span<HXL3_v_node* const> constraints) {
  const HXL3_timer timer("HXL3_preproc::find_repeated");
  return look_up(repeated_, constraints, [constraints] {
    HXL3_implied found = HXL3_find_duplicate_constraints(constraints);
    found.merge(HXL3_find_repeated_symmetries(constraints));
    return found;
  });
}

HXL3_implied HXL3_preproc::find_implied(const HXL3_linked_bodies& linked) {
  const HXL3_timer timer("HXL3_preproc::find_implied");
  return look_up(implied_, linked.constraints, [&] { return HXL3_find_implied(linked, planes); });
}

const HXL3_symmetry_bonds& HXL3_preproc::symmetry_bonds() {
  if (!symmetry_bonds_) symmetry_bonds_ = HXL3_find_symmetry_bonds(HXL3_current_graph());
  return *symmetry_bonds_;
}

void HXL3_restart_preproc() {
  HXL3_preproc& preproc = HXL3_current_preproc() = {};
  // The assignment above emptied planes too, so the graph's constraints are noted afresh.
  for (HXL3_d_node& d : HXL3_current_graph().d_nodes) preproc.planes.note(d);
}
