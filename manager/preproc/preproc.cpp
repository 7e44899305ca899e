#include "preproc/preproc.h"

#include <algorithm>

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/mirrored.h"

HXL3_implied HXL3_preproc::look_up(answers& known, const auto& constraints, auto find_anew) {
  HXL3_implied found;
  if (std::ranges::all_of(constraints, [&known](const auto* v) { return known.contains(v->number); })) {
    for (const HXL3_v_node* v : constraints)
      if (known.at(v->number)) found.insert(v);
    return found;
  }
  found = find_anew();
  for (const HXL3_v_node* v : constraints) known[v->number] = found.contains(v);
  return found;
}

HXL3_implied HXL3_preproc::find_repeated(std::span<HXL3_v_node* const> constraints) {
  return look_up(repeated_, constraints, [constraints] {
    HXL3_implied found = HXL3_find_duplicate_constraints(constraints);
    found.merge(HXL3_find_mirrored(constraints));
    return found;
  });
}

HXL3_implied HXL3_preproc::find_implied(const HXL3_linked_bodies& linked) {
  return look_up(implied_, linked.constraints, [&] { return HXL3_find_implied(linked, planes); });
}

const HXL3_images& HXL3_preproc::images() {
  if (!images_) images_ = HXL3_find_images(HXL3_current_graph());
  return *images_;
}
