/*
 * Looks for one rigid motion that leaves the fixed geometry at the ends of constraints in place,
 * and tells from it which linked nodes move or turn. The fixed ends are read first, then the
 * motions that they leave are summed into one, and then nodes are judged by how it changes their
 * places. These steps pass their results on in members, so their order matters. One node that
 * can't be judged makes the whole answer empty. Relation classes are only worked out when a node
 * seems to keep its direction or height.
 */
#include "preproc/common_motion.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "preproc/joint.h"
#include "preproc/relation_classes.h"
#include "values/motion_space.h"

namespace {

class common_motion {
 public:
  common_motion(const HXL3_linked_nodes& linked, const HXL3_fixed_bodies& is_fixed)
      : linked_(linked), is_fixed_body_(is_fixed), size_(linked.size()) {}

  std::optional<std::vector<HXL3_mobility::movable>> find() {
    if (!std::ranges::all_of(linked_.nodes, is_free)) return {};
    read_fixed();
    find_motion();
    // Nothing is left to try where the fixed geometry takes all freedom. The negation also catches
    // a length that is not a number.
    if (!(length(motion_) > 0.0)) return {};
    trial_motion_ = HXL3_go_along(HXL3_trial_motion * size_ * motion_, centre_, size_);
    std::vector<HXL3_mobility::movable> found;
    for (HXL3_basic_g_node* node : linked_.nodes) {
      if (HXL3_set_g_node* set = node->as_set_g_node()) {
        for (HXL3_si_node& entry : set->member_list)
          if (!judge(entry.member, found)) return {};
      } else if (!judge(*node->as_any_g_node(), found)) {
        return {};
      }
    }
    return found;
  }

 private:
  static bool is_free(HXL3_basic_g_node* node) {
    HXL3_g_node* body = node->as_any_g_node();
    return body && !HXL3_has_fixed_member(body);
  }
  // A null end counts as not fixed, so the angle axis can be asked about even where there is none.
  bool is_fixed(HXL3_g_node* end) const {
    const HXL3_g_node* body = end ? HXL3_free_body_of(*end) : nullptr;
    return end && (!body || is_fixed_body_(*body));
  }

  void read_fixed() {
    int taken = 0;
    for (HXL3_v_node* v : linked_.constraints) {
      HXL3_d_node* d = v->as_d_node();
      if (!d) continue;
      const std::size_t before = fixed_.size();
      for (HXL3_g_node* end : HXL3_ends_of(*d))
        if (is_fixed(end)) fixed_.push_back(end);
      if (HXL3_g_node* axis = d->angle_axis(); is_fixed(axis)) fixed_.push_back(axis);
      if (fixed_.size() == before) continue;
      // Ends of different types don't count: a point on a fixed plane can still slide in it.
      if (d->is_coincident_or_concentric() && d->g_node_1()->type == d->g_node_2()->type)
        coincident_.insert({d->g_node_1(), d->g_node_2()});
      // Only whether the sum exceeds one matters. A constraint that takes more than one freedom
      // counts as 2, and so do two that take one each.
      taken += HXL3_takes_one_freedom(*d) ? 1 : 2;
    }
    // Equal nodes must be neighbours before unique can drop them. The first one also becomes the
    // centre in find_motion, and sorted by number it doesn't depend on addresses.
    std::ranges::sort(fixed_, {}, &HXL3_g_node::number);
    const auto twice = std::ranges::unique(fixed_);
    fixed_.erase(twice.begin(), twice.end());
    is_one_freedom_taken_ = taken <= 1;
  }

  // The sum of all motions that leave the fixed geometry in place. With equal weights, two translations and a
  // rotation would cancel each other at the corner of a square.
  void find_motion() {
    HXL3_motion_space motions = HXL3_motion_space::of_free_body();
    if (!is_one_freedom_taken_) {
      if (!fixed_.empty()) centre_ = fixed_.front()->geometry->position();
      for (const HXL3_g_node* each : fixed_)
        if (!motions.is_empty())
          motions = HXL3_motions_that_leave(*each->geometry, motions, centre_, size_, HXL3_negligible);
    }
    // The weights run 1, 0.7, 0.49 and so on, so a sixth motion still counts with 0.168.
    double weight = 1.0;
    for (const HXL3_small_motion& each : motions.basis()) {
      motion_ = motion_ + weight * each;
      weight *= 0.7;
    }
  }

  // The rotation is stored as a length, hence the division by size_: at that distance from the
  // centre, square to the axis, a rotation of length 1 moves a point by 1.
  HXL3_place_change place_change_of(const HXL3_geometry& g) const {
    const HXL3_vec_3d displacement =
        motion_.translation + cross(motion_.rotation, g.position() - centre_) / size_;
    return HXL3_find_place_change(g, displacement, cross(motion_.rotation, g.direction()), motion_.rotation);
  }

  // False where only equations tell whether the node can move.
  bool judge(HXL3_g_node& node, std::vector<HXL3_mobility::movable>& found) {
    const HXL3_geometry& g = *node.geometry;
    const bool can_turn = g.n_rotation_dof() > 0;
    if (is_one_freedom_taken_) {
      found.push_back({&node, can_turn, trial_motion_});
      return true;
    }
    const HXL3_place_change change = place_change_of(g);
    const bool turns = change.turned > HXL3_negligible;
    // This motion doesn't turn the node, but another one might, unless the relations forbid it.
    if (can_turn && !turns && !keeps_direction(node)) return false;
    if (turns || change.moved > HXL3_double_root_error) {
      found.push_back({&node, turns, trial_motion_});
      return true;
    }
    // The node seems to stay. That is certain only if it has no radius, which could change, and if
    // it coincides with fixed geometry or is a plane at a kept height. True without an entry in
    // found means that it can't move.
    return !g.has_radius() && (coincident_.contains(&node) || (g.is_plane() && keeps_height(node)));
  }

  // --- Directions parallel to fixed ones, and planes at a known distance from fixed ones, can't move ---

  // All fixed geometry is one body. Only directions and heights along them count.
  HXL3_feature feature_of(HXL3_g_node& node) const {
    return {is_fixed(&node) ? 0 : HXL3_free_body_of(node)->number, HXL3_feature::shape::plane,
            node.geometry->position(), node.geometry->direction()};
  }

  // A body with two fixed directions can't turn at all.
  bool keeps_direction(HXL3_g_node& node) {
    find_classes();
    const HXL3_feature own = feature_of(node);
    const std::vector<HXL3_dir_3d>& fixed = fixed_directions_[own.body];
    return std::ranges::any_of(fixed, [&](const HXL3_dir_3d& each) {
      return (node.geometry->has_direction() && length(cross(each, own.along)) <= HXL3_negligible) ||
             length(cross(each, fixed.front())) > HXL3_small_fraction;
    });
  }
  bool keeps_height(HXL3_g_node& plane) {
    find_classes();
    return classes_.find_image_on(0, feature_of(plane), true).has_value();
  }

  // Runs once, on the first question. Zero angles go in first, since a distance from a plane only
  // helps where the normal of that plane is known on the other body.
  void find_classes() {
    if (std::exchange(are_classes_found_, true)) return;
    std::vector<std::pair<HXL3_feature, HXL3_feature>> over_planes;
    for (HXL3_v_node* v : linked_.constraints) {
      HXL3_d_node* const d = v->as_d_node();
      const std::optional<HXL3_feature_relation> known = d ? HXL3_find_feature_relation(*d) : std::nullopt;
      if (!known) continue;
      const HXL3_feature first = feature_of(*d->g_node_1()), second = feature_of(*d->g_node_2());
      if (known->angle && HXL3_is_zero_angle(*known->angle)) classes_.add({first, second, false});
      if (!known->gap) continue;
      if (known->ends[0].kind == HXL3_feature::shape::plane) over_planes.emplace_back(first, second);
      if (known->ends[1].kind == HXL3_feature::shape::plane) over_planes.emplace_back(second, first);
    }
    for (auto& [plane, other] : over_planes)
      if (const std::optional<HXL3_feature> normal = classes_.find_image_on(other.body, plane, false)) {
        // The other end may be a point or a line, so it takes over the normal: a point 5 above a
        // floor then stands for a plane through it, parallel to the floor.
        other.along = normal->along;
        classes_.add({plane, other});
      }
    for (const std::vector<const HXL3_feature*>& parallel : classes_.find_parallel())
      if (std::ranges::count(parallel, 0, &HXL3_feature::body) > 0)
        for (const HXL3_feature* each : parallel) fixed_directions_[each->body].push_back(each->along);
  }

  const HXL3_linked_nodes& linked_;
  const HXL3_fixed_bodies& is_fixed_body_;
  const double size_;
  std::vector<const HXL3_g_node*> fixed_;              // to which constraints lead
  std::unordered_set<const HXL3_g_node*> coincident_;  // with fixed geometry
  bool is_one_freedom_taken_ = false;                  // then each node still moves in some way
  HXL3_vec_3d centre_;
  HXL3_small_motion motion_;
  HXL3_transform_3d trial_motion_;
  bool are_classes_found_ = false;
  HXL3_relation_classes classes_;
  std::unordered_map<int, std::vector<HXL3_dir_3d>> fixed_directions_;  // of each body
};

}  // namespace

std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_common_motion(
    const HXL3_linked_nodes& linked, const HXL3_fixed_bodies& is_fixed) {
  return common_motion(linked, is_fixed).find();
}
