#pragma once

#include <optional>

#include "values/geo_3d.h"

// Looks along a curve, or the profile of a sweep, for the parameter at which a condition holds, as a number
// that changes its sign there.
//
// It looks on both sides of the start, the nearest places first. A curve may consist of straight pieces, on
// which directions don't change, and short arcs: no piece is stepped over, since all steps end at its
// discontinuities.
//
// Where the number tells how far what is looked for lies ahead, the distance to that is least or greatest at
// such a place. The greatest is only taken where the search starts at it, or finds nothing else.
class HXL3_sign_search {
 public:
  std::optional<double> nearest_to(double start) const;

 protected:
  // Below the first tolerance the condition holds; below the second it does so where there is nothing better.
  // The end of the curve can be accepted for what is further on.
  HXL3_sign_search(const HXL3_geo_3d& curve, double root_tolerance, double acceptable_tolerance,
                   bool tells_what_is_ahead, bool accepts_end)
      : curve_(curve),
        range_(curve.parameter_range()),
        root_(root_tolerance),
        acceptable_(acceptable_tolerance),
        tells_what_is_ahead_(tells_what_is_ahead),
        accepts_end_(tells_what_is_ahead && accepts_end && !range_.periodic) {}
  ~HXL3_sign_search() = default;

 private:
  struct walk {
    double t;
    double value;
    int sense;
    double way_left;
    std::optional<double> greatest = {};  // the first place with the greatest distance

    // From which a place is seen before and after it was passed.
    HXL3_discontinuity_side near_side() const { return sense > 0 ? HXL3_DS_LOWER : HXL3_DS_UPPER; }
    HXL3_discontinuity_side far_side() const { return sense > 0 ? HXL3_DS_UPPER : HXL3_DS_LOWER; }
  };

  // Not a number where the condition can't be stated. Where it tells what is ahead, it is positive if that
  // lies upwards.
  virtual double value(double t, HXL3_discontinuity_side side) const = 0;

  std::optional<double> advance(walk& w, double longest) const;
  std::optional<double> end_for_what_lies_beyond(const walk& w) const;
  std::optional<double> root_between(walk a, walk b) const;

  const HXL3_geo_3d& curve_;
  const HXL3_parameter_range range_;
  const double root_;
  const double acceptable_;
  const bool tells_what_is_ahead_;
  const bool accepts_end_;
};
