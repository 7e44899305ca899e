#include "preproc/implied_motions.h"

#include <algorithm>
#include <functional>
#include <map>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/body_rings.h"
#include "foundation/eq_elt.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/kinds_seen.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "preproc/closed_joints.h"
#include "preproc/common_motion.h"
#include "preproc/joint.h"
#include "preproc/moving_points.h"
#include "preproc/preproc.h"
#include "preproc/same_bodies.h"

namespace {

class implied_motions {
 public:
  explicit implied_motions(const HXL3_linked_nodes& linked)
      : linked_(linked), ways_(linked.nodes.size() + 1) {}

  std::optional<std::vector<HXL3_mobility::movable>> find() {
    if (!number_all()) return {};
    // Drawings mostly go as one, parts of an assembly don't.
    const auto is_part = [](const HXL3_basic_g_node* node) { return node->type == HXL3_g_node_type::set; };
    const auto is_known = [](const HXL3_g_node& body) { return body.tag == 0; };
    if (!std::ranges::all_of(linked_.nodes, is_part))
      if (auto together = HXL3_find_common_motion(linked_, is_known)) return together;
    if (!std::ranges::all_of(linked_.nodes, is_rigid)) return {};
    read_joined();
    if (hangs_on_nothing_) {
      for_each_geometry([this](HXL3_g_node& g, int) {
        found_.push_back({&g, g.geometry->n_rotation_dof() > 0, {}});
      });
      return std::move(found_);
    }
    if (const auto moving = HXL3_find_moving_points(linked_)) {
      for (HXL3_basic_g_node* node : *moving) found_.push_back({node, false, {}});
      return std::move(found_);
    }
    number_bodies();
    size_ = linked_.size();
    for (const HXL3_body_ring& ring : find_rings()) move(ring);
    for_each_geometry([this](HXL3_g_node& g, int body) { compare(g, ways_[body]); });
    return std::move(found_);
  }

 private:
  // What says nothing new closes none.
  std::vector<HXL3_body_ring> find_rings() {
    const int count = static_cast<int>(ways_.size());
    std::vector<HXL3_body_ring> rings = HXL3_find_body_rings(joined_, count);
    HXL3_linked_bodies closed;
    for (const HXL3_body_ring& ring : rings)
      if (ring.bodies.size() > 1 && !turn_alike(ring))
        for (const int i : ring.constraints)
          closed.constraints.push_back(linked_.constraints[i]->as_d_node());
    if (closed.constraints.empty()) return rings;
    for (HXL3_basic_g_node* node : linked_.nodes) closed.bodies.push_back(node->as_any_g_node());
    const HXL3_implied implied = HXL3_current_preproc().find_implied(closed);
    if (implied.empty()) return rings;
    for (std::size_t i = 0; i < joined_.size(); ++i)
      if (implied.contains(linked_.constraints[i])) joined_[i].clear();
    rings = HXL3_find_body_rings(joined_, count);
    alike_.clear();  // they may hang on others now
    for (const HXL3_body_ring& ring : rings)
      if (ring.bodies.size() > 1) turn_alike(ring);
    return rings;
  }

  static bool is_rigid(HXL3_basic_g_node* node) {
    HXL3_g_node* g = node->as_any_g_node();
    return g && !node->as_spline_g_node() && !HXL3_may_have_any_radius(*g) && !HXL3_has_fixed_member(g);
  }

  void for_each_geometry(auto step) const {
    for (int body = 1; body < std::ssize(ways_); ++body) for_each_geometry_of(body, step);
  }
  void for_each_geometry_of(int body, auto step) const {
    if (HXL3_set_g_node* set = linked_.nodes[body - 1]->as_set_g_node()) {
      for (HXL3_si_node& entry : set->member_list)
        if (!entry.member.is_auxiliary()) step(entry.member, body);
    } else {
      step(*linked_.nodes[body - 1]->as_any_g_node(), body);
    }
  }

  void number_bodies() {
    for (std::size_t i = 0; i < linked_.nodes.size(); ++i) linked_.nodes[i]->tag = static_cast<int>(i) + 1;
  }

  static void for_each_end(HXL3_d_node& d, auto step) {
    for (HXL3_g_node* end : HXL3_ends_of(d))
      if (end) step(*end);
    if (HXL3_g_node* axis = d.angle_axis()) step(*axis);
  }

  // 0 is all that stays. False when something else than bodies takes part.
  bool number_all() {
    bool are_plain = true;
    for (HXL3_v_node* v : linked_.constraints) {
      HXL3_d_node* d = v->as_d_node();
      if (v->variable_link || (d ? d->is_dependence() : !v->as_r_node())) return false;
      if (d)
        for_each_end(*d, [&are_plain](HXL3_g_node& end) {
          are_plain &= !end.has_type(HXL3_kinds_seen::evaluated);
          if (HXL3_g_node* body = HXL3_free_body_of(end)) body->tag = 0;
        });
    }
    if (are_plain) number_bodies();
    return are_plain;
  }
  void read_joined() {
    for (HXL3_v_node* v : linked_.constraints) {
      std::vector<int>& here = joined_.emplace_back();
      if (HXL3_d_node* d = v->as_d_node())
        for_each_end(*d, [&](HXL3_g_node& end) {
          const HXL3_g_node* body = HXL3_free_body_of(end);
          here.push_back(body ? body->tag : 0);
          hangs_on_nothing_ &= here.back() != 0;
        });
      else
        radii_[&v->as_r_node()->g_node()].push_back(v);
    }
  }

  // How a body hangs on the top of its ring: about one axis at most.
  struct hinged {
    std::vector<HXL3_d_node*> held = {};
    HXL3_vec_3d centre = {};
    HXL3_motion_space shifts = {};
    std::optional<HXL3_small_motion> turn = {};  // of length 1
    HXL3_eq_elt alike = {};                      // with these
  };
  bool read_hinge(int body, hinged& found) const {
    const HXL3_g_node& g = *linked_.nodes[body - 1]->as_any_g_node();
    found.centre = g.centroid();
    const auto joint = HXL3_find_joint(g, found.held, found.centre, size_);
    if (!joint) return false;
    found.shifts = joint->translations();
    const HXL3_motion_space turns = joint->at_right_angles_to(found.shifts);
    if (turns.freedoms() > 1) return false;
    if (!turns.is_empty()) {
      const HXL3_small_motion& any = turns.basis().front();
      found.turn = 1.0 / length(any.turn) * any;
    }
    return true;
  }

  // Shafts in parallel bearings turn alike where nothing but directions ties them to each other. False when
  // the ring is another one.
  bool turn_alike(const HXL3_body_ring& ring) {
    std::map<int, hinged> bodies;
    for (const int body : ring.bodies) bodies[body];
    std::vector<int> ties;
    for (const int i : ring.constraints) {
      const std::vector<int>& ends = joined_[i];
      if (ends.size() != 2) return false;
      HXL3_d_node* const d = linked_.constraints[i]->as_d_node();
      if (ends[0] == ring.top || ends[1] == ring.top)
        bodies[ends[ends[0] == ring.top]].held.push_back(d);
      else if (d->is_purely_angular())
        ties.push_back(i);
      else
        return false;
    }
    std::optional<HXL3_vec_3d> axis;
    for (auto& [body, each] : bodies) {
      if (!read_hinge(body, each)) return false;
      if (!each.turn) continue;
      if (!axis) axis = each.turn->turn;
      const double sense = dot(*axis, each.turn->turn);
      if (length(cross(*axis, each.turn->turn)) > HXL3_hardly_any) return false;
      if (sense < 0.0) each.turn = -1.0 * *each.turn;
    }
    for (const int i : ties) {
      const auto turns = [&axis](const HXL3_g_node* end) {
        return axis && length(cross(*axis, end->geometry->direction())) > HXL3_hardly_any;
      };
      if (std::ranges::all_of(linked_.constraints[i]->as_d_node()->ends(), turns))
        HXL3_eq_elt::join(bodies[joined_[i][0]].alike, bodies[joined_[i][1]].alike);
    }
    std::unordered_map<const HXL3_eq_elt*, double> angles;
    for (auto& [body, each] : bodies) {
      double& angle = angles.try_emplace(each.alike.find(), any_way()).first->second;
      if (!each.turn) angle = 0.0;
    }
    for (auto& [body, each] : bodies) {
      HXL3_small_motion any;
      if (each.turn) any = angles.at(each.alike.find()) * *each.turn;
      for (const HXL3_small_motion& shift : each.shifts.basis()) any = any + any_way() * shift;
      alike_[body] = HXL3_go_along(any, each.centre, size_);
    }
    return true;
  }

  // Round a ring, those that are one body are taken as one. Mostly it falls into smaller ones then.
  void move(const HXL3_body_ring& ring) {
    if (ring.bodies.size() == 1) return move(ring, {ring.top}, true);
    if (alike_.contains(ring.bodies.front())) {
      const way top = ways_[ring.top];
      for (const int body : ring.bodies) {
        const HXL3_transform_3d there = top.all * alike_.at(body);
        ways_[body] = top.is_free ? carried_by(top) : way{there, there, top.least};
      }
      return;
    }
    std::vector<HXL3_d_node*> constraints;
    for (const int i : ring.constraints) constraints.push_back(linked_.constraints[i]->as_d_node());
    const HXL3_same_bodies same(constraints, size_);
    const auto representative_of = [&](int body) {
      return same.representative_of(body == 0 ? nullptr : linked_.nodes[body - 1]->as_any_g_node());
    };
    std::unordered_map<const HXL3_g_node*, int> numbers{{representative_of(ring.top), 0}};
    std::vector<std::vector<int>> members{{ring.top}};
    std::unordered_map<int, int> number_of{{ring.top, 0}};
    for (const int body : ring.bodies) {
      const auto [found, is_new] =
          numbers.try_emplace(representative_of(body), static_cast<int>(members.size()));
      if (is_new) members.emplace_back();
      members[found->second].push_back(body);
      number_of[body] = found->second;
    }
    if (members.size() > ring.bodies.size()) {
      if (!move_by_joints(ring, same)) move(ring, {ring.top}, false);
      return;
    }
    for (const int body : members.front())
      if (body != ring.top) ways_[body] = carried_by(ways_[ring.top]);
    std::vector<std::vector<int>> joined, within(members.size());
    for (const int i : ring.constraints) {
      std::vector<int>& here = joined.emplace_back();
      for (const int body : joined_[i]) here.push_back(number_of.at(body));
      if (std::ranges::adjacent_find(here, std::ranges::not_equal_to()) == here.end())
        within[here.front()].push_back(static_cast<int>(joined.size()) - 1);
    }
    for (const HXL3_body_ring& part : HXL3_find_body_rings(joined, static_cast<int>(members.size()))) {
      HXL3_body_ring whole{members[part.top].front(), {}, {}};
      std::vector<int> inner;
      for (const int i : part.constraints) whole.constraints.push_back(ring.constraints[i]);
      for (const int each : part.bodies) {
        whole.bodies.insert(whole.bodies.end(), members[each].begin(), members[each].end());
        for (const int i : within[each]) inner.push_back(ring.constraints[i]);
      }
      if (part.bodies.size() == 1 || !move_by_joints(whole, same))
        move(whole, members[part.top], part.bodies.size() == 1, inner);
    }
  }

  // What joins two of those that stand for others, by their numbers.
  struct link {
    int first, second;
    std::vector<HXL3_d_node*> constraints;
  };
  std::vector<link> find_links(const HXL3_body_ring& ring, auto stands_for) const {
    std::vector<link> found;
    for (const int i : ring.constraints) {
      if (joined_[i].size() != 2) return {};
      const auto [first, second] = std::minmax({stands_for(joined_[i][0]), stands_for(joined_[i][1])});
      const auto is_it = [&](const link& each) { return each.first == first && each.second == second; };
      auto known = std::ranges::find_if(found, is_it);
      if (known == found.end()) known = found.insert(known, {first, second, {}});
      known->constraints.push_back(linked_.constraints[i]->as_d_node());
    }
    return found;
  }

  // Where one joint after the other leads round, these tell it. False where only equations do.
  bool move_by_joints(const HXL3_body_ring& ring, const HXL3_same_bodies& same) {
    const way top = ways_[ring.top];
    if (top.is_free || top.least > HXL3_hardly_any) return false;
    const auto body_at = [this](int body) {
      return body == 0 ? nullptr : linked_.nodes[body - 1]->as_any_g_node();
    };
    const auto stands_for = [&](int body) {
      const HXL3_g_node* const found = same.representative_of(body_at(body));
      return found ? found->tag : 0;
    };
    std::vector<link> open = find_links(ring, stands_for);
    const HXL3_vec_3d centre = body_at(ring.bodies.front())->centroid();
    std::vector<HXL3_motion_space> joints;
    bool are_joints = true;
    std::vector<int> reached{stands_for(ring.top)};
    while (!open.empty()) {
      const auto is_next = [here = reached.back()](const link& each) {
        return each.first == here || each.second == here;
      };
      const auto next = std::ranges::find_if(open, is_next);
      if (next == open.end() || std::ranges::count_if(open, is_next) > (joints.empty() ? 2 : 1)) return false;
      const auto joint = HXL3_find_open_motions(*body_at(next->second), next->constraints, centre, size_);
      if (!joint || !joint->can_go_on) return false;
      are_joints &= joint->is_joint();
      joints.push_back(joint->now);
      reached.push_back(next->first + next->second - reached.back());
      open.erase(next);
    }
    // What is no joint may lead on to other motions than all have together, if there are any.
    const auto all = are_joints ? std::nullopt : HXL3_add_up_joints(joints);
    if (!are_joints && (!all || all->freedoms() < 6)) return false;
    const auto motions = HXL3_move_closed(joints, random_);
    if (!motions || joints.empty()) return false;
    std::unordered_map<int, HXL3_transform_3d> gone{{reached.front(), top.all}};
    HXL3_small_motion sum;
    std::size_t resting = 0;
    for (std::size_t i = 0; i + 1 < joints.size(); ++i) {
      sum = sum + (*motions)[i];
      resting += length(sum) < HXL3_hardly_any;
      gone[reached[i + 1]] = top.all * HXL3_go_along(longest_ * size_ * sum, centre, size_);
    }
    // Beside others that move, it may only be at its dead centre.
    if (resting > 0 && resting + 1 < joints.size()) return false;
    for (const int body : ring.bodies) {
      const HXL3_transform_3d& there = gone.at(stands_for(body));
      ways_[body] = {there, there, top.least};
    }
    return true;
  }

  // To another place that they may have, by chance: so whatever can move does. What holds those together that
  // are one body only counts where equations are asked.
  void move(const HXL3_body_ring& ring, const std::vector<int>& standing, bool is_one_body,
            const std::vector<int>& inner = {}) {
    const way top = ways_[ring.top];
    HXL3_linked_nodes alone;
    for (const int i : ring.constraints) alone.constraints.push_back(linked_.constraints[i]);
    for (const int body : ring.bodies) {
      alone.nodes.push_back(linked_.nodes[body - 1]);
      ways_[body] = carried_by(top);
    }
    if (top.is_free) return;
    if (is_one_body) {
      const HXL3_g_node& body = *alone.nodes.front()->as_any_g_node();
      const HXL3_vec_3d centre = body.centroid();
      std::vector<HXL3_d_node*> held;
      for (HXL3_v_node* v : alone.constraints) held.push_back(v->as_d_node());
      const auto all = HXL3_motion_space::of_free_body();
      const auto open = held.size() == 1 && HXL3_takes_one_freedom(*held.front())
                            ? std::optional(HXL3_open_motions{all, all})
                            : HXL3_find_open_motions(body, held, centre, size_);
      if (open && open->can_go_on) {
        const auto go = [&](const HXL3_motion_space& motions) {
          HXL3_small_motion any;
          for (const HXL3_small_motion& each : motions.basis()) any = any + any_way() * each;
          return HXL3_go_along(any, centre, size_);
        };
        const HXL3_transform_3d there = go(open->now);
        if (open->now.is_empty() || open->is_joint() ||
            !rests_for_an_instant(ring, there, go(open->anywhere))) {
          const HXL3_transform_3d all_there = top.all * there;
          for (const int each : ring.bodies)
            ways_[each] = {all_there, all_there, top.least, open->now.freedoms() == 6};
          return;
        }
      }
    }
    for (const int i : inner) alone.constraints.push_back(linked_.constraints[i]);
    for (const HXL3_basic_g_node* node : alone.nodes)
      if (const auto asked = radii_.find(node); asked != radii_.end())
        alone.constraints.insert(alone.constraints.end(), asked->second.begin(), asked->second.end());
    const auto do_stand = [&standing](const HXL3_g_node& body) {
      return body.tag < 1 || std::ranges::find(standing, body.tag) != standing.end();
    };
    std::ranges::sort(alone.nodes, {}, &HXL3_basic_g_node::number);
    std::ranges::sort(alone.constraints, {}, &HXL3_v_node::number);
    auto together = HXL3_find_common_motion(alone, do_stand);
    if (!together) {
      alone.stay_on_sides();
      together = HXL3_mobility(alone, size_).find_movable();
    }
    for (const HXL3_mobility::movable& each : *together) {
      const HXL3_g_node* body = HXL3_free_body_of(*each.node);
      if (are_found_.insert(body).second) {
        ways_[body->tag].all = top.all * each.way;
        ways_[body->tag].least = each.is_way_exact ? std::max(top.least, HXL3_hardly_room) : slightly_;
      }
      are_found_.insert(each.node);
      found_.push_back(each);
    }
  }

  // Of a ring, equations have told who moves in it.
  struct way {
    HXL3_transform_3d own = {};      // as far as its own geometry is concerned
    HXL3_transform_3d all = {};      // as it carries others
    double least = HXL3_hardly_any;  // that counts
    bool is_free = false;            // to go anywhere, with all that hangs on it
  };
  static way carried_by(const way& top) { return {top.all, top.all, top.least, top.is_free}; }

  void compare(HXL3_g_node& node, const way& gone) {
    if (are_found_.contains(&node)) return;
    const HXL3_felt_motion felt = felt_by(node, gone.own);
    if (is_felt(felt, gone.least)) found_.push_back({&node, felt.turned > HXL3_hardly_any, {}});
  }
  static HXL3_felt_motion felt_by(const HXL3_g_node& node, const HXL3_transform_3d& there) {
    const HXL3_geometry& g = *node.geometry;
    const HXL3_vec_3d at = g.position();
    const HXL3_dir_3d along = g.direction();
    const auto& [x, y, z] = there.rotation.row;
    return HXL3_felt_by(g, there.apply_to_point(at) - at, there.apply_to_vector(along) - along,
                        0.5 * HXL3_vec_3d(z.y - y.z, x.z - z.x, y.x - x.y));
  }
  bool is_felt(const HXL3_felt_motion& felt, double least) const {
    return felt.moved + size_ * felt.turned > least * longest_ * size_;
  }

  // As at the centre of a turn, which is elsewhere with the next step.
  bool rests_for_an_instant(const HXL3_body_ring& ring, const HXL3_transform_3d& there,
                            const HXL3_transform_3d& anywhere) const {
    bool does = false;
    const auto look = [&](const HXL3_g_node& g, int) {
      const auto moves = [&](const HXL3_transform_3d& to) {
        return is_felt(felt_by(g, to), HXL3_hardly_any);
      };
      does |= !moves(there) && moves(anywhere);
    };
    for (const int body : ring.bodies) for_each_geometry_of(body, look);
    return does;
  }

  double any_way() { return longest_ * size_ * (2.0 * random_.uniform() - 1.0); }

  static constexpr double longest_ = 0.1;    // of the size of everything
  static constexpr double slightly_ = 0.02;  // of that, where equations have only nearly led back

  const HXL3_linked_nodes& linked_;
  double size_ = 0.0;
  std::vector<std::vector<int>> joined_;                                           // by each constraint
  bool hangs_on_nothing_ = true;                                                   // then all can move as one
  std::unordered_map<const HXL3_basic_g_node*, std::vector<HXL3_v_node*>> radii_;  // that are asked for
  std::unordered_map<int, HXL3_transform_3d> alike_;  // those that turn alike, from where their top is
  std::vector<way> ways_;                             // of each body, from where it is
  std::vector<HXL3_mobility::movable> found_;
  std::unordered_set<const HXL3_basic_g_node*> are_found_;  // round a ring, and the bodies that have a way
  HXL3_random random_;
};

}  // namespace

std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_implied_motions(
    const HXL3_linked_nodes& linked) {
  const HXL3_timer timer("HXL3_find_implied_motions");
  return implied_motions(linked).find();
}
