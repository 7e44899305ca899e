#include "closed_forms/meeting.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

using kind = HXL3_g_node_type;

// The place of the body that stays when it turns: a point, or where it is held along its axis.
std::optional<HXL3_meeting> find_pivot(std::span<const HXL3_meeting> places,
                                       const HXL3_direction_pair* axis) {
  const auto find_on = [places](kind wider) {
    return std::ranges::find_if(places, [wider](const HXL3_meeting& each) { return each.is_on(wider); });
  };
  if (const auto held = find_on(kind::point); held != places.end()) return *held;
  const auto pin = find_on(kind::line);
  if (!axis || pin == places.end() || !pin->is_along(*axis)) return {};
  for (const HXL3_meeting& each : places) {
    if (each.place.on != kind::plane || !each.is_along(*axis)) continue;
    const double ahead = dot(each.place.direction, each.turns ? axis->from : axis->to) * each.distance;
    const double along = dot(each.to - pin->to, axis->to) - dot(each.from - pin->from, axis->from);
    return HXL3_meeting{.place = {kind::point, {}, {}},
                        .from = pin->from,
                        .to = pin->to + (along + (each.turns ? -ahead : ahead)) * axis->to};
  }
  return {};
}

// What two places tell together.
class two_places {
 public:
  two_places(const HXL3_meeting& first, const HXL3_meeting& second, bool is_single, HXL3_told_turns& turns)
      : first_(first),
        second_(second),
        arm_(second.from - first.from),
        way_(second.to - first.to),
        is_single_(is_single),
        turns_(turns) {}

  // By what the second one is on, which belongs to the body or is known. False when they tell nothing.
  bool tell() {
    const kind on = second_.place.on;
    if (const HXL3_direction_pair* const axis = turns_.axis();
        axis && on == kind::line && second_.is_along(*axis))
      return tell_arm_about(*axis);
    if (second_.leaning && on == kind::line) return is_single_ && tell_passing_line();
    if (second_.turns)
      return on == kind::plane ? tell_plane() : is_single_ && on == kind::line && tell_line();
    if (!first_.is_on(kind::point) || !HXL3_is_lever(arm_)) return false;
    return on == kind::plane  ? tell_arm_to_plane(second_.place.direction, second_.distance)
           : on == kind::line ? tell_arm_to_line()
                              : tell_arm_to_ball(arm_, way_);
  }

 private:
  bool are_on_the_same() const {
    return first_.turns && first_.place.on == second_.place.on &&
           parallel(first_.place.direction, second_.place.direction);
  }

  // The normal of a plane leads from one place to the other by the difference of their heights.
  bool tell_plane() {
    const HXL3_dir_3d& normal = second_.place.direction;
    double height = 0.0;
    if (are_on_the_same())
      height = dot(first_.place.direction, normal) < 0.0 ? -first_.distance : first_.distance;
    else if (!first_.is_on(kind::point))
      return false;
    if (!HXL3_is_lever(way_)) return false;
    turns_.add({{way_, second_.distance - height + dot(normal, arm_)}, normal});
    return true;
  }
  // A line through a place leads to another one, or past it.
  bool tell_line() {
    if (!are_on_the_same() || !first_.is_on(kind::line) || !HXL3_is_lever(way_)) return false;
    const HXL3_dir_3d& now = second_.place.direction;
    const bool is_passed = !HXL3_is_zero_length(second_.distance);
    const bool is_back = (dot(way_, now) < 0.0) != (is_passed && turns_.takes_other_way());
    const double squares = dot(way_, way_) - second_.distance * second_.distance;
    if (!is_passed)
      turns_.add(HXL3_direction_pair{now, oriented(is_back, unit(way_))});
    else
      turns_.add({{way_, (is_back ? -1.0 : 1.0) * std::sqrt(std::max(squares, 0.0))}, now});
    return true;
  }
  // A line through a place that passes a known line lies in a plane that touches the cylinder around that.
  bool tell_passing_line() {
    if (!first_.turns || !first_.is_on(kind::line)) return false;
    const HXL3_dir_3d& now = first_.place.direction;
    const HXL3_dir_3d& known = second_.turns ? *second_.leaning : second_.place.direction;
    const HXL3_vec_3d across = way_ - dot(way_, known) * known;
    if (!HXL3_is_lever(across)) return false;
    const double cosine = second_.distance / length(across), left = 1.0 - cosine * cosine;
    const bool are_two = left > HXL3_angular_resolution() && !HXL3_is_zero_length(second_.distance);
    const HXL3_vec_3d out = cosine * unit(across),
                      aside = std::sqrt(std::max(left, 0.0)) * cross(known, unit(across));
    const bool is_nearer = dot(now, out) * dot(now, aside) < 0.0;
    const bool is_other = are_two && turns_.takes_other_way();
    const double size = HXL3_current_globals().model_size;  // the longer the more exact
    turns_.add({{size * (out + (is_nearer != is_other ? aside : -aside)), 0.0}, now});
    return true;
  }

  // An arm from what stays to a place at a height over a plane, on a line, or on a ball.
  bool tell_arm_to_plane(const HXL3_dir_3d& normal, double distance) {
    const double size = HXL3_current_globals().model_size;  // the longer the more exact
    turns_.add({{size * normal, size * (distance + dot(normal, way_)) / length(arm_)}, unit(arm_)});
    return true;
  }
  bool tell_arm_to_line() {
    if (!second_.is_on(kind::line)) return false;
    HXL3_dir_3d e1, e2;
    complete_frame(second_.place.direction, e1, e2);
    return tell_arm_to_plane(e1, 0.0) && tell_arm_to_plane(e2, 0.0);
  }
  bool tell_arm_to_ball(const HXL3_vec_3d& arm, const HXL3_vec_3d& way) {
    if (!HXL3_is_lever(arm) || !HXL3_is_lever(way)) return false;
    const double squares = dot(arm, arm) + dot(way, way) - second_.distance * second_.distance;
    turns_.add({{way, 0.5 * squares / length(arm)}, unit(arm)});
    return true;
  }
  // From a pin to a line beside it: along both, the line is seen as a point, and so far from it as a ball.
  bool tell_arm_about(const HXL3_direction_pair& axis) {
    const bool is_pin = first_.is_on(kind::line) && first_.is_along(axis);
    return (is_pin || first_.is_on(kind::point)) &&
           tell_arm_to_ball(arm_ - dot(arm_, axis.from) * axis.from, way_ - dot(way_, axis.to) * axis.to);
  }

  const HXL3_meeting &first_, &second_;
  const HXL3_vec_3d arm_, way_;  // from one to the other: in the body, and where they shall be
  const bool is_single_;
  HXL3_told_turns& turns_;
};

}  // namespace

void HXL3_tell_leans(std::span<const HXL3_meeting> places, bool is_single, HXL3_told_turns& turns) {
  const std::optional<HXL3_meeting> pivot = find_pivot(places, turns.axis());
  for (const HXL3_meeting& each : places) {
    const auto tell = [&](const HXL3_meeting& other) {
      return &other != &each && !each.is_on_rim() && !other.is_on_rim() &&
             two_places(other, each, is_single, turns).tell();
    };
    if (!pivot || !tell(*pivot)) std::ranges::any_of(places, tell);
  }
}
