#include "judge/conflict_proofs.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <optional>
#include <span>
#include <utility>

#include "foundation/body_blocks.h"
#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "judge/blocking_chain.h"
#include "judge/deletion_filter.h"
#include "judge/distance_graph.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "place/turned_over.h"
#include "preproc/feature_relations.h"
#include "preproc/offset_network.h"
#include "preproc/parallel_registry.h"
#include "preproc/too_large.h"

namespace {

using relation = HXL3_feature_relation;
using relations = std::vector<relation>;
using shape = relation::shape;
using constraints = std::vector<HXL3_v_node*>;

// --- Necessary conditions ---

// Relations that hold where the bodies are have a solution there.
bool is_any_unsatisfied(const relations& all, auto counts) {
  return std::ranges::any_of(all, [&counts](const relation& each) { return !each.holds && counts(each); });
}

bool are_offsets_feasible(const relations& all, const HXL3_parallel_registry& shared) {
  return std::ranges::all_of(shared.all(), [&all](const HXL3_parallel_class& along) {
    const auto counts = [&along](const relation& each) { return HXL3_has_gap_along(each, along); };
    return !is_any_unsatisfied(all, counts) || std::ranges::count_if(all, counts) < 2 ||
           HXL3_offset_network(all, along).is_feasible();
  });
}

// Angles between directions are distances on a sphere.
bool are_angles_consistent(const relations& all, const HXL3_parallel_registry& shared) {
  const auto differs = [](const relation& each) {
    return each.angle &&
           !HXL3_is_zero_angle(HXL3_line_angle(each.ends[0].along, each.ends[1].along) - *each.angle);
  };
  if (!is_any_unsatisfied(all, differs)) return true;
  HXL3_parallel_registry directions = shared;
  HXL3_distance_graph angles{};
  const auto add = [&angles](std::size_t a, std::size_t b, double angle) {
    // The errors of the angle and of both directions. Without them, bodies that are satisfied seem to be in
    // conflict.
    constexpr double rounding = 3.0 * HXL3_negligible;
    angles.edges.push_back({a, b, angle - rounding, angle + rounding});
    angles.edges.push_back({b, a, angle - rounding, angle + rounding});
  };
  for (const relation& each : all)
    if (each.angle) add(directions.number_of(each.ends[0]), directions.number_of(each.ends[1]), *each.angle);
  const std::vector<HXL3_parallel_class>& classes = directions.all();
  for (std::size_t i = 1; i < classes.size(); ++i)
    for (std::size_t k = 0; k < i; ++k)
      for (const auto& [body, along] : classes[i].places())
        if (const HXL3_dir_3d* other = classes[k].on(body)) add(i, k, HXL3_line_angle(along, *other));
  angles.node_count = classes.size();
  return angles.is_consistent();
}

// A path may continue from a line or plane only by a distance that is the same from all of its points.
HXL3_distance_graph find_distances(const relations& all) {
  struct node {
    HXL3_feature feature;
    std::size_t number;
  };
  HXL3_distance_graph graph{};
  std::map<int, std::vector<node>> on_body;
  const auto number_of = [&](const HXL3_feature& feature) {
    std::vector<node>& others = on_body[feature.body];
    const auto is_it = [&feature](const node& each) { return HXL3_are_one_feature(each.feature, feature); };
    const auto found = std::ranges::find_if(others, is_it);
    if (found != others.end()) return found->number;
    others.push_back({feature, graph.node_count});
    return graph.node_count++;
  };
  const auto add = [&graph](std::size_t from, std::size_t to, double length, const relation* by, bool exact) {
    const double rounding = HXL3_near_length(length);
    graph.edges.push_back({from, to, length - rounding, length + rounding, by, exact, !by});
  };
  for (const relation& each : all) {
    if (!each.gap && !each.most) continue;
    const std::size_t numbers[] = {number_of(each.ends[0]), number_of(each.ends[1])};
    for (const int i : {0, 1})
      if (const shape from = each.ends[i].kind, to = each.ends[1 - i].kind;
          from == shape::point || (from <= to && each.angle))
        add(numbers[i], numbers[1 - i], each.gap.value_or(each.most.value_or(0.0)), &each,
            each.gap.has_value());
  }
  for (const auto& [body, own] : on_body)
    for (const node& from : own)
      for (const node& to : own)
        if (&from != &to)
          if (const auto length = HXL3_constant_distance(from.feature, to.feature))
            add(from.number, to.number, *length, nullptr, true);
  return graph;
}

bool are_distances_consistent(const relations& all, const HXL3_parallel_registry&) {
  return find_distances(all).is_consistent();
}

bool are_gap_components_feasible(const relations& all, const HXL3_parallel_registry& shared) {
  return std::ranges::all_of(all, [&](const relation& each) {
    const std::vector<HXL3_gap_component> components = HXL3_find_gap_components(each, all, shared.all());
    if (components.empty()) return true;
    const HXL3_ranges rest = HXL3_find_rest_for(components.back(), components, *each.gap);
    return std::ranges::any_of(components.back().ranges, [&rest](const auto& range) {
      return std::ranges::any_of(rest, [&range](const auto& allowed) {
        return range.first <= allowed.second && allowed.first <= range.second;
      });
    });
  });
}

// Each is necessary for a solution, given the directions that bodies share. The quickest one comes first. To
// prove more, add another one.
struct condition {
  const char* name;  // of the proof that it is violated
  bool (*holds)(const relations&, const HXL3_parallel_registry&);
};
constexpr condition conditions[] = {
    {"inconsistent angles", are_angles_consistent},
    {"infeasible offsets", are_offsets_feasible},
    {"inconsistent distances", are_distances_consistent},
    {"infeasible components of a gap", are_gap_components_feasible},
};

// --- Where they are applied ---

// Bodies that are connected by a single body can follow it. So a conflict lies in one block (biconnected
// component).
std::vector<relations> find_blocks(relations all) {
  std::vector<relations> blocks;
  if (all.size() < 2) return blocks;
  const auto joins_same_bodies = [&all](const relation& each) {
    return each.end_on(all.front().ends[0].body) && each.end_on(all.front().ends[1].body);
  };
  if (std::ranges::all_of(all, joins_same_bodies)) {
    blocks.push_back(std::move(all));
    return blocks;
  }
  std::vector<std::vector<int>> joined;
  int last = 0;
  for (const relation& each : all) {
    joined.push_back({each.ends[0].body, each.ends[1].body});
    last = std::max({last, each.ends[0].body, each.ends[1].body});
  }
  // There the proofs compare too many pairs of features on one body.
  const auto do_many_join_one_body = [&](const std::vector<int>& own) {
    if (own.size() <= HXL3_many) return false;
    std::vector<std::size_t> degrees(last + 1);
    for (const int i : own)
      for (const int body : joined[i]) ++degrees[body];
    return std::ranges::max(degrees) > HXL3_many;
  };
  for (HXL3_body_block& each : HXL3_find_body_blocks(joined, last + 1)) {
    if (each.constraints.size() < 2 || do_many_join_one_body(each.constraints)) continue;
    std::ranges::sort(each.constraints);
    relations& block = blocks.emplace_back();
    for (const int i : each.constraints) block.push_back(all[i]);
  }
  return blocks;
}

std::vector<relations> find_blocks(const HXL3_linked_bodies& linked) {
  constexpr bool may_turn_over = true;  // constraints that need it aren't in conflict
  return find_blocks(HXL3_find_lasting_ties(linked, may_turn_over));
}

// Whether the relation determines the offset of its ends in this direction.
bool holds_along(const relation& each, const HXL3_dir_3d& direction) {
  const auto slides = [&](const HXL3_feature& end) {
    return each.has(shape::plane) ? end.kind == shape::plane && HXL3_are_perpendicular(end.along, direction)
                                  : end.kind == shape::line && HXL3_are_parallel(end.along, direction);
  };
  return (each.gap || each.most) && std::ranges::none_of(each.ends, slides);
}

// Whether a path of other relations also connects its ends in the direction in which they have to move. If
// not, they can move there.
bool is_closed_by(const relations& others, const relation& open) {
  const std::optional<HXL3_dir_3d> direction = HXL3_find_closing_translation(open);
  std::vector<int> reached{open.ends[0].body};
  for (std::size_t next = 0; next < reached.size(); ++next)
    for (const relation& each : others) {
      const HXL3_feature* const here = &each == &open ? nullptr : each.end_on(reached[next]);
      if (!here || (direction && !holds_along(each, *direction))) continue;
      const int there = each.other_than(*here).body;
      if (there == open.ends[1].body) return true;
      if (std::ranges::find(reached, there) == reached.end()) reached.push_back(there);
    }
  return false;
}

// The first condition that is violated, or null.
const condition* find_violated(const relations& stated, std::span<const condition> by = conditions) {
  const auto may_be_wrong = [&](const relation& each) { return !each.holds && is_closed_by(stated, each); };
  if (std::ranges::none_of(stated, may_be_wrong)) return nullptr;
  relations all = stated;
  HXL3_add_derived_relations(all);
  HXL3_parallel_registry shared;
  const bool do_only_distances_count = by.size() == 1 && by.front().holds == are_distances_consistent;
  if (!do_only_distances_count && !shared.find(all)) return by.data();
  const auto found =
      std::ranges::find_if_not(by, [&](const condition& each) { return each.holds(all, shared); });
  return found == by.end() ? nullptr : &*found;
}

// --- The constraints of a conflict ---

constraints find_constraints(const relations& some) {
  constraints found;
  const auto add = [&found](HXL3_v_node* v) {
    if (v && std::ranges::find(found, v) == found.end()) found.push_back(v);
  };
  for (const relation& each : some) {
    add(each.by);
    std::ranges::for_each(each.radii, add);
    std::ranges::for_each(each.follows_from, add);
  }
  return found;
}

// A cycle may contain derived relations. Each follows from several constraints, and some of these may not be
// needed for the conflict. Then the deletion filter is used. Only a length between points needs all of them.
constraints find_inconsistent_cycle(const relations& block) {
  relations all = block, cycle;
  HXL3_add_derived_relations(all);
  for (const HXL3_distance_graph::edge& each : find_distances(all).find_conflict())
    if (each.by) cycle.push_back(*each.by);
  const auto is_derived = [](const relation& each) { return !each.by; };
  const bool may_fewer_do =
      !cycle.empty() && (is_derived(cycle.front()) || !cycle.front().is_all(shape::point));
  if (may_fewer_do && std::ranges::any_of(cycle, is_derived)) return {};
  return find_constraints(cycle);
}

// A single constraint that can't hold, with the radii that forbid it.
constraints find_too_large(const HXL3_linked_bodies& linked) {
  for (HXL3_d_node* d : linked.constraints)
    if (constraints found = HXL3_find_too_large(*d, linked); !found.empty()) return found;
  return {};
}

}  // namespace

bool HXL3_are_proven_infeasible(const HXL3_linked_bodies& linked) {
  const auto is_infeasible = [](const relations& block) { return find_violated(block) != nullptr; };
  return !find_too_large(linked).empty() || std::ranges::any_of(find_blocks(linked), is_infeasible);
}

constraints HXL3_find_proven_conflict(const HXL3_linked_bodies& linked) {
  if (constraints found = find_too_large(linked); !found.empty()) {
    HXL3_note_strategy("too large distance", false);
    return found;
  }
  for (relations& block : find_blocks(linked)) {
    // Mostly the conflict lies in this chain, and that is sooner proven than for the whole block.
    relations chain = HXL3_find_blocking_chain(block);
    const condition* const in_chain = chain.empty() ? nullptr : find_violated(chain);
    const condition* const violated = in_chain ? in_chain : find_violated(block);
    if (!violated) continue;
    HXL3_note_strategy(violated->name, false);
    if (in_chain) {
      block.swap(chain);
    } else {
      if (constraints found = find_inconsistent_cycle(block); !found.empty()) return found;
      std::ranges::stable_partition(block, [&chain](const relation& each) {
        return std::ranges::find(chain, each.by, &relation::by) == chain.end();
      });
    }
    HXL3_filter_by_deletion(block, [violated](const relations& some) {
      return find_violated(some, {violated, 1}) != nullptr;
    });
    return find_constraints(block);
  }
  return {};
}
