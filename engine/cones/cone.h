#pragma once

// Constraints on cones end on planes and lines that touch them.

#include <array>

#include "engine/host.h"
#include "values/pla_3d.h"

// A cone opens along its axis, from the apex.
struct cone_value {
  HXL3_ray_3d axis;
  double half_angle = 0;
};
cone_value read_cone(const double* definition);

// Where a cone touches what it faces. All go through its apex.
struct cone_construction {
  HXL3_pla_3d tangent;
  HXL3_pla_3d meridian;  // through the axis and the generator
  HXL3_ray_3d generator;
};

// Of the generators that lie in one plane with the axis and a point: the one on the point's side, and the
// other.
struct cone_sides {
  cone_construction near;
  cone_construction far;
};
cone_sides sides_towards(const cone_value& cone, const HXL3_vec_3d& point);
// The point of a plane towards which these sides turn: beside the axis, unless that lies in the plane.
HXL3_vec_3d foot_beside_axis(const cone_value& cone, const HXL3_pla_3d& plane);

// Senses as ZYR_ALIGNED tells them, or -1 for opposite ways. The distance to a point is the one that the
// tangent plane shall have.
cone_construction facing_point(const cone_value& cone, const HXL3_vec_3d& point, double distance);
cone_construction facing_line(const cone_value& cone, const HXL3_ray_3d& line, double distance);
// For a line that shall lie on the cone, or run as its generators do: the one that is nearest to it by now.
cone_construction alongside_line(const cone_value& cone, const HXL3_ray_3d& line);
// For a line that shall run along a plane which touches the cone, at a distance.
cone_construction touching_along_line(const cone_value& cone, const HXL3_ray_3d& line, double distance);
cone_construction facing_plane(const cone_value& cone, const HXL3_pla_3d& plane, int sense);
// Two cones touch a common plane, if there is one. Seen from the other cone, it is the same.
cone_construction facing_cone(const cone_value& cone, const cone_value& other, int sense, double distance);

// What a constraint of this type ends on, with packed definitions.
void construct_for(ZYR_type_cst type, eng_cn* cone, eng_n* other, int sense, double distance, double* tangent,
                   double* meridian, double* generator);

// A cone, with the construction that faces one other element. It takes part in solves in place of its source.
class extracone : public eng_cn {
 public:
  explicit extracone(eng_cn* source);  // without construction
  extracone(eng_cn* source, double* tangent, double* meridian, double* generator);
  ~extracone() override;
  int de_type_extra_cone() override;
  void trace(int level, int& count, int* last_child) override;

  virtual void update_construction_elements(double* tangent, double* meridian, double* generator);

  eng_cn* get_source_cone() const { return source_; }
  eng_n* elem_of_source_elem(eng_n* element);  // the copy's part for a part of the source
  eng_n* source_elem_of(eng_n* element);       // and back
  void forget_source();                        // when it ends first

 private:
  eng_cn* source_;
  // Tangent plane, meridian plane and generator, as parts of the source, where constraints of the host end.
  std::array<eng_n*, 3> given_{};
};

// The host has moved the cone, or what it belongs to, and knows nothing of its copies. Those that lie in
// there have moved with it.
void take_copies_along(eng_cn* cone, eng_n& moved, double (*matrix)[4]);

// Turns a constraint on a composite into up to three pairs of elements, with the host code for each; answers
// how many.
int convert_user_cst(ZYR_type_cst type, int level, eng_cd* composite, eng_n* other, int* flags,
                     eng_n** pairs);
