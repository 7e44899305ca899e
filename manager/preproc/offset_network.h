#pragma once

#include <array>
#include <limits>
#include <map>
#include <optional>
#include <vector>

#include "preproc/feature_relations.h"
#include "preproc/parallel_registry.h"

// Lengths of this size that differ by less may be equal: the errors of a search and of about ten constraints,
// each within the resolution, add up.
double HXL3_near_length(double length);

// Whether the gap counts along this direction: as it is, or as an upper bound.
bool HXL3_has_gap_along(const HXL3_feature_relation& each, const HXL3_parallel_class& along);

// Along a direction that bodies share, each of them has one of two senses and an offset. Distances allow
// ranges of the difference between two offsets. Whether all have a solution is found in two steps: a body
// with at most two neighbours is eliminated, which gives ranges between these; for the remaining bodies, all
// ranges are tried with backtracking. So the time for a loop is proportional to its length.
class HXL3_offset_network {
 public:
  struct position {
    double sense = 1.0, offset = 0.0;
    bool is_sense_known = false;
  };
  // A search starts from the positions of all bodies, in the order of the parallel class.
  HXL3_offset_network(const std::vector<HXL3_feature_relation>& relations, const HXL3_parallel_class& along,
                      const std::vector<int>& kept = {}, std::vector<position> start = {});

  bool is_feasible();  // also when in doubt

  // Least and greatest distances between features of two bodies that were kept. None where nothing connects
  // these.
  HXL3_ranges find_distances(const HXL3_feature& from, const HXL3_feature& to,
                             const HXL3_parallel_class& along) const;

  // All bodies take the range that is nearest to their start, but for so many exceptions.
  void begin_search(int exceptions);
  // The next solution, and how many exceptions are left then. None when there are no more, or it takes long.
  std::optional<std::vector<position>> find_next();
  int exceptions_left() const { return exceptions_left_; }

  // Of one body, as another one sees it. Both senses are relative to those at the start.
  struct range {
    double sense = 1.0;
    double least = 0.0, most = 0.0;  // of its offset
    // The number of eliminated bodies between both that are flipped: while the other body has its sense at
    // the start, and while it is flipped.
    std::array<int, 2> flips = {};
  };
  using ranges = std::vector<range>;

 private:
  // A body, with its ranges as seen from each neighbour before it. Bodies are numbered as in the parallel
  // class.
  struct step {
    int body;
    std::map<int, ranges> seen_from;
    ranges open = {};       // the nearest first
    std::size_t tried = 0;  // the number of these that have been tried
  };

  void add(const HXL3_feature_relation& each, const HXL3_parallel_class& along, double rounding);
  bool restrict(int from, int to, ranges allowed);  // false when nothing is left
  bool eliminate(std::vector<bool> stays);
  void order_rest(bool is_first_known);
  bool place_up_to(std::size_t end);
  bool backtrack();
  ranges find_open_ranges(const step& next) const;

  std::vector<std::map<int, ranges>> neighbours_;  // of each body
  std::vector<step> order_;
  std::size_t core_size_ = 0;  // the first steps, of bodies that couldn't be eliminated
  std::size_t placed_ = 0;
  bool is_feasible_ = true;
  std::vector<range> found_;
  std::vector<position> start_;
  double rounding_ = 0.0;  // of all ranges together
  int steps_left_ = 0, exceptions_left_ = std::numeric_limits<int>::max();
};

// Bodies that share three perpendicular directions are only translated against each other. Then a distance of
// points has a component along each of these, and that of two parallel axes along two.
struct HXL3_gap_component {
  const HXL3_parallel_class* along;
  HXL3_ranges ranges;
};
// None where the components don't determine the gap.
std::vector<HXL3_gap_component> HXL3_find_gap_components(const HXL3_feature_relation& of,
                                                         const std::vector<HXL3_feature_relation>& relations,
                                                         const std::vector<HXL3_parallel_class>& shared);
// The ranges of one component that follow from the gap and all other components (Pythagoras).
HXL3_ranges HXL3_find_rest_for(const HXL3_gap_component& component,
                               const std::vector<HXL3_gap_component>& all, double gap);
