#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "closed_forms/placed.h"
#include "values/offset_surface.h"

class HXL3_branch_record;
class HXL3_d_node;
class HXL3_g_node;
class HXL3_shift;

// Places a point that known points, lines and planes alone hold, as most points are. Its equations are read
// off these, without a subdiagram.
class HXL3_point_resolver {
 public:
  struct equation {
    double residual;
    HXL3_dir_3d gradient;
  };

  // None when anything else is asked for.
  static std::optional<HXL3_point_resolver> read(HXL3_g_node& body,
                                                 std::span<HXL3_d_node* const> constraints);
  // Which way a distance from another point, or a plane, holds it where it is. None where something else is
  // asked, or that isn't clear.
  static std::optional<HXL3_dir_3d> held_along(const HXL3_g_node& point, const HXL3_d_node& by);
  // Any body that needn't turn is one, too: its shift.
  HXL3_point_resolver(HXL3_g_node& body, std::vector<HXL3_offset_surface> for_shift)
      : body_(&body), surfaces_(std::move(for_shift)) {}

  std::span<const equation> evaluate();
  // To a place near by; to the only one, unless it may be loose.
  HXL3_placed place(bool may_be_loose, HXL3_branch_record* branches = nullptr);

 private:
  explicit HXL3_point_resolver(HXL3_g_node& body);

  // The shortest step from here; of least squares where more than three equations ask for it.
  struct proposal {
    HXL3_vec_3d step;
    double error;  // of an equation, in resolutions
    bool is_held;  // in all directions
  };
  proposal propose_step();
  std::optional<HXL3_vec_3d> meet(HXL3_branch_record* branches);
  std::optional<HXL3_vec_3d> meet_on_line(const HXL3_shift& shift, HXL3_branch_record* branches) const;
  std::optional<HXL3_vec_3d> meet_round(HXL3_shift& shift, const std::optional<HXL3_dir_3d>& axis,
                                        HXL3_branch_record* branches);
  bool add(const HXL3_d_node& d);
  void add_equations_of(const HXL3_offset_surface& held);

  HXL3_g_node* body_;
  HXL3_vec_3d start_, at_;
  std::vector<HXL3_offset_surface> surfaces_;
  std::vector<equation> equations_;
};
