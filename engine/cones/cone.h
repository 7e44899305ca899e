#pragma once

// Constraints on cones end on planes and lines that touch them.

#include <array>
#include <optional>

#include "engine/host.h"
#include "values/pla_3d.h"

// Where a cone touches what it faces. All go through its apex.
struct cone_construction {
  HXL3_pla_3d tangent;
  HXL3_pla_3d meridian;  // through the axis and the generator
  HXL3_ray_3d generator;
};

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

 private:
  eng_cn* source_;
  std::array<eng_n*, 3> given_{};  // tangent plane, meridian plane and generator, as parts of the source
};

// Turns a constraint on a composite into up to three pairs of elements, with the host code for each; answers
// how many.
int convert_user_cst(ZYR_type_cst type, int level, eng_cd* composite, eng_n* other, int* flags,
                     eng_n** pairs);
