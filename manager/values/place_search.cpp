/*
 * Finds where two moving places are nearest to each other, the second one displaced by a shift,
 * leaving out what they may slide freely. Simple pairs, such as two cones or something round next
 * to a point, are solved directly. Otherwise the places are cut into cells with second-order
 * patches, bounds on these drop pairs that can't be nearer, and descents start from the rest.
 * Moves and changes of shape only mark what is out of date, and see and see_cells renew it on
 * demand. The places found last are kept as a start for later searches.
 */
#include "values/place_search.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/endless_cone.h"
#include "values/place_descent.h"

using moving_place = HXL3_moving_place;
constexpr double infinite = std::numeric_limits<double>::infinity();

// cone_end_ is worked out from ends_, so ends_ has to be initialised before it. Of two cones the
// first one counts, and -1 means that there is none.
HXL3_place_search::HXL3_place_search(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                     moving_place::taken_by how, bool lie_along)
    : ends_{member{{first, how}}, member{{second, how}}},
      lie_along_(lie_along),
      cone_end_(place_of(0).is_cone()   ? 0
                : place_of(1).is_cone() ? 1
                                        : -1) {}

// Cells are kept in the coordinates of the start, so a motion alone leaves them valid and only a
// new radius has them cut again. Dropping free_ makes see renew the cone as well.
void HXL3_place_search::move(int which, const HXL3_transform_3d& motion, double radius) {
  member& moved = ends_[which];
  moved.place.move(motion);
  if (moved.place.change_radius(radius)) moved.is_cut_up = false;
  free_.reset();
  are_cells_seen_ = false;
}

void HXL3_place_search::change_shape(int end) {
  ends_[end].is_cut_up = false;
  are_cells_seen_ = false;
}

// --- Cells ---

namespace {

// A range of one parameter. An end covers a single value, but keeps the half of the stretches
// beside it, which gives searches from there their scale.
struct stretch {
  const moving_place::piece* on;
  double middle, half;
  bool is_end = false;
};

// Ends are stretches of their own: what is nearest there may be farther than places beside it.
std::vector<stretch> stretches(const moving_place& along, int parameter, int count) {
  // A missing parameter still yields one empty stretch, so the double loop in cut_up runs for
  // curves and points too.
  if (parameter >= along.count()) return {{nullptr, 0.0, 0.0}};
  const std::vector<moving_place::piece>& pieces = along.pieces_of(parameter);
  const double whole = pieces.back().high - pieces.front().low;
  std::vector<stretch> result;
  for (const moving_place::piece& piece : pieces) {
    const double length = piece.high - piece.low;
    // Pieces share the count by their length: with a count of 4, pieces of length 3 and 1 get 3
    // and 1 stretches. The small subtraction keeps rounding from adding another one.
    const int n = length > 0.0 ? std::max(1, static_cast<int>(std::ceil(count * length / whole - 1e-9))) : 1;
    const double half = 0.5 * length / n;
    if (!piece.is_closed) result.push_back({&piece, piece.low, half, true});
    for (int i = 0; i < n; ++i) result.push_back({&piece, piece.low + (2 * i + 1) * half, half});
    if (!piece.is_closed) result.push_back({&piece, piece.high, half, true});
  }
  return result;
}

// As far as the derivatives tell.
HXL3_vec_3d place_from(const HXL3_surface_evaluation& e, double u, double v) {
  return e.point + u * e.u + v * e.v + 0.5 * u * u * e.uu + u * v * e.uv + 0.5 * v * v * e.vv;
}
// The signs are those of the steps along the parameters.
HXL3_vec_3d corner_of(const auto& cell, double by_u, double by_v) {
  return place_from(cell.middle, by_u * cell.half[0], by_v * cell.half[1]);
}

}  // namespace

// Halves the cells along each parameter on which neighbours disagree, until they agree or the
// limit is reached. The limit is tested before doubling, so the count for a curve can go 8, 16,
// 32, 64, 128.
void HXL3_place_search::cut_up(member& whole) {
  const moving_place& place = whole.place;
  whole.is_cut_up = true;
  const int most = place.count() == 2 ? 32 : 96;
  constexpr double more = 1.1;
  std::array<int, 2> count{place.count() == 2 ? 4 : 8, 4};
  for (;;) {
    whole.cells.clear();
    const std::vector<stretch> all_u = stretches(place, 0, count[0]), all_v = stretches(place, 1, count[1]);
    // The second parameter runs fastest, so the neighbour along it is the next cell and the one
    // along the first is n cells on. The extents exceed the halves by a tenth, so that cells
    // overlap a little.
    for (const stretch& u : all_u)
      for (const stretch& v : all_v)
        whole.cells.push_back({{u.middle, v.middle},
                               {u.half, v.half},
                               {u.on, v.on},
                               place.evaluate_at_start({u.middle, v.middle}, {u.on, v.on}),
                               {u.is_end ? 0.0 : more * u.half, v.is_end ? 0.0 : more * v.half}});
    // Where neighbours don't agree on the place between them, it bends too much for cells of this size.
    std::array<bool, 2> is_fine{true, true};
    const std::size_t n = all_v.size();
    for (std::size_t i = 0; i < whole.cells.size(); ++i) {
      const cell& here = whole.cells[i];
      const auto agrees = [&](std::size_t next, int by_u, int by_v) {
        const cell& there = whole.cells[next];
        // Different pieces needn't join smoothly, so they aren't compared.
        if (there.on != here.on) return true;
        const auto border_of = [&](const cell& each, int sense) {  // an end is all border
          // by_v is also the index of the parameter along which the two cells are neighbours.
          return each.extent[by_v] > 0.0 ? corner_of(each, sense * by_u, sense * by_v) : each.middle.point;
        };
        const HXL3_vec_3d end = border_of(here, 1), start = border_of(there, -1);
        // At a pole they are all in one place.
        const double size = distance(here.middle.point, there.middle.point),
                     whole_size = distance(here.middle.point, corner_of(here, 1, 1));
        // A comparison with NaN is false, so undefined places count as agreeing and don't force
        // finer cells. The second term keeps the limit above zero where the middles coincide.
        return !(distance(end, start) > 0.05 * size + 1e-6 * whole_size);  // also where it isn't defined
      };
      if (i + n < whole.cells.size()) is_fine[0] = is_fine[0] && agrees(i + n, 1, 0);
      if (i % n + 1 < n) is_fine[1] = is_fine[1] && agrees(i + 1, 0, 1);
    }
    if ((is_fine[0] || count[0] >= most) && (is_fine[1] || count[1] >= most)) break;
    for (const int i : {0, 1})
      if (!is_fine[i] && count[i] < most) count[i] *= 2;
  }
  // The radius is the farthest of nine places of the patch, at its corners, the middles of its
  // borders and its middle. An end has no extent along its parameter.
  for (cell& each : whole.cells)
    for (const double u : {-each.extent[0], 0.0, each.extent[0]})
      for (const double v : {-each.extent[1], 0.0, each.extent[1]})
        each.radius = std::max(each.radius, distance(each.middle.point, place_from(each.middle, u, v)));
}

// How they lie to each other now.
void HXL3_place_search::see() {
  if (free_) return;
  free_.emplace(ends_[0].place, ends_[1].place, lie_along_);
  if (cone_end_ >= 0) cone_.emplace(ends_[cone_end_].place);
}

// Where they are now.
void HXL3_place_search::see_cells() {
  see();
  // The flag is set before the work is done, and later calls return here until move or
  // change_shape clears it.
  if (std::exchange(are_cells_seen_, true)) return;
  for (member& seen : ends_) {
    if (seen.place.is_cone()) continue;
    if (!seen.is_cut_up) {
      cut_up(seen);
      // last_ points into the cells that were just replaced, so it must not outlive them.
      last_.reset();
    }
    for (cell& each : seen.cells) {
      const HXL3_surface_evaluation now = seen.place.moved(each.middle);
      const auto [u, v] = each.extent;
      each.now = free_->across(now.point);
      // Scaling by the extents lets reach_against treat both parameters as running from -1 to 1.
      each.along = {free_->across(u * now.u), free_->across(v * now.v)};
      each.bend = {free_->across(u * u * now.uu), free_->across(v * v * now.vv)};
      each.twist = free_->across(u * v * now.uv);
    }
  }
}

HXL3_vec_3d HXL3_place_search::across(const HXL3_vec_3d& v) {
  see();
  return free_->across(v);
}

// --- The search ---

bool HXL3_place_search::is_touch(double apart) { return apart < 1e-3 * HXL3_linear_resolution(); }

// cone_ is kept without the shift, which belongs to the second end. If the cone is that end, the
// other point is taken back by the shift and the answer moved forward again.
HXL3_endless_cone::nearest_place HXL3_place_search::next_on_cone(const HXL3_vec_3d& other,
                                                                 const HXL3_vec_3d& shift) const {
  if (cone_end_ == 0) return cone_->nearest_to(other, *free_);
  HXL3_endless_cone::nearest_place nearest = cone_->nearest_to(other - shift, *free_);
  nearest.point += shift;
  return nearest;
}

// From the middles of all cells that aren't too far apart for their size.
template <typename Farthest, typename Visit>
void HXL3_place_search::visit_starts(const HXL3_vec_3d& shift, const Farthest& farthest_for,
                                     const Visit& visit) const {
  const auto& [a, b] = ends_;
  if (cone_) {
    const int end = 1 - cone_end_;
    for (const cell& each : ends_[end].cells) {
      HXL3_vec_3d middle = ends_[end].place.motion().apply_to_point(each.middle.point);
      if (end == 1) middle += shift;
      // Each cell is paired with the place on the cone nearest to its middle, so the cone needs no
      // cells and its pointer in the start stays null.
      const HXL3_endless_cone::nearest_place nearest = next_on_cone(middle, shift);
      const HXL3_vec_3d way = free_->across(middle - nearest.point);
      const bool is_outside = dot(way, nearest.normal) > 0.0;
      start from{length(way), 0.0, {}};
      // Outside the cone its normal allows the tighter bound by the cell's reach. Inside, the
      // cell's whole radius is taken off.
      from.least = from.apart - (is_outside ? reach_against(unit(way), each).length : each.radius);
      from.cells[end] = &each;
      visit(from);
    }
    return;
  }
  // Taking the shift from the first is the same as adding it to the second, and is done once per
  // outer cell.
  const HXL3_vec_3d seen_shift = free_->across(shift);
  for (const cell& first : a.cells) {
    const HXL3_vec_3d from = first.now - seen_shift;
    for (const cell& second : b.cells) {
      const HXL3_vec_3d way = second.now - from;
      const double radii = first.radius + second.radius, farthest = farthest_for(radii),
                   square = dot(way, way);
      // Comparing squares saves the root for the pairs that are dropped, and the negated form
      // drops undefined ones too.
      if (!(square < farthest * farthest)) continue;  // most of them
      const double apart = std::sqrt(square);
      visit(start{apart, apart - radii, {&first, &second}});
    }
  }
}

// To the place of a cell that is farthest against a direction, from its middle, and how far that may be.
HXL3_place_search::reach HXL3_place_search::reach_against(const HXL3_vec_3d& direction, const cell& within) {
  // The mixed term is at most this much in either sense. It counts in the length but not in the
  // way.
  reach found{{}, std::abs(dot(direction, within.twist))};
  for (const int i : {0, 1}) {
    const HXL3_vec_3d &along = within.along[i], &bend = within.bend[i];
    const double slope = dot(direction, along), curvature = dot(direction, bend);
    // The least of slope * t + curvature * t * t / 2 for t from -1 to 1. Slope 2 with curvature 4
    // has it inside, at -0.5, and with curvature 1 at the end, at -1.
    const double part = curvature > std::abs(slope) ? -slope / curvature : std::copysign(1.0, -slope);
    found.way += part * along + 0.5 * part * part * bend;
  }
  found.length -= dot(direction, found.way);
  return found;
}

// Whether no plane is found that parts them that far. It goes to where they are nearest (Gilbert 1966):
// across the gap there runs the best plane.
bool HXL3_place_search::may_be_nearer(const start& from, const HXL3_vec_3d& shift, double apart) const {
  if (cone_) return from.least < apart;
  constexpr int most_steps = 4;
  const auto& [first, second] = from.cells;
  constexpr double untold = 0.01;  // of a cell's radius, by its derivatives
  // The patches are only approximate, so a pair has to be parted by a little more before it is
  // dropped.
  apart += untold * (first->radius + second->radius);
  const HXL3_vec_3d middle = second->now + free_->across(shift) - first->now;
  HXL3_vec_3d gap = middle;
  for (int i = 0; i < most_steps; ++i) {
    const double size = length(gap);
    if (size < apart) return true;
    const HXL3_vec_3d along = (1.0 / size) * gap;
    const reach here = reach_against(-along, *first), there = reach_against(along, *second);
    // With middles 10 apart along the direction and reaches of 3 and 2, the cells are at least 5
    // apart there. That rules the pair out for a limit of 4, but not for 6.
    if (dot(middle, along) - here.length - there.length >= apart) return false;
    const HXL3_vec_3d way = middle + there.way - here.way - gap;
    const double square = dot(way, way);
    if (!(square > 0.0)) return true;
    // Goes to the place nearest to zero on the line from the present gap to the new one. The clamp
    // keeps it between the two, thus among gaps the patches can have.
    gap += std::clamp(-dot(gap, way) / square, 0.0, 1.0) * way;
  }
  // Undecided pairs are kept: that may cost a needless descent, but loses no solution.
  return true;
}

bool HXL3_place_search::is_beside(const start& from, const result& found) const {
  constexpr double nearly = 2.2;  // halves of its cells
  for (const int end : {0, 1})
    for (int i = 0; from.cells[end] && i < place_of(end).count(); ++i) {
      const cell& within = *from.cells[end];
      double way = found.places[end].at[i] - within.at[i];
      // On a closed piece the short way round counts: 350 degrees of 360 become -10.
      if (within.on[i]->is_closed) way = std::remainder(way, within.on[i]->high - within.on[i]->low);
      if (std::abs(way) > nearly * within.half[i]) return false;
    }
  return true;
}

// Next to a point what is round has its place straight towards it, and next to a plane where it lies farthest
// ahead, or where it runs through.
std::optional<HXL3_place_search::result> HXL3_place_search::nearest_on_round(const HXL3_vec_3d& shift) const {
  for (const int end : {0, 1}) {
    const moving_place &round = place_of(end), &other = place_of(1 - end);
    // The other place must be without parameters, a mere point. If it may slide in two directions,
    // it acts as a plane.
    if (!round.is_round() || other.count() > 0) continue;
    const bool is_next_to_plane = free_->count() == 2;
    if (!is_next_to_plane && (free_->count() != round.slide_count() || !round.is_circle())) continue;
    // The shift belongs to the second end, so it counts against the way if the round one is
    // second.
    const HXL3_vec_3d point = other.evaluate({}).point,
                      way = free_->across(point - round.centre() + (end == 0 ? shift : -shift));
    double t = round.parameter_towards(way);
    if (is_next_to_plane) {
      const HXL3_dir_3d normal = unit(cross((*free_)[0], (*free_)[1]));
      const double ahead = dot(way, normal), farthest = round.reach_along(normal);
      if (std::abs(ahead) < farthest) {
        const double top = round.parameter_towards(normal), aside = std::acos(ahead / farthest),
                     last = last_places_[end][0];
        // The plane cuts the round at two places, and the one closer to the last answer is taken
        // so that the solution doesn't jump. With the top at 90 degrees, aside 60 and last 20,
        // that is 30 and not 150.
        t = std::cos(top + aside - last) > std::cos(top - aside - last) ? top + aside : top - aside;
      }
    }
    if (t < 0.0) t += 2.0 * std::numbers::pi;
    result found{.places = {}, .gap = {}, .apart = 0.0};
    found.places[end] = {round.evaluate({t, 0.0}).point, {t, 0.0}};
    found.places[1 - end].point = point;
    found.places[1].point += shift;
    found.gap = free_->across(found.places[1].point - found.places[0].point);
    found.apart = length(found.gap);
    return found;
  }
  return std::nullopt;
}

// Tries the last start if a near enough answer will do, then the pair with the nearest middles,
// then the other pairs whose bounds allow something nearer. Each stage is skipped once the answer
// is near enough.
HXL3_place_search::result HXL3_place_search::nearest(const HXL3_vec_3d& shift, double near_enough) {
  constexpr int most_steps = 500;
  if (care_ == care::around_the_last) return nearest_around(last_places_, shift);
  see();
  if (const std::optional<result> on_round = nearest_on_round(shift)) return settled(*on_round, shift);
  see_cells();
  result nearest{.places = {}, .gap = {}, .apart = infinite};
  if (cone_ && place_of(1 - cone_end_).is_cone()) {
    HXL3_endless_cone second(place_of(1));
    second.shift(shift);
    const auto [here, there] = cone_->nearest_to(second);
    nearest = {{{{here}, {there}}}, there - here, distance(here, there)};
  } else {
    int steps = 0;
    // A start is remembered only if its descent improved the answer, and its steps count against
    // the limit either way.
    const auto go_down = [&](const start& from) {
      descent down(*this, from, shift);
      if (down.run(nearest) && down.apart() < nearest.apart) {
        nearest = down.answer();
        last_ = from;
      }
      steps += down.steps();
    };
    const auto is_near_enough = [&] { return is_touch(nearest.apart) || nearest.apart < near_enough; };
    // Passed as a copy, because go_down may write last_ while it still uses its start.
    if (last_ && near_enough > 0.0) go_down(start(*last_));
    if (!is_near_enough()) {
      start first{.apart = infinite, .least = infinite, .cells = {}};
      // The limit shrinks with each nearer pair found, so later pairs are dropped sooner.
      visit_starts(
          shift, [&first](double) { return first.apart; },
          [&first](const start& each) {
            if (each.apart < first.apart) first = each;
          });
      if (!(first.apart < infinite)) return nearest;  // nowhere defined
      go_down(first);
    }
    starts_.clear();
    // What is worth a descent.
    const double share = care_ == care::roughly ? 0.8 : 1.0, least = share * nearest.apart;
    if (!is_near_enough())
      visit_starts(
          shift, [least](double radii) { return least + radii; },
          [&](const start& each) {
            if (each.least < least && may_be_nearer(each, shift, least)) starts_.push_back(each);
          });
    // Near middles come first, as they tend to lower the distance early, and the renewed test
    // below then drops more of the rest.
    std::ranges::sort(starts_, {}, &start::apart);
    for (const start& from : starts_) {
      // The limit is checked between descents, so one that has begun is finished.
      if (steps > most_steps || is_near_enough()) break;
      if (care_ == care::roughly && is_beside(from, nearest)) continue;
      if (may_be_nearer(from, shift, share * nearest.apart)) go_down(from);
    }
  }
  return settled(nearest, shift);
}

HXL3_place_search::result HXL3_place_search::nearest_around(const places_at& at, const HXL3_vec_3d& shift) {
  see();
  if (cone_ && place_of(1 - cone_end_).is_cone()) {
    // Two cones are solved directly and need no start. The care has to change first, or nearest
    // would come straight back here.
    care_ = care::everywhere;
    return nearest(shift);
  }
  // These cells live only during this call, so they must not get into last_.
  std::array<cell, 2> around;
  const auto walk = [&] {
    start from{.apart = 0.0, .least = 0.0, .cells = {}};
    for (const int end : {0, 1}) {
      const moving_place& place = place_of(end);
      if (place.is_cone()) continue;
      cell& here = around[end];
      // The made-up cell reaches a twentieth of the piece to either side, and is evaluated afresh
      // for each walk because leads_on changes its place and piece.
      for (int i = 0; i < place.count(); ++i) here.half[i] = 0.05 * (here.on[i]->high - here.on[i]->low);
      here.middle = place.evaluate_at_start(here.at, here.on);
      from.cells[end] = &here;
    }
    descent down(*this, from, shift);
    down.walk();
    return down.answer();
  };
  for (const int end : {0, 1}) {
    around[end].at = at[end];
    for (int i = 0; i < place_of(end).count(); ++i)
      around[end].on[i] = &place_of(end).piece_at(i, at[end][i]);
  }
  result nearest = walk();
  // From the end of a piece it may lead on on the next one.
  const auto leads_on = [&](int end, int i) {
    const std::array<cell, 2> before = around;
    const double t = nearest.places[end].at[i];
    const moving_place::piece& on = *around[end].on[i];
    const bool is_at_high = t >= on.high;
    const moving_place::piece* next =
        is_at_high || t <= on.low ? place_of(end).next_piece(i, on, is_at_high) : nullptr;
    if (!next) return false;
    for (const int each : {0, 1}) around[each].at = nearest.places[each].at;
    around[end].on[i] = next;
    around[end].at[i] = is_at_high ? next->low : next->high;
    const result beyond = walk();
    // Only a gain beyond rounding counts. Otherwise two pieces that meet at the nearest place
    // could hand the search back and forth without end.
    const bool is_nearer = beyond.apart < (1.0 - HXL3_only_rounding) * nearest.apart;
    if (is_nearer)
      nearest = beyond;
    else
      around = before;
    return is_nearer;
  };
  // Stepping on to another piece may free another parameter, so the rounds go on until one brings
  // no gain.
  for (bool goes_on = true; goes_on && !is_touch(nearest.apart);) {
    goes_on = false;
    for (const int end : {0, 1})
      for (int i = 0; i < place_of(end).count() && !place_of(end).is_cone(); ++i) goes_on |= leads_on(end, i);
  }
  return settled(nearest, shift);
}

std::optional<HXL3_place_search::result> HXL3_place_search::parted_around(const places_at& at,
                                                                          const HXL3_dir_3d& way) {
  see_cells();
  // The second place is moved along the way by the sum of both extents, 5 for 3 and 2. A negative
  // sum moves nothing, and an unbounded one has no answer.
  const double past = extent(0, way) + extent(1, -way);
  if (!std::isfinite(past)) return std::nullopt;
  return nearest_around(at, std::max(past, 0.0) * way);
}

HXL3_place_search::result HXL3_place_search::settled(result found, const HXL3_vec_3d& shift) {
  // free_ must be up to date here. Settling may move the points, so the cone's parameters are read
  // only afterwards, on the second end without the shift.
  free_->settle(found.places[0].point, found.places[1].point);
  for (const int end : {0, 1})
    if (place_of(end).is_cone()) {
      found_place& on_cone = found.places[end];
      on_cone.at = place_of(end).parameters_on_cone(end == 0 ? on_cone.point : on_cone.point - shift);
    }
  last_places_ = {found.places[0].at, found.places[1].at};
  return found;
}
