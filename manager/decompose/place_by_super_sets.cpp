/*
 * Places bodies in two stages: each super set is solved alone, and then the super sets move as
 * rigid bodies until the constraints between them hold. The first stage fills super_set_of_ and
 * solutions_; the second reads the former to tell which constraints are left and which bodies move
 * together. A super set without a solution gets no number, so its bodies move singly in the second
 * stage. A trial around the whole run takes the outcome, and with it decides whether the new
 * places stay.
 */
#include "decompose/place_by_super_sets.h"

#include <algorithm>
#include <map>
#include <memory_resource>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "decompose/super_sets.h"
#include "foundation/thresholds.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "place/place_body.h"
#include "place/place_group.h"
#include "values/rigid_motion.h"

namespace {

class super_set_solver {
 public:
  super_set_solver(const HXL3_linked_bodies& linked, const std::vector<HXL3_super_set>& super_sets,
                   bool only_one_by_one)
      : linked_(linked), super_sets_(super_sets), only_one_by_one_(only_one_by_one) {}

  bool run() {
    bool is_any_solved = false;
    for (std::size_t i = 0; i < super_sets_.size(); ++i) {
      const bool is_solved = solve_alone(super_sets_[i], static_cast<int>(i));
      if (!is_solved && only_one_by_one_) return false;
      is_any_solved |= is_solved;
    }
    // Without any super set to move as one body, the second stage would have nothing to gain.
    if (!is_any_solved) return false;
    // Applied together only now, so that each super set was tried with the others at their
    // original places.
    for (const auto& [body, place] : solutions_) body->geometry->set_change(place);
    HXL3_let_members_follow(linked_.bodies);
    // constraints_between leaves out redundant constraints, and super sets stay rigid in
    // solve_between. So the full list is tested afterwards, and HXL3_place_many gets what still
    // doesn't hold.
    return solve_between() && (linked_.hold() || HXL3_place_many(linked_));
  }

 private:
  static constexpr int none = -1;

  // --- Within a super set ---

  // The solution is moved rigidly to where the bodies were, as near as possible. Without a solution, the
  // bodies are unknowns of their own in solve_between.
  bool solve_alone(const HXL3_super_set& super_set, int number) {
    const HXL3_linked_bodies own{super_set.bodies, super_set.constraints};
    // A super set that holds already needs no solution, but still gets its number below, so that
    // it moves as one body later.
    if (!own.hold()) {
      const HXL3_trial alone(own);  // solutions are applied once all super sets have been tried
      std::vector<HXL3_point_pair> places;
      for (HXL3_g_node* body : own.bodies) places.push_back({{}, body->centroid()});
      if (!place_one_by_one(super_set, places)) {
        if (only_one_by_one_) return false;
        // The failed attempt may have moved some bodies, and the group has to start from the
        // original places.
        alone.before.put_back();
        if (HXL3_place_group(own, own.size()) != HXL3_placed::there) return false;
      }
      // Now each pair leads from the solved centroid to the original one. If all centroids have
      // moved by 4 along x, the fit moves them back by 4.
      for (std::size_t i = 0; i < places.size(); ++i) places[i].from = own.bodies[i]->centroid();
      const HXL3_transform_3d back = HXL3_rigid_fit(places);
      for (std::size_t i = 0; i < places.size(); ++i) {
        HXL3_geometry& g = *own.bodies[i]->geometry;
        g.apply_current(back);
        // Read while the trial still has the solution in place. Shared bodies take part in the
        // fit, but are neither recorded nor numbered for this super set.
        if (!super_set.are_shared[i]) solutions_.emplace_back(own.bodies[i], g.current_change());
      }
    }
    for (std::size_t i = 0; i < super_set.bodies.size(); ++i)
      if (!super_set.are_shared[i]) super_set_of_[super_set.bodies[i]] = number;
    return true;
  }
  // Each body first moves by the average displacement of the bodies that place it, so that it stays on its
  // side of them.
  bool place_one_by_one(const HXL3_super_set& super_set, const std::vector<HXL3_point_pair>& before) const {
    std::pmr::monotonic_buffer_resource memory;
    std::pmr::unordered_map<const HXL3_g_node*, HXL3_vec_3d> displacements(super_set.bodies.size(), &memory);
    for (std::size_t i = 0; i < super_set.bodies.size(); ++i) {
      HXL3_g_node* const& body = super_set.bodies[i];
      const std::span<HXL3_d_node* const> constraints = super_set.constraints_placing(i);
      HXL3_vec_3d sum;
      int count = 0;
      for (HXL3_d_node* d : constraints)
        for (const HXL3_g_node* other : HXL3_free_bodies_at(*d))
          if (other != body) {
            // A body without a displacement yet gets a zero entry here and counts as unmoved. One
            // that is joined by two constraints counts twice. Neighbours displaced by 2 and 4
            // along x shift this body by 3.
            sum += displacements[other];
            ++count;
          }
      if (count > 0) HXL3_move_rigidly({&body, 1}, HXL3_transform_3d::translation_by(1.0 / count * sum));
      if (HXL3_place_body(*body, constraints, true) != HXL3_placed::there) return false;
      // Measured from the place before the shift above, so that bodies placed later take over the
      // whole displacement.
      displacements[body] = body->centroid() - before[i].to;
    }
    return true;
  }

  // --- Between them ---

  int super_set_of(const HXL3_g_node* body) const {
    const auto found = super_set_of_.find(body);
    return found == super_set_of_.end() ? none : found->second;
  }
  bool is_within_one(const HXL3_d_node& d) const {
    int super_set = none;
    for (HXL3_g_node* end : HXL3_ends_of(d)) {
      if (!end) continue;
      HXL3_g_node* const body = HXL3_free_body_of(*end);
      const int at = body ? super_set_of(body) : none;
      // An end on known geometry or on a body in no super set is enough for false, so such
      // constraints are left for solve_between.
      if (at == none || (super_set != none && at != super_set)) return false;
      super_set = at;
    }
    return true;
  }

  // A super set lies on a known plane if three of its points do. More points are redundant. Points far apart
  // determine the rotation best.
  std::vector<HXL3_d_node*> constraints_between() const {
    struct point_on_plane {
      HXL3_d_node* constraint;
      HXL3_vec_3d at;
    };
    std::vector<HXL3_d_node*> found;
    std::map<std::pair<int, int>, std::vector<point_on_plane>> on_planes;  // by super set and plane
    for (HXL3_d_node* d : linked_.constraints) {
      if (is_within_one(*d)) continue;
      HXL3_g_node *point = d->g_node_1(), *plane = d->g_node_2();
      if (point->geometry->is_plane()) std::swap(point, plane);
      const int super_set =
          point->type == HXL3_g_node_type::point ? super_set_of(HXL3_free_body_of(*point)) : none;
      // The plane has to be known: one on a free body may move itself, and its constraints are all
      // kept.
      if (super_set != none && plane->geometry->is_plane() && !HXL3_free_body_of(*plane))
        on_planes[{super_set, plane->number}].push_back({d, point->geometry->position()});
      else
        found.push_back(d);
    }
    for (const auto& [of, points] : on_planes) {
      const HXL3_vec_3d first = points.front().at;
      const auto way_to = [&first](const point_on_plane& each) { return each.at - first; };
      // With points at (0, 0), (1, 0), (4, 0) and (0, 3) in the plane, the first is (0, 0) and the
      // second (4, 0), at distance 4. The third is (0, 3), as its cross product of length 12 is
      // the largest. The constraint of (1, 0) is dropped.
      const point_on_plane& second = *std::ranges::max_element(
          points, {}, [&](const point_on_plane& each) { return length(way_to(each)); });
      const point_on_plane& third = *std::ranges::max_element(points, {}, [&](const point_on_plane& each) {
        return length(cross(way_to(each), way_to(second)));
      });
      // The third stands next to the first because unique only drops equal neighbours. With two
      // points, the cross products are zero, max_element returns the first point again, and two
      // constraints remain. A single point leaves one.
      std::vector<HXL3_d_node*> three{points.front().constraint, third.constraint, second.constraint};
      three.erase(std::unique(three.begin(), three.end()), three.end());
      found.insert(found.end(), three.begin(), three.end());
    }
    return found;
  }

  // The unknowns are the motions of the super sets, and of bodies that are in none.
  bool solve_between() const {
    const HXL3_linked_bodies between{{}, constraints_between()};
    HXL3_subdiagram system(between.size());
    std::vector<HXL3_v_node*> rows(between.constraints.begin(), between.constraints.end());
    std::unordered_set<const HXL3_g_node*> ends;
    for (HXL3_d_node* d : between.constraints)
      for (const HXL3_g_node* body : HXL3_free_bodies_at(*d)) ends.insert(body);
    std::vector<HXL3_g_node*> leaders(super_sets_.size());
    std::vector<HXL3_transform_3d> before(super_sets_.size());
    for (HXL3_g_node* body : linked_.bodies) {
      const int super_set = super_set_of(body);
      if (super_set == none) {
        system.add_unknown(*body);
        for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
      } else if (!leaders[super_set]) {
        // The first listed body of a super set stands for all of it. Its transform is noted before
        // the solution, as the others need the difference afterwards.
        system.add_mover(*(leaders[super_set] = body), HXL3_g_node_type::set);
        before[super_set] = body->geometry->current_transform();
      } else if (ends.contains(body)) {
        // Bodies that none of these constraints touch stay out of the system, which keeps it
        // small. They are moved with the rest below.
        system.add_follower(*body, *leaders[super_set]);
      }
    }
    HXL3_build_rows_as_drawn(system, rows);
    HXL3_normal_equations normal(system);
    // Comes before commit, so that an unsolved system is not written to the geometry.
    if (HXL3_descend(system, normal) != HXL3_termination::solved) return false;
    system.commit();
    // The others repeat what their leader did since before was noted: if its shift was 1 and is
    // now 6, they move by 5.
    for (HXL3_g_node* body : linked_.bodies)
      if (const int super_set = super_set_of(body); super_set != none && body != leaders[super_set])
        body->geometry->apply_current(leaders[super_set]->geometry->current_transform() *
                                      before[super_set].inverse());
    HXL3_let_members_follow(linked_.bodies);
    return true;
  }

  const HXL3_linked_bodies& linked_;
  const std::vector<HXL3_super_set>& super_sets_;
  const bool only_one_by_one_;
  // Declared before the map that allocates from it, as members are made in this order and
  // destroyed in reverse.
  std::pmr::monotonic_buffer_resource memory_;
  std::pmr::unordered_map<const HXL3_g_node*, int> super_set_of_{&memory_};
  std::vector<std::pair<HXL3_g_node*, HXL3_geometry_change>> solutions_;  // of each super set alone
};

}  // namespace

bool HXL3_place_by_super_sets(const HXL3_linked_bodies& linked,
                              const std::vector<HXL3_super_set>& super_sets) {
  if (super_sets.empty()) return false;
  HXL3_trial trial(linked);
  return trial.keep(super_set_solver(linked, super_sets, false).run());
}

bool HXL3_place_one_by_one_in_super_sets(const HXL3_linked_bodies& linked,
                                         const std::vector<HXL3_super_set>& super_sets) {
  // Counts what would be left to solve for: each super set as one, and each body that none of them
  // has as its own. With 100 bodies and 3 super sets that own 97 of them, this is 100 + 3 - 97 =
  // 6.
  std::size_t rest = linked.bodies.size() + super_sets.size();
  for (const HXL3_super_set& each : super_sets) rest -= std::ranges::count(each.are_shared, false);
  if (rest > HXL3_few) return false;
  HXL3_trial trial(linked);
  return trial.keep(super_set_solver(linked, super_sets, true).run());
}
