#pragma once

#include "model/geometry.h"

// The kinds of geometry that take more than their data. Points, lines, circles, planes, cylinders, spheres
// and rigid sets of the application are plain HXL3_geometry.

// A point that stands for another geometry and has moved with it so far. It has no source.
class HXL3_point : public HXL3_geometry {
 public:
  explicit HXL3_point(const HXL3_geometry& geometry);
};
