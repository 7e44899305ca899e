/*
 * Names the dimensions that two geometries will have between them, and counts the motions that
 * held geometries take from a body. The ties follow from the directions and kinds of the
 * geometries. The count is a rank: motion_space turns each held geometry into rows of three shift
 * and three turn components, and keeps a row only if it is independent of those before.
 */
#include "graph/resolve/pair_ties.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "model/dimension_type.h"
#include "nodes/g_node.h"

namespace {

using kind = HXL3_g_node_type;

HXL3_pair_tie tie_of_directions(const HXL3_g_node& a, const HXL3_g_node& b) {
  // Being parallel fixes both angles of a direction, any other relation just one.
  if (a.is_parallel(b)) return {HXL3_PARALLEL, 2};
  return {a.is_perpendicular(b) ? HXL3_PERPENDICULAR : HXL3_ANGLE, 1};
}

// Between a plane and a line or another plane there is one only if they can't cross.
bool have_distance(const HXL3_g_node& a, const HXL3_g_node& b) {
  // Sorting makes the tests below independent of the order of a and b; they rely on point, line
  // and plane following each other in the enumeration.
  const auto [first, second] =
      std::minmax({a.geometry->surface_centre_kind(), b.geometry->surface_centre_kind()});
  const auto is_simple = [](kind type) {
    return type == kind::point || type == kind::line || type == kind::plane;
  };
  if (!is_simple(first) || !is_simple(second)) return false;
  if (first == kind::point || second != kind::plane) return true;
  // The direction of a plane is its normal, so a line that is perpendicular to it runs along the
  // plane and keeps its distance.
  return first == kind::plane ? a.is_parallel(b) : a.is_perpendicular(b);
}

}  // namespace

std::vector<HXL3_pair_tie> HXL3_ties_to_find_between(const HXL3_g_node& a, const HXL3_g_node& b,
                                                     bool only_directions) {
  std::vector<HXL3_pair_tie> ties;
  if (a.geometry->has_direction() && b.geometry->has_direction()) ties.push_back(tie_of_directions(a, b));
  if (!only_directions && have_distance(a, b)) ties.push_back({HXL3_DISTANCE, 1});
  return ties;
}

// --- The motions of a body ---

namespace {

// What a condition says about the velocity of a body: along a direction at a place, or of its turning.
using motion_row = std::array<double, 6>;

class motion_space {
 public:
  explicit motion_space(std::span<const HXL3_held_geometry> held) {
    if (held.empty()) return;
    centre_ = held.front().geometry->position();
    for (const HXL3_held_geometry& each : held)
      size_ = std::max(size_, distance(place_of(*each.geometry), centre_));
    if (size_ < HXL3_linear_resolution()) size_ = 1.0;  // all in one place
    // Comes after centre_ and size_ are final, since places and rows are computed from both.
    for (const HXL3_held_geometry& each : held) hold(each);
  }

  int count() const { return count_; }

 private:
  HXL3_vec_3d place_of(const HXL3_geometry& g) const {
    return g.n_parameters() > 0 ? g.position() : g.closest_point_to(centre_, true);
  }

  void hold(const HXL3_held_geometry& held) {
    const HXL3_geometry& g = *held.geometry;
    const HXL3_vec_3d at = place_of(g);
    const HXL3_dir_3d along = g.direction();
    HXL3_dir_3d e1, e2;
    complete_frame(along, e1, e2);
    const kind type = g.surface_centre_kind();
    if (!held.only_direction) {
      // A plane stops one shift and two turns, which makes 3. A second plane at right angles to it
      // adds one shift and one turn, so 5 are held and sliding along their common line remains.
      if (type != kind::plane)
        for (const HXL3_dir_3d& across : {e1, e2}) stop_shift(at, across);
      if (type != kind::line && type != kind::sweep_surface) stop_shift(at, along);
    }
    if (type == kind::point) return;
    for (const HXL3_dir_3d& across : {e1, e2}) stop_turn(across);
    if (g.n_parameters() > 0) stop_turn(along);
  }

  void stop_shift(const HXL3_vec_3d& at, const HXL3_vec_3d& along) {
    // Dividing by the size puts turns on the scale of shifts: at 5 from the centre, with a size of
    // 5, a shift square to that arm gets a turn part of length 1.
    add(along, cross(at - centre_, along) / size_);
  }
  void stop_turn(const HXL3_vec_3d& about) { add({}, about); }

  void add(const HXL3_vec_3d& shift, const HXL3_vec_3d& turn) {
    constexpr double least = 1e-7;
    if (count_ == 6) return;
    motion_row row{shift.x, shift.y, shift.z, turn.x, turn.y, turn.z};
    // Takes out what the kept unit rows already cover. If less than the threshold is left, the
    // condition says nothing new and isn't counted.
    for (const motion_row& known : std::span(rows_).first(count_)) {
      double share = 0.0;
      for (int i = 0; i < 6; ++i) share += row[i] * known[i];
      for (int i = 0; i < 6; ++i) row[i] -= share * known[i];
    }
    double size = 0.0;
    for (double x : row) size += x * x;
    if (std::sqrt(size) < least) return;
    for (double& x : row) x /= std::sqrt(size);
    rows_[count_++] = row;
  }

  HXL3_vec_3d centre_;
  double size_ = 0.0;
  std::array<motion_row, 6> rows_;
  int count_ = 0;
};

}  // namespace

int HXL3_motions_held_by(std::span<const HXL3_held_geometry> held) { return motion_space(held).count(); }
