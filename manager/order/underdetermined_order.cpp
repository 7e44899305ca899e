#include "order/underdetermined_order.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <iterator>
#include <queue>
#include <ranges>
#include <span>
#include <tuple>
#include <utility>

#include "decompose/coupled_groups.h"
#include "foundation/eq_elt.h"
#include "foundation/graph_blocks.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"
#include "place/local_subdiagram.h"

namespace {

// --- The rules by which a body is chosen. The first member in which two differ decides ---

// Ranks the dependent bodies of a block. The greatest one is placed last.
struct last_body {
  // Whether a free radius can keep its value: the end of a slot does so while a side leans.
  bool keeps_radius;
  // The number of constraints between it and placed geometry: a chain moves at its free end.
  int distance;
  // Less by one for each body that had to be taken out before it: a net is placed evenly outwards, so that
  // residuals add up over the shortest path.
  int round;
  // The rank of its coordinates, since the order of creation mustn't matter.
  int position;
  int body;

  auto operator<=>(const last_body&) const = default;
};

// Ranks the bodies of a connected component without placed geometry. The least one stays.
struct base_body {
  // Minus the number of bodies that fit together with it as drawn. In a row of newly mated blocks, the few
  // that were drawn apart move to the many.
  int consistent;
  // The size of the greatest part into which the component falls without the body. Parts with more than half
  // of all bodies count as equal, so that a housing stays though its shafts turn together.
  int greatest_part;
  // The number of constraints to the farthest body. From the middle, residuals add up over half as many.
  int eccentricity;
  int age;

  auto operator<=>(const base_body&) const = default;
};

bool joins_three_bodies(const HXL3_d_node& d) {
  const HXL3_g_node* plane = d.symmetry_plane();
  if (!plane) return false;
  const int first = d.g_node_1()->tag, second = d.g_node_2()->tag;
  return first != second && first != plane->tag && second != plane->tag;
}

// Tells which bodies are dependent: they can satisfy their constraints wherever their neighbours are. Bodies
// are taken out one after the other, and constraints to bodies that are gone no longer count.
class dependence_test {
 public:
  dependence_test(const HXL3_body_graph& graph, const std::vector<char>& is_placed, double size)
      : graph_(graph),
        is_placed_(is_placed),
        size_(size),
        is_gone_(is_placed),
        neighbourhoods_(is_placed.size()) {}

  void take_out(int body) { is_gone_[body] = true; }
  bool is_gone(int body) const { return is_gone_[body]; }  // or placed

  // Whether its constraints to different neighbours are independent. Of a plate with a thousand bolts, a few
  // bolts are enough to show that there are more constraints than freedoms.
  bool is_dependent(int body) {
    neighbourhood& around = neighbourhoods_[body];
    if (around.first == none) find_connections(body);
    const int freedoms = freedoms_of(body);
    int sum = around.own_rank;
    for (int i = around.first; i < around.end;) {
      connection& next = connections_[i];
      if (!is_there(next.other)) {
        std::swap(next, connections_[--around.end]);
        continue;
      }
      if (next.rank == none)
        next.rank = rank_of(body, std::span(constraints_).subspan(next.first, next.end - next.first));
      sum += next.rank - around.own_rank;
      if (i++ > around.first && sum > freedoms) return false;
    }
    return around.end - around.first < 2 || sum == rank_of(body, constraints_of(body));
  }

  // It can follow its neighbours without growing.
  bool keeps_radius(int body) const {
    HXL3_g_node& g = *graph_.bodies[body];
    return !HXL3_may_have_any_radius(g) ||
           !HXL3_local_subdiagram(g, constraints_of(body), size_).has_to_grow();
  }

 private:
  static constexpr int none = HXL3_body_graph::none;

  // The body at the other end of an edge, listed twice, or both other bodies of a symmetry. All placed
  // geometry is one body.
  using neighbour = std::pair<int, int>;
  static constexpr neighbour placed{none, none};

  // The constraints to one neighbour, with the number of freedoms that they take from the body.
  struct connection {
    neighbour other;
    int first, end;   // in the list of constraints
    int rank = none;  // if it hasn't been needed yet
  };
  struct neighbourhood {
    int first = none, end = none;  // its connections; empty if all constraints lead to one neighbour
    int own_rank = 0;              // freedoms that it lacks without any constraint, such as a given radius
  };

  neighbour neighbour_at(const HXL3_body_graph::edge& at) const {
    const auto unplaced = [this](int body) { return body == none || is_placed_[body] ? none : body; };
    const neighbour both = std::minmax({unplaced(at.other), unplaced(at.third)});
    return joins_three_bodies(*at.constraint) ? both : neighbour(both.second, both.second);
  }
  bool is_there(const neighbour& at) const {
    const auto is_there = [this](int body) { return body == none || !is_gone_[body]; };
    return is_there(at.first) && is_there(at.second);
  }

  void find_connections(int body) {
    const std::span<const HXL3_body_graph::edge> edges = graph_.edges_at(body);
    neighbourhood& around = neighbourhoods_[body];
    around.first = around.end = static_cast<int>(connections_.size());
    sorted_.clear();
    for (const HXL3_body_graph::edge& each : edges)
      sorted_.emplace_back(neighbour_at(each), static_cast<int>(sorted_.size()));
    std::ranges::sort(sorted_);
    // A symmetry plane has to find its own place for each pair.
    const auto is_separate = [&](const std::pair<neighbour, int>& each) {
      const HXL3_d_node& d = *edges[each.second].constraint;
      return each.first != placed && joins_three_bodies(d) && d.symmetry_plane()->tag == body;
    };
    if (sorted_.empty() ||
        (sorted_.front().first == sorted_.back().first && std::ranges::none_of(sorted_, is_separate)))
      return;
    around.own_rank = rank_of(body, {});
    for (const std::pair<neighbour, int>& each : sorted_) {
      const int next = static_cast<int>(constraints_.size());
      if (around.end == around.first || connections_.back().other != each.first || is_separate(each)) {
        connections_.push_back({each.first, next, next});
        ++around.end;
      }
      constraints_.push_back(edges[each.second].constraint);
      ++connections_.back().end;
    }
  }

  std::vector<HXL3_d_node*> constraints_of(int body) const {
    std::vector<HXL3_d_node*> constraints;
    for (const HXL3_body_graph::edge& each : graph_.edges_at(body))
      if (is_there(neighbour_at(each))) constraints.push_back(each.constraint);
    return constraints;
  }
  int freedoms_of(int body) const {
    HXL3_g_node& g = *graph_.bodies[body];
    return g.geometry->n_dof() + g.radius_free();
  }
  int rank_of(int body, std::span<HXL3_d_node* const> constraints) const {
    return freedoms_of(body) - HXL3_freedoms_left(*graph_.bodies[body], constraints, size_);
  }

  const HXL3_body_graph& graph_;
  const std::vector<char>& is_placed_;
  const double size_;
  std::vector<char> is_gone_;
  std::vector<neighbourhood> neighbourhoods_;           // of each body
  std::vector<connection> connections_;                 // of one body after the other
  std::vector<HXL3_d_node*> constraints_;               // of one connection after the other
  std::vector<std::pair<neighbour, int>> sorted_ = {};  // the edges of a body, by where they lead
};

// Finds the steps of one connected component after the other.
class underdetermined_order {
 public:
  underdetermined_order(HXL3_body_graph& graph, const std::vector<char>& is_placed, double size)
      : graph_(graph),
        is_placed_(is_placed),
        size_(size),
        dependence_(graph, is_placed, size),
        vertices_(is_placed.size()) {}

  std::vector<std::vector<HXL3_planned_step>> find() {
    std::vector<std::vector<HXL3_planned_step>> components;
    for (int i = 0; i < graph_.count(); ++i)
      if (!is_placed_[i] && !vertices_[i].is_seen)
        if (std::vector<HXL3_planned_step> steps = steps_around(i); !steps.empty())
          components.push_back(std::move(steps));
    return components;
  }

 private:
  static constexpr int none = HXL3_body_graph::none;

  struct vertex {
    bool is_seen = false;
    int distance = none, position = 0, consistent = 0;  // for the rules
    int number = 0;                                     // in the graph whose blocks are searched for
    int block = 0;
  };

  // The steps of the connected component of a body. Empty when one of its bodies is excluded.
  std::vector<HXL3_planned_step> steps_around(int first) {
    const std::vector<int> component = find_component(first);
    if (std::ranges::any_of(component, [this](int i) { return graph_.is_excluded(i); })) return {};
    find_positions(component);
    if (std::ranges::none_of(component, [this](int i) { return is_joined_to_placed(i); }))
      find_consistent(component);
    std::vector<HXL3_planned_step> steps;  // the last one first
    const std::vector<std::vector<int>> blocks = find_blocks(component);
    for (int block = static_cast<int>(blocks.size()) - 1; block >= 0; --block) {
      const std::size_t before = steps.size();
      take_out(blocks[block], steps);
      for (HXL3_planned_step& each : std::span(steps).subspan(before)) each.block = block;
    }
    std::ranges::reverse(steps);
    return steps;
  }

  void for_each_neighbour(int body, auto visit) const {
    for (const HXL3_body_graph::edge& each : graph_.edges_at(body))
      for (const int other : {each.other, each.third})
        if (other != none && !is_placed_[other]) visit(other);
  }
  std::vector<int> find_component(int first) {
    std::vector<int> component{first};
    vertices_[first].is_seen = true;
    for (std::size_t next = 0; next < component.size(); ++next)
      for_each_neighbour(component[next], [&](int other) {
        if (!std::exchange(vertices_[other].is_seen, true)) component.push_back(other);
      });
    return component;
  }

  // --- Blocks ---

  // From placed geometry or the base body outwards. Redundant constraints close no loop, so they are removed,
  // and blocks may fall apart.
  std::vector<std::vector<int>> find_blocks(const std::vector<int>& component) {
    constexpr int root = 0;  // all placed geometry
    find_distances(component);
    for (int number = root; const int i : component) vertices_[i].number = ++number;
    HXL3_graph graph{static_cast<int>(component.size()) + 1, {}};
    for (const int i : component) {
      if (vertices_[i].distance == 0) graph.edges.push_back({root, vertices_[i].number});
      for_each_neighbour(i, [&](int other) {
        if (i < other) graph.edges.push_back({vertices_[i].number, vertices_[other].number});
      });
    }
    if (vertices_[component.front()].distance == none) {
      graph.edges.push_back({root, vertices_[component.front()].number});
      const int base = find_base(component, graph);
      graph.edges.back() = {root, vertices_[base].number};
      find_distances_from({}, component);
    }
    std::vector<std::vector<int>> blocks;
    bool is_any_removed = false;
    for (const HXL3_graph_block& each : HXL3_find_blocks(graph, graph.vertex_count) | std::views::reverse) {
      std::vector<int>& block = blocks.emplace_back();
      for (const HXL3_graph_arc& arc : each.arcs)
        if (arc.is_tree_arc) block.push_back(component[arc.head - 1]);
      for (const int i : block) vertices_[i].block = static_cast<int>(blocks.size());
      if (block.size() < 2) continue;
      std::vector<int> with_cut_vertex = block;
      if (each.cut_vertex() != root) with_cut_vertex.push_back(component[each.cut_vertex() - 1]);
      is_any_removed |= graph_.remove_redundant(with_cut_vertex, is_placed_);
    }
    return is_any_removed ? find_blocks(component) : blocks;
  }

  int find_base(const std::vector<int>& component, const HXL3_graph& graph) {
    // The number of vertices that are joined through each one, itself included, and the most through one
    // block.
    std::vector<int> joined(graph.vertex_count, 1), greatest(graph.vertex_count);
    for (const HXL3_graph_block& each : HXL3_find_blocks(graph, graph.vertex_count)) {
      int all = 0;
      for (const HXL3_graph_arc& arc : each.arcs)
        if (arc.is_tree_arc) all += joined[arc.head];
      joined[each.cut_vertex()] += all;
      greatest[each.cut_vertex()] = std::max(greatest[each.cut_vertex()], all);
    }
    std::vector<int> eccentricity(graph.vertex_count);  // the distance to both ends of a longest path, nearly
    int end = find_distances_from({component.front()}, component);
    for (int ends = 0; ends < 2; ++ends) {
      end = find_distances_from({end}, component);
      for (const int i : component)
        eccentricity[vertices_[i].number] =
            std::max(eccentricity[vertices_[i].number], vertices_[i].distance);
    }
    return *std::ranges::min_element(component, {}, [&](int i) {
      const int all = static_cast<int>(component.size()), at = vertices_[i].number;
      const int part = std::max(greatest[at], all - joined[at]);
      return base_body{-vertices_[i].consistent, 2 * part > all ? all : part, eccentricity[at],
                       graph_.bodies[i]->number};
    });
  }

  // How many bodies are connected with each one by constraints that are satisfied as drawn. Redundant
  // constraints count, since two bodies may have no others. One unsatisfied constraint separates its bodies.
  void find_consistent(const std::vector<int>& component) {
    std::vector<HXL3_eq_elt> classes(component.size());
    for (int number = 0; const int i : component) vertices_[i].number = number++;
    std::vector<int> parted_from(is_placed_.size(), none);
    for (const int i : component) {
      for (const HXL3_body_graph::edge& each : graph_.edges_at(i))
        if (std::max(each.other, each.third) > i && !each.constraint->is_satisfied())
          for (const int other : {each.other, each.third})
            if (other != none) parted_from[other] = i;
      for_each_neighbour(i, [&](int other) {
        if (i < other && parted_from[other] != i)
          HXL3_eq_elt::join(classes[vertices_[i].number], classes[vertices_[other].number]);
      });
    }
    std::vector<int> sizes(component.size());
    const auto class_of = [&](int i) { return classes[vertices_[i].number].find() - classes.data(); };
    for (const int i : component) ++sizes[class_of(i)];
    for (const int i : component) vertices_[i].consistent = sizes[class_of(i)];
  }

  // --- Distances and positions ---

  // In constraints from placed geometry; none if the component isn't joined to any.
  void find_distances(const std::vector<int>& component) {
    std::vector<int> nearest;
    std::ranges::copy_if(component, std::back_inserter(nearest),
                         [this](int i) { return is_joined_to_placed(i); });
    find_distances_from(std::move(nearest), component);
  }
  bool is_joined_to_placed(int body) const {
    const auto is_known = [this](int other) { return other == none || is_placed_[other]; };
    return std::ranges::any_of(graph_.edges_at(body), [&](const HXL3_body_graph::edge& each) {
      return joins_three_bodies(*each.constraint) ? is_known(each.other) || is_known(each.third)
                                                  : is_known(each.other) && is_known(each.third);
    });
  }
  // Returns one of the farthest bodies.
  int find_distances_from(std::vector<int> reached, const std::vector<int>& component) {
    for (const int i : component) vertices_[i].distance = none;
    for (const int i : reached) vertices_[i].distance = 0;
    for (std::size_t next = 0; next < reached.size(); ++next)
      for_each_neighbour(reached[next], [&, from = reached[next]](int other) {
        if (vertices_[other].distance != none) return;
        vertices_[other].distance = vertices_[from].distance + 1;
        reached.push_back(other);
      });
    return reached.empty() ? none : reached.back();
  }
  void find_positions(const std::vector<int>& component) {
    std::vector<std::tuple<double, double, double, int, int>> sorted;
    sorted.reserve(component.size());
    for (const int i : component) {
      const HXL3_vec_3d at = HXL3_current_graph().reference_axes.coordinates_of(graph_.bodies[i]->centroid());
      const auto rounded = [&](double x) { return std::round(x / (HXL3_negligible * size_)); };
      sorted.emplace_back(rounded(at.x), rounded(at.y), rounded(at.z), graph_.bodies[i]->number, i);
    }
    std::ranges::sort(sorted);
    for (int i = 0; i < std::ssize(sorted); ++i) vertices_[std::get<4>(sorted[i])].position = i;
  }

  // --- The steps of a block, the last one first. Later blocks are gone by then ---

  void take_out(const std::vector<int>& block, std::vector<HXL3_planned_step>& steps) {
    std::priority_queue<last_body> ready;
    const auto consider = [&](int i, int round) {
      if (!dependence_.is_gone(i) && vertices_[i].block == vertices_[block.front()].block &&
          dependence_.is_dependent(i))
        ready.push({dependence_.keeps_radius(i), vertices_[i].distance, round, vertices_[i].position, i});
    };
    for (const int i : block) consider(i, 0);
    while (!ready.empty()) {
      const auto [keeps, distance, round, position, i] = ready.top();
      ready.pop();
      if (dependence_.is_gone(i)) continue;
      dependence_.take_out(i);
      steps.push_back({{i}, HXL3_step_kind::dependent});
      for_each_neighbour(i, [&](int other) { consider(other, round - 1); });
    }
    std::vector<int> rest;
    std::ranges::copy_if(block, std::back_inserter(rest), [this](int i) { return !dependence_.is_gone(i); });
    for (const int i : rest) dependence_.take_out(i);
    if (rest.empty()) return;
    for (std::vector<int>& each :
         HXL3_find_coupled_groups(graph_, rest, is_placed_, size_) | std::views::reverse)
      steps.push_back({std::move(each), HXL3_step_kind::coupled});
  }

  HXL3_body_graph& graph_;
  const std::vector<char>& is_placed_;
  const double size_;
  dependence_test dependence_;
  std::vector<vertex> vertices_;  // bodies, by their numbers
};

}  // namespace

std::vector<std::vector<HXL3_planned_step>> HXL3_order_underdetermined_bodies(
    HXL3_body_graph& graph, const std::vector<char>& is_placed, double size) {
  return underdetermined_order(graph, is_placed, size).find();
}
