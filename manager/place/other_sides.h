#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "foundation/random.h"
#include "place/joint_descent.h"

// To the other side of what it is held from: of a plane to its back, and out of what is round or into it.
HXL3_vec_3d HXL3_way_across(const HXL3_d_node& d, HXL3_g_node& body);

// Where a descent gets stuck, some of the bodies mostly lie on a wrong side or look the wrong way. Here they
// are tried on others.
class HXL3_other_sides : protected HXL3_joint_descent {
 protected:
  using HXL3_joint_descent::HXL3_joint_descent;

  bool take_sides_one_by_one();
  bool hop(std::size_t most);
  // Axes that were drawn nearly side by side cross far away, so they pull the wrong way.
  bool descend_with_leaning_flat();
  void lay_leaning_flat();
  std::vector<HXL3_d_node*> find_sided() const;
  std::vector<HXL3_d_node*> constraints_on(const HXL3_g_node& body) const;
  HXL3_vec_3d any_way() { return HXL3_vec_3d{any(), any(), any()}; }

  bool has_hopped_ = false;
  HXL3_random random_;

 private:
  void join(std::span<HXL3_d_node* const> next, std::vector<HXL3_d_node*>& left, bool may_others_cross);
  bool hold_on_present_sides(std::span<HXL3_d_node* const> next);
  bool find_other_side_of_pulling();
  bool find_other_side(HXL3_d_node& d);
  std::vector<HXL3_d_node*> find_pulling();
  bool change_side(HXL3_d_node& d) const;

  void descend_without(const HXL3_d_node* left_out);
  std::vector<HXL3_g_node*> find_pulled();
  void throw_somewhere(HXL3_g_node& body);
  std::optional<HXL3_vec_3d> way_behind_neighbours(const HXL3_g_node& body) const;
  void turn_over(HXL3_g_node& body);
  void go_across(HXL3_g_node& body);
  void lay_some_flat();
  double any() { return 2.0 * random_.uniform() - 1.0; }
  template <typename T>
  const T& any_of(const std::vector<T>& some) {
    return some[static_cast<std::size_t>(random_.uniform() * static_cast<double>(some.size()))];
  }
};
