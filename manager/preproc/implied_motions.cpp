/*
 * Finds out which geometry can move by giving the bodies one small random motion that the
 * constraints allow and looking at what changes its place. Quick answers for all nodes together
 * come first. Otherwise the constraint graph is cut into blocks, and each block is moved relative
 * to its cut body by the first way that can tell: parallel shafts, a closed loop, a joint, or
 * equations. The results meet in motions_, indexed by the body numbers that are kept in the tags
 * of the nodes, so numbering has to come before any lookup. A block reads the motion of its cut
 * body, which must be final by then.
 */
#include "preproc/implied_motions.h"

#include <algorithm>
#include <map>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/body_blocks.h"
#include "foundation/eq_elt.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/kinds_seen.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "preproc/common_motion.h"
#include "preproc/joint.h"
#include "preproc/joint_sequence.h"
#include "preproc/moving_points.h"
#include "preproc/preproc.h"
#include "preproc/same_bodies.h"

namespace {

using block = HXL3_body_block;

// Each body makes a random motion that its constraints allow. What such a motion moves can move.
class implied_motions {
 public:
  // One entry more than there are nodes, since entry 0 stands for known geometry and keeps the
  // default motion.
  explicit implied_motions(const HXL3_linked_nodes& linked)
      : linked_(linked), motions_(linked.nodes.size() + 1) {}

  std::optional<std::vector<HXL3_mobility::movable>> find() {
    // Has to come first, as is_known reads the tags that are written here.
    if (!number_all()) return {};
    // Sketches mostly move as one, parts of an assembly don't.
    const auto is_part = [](const HXL3_basic_g_node* node) { return node->type == HXL3_g_node_type::set; };
    if (!std::ranges::all_of(linked_.nodes, is_part))
      if (auto together = HXL3_find_common_motion(linked_, is_known)) return together;
    // From here on a body is moved by a single transform, which can't describe splines, free radii
    // or sets with fixed members.
    if (!std::ranges::all_of(linked_.nodes, is_rigid)) return {};
    read_constraints();
    // Nothing holds the nodes in place, so they can move as one, and any geometry with a
    // rotational freedom can turn as well.
    if (!is_any_fixed_) {
      for_each_geometry([this](HXL3_g_node& g, int) {
        found_.push_back({&g, g.geometry->n_rotation_dof() > 0, {}});
      });
      return std::move(found_);
    }
    if (const auto moving = HXL3_find_moving_points(linked_)) {
      for (HXL3_basic_g_node* node : *moving) found_.push_back({node, false, {}});
      return std::move(found_);
    }
    // The blocks below look up bodies by their tags, so these are written once more.
    number_bodies();
    // Trial lengths are scaled by the size, so it must be known before find_blocks, which already
    // draws the motions of shafts.
    size_ = linked_.size();
    for (const block& each : find_blocks()) move(each);
    // Geometry that the equations have already reported is skipped in compare.
    for_each_geometry([this](HXL3_g_node& g, int body) { compare(g, motions_[body]); });
    return std::move(found_);
  }

 private:
  // Of a body, seen from where it is.
  struct motion {
    // Differs from the motion below only after equations: they report moved geometry one by one,
    // and the rest of the body is then judged by the motion of the cut body alone.
    HXL3_transform_3d own = {};      // of its geometry
    HXL3_transform_3d all = {};      // of the bodies that hang on it
    double least = HXL3_negligible;  // smaller parts of HXL3_trial_motion are errors
    bool is_free = false;            // in all directions, and so are the bodies that hang on it
  };
  // For a body that rests relative to its cut body: it takes over the motion, its error and its
  // freedom.
  static motion carried_by(const motion& top) { return {top.all, top.all, top.least, top.is_free}; }

  // --- The constraint graph, with the numbers of bodies. 0 is all known geometry ---

  static bool is_rigid(HXL3_basic_g_node* node) {
    HXL3_g_node* g = node->as_any_g_node();
    return g && !node->is_spline_g_node() && !HXL3_may_have_any_radius(*g) && !HXL3_has_fixed_member(g);
  }

  // Fixed geometry, and free bodies that aren't among the linked nodes.
  static bool is_known(const HXL3_g_node& body) { return body.tag < 1; }

  // The inverse of number_bodies: number 3 is nodes[2]. Number 0 gives null, as known geometry is
  // no single body.
  HXL3_g_node* body_at(int number) const {
    return number == 0 ? nullptr : linked_.nodes[number - 1]->as_any_g_node();
  }
  HXL3_d_node* constraint_at(int number) const { return linked_.constraints[number]->as_d_node(); }

  void for_each_geometry(auto step) const {
    for (int body = 1; body < std::ssize(motions_); ++body) for_each_geometry_of(body, step);
  }
  // A set is visited by its members without the auxiliary ones, so that a member can be found at
  // rest while others in the same body move.
  void for_each_geometry_of(int body, auto step) const {
    if (HXL3_set_g_node* set = linked_.nodes[body - 1]->as_set_g_node()) {
      for (HXL3_si_node& entry : set->member_list)
        if (!entry.member.is_auxiliary()) step(entry.member, body);
    } else {
      step(*body_at(body), body);
    }
  }
  static void for_each_end(HXL3_d_node& d, auto step) {
    for (HXL3_g_node* end : HXL3_ends_of(d))
      if (end) step(*end);
    // The axis of an angle ties its body to the constraint as an end does.
    if (HXL3_g_node* axis = d.angle_axis()) step(*axis);
  }

  void number_bodies() {
    for (std::size_t i = 0; i < linked_.nodes.size(); ++i) linked_.nodes[i]->tag = static_cast<int>(i) + 1;
  }
  // False when variables, dependent shapes or evaluated geometry take part.
  bool number_all() {
    bool are_plain = true;
    for (HXL3_v_node* v : linked_.constraints) {
      HXL3_d_node* d = v->as_d_node();
      if (v->variable_link || (d ? d->is_dependence() : !v->as_r_node())) return false;
      if (d)
        for_each_end(*d, [&are_plain](HXL3_g_node& end) {
          are_plain &= !end.has_type(HXL3_kinds_seen::evaluated);
          // Bodies reached by constraints first get 0. The linked nodes are numbered afterwards,
          // so 0 remains only on free bodies outside of them. With three linked nodes, these end
          // up as 1 to 3 and a fourth body that a constraint reaches stays 0.
          if (HXL3_g_node* body = HXL3_free_body_of(end)) body->tag = 0;
        });
    }
    if (are_plain) number_bodies();
    return are_plain;
  }
  void read_constraints() {
    for (HXL3_v_node* v : linked_.constraints) {
      // An entry is added for stated radii too and stays empty, so that an index means the same
      // here and in linked_.constraints.
      std::vector<int>& here = joined_.emplace_back();
      if (HXL3_d_node* d = v->as_d_node())
        for_each_end(*d, [&](HXL3_g_node& end) {
          const HXL3_g_node* body = HXL3_free_body_of(end);
          here.push_back(body ? body->tag : 0);
          // Zero stands for fixed geometry and for bodies that aren't linked. One such end is
          // enough to hold something in place.
          is_any_fixed_ |= here.back() == 0;
        });
      else
        radii_[&v->as_r_node()->g_node()].push_back(v);
    }
  }

  // Redundant constraints close no loop.
  std::vector<block> find_blocks() {
    const int count = static_cast<int>(motions_.size());
    std::vector<block> blocks = HXL3_find_body_blocks(joined_, count);
    HXL3_linked_bodies closed;
    // The call does more than test the block: if it succeeds, the motions of the shafts are
    // stored. Only the constraints of other blocks with several bodies are searched for redundant
    // ones.
    for (const block& each : blocks)
      if (each.bodies.size() > 1 && !read_parallel_shafts(each))
        for (const int i : each.constraints) closed.constraints.push_back(constraint_at(i));
    if (closed.constraints.empty()) return blocks;
    for (HXL3_basic_g_node* node : linked_.nodes) closed.bodies.push_back(node->as_any_g_node());
    const HXL3_implied implied = HXL3_current_preproc().find_implied(closed);
    if (implied.empty()) return blocks;
    for (std::size_t i = 0; i < joined_.size(); ++i)
      if (implied.contains(linked_.constraints[i])) joined_[i].clear();
    blocks = HXL3_find_body_blocks(joined_, count);
    shafts_.clear();  // they may hang on other bodies now
    for (const block& each : blocks)
      if (each.bodies.size() > 1) read_parallel_shafts(each);
    return blocks;
  }

  // --- Shafts in parallel bearings, with angles between them: those that an angle joins turn alike ---

  struct shaft {
    // The constraints between this body and the cut body.
    std::vector<HXL3_d_node*> bearing = {};
    HXL3_vec_3d centre = {};
    HXL3_motion_space translations = {};
    std::optional<HXL3_small_motion> rotation = {};  // by a unit angle
    // Shafts joined by angles share one root here, and the root stands for their common angle of
    // rotation.
    HXL3_eq_elt turns_with = {};
  };
  bool read_bearing(int body, shaft& found) const {
    const HXL3_g_node& g = *body_at(body);
    found.centre = g.centroid();
    const auto motions = HXL3_find_joint(g, found.bearing, found.centre, size_);
    if (!motions) return false;
    found.translations = motions->translations();
    const HXL3_motion_space rotations = motions->orthogonal_to(found.translations);
    // With more than one rotation, a single angle can't describe how the body turns. A body held
    // by angles alone has three and ends up here.
    if (rotations.freedoms() > 1) return false;
    if (!rotations.is_empty()) {
      const HXL3_small_motion& any = rotations.basis().front();
      // Scales the translation along with the rotation, so the axis stays where it is.
      found.rotation = 1.0 / length(any.rotation) * any;
    }
    return true;
  }

  // Finds their motions. False when the block is anything else.
  bool read_parallel_shafts(const block& of) {
    std::map<int, shaft> bodies;
    // Creates an entry for a body even if no bearing constraint turns up for it below.
    for (const int body : of.bodies) bodies[body];
    std::vector<int> angles;
    for (const int i : of.constraints) {
      const std::vector<int>& ends = joined_[i];
      if (ends.size() != 2) return false;
      if (ends[0] == of.cut_body || ends[1] == of.cut_body)
        bodies[ends[ends[0] == of.cut_body]].bearing.push_back(constraint_at(i));
      else if (constraint_at(i)->is_purely_angular())
        angles.push_back(i);
      else
        return false;
    }
    std::optional<HXL3_vec_3d> axis;
    for (auto& [body, each] : bodies) {
      if (!read_bearing(body, each)) return false;
      if (!each.rotation) continue;
      if (!axis) axis = each.rotation->rotation;
      if (length(cross(*axis, each.rotation->rotation)) > HXL3_negligible) return false;
      // A basis vector may point either way. Turned to the same side, one common angle turns
      // joined shafts in the same sense, which keeps the angle between them.
      if (dot(*axis, each.rotation->rotation) < 0.0) each.rotation = -1.0 * *each.rotation;
    }
    const auto is_off_axis = [&axis](const HXL3_g_node* end) {
      return axis && length(cross(*axis, end->geometry->direction())) > HXL3_negligible;
    };
    // An angle with an end along the axis doesn't change when a shaft turns, so it joins nothing.
    // Both ends have to be off the axis.
    for (const int i : angles)
      if (std::ranges::all_of(constraint_at(i)->ends(), is_off_axis))
        HXL3_eq_elt::join(bodies[joined_[i][0]].turns_with, bodies[joined_[i][1]].turns_with);
    std::unordered_map<const HXL3_eq_elt*, double> turns;
    for (auto& [body, each] : bodies) {
      // The first body of a group draws the angle, and later ones get the same entry. One shaft
      // that can't turn sets it to zero for the whole group, and nothing overwrites that: if
      // angles join shafts 1, 2 and 3 and only 2 is stuck, all three rest.
      double& angle = turns.try_emplace(each.turns_with.find(), any_length()).first->second;
      if (!each.rotation) angle = 0.0;
    }
    for (auto& [body, each] : bodies) {
      HXL3_small_motion rotation;
      if (each.rotation) rotation = turns.at(each.turns_with.find()) * *each.rotation;
      // Translations are drawn for each shaft on its own, since angles don't notice them. The
      // motion is stored relative to the cut body, whose own motion may not be known yet. As the
      // tests above are done by now, a block that fails leaves nothing behind.
      shafts_[body] = HXL3_go_along(any_of(each.translations, rotation), each.centre, size_);
    }
    return true;
  }
  void move_shafts(const block& of) {
    const motion top = motions_[of.cut_body];
    for (const int body : of.bodies) {
      // The shaft's own motion is applied first, then that of the cut body.
      const HXL3_transform_3d there = top.all * shafts_.at(body);
      motions_[body] = top.is_free ? carried_by(top) : motion{there, there, top.least};
    }
  }

  // --- Any other block ---

  // Bodies that can't move against each other count as one body. Then most blocks fall apart into smaller
  // ones.
  void move(const block& of) {
    if (of.bodies.size() == 1) return move(of, {of.cut_body}, true);
    // Shafts are stored for whole blocks, so the first body answers for the others.
    if (shafts_.contains(of.bodies.front())) return move_shafts(of);
    std::vector<HXL3_d_node*> constraints;
    for (const int i : of.constraints) constraints.push_back(constraint_at(i));
    const HXL3_same_bodies same(constraints, size_, is_known);
    // Group 0 is that of the cut body. Bodies that can't move against it join this group below,
    // others get new groups as they appear.
    std::unordered_map<const HXL3_g_node*, int> numbers{{same.representative_of(body_at(of.cut_body)), 0}};
    std::vector<std::vector<int>> groups{{of.cut_body}};
    std::unordered_map<int, int> group_of{{of.cut_body, 0}};
    for (const int body : of.bodies) {
      const auto [found, is_new] =
          numbers.try_emplace(same.representative_of(body_at(body)), static_cast<int>(groups.size()));
      if (is_new) groups.emplace_back();
      groups[found->second].push_back(body);
      group_of[body] = found->second;
    }
    // The cut body adds a group of its own, so three bodies make four groups if no two belong
    // together. Then there is nothing to simplify, and the block is handled as it is.
    if (groups.size() > of.bodies.size()) {
      if (!move_closed_loop(of, same)) move(of, {of.cut_body}, false);
      return;
    }
    // These have no freedom against the cut body, so they just follow it.
    for (const int body : groups.front())
      if (body != of.cut_body) motions_[body] = carried_by(motions_[of.cut_body]);
    std::vector<std::vector<int>> joined, within(groups.size());
    for (const int i : of.constraints) {
      std::vector<int>& here = joined.emplace_back();
      for (const int body : joined_[i]) here.push_back(group_of.at(body));
      // No two neighbours differ, so the constraint lies within one group, as with groups {2, 2}.
      // It says nothing about how groups move, but equations will need it.
      if (std::ranges::adjacent_find(here, std::ranges::not_equal_to()) == here.end())
        within[here.front()].push_back(i);
    }
    for (const block& part : HXL3_find_body_blocks(joined, static_cast<int>(groups.size()))) {
      // Translates the block of groups back into bodies. Any body of the cut group could stand for
      // it, since they move alike.
      block whole{groups[part.cut_body].front(), {}, {}};
      std::vector<int> inner;
      // The index counts within joined, which runs parallel to of.constraints and not to
      // linked_.constraints.
      for (const int i : part.constraints) whole.constraints.push_back(of.constraints[i]);
      for (const int each : part.bodies) {
        whole.bodies.insert(whole.bodies.end(), groups[each].begin(), groups[each].end());
        inner.insert(inner.end(), within[each].begin(), within[each].end());
      }
      // A single group hangs on its cut group like one body on another, so a joint can do. Several
      // groups have to form a loop, or equations are solved.
      if (part.bodies.size() == 1 || !move_closed_loop(whole, same))
        move(whole, groups[part.cut_body], part.bodies.size() == 1, inner);
    }
  }

  // --- A closed loop of joints ---

  struct joint {
    // Numbers of the bodies that represent their groups, the smaller one first, so that
    // constraints between 1 and 3 and between 3 and 1 end up in the same joint.
    int first, second;
    std::vector<HXL3_d_node*> constraints;
  };
  std::vector<joint> find_joints(const block& of, auto representative_of) const {
    std::vector<joint> found;
    for (const int i : of.constraints) {
      // An empty list makes move_closed_loop give up, as it finds no joints.
      if (joined_[i].size() != 2) return {};
      const auto [first, second] =
          std::minmax({representative_of(joined_[i][0]), representative_of(joined_[i][1])});
      const auto is_it = [&](const joint& each) { return each.first == first && each.second == second; };
      auto known = std::ranges::find_if(found, is_it);
      if (known == found.end()) known = found.insert(known, {first, second, {}});
      known->constraints.push_back(constraint_at(i));
    }
    return found;
  }

  // False where the block is anything else, or only equations can tell.
  bool move_closed_loop(const block& of, const HXL3_same_bodies& same) {
    const motion top = motions_[of.cut_body];
    if (top.is_free || top.least > HXL3_negligible) return false;
    const auto representative_of = [&](int body) {
      const HXL3_g_node* const found = same.representative_of(body_at(body));
      return found ? found->tag : 0;
    };
    std::vector<joint> open = find_joints(of, representative_of);
    const HXL3_vec_3d centre = body_at(of.bodies.front())->centroid();
    std::vector<HXL3_motion_space> joints;
    bool are_groups = true;
    // The walk starts at the cut body and goes from joint to joint until none is left.
    std::vector<int> reached{representative_of(of.cut_body)};
    while (!open.empty()) {
      const auto is_next = [here = reached.back()](const joint& each) {
        return each.first == here || each.second == here;
      };
      const auto next = std::ranges::find_if(open, is_next);
      // Two open joints meet at the start, the first and the last of the loop. Later the joint
      // just crossed is gone, so exactly one may be left: for a loop 0-1-2-0 the counts are 2, 1,
      // 1. None is a dead end, and more are a branch.
      if (next == open.end() || std::ranges::count_if(open, is_next) > (joints.empty() ? 2 : 1)) return false;
      // The larger number is asked for, because 0 has no body.
      const auto found = HXL3_find_open_motions(*body_at(next->second), next->constraints, centre, size_);
      if (!found || !found->can_go_on) return false;
      are_groups &= found->is_joint();
      joints.push_back(found->now);
      // The sum less the known end leaves the other one: in joint 1-4, seen from 4, it is 1.
      reached.push_back(next->first + next->second - reached.back());
      open.erase(next);
    }
    // Where the motions of a joint change with each step, the loop stays closed only if all joints together
    // have all motions.
    const auto all = are_groups ? std::nullopt : HXL3_add_up_joints(joints);
    if (!are_groups && (!all || all->freedoms() < 6)) return false;
    const auto steps = HXL3_move_closed(joints, random_);
    if (!steps || joints.empty()) return false;
    std::unordered_map<int, HXL3_transform_3d> moved{{reached.front(), top.all}};
    HXL3_small_motion sum;
    std::size_t resting = 0;
    for (std::size_t i = 0; i + 1 < joints.size(); ++i) {
      // A body moves by the sum of the steps in the joints between it and the cut body. The last
      // joint leads back to the cut body, so it is left out of this loop.
      sum = sum + (*steps)[i];
      const HXL3_transform_3d there = HXL3_go_along(HXL3_trial_motion * size_ * sum, centre, size_);
      resting += rests(reached[i + 1], there);
      moved[reached[i + 1]] = top.all * there;
    }
    // A body that rests beside others that move may only be at its dead centre.
    if (resting > 0 && resting + 1 < joints.size()) return false;
    for (const int body : of.bodies) {
      const HXL3_transform_3d& there = moved.at(representative_of(body));
      motions_[body] = {there, there, top.least};
    }
    return true;
  }

  // --- A single body by its joint, and the rest as one or by equations ---

  // Constraints within a body count only where equations have to be solved.
  void move(const block& of, const std::vector<int>& fixed, bool is_one_body,
            const std::vector<int>& inner = {}) {
    const motion top = motions_[of.cut_body];
    // By default the bodies rest relative to the cut body. This is kept if the cut body is free,
    // and for whatever the equations don't find moving.
    for (const int body : of.bodies) motions_[body] = carried_by(top);
    if (top.is_free || (is_one_body && move_by_joint(of))) return;
    HXL3_linked_nodes alone;
    for (const int body : of.bodies) alone.nodes.push_back(linked_.nodes[body - 1]);
    // Equations don't know that the bodies of a group are rigid together, so the constraints
    // inside the groups are added again.
    for (const std::vector<int>* some : {&of.constraints, &inner})
      for (const int i : *some) alone.constraints.push_back(linked_.constraints[i]);
    for (const HXL3_basic_g_node* node : alone.nodes)
      if (const auto asked = radii_.find(node); asked != radii_.end())
        alone.constraints.insert(alone.constraints.end(), asked->second.begin(), asked->second.end());
    const auto is_fixed = [&fixed](const HXL3_g_node& body) {
      return is_known(body) || std::ranges::find(fixed, body.tag) != fixed.end();
    };
    // Blocks list nodes and constraints in an order of their own; by number, it no longer depends
    // on how the block was found.
    std::ranges::sort(alone.nodes, {}, &HXL3_basic_g_node::number);
    std::ranges::sort(alone.constraints, {}, &HXL3_v_node::number);
    auto together = HXL3_find_common_motion(alone, is_fixed);
    if (!together) {
      alone.stay_on_sides();
      together = HXL3_mobility(alone, size_).find_movable();
    }
    for (const HXL3_mobility::movable& each : *together) {
      const HXL3_g_node* body = HXL3_free_body_of(*each.node);
      // The first node reported for a body sets the motion for the bodies that hang on it, and
      // further nodes leave it alone.
      if (are_found_.insert(body).second) {
        motions_[body->tag].all = top.all * each.motion;
        // Blocks further out inherit this threshold, so that errors of the solved motion aren't
        // taken for movement there. An inexact motion needs the coarser one.
        motions_[body->tag].least =
            each.is_motion_exact ? std::max(top.least, HXL3_double_root_error) : HXL3_noticeable;
      }
      are_found_.insert(each.node);
      found_.push_back(each);
    }
  }

  // False where only equations can tell.
  bool move_by_joint(const block& of) {
    const motion top = motions_[of.cut_body];
    const HXL3_g_node& body = *body_at(of.bodies.front());
    const HXL3_vec_3d centre = body.centroid();
    std::vector<HXL3_d_node*> constraints;
    for (const int i : of.constraints) constraints.push_back(constraint_at(i));
    const auto all = HXL3_motion_space::of_free_body();
    // A body held by one constraint that takes a single freedom is treated as a free one: it gets
    // all six motions without a look at which is lost, and so is_free is set below.
    const auto open = constraints.size() == 1 && HXL3_takes_one_freedom(*constraints.front())
                          ? std::optional(HXL3_open_motions{all, all})
                          : HXL3_find_open_motions(body, constraints, centre, size_);
    if (!open || !open->can_go_on) return false;
    const HXL3_transform_3d there = HXL3_go_along(any_of(open->now), centre, size_);
    // Only motions that change with the place can leave geometry at rest for an instant, so real
    // joints skip the test.
    if (!open->now.is_empty() && !open->is_joint() &&
        rests_for_an_instant(of, there, HXL3_go_along(any_of(open->anywhere), centre, size_)))
      return false;
    const HXL3_transform_3d moved = top.all * there;
    for (const int each : of.bodies) motions_[each] = {moved, moved, top.least, open->now.freedoms() == 6};
    return true;
  }

  // As in the centre of a rotation, which is elsewhere with the next step.
  bool rests_for_an_instant(const block& of, const HXL3_transform_3d& there,
                            const HXL3_transform_3d& anywhere) const {
    bool does = false;
    const auto look = [&](const HXL3_g_node& g, int) {
      const auto moves = [&](const HXL3_transform_3d& to) {
        return is_noticeable(place_change_by(g, to), HXL3_negligible);
      };
      // Geometry that rests now but would move with the motions open elsewhere may start to move
      // with the next step, so the joint can't tell.
      does |= !moves(there) && moves(anywhere);
    };
    for (const int body : of.bodies) for_each_geometry_of(body, look);
    return does;
  }

  // --- What a motion moves ---

  bool rests(int body, const HXL3_transform_3d& there) const {
    // Compared before the motion of the cut body is added, so a body carried along by it still
    // counts as resting.
    bool does = true;
    for_each_geometry_of(body, [&](const HXL3_g_node& g, int) {
      does &= !is_noticeable(place_change_by(g, there), HXL3_negligible);
    });
    return does;
  }
  void compare(HXL3_g_node& node, const motion& made) {
    if (are_found_.contains(&node)) return;
    const HXL3_place_change change = place_change_by(node, made.own);
    if (is_noticeable(change, made.least)) found_.push_back({&node, change.turned > HXL3_negligible, {}});
  }
  static HXL3_place_change place_change_by(const HXL3_g_node& node, const HXL3_transform_3d& motion) {
    const HXL3_geometry& g = *node.geometry;
    const HXL3_vec_3d at = g.position();
    const HXL3_dir_3d along = g.direction();
    return HXL3_find_place_change(g, motion.apply_to_point(at) - at, motion.apply_to_vector(along) - along,
                                  HXL3_small_rotation_angles(motion.rotation));
  }
  bool is_noticeable(const HXL3_place_change& change, double least) const {
    // The size turns an angle into a length: at size 100, a turn of 0.001 counts like a shift of
    // 0.1. The bound is a fraction of the trial motion.
    return change.moved + size_ * change.turned > least * HXL3_trial_motion * size_;
  }

  // Between minus and plus the trial length: a draw of 0.25 gives minus half of it.
  double any_length() { return HXL3_trial_motion * size_ * (2.0 * random_.uniform() - 1.0); }
  // With random weights, motions in the basis hardly ever cancel out for some geometry, so one
  // trial can stand for all motions. A given sum is kept and added to.
  HXL3_small_motion any_of(const HXL3_motion_space& motions, HXL3_small_motion sum = {}) {
    for (const HXL3_small_motion& each : motions.basis()) sum = sum + any_length() * each;
    return sum;
  }

  const HXL3_linked_nodes& linked_;
  double size_ = 0.0;
  // Runs parallel to linked_.constraints. Entries of stated radii and implied constraints are
  // empty.
  std::vector<std::vector<int>> joined_;  // the bodies of each constraint
  bool is_any_fixed_ = false;             // or all can move as one
  // Keyed by the geometry whose radius is stated, and used only when equations are solved.
  std::unordered_map<const HXL3_basic_g_node*, std::vector<HXL3_v_node*>> radii_;  // that are stated
  std::unordered_map<int, HXL3_transform_3d> shafts_;                              // as seen from their top
  std::vector<motion> motions_;                                                    // of each body
  std::vector<HXL3_mobility::movable> found_;
  std::unordered_set<const HXL3_basic_g_node*> are_found_;  // by equations, with their bodies
  HXL3_random random_;
};

}  // namespace

// Overwrites the tags of the linked nodes and of bodies that their constraints reach, so callers
// can't keep tags of their own there.
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_implied_motions(
    const HXL3_linked_nodes& linked) {
  const HXL3_timer timer("HXL3_find_implied_motions");
  return implied_motions(linked).find();
}
