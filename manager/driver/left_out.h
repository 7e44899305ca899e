#pragma once

#include "judge/contradictions.h"

// As long as this lives, one constraint of each conflict is out of the graph.
class HXL3_left_out {
 public:
  explicit HXL3_left_out(HXL3_contradictions& contradictions) : contradictions_(contradictions) {
    contradictions_.take_out();
  }
  ~HXL3_left_out() { contradictions_.put_back(); }
  HXL3_left_out(const HXL3_left_out&) = delete;
  HXL3_left_out& operator=(const HXL3_left_out&) = delete;

 private:
  HXL3_contradictions& contradictions_;
};
