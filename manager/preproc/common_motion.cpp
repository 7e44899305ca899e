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

// How everything else can still move as one when some geometry stays where it is: then all that is asked
// between the two holds on.
class common_motion {
 public:
  common_motion(std::span<const HXL3_g_node* const> standing, double size);

  bool is_none() const { return !(length(motion_) > 0.0); }
  HXL3_felt_motion felt_by(const HXL3_geometry& g) const;
  HXL3_transform_3d way() const { return HXL3_go_along(0.1 * size_ * motion_, centre_, size_); }

 private:
  HXL3_vec_3d shift_at(const HXL3_small_motion& m, const HXL3_vec_3d& place) const;

  HXL3_vec_3d centre_;
  double size_;
  HXL3_small_motion motion_;  // of all that there are, one that is like no other
};

common_motion::common_motion(std::span<const HXL3_g_node* const> standing, double size) : size_(size) {
  HXL3_motion_space motions = HXL3_motion_space::of_free_body();
  if (!standing.empty()) centre_ = standing.front()->geometry->position();
  for (const HXL3_g_node* each : standing) {
    motions = HXL3_motions_that_leave(*each->geometry, motions, centre_, size_, HXL3_hardly_any);
    if (motions.is_empty()) return;
  }
  double share = 1.0;
  for (const HXL3_small_motion& each : motions.basis()) {
    motion_ = motion_ + share * each;
    share *= 0.7;
  }
}

HXL3_vec_3d common_motion::shift_at(const HXL3_small_motion& m, const HXL3_vec_3d& place) const {
  return m.shift + cross(m.turn, place - centre_) / size_;
}

HXL3_felt_motion common_motion::felt_by(const HXL3_geometry& g) const {
  return HXL3_felt_by(g, shift_at(motion_, g.position()), cross(motion_.turn, g.direction()), motion_.turn);
}

class movable_search {
 public:
  movable_search(const HXL3_linked_nodes& linked, const HXL3_standing_bodies& do_stand)
      : linked_(linked), do_stand_(do_stand) {}

  std::optional<std::vector<HXL3_mobility::movable>> find() {
    if (!std::ranges::all_of(linked_.nodes, is_free)) return {};
    find_standing();
    motion_.emplace(takes_one_freedom_ ? std::span<const HXL3_g_node* const>() : standing_, linked_.size());
    if (motion_->is_none()) return {};
    way_ = motion_->way();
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
  bool stands(HXL3_g_node* end) const {
    const HXL3_g_node* body = end ? HXL3_free_body_of(*end) : nullptr;
    return end && (!body || do_stand_(*body));
  }

  void find_standing() {
    int taken = 0;
    for (HXL3_v_node* v : linked_.constraints) {
      HXL3_d_node* d = v->as_d_node();
      if (!d) continue;
      bool is_at_standing = false;
      for (HXL3_g_node* end : HXL3_ends_of(*d))
        if (stands(end)) {
          is_at_standing = true;
          standing_.push_back(end);
        }
      if (HXL3_g_node* axis = d->angle_axis(); stands(axis)) {
        is_at_standing = true;
        standing_.push_back(axis);
      }
      if (!is_at_standing) continue;
      if (d->is_coincident_or_concentric() && d->g_node_1()->type == d->g_node_2()->type)
        for (const HXL3_g_node* end : {d->g_node_1(), d->g_node_2()}) stay_with_others_.insert(end);
      taken += HXL3_takes_one_freedom(*d) ? 1 : 2;
    }
    std::ranges::sort(standing_, {}, &HXL3_g_node::number);
    const auto twice = std::ranges::unique(standing_);
    standing_.erase(twice.begin(), twice.end());
    takes_one_freedom_ = taken <= 1;
  }

  // False when only the equations know.
  bool judge(HXL3_g_node& node, std::vector<HXL3_mobility::movable>& found) {
    const HXL3_geometry& g = *node.geometry;
    const bool can_turn = g.n_rotation_dof() > 0;
    if (takes_one_freedom_) {
      found.push_back({&node, can_turn, way_});
      return true;
    }
    const HXL3_felt_motion felt = motion_->felt_by(g);
    const bool turns = felt.turned > HXL3_hardly_any;
    if (can_turn && !turns && !keeps_direction(node)) return false;
    if (turns || felt.moved > HXL3_hardly_room) {
      found.push_back({&node, turns, way_});
      return true;
    }
    return !g.has_radius() && (stay_with_others_.contains(&node) || (g.is_plane() && keeps_height(node)));
  }

  // --- What is parallel to something that stands can't turn away from that, and what is held over a plane
  // stays at its height ---

  using place = HXL3_certain_tie::end;

  // All that stands is one body. Only directions and heights along them count.
  place place_of(HXL3_g_node& node) const {
    return {stands(&node) ? 0 : HXL3_free_body_of(node)->number, HXL3_certain_tie::shape::plane,
            node.geometry->position(), node.geometry->direction()};
  }

  // Whatever keeps two directions can't turn at all.
  bool keeps_direction(HXL3_g_node& node) {
    find_hanging();
    const place own = place_of(node);
    const std::vector<HXL3_dir_3d>& kept = directions_[own.on];
    return std::ranges::any_of(kept, [&](const HXL3_dir_3d& each) {
      return (node.geometry->has_direction() && length(cross(each, own.along)) <= HXL3_hardly_any) ||
             length(cross(each, kept.front())) > HXL3_slight;
    });
  }
  bool keeps_height(HXL3_g_node& plane) {
    find_hanging();
    return hanging_.find_image_on(0, place_of(plane), true).has_value();
  }

  void find_hanging() {
    if (std::exchange(are_known_, true)) return;
    std::vector<std::pair<place, place>> over_planes;
    for (HXL3_v_node* v : linked_.constraints) {
      HXL3_d_node* const d = v->as_d_node();
      const std::optional<HXL3_certain_tie> tie = d ? HXL3_find_certain_tie(*d) : std::nullopt;
      if (!tie) continue;
      const place first = place_of(*d->g_node_1()), second = place_of(*d->g_node_2());
      if (tie->angle && HXL3_is_zero_angle(*tie->angle)) hanging_.add({first, second, false});
      if (!tie->gap) continue;
      if (tie->ends[0].is == HXL3_certain_tie::shape::plane) over_planes.emplace_back(first, second);
      if (tie->ends[1].is == HXL3_certain_tie::shape::plane) over_planes.emplace_back(second, first);
    }
    for (auto& [plane, other] : over_planes)
      if (const std::optional<place> upright = hanging_.find_image_on(other.on, plane, false)) {
        other.along = upright->along;
        hanging_.add({plane, other});
      }
    for (const std::vector<const place*>& parallel : hanging_.find_parallel())
      if (std::ranges::count(parallel, 0, &place::on) > 0)
        for (const place* each : parallel) directions_[each->on].push_back(each->along);
  }

  const HXL3_linked_nodes& linked_;
  const HXL3_standing_bodies& do_stand_;
  std::vector<const HXL3_g_node*> standing_;
  std::unordered_set<const HXL3_g_node*> stay_with_others_;  // in one place with these
  bool takes_one_freedom_ = false;  // then the others can still do whatever they like
  std::optional<common_motion> motion_;
  HXL3_transform_3d way_;
  bool are_known_ = false;
  HXL3_relation_classes hanging_;
  std::unordered_map<int, std::vector<HXL3_dir_3d>> directions_;  // that each body has from what stands
};

}  // namespace

std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_common_motion(
    const HXL3_linked_nodes& linked, const HXL3_standing_bodies& do_stand) {
  return movable_search(linked, do_stand).find();
}
