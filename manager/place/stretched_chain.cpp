#include "place/stretched_chain.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <limits>
#include <map>
#include <numbers>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/transform_3d.h"
#include "linked/certain_ties.h"
#include "linked/line_up.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;
using std::numbers::pi;

constexpr double rounding = 1e-9;  // of a direction

using frame = std::array<HXL3_vec_3d, 3>;  // right-handed

// Whose first direction this is; the second one leans to the other.
frame frame_at(const HXL3_vec_3d& first, const HXL3_vec_3d& other) {
  const HXL3_vec_3d beside = other - dot(other, first) * first;
  const HXL3_vec_3d second = length(beside) < rounding ? any_perpendicular(first) : beside / length(beside);
  return {first, second, cross(first, second)};
}
HXL3_rotation turn_from(const frame& from, const frame& to) {
  HXL3_rotation turn{{{}, {}, {}}};
  for (int i = 0; i < 3; ++i) {
    turn.row[0] += to[i].x * from[i];
    turn.row[1] += to[i].y * from[i];
    turn.row[2] += to[i].z * from[i];
  }
  return turn;
}

// Where a link hangs on the one before it: at a place, about which it can turn as far as they don't share
// directions. These point either way.
struct joint {
  int on;                                // the body of the link
  HXL3_vec_3d before, behind;            // the place on either body
  std::vector<HXL3_vec_3d> beside = {};  // so far it is off on the other one, along each of these or back
  double anywhere = 0.0;                 // and so far in any way
  enum { about_place, about_axis, over } turns = about_place;
  frame axes_before = {}, axes_behind = {};  // as they were drawn, they look the same way
  bool looks_as_drawn = false;               // else it may be turned over, and lie on the other sides

  void share(const HXL3_dir_3d& along_before, const HXL3_dir_3d& along_behind) {
    constexpr double clearly = 1e-6;  // so that the second one tells how the body lies
    const auto lies_along = [](const frame& axes, const HXL3_dir_3d& along) {
      return length(cross(axes[0], along)) < clearly;
    };
    const HXL3_dir_3d same_way = oriented_like(along_before, along_behind);
    if (turns == about_place) {
      axes_before = frame_at(along_before, {});
      axes_behind = frame_at(same_way, {});
      turns = about_axis;
    } else if (turns == about_axis && !lies_along(axes_before, along_before) &&
               !lies_along(axes_behind, along_behind)) {
      axes_before = frame_at(axes_before[0], along_before);
      axes_behind = frame_at(axes_behind[0], same_way);
      turns = over;
    }
  }
};

// None where one can slide away.
std::optional<joint> find_joint(int from, int to, const std::vector<tie>& ties) {
  std::vector<const tie*> between;
  for (const tie& each : ties)
    if (each.end_on(from) && each.end_on(to)) between.push_back(&each);
  const tie* place = nullptr;
  for (const tie* each : between)
    if (each->is_all(shape::point) && each->gap && (!place || *each->gap < *place->gap)) place = each;
  if (!place) return {};
  joint found{to, place->end_on(from)->at, place->end_on(to)->at};
  double square_left = *place->gap * *place->gap;  // of the gap, without what is known to lie along faces
  for (const tie* each : between) {
    const tie::end &before = *each->end_on(from), &behind = *each->end_on(to);
    if (each->angle == 0.0) found.share(before.along, behind.along);
    const auto is_on = [](const HXL3_vec_3d& at, const tie::end& face) {
      return std::abs(dot(at - face.at, face.along)) <= HXL3_near_length(0.0);
    };
    const auto is_square = [&before](const HXL3_vec_3d& other) {
      return std::abs(dot(other, before.along)) < rounding * length(other);
    };
    if (!each->is_all(shape::plane) || !each->gap || *each->gap == 0.0 || !is_on(found.before, before) ||
        !is_on(found.behind, behind) || !std::ranges::all_of(found.beside, is_square))
      continue;
    const double ahead = dot(behind.from + behind.at - before.from - before.at, before.along);
    found.beside.push_back(std::copysign(*each->gap, ahead) * before.along);
    square_left -= *each->gap * *each->gap;
  }
  found.anywhere = std::sqrt(std::max(0.0, square_left));
  return found;
}

// How far ahead its end can be, in any direction, is asked of each link from the last one on: the support
// function of all places that the end can reach. Between two directions it is no more than what these add up
// to, so a few of them tell it of all.
class chain {
 public:
  chain(std::vector<joint> joints, const HXL3_vec_3d& end, int steps)
      : joints_(std::move(joints)), end_(end), steps_(steps), known_(joints_.size()) {
    for (int i = static_cast<int>(joints_.size()) - 1; i >= 0; --i) {
      known_[i].longest = length(way_on(i));
      if (i + 1 < std::ssize(joints_)) {
        const joint& next = joints_[i + 1];
        for (const HXL3_vec_3d& beside : next.beside) known_[i].longest += length(beside);
        known_[i].longest += next.anywhere + known_[i + 1].longest;
      }
      if (joints_[i].turns != joint::over) look_round(i);
    }
  }

  // From the place of the first joint, however that is turned.
  double reach() const { return known_.front().ahead.front(); }
  double slack() const { return slack_; }  // by which it may be less
  // Many that can be turned over in odd directions have too many ways to lie.
  bool has_given_up() const { return looks_ > most_looks; }

  // Where the links are then, seen from the first one.
  std::vector<HXL3_transform_3d> stretch() {
    HXL3_vec_3d ahead = best_turn(0, HXL3_vec_3d(0.0, 0.0, 1.0)).ahead;
    std::vector<HXL3_transform_3d> steps{{}};
    for (int i = 1; i < std::ssize(joints_); ++i) {
      const joint& at = joints_[i];
      const turned best = best_turn(i, ahead);
      HXL3_vec_3d place = at.before + at.anywhere * ahead;
      for (const HXL3_vec_3d& beside : at.beside)
        place += !at.looks_as_drawn && dot(beside, ahead) < 0.0 ? -beside : beside;
      steps.push_back({best.turn, place - best.turn * at.behind});
      ahead = best.ahead;
    }
    return steps;
  }
  // Back to where the end is no farther from the first place than that. One joint after the other gives way.
  void fold(std::vector<HXL3_transform_3d>& steps, double distance) const {
    constexpr int most_steps = 12, most_halvings = 40;
    for (int i = 1; i < std::ssize(joints_); ++i) {
      const joint& at = joints_[i];
      if (at.turns == joint::over) continue;
      const HXL3_transform_3d stretched = steps[i];
      const HXL3_vec_3d place = stretched.apply_to_point(at.behind);
      const HXL3_dir_3d axis(at.turns == joint::about_axis ? at.axes_before[0] : any_perpendicular(place),
                             -1);
      const auto after = [&](double angle) {
        steps[i] =
            HXL3_transform_3d::rotation_about(place, axis, std::sin(angle), std::cos(angle)) * stretched;
        return distance_after(steps);
      };
      double far = 0.0, near = 0.0, least = after(0.0);
      for (int k = 1; k <= most_steps && least > distance; ++k) {
        const double angle = 2.0 * pi * k / most_steps, here = after(angle);
        if (here >= least) continue;
        far = near;
        near = angle;
        least = here;
      }
      for (int n = 0; n < most_halvings && least <= distance; ++n) {
        const double middle = 0.5 * (far + near);
        (after(middle) > distance ? far : near) = middle;
      }
      after(near);
      if (least <= distance) return;
    }
  }

 private:
  double distance_after(const std::vector<HXL3_transform_3d>& steps) const {
    HXL3_vec_3d at = end_;
    for (auto each = steps.rbegin(); each != steps.rend(); ++each) at = each->apply_to_point(at);
    return length(at - joints_.front().behind);
  }

  struct told {
    double longest = 0.0;            // from the joint to the end
    std::vector<double> ahead = {};  // at each angle from the axis
    // The last answer, which is the same for all directions that turning over takes to each other.
    HXL3_vec_3d asked = {};
    double answer = 0.0;
  };
  struct turned {
    HXL3_vec_3d ahead;  // the direction, seen from the link
    HXL3_rotation turn = {};
  };

  double step() const { return 2.0 * pi / steps_; }
  // By so much two directions add up to more than one between them.
  double excess() const { return 1.0 / std::cos(0.5 * step()); }

  HXL3_vec_3d way_on(int i) const {
    return (i + 1 < std::ssize(joints_) ? joints_[i + 1].before : end_) - joints_[i].behind;
  }
  // Seen from the link.
  double ahead_of(int i, const HXL3_vec_3d& along) {
    const double ahead = dot(way_on(i), along);
    if (i + 1 == std::ssize(joints_) || ++looks_ > most_looks) return ahead;
    const joint& next = joints_[i + 1];
    double beside = next.anywhere;
    for (const HXL3_vec_3d& each : next.beside)
      beside += next.looks_as_drawn ? dot(each, along) : std::abs(dot(each, along));
    return ahead + beside + most_ahead_of(i + 1, along);
  }
  // Seen from the link before it, in whichever way this one is turned.
  double most_ahead_of(int i, const HXL3_vec_3d& along) {
    const joint& at = joints_[i];
    told& known = known_[i];
    if (at.turns == joint::about_place) return known.ahead.front();
    if (at.turns == joint::about_axis) return between(known.ahead, dot(at.axes_before[0], along));
    const std::array<double, 3> parts = parts_of(at, along);
    if (at.looks_as_drawn) return ahead_of(i, turned_over(at, parts).front());
    const double hand = parts[0] * parts[1] * parts[2] < 0.0 ? -1.0 : 1.0;
    const HXL3_vec_3d asked(hand * std::abs(parts[0]), std::abs(parts[1]), std::abs(parts[2]));
    if (length(asked - known.asked) < 1e-12) return known.answer;
    double most = -std::numeric_limits<double>::infinity();
    for (const HXL3_vec_3d& each : turned_over(at, parts)) most = std::max(most, ahead_of(i, each));
    known.asked = asked;
    return known.answer = most;
  }
  static std::array<double, 3> parts_of(const joint& at, const HXL3_vec_3d& along) {
    return {dot(at.axes_before[0], along), dot(at.axes_before[1], along), dot(at.axes_before[2], along)};
  }
  static constexpr std::array<std::array<double, 3>, 4> ways_over{
      {{1.0, 1.0, 1.0}, {1.0, -1.0, -1.0}, {-1.0, 1.0, -1.0}, {-1.0, -1.0, 1.0}}};
  static std::array<HXL3_vec_3d, 4> turned_over(const joint& at, const std::array<double, 3>& parts) {
    std::array<HXL3_vec_3d, 4> seen;
    for (int way = 0; way < 4; ++way)
      for (int i = 0; i < 3; ++i) seen[way] += ways_over[way][i] * parts[i] * at.axes_behind[i];
    return seen;
  }
  double between(const std::vector<double>& ahead, double cosine) const {
    const double angle = std::acos(std::clamp(cosine, -1.0, 1.0));
    const auto i = std::min(static_cast<std::size_t>(angle / step()), ahead.size() - 2);
    const double part = angle - static_cast<double>(i) * step();
    return (std::sin(step() - part) * ahead[i] + std::sin(part) * ahead[i + 1]) / std::sin(step());
  }

  using seen = std::pair<double, HXL3_vec_3d>;  // how far ahead, and in which direction
  static seen farther(const seen& a, const seen& b) { return a.first < b.first ? b : a; }
  // At this angle from the axis.
  seen look_round(int i, const frame& axes, double angle) {
    seen best{-std::numeric_limits<double>::infinity(), {}};
    for (int k = 0; k < steps_; ++k) {
      const HXL3_vec_3d beside =
          std::sin(angle) * (std::cos(k * step()) * axes[1] + std::sin(k * step()) * axes[2]);
      const HXL3_vec_3d along = std::cos(angle) * axes[0] + beside;
      if (const double ahead = ahead_of(i, along); ahead > best.first) best = {ahead, along};
    }
    return best;
  }
  void look_round(int i) {
    const frame axes = axes_behind(i);
    // The farthest may lie between two of the directions that are looked in.
    const double missed = 2.0 * (excess() - 1.0) * known_[i].longest;
    std::vector<double>& ahead = known_[i].ahead;
    for (int k = 0; k <= steps_ / 2; ++k) ahead.push_back(look_round(i, axes, k * step()).first + missed);
    slack_ += missed;
    if (joints_[i].turns == joint::about_place)
      ahead = {std::ranges::max(ahead) * excess()};
    else if (!joints_[i].looks_as_drawn)
      for (std::size_t k = 0, last = ahead.size() - 1; k < last - k; ++k)
        ahead[k] = ahead[last - k] = std::max(ahead[k], ahead[last - k]);
  }
  frame axes_behind(int i) const {
    const joint& at = joints_[i];
    return at.turns == joint::about_axis ? at.axes_behind : frame{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  }
  turned best_turn(int i, const HXL3_vec_3d& ahead) {
    const joint& at = joints_[i];
    if (at.turns == joint::about_place) {
      seen best = look_round(i, axes_behind(i), 0.0);
      for (int k = 1; k <= steps_ / 2; ++k) best = farther(best, look_round(i, axes_behind(i), k * step()));
      return {best.second, turn_from(frame_at(best.second, {}), frame_at(ahead, {}))};
    }
    if (at.turns == joint::about_axis) {
      const double angle = std::acos(std::clamp(dot(at.axes_before[0], ahead), -1.0, 1.0));
      const seen same = look_round(i, at.axes_behind, angle);
      const seen other = at.looks_as_drawn ? same : look_round(i, at.axes_behind, pi - angle);
      const double way = same.first < other.first ? -1.0 : 1.0;
      const HXL3_vec_3d best = farther(same, other).second;
      return {best, turn_from(frame_at(way * at.axes_behind[0], best), frame_at(at.axes_before[0], ahead))};
    }
    const std::array<HXL3_vec_3d, 4> ways = turned_over(at, parts_of(at, ahead));
    const auto best = std::max_element(
        ways.begin(), at.looks_as_drawn ? ways.begin() + 1 : ways.end(),
        [&](const HXL3_vec_3d& a, const HXL3_vec_3d& b) { return ahead_of(i, a) < ahead_of(i, b); });
    frame axes = at.axes_before;
    for (int k = 0; k < 3; ++k) axes[k] *= ways_over[best - ways.begin()][k];
    return {*best, turn_from(at.axes_behind, axes)};
  }

  static constexpr int most_looks = 300'000;
  int looks_ = 0;
  std::vector<joint> joints_;
  HXL3_vec_3d end_;
  int steps_;  // of a full turn
  std::vector<told> known_;
  double slack_ = 0.0;
};

// Over the fewest bodies.
std::vector<joint> find_chain(int from, int to, const std::vector<tie>& ties) {
  std::map<int, std::vector<joint>> reached{{from, {}}};
  std::vector<int> next{from};
  for (std::size_t i = 0; i < next.size() && !reached.contains(to); ++i)
    for (const tie& each : ties) {
      if (!each.end_on(next[i])) continue;
      const int beyond = each.other_than(*each.end_on(next[i])).on;
      const std::optional<joint> found =
          reached.contains(beyond) ? std::nullopt : find_joint(next[i], beyond, ties);
      if (!found) continue;
      std::vector<joint> way = reached[next[i]];
      way.push_back(*found);
      reached.emplace(beyond, std::move(way));
      next.push_back(beyond);
    }
  return reached.contains(to) ? reached[to] : std::vector<joint>();
}

// What is known stays, and what hangs on a link goes with it.
void go_there(const std::vector<joint>& joints, const std::vector<HXL3_transform_3d>& steps,
              const std::vector<tie>& ties, const HXL3_linked_bodies& linked) {
  std::vector<HXL3_vec_3d> origins(linked.bodies.size() + 1);
  for (const tie& each : ties)
    if (each.by)
      for (const tie::end& end : each.ends) origins[end.on] = end.from;
  std::map<int, HXL3_transform_3d> motions;
  std::vector<int> next;
  HXL3_transform_3d place = HXL3_transform_3d::translation_by(origins[joints.front().on]);
  for (std::size_t i = 0; i < joints.size(); ++i) {
    place = place * steps[i];
    motions[joints[i].on] = place * HXL3_transform_3d::translation_by(-origins[joints[i].on]);
    if (joints[i].on > 0) next.push_back(joints[i].on);
  }
  if (const auto known = motions.find(0); known != motions.end()) {
    const HXL3_transform_3d back = known->second.inverse();
    for (auto& [body, motion] : motions) motion = back * motion;
  }
  for (std::size_t i = 0; i < next.size(); ++i) {
    for (const tie& each : ties)
      if (const tie::end* here = each.end_on(next[i]))
        if (const int other = each.other_than(*here).on;
            other > 0 && motions.try_emplace(other, motions[next[i]]).second)
          next.push_back(other);
    linked.bodies[next[i] - 1]->geometry->apply_current(motions[next[i]]);
  }
}

bool stretch(const tie& asked, const std::vector<tie>& ties, const HXL3_linked_bodies& linked) {
  const auto& [first, last] = asked.ends;
  std::vector<tie> others;
  std::ranges::copy_if(ties, std::back_inserter(others),
                       [&asked](const tie& each) { return each.by != asked.by; });
  const std::vector<tie> points = HXL3_find_held_points(others);
  others.insert(others.end(), points.begin(), points.end());
  std::vector<joint> joints = find_chain(first.on, last.on, others);
  if (joints.size() < 2) return false;  // descents find it
  joints.insert(joints.begin(), joint{first.on, {}, first.at});
  for (const int steps : {32, 128}) {  // the finer ones only where the others can't tell
    chain links(joints, last.at, steps);
    const double most = links.reach();
    if (links.has_given_up()) break;
    if (*asked.gap > most + HXL3_near_length(most)) return false;
    if (*asked.gap > most - links.slack()) continue;
    // Only those that have to are turned over.
    for (joint& each : joints) {
      each.looks_as_drawn = true;
      chain stiffer(joints, last.at, steps);
      each.looks_as_drawn = *asked.gap < stiffer.reach() - stiffer.slack();
    }
    links = chain(joints, last.at, steps);
    std::vector<HXL3_transform_3d> places = links.stretch();
    links.fold(places, *asked.gap);
    go_there(joints, places, others, linked);
    return true;
  }
  return false;
}

}  // namespace

bool HXL3_stretch_chain(const HXL3_linked_bodies& linked) {
  const std::vector<tie> ties = HXL3_find_certain_ties(linked);
  const auto length_of = [](const tie& each) {
    return each.is_all(shape::point) ? each.gap.value_or(0.0) : 0.0;
  };
  constexpr std::size_t most = 100;
  const auto longest = std::ranges::max_element(ties, {}, length_of);
  if (ties.size() > most || longest == ties.end() || length_of(*longest) == 0.0) return false;
  return stretch(*longest, ties, linked);
}
