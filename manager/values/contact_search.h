#pragma once

#include <functional>
#include <optional>

#include "values/closest_pair.h"
#include "values/common_normal_search.h"
#include "values/contact.h"

// The distance of two moving values at a contact, which is tracked by its common normal.
class HXL3_moving_contact {
 public:
  HXL3_moving_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second, const HXL3_contact& contact);

  void move(int end, const HXL3_transform_3d& motion, double radius);  // see HXL3_moving_pair
  // The distance is negative where the values intersect. None when there is no common normal near the last
  // one.
  std::optional<HXL3_closest_pair> closest_pair();
  HXL3_contact& contact() { return contact_; }  // as last found
  const HXL3_contact& contact() const { return contact_; }

 private:
  std::array<HXL3_moving_shape, 2> shapes_;
  HXL3_contact contact_;
  // Accepted error of the normal. Later ones may be little larger than the first, so that a new search from
  // the same contact finds it too.
  double most_error_ = HXL3_rounded_normal_error;
};

// The contact that the shortest translation leads to. One at which the values intersect nowhere else is
// preferred, unless another is much closer. None when the values have to be rotated, or touch at a point of a
// straight line, where any rotation would end the contact.
using HXL3_contact_test = std::function<bool(const HXL3_closest_pair&)>;
std::optional<HXL3_contact> HXL3_find_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                              const HXL3_contact_test& is_acceptable);
