#include "driver/sparse_motion.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <vector>

#include "driver/present_step.h"
#include "foundation/bounding_box.h"
#include "foundation/thresholds.h"
#include "foundation/undoable.h"
#include "linked/linked_bodies.h"
#include "linked/trial.h"
#include "nodes/each_node.h"
#include "order/construction_plan.h"
#include "place/local_change.h"

namespace {

using bodies = std::vector<HXL3_g_node*>;

constexpr std::size_t most_moved = HXL3_many;  // bodies: all are placed again in each trial

bool is_among(const bodies& all, const HXL3_g_node& body) { return std::ranges::count(all, &body) > 0; }
bool has_grown(const HXL3_g_node* body) { return body->geometry->current_value() != 0.0; }
// It isn't held to a single place.
bool could_stay(const HXL3_g_node* body) {
  return body->status.current != HXL3_G_WELL_DEFINED && body->solve_state != HXL3_solve_state::determined;
}

class sparse_motion : HXL3_driver_part {
 public:
  sparse_motion(HXL3_idimension_system& system, HXL3_linked_bodies& moved)
      : HXL3_driver_part(system),
        moved_(moved),
        size_(HXL3_characteristic_length(node_lists_.bounding_box)) {}

  void run() {
    while (find_moved() && (has_begun_ || have_few_changed()) && find_fewer()) has_begun_ = true;
  }

 private:
  // Constraints that are unsatisfied as drawn, or with all bodies back. In nets of 3 to 6 points, a changed
  // distance moves more points than needed if this is 1.
  static constexpr std::size_t most_unsatisfied = 3;
  // Groups of bodies with a common motion, each of which is tried. The same nets need more than 2.
  static constexpr std::size_t most_groups = 4;

  bool find_moved() {
    bodies_.clear(), groups_.clear();
    for (HXL3_g_node* body : moved_.bodies) {
      const HXL3_transform_3d motion = body->geometry->current_transform(), back = motion.inverse();
      if (motion.is_identity()) continue;
      bodies_.push_back(body);
      const auto group = std::ranges::find_if(groups_, [&back](const bodies& each) {
        return (each.front()->geometry->current_transform() * back).is_identity();
      });
      group == groups_.end() ? groups_.push_back({body}) : group->push_back(body);
      if (groups_.size() > most_groups) return false;
    }
    return bodies_.size() > 1 && bodies_.size() <= most_moved && std::ranges::any_of(bodies_, could_stay);
  }
  // If more than half of the constraints were unsatisfied as drawn, a search seldom finds anything. Without
  // this limit, tangent spheres with free radii take twice as long.
  bool have_few_changed() const {
    const HXL3_as_drawn view;
    const std::size_t changed = find_few_unsatisfied().size();
    return changed <= most_unsatisfied && 2 * changed <= moved_.constraints.size();
  }
  std::vector<HXL3_d_node*> find_few_unsatisfied() const {  // at most one more than `most_unsatisfied`
    std::vector<HXL3_d_node*> unsatisfied;
    for (HXL3_d_node* d : moved_.constraints) {
      if (!d->between_known && !d->is_satisfied() && std::ranges::count(unsatisfied, d) == 0)
        unsatisfied.push_back(d);
      if (unsatisfied.size() > most_unsatisfied) break;
    }
    return unsatisfied;
  }

  // All bodies go back, and their neighbours move instead; or else one group goes back that moved rigidly.
  bool find_fewer() {
    return try_without(bodies_) ||
           (groups_.size() > 1 &&
            std::ranges::any_of(groups_, [this](const bodies& staying) { return try_without(staying); }));
  }
  // Returns the bodies in `staying` to where they were, and corrects the constraints that this leaves
  // unsatisfied by moving other bodies.
  bool try_without(const bodies& staying) {
    const double most = (1.0 + HXL3_small_fraction) * motion_of(bodies_);
    bodies moving;
    std::ranges::copy_if(bodies_, std::back_inserter(moving),
                         [&](const HXL3_g_node* body) { return !is_among(staying, *body); });
    const bool do_neighbours_move = moving.empty();
    HXL3_trial fewer(moved_);
    for (HXL3_g_node* body : staying) body->geometry->clear_change();
    HXL3_let_members_follow(staying);
    const std::vector<HXL3_d_node*> unsatisfied = find_few_unsatisfied();
    // For an angle, everything behind the joint would have to move.
    if (unsatisfied.size() > most_unsatisfied ||
        (do_neighbours_move && std::ranges::any_of(unsatisfied, &HXL3_d_node::is_angle_like)))
      return false;
    // Neighbours that move instead have to be fewer.
    const auto may_move = [&](HXL3_g_node& body) {
      if (has_grown(&body) || is_among(staying, body)) return false;
      if (!is_among(moving, body)) {
        if (!do_neighbours_move || moving.size() + 1 == bodies_.size()) return false;
        moving.push_back(&body);
      }
      present_step_.bring_body(body);
      return true;
    };
    const auto counts = [](HXL3_d_node&) { return true; };
    const auto corrected = unsatisfied.empty()
                               ? std::optional<bodies>(std::in_place)  // nothing depended on their motion
                               : HXL3_correct_nearby(unsatisfied, may_move, counts, size_, most);
    if (!corrected) return false;
    if (do_neighbours_move) moving = with_followers(*corrected, staying);
    const bool are_fewer = !do_neighbours_move || moving.size() < bodies_.size();
    if (!fewer.keep(are_fewer && motion_of(moving) < most)) {
      for (HXL3_g_node* body : moving) body->geometry->clear_change();
      HXL3_let_members_follow(moving);
      return false;
    }
    for (HXL3_g_node* body : moving)
      if (!is_among(moved_.bodies, *body)) moved_.add_with_constraints(*body);
    return true;
  }

  // Adds the bodies that are only joined to a moved body, and moves them with it: boxes on a shelf aren't
  // left behind.
  bodies with_followers(bodies moving, const bodies& staying) {
    const auto is_placed = [&](const HXL3_g_node* body) {  // or was erased
      return !body || is_among(moving, *body) || is_among(staying, *body);
    };
    for (std::size_t i = 0; i < moving.size() && moving.size() < bodies_.size(); ++i) {
      HXL3_g_node& carrier = *moving[i];
      HXL3_for_each_d_node_on(carrier, [&](HXL3_d_node& d) {
        for (const HXL3_g_node* body : HXL3_free_bodies_at(d)) {
          const int step = plan_.step_of(*body);
          if (is_placed(body) || step == HXL3_construction_plan::none) continue;
          const HXL3_construction_step block = plan_.block_at(step);
          if (std::ranges::any_of(block.bodies, is_placed) || !hangs_on(carrier, block)) continue;
          for (HXL3_g_node* each : block.bodies) present_step_.bring_body(*each);
          HXL3_move_rigidly(block.bodies, carrier.geometry->current_transform());
          moving.insert(moving.end(), block.bodies.begin(), block.bodies.end());
        }
      });
    }
    return moving;
  }
  // Whether no constraint joins the block to anything but the carrier.
  static bool hangs_on(const HXL3_g_node& carrier, const HXL3_construction_step& block) {
    const auto is_there = [&](const HXL3_g_node* body) {
      return body == &carrier || std::ranges::count(block.bodies, body) > 0;
    };
    return !block.constraints.empty() && std::ranges::all_of(block.constraints, [&](HXL3_d_node* d) {
      const HXL3_bodies_there there = HXL3_free_bodies_at(*d);
      return there.size() > 1 && std::ranges::all_of(there, is_there);
    });
  }

  double motion_of(const bodies& all) const { return HXL3_total_motion(all, size_); }

  HXL3_linked_bodies& moved_;
  const double size_;
  bodies bodies_;               // that have moved
  std::vector<bodies> groups_;  // of these, each with a common motion
  bool has_begun_ = false;
};

}  // namespace

std::vector<HXL3_g_node*> HXL3_make_motion_sparse(HXL3_idimension_system& system,
                                                  const std::vector<HXL3_g_node*>& bodies) {
  if (std::ranges::none_of(bodies, could_stay)) return {};
  HXL3_linked_bodies moved;
  for (HXL3_g_node* body : bodies) {
    if (body->geometry->current_transform().is_identity()) continue;
    if (moved.bodies.size() == most_moved) return {};
    moved.add_with_constraints(*body);
  }
  HXL3_make_motion_sparse(system, moved);
  std::erase_if(moved.bodies, [&bodies](const HXL3_g_node* body) { return is_among(bodies, *body); });
  return std::move(moved.bodies);
}

void HXL3_make_motion_sparse(HXL3_idimension_system& system, HXL3_linked_bodies& moved) {
  if (!moved.can_be_placed() || std::ranges::any_of(moved.bodies, has_grown)) return;
  sparse_motion(system, moved).run();
}
