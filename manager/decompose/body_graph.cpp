/*
 * Numbers the free bodies and lists for each the constraints on it, then thins these lists out.
 * Both constructors first write the body numbers into the tags of the nodes. From these tags
 * find_edges decides which constraints become edges and which bodies are excluded instead, and
 * set_edges packs the edges into one array with a range for each body. Later removals shorten
 * these ranges without moving them. Constraints dropped as redundant are remembered, so that
 * do_redundant_hold can still check them.
 */
#include "decompose/body_graph.h"

#include <array>
#include <functional>
#include <numeric>
#include <ranges>
#include <utility>

#include "linked/linked_bodies.h"
#include "nodes/each_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/rows/gap_row.h"
#include "preproc/preproc.h"

namespace {

// Reads the tags, so all bodies must have been added.
bool moves_with_its_ends(const HXL3_g_node* axis, const HXL3_d_node& d) {
  // A tag of none marks known geometry. A free axis in a third body doesn't fit an edge between
  // two, so find_edges excludes that body as well.
  return !axis || axis->tag == HXL3_body_graph::none || axis->tag == d.g_node_1()->tag ||
         axis->tag == d.g_node_2()->tag;
}

bool can_be_edge(HXL3_d_node& d) {
  if (!moves_with_its_ends(d.angle_axis(), d)) return false;
  const HXL3_dimension_data* data = d.dimension_data();
  const bool may_share_place =
      data && data->has_parameter_nodes;  // a point on a curve, with other constraints
  // Parameter nodes rule out the plain types alone; the last two tests can still accept such a
  // constraint.
  return (!may_share_place && HXL3_dimension_type::of(d.dimension_type()).is_graph_edge) ||
         HXL3_gap_row::states(d) || d.joins_evaluated_axes();
}

// A body with a node that fails here still gets a number, but is excluded.
bool can_be_vertex(HXL3_basic_g_node& node) {
  if (node.as_set_g_node()) return true;
  const HXL3_g_node* g = node.as_g_node();
  return g && g->type != HXL3_g_node_type::spline_curve && g->point_of_splines.empty();
}

// A free set with fixed members can only rotate about these. No constraint states that.
HXL3_g_node* set_with_fixed(HXL3_basic_g_node& member) {
  const HXL3_g_node* g = member.is_itself_fixed ? member.as_g_node() : nullptr;
  return g ? g->rigid_set() : nullptr;
}

bool has_unknown_value(const HXL3_v_node& v) { return v.variable_link && !v.variable_node()->is_determined; }

}  // namespace

HXL3_body_graph::HXL3_body_graph(const HXL3_node_lists& lists) {
  // Bodies come first, since excluding by a radius and finding edges both read the tags written
  // here.
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes) add_body_of(node);
  for (const HXL3_r_node& r : lists.r_nodes)
    if (has_unknown_value(r)) exclude(r.g_node().tag);
  set_edges(find_edges(lists.d_nodes));
}

// Nodes may still have tags of an earlier graph, also the ends of the constraints.
HXL3_body_graph::HXL3_body_graph(const HXL3_model_part& part) {
  // Whatever no body of the part claims keeps none, and so counts as known in find_edges.
  for (HXL3_d_node* d : part.constraints)
    for (HXL3_g_node* end : {d->g_node_1(), d->g_node_2(), d->angle_axis(), d->symmetry_plane()})
      if (end) end->tag = none;
  for (HXL3_g_node* node : part.nodes) node->tag = none;
  for (HXL3_g_node* node : part.nodes) add_body_of(*node);
  set_edges(find_edges(part.constraints |
                       std::views::transform([](HXL3_d_node* d) -> HXL3_d_node& { return *d; })));
}

void HXL3_body_graph::add_body_of(HXL3_basic_g_node& node) {
  node.tag = add(HXL3_free_body_of(node));
  if (!can_be_vertex(node)) exclude(node.tag);
  if (HXL3_g_node* set = set_with_fixed(node)) exclude(add(HXL3_free_body_of(*set)));
}

// A body that is already in the graph keeps its number. The cast turns a tag of -1 into a huge
// value, so the bounds test stops before bodies is indexed with it.
int HXL3_body_graph::add(HXL3_g_node* body) {
  if (!body) return none;
  // Until it is added, its tag may be that of an earlier graph.
  if (static_cast<std::size_t>(body->tag) >= bodies.size() || bodies[body->tag] != body) {
    // The number is the index into both bodies and are_excluded_, which therefore have to grow
    // together.
    body->tag = count();
    bodies.push_back(body);
    are_excluded_.push_back(false);
  }
  return body->tag;
}

// With ends in bodies 0 and 1, a plane in body 2 is free, but one in body 1 isn't. One of the ends
// may be known.
bool HXL3_body_graph::has_free_plane(HXL3_d_node& d) {
  const HXL3_g_node* plane = d.symmetry_plane();
  const int first = d.g_node_1()->tag, second = d.g_node_2()->tag;
  return plane && plane->tag != none && plane->tag != first && plane->tag != second && first != second;
}

std::vector<HXL3_body_graph::hyperedge> HXL3_body_graph::find_edges(auto&& constraints) {
  std::vector<hyperedge> edges;
  edges.reserve(2 * bodies.size());
  std::vector<HXL3_d_node*> others;
  for (HXL3_d_node& d : constraints) {
    if (d.between_known) continue;
    hyperedge made{&d, d.g_node_1()->tag, d.g_node_2()->tag, none};
    if (const HXL3_g_node* plane = d.symmetry_plane()) made = with_symmetry_plane(made, plane->tag);
    // Equal numbers mean that both ends lie in one body or are both known, so there is nothing to
    // join. Excluding a body leaves its other edges in the lists.
    if (!can_be_edge(d) || made.first == made.second)
      others.push_back(&d);
    else if (!has_unknown_value(d))
      edges.push_back(made);
    else
      for (const int body : {made.first, made.second, made.third}) exclude(body);
  }
  for (HXL3_d_node* d : others) {
    for (const HXL3_g_node* body : HXL3_free_bodies_at(*d)) exclude(body->tag);
    if (const HXL3_g_node* axis = d->angle_axis()) exclude(axis->tag);
  }
  remove_repeated(edges);
  return edges;
}

void HXL3_body_graph::remove_repeated(std::vector<hyperedge>& edges) {
  std::vector<HXL3_v_node*> constraints;
  constraints.reserve(edges.size());
  // Symmetries between three bodies are passed on too, though they are kept below even if found
  // repeated.
  for (const hyperedge& each : edges) constraints.push_back(each.constraint);
  const HXL3_implied repeated = HXL3_current_preproc().find_repeated(constraints);
  if (repeated.empty()) return;
  // Redundant pairs of a free symmetry plane stay. Otherwise the plane would move, rather than one of the two
  // bodies.
  std::erase_if(edges, [&](const hyperedge& each) {
    const bool is_redundant = each.third == none && repeated.contains(each.constraint);
    if (is_redundant) redundant_.push_back(each.constraint);
    return is_redundant;
  });
}

// Sorted, so that known and repeated bodies come last.
HXL3_body_graph::hyperedge HXL3_body_graph::with_symmetry_plane(const hyperedge& ends, int plane) {
  // Ends 4 and 4 with plane 1 give 4, 1, none; ends 3 and none with plane 5 give 5, 3, none. If
  // all three are equal, the ends come back unchanged, and find_edges sees first equal to second.
  std::array joined{ends.first, ends.second, plane};
  std::ranges::sort(joined, std::greater());
  if (joined.front() == joined.back()) return ends;
  // The range that unique returns is the leftover tail, so its beginning is the end of the
  // distinct numbers.
  const auto last = std::ranges::unique(joined).begin();
  std::fill(last, joined.end(), none);
  return {ends.constraint, joined[0], joined[1], joined[2]};
}

void HXL3_body_graph::set_edges(const std::vector<hyperedge>& all) {
  // Counts are entered one place further on, so that their running sum gives the starts. For three
  // bodies with edges 0-1 and 1-2, the counts 0, 1, 2, 1 become the starts 0, 1, 3, 4.
  starts_.assign(bodies.size() + 1, 0);
  for (const hyperedge& each : all)
    for (const int end : {each.first, each.second, each.third})
      if (end != none) ++starts_[end + 1];
  std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
  edges_.resize(starts_.back());
  // Serves as the write position of each body; in the example it goes from 0, 1, 3 to 1, 3, 4.
  ends_.assign(starts_.begin(), starts_.end() - 1);  // so far
  for (const hyperedge& each : all) {
    const auto add_at = [&](int body, int other, int third) {
      if (body == none) return;
      // Keeps the rule that an edge without another free body has no third one either.
      if (other == none) std::swap(other, third);
      edges_[ends_[body]++] = {each.constraint, other, third};
    };
    add_at(each.first, each.second, each.third);
    add_at(each.second, each.first, each.third);
    add_at(each.third, each.first, each.second);
  }
}

// The kept edges move to the front in their old order. Entries behind the new end stay in the
// array, but edges_at no longer shows them.
void HXL3_body_graph::erase_edges(int body, auto is_removed) {
  const auto first = edges_.begin() + starts_[body], end = edges_.begin() + ends_[body];
  ends_[body] = static_cast<int>(std::remove_if(first, end, is_removed) - edges_.begin());
}

// An edge stands in the list of each body it joins, so all lists are searched, not just those of
// the marked bodies.
void HXL3_body_graph::remove_edges_at(const std::vector<char>& are_among) {
  const auto is_among = [&](int body) { return body != none && are_among[body]; };
  for (int body = 0; body < count(); ++body)
    erase_edges(body, [&](const edge& each) {
      return is_among(body) || is_among(each.other) || is_among(each.third);
    });
}

// Constraints that lead to a body neither placed nor among these are left out, as are those with a
// third body.
bool HXL3_body_graph::remove_redundant(const std::vector<int>& among, const std::vector<char>& is_placed) {
  HXL3_linked_bodies linked;
  linked.bodies.reserve(among.size());
  linked.constraints.reserve(3 * among.size());
  is_seen_.resize(bodies.size());
  for (const int body : among) {
    linked.bodies.push_back(bodies[body]);
    for (const auto& [constraint, other, third] : edges_at(body))
      if (third == none && (other == none || is_placed[other] || is_seen_[other]))
        linked.constraints.push_back(constraint);
    // Marked after its own edges are read, so a constraint between two of these bodies is
    // collected once, at the later one.
    is_seen_[body] = true;
  }
  // The marks are kept between calls and must all be false again for the next one.
  for (const int body : among) is_seen_[body] = false;
  const HXL3_implied found = HXL3_current_preproc().find_implied(linked);
  for (const int body : among)
    erase_edges(body, [&found](const edge& each) { return found.contains(each.constraint); });
  for (HXL3_d_node* d : linked.constraints)
    if (found.contains(d)) redundant_.push_back(d);
  return !found.empty();
}

// True as well when nothing has been removed. Edges taken out by remove_edges_at aren't checked.
bool HXL3_body_graph::do_redundant_hold() const {
  return std::ranges::all_of(redundant_, &HXL3_d_node::is_satisfied);
}
