/*
 * Computes nearest places, crossings, tangent planes and turns for a cone that widens from its
 * apex without end. The constructors reduce it to the apex, the axis and the sine and cosine of
 * half its opening angle. Many answers then go through a ruling, a half line from the apex on the
 * surface, or through the outward normal of a plane that touches along one. Normals come in pairs,
 * as zero vectors when no such plane exists, so their length is tested before use.
 */
#include "values/endless_cone.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "foundation/thresholds.h"
#include "model/geometry.h"

HXL3_endless_cone::HXL3_endless_cone(const HXL3_cone_3d& cone)
    : apex_(cone.apex()),
      middle_(cone.circle.axis.point),
      axis_(cone.circle.axis.direction),
      sine_(cone.sin_alpha),
      cosine_(cone.cos_alpha) {}

HXL3_endless_cone::HXL3_endless_cone(const HXL3_moving_place& cone)
    : HXL3_endless_cone(HXL3_cone_3d(*cone.value().geometry())) {
  // Points take the whole motion, the axis only its rotation, since a shift doesn't change a
  // direction.
  apex_ = cone.motion().apply_to_point(apex_);
  middle_ = cone.motion().apply_to_point(middle_);
  axis_ = unit(cone.motion().rotation * axis_);
}

HXL3_ray_3d HXL3_endless_cone::ruling(const HXL3_vec_3d& towards) const {
  const HXL3_vec_3d across = aside(towards);
  // A vector along the axis, or a zero one, points to no side, so any ruling serves.
  const HXL3_dir_3d out =
      length(across) > HXL3_singular * length(towards) ? unit(across) : any_perpendicular(axis_);
  return {apex_, unit(cosine_ * axis_ + sine_ * out)};
}

// The point may move along the slides, so one of them makes it a line and two a plane. With three
// it can reach the apex itself.
HXL3_endless_cone::nearest_place HXL3_endless_cone::nearest_to(const HXL3_vec_3d& point,
                                                               const HXL3_free_directions& slides) const {
  switch (slides.count()) {
    case 0: return nearest_to_point(point);
    case 1: return nearest_to_line({point, unit(slides[0])});
    case 2: return nearest_to_plane({point, unit(cross(slides[0], slides[1]))});
    default: return {.point = apex_, .normal = {}, .sideways = {}, .is_apex = true};
  }
}

HXL3_endless_cone::nearest_place HXL3_endless_cone::nearest_to_point(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d way = point - apex_;
  const HXL3_dir_3d along = ruling(way).direction;
  const double ahead = dot(way, along);
  // The point is behind the plane through the apex across its ruling, so no other place is closer
  // than the apex.
  if (ahead <= 0.0) return {.point = apex_, .normal = unit(way), .sideways = {}, .is_apex = true};
  const HXL3_dir_3d sideways = unit(cross(axis_, along)), normal = unit(cross(sideways, along));
  // `apart` is negative inside. The surface bends around the ruling with this radius, so when the
  // point moves sideways, the nearest place follows by bend_radius / (apart + bend_radius) of
  // that, and `part` is the rest. At a half angle of 45 degrees, with ahead and apart both 2, it
  // is 2 / (2 + 2) = 0.5. On the axis the sum is zero, hence the lower limit.
  const double apart = dot(way, normal), bend_radius = ahead * sine_ / cosine_;
  return {.point = apex_ + ahead * along,
          .normal = normal,
          .sideways = sideways,
          .part = apart / std::max(apart + bend_radius, HXL3_singular * ahead)};
}

// The first place where half a line crosses it, or the one next to the apex of a whole line.
std::optional<HXL3_vec_3d> HXL3_endless_cone::crossing(const HXL3_ray_3d& line, bool is_half) const {
  // Counted from the place of the line that is nearest to the apex.
  const double start = dot(line.point - apex_, line.direction);
  const HXL3_vec_3d beside = line.point - start * line.direction - apex_;
  // A place at t is on the cone when (h0 + t * h1)^2 = c * (apart + t^2). `square` is the leading
  // coefficient of this equation, `root` a quarter of its discriminant. At a half angle of 45
  // degrees, a line that cuts the axis at a right angle, 2 from the apex, has root 1 and solutions
  // 2 and -2.
  const double h0 = dot(beside, axis_), h1 = dot(line.direction, axis_), c = cosine_ * cosine_,
               square = h1 * h1 - c, apart = dot(beside, beside), root = c * (h0 * h0 + apart * square);
  if (root < 0.0) return std::nullopt;
  std::optional<HXL3_vec_3d> best;
  double least = 0.0;
  // Both terms have the same sign, so they can't cancel. The second solution comes from the
  // product of the two, which also works when `square` is zero, for a line parallel to a ruling.
  const double sum = -h0 * h1 - std::copysign(std::sqrt(root), h0 * h1);
  for (const double t : {sum / square, sum == 0.0 ? 0.0 : (h0 * h0 - c * apart) / sum}) {
    const double height = h0 + t * h1, rank = is_half ? t - start : height;
    // The negated comparison also rejects NaN, which 0 / 0 gives for a line along a ruling.
    const bool is_endless = !(std::abs(t) * HXL3_singular <= std::sqrt(apart));
    // A place behind in height belongs to the mirrored half past the apex, which isn't part of
    // this cone.
    if (is_endless || HXL3_is_behind(height) || HXL3_is_behind(rank) || (best && least <= rank)) continue;
    best = apex_ + beside + t * line.direction;
    least = rank;
  }
  return best;
}

// Of the planes that touch it along a ruling and run along the line. Zero when none does.
std::array<HXL3_vec_3d, 2> HXL3_endless_cone::normals_across(const HXL3_vec_3d& line) const {
  const HXL3_vec_3d across = aside(line);
  const double reach = cosine_ * length(across), height = sine_ * dot(line, axis_);
  if (reach == 0.0 || std::abs(height) > reach) return {};
  // A normal is cosine_ * e - sine_ * axis_, with a unit vector e across the axis. It is
  // perpendicular to the line when e has the component height / reach along `across`; the two
  // signs of the remainder give the two planes.
  const HXL3_vec_3d ahead = height / reach * unit(across),
                    beside = std::sqrt(1.0 - height * height / (reach * reach)) * unit(cross(axis_, across));
  const HXL3_vec_3d back = sine_ * axis_;
  return {cosine_ * (ahead + beside) - back, cosine_ * (ahead - beside) - back};
}

HXL3_endless_cone::nearest_place HXL3_endless_cone::nearest_to_line(const HXL3_ray_3d& line) const {
  const HXL3_vec_3d way = line.point - apex_;
  const auto [first, second] = normals_across(line.direction);
  const HXL3_vec_3d normal = dot(first, way) > dot(second, way) ? first : second;
  // The line is parallel to this tangent plane and not on the cone's side of it, so the nearest
  // place is on the ruling where the plane touches. Seen along the line, this is the distance from
  // a point to a half line.
  if (length(normal) > 0.0 && dot(normal, way) >= 0.0) {
    const HXL3_dir_3d along = ruling(normal).direction;
    const HXL3_vec_3d beside_line = way - dot(way, line.direction) * line.direction,
                      beside_ruling = along - dot(along, line.direction) * line.direction;
    const double ahead = dot(beside_line, beside_ruling);
    if (ahead <= 0.0) return {.point = apex_, .normal = unit(beside_line), .sideways = {}, .is_apex = true};
    return {.point = apex_ + ahead / dot(beside_ruling, beside_ruling) * along,
            .normal = unit(normal),
            .sideways = {}};
  }
  // Here the line enters the cone. Only the point moves to the crossing; the normal and the rest
  // stay those found for line.point.
  nearest_place cut = nearest_to_point(line.point);
  if (const auto place = crossing(line, false)) cut.point = *place;
  return cut;
}

HXL3_endless_cone::nearest_place HXL3_endless_cone::nearest_to_plane(const HXL3_pla_3d& plane) const {
  const double before = dot(plane.point - apex_, plane.normal);
  const HXL3_dir_3d towards = oriented(before < 0.0, plane.normal);
  // The ruling that leads there the straightest way.
  const HXL3_dir_3d along = ruling(towards).direction;
  // If even this ruling doesn't approach the plane, the apex is nearest. Otherwise the two meet:
  // from 4 away with a slope of 0.5, after 8.
  const double slope = dot(along, towards);
  return {.point = slope > HXL3_angular_resolution() ? apex_ + std::abs(before) / slope * along : apex_,
          .normal = towards,
          .sideways = {}};
}

double HXL3_endless_cone::lean_of_tangent_plane(const HXL3_pla_3d& plane) const {
  const double beside = dot(plane.point - middle_, plane.normal);
  const bool is_outside = std::abs(beside) * cosine_ > distance(middle_, apex_) * sine_;
  // The normal of a tangent plane has the dot product -sine_ with the axis if it points out of the
  // cone, and sine_ if it points in.
  const double own_side = beside > 0.0 ? -sine_ : sine_;
  const double leaning = std::asin(std::clamp(dot(plane.normal, axis_), -1.0, 1.0));
  const auto turn_to = [leaning](double sine) { return std::abs(std::asin(sine) - leaning); };
  const double enough = is_outside ? HXL3_clearly_less : 1.0;
  // With a sine of 0.5, a normal leaning 10 degrees and beside > 0, its own side needs a turn of
  // 40 degrees and the other 20. So the result is 0.5, unless the plane is outside and the factor
  // prevents it.
  return turn_to(-own_side) < enough * turn_to(own_side) ? -own_side : own_side;
}

// --- Two cones ---

// All of it lies behind the plane with this normal through the apex.
bool HXL3_endless_cone::is_behind(const HXL3_vec_3d& normal) const {
  // This ruling rises most along the normal, so if it doesn't rise, none does.
  return dot(normal, ruling(normal).direction) <= HXL3_angular_resolution() * length(normal);
}

bool HXL3_endless_cone::holds(const HXL3_endless_cone& other) const {
  // The other cone's ruling that leans farthest from this axis.
  const HXL3_dir_3d outermost = other.ruling(-axis_).direction;
  const HXL3_vec_3d way = other.apex_ - apex_;
  const auto is_within = [&](const HXL3_vec_3d& v) {
    return dot(v, axis_) >= (cosine_ - HXL3_angular_resolution()) * length(v);
  };
  return is_within(way) && is_within(outermost) && is_within(other.axis_);
}

// Of planes that touch both along a ruling, with this cone behind them and the other one in front, or both
// behind. Zero when there is none.
std::array<HXL3_vec_3d, 2> HXL3_endless_cone::common_normals(const HXL3_endless_cone& other,
                                                             bool is_within) const {
  const double together = dot(axis_, other.axis_), square = 1.0 - together * together;
  // Parallel axes span no plane, and the division below would fail.
  if (square < HXL3_angular_resolution()) return {};
  // They lean back from both axes.
  const double by_other = is_within ? -other.sine_ : other.sine_;
  // The part in the plane of the axes follows from the dot products, -sine_ with this axis and
  // by_other with the other. For perpendicular axes and sines of 0.5, it is -0.5 * axis_ + 0.5 *
  // other.axis_, which leaves a rest of 0.5.
  const HXL3_vec_3d leaning =
      ((-sine_ - together * by_other) * axis_ + (by_other + together * sine_) * other.axis_) / square;
  const double rest = 1.0 - dot(leaning, leaning);
  if (rest < (is_within ? -HXL3_angular_resolution() : 0.0)) return {};
  const HXL3_vec_3d beside = std::sqrt(std::max(0.0, rest)) * unit(cross(axis_, other.axis_));
  return {leaning + beside, leaning - beside};
}

namespace {

HXL3_ray_3d ahead(const HXL3_ray_3d& line, double way) {
  return {line.point + way * line.direction, line.direction};
}

// Of half lines, which don't go on behind their points.
HXL3_endless_cone::place_pair nearest_between(const HXL3_ray_3d& first, const HXL3_ray_3d& second) {
  const auto way_to = [](const HXL3_ray_3d& line, const HXL3_vec_3d& place) {
    return dot(place - line.point, line.direction);
  };
  HXL3_endless_cone::place_pair pair;
  first.closest_points(pair.first, pair.second, second);
  // Whole lines answer for half lines only when both places are ahead of the starts. Otherwise a
  // start belongs to the nearest pair, so each is tried with the other half line.
  if (way_to(first, pair.first) >= 0.0 && way_to(second, pair.second) >= 0.0) return pair;
  const auto next_to = [&](const HXL3_ray_3d& line, const HXL3_vec_3d& place) {
    return line.point + std::max(0.0, way_to(line, place)) * line.direction;
  };
  const HXL3_vec_3d on_first = next_to(first, second.point), on_second = next_to(second, first.point);
  if (distance(on_first, second.point) < distance(first.point, on_second)) return {on_first, second.point};
  return {first.point, on_second};
}

}  // namespace

// A cone in front of the plane touches it along the ruling towards the opposite normal, one behind
// it along the ruling towards the normal itself. The rulings begin at from_apex, so no place found
// is closer to its apex.
std::vector<HXL3_endless_cone::place_pair> HXL3_endless_cone::facing_places(const HXL3_endless_cone& other,
                                                                            double from_apex,
                                                                            bool is_within) const {
  std::vector<place_pair> pairs;
  for (const HXL3_vec_3d& normal : common_normals(other, is_within))
    if (length(normal) > 0.0)
      pairs.push_back(nearest_between(ahead(ruling(normal), from_apex),
                                      ahead(other.ruling(is_within ? normal : -normal), from_apex)));
  return pairs;
}

std::vector<HXL3_endless_cone::nearest_place> HXL3_endless_cone::facing_places(const HXL3_ray_3d& line,
                                                                               double from_apex) const {
  std::vector<nearest_place> places;
  for (const HXL3_vec_3d& normal : normals_across(line.direction)) {
    if (length(normal) == 0.0) continue;
    const HXL3_ray_3d along = ahead(ruling(normal), from_apex);
    HXL3_vec_3d on_ruling, on_line;
    along.closest_points(on_ruling, on_line, line);
    const bool is_ahead = dot(on_ruling - along.point, along.direction) > 0.0;
    places.push_back({.point = is_ahead ? on_ruling : along.point, .normal = unit(normal), .sideways = {}});
  }
  return places;
}

HXL3_endless_cone::place_pair HXL3_endless_cone::nearest_to(const HXL3_endless_cone& other) const {
  // These two must stay first, because they are returned by index below when one cone holds the
  // other.
  std::vector<place_pair> pairs{{apex_, other.nearest_to_point(apex_).point},
                                {nearest_to_point(other.apex_).point, other.apex_}};
  std::vector<HXL3_vec_3d> ways{axis_, other.axis_, -axis_, -other.axis_};  // to the rulings that may cross
  for (const place_pair& pair : facing_places(other, 0.0)) pairs.push_back(pair);
  for (const HXL3_vec_3d& normal : common_normals(other))
    if (length(normal) > 0.0) ways.insert(ways.end(), {normal, -normal});
  const auto apart = [](const place_pair& pair) { return distance(pair.first, pair.second); };
  // If each cone lies behind a plane across the connection, no pair can be closer. When no pair
  // passes, the cones are treated as overlapping, and a common point is sought on some rulings.
  for (const place_pair& pair : pairs) {
    const HXL3_vec_3d way = pair.second - pair.first;
    if (is_behind(way) && other.is_behind(-way) && dot(pair.first - apex_, axis_) >= 0.0 &&
        dot(pair.second - other.apex_, other.axis_) >= 0.0)
      return pair;
  }
  if (holds(other)) return pairs[1];
  if (other.holds(*this)) return pairs[0];
  for (const HXL3_vec_3d& way : ways) {
    if (const auto place = crossing(other.ruling(way), true)) return {*place, *place};
    if (const auto place = other.crossing(ruling(way), true)) return {*place, *place};
  }
  return *std::ranges::min_element(pairs, {}, apart);
}

namespace {

// A turn about it leads from the axis to the direction.
HXL3_dir_3d axis_of_turn(const HXL3_dir_3d& axis, const HXL3_dir_3d& along) {
  const HXL3_vec_3d normal = cross(axis, along);
  return length(normal) > HXL3_singular ? unit(normal) : any_perpendicular(axis);
}

}  // namespace

// Until it runs along the ruling on its side, unless past the apex it is nearer. There, a shift leads.
std::optional<HXL3_endless_cone::turn> HXL3_endless_cone::turn_beside(const HXL3_pla_3d& plane) const {
  const double half = std::atan2(sine_, cosine_), a_bit = std::min(HXL3_noticeable, 0.5 * half);
  const auto turn_towards = [&](const HXL3_dir_3d& inwards) {
    // It is the plane that turns: a positive angle swings `inwards` towards the axis, a negative
    // one away from it.
    const double angle = half + a_bit - std::asin(std::clamp(dot(axis_, inwards), -1.0, 1.0));
    return turn{oriented(angle > 0.0, axis_of_turn(axis_, inwards)), std::abs(angle)};
  };
  const double beside = dot(plane.point - middle_, plane.normal),
               radius = distance(middle_, apex_) * sine_ / cosine_;
  const turn on_its_side = turn_towards(oriented(beside > 0.0, plane.normal));
  if (on_its_side.angle <= a_bit + HXL3_angular_resolution()) return std::nullopt;  // it does
  // Compares how far the circle around middle_ reaches through the plane, with an allowance for
  // the turn, with the way to the apex. Radius 2, angle 0.5 and beside 2.5 give 3 - 2.5 = 0.5.
  if (radius * (1.0 + on_its_side.angle) - std::abs(beside) < plane.distance_to_point(apex_))
    return on_its_side;
  // Such a plane is less inclined to the axis than the rulings, so it cuts the endless cone
  // wherever it is shifted, and only a turn helps.
  const bool cuts_all = std::abs(dot(plane.normal, axis_)) < sine_ - HXL3_angular_resolution();
  if (!cuts_all) return std::nullopt;
  return turn_towards(oriented(lean_of_tangent_plane(plane) < 0.0, plane.normal));
}

std::optional<HXL3_endless_cone::turn> HXL3_endless_cone::turn_for_way_out(const HXL3_moving_place& other,
                                                                           int side,
                                                                           int side_of_other) const {
  const bool is_plane = other.slide_count() == 2;
  if (!other.is_cone() && (other.slide_count() == 0 || side < 0)) return std::nullopt;
  if (is_plane && side_of_other == 0)
    return turn_beside({other.evaluate({}).point, unit(cross(other.slide(0), other.slide(1)))});
  const HXL3_vec_3d way = other.is_cone() ? HXL3_endless_cone(other).axis_
                          : is_plane      ? cross(other.slide(0), other.slide(1))
                                          : other.slide(0);
  const HXL3_vec_3d ahead =
      is_plane ? side_of_other * (other.motion().rotation * other.value().pla()->normal) : HXL3_vec_3d(axis_);
  const HXL3_dir_3d along = other.is_cone() ? unit(way) : oriented(dot(way, ahead) < 0.0, unit(way));
  const double between = std::atan2(length(cross(axis_, along)), dot(axis_, along)),
               half = std::atan2(sine_, cosine_);
  double away = half - between;  // the angle that is missing
  // The normal may be at most 90 degrees minus the half angle from the axis. With a half angle of
  // 30 and 80 between, 20 are missing.
  if (is_plane) away = between + half - 0.5 * std::numbers::pi;
  bool leads_in = is_plane;  // towards the axis
  if (other.is_cone()) {
    constexpr double never = std::numeric_limits<double>::infinity();
    const HXL3_endless_cone second(other);
    const double other_half = std::atan2(second.sine_, second.cosine_);
    // The narrower cone can be inside the wider one. A side of 0 leaves open whether they end up
    // so or beside each other.
    const bool can_hold = other_half < half ? side <= 0 && side_of_other >= 0  // one of them the other
                                            : side >= 0 && side_of_other <= 0;
    // Inside, the axes may differ by the difference of the half angles; beside each other, they
    // must differ by at least the sum. With 30 and 10 degrees and 25 between, 5 inwards beat 15
    // outwards.
    const double inwards = can_hold ? between - std::abs(half - other_half) : never;
    const double beside = side >= 0 && side_of_other >= 0 ? half + other_half - between : never;
    leads_in = inwards < beside;
    away = std::min(beside, inwards);
    if (away == never) return std::nullopt;
  }
  if (away <= HXL3_angular_resolution()) return std::nullopt;
  return turn{oriented(leads_in, axis_of_turn(axis_, along)), away + HXL3_noticeable};
}

std::vector<HXL3_vec_3d> HXL3_endless_cone::ways_out(const HXL3_moving_place& other,
                                                     const HXL3_free_directions& slides) const {
  std::vector<HXL3_vec_3d> ways{-axis_, axis_};  // the latter leads into it
  const auto add = [&ways](const std::array<HXL3_vec_3d, 2>& normals) {
    // Either both normals are zero or neither is, so testing the first is enough.
    if (length(normals[0]) > 0.0) ways.insert(ways.end(), normals.begin(), normals.end());
  };
  if (other.is_cone()) {
    const HXL3_endless_cone second(other);
    add(common_normals(second));
    ways.insert(ways.end(), {second.axis_, -second.axis_});
  } else if (slides.count() == 1) {
    add(normals_across(slides[0]));
  } else {
    // With neither a second cone nor a single slide, outward normals 60 degrees apart sample the
    // sides of the cone.
    constexpr int around = 6;
    HXL3_dir_3d e1, e2;
    complete_frame(axis_, e1, e2);
    for (int i = 0; i < around; ++i) {
      const double angle = 2.0 * std::numbers::pi * i / around;
      ways.push_back(cosine_ * (std::cos(angle) * e1 + std::sin(angle) * e2) - sine_ * axis_);
    }
  }
  return ways;
}

// The greatest dot product of the cone's places with the direction. The apex has it, unless a
// ruling rises that way and makes it infinite.
double HXL3_endless_cone::extent(const HXL3_vec_3d& direction) const {
  return is_behind(direction) ? dot(apex_, direction) : std::numeric_limits<double>::infinity();
}
