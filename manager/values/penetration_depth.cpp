#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "values/closest_pair.h"

// The penetration depth: the shortest translation that separates two values, or takes them to their required
// sides.
//
// 1. Several directions are tried for a translation that separates them (find_separating_shift).
// 2. It is shortened. Each local minimum of the distance gives a linear condition on the translation, and the
//    shortest one that satisfies all conditions is the next iterate (shorten_shift).
// 3. The last error is removed along the gap (refine_shift).

using scope = HXL3_closest_pair_search::scope;

namespace {

struct half_space {
  HXL3_dir_3d normal;
  double offset;  // of the border along the normal
};

// The shortest vector in all half spaces: a quadratic program, by the method of Hildreth (1957).
HXL3_vec_3d shortest_in(const std::vector<half_space>& half_spaces) {
  constexpr int most_sweeps = 200;
  std::vector<double> multipliers(half_spaces.size());
  HXL3_vec_3d shift;
  for (int sweep = 0; sweep < most_sweeps; ++sweep) {
    double largest_change = 0.0;
    for (std::size_t i = 0; i < half_spaces.size(); ++i) {
      const double change =
          std::max(half_spaces[i].offset - dot(shift, half_spaces[i].normal), -multipliers[i]);
      multipliers[i] += change;
      shift += change * half_spaces[i].normal;
      largest_change = std::max(largest_change, std::abs(change));
    }
    if (largest_change <= HXL3_relative_rounding * length(shift)) break;
  }
  return shift;
}

}  // namespace

HXL3_closest_pair HXL3_moving_pair::find_separation(double required, double longest_shift) {
  // Beside a surface whose normal tells the side, both a contact and an intersection have distance 0. So the
  // two are separated by a little more, and brought back at the end. With a hundredth of this gap, the tests
  // of `numeric` take a quarter more evaluations.
  const bool is_by_normal = is_side_by_normal_[0] || is_side_by_normal_[1];
  const double distance = is_by_normal ? std::max(required, 1e4 * HXL3_linear_resolution()) : required;
  HXL3_closest_pair closest = closest_pair();
  const double missing = distance - closest.distance;
  if (missing <= HXL3_linear_resolution()) return closest;
  if (const std::optional<HXL3_infinite_cone::rotation> rotation = cores_.separating_rotation(sides_)) {
    // The lever is so long that the translation which follows lacks less than the rotation.
    const double lever = HXL3_current_globals().model_size / std::min(rotation->angle, 0.01);
    closest.distance = required - lever * rotation->angle;
    closest.rotation = lever * rotation->axis;
    return closest;
  }
  for (const int end : {0, 1}) {
    if (sides_[end] != 0 && cores_.shape_of(end).value().pla()) return closest;
    if (sides_[end] < 0 && !is_side_by_normal_[end])
      return refine_shift(missing * closest.direction, distance, 2.0 * missing);
  }
  const double resolution = 1e-3 * (is_by_normal ? std::min(missing, distance) : missing);
  // The signed distance of solids stays exact until their cores intersect.
  const double depth = are_solid_ ? cores_.shape_of(0).radius() + cores_.shape_of(1).radius() : 0.0;
  const double intersecting = HXL3_linear_resolution() - depth;
  if ((is_by_normal || std::abs(closest.distance + depth) > resolution) &&
      closest_pair(missing * closest.direction).distance > distance - resolution)
    return closest;

  set_scope(scope::coarse);
  if (!is_separable_ || !find_separating_shift(closest, distance, intersecting, longest_shift)) {
    is_separable_ = false;
    set_scope(scope::global);
    if (closest.distance <= intersecting) closest.distance = std::numeric_limits<double>::quiet_NaN();
    return closest;
  }
  const double longest = 1.1 * std::max(length(*separating_shift_), missing);
  const HXL3_vec_3d shift =
      shorten_shift(*separating_shift_, distance, longest, intersecting, distance - resolution);
  set_scope(scope::global);
  HXL3_closest_pair found = refine_shift(shift, distance, 2.0 * longest);
  separating_shift_ = (distance - found.distance) * found.direction;
  if (required < distance) {  // back along the gap
    const HXL3_vec_3d gap = found.second + *separating_shift_ - found.first,
                      back = *separating_shift_ - (1.0 - required / distance) * gap;
    found.distance = required - length(back);
    found.direction = unit_or(back, unit(gap));
  }
  return found;
}

// Translates the smaller value towards the middle of the other one by the method of Badoiu and Clarkson
// (2003). What is still lacking there, no translation gives.
double HXL3_moving_pair::radius_deficit(double distance, const HXL3_closest_pair& found) {
  constexpr int most_steps = 20;
  const auto is_container = [this](int end) {
    return sides_[end] < 0 && !is_side_by_normal_[end] && !cores_.shape_of(end).value().pla();
  };
  const int container = is_container(0) ? 0 : 1;
  if (!is_container(container) || !(found.distance < distance)) return 0.0;
  HXL3_vec_3d shift = (distance - found.distance) * found.direction;
  double lacking = std::numeric_limits<double>::infinity();
  for (int i = 2; i < most_steps; ++i) {
    const HXL3_closest_pair there = closest_pair(shift);
    lacking = std::min(lacking, distance - there.distance);
    if (!(lacking > HXL3_linear_resolution())) return 0.0;
    shift += (cores_.shape_of(container).radius() - there.distance) / i * there.direction;
  }
  return container == 0 ? lacking : -lacking;
}

// Starts with the translation of the last call. Else tries the directions past the first value, and those of
// the gap, which may lead through it on a shorter way.
bool HXL3_moving_pair::find_separating_shift(const HXL3_closest_pair& closest, double distance,
                                             double intersecting, double longest) {
  if (separating_shift_ && closest_pair(*separating_shift_).distance <= intersecting)
    separating_shift_.reset();
  if (!separating_shift_) {
    const double core_distance = distance + cores_.shape_of(0).radius() + cores_.shape_of(1).radius();
    double shortest = std::min(longest, HXL3_current_globals().model_size);
    // A contact has two directions of equal length. Rounding mustn't choose between them.
    constexpr double clearly_shorter = 1.0 - 1e-6;
    const auto try_direction = [&](const HXL3_vec_3d& direction) {
      const double length = separation_along(direction, distance, shortest);
      if (length >= clearly_shorter * shortest) return;
      shortest = length;
      separating_shift_ = length * unit(cores_.perpendicular_part(direction));
    };
    for (const HXL3_vec_3d& each : cores_.separation_directions(core_distance)) try_direction(each);
    const HXL3_dir_3d between = HXL3_direction_between(cores_, cores_.find());
    for (const HXL3_dir_3d& each : {between, closest.direction, -closest.direction}) try_direction(each);
  }
  // An infinite shape may still intersect between the sampled cells.
  return separating_shift_ && closest_pair(*separating_shift_).distance > intersecting;
}

// Tracks the local minima of the distance that limit the translation. A search for further ones is needed
// only when it has converged.
HXL3_vec_3d HXL3_moving_pair::shorten_shift(const HXL3_vec_3d& from, double distance, double longest,
                                            double intersecting, double enough) {
  constexpr int most_contacts = 4, most_steps = 30, most_halvings = 5;
  const double exact = 1e-5 * longest;
  std::vector<tracked_pair> contacts{last_pair()};
  std::vector<half_space> conditions, last_conditions;
  HXL3_vec_3d shift = from, next = from;
  for (int round = 0; round < most_contacts; ++round) {
    HXL3_vec_3d last = next, best = shift;
    double last_step = longest;
    last_conditions.clear();
    for (int i = 0; i < most_steps; ++i) {
      conditions.clear();
      double least = std::numeric_limits<double>::infinity();
      for (tracked_pair& contact : contacts) {
        const HXL3_closest_pair there = update(contact, next);
        conditions.push_back({there.direction, dot(next, there.direction) + distance - there.distance});
        least = std::min(least, there.distance);
      }
      if (least <= intersecting) {  // the step was too long
        next = 0.5 * (last + next);
        continue;
      }
      if (least > enough && length(next) < length(best)) best = next;
      HXL3_vec_3d beyond = shortest_in(conditions);
      if (::distance(beyond, next) > 0.8 * last_step) {  // the iteration would oscillate
        std::vector<half_space> both = conditions;
        both.insert(both.end(), last_conditions.begin(), last_conditions.end());
        beyond = shortest_in(both);
      }
      std::swap(conditions, last_conditions);
      last_step = ::distance(beyond, next);
      if (last_step < exact) break;
      last = std::exchange(next, beyond);
      if (length(next) > longest) break;
    }
    if (!(length(best) < length(shift))) break;
    set_scope(scope::coarse);
    HXL3_closest_pair there = closest_pair(best);
    if (there.distance > enough) return best;
    // Another local minimum is closer. It is tracked from the last translation at which it has a gap.
    for (int i = 0; i < most_halvings && there.distance <= intersecting; ++i) {
      best = 0.5 * (shift + best);
      there = closest_pair(best);
    }
    contacts.push_back(last_pair());
    next = best;
    if (there.distance > enough && length(best) < length(shift)) shift = best;
  }
  return shift;
}

// Negative where a core is behind the other value. Boundaries that intersect have distance 0, however deep.
double HXL3_moving_pair::signed_core_distance(const HXL3_vec_3d& shift) {
  const HXL3_closest_pair found = find_pair(cores_, shift);
  for (const int end : {0, 1})
    if (is_side_by_normal_[end] && cores_.shape_of(end).radius() == 0.0 && !is_on_side(end, found, shift))
      return -found.distance;
  return found.distance;
}

// The shortest translation in this direction after which the two have this distance. Infinite when it isn't
// shorter than `longest`.
double HXL3_moving_pair::separation_along(const HXL3_vec_3d& direction, double distance, double longest) {
  constexpr double infinite = std::numeric_limits<double>::infinity();
  const HXL3_vec_3d part = cores_.perpendicular_part(direction);
  if (length(part) < 0.1) return infinite;
  const HXL3_dir_3d along = unit(part);
  // Steps are as long as the lacking distance, but at least this share of the length so far. The last one is
  // bisected.
  constexpr double share = 0.05;
  constexpr int halvings = 3;
  const bool has_side = is_side_by_normal_[0] || is_side_by_normal_[1];
  const auto has_core_outside = [this](int end) {  // of the other value
    return cores_.shape_of(end).radius() == 0.0 || sides_[end] > 0;
  };
  const bool are_cores_apart = !has_side || (has_core_outside(0) && has_core_outside(1));
  const double depth = are_cores_apart ? cores_.shape_of(0).radius() + cores_.shape_of(1).radius() : 0.0,
               core_distance = distance + depth;
  // Beside a surface, the distance may be less than a thousandth of the radii.
  const double enough = has_side ? depth + 0.999 * distance : 0.999 * core_distance;
  const auto distance_at = [&](double shift) {
    if (!has_side) return cores_.find(shift * along, enough).distance;
    return depth > 0.0 ? signed_core_distance(shift * along) : closest_pair(shift * along).distance;
  };
  double before = 0.0;
  for (double shift = 0.0; shift < longest;) {
    const double now = distance_at(shift);
    if (now >= enough) {
      for (int i = 0; i < halvings; ++i) {
        const double between = 0.5 * (before + shift);
        (distance_at(between) >= enough ? shift : before) = between;
      }
      return shift;
    }
    before = shift;
    shift += std::max(core_distance - now, share * (shift + core_distance));
  }
  return infinite;
}

void HXL3_moving_pair::set_scope(scope value) {
  cores_.set_scope(value);
  if (boundaries_) boundaries_->set_scope(value);
}

HXL3_moving_pair::tracked_pair HXL3_moving_pair::last_pair() const {
  return {cores_.last_parameters(), boundaries_ ? std::optional(boundaries_->last_parameters())
                                                : std::optional<HXL3_closest_pair_search::parameter_pair>()};
}

HXL3_closest_pair HXL3_moving_pair::update(tracked_pair& pair, const HXL3_vec_3d& shift) {
  cores_.search_near(pair.cores);
  if (boundaries_ && pair.boundaries) boundaries_->search_near(*pair.boundaries);
  const HXL3_closest_pair found = closest_pair(shift);
  pair = last_pair();
  return found;
}

// Where several pairs are equally close, the steps alternate between their gaps.
HXL3_closest_pair HXL3_moving_pair::refine_shift(HXL3_vec_3d shift, double distance, double longest) {
  constexpr int most_steps = 30;
  const double exact = 1e-10 * longest;
  HXL3_closest_pair there = closest_pair(shift);
  for (int i = 0; i < most_steps && there.distance < distance - exact && length(shift) < longest; ++i) {
    shift += (distance - there.distance) * there.direction;
    there = closest_pair(shift);
  }
  return {there.first, there.second - shift, unit(shift), distance - length(shift), there.at};
}
