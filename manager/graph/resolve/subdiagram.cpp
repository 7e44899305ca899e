#include "graph/resolve/subdiagram.h"

#include <algorithm>
#include <limits>

#include "foundation/bounding_box.h"
#include "foundation/resolution_statistics.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/equation_system.h"
#include "numeric/iteration.h"
#include "numeric/rank.h"
#include "numeric/row_assembly.h"
#include "place/least_motion.h"
#include "search/subdiagram_visitor.h"

HXL3_subdiagram::HXL3_subdiagram(HXL3_basic_g_node& owner, bool is_strict)
    : owner_(owner), is_strict_(is_strict) {}

// --- What belongs to the group ---

void HXL3_subdiagram::collect() {
  HXL3_subdiagram_data found(!is_strict_);
  found.gather(owner_);
  const auto copy = [](const auto& from, auto& to) {
    to.clear();
    to.reserve(from.count());
    for (int i = 0; i < from.count(); ++i) to.push_back(from[i]);
  };
  copy(found.g_nodes, unknowns_);
  copy(found.boundary, boundary_);
  copy(found.v_nodes, constraints_);

  HXL3_current_globals().statistics->add_group(static_cast<int>(unknowns_.size()));
}

bool HXL3_subdiagram::is_solvable() const {
  const auto is_foreign = [](HXL3_v_node* v) {
    const HXL3_d_node* d = v->as_d_node();
    return d && d->is_dimension(HXL3_IDENTITY);
  };
  const auto is_held = [](HXL3_basic_g_node* node) {
    if (node->level() == HXL3_level::fixed) return true;
    const HXL3_set_g_node* set = node->as_set_g_node();
    return set && std::ranges::any_of(set->own_members(), [](const HXL3_g_node* member) {
             return member->is_in_rigid_set() && member->level_not_0();  // and has no copy in its place
           });
  };
  if (unknowns_.empty() || std::ranges::any_of(constraints_, is_foreign)) return false;
  return !std::ranges::any_of(unknowns_, is_held);
}

bool HXL3_subdiagram::contains(const HXL3_basic_g_node& node) const {
  return std::ranges::find(unknowns_, &node) != unknowns_.end();
}

void HXL3_subdiagram::move_nodes_to_list(HXL3_g_node_list& list) {
  for (HXL3_basic_g_node* node : unknowns_) node->move_to_list(&list);
  for (HXL3_basic_g_node* node : boundary_)
    if (!node->level_not_0()) node->move_to_list(&list);
}

// --- Its equations ---

namespace {

void extend(HXL3_bounding_box& box, HXL3_basic_g_node& node) {
  if (HXL3_set_g_node* set = node.as_set_g_node())
    for (HXL3_g_node* member : set->own_members()) extend(box, *member);
  else if (HXL3_g_node* g = node.as_g_node())
    g->geometry->bounding_box(box);
}

}  // namespace

double HXL3_subdiagram::size() const {
  HXL3_bounding_box box;
  for (const auto* nodes : {&unknowns_, &boundary_})
    for (HXL3_basic_g_node* node : *nodes) extend(box, *node);
  const HXL3_globals& settings = HXL3_current_globals();
  const double extent = box.is_valid() ? box.largest_extent() : 0.0;
  return extent > settings.linear_resolution ? extent : 0.36 * settings.model_size;
}

void HXL3_subdiagram::add_equations(HXL3_equation_system& system) const {
  for (HXL3_basic_g_node* node : unknowns_) system.add_unknown(*node);
  HXL3_add_rows(system, constraints_);
}

// --- The trial ---

HXL3_stuck_groups::identity HXL3_stuck_groups::identity_of(const HXL3_subdiagram& group) {
  identity id{{}, {group.constraints().begin(), group.constraints().end()}};
  for (const HXL3_basic_g_node* node : group.g_nodes()) id.nodes.push_back(node->number);
  std::ranges::sort(id.nodes);
  std::ranges::sort(id.constraints);
  return id;
}

bool HXL3_subdiagram::solve(HXL3_stuck_groups* stuck) {
  collect();
  if (!is_solvable() || (stuck && stuck->contains(*this))) return false;
  if (attempt()) return true;
  if (stuck) stuck->add(*this);
  return false;
}

bool HXL3_subdiagram::attempt() {
  freedoms_ = 0;
  HXL3_equation_system system(size());
  add_equations(system);
  HXL3_normal_equations normal(system);
  if (HXL3_descend(system, normal) != HXL3_iteration_end::solved || !HXL3_keep_radii(system, normal))
    return false;
  freedoms_ = system.column_count() - HXL3_rank_of(system, normal) - idle_motions();

  system.save(trial_solution_);
  changes_at_trial_ = changes_now();
  return true;
}

// Those of rigid sets that move none of their members.
int HXL3_subdiagram::idle_motions() const {
  int count = 0;
  for (HXL3_basic_g_node* node : unknowns_)
    if (const HXL3_set_g_node* set = node->as_set_g_node()) count += 6 - set->dof_count();
  return count;
}

// --- Placing ---

namespace {

bool iterate(HXL3_equation_system& system) {
  HXL3_normal_equations normal(system);
  return HXL3_descend(system, normal) == HXL3_iteration_end::solved && HXL3_keep_radii(system, normal);
}

// In resolutions; infinite where the equations aren't defined.
double error_of(HXL3_equation_system& system) {
  return system.evaluate() ? HXL3_greatest_error(system) : std::numeric_limits<double>::infinity();
}

}  // namespace

// What holds already stays, or gets closer from where it is. Else everything mostly stands where it stood at
// the trial, or a little off. Then the solution is where it was, or as much off.
bool HXL3_subdiagram::resume_trial(HXL3_equation_system& system) const {
  const double rounding = HXL3_rounding_error();
  HXL3_group_places start;
  system.save(start);
  const double error_at_start = error_of(system);
  if (error_at_start <= 1.0) return error_at_start <= rounding;
  if (!system.repeat(trial_solution_)) return false;
  const double error = error_of(system);
  if (error <= rounding || (error < 0.1 * error_at_start && iterate(system))) return true;
  system.restore(start);
  return false;
}

std::vector<HXL3_geometry_change> HXL3_subdiagram::changes_now() const {
  std::vector<HXL3_geometry_change> changes;
  changes.reserve(unknowns_.size() + boundary_.size());
  for (const auto* nodes : {&unknowns_, &boundary_})
    for (HXL3_basic_g_node* node : *nodes) {
      const HXL3_g_node* g = node->as_any_g_node();
      if (!g || !g->geometry) return {};
      changes.push_back(g->geometry->current_change());
    }
  return changes;
}

namespace {

bool are_same(const HXL3_geometry_change& a, const HXL3_geometry_change& b) {
  return a.value == b.value && a.motion.equals(b.motion);
}

// Along itself, or about itself. How far isn't solved for: it stays as it was at the start. A point turns
// unseen, but the body that it was cut off follows it.
bool can_slide(HXL3_basic_g_node* node) {
  if (const HXL3_set_g_node* set = node->as_set_g_node()) return set->dof_count() < 6;
  const HXL3_g_node& g = *node->as_any_g_node();
  return g.geometry->has_direction() || !g.children.empty();
}

}  // namespace

// As long as everything stands where it stood at the trial, the solution is the same. If the group keeps no
// freedom at all, there is no other one nearby, so it doesn't matter where the group itself stands. Only a
// variable may have another value by now.
bool HXL3_subdiagram::repeat_trial() const {
  const std::vector<HXL3_geometry_change> now = changes_now();
  if (now.empty() || now.size() != changes_at_trial_.size()) return false;
  const bool is_free = *freedoms_ > 0 || std::ranges::any_of(unknowns_, can_slide);
  const std::size_t first = is_free ? 0 : unknowns_.size();
  if (!std::equal(now.begin() + first, now.end(), changes_at_trial_.begin() + first, are_same)) return false;

  for (std::size_t i = 0; i < unknowns_.size(); ++i) {
    const HXL3_geometry_change back = changes_at_trial_[i] * now[i].inverse();
    unknowns_[i]->as_any_g_node()->apply_motion(back.motion, back.value, true);
  }
  trial_solution_.commit();
  // Some shapes may follow what has moved.
  const auto is_dependence = [](HXL3_v_node* v) { return v->as_d_node() && v->as_d_node()->is_dependence(); };
  if (std::ranges::any_of(constraints_, is_dependence)) {
    HXL3_equation_system system(size());
    add_equations(system);
    system.shapes().follow();
  }
  return true;
}

bool HXL3_subdiagram::solve_dense() {
  if (repeat_trial() && is_met()) return true;
  HXL3_equation_system system(size());
  add_equations(system);
  if (!resume_trial(system) && !iterate(system)) return false;
  system.commit();
  return is_met();
}

bool HXL3_subdiagram::is_met() const {
  return std::ranges::all_of(constraints_, [](HXL3_v_node* constraint) {
    if (!constraint->is_met()) return false;
    if (HXL3_d_node* d = constraint->as_d_node()) d->remember_met();
    return true;
  });
}

void HXL3_subdiagram::prepare_entries(int rank) {
  for (HXL3_basic_g_node* node : unknowns_) {
    node->solve_state = HXL3_solve_state::placed;
    if (const HXL3_set_g_node* set = node->as_set_g_node())
      for (HXL3_si_node& entry : HXL3_live_entries(set->member_list))
        if (!entry.loose && entry.member.rank > rank) entry.member.solve_state = HXL3_solve_state::placed;
  }
}
