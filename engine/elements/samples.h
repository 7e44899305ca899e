#pragma once

// A cache for the evaluations of a curve or surface: the solver evaluates the same parameters again and
// again.

#include <map>
#include <optional>
#include <utility>

#include "engine/host.h"
#include "foundation/transform_3d.h"
#include "values/evaluation.h"

// The host evaluates the geometry at its first position. Samples are stored there, and transformed when they
// are read. Curves have no second parameter.
class fichier_points {
 public:
  fichier_points(eng_n* element, bool is_surface) : element_(element), is_surface_(is_surface) {}

  // Also finds samples near the parameters, where the difference is far below the tolerance.
  std::optional<HXL3_surface_evaluation> find(double u, double v = 0);
  // Returns the evaluation at the present position.
  HXL3_surface_evaluation record(const HXL3_surface_evaluation& by_host, double u, double v = 0);
  // Records an evaluation at the present position.
  void record_moved(const HXL3_surface_evaluation& evaluation, double u, double v = 0);

  // Writes all samples to the file of the element, or of the chain or sweep to which it belongs.
  void trace(eng_n* whole) const;

 private:
  struct sample {
    HXL3_surface_evaluation by_host;
    HXL3_surface_parameters reach;  // the parameter range for which it is valid
  };
  HXL3_transform_3d motion() const;

  eng_n* element_;
  bool is_surface_;
  std::map<std::pair<double, double>, sample> samples_;
  int n_found_ = 0;
};
