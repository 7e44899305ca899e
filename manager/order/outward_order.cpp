/*
 * Keeps the placed bodies as one row of steps and answers from it who holds whom and who can move
 * with whom. A body finds its step through its rank, and one without a step gets none or an empty
 * answer. Groups stand side by side in the row, and their constraints, tied numbers and super sets
 * are found by the first step. When the graph changes, open empties the steps of a body and of
 * what depends on it but leaves the slots, so the other steps keep their numbers; the bodies wait
 * in open_ to be placed anew.
 */
#include "order/outward_order.h"

#include <algorithm>
#include <iterator>

#include "foundation/resolution_statistics.h"
#include "linked/linked_nodes.h"
#include "nodes/each_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

// What is known of the order once it is found, and how it gives way while the graph changes.

void HXL3_outward_order::count(HXL3_resolution_statistics& statistics) const {
  for (std::size_t first = 0; first < steps_.size();) {
    const std::span<const step> group = group_at(static_cast<int>(first));
    // Goes on before the test for a body, as an opened group still fills its slots and would
    // otherwise hold the loop in place.
    first += group.size();
    if (!group.front().body) continue;
    if (group.size() > 1)
      statistics.add_group(static_cast<int>(group.size()));
    else
      ++statistics.alone;
    for (const step& each : group)
      if (const HXL3_set_g_node* set = each.body ? each.body->as_set_g_node() : nullptr)
        statistics.held_by_set += static_cast<int>(set->own_members().size());
  }
}

// Ranks fall from 2^30: step 0 gets 1073741824, step 5 gets 1073741819. step_of turns this round,
// so steps that are added or moved have to be numbered before they are looked up.
void HXL3_outward_order::number_steps(std::size_t from) {
  for (std::size_t i = from; i < steps_.size(); ++i)
    if (steps_[i].body) steps_[i].body->rank = first_rank - static_cast<std::int32_t>(i);
}

// A rank may be left over from a step that was opened or forgotten. So the number must lie within
// the row, and the step there must still name this very body.
int HXL3_outward_order::step_of(const HXL3_g_node& body) const {
  const int found = first_rank - body.rank;
  const bool is_placed = found >= 0 && found < std::ssize(steps_) && steps_[found].body == &body;
  return is_placed ? found : none;
}

// Step 7 with number_in_group 2 belongs to the group that begins at step 5.
int HXL3_outward_order::group_of(const HXL3_g_node& body) const {
  const int found = step_of(body);
  return found == none ? none : found - steps_[found].number_in_group;
}

// Needs the first step of a group. With number_in_group 0, 0, 1, 2, 0 in the row, group_at(1)
// finds the next 0 at step 4 and answers steps 1 to 3; the last group ends with the row.
std::span<const HXL3_outward_order::step> HXL3_outward_order::group_at(int first) const {
  const auto from = std::span(steps_).subspan(first);
  const auto next = std::ranges::find(from.begin() + 1, from.end(), 0, &step::number_in_group);
  return from.first(next - from.begin());
}

// A loose step names the first step of its ring, so any member may be given. For a held one the
// number has to be the first of its group.
std::span<const HXL3_outward_order::step> HXL3_outward_order::ring_at(int number) const {
  const int first = steps_[number].ring;
  if (first == none) return group_at(number);
  const auto from = std::span(steps_).subspan(first);
  return from.first(std::ranges::find_if(from, [&](const step& each) { return each.ring != first; }) -
                    from.begin());
}

// Goes by the first step of the group, so any member gets the constraints of the whole group.
std::span<HXL3_d_node* const> HXL3_outward_order::held_by(const HXL3_g_node& body) const {
  const int found = group_of(body);
  return found == none ? std::span<HXL3_d_node* const>() : held_by(steps_[found]);
}

// The key comes from the address of the step, so it has to be the one in steps_ and not a copy.
const HXL3_tied_numbers* HXL3_outward_order::numbers_of(const step& first) const {
  const auto found = numbers_.find(number_of(first));
  return found == numbers_.end() ? nullptr : &found->second;
}

HXL3_linked_bodies HXL3_outward_order::linked_in(std::span<const step> part) const {
  HXL3_linked_bodies linked;
  linked.bodies.reserve(part.size());
  for (const step& each : part) add_to(linked, each);
  return linked;
}

// Only the first step of a group brings constraints and numbers, so a whole group brings them
// once. An opened step mustn't be given, as its null body would be added.
void HXL3_outward_order::add_to(HXL3_linked_bodies& linked, const step& placed) const {
  linked.bodies.push_back(placed.body);
  const std::span<HXL3_d_node* const> held = held_by(placed);
  linked.constraints.insert(linked.constraints.end(), held.begin(), held.end());
  if (const HXL3_tied_numbers* with = numbers_of(placed)) {
    linked.numbers.insert(linked.numbers.end(), with->numbers.begin(), with->numbers.end());
    linked.equations.insert(linked.equations.end(), with->equations.begin(), with->equations.end());
  }
}

bool HXL3_outward_order::holds(const HXL3_g_node& body) const {
  const int found = step_of(body);
  return found != none && !steps_[found].is_loose();
}

bool HXL3_outward_order::is_in_closed_group(const HXL3_g_node& body) const {
  const int first = group_of(body);
  return first != none && group_at(first).size() > 1;
}

bool HXL3_outward_order::knows(HXL3_basic_g_node& node) const {
  const HXL3_g_node* body = node.as_any_g_node();
  return body ? holds(*body) : node.as_variable_g_node()->is_told;
}

std::optional<HXL3_linked_nodes> HXL3_outward_order::surroundings_of(const HXL3_g_node& body) const {
  if (step_of(body) == none) return {};
  HXL3_linked_nodes found;
  std::vector<int> waiting{group_of(body)};
  std::unordered_set<int> reached(waiting.begin(), waiting.end());
  // The insertion comes last: a group turned down as a follower isn't marked as reached, and can
  // still come in later through a constraint by which another hangs on it.
  const auto reach_all_at = [&](HXL3_d_node& d, auto leads) {
    for (const HXL3_g_node* other : HXL3_free_bodies_at(d))
      if (const int at = group_of(*other);
          at != none && steps_[at].is_loose() && leads(steps_[at]) && reached.insert(at).second)
        waiting.push_back(at);
  };
  const auto is_leader = [](const step& each) { return !each.follows; };
  while (!waiting.empty()) {
    const int first = waiting.back();
    waiting.pop_back();
    if (const HXL3_tied_numbers* with = numbers_of(steps_[first])) {
      found.nodes.insert(found.nodes.end(), with->numbers.begin(), with->numbers.end());
      found.constraints.insert(found.constraints.end(), with->equations.begin(), with->equations.end());
    }
    for (HXL3_d_node* d : held_by(steps_[first])) {
      found.constraints.push_back(d);
      reach_all_at(*d, [](const step&) { return true; });
    }
    for (const step& each : group_at(first)) {
      found.nodes.push_back(each.body);
      for (HXL3_hr_node& entry : each.body->radius_entries) found.constraints.push_back(&entry.r_node);
      // What hangs on a held body or a follower isn't looked for; the constraints that hold it
      // have already led to what it hangs on itself.
      if (each.follows || !each.is_loose()) continue;
      const auto reach_leaders = [&](HXL3_d_node& d) { reach_all_at(d, is_leader); };
      HXL3_for_each_d_node_on(*each.body, reach_leaders);
    }
  }
  return found;
}

// Steps held to one place don't count against it, only loose ones whose radius is free or that
// have a fixed member.
bool HXL3_outward_order::can_all_follow(std::span<const step> some) {
  return std::ranges::none_of(some, [](const step& each) {
    return each.is_loose() && (HXL3_may_have_any_radius(*each.body) || HXL3_has_fixed_member(each.body));
  });
}

// Whoever hangs on such may hold them, though they stand in other rings.
bool HXL3_outward_order::hangs_on_loose_before(const step& placed, std::size_t first) const {
  const auto stands_there = [&](const HXL3_g_node* body) {
    const int found = step_of(*body);
    return found != none && found < static_cast<int>(first) && steps_[found].is_loose();
  };
  return std::ranges::any_of(held_by(placed), [&](HXL3_d_node* d) {
    return std::ranges::any_of(HXL3_free_bodies_at(*d), stands_there);
  });
}

std::optional<HXL3_outward_order::some_bodies> HXL3_outward_order::who_hangs_with(
    std::span<HXL3_g_node* const> bodies) const {
  if (!can_all_follow_) return {};
  std::vector<int> reached;
  some_bodies found;
  const auto reach = [&](const HXL3_g_node* body, int before) {
    // With none, which is -1, as the bound every step counts, yet a body without a step is still
    // left out, since step_of answers -1 for it too.
    if (const int at = step_of(*body); at > before && steps_[at].is_loose() && found.insert(body).second)
      reached.push_back(at);
  };
  const auto reach_behind = [&](HXL3_g_node& body, int at) {
    HXL3_for_each_d_node_on(body, [&](HXL3_d_node& d) {
      for (const HXL3_g_node* other : HXL3_free_bodies_at(d)) reach(other, at);
    });
  };
  // Held bodies aren't part of the answer but lead to the loose ones on them; loose ones are part
  // of it themselves.
  for (HXL3_g_node* body : bodies) holds(*body) ? reach_behind(*body, none) : reach(body, none);
  for (std::size_t next = 0; next < reached.size(); ++next)
    reach_behind(*steps_[reached[next]].body, reached[next]);
  // The list grows in here as well, so what a body hangs on brings in what that hangs on in turn.
  // Others that hang on those added here are not looked for.
  for (std::size_t next = 0; next < reached.size(); ++next) {
    if (ring_at(reached[next]).size() > 1) return {};
    for (HXL3_d_node* d : held_by(steps_[reached[next]]))
      for (const HXL3_g_node* other : HXL3_free_bodies_at(*d)) reach(other, none);
  }
  return found;
}

// open_bodies looks into each pointer in open_, so this one has to go from there before the node
// ends. The slot stays, and no other step changes its number.
void HXL3_outward_order::leave_out(const HXL3_g_node& gone) {
  std::erase(open_, &gone);
  if (const int found = step_of(gone); found != none) steps_[found].body = nullptr;
}

void HXL3_outward_order::open(std::span<HXL3_g_node* const> bodies) {
  std::vector<int> waiting;
  for (HXL3_g_node* body : bodies)
    if (const int found = group_of(*body); found != none)
      waiting.push_back(found);
    else
      open_.push_back(body);
  while (!waiting.empty()) {
    const int first = waiting.back();
    waiting.pop_back();
    // A group can wait here several times; the first turn has emptied it.
    if (!steps_[first].body) continue;
    // The later one keeps the constraint, unless that contradicts others.
    const auto is_kept = [&](HXL3_d_node& d, int other) {
      return std::ranges::count(held_by(steps_[std::max(first, other)]), &d) > 0;
    };
    // When group 5 is opened, group 8 goes too if it keeps a shared constraint, and a loose group
    // 3 if group 5 keeps it. A held group 3 stays, as it has its place without what comes later.
    const auto reach_dependent = [&](HXL3_d_node& d) {
      for (const HXL3_g_node* other : HXL3_free_bodies_at(d))
        if (const int found = group_of(*other);
            found != none && (found > first || steps_[found].is_loose()) && is_kept(d, found))
          waiting.push_back(found);
    };
    const std::span<const step> group = group_at(first);
    for (const step& each : group) {
      open_.push_back(each.body);
      HXL3_for_each_d_node_on(*each.body, reach_dependent);
    }
    for (step& each : std::span(steps_).subspan(first, group.size())) each.body = nullptr;
    numbers_.erase(first);
    super_sets_.erase(first);
    ended_ += group.size();
  }
}

// When all bodies are held, only the latest is opened, since it can be placed again from those
// before it: of groups 2 and 7 it is 7.
void HXL3_outward_order::open_around(HXL3_d_node& d) {
  const HXL3_bodies_there bodies = HXL3_free_bodies_at(d);
  HXL3_bodies_there to_open;
  std::ranges::copy_if(bodies, std::back_inserter(to_open),
                       [this](const HXL3_g_node* body) { return !holds(*body); });
  if (to_open.empty() && !bodies.empty())
    to_open.push_back(
        *std::ranges::max_element(bodies, {}, [this](const HXL3_g_node* body) { return group_of(*body); }));
  open(to_open);
}

std::vector<HXL3_g_node*> HXL3_outward_order::open_bodies() const {
  std::vector<HXL3_g_node*> bodies = open_;
  std::erase_if(bodies, [](HXL3_g_node* body) { return HXL3_free_body_of(*body) != body; });
  // Sorting brings equal entries side by side, as unique needs, and makes the answer independent
  // of the order in which they were opened.
  std::ranges::sort(bodies, {}, &HXL3_g_node::number);
  bodies.erase(std::ranges::unique(bodies).begin(), bodies.end());
  return bodies;
}

// The bodies keep their old ranks; with no steps left, step_of answers none for them all the same.
void HXL3_outward_order::forget() {
  steps_.clear();
  constraints_.clear();
  numbers_.clear();
  super_sets_.clear();
  open_.clear();
  ended_ = 0;
  is_known_ = can_all_follow_ = false;
}

void HXL3_outward_order::settle() {
  for (const step& each : steps_)
    if (each.body) settle(each);
}

void HXL3_outward_order::settle(const HXL3_g_node& body) {
  if (const int found = step_of(body); found != none) settle(steps_[found]);
}

// Whether the others can move will be asked.
void HXL3_outward_order::settle(const step& placed) {
  HXL3_for_each_in_body(*placed.body, [&placed](HXL3_g_node& node) {
    // A loose body only counts as placed, not as held, so that it can still be told apart from one
    // that has a single place.
    node.solve_state = placed.is_loose() ? HXL3_solve_state::placed : HXL3_solve_state::held;
    node.under_status.current = HXL3_G_UNKNOWN;
  });
}
