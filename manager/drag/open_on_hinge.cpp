// A part on a hinge, such as the lid of a chest, rotates towards the hand before its base moves.

#include <vector>

#include "drag/projection.h"
#include "numeric/reach_goals.h"

bool HXL3_can_open_on_hinge(const HXL3_projection& p) {
  return p.problem.settings.mode == HXL3_DRAG_MINIMUM_MOVE && !p.mechanism().supports().empty();
}

// Translates all bodies so far that the base is where it was when the drag began. If the hand can be reached
// from there, the base rests.
HXL3_projection::outcome HXL3_open_on_hinge(HXL3_projection& p) {
  using support = HXL3_dragged_mechanism::support;
  const std::size_t base = p.mechanism().base();
  const HXL3_vec_3d place = p.bodies()[base]->centroid();
  const HXL3_vec_3d to_start = p.trail().motion_home(base, *p.bodies()[base]).apply_to_point(place) - place;
  p.move_all({}, [&to_start](const HXL3_body&) { return to_start; });
  std::vector<char> held = p.held_unknowns();
  for (std::size_t i = 0; i < p.bodies().size(); ++i)
    if (p.mechanism().supports()[i] == support::base)
      for (const HXL3_body::freedom& f : p.body_of(*p.bodies()[i])) held[f.column] = true;
  if (HXL3_reach_goals(p.system, p.normal, held) && p.can_be_followed()) return HXL3_step_end::nearest;
  p.system.restore(p.start);
  return {};
}
