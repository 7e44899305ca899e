/*
 * Searches for two places, one on each geometry, from which no small shift brings them clearly
 * nearer to each other. sliding_place takes single steps along its geometry, and sliding_pair lets
 * its two ends take turns until the gap stops shrinking. HXL3_nearest_distances works in a fixed
 * order: add keeps the distances that start without a way down, leave_saddles looks for one again
 * after a placement, and restore_places puts back the help points that the last leave_saddles has
 * read.
 */
#include "model/nearest_places.h"

#include <array>
#include <optional>

#include "foundation/tolerance.h"
#include "model/dimension_help_points.h"
#include "model/geometry.h"

namespace {

using kind = HXL3_g_node_type;

// One end of a distance, which slides over its geometry.
class sliding_place {
 public:
  sliding_place(const HXL3_geometry& g, const HXL3_help_point& place) : g_(g), place_(place) {}

  const HXL3_help_point& place() const { return place_; }
  HXL3_help_point place_towards(const HXL3_vec_3d& point) const {
    HXL3_help_point result = place_;
    if (is_round()) result.set_point(g_.closest_point_to(point));
    return result;
  }
  // A round geometry counts by its axis or centre.
  HXL3_vec_3d point() const {
    return is_round() ? g_.closest_point_to(place_.point(), true) : place_.point();
  }
  // Added to an asked distance, since gap() runs from the axis or centre and not from the surface.
  double thickness() const { return is_round() ? g_.radius() : 0.0; }
  int parameter_count() const { return g_.n_parameters(); }
  // Its geometry has been moved.
  void follow(const HXL3_vec_3d& step) {
    if (place_.has_vector()) place_.set_point(place_.point() + step);
  }

  // By a part of the range of each parameter, to where there is room.
  void nudge(double part_u, double part_v) {
    HXL3_parameter_range u = g_.parameter_limits(), v;
    if (place_.has_uv()) g_.parametric_surface_limits(u, v);
    const auto beside = [](const HXL3_parameter_range& range, double t, double part) {
      const double step = part * range.length();
      // In a range from 0 to 10 that isn't periodic, a part of 0.01 is a step of 0.1. At t = 9.95
      // that would lead to 10.05, so the place goes to 9.85 instead.
      const bool has_room = range.periodic || (range.low <= t + step && t + step <= range.high);
      return has_room ? t + step : t - step;
    };
    go_to(beside(u, uv().u, part_u), beside(v, uv().v, part_v));
  }

  // As near to the point as one step leads.
  void approach(const HXL3_vec_3d& target) {
    if (parameter_count() == 0) return place_.set_point(g_.closest_point_to(target, is_round()));
    const HXL3_surface_parameters start = uv();
    // The step follows the tangent, so on a strong bend it can overshoot. It is tried whole, then
    // halved down to 1/512 of it, and the place is put back if no trial comes nearer. So the place
    // doesn't end farther from the target than it began.
    std::array<double, 2> step = step_towards(target);
    const HXL3_help_point before = place_;
    const double gap = distance_to(target);
    for (int halvings = 0; halvings < 10; ++halvings) {
      go_to(start.u + step[0], start.v + step[1]);
      if (distance_to(target) < gap) return;
      for (double& s : step) s *= 0.5;
    }
    place_ = before;
  }

 private:
  bool is_round() const { return g_.solving_kind() == kind::cylinder || g_.solving_kind() == kind::sphere; }
  bool is_sweep() const { return g_.solving_kind() == kind::sweep_surface; }
  HXL3_surface_parameters uv() const {
    return place_.has_uv() ? place_.uv() : HXL3_surface_parameters{place_.parameter(), 0.0};
  }
  double distance_to(const HXL3_vec_3d& target) {
    // On a sweep this also moves the place, along the sweep direction to the point level with the
    // target. The parameter only covers the way across.
    if (is_sweep()) place_.set_point(HXL3_ray_3d(place_.point(), g_.direction()).project(target));
    return distance(place_.point(), target);
  }
  void go_to(double u, double v) {
    if (!place_.has_uv()) return place_.set_parameter(u);
    HXL3_parameter_range range_u, range_v;
    g_.parametric_surface_limits(range_u, range_v);
    place_.set_uv(HXL3_clamp_or_wrap_parameter(range_u, u), HXL3_clamp_or_wrap_parameter(range_v, v));
  }

  // To the foot of the perpendicular on the tangent or the tangent plane.
  std::array<double, 2> step_towards(const HXL3_vec_3d& target) const {
    const HXL3_vec_3d way = target - place_.point();
    HXL3_vec_3d along_u, along_v;
    if (place_.has_uv()) {
      const HXL3_surface_evaluation at = g_.evaluate_surface(place_.uv().u, place_.uv().v);
      along_u = at.u;
      along_v = at.v;
    } else {
      along_u = g_.evaluate(place_.parameter()).first;
      if (is_sweep()) along_u -= dot(along_u, g_.direction()) * g_.direction();
    }
    const double uu = dot(along_u, along_u), uv = dot(along_u, along_v), vv = dot(along_v, along_v);
    const double by_u = dot(way, along_u), by_v = dot(way, along_v), determinant = uu * vv - uv * uv;
    if (determinant > HXL3_singular * uu * vv)
      return {(by_u * vv - by_v * uv) / determinant, (by_v * uu - by_u * uv) / determinant};
    return {uu > 0.0 ? by_u / uu : 0.0, 0.0};
  }

  const HXL3_geometry& g_;
  HXL3_help_point place_;
};

struct sliding_pair {
  sliding_place a, b;

  double gap() const { return distance(a.point(), b.point()); }
  void settle() {
    constexpr int most_rounds = 200;
    double before = gap();
    for (int round = 0; round < most_rounds; ++round) {
      b.approach(a.point());
      a.approach(b.point());
      const double now = gap();
      if (now > before - 1e-5 * HXL3_linear_resolution()) return;
      before = now;
    }
  }

  // Beside the places, where it is clearly less far from one end to the other. To either side it is as far,
  // as long as the distance is stationary.
  std::optional<sliding_pair> find_way_down() const {
    constexpr double aside = 0.01;
    constexpr std::array<std::array<double, 2>, 4> ways{{{1, 0}, {0, 1}, {1, 1}, {1, -1}}};
    // A way down has to gain clearly more than the remainder that settle() leaves, or a settled
    // pair could seem to be on a saddle.
    const double enough = gap() - 1e3 * HXL3_linear_resolution();
    for (const bool is_first : {true, false}) {
      const int parameters = (is_first ? a : b).parameter_count();
      // With one parameter there is only the first way. A surface is tried along u, along v and
      // along both diagonals, since a saddle can fall away between the two parameter directions.
      for (int i = 0; i < (parameters == 2 ? 4 : parameters); ++i) {
        sliding_pair next = *this;
        sliding_place &moved = is_first ? next.a : next.b, &other = is_first ? next.b : next.a;
        moved.nudge(aside * ways[i][0], aside * ways[i][1]);
        for (int step = 0; step < 2; ++step) other.approach(moved.point());
        if (next.gap() < enough) return next;
      }
    }
    return std::nullopt;
  }
};

// Where the dimension keeps its places, if it is a distance between boundaries.
std::optional<sliding_pair> places_of(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                      const HXL3_geometry& g2) {
  const auto is_to_centre = [&dimension](const HXL3_geometry& g) {
    return g.has_radius() && dimension.help_status(g) == HXL3_DIM_TO_CENTRE;
  };
  if (dimension.type() != HXL3_DISTANCE || (g1.n_parameters() == 0 && g2.n_parameters() == 0) ||
      is_to_centre(g1) || is_to_centre(g2))
    return {};
  HXL3_help_point place1(g1), place2(g2);
  const bool is_kept1 = HXL3_help_point_location(g1, dimension, place1),
             is_kept2 = HXL3_help_point_location(g2, dimension, place2);
  // An end without a kept place starts opposite the other one. If both lack one, place2 is taken
  // from the place1 that has just been set, so the order matters.
  if (!is_kept1) place1.set_point(g1.closest_point_to(place2.point()));
  if (!is_kept2) place2.set_point(g2.closest_point_to(place1.point()));
  return sliding_pair{{g1, place1}, {g2, place2}};
}

}  // namespace

void HXL3_nearest_distances::add(HXL3_dimension_data& dimension, HXL3_geometry& g1, HXL3_geometry& g2) {
  const std::optional<sliding_pair> places = places_of(dimension, g1, g2);
  // Only the pointers count for now: last1 and last2 are filled by leave_saddles. The dimension
  // and both geometries have to live as long as this object is used.
  if (places && !places->find_way_down())
    distances_.push_back({&dimension, &g1, &g2, HXL3_help_point(g1), HXL3_help_point(g2)});
}

namespace {

// Until the places are as far apart as is asked.
void move_to_value(HXL3_geometry& moving, const HXL3_geometry& g1, sliding_pair& places, double value) {
  constexpr int most_moves = 30;
  // For a value of 5 between a curve and a cylinder of radius 2, the gap to the axis has to be 7.
  const double asked = value + places.a.thickness() + places.b.thickness();
  for (int i = 0; i < most_moves; ++i) {
    // Each move can change which places are nearest, so they settle again before the missing
    // length is measured.
    places.settle();
    const HXL3_vec_3d between = places.b.point() - places.a.point();
    const double missing = asked - length(between);
    if (HXL3_is_zero_length(missing)) break;
    const bool is_first = &moving == &g1;
    // The vector between leads from a to b. If the gap is 6 and 7 is asked, 1 is missing: b moves
    // by 1 along it, or a by 1 against it.
    const HXL3_vec_3d step = (is_first ? -missing : missing) * HXL3_vec_3d(unit(between));
    moving.apply_current(HXL3_transform_3d::translation_by(step));
    (is_first ? places.a : places.b).follow(step);
  }
}

}  // namespace

bool HXL3_nearest_distances::leave_saddles(HXL3_geometry& moving) {
  bool has_left = false;
  for (auto& [dimension, g1, g2, last1, last2] : distances_) {
    dimension->copy_help_point_for(*g1, last1);
    dimension->copy_help_point_for(*g2, last2);
    // Dereferenced without a test, as add only keeps dimensions for which places_of gives a value.
    // They must still be distances between boundaries now.
    std::optional<sliding_pair> down = places_of(*dimension, *g1, *g2)->find_way_down();
    if (!down) continue;
    has_left = true;
    move_to_value(moving, *g1, *down, dimension->value());
    // The places found go back into the dimension. Moving the geometry alone would leave the
    // dimension with the parameters of the saddle.
    if (g1->n_parameters() > 0) dimension->set_help_parameters_for(*g1, down->a.place());
    if (g2->n_parameters() > 0) dimension->set_help_parameters_for(*g2, down->b.place());
  }
  return has_left;
}

void HXL3_nearest_distances::restore_places() {
  for (const distance_between& each : distances_) {
    each.dimension->set_help_parameters_for(*each.g1, each.last1);
    each.dimension->set_help_parameters_for(*each.g2, each.last2);
  }
}

void HXL3_slide_together(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                         HXL3_help_point& place2) {
  sliding_pair pair{{g1, place1}, {g2, place2}};
  pair.settle();
  place1 = pair.a.place_towards(pair.b.point());
  place2 = pair.b.place_towards(pair.a.point());
}
