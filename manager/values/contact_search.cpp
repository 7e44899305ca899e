#include "values/contact_search.h"

#include <algorithm>
#include <cmath>

#include "foundation/tolerance.h"

using taken_by = HXL3_moving_place::taken_by;

HXL3_moving_contact::HXL3_moving_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                         const HXL3_contact& contact)
    : places_{{{first, taken_by::core}, {second, taken_by::core}}}, contact_(contact) {}

void HXL3_moving_contact::move(int end, const HXL3_transform_3d& motion, double radius) {
  places_[end].move(motion);
  places_[end].change_radius(radius);
}

namespace {

HXL3_nearest_places between_boundaries(const HXL3_places_on_normal& normal, const std::array<int, 2>& sides,
                                       double radius1, double radius2) {
  const double out1 = sides[0] * radius1, out2 = sides[1] * radius2;
  return {normal.points[0] + out1 * normal.way, normal.points[1] - out2 * normal.way, normal.way,
          normal.ahead - out1 - out2, normal.at};
}

}  // namespace

std::optional<HXL3_nearest_places> HXL3_moving_contact::places() {
  const std::optional<HXL3_places_on_normal> normal =
      HXL3_find_common_normal(places_[0], places_[1], contact_.at, true);
  if (!normal) return std::nullopt;
  contact_.at = normal->at;
  return between_boundaries(*normal, contact_.sides, places_[0].radius(), places_[1].radius());
}

namespace {

struct candidate {
  HXL3_contact contact;
  HXL3_nearest_places places;
};

std::vector<candidate> find_candidates(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                       const HXL3_contact_test& is_asked_for) {
  constexpr int most_searches = 60;
  HXL3_place_search search(first, second, taken_by::core, true);
  const double r1 = search.place_of(0).radius(), r2 = search.place_of(1).radius();
  std::vector<HXL3_place_search::places_at> tried;
  std::vector<candidate> found;
  int searches = 0;
  const HXL3_place_search::result nearest = search.nearest();
  std::vector<HXL3_place_search::places_at> starts = search.facing_places();
  starts.insert(starts.begin(), {nearest.places[0].at, nearest.places[1].at});
  for (const HXL3_place_search::places_at& start : starts) {
    if (std::ranges::any_of(tried, [&](const auto& at) { return search.are_beside(start, at); })) continue;
    if (++searches > most_searches) break;
    tried.push_back(start);
    const std::optional<HXL3_places_on_normal> normal =
        HXL3_find_common_normal(search.place_of(0), search.place_of(1), start, true);
    if (!normal) continue;
    tried.push_back(normal->at);
    for (const int side1 : {1, -1})
      for (const int side2 : {1, -1}) {
        if ((side1 < 0 && r1 == 0.0) || (side2 < 0 && r2 == 0.0)) continue;
        const HXL3_contact contact{normal->at, {side1, side2}};
        const HXL3_nearest_places places = between_boundaries(*normal, contact.sides, r1, r2);
        if (is_asked_for(places)) found.push_back({contact, places});
      }
  }
  std::ranges::sort(found, {}, [](const candidate& c) { return std::abs(c.places.apart); });
  return found;
}

// Once they touch there, a bit further apart they don't meet at all.
bool cut_elsewhere(HXL3_moving_pair& pair, const HXL3_nearest_places& there, double radius) {
  const double a_bit = 1e4 * HXL3_linear_resolution();
  return std::ranges::none_of(std::array{a_bit, -a_bit}, [&](double off) {
    pair.move(1, HXL3_transform_3d::translation_by((off - there.apart) * there.way), radius);
    return pair.nearest_places().apart > 0.9 * a_bit;
  });
}

}  // namespace

std::optional<HXL3_contact> HXL3_find_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                              const HXL3_contact_test& is_asked_for) {
  constexpr double nearly = 0.05;
  const std::vector<candidate> found = find_candidates(first, second, is_asked_for);
  if (found.empty()) return std::nullopt;
  const double least = std::abs(found.front().places.apart);
  if (HXL3_is_zero_length(least)) return found.front().contact;
  HXL3_moving_pair pair(first, second);
  const double radius = second.cyl()   ? second.cyl()->radius
                        : second.sph() ? second.sph()->radius
                        : second.cir() ? second.cir()->radius
                                       : 0.0;
  for (const candidate& each : found)
    if (!cut_elsewhere(pair, each.places, radius))
      return least < nearly * std::abs(each.places.apart) ? found.front().contact : each.contact;
  return found.front().contact;
}
