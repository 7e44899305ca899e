/*
 * Finds the few places two bodies can take when a tie makes them share an axis, so that only a
 * turn about it and a slide along it are left. Both bodies are described in frames whose z is the
 * axis. The full turn is cut into pieces, and for each piece find_slides gives the slides that the
 * other ties may still allow; pieces without any are dropped. Small pieces are settled by Newton's
 * method, and each settled place rules out its surroundings. The result is either a complete list,
 * perhaps empty, or no value where the search can't tell.
 */
#include "judge/certain_turns.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <optional>
#include <set>
#include <utility>

#include "foundation/globals.h"
#include "foundation/tolerance.h"
#include "linked/line_up.h"

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

constexpr double hardly = 1e-6;    // of angles: so near, something may still hold
constexpr double nothing = 1e-12;  // of all lengths: but for rounding
constexpr double clearly = 0.02;   // of all lengths: what is less can hardly be told from nothing

// How far something may slide along the axis, as some ranges.
class slides {
 public:
  // The ranges stay sorted and apart from each other; farthest() relies on that when it reads just
  // the first and the last.
  explicit slides(double most) : left_{{-most, most}} {}
  static slides none() {
    slides found(0.0);
    found.left_.clear();
    return found;
  }

  struct range {
    double from, to;
  };

  bool is_empty() const { return left_.empty(); }
  const std::vector<range>& left() const { return left_; }
  double farthest() const { return left_.empty() ? 0.0 : std::max(-left_.front().from, left_.back().to); }

  // After a slide of t, the square of a distance is a t^2 + 2 b t + c. That has to be in the range.
  void keep(double a, double b, double c, double least, double most) {
    // First cuts away what is too far, then the middle that is too near. With a = 1, b = 0, c =
    // 144 and a distance from 13 to 15, the slides left are -9 to -5 and 5 to 9.
    if (most < 0.0) return left_.clear();
    const range outside = find_below(a, b, c, most);
    for (range& each : left_) each = {std::max(each.from, outside.from), std::min(each.to, outside.to)};
    std::erase_if(left_, [](const range& each) { return each.from > each.to; });
    if (least <= 0.0) return;
    const range inside = find_below(a, b, c, least);
    // Nowhere nearer than least, so nothing has to be cut out.
    if (inside.from > inside.to) return;
    std::vector<range> cut;
    for (const range& each : left_) {
      if (each.from < inside.from) cut.push_back({each.from, std::min(each.to, inside.from)});
      if (each.to > inside.to) cut.push_back({std::max(each.from, inside.to), each.to});
    }
    left_ = std::move(cut);
  }

 private:
  static range find_below(double a, double b, double c, double root) {
    constexpr double endless = std::numeric_limits<double>::infinity();
    constexpr double level = 1e-20;  // it only slides along, but for rounding
    const double below = c - root * root;
    // The slide doesn't change the distance, so it fits everywhere or nowhere. A reversed range
    // stands for nowhere.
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
  // The axis tie has to be an element of ties, as it is told apart by its address. Pointers to the
  // others are kept, so ties must outlive this object.
  common_axis(const tie& axes, const std::vector<tie>& ties, double way)
      : here_(axes.ends[0], 1.0),
        there_(axes.ends[1], way),
        farthest_(2.0 * HXL3_current_globals().model_size) {
    constexpr double far = 100.0;  // beside what is drawn, which may be larger than was said of the model
    const tie::end &first = axes.ends[0], &second = axes.ends[1];
    for (const tie& each : ties) {
      const tie::end *end1 = each.end_on(first.on), *end2 = each.end_on(second.on);
      if (&each == &axes || !end1 || !end2 || (!each.angle && !each.gap)) continue;
      seen one{&each, here_.see(*end1), there_.see(*end2)};
      // Without an angle, two lines that don't both run along the axis may cross, and their
      // distance is then measured along what is square to both.
      one.may_cross =
          each.is_all(shape::line) && !each.angle && one.first.lean() + one.second.lean() > hardly;
      const double longest = std::max({length(one.first.at), length(one.second.at), each.gap.value_or(0.0)});
      longest_ = std::max(longest_, longest);
      farthest_ = std::max(farthest_, far * longest);
      ties_.push_back(one);
    }
    // Crossing lines tell more once it is known how far the bodies can slide.
    std::ranges::stable_partition(ties_, [](const seen& each) { return !each.may_cross; });
  }

  // None where they aren't few.
  std::optional<std::vector<HXL3_transform_3d>> find_ways() const {
    // No value means that the search can't tell, while an empty list means that there is no place.
    // Without further ties turn and slide stay free.
    if (ties_.empty()) return {};
    constexpr int most_looks = 200;
    constexpr double near = 1e-4, least = 1e-6;
    constexpr int parts = 8;
    std::vector<turns> open;
    // Eight pieces, each reaching pi/8 to either side of its middle, cover the full turn.
    for (int i = 0; i < parts; ++i)
      open.push_back({(2 * i + 1) * std::numbers::pi / parts, std::numbers::pi / parts});
    std::vector<place> found;
    for (int i = 0; !open.empty(); ++i) {
      const turns next = open.back();
      open.pop_back();
      const slides left = find_slides(next);
      // Also true when no slide is left, which is how impossible pieces are dropped.
      if (std::ranges::all_of(left.left(),
                              [&](const slides::range& each) { return is_known(found, next, each); }))
        continue;
      // Halving pi/8 twelve times gives about 0.000096, below near, so settling starts there. The
      // piece is halved once more even then: its halves are dropped once the settled places cover
      // them, and at least ends the search if they never do.
      if (i >= most_looks || next.half < least || (next.half < near && !settle_all(found, next, left)))
        return {};
      open.push_back({next.middle - 0.5 * next.half, 0.5 * next.half});
      open.push_back({next.middle + 0.5 * next.half, 0.5 * next.half});
    }
    std::vector<HXL3_transform_3d> ways;
    // Places where the ties miss least without being met served only to rule out their
    // surroundings.
    for (const place& each : found)
      if (each.is_met) ways.push_back(here_.put(there_, each));
    return ways;
  }

 private:
  struct turns {
    double middle, half;
  };
  // Where the ties are met, or miss least.
  struct place {
    double angle, slide;
    double alone = 0.0;  // no second one is as near as that: an angle, and a part of all lengths
    bool is_met = false;
  };
  struct element {
    shape is;
    HXL3_vec_3d at, along;

    double reach() const { return std::hypot(at.x, at.y); }  // from the axis
    double lean() const { return std::hypot(along.x, along.y); }
    // Has to turn the same way as the middle matrix in put, or the settled angles would give wrong
    // transforms.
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
    // A negative way flips the axis, which gives the second body its other orientation on the same
    // line.
    frame(const tie::end& axis, double way)
        : at_(axis.at), along_(way > 0.0 ? axis.along : -axis.along), across_(any_perpendicular(along_)) {}
    element see(const tie::end& end) const { return {end.is, turn(end.at - at_), turn(end.along)}; }
    // What is seen so from another one.
    HXL3_transform_3d put(const frame& other, const place& where) const {
      // Goes from the other body's coordinates into its frame, turns about z and comes back out
      // through this frame. The shift then brings the other's axis point to the slide along this
      // axis.
      const HXL3_rotation from{{other.across_, cross(other.along_, other.across_), other.along_}};
      const HXL3_rotation to{{across_, cross(along_, across_), along_}};
      const double sine = std::sin(where.angle), cosine = std::cos(where.angle);
      const HXL3_rotation turn = HXL3_rotation_inverse(to) *
                                 HXL3_rotation{{{cosine, -sine, 0.0}, {sine, cosine, 0.0}, {0.0, 0.0, 1.0}}} *
                                 from;
      return {turn, at_ + where.slide * along_ - turn * other.at_};
    }

   private:
    HXL3_vec_3d turn(const HXL3_vec_3d& v) const {
      return {dot(v, across_), dot(v, cross(along_, across_)), dot(v, along_)};
    }
    HXL3_vec_3d at_;
    HXL3_dir_3d along_, across_;
  };

  // No place is there but one of these.
  bool is_known(const std::vector<place>& found, const turns& some, const slides::range& slide) const {
    // The remainder measures angles across the seam: 6.2 is only about 0.083 from 0. The whole
    // piece and slide range have to lie within the reach of a single place.
    return std::ranges::any_of(found, [&](const place& each) {
      return std::abs(std::remainder(each.angle - some.middle, 2.0 * std::numbers::pi)) + some.half <
                 each.alone &&
             std::max(slide.to - each.slide, each.slide - slide.from) < each.alone * longest_;
    });
  }
  // False where nothing holds them.
  bool settle_all(std::vector<place>& found, const turns& some, const slides& left) const {
    // One start per slide range, from its middle. A place that is already covered isn't added
    // twice, but still counts as settled.
    return std::ranges::all_of(left.left(), [&](const slides::range& each) {
      const std::optional<place> settled = settle({some.middle, 0.5 * (each.from + each.to)});
      if (settled && !is_known(found, {settled->angle, 0.0}, {settled->slide, settled->slide}))
        found.push_back(*settled);
      return settled.has_value();
    });
  }
  // By Newton's method, in the turn and the slide.
  std::optional<place> settle(place here) const {
    constexpr int most_steps = 8;
    constexpr double small = 1e-6;
    // Least squares over all ties, with derivatives taken from small steps. Turns are scaled by
    // longest_, so that both unknowns are lengths and can be compared.
    for (int i = 0; i < most_steps; ++i) {
      const std::vector<double> missed = miss(here), turned = miss({here.angle + small, here.slide}),
                                slid = miss({here.angle, here.slide + small * longest_});
      // miss gives nothing where a side can't be told, which may happen at one of the three spots
      // and not at the others.
      if (missed.size() != turned.size() || missed.size() != slid.size()) return {};
      double aa = 0.0, ab = 0.0, bb = 0.0, a = 0.0, b = 0.0, size = 0.0;
      for (std::size_t k = 0; k < missed.size(); ++k) {
        const double by_turn = (turned[k] - missed[k]) / (small * longest_),
                     by_slide = (slid[k] - missed[k]) / (small * longest_);
        aa += by_turn * by_turn, ab += by_turn * by_slide, bb += by_slide * by_slide;
        a += by_turn * missed[k], b += by_slide * missed[k];
        size = std::hypot(size, missed[k]);
      }
      // Between about 0.7 and 1 times the weakest steepness over all directions of turn and slide.
      // If it is small, the place can drift almost freely.
      const double square = aa * bb - ab * ab, least_steep = std::sqrt(square / (aa + bb));
      // Negated so that NaN fails too, as from 0 / 0 when neither turn nor slide changes anything.
      if (!(least_steep > clearly)) return {};
      const double turn = (bb * a - ab * b) / square, slide = (aa * b - ab * a) / square;
      // The flatter the ties are here, the smaller the surroundings claimed to hold no second
      // place. Met is judged by the misses before this step, which is tiny once it is returned.
      here = {here.angle - turn / longest_, here.slide - slide, clearly * std::min(1.0, least_steep),
              size < 10.0 * HXL3_near_length(longest_)};
      if (std::hypot(turn, slide) < nothing * longest_) return here;
    }
    return {};
  }
  // It is so near to square or together that it may be met on either side.
  bool has_close_sides(const tie& asked) const {
    // For 89 degrees the cosine is about 0.017, which is close. A place on the other side could
    // then lie within alone of the first and be taken for known, so miss gives up instead.
    const auto is_close = [](double size) { return size > nothing && size < clearly; };
    return (asked.angle && is_close(std::cos(*asked.angle))) ||
           (asked.gap && is_close(*asked.gap / longest_));
  }
  // By how much each tie isn't met, as lengths. Nothing where the side of one can't be told.
  std::vector<double> miss(const place& where) const {
    constexpr std::size_t most_each = 6;
    constexpr double hardly_parallel = 0.1;
    if (std::ranges::any_of(ties_, [this](const seen& each) { return has_close_sides(*each.by); })) return {};
    std::vector<double> missed;
    missed.reserve(most_each * ties_.size());
    const auto add = [&](const HXL3_vec_3d& v, double gap, double size) {
      // A length has no derivative at zero, so for no gap the three parts are asked to vanish one
      // by one.
      if (gap <= nothing * longest_)
        missed.insert(missed.end(), {size * v.x, size * v.y, size * v.z});
      else
        missed.push_back(size * (length(v) - gap));
    };
    const auto add_off = [&missed](double ahead, double gap) {
      // Aims at the nearer side: at -4 with a gap of 3, the miss is -1.
      missed.push_back(ahead - std::copysign(gap, ahead));
    };
    const double sine = std::sin(where.angle), cosine = std::cos(where.angle);
    for (const seen& each : ties_) {
      const element &here = each.first, there = each.second.turned(sine, cosine);
      if (each.by->angle) {
        const double cosine_here = dot(here.along, there.along);
        // The cosine is flat at zero angle and would give Newton no slope; the cross product
        // changes steadily there.
        if (HXL3_is_zero_angle(*each.by->angle))
          add(cross(here.along, there.along), 0.0, longest_);
        else
          missed.push_back(longest_ * (cosine_here - std::copysign(std::cos(*each.by->angle), cosine_here)));
      }
      if (!each.by->gap) continue;
      const HXL3_vec_3d way = there.at + HXL3_vec_3d(0.0, 0.0, where.slide) - here.at;
      // The larger shape decides how distance is measured: along a plane's normal, square to a
      // line, or straight between points.
      const element& from = here.is <= there.is ? there : here;
      if (each.may_cross) {
        const HXL3_vec_3d square = cross(here.along, there.along);
        if (length(square) < hardly_parallel) return {};  // parallel ones may be farther apart
        add_off(dot(way, square) / length(square), *each.by->gap);
      } else if (from.is == shape::plane) {
        add_off(dot(way, from.along), *each.by->gap);
      } else {
        add(from.is == shape::line ? cross(way, from.along) : way, *each.by->gap, 1.0);
      }
    }
    return missed;
  }

  // Errs on the side of keeping: each test is widened by what a turn of up to half can change,
  // since a piece dropped here is never looked at again.
  slides find_slides(const turns& some) const {
    const double sine = std::sin(some.middle), cosine = std::cos(some.middle);
    slides left(farthest_);
    for (const seen& each : ties_) {
      const element &here = each.first, there = each.second.turned(sine, cosine);
      if (each.by->angle) {
        // The parts along the axis don't change with the turn. With half 0.1 and leans 0.6 and
        // 0.5, the cosine moves by at most 0.03.
        const double off = some.half * here.lean() * there.lean() + hardly;
        if (std::abs(std::abs(dot(here.along, there.along)) - std::cos(*each.by->angle)) > off)
          return slides::none();
      }
      if (each.by->gap) {
        each.may_cross ? keep_crossing(left, here, there, *each.by->gap, some.half)
                       : keep_apart(left, here, there, *each.by->gap, some.half);
        // Later ties could only take more away.
        if (left.is_empty()) break;
      }
    }
    return left;
  }

  // What isn't a point stays parallel, so that any place on it counts.
  static void keep_apart(slides& left, const element& here, const element& there, double gap, double half) {
    const bool is_from_here = here.is <= there.is;  // a point from a line or plane, or a line from a plane
    const element &place = is_from_here ? here : there, &from = is_from_here ? there : here;
    const HXL3_vec_3d axis(0.0, 0.0, 1.0);
    const HXL3_vec_3d way = there.at - here.at;
    // How far the distance can change per unit of turn. For a plane just the lean of its normal
    // counts; for what runs along the axis, either side may be seen as the one that turns, so the
    // smaller reach is enough.
    const double moved = from.is == shape::plane ? from.lean() * place.reach()
                         : from.lean() < hardly  ? std::min(from.reach(), place.reach())
                                                 : place.reach();
    const double off = half * moved + HXL3_near_length(length(way) + gap);
    const auto keep = [&](const HXL3_vec_3d& w, const HXL3_vec_3d& along) {
      // The square of w + t * along, written as the a, b and c that slides expects.
      left.keep(dot(along, along), dot(w, along), dot(w, w), gap - off, gap + off);
    };
    if (from.is == shape::point) return keep(way, axis);
    // A slide moves things along a leaning normal only in part: with along.z = 0.8, a slide of t
    // counts as 0.8 t, so a is 0.64.
    const HXL3_vec_3d way_along = dot(way, from.along) * from.along, axis_along = from.along.z * from.along;
    if (from.is == shape::plane)
      keep(way_along, axis_along);
    else
      keep(way - way_along, axis - axis_along);
  }
  // Times the sine of their angle, they are as far apart as they are along what is square to both.
  static void keep_crossing(slides& left, const element& here, const element& there, double gap,
                            double half) {
    // Comparing distances times the sine avoids dividing by it where the lines come near to
    // parallel.
    const HXL3_vec_3d square = cross(here.along, there.along), way = there.at - here.at;
    // Takes in the slide still possible, as the turning error grows with it. So these ties come
    // after the others, which have narrowed it.
    const double size = length(way) + gap + left.farthest();
    const auto off_by = [&](const element& turned) {  // either may count as turned
      const double lean = half * turned.lean(), moved = half * turned.reach();
      return lean * size + moved * (length(square) + lean);
    };
    // Only the turn between the bodies matters, so the smaller of the two bounds holds.
    const double off = std::min(off_by(here), off_by(there)) + HXL3_near_length(size);
    const double apart = gap * length(square), ahead = dot(way, square);
    // A slide of t adds t * square.z to ahead, and its square is what the ranges are cut by.
    left.keep(square.z * square.z, ahead * square.z, ahead * ahead, apart - off, apart + off);
  }

  frame here_, there_;
  std::vector<seen> ties_;
  double longest_ = 0.0, farthest_;  // that they may slide
};

}  // namespace

std::optional<HXL3_few_ways> HXL3_find_few_ways(const std::vector<HXL3_certain_tie>& ties) {
  std::set<std::pair<int, int>> seen;
  std::optional<HXL3_few_ways> fewest;
  for (const tie& each : ties) {
    const bool is_axis = each.gap == 0.0 && each.angle && each.is_all(shape::line);
    // The pair is sorted, so that two bodies are tried once, whichever end comes first and however
    // many axes they share.
    if (!is_axis || !seen.insert(std::minmax({each.ends[0].on, each.ends[1].on})).second) continue;
    std::optional<std::vector<HXL3_transform_3d>> ways = common_axis(each, ties, 1.0).find_ways();
    if (!ways) continue;
    const std::optional others = common_axis(each, ties, -1.0).find_ways();
    // Both orientations have to be told, or the list would miss places.
    if (!others) continue;
    ways->insert(ways->end(), others->begin(), others->end());
    if (!fewest || ways->size() < fewest->ways.size())
      fewest = HXL3_few_ways{each.ends[0].on, each.ends[1].on, std::move(*ways)};
    // Nothing is fewer than none: these two bodies can't meet their ties at all.
    if (fewest->ways.empty()) break;
  }
  return fewest;
}
