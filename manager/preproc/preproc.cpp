#include "preproc/preproc.h"

#include <algorithm>

#include "foundation/timer.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/mirrored.h"

HXL3_implied HXL3_preproc::look_up(answers& known, const auto& constraints, auto find_anew) {
  known.resize(HXL3_current_graph().node_count + 1);
  if (std::ranges::any_of(constraints,
                          [&known](const auto* v) { return known[v->number] == answer::none; })) {
    const HXL3_implied found = find_anew();
    for (const HXL3_v_node* v : constraints)
      known[v->number] = !found.empty() && found.contains(v) ? answer::is_implied : answer::says_something;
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
    found.merge(HXL3_find_mirrored(constraints));
    return found;
  });
}

HXL3_implied HXL3_preproc::find_implied(const HXL3_linked_bodies& linked) {
  const HXL3_timer timer("HXL3_preproc::find_implied");
  return look_up(implied_, linked.constraints, [&] { return HXL3_find_implied(linked, planes); });
}

const HXL3_images& HXL3_preproc::images() {
  if (!images_) images_ = HXL3_find_images(HXL3_current_graph());
  return *images_;
}

void HXL3_restart_preproc() {
  HXL3_preproc& preproc = HXL3_current_preproc() = {};
  for (HXL3_d_node& d : HXL3_current_graph().d_nodes) preproc.planes.note(d);
}
