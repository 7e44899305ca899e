#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "nodes/quantities/r_node.h"
#include "search/verdict_visitors.h"

// What the graph learns when a geometry was not placed as its constraints ask.

// --- The state of the node, which its radius nodes share as far as it concerns them ---

void HXL3_g_node::lower_radius_statuses(HXL3_solve_state state) {
  for (HXL3_hr_node& entry : radius_entries)
    if (!entry.r_node.between_known) entry.r_node.lower_status(state);
}

bool HXL3_g_node::lower_solve_state(HXL3_solve_state state) {
  for (const HXL3_h_node& half : HXL3_open_h_nodes(*this))
    if (half.given_g_node() == this && half.d_node().depends_on(*this)) lower_radius_statuses(state);
  return HXL3_basic_g_node::lower_solve_state(state);
}

void HXL3_g_node::discard_change() {
  if (level() != HXL3_level::fixed || move_record) geometry->clear_change();  // else it is where it was put
  if (move_record) add_move_record();
  lower_radius_statuses(HXL3_solve_state::not_changed);
  HXL3_basic_g_node::lower_solve_state(HXL3_solve_state::not_changed);
}

void HXL3_g_node::mark_unsolved() {
  HXL3_basic_g_node::lower_solve_state(HXL3_solve_state::unsolved);
  lower_radius_statuses(HXL3_solve_state::unsolved);
  for (HXL3_h_node& half : HXL3_open_h_nodes(*this))
    if (!half.d_node().between_known) half.d_node().lower_status(HXL3_solve_state::unsolved);
}

// --- Constraints that form groups: the last one is left out until the geometry is placed ---

namespace {

// One may open or close another one of the same node, so they are looked up beforehand.
std::vector<HXL3_d_node*> grouped_dimensions(const HXL3_g_node& node) {
  std::vector<HXL3_d_node*> found;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (half.d_node().is_renormalised() || half.d_node().as_equal_para_d_node())
      found.push_back(&half.d_node());
  return found;
}

}  // namespace

void HXL3_g_node::reopen_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->reopen_paired_member();
}

void HXL3_g_node::hold_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->use_last_member();
}

void HXL3_g_node::release_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->reopen_last_member();
}

// --- Verdicts, which spread through the graph ---

void HXL3_g_node::mark_not_changed(bool real_pass) {
  if (is_solved_state()) solve_state = HXL3_solve_state::under_defined;
  HXL3_not_changed_data visitor(real_pass);
  walk_connected(visitor);
}

void HXL3_g_node::settle_failure() {
  const HXL3_solve_state verdict = failure_verdict();
  lower_solve_state(verdict);
  if (h_count == 0) return;
  HXL3_not_consistent_data visitor(verdict);
  walk_connected(visitor);
}

// Two of its constraints may contradict each other already; otherwise all of them together are to blame.
HXL3_solve_state HXL3_g_node::failure_verdict() {
  if (h_nodes.is_empty()) return HXL3_solve_state::inconsistent_unknown;
  HXL3_solve_state verdict = HXL3_solve_state::inconsistent_dimensions;
  for (HXL3_h_node& a : HXL3_open_h_nodes(*this)) {
    for (HXL3_h_node& b : HXL3_open_h_nodes(*this)) {
      if (&a == &b) break;  // every pair once
      const int agree = dimension_pair_consistent(a, b);
      if (agree == 0) return HXL3_solve_state::inconsistent_other;
      if (agree < 0) verdict = HXL3_solve_state::inconsistent_unknown;
    }
  }
  return verdict;
}

// Constraints that the resolution set aside follow the verdicts on their ends.
void HXL3_g_node::settle_set_aside_dimensions() {
  const auto has_place = [](const HXL3_g_node& g) { return g.is_defined() || g.level_not_0(); };
  HXL3_basic_g_node* original = as_basic_g_node();
  if (original != this) {
    if (!is_solved_state())
      original->lower_solve_state(HXL3_solve_state::unsolved);
    else if (original->solve_state == HXL3_solve_state::unsolved)
      lower_solve_state(HXL3_solve_state::unsolved);
  }
  for (HXL3_h_node& half : set_aside_h_nodes) {
    HXL3_d_node& d = half.d_node();
    if (d.between_known || d.is_between_fixed_or_set() || d.status() == HXL3_solve_state::over_defined)
      continue;
    const HXL3_g_node& other = *half.partner()->owner();
    const bool is_told = d.status() >= HXL3_solve_state::inconsistent_unknown &&
                         d.status() <= HXL3_solve_state::inconsistent_dimensions;
    if (!is_solved_state() && !other.is_solved_state())
      d.set_status(HXL3_solve_state::over_defined);
    else if (has_place(*this) && has_place(other))
      d.set_status(HXL3_solve_state::solved);
    else if (!is_told)
      d.set_status(HXL3_solve_state::not_changed);
  }
}
