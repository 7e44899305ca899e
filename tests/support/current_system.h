#pragma once

#include "foundation/globals.h"

// A dimension system without a driver, current as long as it lives: enough for code that reads its settings.
// Use it as a local variable, or as a second base of a fixture.
class current_system {
 public:
  explicit current_system(double linear_resolution = 1e-8, double model_size = 1000) {
    settings.make_current();
    settings.set_resolution(linear_resolution, model_size);
    settings.reset_numeric_length_tolerance();
  }
  current_system(const current_system&) = delete;
  current_system& operator=(const current_system&) = delete;

  HXL3_globals settings;
};
