/*
 * Places bodies one by one beside a start body that stays, from a queue that grows by the
 * neighbours of what was just placed. The sets are really moved, since mates and dimensions are
 * looked at on the sets themselves; steps_ is the stack of these moves, and motions_ holds the
 * same places by body. Up to the first conflict only the nearest place is worked out, afterwards
 * all of them, and the stack is unwound to a body that shares the blame. At the end all moves are
 * undone.
 */
#include "graph/decompose/body_search.h"

#include <algorithm>
#include <deque>
#include <ranges>
#include <set>
#include <unordered_map>

#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

namespace {

using joint = HXL3_mated_body::joint;
using motions = std::vector<HXL3_transform_3d>;

// When a body finds no place, this goes back to a neighbour of it that could lie otherwise, past all that has
// nothing to do with the conflict (conflict-directed backjumping, Prosser 1993).
class body_search {
 public:
  body_search(const std::vector<HXL3_mated_body>& bodies, int start) : bodies_(bodies), start_(start) {}
  // The sets go back to where they were after an answer as well as after a failure. A copy would
  // move them back a second time, so copying is ruled out.
  ~body_search() {
    while (!steps_.empty()) take_back();
  }
  body_search(const body_search&) = delete;
  body_search& operator=(const body_search&) = delete;

  std::optional<std::vector<HXL3_found_place>> run() {
    queue_neighbours(start_);
    while (!waiting_.empty()) {
      const int next = waiting_.front();
      waiting_.pop_front();
      if (is_placed(next) || !bodies_[next].can_move) continue;
      // No value means that the body isn't held: it leaves the queue until a neighbour placed
      // later enters it again. An empty list means that it is held but fits nowhere, which is a
      // conflict.
      const std::optional<motions> found = find_places(next);
      if (!found) continue;  // until more of its neighbours have a place
      if (!found->empty())
        place({next, {found->rbegin(), found->rend()}, has_conflict_});
      else if (!go_back_from(next))
        return {};
    }
    return collect();
  }

 private:
  struct step {
    int body;
    motions left;               // to its places; the last one is that where it is now
    bool knows_all;             // of them, not only the nearest
    std::set<int> blamed = {};  // for the conflicts that have led back here
  };

  bool is_placed(int body) const { return body == start_ || motions_.contains(body); }
  HXL3_transform_3d motion_of(int body) const {
    return body == start_ ? HXL3_transform_3d() : motions_.at(body);
  }
  void queue_neighbours(int body) {
    for (const joint& each : bodies_[body].joints)
      if (!is_placed(each.other)) waiting_.push_back(each.other);
  }

  // --- Where a body can be: none when it isn't held ---

  // By all that has a place, or by one neighbour alone.
  std::optional<HXL3_rigid_mate> find_mate(int body, const joint* only = nullptr) const {
    std::vector<HXL3_h_node*> ends;
    for (const joint& each : bodies_[body].joints) {
      if (!is_placed(each.other) || (only && only != &each)) continue;
      if (!each.can_hold) return {};
      for (HXL3_d_node* d : *each.dimensions)
        ends.push_back(d->g_node_1()->rigid_set() == bodies_[body].set ? &d->h_node_1() : &d->h_node_2());
    }
    return HXL3_rigid_mate::find(std::move(ends));
  }

  // As long as all goes well, the nearest place is enough.
  std::optional<motions> find_places(int body) {
    if (has_conflict_) return find_all_places(body);
    const std::optional<HXL3_rigid_mate> mate = find_mate(body);
    if (!mate) return {};
    const std::optional<HXL3_transform_3d> nearest = mate->fit();
    return nearest ? motions{*nearest} : motions();
  }

  std::optional<motions> find_all_places(int body) {
    const joint* holding = nullptr;
    for (const joint& each : bodies_[body].joints) {
      if (!is_placed(each.other)) continue;
      if (!each.can_hold) return {};
      if (!holding && places_beside(body, each)) holding = &each;
    }
    if (!holding) {
      const std::optional<HXL3_rigid_mate> mate = find_mate(body);
      return mate ? std::optional(mate->places()) : std::nullopt;
    }
    motions found;
    for (const HXL3_transform_3d& beside : *places_beside(body, *holding)) {
      const HXL3_transform_3d motion = motion_of(holding->other) * beside;
      if (suits_others(body, motion, *holding)) found.push_back(motion);
    }
    return found;
  }

  // What one neighbour alone holds stands beside it in the same few ways, wherever that one is.
  const std::optional<motions>& places_beside(int body, const joint& neighbour) {
    const auto [entry, is_new] = places_beside_.try_emplace(&neighbour);
    std::optional<motions>& places = entry->second;
    if (!is_new) return places;
    if (const std::optional<HXL3_rigid_mate> mate = find_mate(body, &neighbour)) {
      places = mate->places();
      // Places are kept relative to the neighbour. If it was moved by M when place P was found,
      // inverse(M) * P is stored; once it is moved by N instead, the place is N * inverse(M) * P.
      const HXL3_transform_3d back = motion_of(neighbour.other).inverse();
      for (HXL3_transform_3d& each : *places) each = back * each;
    }
    return places;
  }

  bool suits_others(int body, const HXL3_transform_3d& motion, const joint& holding) {
    const auto suits = [&](const joint& each) {
      if (&each == &holding || !is_placed(each.other)) return true;
      const std::optional<motions>& beside = places_beside(body, each);
      if (!beside) return true;  // looked at below
      // This is the inverse of the body's place relative to the neighbour, so its product with a
      // known place is the identity when the two agree.
      const HXL3_transform_3d back = motion.inverse() * motion_of(each.other);
      return std::ranges::any_of(
          *beside, [&back](const HXL3_transform_3d& known) { return (known * back).is_identity(); });
    };
    const auto is_met = [&](const joint& each) {
      return !is_placed(each.other) || places_beside(body, each) ||
             std::ranges::all_of(*each.dimensions, &HXL3_d_node::is_met_as_given);
    };
    const std::vector<joint>& joints = bodies_[body].joints;
    if (!std::ranges::all_of(joints, suits)) return false;
    // By now places_beside_ has an entry for each placed neighbour, so is_met only looks them up,
    // and no place is worked out while the set is away from its start.
    bodies_[body].set->move_whole(motion);
    const bool result = std::ranges::all_of(joints, is_met);
    bodies_[body].set->move_whole(motion.inverse());
    return result;
  }

  // --- Back and forth ---

  void place(step&& made) {
    bodies_[made.body].set->move_whole(made.left.back());
    motions_[made.body] = made.left.back();
    // The bool counts as 1, so placings cost nothing before the first conflict.
    placings_left_ -= has_conflict_;
    queue_neighbours(made.body);
    steps_.push_back(std::move(made));
  }
  step take_back() {
    step last = std::move(steps_.back());
    steps_.pop_back();
    bodies_[last.body].set->move_whole(last.left.back().inverse());
    motions_.erase(last.body);
    waiting_.push_back(last.body);
    return last;
  }

  void blame_neighbours(int body, std::set<int>& blamed) const {
    // The start body isn't in motions_ and gets no blame, as it can't lie otherwise.
    for (const joint& each : bodies_[body].joints)
      if (motions_.contains(each.other)) blamed.insert(each.other);
  }

  void try_other_places(step& last) {
    const HXL3_transform_3d back = last.left.back().inverse();
    last.left.pop_back();
    if (last.knows_all) return;
    // The body must have been taken back already, as places count from where it began. The one
    // that has just failed is left out, and the reversal puts the first of the others last, where
    // place() takes it.
    for (const HXL3_transform_3d& each : find_all_places(last.body).value_or(motions()))
      if (!(each * back).is_identity()) last.left.push_back(each);
    std::ranges::reverse(last.left);
    last.knows_all = true;
  }

  // False when nothing that has led here can be otherwise.
  bool go_back_from(int body) {
    has_conflict_ = true;
    std::set<int> blamed;
    blame_neighbours(body, blamed);
    // Say A, B, C and D were placed in this order, and E, a neighbour of A and C, fits nowhere. D
    // is taken back, then C tries its other places and notes A as blamed. If C has none, the blame
    // goes to A and to the neighbours of C that still have a place; B is passed over unless it is
    // among them.
    while (!blamed.empty() && placings_left_ > 0) {
      while (!blamed.contains(steps_.back().body)) take_back();
      step last = take_back();
      blamed.erase(last.body);
      last.blamed.merge(blamed);
      try_other_places(last);
      if (!last.left.empty()) {
        place(std::move(last));
        waiting_.push_front(body);
        return true;
      }
      blamed = std::move(last.blamed);
      blame_neighbours(last.body, blamed);
    }
    return false;
  }

  std::vector<HXL3_found_place> collect() {
    std::vector<step> made;
    while (!steps_.empty()) made.push_back(take_back());
    std::vector<HXL3_found_place> found;
    // Placing them again in the old order lets find_mate see just the bodies that came before each
    // one.
    for (step& each : std::views::reverse(made)) {
      found.push_back({each.body, *find_mate(each.body), each.left.back()});
      place(std::move(each));
    }
    return found;
  }

  const std::vector<HXL3_mated_body>& bodies_;
  const int start_;
  std::vector<step> steps_;
  std::unordered_map<int, HXL3_transform_3d> motions_;  // of all that has a place
  std::deque<int> waiting_;
  std::unordered_map<const joint*, std::optional<motions>> places_beside_;
  bool has_conflict_ = false;
  int placings_left_ = 20000;  // after the first conflict
};

}  // namespace

std::optional<std::vector<HXL3_found_place>> HXL3_find_places(const std::vector<HXL3_mated_body>& bodies,
                                                              int start) {
  return body_search(bodies, start).run();
}
