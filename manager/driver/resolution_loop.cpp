#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "driver/level_queue.h"
#include "graph/decompose/split_reducible.h"
#include "graph/resolve/subdiagram.h"
#include "nodes/each_node.h"
#include "nodes/geometry_node_kinds.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

// Finds out in which order the nodes can be placed, from the last to the first. A node that its constraints
// can place in closed form, wherever its neighbours are, is taken out of the graph. That relieves the
// neighbours of these constraints, and one of them may be the next. When there is no such node left, the
// graph is split; when that leads nowhere, a group of nodes is taken out that is solved by iteration.

// --- All of it ---

void HXL3_resolution_loop::resolve_geometries() {
  const HXL3_timer timer("HXL3_idimension_system::resolve_geometries");
  HXL3_g_node_list& unknown = node_lists_.unknown_g_nodes;
  for (HXL3_basic_g_node& node : unknown) node.refresh_value();

  // What follows a settled set or an outer one needs no constraints.
  HXL3_g_node_list followers(&node_lists_);
  for (HXL3_g_node& g : HXL3_removable(HXL3_geometry_of(unknown)))
    if (g.set_record_idle()) {
      g.resolution_code = HXL3_resolution_code::with_settled_set;
      g.move_to_list(&followers);
    }
  resolve_level_zero(followers);
  for (HXL3_set_g_node& set : HXL3_removable(HXL3_sets_of(unknown)))
    if (set.outer_set) {
      set.resolution_code = HXL3_resolution_code::whole;
      set.move_to_list(&followers);
    }
  resolve_level_zero(followers);

  resolve_more();

  int rank = node_lists_.resolved_g_nodes.count();
  for (HXL3_basic_g_node& node : node_lists_.resolved_g_nodes) node.rank = rank--;
}

// --- The loop ---

namespace {

bool has_free_node(HXL3_g_node_list& list) {
  for (HXL3_basic_g_node& node : list)
    if (!node.as_g_node() || node.level() != HXL3_level::fixed) return true;
  return false;
}

// It takes long to look at all that holds a larger set, and whatever hangs on it alone goes first.
constexpr int large = 24;

// By its members and their constraints; counted to the end only if asked.
int size_of_set(HXL3_basic_g_node& node, bool count_all) {
  const HXL3_set_g_node* set = node.as_set_g_node();
  if (!set) return 0;
  int size = set->member_list.live_count;
  for (const HXL3_si_node& entry : set->member_list) {
    if (size > large && !count_all) break;
    size += entry.member.h_count / 2;
  }
  return size;
}

}  // namespace

void HXL3_resolution_loop::resolve_more() {
  const HXL3_timer timer("HXL3_idimension_system::resolve_more");
  HXL3_level_queues queues(&node_lists_);
  HXL3_stuck_groups stuck;
  const bool relaxing = system_.mode_is_relaxation();
  const auto take_best = [&] {
    return resolve_level_zero(queues.level_zero) || resolve_level_one(queues.level_one);
  };
  // Each of the many parts that hang on a large set relieves it. Looked at again when a share of them is
  // gone, it takes a time by their number.
  int taken = 0, due = 0;
  const auto look_at_large_sets = [&] {
    constexpr int looks = 16;
    taken = due = 0;
    while (HXL3_basic_g_node* set = queues.large_sets.first()) {
      due += size_of_set(*set, true) / looks;
      enter_level(*set, queues);
    }
    return due > 0;
  };
  const auto take_next = [&] {
    if (take_best()) return true;
    if (taken >= due && look_at_large_sets() && take_best()) return true;
    ++taken;
    return resolve_level_one(queues.level_two) || (look_at_large_sets() && take_best()) ||
           resolve_level_one(queues.level_two);
  };
  const auto solve_next = [&] {
    return (!relaxing && seek_numerical(group_search::strict, stuck)) ||
           seek_numerical(group_search::lenient, stuck);
  };

  // To split again leads on only when something was taken out that has relieved others, and a constraint has
  // changed since.
  bool has_split = false, has_just_split = false, has_relieved = true;
  const auto split_next = [&] {
    if (relaxing || has_just_split || !has_relieved || (has_split && node_lists_.change_count < 1))
      return false;
    has_relieved = false;
    if (!split()) return false;
    has_split = has_just_split = true;
    node_lists_.change_count = 0;
    return true;
  };

  node_lists_.change_count = 0;
  for (;;) {
    has_relieved |= has_free_node(node_lists_.unknown_g_nodes);
    empty_unknown_list(queues);
    if (!take_next()) {
      if (split_next()) continue;
      if (!solve_next()) break;
    }
    has_just_split = false;
  }
}

// --- One node after the other ---

namespace {

// A relaxation only places what the constraints leave no choice about.
bool is_relaxable(HXL3_basic_g_node& node) {
  if (const HXL3_g_node* g = node.as_g_node()) return g->h_count <= 1 || g->measure >= 2.0;
  if (const HXL3_set_g_node* set = node.as_set_g_node()) return set->is_known();
  if (const HXL3_variable_g_node* variable = node.as_variable_g_node()) {
    const HXL3_cf_node* link = variable->links.first();
    return !link || link->partner.as_e_node();
  }
  return node.as_equal_size() != nullptr;
}

}  // namespace

void HXL3_resolution_loop::empty_unknown_list(HXL3_level_queues& queues) {
  const HXL3_timer timer("HXL3_idimension_system::empty_unknown_list");
  while (HXL3_basic_g_node* node = node_lists_.unknown_g_nodes.first())
    size_of_set(*node, false) > large ? node->move_to_list(&queues.large_sets) : enter_level(*node, queues);
}

void HXL3_resolution_loop::enter_level(HXL3_basic_g_node& node, HXL3_level_queues& queues) {
  switch (when_to_resolve(node)) {
    case HXL3_resolvability::now: return node.move_to_list(&queues.level_zero);
    case HXL3_resolvability::after_others: return queues.level_one.push(node);
    case HXL3_resolvability::last: return queues.level_two.push(node);
    default: return node.move_to_list(&node_lists_.unresolved_g_nodes);
  }
}

// What the node answers, as far as the mode and the kind of evaluation let it have its way.
HXL3_resolvability HXL3_resolution_loop::when_to_resolve(HXL3_basic_g_node& node) const {
  const bool nearest_first = system_.mode_is_minimum_move();
  HXL3_resolvability when = node.mark_resolved(nearest_first);
  // When the order matters, no node goes before it has been compared with the others.
  if (when == HXL3_resolvability::now) {
    if (!nearest_first) return when;
    when = HXL3_resolvability::last;
  }
  if (when == HXL3_resolvability::last && nearest_first) when = HXL3_resolvability::after_others;
  if (when != HXL3_resolvability::after_others && when != HXL3_resolvability::last) return when;

  return system_.mode_is_relaxation() && !is_relaxable(node) ? HXL3_resolvability::not_now : when;
}

bool HXL3_resolution_loop::resolve_node(HXL3_basic_g_node& node) {
  if (node.try_resolve(node_lists_.resolved_g_nodes, node_lists_.unknown_g_nodes, node_lists_.d_nodes))
    return true;
  node.move_to_list(&node_lists_.unresolved_g_nodes);
  return false;
}

bool HXL3_resolution_loop::resolve_level_zero(HXL3_g_node_list& level_zero) {
  if (level_zero.is_empty()) return false;
  while (HXL3_basic_g_node* node = level_zero.first()) resolve_node(*node);
  return true;
}

// Takes out one node only: that may have made others easier.
bool HXL3_resolution_loop::resolve_level_one(HXL3_level_queue& level) {
  while (HXL3_basic_g_node* node = level.next())
    if (resolve_node(*node)) return true;
  return false;
}

// --- When no single node can be taken out ---

bool HXL3_resolution_loop::split() {
  const HXL3_timer timer("HXL3_idimension_system::split");
  if (node_lists_.unresolved_g_nodes.is_empty()) return false;
  return HXL3_split_reducible(node_lists_);
}

// --- Groups that are solved by iteration ---

namespace {

bool reaches_outside(const HXL3_set_g_node& set) {
  for (const HXL3_si_node& entry : set.member_list) {
    if (entry.loose || entry.member.solve_state == HXL3_solve_state::solved) continue;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(entry.member))
      if (half.partner()->g_node_or_set() != &set) return true;
  }
  return false;
}

// Whether a group can grow from the node. What is known, or follows its set, belongs to no group.
bool can_seed_group(HXL3_basic_g_node& node) {
  if (const HXL3_g_node* g = node.as_g_node(); g && g->type != HXL3_g_node_type::none)
    return !g->is_in_rigid_set() && !g->level_not_0() && g->solve_state != HXL3_solve_state::solved;
  if (const HXL3_set_g_node* set = node.as_set_g_node()) return !set->level_not_0() && reaches_outside(*set);
  return !node.as_equal_size();
}

}  // namespace

bool HXL3_resolution_loop::seek_numerical(group_search search, HXL3_stuck_groups& stuck) {
  const HXL3_timer timer("HXL3_idimension_system::seek_numerical");
  if (node_lists_.unresolved_g_nodes.is_empty()) return false;
  HXL3_g_node_list sought(&node_lists_);
  node_lists_.unresolved_g_nodes.move_all_to(sought);
  node_lists_.seek_list = &sought;

  // One group after the other, until one has relieved nodes that can perhaps be taken out alone. Fixed
  // ones can wait.
  HXL3_g_node_list &relieved = node_lists_.unknown_g_nodes, waiting(&node_lists_);
  bool has_found = false;
  while (HXL3_basic_g_node* node = has_found && has_free_node(relieved) ? nullptr : sought.first()) {
    relieved.move_all_to(waiting);
    const bool is_solved = can_seed_group(*node) && solve_group_from(*node, search, stuck);
    has_found |= is_solved;
    if (sought.first() != node) continue;
    if (is_solved) break;
    node->move_to_list(&node_lists_.unresolved_g_nodes);
  }
  waiting.move_all_to(relieved);

  sought.move_all_to(node_lists_.unresolved_g_nodes);
  node_lists_.seek_list = nullptr;
  return has_found;
}

bool HXL3_resolution_loop::solve_group_from(HXL3_basic_g_node& seed, group_search search,
                                            HXL3_stuck_groups& stuck) {
  auto group = std::make_unique<HXL3_subdiagram>(seed, search == group_search::strict);
  if (!group->solve(&stuck)) {
    group->move_nodes_to_list(node_lists_.unresolved_g_nodes);
    return false;
  }
  HXL3_subdiagram& solved = *group;
  new HXL3_numerical_g_node(std::move(group), node_lists_.resolved_g_nodes);
  solved.mark_nodes(node_lists_.resolved_g_nodes, node_lists_.unknown_g_nodes);
  return true;
}
