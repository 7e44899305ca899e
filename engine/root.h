#pragma once

#include <vector>

#include "engine/host.h"
#include "foundation/transform_3d.h"

struct eng_a::root_data {
  double tolerance = 0;
  double size = 0;

  std::vector<eng_n*> elements;  // registered by the host, like the constraints
  std::vector<eng_c*> constraints;
  std::vector<void*> pointers;  // stored for the host
  std::vector<eng_n*> roots;    // elements that are in no package

  std::vector<void*> moved;  // host objects that the present drag step has moved
  HXL3_transform_3d drag;    // the accumulated motion of the hand
  HXL3_transform_3d step;    // its last step

  int indentation = 0;  // of the trace
  int freedom_mode = 0;
};

// The tolerances of the current root, with defaults when there is none.
struct engine_tolerances {
  double linear = 0.001;
  double size = 1000;
  double angular() const { return linear / size; }
};
engine_tolerances tolerances();
