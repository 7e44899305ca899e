/*
 * Explains why one constraint of a block can't be satisfied, by finding the relations that hold
 * its two bodies in place. It searches the shortest chain of joints between the bodies, works out
 * which small motions would close the unsatisfied relation, and lets each joint of the chain take
 * away the motions it allows. If enough of those motions is left, the chain blocks them, and it is
 * then thinned out. An empty result means that no such chain was found, or that the block has no
 * unsatisfied constraint or more than one.
 */
#include "judge/blocking_chain.h"

#include <algorithm>
#include <array>
#include <cstddef>

#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/joint.h"

using relation = HXL3_feature_relation;
using relations = std::vector<relation>;
using shape = relation::shape;

// Gives the direction in which one body could move to close the gap, or nothing if a translation
// alone isn't known to do it. The local sense is 1 or -1, never 0; perpendicular directions count
// as -1.
std::optional<HXL3_dir_3d> HXL3_find_closing_translation(const relation& unsatisfied) {
  const auto& [first, second] = unsatisfied.ends;
  const double sense = dot(first.along, second.along) > 0.0 ? 1.0 : -1.0;
  if (!unsatisfied.gap || unsatisfied.radii[0] || unsatisfied.radii[1] || unsatisfied.sense == -sense)
    return {};
  // Two lines or two planes must be parallel, but a line and a plane must be perpendicular, since
  // along is the normal of a plane.
  const auto are_aligned = first.kind == second.kind ? HXL3_are_parallel : HXL3_are_perpendicular;
  if (!unsatisfied.has(shape::point) && !are_aligned(first.along, second.along)) return {};
  if (unsatisfied.has(shape::plane)) return first.kind == shape::plane ? first.along : second.along;
  HXL3_vec_3d offset = second.origin + second.at - first.origin - first.at;
  // Sliding along a line doesn't change the distance from it, so that part is removed. With a line
  // along z, an offset of (3, 4, 5) becomes (3, 4, 0) and the direction (0.6, 0.8, 0).
  for (const HXL3_feature& end : unsatisfied.ends)
    if (end.kind == shape::line) offset -= dot(offset, end.along) * end.along;
  HXL3_dir_3d direction;
  return normalise(offset, direction) > HXL3_negligible ? std::optional(direction) : std::nullopt;
}

namespace {

// The constraints between two bodies. Each joint gets a random centre, about which its motions are expressed.
// As drawn, several axes may lie in one plane by chance, and block motions that they allow elsewhere. Joints
// that share an axis share the centre.
struct joint {
  std::vector<HXL3_d_node*> constraints = {};
  HXL3_vec_3d centre = {};
};

// Reads the first constraint, so there must be one.
std::optional<HXL3_motion_space> find_motions(const joint& of, double size) {
  const HXL3_g_node& body = *HXL3_free_bodies_at(*of.constraints.front()).front();
  return HXL3_find_joint(body, of.constraints, of.centre, size);
}

bool share_axis(const joint& a, const joint& b) {
  return std::ranges::any_of(a.constraints, [&b](const HXL3_d_node* d) {
    return std::ranges::any_of(d->ends(), [&b](const HXL3_g_node* end) {
      return !end->geometry->is_plane() &&
             std::ranges::any_of(b.constraints, [end](const HXL3_d_node* other) {
               return other->g_node_1() == end || other->g_node_2() == end;
             });
    });
  });
}

// The joints on the shortest path between the ends of the unsatisfied relation.
std::vector<joint> find_chain(const relation& unsatisfied, const relations& block) {
  struct step {
    int body;
    std::size_t before;
  };
  // Serves as both the queue and the record of visited bodies. With relations 0-1 and 1-2 and the
  // ends 0 and 2, it grows to {0, 0}, {1, 0}, {2, 1}; going back from 2 gives the joint 2-1, then
  // 1-0.
  std::vector<step> steps{{unsatisfied.ends[0].body, 0}};
  const auto is_reached = [&steps](int body) { return std::ranges::count(steps, body, &step::body) > 0; };
  for (std::size_t i = 0; i < steps.size() && !is_reached(unsatisfied.ends[1].body); ++i)
    for (const relation& each : block) {
      const HXL3_feature* const here = each.by == unsatisfied.by ? nullptr : each.end_on(steps[i].body);
      if (here && !is_reached(each.other_than(*here).body)) steps.push_back({each.other_than(*here).body, i});
    }
  std::vector<joint> chain;
  const auto last = std::ranges::find(steps, unsatisfied.ends[1].body, &step::body);
  if (last == steps.end()) return chain;
  for (step here = *last; here.body != unsatisfied.ends[0].body; here = steps[here.before]) {
    // One constraint can have several relations between the same bodies, but is listed once.
    std::vector<HXL3_d_node*>& own = chain.emplace_back().constraints;
    for (const relation& each : block)
      if (each.by != unsatisfied.by && each.end_on(here.body) && each.end_on(steps[here.before].body) &&
          std::ranges::find(own, each.by) == own.end())
        own.push_back(each.by);
  }
  return chain;
}

// The motions that would satisfy the unsatisfied relation. Each joint of the chain removes the motions that
// it allows.
class closing_motions {
 public:
  closing_motions(const relation& unsatisfied, double size) : size_(size) {
    const auto all = HXL3_motion_space::of_free_body();
    if (const std::optional<HXL3_dir_3d> direction = HXL3_find_closing_translation(unsatisfied)) {
      const joint own{{unsatisfied.by}, unsatisfied.ends[0].origin + unsatisfied.ends[0].at};
      // The motions that the constraint allows don't close it, so the others are kept.
      if (const auto kept = find_motions(own, size)) blocked_ = all.orthogonal_to(*kept);
      translation_ = {{}, *direction};
    } else if (unsatisfied.angle) {
      const HXL3_dir_3d& first = unsatisfied.ends[0].along;
      HXL3_dir_3d axis;
      if (normalise(cross(first, unsatisfied.ends[1].along), axis) > HXL3_negligible) {
        blocked_ = HXL3_motion_space(std::array{HXL3_small_motion{axis, {}}});
      } else {  // parallel directions may open about any axis that is perpendicular to them
        // A free body's motions without the translations are the three rotations; without the one
        // about the directions themselves, two remain.
        blocked_ = all.orthogonal_to(all.translations());
        blocked_.remove_direction({first, {}});
      }
    }
    freedoms_ = blocked_.freedoms();
  }

  // Narrows blocked_ if the answer is true and leaves it as it was otherwise, so successful calls
  // add up and a failed trial changes nothing. A translation needs just a part of its direction to
  // remain, while a rotation needs all its freedoms: if there were two and one remains, the answer
  // is false.
  bool are_blocked_by(const joint& next) {
    if (next.constraints.empty()) return false;
    const auto open = find_motions(next, size_);
    if (!open) return false;
    const HXL3_motion_space rest = blocked_.orthogonal_to(*open);
    const bool are_blocked = translation_ ? length(rest.project(*translation_)) > HXL3_small_fraction
                                          : !rest.is_empty() && rest.freedoms() == freedoms_;
    if (are_blocked) blocked_ = rest;
    return are_blocked;
  }

 private:
  const double size_;
  HXL3_motion_space blocked_;
  std::optional<HXL3_small_motion> translation_;  // if that is enough to satisfy it
  int freedoms_ = 0;
};

}  // namespace

relations HXL3_find_blocking_chain(const relations& block) {
  const auto unsatisfied = std::ranges::find_if_not(block, &relation::holds);
  const auto is_other = [&unsatisfied](const relation& each) {
    return !each.holds && each.by != unsatisfied->by;
  };
  if (unsatisfied == block.end() || std::any_of(unsatisfied + 1, block.end(), is_other)) return {};
  const HXL3_vec_3d centre = unsatisfied->ends[0].origin + unsatisfied->ends[0].at;
  double size = HXL3_linear_resolution();
  for (const relation& each : block)
    for (const HXL3_feature& end : each.ends) size = std::max(size, distance(end.origin + end.at, centre));
  closing_motions closing(*unsatisfied, size);
  std::vector<joint> chain = find_chain(*unsatisfied, block);
  HXL3_random random;
  for (std::size_t i = 0; i < chain.size(); ++i)
    chain[i].centre = i > 0 && share_axis(chain[i], chain[i - 1])
                          ? chain[i - 1].centre
                          : centre + size * HXL3_vec_3d(random.uniform(), random.uniform(), random.uniform());
  // The same narrowed motions pass from joint to joint, so the chain blocks only if enough is left
  // after the last one.
  const auto blocks = [&closing](const joint& each) { return closing.are_blocked_by(each); };
  if (chain.empty() || !std::ranges::all_of(chain, blocks)) return {};
  for (joint& each : chain) {  // mostly one constraint of a joint is enough
    if (each.constraints.size() == 1) continue;
    const auto alone = std::ranges::find_if(each.constraints, [&](HXL3_d_node* d) {
      return closing.are_blocked_by({{d}, each.centre});
    });
    if (alone != each.constraints.end()) each.constraints = {*alone};
  }
  relations needed;  // a constraint is dropped if the rest of its joint still blocks the motion
  for (const relation& each : block) {
    bool is_needed = each.by == unsatisfied->by;
    for (joint& own : chain) {
      const auto found = std::ranges::find(own.constraints, each.by);
      if (found == own.constraints.end()) continue;
      // Taking out the only remaining constraint leaves an empty joint, which blocks nothing, so
      // that constraint is put back in its old place.
      const auto place = own.constraints.erase(found);
      is_needed = !closing.are_blocked_by(own);
      if (is_needed) own.constraints.insert(place, each.by);
    }
    if (is_needed) needed.push_back(each);
  }
  return needed;
}
