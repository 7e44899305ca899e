#pragma once

#include <vector>

#include "engine/host.h"
#include "foundation/transform_3d.h"

struct eng_a::root_data {
  double tolerance = 0;
  double size = 0;

  std::vector<eng_n*> elements;  // that the host has registered
  std::vector<eng_c*> constraints;
  std::vector<void*> pointers;  // of the host, for itself
  std::vector<eng_n*> roots;    // elements that are in no package

  std::vector<void*> moved;  // objects of the host, in the present step of a drag
  HXL3_transform_3d drag;    // all steps together
  HXL3_transform_3d step;    // the last one

  int indentation = 0;  // of the trace
  int freedom_mode = 0;
};

// By which the engine compares. Without a root: 0.001 in a model of size 1000.
struct engine_tolerances {
  double linear = 0.001;
  double size = 1000;
  double angular() const { return linear / size; }
};
engine_tolerances tolerances();
