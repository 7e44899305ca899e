/*
 * Checks whether a dimension is measured at the nearest pair of places, and otherwise moves it to
 * the nearest pair found by sampling. The check passes both places, with the parameters they have
 * now, to HXL3_is_least_distance. The search compares the samples of one geometry with those of
 * the other and keeps the pair least apart. Both leave out the direction in which an end slides
 * freely. The search stops at the sampling grid, so it yields a start near the nearest place, not
 * the exact one.
 */
#include "numeric/rows/nearest_places.h"

#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "numeric/equation_system.h"
#include "numeric/rows/row_place.h"
#include "values/least_distance.h"

using extent = HXL3_row_place::extent;

namespace {

// Two places between which it makes no difference how far one slides along a line or sweep. Surfaces and
// planes that face each other otherwise aren't looked at.
class place_pair {
 public:
  // Keeps pointers, so both places must outlive the pair. If both slide, the direction of the
  // first is used.
  place_pair(const HXL3_row_place& first, const HXL3_row_place& second)
      : places_{&first, &second},
        sliding_(first.slides()    ? &first
                 : second.slides() ? &second
                                   : nullptr) {}

  bool can_be_told() const {
    const auto is_told = [](const HXL3_row_place* place) { return place->kind != extent::plane; };
    return is_told(places_[0]) && is_told(places_[1]) && !(places_[0]->slides() && places_[1]->slides());
  }
  // Drops the part along the sliding direction. Sliding along (0, 0, 1), the vector (3, 4, 12)
  // becomes (3, 4, 0), so the places count as 5 apart.
  HXL3_vec_3d across(const HXL3_vec_3d& v) const {
    return sliding_ ? v - dot(v, sliding_->end->direction) * sliding_->end->direction : v;
  }

  bool are_nearest() const;
  struct parameters {
    std::array<double, 2> of_first{}, of_second{};
  };
  parameters nearest() const;

 private:
  std::array<const HXL3_row_place*, 2> places_;
  const HXL3_row_place* sliding_;
};

// A periodic range has no ends. With a range from 0 to 1, both 1.0 and 1.2 count as at the end.
bool is_at_end(const HXL3_row_number& t) {
  return !t.range().periodic && (t.value() <= t.range().low || t.value() >= t.range().high);
}

HXL3_movable_place movable(const HXL3_row_place& place) {
  const auto& [u, v, none] = place.numbers;
  if (!place.has_parameters()) return place.end->point;
  if (place.kind == extent::surface) {
    HXL3_movable_place at = place.end->surface_at(u.value(), v.value(), u.side(), v.side());
    for (const int i : {1, 0})
      if (is_at_end(place.numbers[i])) at.hold(i);
    return at;
  }
  HXL3_movable_place at = place.end->curve_at(u.value(), u.side());
  if (is_at_end(u)) at.hold(0);
  return at;
}

bool place_pair::are_nearest() const {
  constexpr double least_bend = 0.01;  // with less, it would be another place a little further off
  const HXL3_vec_3d along = sliding_ ? HXL3_vec_3d(sliding_->end->direction) : HXL3_vec_3d();
  return HXL3_is_least_distance(movable(*places_[0]), movable(*places_[1]), along, least_bend);
}

// Some of the places on a geometry.
struct samples {
  // Both vectors run in step: index i is the same sample in each. There is always at least one,
  // which nearest() relies on when it reads the first.
  std::vector<std::array<double, 2>> parameters;
  std::vector<HXL3_vec_3d> points;

  explicit samples(const HXL3_row_place& place) {
    const auto& [u, v, none] = place.numbers;
    const auto at = [](const HXL3_row_number& t, int i, int count) {
      return std::lerp(t.range().low, t.range().high, static_cast<double>(i) / count);
    };
    // This gives 65 samples on a curve and 21 * 21 = 441 on a surface. Two surfaces thus take
    // 194481 comparisons, so finer steps soon become costly.
    constexpr int along_curve = 64, along_surface = 20;
    if (place.kind == extent::surface) {
      for (int i = 0; i <= along_surface; ++i)
        for (int k = 0; k <= along_surface; ++k) {
          parameters.push_back({at(u, i, along_surface), at(v, k, along_surface)});
          points.push_back(place.end->surface_at(parameters.back()[0], parameters.back()[1]).point);
        }
    } else if (place.has_parameters()) {
      for (int i = 0; i <= along_curve; ++i) {
        parameters.push_back({at(u, i, along_curve)});
        points.push_back(place.end->curve_at(parameters.back()[0]).point);
      }
    } else {
      // A place without parameters is a single sample whose parameters are zeros; they are never
      // written back, since its parameter_count() is 0.
      parameters.emplace_back();
      points.push_back(place.end->point);
    }
  }
};

place_pair::parameters place_pair::nearest() const {
  const samples on_first(*places_[0]), on_second(*places_[1]);
  parameters nearest{on_first.parameters[0], on_second.parameters[0]};
  double least = std::numeric_limits<double>::infinity();
  for (std::size_t i = 0; i < on_first.points.size(); ++i)
    for (std::size_t k = 0; k < on_second.points.size(); ++k) {
      const double apart = length(across(on_second.points[k] - on_first.points[i]));
      // Written so that a distance that is not a number is passed over too. Of equal distances the
      // first one found stays.
      if (!(apart < least)) continue;
      least = apart;
      nearest = {on_first.parameters[i], on_second.parameters[k]};
    }
  return nearest;
}

}  // namespace

bool HXL3_are_nearest(const HXL3_row_place& first, const HXL3_row_place& second) {
  const place_pair pair(first, second);
  return pair.can_be_told() && pair.are_nearest();
}

bool HXL3_go_to_nearest(HXL3_equation_system& system, HXL3_d_node& d, const HXL3_row_place& first,
                        const HXL3_row_place& second) {
  const place_pair pair(first, second);
  if (pair.are_nearest()) return false;
  const place_pair::parameters nearest = pair.nearest();
  for (const auto& [place, parameters] :
       {std::pair{&first, nearest.of_first}, {&second, nearest.of_second}}) {
    // The places needn't come in the order of the dimension's nodes, so the node is found by its
    // geometry.
    const bool is_first_end = d.g_node_1()->geometry.get() == &place->end->geometry();
    for (int i = 0; i < place->parameter_count(); ++i) {
      HXL3_solved_number& t = system.parameter(d, is_first_end ? *d.g_node_1() : *d.g_node_2(), i);
      // The change is a difference: to get from 0.2 to 0.75 it is 0.55.
      t.change(parameters[i] - t.value);
    }
  }
  return true;
}
