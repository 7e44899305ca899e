#pragma once

#include <functional>
#include <limits>
#include <optional>
#include <vector>

#include "drag/hand.h"
#include "drag/mechanism.h"
#include "drag/step_problem.h"
#include "linked/body_places.h"
#include "nodes/g_node.h"
#include "numeric/normal_equations.h"
#include "numeric/subdiagram.h"

// The system of equations of a drag step, with one goal of the hand. All strategies share it.
struct HXL3_projection {
  // None: the next strategy is tried.
  using outcome = std::optional<HXL3_step_end>;

  const HXL3_step_problem& problem;
  const HXL3_dragged_rotation rotation;
  HXL3_subdiagram& system;
  HXL3_normal_equations normal{system};
  HXL3_subdiagram_state start = {};  // before the first strategy

  // Of the solution at the hand that Newton's method has found: the greatest motion of a body to it, which is
  // infinite without a solution, and whether it leaves no freedom.
  double motion_to_hand = std::numeric_limits<double>::infinity();
  bool is_determined = false;

  const HXL3_dragged_mechanism& mechanism() const { return problem.mechanism; }
  const HXL3_drag_trail& trail() const { return problem.trail; }
  const std::vector<HXL3_g_node*>& bodies() const { return mechanism().moving().bodies; }
  // The body that carries the geometry: its own, or the leader of its super set.
  const HXL3_body& body_of(HXL3_g_node& node) const { return system.entry(node).carrier->body; }

  // --- How far the bodies have moved from the start ---

  double greatest_motion() const;
  // Whether a body has moved farther than the limit, and so to another solution branch.
  bool has_jumped(double limit) const;
  // Whether a user could follow the motion.
  bool can_be_followed();

  // --- Unknowns that keep their values, marked as the solvers take them ---

  // Radii, and the rotations of dragged bodies unless these may turn.
  std::vector<char> held_unknowns(bool may_dragged_turn) const;
  std::vector<char> held_unknowns() const { return held_unknowns(rotation != HXL3_dragged_rotation::none); }
  // All but translations, and also the translations of bodies that shape a curve.
  std::vector<char> all_but_translations(bool may_dragged_turn = false) const;

  // Rotates all bodies alike, each about its pivot, and translates the pivots.
  void move_all(const HXL3_vec_3d& turn,
                const std::function<HXL3_vec_3d(const HXL3_body&)>& translation_of) const;
  // Whether the mechanism can only move to first order, as a chain in line with bodies that don't move yet.
  bool is_singular();

  std::vector<HXL3_body_places> start_places = {};  // of the bodies, once `can_be_followed` needs them
};

// --- The strategies, each group in a file of its own. projection.cpp lists them in their order ---

// open_on_hinge.cpp
bool HXL3_can_open_on_hinge(const HXL3_projection& p);
HXL3_projection::outcome HXL3_open_on_hinge(HXL3_projection& p);

// reach_hand.cpp
HXL3_projection::outcome HXL3_reach_hand(HXL3_projection& p);
HXL3_projection::outcome HXL3_reach_hand_in_steps(HXL3_projection& p);
HXL3_projection::outcome HXL3_turn_all_alike(HXL3_projection& p);

// minimise_gap.cpp
HXL3_projection::outcome HXL3_minimise_gap(HXL3_projection& p);
