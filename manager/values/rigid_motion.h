#pragma once

#include <array>
#include <optional>
#include <span>

#include "foundation/transform_3d.h"
#include "values/g_node_type.h"

// A rigid motion is found in two steps: the rotation from directions, then the translation from points.

// A direction of the body, and its target direction.
struct HXL3_direction_pair {
  HXL3_dir_3d from, to;
  bool may_be_opposite = false;
};

// The rotation that satisfies the first pair exactly. The remaining rotation about that direction is
// determined by the pair that is most perpendicular to it.
HXL3_rotation HXL3_find_rotation(std::span<const HXL3_direction_pair> pairs);

// A point, line or plane on which a point of the body has to lie.
struct HXL3_flat_locus {
  HXL3_g_node_type kind;
  HXL3_dir_3d direction;  // of the line, or the normal of the plane
  HXL3_vec_3d offset;     // from the point of the body to any point of the locus

  bool is_reached_by(const HXL3_vec_3d& translation) const;
};

// The shortest translation that takes points of a body onto their loci. Each locus determines only directions
// that the loci before it have left free (Gram-Schmidt).
class HXL3_translation {
 public:
  // A normal whose free part is shorter counts as linearly dependent.
  explicit HXL3_translation(double least_free_part) : least_free_part_(least_free_part) {}

  void move_onto(const HXL3_flat_locus& locus);

  const HXL3_vec_3d& vector() const { return vector_; }
  bool is_determined() const { return rank_ == 3; }
  HXL3_vec_3d free_part(HXL3_vec_3d of) const;
  std::optional<HXL3_dir_3d> last_free_direction() const;  // none unless there is exactly one
  std::optional<HXL3_dir_3d> any_free_direction() const;

 private:
  void move_along(const HXL3_dir_3d& normal, double distance);

  const double least_free_part_;
  std::array<HXL3_vec_3d, 3> basis_;  // orthonormal, of the determined directions
  int rank_ = 0;
  HXL3_vec_3d vector_;
};

struct HXL3_point_pair {
  HXL3_vec_3d from, to;
};
// The rigid motion that minimises the squared distances of all pairs.
HXL3_transform_3d HXL3_rigid_fit(std::span<const HXL3_point_pair> pairs);
