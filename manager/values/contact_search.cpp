#include "values/contact_search.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "values/endless_cone.h"
#include "values/touching_places.h"

using taken_by = HXL3_moving_place::taken_by;

HXL3_moving_contact::HXL3_moving_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                         const HXL3_contact& contact)
    : places_{{{first, taken_by::core}, {second, taken_by::core}}}, contact_(contact) {}

void HXL3_moving_contact::move(int end, const HXL3_transform_3d& motion, double radius) {
  places_[end].move(motion);
  places_[end].change_radius(radius);
}

namespace {

bool are_cone_and_ball(const HXL3_moving_place& cone, const HXL3_moving_place& ball) {
  return cone.is_cone() && ball.value().sph();
}

// A ball that lies deep in a cone cuts the other walls when it touches one. So it comes up to its seat, where
// it touches all. Answers its way back from there.
std::optional<HXL3_vec_3d> way_from_seat(const HXL3_moving_place& cone, const HXL3_moving_place& ball,
                                         const HXL3_vec_3d& wall, const HXL3_vec_3d& centre,
                                         const HXL3_vec_3d& centre_there) {
  if (!are_cone_and_ball(cone, ball)) return std::nullopt;
  const HXL3_endless_cone walls(cone);
  if (!walls.is_across(wall, centre_there)) return std::nullopt;
  return centre - walls.seat(ball.radius());
}

HXL3_nearest_places between_boundaries(const HXL3_moving_place& first, const HXL3_moving_place& second,
                                       const HXL3_places_on_normal& normal, const std::array<int, 2>& sides) {
  const double out1 = sides[0] * first.radius(), out2 = sides[1] * second.radius();
  const auto& [at, points, way, ahead, lean] = normal;
  HXL3_nearest_places there{points[0] + out1 * way, points[1] - out2 * way, way, ahead - out1 - out2, at};
  const HXL3_vec_3d closing = there.apart * way;
  if (const auto back = way_from_seat(first, second, points[0], points[1], points[1] - closing))
    there.second = there.first + *back;
  else if (const auto forth = way_from_seat(second, first, points[1], points[0], points[0] + closing))
    there.first = there.second + *forth;
  else
    return there;
  there.apart = distance(there.first, there.second);
  if (!HXL3_is_zero_length(there.apart)) there.way = unit(there.second - there.first);
  return there;
}

HXL3_nearest_places until_they_touch(const HXL3_touching_places& found, const std::array<int, 2>& sides,
                                     double radius1, double radius2) {
  const double apart = length(found.gap);
  return {found.points[0] + sides[0] * radius1 * found.normal,
          found.points[1] - sides[1] * radius2 * found.normal,
          HXL3_is_zero_length(apart) ? found.normal : unit(found.gap), apart, found.at};
}

}  // namespace

std::optional<HXL3_nearest_places> HXL3_moving_contact::places() {
  const double r1 = places_[0].radius(), r2 = places_[1].radius();
  if (contact_.is_at_end) {
    const std::optional<HXL3_touching_places> touching = HXL3_find_touching_places(
        places_[0], places_[1], contact_.at, contact_.sides[0] * r1 + contact_.sides[1] * r2);
    if (!touching) return std::nullopt;
    contact_.at = touching->at;
    const HXL3_nearest_places there = until_they_touch(*touching, contact_.sides, r1, r2);
    if (touching->is_at_end && !HXL3_is_zero_length(there.apart)) return there;
  }
  // For these, where the normal starts has a closed form.
  for (const int end : {0, 1})
    if (const HXL3_moving_place& cone = places_[end], &ball = places_[1 - end]; are_cone_and_ball(cone, ball))
      contact_.at[end] = cone.foot_on_cone(ball.centre());
  const std::optional<HXL3_places_on_normal> normal =
      HXL3_find_common_normal(places_[0], places_[1], contact_.at, true, most_lean_);
  if (!normal) return std::nullopt;
  most_lean_ = std::min(most_lean_, std::max(normal->lean, 0.1 * HXL3_rounded_lean));
  contact_.at = normal->at;
  return between_boundaries(places_[0], places_[1], *normal, contact_.sides);
}

namespace {

struct candidate {
  HXL3_contact contact;
  HXL3_nearest_places places;
  HXL3_dir_3d normal;
};

bool has_end(const HXL3_moving_place& place) {
  for (int i = 0; i < place.count(); ++i)
    if (!place.pieces_of(i).front().is_closed) return true;
  return false;
}

class contact_search {
 public:
  contact_search(const HXL3_geo_3d& first, const HXL3_geo_3d& second, const HXL3_contact_test& is_asked_for)
      : is_asked_for_(is_asked_for),
        search_(first, second, taken_by::core, true),
        radius1_(search_.place_of(0).radius()),
        radius2_(search_.place_of(1).radius()) {}

  // The nearest ones first.
  std::vector<candidate> run() {
    constexpr int most_normals = 60, most_ends = 4;
    const HXL3_place_search::result nearest = search_.nearest();
    std::vector<HXL3_place_search::places_at> starts = search_.facing_places();
    starts.insert(starts.begin(), {nearest.places[0].at, nearest.places[1].at});
    from_each(starts, most_normals, [this](const auto& start) { return find_on_normal(start); });
    const auto way = [](const candidate& c) { return std::abs(c.places.apart); };
    const double least = std::max(0.0, nearest.apart - radius1_ - radius2_) + HXL3_linear_resolution();
    const bool may_be_nearer = std::ranges::none_of(
        found_, [&](double each) { return each <= least; }, way);
    if (may_be_nearer && (has_end(search_.place_of(0)) || has_end(search_.place_of(1))))
      from_each(starts, most_ends, [this](const auto& start) { return find_at_end(start); });
    // Where equal tubes would run into each other, nothing tells the normal any more.
    const auto may_get_stuck = [&](const candidate& c) {
      const auto [side1, side2] = c.contact.sides;
      return radius1_ > 0.0 && HXL3_is_zero_length(side1 * radius1_ + side2 * radius2_) &&
             !HXL3_is_zero_length(way(c));
    };
    std::ranges::sort(found_, {}, [&](const candidate& c) { return std::pair(may_get_stuck(c), way(c)); });
    return found_;
  }

 private:
  using places_at = HXL3_place_search::places_at;

  // But not from beside where it was before, or has led.
  template <typename Find>
  void from_each(const std::vector<places_at>& starts, int most, const Find& find) {
    std::vector<places_at> tried;
    for (const places_at& start : starts) {
      if (std::ranges::any_of(tried, [&](const auto& at) { return search_.are_beside(start, at); })) continue;
      if (--most < 0) break;
      tried.push_back(start);
      if (const std::optional<places_at> there = find(start)) tried.push_back(*there);
    }
  }

  template <typename Offer>
  void for_each_side(const Offer& offer) const {
    for (const int side1 : {1, -1})
      for (const int side2 : {1, -1})
        if ((side1 > 0 || radius1_ > 0.0) && (side2 > 0 || radius2_ > 0.0)) offer(std::array{side1, side2});
  }

  void add(HXL3_contact contact, const HXL3_nearest_places& places, const HXL3_dir_3d& normal) {
    contact.apart = places.apart;
    if (is_asked_for_(places)) found_.push_back({contact, places, normal});
  }

  std::optional<places_at> find_on_normal(const places_at& start) {
    const std::optional<HXL3_places_on_normal> normal =
        HXL3_find_common_normal(search_.place_of(0), search_.place_of(1), start, true);
    if (!normal) return std::nullopt;
    for_each_side([&](const std::array<int, 2>& sides) {
      add({normal->at, sides}, between_boundaries(search_.place_of(0), search_.place_of(1), *normal, sides),
          normal->way);
    });
    return normal->at;
  }

  std::optional<places_at> find_at_end(const places_at& start) {
    for_each_side([&](const std::array<int, 2>& sides) {
      const std::optional<HXL3_touching_places> there = HXL3_find_touching_places(
          search_.place_of(0), search_.place_of(1), start, sides[0] * radius1_ + sides[1] * radius2_);
      if (there && there->is_at_end)
        add({there->at, sides, true}, until_they_touch(*there, sides, radius1_, radius2_), there->normal);
    });
    return std::nullopt;
  }

  const HXL3_contact_test& is_asked_for_;
  HXL3_place_search search_;
  const double radius1_, radius2_;
  std::vector<candidate> found_;
};

// Once they touch there, a bit further apart they don't meet at all.
bool cut_elsewhere(HXL3_moving_pair& pair, const candidate& at, double radius) {
  const HXL3_moving_place &first = pair.place_of(0), &second = pair.place_of(1);
  if (are_cone_and_ball(first, second) || are_cone_and_ball(second, first))
    return false;  // see way_from_seat
  const double a_bit = 1e4 * HXL3_linear_resolution();
  return std::ranges::none_of(std::array{a_bit, -a_bit}, [&](double off) {
    pair.move(1, HXL3_transform_3d::translation_by(off * at.normal - at.places.apart * at.places.way),
              radius);
    return pair.nearest_places().apart > 0.9 * a_bit;
  });
}

double radius_of(const HXL3_geo_3d& value) {
  return value.cyl()   ? value.cyl()->radius
         : value.sph() ? value.sph()->radius
         : value.cir() ? value.cir()->radius
                       : 0.0;
}

const candidate& choose(const std::vector<candidate>& found, const HXL3_geo_3d& first,
                        const HXL3_geo_3d& second) {
  const double least = std::abs(found.front().places.apart);
  if (HXL3_is_zero_length(least)) return found.front();
  HXL3_moving_pair pair(first, second);
  for (const candidate& each : found)
    if (!cut_elsewhere(pair, each, radius_of(second)))
      return least < HXL3_slight * std::abs(each.places.apart) ? found.front() : each;
  return found.front();
}

// What runs straight along a plane meets it only at its end once one of them has turned, whichever way.
bool is_on_straight(const HXL3_geo_3d& first, const HXL3_geo_3d& second, const candidate& at) {
  constexpr double a_bit = 1e-5;
  const HXL3_transform_3d until_they_touch =
      HXL3_transform_3d::translation_by(at.places.first - at.places.second);
  const auto is_lost = [&](const HXL3_dir_3d& axis) {
    HXL3_moving_contact turned(first, second, at.contact);
    const HXL3_transform_3d turn =
        HXL3_transform_3d::rotation_about(at.places.first, axis, std::sin(a_bit), std::cos(a_bit));
    turned.move(1, turn * until_they_touch, radius_of(second));
    return !turned.places();
  };
  const HXL3_dir_3d along = any_perpendicular(at.normal), across = unit(cross(at.normal, along));
  return (is_lost(along) && is_lost(-along)) || (is_lost(across) && is_lost(-across));
}

}  // namespace

std::optional<HXL3_contact> HXL3_find_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                              const HXL3_contact_test& is_asked_for) {
  const std::vector<candidate> found = contact_search(first, second, is_asked_for).run();
  if (found.empty()) return std::nullopt;
  const candidate& chosen = choose(found, first, second);
  return is_on_straight(first, second, chosen) ? std::nullopt : std::optional(chosen.contact);
}
