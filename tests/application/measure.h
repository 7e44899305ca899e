#pragma once

#include <functional>
#include <vector>

#include "application/model.h"

// Distances between geometries of any kind, by sampling and refinement. Slow and simple, with methods that
// the solver doesn't use.
namespace in_memory {

// A point, a half line that starts at its point, a line or a plane.
struct element {
  enum { a_point, a_half_line, a_line, a_plane } kind = a_point;
  vec at = {};
  vec along = {};
};

// An element, or a family of shapes with a parameter: a circle is a family of points, a cone a family of
// lines, a surface a family of curves. With a radius, the boundary is at this distance around it: a sphere is
// a point with a radius.
struct shape {
  element core = {};
  double radius = 0.0;
  std::function<shape(double)> member = {};
  interval over = {};
};
shape shape_of(const geometry& of, bool to_centre = false);

// A stationary distance between two shapes, without their radii. It is abrupt where curves intersect: then
// the distance increases linearly around the minimum, and not quadratically as at a contact.
struct approach {
  double distance = 0.0;
  bool is_abrupt = false;
};
std::vector<approach> approaches(const shape& a, const shape& b);

// The smallest distance between the boundaries; 0 if they intersect.
double gap(const shape& a, const shape& b);

// The distance if b has to lie on one side as a whole: with 1 in front of a plane, outside of round geometry,
// or where the normal of another surface points; with -1 behind or inside it. Negative by the depth of the
// part on the other side.
double gap_on_side(const shape& a, int side, const shape& b);

// Whether the boundaries touch somewhere, even if they intersect elsewhere. One of them is a surface.
bool touch(const shape& a, const shape& b);

// The distance from the point to the closest point of the boundary.
double distance_to(const shape& boundary, const vec& point);

// Some points of the boundary, enough to distinguish the shape from others of its kind.
std::vector<vec> samples(const shape& boundary);

}  // namespace in_memory
