/*
 * Decides whether a node can be resolved now and in which way, or has to wait. The ways are tried
 * in a fixed order, from known geometry, dependence and a single identity through direction and
 * position to a whole placement and a pair of mirror images, and the first that fits is the
 * answer. The centre tree supplies the constraints of the node or of its whole group, from which a
 * tally counts freedoms; the parallel tree supplies those on the shared direction. On the way the
 * node's renormalised_in_set is brought up to date, so asking isn't free of effects.
 */
#include "graph/resolve/classify_resolution.h"

#include <algorithm>

#include "graph/resolve/freedom_tally.h"
#include "graph/resolve/resolving_trees.h"
#include "model/relations.h"
#include "nodes/star_nodes.h"
#include "search/edge_collectors.h"

namespace {

using code = HXL3_resolution_code;
using kind = HXL3_g_node_type;
using half_edges = HXL3_ptr_array<HXL3_h_node>;

bool makes_identical(const HXL3_d_node& d) { return d.makes_identical() || d.is_identity_102(); }

class classification {
 public:
  classification(HXL3_g_node& node, HXL3_resolving_sctree& centre_tree, HXL3_resolving_partree& parallel_tree)
      : node_(node), centre_tree_(centre_tree), parallel_tree_(parallel_tree) {}

  code run() {
    if (node_.level_not_0()) return is_settled() ? code::whole : code::not_now;
    if (node_.is_first_of_dependence())
      return follows_dependence() && dependants_settled(node_) ? code::by_dependence : code::not_now;

    // These refusals need neither of the trees, so they come before any is filled.
    if (node_.h_count > HXL3_most_open_constraints || is_point_with_many_distances()) return code::not_now;

    // Has to come before the identity tests, which read their constraints from this tree.
    centre_tree_.take_start();
    node_.renormalised_in_set = node_.has_set_renormalised_dimension();
    if (is_identical_to_one()) return code::identical_to_one;
    if (has_identity_constraint()) {
      if (has_identical_leaf()) return code::not_now;
      // From here on constraints() covers the group, not just this node.
      centre_tree_.take_group();
      if (centre_tree_.is_too_large) return code::not_now;
      // A group is resolved through one member, and the others wait for it.
      if (HXL3_choose_representative(centre_tree_.member_list, true) != &node_) return code::not_now;
      // Identities that form a loop leave one way out, which is to place centre and radius
      // separately.
      if (centre_tree_.has_loop) return splits_radius() ? code::centre_and_radius : code::not_now;
      node_.renormalised_in_set = centre_tree_.any_reached_renormalised();
    }

    // Counted after the group was taken, or constraints on its other members would be missed.
    const HXL3_freedom_tally tally(constraints());
    const bool has_group = centre_tree_.member_list.count() > 1;
    const bool is_consistent = !tally.has_parameter_conflict && plane_distances_agree() &&
                               !HXL3_repeats_renormalised(constraints(), HXL3_DISTANCE_LIKE);
    if (is_consistent && !has_group && has_room_for_all(tally)) return code::alone;
    // Asked before consistency is, so that disagreeing distances or parameters don't hold up a
    // direction. The ways below do need consistent constraints.
    if (is_direction()) {
      node_.renormalised_in_set = parallel_tree_.any_reached_renormalised();
      return code::direction;
    }
    if (!is_consistent) return code::not_now;
    if (is_position(tally)) return code::position;
    if (is_whole(tally)) return code::whole;
    if (has_free_mirror_image(tally)) return code::with_mirror_image;
    return code::not_now;
  }

 private:
  const half_edges& constraints() const { return centre_tree_.open_list; }
  bool has_direction() const { return node_.geometry->has_direction(); }
  int position_freedoms() const { return node_.free_dof() - (has_direction() ? 2 : 0); }

  // --- Known geometry ---

  // Everything that hung on it has been taken out of the graph.
  bool is_settled() const {
    if (node_.h_count > 0) return false;
    for (const HXL3_h_node& half : node_.h_nodes) {
      // Relies on the half nodes being in order of state: past the pending ones there is nothing
      // more to check.
      if (half.state() > HXL3_h_state::pending) break;
      if (!half.d_node().ends_fixed()) return false;
    }
    return true;
  }

  // --- Geometry whose shape follows other geometry ---

  bool follows_dependence() const {
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node_)) {
      const HXL3_d_node& d = half.d_node();
      // The node has to be the one that others follow; if it is the second geometry of a
      // dependence, it can't go this way.
      if (!d.is_dependence() || d.g_node_2() == &node_) return false;
    }
    return true;
  }

  // All copies that were split off it, and theirs.
  static bool dependants_settled(const HXL3_g_node& node) {
    return std::ranges::all_of(node.children, [](const HXL3_g_node* copy) {
      // A copy with dependants of its own needn't be solved itself, as the recursion then looks at
      // those.
      return (copy->is_first_of_dependence() || copy->solve_state == HXL3_solve_state::solved) &&
             dependants_settled(*copy);
    });
  }

  // --- Without its relatives ---

  // Wherever other points are, this one can be at given distances from three of them.
  bool is_point_with_many_distances() const {
    // A point with 3 freedoms may have 3 distances; with 4 it waits, unless one of its constraints
    // is of another kind or driven.
    if (node_.type != kind::point || node_.h_count <= node_.free_dof()) return false;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node_)) {
      const HXL3_d_node& d = half.d_node();
      if (!d.is_dimension(HXL3_DISTANCE) || !d.joins_points() || d.variable_link) return false;
    }
    return true;
  }

  bool has_room_for_all(const HXL3_freedom_tally& tally) const {
    // A line with 4 freedoms has room for 2 angular and 2 positional ones, but not for 1 and 4.
    // Three angular ones are too many even if the sum would fit.
    return tally.angular_freedoms <= (has_direction() ? 2 : 0) && !tally.shapes_start &&
           tally.angular_freedoms + tally.positional_freedoms <= node_.free_dof() &&
           tally.variable_distances + tally.variable_angles < 2;
  }

  // Its direction may be held otherwise, and so may the plane of a circle.
  bool is_identical_to_one() const {
    int identities = 0, planes = 0;
    for (const HXL3_h_node* half : constraints()) {
      const HXL3_d_node& d = half->d_node();
      if (d.is_purely_angular()) continue;
      if (d.is_redundant_to(node_)) {
        // One redundant constraint may hold the plane of a circle; a second, or one to another
        // circle, rules this way out.
        if (++planes > 1 || half->partner()->owner()->type == kind::circle) return false;
      } else if (!makes_identical(d) || ++identities > 1) {
        return false;
      }
    }
    // Pending constraints will have to be checked later, so they may only lead to the same centre,
    // unless they are angular or between fixed ends.
    for (const HXL3_h_node* half : centre_tree_.pending_list) {
      const HXL3_g_node& end = *half->partner()->owner();
      if (half->d_node().is_purely_angular() || half->d_node().ends_fixed()) continue;
      if (end.type == kind::star || !HXL3_g_node::same_centre(node_, end)) return false;
    }
    return identities == 1;
  }

  bool has_identity_constraint() const {
    for (const HXL3_h_node* half : constraints())
      if (makes_identical(half->d_node())) return true;
    return false;
  }

  // That one can be taken out first, and then there is less to look at here.
  bool has_identical_leaf() const {
    for (const HXL3_h_node* half : constraints())
      if (makes_identical(half->d_node()) && is_leaf(*half->partner()->owner())) return true;
    return false;
  }
  static bool is_leaf(const HXL3_g_node& node) {
    // Nothing but the identity hangs on such a node, so it can go without loss to the others.
    return node.h_count == 1 && !node.first_pending() && !node.level_not_0() && !node.is_in_rigid_set();
  }

  // --- Centre and radius, each by constraints of its own ---

  bool splits_radius() const {
    if (node_.type == node_.geometry->centre_kind()) return false;
    // A circle has a freedom along its axis besides the radius. If both are free, 2 are for the
    // boundary, and of 6 in all the centre has 4.
    const int radius_freedoms = int{node_.type == kind::circle} + int{node_.radius_free()};
    if (radius_freedoms == 0) return false;
    half_edges on_centre, on_boundary;
    for (HXL3_h_node& half : HXL3_open_h_nodes(node_)) {
      if (half.partner()->owner()->is_identical(node_)) return false;
      (half.d_node().can_solve_end(node_) ? on_centre : on_boundary).append(&half);
    }
    if (on_boundary.is_empty() || on_boundary.count() > 2 || on_centre.count() > 4) return false;
    const HXL3_freedom_tally centre(on_centre), boundary(on_boundary);
    return centre.positional_freedoms + centre.angular_freedoms <= node_.free_dof() - radius_freedoms &&
           boundary.positional_freedoms + boundary.angular_freedoms <= radius_freedoms;
  }

  // --- A direction, together with all that is parallel ---

  bool is_direction() {
    if (!has_direction()) return false;
    int driven = 0;
    for (const HXL3_h_node* half : constraints()) {
      // One constraint on the position is enough to rule this way out, as the node isn't placed by
      // its direction alone.
      if (!half->d_node().is_purely_angular()) return false;
      driven += half->d_node().variable_link != nullptr;
    }
    const bool is_valid = parallel_tree_.is_valid();
    const half_edges& angles = parallel_tree_.open_list;
    for (const HXL3_h_node* half : angles) {
      driven += half->d_node().variable_link != nullptr;
      // An angle to something that is parallel already can't help to find the direction.
      if (half->owner()->is_parallel(*half->partner()->owner())) return false;
    }
    if (driven > 1 || !is_valid || HXL3_repeats_renormalised(angles, HXL3_ANGLE_LIKE)) return false;
    // Parallel geometry shares one direction, so one member finds it for the rest.
    if (HXL3_choose_representative(parallel_tree_.member_list, false) != &node_) return false;
    // A known direction leaves nothing to solve, so no angle may be open or pending; an unknown
    // one has two freedoms and can take up to 2.
    return parallel_tree_.known_node ? angles.is_empty() && parallel_tree_.pending_list.is_empty()
                                     : parallel_tree_.takes_fewer_than(3);
  }

  // --- A position ---

  // A round surface at a distance from a plane that says on which side, and how the two are aligned.
  bool plane_distances_agree() const {
    for (const HXL3_h_node* half : constraints()) {
      const HXL3_d_node& d = half->d_node();
      const HXL3_geometry &g1 = *half->owner()->geometry, &g2 = *half->partner()->owner()->geometry;
      const auto is_round_surface = [](const HXL3_geometry& g) { return g.has_radius() && g.is_surface(); };
      const bool is_round_to_plane =
          (is_round_surface(g1) && g2.is_plane()) || (g1.is_plane() && is_round_surface(g2));
      if (!d.is_dimension(HXL3_DISTANCE) || !is_round_to_plane) continue;
      const int side = d.half_space_code();
      const HXL3_surface_orientation orientation = d.surface_orientation();
      // Without a side or an alignment there is nothing that could disagree.
      if (side == 0 || orientation == HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED) continue;
      // Sides 1 and 3 need the anti-aligned orientation, and other sides need one that isn't: side
      // 1 with anti-align agrees, side 2 with it doesn't.
      const bool is_positive = side == 1 || side == 3;
      if (is_positive != (orientation == HXL3_SURFACE_ORIENTATION_ANTI_ALIGN)) return false;
    }
    return true;
  }

  // Given its direction, wherever that comes from.
  bool is_position(const HXL3_freedom_tally& tally) {
    // Angular constraints without positional ones say nothing of a position, and a single driven
    // value is the most that can be followed.
    if (tally.shapes_start || (tally.angular_freedoms > 0 && tally.positional_freedoms == 0) ||
        tally.variable_distances + tally.variable_angles > 1)
      return false;
    if (has_direction() && parallel_tree_.takes_fewer_than(2))
      return false;  // then that is placed along with it

    // Some constraints may exceed the freedoms and still be met; the allowance says by how many.
    // With 2 freedoms and an allowance of 1, 3 pass and 4 don't.
    const int freedoms = position_freedoms(), allowance = tally.position_allowance(node_, freedoms);
    if (tally.positional_freedoms > freedoms + allowance) return false;
    int net_freedoms = freedoms;
    // A circle has one net freedom less to spend, except where one symmetry of position comes with
    // a net count of 3.
    if (node_.type == kind::circle && !(tally.symmetry_positions == 1 && tally.net_positional == 3))
      --net_freedoms;
    if (tally.net_positional > net_freedoms + allowance) return false;

    const bool counts_by_centre = tally.coincidences == 0;
    // Without coincidences a sphere is placed by its centre, just like a point.
    if (node_.type == kind::point || (node_.type == kind::sphere && counts_by_centre))
      return tally.axes_fix_point(centre_tree_);
    const bool is_curve = node_.geometry->is_curve();
    if (is_curve || (node_.type == kind::cylinder && counts_by_centre))
      return tally.positional_freedoms <= freedoms + axis_allowance(tally);
    return node_.type != kind::plane || tally.line_partners != 2 || plane_holds_lines(tally);
  }

  // What a line, a circle or another curve can have in excess; -1000: more than that.
  int axis_allowance(const HXL3_freedom_tally& tally) {
    const int points = tally.point_partners, surfaces = tally.surface_partners;
    const bool is_axis = node_.type == kind::line || node_.type == kind::cylinder;
    // Points and planes together may ask more of an axis than it can give, unless its direction
    // takes just as many constraints as there are planes.
    if (is_axis && points >= 2 && surfaces >= 2 && surfaces == tally.plane_partners &&
        !parallel_tree_.takes_just(tally.plane_partners))
      return -1000;
    if (tally.has_different_centres) return 0;
    if (surfaces == 1) return points;
    // Two surfaces and one point give 2 + 2 - 2 = 2 in excess; two surfaces alone give none.
    if (surfaces >= 2) return surfaces + 2 * points - 2;
    return points == 1 && tally.net_positional >= 1 && tally.positional_freedoms > tally.net_positional;
  }

  // Two lines lie in one plane only if they meet; or the plane has to follow both directions.
  bool plane_holds_lines(const HXL3_freedom_tally& tally) {
    const auto known = [](HXL3_g_node* line) {
      return line ? HXL3_find_identity_representative(*line) : nullptr;
    };
    const HXL3_g_node *line_1 = known(tally.line_partner_1), *line_2 = known(tally.line_partner_2);
    // Lines that aren't known yet can't be shown to meet, so they fall through to the test of the
    // directions.
    if (line_1 && line_2 && HXL3_axes_meet(*line_1->geometry, *line_2->geometry)) return true;
    return parallel_tree_.takes_just(2);
  }

  // --- Position and direction together ---

  bool is_whole(const HXL3_freedom_tally& tally) {
    if (!has_direction()) return false;
    // A parallel constraint counts as 2 angular freedoms and is taken out here, since the parallel
    // tree answers for it below: 3 with one parallel leave 1.
    const int rotations = tally.angular_freedoms - 2 * tally.parallels;
    const int freedoms = node_.free_dof() + tally.orientation_allowance(node_);
    // Two rotations are accepted only if a symmetry is behind them, and never more than one
    // symmetry of direction.
    if (rotations + tally.positional_freedoms > freedoms || rotations > 2 ||
        (rotations > 1 && tally.symmetry_directions == 0) || tally.symmetry_directions > 1 ||
        tally.variable_distances + tally.variable_angles > 1)
      return false;
    if (tally.parallels == 0) return true;
    if (!parallel_tree_.takes_fewer_than(2)) return false;
    // The tree's count replaces the node's own, as angles on parallel geometry use up the same
    // freedoms.
    return parallel_tree_.angular_count + tally.positional_freedoms <= freedoms;
  }

  // --- Two mirror images that share their freedoms ---

  bool has_free_mirror_image(const HXL3_freedom_tally& tally) const {
    if (!has_direction() || tally.symmetry_directions != 1) return false;
    const HXL3_h_node* arm = nullptr;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node_))
      if (half.d_node().is_symmetry()) {
        arm = &half;
        break;
      }
    if (!arm || arm->d_node().is_dimension(HXL3_STAR_PLANE)) return false;
    HXL3_d_node& symmetry = arm->d_node();
    const HXL3_star_node* star = symmetry.star_node();
    // The pair can share freedoms only while the symmetry still ties both its rotation and its
    // translation.
    if (!star || !star->has_pair_rotation() || !star->has_pair_translation()) return false;
    const HXL3_g_node* image = symmetry.other_arm_g_node(&node_);
    // What the symmetry takes is left out, as the image can give way. Of 4 positional freedoms
    // with 2 from the symmetry, 2 remain, which a line can meet.
    if (!image || tally.positional_freedoms - symmetry.position_dof() > position_freedoms()) return false;

    half_edges on_image;
    for (HXL3_h_node& half : HXL3_open_h_nodes(*image)) on_image.append(&half);
    const HXL3_freedom_tally image_tally(on_image);
    // The symmetry is in both tallies. The image may have no positional constraint beyond it, and
    // a sum of just twice its direction freedoms means that neither element has another angle, so
    // there is nothing to turn them by.
    return image_tally.positional_freedoms <= symmetry.position_dof() &&
           tally.angular_freedoms + image_tally.angular_freedoms != 2 * symmetry.direction_dof();
  }

  HXL3_g_node& node_;
  HXL3_resolving_sctree& centre_tree_;
  HXL3_resolving_partree& parallel_tree_;
};

}  // namespace

HXL3_resolution_code HXL3_classify_resolution(HXL3_g_node& node, HXL3_resolving_sctree& centre_tree,
                                              HXL3_resolving_partree& parallel_tree) {
  return classification(node, centre_tree, parallel_tree).run();
}
