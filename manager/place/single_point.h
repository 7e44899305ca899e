#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "values/offset_surface.h"

class HXL3_d_node;
class HXL3_g_node;

// A point that is held by known points, lines and planes alone, as most points are. Its equations are read
// off these, without an equation system.
class HXL3_single_point {
 public:
  struct equation {
    double residual;
    HXL3_dir_3d slope;
  };

  // None when anything else is asked for.
  static std::optional<HXL3_single_point> read(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);
  // Any body that needn't turn is one, too: its shift.
  HXL3_single_point(HXL3_g_node& body, std::vector<HXL3_offset_surface> for_shift)
      : body_(&body), surfaces_(std::move(for_shift)) {}

  std::span<const equation> evaluate();
  void take_step(const double* step) { at_ += HXL3_vec_3d(step[0], step[1], step[2]); }
  void commit();  // moves the geometry there

 private:
  explicit HXL3_single_point(HXL3_g_node& body);

  bool add(const HXL3_d_node& d);
  void add_equations_of(const HXL3_offset_surface& held);

  HXL3_g_node* body_;
  HXL3_vec_3d start_, at_;
  std::vector<HXL3_offset_surface> surfaces_;
  std::vector<equation> equations_;
};
