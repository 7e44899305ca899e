#pragma once

// Where a curve or surface of the host was evaluated, so that the host isn't asked again: the solver comes
// back to the same parameters all the time.

#include <map>
#include <optional>
#include <utility>

#include "engine/host.h"
#include "foundation/transform_3d.h"
#include "values/evaluation.h"

// The host tells where the geometry stood when its element was made. Samples stay there, and are moved when
// they are asked for. Curves have no second parameter.
class fichier_points {
 public:
  fichier_points(eng_n* element, bool is_surface) : element_(element), is_surface_(is_surface) {}

  // Also for parameters so near to a sample that nobody could tell the difference.
  std::optional<HXL3_surface_evaluation> find(double u, double v = 0);
  // Answers the evaluation as it has moved.
  HXL3_surface_evaluation record(const HXL3_surface_evaluation& by_host, double u, double v = 0);
  // The same for an evaluation that has moved already.
  void record_moved(const HXL3_surface_evaluation& evaluation, double u, double v = 0);

  // Writes all samples into a file of the element, or of the one that it is a part of.
  void trace(eng_n* whole) const;

 private:
  struct sample {
    HXL3_surface_evaluation by_host;
    HXL3_surface_parameters reach;  // how far around it counts
  };
  HXL3_transform_3d motion() const;

  eng_n* element_;
  bool is_surface_;
  std::map<std::pair<double, double>, sample> samples_;
  int n_found_ = 0;
};
