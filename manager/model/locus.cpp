/*
 * Turns fixed geometries into the group of rigid motions they still allow, and intersects such
 * groups. A geometry becomes a locus through its kind, position and direction, and reduce then
 * replaces a locus by what it shares with the next one. The intersection is a table over pairs of
 * kinds, filled in for one order of each pair, which reduce establishes.
 */
#include "model/locus.h"

#include "model/geometry.h"
#include "values/pla_3d.h"

namespace {

HXL3_locus_kind kind_left_by(HXL3_g_node_type fixed) {
  switch (fixed) {
    case HXL3_g_node_type::point: return HXL3_locus_kind::point;
    case HXL3_g_node_type::line: return HXL3_locus_kind::line;
    case HXL3_g_node_type::circle: return HXL3_locus_kind::circle;
    case HXL3_g_node_type::plane: return HXL3_locus_kind::plane;
    case HXL3_g_node_type::sweep_surface: return HXL3_locus_kind::sweep;
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve:
    case HXL3_g_node_type::parametric_surface: return HXL3_locus_kind::curve;
    case HXL3_g_node_type::set: return HXL3_locus_kind::set;
    // An unlisted type becomes none, so fixing it takes no freedom away.
    default: return HXL3_locus_kind::none;
  }
}

}  // namespace

HXL3_locus::HXL3_locus(const HXL3_geometry& fixed)
    : HXL3_locus(kind_left_by(fixed.surface_centre_kind()), fixed.position(), fixed.direction()) {}

// In general, no motion maps a curve onto itself.
int HXL3_locus::freedoms_left() const {
  switch (kind_) {
    case HXL3_locus_kind::none: return 6;
    case HXL3_locus_kind::point:
    case HXL3_locus_kind::plane: return 3;
    case HXL3_locus_kind::line: return 2;
    case HXL3_locus_kind::circle:
    case HXL3_locus_kind::sweep: return 1;
    case HXL3_locus_kind::curve:
    case HXL3_locus_kind::set: break;
  }
  return 0;
}

// The order comes from the enumerator values: point (0) meets plane (4) as
// point.common_with(plane), whichever was fixed first. None, with the greatest value, ends up on
// the right, where it changes nothing. Renumbering the kinds would send pairs to branches that
// don't list them.
void HXL3_locus::reduce(const HXL3_locus& fixed) {
  *this = kind_ <= fixed.kind_ ? common_with(fixed) : fixed.common_with(*this);
}

// The kind of `other` must not be less than that of this locus.
HXL3_locus HXL3_locus::common_with(const HXL3_locus& other) const {
  using kind = HXL3_locus_kind;
  if (other.kind_ == kind::none) return *this;

  const HXL3_locus nothing(kind::set, position(), direction());
  const bool is_parallel = parallel(direction(), other.direction());
  const bool is_perpendicular = perpendicular(direction(), other.direction());
  switch (kind_) {
    case kind::point:
      switch (other.kind_) {
        case kind::point:
          // Coincidence is tested first, since equal points have no direction between them.
          // Distinct points leave only the rotation about the line through both.
          if (coincident(position(), other.position())) return *this;
          return {kind::circle, position(), unit(other.position() - position())};
        case kind::line:
        case kind::circle:
          return other.line_.contains_point(position())
                     ? HXL3_locus(kind::circle, position(), other.direction())
                     : nothing;
        case kind::plane: return {kind::circle, position(), other.direction()};
        default: return nothing;
      }
    case kind::line:
      switch (other.kind_) {
        case kind::line:
          if (!is_parallel) return nothing;
          return line_.coincides(other.line_) ? *this : HXL3_locus(kind::sweep, position(), direction());
        case kind::circle: return line_.coincides(other.line_) ? other : nothing;
        case kind::plane:
          // The line is normal to the plane. Its position slides along it into the plane, so the
          // axis stays the same.
          if (is_parallel) {
            const HXL3_pla_3d plane(other.position(), other.direction());
            return {kind::circle, plane.project(position()), direction()};
          }
          return is_perpendicular ? HXL3_locus(kind::sweep, position(), direction()) : nothing;
        case kind::sweep: return is_parallel ? other : nothing;
        default: return nothing;
      }
    case kind::circle:
      if (other.kind_ == kind::circle) return line_.coincides(other.line_) ? *this : nothing;
      return other.kind_ == kind::plane && is_parallel ? *this : nothing;
    case kind::plane:
      // Crossing planes leave the translation along the cross product of their normals: normals x
      // and y leave z.
      if (other.kind_ == kind::plane)
        return is_parallel ? *this
                           : HXL3_locus(kind::sweep, position(), unit(cross(direction(), other.direction())));
      return other.kind_ == kind::sweep && is_perpendicular ? other : nothing;
    case kind::sweep: return other.kind_ == kind::sweep && is_parallel ? *this : nothing;
    // A curve shares no motion even with an equal curve, as its own symmetry is unknown.
    default: return nothing;
  }
}
