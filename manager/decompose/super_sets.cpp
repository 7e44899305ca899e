/*
 * Finds groups of bodies that hold each other rigidly. The constructor picks out the constraints
 * between the searched bodies and those to known parallel planes. Then find() tries one start
 * after another: grow_from() sets up the rigid motions still possible, complete() adds bodies
 * until none is left, and add_all_determined() takes in the rest. Members, constraints and ends
 * form one stack, which add() and remove_last() keep in step, so that a failed attempt can be
 * undone.
 */
#include "decompose/super_sets.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <utility>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "place/local_subdiagram.h"
#include "preproc/joint.h"

namespace {

// Bodies that are in no earlier super set. Bounds the number of super sets; 1 and 40 take as long.
constexpr int least_count = 6;
// From one body. Bounds the time; the core of a heap of points takes more than three.
constexpr int most_trials = 50;

// Grows a super set from one body. First comes a core, such as three points: no rigid motion leaves all its
// bodies in place. It is found by backtracking. Then all bodies are added that the super set determines.
class super_set_search {
 public:
  super_set_search(const HXL3_body_graph& graph, const std::vector<int>& bodies, double size)
      : graph_(graph), all_(bodies), size_(size), vertices_(graph.bodies.size()) {
    // All flags are set before any edge is read, because leads_to_known() asks for those of the
    // neighbours too.
    for (const int i : bodies) vertices_[i].is_here = true;
    for (const int i : bodies) {
      HXL3_g_node* const g = graph.bodies[i];
      vertices_[i].is_excluded = HXL3_has_fixed_member(g) || g->geometry->n_parameters() > 0;
      vertices_[i].on_planes.first = on_planes_.size();
      vertices_[i].edges.first = edges_.size();
      for (const edge& each : graph.edges_at(i))
        if (leads_to_known(each))
          read_plane(*each.constraint);
        else
          edges_.push_back(each);
      vertices_[i].on_planes.end = on_planes_.size();
      vertices_[i].edges.end = edges_.size();
    }
  }

  std::vector<HXL3_super_set> find() {
    std::vector<HXL3_super_set> found;
    std::vector<int> firsts = all_;
    std::ranges::sort(firsts, {}, [this](int i) { return graph_.bodies[i]->number; });
    std::size_t in_vain = 0;
    for (const int first : firsts) {
      if (vertices_[first].is_excluded || vertices_[first].has_super_set) continue;
      if (++in_vain > HXL3_few) break;  // as in a frame that is only rigid as a whole
      trials_left_ = most_trials;
      if (grow_from(first)) {
        found.push_back(take());
        in_vain = 0;
      }
      while (!members_.empty()) remove_last();
      // Later cores leave this body out, since those through it have had their turn, but
      // add_all_determined() may still take it in.
      vertices_[first].was_first = true;
    }
    return found;
  }

 private:
  static constexpr int none = HXL3_body_graph::none;
  using edge = HXL3_body_graph::edge;

  struct range {
    std::size_t first = 0, end = 0;
  };
  struct vertex {
    range on_planes;  // constraints to known planes that are parallel
    range edges;      // between these bodies
    bool is_here = false, is_excluded = false, has_super_set = false, was_first = false, is_member = false;
  };

  // --- The bodies ---

  bool is_here(int body) const { return body != none && vertices_[body].is_here; }
  bool leads_to_known(const edge& each) const {
    const auto is_known = [this](const HXL3_g_node* end) { return end && !is_here(end->tag); };
    return each.constraint->symmetry_plane() ? std::ranges::any_of(HXL3_ends_of(*each.constraint), is_known)
                                             : !is_here(each.other);
  }
  // The first known plane that is met sets the normal for the whole search; constraints to planes
  // at an angle to it are dropped.
  void read_plane(HXL3_d_node& d) {
    if (d.symmetry_plane() || d.angle_axis()) return;
    const HXL3_g_node& known = is_here(d.g_node_1()->tag) ? *d.g_node_2() : *d.g_node_1();
    if (!known.geometry->is_plane()) return;
    if (!normal_) normal_ = known.geometry->direction();
    if (parallel(*normal_, known.geometry->direction())) on_planes_.push_back(&d);
  }
  bool lies_on_plane(int body) const {
    return vertices_[body].on_planes.first < vertices_[body].on_planes.end;
  }
  void for_each_neighbour(int member, auto visit) const {
    for (const edge& each : graph_.edges_at(member))
      for (const int other : {each.other, each.third})
        if (other != none && vertices_[other].is_here && !vertices_[other].is_member) visit(other);
  }

  // --- Growing ---

  bool grow_from(int first) {
    const HXL3_g_node& g = *graph_.bodies[first];
    is_planar_ = lies_on_plane(first);
    centre_ = g.geometry->position();
    lever_ = size_;
    motions_ = HXL3_motion_space::of_free_body();
    if (is_planar_)
      motions_ = motions_.kernel_of([normal = *normal_](const HXL3_small_motion& m) {
        // Both parts vanish only for turns about the normal and shifts within the plane, so three
        // of the six freedoms are left.
        return HXL3_small_motion{cross(m.rotation, normal), dot(m.translation, normal) * normal};
      });
    motions_ = HXL3_motions_that_leave(*g.geometry, motions_, centre_, lever_, HXL3_small_fraction);
    add(first);
    return complete();
  }

  bool complete() {
    // With no motion left, the core is complete. If the group stays too small, it shrinks back to
    // the core, and false lets the callers try other cores.
    if (motions_.is_empty()) {
      const std::size_t count = members_.size();
      add_all_determined();
      if (is_great_enough()) return true;
      while (members_.size() > count) remove_last();
      return false;
    }
    // Gathered before any is tried, since the recursion changes members_.
    std::vector<int> next;
    for (const int member : members_)
      for_each_neighbour(member, [&](int i) {
        if (!vertices_[i].was_first && std::ranges::count(next, i) == 0) next.push_back(i);
      });
    for (const int i : next) {
      // All depths of the recursion share this count: the 51st candidate from one start makes it
      // negative, and then each level gives up at its next one.
      if (--trials_left_ < 0) return false;
      const HXL3_geometry& g = *graph_.bodies[i]->geometry;
      const HXL3_motion_space before = motions_;
      const double lever = lever_;
      // The second body sets the lever for all later ones; the lower bound keeps it from vanishing
      // where both share a place.
      if (members_.size() == 1) lever_ = std::max(HXL3_negligible * size_, distance(g.position(), centre_));
      const HXL3_motion_space left =
          HXL3_motions_that_leave(g, motions_, centre_, lever_, HXL3_small_fraction);
      // Its constraints must leave the body as many freedoms as it takes from the motions. With
      // three points joined by distances, the first leaves 3 of 6 motions. The second takes 2, and
      // one distance leaves it 3 - 1 = 2. The third takes the last 1, and two distances leave it 3
      // - 2 = 1.
      const int taken = motions_.freedoms() - left.freedoms();
      if (taken > 0 && add_if_left(taken, i)) {
        motions_ = left;
        if (complete()) return true;
        remove_last();
        motions_ = before;
      }
      lever_ = lever;
    }
    return false;
  }
  // Members that an earlier super set has don't count: 8 members of which 3 are shared make 5,
  // which is too few.
  bool is_great_enough() const {
    return std::ranges::count_if(members_, [this](int i) { return !vertices_[i].has_super_set; }) >=
           least_count;
  }
  void add_all_determined() {
    std::vector<int> waiting;
    const auto enqueue = [&](int i) { waiting.push_back(i); };
    for (const int member : members_) for_each_neighbour(member, enqueue);
    // The list grows while it is read, hence the index. A body may be listed again: refused at
    // first, it gets another try when a further neighbour joins.
    for (std::size_t next = 0; next < waiting.size(); ++next)
      if (const int i = waiting[next]; !vertices_[i].is_member && add_if_left(0, i))
        for_each_neighbour(i, enqueue);
  }

  // Adds a body to which its constraints to the members leave so many freedoms.
  bool add_if_left(int freedoms, int body) {
    const vertex& at = vertices_[body];
    if (at.is_excluded || is_planar_ != lies_on_plane(body)) return false;
    const std::size_t before = constraints_.size();
    if (is_planar_)
      constraints_.insert(constraints_.end(), on_planes_.begin() + at.on_planes.first,
                          on_planes_.begin() + at.on_planes.end);
    for (std::size_t i = at.edges.first; i < at.edges.end; ++i)
      if (is_member(edges_[i].other) && is_member(edges_[i].third))
        constraints_.push_back(edges_[i].constraint);
    if (do_leave(freedoms, std::span(constraints_).subspan(before), *graph_.bodies[body])) {
      add(body);
      return true;
    }
    constraints_.resize(before);
    return false;
  }
  // An edge without a third body has none there, which passes; one with a third waits until both
  // others are members.
  bool is_member(int body) const { return body == none || vertices_[body].is_member; }
  bool do_leave(int freedoms, std::span<HXL3_d_node* const> constraints, HXL3_g_node& g) const {
    int taken = 0;
    for (const HXL3_d_node* d : constraints) taken += HXL3_freedoms_taken(*d);
    // A cheap bound before the numeric count: a point with 3 freedoms and two constraints that
    // take one each keeps at least 1, so it isn't determined yet.
    if (g.geometry->n_dof() - taken > freedoms) return false;
    const double least =
        g.type == HXL3_g_node_type::point ? HXL3_negligible_square : HXL3_local_subdiagram::in_place;
    return HXL3_freedoms_left(g, constraints, size_, least) == freedoms;
  }

  void add(int body) {
    vertices_[body].is_member = true;
    members_.push_back(body);
    ends_.push_back(constraints_.size());
  }
  // The constraints of the last member lie on top, so cutting back to the previous end removes
  // just these.
  void remove_last() {
    vertices_[members_.back()].is_member = false;
    members_.pop_back();
    ends_.pop_back();
    constraints_.resize(ends_.empty() ? 0 : ends_.back());
  }

  HXL3_super_set take() {
    HXL3_super_set taken{{}, constraints_, ends_, {}};
    for (const int i : members_) {
      taken.bodies.push_back(graph_.bodies[i]);
      // Reads the old mark and sets the new one: false the first time a body is taken, true from
      // then on.
      taken.are_shared.push_back(std::exchange(vertices_[i].has_super_set, true));
    }
    return taken;
  }

  const HXL3_body_graph& graph_;
  const std::vector<int>& all_;
  const double size_;
  std::vector<vertex> vertices_;
  std::vector<HXL3_d_node*> on_planes_;
  std::vector<edge> edges_;
  std::optional<HXL3_dir_3d> normal_;  // of the known planes
  // The super set that grows:
  std::vector<int> members_;
  std::vector<HXL3_d_node*> constraints_;  // of one member after the other
  std::vector<std::size_t> ends_;          // of each
  bool is_planar_ = false;
  HXL3_motion_space motions_;  // rigid motions of all members that leave each of them in place
  HXL3_vec_3d centre_;
  double lever_ = 0.0;
  int trials_left_ = 0;
};

}  // namespace

std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_body_graph& graph, const std::vector<int>& bodies,
                                                 double size) {
  return super_set_search(graph, bodies, size).find();
}

std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_linked_bodies& linked, double size) {
  HXL3_model_part part{{}, linked.constraints};
  for (HXL3_g_node* body : linked.bodies)
    HXL3_for_each_in_body(*body, [&part](HXL3_g_node& node) { part.nodes.push_back(&node); });
  // This graph is built from the linked bodies alone, and all its bodies are searched, by their
  // index in it.
  const HXL3_body_graph graph(part);
  std::vector<int> all(graph.bodies.size());
  std::iota(all.begin(), all.end(), 0);
  return HXL3_find_super_sets(graph, all, size);
}
