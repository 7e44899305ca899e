#pragma once

#include <array>
#include <vector>

#include "decompose/joint_chain.h"
#include "foundation/random.h"
#include "foundation/transform_3d.h"
#include "linked/linked_bodies.h"

class HXL3_subdiagram;
class HXL3_v_node;

// A constraint whose ends are joined by a chain of joints. These hold wherever they are turned and shifted,
// so only the last constraint has to be solved for, and by as few numbers as the joints have freedoms.
class HXL3_joint_loop {
 public:
  HXL3_joint_loop(HXL3_d_node& last, std::vector<HXL3_joint_link> row, double size);

  enum class look { near_by, anywhere };  // also behind faces, and turned over
  // Whether the last one holds somewhere while these do.
  bool closes(const std::vector<HXL3_v_node*>& others, look how_far = look::anywhere);
  // Takes the bodies of the row to where it has closed. What is known stays.
  void go_there() const;
  std::vector<HXL3_v_node*> others() const;  // in the row

 private:
  struct joint {
    HXL3_motion_basis ways;
    HXL3_transform_3d gone;
  };
  static constexpr int columns = 6, most_equations = 8;
  using column = std::array<double, most_equations>;

  void start_by_chance(const std::vector<std::vector<HXL3_d_node*>>& held_by, double farthest,
                       bool on_other_sides);
  bool closes_from_here(bool is_as_drawn, bool keeps_sides = false);
  void read_slopes(HXL3_subdiagram& system);
  void take_step(const column& errors, double damping);
  HXL3_transform_3d way_of_last() const;

  HXL3_d_node& last_;
  const std::vector<HXL3_joint_link> row_;
  const double size_;
  HXL3_linked_bodies alone_;  // the body at the end of the row
  HXL3_vec_3d centre_;
  std::vector<joint> joints_;
  std::vector<column> slopes_;  // of the last constraint's equations, along each way
  HXL3_random random_;
};
