#pragma once

#include <optional>
#include <vector>

#include "values/alignment_code.h"
#include "values/infinite_cone.h"
#include "values/moving_shape.h"

// The closest points of two shapes, by subdivision and Newton's method.
//
// Each shape is subdivided into cells, so small that a second-order Taylor expansion at the middle of a cell
// describes it. A lower bound of the distance discards most pairs of cells. From the others, Newton's method
// minimises the distance (closest_pair_descent.h). The cells are kept until the shape changes.
class HXL3_closest_pair_search {
 public:
  struct located_point {
    HXL3_vec_3d point;
    HXL3_moving_shape::parameters at{};
  };
  struct result {
    std::array<located_point, 2> points;
    HXL3_vec_3d gap;  // from the first to the second, perpendicular to all free directions
    double distance;
  };
  using parameter_pair = std::array<HXL3_moving_shape::parameters, 2>;

  HXL3_closest_pair_search(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                           HXL3_moving_shape::representation by, bool assume_parallel);

  const HXL3_moving_shape& shape_of(int end) const { return ends_[end].shape; }
  void move(int end, const HXL3_transform_3d& motion, double radius);
  void change_shape(int end);

  // `shift` translates the second shape. A pair closer than `close_enough` needn't be the closest.
  result find(const HXL3_vec_3d& shift = {}, double close_enough = 0.0);
  // The local minimum next to these parameters.
  result find_near(const parameter_pair& at, const HXL3_vec_3d& shift = {});
  // The same after the second shape has been translated past the first one. None where one of them is
  // infinite in that direction.
  std::optional<result> find_near_separated(const parameter_pair& at, const HXL3_dir_3d& direction);

  enum class scope {
    global,
    coarse,  // may miss a closer pair in the neighbouring cells
    local,   // the local minimum next to the last pair
  };
  void set_scope(scope value) { scope_ = value; }
  void search_near(const parameter_pair& at) {
    last_parameters_ = at;
    scope_ = scope::local;
  }
  const parameter_pair& last_parameters() const { return last_parameters_; }

  // Starts for a search of common normals, the most promising first.
  std::vector<parameter_pair> common_normal_starts();
  bool are_close(const parameter_pair& a, const parameter_pair& b) const;

  // --- Separation of intersecting shapes (separation_directions.cpp) ---

  HXL3_vec_3d perpendicular_part(const HXL3_vec_3d& v);  // to all free directions
  // The rotation of the second shape without which no translation takes both to the required sides: out of a
  // cone, or into a tube.
  std::optional<HXL3_infinite_cone::rotation> separating_rotation(const HXL3_required_sides& sides);
  // Directions in which the second shape has a short way past the first one, up to this distance.
  std::vector<HXL3_dir_3d> separation_directions(double distance);

 private:
  struct cell {
    HXL3_moving_shape::parameters at, half_width;
    HXL3_moving_shape::interval_pair on;
    HXL3_surface_evaluation middle;  // before the motion
    // Half widths of the part that is searched, with some overlap. An end of the range is a cell of its own,
    // of width 0.
    HXL3_moving_shape::parameters searched{};
    // After the motion, perpendicular to all free directions: the middle, and the terms of the Taylor
    // expansion at the border of the searched part.
    HXL3_vec_3d position = {};
    std::array<HXL3_vec_3d, 2> first_order = {}, second_order = {};
    HXL3_vec_3d mixed = {};
    double radius = 0.0;
  };
  struct subdivided_shape {
    HXL3_moving_shape shape;
    std::vector<cell> cells = {};
    bool is_subdivided = false;
  };
  struct cell_pair {
    double distance;  // of the middles
    double lower_bound;
    std::array<const cell*, 2> cells;
  };
  class descent;
  class start_collector;

  static bool is_contact(double distance);  // no closer pair is searched for
  result finished(result found, const HXL3_vec_3d& shift);
  static void subdivide(subdivided_shape& whole);
  void update_directions();
  void update_cells();
  std::optional<result> find_on_ellipse(const HXL3_vec_3d& shift) const;
  template <typename Farthest, typename Visit>
  void for_each_cell_pair(const HXL3_vec_3d& shift, const Farthest& farthest_for, const Visit& visit) const;
  HXL3_vec_3d centroid_of(int end) const;
  double support_distance(int end, const HXL3_dir_3d& direction) const;
  struct support {
    HXL3_vec_3d offset;  // from the middle of the cell
    double distance;
  };
  static support support_against(const HXL3_vec_3d& direction, const cell& within);
  bool is_adjacent(const cell_pair& pair, const result& found) const;
  bool may_be_closer(const cell_pair& pair, const HXL3_vec_3d& shift, double distance) const;
  HXL3_infinite_cone::closest_point closest_on_cone(const HXL3_vec_3d& other, const HXL3_vec_3d& shift) const;

  std::array<subdivided_shape, 2> ends_;
  const bool assume_parallel_;                // see HXL3_free_directions
  std::optional<HXL3_free_directions> free_;  // reset by a motion
  bool are_cells_current_ = false;            // transformed by the present motions
  // A cone has a closed form for the point closest to another one, and needs no cells. -1 without a cone.
  int cone_end_ = -1;
  std::optional<HXL3_infinite_cone> cone_;
  std::vector<cell_pair> candidates_;
  std::optional<cell_pair> last_pair_;  // that led to the closest points
  parameter_pair last_parameters_{};
  scope scope_ = scope::global;
};
