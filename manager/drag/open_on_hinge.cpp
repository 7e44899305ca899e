// A part on a hinge, such as the lid of a chest, rotates towards the hand before its supports move.

#include <algorithm>
#include <utility>
#include <vector>

#include "drag/projection.h"
#include "foundation/thresholds.h"
#include "numeric/convergence.h"
#include "numeric/minimisation.h"
#include "numeric/reach_goals.h"
#include "values/motion_space.h"

namespace {

using support = HXL3_dragged_mechanism::support;

void translate_all(const HXL3_projection& p, const HXL3_vec_3d& way) {
  p.move_all({}, [&way](const HXL3_body&) { return way; });
}

// Whether fixed geometry lets all bodies be translated together, as a floor does.
bool can_be_pushed_away(const HXL3_projection& p) {
  std::vector<HXL3_vec_3d> translations(p.system.unknown_count());
  for (HXL3_g_node* body : p.bodies())
    for (const HXL3_body::freedom& f : p.body_of(*body))
      if (!f.is_turn()) translations[f.column] = f.axis;
  HXL3_motion_space open = HXL3_motion_space::of_free_body().translations();
  p.system.evaluate();
  for (const HXL3_subdiagram::equation& each : p.system.equations()) {
    HXL3_vec_3d gradient;  // by the translation of all bodies
    for (std::size_t i = 0; i < each.columns.size(); ++i)
      gradient += each.derivatives[i] * translations[each.columns[i]];
    if (length(gradient) > HXL3_negligible) open.remove_direction({{}, gradient});
    if (open.is_empty()) return false;
  }
  // These are only derivatives: a rod that hangs on a fixed point can't go on as it begins. So a short
  // translation is tried.
  return std::ranges::any_of(open.basis(), [&p](const HXL3_small_motion& each) {
    const HXL3_vec_3d translation = HXL3_small_fraction * p.mechanism().size() * each.translation;
    translate_all(p, translation);
    const bool do_constraints_hold = p.system.evaluate() && HXL3_greatest_error(p.system) <= 1.0;
    p.system.restore(p.start);
    return do_constraints_hold;
  });
}

// The translation of the base to where it was when the drag began.
HXL3_vec_3d way_home_of_base(const HXL3_projection& p) {
  const std::vector<support>& supports = p.mechanism().supports();
  const std::size_t base = std::ranges::find(supports, support::base) - supports.begin();
  HXL3_g_node& body = *p.bodies()[base];
  const HXL3_vec_3d place = body.centroid();
  return p.trail().motion_home(base, body).apply_to_point(place) - place;
}

// Marks the freedoms of the given supports, or only their rotations.
enum class held_freedoms { all, rotations };
std::vector<char> hold(const HXL3_projection& p, held_freedoms freedoms, auto is_held) {
  std::vector<char> held = p.held_unknowns();
  const std::vector<support>& supports = p.mechanism().supports();
  for (std::size_t i = 0; i < supports.size(); ++i)
    if (is_held(supports[i]))
      for (const HXL3_body::freedom& f : p.body_of(*p.bodies()[i]))
        held[f.column] |= f.is_turn() || freedoms == held_freedoms::all;
  return held;
}

// Moves the bodies as near to the hand as they come while the marked unknowns are held. Returns whether the
// hand is reached. The search ends after a slight step, since the next one would be as much smaller again. A
// step that leads no closer is taken back, and a shorter one follows.
bool approach_hand(HXL3_projection& p, const std::vector<char>& held) {
  constexpr int most_iterations = 30;
  constexpr double slight = 1e-4;  // of the longest step. The first ones may be short as well
  HXL3_g_node& dragged = *p.mechanism().dragged().front();
  const HXL3_vec_3d held_place = p.problem.hand.place_held(dragged);
  const auto place = [&] { return p.body_of(dragged).move_point(held_place); };
  HXL3_minimise(p.system, p.trail().longest_motion(p.mechanism().size()), held,
                [&, i = 0, last = place(), longest = 0.0]() mutable {
                  const HXL3_vec_3d before = std::exchange(last, place());
                  const double way = distance(before, last);
                  longest = std::max(longest, way);
                  return ++i < most_iterations && (way == 0.0 || way > slight * longest);
                });
  return HXL3_distance_to_goals(p.system) <= HXL3_linear_resolution();
}

}  // namespace

bool HXL3_can_open_on_hinge(const HXL3_projection& p) {
  return !p.mechanism().supports().empty() && p.mechanism().do_all_move() &&
         p.problem.settings.mode == HXL3_DRAG_MINIMUM_MOVE &&
         HXL3_distance_to_goals(p.system) > HXL3_linear_resolution() && can_be_pushed_away(p);
}

// A hand doesn't keep exactly to the arc of a lid, so a chest that stands free would slide away with its lid.
// Instead, the part on the hinge moves first. The carriers, such as the arms of a lamp, follow if the hand
// isn't reached, and then the base. That is rotated last, as a column that turns in its sleeve.
//
// This begins with the base where it was when the drag began. So one long step of the hand leads to the same
// place as ten short ones. If the base has to move after all, everything first returns from there. Otherwise
// the base would leave what only touches the part behind, and farther in each step.
HXL3_projection::outcome HXL3_open_on_hinge(HXL3_projection& p) {
  const auto is_support = [](support each) { return each != support::none; };
  const auto is_base = [](support each) { return each == support::base; };
  const HXL3_vec_3d way_home = way_home_of_base(p);
  translate_all(p, way_home);
  bool is_reached = approach_hand(p, hold(p, held_freedoms::all, is_support));
  if (!is_reached && std::ranges::count(p.mechanism().supports(), support::carrier) > 0)
    is_reached = approach_hand(p, hold(p, held_freedoms::all, is_base));
  if (!is_reached) translate_all(p, -way_home);

  const std::vector<char> base_upright = hold(p, held_freedoms::rotations, is_base);
  if (!HXL3_reach_goals(p.system, p.normal, p.all_but_translations()) &&
      !HXL3_reach_goals(p.system, p.normal, base_upright) && !approach_hand(p, base_upright))
    approach_hand(p, p.held_unknowns());
  if (p.can_be_followed()) return HXL3_step_end::nearest;
  p.system.restore(p.start);
  return {};
}
