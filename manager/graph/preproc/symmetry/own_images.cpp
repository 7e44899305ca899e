/*
 * Replaces symmetries, or parts of them, by plainer constraints where the elements must be one or
 * their directions can lie in one way only. A symmetry that still has its arms goes through
 * mirrored_pair, which first uses what is known to be held apart, then shared places, and last, if
 * angles are allowed, the nearer of two directions. Its answer tells the caller whether the graph
 * has changed and another round may find more. Apart from this, rotations are dropped from
 * symmetries that repeat the direction classes of an earlier one.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "graph/preproc/classes/join_geometry.h"
#include "graph/preproc/symmetry/symmetries.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"
#include "nodes/star_nodes.h"
#include "search/edge_collectors.h"
#include "search/find_in_set.h"

// A point on the mirror is its own image, and so is a line that runs into it at a right angle. Then there is
// nothing left to mirror: the two elements are one.
//
// Lines and planes have two ways to be parallel to their image, along the normal of the mirror and across it.

void HXL3_g_node::make_self_symmetric(HXL3_g_node& plane, HXL3_typed_list<HXL3_d_node>& list) {
  const auto make = [&](HXL3_d_type dimension_type) {
    // An existing dimension is kept, so that asking again adds no second one.
    if (!find_dimension_to(dimension_type, plane)) HXL3_make_d_node(*this, plane, dimension_type, list);
  };
  // By the kind of its centre, so that a circle is handled by its axis.
  const HXL3_g_node_type kind = geometry->centre_kind();
  if (kind == HXL3_g_node_type::point) return make(HXL3_CONCENTRIC);
  if (kind != HXL3_g_node_type::line && kind != HXL3_g_node_type::plane) return;

  // Of the two ways to lie, along the normal or across it, the one that is known, or else the nearer one.
  const double cosine = std::abs(HXL3_direction_cosine(*geometry, *plane.geometry));
  // What is known goes before what is measured. Otherwise a line at 40 degrees to the normal has a
  // cosine of 0.77 and goes along it, while one at 60 degrees has just 0.5 and goes across.
  const bool is_along_normal =
      is_parallel(plane) || (!is_perpendicular(plane) && cosine - 0.5 > HXL3_linear_resolution());
  if (!is_along_normal) {
    // The right angle to the normal leaves a line free to lie beside the mirror, so it needs a
    // place as well. A plane at a right angle is its own image wherever it is.
    if (kind == HXL3_g_node_type::line) make(HXL3_CONCENTRIC);
    HXL3_make_perpendicular(*this, plane, true);
  } else if (kind == HXL3_g_node_type::line) {
    // A circle can still slide along its axis, which the parallel constraint doesn't prevent.
    if (type == HXL3_g_node_type::circle) make(HXL3_COINCIDENT);
    HXL3_make_parallel(*this, plane, true);
  } else if (plane.links.same_centre) {
    HXL3_make_same_centre(*this, plane, true);
  } else {
    make(HXL3_COINCIDENT);
  }
}

namespace {

bool is_circle(const HXL3_g_node& node) { return node.type == HXL3_g_node_type::circle; }

bool is_own_image(HXL3_g_node& node, const HXL3_g_node& plane) {
  // An axis along the normal meets the mirror wherever the circle sits on it, so here a stated
  // coincidence is needed.
  if (is_circle(node) && node.is_parallel(plane)) return node.find_dimension_to(HXL3_COINCIDENT, plane);
  return node.is_incident(plane) != 0;
}

bool are_apart(const HXL3_g_node& a, const HXL3_g_node& b) {
  // Axes that cross are not apart, whatever their angle; parallel axes side by side are.
  if (a.geometry->has_axis()) return !HXL3_axes_meet(*a.geometry, *b.geometry);
  double distance = 0.0;
  return HXL3_closest_distance(*a.geometry, *b.geometry, distance) && distance > HXL3_linear_resolution();
}

// Pipes of one radius also touch where their axes cross. They do what is nearer.
bool touch_apart(const HXL3_geometry& a, const HXL3_geometry& b) {
  if (!a.has_radius() && !b.has_radius()) return false;
  double between_axes = 0.0;
  // With a radius of 5, pipes that touch side by side have axes 10 apart and count as apart, and
  // those whose axes cross have 0 and don't. If no distance can be found, they count as apart.
  return !a.has_axis() || !HXL3_closest_distance(a, b, between_axes, true, true) || between_axes > a.radius();
}

// By where they are known to be, or stand in their body, or else by a constraint.
bool are_held_apart(HXL3_g_node& first, HXL3_g_node& second) {
  const HXL3_g_node* known_first = HXL3_find_identity_representative(first);
  const HXL3_g_node* known_second = HXL3_find_identity_representative(second);
  // The first source that can answer decides, even if it says no; the constraints below are then
  // not looked at.
  if (known_first && known_second) return are_apart(*known_first, *known_second);
  HXL3_set_g_node* set = first.rigid_set();
  const HXL3_g_node* member = set ? HXL3_find_identical_in_set(second, *set) : nullptr;
  if (member) return are_apart(first, *member);
  HXL3_half_edges edges;
  // Constraints on geometry that is identical to the first element hold it just as well.
  HXL3_collect_edges_across_identities(first, edges);
  for (const HXL3_h_node* half : edges) {
    const HXL3_d_node& d = half->d_node();
    const bool is_about_rim =
        is_circle(first) && (d.depends_on(*d.g_node_1()) || d.depends_on(*d.g_node_2()));
    if (is_about_rim) continue;  // which says nothing of the axes
    double value = 0.0;
    // A distance that is driven, has no stated value or is zero doesn't prove that the two stay
    // apart.
    const bool keeps_apart = (d.is_dimension(HXL3_DISTANCE) && !d.variable_link && d.stated_value(value) &&
                              !HXL3_is_zero_length(value)) ||
                             (d.is_dimension(HXL3_TANGENT) && touch_apart(*first.geometry, *second.geometry));
    if (keeps_apart && HXL3_g_node::same_centre(*half->partner()->owner(), second)) return true;
  }
  return false;
}

class mirrored_pair {
 public:
  explicit mirrored_pair(HXL3_symmetry_star& symmetry)
      : symmetry_(symmetry),
        first_(*symmetry.arm1_g_node()),
        second_(*symmetry.arm2_g_node()),
        plane_(*symmetry.plane_g_node()) {}

  bool settle(bool with_angles) {
    if (first_.n_parameters() > 0) return false;
    const bool has_direction = first_.geometry->has_direction();
    // Comes first, since the directions it makes known are asked for by the tests below.
    bool has_changed = has_direction && run_along_plane();

    const bool share_centre = HXL3_g_node::same_centre(first_, second_);
    const bool are_one = share_centre && (!is_circle(first_) || first_.is_identical(second_));
    // Circles on one axis are one as well if that axis runs in the mirror, which then doesn't move
    // them along it.
    if (are_one || (share_centre && first_.is_perpendicular(plane_))) {
      // A line that is its own image may still lie along the normal or across it. Without angles
      // this waits until the direction is known.
      if (has_direction && !with_angles && !is_direction_known()) return has_changed;
      become_one();
      // The references taken at construction still serve here, though the symmetry has let go of
      // its arms.
      first_.make_self_symmetric(plane_, dimensions());
      return true;
    }
    // One of them on the mirror is enough, as its image is then itself. It is held there already
    // and needs no new constraint to the plane.
    if (is_own_image(first_, plane_) || is_own_image(second_, plane_)) {
      become_one();
      return true;
    }
    if (!has_direction) return has_changed;
    if (!is_direction_known()) {
      if (!with_angles || !first_.is_parallel(second_)) return has_changed;
      take_nearer_direction();
      has_changed = true;
    }
    has_changed |= make_parallel(first_, second_);
    // The constraints made by now hold both directions, unless the mirror itself can still turn;
    // then the rotations stay, except for circles.
    if (with_angles && (is_circle(first_) || !can_plane_turn())) symmetry_.drop_rotations();
    return has_changed;
  }

 private:
  static HXL3_typed_list<HXL3_d_node>& dimensions() { return HXL3_current_graph().d_nodes; }
  bool is_direction_known() const {
    return first_.is_direction_incident(plane_) != 0 || second_.is_direction_incident(plane_) != 0;
  }

  bool can_plane_turn() const {
    const HXL3_parallel_class* parallels = plane_.parallel_class_record();
    // A plane that isn't placed yet can't turn either once its parallel class has a known
    // direction.
    return !plane_.level_not_0() && !(parallels && parallels->representative()->level_not_0());
  }

  void become_one() {
    HXL3_join_places(first_, second_);
    HXL3_settle_symmetry(symmetry_);
  }
  static bool make_parallel(HXL3_g_node& a, HXL3_g_node& b) { return HXL3_make_parallel(a, b, true); }

  // What crosses the mirror meets its image there. So what is held apart from it runs along the mirror, and
  // circles that share an axis stand on either side.
  bool run_along_plane() {
    // Keeps the caller's loop from ending never, as a direction that is settled isn't reported as
    // a change again.
    if (is_direction_known()) return false;
    if (is_circle(first_) && stand_apart_on_axis()) return make_parallel(first_, plane_);
    if (!are_held_apart(first_, second_)) return false;
    if (first_.geometry->is_plane())
      make_parallel(first_, plane_);
    else
      HXL3_make_perpendicular(first_, plane_, true);
    make_parallel(first_, second_);
    return true;
  }
  bool stand_apart_on_axis() const {
    return HXL3_g_node::same_centre(first_, second_) && !first_.is_identical(second_) &&
           !coincident(first_.geometry->position(), second_.geometry->position());
  }
  void take_nearer_direction() {
    const double cosine = std::abs(HXL3_direction_cosine(*first_.geometry, *plane_.geometry));
    // The same bound as in make_self_symmetric, so that both choose alike: 50 degrees from the
    // normal gives 0.64 and goes along it, 70 degrees gives 0.34 and goes across.
    if (cosine - 0.5 > HXL3_linear_resolution())
      make_parallel(first_, plane_);
    else
      HXL3_make_perpendicular(first_, plane_, true);
  }

  HXL3_symmetry_star& symmetry_;
  HXL3_g_node& first_;
  HXL3_g_node& second_;
  HXL3_g_node& plane_;
};

}  // namespace

bool HXL3_settle_own_images(HXL3_symmetry_star& symmetry, bool with_angles) {
  return !symmetry.all_arms_set_aside() && mirrored_pair(symmetry).settle(with_angles);
}

void HXL3_drop_repeated_directions(const HXL3_symmetries& symmetries) {
  struct direction_pair {
    std::int32_t plane, first, second;
    auto operator<=>(const direction_pair&) const = default;
  };
  std::set<direction_pair> seen;
  for (HXL3_symmetry_star* symmetry : symmetries) {
    // A symmetry without rotations holds no directions, so it mustn't be entered as one that does.
    if (!symmetry->has_pair_rotation()) continue;
    const auto direction_of = [](const HXL3_g_node* node) { return node->geometry->parallel_class(); };
    // The braces make minmax return values; given two temporaries, it would return references that
    // dangle.
    const auto [low, high] =
        std::minmax({direction_of(symmetry->arm1_g_node()), direction_of(symmetry->arm2_g_node())});
    const direction_pair pair{direction_of(symmetry->plane_g_node()), low, high};
    if (pair.plane == 0 || low == 0) continue;
    // Elements of classes 7 and 2 and a mirror of class 4 give {4, 2, 7}, and so do 2 and 7. The
    // first in the list keeps its rotations.
    if (!seen.insert(pair).second) symmetry->drop_rotations();
  }
}
