/*
 * Judges from relations in the graph whether constraints on one geometry repeat each other. The
 * pairs go through pair_test first, and one failing pair ends it. A list of three or four then
 * gets a test for patterns that no pair shows, where one constraint follows from the others
 * together. These tests sort the constraints by the kind of geometry at their far ends and count
 * whatever doesn't fit their pattern as independent. Positions are measured where geometry is
 * already placed or known; elsewhere constraints have to tell.
 */
#include "graph/resolve/independent_constraints.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "foundation/tolerance.h"
#include "graph/resolve/graph_incidence.h"
#include "graph/resolve/resolving_trees.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/relation_classes.h"
#include "search/edge_collectors.h"

namespace {

using kind = HXL3_g_node_type;

// A constraint, with the geometry that it is to place and the one at its other end.
struct tie {
  // near is taken from the half and not from the node under test, so two ties of one list may
  // differ in it. Several tests compare the near ends by centre for that reason.
  explicit tie(HXL3_h_node& half) : d(half.d_node()), near(*half.owner()), far(*half.partner()->owner()) {}

  bool is_angular() const { return d.constrains_direction(); }
  bool is_touching(kind type) const { return d.is_coincident() && far.type == type; }
  bool is_to_point() const { return far.type == kind::point || far.type == kind::sphere; }
  bool is_to_line() const { return far.type == kind::line || far.type == kind::cylinder; }
  bool is_to_axis() const { return far.geometry->has_axis(); }
  bool is_to_plane() const { return far.type == kind::plane; }
  // To the axis itself, not to a circle around it.
  bool counts_by_axis() const { return is_to_axis() && (far.type != kind::circle || d.can_solve_end(far)); }

  HXL3_d_node& d;
  HXL3_g_node& near;
  HXL3_g_node& far;
};

bool lies_on(const tie& a, const tie& b) { return HXL3_implied_to_lie_on({a.far}, {b.far}); }

// Calls the test for both orders of two constraints.
template <typename Test>
bool either_way(const tie& a, const tie& b, Test test) {
  return test(a, b) || test(b, a);
}

// --- Two constraints ---

// Some geometry is perpendicular to three different directions: they lie in one plane.
bool share_normal(const HXL3_g_node& a, const HXL3_g_node& b, const HXL3_g_node& c) {
  // A perpendicular to a member of a's parallel class is perpendicular to a as well, so the whole
  // class is searched. Directions at 0, 30 and 70 degrees in the xy plane share the normal z. If
  // two of the three are parallel, or a has no class record, the answer is no.
  const HXL3_parallel_class* directions = a.parallel_class_record();
  if (!directions || a.is_parallel(b) || b.is_parallel(c) || c.is_parallel(a)) return false;
  for (const HXL3_parallel_node& member : directions->members)
    for (const HXL3_h_node& half : member.g_node().h_nodes) {
      const HXL3_g_node& normal = *half.partner()->owner();
      if (half.d_node().is_dimension(HXL3_PERPENDICULAR) && normal.is_perpendicular(b) &&
          normal.is_perpendicular(c))
        return true;
    }
  return false;
}

class pair_test {
 public:
  pair_test(HXL3_g_node& node, bool splits_direction) : node_(node), splits_direction_(splits_direction) {}

  bool passes(const tie& a, const tie& b) const {
    // Two constraints on direction fail just when the direction isn't placed apart and their far
    // ends are parallel, for then both set the angle to the same direction. An angular and a
    // positional one always pass.
    if (a.is_angular() || b.is_angular())
      return splits_direction_ || a.is_angular() != b.is_angular() || !a.far.is_parallel(b.far);
    if (HXL3_g_node::same_centre(a.far, b.far)) return say_two_things(a, b);
    if (is_point_like(a.near)) return !either_way(a, b, is_line_on_line_or_plane);
    if (a.near.type == kind::plane)
      return !either_way(a, b, [](const tie& point, const tie& axis) {
        // A plane that keeps a distance from an axis is parallel to it, so 5 from the axis is 5
        // from each of its points.
        return point.is_to_point() && axis.is_to_axis() && lies_on(point, axis);
      });
    return !a.near.geometry->has_axis() || fixes_axis(a, b);
  }

 private:
  static bool is_point_like(const HXL3_g_node& node) {
    return node.type == kind::point || node.type == kind::sphere;
  }

  // Of one centre, a circle and a sphere are held in two ways: by it, and on the boundary.
  static bool say_two_things(const tie& a, const tie& b) {
    const HXL3_g_node& near = a.near;
    const auto touches_and_shares = [&](kind type) {
      return either_way(a, b, [type](const tie& touching, const tie& centred) {
        return touching.is_touching(type) && centred.d.is_dimension(HXL3_CONCENTRIC);
      });
    };
    if (near.type == kind::circle && touches_and_shares(kind::sphere)) return true;
    if (near.type == kind::sphere && touches_and_shares(kind::circle)) return true;
    if (HXL3_g_node::same_centre(near, b.near) && (near.type != kind::circle || b.d.can_solve_end(near)))
      return false;
    if (is_point_like(near)) return !a.is_to_plane();
    return near.geometry->has_axis() && !a.is_to_plane() && !a.counts_by_axis();
  }

  // A point that is on a line by identity can't be on another that is parallel, nor on a plane across it.
  static bool is_line_on_line_or_plane(const tie& identity, const tie& other) {
    if (!identity.is_to_axis() || !identity.d.is_identity_102()) return false;
    // Perpendicular to a plane means perpendicular to its normal: the line runs along the plane.
    // With a line along x and the plane z = 0, sliding on the line never changes the height, so
    // the second constraint can't place the point.
    return other.is_to_plane() ? identity.far.is_perpendicular(other.far)
                               : other.is_to_axis() && identity.far.is_parallel(other.far);
  }

  bool fixes_axis(const tie& a, const tie& b) const {
    const HXL3_g_node& near = a.near;
    if (splits_direction_) {
      if (a.is_to_axis() && b.is_to_axis()) return distinguishes_axes(a, b);
      const tie* axis = a.counts_by_axis() ? &a : b.counts_by_axis() ? &b : nullptr;
      const tie& plane = axis == &a ? b : a;
      if (axis && plane.is_to_plane()) {
        // Take an axis along x, a plane with normal z, and near along y. The distance from the
        // axis is measured along z, and so is that from the plane: both set the height and nothing
        // else.
        const bool runs_along = axis->far.is_perpendicular(plane.far) && !axis->far.is_parallel(near);
        return !runs_along || (near.type == kind::circle && !near.is_perpendicular(plane.far));
      }
    }
    // A line parallel to an axis is as far from it as from each point on it, so a point there adds
    // nothing. And a line through a point of the axis already has distance 0 from the axis.
    return !either_way(a, b, [&](const tie& point, const tie& axis) {
      if (!point.is_to_point()) return false;
      if (axis.is_to_axis() && near.is_parallel(axis.far) && lies_on(point, axis)) return true;
      return point.d.is_concentric() && axis.is_to_line() && axis.d.is_dimension(HXL3_DISTANCE) &&
             lies_on(point, axis);
    });
  }

  bool distinguishes_axes(const tie& a, const tie& b) const {
    HXL3_g_node& near = a.near;
    if (near.type == kind::circle && near.radius_free() &&
        (!a.d.can_solve_end(near) || !b.d.can_solve_end(near)))
      return true;
    // With both far axes along x and near along y, either distance is measured along z, so both
    // set the same height.
    if (a.far.is_parallel(b.far) && !a.far.is_parallel(near)) return false;
    const bool are_distances = a.d.is_dimension(HXL3_DISTANCE) && b.d.is_dimension(HXL3_DISTANCE);
    // The same happens with far axes that aren't parallel if one normal serves all three: with
    // near along y and the others along x and at 45 degrees in the xy plane, both distances still
    // run along z.
    return !are_distances || !share_normal(node_, a.far, b.far);
  }

  HXL3_g_node& node_;
  const bool splits_direction_;
};

// --- Three constraints ---

// A plane across an axis, and a point on the axis: a point at given distances from all three goes round the
// axis, if they agree.
struct coaxial_distances {
  const tie &axis, &plane, &point;

  // The distances from plane and axis are the legs of a right triangle: 3 and 4 give 5 from the
  // point if that lies in the plane. If the point is off the plane by 2, its side isn't known, so
  // 3 + 2 and 3 - 2 are both tried. A value that can't be had makes the answer no.
  bool agree() const {
    double along, from_axis, from_point, offset = 0.0;
    if (!value_of(plane.d, along) || !value_of(axis.d, from_axis) || !value_of(point.d, from_point))
      return false;
    if (!plane.far.find_dimension_to(HXL3_COINCIDENT, point.far)) {
      const HXL3_d_node* between = plane.far.find_dimension_to(HXL3_DISTANCE, point.far);
      if (!between || !value_of(*between, offset)) return false;
    }
    return HXL3_equal_lengths(std::hypot(along + offset, from_axis), from_point) ||
           HXL3_equal_lengths(std::hypot(along - offset, from_axis), from_point);
  }

 private:
  static bool value_of(const HXL3_d_node& d, double& value) {
    return (d.is_dimension(HXL3_DISTANCE) || d.is_between_fixed_or_set()) && d.required_value(value, false);
  }
};

struct three_ties {
  explicit three_ties(const HXL3_ptr_array<HXL3_h_node>& constraints)
      : ties{tie(*constraints.get_from_end(0)), tie(*constraints.get_from_end(1)),
             tie(*constraints.get_from_end(2))} {}

  // The first one to an axis, then the others.
  std::optional<std::array<const tie*, 3>> sort_by_axis() const {
    constexpr int others[][2] = {{1, 2}, {0, 2}, {1, 0}};
    for (int i = 0; i < 3; ++i)
      if (ties[i].is_to_axis()) return {{&ties[i], &ties[others[i][0]], &ties[others[i][1]]}};
    return {};
  }
  // The result refers to the ties of this object and must not outlive it. Just the first axis in
  // the list is tried.
  std::optional<coaxial_distances> find_coaxial() const {
    const auto sorted = sort_by_axis();
    if (!sorted) return {};
    const auto& [axis, p, q] = *sorted;
    for (const auto& [plane, point] : {std::pair(p, q), std::pair(q, p)})
      if (plane->is_to_plane() && point->is_to_point() && plane->far.is_parallel(axis->far) &&
          lies_on(*point, *axis))
        return coaxial_distances{*axis, *plane, *point};
    return {};
  }

  const std::array<tie, 3> ties;
};

// Of three points: where they are, or constraints, put them onto one axis.
bool centres_on_common_axis(const three_ties& to) {
  std::array<HXL3_g_node*, 3> points;
  std::ranges::transform(to.ties, points.begin(), [](const tie& each) { return &each.far; });
  // Free geometry is asked, and that with the fewest constraints.
  std::ranges::sort(points, {}, [](const HXL3_g_node* point) {
    return point->level_not_0() ? std::numeric_limits<int>::max() : point->h_count;
  });
  const auto& [a, b, c] = points;
  // Placed points sort last, so if the first is placed all are, and their positions decide.
  if (a->level_not_0()) return HXL3_positions_collinear(*a->geometry, *b->geometry, *c->geometry);
  const HXL3_kinds_seen& seen = HXL3_current_graph().seen;
  if (!seen.has_geometry(HXL3_kinds_seen::directed)) return false;

  HXL3_resolving_sctree group(*a);
  group.take_group(std::numeric_limits<int>::max());
  for (const HXL3_ptr_array<HXL3_h_node>* halves : {&group.open_list, &group.pending_list})
    for (const HXL3_h_node* half : *halves) {
      HXL3_g_node& axis = *half->partner()->owner();
      if (axis.geometry->has_axis() && HXL3_constraint_joins(*half, true, true) &&
          !HXL3_g_node::same_centre(axis, *b) && !HXL3_g_node::same_centre(axis, *c) &&
          HXL3_implied_to_lie_on({*b}, {axis}) && HXL3_implied_to_lie_on({*c}, {axis}))
        return true;
    }
  return false;
}

bool is_point_determined(const three_ties& to) {
  const auto& [a, b, c] = to.ties;
  if (a.is_to_point() && b.is_to_point() && c.is_to_point()) return !centres_on_common_axis(to);
  const auto sorted = to.sort_by_axis();
  if (!sorted) return true;
  const auto& [axis, p, q] = *sorted;
  if (p->is_to_point() && q->is_to_point()) return !lies_on(*p, *axis) || !lies_on(*q, *axis);
  const std::optional<coaxial_distances> coaxial = to.find_coaxial();
  return !coaxial || coaxial->agree();
}

// The line through two points runs along the third geometry, as constraints or known geometry tell.
bool runs_along(HXL3_g_node& a, HXL3_g_node& b, HXL3_g_node& direction) {
  const HXL3_g_node* known_a = HXL3_find_identity_representative(a);
  const HXL3_g_node* known_b = HXL3_find_identity_representative(b);
  if (known_a && known_b) {
    const HXL3_g_node* known = HXL3_find_class_representative(direction);
    return known && HXL3_lies_on_projection(*known->geometry, *known_a->geometry, *known_b->geometry) !=
                        HXL3_order_along::none;
  }
  // The search starts from an end without known geometry. The first line found through both points
  // decides either way, as two points have one line through them.
  HXL3_g_node &from = known_a ? b : a, &to = known_a ? a : b;
  HXL3_resolving_sctree group(from);
  group.take_group(std::numeric_limits<int>::max());
  for (const HXL3_ptr_array<HXL3_h_node>* halves : {&group.open_list, &group.pending_list})
    for (const HXL3_h_node* half : *halves) {
      HXL3_g_node& line = *half->partner()->owner();
      if ((line.type == kind::line || line.type == kind::cylinder) &&
          HXL3_constraint_joins(*half, true, true) && HXL3_implied_to_lie_on({to}, {line}))
        return direction.is_parallel(line);
    }
  return false;
}

// A line at an angle, through a point and at a distance from another.
bool is_line_determined(const three_ties& to) {
  const tie *angle = nullptr, *through = nullptr, *point = nullptr;
  for (const tie& each : to.ties) {
    const tie** slot = each.d.is_purely_angular()                  ? &angle
                       : !each.is_to_point()                       ? nullptr
                       : each.d.is_concentric() && !through        ? &through
                       : each.d.type_class() == HXL3_DISTANCE_LIKE ? &point
                                                                   : nullptr;
    // No slot is filled twice, so after three constraints without a return all three pointers are
    // set and may be followed below.
    if (!slot || *slot) return true;
    *slot = &each;
  }
  // If the points lie 10 apart along the direction, a line through one at 30 degrees to it passes
  // the other at 10 sin 30 = 5. The angle thus sets the distance, and the third constraint adds
  // nothing.
  return !HXL3_g_node::same_centre(through->near, point->near) ||
         !runs_along(through->far, point->far, angle->far);
}

bool three_independent(const three_ties& to) {
  const auto& [a, b, c] = to.ties;
  const HXL3_g_node& near = a.near;
  if (near.type == kind::line || near.type == kind::cylinder) return is_line_determined(to);
  if (a.d.is_purely_angular() || b.d.is_purely_angular() || c.d.is_purely_angular()) return true;
  if (!HXL3_g_node::same_centre(near, b.near) || !HXL3_g_node::same_centre(near, c.near)) return true;
  // Signed distances from points on one axis change evenly along it: 1 at 0 and 2 at 10 make 3 at
  // 20. The third follows from the other two.
  if (near.type == kind::plane)
    return !a.is_to_point() || !b.is_to_point() || !c.is_to_point() || !centres_on_common_axis(to);
  return (near.type != kind::point && near.type != kind::sphere) || is_point_determined(to);
}

// --- Four constraints ---

// An axis perpendicular to a line, which also runs across a plane, at distances from both and from a point of
// the line.
bool four_independent(const HXL3_ptr_array<HXL3_h_node>& constraints) {
  if (!constraints[0]->owner()->geometry->has_axis()) return true;
  std::optional<tie> across, plane, line, point;
  for (HXL3_h_node* half : constraints) {
    const tie each(*half);
    std::optional<tie>* slot = each.d.is_dimension(HXL3_PERPENDICULAR) ? &across
                               : !each.d.is_purely_positional()        ? nullptr
                               : each.is_to_plane()                    ? &plane
                               : each.is_to_axis()                     ? &line
                               : each.is_to_point()                    ? &point
                                                                       : nullptr;
    if (!slot || *slot) return true;
    // A tie holds references and so can't be assigned; it is built in place. Four constraints
    // without a return fill all four slots, which the lines below depend on.
    slot->emplace(*half);
  }
  // Let all three directions be z, with near perpendicular to z, 4 from the line, and by its
  // distance from the plane 3 higher than the point. Its distance from the point is then 5
  // already.
  const bool is_one_direction = across->far.is_parallel(line->far) && across->far.is_parallel(plane->far);
  return !is_one_direction || !HXL3_g_node::same_centre(line->near, point->near) || !lies_on(*point, *line);
}

}  // namespace

bool HXL3_constraints_independent(HXL3_g_node& node, const HXL3_ptr_array<HXL3_h_node>& constraints,
                                  bool splits_direction) {
  const pair_test test(node, splits_direction);
  for (int i = 0; i < constraints.count(); ++i)
    for (int j = i + 1; j < constraints.count(); ++j)
      if (!test.passes(tie(*constraints.get_from_end(i)), tie(*constraints.get_from_end(j)))) return false;
  // Five or more constraints, like two, are judged by their pairs alone; an empty list or a single
  // constraint counts as independent.
  if (constraints.count() == 3) return three_independent(three_ties(constraints));
  return constraints.count() != 4 || four_independent(constraints);
}
