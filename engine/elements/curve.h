#pragma once

// Curves, chains of curves, and the surfaces that they sweep.

#include <memory>
#include <vector>

#include "engine/elements/element.h"
#include "engine/elements/samples.h"
#include "engine/host.h"
#include "foundation/vec_3d.h"

// Curves that are joined end to end. The parameter of the chain grows by the parameter range of each curve.
class curve_chain {
 public:
  curve_chain(eng_n* owner, int n, void** curves, const double* t1, const double* t2, const int* kinds);

  int size() const { return static_cast<int>(pieces_.size()); }
  eng_cu* piece(int i) const { return is_piece(i) ? pieces_[i].curve.get() : nullptr; }
  int sense(int i) const { return is_piece(i) ? pieces_[i].sense : 0; }
  // The parameter where piece i begins, or where the last piece ends.
  double join(int i) const { return i >= 0 && i < static_cast<int>(joins_.size()) ? joins_[i] : 0; }

  double parameter(int piece, double t) const;  // the chain's parameter for that of a piece
  // Returns the number of the piece, from 1.
  int evaluate(double* p, double* d1, double* d2, double t) const;
  void move(double (*matrix)[4]);

  void trace_joins(eng_n* element) const;

 private:
  struct piece_of_chain {
    std::unique_ptr<eng_cu> curve;
    int sense;  // -1 when it is traversed backwards
    int kind;   // 1 straight, 0 curved, -1 unknown
  };
  bool is_piece(int i) const { return i >= 0 && i < size(); }

  std::vector<piece_of_chain> pieces_;
  std::vector<double> joins_ = {0, 0};
};

// The chain's parameter for that of a piece. For other elements, the parameter itself.
double parameter_in_chain(eng_n* element, int piece, double t);

// Whether a constraint between a curve or surface and this kind of element is checked with the tangent line
// or plane, instead of a point. A tangency then becomes a coincidence with it. Cylinders, spheres and points
// have a distance to the contact instead, also at the edge of a surface.
inline bool uses_tangent(ZYR_type_elem other, ZYR_type_cst& type) {
  if (type != ZYR_TANGENCY || is_round(other)) return false;
  type = ZYR_COINCIDENCE;
  return other != ZYR_POINT;
}

struct eng_cu::curve_data {
  double low;
  double high;
  eng_n* whole;  // the chain or sweep to which it belongs, or the curve itself
  fichier_points samples;
  std::unique_ptr<curve_chain> chain;
};

struct eng_ex::sweep_data {
  sweep_data(double first, double last) : a(first), b(last) {}

  double a;  // first and last parameter along the direction
  double b;
  HXL3_vec_3d direction;
  std::unique_ptr<eng_cu> curve;
  std::unique_ptr<curve_chain> chain;
  std::vector<void*> objects;  // the host objects of the pieces
};

struct eng_su::surface_data {
  double limits[4];  // first and last u, first and last v
  fichier_points samples;
};
