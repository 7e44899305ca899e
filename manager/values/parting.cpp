#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "values/nearest_places.h"

// How two values part, or come to an asked side of each other, by the shortest shift.

using care = HXL3_place_search::care;

namespace {

struct shift_limit {
  HXL3_dir_3d normal;
  double least;  // along the normal
};

// The method of Hildreth (1957).
HXL3_vec_3d shortest_past(const std::vector<shift_limit>& limits) {
  constexpr int most_rounds = 200;
  std::vector<double> parts(limits.size());
  HXL3_vec_3d shift;
  for (int round = 0; round < most_rounds; ++round) {
    double most_changed = 0.0;
    for (std::size_t i = 0; i < limits.size(); ++i) {
      const double change = std::max(limits[i].least - dot(shift, limits[i].normal), -parts[i]);
      parts[i] += change;
      shift += change * limits[i].normal;
      most_changed = std::max(most_changed, std::abs(change));
    }
    if (most_changed <= HXL3_only_rounding * length(shift)) break;
  }
  return shift;
}

}  // namespace

HXL3_nearest_places HXL3_moving_pair::places_for(double asked, double farthest) {
  // What touches a surface is 0 apart from it, and so is what cuts it: a bit farther off the two differ.
  const bool is_by_normal = by_normal_[0] || by_normal_[1];
  const double distance = is_by_normal ? std::max(asked, 1e4 * HXL3_linear_resolution()) : asked;
  HXL3_nearest_places nearest = nearest_places();
  const double missing = distance - nearest.apart;
  if (missing <= HXL3_linear_resolution()) return nearest;
  if (const std::optional<HXL3_endless_cone::turn> turn = cores_.turn_for_way_out(sides_)) {
    // As seen from far off: whatever shift follows once it has turned, less is lacking then.
    const double far_off = HXL3_current_globals().model_size / std::min(turn->angle, 0.01);
    nearest.apart = asked - far_off * turn->angle;
    nearest.turn = far_off * turn->axis;
    return nearest;
  }
  for (const int end : {0, 1}) {
    if (sides_[end] != 0 && cores_.place_of(end).value().pla()) return nearest;
    if (sides_[end] < 0 && !by_normal_[end]) return go_on(missing * nearest.way, distance, 2.0 * missing);
  }
  const double resolution = 1e-3 * (is_by_normal ? std::min(missing, distance) : missing);
  // Outside of what is round, the cores count.
  const double depth = are_solid_ ? cores_.place_of(0).radius() + cores_.place_of(1).radius() : 0.0;
  const double cut = HXL3_linear_resolution() - depth;
  if ((is_by_normal || std::abs(nearest.apart + depth) > resolution) &&
      nearest_places(missing * nearest.way).apart > distance - resolution)
    return nearest;

  look(care::roughly);
  if (!has_way_out_ || !find_way_out(nearest, distance, cut, farthest)) {
    has_way_out_ = false;
    look(care::everywhere);
    if (nearest.apart <= cut) nearest.apart = std::numeric_limits<double>::quiet_NaN();
    return nearest;
  }
  const double longest = 1.1 * std::max(length(*way_out_), missing);
  const HXL3_vec_3d shift = shortest_shift(*way_out_, distance, longest, cut, distance - resolution);
  look(care::everywhere);
  HXL3_nearest_places found = go_on(shift, distance, 2.0 * longest);
  way_out_ = (distance - found.apart) * found.way;
  if (asked < distance) {  // back along the gap
    const HXL3_vec_3d gap = found.second + *way_out_ - found.first,
                      back = *way_out_ - (1.0 - asked / distance) * gap;
    found.apart = asked - length(back);
    found.way = unit_or(back, unit(gap));
  }
  return found;
}

// From there it is led to the middle by the method of Badoiu and Clarkson (2003).
double HXL3_moving_pair::growth_for(double distance, const HXL3_nearest_places& found) {
  constexpr int most_steps = 20;
  const auto is_around = [this](int end) {
    return sides_[end] < 0 && !by_normal_[end] && !cores_.place_of(end).value().pla();
  };
  const int round = is_around(0) ? 0 : 1;
  if (!is_around(round) || !(found.apart < distance)) return 0.0;
  HXL3_vec_3d shift = (distance - found.apart) * found.way;
  double lacking = std::numeric_limits<double>::infinity();
  for (int i = 2; i < most_steps; ++i) {
    const HXL3_nearest_places there = nearest_places(shift);
    lacking = std::min(lacking, distance - there.apart);
    if (!(lacking > HXL3_linear_resolution())) return 0.0;
    shift += (cores_.place_of(round).radius() - there.apart) / i * there.way;
  }
  return round == 0 ? lacking : -lacking;
}

// The places beside the nearest ones don't let them part that far. So out by another way: the one of the last
// time, or else past the other, or through it if that is shorter.
bool HXL3_moving_pair::find_way_out(const HXL3_nearest_places& nearest, double distance, double cut,
                                    double farthest) {
  if (way_out_ && nearest_places(*way_out_).apart <= cut) way_out_.reset();
  if (!way_out_) {
    const double apart = distance + cores_.place_of(0).radius() + cores_.place_of(1).radius();
    double out = std::min(farthest, HXL3_current_globals().model_size);
    // Where they touch, both sides are as near up to rounding, which shan't choose.
    constexpr double fully = 1.0 - 1e-6;
    const auto try_way = [&](const HXL3_vec_3d& way) {
      const double length = way_out(way, distance, out);
      if (length >= fully * out) return;
      out = length;
      way_out_ = length * unit(cores_.across(way));
    };
    for (const HXL3_vec_3d& way : cores_.ways_past(apart)) try_way(way);
    const HXL3_dir_3d between = HXL3_way_between(cores_, cores_.nearest());
    for (const HXL3_dir_3d& way : {between, nearest.way, -nearest.way}) try_way(way);
  }
  return way_out_ && nearest_places(*way_out_).apart > cut;  // what is endless may cut it between the samples
}

// From one that is far enough: along the gap where it is too short. The places that stand in its way are
// followed, and others are looked for only when it comes to rest.
HXL3_vec_3d HXL3_moving_pair::shortest_shift(const HXL3_vec_3d& from, double distance, double longest,
                                             double cut, double enough) {
  constexpr int most_contacts = 4, most_steps = 30, most_halvings = 5;
  const double exact = 1e-5 * longest;
  std::vector<places_at> contacts{last_places()};
  std::vector<shift_limit> limits, limits_before;
  HXL3_vec_3d shift = from, next = from;
  for (int round = 0; round < most_contacts; ++round) {
    HXL3_vec_3d last = next, best = shift;
    double last_step = longest;
    limits_before.clear();
    for (int i = 0; i < most_steps; ++i) {
      limits.clear();
      double least = std::numeric_limits<double>::infinity();
      for (places_at& contact : contacts) {
        const HXL3_nearest_places there = places_around(contact, next);
        limits.push_back({there.way, dot(next, there.way) + distance - there.apart});
        least = std::min(least, there.apart);
      }
      if (least <= cut) {  // it went too far
        next = 0.5 * (last + next);
        continue;
      }
      if (least > enough && length(next) < length(best)) best = next;
      HXL3_vec_3d beyond = shortest_past(limits);
      if (::distance(beyond, next) > 0.8 * last_step) {  // it would go to and fro
        std::vector<shift_limit> both = limits;
        both.insert(both.end(), limits_before.begin(), limits_before.end());
        beyond = shortest_past(both);
      }
      std::swap(limits, limits_before);
      last_step = ::distance(beyond, next);
      if (last_step < exact) break;
      last = std::exchange(next, beyond);
      if (length(next) > longest) break;
    }
    if (!(length(best) < length(shift))) break;
    look(care::roughly);
    HXL3_nearest_places there = nearest_places(best);
    if (there.apart > enough) return best;
    // Others stand in its way, from the last place on where they aren't cut.
    for (int i = 0; i < most_halvings && there.apart <= cut; ++i) {
      best = 0.5 * (shift + best);
      there = nearest_places(best);
    }
    contacts.push_back(last_places());
    next = best;
    if (there.apart > enough && length(best) < length(shift)) shift = best;
  }
  return shift;
}

// The shortest way by which the second one can be shifted in the direction to be so far apart; infinite when
// it is no shorter than the longest one that is asked for.
double HXL3_moving_pair::way_out(const HXL3_vec_3d& direction, double distance, double longest) {
  constexpr double infinite = std::numeric_limits<double>::infinity();
  const HXL3_vec_3d way = cores_.across(direction);
  if (length(way) < 0.1) return infinite;
  const HXL3_dir_3d along = unit(way);
  // It goes past the first place that is far enough by no more than a share of the way, and back there.
  constexpr double share = 0.05;
  constexpr int halvings = 3;
  const bool has_side = by_normal_[0] || by_normal_[1];
  const double depth = has_side ? 0.0 : cores_.place_of(0).radius() + cores_.place_of(1).radius(),
               apart = distance + depth, enough = 0.999 * apart;
  const auto gap_at = [&](double out) {
    return has_side ? nearest_places(out * along).apart : cores_.nearest(out * along, enough).apart;
  };
  double before = 0.0;
  for (double out = 0.0; out < longest;) {
    const double gap = gap_at(out);
    if (gap >= enough) {
      for (int i = 0; i < halvings; ++i) {
        const double between = 0.5 * (before + out);
        (gap_at(between) >= enough ? out : before) = between;
      }
      return out;
    }
    before = out;
    out += std::max(apart - gap, share * (out + apart));
  }
  return infinite;
}

void HXL3_moving_pair::look(care how) {
  cores_.look(how);
  if (boundaries_) boundaries_->look(how);
}

HXL3_moving_pair::places_at HXL3_moving_pair::last_places() const {
  return {cores_.last_places(), boundaries_ ? std::optional(boundaries_->last_places())
                                            : std::optional<HXL3_place_search::places_at>()};
}

HXL3_nearest_places HXL3_moving_pair::places_around(places_at& at, const HXL3_vec_3d& shift) {
  cores_.look_around(at.cores);
  if (boundaries_ && at.boundaries) boundaries_->look_around(*at.boundaries);
  const HXL3_nearest_places found = nearest_places(shift);
  at = last_places();
  return found;
}

// Between several places that are as near, the last bit leads away from each in turn.
HXL3_nearest_places HXL3_moving_pair::go_on(HXL3_vec_3d shift, double distance, double longest) {
  constexpr int most_steps = 30;
  const double exact = 1e-10 * longest;
  HXL3_nearest_places there = nearest_places(shift);
  for (int i = 0; i < most_steps && there.apart < distance - exact && length(shift) < longest; ++i) {
    shift += (distance - there.apart) * there.way;
    there = nearest_places(shift);
  }
  return {there.first, there.second - shift, unit(shift), distance - length(shift), there.at};
}
