#pragma once

#include <utility>
#include <vector>

#include "nodes/dimensions/d_node.h"

// The sides on which constraints hold. All constraints of a model together may have told them, so they come
// back after trials with others.
class HXL3_kept_sides {
 public:
  void keep(HXL3_d_node& d) {
    if (const HXL3_dimension_data* record = d.dimension_data())
      sides_.push_back(
          {&d, record->half_space_pair, record->centre_half_space_pair, record->alignment_value});
  }
  void restore() const {
    for (const sides& each : sides_) {
      HXL3_dimension_data& record = *each.d->dimension_data();
      record.half_space_pair = each.pair;
      record.centre_half_space_pair = each.centre_pair;
      record.alignment_value = each.alignment;
    }
  }

 private:
  struct sides {
    HXL3_d_node* d;
    HXL3_half_space_pair pair, centre_pair;
    HXL3_alignment_value alignment;
  };
  std::vector<sides> sides_;
};
