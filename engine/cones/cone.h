#pragma once

// Constraints on a cone end on construction elements: planes and lines that are tangent to it.

#include <array>

#include "engine/host.h"
#include "values/pla_3d.h"

// The cone opens along its axis, from the apex.
struct cone_value {
  HXL3_ray_3d axis;
  double half_angle = 0;
};
cone_value read_cone(const double* definition);

// The construction elements of a contact. All contain the apex.
struct cone_construction {
  HXL3_pla_3d tangent;
  HXL3_pla_3d meridian;  // through the axis and the generator
  HXL3_ray_3d generator;
};

// The two generators in the plane of the axis and a point: on the side of the point, and on the opposite
// side.
struct cone_sides {
  cone_construction near;
  cone_construction far;
};
cone_sides sides_towards(const cone_value& cone, const HXL3_vec_3d& point);
// The point of a plane that determines these sides: the projection of the apex, or another point when that
// lies on the axis.
HXL3_vec_3d foot_beside_axis(const cone_value& cone, const HXL3_pla_3d& plane);

// The construction elements for a contact with an element. `alignment` is a ZYR_ALIGNED, or -1 for opposite
// directions.

// The tangent plane at the given distance from the point.
cone_construction facing_point(const cone_value& cone, const HXL3_vec_3d& point, double distance);
cone_construction facing_line(const cone_value& cone, const HXL3_ray_3d& line, double distance);
// For a line that coincides with a generator or is parallel to one: the nearest generator.
cone_construction alongside_line(const cone_value& cone, const HXL3_ray_3d& line);
// For a line that is parallel to a tangent plane at a distance.
cone_construction touching_along_line(const cone_value& cone, const HXL3_ray_3d& line, double distance);
cone_construction facing_plane(const cone_value& cone, const HXL3_pla_3d& plane, int alignment);
// The common tangent plane of two cones, if there is one. It is the same for both cones.
cone_construction facing_cone(const cone_value& cone, const cone_value& other, int alignment,
                              double distance);

// The construction elements for a constraint of this type, as packed definitions.
void construct_for(ZYR_type_cst type, eng_cn* cone, eng_n* other, int alignment, double distance,
                   double* tangent, double* meridian, double* generator);

// A copy of a cone with the construction elements for one constraint. It replaces the cone in solves.
class extracone : public eng_cn {
 public:
  explicit extracone(eng_cn* source);  // without construction elements
  extracone(eng_cn* source, double* tangent, double* meridian, double* generator);
  ~extracone() override;
  int de_type_extra_cone() override;
  void trace(int level, int& count, int* last_child) override;

  virtual void update_construction_elements(double* tangent, double* meridian, double* generator);

  eng_cn* get_source_cone() const { return source_; }
  eng_n* elem_of_source_elem(eng_n* element);  // the part of the copy for a part of the source
  eng_n* source_elem_of(eng_n* element);       // and the reverse
  void clear_source();                         // the source is deleted first

 private:
  eng_cn* source_;
  // The tangent plane, meridian plane and generator that it has added to the source, for the constraints of
  // the host.
  std::array<eng_n*, 3> source_elements_{};
};

// Moves the copies of a cone after the host has moved `moved`: the cone, or a package that contains it.
// Copies in that package have already moved.
void move_copies_of(eng_cn* cone, eng_n& moved, double (*matrix)[4]);

// Splits a constraint between a composite and another element into up to three pairs of elements, with the
// host's code of each. Returns the number of pairs.
int convert_user_cst(ZYR_type_cst type, int level, eng_cd* composite, eng_n* other, int* flags,
                     eng_n** pairs);
