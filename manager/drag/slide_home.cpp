/*
 * Draws the bodies of a drag back towards where they were when it began, as far as the constraints
 * let them. Rows that keep the hand's hold come first, then a goal for the home of each body that
 * may return, and then a single step of limited length is taken.
 */
#include <algorithm>
#include <array>
#include <vector>

#include "drag/hand.h"
#include "drag/mechanism.h"
#include "drag/step_problem.h"
#include "nodes/g_node.h"
#include "numeric/normal_equations.h"
#include "numeric/reach_goals.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"

void HXL3_slide_home(const HXL3_step_problem& problem, double longest_motion, bool is_held_by_hand) {
  const HXL3_hand& hand = problem.hand;
  const HXL3_dragged_mechanism& mechanism = problem.mechanism;
  const std::vector<HXL3_g_node*>& bodies = mechanism.moving().bodies;
  // Such a body is left out of the system altogether, so it needs no held rows and gets no goal.
  const auto stays = [&](const HXL3_g_node* body) {
    return is_held_by_hand && mechanism.is_dragged(*body) && !hand.leaves_freedom(*body);
  };
  // The directions of a body, as two arrows.
  const auto arrows_of = [&mechanism](HXL3_g_node& body) {
    // With the arm as length, a turn counts as the distance it moves the body's outer points: 0.01
    // radians at an arm of 100 are about 1. Two arrows suffice, as they determine the third
    // direction.
    const double length = mechanism.arm_of(body);
    return std::array{length * HXL3_dir_3d::x_axis(), length * HXL3_dir_3d::y_axis()};
  };
  const auto add = [&](HXL3_subdiagram& system, HXL3_g_node& body) {
    if (!stays(mechanism.leader_of(&body))) mechanism.add_body(system, body, false);
  };
  mechanism.solve(add, [&](HXL3_subdiagram& system) {
    if (is_held_by_hand) {
      hand.add_held_rows(system);
      // A body that the hand only translates isn't rotated so that others can return.
      for (std::size_t i = 0; i < bodies.size(); ++i)
        if (HXL3_g_node& body = *bodies[i]; mechanism.is_dragged(body) && hand.leaves_freedom(body) &&
                                            body.geometry->n_rotation_dof() > 0 &&
                                            problem.trail.motion_home(i, body).rotation_is_identity())
          for (const HXL3_vec_3d& arrow : arrows_of(body))
            system.add_row<HXL3_held_row<HXL3_arrow_goal_row>>(body, arrow, arrow);
    }
    // If the hand holds everything, there is nothing to solve.
    if (system.unknown_count() == 0 || !system.evaluate()) return false;
    HXL3_accept_rounding(system);

    // Bodies that shape a curve would bend it so that others can return. So only they are drawn home.
    const std::vector<HXL3_g_node*> shaping = mechanism.curve_shaping_bodies();
    for (std::size_t i = 0; i < bodies.size(); ++i) {
      HXL3_g_node& body = *bodies[i];
      if (stays(&body) || (!shaping.empty() && std::ranges::count(shaping, &body) == 0)) continue;
      const HXL3_transform_3d home = problem.trail.motion_home(i, body);
      // The goal of a dragged body applies where the hand holds it, and that of others at the
      // centroid.
      const HXL3_vec_3d place = mechanism.is_dragged(body) ? hand.place_held(body) : body.centroid();
      system.add_row<HXL3_point_goal_row>(body, place, home.apply_to_point(place));
      if (body.geometry->n_rotation_dof() == 0) continue;
      for (const HXL3_vec_3d& arrow : arrows_of(body))
        system.add_row<HXL3_arrow_goal_row>(body, arrow, home.apply_to_vector(arrow));
    }
    HXL3_normal_equations normal(system);
    // Bodies that are home within the resolution take no step, and a step counts only if it brings
    // them closer.
    return HXL3_distance_to_goals(system) > HXL3_linear_resolution() &&
           HXL3_step_towards_goals(system, normal, longest_motion) == HXL3_goal_step::closer;
  });
}
