#include "order/loose_order.h"

#include <algorithm>
#include <iterator>
#include <memory_resource>
#include <queue>
#include <ranges>
#include <span>
#include <tuple>
#include <utility>

#include "decompose/closed_groups.h"
#include "foundation/eq_elt.h"
#include "foundation/graph_blocks.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "place/local_subdiagram.h"

namespace {

class loose_order {
 public:
  loose_order(HXL3_body_graph& model, const std::vector<char>& is_placed, double size)
      : model_(model),
        is_placed_(is_placed),
        size_(size),
        is_gone_(is_placed),
        ways_(is_placed.size()),
        ranks_(is_placed.size()),
        fitting_(is_placed.size()),
        vertices_(is_placed.size()),
        rings_(is_placed.size()),
        bonds_(is_placed.size()) {}

  // All that hangs together with the body. Empty when something was left out of it.
  std::vector<HXL3_loose_group> order_from(int first) {
    std::vector<int> part{first};
    is_gone_[first] = true;  // for now, seen
    bool is_whole = true;
    for (std::size_t next = 0; next < part.size(); ++next) {
      is_whole &= !model_.is_left_out(part[next]);
      for (const HXL3_body_graph::joint& each : model_.joints_of(part[next]))
        for (const int other : {each.other, each.third})
          if (other != none && !std::exchange(is_gone_[other], true)) part.push_back(other);
    }
    if (!is_whole) return {};
    for (const int i : part) is_gone_[i] = false;

    find_ranks(part);
    if (std::ranges::none_of(part, [this](int i) { return hangs_on_placed(i); })) find_fitting(part);
    std::vector<HXL3_loose_group> order;
    const std::vector<std::vector<int>> rings = find_rings(part);
    for (int ring = static_cast<int>(rings.size());
         const std::vector<int>& each : rings | std::views::reverse) {
      const std::size_t before = order.size();
      take_out(each, order);
      --ring;
      for (HXL3_loose_group& group : std::span(order).subspan(before)) group.ring = ring;
    }
    std::ranges::reverse(order);
    return order;
  }
  bool is_seen(int body) const { return is_gone_[body]; }

 private:
  static constexpr int none = HXL3_body_graph::none;

  // The bodies without a place that a joint leads to. All that has its place is one neighbour.
  using neighbour = std::pair<int, int>;
  static constexpr neighbour held{none, none};

  // The constraints to one neighbour, and the freedoms that they take once somebody has asked.
  struct tie {
    neighbour other;
    std::span<HXL3_d_node*> constraints;
    int taken = none;
  };
  struct bonds {
    int most = 0;  // that all of them can take
    int taken_by_itself = 0;
    std::span<tie> ties;
    bool are_known = false;
  };

  neighbour neighbour_at(const HXL3_body_graph::joint& at) const {
    const auto without_place = [this](int body) { return body == none || is_placed_[body] ? none : body; };
    return std::minmax({without_place(at.other), without_place(at.third)});
  }
  bool is_there(const neighbour& at) const {
    const auto is_there = [this](int body) { return body < 0 || !is_gone_[body]; };
    return is_there(at.first) && is_there(at.second);
  }

  // The bodies of a ring, the last to be placed first. What hangs on them is gone by then.
  void take_out(const std::vector<int>& ring, std::vector<HXL3_loose_group>& order) {
    std::priority_queue<std::tuple<bool, int, int, int, int>> ready;
    int round = 0;  // less for each that has to go before
    const auto consider = [&](int i) {
      if (!is_gone_[i] && rings_[i] == rings_[ring.front()] && can_follow(i))
        ready.emplace(keeps_radius(i), ways_[i], round, ranks_[i], i);
    };
    std::vector<int> rest = ring;
    for (const int i : rest) consider(i);
    while (!ready.empty()) {
      const int i = std::get<4>(ready.top());
      round = std::get<2>(ready.top()) - 1;
      ready.pop();
      if (std::exchange(is_gone_[i], true)) continue;
      order.push_back({{i}, true});
      for (const HXL3_body_graph::joint& each : model_.joints_of(i))
        for (const int other : {each.other, each.third})
          if (other != none) consider(other);
    }
    std::erase_if(rest, [this](int i) { return is_gone_[i]; });
    for (const int i : rest) is_gone_[i] = true;
    if (rest.empty()) return;
    for (std::vector<int>& each :
         HXL3_find_closed_groups(model_, rest, is_placed_, size_) | std::views::reverse)
      order.push_back({std::move(each)});
  }

  // From inside to outside. They hang on what has its place, or else on who stands. What says nothing new
  // closes none, and nobody goes elsewhere for it.
  std::vector<std::vector<int>> find_rings(const std::vector<int>& part) {
    find_ways(part);
    for (int vertex = 0; const int i : part) vertices_[i] = ++vertex;
    HXL3_graph graph{static_cast<int>(part.size()) + 1, {}};
    for (const int i : part) {
      if (ways_[i] == 0) graph.edges.push_back({0, vertices_[i]});
      for (const HXL3_body_graph::joint& each : model_.joints_of(i))
        for (const int other : {each.other, each.third})
          if (i < other && !is_placed_[other]) graph.edges.push_back({vertices_[i], vertices_[other]});
    }
    if (ways_[part.front()] == none) {
      graph.edges.push_back({0, 1});
      const int standing = find_standing(part, graph);
      graph.edges.back() = {0, vertices_[standing]};
      find_ways_from({}, part);
    }
    std::vector<std::vector<int>> rings;
    bool are_less_joined = false;
    for (const HXL3_graph_block& each : HXL3_find_blocks(graph, graph.vertex_count) | std::views::reverse) {
      std::vector<int>& ring = rings.emplace_back();
      for (const HXL3_graph_arc& arc : each.arcs)
        if (arc.is_tree_arc) ring.push_back(part[arc.head - 1]);
      for (const int i : ring) rings_[i] = static_cast<int>(rings.size());
      if (ring.size() < 2) continue;
      std::vector<int> with_top = ring;
      if (each.top() > 0) with_top.push_back(part[each.top() - 1]);
      are_less_joined |= model_.leave_out_implied(with_top, is_placed_);
    }
    return are_less_joined ? find_rings(part) : rings;
  }

  // Where nothing has its place, the many stay and the few move: he is among the most who hold together as
  // they are. Of these, without him, the others fall into the smallest parts. Of several he is in the middle,
  // and then the oldest; of all, where more than half always hang together.
  int find_standing(const std::vector<int>& part, const HXL3_graph& graph) {
    std::vector<int> carried(graph.vertex_count, 1), greatest(graph.vertex_count), way(graph.vertex_count);
    for (const HXL3_graph_block& each : HXL3_find_blocks(graph, graph.vertex_count)) {
      int all = 0;
      for (const HXL3_graph_arc& arc : each.arcs)
        if (arc.is_tree_arc) all += carried[arc.head];
      carried[each.top()] += all;
      greatest[each.top()] = std::max(greatest[each.top()], all);
    }
    int end = find_ways_from({part.front()}, part);
    for (int ends = 0; ends < 2; ++ends) {
      end = find_ways_from({end}, part);
      for (const int i : part) way[vertices_[i]] = std::max(way[vertices_[i]], ways_[i]);
    }
    return *std::ranges::min_element(part, {}, [&](int i) {
      const int all = static_cast<int>(part.size()), at = vertices_[i];
      const int together = std::max(greatest[at], all - carried[at]);
      return std::tuple(-fitting_[i], 2 * together > all ? all : together, way[at], model_.bodies[i]->number);
    });
  }

  // Before what is implied is left out, which may be all that holds them together. Any constraint that
  // doesn't hold tells two apart.
  void find_fitting(const std::vector<int>& part) {
    std::vector<HXL3_eq_elt> groups(part.size());
    for (int at = 0; const int i : part) vertices_[i] = at++;
    std::vector<int> apart_from(is_placed_.size(), none);
    for (const int i : part) {
      for (const HXL3_body_graph::joint& each : model_.joints_of(i))
        if (std::max(each.other, each.third) > i && !each.constraint->is_satisfied())
          for (const int other : {each.other, each.third})
            if (other != none) apart_from[other] = i;
      for (const HXL3_body_graph::joint& each : model_.joints_of(i))
        for (const int other : {each.other, each.third})
          if (i < other && !is_placed_[other] && apart_from[other] != i)
            HXL3_eq_elt::join(groups[vertices_[i]], groups[vertices_[other]]);
    }
    std::vector<int> sizes(part.size());
    const auto group_of = [&](int i) { return groups[vertices_[i]].find() - groups.data(); };
    for (const int i : part) ++sizes[group_of(i)];
    for (const int i : part) fitting_[i] = sizes[group_of(i)];
  }

  // How many joints each is away from what has its place; none where nothing has.
  void find_ways(const std::vector<int>& part) {
    std::vector<int> near;
    std::ranges::copy_if(part, std::back_inserter(near), [this](int i) { return hangs_on_placed(i); });
    find_ways_from(std::move(near), part);
  }
  bool hangs_on_placed(int body) const {
    return std::ranges::any_of(model_.joints_of(body), [this](const HXL3_body_graph::joint& each) {
      return neighbour_at(each) == held;
    });
  }
  // Answers one of the furthest.
  int find_ways_from(std::vector<int> reached, const std::vector<int>& part) {
    for (const int i : part) ways_[i] = none;
    for (const int i : reached) ways_[i] = 0;
    for (std::size_t next = 0; next < reached.size(); ++next)
      for (const HXL3_body_graph::joint& each : model_.joints_of(reached[next]))
        for (const int other : {each.other, each.third})
          if (other != none && !is_placed_[other] && ways_[other] == none) {
            ways_[other] = ways_[reached[next]] + 1;
            reached.push_back(other);
          }
    return reached.empty() ? none : reached.back();
  }

  // By where they are, whichever was made first.
  void find_ranks(const std::vector<int>& part) {
    std::vector<std::tuple<double, double, double, int, int>> sorted;
    sorted.reserve(part.size());
    for (const int i : part) {
      const HXL3_vec_3d at = model_.bodies[i]->centroid();
      sorted.emplace_back(at.x, at.y, at.z, model_.bodies[i]->number, i);
    }
    std::ranges::sort(sorted);
    for (int i = 0; i < std::ssize(sorted); ++i) ranks_[std::get<4>(sorted[i])] = i;
  }

  // What several neighbours ask must not depend on each other: else they would have to agree. Most bodies
  // with many neighbours are told by these asking for more than there is.
  bool can_follow(int body) {
    bonds& known = bonds_[body];
    if (!std::exchange(known.are_known, true)) find_bonds(body);
    int apart = known.taken_by_itself;
    for (std::size_t i = 0; i < known.ties.size();) {
      tie& at = known.ties[i];
      if (!is_there(at.other)) {
        std::swap(at, known.ties.back());
        known.ties = known.ties.first(known.ties.size() - 1);
        continue;
      }
      if (at.taken == none) at.taken = taken_by(body, at.constraints);
      apart += at.taken - known.taken_by_itself;
      if (i++ > 0 && apart > known.most) return false;
    }
    return known.ties.size() < 2 || apart == taken_by(body, constraints_of(body));
  }

  // It can follow without growing.
  bool keeps_radius(int body) const {
    HXL3_g_node& g = *model_.bodies[body];
    return !HXL3_may_have_any_radius(g) ||
           !HXL3_local_subdiagram(g, constraints_of(body), size_).has_to_grow();
  }

  void find_bonds(int body) {
    bonds& found = bonds_[body];
    const auto joints = model_.joints_of(body);
    sorted_.clear();
    for (const HXL3_body_graph::joint& each : joints)
      sorted_.emplace_back(neighbour_at(each), static_cast<int>(sorted_.size()));
    std::ranges::sort(sorted_);
    // A mirror has to find its own place for each pair.
    const auto stands_alone = [&](const std::pair<neighbour, int>& each) {
      const HXL3_d_node& d = *joints[each.second].constraint;
      const HXL3_g_node* mirror = d.symmetry_plane();
      const int first = d.g_node_1()->tag, second = d.g_node_2()->tag;
      return each.first != held && mirror && mirror->tag == body && first != second && first != body &&
             second != body;
    };
    if (sorted_.empty() ||
        (sorted_.front().first == sorted_.back().first && std::ranges::none_of(sorted_, stands_alone)))
      return;
    found.most = most_taken_from(body);
    found.taken_by_itself = taken_by(body, {});
    std::pmr::polymorphic_allocator<> room(&memory_);
    HXL3_d_node** next = room.allocate_object<HXL3_d_node*>(sorted_.size());
    found.ties = {room.allocate_object<tie>(sorted_.size()), 0};
    for (const std::pair<neighbour, int>& each : sorted_) {
      if (found.ties.empty() || found.ties.back().other != each.first || stands_alone(each)) {
        found.ties = {found.ties.data(), found.ties.size() + 1};
        found.ties.back() = {each.first, {next, 0}};
      }
      *next++ = joints[each.second].constraint;
      std::span<HXL3_d_node*>& constraints = found.ties.back().constraints;
      constraints = {constraints.data(), constraints.size() + 1};
    }
  }

  std::vector<HXL3_d_node*> constraints_of(int body) const {
    std::vector<HXL3_d_node*> constraints;
    for (const HXL3_body_graph::joint& each : model_.joints_of(body))
      if (is_there(neighbour_at(each))) constraints.push_back(each.constraint);
    return constraints;
  }
  int most_taken_from(int body) const {
    HXL3_g_node& g = *model_.bodies[body];
    return g.geometry->n_dof() + g.radius_free();
  }
  int taken_by(int body, std::span<HXL3_d_node* const> constraints) const {
    return most_taken_from(body) - HXL3_freedoms_left(*model_.bodies[body], constraints, size_);
  }

  HXL3_body_graph& model_;
  const std::vector<char>& is_placed_;
  const double size_;
  std::vector<char> is_gone_;
  std::vector<int> ways_;
  std::vector<int> ranks_;     // of those that are as far away
  std::vector<int> fitting_;   // how many hold together with it as they are
  std::vector<int> vertices_;  // of the graph that has the rings
  std::vector<int> rings_;
  std::vector<bonds> bonds_;
  std::pmr::monotonic_buffer_resource memory_;          // of their ties
  std::vector<std::pair<neighbour, int>> sorted_ = {};  // the joints of the last body, by where they lead
};

}  // namespace

std::vector<std::vector<HXL3_loose_group>> HXL3_order_loose_bodies(HXL3_body_graph& model,
                                                                   const std::vector<char>& is_placed,
                                                                   double size) {
  std::vector<std::vector<HXL3_loose_group>> parts;
  loose_order search(model, is_placed, size);
  for (int i = 0; i < model.count(); ++i)
    if (!search.is_seen(i))
      if (std::vector<HXL3_loose_group> order = search.order_from(i); !order.empty())
        parts.push_back(std::move(order));
  return parts;
}
