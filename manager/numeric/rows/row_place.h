#pragma once

#include "numeric/rows/matrix_row.h"

// The help point of a dimension. Its parameters on curves and surfaces are unknowns. Where it can slide
// without these, along a line or in a plane, it is the point by which the geometry is given.
struct HXL3_row_place {
  enum class extent {
    point,
    line,
    plane,
    curve,
    sweep,    // slides freely along the rulings
    surface,  // known by evaluation
  };

  HXL3_row_end end;
  extent kind;
  std::array<HXL3_row_value, 3> numbers;  // t of a curve or u, v; the radius of a circle

  bool is_surface() const { return kind >= extent::sweep || kind == extent::plane; }
  bool slides() const { return kind == extent::line || kind == extent::sweep; }  // without a parameter
  bool has_parameters() const { return kind >= extent::curve; }
  int parameter_count() const { return kind == extent::surface ? 2 : has_parameters(); }
};

// The number of parameters that are unknowns.
int HXL3_place_parameter_count(const HXL3_d_node& d, const HXL3_g_node& end);

// A help point at the present state, with its derivatives. Vectors turn with the geometry, and depend on the
// parameters.
class HXL3_located_place {
 public:
  struct vector {
    HXL3_vec_3d now;
    std::array<HXL3_vec_3d, 3> by_number{};
  };

  explicit HXL3_located_place(const HXL3_row_place& place);
  bool is_defined() const { return is_defined_; }  // has all tangents and normals

  vector point;
  // Of a line or curve the first. Of a surface two that are perpendicular: the second one runs along the
  // ruling, or along v. A plane has none.
  std::array<vector, 2> tangents;
  vector normal;                // of a surface
  std::array<vector, 2> along;  // unit tangents of the parameters

  // Adds the derivatives of an equation, given the one with respect to the point or direction.
  void push(HXL3_equation& equation, const HXL3_vec_3d& by_point) const;
  void turn(HXL3_equation& equation, const vector& direction, const HXL3_vec_3d& by_direction) const;
  void hold(int parameter);  // from now on, derivatives with respect to it are 0

 private:
  void locate_on_curve();
  void locate_on_surface();
  void find_normal();
  void change(HXL3_equation& equation, const vector& v, const HXL3_vec_3d& by) const;

  const HXL3_row_place& place_;
  bool is_defined_ = true;
};

// At the end of a curve or surface, a help point stays there if the gap pulls it beyond. Then this becomes
// the only equation for the parameter, the parameter is held, and the function returns true.
bool HXL3_state_edge(HXL3_equation& equation, const HXL3_row_place& place, HXL3_located_place& now,
                     int parameter, double pull);

HXL3_located_place::vector cross(const HXL3_located_place::vector& a, const HXL3_located_place::vector& b);

struct HXL3_vector_at {
  const HXL3_located_place& place;
  const HXL3_located_place::vector& vector;
};

// --- What most equations between places consist of ---

// The offset of the second point from the first, along a direction at either. The sign is 1 or -1.
void HXL3_state_offset(HXL3_equation& equation, const HXL3_located_place& from, const HXL3_located_place& to,
                       const HXL3_vector_at& along, double sign = 1.0);
// The same along the cross product of two directions.
void HXL3_state_offset_across(HXL3_equation& equation, const HXL3_located_place& from,
                              const HXL3_located_place& to, const HXL3_vector_at& a, const HXL3_vector_at& b);
// Two perpendicular directions, by the cosine of their angle.
void HXL3_state_cosine(HXL3_equation& equation, const HXL3_vector_at& a, const HXL3_vector_at& b);
