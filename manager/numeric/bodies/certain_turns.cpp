/*
 * Checks whether two bodies on a common axis can be turned and slid so that the other ties between
 * them hold. Turns are split into ever smaller pieces, and for each piece the ties cut down how
 * far one body may slide along the axis; a piece is dropped when no slide is left. Margins grow
 * with the width of a piece, so that dropping it counts for each turn in it. Both senses of the
 * axis are tried.
 */
#include "numeric/bodies/certain_turns.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <set>
#include <utility>

#include "foundation/globals.h"
#include "numeric/bodies/line_up.h"

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

constexpr double hardly = 1e-6;  // of angles: so near, something may still hold

// How far something may slide along the axis, as some ranges.
class slides {
 public:
  explicit slides(double most) : left_{{-most, most}} {}

  bool is_empty() const { return left_.empty(); }
  // Relies on the ranges being in ascending order, which keep() preserves.
  double farthest() const { return left_.empty() ? 0.0 : std::max(-left_.front().from, left_.back().to); }

  // After a slide of t, the square of a distance is a t^2 + 2 b t + c. That has to be in the range.
  void keep(double a, double b, double c, double least, double most) {
    // First keeps what is near enough, then cuts out what is too near. For a place on the axis
    // with a = 1 and b = c = 0, limits of 3 and 5 leave the slides -5 to -3 and 3 to 5.
    if (most < 0.0) return left_.clear();
    const range outside = find_below(a, b, c, most);
    for (range& each : left_) each = {std::max(each.from, outside.from), std::min(each.to, outside.to)};
    std::erase_if(left_, [](const range& each) { return each.from > each.to; });
    if (least <= 0.0) return;
    const range inside = find_below(a, b, c, least);
    // It never comes nearer than the least distance, so there is nothing to cut out.
    if (inside.from > inside.to) return;
    std::vector<range> cut;
    for (const range& each : left_) {
      if (each.from < inside.from) cut.push_back({each.from, std::min(each.to, inside.from)});
      if (each.to > inside.to) cut.push_back({std::max(each.from, inside.to), each.to});
    }
    left_ = std::move(cut);
  }

 private:
  struct range {
    double from, to;
  };
  // The slides at which the distance is at most `root`; none are given as a range that ends before
  // it starts. With a = 1, b = -2, c = 13 and root = 5, the square is 16 and the slides go from -2
  // to 6.
  static range find_below(double a, double b, double c, double root) {
    constexpr double endless = std::numeric_limits<double>::infinity();
    constexpr double level = 1e-20;  // it only slides along, but for rounding
    const double below = c - root * root;
    if (a < level) return below <= 0.0 ? range{-endless, endless} : range{endless, -endless};
    const double square = b * b - a * below;
    if (square < 0.0) return {endless, -endless};
    const double way = std::sqrt(square) / a;
    return {-b / a - way, -b / a + way};
  }

  std::vector<range> left_;
};

// Two bodies, seen along the axis that they share.
class common_axis {
 public:
  common_axis(const tie& axes, const std::vector<tie>& ties, double way)
      : farthest_(2.0 * HXL3_current_globals().model_size) {
    constexpr double far = 100.0;  // beside what is drawn, which may be larger than was said of the model
    const tie::end &first = axes.ends[0], &second = axes.ends[1];
    // Both bodies get coordinates with the third axis along the common one, so that a turn changes
    // only the first two and a slide only the third.
    const frame here(first, 1.0), there(second, way);
    for (const tie& each : ties) {
      const tie::end *end1 = each.end_on(first.on), *end2 = each.end_on(second.on);
      if (&each == &axes || !end1 || !end2 || (!each.angle && !each.gap)) continue;
      seen one{&each, here.see(*end1), there.see(*end2)};
      // Two lines without a given angle that aren't both along the axis may cross, and need a
      // distance formula other than that for parallel ones.
      one.may_cross =
          each.is_all(shape::line) && !each.angle && one.first.lean() + one.second.lean() > hardly;
      const double longest = std::max({length(one.first.at), length(one.second.at), each.gap.value_or(0.0)});
      farthest_ = std::max(farthest_, far * longest);
      ties_.push_back(one);
    }
    // Crossing lines tell more once it is known how far the bodies can slide.
    std::ranges::stable_partition(ties_, [](const seen& each) { return !each.may_cross; });
  }

  bool can_turn_to_fit() const {
    if (ties_.empty()) return true;
    constexpr int most_looks = 200;
    constexpr double least = 1e-4;
    constexpr int parts = 8;
    std::vector<turns> open;
    // Eight pieces, each reaching pi / 8 to both sides of its middle, cover the full turn.
    for (int i = 0; i < parts; ++i)
      open.push_back({(2 * i + 1) * std::numbers::pi / parts, std::numbers::pi / parts});
    for (int i = 0; !open.empty(); ++i) {
      const auto [middle, half] = open.back();
      open.pop_back();
      if (!can_fit({middle, half})) continue;
      // A piece that is tiny and still fits counts as a solution, and so does running out of
      // looks. The answer is no only when all pieces have been ruled out.
      if (half < least || i >= most_looks) return true;
      open.push_back({middle - 0.5 * half, 0.5 * half});
      open.push_back({middle + 0.5 * half, 0.5 * half});
    }
    return false;
  }

 private:
  struct turns {
    double middle, half;
  };
  struct element {
    shape is;
    HXL3_vec_3d at, along;

    double reach() const { return std::hypot(at.x, at.y); }  // from the axis
    double lean() const { return std::hypot(along.x, along.y); }
    element turned(double sine, double cosine) const {
      const auto turn = [&](const HXL3_vec_3d& v) {
        return HXL3_vec_3d(cosine * v.x - sine * v.y, sine * v.x + cosine * v.y, v.z);
      };
      return {is, turn(at), turn(along)};
    }
  };
  struct seen {
    const tie* by;
    element first, second;
    bool may_cross = false;
  };
  class frame {
   public:
    // The direction across is arbitrary, so the two frames start at an unrelated turn and the
    // whole circle has to be searched.
    frame(const tie::end& axis, double way)
        : at_(axis.at), along_(way > 0.0 ? axis.along : -axis.along), across_(any_perpendicular(along_)) {}
    element see(const tie::end& end) const { return {end.is, turn(end.at - at_), turn(end.along)}; }

   private:
    HXL3_vec_3d turn(const HXL3_vec_3d& v) const {
      return {dot(v, across_), dot(v, cross(along_, across_)), dot(v, along_)};
    }
    HXL3_vec_3d at_;
    HXL3_dir_3d along_, across_;
  };

  bool can_fit(const turns& some) const {
    const double sine = std::sin(some.middle), cosine = std::cos(some.middle);
    slides left(farthest_);
    for (const seen& each : ties_) {
      const element &here = each.first, there = each.second.turned(sine, cosine);
      if (each.by->angle) {
        // The cosine between the lines changes by at most the product of both leans for each
        // radian. With leans of 0.5 and half a width of 0.4, that allows 0.1.
        const double off = some.half * here.lean() * there.lean() + hardly;
        if (std::abs(std::abs(dot(here.along, there.along)) - std::cos(*each.by->angle)) > off) return false;
      }
      if (each.by->gap) {
        each.may_cross ? keep_crossing(left, here, there, *each.by->gap, some.half)
                       : keep_apart(left, here, there, *each.by->gap, some.half);
        if (left.is_empty()) return false;
      }
    }
    return true;
  }

  // What isn't a point stays parallel, so that any place on it counts.
  static void keep_apart(slides& left, const element& here, const element& there, double gap, double half) {
    const bool is_from_here = here.is <= there.is;  // a point from a line or plane, or a line from a plane
    const element &place = is_from_here ? here : there, &from = is_from_here ? there : here;
    const HXL3_vec_3d axis(0.0, 0.0, 1.0);
    const HXL3_vec_3d way = there.at - here.at;
    // How far the gap can change for each radian of turn. A plane that is square to the axis
    // doesn't notice a turn at all, and for a line along the axis either side may count as the one
    // that turns, so the smaller reach is enough.
    const double moved = from.is == shape::plane ? from.lean() * place.reach()
                         : from.lean() < hardly  ? std::min(from.reach(), place.reach())
                                                 : place.reach();
    const double off = half * moved + HXL3_near_length(length(way) + gap);
    const auto keep = [&](const HXL3_vec_3d& w, const HXL3_vec_3d& along) {
      // The way after a slide of t is w + t * along, and these are the coefficients of its square.
      left.keep(dot(along, along), dot(w, along), dot(w, w), gap - off, gap + off);
    };
    if (from.is == shape::point) return keep(way, axis);
    // Only the part along a plane's normal counts, and for a line only the part square to it. With
    // a normal that has 0.6 along the axis, a slide of 10 changes the distance by 6.
    const HXL3_vec_3d way_along = dot(way, from.along) * from.along, axis_along = from.along.z * from.along;
    from.is == shape::plane ? keep(way_along, axis_along) : keep(way - way_along, axis - axis_along);
  }
  // Times the sine of their angle, they are as far apart as they are along what is square to both.
  static void keep_crossing(slides& left, const element& here, const element& there, double gap,
                            double half) {
    // Multiplying by the sine instead of dividing by it keeps nearly parallel lines harmless: both
    // sides then go to zero, and the margin lets them pass.
    const HXL3_vec_3d square = cross(here.along, there.along), way = there.at - here.at;
    // Uses the slides that are still left, so the margin is tighter when the other ties have been
    // applied before.
    const double size = length(way) + gap + left.farthest();
    const auto off_by = [&](const element& turned) {  // either may count as turned
      const double lean = half * turned.lean(), moved = half * turned.reach();
      return lean * size + moved * (length(square) + lean);
    };
    const double off = std::min(off_by(here), off_by(there)) + HXL3_near_length(size);
    const double apart = gap * length(square), ahead = dot(way, square);
    left.keep(square.z * square.z, ahead * square.z, ahead * ahead, apart - off, apart + off);
  }

  std::vector<seen> ties_;
  double farthest_;  // that they may slide
};

}  // namespace

bool HXL3_can_turn_to_fit(const std::vector<HXL3_certain_tie>& ties) {
  std::set<std::pair<int, int>> seen;
  return std::ranges::all_of(ties, [&](const tie& each) {
    const bool is_axis = each.gap == 0.0 && each.angle && each.is_all(shape::line);
    // Several ties can hold the same two bodies on an axis, but the pair is looked at once. The
    // order of the conditions matters: only a tie that is an axis may enter its pair in the set.
    return !is_axis || !seen.insert(std::minmax({each.ends[0].on, each.ends[1].on})).second ||
           common_axis(each, ties, 1.0).can_turn_to_fit() || common_axis(each, ties, -1.0).can_turn_to_fit();
  });
}
