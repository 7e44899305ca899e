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

constexpr int least_count = 6;    // of the bodies that only one super set has
constexpr int most_trials = 50;   // from one body
constexpr double clearly = 0.05;  // moved, as a share of how far the first ones are apart

class super_set_search {
 public:
  super_set_search(const HXL3_body_graph& model, const std::vector<int>& part, double size)
      : model_(model), part_(part), size_(size), vertices_(model.bodies.size()) {
    for (const int i : part) vertices_[i].is_in_part = true;
    for (const int i : part) {
      HXL3_g_node* const g = model.bodies[i];
      vertices_[i].is_barred = HXL3_has_fixed_member(g) || g->geometry->n_parameters() > 0;
      vertices_[i].over_plane.first = over_plane_.size();
      vertices_[i].ties.first = ties_.size();
      for (const joint& each : model.joints_of(i))
        if (is_at_known(each))
          find_plane(*each.constraint);
        else
          ties_.push_back(each);
      vertices_[i].over_plane.last = over_plane_.size();
      vertices_[i].ties.last = ties_.size();
    }
  }

  std::vector<HXL3_super_set> find() {
    std::vector<HXL3_super_set> found;
    std::vector<int> firsts = part_;
    std::ranges::sort(firsts, {}, [this](int i) { return model_.bodies[i]->number; });
    std::size_t in_vain = 0;
    for (const int first : firsts) {
      if (vertices_[first].is_barred || vertices_[first].is_owned) continue;
      if (++in_vain > HXL3_few) break;  // such as in a frame that is only rigid as a whole
      trials_left_ = most_trials;
      if (grow_from(first)) {
        found.push_back(take());
        in_vain = 0;
      }
      while (!members_.empty()) leave_last();
      vertices_[first].was_first = true;
    }
    return found;
  }

 private:
  static constexpr int none = HXL3_body_graph::none;
  using joint = HXL3_body_graph::joint;

  struct range {
    std::size_t first = 0, last = 0;
  };
  struct vertex {
    range over_plane;
    range ties;  // to others in the part
    bool is_in_part = false, is_barred = false, is_owned = false, was_first = false, is_member = false;
  };

  bool is_in_part(int body) const { return body != none && vertices_[body].is_in_part; }
  bool is_at_known(const joint& each) const {
    const auto is_known = [this](const HXL3_g_node* end) { return end && !is_in_part(end->tag); };
    return each.constraint->symmetry_plane() ? std::ranges::any_of(HXL3_ends_of(*each.constraint), is_known)
                                             : !is_in_part(each.other);
  }
  void find_plane(HXL3_d_node& d) {
    if (d.symmetry_plane() || d.angle_axis()) return;
    const HXL3_g_node& known = is_in_part(d.g_node_1()->tag) ? *d.g_node_2() : *d.g_node_1();
    if (!known.geometry->is_plane()) return;
    if (!plane_) plane_ = known.geometry->direction();
    if (parallel(*plane_, known.geometry->direction())) over_plane_.push_back(&d);
  }

  bool grow_from(int first) {
    const HXL3_g_node& g = *model_.bodies[first];
    is_over_plane_ = lies_over_plane(first);
    centre_ = g.geometry->position();
    lever_ = size_;
    motions_ = HXL3_motion_space::of_free_body();
    if (is_over_plane_)
      motions_ = motions_.where_vanishes([normal = *plane_](const HXL3_small_motion& m) {
        return HXL3_small_motion{cross(m.turn, normal), dot(m.shift, normal) * normal};
      });
    motions_ = HXL3_motions_that_leave(*g.geometry, motions_, centre_, lever_, clearly);
    add(first);
    return complete();
  }
  bool lies_over_plane(int body) const {
    const range& over = vertices_[body].over_plane;
    return over.first < over.last;
  }

  // The first ones can still turn about each other, and it matters which come next. Then all others follow.
  bool complete() {
    if (motions_.is_empty()) {
      const std::size_t count = members_.size();
      add_all_held();
      if (is_great_enough()) return true;
      while (members_.size() > count) leave_last();
      return false;
    }
    std::vector<int> next;
    for (const int member : members_)
      for_each_beside(member, [&](int i) {
        if (!vertices_[i].was_first && std::ranges::count(next, i) == 0) next.push_back(i);
      });
    for (const int i : next) {
      if (--trials_left_ < 0) return false;
      const HXL3_geometry& g = *model_.bodies[i]->geometry;
      const HXL3_motion_space before = motions_;
      const double lever = lever_;
      if (members_.size() == 1) lever_ = std::max(HXL3_hardly_any * size_, distance(g.position(), centre_));
      const HXL3_motion_space left = HXL3_motions_that_leave(g, motions_, centre_, lever_, clearly);
      const int taken = motions_.freedoms() - left.freedoms();
      if (taken > 0 && is_held(i, taken)) {
        motions_ = left;
        add(i);
        if (complete()) return true;
        leave_last();
        motions_ = before;
      }
      lever_ = lever;
    }
    return false;
  }
  bool is_great_enough() const {
    return std::ranges::count_if(members_, [this](int i) { return !vertices_[i].is_owned; }) >= least_count;
  }
  void add_all_held() {
    std::vector<int> waiting;
    const auto enter = [&](int i) { waiting.push_back(i); };
    for (const int member : members_) for_each_beside(member, enter);
    for (std::size_t next = 0; next < waiting.size(); ++next) {
      const int i = waiting[next];
      if (vertices_[i].is_member || !is_held(i, 0)) continue;
      add(i);
      for_each_beside(i, enter);
    }
  }
  void for_each_beside(int member, auto visit) const {
    for (const joint& each : model_.joints_of(member))
      for (const int other : {each.other, each.third})
        if (other != none && vertices_[other].is_in_part && !vertices_[other].is_member) visit(other);
  }

  // Beside those that are there, but for so many freedoms that all of them have together. Then its ties stand
  // behind theirs.
  bool is_held(int number, int but_for) {
    if (vertices_[number].is_barred || is_over_plane_ != lies_over_plane(number)) return false;
    const std::size_t before = held_by_.size();
    add_ties(number);
    if (is_held_by(std::span(held_by_).subspan(before), number, but_for)) return true;
    held_by_.resize(before);
    return false;
  }
  bool is_held_by(std::span<HXL3_d_node* const> ties, int number, int but_for) const {
    HXL3_g_node& g = *model_.bodies[number];
    int taken = 0;
    for (const HXL3_d_node* d : ties) taken += HXL3_freedoms_taken(*d);
    if (g.geometry->n_dof() - taken > but_for) return false;
    const double least =
        g.type == HXL3_g_node_type::point ? HXL3_hardly_felt : HXL3_local_subdiagram::in_place;
    return HXL3_freedoms_left(g, ties, size_, least) == but_for;
  }
  void add_ties(int number) {
    const auto& [first_over, last_over] = vertices_[number].over_plane;
    const auto& [first_tie, last_tie] = vertices_[number].ties;
    if (is_over_plane_)
      for (std::size_t i = first_over; i < last_over; ++i) held_by_.push_back(over_plane_[i]);
    for (std::size_t i = first_tie; i < last_tie; ++i)
      if (is_member(ties_[i].other) && is_member(ties_[i].third)) held_by_.push_back(ties_[i].constraint);
  }
  bool is_member(int body) const { return body == none || vertices_[body].is_member; }

  void add(int number) {
    vertices_[number].is_member = true;
    members_.push_back(number);
    counts_.push_back(held_by_.size());
  }
  void leave_last() {
    vertices_[members_.back()].is_member = false;
    members_.pop_back();
    counts_.pop_back();
    held_by_.resize(counts_.empty() ? 0 : counts_.back());
  }

  HXL3_super_set take() {
    HXL3_super_set taken{{}, held_by_, counts_, {}};
    for (const int i : members_) {
      taken.bodies.push_back(model_.bodies[i]);
      taken.are_shared.push_back(std::exchange(vertices_[i].is_owned, true));
    }
    return taken;
  }

  const HXL3_body_graph& model_;
  const std::vector<int>& part_;
  const double size_;
  std::vector<vertex> vertices_;
  std::vector<HXL3_d_node*> over_plane_;
  std::vector<joint> ties_;
  std::optional<HXL3_dir_3d> plane_;  // the normal of those that are known
  // Of the one that grows.
  std::vector<int> members_;
  std::vector<HXL3_d_node*> held_by_;  // of one after the other
  std::vector<std::size_t> counts_;    // up to each
  bool is_over_plane_ = false;
  HXL3_motion_space motions_;  // of all together, that leave the members where they are
  HXL3_vec_3d centre_;
  double lever_ = 0.0;
  int trials_left_ = 0;
};

}  // namespace

std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_body_graph& model, const std::vector<int>& part,
                                                 double size) {
  return super_set_search(model, part, size).find();
}

std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_linked_bodies& linked, double size) {
  HXL3_model_part part{{}, linked.constraints};
  for (HXL3_g_node* body : linked.bodies)
    HXL3_for_each_in_body(*body, [&part](HXL3_g_node& node) { part.nodes.push_back(&node); });
  const HXL3_body_graph model(part);
  std::vector<int> numbers(model.bodies.size());
  std::iota(numbers.begin(), numbers.end(), 0);
  return HXL3_find_super_sets(model, numbers, size);
}
