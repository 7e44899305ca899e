#include "driver/newcomers.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <unordered_set>

#include "driver/present_step.h"
#include "judge/certain_contradiction.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "place/joint_search.h"
#include "place/place_body.h"

namespace {

template <typename Visitor>
void for_each_constraint(HXL3_g_node& body, Visitor visit) {
  const auto pass = [&visit](HXL3_d_node& d) {
    if (!d.between_known && HXL3_is_asked(d)) visit(d);
  };
  HXL3_for_each_moving({{&body}, {}},
                       [&pass](const HXL3_g_node& node) { HXL3_for_each_d_node_at(node, pass); });
}

}  // namespace

bool HXL3_newcomers::is_new(const HXL3_d_node& d) {
  return !d.between_known && d.reported.current == HXL3_D_UNKNOWN;
}

bool HXL3_newcomers::come(std::span<HXL3_d_node* const> some) {
  std::vector<HXL3_d_node*> added;
  std::ranges::copy_if(some, std::back_inserter(added), [](HXL3_d_node* d) { return is_new(*d); });
  std::vector<HXL3_g_node*> ends;
  for (HXL3_d_node* d : added) std::ranges::copy(HXL3_free_bodies_at(*d), std::back_inserter(ends));
  std::ranges::sort(ends, {}, [this](HXL3_g_node* body) { return seniority_of(*body); });
  ends.erase(std::ranges::unique(ends).begin(), ends.end());
  const bool have_come = std::ranges::all_of(ends, [this](HXL3_g_node* body) { return bring(*body); });
  if (have_come && !moved_.empty() && std::ranges::all_of(added, &HXL3_d_node::is_met_as_given)) return true;
  go_back();
  return false;
}

void HXL3_newcomers::go_back() {
  for (const HXL3_kept_places& each : drawn_) each.put_back();
  sides_.restore();
}

bool HXL3_newcomers::are_in(const HXL3_linked_bodies& linked) const {
  return std::ranges::find_first_of(linked.bodies, moved_) != linked.bodies.end();
}

HXL3_newcomers::seniority HXL3_newcomers::seniority_of(HXL3_g_node& body) {
  constexpr std::int32_t never = std::numeric_limits<std::int32_t>::max();
  const auto [entry, is_first] = known_.try_emplace(&body, never, body.number);
  if (is_first)
    for_each_constraint(body, [&since = entry->second.first](const HXL3_d_node& d) {
      if (!is_new(d)) since = std::min(since, d.number);
    });
  return entry->second;
}

// Also true where it may stay.
bool HXL3_newcomers::bring(HXL3_g_node& body) {
  const seniority own = seniority_of(body);
  HXL3_linked_bodies linked{{&body}, {}};
  std::unordered_set<const HXL3_d_node*> seen;
  bool has_others = false;
  for_each_constraint(body, [&](HXL3_d_node& d) {
    if (!seen.insert(&d).second) return;
    const std::vector<HXL3_g_node*> ends = HXL3_free_bodies_at(d);
    const auto comes_later = [&](HXL3_g_node* end) { return seniority_of(*end) > own; };
    if (is_new(d) && std::ranges::any_of(ends, comes_later)) return;
    has_others |= std::ranges::any_of(ends, [&](const HXL3_g_node* end) { return end != &body; });
    linked.constraints.push_back(&d);
  });
  if (!has_others || linked.hold()) return true;
  if (!linked.can_be_placed()) return false;
  moved_.push_back(&body);
  drawn_.emplace_back(linked);
  for (HXL3_d_node* d : linked.constraints) sides_.keep(*d);
  return HXL3_place_body(body, linked.constraints, true) == HXL3_placed::there ||
         (!HXL3_certainly_contradict(linked) && HXL3_find_joint_place(linked, HXL3_look::all));
}
