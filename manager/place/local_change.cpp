#include "place/local_change.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "numeric/row_assembly.h"
#include "place/common_contact.h"
#include "place/least_motion.h"

namespace {

// The bodies around some constraints, the nearest first, with all constraints on them.
class neighbourhood {
 public:
  neighbourhood(std::span<HXL3_d_node* const> around, const std::function<bool(HXL3_g_node&)>& may_move,
                const std::function<bool(HXL3_d_node&)>& counts, std::size_t most_bodies)
      : may_move_(may_move), counts_(counts), most_bodies_(most_bodies) {
    for (HXL3_d_node* d : around) enter(*d);
    for (std::size_t next = 0; next < bodies.size() && !is_crowded(); ++next)
      HXL3_for_each_d_node_on(*bodies[next], [this](HXL3_d_node& d) { enter(d); });
  }

  std::vector<HXL3_g_node*> bodies;
  std::vector<HXL3_d_node*> constraints;

  // Where so much hangs on a body, few can't make up for what it does.
  bool is_crowded() const { return constraints.size() > HXL3_few * most_bodies_; }

 private:
  void enter(HXL3_d_node& d) {
    if (d.between_known || !seen_.insert(&d).second || !counts_(d)) return;
    constraints.push_back(&d);
    for (HXL3_g_node* body : HXL3_free_bodies_at(d))
      if (bodies.size() < most_bodies_ && may_move_(*body) && seen_.insert(body).second)
        bodies.push_back(body);
  }

  const std::function<bool(HXL3_g_node&)>& may_move_;
  const std::function<bool(HXL3_d_node&)>& counts_;
  const std::size_t most_bodies_;
  std::unordered_set<const void*> seen_;
};

// As far as somebody has to go at least, by the same measure as HXL3_way_by.
double greatest_gap(const HXL3_subdiagram& system, double size) {
  const double way_per_radian = 0.5 * size / system.length_per_radian();
  double greatest = 0.0;
  for (const HXL3_subdiagram::equation& each : system.equations())
    greatest =
        std::max(greatest, std::abs(each.residual) * (each.row->is_angle(each.index) ? way_per_radian : 1.0));
  return greatest;
}

// As far as the equations are linear. That is soon told.
bool can_be_met(const HXL3_subdiagram& system, HXL3_normal_equations& normal, double most_left) {
  std::vector<double> step(system.unknown_count());
  normal.read(system);
  normal.solve(HXL3_damping, step);
  double before = 0.0, after = 0.0;
  for (const HXL3_subdiagram::equation& each : system.equations()) {
    const double rest = each.residual + each.change_by(step);
    before += each.residual * each.residual;
    after += rest * rest;
  }
  return after <= most_left * before;
}

using iteration = HXL3_termination (*)(HXL3_subdiagram&, HXL3_normal_equations&);

std::optional<std::vector<HXL3_g_node*>> correct(const neighbourhood& around, double size, double most_way,
                                                 iteration move) {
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
    // Where another way is known, none was ever found nearer that leaves more of the squares.
    const double most_left = std::isfinite(most_way) ? 1e-3 : HXL3_slight;
    if (!system.evaluate() || greatest_gap(system, size) > most_way || !can_be_met(system, normal, most_left))
      return {};
    if (move(system, normal) != HXL3_termination::solved) return {};
    system.commit();
  }
  HXL3_let_members_follow(around.bodies);
  if (!std::ranges::all_of(around.constraints, &HXL3_d_node::is_satisfied)) {
    for (std::size_t i = 0; i < before.size(); ++i) around.bodies[i]->geometry->set_change(before[i]);
    HXL3_let_members_follow(around.bodies);
    return {};
  }
  HXL3_meet_in_one_place(around.bodies, around.constraints);
  for (HXL3_d_node* d : around.constraints) d->remember_met();
  std::vector<HXL3_g_node*> moved;
  for (std::size_t i = 0; i < before.size(); ++i) {
    const HXL3_geometry& g = *around.bodies[i]->geometry;
    if (!g.current_transform().equals(before[i].motion) || g.current_value() != before[i].value)
      moved.push_back(around.bodies[i]);
  }
  return moved;
}

}  // namespace

std::optional<std::vector<HXL3_g_node*>> HXL3_correct_nearby(
    std::span<HXL3_d_node* const> unmet, const std::function<bool(HXL3_g_node&)>& may_move,
    const std::function<bool(HXL3_d_node&)>& counts, double size, double most_way) {
  const neighbourhood around(unmet, may_move, counts, HXL3_few);
  if (around.bodies.empty() || around.is_crowded()) return {};
  // What hangs on more than these would rather be taken along than make one of them turn.
  if (around.bodies.size() >= HXL3_few) return correct(around, size, most_way, HXL3_shift_least);
  return correct(around, size, most_way, std::isfinite(most_way) ? HXL3_move_less : HXL3_move_least);
}
