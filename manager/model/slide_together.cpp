/*
 * Slides two places over their geometries until neither end can bring them noticeably nearer by a
 * step of its own. The ends take turns, each approaching the present point of the other, and
 * HXL3_slide_together then writes the result into the help points it was given. Where several
 * pairs are locally nearest, the start decides which one is found.
 */
#include "model/slide_together.h"

#include <array>

#include "foundation/tolerance.h"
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

  // As near to the point as one step leads.
  void approach(const HXL3_vec_3d& target) {
    if (g_.n_parameters() == 0) return place_.set_point(g_.closest_point_to(target, is_round()));
    const HXL3_surface_parameters start = uv();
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
      // Movement along the sweep direction is left to distance_to, so only the part across it
      // counts for the step.
      if (is_sweep()) along_u -= dot(along_u, g_.direction()) * g_.direction();
    }
    const double uu = dot(along_u, along_u), uv = dot(along_u, along_v), vv = dot(along_v, along_v);
    const double by_u = dot(way, along_u), by_v = dot(way, along_v), determinant = uu * vv - uv * uv;
    // Relative to uu * vv the determinant is the squared sine of the angle between the tangents.
    // If that is too small, or along_v is zero, the step goes along u alone. For along_u = (2, 0,
    // 0), along_v = (0, 1, 0) and way = (1, 3, 5) the determinant is 4 and the steps are 0.5 and
    // 3.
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
      // The second call has to read the point that b has just reached. With both ends aiming at
      // old points, they could pass each other and the gap could grow.
      b.approach(a.point());
      a.approach(b.point());
      const double now = gap();
      if (now > before - 1e-5 * HXL3_linear_resolution()) return;
      before = now;
    }
  }
};

}  // namespace

void HXL3_slide_together(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                         HXL3_help_point& place2) {
  sliding_pair pair{{g1, place1}, {g2, place2}};
  pair.settle();
  // The sliding used the axis or centre of round geometry, so its place is brought to the surface
  // now. A sphere of radius 2 around the origin gets (2, 0, 0) if the other point is (5, 0, 0).
  place1 = pair.a.place_towards(pair.b.point());
  place2 = pair.b.place_towards(pair.a.point());
}
