#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "closed_forms/locus_intersection.h"

class HXL3_d_node;
class HXL3_g_node;

// Places a point by points, lines, planes, circles, cylinders and spheres. Each of them is a locus.
class HXL3_point_resolver {
 public:
  // None when anything else is asked for.
  static std::optional<HXL3_point_resolver> read(HXL3_g_node& point,
                                                 std::span<HXL3_d_node* const> constraints);
  // The gradient of a distance from another point, or from a plane. None for anything else, or where it isn't
  // clear.
  static std::optional<HXL3_dir_3d> held_along(const HXL3_g_node& point, const HXL3_d_node& by);

  std::span<const HXL3_locus_intersection::equation> evaluate() { return intersection_.evaluate(); }
  // Near by; at the only place, unless it may have some freedom.
  HXL3_placed place(bool may_have_freedom, HXL3_branch_record* branches = nullptr);

 private:
  HXL3_point_resolver(HXL3_g_node& point, std::vector<HXL3_offset_surface> loci);

  HXL3_g_node* point_;
  HXL3_locus_intersection intersection_;
};
