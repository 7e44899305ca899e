#pragma once

// A factor that runs from 1.1 to 2.0 in ten steps and starts again, so that repeated perturbations differ.
class HXL3_cycle_factor {
 public:
  double value() const { return (10 + counter) / 10.0; }
  void advance() { counter = counter % 10 + 1; }
  void reset() { counter = 1; }

 private:
  int counter = 1;
};
