#pragma once

#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"

// Places of bodies, and sides of their constraints.
struct HXL3_kept_state {
  explicit HXL3_kept_state(const HXL3_linked_bodies& linked) : places(linked), sides(linked.constraints) {}
  void put_back() const {
    places.put_back();
    sides.restore();
  }

  HXL3_kept_places places;
  HXL3_kept_sides sides;
};

// Tries other places for bodies. Its destructor returns them to where they were, unless the result is kept.
class HXL3_trial {
 public:
  explicit HXL3_trial(const HXL3_linked_bodies& linked) : before(linked) {}
  ~HXL3_trial() {
    if (!is_kept_) before.put_back();
  }
  HXL3_trial(const HXL3_trial&) = delete;
  HXL3_trial& operator=(const HXL3_trial&) = delete;

  const HXL3_kept_state before;

  bool keep(bool is_found) { return is_kept_ = is_found; }

 private:
  bool is_kept_ = false;
};

// Looks for another solution, and keeps it if the total motion is clearly less: by default, by more than
// rounding errors.
template <typename Find>
bool HXL3_find_nearer(const HXL3_linked_bodies& linked, double size, Find find,
                      double most = 1.0 - HXL3_negligible) {
  const double before = HXL3_total_motion(linked.bodies, size);
  HXL3_trial nearer(linked);
  return nearer.keep(find() && HXL3_total_motion(linked.bodies, size) < most * before);
}
