#include <algorithm>
#include <map>
#include <utility>

#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "order/plan_builder.h"
#include "preproc/joint.h"

namespace {

using edge = HXL3_body_graph::edge;

// Constraints may be redundant, so a count of freedoms only suggests the next step. Whether it is determined
// is known once it is solved.
class determined_bodies {
 public:
  explicit determined_bodies(HXL3_plan_builder& builder)
      : builder_(builder), graph_(builder.graph), is_queued_(graph_.bodies.size()) {
    missing_.reserve(graph_.bodies.size());
    ready_.reserve(graph_.bodies.size());
    almost_determined_.reserve(graph_.bodies.size());
    for (const HXL3_g_node* body : graph_.bodies) missing_.push_back(body->geometry->n_dof());
    for (int i = 0; i < graph_.count(); ++i)
      for (const edge& each : graph_.edges_at(i))
        if (each.other == none) count_known(i, *each.constraint);
  }

  // The next step is found by the first rule that applies.
  void place_all() {
    builder_.solver.keeps_places = do_all_hold();
    while (place_next_body() || place_next_pair()) continue;
    place_components();
    builder_.solver.keeps_places = false;
  }

 private:
  static constexpr int none = HXL3_body_graph::none;

  bool do_all_hold() const {
    const auto is_satisfied = [](const edge& each) { return each.constraint->is_satisfied(); };
    for (int i = 0; i < graph_.count(); ++i) {
      if (!std::ranges::all_of(graph_.edges_at(i), is_satisfied)) return false;
      for (const HXL3_hr_node& entry : graph_.bodies[i]->radius_entries)
        if (!entry.r_node.is_satisfied()) return false;
    }
    return true;
  }

  bool can_be_placed(int body) const { return builder_.is_unplaced(body) && !graph_.is_excluded(body); }

  // The constraint joins the body to known geometry now.
  void count_known(int body, const HXL3_d_node& d) {
    missing_[body] -= HXL3_freedoms_taken(d);
    if (missing_[body] > 0)
      almost_determined_.push_back(body);
    else if (!std::exchange(is_queued_[body], true))
      ready_.push_back(body);
  }

  // If the bodies can still move, they wait until more of their neighbours are known.
  HXL3_placed place(std::span<const int> bodies) {
    const HXL3_construction_step step = builder_.add_step(bodies, HXL3_step_kind::determined);
    const HXL3_placed found = builder_.solver.solve(step);
    if (found != HXL3_placed::there) {
      builder_.remove_steps_from(step.number);
      return found;
    }
    builder_.plan.mark_placed(step.bodies);
    for (const int body : bodies)
      for (const edge& each : graph_.edges_at(body))
        if (const int other = only_unplaced(each); other != none) count_known(other, *each.constraint);
    return found;
  }
  // The unplaced body of an edge. None if both or neither of its bodies are unplaced.
  int only_unplaced(const edge& each) const {
    const bool is_other = builder_.is_unplaced(each.other);
    if (is_other == builder_.is_unplaced(each.third)) return none;
    return is_other ? each.other : each.third;
  }

  // --- Rule 1: a body with enough constraints to known geometry ---

  // False when there is none.
  bool place_next_body() {
    if (next_ready_ == ready_.size()) return false;
    const int body = ready_[next_ready_++];
    is_queued_[body] = false;
    if (!can_be_placed(body)) return true;
    const HXL3_placed found = place({&body, 1});
    if (found == HXL3_placed::lost) graph_.exclude(body);
    if (found == HXL3_placed::loose) almost_determined_.push_back(body);
    return true;
  }

  // --- Rule 2: two bodies that determine each other, as in a strip of triangles ---

  bool place_next_pair() {
    while (trials_left_ > 0 && !almost_determined_.empty()) {
      const int body = almost_determined_.back();
      almost_determined_.pop_back();
      if (!can_be_placed(body)) continue;
      // The neighbour should have enough constraints as well.
      for (const bool has_enough : {true, false})
        for (const edge& each : graph_.edges_at(body)) {
          const int other = only_unplaced(each);
          if (other == none || !can_be_placed(other) || (missing_[other] <= 0) != has_enough) continue;
          const int missing = std::max(missing_[body], 0) + std::max(missing_[other], 0);
          if (missing > HXL3_freedoms_taken(*each.constraint)) continue;
          const int pair[] = {body, other};
          if (place(pair) == HXL3_placed::there) {
            trials_left_ += most_in_vain;
            return true;
          }
          if (--trials_left_ == 0) return false;
        }
    }
    return false;
  }

  // --- Rule 3: all unplaced bodies of a connected component, as a ring of 60 bars ---

  void place_components() {
    std::vector<char> is_seen = builder_.is_placed;
    std::vector<int> component;
    for (int first = 0; first < graph_.count(); ++first) {
      if (std::exchange(is_seen[first], true)) continue;
      component.assign({first});
      for (std::size_t next = 0; next < component.size(); ++next)
        for (const edge& each : graph_.edges_at(component[next]))
          for (const int other : {each.other, each.third})
            if (other != none && !std::exchange(is_seen[other], true)) component.push_back(other);
      if (component.size() > 1 && component.size() <= HXL3_many) place_component(component);
    }
  }
  void place_component(const std::vector<int>& bodies) {
    if (can_move_rigidly(bodies) || !may_be_determined(bodies)) return;
    if (graph_.remove_redundant(bodies, builder_.is_placed) && !may_be_determined(bodies)) return;
    const auto is_point = [this](int i) { return graph_.bodies[i]->type == HXL3_g_node_type::point; };
    // If many points have no solution, the strategy for underdetermined bodies would only repeat the long
    // search.
    if (place(bodies) == HXL3_placed::lost && bodies.size() > HXL3_few &&
        std::ranges::all_of(bodies, is_point))
      graph_.exclude(bodies.front());
  }
  // All bodies together, as on a sheet, however many constraints there are between them. One known geometry
  // mostly takes three freedoms at most, and a rigid motion has six.
  bool can_move_rigidly(const std::vector<int>& bodies) const {
    constexpr int most_by_one = 3, of_rigid_motion = 6;
    if (bodies.size() <= HXL3_few) return false;
    std::map<const HXL3_g_node*, int> left;  // that each known geometry may still take
    int taken = 0;
    for (const int body : bodies)
      for (const edge& each : graph_.edges_at(body)) {
        if (!builder_.is_known(each)) continue;
        for (HXL3_g_node* end : each.constraint->ends())
          if (HXL3_free_body_of(*end) != graph_.bodies[body]) {
            int& more = left.try_emplace(end, most_by_one).first->second;
            const int by_it = std::min(more, HXL3_freedoms_taken(*each.constraint));
            more -= by_it;
            taken += by_it;
          }
        if (taken >= of_rigid_motion) return false;
      }
    return true;
  }
  // Known geometry takes at least as many freedoms as a point has, and all constraints together take all.
  bool may_be_determined(const std::vector<int>& bodies) const {
    constexpr int of_point = 3;
    int taken_by_known = 0;
    for (const int body : bodies)
      for (const edge& each : graph_.edges_at(body))
        if (builder_.is_known(each)) taken_by_known += HXL3_freedoms_taken(*each.constraint);
    if (taken_by_known < of_point) return false;
    int missing = 0;
    for (const int body : bodies) {
      if (graph_.is_excluded(body)) return false;
      missing += graph_.bodies[body]->geometry->n_dof() - freedoms_taken(body);
    }
    return missing <= 0;
  }
  // By constraints to known geometry, and to bodies with a lower number. Faces and axes often fix the same
  // direction, so all constraints to one neighbour count together.
  int freedoms_taken(int body) const {
    HXL3_g_node& g = *graph_.bodies[body];
    const bool is_set = g.type == HXL3_g_node_type::set;
    int taken = 0;
    std::map<int, std::vector<HXL3_d_node*>> constraints;  // by neighbour
    for (const edge& each : graph_.edges_at(body)) {
      const int other = builder_.is_known(each) ? none : std::max(each.other, each.third);
      if (other > body) continue;
      if (is_set)
        constraints[other].push_back(each.constraint);
      else
        taken += HXL3_freedoms_taken(*each.constraint);
    }
    // If the constraints form no joint, their sum is close enough, and takes less time than a rank.
    const HXL3_vec_3d centre = is_set ? g.centroid() : HXL3_vec_3d();
    for (const auto& [other, to_it] : constraints)
      if (const auto left =
              to_it.size() > 1 ? HXL3_find_joint(g, to_it, centre, builder_.solver.size) : std::nullopt)
        taken += 6 - left->freedoms();
      else
        for (const HXL3_d_node* d : to_it) taken += HXL3_freedoms_taken(*d);
    return taken;
  }

  HXL3_plan_builder& builder_;
  HXL3_body_graph& graph_;
  // Freedoms of each body, less those that constraints to known geometry take. Redundant ones count too.
  std::vector<int> missing_;
  std::vector<int> ready_;  // bodies for rule 1
  std::size_t next_ready_ = 0;
  std::vector<char> is_queued_;
  std::vector<int> almost_determined_;    // bodies for rule 2
  static constexpr int most_in_vain = 3;  // for each pair that is placed: else it takes longer than it saves
  int trials_left_ = most_in_vain;
};

}  // namespace

void HXL3_place_determined_bodies(HXL3_plan_builder& builder) { determined_bodies(builder).place_all(); }
