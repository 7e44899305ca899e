#include "preproc/plane_stacks.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "foundation/tolerance.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

namespace {

// As the constraint asks, where that is known.
std::optional<double> gap_of(const HXL3_d_node& d) {
  double size = 0.0;
  if (d.variable_link) return {};
  if (d.is_coincident() || d.is_concentric()) return 0.0;
  return d.is_dimension(HXL3_DISTANCE) && d.stated_value(size) ? std::optional(std::abs(size)) : std::nullopt;
}
double drawn_height(const HXL3_g_node& node, const HXL3_g_node& plane) {
  return dot(node.geometry->position() - plane.geometry->position(), plane.geometry->direction());
}

}  // namespace

const HXL3_plane_stacks::level& HXL3_plane_stacks::level_of(const HXL3_g_node& plane) {
  const int stack = static_cast<int>(fixed_.size());
  if (const auto [known, is_new] = levels_.try_emplace(&plane, level{stack, 0.0, 1.0}); !is_new)
    return known->second;
  const HXL3_g_node* fixed = nullptr;
  std::vector<const HXL3_g_node*> found{&plane};
  for (std::size_t i = 0; i < found.size(); ++i) {
    const HXL3_g_node& here = *found[i];
    const level at = levels_.at(&here);
    if (here.is_fixed()) fixed = &here;
    const auto add = [&](const HXL3_g_node& next, double height) {
      const double way = HXL3_direction_cosine(*here.geometry, *next.geometry) < 0.0 ? -1.0 : 1.0;
      if (levels_.try_emplace(&next, level{stack, at.at + at.way * height, at.way * way}).second)
        found.push_back(&next);
    };
    for (const HXL3_h_node& half : here.h_nodes) {
      const HXL3_g_node& next = *half.partner()->owner();
      if (!next.geometry->is_plane()) continue;
      if (const std::optional<double> gap = gap_of(half.d_node()))
        add(next, std::copysign(*gap, drawn_height(next, here)));
    }
    if (const HXL3_set_g_node* set = here.rigid_set())
      for (const HXL3_g_node* next : set->own_members())
        if (next->geometry->is_plane() && HXL3_directions_parallel(*here.geometry, *next->geometry))
          add(*next, drawn_height(*next, here));
  }
  fixed_.push_back(fixed);
  if (fixed) join_fixed(*fixed, found);
  return levels_.at(&plane);
}

// All that is fixed is one body: of its parallel planes there is one stack.
void HXL3_plane_stacks::join_fixed(const HXL3_g_node& fixed, const std::vector<const HXL3_g_node*>& stack) {
  const auto same = std::ranges::find_if(fixed_, [&fixed](const HXL3_g_node* other) {
    return other && other != &fixed && HXL3_directions_parallel(*other->geometry, *fixed.geometry);
  });
  if (same == fixed_.end()) return;
  const level to = levels_.at(*same), from = levels_.at(&fixed);
  const double way =
      to.way * from.way * (HXL3_direction_cosine(*(*same)->geometry, *fixed.geometry) < 0.0 ? -1.0 : 1.0);
  const double at = to.at + to.way * drawn_height(fixed, **same);
  for (const HXL3_g_node* plane : stack) {
    level& each = levels_.at(plane);
    each = {to.stack, at + way * (each.at - from.at), way * each.way};
  }
  fixed_.back() = nullptr;
}

std::vector<HXL3_plane_stacks::level> HXL3_plane_stacks::heights_of(const HXL3_g_node& axis) {
  std::vector<level> found;
  const auto add = [&](const HXL3_g_node& plane, double height) {
    const level over = level_of(plane);
    found.push_back({over.stack, over.at + over.way * height, 0.0});
  };
  for (const HXL3_h_node& half : axis.h_nodes) {
    const HXL3_g_node& plane = *half.partner()->owner();
    if (!plane.geometry->is_plane() || !half.d_node().can_solve_end(axis)) continue;
    if (const std::optional<double> size = gap_of(half.d_node()))
      add(plane, std::copysign(*size, drawn_height(axis, plane)));
  }
  if (const HXL3_set_g_node* set = axis.rigid_set())
    for (const HXL3_g_node* plane : set->own_members())
      if (plane->geometry->is_plane() && HXL3_directions_perpendicular(*axis.geometry, *plane->geometry))
        add(*plane, drawn_height(axis, *plane));
  return found;
}

std::optional<double> HXL3_plane_stacks::height_in(int stack, const HXL3_g_node& axis,
                                                   const std::vector<level>& heights) const {
  const auto found = std::ranges::find(heights, stack, &level::stack);
  if (found != heights.end()) return found->at;
  const HXL3_g_node* fixed = fixed_[stack];
  if (!fixed || !axis.is_fixed() || !HXL3_directions_perpendicular(*axis.geometry, *fixed->geometry))
    return {};
  const level& over = levels_.at(fixed);
  return over.at + over.way * drawn_height(axis, *fixed);
}

bool HXL3_plane_stacks::lay_side_by_side(const HXL3_d_node& distance) {
  const HXL3_g_node &end1 = *distance.g_node_1(), &end2 = *distance.g_node_2();
  double apart = 0.0;
  if (!distance.is_dimension(HXL3_DISTANCE) || !end1.has_type(HXL3_axial_kinds) ||
      !end2.has_type(HXL3_axial_kinds) || distance.variable_link || !distance.can_solve_end(end1) ||
      !distance.can_solve_end(end2) || !distance.stated_value(apart))
    return false;
  const std::vector<level> heights1 = heights_of(end1), heights2 = heights_of(end2);
  const auto tells = [&](const level& each) {
    const std::optional<double> a = height_in(each.stack, end1, heights1),
                                b = height_in(each.stack, end2, heights2);
    return a && b && !HXL3_equal_lengths(std::abs(apart), std::abs(*a - *b));
  };
  return std::ranges::any_of(heights1, tells) || std::ranges::any_of(heights2, tells);
}
