#include "driver/placing_transform.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "model/copy_geometry.h"
#include "model/relations.h"
#include "values/turn_and_shift.h"

// The figure that the moving geometries make is the same as that of their partners, so two directions in it
// decide how the body is turned, whether they are directions of geometries or lead from one to another. Then
// it is shifted.

namespace {

using kind = HXL3_g_node_type;

HXL3_dir_3d direction_of_fixed(const HXL3_placing_pair& pair) {
  return oriented(pair.is_turned_round, pair.fixed->direction());
}

// A pair, with the moving geometry as the preferred motion leaves it.
struct end_pair {
  end_pair(const HXL3_placing_pair& pair, const HXL3_transform_3d& preferred)
      : type(pair.moving->surface_centre_kind()),
        has_place(!pair.direction_only),
        has_direction(pair.moving->has_direction()),
        may_stay_apart(pair.is_apart != nullptr),
        from(preferred.apply_to_point(pair.moving->position()),
             preferred.apply_to_direction(pair.moving->direction())),
        to(pair.fixed->position(), direction_of_fixed(pair)) {}

  kind type;
  bool has_place, has_direction, may_stay_apart;
  HXL3_ray_3d from, to;
};

// From the place of one geometry to that of another, where these have a way between them that the figure
// determines.
std::optional<HXL3_vec_3d> way_between(const HXL3_ray_3d& a, kind type_a, const HXL3_ray_3d& b, kind type_b) {
  const HXL3_vec_3d way = b.point - a.point;
  const auto across = [&](const HXL3_dir_3d& d) { return way - dot(way, d) * d; };
  if (type_a == kind::plane || type_b == kind::plane) return {};
  if (type_a == kind::line && type_b == kind::line && !parallel(a.direction, b.direction)) return {};
  if (type_b == kind::line) return across(b.direction);
  return type_a == kind::line ? across(a.direction) : way;
}

std::vector<HXL3_turn> turns_of(const std::vector<end_pair>& pairs) {
  std::vector<HXL3_turn> turns;
  for (const end_pair& pair : pairs)
    if (pair.has_direction) turns.push_back({pair.from.direction, pair.to.direction});
  for (const end_pair& a : pairs)
    for (const end_pair& b : pairs) {
      if (&a >= &b || !a.has_place || !b.has_place) continue;
      const auto from = way_between(a.from, a.type, b.from, b.type),
                 to = way_between(a.to, a.type, b.to, b.type);
      if (from && to && !is_zero(*from) && !is_zero(*to)) turns.push_back({unit(*from), unit(*to)});
    }
  return turns;
}

// The least motion that places the pairs.
HXL3_transform_3d find_motion(std::vector<end_pair> pairs) {
  // What holds a place in more directions goes first, and points that may stay apart go last.
  std::ranges::stable_sort(pairs, {}, [](const end_pair& pair) {
    const int order = pair.type == kind::plane ? 2 : pair.type == kind::line ? 1 : 0;
    return std::pair(!pair.has_place, order + 3 * int{pair.may_stay_apart});
  });
  HXL3_transform_3d motion{HXL3_find_rotation(turns_of(pairs)), {}};
  motion.place_point(pairs.front().from.point, pairs.front().from.point);
  HXL3_shift shift(1e-6);
  for (const end_pair& pair : pairs)
    if (pair.has_place)
      shift.go_to({pair.type, pair.to.direction, pair.to.point - motion.apply_to_point(pair.from.point)});
  motion.translation += shift.way();
  return motion;
}

bool is_placed(const HXL3_placing_pair& pair, const HXL3_transform_3d& motion) {
  HXL3_copy_geometry moved(*pair.moving);
  moved.apply_current(motion);
  const bool is_turned = !moved.has_direction() || equal(moved.direction(), direction_of_fixed(pair));
  if (is_turned && (pair.direction_only || HXL3_lies_on(moved, true, *pair.fixed, true))) return true;
  const bool are_points =
      pair.moving->solving_kind() == kind::point && pair.fixed->solving_kind() == kind::point;
  if (!pair.is_apart || !are_points) return false;
  return *pair.is_apart = true;
}

}  // namespace

bool HXL3_find_placing_transform(HXL3_transform_3d& motion, std::span<const HXL3_placing_pair> pairs,
                                 const HXL3_transform_3d& preferred) {
  if (pairs.empty()) return false;
  // Curves and surfaces that are known by evaluation carry the same shape, wherever they are.
  const auto is_evaluated = [](const HXL3_placing_pair& pair) {
    return !pair.direction_only && pair.moving->n_parameters() > 0;
  };
  const auto shape = std::ranges::find_if(pairs, is_evaluated);
  if (shape != pairs.end()) {
    motion = shape->fixed->current_transform() * shape->moving->current_transform().inverse();
  } else {
    std::vector<end_pair> ends;
    for (const HXL3_placing_pair& pair : pairs) ends.emplace_back(pair, preferred);
    motion = find_motion(std::move(ends)) * preferred;
  }
  return std::ranges::all_of(
      pairs, [&](const HXL3_placing_pair& pair) { return is_evaluated(pair) || is_placed(pair, motion); });
}
