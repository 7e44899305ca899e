/*
 * Makes directions parallel across two bodies that have two axis lines in common. Bodies and lines
 * are the two sorts of corner in a graph, so a ring of four is a pair of bodies with a pair of
 * lines. For each ring, constraints first tell whether the axes on one line look the same way.
 * Then each body gets a frame from its own two axes, and directions across the axes that read the
 * same or opposite in both frames are joined.
 */
#include <cmath>
#include <optional>

#include "foundation/mark.h"
#include "foundation/timer.h"
#include "model/relations.h"
#include "nodes/each_node.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"
#include "preproc/classes/join_geometry.h"
#include "preproc/rings/ring_graph.h"
#include "preproc/rings/strip.h"

// Two bodies that share two parallel axes, as a lid that is held by two pins, can't turn against each other.
// What is parallel in them by its place to the axes is so for good.

namespace {

using graph = HXL3_ring_graph<HXL3_g_node*>;

graph axes_of_bodies(const HXL3_g_node_list& nodes) {
  graph found;
  for (const HXL3_set_g_node& set : HXL3_sets_of(nodes))
    for (const HXL3_parallel_class& parallels : set.local_relations.parallel.classes)
      for (const HXL3_parallel_node& member : parallels.members) {
        HXL3_g_node& axis = member.g_node();
        const int centre = axis.geometry->relations().same_centre_class;
        if (axis.geometry->centre_kind() == HXL3_g_node_type::line && axis.type != HXL3_g_node_type::circle &&
            centre != 0)
          found.connect({0, set.number}, {1, centre}, &axis);
      }
  return found;
}

// Whether constraints with a sense lead from one axis to the other, and then if these look the same way.
std::optional<bool> are_aligned(HXL3_g_node& from, const HXL3_g_node& to) {
  struct step {
    HXL3_g_node* node;
    bool is_aligned;
  };
  const HXL3_mark mark;
  std::vector<step> reached{{&from, true}};
  std::optional<bool> answer;
  from.set_mark(mark);
  for (std::size_t i = 0; i < reached.size() && !answer; ++i) {
    // A copy, since push_back below may move the elements.
    const step here = reached[i];
    if (here.node == &to) answer = here.is_aligned;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(*here.node)) {
      const HXL3_d_node& d = half.d_node();
      HXL3_g_node& next = *half.partner()->owner();
      if (next.is_marked(mark) || !(d.makes_identical() || d.is_dimension(HXL3_PARALLEL))) continue;
      const HXL3_alignment sense = d.symmetry_sign();
      if (!sense) continue;
      next.set_mark(mark);
      // Two opposite steps cancel out: false == false gives true.
      reached.push_back({&next, here.is_aligned == (sense == HXL3_ALIGNMENT_ALIGN)});
    }
  }
  for (const step& each : reached) each.node->clear_mark(mark);
  return answer;
}

// A body with two axes: how its directions lie to the plane of these.
class axis_frame {
 public:
  axis_frame(const HXL3_g_node& first, const HXL3_g_node& second, bool is_reversed)
      : along_(first.geometry->direction() * (is_reversed ? -1.0 : 1.0)) {
    // The positions may lie anywhere along their axes, so that part is taken out. With an axis
    // along z and positions (0,0,0) and (3,0,5), (3,0,0) remains, at distance 3.
    const HXL3_vec_3d between = second.geometry->position() - first.geometry->position();
    across_ = between - along_ * dot(between, along_);
    distance_ = length(across_);
    if (has_plane()) across_ = across_ / distance_;
  }
  bool has_plane() const { return !HXL3_is_zero_length(distance_); }
  HXL3_vec_3d seen_from_here(const HXL3_g_node& node) const {
    const HXL3_vec_3d direction = node.geometry->direction();
    return {dot(direction, across_), dot(direction, cross(along_, across_)), 0.0};
  }

 private:
  HXL3_vec_3d along_, across_;
  double distance_;
};

bool is_nearly_zero(const HXL3_vec_3d& difference) { return length(difference) < HXL3_angular_resolution(); }

void join_directions(HXL3_g_node& a, const axis_frame& frame_a, HXL3_g_node& b, const axis_frame& frame_b) {
  if (a.is_parallel(b)) return;
  // Both frames have the same two lines, so equal coordinates mean equal directions in space.
  // (0.6, 0.8) against (-0.6, -0.8) has a sum of zero and is joined as opposite.
  const HXL3_vec_3d seen_a = frame_a.seen_from_here(a), seen_b = frame_b.seen_from_here(b);
  if (is_nearly_zero(seen_a - seen_b))
    HXL3_make_parallel(a, b, false, HXL3_ALIGNMENT_ALIGN);
  else if (is_nearly_zero(seen_a + seen_b))
    HXL3_make_parallel(a, b, false, HXL3_ALIGNMENT_ANTI_ALIGN);
}

void join_bodies(HXL3_g_node& axis1, HXL3_g_node& axis2, HXL3_g_node& other1, HXL3_g_node& other2) {
  if (!axis1.is_parallel(axis2)) return;
  const std::optional<bool> sense = are_aligned(axis1, other1);
  if (!sense) return;
  // The other frame is reversed if its axis looks the opposite way. Otherwise the second
  // coordinate, which comes from a cross product with the axis, would have the wrong sign.
  const axis_frame frame(axis1, axis2, false), other_frame(other1, other2, !*sense);
  if (!frame.has_plane() || !other_frame.has_plane()) return;
  const HXL3_parallel_class &along = *axis1.local_parallel_class(),
                            &other_along = *other1.local_parallel_class();
  for (const HXL3_perp_relation* across : along.perpendiculars)
    for (const HXL3_perp_relation* other_across : other_along.perpendiculars)
      join_directions(*across->other(along).representative(), frame,
                      *other_across->other(other_along).representative(), other_frame);
}

}  // namespace

void HXL3_strip::strip_parallel_diamonds() {
  const HXL3_timer timer("HXL3_strip::strip_parallel_diamonds");
  for (const auto& [corners, axes] : axes_of_bodies(lists.unknown_g_nodes).find_rings()) {
    // The ring starts with a body or with an axis.
    const bool starts_with_body = corners[0].first == 0;
    if (starts_with_body)
      join_bodies(*axes[0], *axes[3], *axes[1], *axes[2]);
    else
      join_bodies(*axes[0], *axes[1], *axes[3], *axes[2]);
  }
}
