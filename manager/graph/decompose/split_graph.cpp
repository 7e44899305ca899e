/*
 * Turns what constraints, rigid sets and dependences join to one node into a plain graph and cuts
 * that into a tree of pieces. enter_all() walks outward: vertex_of() gives identical geometry one
 * vertex and queues its nodes, and follow() records their ties, which may bring in new vertices.
 * find_components() then merges the ties into edges and translates the numbered pieces back. Nodes
 * point to their vertex through split_vertex, so clear() has to come before the next enter_all(),
 * or old vertices would be taken for new ones.
 */
#include "graph/decompose/split_graph.h"

#include <algorithm>
#include <climits>
#include <functional>
#include <utility>

#include "foundation/graph_pieces.h"
#include "graph/decompose/split.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "search/reached_nodes.h"

HXL3_met_nodes::~HXL3_met_nodes() {
  for (HXL3_g_node* node : nodes_) node->clear_mark(mark_);
}

void HXL3_met_nodes::add(HXL3_g_node& node) {
  node.set_mark(mark_);
  nodes_.push_back(&node);
}

bool HXL3_met_nodes::has(const HXL3_g_node& node) const { return node.is_marked(mark_); }

// --- Its vertices ---

namespace {

bool joins_identical(const HXL3_h_node& half) {
  return half.is_open() && half.d_node().makes_identical_free();
}

bool takes_part(const HXL3_h_node& half) {
  const HXL3_d_node& d = half.d_node();
  return half.partner()->state() != HXL3_h_state::used &&
         (!d.ends_fixed() || (d.is_renormalised() && !d.ends_not_open()));
}

// What takes its shape from a geometry.
std::vector<std::reference_wrapper<HXL3_g_node>> dependants_of(const HXL3_g_node& first) {
  std::vector<std::reference_wrapper<HXL3_g_node>> found;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(first))
    if (const HXL3_d_node& d = half.d_node(); d.is_dependence() && d.g_node_1() == &first)
      found.push_back(*d.g_node_2());
  return found;
}

}  // namespace

void HXL3_split_graph::enter_all(HXL3_g_node& start, HXL3_met_nodes& met) {
  met_ = &met;
  holders_.emplace();
  // INT_MAX keeps the hub last in the rings that are sorted during the walk, while the count of
  // vertices still grows.
  hub_ = {.g_node = rules_.reference_node(), .number = INT_MAX, .is_reference = true};
  has_ground_ = start.level_not_0();
  if (HXL3_g_node* const reference = hub_.g_node)
    for (HXL3_g_node& each : HXL3_reached_nodes(*reference, joins_identical, HXL3_h_state::open)) {
      hub_.is_known |= each.level_not_0();
      hub_.is_in_set |= each.set_entry != nullptr;
    }
  if (has_ground_) {
    vertices_ = {{nullptr, 0}, {nullptr, 1}};
    add_tie({&vertices_[0], &vertices_[1]});
  }
  vertex_of(start);
  // follow() appends to nodes_ through vertex_of(), so this goes by index and reads the size anew
  // each time; iterators wouldn't survive the growth.
  for (std::size_t i = 0; i < nodes_.size(); ++i) follow(*nodes_[i]);
  // Above all other numbers, so make_edges() makes the hub the head of its edges.
  hub_.number = static_cast<int>(vertices_.size());
}

void HXL3_split_graph::clear() {
  for (const auto* nodes : {&nodes_, &hub_nodes_})
    for (HXL3_g_node* node : *nodes) node->split_vertex = nullptr;
  holders_.reset();
  nodes_.clear();
  hub_nodes_.clear();
  ties_.clear();
  components.clear();
  edges_.clear();
  vertices_.clear();
}

// Known geometry can't move against one another. Two vertices hold it together: no other pair cuts these off.
HXL3_split_vertex& HXL3_split_graph::vertex_of(HXL3_g_node& node) {
  if (node.split_vertex) return *node.split_vertex;
  if (rules_.accepts_g_node(node)) {
    // Reference geometry isn't put into nodes_, so it is never followed and the walk doesn't pass
    // through it to the other side.
    hub_nodes_.push_back(&node);
    return *(node.split_vertex = &hub_);
  }
  HXL3_split_vertex& made = vertices_.emplace_back(&node, static_cast<int>(vertices_.size()));
  for (HXL3_g_node& each : HXL3_reached_nodes(node, joins_identical, HXL3_h_state::open)) {
    each.split_vertex = &made;
    nodes_.push_back(&each);
    met_->add(each);
    made.is_known |= each.level_not_0();
    made.is_in_set |= each.set_entry != nullptr;
  }
  if (made.is_known && has_ground_)
    for (int i : {0, 1}) add_tie({&made, &vertices_[i]});
  return made;
}

// --- Its edges ---

void HXL3_split_graph::add_tie(tie made) {
  if (made.tail == made.head) return;
  ties_.push_back(made);
}

void HXL3_split_graph::follow(HXL3_g_node& node) {
  for (HXL3_h_node& half : node.h_nodes) {
    if (half.state() == HXL3_h_state::used) break;
    HXL3_d_node& d = half.d_node();
    if (joins_identical(half) || !takes_part(half) || !rules_.accepts_dimension(d)) continue;
    HXL3_split_vertex& other = vertex_of(*half.partner()->owner());
    if (other.is_reference && rules_.has_common_ground()) {
      // A tie to a common ground is kept at the vertex and makes no edge. Only the first node that
      // has an open one contributes: if A and B are identical and A comes first, those of B are
      // left out, since is_drawn() subtracts the freedoms of each entry.
      std::vector<HXL3_h_node*>& held = node.split_vertex->to_ground;
      if (half.is_open() && (held.empty() || held.front()->owner() == &node)) held.push_back(&half);
      continue;
    }
    // A constraint between two ordinary vertices is met from both sides, so only its first half
    // enters it. Nodes of the hub aren't followed, so there the one side that is met has to do.
    if (&half == &d.h_node_1() || other.is_reference) add_tie({node.split_vertex, &other, &half});
  }
  if (node.is_in_rigid_set()) hold_together(HXL3_members_to_place(*node.rigid_set()), *node.rigid_set());
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (const HXL3_d_node& d = half.d_node(); d.is_dependence() && d.g_node_2() == &node)
      hold_together(dependants_of(*d.g_node_1()), *d.g_node_1());
}

// A ring in which each is tied to the next two: no two of them cut it apart.
void HXL3_split_graph::hold_together(auto held, HXL3_g_node& holder) {
  if (holders_->has(holder)) return;
  holders_->add(holder);
  std::vector<HXL3_split_vertex*> ring;
  for (HXL3_g_node& node : held) ring.push_back(&vertex_of(node));
  std::ranges::sort(ring, {}, &HXL3_split_vertex::number);
  ring.erase(std::ranges::unique(ring).begin(), ring.end());
  // Five vertices give ten ties: 0-1, 0-2, 1-2, 1-3 and so on, round to 4-0 and 4-1. With two, the
  // second step leads back to its start and add_tie() drops it. With three, each pair comes twice
  // and make_edges() merges them.
  for (std::size_t i = 0; i < ring.size(); ++i)
    for (std::size_t step : {1, 2}) add_tie({ring[i], ring[(i + step) % ring.size()], nullptr, &holder});
}

void HXL3_split_graph::make_edges() {
  for (tie& each : ties_)
    if (each.tail->number > each.head->number) {
      std::swap(each.tail, each.head);
      // The half has to hang on the tail: a tie 5-2 with its half at 5 becomes 2-5 with the
      // partner at 2.
      if (each.half) each.half = each.half->partner();
    }
  const auto ends = [](const tie& each) { return std::pair(each.tail->number, each.head->number); };
  std::ranges::stable_sort(ties_, {}, ends);
  for (const tie& each : ties_) {
    if (edges_.empty() || edges_.back().tail != each.tail || edges_.back().head != each.head)
      edges_.push_back({each.tail, each.head});
    if (each.half) edges_.back().halves.push_back(each.half);
    if (each.set) edges_.back().set = each.set;
  }
  ties_.clear();
}

// --- Its pieces ---

void HXL3_split_graph::find_components() {
  make_edges();
  if (edges_.empty()) return;
  const bool has_hub = !hub_nodes_.empty() && !rules_.has_common_ground();
  HXL3_graph graph{static_cast<int>(vertices_.size()) + has_hub, {}};
  graph.edges.reserve(edges_.size());
  for (const HXL3_split_edge& edge : edges_) graph.edges.push_back({edge.tail->number, edge.head->number});
  HXL3_g_node* const reference = rules_.reference_node();
  // The reference belongs to its own set, but the walk has met nothing of that set. There is
  // nothing to cut along here, and components stays empty.
  if (!has_hub && !rules_.has_common_ground() && reference && rules_.accepts_g_node(*reference)) return;
  const std::vector<HXL3_graph_piece> pieces = has_hub ? HXL3_cut_graph_at_hub(graph) : HXL3_cut_graph(graph);

  const auto vertex = [this](int number) {
    return number < 0 ? nullptr : number == hub_.number ? &hub_ : &vertices_[number];
  };
  const int edge_count = static_cast<int>(edges_.size());
  for (const HXL3_graph_piece& piece : pieces) {
    HXL3_split_component& made = components.emplace_back();
    made.is_bond = piece.kind == HXL3_graph_piece::shape::bond;
    made.ends = {vertex(piece.ends[0]), vertex(piece.ends[1])};
    made.stand_in = &edges_.emplace_back(made.ends[0], made.ends[1]);
  }
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    HXL3_split_component& made = components[i];
    made.edges.reserve(pieces[i].edges.size());
    for (int edge : pieces[i].edges) {
      made.edges.push_back(&edges_[edge]);
      if (made.is_bond && edge < edge_count) made.joining = &edges_[edge];
    }
    if (pieces[i].parent >= 0) made.parent = &components[pieces[i].parent];
  }
  // Comes last because it needs the direct edge of each bond. A piece that hangs on a bond at two
  // vertices shares its ends, so the constraints between them can be repeated for the piece, too.
  for (HXL3_split_component& each : components)
    if (each.parent && each.parent->is_bond && each.ends[1]) each.joining = each.parent->joining;
}
