#pragma once

#include <optional>
#include <vector>

#include "numeric/bodies/linked_bodies.h"
#include "numeric/bodies/linked_nodes.h"
#include "numeric/bodies/stated_constraints.h"
#include "numeric/normal_equations.h"
#include "values/motion_space.h"

class HXL3_random;

// How linked nodes can move from where they are, as long as their constraints hold. Only their equations know
// of it: the model stays as it is.
class HXL3_mobility {
 public:
  explicit HXL3_mobility(const HXL3_linked_nodes& linked);

  bool is_defined() const { return is_defined_; }  // false where the equations can't be evaluated
  int freedoms_left();                             // of all together
  int freedoms_taken();                            // by the constraints

  std::vector<HXL3_basic_g_node*> movable_nodes();  // not those that only give way for an instant

  // What a rigid set can do, seen from its middle. Turns are counted as lengths on a circle of this radius.
  double radius() const { return system_.length_per_radian(); }
  struct motions {
    HXL3_motion_space now;
    // What is left of these wherever the set goes by one of them: about axes and along directions that stay
    // where they are, and those that go with the set.
    HXL3_motion_space lasting_in_space;
    HXL3_motion_space lasting_in_set;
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
  columns random_step(HXL3_random& random);
  double way_of(HXL3_basic_g_node& node);

  const std::vector<HXL3_basic_g_node*> nodes_;
  HXL3_whole_bodies whole_;
  HXL3_stated_constraints stated_;
  HXL3_equation_system system_;
  std::optional<HXL3_normal_equations> normal_;
  HXL3_group_places start_;
  columns units_;         // of the columns: in these, each is felt as much as the others
  int idle_motions_ = 0;  // of rigid sets, that move none of their members
  bool is_defined_ = false;
};
