/*
 * Proposes parameters from which Newton's method may reach a common normal, and compares such
 * parameters. Two cones have a closed form and need no rating. Otherwise a collector takes the
 * middles of the cells, either pairing those of the other shape with points on the cone or pairing
 * the cells of both shapes with each other. It drops pairs far from having a common normal and
 * sorts the rest by error. The cells must be current before it runs.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/closest_pair_search.h"
#include "values/common_normal_search.h"

// Collects pairs of points that nearly have a common normal.
class HXL3_closest_pair_search::start_collector {
 public:
  explicit start_collector(const HXL3_closest_pair_search& search) : search_(search) {}

  void add_beside_cone(double from_apex);
  void add_cell_pairs();
  std::vector<parameter_pair> best_first();

 private:
  struct rated_start {
    double error;
    parameter_pair at;
  };

  void add(const parameter_pair& at, const std::array<HXL3_surface_evaluation, 2>& now,
           const HXL3_vec_3d& gap, const HXL3_vec_3d& surface_normal, double size);

  const HXL3_closest_pair_search& search_;
  std::vector<rated_start> found_;
};

// The error is the sum of squares of the cosines between normal and tangents, and of the offset beside the
// normal in sizes of the cells.
void HXL3_closest_pair_search::start_collector::add(const parameter_pair& at,
                                                    const std::array<HXL3_surface_evaluation, 2>& now,
                                                    const HXL3_vec_3d& gap, const HXL3_vec_3d& surface_normal,
                                                    double size) {
  constexpr double largest_cosine = 0.6;
  const HXL3_dir_3d normal = unit(length(surface_normal) > 0.0 ? surface_normal : gap);
  // The allowance grows with the distance, since a small tilt of the normal moves its far end a
  // long way. With size 1 and 5 along the normal it is 4: an offset of 2 adds 0.25 to the error,
  // and one of 5 is rejected.
  const double along = dot(gap, normal),
               offset = length(gap - along * normal) / (size + largest_cosine * std::abs(along));
  double error = offset * offset;
  if (!(offset <= 1.0)) return;  // or NaN
  for (const int end : {0, 1})
    for (int i = 0; i < search_.shape_of(end).parameter_count(); ++i) {
      const HXL3_vec_3d& tangent = i == 0 ? now[end].u : now[end].v;
      const double projection = std::abs(dot(tangent, normal));
      if (projection > largest_cosine * length(tangent)) return;
      // A tangent that vanishes at a pole passes the test above with 0 > 0. Dividing by its square
      // would give NaN, which the sort can't order.
      if (projection > 0.0) error += projection * projection / dot(tangent, tangent);
    }
  found_.push_back({error, at});
}

void HXL3_closest_pair_search::start_collector::add_beside_cone(double from_apex) {
  const int cone_end = search_.cone_end_, end = 1 - cone_end;
  const HXL3_moving_shape &cone = search_.shape_of(cone_end), &other = search_.shape_of(end);
  for (const cell& each : search_.ends_[end].cells) {
    std::array<HXL3_surface_evaluation, 2> now;
    // Only the other shape is evaluated. The cone adds nothing to the error, because the normal is
    // already its own at that point.
    now[end] = other.moved(each.middle);
    std::vector<HXL3_infinite_cone::closest_point> closest{search_.closest_on_cone(now[end].point, {})};
    if (other.extrusion_count() == 1)
      closest = search_.cone_->facing_points({now[end].point, unit(other.extrusion(0))}, from_apex);
    for (const HXL3_infinite_cone::closest_point& on_cone : closest) {
      // The apex has no single ruling, hence no longitude to start from.
      if (on_cone.is_apex) continue;
      parameter_pair at;
      at[end] = each.at;
      at[cone_end] = cone.parameters_on_cone(on_cone.point);
      add(at, now, on_cone.normal, on_cone.normal, each.radius);
      if (other.parameter_count() + other.extrusion_count() > 0) continue;
      double& longitude = at[cone_end][1];  // a sphere has a common normal with the opposite ruling too
      // The turn keeps the longitude between -pi and pi: 2.0 becomes -1.14, and -1.0 becomes 2.14.
      longitude += longitude > 0.0 ? -std::numbers::pi : std::numbers::pi;
      add(at, now, on_cone.normal, on_cone.normal, each.radius);
    }
  }
}

void HXL3_closest_pair_search::start_collector::add_cell_pairs() {
  const std::array ends{&search_.shape_of(0), &search_.shape_of(1)};
  const std::vector<cell>& seconds = search_.ends_[1].cells;
  std::vector<HXL3_surface_evaluation> on_second;
  // Evaluated once here, since the loop below needs each of them for every first cell.
  for (const cell& each : seconds) on_second.push_back(ends[1]->moved(each.middle));
  for (const cell& first : search_.ends_[0].cells) {
    std::array now{ends[0]->moved(first.middle), HXL3_surface_evaluation()};
    for (std::size_t i = 0; i < seconds.size(); ++i) {
      const cell& second = seconds[i];
      now[1] = on_second[i];
      // The cells' positions already lack the free directions, so the surface normal has to lose
      // them too before the two are compared.
      add({first.at, second.at}, now, second.position - first.position,
          search_.free_->perpendicular_part(HXL3_surface_normal_of_pair(ends, now)),
          1.5 * (first.radius + second.radius));
    }
  }
}

std::vector<HXL3_closest_pair_search::parameter_pair>
HXL3_closest_pair_search::start_collector::best_first() {
  std::ranges::sort(found_, {}, &rated_start::error);
  std::vector<parameter_pair> starts;
  for (const rated_start& each : found_) starts.push_back(each.at);
  return starts;
}

std::vector<HXL3_closest_pair_search::parameter_pair> HXL3_closest_pair_search::common_normal_starts() {
  // Brings the cells up to date with the present motions. The collector reads their positions and
  // the free directions without checking them.
  update_cells();
  const double from_apex = 1e5 * HXL3_linear_resolution();  // at the apex itself, all rulings are one point
  if (shape_of(0).is_cone() && shape_of(1).is_cone()) {
    std::vector<parameter_pair> starts;
    const HXL3_infinite_cone second(shape_of(1));
    // These starts aren't rated, so their order is that of the loop: outside first, then inside.
    for (const bool is_inside : {false, true})
      for (const auto& [on_first, on_second] : cone_->facing_points(second, from_apex, is_inside))
        starts.push_back(
            {shape_of(0).parameters_on_cone(on_first), shape_of(1).parameters_on_cone(on_second)});
    return starts;
  }
  start_collector found(*this);
  cone_ ? found.add_beside_cone(from_apex) : found.add_cell_pairs();
  return found.best_first();
}

bool HXL3_closest_pair_search::are_close(const parameter_pair& a, const parameter_pair& b) const {
  const auto is_at_apex = [&](int end, const parameter_pair& at) {
    // The first parameter of a cone starts at its apex.
    return shape_of(end).is_cone() &&
           at[end][0] < shape_of(end).intervals_of(0).front().low + HXL3_linear_resolution();
  };
  for (const int end : {0, 1}) {
    if (is_at_apex(end, a) || is_at_apex(end, b)) return false;  // the ruling isn't known
    for (int i = 0; i < shape_of(end).parameter_count(); ++i) {
      const std::vector<HXL3_moving_shape::interval>& intervals = shape_of(end).intervals_of(i);
      const double whole = intervals.back().high - intervals.front().low,
                   offset = std::abs(a[end][i] - b[end][i]);
      // The second term closes the circle: in a range of 2 pi, 0.001 and 6.282 are 6.281 apart but
      // only 0.002 across the seam. An infinite range has no fraction, so there the limit is
      // absolute.
      if (std::min(offset, std::abs(offset - whole)) >
          HXL3_small_fraction * (std::isfinite(whole) ? whole : 1.0))
        return false;
    }
  }
  return true;
}
