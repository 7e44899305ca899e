#pragma once

#include <limits>
#include <map>
#include <optional>
#include <vector>

#include "preproc/certain_ties.h"
#include "preproc/parallel_registry.h"

// A difference that may only come from rounding what was drawn, along a way of this length.
double HXL3_near_length(double length);

// Whether its ends have a known distance along the direction, or at least one that they don't exceed.
bool HXL3_counts_along(const HXL3_certain_tie& each, const HXL3_parallel_class& along);

// Bodies lie in line along a direction that they share, each either way, and each before or behind the
// others. Where one can be seen from its neighbours is found out together: whatever hangs on one or two
// others is taken out, and these see each other past it. So a ring takes no longer than its bodies one by
// one.
class HXL3_line_up {
 public:
  struct place {
    double way = 1.0;                // or -1: how it looks
    double least = 0.0, most = 0.0;  // where its origin is
  };
  using places = std::vector<place>;

  HXL3_line_up(const std::vector<HXL3_certain_tie>& ties, const HXL3_parallel_class& along,
               const std::vector<int>& kept = {});

  // False when it is certain that there is no way.
  bool can_be();

  // How far two ends on bodies that were kept can be apart, at least and at most. None where they don't see
  // each other.
  HXL3_ranges find_apart(const HXL3_certain_tie::end& from, const HXL3_certain_tie::end& to,
                         const HXL3_parallel_class& along) const;

  struct wish {
    double way = 1.0, at = 0.0;
    bool is_way_known = false;
  };
  // For each body on the direction, in their order. Of them so many may have others than the nearest places.
  void start_near(std::vector<wish> wishes, int others);
  // The next places for all, and how many may still have others. None when there are no more, or it takes
  // long.
  std::optional<std::vector<wish>> find_next();
  int others_left() const { return others_left_; }

 private:
  // A body, and where those see it that are placed before it. All are numbered as on the direction.
  struct step {
    int body;
    std::map<int, places> seen_from;
    places open = {};       // while it is placed, the nearest first
    std::size_t tried = 0;  // so many of these
  };

  void add(const HXL3_certain_tie& each, const HXL3_parallel_class& along, double rounding);
  bool see(int from, int to, places where);  // false when that can't be
  bool take_out_simple(std::vector<bool> stays);
  void order_others(bool is_first_known);
  bool place_up_to(std::size_t end);
  bool place_last_elsewhere();
  places places_of(const step& next) const;

  std::vector<std::map<int, places>> sights_;  // from each body to its neighbours
  std::vector<step> order_;                    // the first one is placed first
  std::size_t tangled_ = 0;                    // so many of them have to be tried
  std::size_t placed_ = 0;
  bool can_be_ = true;
  std::vector<place> found_;
  std::vector<wish> wishes_;
  double rounding_ = 0.0;  // of all places together
  int steps_left_ = 0, others_left_ = std::numeric_limits<int>::max();
};

// Bodies that share three directions square to each other are only shifted against one another. So it is
// known how far two points on them can be apart along each of these, and two axes along two of them.
struct HXL3_part_of_gap {
  const HXL3_parallel_class* along;
  HXL3_ranges apart;
};
// None where that doesn't tell the gap.
std::vector<HXL3_part_of_gap> HXL3_find_parts_of_gap(const HXL3_certain_tie& of,
                                                     const std::vector<HXL3_certain_tie>& ties,
                                                     const std::vector<HXL3_parallel_class>& shared);
// What the others leave of the gap for this part.
HXL3_ranges HXL3_find_rest_for(const HXL3_part_of_gap& part, const std::vector<HXL3_part_of_gap>& all,
                               double gap);
