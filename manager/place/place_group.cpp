#include "place/place_group.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/rank.h"
#include "numeric/row_assembly.h"
#include "place/common_contact.h"
#include "place/hinged_pair.h"
#include "place/least_motion.h"
#include "place/place_body.h"
#include "place/shift_onto_planes.h"
#include "preproc/joint.h"

namespace {

constexpr std::ptrdiff_t few_of = 20;  // a twentieth

HXL3_placed solve(const HXL3_linked_bodies& linked, double size, bool may_be_loose, bool is_near) {
  HXL3_subdiagram system(size);
  std::vector<HXL3_v_node*> rows(linked.constraints.begin(), linked.constraints.end());
  rows.insert(rows.end(), linked.equations.begin(), linked.equations.end());
  // What has one place turns to it, and would get there later by holding back. Two take few steps anyway, and
  // may miss the place nearby where others can join them.
  const bool turns_readily = !may_be_loose && linked.bodies.size() > 2;
  std::vector<double> weights;  // of what moves
  weights.reserve(6 * linked.bodies.size());
  for (HXL3_g_node* body : linked.bodies) {
    system.add_unknown(*body);
    for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
    const bool has_to_change = !HXL3_may_have_any_radius(*body);  // the radius that is asked for
    for (const HXL3_unknown_kind kind : system.unknown_kinds().subspan(weights.size())) {
      const bool is_free = kind == HXL3_unknown_kind::radius ? has_to_change : turns_readily;
      weights.push_back(is_free ? 1.0 : HXL3_reluctance[static_cast<int>(kind)]);
    }
  }
  for (HXL3_variable_g_node* number : linked.numbers) system.add_unknown(*number);
  weights.resize(system.unknown_count(), 1.0);
  HXL3_build_rows_as_drawn(system, rows);
  const bool has_places =
      system.unknown_count() > std::ssize(weights);  // on curves, which are solved for, too
  if (has_places) return HXL3_placed::loose;
  if (may_be_loose && system.evaluate() && HXL3_greatest_error(system) <= HXL3_rounding_error())
    return HXL3_placed::there;

  const bool can_turn = std::ranges::count(system.unknown_kinds(), HXL3_unknown_kind::rotation) > 0;
  if (can_turn && !is_near && linked.bodies.size() > HXL3_many)
    return HXL3_placed::lost;  // each step is dear
  HXL3_normal_equations normal(system);
  std::ranges::copy(weights, normal.weights().begin());
  // What holds each other here may still be placed otherwise, which takes less than long steps or all
  // singular values.
  const bool is_in_hurry = can_turn && !may_be_loose && linked.bodies.size() > HXL3_few;
  const bool may_begin_again = is_in_hurry || is_near;
  HXL3_subdiagram_state start;
  if (may_begin_again) system.save(start);
  HXL3_termination end = HXL3_descend(system, normal, is_in_hurry ? HXL3_briefly : HXL3_descent());
  if (may_begin_again && end == HXL3_termination::stuck && HXL3_is_nearly_there(system)) {
    system.restore(start);
    end = is_near ? HXL3_descend(system, normal, HXL3_with_care)
                  : HXL3_descend_perturbed(system, normal, linked.way_between());
  }
  if (end != HXL3_termination::solved) return HXL3_placed::lost;
  if (!may_be_loose && !normal.determine_all_unknowns() &&
      (is_in_hurry ? HXL3_quick_rank(system, normal) : HXL3_rank_of(system, normal)) !=
          system.unknown_count())
    return HXL3_placed::loose;
  system.commit();
  return HXL3_placed::there;
}

// Where they have gone.
bool do_all_hold(const HXL3_linked_bodies& linked) {
  const auto is_met = [](const HXL3_d_node* d) { return !HXL3_asks_for_more(*d) || d->is_satisfied(); };
  const auto is_possible = [](const HXL3_variable_g_node* number) {
    return !number->is_length() || number->value() >= 0.0;
  };
  HXL3_let_members_follow(linked.bodies);
  if (!std::ranges::all_of(linked.constraints, is_met) ||
      !std::ranges::all_of(linked.equations, &HXL3_e_node::is_satisfied) ||
      !std::ranges::all_of(linked.numbers, is_possible))
    return false;
  for (HXL3_g_node* body : linked.bodies) HXL3_look_back(*body, linked.constraints);
  for (HXL3_d_node* d : linked.constraints) d->remember_met();
  return true;
}

// What nothing holds, such as parts along their pins, may have gone anywhere on the way.
void come_near(const HXL3_linked_bodies& linked, double size) {
  const double gone = linked.greatest_motion(size);
  if (gone <= size) return;
  HXL3_trial nearer(linked);
  linked.slide_back();
  nearer.keep(solve(linked, size, true, true) == HXL3_placed::there && do_all_hold(linked) &&
              linked.greatest_motion(size) < (1.0 - HXL3_hardly_any) * gone);
}

HXL3_placed place(const HXL3_linked_bodies& linked, double size, bool may_be_loose, bool is_near = false) {
  const HXL3_kept_places start(linked);
  const HXL3_placed found = solve(linked, size, may_be_loose, is_near);
  if (found != HXL3_placed::there) return found;
  if (do_all_hold(linked)) {
    if (may_be_loose && !is_near) come_near(linked, size);
    HXL3_meet_in_one_place(linked.bodies, linked.constraints);
    return HXL3_placed::there;
  }
  start.put_back();
  return HXL3_placed::lost;
}

// While the others stay. Joints tell that before anything is solved.
bool can_move_alone(const HXL3_g_node* body, const HXL3_linked_bodies& linked, double size) {
  std::vector<HXL3_d_node*> held;
  std::ranges::copy_if(linked.constraints, std::back_inserter(held), [body](HXL3_d_node* d) {
    return std::ranges::any_of(HXL3_ends_of(*d),
                               [body](HXL3_g_node* end) { return end && HXL3_free_body_of(*end) == body; });
  });
  const auto joint = HXL3_find_joint(*body, held, body->centroid(), size);
  return joint && !joint->is_empty();
}

bool swing_together(const HXL3_linked_bodies& linked, double size) {
  HXL3_trial swung(linked);
  return swung.keep(HXL3_swing_together(linked, size));
}

}  // namespace

HXL3_placed HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose) {
  if (may_be_loose && linked.numbers.empty() && HXL3_shift_onto_planes(linked.bodies, linked.constraints))
    return HXL3_placed::there;
  if (linked.bodies.size() == 2 &&
      std::ranges::all_of(linked.bodies, [](HXL3_g_node* body) { return body->as_set_g_node(); })) {
    if (swing_together(linked, size)) return HXL3_placed::there;
    const auto is_loose = [&](const HXL3_g_node* body) { return can_move_alone(body, linked, size); };
    if (!may_be_loose && std::ranges::any_of(linked.bodies, is_loose)) return HXL3_placed::loose;
  }
  return place(linked, size, may_be_loose);
}

bool HXL3_settle_group(const HXL3_linked_bodies& linked) {
  const auto unmet =
      std::ranges::count_if(linked.constraints, [](const HXL3_d_node* d) { return !d->is_satisfied(); });
  return unmet <= std::ssize(linked.constraints) / few_of &&
         place(linked, linked.size(), true, true) == HXL3_placed::there;
}

bool HXL3_place_many(const HXL3_linked_bodies& linked) {
  return place(linked, linked.size(), true, true) == HXL3_placed::there;
}
