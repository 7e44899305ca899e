#include "values/endless_cone.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "model/geometry.h"

HXL3_endless_cone::HXL3_endless_cone(const HXL3_moving_place& cone) {
  const HXL3_cone_3d at_start(*cone.value().geometry());
  apex_ = cone.motion().apply_to_point(at_start.apex());
  axis_ = unit(cone.motion().rotation * at_start.circle.axis.direction);
  sine_ = at_start.sin_alpha;
  cosine_ = at_start.cos_alpha;
}

HXL3_ray_3d HXL3_endless_cone::ruling(const HXL3_vec_3d& towards) const {
  const HXL3_vec_3d across = aside(towards);
  const HXL3_dir_3d out =
      length(across) > HXL3_singular * length(towards) ? unit(across) : any_perpendicular(axis_);
  return {apex_, unit(cosine_ * axis_ + sine_ * out)};
}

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
  if (ahead <= 0.0) return {.point = apex_, .normal = unit(way), .sideways = {}, .is_apex = true};
  const HXL3_dir_3d sideways = unit(cross(axis_, along)), normal = unit(cross(sideways, along));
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
  const double h0 = dot(beside, axis_), h1 = dot(line.direction, axis_), c = cosine_ * cosine_,
               square = h1 * h1 - c, apart = dot(beside, beside), root = c * (h0 * h0 + apart * square);
  if (root < 0.0) return std::nullopt;
  std::optional<HXL3_vec_3d> best;
  double least = 0.0;
  const double sum = -h0 * h1 - std::copysign(std::sqrt(root), h0 * h1);
  for (const double t : {sum / square, sum == 0.0 ? 0.0 : (h0 * h0 - c * apart) / sum}) {
    const double height = h0 + t * h1, rank = is_half ? t - start : height;
    const bool is_endless = !(std::abs(t) * HXL3_singular <= std::sqrt(apart));
    if (is_endless || height < 0.0 || rank < 0.0 || (best && least <= rank)) continue;
    best = apex_ + beside + t * line.direction;
    least = rank;
  }
  return best;
}

HXL3_endless_cone::nearest_place HXL3_endless_cone::nearest_to_line(const HXL3_ray_3d& line) const {
  // Of the planes that hold a ruling and run along the line, the one that is farthest before it.
  const HXL3_vec_3d across = aside(line.direction), way = line.point - apex_;
  const double reach = cosine_ * length(across), height = sine_ * dot(line.direction, axis_);
  if (std::abs(height) <= reach) {
    const HXL3_dir_3d ahead = unit(across), beside = unit(cross(axis_, ahead));
    const double turn = height / reach, rest = std::sqrt(1.0 - turn * turn);
    HXL3_vec_3d out;
    double farthest = -1.0;
    for (const double side : {rest, -rest}) {
      const HXL3_vec_3d each = turn * ahead + side * beside;
      const double apart = dot(cosine_ * each - sine_ * axis_, way);
      if (apart <= farthest) continue;
      farthest = apart;
      out = each;
    }
    if (farthest >= 0.0) {
      const HXL3_ray_3d along = ruling(out);
      const HXL3_vec_3d beside_line = way - dot(way, line.direction) * line.direction,
                        beside_ruling =
                            along.direction - dot(along.direction, line.direction) * line.direction;
      const double ahead_on_it = dot(beside_line, beside_ruling);
      if (ahead_on_it <= 0.0)
        return {.point = apex_, .normal = unit(beside_line), .sideways = {}, .is_apex = true};
      return {.point = apex_ + ahead_on_it / dot(beside_ruling, beside_ruling) * along.direction,
              .normal = unit(cosine_ * out - sine_ * axis_),
              .sideways = {}};
    }
  }
  nearest_place cut = nearest_to_point(line.point);
  if (const auto place = crossing(line, false)) cut.point = *place;
  return cut;
}

HXL3_endless_cone::nearest_place HXL3_endless_cone::nearest_to_plane(const HXL3_pla_3d& plane) const {
  const double before = dot(plane.point - apex_, plane.normal);
  const HXL3_dir_3d towards = oriented(before < 0.0, plane.normal);
  // The ruling that leads there the straightest way.
  const HXL3_dir_3d along = ruling(towards).direction;
  const double slope = dot(along, towards);
  return {.point = slope > HXL3_angular_resolution() ? apex_ + std::abs(before) / slope * along : apex_,
          .normal = towards,
          .sideways = {}};
}

// --- Two cones ---

// All of it lies behind the plane with this normal through the apex.
bool HXL3_endless_cone::is_behind(const HXL3_vec_3d& normal) const {
  return dot(normal, ruling(normal).direction) <= HXL3_angular_resolution() * length(normal);
}

bool HXL3_endless_cone::holds(const HXL3_endless_cone& other) const {
  const HXL3_dir_3d outermost = other.ruling(-axis_).direction;
  const HXL3_vec_3d way = other.apex_ - apex_;
  const auto is_within = [&](const HXL3_vec_3d& v) { return dot(v, axis_) >= cosine_ * length(v); };
  return is_within(way) && is_within(outermost) && is_within(other.axis_);
}

HXL3_endless_cone::place_pair HXL3_endless_cone::nearest_to(const HXL3_endless_cone& other) const {
  std::vector<place_pair> pairs{{apex_, other.nearest_to_point(apex_).point},
                                {nearest_to_point(other.apex_).point, other.apex_}};
  std::vector<HXL3_vec_3d> ways{axis_, other.axis_, -axis_, -other.axis_};  // to the rulings that may cross
  // Rulings with a common normal, which leans back from both axes.
  const double together = dot(axis_, other.axis_), square = 1.0 - together * together;
  if (square > HXL3_angular_resolution()) {
    const HXL3_vec_3d normal =
        ((-sine_ - together * other.sine_) * axis_ + (other.sine_ + together * sine_) * other.axis_) / square;
    const double rest = std::sqrt(std::max(0.0, 1.0 - dot(normal, normal)));
    for (const double side : {rest, -rest}) {
      const HXL3_vec_3d leaning = normal + side * unit(cross(axis_, other.axis_));
      place_pair pair;
      ruling(leaning).closest_points(pair.first, pair.second, other.ruling(-leaning));
      pairs.push_back(pair);
      ways.insert(ways.end(), {leaning, -leaning});
    }
  }
  const auto apart = [](const place_pair& pair) { return distance(pair.first, pair.second); };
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
