#include "values/help_point.h"
#include "values/swp_3d.h"
#include "values/tangent_search.h"

// The distance between a sweep surface and another value is stationary along a ruling of the sweep. Once the
// parameter of that ruling is found, what is left is to pair a line with the other value.

bool HXL3_swp_3d::nearest_ruling(double& t, const HXL3_vec_3d& point, HXL3_nr_status* status) const {
  const HXL3_geo_3d sweep = *this;
  std::array<double, 1> found{t};
  // The point lies in the plane of the ruling and the surface normal.
  const bool is_found = HXL3_search_tangent(
      found, {&sweep}, HXL3_compared::lengths, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<1>& residuals) {
        HXL3_ruling_place<1> place;
        if (!place.evaluate(*this, at[0], unknowns[0].side, 0)) return false;
        residuals = {dot(point - place.point, place.across)};
        return true;
      });
  t = found[0];
  return is_found;
}

namespace {

// Where the surface has the normal, which is perpendicular to the sweep. The end of a profile can be taken if
// it's the one nearer to `other`.
//
// A closed surface has it on either side. What faces the way that it does at t is looked for first, since
// straight pieces may put the other side nearer along the profile.
bool find_tangent_plane(double& t, const HXL3_swp_3d& surface, const HXL3_dir_3d& normal,
                        const HXL3_geo_3d& other, HXL3_nr_status* status) {
  const HXL3_geo_3d sweep = surface;
  std::array<double, 1> found{t};
  const auto search = [&](double facing) {
    return HXL3_search_tangent(
        found, {&sweep}, HXL3_compared::angles, status,
        [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<1>& residuals) {
          HXL3_ruling_place<1> place;
          if (!place.evaluate(surface, at[0], unknowns[0].side, 0)) return false;
          if (facing * dot(place.normal.value, normal) < 0.0) return false;
          residuals = {dot(HXL3_jet_vector<1>(normal), place.across)};
          return true;
        });
  };
  HXL3_sweep_frame frame;
  const bool is_found = (surface.surface_frame(frame, t) && search(dot(frame.normal, normal))) || search(0.0);
  const auto gap = [&](double at) {
    HXL3_vec_3d on_ruling, on_other;
    HXL3_geo_3d(surface.ruling(at)).pair_solve_2(on_ruling, on_other, other.geo());
    return distance(on_ruling, on_other);
  };
  const bool can_be_used = is_found || HXL3_take_nearer_end(found, sweep, status, gap);
  t = found[0];
  return can_be_used;
}

// Of two sweeps along one direction.
bool find_common_normal(double& t1, const HXL3_swp_3d& sweep1, double& t2, const HXL3_swp_3d& sweep2,
                        HXL3_nr_status* status) {
  const HXL3_geo_3d a = sweep1, b = sweep2;
  const double size = HXL3_common_size({&a, &b});
  const auto search = [&](std::array<double, 2>& both) {
    return HXL3_search_tangent(
        both, {&a, &b}, HXL3_compared::angles, status,
        [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<2>& residuals) {
          HXL3_ruling_place<2> on_a, on_b;
          if (!on_a.evaluate(sweep1, at[0], unknowns[0].side, 0) ||
              !on_b.evaluate(sweep2, at[1], unknowns[1].side, 1))
            return false;
          residuals = {dot(on_b.point - on_a.point, on_a.across) / size, dot(on_b.normal, on_a.across)};
          return true;
        });
  };
  const auto approach = [&](std::array<double, 2>& at) {
    return sweep1.nearest_ruling(at[0], sweep2.evaluate(at[1]).point, status) &&
           sweep2.nearest_ruling(at[1], sweep1.evaluate(at[0]).point, status);
  };
  std::array<double, 2> both{t1, t2};
  const bool is_found = HXL3_search_least_distance(both, a, b, sweep1.direction, search, approach);
  t1 = both[0];
  t2 = both[1];
  return is_found;
}

}  // namespace

bool HXL3_swp_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other, HXL3_nr_status* status) const {
  // The line's own point stands level with the hint: that is where a plane along the sweep pairs with it.
  const auto pair_ruling = [&](double at, const HXL3_geo_3d& partner) {
    const HXL3_geo_3d line = HXL3_ray_3d(ruling(at).project(hint.point()), direction);
    HXL3_help_point on_line(line);
    on_line.place_near(hint);
    line.pair_solve(on_line, partner, other_hint, on_line, on_other, nullptr);
    on_this.set_parameter(at);
    on_this.set_point(on_line.point());
    return true;
  };
  double t = hint.parameter();
  const auto pair_nearest_to = [&](const HXL3_vec_3d& point) {
    return nearest_ruling(t, point, status) && pair_ruling(t, other);
  };
  const auto pair_tangent_to = [&](const HXL3_dir_3d& normal) {
    return find_tangent_plane(t, *this, normal, other, status) && pair_ruling(t, other);
  };

  switch (other.solve_type()) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: return pair_nearest_to(*other.vec());
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: {
      const HXL3_ray_3d& line = *other.ray();
      return parallel(line.direction, direction) ? pair_nearest_to(line.point)
                                                 : pair_tangent_to(common_normal(line.direction, direction));
    }
    case HXL3_g_node_type::plane:
      return perpendicular(other.pla()->normal, direction) && pair_tangent_to(other.pla()->normal);
    case HXL3_g_node_type::sweep_surface: {
      const HXL3_swp_3d& sweep = *other.swp();
      double other_t = other_hint.parameter();
      if (parallel(direction, sweep.direction)) {
        if (!find_common_normal(t, *this, other_t, sweep, status)) return false;
      } else {
        const HXL3_dir_3d normal = common_normal(direction, sweep.direction);
        if (!find_tangent_plane(t, *this, normal, sweep.ruling(other_t), status) ||
            !find_tangent_plane(other_t, sweep, normal, ruling(t), status))
          return false;
      }
      on_other.set_parameter(other_t);
      return pair_ruling(t, sweep.ruling(other_t));
    }
    default: return other.pair_solve(other_hint, *this, hint, on_other, on_this, status);
  }
}
