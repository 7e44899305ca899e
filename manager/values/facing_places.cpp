/*
 * Finds pairs of parameters at which two values nearly face each other. For two cones a closed
 * form answers directly. Otherwise a short-lived collector goes through the cells: of the other
 * value alone when one is a cone, of both in all combinations when none is. Each candidate passes
 * through one filter, which drops it or keeps it with an error, and the result is sorted by that
 * error. A separate test tells whether two such pairs of parameters are practically the same.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/normal_search.h"
#include "values/place_search.h"

// Collects places at which the two nearly have a common normal.
class HXL3_place_search::facing {
 public:
  explicit facing(const HXL3_place_search& search) : search_(search) {}

  void offer_on_cone(double a_bit);
  void offer_by_cells();
  std::vector<places_at> nearest_first();

 private:
  struct offered {
    double error;
    places_at at;
  };

  void offer(const places_at& at, const std::array<HXL3_surface_evaluation, 2>& now, const HXL3_vec_3d& gap,
             const HXL3_vec_3d& across, double size);

  const HXL3_place_search& search_;
  std::vector<offered> found_;
};

// By how much the second one lies beside the normal, and the tangents lean.
void HXL3_place_search::facing::offer(const places_at& at, const std::array<HXL3_surface_evaluation, 2>& now,
                                      const HXL3_vec_3d& gap, const HXL3_vec_3d& across, double size) {
  constexpr double most_lean = 0.6;
  const HXL3_dir_3d normal = unit(length(across) > 0.0 ? across : gap);
  // The allowance grows with the distance: 10 ahead and 3 aside at size 1 give 3 / (1 + 6) = 0.43,
  // which passes and adds 0.18 to the error.
  const double ahead = dot(gap, normal),
               aside = length(gap - ahead * normal) / (size + most_lean * std::abs(ahead));
  double error = aside * aside;
  if (!(aside <= 1.0)) return;  // also where it isn't defined
  for (const int end : {0, 1})
    for (int i = 0; i < search_.place_of(end).count(); ++i) {
      const HXL3_vec_3d& along = i == 0 ? now[end].u : now[end].v;
      const double lean = std::abs(dot(along, normal));
      // The cosine between tangent and normal may reach 0.6. A tangent of length 0 neither rejects
      // the pair here nor divides by zero below.
      if (lean > most_lean * length(along)) return;
      if (lean > 0.0) error += lean * lean / dot(along, along);
    }
  found_.push_back({error, at});
}

void HXL3_place_search::facing::offer_on_cone(double a_bit) {
  const int cone_end = search_.cone_end_, end = 1 - cone_end;
  const HXL3_moving_place &cone = search_.place_of(cone_end), &other = search_.place_of(end);
  for (const cell& each : search_.ends_[end].cells) {
    std::array<HXL3_surface_evaluation, 2> now;
    now[end] = other.moved(each.middle);
    std::vector<HXL3_endless_cone::nearest_place> nearest{search_.next_on_cone(now[end].point, {})};
    // For a line the cone gives its facing places, which may be several or none, instead of the
    // single nearest one.
    if (other.slide_count() == 1)
      nearest = search_.cone_->facing_places({now[end].point, unit(other.slide(0))}, a_bit);
    for (const HXL3_endless_cone::nearest_place& on_cone : nearest) {
      if (on_cone.is_apex) continue;
      places_at at;
      at[end] = each.at;
      at[cone_end] = cone.parameters_on_cone(on_cone.point);
      // With the normal passed as the gap too, nothing lies aside, and only the lean of the
      // tangents counts.
      offer(at, now, on_cone.normal, on_cone.normal, each.radius);
      if (other.count() + other.slide_count() > 0) continue;
      double& around = at[cone_end][1];  // a ball also has a normal with the ruling across the axis
      // Half a turn, in the direction that keeps the angle within -pi to pi: 3/4 pi becomes -1/4
      // pi. The first parameter stays as it is.
      around += around > 0.0 ? -std::numbers::pi : std::numbers::pi;
      offer(at, now, on_cone.normal, on_cone.normal, each.radius);
    }
  }
}

void HXL3_place_search::facing::offer_by_cells() {
  const std::array ends{&search_.place_of(0), &search_.place_of(1)};
  const std::vector<cell>& seconds = search_.ends_[1].cells;
  std::vector<HXL3_surface_evaluation> on_second;
  // Evaluated once in advance, as each of these is paired with every first cell: 64 and 64 cells
  // take 128 evaluations instead of 4160.
  for (const cell& each : seconds) on_second.push_back(ends[1]->moved(each.middle));
  for (const cell& first : search_.ends_[0].cells) {
    std::array now{ends[0]->moved(first.middle), HXL3_surface_evaluation()};
    for (std::size_t i = 0; i < seconds.size(); ++i) {
      const cell& second = seconds[i];
      now[1] = on_second[i];
      // The middles only stand for their cells, so the permitted offset grows with both radii: 0.2
      // and 0.4 give a size of 0.9.
      offer({first.at, second.at}, now, second.now - first.now,
            search_.free_->across(HXL3_normal_across(ends, now)), 1.5 * (first.radius + second.radius));
    }
  }
}

std::vector<HXL3_place_search::places_at> HXL3_place_search::facing::nearest_first() {
  std::ranges::sort(found_, {}, &offered::error);
  std::vector<places_at> places;
  for (const offered& each : found_) places.push_back(each.at);
  return places;
}

std::vector<HXL3_place_search::places_at> HXL3_place_search::facing_places() {
  see_cells();
  const double a_bit = 1e5 * HXL3_linear_resolution();  // an apex doesn't tell on which ruling it is meant
  if (place_of(0).is_cone() && place_of(1).is_cone()) {
    std::vector<places_at> places;
    const HXL3_endless_cone second(place_of(1));
    for (const bool is_within : {false, true})
      for (const auto& [on_first, on_second] : cone_->facing_places(second, a_bit, is_within))
        places.push_back(
            {place_of(0).parameters_on_cone(on_first), place_of(1).parameters_on_cone(on_second)});
    return places;
  }
  facing found(*this);
  cone_ ? found.offer_on_cone(a_bit) : found.offer_by_cells();
  return found.nearest_first();
}

bool HXL3_place_search::are_beside(const places_at& a, const places_at& b) const {
  const auto is_at_apex = [&](int end, const places_at& at) {
    return place_of(end).is_cone() &&
           at[end][0] < place_of(end).pieces_of(0).front().low + HXL3_linear_resolution();
  };
  for (const int end : {0, 1}) {
    if (is_at_apex(end, a) || is_at_apex(end, b)) return false;  // on whichever ruling
    for (int i = 0; i < place_of(end).count(); ++i) {
      const std::vector<HXL3_moving_place::piece>& pieces = place_of(end).pieces_of(i);
      // On a closed range the way past the end counts too: with a length of 2 pi, 0.1 and 6.2 are
      // 6.1 apart, but only 0.18 the other way. An endless range has no such second way, and its
      // tolerance is absolute.
      const double whole = pieces.back().high - pieces.front().low, way = std::abs(a[end][i] - b[end][i]);
      if (std::min(way, std::abs(way - whole)) > HXL3_slight * (std::isfinite(whole) ? whole : 1.0))
        return false;
    }
  }
  return true;
}
