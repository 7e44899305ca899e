#include "graph/decompose/make_super_sets.h"

#include <algorithm>
#include <deque>
#include <map>
#include <numeric>
#include <optional>
#include <unordered_map>
#include <vector>

#include "foundation/eq_elt.h"
#include "foundation/graph_blocks.h"
#include "foundation/timer.h"
#include "graph/decompose/body_search.h"
#include "graph/decompose/rigid_mate.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"

namespace {

// Bodies, and what mates them. Where one is held to another the two become one, and what mates them to a
// third counts together from then on: it may hold that one, too.
class assembly {
 public:
  explicit assembly(const HXL3_node_lists& lists) {
    for (HXL3_set_g_node& set : HXL3_sets_of(lists.unknown_g_nodes)) enter(set);
    if (numbers_.empty()) return;
    for (HXL3_d_node& d : lists.d_nodes)
      if (!d.ends_not_open()) enter(d);
  }

  void merge_bodies() {
    std::vector<int> all(bodies_.size());
    std::iota(all.begin(), all.end(), 0);
    merge_loops(all);
    while (!waiting_.empty()) {
      const int next = waiting_.front();
      waiting_.pop_front();
      joints_[next].is_waiting = false;
      try_to_merge(next);
    }
  }

 private:
  struct body {
    HXL3_set_g_node* set = nullptr;
    bool is_free = false;         // and so are all its members
    std::size_t size = 0;         // of the largest set in it, which stays where it is
    std::map<int, int> joints{};  // by the other body
    int holder = -1;              // into which it was merged
  };
  // All dimensions between two bodies.
  struct joint {
    int first, second;
    std::vector<HXL3_d_node*> dimensions{};
    bool is_waiting = false;
  };

  void enter(HXL3_set_g_node& set);
  void enter(HXL3_d_node& d);
  int joint_between(int a, int b);
  void wait(int number);
  void merge_loops(const std::vector<int>& among);
  void merge_loop(std::vector<int> loop);
  std::vector<HXL3_mated_body> mated_bodies(const std::vector<int>& numbers) const;
  void try_to_merge(int number);
  void merge(int base, int moved, HXL3_rigid_mate mate, const HXL3_transform_3d& motion);
  void join(int base, int moved);
  int holder_of(int number) const {
    while (bodies_[number].holder >= 0) number = bodies_[number].holder;
    return number;
  }
  // What is smaller is moved, as far as it can be.
  auto order(int i) const {
    return std::pair(i != ground && bodies_[i].is_free, -static_cast<std::ptrdiff_t>(bodies_[i].size));
  }

  static constexpr int ground = 0;
  std::vector<body> bodies_{1};  // the first one is all that is fixed
  std::deque<joint> joints_;
  std::deque<int> waiting_;
  std::unordered_map<const HXL3_set_g_node*, int> numbers_;
};

// --- The graph ---

// What is merged has to be able to move to the other body.
void assembly::enter(HXL3_set_g_node& set) {
  if (set.level() == HXL3_level::fixed) {
    if (!bodies_[ground].set) bodies_[ground].set = &set;  // holds all that is held by the ground
    numbers_[&set] = ground;
    return;
  }
  const std::vector<HXL3_g_node*> members = set.own_members();
  const auto is_free = [](const HXL3_g_node* g) { return !g->level_not_0() && !g->move_record; };
  numbers_[&set] = static_cast<int>(bodies_.size());
  bodies_.push_back({&set, is_free(&set) && std::ranges::all_of(members, is_free), members.size()});
}

void assembly::enter(HXL3_d_node& d) {
  const auto first = numbers_.find(d.g_node_1()->rigid_set()),
             second = numbers_.find(d.g_node_2()->rigid_set());
  if (first == numbers_.end() || second == numbers_.end() || first->second == second->second) return;
  const int number = joint_between(first->second, second->second);
  joints_[number].dimensions.push_back(&d);
  wait(number);
}

int assembly::joint_between(int a, int b) {
  const auto [entry, is_new] = bodies_[a].joints.try_emplace(b, static_cast<int>(joints_.size()));
  if (is_new) {
    bodies_[b].joints[a] = entry->second;
    joints_.push_back({a, b});
  }
  return entry->second;
}

void assembly::wait(int number) {
  if (joints_[number].is_waiting) return;
  joints_[number].is_waiting = true;
  waiting_.push_back(number);
}

// --- Merging ---

// What depends on more than the two bodies can't be left to them.
bool concerns_only_its_ends(const HXL3_d_node* d) {
  if (d->variable_link || d->is_star() || d->is_symmetry() || d->has_equal_para_member) return false;
  const HXL3_g_node* axis = d->angle_axis();
  return !axis || axis->same_rigid_set(*d->g_node_1()) || axis->same_rigid_set(*d->g_node_2());
}

// What else ties the body may need it on another side.
bool has_only(const HXL3_set_g_node& set, const std::vector<HXL3_d_node*>& dimensions) {
  for (const HXL3_si_node& entry : set.member_list)
    for (const HXL3_h_node& half : HXL3_open_h_nodes(entry.member)) {
      const HXL3_d_node& d = half.d_node();
      if (!d.is_within_set() && std::ranges::find(dimensions, &d) == dimensions.end()) return false;
    }
  return true;
}

// Members on which nothing hangs any more follow their set.
void settle(HXL3_d_node& d) {
  d.set_aside();
  for (HXL3_g_node* end : d.ends())
    if (end->h_count == 0 && end->attached_copies.is_empty() && end->symmetries.empty() &&
        !end->is_referred_to())
      end->set_entry->retire();
}

// Around a loop, one side that is wrong leaves the last body no place. So the bodies of a loop find theirs
// together, and merge if all of them do.
void assembly::merge_loops(const std::vector<int>& among) {
  std::unordered_map<int, int> vertices;
  for (int number : among) vertices.emplace(number, static_cast<int>(vertices.size()));
  HXL3_graph graph{static_cast<int>(among.size()), {}};
  std::vector<HXL3_eq_elt> parts(among.size());
  const auto link = [&](int a, int b) {
    graph.edges.push_back({a, b});
    HXL3_eq_elt::join(parts[a], parts[b]);
  };
  for (int number : among)
    for (const auto& [other, between] : bodies_[number].joints)
      if (const auto end = vertices.find(other); end != vertices.end() && number < other)
        link(vertices[number], end->second);
  for (int i = 1; i < graph.vertex_count; ++i)  // the walk wants a connected graph
    if (parts[i].find() != parts[0].find()) link(0, i);

  for (const HXL3_graph_block& block : HXL3_find_blocks(graph, graph.vertex_count)) {
    std::vector<int> loop{holder_of(among[block.top()])};
    for (const HXL3_graph_arc& arc : block.arcs)
      if (arc.leads_on) loop.push_back(holder_of(among[arc.head]));
    if (loop.size() > 2) merge_loop(std::move(loop));
  }
}

void assembly::merge_loop(std::vector<int> loop) {
  std::ranges::stable_sort(loop, {}, [this](int number) { return order(number); });
  std::vector<HXL3_mated_body> mated = mated_bodies(loop);
  std::vector<bool> is_done(loop.size(), false);
  for (std::size_t start = 0; start < loop.size(); ++start) {
    if (is_done[start]) continue;
    mated[start].can_move = false;
    std::optional<std::vector<HXL3_found_place>> found = HXL3_find_places(mated, static_cast<int>(start));
    if (!found) return;
    if (found->size() + 1 == loop.size()) {
      for (HXL3_found_place& each : *found)
        merge(loop[start], loop[each.body], std::move(each.mate), each.motion);
      return;
    }
    std::vector<int> part{loop[start]};  // may still close loops of its own
    for (const HXL3_found_place& each : *found) {
      part.push_back(loop[each.body]);
      is_done[each.body] = true;
      mated[each.body].can_move = false;
    }
    if (part.size() > 2) merge_loops(part);
  }
}

std::vector<HXL3_mated_body> assembly::mated_bodies(const std::vector<int>& numbers) const {
  std::unordered_map<int, int> places;
  for (int number : numbers) places.emplace(number, static_cast<int>(places.size()));
  std::vector<HXL3_mated_body> mated;
  for (int number : numbers) {
    mated.push_back({bodies_[number].set, number != ground && bodies_[number].is_free});
    for (const auto& [other, between] : bodies_[number].joints)
      if (const auto place = places.find(other); place != places.end()) {
        const std::vector<HXL3_d_node*>& dimensions = joints_[between].dimensions;
        const bool can_hold = std::ranges::all_of(dimensions, concerns_only_its_ends);
        mated.back().joints.push_back({place->second, &dimensions, can_hold});
      }
  }
  return mated;
}

// The smaller body goes to the larger one.
void assembly::try_to_merge(int number) {
  const std::vector<HXL3_d_node*>& dimensions = joints_[number].dimensions;
  if (dimensions.empty()) return;  // another joint has taken them over
  int base = joints_[number].first, moved = joints_[number].second;
  if (order(moved) < order(base)) std::swap(base, moved);
  if (!bodies_[moved].is_free || !std::ranges::all_of(dimensions, concerns_only_its_ends)) return;

  HXL3_set_g_node& set = *bodies_[moved].set;
  std::vector<HXL3_h_node*> ends;
  for (const HXL3_d_node* d : dimensions)
    ends.push_back(d->g_node_1()->rigid_set() == &set ? &d->h_node_1() : &d->h_node_2());
  std::optional<HXL3_rigid_mate> mate = HXL3_rigid_mate::find(std::move(ends));
  if (!mate || (mate->leaves_sides_open() && !has_only(set, dimensions))) return;  // it may be up to others
  const std::optional<HXL3_transform_3d> motion = mate->fit();
  if (!motion) return;
  merge(base, moved, std::move(*mate), *motion);
}

void assembly::merge(int base, int moved, HXL3_rigid_mate mate, const HXL3_transform_3d& motion) {
  bodies_[base].set->merge_set(*bodies_[moved].set, std::move(mate), motion);
  std::vector<HXL3_d_node*>& between = joints_[bodies_[base].joints.at(moved)].dimensions;
  for (HXL3_d_node* d : between) settle(*d);
  between.clear();
  bodies_[moved].holder = base;
  join(base, moved);
}

// The base takes over the joints of the other one.
void assembly::join(int base, int moved) {
  const std::map<int, int> joints = std::move(bodies_[moved].joints);
  bodies_[moved].joints.clear();
  for (const auto& [other, number] : joints) {
    bodies_[other].joints.erase(moved);
    if (other == base) continue;
    const int kept = joint_between(base, other);
    std::vector<HXL3_d_node*>&more = joints_[number].dimensions, &all = joints_[kept].dimensions;
    if (more.size() > all.size()) std::swap(more, all);
    all.insert(all.end(), more.begin(), more.end());
    more.clear();
    wait(kept);
  }
}

bool can_merge_any(const HXL3_node_lists& lists) {
  if (!lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::set))) return false;
  for (const HXL3_d_node& d : lists.d_nodes)
    if (!d.ends_not_open() && d.g_node_1()->rigid_set() && d.g_node_2()->rigid_set() &&
        HXL3_rigid_mate::can_hold_in_place(d))
      return true;
  return false;
}

}  // namespace

void HXL3_make_super_sets(HXL3_node_lists& lists) {
  const HXL3_timer timer("HXL3_make_super_sets");
  if (can_merge_any(lists)) assembly(lists).merge_bodies();
}
