/*
 * Finds the closest points of two moving shapes, measured across the directions in which they can
 * slide freely. Closed forms settle an ellipse beside simple shapes and two cones. Otherwise each
 * shape is divided into cells with Taylor expansions, pairs of cells that can't beat the best
 * distance are dropped, and descents start from the rest. Moves and changes only mark the cached
 * directions and cells as outdated; the next search renews them. Each completed search stores its
 * parameters, from which a local search starts.
 */
#include "values/closest_pair_search.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/closest_pair_descent.h"
#include "values/infinite_cone.h"

using moving_shape = HXL3_moving_shape;
constexpr double infinite = std::numeric_limits<double>::infinity();

// With two cones, cone_end_ is 0, so the code that handles that case also has to ask whether the
// shape at 1 - cone_end_ is a cone.
HXL3_closest_pair_search::HXL3_closest_pair_search(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                                   moving_shape::representation by, bool assume_parallel)
    : ends_{subdivided_shape{{first, by}}, subdivided_shape{{second, by}}},
      assume_parallel_(assume_parallel),
      cone_end_(shape_of(0).is_cone()   ? 0
                : shape_of(1).is_cone() ? 1
                                        : -1) {}

// Cells are stored unmoved, so a rigid motion keeps the subdivision and only their projected terms
// have to be renewed. A radius that really changes the shape costs a new subdivision.
void HXL3_closest_pair_search::move(int end, const HXL3_transform_3d& motion, double radius) {
  subdivided_shape& moved = ends_[end];
  moved.shape.move(motion);
  if (moved.shape.change_radius(radius)) moved.is_subdivided = false;
  free_.reset();
  are_cells_current_ = false;
}

// Keeps free_ and cone_, unlike move(), so the change must leave the directions of the extrusions
// as they are.
void HXL3_closest_pair_search::change_shape(int end) {
  ends_[end].is_subdivided = false;
  are_cells_current_ = false;
}

// --- Subdivision ---

namespace {

// A part of one interval. An end keeps the half width of its neighbours as a measure of size,
// although it is searched only at its middle.
struct segment {
  const moving_shape::interval* on;
  double middle, half_width;
  bool is_end = false;
};

// An end of the range is a segment of its own, so that a local minimum there isn't hidden by a lower one
// beside it.
std::vector<segment> split_range(const moving_shape& shape, int parameter, int count) {
  // A parameter that the shape doesn't have gets one segment of width 0, so that the product of
  // both lists still yields cells.
  if (parameter >= shape.parameter_count()) return {{nullptr, 0.0, 0.0}};
  const std::vector<moving_shape::interval>& intervals = shape.intervals_of(parameter);
  const double whole = intervals.back().high - intervals.front().low;
  std::vector<segment> result;
  for (const moving_shape::interval& interval : intervals) {
    const double length = interval.high - interval.low;
    // Shares the count by length: with 8 segments for a range of 4, an interval of 1 gets 2, with
    // middles at 0.25 and 0.75. The 1e-9 keeps a rounding error from turning 2 into 3.
    const int n = length > 0.0 ? std::max(1, static_cast<int>(std::ceil(count * length / whole - 1e-9))) : 1;
    const double half = 0.5 * length / n;
    if (!interval.is_periodic) result.push_back({&interval, interval.low, half, true});
    for (int i = 0; i < n; ++i) result.push_back({&interval, interval.low + (2 * i + 1) * half, half});
    if (!interval.is_periodic) result.push_back({&interval, interval.high, half, true});
  }
  return result;
}

HXL3_vec_3d taylor_point(const HXL3_surface_evaluation& e, double u, double v) {
  return e.point + u * e.u + v * e.v + 0.5 * u * u * e.uu + u * v * e.uv + 0.5 * v * v * e.vv;
}
// Uses the true half width, not the overlapping one, so that the corners of neighbours should
// coincide.
HXL3_vec_3d corner_of(const auto& cell, double sign_u, double sign_v) {
  return taylor_point(cell.middle, sign_u * cell.half_width[0], sign_v * cell.half_width[1]);
}

}  // namespace

// Doubles the number of cells until the Taylor expansions of neighbours agree at their common border.
void HXL3_closest_pair_search::subdivide(subdivided_shape& whole) {
  const moving_shape& shape = whole.shape;
  whole.is_subdivided = true;
  // Cells multiply over two parameters, hence the lower limit there. A count doubles while it is
  // below the limit, so a curve goes from 8 through 64 to 128 at the most.
  const int most = shape.parameter_count() == 2 ? 32 : 96;  // cells along each parameter
  // The searched range reaches a little beyond the border, so that neighbours overlap instead of
  // leaving a gap between their expansions.
  constexpr double overlap = 1.1;
  std::array<int, 2> count{shape.parameter_count() == 2 ? 4 : 8, 4};
  for (;;) {
    whole.cells.clear();
    const std::vector<segment> all_u = split_range(shape, 0, count[0]),
                               all_v = split_range(shape, 1, count[1]);
    whole.cells.reserve(all_u.size() * all_v.size());
    for (const segment& u : all_u)
      for (const segment& v : all_v)
        whole.cells.push_back(
            {{u.middle, v.middle},
             {u.half_width, v.half_width},
             {u.on, v.on},
             shape.evaluate_unmoved({u.middle, v.middle}, {u.on, v.on}),
             {u.is_end ? 0.0 : overlap * u.half_width, v.is_end ? 0.0 : overlap * v.half_width}});
    std::array<bool, 2> is_fine{true, true};
    // The second parameter varies fastest, so the next cell along it is at i + 1 and the next
    // along the first parameter at i + n.
    const std::size_t n = all_v.size();
    for (std::size_t i = 0; i < whole.cells.size(); ++i) {
      const cell& here = whole.cells[i];
      const auto agrees = [&](std::size_t next, int by_u, int by_v) {
        const cell& there = whole.cells[next];
        // The shape may be discontinuous between two intervals, and no subdivision would make such
        // neighbours agree.
        if (there.on != here.on) return true;
        const auto border_of = [&](const cell& each, int sense) {  // a cell of width 0 is its own border
          // by_v also serves as the index of the compared parameter: (1, 0) gives 0 and (0, 1)
          // gives 1.
          return each.searched[by_v] > 0.0 ? corner_of(each, sense * by_u, sense * by_v) : each.middle.point;
        };
        const HXL3_vec_3d end = border_of(here, 1), start = border_of(there, -1);
        // At a pole all cells have the same middle, so their size counts too.
        const double size = distance(here.middle.point, there.middle.point),
                     whole_size = distance(here.middle.point, corner_of(here, 1, 1));
        // Middles 1 apart allow a mismatch of about 0.05. An undefined cell counts as fine, since
        // it would otherwise drive the count to its limit for nothing.
        return !(distance(end, start) > 0.05 * size + 1e-6 * whole_size);  // true for NaN
      };
      if (i + n < whole.cells.size()) is_fine[0] = is_fine[0] && agrees(i + n, 1, 0);
      // The last cell of a row has no successor along the second parameter; i + 1 would be the
      // start of the next row.
      if (i % n + 1 < n) is_fine[1] = is_fine[1] && agrees(i + 1, 0, 1);
    }
    if ((is_fine[0] || count[0] >= most) && (is_fine[1] || count[1] >= most)) break;
    for (const int i : {0, 1})
      if (!is_fine[i] && count[i] < most) count[i] *= 2;
  }
  // The radius is the farthest of nine samples over the searched range. It doesn't change with a
  // rigid motion, so update_cells() leaves it alone.
  for (cell& each : whole.cells)
    for (const double u : {-each.searched[0], 0.0, each.searched[0]})
      for (const double v : {-each.searched[1], 0.0, each.searched[1]})
        each.radius = std::max(each.radius, distance(each.middle.point, taylor_point(each.middle, u, v)));
}

// free_ is also the mark that both members are current. move() resets it, and whatever projects a
// vector has to come through here first.
void HXL3_closest_pair_search::update_directions() {
  if (free_) return;
  free_.emplace(ends_[0].shape, ends_[1].shape, assume_parallel_);
  if (cone_end_ >= 0) cone_.emplace(ends_[cone_end_].shape);
}

// Brings the cells to the present position of the shapes. The directions come first, because every
// term below is projected with them.
void HXL3_closest_pair_search::update_cells() {
  update_directions();
  if (std::exchange(are_cells_current_, true)) return;
  for (subdivided_shape& updated : ends_) {
    // A cone is never divided: the search asks it for its closest point directly.
    if (updated.shape.is_cone()) continue;
    if (!updated.is_subdivided) {
      subdivide(updated);
      // The pair points into the cells that were just replaced.
      last_pair_.reset();
    }
    for (cell& each : updated.cells) {
      const HXL3_surface_evaluation now = updated.shape.moved(each.middle);
      const auto [u, v] = each.searched;
      each.position = free_->perpendicular_part(now.point);
      // The terms already contain the searched half widths, so support_against() can let both
      // parameters run from -1 to 1.
      each.first_order = {free_->perpendicular_part(u * now.u), free_->perpendicular_part(v * now.v)};
      each.second_order = {free_->perpendicular_part(u * u * now.uu),
                           free_->perpendicular_part(v * v * now.vv)};
      each.mixed = free_->perpendicular_part(u * v * now.uv);
    }
  }
}

HXL3_vec_3d HXL3_closest_pair_search::perpendicular_part(const HXL3_vec_3d& v) {
  update_directions();
  return free_->perpendicular_part(v);
}

// --- Lower bounds ---

bool HXL3_closest_pair_search::is_contact(double distance) {
  // Nothing can be noticeably closer than this, so the searches stop here instead of chasing
  // rounding errors.
  return distance < 1e-3 * HXL3_linear_resolution();
}

// The shift belongs to the second shape, but cone_ is stored without it. For a cone in second
// place, the other point is therefore moved back, and the answer is moved forward again.
HXL3_infinite_cone::closest_point HXL3_closest_pair_search::closest_on_cone(const HXL3_vec_3d& other,
                                                                            const HXL3_vec_3d& shift) const {
  if (cone_end_ == 0) return cone_->closest_to(other, *free_);
  HXL3_infinite_cone::closest_point closest = cone_->closest_to(other - shift, *free_);
  closest.point += shift;
  return closest;
}

// Visits the pairs of cells whose middles are closer than a limit, which depends on the sum of their radii.
// Beside a cone, visits every cell of the other shape.
template <typename Farthest, typename Visit>
void HXL3_closest_pair_search::for_each_cell_pair(const HXL3_vec_3d& shift, const Farthest& farthest_for,
                                                  const Visit& visit) const {
  const auto& [a, b] = ends_;
  if (cone_) {
    const int end = 1 - cone_end_;
    for (const cell& each : ends_[end].cells) {
      // Uses the full position instead of the projected one, because the cone does its own
      // projection.
      HXL3_vec_3d middle = ends_[end].shape.motion().apply_to_point(each.middle.point);
      if (end == 1) middle += shift;
      const HXL3_infinite_cone::closest_point closest = closest_on_cone(middle, shift);
      const HXL3_vec_3d gap = free_->perpendicular_part(middle - closest.point);
      // False also for a gap of zero, which has no unit vector to measure the support against.
      const bool is_outside = dot(gap, closest.normal) > 0.0;
      cell_pair pair{length(gap), 0.0, {}};
      // Outside, only the reach of the cell towards the cone counts: a middle 5 away with a reach
      // of 2 gives a bound of 3. Inside, the whole radius is subtracted.
      pair.lower_bound =
          pair.distance - (is_outside ? support_against(unit(gap), each).distance : each.radius);
      // The place of the cone stays null, which is_adjacent() relies on.
      pair.cells[end] = &each;
      visit(pair);
    }
    return;
  }
  const HXL3_vec_3d free_shift = free_->perpendicular_part(shift);
  for (const cell& first : a.cells) {
    // Subtracting the shift here once has the same effect as adding it to each second cell.
    const HXL3_vec_3d from = first.position - free_shift;
    for (const cell& second : b.cells) {
      const HXL3_vec_3d gap = second.position - from;
      const double radii = first.radius + second.radius, farthest = farthest_for(radii),
                   square = dot(gap, gap);
      // The negated comparison also drops undefined cells, whose square is NaN.
      if (!(square < farthest * farthest)) continue;  // most pairs end here, without a square root
      const double distance = std::sqrt(square);
      visit(cell_pair{distance, distance - radii, {&first, &second}});
    }
  }
}

// The support point of a cell against a direction: the mixed term counts with its largest value.
HXL3_closest_pair_search::support HXL3_closest_pair_search::support_against(const HXL3_vec_3d& direction,
                                                                            const cell& within) {
  // With both parameters between -1 and 1, the mixed term can't exceed this length. It enters the
  // distance but not the offset, so the offset is only an approximate support point.
  support found{{}, std::abs(dot(direction, within.mixed))};
  for (const int i : {0, 1}) {
    const HXL3_vec_3d &first = within.first_order[i], &second = within.second_order[i];
    const double slope = dot(direction, first), curvature = dot(direction, second);
    // Finds the lowest point of a parabola for t from -1 to 1. Slope 1 and curvature 4 have it
    // inside, at -0.25; with curvature 0.5 it would lie beyond -1, so the end is taken.
    const double t = curvature > std::abs(slope) ? -slope / curvature : std::copysign(1.0, -slope);
    found.offset += t * first + 0.5 * t * t * second;
  }
  found.distance -= dot(direction, found.offset);
  return found;
}

// Looks for a plane that separates both cells by this distance. The iteration of Gilbert (1966) moves towards
// the closest points of their convex hulls, whose gap is the normal of the best plane.
bool HXL3_closest_pair_search::may_be_closer(const cell_pair& pair, const HXL3_vec_3d& shift,
                                             double distance) const {
  if (cone_) return pair.lower_bound < distance;
  constexpr int most_steps = 4;
  constexpr double taylor_error = 0.01;  // in radii of the cell
  const auto& [first, second] = pair.cells;
  // Raises the limit so that the error of the expansions doesn't exclude a pair: radii of 3 and 2
  // add 0.05.
  distance += taylor_error * (first->radius + second->radius);
  const HXL3_vec_3d middle = second->position + free_->perpendicular_part(shift) - first->position;
  HXL3_vec_3d gap = middle;
  for (int i = 0; i < most_steps; ++i) {
    const double size = length(gap);
    // The gap joins two points of the hulls, so one that is short enough shows that no plane can
    // separate them by this distance.
    if (size < distance) return true;
    const HXL3_vec_3d normal = (1.0 / size) * gap;
    const support here = support_against(-normal, *first), there = support_against(normal, *second);
    // Middles 10 apart along the normal, with cells that reach 3 and 2 towards each other, leave
    // 5. A limit of 4 then rules the pair out.
    if (dot(middle, normal) - here.distance - there.distance >= distance) return false;
    const HXL3_vec_3d step = middle + there.offset - here.offset - gap;
    const double square = dot(step, step);
    // Without a usable step, or with NaN, the question stays open, and the pair is kept.
    if (!(square > 0.0)) return true;
    // Goes to the point of the segment that is nearest to the origin: from (2, 0, 0) with the step
    // (-2, 2, 0) half the step is taken, to (1, 1, 0).
    gap += std::clamp(-dot(gap, step) / square, 0.0, 1.0) * step;
  }
  // Undecided pairs count as possible. That may cost a needless descent but doesn't lose a
  // minimum.
  return true;
}

bool HXL3_closest_pair_search::is_adjacent(const cell_pair& pair, const result& found) const {
  // The middle of a neighbour of equal size is 2 half widths away, so a point found there still
  // counts as adjacent.
  constexpr double most = 2.2;  // half widths between the middle and the found point
  for (const int end : {0, 1})
    for (int i = 0; pair.cells[end] && i < shape_of(end).parameter_count(); ++i) {
      const cell& within = *pair.cells[end];
      double offset = found.points[end].at[i] - within.at[i];
      // Takes the short way round: on a range of 6.28, parameters 6.2 and 0.1 are 0.18 apart, not
      // 6.1.
      if (within.on[i]->is_periodic) offset = std::remainder(offset, within.on[i]->high - within.on[i]->low);
      if (std::abs(offset) > most * within.half_width[i]) return false;
    }
  return true;
}

// --- The search ---

// Closed forms for a circle beside a point, and a circle or ellipse beside a plane: the support point against
// the plane, or an intersection with it.
std::optional<HXL3_closest_pair_search::result> HXL3_closest_pair_search::find_on_ellipse(
    const HXL3_vec_3d& shift) const {
  for (const int end : {0, 1}) {
    const moving_shape &ellipse = shape_of(end), &other = shape_of(1 - end);
    if (!ellipse.is_ellipse() || other.parameter_count() > 0) continue;
    const bool is_beside_plane = free_->count() == 2;
    // Apart from the plane, the other shape must add no free direction, and the curve must be a
    // circle: the support point towards another point is the nearest one only there.
    if (!is_beside_plane && (free_->count() != ellipse.extrusion_count() || !ellipse.is_circle())) continue;
    const HXL3_vec_3d point = other.evaluate({}).point,
                      offset =
                          free_->perpendicular_part(point - ellipse.centre() + (end == 0 ? shift : -shift));
    double t = ellipse.support_parameter(offset);
    if (is_beside_plane) {
      const HXL3_dir_3d normal = unit(cross((*free_)[0], (*free_)[1]));
      const double height = dot(offset, normal), highest = ellipse.support_distance(normal);
      // The height on the ellipse is highest * cos(t - top). For a height of 1 and a highest value
      // of 2, the plane is met 1.05 radians to either side of the top.
      if (std::abs(height) < highest) {  // of two intersections, the one nearest to the last result
        const double top = ellipse.support_parameter(normal), angle = std::acos(height / highest),
                     last = last_parameters_[end][0];
        // The larger cosine belongs to the smaller angle from the last result, whatever number of
        // turns lies between.
        t = std::cos(top + angle - last) > std::cos(top - angle - last) ? top + angle : top - angle;
      }
    }
    if (t < 0.0) t += 2.0 * std::numbers::pi;
    result found{.points = {}, .gap = {}, .distance = 0.0};
    found.points[end] = {ellipse.evaluate({t, 0.0}).point, {t, 0.0}};
    found.points[1 - end].point = point;
    // The second point carries the shift, whichever end is the ellipse.
    found.points[1].point += shift;
    found.gap = free_->perpendicular_part(found.points[1].point - found.points[0].point);
    found.distance = length(found.gap);
    return found;
  }
  return std::nullopt;
}

HXL3_closest_pair_search::result HXL3_closest_pair_search::find(const HXL3_vec_3d& shift,
                                                                double close_enough) {
  constexpr int most_steps = 500;  // of all descents together
  // Continues from the parameters that finished() stored after the search before.
  if (scope_ == scope::local) return find_near(last_parameters_, shift);
  update_directions();
  // Needs the directions but no cells, so it is tried before the costly subdivision.
  if (const std::optional<result> on_ellipse = find_on_ellipse(shift)) return finished(*on_ellipse, shift);
  update_cells();
  result closest{.points = {}, .gap = {}, .distance = infinite};
  if (cone_ && shape_of(1 - cone_end_).is_cone()) {
    HXL3_infinite_cone second(shape_of(1));
    second.translate(shift);
    const auto [here, there] = cone_->closest_to(second);
    // The parameters are still empty here; finished() derives them from the points.
    closest = {{{{here}, {there}}}, there - here, distance(here, there)};
  } else {
    int steps = 0;
    const auto descend = [&](const cell_pair& from) {
      descent down(*this, from, shift);
      if (down.run(closest) && down.gap_length() < closest.distance) {
        closest = down.answer();
        last_pair_ = from;
      }
      steps += down.steps();
    };
    const auto is_close_enough = [&] {
      return is_contact(closest.distance) || closest.distance < close_enough;
    };
    // The winning cells of an earlier search come first, since they may already lead below
    // close_enough. They are copied because descend() assigns last_pair_.
    if (last_pair_ && close_enough > 0.0) descend(cell_pair(*last_pair_));
    if (!is_close_enough()) {
      // The limit shrinks with each closer pair, so this pass ends with the pair whose middles are
      // nearest. Its descent gives the first distance to beat.
      cell_pair first{.distance = infinite, .lower_bound = infinite, .cells = {}};
      for_each_cell_pair(
          shift, [&first](double) { return first.distance; },
          [&first](const cell_pair& each) {
            if (each.distance < first.distance) first = each;
          });
      // The caller then gets an infinite distance, and the stored parameters keep their old
      // values.
      if (!(first.distance < infinite)) return closest;  // defined nowhere
      descend(first);
    }
    candidates_.clear();
    // A coarse search looks only for pairs that are closer by a fifth.
    const double share = scope_ == scope::coarse ? 0.8 : 1.0, limit = share * closest.distance;
    if (!is_close_enough())
      for_each_cell_pair(
          shift, [limit](double radii) { return limit + radii; },
          [&](const cell_pair& each) {
            // The bound has to be tested here too, because beside a cone all cells are visited
            // regardless of the limit. The cheap test spares the iteration.
            if (each.lower_bound < limit && may_be_closer(each, shift, limit)) candidates_.push_back(each);
          });
    // Near middles first: they tend to lower the best distance early, and the later test in the
    // loop then drops more pairs.
    std::ranges::sort(candidates_, {}, &cell_pair::distance);
    for (const cell_pair& from : candidates_) {
      // When the steps are used up, the best pair so far is the answer.
      if (steps > most_steps || is_close_enough()) break;
      // A descent from beside the found point would most likely end there again.
      if (scope_ == scope::coarse && is_adjacent(from, closest)) continue;
      // Repeats the test because the best distance may have dropped since the candidates were
      // collected.
      if (may_be_closer(from, shift, share * closest.distance)) descend(from);
    }
  }
  return finished(closest, shift);
}

HXL3_closest_pair_search::result HXL3_closest_pair_search::find_near(const parameter_pair& at,
                                                                     const HXL3_vec_3d& shift) {
  update_directions();
  if (cone_ && shape_of(1 - cone_end_).is_cone()) {
    // find() would otherwise come straight back here in local scope, without end. The scope stays
    // global afterwards.
    scope_ = scope::global;
    return find(shift);
  }
  // Stand-alone cells around the start, so no subdivision is needed. They live only during this
  // call, which is why last_pair_ isn't set from them.
  std::array<cell, 2> around;
  const auto descend = [&] {
    cell_pair from{.distance = 0.0, .lower_bound = 0.0, .cells = {}};
    for (const int end : {0, 1}) {
      const moving_shape& shape = shape_of(end);
      if (shape.is_cone()) continue;
      cell& here = around[end];
      // A twentieth of the interval, for example 0.31 for a full turn.
      for (int i = 0; i < shape.parameter_count(); ++i)
        here.half_width[i] = 0.05 * (here.on[i]->high - here.on[i]->low);
      here.middle = shape.evaluate_unmoved(here.at, here.on);
      from.cells[end] = &here;
    }
    descent down(*this, from, shift);
    down.run_locally();
    return down.answer();
  };
  for (const int end : {0, 1}) {
    around[end].at = at[end];
    for (int i = 0; i < shape_of(end).parameter_count(); ++i)
      around[end].on[i] = &shape_of(end).interval_at(i, at[end][i]);
  }
  result closest = descend();
  // A descent that ended at a discontinuity may continue in the next interval.
  const auto continue_beyond = [&](int end, int i) {
    // Kept for the case that the attempt brings nothing, since the cells are changed in place.
    const std::array<cell, 2> before = around;
    const double t = closest.points[end].at[i];
    const moving_shape::interval& on = *around[end].on[i];
    const bool is_at_high = t >= on.high;
    const moving_shape::interval* next =
        is_at_high || t <= on.low ? shape_of(end).next_interval(i, on, is_at_high) : nullptr;
    if (!next) return false;
    // Both shapes go on from where the last descent ended; only the parameter that crosses the
    // border is then set anew, to the facing end of the next interval.
    for (const int each : {0, 1}) around[each].at = closest.points[each].at;
    around[end].on[i] = next;
    around[end].at[i] = is_at_high ? next->low : next->high;
    const result beyond = descend();
    // Demands a real gain. With mere rounding differences, the loop below could go back and forth
    // between two intervals forever.
    const bool is_closer = beyond.distance < (1.0 - HXL3_relative_rounding) * closest.distance;
    if (is_closer)
      closest = beyond;
    else
      around = before;
    return is_closer;
  };
  // A crossing may open the way for the other parameters, so all are tried again until a whole
  // pass brings no gain.
  for (bool has_moved = true; has_moved && !is_contact(closest.distance);) {
    has_moved = false;
    for (const int end : {0, 1})
      for (int i = 0; i < shape_of(end).parameter_count() && !shape_of(end).is_cone(); ++i)
        has_moved |= continue_beyond(end, i);
  }
  return finished(closest, shift);
}

std::optional<HXL3_closest_pair_search::result> HXL3_closest_pair_search::find_near_separated(
    const parameter_pair& at, const HXL3_dir_3d& direction) {
  update_cells();
  // If the first shape reaches 3 along the direction and the second begins at 1, the overlap is 3
  // - 1 = 2, and a shift by 2 makes them just touch. If the second begins at 5, the result is
  // negative and nothing is shifted.
  const double overlap = support_distance(0, direction) + support_distance(1, -direction);
  // A shape without an end in this direction can't be separated by any shift.
  if (!std::isfinite(overlap)) return std::nullopt;
  return find_near(at, std::max(overlap, 0.0) * direction);
}

HXL3_closest_pair_search::result HXL3_closest_pair_search::finished(result found, const HXL3_vec_3d& shift) {
  // Precedes the parameters of the cones, which have to belong to the aligned points.
  free_->align(found.points[0].point, found.points[1].point);
  for (const int end : {0, 1})
    if (shape_of(end).is_cone()) {
      located_point& on_cone = found.points[end];
      // The shape knows nothing of the shift, so it is taken off the second point first.
      on_cone.at = shape_of(end).parameters_on_cone(end == 0 ? on_cone.point : on_cone.point - shift);
    }
  last_parameters_ = {found.points[0].at, found.points[1].at};
  return found;
}
