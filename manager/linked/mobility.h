#pragma once

#include <vector>

#include "linked/linked_bodies.h"
#include "linked/linked_equations.h"
#include "values/motion_space.h"

class HXL3_geometry;
class HXL3_p_node;

// Of a motion, what leads a geometry away from where it is: it can be shifted and turned along itself.
struct HXL3_felt_motion {
  double turned, moved;
};
HXL3_felt_motion HXL3_felt_by(const HXL3_geometry& g, const HXL3_vec_3d& shift,
                              const HXL3_vec_3d& change_of_direction, const HXL3_vec_3d& angles);

// How linked nodes can move from where they are, as long as their constraints hold.
class HXL3_mobility : public HXL3_linked_equations {
 public:
  explicit HXL3_mobility(const HXL3_linked_nodes& linked) : HXL3_mobility(linked, linked.size()) {}
  HXL3_mobility(const HXL3_linked_nodes& linked, double size);

  int freedoms_left();  // of all together

  // What can be elsewhere near by: geometry, with that of rigid sets, and variables. Not what only gives way
  // for an instant, nor what only moves along itself.
  struct movable {
    HXL3_basic_g_node* node;
    bool turns = false;
    HXL3_transform_3d way = {};  // of its body, to where it can be
    bool is_way_exact = true;    // or the constraints only nearly hold there
  };
  std::vector<movable> find_movable();
  // After that: whether the place can, where a dimension ends on a curve or surface.
  bool can_move(const HXL3_p_node& place) const;
  // To where everything could be as well, if there is such a place, and how a geometry gets there.
  void go_elsewhere();
  HXL3_transform_3d motion_of(HXL3_g_node& node);

  // What a rigid set can do, seen from its middle. Turns are counted as lengths on a circle of this radius.
  double radius() const { return system_.length_per_radian(); }
  struct motions {
    HXL3_motion_space now;
    // What is left of these wherever the set goes by one of them: about axes and along directions that stay
    // where they are, and those that go with the set.
    HXL3_motion_space lasting_in_space;
    HXL3_motion_space lasting_in_set;
    double apart = 1e-5;  // what differs by more is none of these
  };
  motions motions_of(HXL3_set_g_node& set);

 private:
  using columns = std::vector<double>;

  // A small motion of a set, and the step of everything that makes it.
  struct way {
    HXL3_small_motion motion;
    columns step;
  };

  std::vector<way> find_ways(const HXL3_body& body);
  bool read_equations();
  void keep_what_is_free(columns& pull);
  struct item {
    HXL3_basic_g_node* node;
    const HXL3_subdiagram_geometry_entry* mover;
    double most_pulled = 0.0;  // so far
  };
  std::vector<item> items();
  HXL3_felt_motion distance_of(const item& each) const;
  double felt_by(const item& each, const columns& step) const;  // by how much it leads that away
  columns pulled_step(int number, double length);
  bool return_to_constraints();

  HXL3_subdiagram_state pulled_;  // to where they could be as well
  columns units_;                 // of the columns: in these, each is felt as much as the others
  int idle_motions_ = 0;          // of rigid sets, that move none of their members
};
