/*
 * Keeps the steps of a plan as index ranges into two flat lists, one of bodies and one of
 * constraints, and answers who is placed when and who depends on whom. Each body remembers its
 * index in the list, which leads to its step through a parallel list, so lookups need no search.
 * While a plan is made, begin_step opens a step and add extends it. When the graph changes,
 * invalidate replaces lost bodies by null instead of moving entries, so the indices and step
 * numbers of all others stay valid.
 */
#include "order/construction_plan.h"

#include <algorithm>
#include <iterator>

#include "foundation/resolution_statistics.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

// --- Its steps ---

HXL3_construction_step HXL3_construction_plan::steps(int first, int end) const {
  // Ranges of successive steps adjoin, so the first start and the last end enclose them all: body
  // ranges {5, 6} and {6, 8} give three bodies from index 5. Kind and block are those of the first
  // step alone.
  const record &begin = steps_[first], &last = steps_[end - 1];
  const auto all_in = [](const auto& list, const range& from, const range& to) {
    return std::span(list).subspan(from.first, to.end - from.first);
  };
  return {first,
          end,
          begin.kind,
          begin.block,
          all_in(bodies_, begin.bodies, last.bodies),
          all_in(constraints_, begin.constraints, last.constraints)};
}

HXL3_construction_step HXL3_construction_plan::block_at(int step) const {
  // A block is named by the number of its first step, and its steps follow each other, so the
  // search can begin there. With the blocks none, 1, 1, 3, step 2 leads to steps 1 up to, but not
  // including, 3.
  const int block = steps_[step].block;
  if (block == none) return this->step(step);
  const auto begin = steps_.begin() + block;
  const auto end = std::find_if(begin, steps_.end(), [&](const record& each) { return each.block != block; });
  return steps(block, static_cast<int>(end - steps_.begin()));
}

int HXL3_construction_plan::index_of(const HXL3_g_node& body) const {
  // The index may be left from a removed step or another plan. It counts only if the entry there
  // is this very body, which also excludes bodies that have lost their step.
  const int index = body.plan_index;
  return index >= 0 && index < std::ssize(bodies_) && bodies_[index] == &body ? index : none;
}

int HXL3_construction_plan::step_of(const HXL3_g_node& body) const {
  const int index = index_of(body);
  return index == none ? none : step_at_[index];
}

HXL3_construction_step HXL3_construction_plan::step_placing(const HXL3_g_node& body) const {
  // The step without bodies has number 0, as the first real step has, so callers have to look at
  // its bodies and not at its number.
  const int at = step_of(body);
  return at == none ? HXL3_construction_step{} : step(at);
}

const HXL3_linked_variables* HXL3_construction_plan::variables_of(const HXL3_construction_step& step) const {
  // Variables are filed under a single step. For several steps seen as one this finds only those
  // of the first, which is why linked_in asks step by step.
  const auto found = variables_.find(step.number);
  return found == variables_.end() ? nullptr : &found->second;
}

HXL3_linked_bodies HXL3_construction_plan::linked_in(const HXL3_construction_step& steps) const {
  HXL3_linked_bodies linked{{steps.bodies.begin(), steps.bodies.end()},
                            {steps.constraints.begin(), steps.constraints.end()}};
  for (int i = steps.number; i < steps.end && !variables_.empty(); ++i)
    if (const HXL3_linked_variables* with = variables_of(step(i))) {
      linked.variables.insert(linked.variables.end(), with->variables.begin(), with->variables.end());
      linked.equations.insert(linked.equations.end(), with->equations.begin(), with->equations.end());
    }
  return linked;
}

// --- Its bodies ---

bool HXL3_construction_plan::determines(const HXL3_g_node& body) const {
  const int at = step_of(body);
  return at != none && steps_[at].kind == HXL3_step_kind::determined;
}

bool HXL3_construction_plan::determines(HXL3_basic_g_node& node) const {
  // A node that is no geometry is taken for a variable, which keeps the answer itself as no step
  // places it.
  const HXL3_g_node* body = node.as_any_g_node();
  return body ? determines(*body) : node.as_variable_g_node()->is_determined;
}

bool HXL3_construction_plan::has_underdetermined_steps() const {
  return std::ranges::any_of(steps_,
                             [](const record& each) { return each.kind != HXL3_step_kind::determined; });
}

// The freedoms of a body depend on the bodies that place it, and on later ones only where these are coupled.
std::optional<HXL3_linked_nodes> HXL3_construction_plan::mobility_scope_of(const HXL3_g_node& body) const {
  // No value means that the plan doesn't place the body, which differs from an empty scope.
  if (!contains(body)) return {};
  HXL3_linked_nodes found;
  std::vector<int> waiting{step_of(body)};
  // Each step enters once, so the walk ends in closed loops too, and no step adds its nodes twice.
  std::unordered_set<int> reached(waiting.begin(), waiting.end());
  const auto reach = [&](HXL3_d_node& d, bool also_dependent) {
    for (const HXL3_g_node* other : HXL3_free_bodies_at(d)) {
      const int at = step_of(*other);
      // Determined bodies have no freedom to pass on, so the walk stops at them.
      if (at == none || steps_[at].kind == HXL3_step_kind::determined) continue;
      if (!also_dependent && steps_[at].kind == HXL3_step_kind::dependent) continue;
      if (reached.insert(at).second) waiting.push_back(at);
    }
  };
  while (!waiting.empty()) {
    const HXL3_construction_step next = step(waiting.back());
    waiting.pop_back();
    if (const HXL3_linked_variables* with = variables_of(next)) {
      found.nodes.insert(found.nodes.end(), with->variables.begin(), with->variables.end());
      found.constraints.insert(found.constraints.end(), with->equations.begin(), with->equations.end());
    }
    // Constraints of the step lead to the bodies that place it, and these count even if they are
    // only dependent.
    for (HXL3_d_node* d : next.constraints) {
      found.constraints.push_back(d);
      reach(*d, true);
    }
    for (HXL3_g_node* each : next.bodies) {
      found.nodes.push_back(each);
      for (HXL3_hr_node& entry : each->radius_entries) found.constraints.push_back(&entry.r_node);
      // Only a coupled step can be restricted by later ones. Dependent bodies found this way are
      // passed over, since they follow wherever this one goes.
      if (next.kind == HXL3_step_kind::coupled)
        HXL3_for_each_d_node_on(*each, [&reach](HXL3_d_node& d) { reach(d, false); });
    }
  }
  return found;
}

std::optional<HXL3_construction_plan::body_set> HXL3_construction_plan::find_changed_mobility(
    std::span<HXL3_g_node* const> moved) const {
  if (!is_mobility_local) return {};
  std::vector<HXL3_g_node*> reached;
  body_set found;
  // A body without a step has -1, which is never greater than after, so it drops out even when
  // after is none.
  const auto reach = [&](HXL3_g_node* body, int after) {
    if (const int at = step_of(*body);
        at > after && steps_[at].kind != HXL3_step_kind::determined && found.insert(body).second)
      reached.push_back(body);
  };
  const auto reach_dependents = [&](HXL3_g_node& body, int after) {
    HXL3_for_each_d_node_on(body, [&](HXL3_d_node& d) {
      for (HXL3_g_node* other : HXL3_free_bodies_at(d)) reach(other, after);
    });
  };
  // A determined body has no freedoms that could change, so its dependents are taken in its place.
  for (HXL3_g_node* body : moved) determines(*body) ? reach_dependents(*body, none) : reach(body, none);
  // The list grows during the loop, which therefore goes by index. Passing the step of each body
  // keeps the walk going to later steps only.
  for (std::size_t i = 0; i < reached.size(); ++i) reach_dependents(*reached[i], step_of(*reached[i]));
  // Only now are the bodies that place the found ones added, back to the determined ones. Their
  // other dependents aren't followed, as these haven't been affected.
  for (std::size_t i = 0; i < reached.size(); ++i) {
    if (block_at(step_of(*reached[i])).bodies.size() > 1) return {};
    for (HXL3_d_node* d : step_placing(*reached[i]).constraints)
      for (HXL3_g_node* other : HXL3_free_bodies_at(*d)) reach(other, none);
  }
  return found;
}

// Null entries of lost bodies are skipped, so the whole list can be passed. All nodes within a
// body get the same state.
void HXL3_construction_plan::mark_placed(std::span<HXL3_g_node* const> bodies) const {
  for (HXL3_g_node* body : bodies)
    if (body && contains(*body))
      HXL3_for_each_in_body(*body, [is_determined = determines(*body)](HXL3_g_node& node) {
        node.solve_state = is_determined ? HXL3_solve_state::determined : HXL3_solve_state::placed;
        node.under_status.current = HXL3_G_UNKNOWN;
      });
}

void HXL3_construction_plan::add_to(HXL3_resolution_statistics& statistics) const {
  for (int i = 0; i < step_count(); ++i) {
    const std::span<HXL3_g_node* const> bodies = step(i).bodies;
    // A lost step has null for all its bodies, so the first one tells.
    if (!bodies.front()) continue;
    if (bodies.size() > 1)
      statistics.add_group(static_cast<int>(bodies.size()));
    else
      ++statistics.alone;
    for (HXL3_g_node* body : bodies)
      if (const HXL3_set_g_node* set = body ? body->as_set_g_node() : nullptr)
        statistics.held_by_set += static_cast<int>(set->own_members().size());
  }
}

// --- While the graph changes ---

void HXL3_construction_plan::invalidate(std::span<HXL3_g_node* const> bodies) {
  std::vector<int> waiting;
  for (HXL3_g_node* body : bodies)
    if (const int at = step_of(*body); at != none)
      waiting.push_back(at);
    else
      invalid_.push_back(body);
  // A step can wait here several times. Its bodies are null after the first time, and the check
  // below then passes over it.
  while (!waiting.empty()) {
    const HXL3_construction_step lost = step(waiting.back());
    waiting.pop_back();
    if (!lost.bodies.front()) continue;
    const auto reach_dependents = [&](HXL3_d_node& d) {
      for (const HXL3_g_node* other : HXL3_free_bodies_at(d)) {
        const int at = step_of(*other);
        // An earlier determined step doesn't rest on this one and stays. An earlier
        // underdetermined one is lost as well if this step holds the constraint between them.
        if (at == none || (at <= lost.number && steps_[at].kind == HXL3_step_kind::determined)) continue;
        // The later step has the constraint, unless that is redundant or contradictory.
        if (std::ranges::count(step(std::max(at, lost.number)).constraints, &d) > 0) waiting.push_back(at);
      }
    };
    for (HXL3_g_node* body : lost.bodies) {
      invalid_.push_back(body);
      HXL3_for_each_d_node_on(*body, reach_dependents);
    }
    const range& lost_bodies = steps_[lost.number].bodies;
    // This has to follow the loop, because lost.bodies is a view of these same entries. From here
    // on step_of answers none for them.
    std::fill(bodies_.begin() + lost_bodies.first, bodies_.begin() + lost_bodies.end, nullptr);
    variables_.erase(lost.number);
    invalid_count_ += lost.bodies.size();
  }
}

void HXL3_construction_plan::invalidate_around(HXL3_d_node& d) {
  const HXL3_bodies_there bodies = HXL3_free_bodies_at(d);
  HXL3_bodies_there concerned;
  // Bodies without a step count as not determined, so they are concerned too. If all are
  // determined, only the last placed can have used the constraint: of steps 3 and 7, the body of
  // 7.
  std::ranges::copy_if(bodies, std::back_inserter(concerned),
                       [this](const HXL3_g_node* body) { return !determines(*body); });
  if (concerned.empty() && !bodies.empty())
    concerned.push_back(
        *std::ranges::max_element(bodies, {}, [this](const HXL3_g_node* body) { return step_of(*body); }));
  invalidate(concerned);
}

std::vector<HXL3_g_node*> HXL3_construction_plan::invalid_bodies() const {
  std::vector<HXL3_g_node*> bodies = invalid_;
  // A body that has become part of another one is no longer placed by itself.
  std::erase_if(bodies, [](HXL3_g_node* body) { return HXL3_free_body_of(*body) != body; });
  // Sorting brings duplicates together, as unique needs it, and makes the order independent of
  // addresses.
  std::ranges::sort(bodies, {}, &HXL3_g_node::number);
  bodies.erase(std::ranges::unique(bodies).begin(), bodies.end());
  return bodies;
}

void HXL3_construction_plan::erase(const HXL3_g_node& body) {
  // Both lists are read through their pointers later, so neither may keep a node that ends.
  std::erase(invalid_, &body);
  if (const int index = index_of(body); index != none) bodies_[index] = nullptr;
}

// --- While it is made ---

void HXL3_construction_plan::clear() {
  // This outlives the reset because it is meant for the next plan.
  const HXL3_g_node* const still_unsolved = unsolved;
  *this = {};
  unsolved = still_unsolved;
}

void HXL3_construction_plan::begin_step(HXL3_step_kind kind, int block) {
  const auto body = static_cast<std::uint32_t>(bodies_.size()),
             constraint = static_cast<std::uint32_t>(constraints_.size());
  // Both ranges start empty at the ends of the lists: after 5 bodies and 9 constraints they are
  // {5, 5} and {9, 9}. Each add then moves an end, so only the last step can grow.
  steps_.push_back({kind, block, {body, body}, {constraint, constraint}});
}

void HXL3_construction_plan::add(HXL3_g_node& body) {
  // The index has to be taken before the body is appended, and step_at_ has to grow along with
  // bodies_.
  body.plan_index = static_cast<std::int32_t>(bodies_.size());
  bodies_.push_back(&body);
  step_at_.push_back(step_count() - 1);
  ++steps_.back().bodies.end;
}

void HXL3_construction_plan::remove_last_step() {
  // The record is read until the lists are cut, so it goes last. The bodies keep their old index,
  // which index_of then rejects.
  const record& last = steps_.back();
  bodies_.resize(last.bodies.first);
  step_at_.resize(last.bodies.first);
  constraints_.resize(last.constraints.first);
  steps_.pop_back();
}
