#pragma once

// Curves of the host, and what they sweep.

#include <memory>
#include <vector>

#include "engine/elements/element.h"
#include "engine/elements/samples.h"
#include "engine/host.h"
#include "foundation/vec_3d.h"

// Curves that are joined end to end, under one parameter that always grows.
class curve_chain {
 public:
  curve_chain(eng_n* owner, int n, void** curves, const double* t1, const double* t2, const int* kinds);

  int size() const { return static_cast<int>(pieces_.size()); }
  eng_cu* piece(int i) const { return is_piece(i) ? pieces_[i].curve.get() : nullptr; }
  int sense(int i) const { return is_piece(i) ? pieces_[i].sense : 0; }
  // Where piece i begins, or the last one ends.
  double join(int i) const { return i >= 0 && i < static_cast<int>(joins_.size()) ? joins_[i] : 0; }

  double parameter(int piece, double t) const;
  // Answers the number of the piece, from 1.
  int evaluate(double* p, double* d1, double* d2, double t) const;
  void move(double (*matrix)[4]);

  void trace_joins(eng_n* element) const;

 private:
  struct piece_of_chain {
    std::unique_ptr<eng_cu> curve;
    int sense;  // -1 when it runs backwards
    int kind;   // 1 a line, 0 curved, -1 unknown
  };
  bool is_piece(int i) const { return i >= 0 && i < size(); }

  std::vector<piece_of_chain> pieces_;
  std::vector<double> joins_ = {0, 0};
};

// The chain's parameter for that of a piece; what isn't a chain has only one.
double parameter_in_chain(eng_n* element, int piece, double t);

// Whether a constraint with that element holds for the tangent at a place, else for the place alone. What
// touches there coincides with the tangent; cylinders and spheres only keep their radius, also to an edge.
inline bool concerns_tangent(ZYR_type_elem other, ZYR_type_cst& type) {
  if (type != ZYR_TANGENCY || is_round(other)) return false;
  type = ZYR_COINCIDENCE;
  return other != ZYR_POINT;
}

struct eng_cu::curve_data {
  double low;
  double high;
  eng_n* whole;  // the chain or sweep that it is a part of, or the curve itself
  fichier_points samples;
  std::unique_ptr<curve_chain> chain;
};

struct eng_ex::sweep_data {
  sweep_data(double first, double last) : a(first), b(last) {}

  double a;  // along the direction
  double b;
  HXL3_vec_3d direction;
  std::unique_ptr<eng_cu> curve;
  std::unique_ptr<curve_chain> chain;
  std::vector<void*> objects;  // of the host, one for each piece
};

struct eng_su::surface_data {
  double limits[4];  // first and last u, first and last v
  fichier_points samples;
};
