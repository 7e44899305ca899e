#pragma once

#include <functional>
#include <optional>

#include "values/contact.h"
#include "values/nearest_places.h"
#include "values/normal_search.h"

// Two values that may move, at a place where they touch or will.
class HXL3_moving_contact {
 public:
  HXL3_moving_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second, const HXL3_contact& contact);

  // See HXL3_moving_pair.
  void move(int end, const HXL3_transform_3d& motion, double radius);
  // How far they are apart there, below 0 where they cut each other. None when they have no common normal
  // next to the last one.
  std::optional<HXL3_nearest_places> places();
  HXL3_contact& contact() { return contact_; }  // where it was at last
  const HXL3_contact& contact() const { return contact_; }

 private:
  std::array<HXL3_moving_place, 2> places_;
  HXL3_contact contact_;
  // As it moves on, it leans little more than it did at first: who looks there next has to find it, too.
  double most_lean_ = HXL3_rounded_lean;
};

// Where two values touch when one of them is shifted as little as possible. They cut each other nowhere then,
// if they can, unless they nearly touch at another place. None when they would have to turn, nor on a
// straight line: any turn would end that.
using HXL3_contact_test = std::function<bool(const HXL3_nearest_places&)>;
std::optional<HXL3_contact> HXL3_find_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                              const HXL3_contact_test& is_asked_for);
