#pragma once

#include <optional>
#include <vector>

#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "linked/stated_constraints.h"
#include "numeric/normal_equations.h"
#include "values/motion_space.h"

class HXL3_geometry;
class HXL3_p_node;

// Of a motion, what leads a geometry away from where it is: it can be shifted and turned along itself.
struct HXL3_felt_motion {
  double turned, moved;
};
HXL3_felt_motion HXL3_felt_by(const HXL3_geometry& g, const HXL3_vec_3d& shift,
                              const HXL3_vec_3d& change_of_direction, const HXL3_vec_3d& angles);

// How linked nodes can move from where they are, as long as their constraints hold. Only their equations know
// of it: the model stays as it is.
class HXL3_mobility {
 public:
  explicit HXL3_mobility(const HXL3_linked_nodes& linked);
  HXL3_mobility(const HXL3_linked_nodes& linked, double size);  // by which turns are compared with shifts

  bool is_defined() const { return is_defined_; }  // false where the equations can't be evaluated
  int freedoms_left();                             // of all together
  int freedoms_taken();                            // by the constraints
  // Of those that they take one by one, how many others of them take as well. Values don't matter for that.
  int freedoms_taken_twice();
  bool are_points_held_twice();  // the same, sooner found where there is nothing but points
  // Where all pulls are balanced: a few that pull against each other, around the one that is furthest from
  // holding there. If nothing pulls any more, all has gone to where it holds.
  std::vector<HXL3_v_node*> find_contradicting();
  // Where one doesn't hold, and all others do: with it, those that hold its ends to each other. None where
  // they leave it room.
  std::vector<HXL3_v_node*> find_holding_off();
  void go_where_balanced();                        // whether they hold there or not
  std::vector<HXL3_v_node*> go_where_most_hold();  // near by. Answers the others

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
  HXL3_normal_equations& normal() { return normal_ ? *normal_ : normal_.emplace(system_); }
  bool read_equations();
  std::vector<HXL3_v_node*> find_askers(auto find) const;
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
  void go_back();  // to where everything is in the model
  bool do_held_members_stay();
  void stay_here();
  bool go_where_rules_hold();

  const std::vector<HXL3_basic_g_node*> nodes_;
  const std::vector<HXL3_v_node*> constraints_;
  HXL3_stated_constraints stated_;
  HXL3_equation_system system_;
  std::optional<HXL3_normal_equations> normal_;  // made when first asked for
  HXL3_group_places start_;
  HXL3_group_places pulled_;  // to where they could be as well
  columns units_;             // of the columns: in these, each is felt as much as the others
  int node_columns_ = 0;      // the others are places where dimensions end
  int idle_motions_ = 0;      // of rigid sets, that move none of their members
  bool has_held_members_ = false;
  bool is_defined_ = false;
};
