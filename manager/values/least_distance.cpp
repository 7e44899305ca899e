#include "values/least_distance.h"

#include <cmath>

void HXL3_movable_place::hold(int parameter) {
  --count;
  if (parameter > 0 || count == 0) return;
  first[0] = first[1];
  second[0][0] = second[1][1];
}

// By the second derivatives of half the square of their distance, along all parameters at once: they bend
// upwards each way.
bool HXL3_is_least_distance(const HXL3_movable_place& a, const HXL3_movable_place& b,
                            const HXL3_vec_3d& along, double least_bend) {
  constexpr int most_parameters = 4;
  const auto across = [&along](const HXL3_vec_3d& v) { return v - dot(v, along) * along; };
  const HXL3_vec_3d gap = across(b.point - a.point);
  double h[most_parameters][most_parameters] = {};
  const int n = a.count + b.count;
  const auto way = [&](int i) { return i < a.count ? a.first[i] : -b.first[i - a.count]; };
  for (int i = 0; i < n; ++i)
    for (int k = 0; k <= i; ++k) {
      HXL3_vec_3d bend;
      if (i < a.count) bend = -a.second[i][k];
      if (k >= a.count) bend = b.second[i - a.count][k - a.count];
      const double size = length(way(i)) * length(way(k));
      if (size > 0.0) h[i][k] = (dot(across(way(i)), across(way(k))) + dot(gap, bend)) / size;
      if (i == k) h[i][k] -= least_bend;
    }
  // The factors of Cholesky exist only then.
  for (int i = 0; i < n; ++i)
    for (int k = 0; k <= i; ++k) {
      for (int m = 0; m < k; ++m) h[i][k] -= h[i][m] * h[k][m];
      if (i == k && !(h[i][i] > 0.0)) return false;
      h[i][k] = i == k ? std::sqrt(h[i][i]) : h[i][k] / h[k][k];
    }
  return true;
}
