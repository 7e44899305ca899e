#include <algorithm>
#include <ranges>

#include "graph/decompose/split.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"
#include "nodes/split_g_node.h"
#include "search/reached_nodes.h"
#include "search/trees.h"

// A piece that is cut off takes copies of the geometry along at which it hangs on the rest of the graph. What
// holds its two ends to each other on one side of the cut holds them on the other side, too.

// --- Where to cut ---

namespace {

HXL3_h_node& half_at(const HXL3_split_vertex& end, const HXL3_split_edge& edge, HXL3_h_node& half) {
  return edge.tail == &end ? half : *half.partner();
}

bool is_open(const HXL3_split_edge* edge) {
  return edge->set ||
         std::ranges::any_of(edge->halves, [](const HXL3_h_node* half) { return half->is_open(); });
}

// Its shape follows other geometry, so it doesn't move along with a piece.
bool has_dependent_shape(const HXL3_split_edge* edge) {
  const auto is_dependent = [](const HXL3_split_vertex* end) {
    return end->g_node && end->g_node->is_first_of_dependence();
  };
  return is_dependent(edge->tail) || is_dependent(edge->head);
}

bool is_direction_known(const HXL3_g_node& g) {
  const HXL3_parallel_class* parallels = g.parallel_class_record();
  return g.level_not_0() || (parallels && parallels->representative()->level_not_0());
}

// And on nothing that is only identical to it.
bool hangs_on_known(const HXL3_split_vertex* end, const HXL3_split_component& piece) {
  if (!end) return true;
  if (!end->is_known) return false;
  return std::ranges::none_of(piece.edges, [end](const HXL3_split_edge* edge) {
    return edge->joins(*end) && std::ranges::any_of(edge->halves, [&](HXL3_h_node* half) {
             return !half_at(*end, *edge, *half).owner()->level_not_0();
           });
  });
}

}  // namespace

bool HXL3_split::unsplittable_piece(const HXL3_split_component& piece) const {
  if (piece.is_bond || std::ranges::none_of(piece.edges, is_open)) return true;
  if (std::ranges::any_of(piece.edges, has_dependent_shape)) return true;
  const auto& [first, second] = piece.ends;
  // Rigid sets are cut loose by means of their own (graph/resolve/resolve_set.cpp), so the graph is left
  // alone at their members, and at what is identical to one.
  if (first->is_in_set || (second && second->is_in_set)) return true;
  // At known geometry it isn't worth it: the rest has nothing to learn from the piece.
  if (hangs_on_known(first, piece) && hangs_on_known(second, piece)) return true;
  // A direction that is yet to be found can't be kept.
  for (const HXL3_split_vertex* end : piece.ends)
    if (end && !end->is_reference && keeps_direction(*end->g_node) && !is_direction_known(*end->g_node))
      return true;
  if (!second) return !splittable_g_node(*first->g_node);
  if (first->is_reference && second->is_reference) return true;
  const auto g_node_at = [this](const HXL3_split_vertex& end) -> HXL3_g_node& {
    return end.is_reference ? *reference_node() : *end.g_node;
  };
  return !compatible_pair(g_node_at(*first), g_node_at(*second));
}

// --- The copies, and what goes with them ---

namespace {

// Of the cut that is being made.
HXL3_g_node& copy_of(HXL3_g_node& node) {
  return node.split_vertex->is_reference ? node : *node.children.front();
}

void take_along(const HXL3_split_vertex& end, const HXL3_split_edge& edge) {
  for (HXL3_h_node* half : edge.halves) {
    HXL3_h_node& near = half_at(end, edge, *half);
    near.move_to_g_node(copy_of(*near.owner()));
  }
  // Another piece that was cut off from this one now hangs on the copy.
  if (!edge.marker) return;
  for (HXL3_g_node* copy : edge.marker->piece.split_copies)
    if (HXL3_g_node* parent = copy->split_parent(); parent->split_vertex == &end)
      copy->set_split_parent(&copy_of(*parent));
}

bool are_joined_parallel(HXL3_g_node& a, const HXL3_g_node& b) {
  for (const HXL3_g_node& node : HXL3_reached_nodes(a, HXL3_joins_parallel, HXL3_h_state::open))
    if (&node == &b) return true;
  return false;
}

// Identical geometry stays tied by parallel constraints, which the cut may have taken apart.
void join_directions(const std::vector<HXL3_g_node*>& group, HXL3_node_list& dimensions) {
  HXL3_g_node* before = nullptr;
  for (HXL3_g_node* node : group) {
    if (!node->geometry->has_direction()) continue;
    if (before && !are_joined_parallel(*before, *node))
      HXL3_make_d_node(*before, *node, HXL3_PARALLEL, dimensions).set_quiet();
    before = node;
  }
}

// Those that tie the two ends of a piece to each other: one of each type, and none whose value is still to be
// found.
std::vector<HXL3_d_node*> constraints_to_repeat(const HXL3_split_component& piece) {
  std::vector<HXL3_d_node*> found;
  if (!piece.joining) return found;
  const auto held_kind = [](const HXL3_d_node& d) {  // that of the end which stays, if there is one
    for (const HXL3_g_node* end : d.ends())
      if (end->split_vertex->is_reference) return end->geometry->surface_centre_kind();
    return HXL3_g_node_type::none;
  };
  for (const HXL3_h_node* half : piece.joining->halves) {
    HXL3_d_node& d = half->d_node();
    const auto says_the_same = [&](const HXL3_d_node* other) {
      return other->is_dimension(d.dimension_type()) && held_kind(*other) == held_kind(d);
    };
    if (!d.variable_link && !d.equal_size_group() && std::ranges::none_of(found, says_the_same))
      found.push_back(&d);
  }
  return found;
}

// Where the piece hangs. It needs no copy of what else is identical to that.
std::vector<HXL3_g_node*> geometry_to_copy(const HXL3_split_vertex& end, const HXL3_split_component& piece) {
  std::vector<HXL3_g_node*> found;
  HXL3_met_nodes met;
  const auto take = [&](HXL3_g_node& node) {
    if (node.split_vertex != &end || met.has(node)) return;
    met.add(node);
    found.push_back(&node);
  };
  for (const HXL3_split_edge* edge : piece.edges) {
    if (!edge->joins(end)) continue;
    for (HXL3_h_node* half : edge->halves) take(*half_at(end, *edge, *half).owner());
    if (edge->marker)
      for (HXL3_g_node* copy : edge->marker->piece.split_copies) take(*copy->split_parent());
  }
  for (HXL3_d_node* d : constraints_to_repeat(piece))
    for (HXL3_g_node* node : {d->g_node_1(), d->g_node_2()}) take(*node);
  if (found.empty()) take(*end.g_node);
  return found;
}

}  // namespace

void HXL3_split::copy_end(const HXL3_split_vertex& end, const HXL3_split_component& piece,
                          std::vector<HXL3_g_node*>& made) {
  HXL3_g_node* first = nullptr;
  for (HXL3_g_node* node : geometry_to_copy(end, piece)) {
    HXL3_split_g_node& copy = HXL3_make_split_g_node(*node, copies_);
    made.push_back(&copy);
    if (first) {
      const bool is_one_kind = first->type == copy.type && !copy.geometry->has_radius();
      HXL3_make_d_node(*first, copy, is_one_kind ? HXL3_COINCIDENT : HXL3_CONCENTRIC, lists_.d_nodes)
          .set_quiet();
    } else {
      first = &copy;
    }
    if (!keeps_direction(*node)) continue;
    HXL3_d_node& parallel = HXL3_make_d_node(*node, copy, HXL3_PARALLEL, lists_.d_nodes);
    parallel.set_quiet();
    copy.set_split_attachment(&parallel);
  }
}

void HXL3_split::copy_constraint(HXL3_d_node& d, HXL3_g_node& first, HXL3_g_node& second) {
  auto& copy = *new HXL3_d_node(d, first, second, lists_.d_nodes);
  copy.reset();
  copy.set_quiet();
}

// --- Cutting ---

void HXL3_split::cut_off(HXL3_split_component& piece) {
  HXL3_split_piece cut{.kind = kind(), .reference_node = reference_node()};
  std::vector<HXL3_split_end> ends;
  std::vector<std::vector<HXL3_g_node*>> copies_of_ends;
  for (const HXL3_split_vertex* end : piece.ends) {
    if (!end) continue;
    if (end->is_reference) {
      ends.push_back({reference_node(), false});
      continue;
    }
    const std::size_t first = cut.split_copies.size();
    copy_end(*end, piece, cut.split_copies);
    HXL3_g_node& copy = *cut.split_copies[first];
    copies_of_ends.emplace_back(&cut.split_copies[first], &cut.split_copies.back() + 1);
    for (HXL3_h_node* half : end->to_ground) {
      HXL3_d_node& d = half->d_node();
      HXL3_g_node& ground = *half->partner()->owner();
      const bool is_first = half == &d.h_node_1();
      copy_constraint(d, is_first ? copy : ground, is_first ? ground : copy);
    }
    ends.push_back({&copy});
  }

  if (has_common_ground()) ends.push_back({reference_node(), false});

  for (const HXL3_split_edge* edge : piece.edges)
    for (const HXL3_split_vertex* end : piece.ends)
      if (end && !end->is_reference && edge->joins(*end)) take_along(*end, *edge);

  auto& marker = *new HXL3_split_marker_g_node(std::move(ends), std::move(cut), lists_.resolved_g_nodes);
  new_markers_.push_back(&marker);
  if (piece.ends[1]) {
    tie_ends(marker, piece);
    piece.stand_in->marker = &marker;
  }
  for (const std::vector<HXL3_g_node*>& copies : copies_of_ends) {
    if (copies.size() < 2) continue;
    std::vector<HXL3_g_node*> parents;
    for (HXL3_g_node* copy : copies) parents.push_back(copy->split_parent());
    join_directions(parents, lists_.d_nodes);
    join_directions(copies, lists_.d_nodes);
  }
}

// What ties the two ends directly holds on either side.
std::vector<HXL3_d_node*> HXL3_split::repeat_constraints(const HXL3_split_component& piece) {
  const std::vector<HXL3_d_node*> repeated = constraints_to_repeat(piece);
  for (HXL3_d_node* d : repeated) copy_constraint(*d, copy_of(*d->g_node_1()), copy_of(*d->g_node_2()));
  return repeated;
}

// What is left open is found out on one side for the other.
void HXL3_split::find_between(const HXL3_split_end& a, const HXL3_split_end& b, std::int32_t type,
                              HXL3_split_marker_g_node& marker, HXL3_split_component& piece) {
  HXL3_renormalise_d_node& inside = marker.tie(a, b, type, lists_.d_nodes);
  piece.stand_in->halves.push_back(&inside.next_renormalised()->h_node_1());
}

void HXL3_split::tie_ends(HXL3_split_marker_g_node& marker, HXL3_split_component& piece) {
  const HXL3_split_end &first = marker.ends[0], &second = marker.ends[1];
  const std::vector<HXL3_d_node*> repeated = repeat_constraints(piece);
  const auto is_said = [&](const HXL3_pair_tie& tie) {
    return std::ranges::any_of(repeated, [&](const HXL3_d_node* d) {
      return d->type_class() == HXL3_dimension_type_class(tie.type) && d->dof() >= tie.freedoms;
    });
  };
  for (const HXL3_pair_tie& tie : ties_between(first.outside(), second.outside()))
    if (!is_said(tie)) find_between(first, second, tie.type, marker, piece);
}

// What is taken out first relieves the other pieces, so they come apart together or not at all.
void HXL3_split::keep_markers() {
  if (std::ranges::any_of(new_markers_, &HXL3_split_marker_g_node::leads_on))
    accepted_markers.insert(accepted_markers.end(), new_markers_.begin(), new_markers_.end());
  else
    for (HXL3_split_marker_g_node* marker : new_markers_ | std::views::reverse) marker->dissolve();
  new_markers_.clear();
}
