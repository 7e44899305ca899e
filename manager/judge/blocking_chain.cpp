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

using tie = HXL3_feature_relation;
using shape = tie::shape;

std::optional<HXL3_dir_3d> HXL3_find_closing_translation(const tie& open) {
  const auto& [first, second] = open.ends;
  const bool look_alike = dot(first.along, second.along) > 0.0;
  if (!open.gap || open.radii[0] || open.radii[1] || (open.sense != 0.0 && look_alike != (open.sense > 0.0)))
    return {};
  const auto lies_right = first.kind == second.kind ? HXL3_are_parallel : HXL3_are_perpendicular;
  if (!open.has(shape::point) && !lies_right(first.along, second.along)) return {};
  if (open.has(shape::plane)) return first.kind == shape::plane ? first.along : second.along;
  HXL3_vec_3d apart = second.origin + second.at - first.origin - first.at;
  for (const tie::end& end : open.ends)
    if (end.kind == shape::line) apart -= dot(apart, end.along) * end.along;
  HXL3_dir_3d way;
  return normalise(apart, way) > HXL3_hardly_any ? std::optional(way) : std::nullopt;
}

namespace {

// What joins two bodies. It is looked at where it could lie as well: only by chance do several axes lie in
// one plane, and then nothing gives way. But what turns about the same axis goes on doing so.
struct joint {
  std::vector<HXL3_d_node*> constraints = {};
  HXL3_vec_3d seen_from = {};
};

std::optional<HXL3_motion_space> find_motions(const joint& there, double size) {
  const HXL3_g_node& body = *HXL3_free_bodies_at(*there.constraints.front()).front();
  return HXL3_find_joint(body, there.constraints, there.seen_from, size);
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

// One after the other on the shortest way round from one end of a tie to the other.
std::vector<joint> find_way_round(const tie& open, const std::vector<tie>& ring) {
  struct step {
    int on;
    std::size_t before;
  };
  std::vector<step> steps{{open.ends[0].body, 0}};
  const auto is_reached = [&steps](int body) { return std::ranges::count(steps, body, &step::on) > 0; };
  for (std::size_t i = 0; i < steps.size() && !is_reached(open.ends[1].body); ++i)
    for (const tie& each : ring) {
      const tie::end* const here = each.by == open.by ? nullptr : each.end_on(steps[i].on);
      if (here && !is_reached(each.other_than(*here).body)) steps.push_back({each.other_than(*here).body, i});
    }
  std::vector<joint> found;
  const auto last = std::ranges::find(steps, open.ends[1].body, &step::on);
  if (last == steps.end()) return found;
  for (step here = *last; here.on != open.ends[0].body; here = steps[here.before]) {
    std::vector<HXL3_d_node*>& own = found.emplace_back().constraints;
    for (const tie& each : ring)
      if (each.by != open.by && each.end_on(here.on) && each.end_on(steps[here.before].on) &&
          std::ranges::find(own, each.by) == own.end())
        own.push_back(each.by);
  }
  return found;
}

// How what doesn't hold pushes its ends until something gives way.
class push {
 public:
  push(const tie& open, double size) : size_(size) {
    const auto all = HXL3_motion_space::of_free_body();
    if (const std::optional<HXL3_dir_3d> shift = HXL3_find_closing_translation(open)) {
      const joint own{{open.by}, open.ends[0].origin + open.ends[0].at};
      if (const auto kept = find_motions(own, size)) left_ = all.at_right_angles_to(*kept);
      along_ = {{}, *shift};
    } else if (open.angle) {
      const HXL3_dir_3d& first = open.ends[0].along;
      HXL3_dir_3d axis;
      if (normalise(cross(first, open.ends[1].along), axis) > HXL3_hardly_any) {
        left_ = HXL3_motion_space(std::array{HXL3_small_motion{axis, {}}});
      } else {  // it may open about any axis that is square to both
        left_ = all.at_right_angles_to(all.translations());
        left_.withstand({first, {}});
      }
    }
    asked_ = left_.freedoms();
  }

  // False when it gives way.
  bool is_withstood_by(const joint& there) {
    if (there.constraints.empty()) return false;
    const auto open = find_motions(there, size_);
    if (!open) return false;
    const HXL3_motion_space rest = left_.at_right_angles_to(*open);
    const bool is_any_left = along_ ? length(rest.part_within(*along_)) > HXL3_slight
                                    : !rest.is_empty() && rest.freedoms() == asked_;
    if (is_any_left) left_ = rest;
    return is_any_left;
  }

 private:
  const double size_;
  HXL3_motion_space left_;                  // to which nothing has given way
  std::optional<HXL3_small_motion> along_;  // where its ends only have to be shifted
  int asked_ = 0;
};

}  // namespace

std::vector<tie> HXL3_find_blocking_chain(const std::vector<tie>& ring) {
  const auto open = std::ranges::find_if_not(ring, &tie::holds);
  const auto is_other = [&open](const tie& each) { return !each.holds && each.by != open->by; };
  if (open == ring.end() || std::any_of(open + 1, ring.end(), is_other)) return {};
  const HXL3_vec_3d centre = open->ends[0].origin + open->ends[0].at;
  double size = HXL3_linear_resolution();
  for (const tie& each : ring)
    for (const tie::end& end : each.ends) size = std::max(size, distance(end.origin + end.at, centre));
  push closing(*open, size);
  std::vector<joint> joints = find_way_round(*open, ring);
  HXL3_random random;
  for (std::size_t i = 0; i < joints.size(); ++i)
    joints[i].seen_from =
        i > 0 && share_axis(joints[i], joints[i - 1])
            ? joints[i - 1].seen_from
            : centre + size * HXL3_vec_3d(random.uniform(), random.uniform(), random.uniform());
  const auto withstands = [&closing](const joint& each) { return closing.is_withstood_by(each); };
  if (joints.empty() || !std::ranges::all_of(joints, withstands)) return {};
  for (joint& each : joints) {  // mostly one of them is enough
    if (each.constraints.size() == 1) continue;
    const auto alone = std::ranges::find_if(each.constraints, [&](HXL3_d_node* d) {
      return closing.is_withstood_by({{d}, each.seen_from});
    });
    if (alone != each.constraints.end()) each.constraints = {*alone};
  }
  std::vector<tie> needed;
  for (const tie& each : ring) {
    bool is_needed = each.by == open->by;
    for (joint& there : joints) {
      const auto own = std::ranges::find(there.constraints, each.by);
      if (own == there.constraints.end()) continue;
      const auto place = there.constraints.erase(own);
      is_needed = !closing.is_withstood_by(there);
      if (is_needed) there.constraints.insert(place, each.by);
    }
    if (is_needed) needed.push_back(each);
  }
  return needed;
}
