/*
 * Splits the constraint graph into connected components, and measures, sorts or narrows such
 * parts. What a constraint joins is decided in add_nodes_at(). Both searches pass constraints to a
 * joined_nodes, which filters them, keeps their ends in one flat list and groups them by
 * union-find. One search walks the whole lists, the other spreads from given bodies. Fixed
 * geometry has no free body, so it is no node and links no components.
 */
#include "linked/linked_nodes.h"

#include <algorithm>
#include <iterator>
#include <memory_resource>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/bounding_box.h"
#include "foundation/eq_elt.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

namespace {

using nodes = std::vector<HXL3_basic_g_node*>;

void add_nodes_at(HXL3_v_node& v, nodes& found) {
  // Drops null, which stands for fixed geometry. Duplicates are only sought from the old end of
  // the list on: a node appears once per constraint, but again for another constraint.
  const auto add = [&found, before = std::ssize(found)](HXL3_basic_g_node* node) {
    if (node && std::find(found.begin() + before, found.end(), node) == found.end()) found.push_back(node);
  };
  add(v.variable_node());
  if (HXL3_e_node* e = v.as_e_node())
    for (HXL3_cf_node* link : e->links()) add(&link->variable());
  if (HXL3_r_node* r = v.as_r_node()) add(HXL3_free_body_of(r->g_node()));
  if (HXL3_d_node* d = v.as_d_node()) {
    for (HXL3_g_node* end : HXL3_ends_of(*d))
      if (end) add(HXL3_free_body_of(*end));
    if (HXL3_g_node* axis = d->angle_axis()) add(HXL3_free_body_of(*axis));
  }
}

}  // namespace

std::vector<HXL3_basic_g_node*> HXL3_nodes_at(HXL3_v_node& v) {
  nodes found;
  found.reserve(2);  // it mostly has
  add_nodes_at(v, found);
  return found;
}

std::unordered_set<HXL3_basic_g_node*> HXL3_nodes_at(const std::vector<HXL3_v_node*>& some) {
  nodes found;
  found.reserve(2 * some.size());
  for (HXL3_v_node* v : some) add_nodes_at(*v, found);
  return {found.begin(), found.end()};
}

// True for empty lists. After the first unsatisfied constraint, the others are still visited but
// no longer evaluated.
bool HXL3_all_satisfied(const HXL3_node_lists& lists) {
  bool result = true;
  HXL3_for_each_v_node(lists,
                       [&](HXL3_v_node& v) { result = result && (v.between_known || v.is_satisfied()); });
  return result;
}

namespace {

// A body may consist of several rigid sets that were merged.
bool lies_within_body(HXL3_v_node& v) {
  HXL3_d_node* d = v.as_d_node();
  // With a variable or a symmetry plane, a constraint can join a further node, even if its first
  // two ends move together.
  if (!d || d->variable_link || d->symmetry_plane()) return false;
  const HXL3_g_node* body = HXL3_free_body_of(*d->g_node_1());
  // Two fixed ends are both null, which doesn't make them one body.
  return body && body == HXL3_free_body_of(*d->g_node_2());
}

bool joins_nodes(HXL3_v_node& v) {
  HXL3_d_node* d = v.as_d_node();
  const bool is_asked = d ? HXL3_is_asked(*d) : !v.is_internal();
  return !v.between_known && is_asked && !lies_within_body(v);
}

// Constraints with the nodes that each of them joins, as a graph.
class joined_nodes {
 public:
  joined_nodes(const HXL3_known_nodes& is_known, const HXL3_counting_constraints& does_count)
      : is_known_(is_known), does_count_(does_count) {}

  // Returns the nodes of the constraint: none if it joins none, or doesn't count.
  std::span<HXL3_basic_g_node* const> add(HXL3_v_node& v) {
    // The returned span points into ends_, so it is only valid until the next call, which may
    // reallocate the list.
    if (!joins_nodes(v)) return {};
    const std::size_t before = ends_.size();
    add_nodes_at(v, ends_);
    if (is_known_)
      ends_.erase(std::remove_if(ends_.begin() + static_cast<std::ptrdiff_t>(before), ends_.end(),
                                 [this](HXL3_basic_g_node* node) { return is_known_(*node); }),
                  ends_.end());
    // A constraint whose nodes are all fixed or known has nothing to link. So each stored edge has
    // at least one end, on which components() relies.
    if (ends_.size() == before) return {};
    if (does_count_ && !does_count_(&v)) {
      // Takes the ends back, as the ends of an edge are taken to run up to the first end of the
      // next one.
      ends_.resize(before);
      return {};
    }
    all_.push_back({&v, before});
    return std::span(ends_).subspan(before);
  }

  // Numbers the nodes in the order in which they first appear, joins the numbers of each
  // constraint, and makes a group per root. With constraints on A B, B C and D, the ends get the
  // numbers 0 1, 1 2 and 3, and the edges start at 0, 2 and 4. Joining 0 with 1 and 1 with 2 gives
  // the groups A B C and D.
  std::vector<HXL3_linked_nodes> components() const {
    // Declared before the map, which must release its memory first.
    std::pmr::monotonic_buffer_resource memory;
    std::pmr::unordered_map<const HXL3_basic_g_node*, std::size_t> numbers(all_.size(), &memory);
    nodes joined;
    std::vector<std::size_t> number_at;  // of each end
    number_at.reserve(ends_.size());
    for (HXL3_basic_g_node* node : ends_) {
      const auto [found, is_new] = numbers.try_emplace(node, joined.size());
      if (is_new) joined.push_back(node);
      number_at.push_back(found->second);
    }
    // Has its final size from the start: roots are found as addresses and turned into indices by
    // subtraction.
    std::vector<HXL3_eq_elt> elements(joined.size());
    for (std::size_t i = 0; i < all_.size(); ++i) {
      const std::size_t first = all_[i].first_end;
      const std::size_t last = i + 1 < all_.size() ? all_[i + 1].first_end : ends_.size();
      for (std::size_t end = first + 1; end < last; ++end)
        HXL3_eq_elt::join(elements[number_at[first]], elements[number_at[end]]);
    }
    std::vector<HXL3_linked_nodes> groups;
    // The number of nodes marks a root that has no group yet, as there are never more groups than
    // nodes.
    std::vector<std::size_t> places(joined.size(), joined.size());  // of the groups, by their roots
    // The reference must be used at once, since a new group may move the others.
    const auto group_of = [&](std::size_t number) -> HXL3_linked_nodes& {
      std::size_t& place = places[elements[number].find() - elements.data()];
      if (place == joined.size()) {
        place = groups.size();
        groups.emplace_back();
      }
      return groups[place];
    };
    for (std::size_t i = 0; i < joined.size(); ++i) group_of(i).nodes.push_back(joined[i]);
    // All ends of a constraint have the same root, so the first one is enough to find its group.
    for (const edge& each : all_) group_of(number_at[each.first_end]).constraints.push_back(each.constraint);
    return groups;
  }

 private:
  struct edge {
    HXL3_v_node* constraint;
    std::size_t first_end;
  };

  // Only references: both functions must outlive the graph.
  const HXL3_known_nodes& is_known_;
  const HXL3_counting_constraints& does_count_;
  std::vector<edge> all_;
  nodes ends_;  // of one constraint after the other
};

}  // namespace

std::vector<HXL3_linked_nodes> HXL3_find_connected_components(const HXL3_node_lists& lists,
                                                              const HXL3_known_nodes& is_known,
                                                              const HXL3_counting_constraints& does_count) {
  joined_nodes graph(is_known, does_count);
  for (HXL3_d_node& d : lists.d_nodes) graph.add(d);
  for (HXL3_r_node& r : lists.r_nodes) graph.add(r);
  for (HXL3_e_node& e : lists.e_nodes) graph.add(e);
  return graph.components();
}

std::vector<HXL3_linked_nodes> HXL3_find_connected_components(std::span<HXL3_g_node* const> around,
                                                              const HXL3_known_nodes& is_known,
                                                              const HXL3_counting_constraints& does_count) {
  joined_nodes graph(is_known, does_count);
  // Holds nodes and constraints alike, so that neither is handled twice and cycles end.
  std::unordered_set<const void*> seen;
  nodes reached;
  const auto reach = [&](HXL3_basic_g_node* node) {
    if (seen.insert(node).second) reached.push_back(node);
  };
  const auto add = [&](HXL3_v_node& v) {
    if (seen.insert(&v).second) std::ranges::for_each(graph.add(v), reach);
  };
  const auto add_all_on = [&add](const HXL3_g_node& g) {
    HXL3_for_each_d_node_at(g, add);
    for (HXL3_hr_node& entry : g.radius_entries) add(entry.r_node);
  };
  // The given bodies are starting points even if is_known would exclude them. They only appear in
  // the result if a constraint brings them in.
  std::ranges::for_each(around, reach);
  // By index, since the list grows while it is walked. Known nodes are missing from what add()
  // returns, so the search stops at them.
  for (std::size_t next = 0; next < reached.size(); ++next) {
    if (const HXL3_g_node* body = reached[next]->as_any_g_node()) add_all_on(*body);
    // Constraints are attached to the members of a rigid set, so these are visited as well as the
    // set itself.
    if (HXL3_set_g_node* set = reached[next]->as_set_g_node())
      for (const HXL3_si_node& entry : set->member_list) add_all_on(entry.member);
  }
  return graph.components();
}

HXL3_linked_nodes HXL3_find_linked_with(std::span<HXL3_g_node* const> bodies, const HXL3_node_lists& lists) {
  // Starts with the bodies themselves, so one without constraints remains in the result.
  HXL3_linked_nodes found{{bodies.begin(), bodies.end()}, {}};
  for (const HXL3_linked_nodes& group : HXL3_find_connected_components(lists)) {
    const auto is_there = [&group](HXL3_basic_g_node* node) {
      return std::ranges::find(group.nodes, node) != group.nodes.end();
    };
    // Replaces the bodies found in this group by the whole group. From A, B and X, the group A B C
    // makes X, A, B, C. Components share no nodes, so no later group can match what was inserted.
    if (std::erase_if(found.nodes, is_there) == 0) continue;
    found.nodes.insert(found.nodes.end(), group.nodes.begin(), group.nodes.end());
    found.constraints.insert(found.constraints.end(), group.constraints.begin(), group.constraints.end());
  }
  return found;
}

HXL3_linked_bodies HXL3_linked_nodes::as_bodies() const {
  HXL3_linked_bodies sorted;
  // Set even if no radius follows: an empty list means that none counts, while a missing one would
  // mean all that are asked of the bodies.
  sorted.radii.emplace();
  for (HXL3_basic_g_node* node : nodes)
    if (HXL3_variable_g_node* variable = node->as_variable_g_node())
      sorted.variables.push_back(variable);
    else if (HXL3_g_node* body = node->as_any_g_node())
      sorted.bodies.push_back(body);
  for (HXL3_v_node* v : constraints)
    if (HXL3_d_node* d = v->as_d_node())
      sorted.constraints.push_back(d);
    else if (HXL3_e_node* e = v->as_e_node())
      sorted.equations.push_back(e);
    else if (HXL3_r_node* r = v->as_r_node())
      sorted.radii->push_back(r);
  return sorted;
}

double HXL3_linked_nodes::size() const {
  HXL3_bounding_box box(HXL3_current_graph().reference_axes);
  const auto extend = [&](const HXL3_geometry& g) {
    // A plane has no end, so only its position counts.
    g.is_plane() ? box.extend(g.position()) : g.add_to_size(box);
  };
  // All members of a rigid set count, also those on which no constraint lies. The loop below adds
  // the ends of constraints, among them fixed geometry, which is not among the nodes.
  for (HXL3_basic_g_node* node : nodes)
    if (const HXL3_set_g_node* set = node->as_set_g_node())
      for (const HXL3_si_node& entry : set->member_list) extend(*entry.member.geometry);
  for (HXL3_v_node* v : constraints)
    if (const HXL3_d_node* d = v->as_d_node()) {
      extend(*d->g_node_1()->geometry);
      extend(*d->g_node_2()->geometry);
    }
  return HXL3_characteristic_length(box);
}

// There must be at least one constraint, since the sum is divided by their number.
double HXL3_linked_nodes::usual_size() const {
  double sum = 0.0;
  for (HXL3_v_node* v : constraints) sum += HXL3_linked_nodes{HXL3_nodes_at(*v), {v}}.size();
  return sum / static_cast<double>(constraints.size());
}

double HXL3_linked_nodes::reach() const { return std::max(size(), as_bodies().longest_asked()); }

// Follows chains of dependences. If the given constraints join A, a dependence of A on B brings in
// B, and then one of B on C is found too, even if it stands earlier in the list.
std::vector<HXL3_v_node*> HXL3_linked_nodes::with_dependences(std::vector<HXL3_v_node*> some) const {
  std::vector<HXL3_d_node*> others;
  for (HXL3_v_node* v : constraints)
    if (HXL3_d_node* d = v->as_d_node(); d && d->is_dependence()) others.push_back(d);
  if (others.empty()) return some;
  std::unordered_set<HXL3_basic_g_node*> joined = HXL3_nodes_at(some);
  // Each round takes one dependence out of the list, so the loop ends.
  for (;;) {
    const auto next =
        std::ranges::find_if(others, [&](HXL3_d_node* d) { return joined.contains(d->g_node_1()); });
    if (next == others.end()) return some;
    joined.merge(HXL3_nodes_at({*next}));
    if (std::ranges::find(some, *next) == some.end()) some.push_back(*next);
    // Last, since it invalidates the iterator.
    others.erase(next);
  }
}

// Nodes keep their order here, and any that these constraints join outside this part are left out.
HXL3_linked_nodes HXL3_linked_nodes::with_only(std::vector<HXL3_v_node*> some) const {
  HXL3_linked_nodes few{{}, std::move(some)};
  const std::unordered_set<HXL3_basic_g_node*> joined = HXL3_nodes_at(few.constraints);
  std::ranges::copy_if(nodes, std::back_inserter(few.nodes),
                       [&joined](HXL3_basic_g_node* node) { return joined.contains(node); });
  return few;
}

// An unsatisfied constraint keeps its recorded sides, as its present place doesn't show a valid
// solution.
void HXL3_linked_nodes::stay_on_sides() {
  for (HXL3_v_node* v : constraints)
    if (HXL3_d_node* d = v->as_d_node(); d && v->is_satisfied()) d->update_record_in_place();
}
