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
          if (!judge(entry.member, *set, found)) return {};
      } else if (!judge(*node->as_any_g_node(), *node->as_any_g_node(), found)) {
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
  bool judge(HXL3_g_node& node, HXL3_g_node& body, std::vector<HXL3_mobility::movable>& found) {
    const HXL3_geometry& g = *node.geometry;
    const bool can_turn = g.n_rotation_dof() > 0;
    if (takes_one_freedom_) {
      found.push_back({&node, can_turn, way_});
      return true;
    }
    const HXL3_felt_motion felt = motion_->felt_by(g);
    const bool turns = felt.turned > HXL3_hardly_any;
    if (can_turn && !turns && !keeps_direction(body, g)) return false;
    if (turns || felt.moved > HXL3_hardly_room) {
      found.push_back({&node, turns, way_});
      return true;
    }
    return !g.has_radius() && (stay_with_others_.contains(&node) || (g.is_plane() && keeps_height(body, g)));
  }

  // --- What hangs on the direction of a plane or axis can't turn away from it, and what is held over a plane
  // stays at its height ---

  struct hanging {
    HXL3_dir_3d along;
    std::unordered_set<const HXL3_g_node*> directions = {}, heights = {};

    bool is_along(const HXL3_geometry& g) const {
      return g.has_direction() && length(cross(g.direction(), along)) <= HXL3_hardly_any;
    }
  };

  // Whatever keeps two directions can't turn at all.
  bool keeps_direction(const HXL3_g_node& body, const HXL3_geometry& g) {
    const HXL3_dir_3d* other = nullptr;
    for (const hanging& each : all_hanging()) {
      if (!each.directions.contains(&body)) continue;
      if (each.is_along(g) || (other && length(cross(*other, each.along)) > HXL3_slight)) return true;
      if (!other) other = &each.along;
    }
    return false;
  }
  bool keeps_height(const HXL3_g_node& body, const HXL3_geometry& g) {
    return std::ranges::any_of(
        all_hanging(), [&](const hanging& each) { return each.is_along(g) && each.heights.contains(&body); });
  }

  const std::vector<hanging>& all_hanging() {
    constexpr std::size_t most_directions = 6;  // where there are more, the equations tell
    if (std::exchange(are_known_, true)) return hanging_;
    for (const HXL3_g_node* each : standing_) {
      const HXL3_geometry& g = *each->geometry;
      const auto is_along = [&g](const hanging& known) { return known.is_along(g); };
      if (!g.has_direction() || std::ranges::any_of(hanging_, is_along)) continue;
      if (hanging_.size() == most_directions) {
        hanging_.clear();
        return hanging_;
      }
      hanging_.push_back({g.direction()});
    }
    for (hanging& each : hanging_) find_hanging(each);
    return hanging_;
  }

  void find_hanging(hanging& found) const {
    found.directions = spread([&found](const HXL3_d_node& d) {
      return (d.is_dimension(HXL3_PARALLEL) || d.implies_parallel()) &&
             found.is_along(*d.g_node_1()->geometry) && found.is_along(*d.g_node_2()->geometry);
    });
    found.heights = spread([this, &found](HXL3_d_node& d) {
      const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
      const bool is_over_plane =
          (g1.is_plane() && found.is_along(g1)) || (g2.is_plane() && found.is_along(g2));
      const auto is_upright = [&found](const HXL3_g_node* body) { return found.directions.contains(body); };
      return is_over_plane && !g1.has_radius() && !g2.has_radius() &&
             (d.is_dimension(HXL3_DISTANCE) || d.is_coincident_or_concentric()) &&
             std::ranges::all_of(HXL3_free_bodies_at(d),
                                 [&](HXL3_g_node* body) { return do_stand_(*body) || is_upright(body); });
    });
  }

  // From what stands, over all constraints that pass it on.
  std::unordered_set<const HXL3_g_node*> spread(auto passes_on) const {
    std::unordered_map<const HXL3_g_node*, std::vector<const HXL3_g_node*>> next;
    std::vector<const HXL3_g_node*> reached;
    for (HXL3_v_node* v : linked_.constraints) {
      HXL3_d_node* d = v->as_d_node();
      if (!d || HXL3_ends_of(*d)[2] || d->variable_link || !passes_on(*d)) continue;
      HXL3_g_node *end1 = d->g_node_1(), *end2 = d->g_node_2();
      const HXL3_g_node *body1 = HXL3_free_body_of(*end1), *body2 = HXL3_free_body_of(*end2);
      if (stands(end1))
        reached.push_back(body2);
      else if (stands(end2))
        reached.push_back(body1);
      else
        next[body1].push_back(body2), next[body2].push_back(body1);
    }
    std::unordered_set<const HXL3_g_node*> kept;
    while (!reached.empty()) {
      const HXL3_g_node* body = reached.back();
      reached.pop_back();
      if (!kept.insert(body).second) continue;
      if (const auto found = next.find(body); found != next.end())
        reached.insert(reached.end(), found->second.begin(), found->second.end());
    }
    return kept;
  }

  const HXL3_linked_nodes& linked_;
  const HXL3_standing_bodies& do_stand_;
  std::vector<const HXL3_g_node*> standing_;
  std::unordered_set<const HXL3_g_node*> stay_with_others_;  // in one place with these
  bool takes_one_freedom_ = false;  // then the others can still do whatever they like
  std::optional<common_motion> motion_;
  HXL3_transform_3d way_;
  bool are_known_ = false;
  std::vector<hanging> hanging_;  // for each direction of what stands
};

}  // namespace

std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_common_motion(
    const HXL3_linked_nodes& linked, const HXL3_standing_bodies& do_stand) {
  return movable_search(linked, do_stand).find();
}
