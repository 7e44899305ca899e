#pragma once

#include <functional>
#include <vector>

#include "application/model.h"

// Distances between geometries of any kind, by sampling and refining: slow, simple, and nothing like the
// solver.
namespace in_memory {

// A point, a half line from its point on, a line or a plane.
struct element {
  enum { a_point, a_half_line, a_line, a_plane } kind = a_point;
  vec at = {};
  vec along = {};
};

// An element, or a family of shapes over a parameter: a circle is a family of points, a cone a family of
// lines, a surface a family of curves. A radius puts the boundary at a constant distance around it: a
// sphere is a point with a radius.
struct shape {
  element core = {};
  double radius = 0.0;
  std::function<shape(double)> member = {};
  interval over = {};
};
shape shape_of(const geometry& of, bool to_centre = false);

// Where the distance of two shapes, radii aside, is as small or as large as it gets. It is abrupt where
// curves cross: the distance goes to 0 and doesn't stay near it, as it would where they touch.
struct approach {
  double distance = 0.0;
  bool is_abrupt = false;
};
std::vector<approach> approaches(const shape& a, const shape& b);

// How far the boundaries are apart where they are nearest, wherever that is; 0 when they cut each other.
double gap(const shape& a, const shape& b);

// The same with all of b in front of a plane, or outside of what is round, or where the normal of another
// surface points; or with -1 behind or inside. It is below 0 by what isn't there.
double gap_on_side(const shape& a, int side, const shape& b);

// Whether the boundaries touch somewhere, whatever they do elsewhere. One of them is a surface.
bool touch(const shape& a, const shape& b);

// The distance from the point to the nearest place on the boundary.
double distance_to(const shape& boundary, const vec& point);

// Some points on the boundary, enough to tell the shape from others of its kind.
std::vector<vec> samples(const shape& boundary);

}  // namespace in_memory
