#pragma once

#include <array>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/vec_3d.h"

class HXL3_d_node;
class HXL3_r_node;
struct HXL3_linked_bodies;

using HXL3_ranges = std::vector<std::pair<double, double>>;  // each from its least to its most

// Between lines, whichever way they point.
double HXL3_line_angle(const HXL3_dir_3d& a, const HXL3_dir_3d& b);
// But for rounding, however coarse the resolution is. What else is known of the directions doesn't count.
bool HXL3_lie_parallel(const HXL3_dir_3d& a, const HXL3_dir_3d& b);
bool HXL3_lie_square(const HXL3_dir_3d& a, const HXL3_dir_3d& b);

// What a constraint between two bodies says that is certain wherever they are. Its ends may lie on either
// side of each other, unless one is asked for. Round geometry counts as its axis or centre.
struct HXL3_certain_tie {
  enum class shape { point, line, plane };
  struct end {
    int on;  // the body: 0 is all that is known, which is one
    shape is;
    HXL3_vec_3d at;  // from a place on the body
    HXL3_dir_3d along;
    HXL3_vec_3d from = {};  // that place
    double side = 0.0;      // of a plane, on which the other end has to be: 1 where its normal points, or -1
  };
  end ends[2];
  std::optional<double> angle;      // between their directions, whichever way they point
  std::optional<double> gap;        // where they are nearest
  double way = 0.0;                 // 1 where planes look alike, -1 where they look at each other; 0: either
  HXL3_d_node* by = nullptr;        // none when it follows from others
  bool holds = false;               // where the bodies are
  std::optional<double> most = {};  // where only that is known of the gap
  HXL3_r_node* radii[2] = {};       // that are asked of its ends, and by which it goes
  HXL3_ranges left = {};            // of the gap along one direction, where that is known along the others
  std::array<HXL3_d_node*, 3> follows_from = {};  // where nobody asks for it

  bool has(shape asked) const { return ends[0].is == asked || ends[1].is == asked; }
  bool is_all(shape asked) const { return ends[0].is == asked && ends[1].is == asked; }
  const end* end_on(int body) const {
    return ends[0].on == body ? &ends[0] : ends[1].on == body ? &ends[1] : nullptr;
  }
  const end& other_than(const end& one) const { return &one == &ends[0] ? ends[1] : ends[0]; }
};

// How far it is on one body, from wherever on the first end. None where that isn't everywhere the same.
std::optional<double> HXL3_way_between(const HXL3_certain_tie::end& from, const HXL3_certain_tie::end& to);
// Two ends on one body: the same place, or places on one line or plane.
bool HXL3_lie_together(const HXL3_certain_tie::end& a, const HXL3_certain_tie::end& b);

// Only these bodies move. Those that come in for the first time may have been drawn anyhow, and turn over.
std::vector<HXL3_certain_tie> HXL3_find_certain_ties(const HXL3_linked_bodies& linked,
                                                     bool may_turn_over = false);
// One after the other, where it doesn't count whether they hold. Among them are contacts of which nothing of
// this kind is certain.
void HXL3_for_each_certain_tie(const HXL3_linked_bodies& linked,
                               const std::function<void(const HXL3_certain_tie&)>& step);
// What one says by itself, however coarse the resolution is. Its ends are in space, on bodies that have the
// numbers of their nodes.
std::optional<HXL3_certain_tie> HXL3_find_certain_tie(HXL3_d_node& d);
// What follows from these: hinges hold a point, and so do three faces where they meet. And what lies on two
// places of one body is as far apart as they are.
void HXL3_add_joined(std::vector<HXL3_certain_tie>& ties);
