#pragma once

#include <vector>

#include "linked/linked_bodies.h"
#include "linked/linked_equations.h"
#include "values/motion_space.h"

class HXL3_geometry;
class HXL3_p_node;

// How far a motion turns and moves a geometry. Translations along it and rotations about it don't count.
struct HXL3_place_change {
  double turned, moved;
};
HXL3_place_change HXL3_find_place_change(const HXL3_geometry& g, const HXL3_vec_3d& displacement,
                                         const HXL3_vec_3d& change_of_direction, const HXL3_vec_3d& angles);

// How connected bodies can move from their present places while their constraints stay satisfied.
class HXL3_mobility : public HXL3_linked_equations {
 public:
  explicit HXL3_mobility(const HXL3_linked_nodes& linked) : HXL3_mobility(linked, linked.size()) {}
  HXL3_mobility(const HXL3_linked_nodes& linked, double size);

  int freedoms_left();  // of all bodies together

  // The geometry, also in rigid sets, and the variables that can move to another place near by. Infinitesimal
  // motions don't count, nor do those of a geometry along itself.
  struct movable {
    HXL3_basic_g_node* node;
    bool turns = false;
    HXL3_transform_3d motion = {};  // of its body, to another place
    bool is_motion_exact = true;    // otherwise, constraints only nearly hold there
  };
  std::vector<movable> find_movable();
  // After find_movable(): whether a help point on a curve or surface can move.
  bool can_move(const HXL3_p_node& place) const;
  // Moves the equations to another solution near by, if there is one. Then motion_of() is the motion of a
  // geometry to it.
  void go_elsewhere();
  HXL3_transform_3d motion_of(HXL3_g_node& node);

  // The motions of a rigid set, about its middle. Rotations are lengths on a circle of this radius.
  double radius() const { return system_.length_per_radian(); }
  struct motions {
    HXL3_motion_space now;
    // Those that the set still has after it has moved by any of them: with axes and directions that are fixed
    // in space, and with those that move with the set.
    HXL3_motion_space lasting_in_space;
    HXL3_motion_space lasting_in_set;
    double apart = 1e-5;  // the tolerance for a motion to count as one of these
  };
  motions motions_of(HXL3_set_g_node& set);

 private:
  using columns = std::vector<double>;

  // A small motion of a rigid set, and the step of all unknowns that makes it.
  struct set_motion {
    HXL3_small_motion motion;
    columns step;
  };
  std::vector<set_motion> find_set_motions(const HXL3_body& body);
  struct lasting_motions;
  void try_motion(const HXL3_body& body, const columns& direction, lasting_motions& lasting);

  bool read_equations();
  void project_onto_free_motions(columns& pull);
  struct item {
    HXL3_basic_g_node* node;
    const HXL3_subdiagram_geometry_entry* mover;
    double most_pulled = 0.0;  // so far
  };
  std::vector<item> items();
  HXL3_place_change distance_of(const item& each) const;
  double motion_length(const item& each, const columns& step) const;
  columns pull_at_all(int number);
  columns pulled_step(int number, double length);
  bool return_to_constraints();

  HXL3_subdiagram_state pulled_;  // the solution after the first pull
  columns units_;                 // which scale the columns to equal norms
  int idle_motions_ = 0;          // of rigid sets: motions that move none of their members
};
