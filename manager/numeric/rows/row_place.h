#pragma once

#include "numeric/rows/matrix_row.h"

// The place where a dimension ends on a geometry. On curves and surfaces its parameters are solved for. Where
// it can slide without them, along a line or in a plane, it stays where the geometry has its point.
struct HXL3_row_place {
  enum class extent {
    point,
    line,
    plane,
    curve,
    sweep,    // slides freely along the sweep
    surface,  // known by evaluation
  };

  HXL3_row_end end;
  extent kind;
  std::array<HXL3_row_number, 3> numbers;  // t of a curve or u, v; the radius of a circle

  bool is_surface() const { return kind >= extent::sweep || kind == extent::plane; }
  bool slides() const { return kind == extent::line || kind == extent::sweep; }  // without a parameter
  bool has_parameters() const { return kind >= extent::curve; }
  int parameter_count() const { return kind == extent::surface ? 2 : has_parameters(); }
};

// How many parameters are solved for, so that the dimension ends at the right place there.
int HXL3_place_parameter_count(const HXL3_d_node& d, const HXL3_g_node& end);

// A place as it is now. Its vectors move with the geometry, and change with the numbers of the place.
class HXL3_located_place {
 public:
  struct vector {
    HXL3_vec_3d now;
    std::array<HXL3_vec_3d, 3> by_number{};
  };

  explicit HXL3_located_place(const HXL3_row_place& place);
  bool is_defined() const { return is_defined_; }  // it has the tangents and the normal that it should have

  vector point;
  // Along a line or curve. Of a surface two that are perpendicular: the second runs along the sweep, or along
  // v. Those of a plane aren't told.
  std::array<vector, 2> tangents;
  vector normal;                // of a surface
  std::array<vector, 2> along;  // each parameter; unit vectors

  // Says what an equation feels when the point moves, or when one of the directions changes: its derivative
  // by that vector.
  void push(HXL3_equation& equation, const HXL3_vec_3d& by_point) const;
  void turn(HXL3_equation& equation, const vector& direction, const HXL3_vec_3d& by_direction) const;
  void hold(int parameter);  // what is said from now on doesn't feel it

 private:
  void locate_on_curve();
  void locate_on_surface();
  void find_normal();
  void change(HXL3_equation& equation, const vector& v, const HXL3_vec_3d& by) const;

  const HXL3_row_place& place_;
  bool is_defined_ = true;
};

// At the edge of a curve or surface that isn't closed, a place stays where it is when the pull along that
// parameter leads beyond: there its equation says only that, and the parameter is held. False elsewhere.
bool HXL3_state_edge(HXL3_equation& equation, const HXL3_row_place& place, HXL3_located_place& now,
                     int parameter, double pull);

HXL3_located_place::vector cross(const HXL3_located_place::vector& a, const HXL3_located_place::vector& b);

struct HXL3_vector_at {
  const HXL3_located_place& place;
  const HXL3_located_place::vector& vector;
};

// --- What most equations between places consist of ---

// How far the second place lies ahead of the first, along a direction at either. The sign is 1 or -1.
void HXL3_state_offset(HXL3_equation& equation, const HXL3_located_place& from, const HXL3_located_place& to,
                       const HXL3_vector_at& along, double sign = 1.0);
// The same along the cross product of two directions.
void HXL3_state_offset_across(HXL3_equation& equation, const HXL3_located_place& from,
                              const HXL3_located_place& to, const HXL3_vector_at& a, const HXL3_vector_at& b);
// The cosine of the angle between two directions that shall be perpendicular.
void HXL3_state_cosine(HXL3_equation& equation, const HXL3_vector_at& a, const HXL3_vector_at& b);
