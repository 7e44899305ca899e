#include "place/local_change.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_set>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "numeric/row_assembly.h"
#include "place/align_directions.h"
#include "place/common_contact.h"
#include "place/least_motion.h"

namespace {

// Of the squared residuals, what a linear step may leave. Where a solution is known, none that leaves more
// was ever nearer.
constexpr double most_left = HXL3_small_fraction, most_left_of_nearer = 1e-3;
// Constraints on the bodies that may move. With more of them, a few neighbours can't make up for the motion
// of a body.
constexpr std::size_t most_constraints = 400;

// The bodies around some constraints by breadth-first search, and all constraints on them.
class neighbourhood {
 public:
  neighbourhood(std::span<HXL3_d_node* const> around, const std::function<bool(HXL3_g_node&)>& may_move,
                const std::function<bool(HXL3_d_node&)>& counts)
      : may_move_(may_move), counts_(counts) {
    for (HXL3_d_node* d : around) enter(*d);
    for (std::size_t next = 0; next < bodies.size() && !is_crowded(); ++next)
      HXL3_for_each_d_node_on(*bodies[next], [this](HXL3_d_node& d) { enter(d); });
  }

  std::vector<HXL3_g_node*> bodies;
  std::vector<HXL3_d_node*> constraints;

  bool is_crowded() const { return constraints.size() > most_constraints; }

 private:
  void enter(HXL3_d_node& d) {
    if (d.between_known || !seen_.insert(&d).second || !counts_(d)) return;
    constraints.push_back(&d);
    for (HXL3_g_node* body : HXL3_free_bodies_at(d))
      if (bodies.size() < HXL3_few && may_move_(*body) && seen_.insert(body).second) bodies.push_back(body);
  }

  const std::function<bool(HXL3_g_node&)>& may_move_;
  const std::function<bool(HXL3_d_node&)>& counts_;
  std::unordered_set<const void*> seen_;
};

// A body has to move at least so far, as HXL3_motion_length measures it.
double least_motion_needed(const HXL3_subdiagram& system, double size) {
  const double length_per_radian = 0.5 * size;
  double greatest = 0.0;
  for (const HXL3_subdiagram::equation& each : system.equations())
    greatest = std::max(greatest, std::abs(each.residual) *
                                      (each.is_angle ? length_per_radian / system.length_per_radian() : 1.0));
  return greatest;
}

// Whether a face has to turn by a right angle or more, and several parts would each make a part of that turn.
// Then boxes that were parallel would end oblique.
bool would_share_turn(const HXL3_subdiagram& system, const std::vector<HXL3_g_node*>& bodies) {
  constexpr double half_a_right_angle = 0.25 * std::numbers::pi;
  return bodies.size() > 1 && HXL3_direction_error(system) > half_a_right_angle;
}

// By the linearised equations.
bool may_have_solution(const HXL3_subdiagram& system, HXL3_normal_equations& normal, double most) {
  std::vector<double> step(system.unknown_count());
  normal.read(system);
  normal.solve(HXL3_damping, step);
  double before = 0.0, after = 0.0;
  for (const HXL3_subdiagram::equation& each : system.equations()) {
    const double left = each.residual + each.change_by(step);
    before += each.residual * each.residual;
    after += left * left;
  }
  return after <= most * before;
}

}  // namespace

std::optional<std::vector<HXL3_g_node*>> HXL3_correct_nearby(
    std::span<HXL3_d_node* const> unsatisfied, const std::function<bool(HXL3_g_node&)>& may_move,
    const std::function<bool(HXL3_d_node&)>& counts, double size, double longest) {
  const neighbourhood around(unsatisfied, may_move, counts);
  if (around.bodies.empty() || around.is_crowded()) return {};
  const bool is_solution_known = std::isfinite(longest);
  // A body with more neighbours than these should rather take them along than make one of them turn.
  const bool may_turn = around.bodies.size() < HXL3_few;

  std::vector<HXL3_geometry_change> before;
  {
    HXL3_subdiagram system(size);
    std::vector<HXL3_v_node*> rows(around.constraints.begin(), around.constraints.end());
    for (HXL3_g_node* body : around.bodies) {
      system.add_unknown(*body);
      for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
      before.push_back(body->geometry->current_change());
    }
    HXL3_build_rows_as_drawn(system, rows);
    HXL3_normal_equations normal(system);
    if (!system.evaluate() || would_share_turn(system, around.bodies) ||
        least_motion_needed(system, size) > longest ||
        !may_have_solution(system, normal, is_solution_known ? most_left_of_nearer : most_left) ||
        HXL3_move_least(system, normal,
                        {.may_turn = may_turn, .may_restart = !may_turn || !is_solution_known}) !=
            HXL3_termination::solved)
      return {};
    system.commit();
  }
  HXL3_let_members_follow(around.bodies);
  if (!std::ranges::all_of(around.constraints, &HXL3_d_node::is_satisfied)) {
    for (std::size_t i = 0; i < before.size(); ++i) around.bodies[i]->geometry->set_change(before[i]);
    HXL3_let_members_follow(around.bodies);
    return {};
  }
  HXL3_refine_common_contacts(around.bodies, around.constraints);
  for (HXL3_d_node* d : around.constraints) d->mark_satisfied();
  std::vector<HXL3_g_node*> moved;
  for (std::size_t i = 0; i < before.size(); ++i) {
    const HXL3_geometry& g = *around.bodies[i]->geometry;
    if (!g.current_transform().equals(before[i].motion) || g.current_value() != before[i].value)
      moved.push_back(around.bodies[i]);
  }
  return moved;
}
