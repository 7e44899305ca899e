#pragma once

#include <array>
#include <vector>

#include "decompose/joint_chain.h"
#include "foundation/random.h"
#include "foundation/transform_3d.h"
#include "linked/linked_bodies.h"

class HXL3_subdiagram;
class HXL3_v_node;

// A closed loop of joints: a chain, and the constraint between its ends. The unknowns are the freedoms of the
// joints. Their motions keep the constraints of the chain satisfied, so only the equations of the closing
// constraint have to be solved.
class HXL3_joint_loop {
 public:
  HXL3_joint_loop(HXL3_d_node& closing, std::vector<HXL3_joint_link> chain, double size);

  enum class look { nearby, anywhere };  // anywhere: also with joints flipped
  // Whether there is a solution while these constraints of the chain hold. True also in doubt.
  bool closes(const std::vector<HXL3_v_node*>& others, look how_far = look::anywhere);
  std::vector<HXL3_v_node*> others() const;  // of the chain

 private:
  struct joint {
    HXL3_motion_basis freedoms;
    HXL3_transform_3d motion;
  };
  static constexpr int columns = 6, most_equations = 8;
  using column = std::array<double, most_equations>;

  void restart_randomly(const std::vector<std::vector<HXL3_d_node*>>& held_by, double farthest,
                        int combination_number, int combination_count);
  bool converges(bool is_as_drawn, bool keeps_sides = false);
  bool solve(HXL3_subdiagram& system);
  void read_jacobian(HXL3_subdiagram& system);
  void take_step(const column& residuals, double damping);
  HXL3_transform_3d motion_of_end() const;

  HXL3_d_node& closing_;
  const std::vector<HXL3_joint_link> chain_;
  const double size_;
  HXL3_linked_bodies end_;  // the body at the end of the chain, alone
  HXL3_vec_3d centre_;
  std::vector<joint> joints_;
  std::vector<column> jacobian_;  // one column for each freedom of each joint
  HXL3_random random_;
};
