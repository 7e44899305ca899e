#pragma once

#include <array>
#include <limits>
#include <optional>
#include <vector>

#include "linked/certain_ties.h"
#include "linked/shared_directions.h"

struct HXL3_range {
  double least = 0.0, most = std::numeric_limits<double>::infinity();

  bool contains(double size) const { return least <= size && size <= most; }
};
using HXL3_ranges = std::vector<HXL3_range>;  // in one of them

class HXL3_shifted_blocks;
struct HXL3_way_round;

// What is seen of the ways between the ends of ties: how far they turn, how far they lead, or how far along
// or across a direction. All that leads round a ring limits what its last tie can ask.
class HXL3_ways_round {
 public:
  enum kind { turn, whole, along, across };

  HXL3_ways_round(kind of, const std::vector<HXL3_certain_tie>& ties,
                  const HXL3_shared_direction* direction = nullptr,
                  const HXL3_shifted_blocks* blocks = nullptr);

  bool tells(const HXL3_certain_tie& asked) const;
  // How far it can be from one end to the other, as the others tell.
  HXL3_ranges reach(const HXL3_certain_tie& asked) const;
  HXL3_ranges reach_in_line(const HXL3_certain_tie& asked) const;

 private:
  struct seen {
    const HXL3_certain_tie* by;
    double size;
    bool is_exact;  // and not only no more than that
    std::array<int, 2> blocks;
  };

  std::optional<double> size_of(const HXL3_certain_tie& each) const;
  bool is_exact(const HXL3_certain_tie& each) const;
  int block_of(int body) const;
  double between(const HXL3_certain_tie::end& a, const HXL3_certain_tie::end& b) const;  // on one body
  bool leads_on(const HXL3_certain_tie::end& from, const HXL3_certain_tie::end* to) const;
  bool tells_least(const HXL3_certain_tie::end& end, const HXL3_certain_tie& asked) const;
  void go_on(HXL3_way_round& way, const HXL3_certain_tie::end& from, const HXL3_certain_tie::end& to,
             const HXL3_certain_tie& asked) const;
  std::vector<HXL3_way_round> go_round(const HXL3_certain_tie& asked) const;

  const kind of_;
  const HXL3_shared_direction* const direction_;
  const HXL3_shifted_blocks* const blocks_;
  std::vector<seen> ties_;
};

// Bodies that share three directions square to each other can only be shifted against one another. So what
// lies between two places on them is told along each of these.
class HXL3_shifted_blocks {
 public:
  // With what is seen along each direction.
  HXL3_shifted_blocks(const HXL3_shared_directions& directions, const std::vector<HXL3_ways_round>& ahead);

  bool are_any() const { return are_any_; }
  // The same number for all that are shifted against this one; across a direction, only those that share it.
  int block_of(int body, const HXL3_shared_direction* across) const;
  // How far one place is from the other, or how far across the direction.
  HXL3_ranges between(const HXL3_certain_tie::end& a, const HXL3_certain_tie::end& b,
                      const HXL3_shared_direction* across) const;

 private:
  using square = std::array<int, 3>;  // of the directions
  std::optional<square> find_square(int body) const;

  const HXL3_shared_directions& directions_;
  const std::vector<HXL3_ways_round>& ahead_;
  std::vector<square> squares_;
  std::vector<int> on_;  // which of these a body has; -1 where none
  bool are_any_ = false;
};
