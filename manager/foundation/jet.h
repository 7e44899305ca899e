/*
 * Evaluates geometric formulas together with their first derivatives. In each type by[k] is the
 * derivative of value by unknown k, and each operation updates both by the rules of
 * differentiation. Vectors become numbers through dot, while normalise changes its argument in
 * place.
 */
#pragma once

#include <array>
#include <cstddef>

#include "foundation/vec_3d.h"

// Numbers and vectors that carry their derivatives by N unknowns along. A formula is written once, and its
// derivatives follow. A plain number or vector counts as constant.

template <std::size_t N>
struct HXL3_jet_number {
  double value = 0.0;
  std::array<double, N> by{};

  friend HXL3_jet_number operator-(HXL3_jet_number a, const HXL3_jet_number& b) {
    a.value -= b.value;
    for (std::size_t k = 0; k < N; ++k) a.by[k] -= b.by[k];
    return a;
  }
  friend HXL3_jet_number operator*(const HXL3_jet_number& a, const HXL3_jet_number& b) {
    HXL3_jet_number result{a.value * b.value};
    // Product rule: for x * x at x = 3 with derivative 1, the value is 9 and the derivative 1 * 3
    // + 3 * 1 = 6.
    for (std::size_t k = 0; k < N; ++k) result.by[k] = a.by[k] * b.value + a.value * b.by[k];
    return result;
  }
  friend HXL3_jet_number operator/(HXL3_jet_number a, double divisor) {
    a.value /= divisor;
    for (double& derivative : a.by) derivative /= divisor;
    return a;
  }
};

template <std::size_t N>
struct HXL3_jet_vector {
  HXL3_vec_3d value;
  std::array<HXL3_vec_3d, N> by{};

  HXL3_jet_vector() = default;
  // Implicit on purpose: a plain vector can be one operand beside a jet, with zero derivatives.
  HXL3_jet_vector(const HXL3_vec_3d& constant) : value(constant) {}

  friend HXL3_jet_vector operator-(HXL3_jet_vector a, const HXL3_jet_vector& b) {
    a.value -= b.value;
    for (std::size_t k = 0; k < N; ++k) a.by[k] -= b.by[k];
    return a;
  }
  friend HXL3_jet_number<N> dot(const HXL3_jet_vector& a, const HXL3_jet_vector& b) {
    HXL3_jet_number<N> result{dot(a.value, b.value)};
    for (std::size_t k = 0; k < N; ++k) result.by[k] = dot(a.by[k], b.value) + dot(a.value, b.by[k]);
    return result;
  }
  friend HXL3_jet_vector cross(const HXL3_jet_vector& a, const HXL3_jet_vector& b) {
    HXL3_jet_vector result(cross(a.value, b.value));
    for (std::size_t k = 0; k < N; ++k) result.by[k] = cross(a.by[k], b.value) + cross(a.value, b.by[k]);
    return result;
  }
  // Brings the vector to unit length; false when it has no direction.
  friend bool normalise(HXL3_jet_vector& v) {
    const double size = length(v.value);
    // Written as a negation so that NaN fails too. The vector is then unchanged.
    if (!(size > HXL3_singular)) return false;
    v.value /= size;
    for (HXL3_vec_3d& derivative : v.by) {
      derivative /= size;
      // Takes out the part along the vector, which would change its length. v.value must already
      // be a unit vector here: (2, 0, 0) with derivative (1, 1, 0) becomes (1, 0, 0) with (0, 0.5,
      // 0).
      derivative -= dot(derivative, v.value) * v.value;
    }
    return true;
  }
};
