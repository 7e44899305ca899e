/*
 * Finds the contact that two values are led to, and follows it while they move. The search runs on
 * the cores and adds the radii afterwards, so one common normal of the cores yields a candidate
 * for each allowed pair of sides. Ends are searched only if a closer contact may remain.
 * Candidates that pass the caller's test are sorted by the length of their translation, one is
 * chosen, and it is dropped if tiny rotations end it. HXL3_moving_contact starts from the
 * parameters of its last result, so it keeps to one contact only while that normal stays near.
 */
#include "values/contact_search.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "values/infinite_cone.h"
#include "values/tangent_pair.h"

using representation = HXL3_moving_shape::representation;

HXL3_moving_contact::HXL3_moving_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                         const HXL3_contact& contact)
    : shapes_{{{first, representation::core}, {second, representation::core}}}, contact_(contact) {}

// Only the shape changes. The parameters in contact_ stay as they were and are the start of the
// next closest_pair().
void HXL3_moving_contact::move(int end, const HXL3_transform_3d& motion, double radius) {
  shapes_[end].move(motion);
  shapes_[end].change_radius(radius);
}

namespace {

// The order of the arguments counts. Callers ask for both orders, since either value may be the
// cone.
bool are_cone_and_sphere(const HXL3_moving_shape& cone, const HXL3_moving_shape& sphere) {
  return cone.is_cone() && sphere.value().sph();
}

// A sphere that touches one ruling deep inside a cone intersects the opposite ones. So it is moved to its
// seat, where it touches all of them. Returns the offset of its centre from there.
std::optional<HXL3_vec_3d> offset_from_seat(const HXL3_moving_shape& cone, const HXL3_moving_shape& sphere,
                                            const HXL3_vec_3d& on_cone, const HXL3_vec_3d& centre,
                                            const HXL3_vec_3d& centre_in_contact) {
  if (!are_cone_and_sphere(cone, sphere)) return std::nullopt;
  const HXL3_infinite_cone infinite_cone(cone);
  if (!infinite_cone.are_opposite(on_cone, centre_in_contact)) return std::nullopt;
  return centre - infinite_cone.seat(sphere.radius());
}

// From the cores to the boundaries.
HXL3_closest_pair pair_of_boundaries(const HXL3_moving_shape& first, const HXL3_moving_shape& second,
                                     const HXL3_common_normal_pair& cores, const std::array<int, 2>& sides) {
  // Signed way from each core to its boundary, along the normal from the first to the second. With
  // cores 10 apart and radii 2 and 3, sides {1, 1} leave a distance of 10 - 2 - 3 = 5, and sides
  // {1, -1} leave 10 - 2 + 3 = 11.
  const double out1 = sides[0] * first.radius(), out2 = sides[1] * second.radius();
  const auto& [at, points, normal, distance_of_cores, error] = cores;
  HXL3_closest_pair pair{points[0] + out1 * normal, points[1] - out2 * normal, normal,
                         distance_of_cores - out1 - out2, at};
  // The seat matters only if the sphere would touch the cone opposite to where it is now. So the
  // centre is tested where it would be in contact: the second value moves back by this vector, or
  // the first moves forward by it.
  const HXL3_vec_3d closing = pair.distance * normal;
  if (const auto offset = offset_from_seat(first, second, points[0], points[1], points[1] - closing))
    pair.second = pair.first + *offset;
  else if (const auto offset_of_first =
               offset_from_seat(second, first, points[1], points[0], points[0] + closing))
    pair.first = pair.second + *offset_of_first;
  else
    return pair;
  // From here on the distance is the length of the offset from the seat and has lost its sign. In
  // the seat it is zero and gives no direction, so the normal is kept as the direction.
  pair.distance = distance(pair.first, pair.second);
  if (!HXL3_is_zero_length(pair.distance)) pair.direction = unit(pair.second - pair.first);
  return pair;
}

HXL3_closest_pair pair_of_boundaries(const HXL3_tangent_pair& cores, const std::array<int, 2>& sides,
                                     double radius1, double radius2) {
  // Tangent cores need not be apart along their normal, so the direction comes from the gap
  // itself. The normal replaces it only where the gap closes.
  const double gap = length(cores.gap);
  return {cores.points[0] + sides[0] * radius1 * cores.normal,
          cores.points[1] - sides[1] * radius2 * cores.normal,
          HXL3_is_zero_length(gap) ? cores.normal : unit(cores.gap), gap, cores.at};
}

}  // namespace

// A contact at an end is first searched as a tangent pair, whose parameters then become the start
// of the ordinary search. Both searches write their parameters back to contact_, which makes the
// result depend on the previous call.
std::optional<HXL3_closest_pair> HXL3_moving_contact::closest_pair() {
  const double r1 = shapes_[0].radius(), r2 = shapes_[1].radius();
  if (contact_.is_at_end) {
    const std::optional<HXL3_tangent_pair> tangent = HXL3_find_tangent_pair(
        shapes_[0], shapes_[1], contact_.at, contact_.sides[0] * r1 + contact_.sides[1] * r2);
    if (!tangent) return std::nullopt;
    contact_.at = tangent->at;
    const HXL3_closest_pair pair = pair_of_boundaries(*tangent, contact_.sides, r1, r2);
    // Once the distance is zero the values do have a common normal, so control passes to the
    // search below. It also does when the tangent pair has left the end.
    if (tangent->is_at_end && !HXL3_is_zero_length(pair.distance)) return pair;
  }
  // The normal from a sphere to a cone starts at a foot point with a closed form.
  for (const int end : {0, 1})
    if (const HXL3_moving_shape& cone = shapes_[end], &sphere = shapes_[1 - end];
        are_cone_and_sphere(cone, sphere))
      contact_.at[end] = cone.foot_on_cone(sphere.centre());
  const std::optional<HXL3_common_normal_pair> cores =
      HXL3_find_common_normal(shapes_[0], shapes_[1], contact_.at, true, most_error_);
  if (!cores) return std::nullopt;
  // The limit can only shrink, and not below a tenth of its first value E. After an error of 0.3 E
  // the limit is 0.3 E. After one of 0.02 E it is 0.1 E, which leaves later searches some room for
  // rounding.
  most_error_ = std::min(most_error_, std::max(cores->error, 0.1 * HXL3_rounded_normal_error));
  contact_.at = cores->at;
  return pair_of_boundaries(shapes_[0], shapes_[1], *cores, contact_.sides);
}

namespace {

// The normal of the cores is kept beside the pair, because the direction of the pair can differ
// from it, as for a sphere out of its seat.
struct candidate {
  HXL3_contact contact;
  HXL3_closest_pair pair;
  HXL3_dir_3d normal;

  // A negative distance needs a translation too: values that intersect by 3 are as far from
  // contact as values 3 apart.
  double length() const { return std::abs(pair.distance); }  // of the translation
};

// A shape without parameters has no end. For the others the first interval of each parameter tells
// whether it is periodic.
bool has_end(const HXL3_moving_shape& shape) {
  for (int i = 0; i < shape.parameter_count(); ++i)
    if (!shape.intervals_of(i).front().is_periodic) return true;
  return false;
}

class contact_search {
 public:
  // The radii are read from search_, so search_ has to stay declared before them.
  contact_search(const HXL3_geo_3d& first, const HXL3_geo_3d& second, const HXL3_contact_test& is_acceptable)
      : is_acceptable_(is_acceptable),
        search_(first, second, representation::core, true),
        radius1_(search_.shape_of(0).radius()),
        radius2_(search_.shape_of(1).radius()) {}

  // All contacts that were found, by the length of their translation.
  std::vector<candidate> run() {
    // These limit the starts that are tried, not the candidates: a single start can add up to
    // four, one for each pair of sides.
    constexpr int most_normals = 60, most_ends = 4;
    const HXL3_closest_pair_search::result closest = search_.find();
    std::vector<parameter_pair> starts = search_.common_normal_starts();
    // The closest pair goes first, so the limit on starts can't cut it off.
    starts.insert(starts.begin(), {closest.points[0].at, closest.points[1].at});
    from_each(starts, most_normals, [this](const auto& start) { return find_common_normal(start); });
    // Roughly the least translation that any contact could need. Cores 10 apart with radii 2 and 3
    // give 5, and cores 4 apart give 0 rather than -1. If a candidate is already this short, the
    // ends can't offer a notably shorter one and are skipped.
    const double least = std::max(0.0, closest.distance - radius1_ - radius2_) + HXL3_linear_resolution();
    const bool may_be_closer = std::ranges::none_of(
        found_, [&](double length) { return length <= least; }, &candidate::length);
    if (may_be_closer && (has_end(search_.shape_of(0)) || has_end(search_.shape_of(1))))
      from_each(starts, most_ends, [this](const auto& start) { return find_at_end(start); });
    // Tubes of equal radii that touch from inside have a common core, and no normal there. Such contacts come
    // last.
    const auto may_lose_normal = [&](const candidate& c) {
      const auto [side1, side2] = c.contact.sides;
      // Radii of 2 and 2 with sides {1, -1} add up to 0, so the cores would coincide in contact.
      // Values that touch already needn't move there and aren't put last.
      return radius1_ > 0.0 && HXL3_is_zero_length(side1 * radius1_ + side2 * radius2_) &&
             !HXL3_is_zero_length(c.length());
    };
    // False sorts before true, so a contact that keeps its normal precedes one that may lose it,
    // even if its translation is longer.
    std::ranges::sort(found_, {},
                      [&](const candidate& c) { return std::pair(may_lose_normal(c), c.length()); });
    return found_;
  }

 private:
  using parameter_pair = HXL3_closest_pair_search::parameter_pair;

  // Skips starts near an earlier start or its result.
  template <typename Find>
  void from_each(const std::vector<parameter_pair>& starts, int most, const Find& find) {
    std::vector<parameter_pair> tried;
    for (const parameter_pair& start : starts) {
      if (std::ranges::any_of(tried, [&](const auto& at) { return search_.are_close(start, at); })) continue;
      // Skipped starts don't count against the limit, as this comes after the test for near ones.
      if (--most < 0) break;
      tried.push_back(start);
      // A start whose search failed stays in the list too, so its neighbours aren't tried in vain.
      if (const std::optional<parameter_pair> found = find(start)) tried.push_back(*found);
    }
  }

  template <typename Add>
  void for_each_side(const Add& add_side) const {
    // With a radius of 0 both sides are the same place, so -1 is left out. Radii 2 and 0 give {1,
    // 1} and {-1, 1}.
    for (const int side1 : {1, -1})
      for (const int side2 : {1, -1})
        if ((side1 > 0 || radius1_ > 0.0) && (side2 > 0 || radius2_ > 0.0))
          add_side(std::array{side1, side2});
  }

  // A rejected pair leaves no candidate, but its start and result still count as tried in
  // from_each.
  void add(HXL3_contact contact, const HXL3_closest_pair& pair, const HXL3_dir_3d& normal) {
    contact.distance = pair.distance;
    if (is_acceptable_(pair)) found_.push_back({contact, pair, normal});
  }

  std::optional<parameter_pair> find_common_normal(const parameter_pair& start) {
    const std::optional<HXL3_common_normal_pair> cores =
        HXL3_find_common_normal(search_.shape_of(0), search_.shape_of(1), start, true);
    if (!cores) return std::nullopt;
    for_each_side([&](const std::array<int, 2>& sides) {
      add({cores->at, sides}, pair_of_boundaries(search_.shape_of(0), search_.shape_of(1), *cores, sides),
          cores->normal);
    });
    return cores->at;
  }

  // Unlike a common normal of the cores, a tangent pair depends on the radii and sides, so each
  // pair of sides needs its own search. No single place results, hence none is returned.
  std::optional<parameter_pair> find_at_end(const parameter_pair& start) {
    for_each_side([&](const std::array<int, 2>& sides) {
      const std::optional<HXL3_tangent_pair> cores = HXL3_find_tangent_pair(
          search_.shape_of(0), search_.shape_of(1), start, sides[0] * radius1_ + sides[1] * radius2_);
      if (cores && cores->is_at_end)
        add({cores->at, sides, true}, pair_of_boundaries(*cores, sides, radius1_, radius2_), cores->normal);
    });
    return std::nullopt;
  }

  // Only a reference, so the test has to outlive the search.
  const HXL3_contact_test& is_acceptable_;
  HXL3_closest_pair_search search_;
  const double radius1_, radius2_;
  std::vector<candidate> found_;
};

// Whether values in this contact intersect at another point: a little gap would then leave their distance
// smaller.
bool intersect_elsewhere(HXL3_moving_pair& pair, const candidate& at, double radius) {
  const HXL3_moving_shape &first = pair.shape_of(0), &second = pair.shape_of(1);
  if (are_cone_and_sphere(first, second) || are_cone_and_sphere(second, first))
    return false;  // see offset_from_seat
  const double gap = 1e4 * HXL3_linear_resolution();
  // Puts the second value in contact, then a little off it in either sense of the normal, as
  // either may be the one that opens a gap. If the distance stays well below the gap both times,
  // the values come closer somewhere else.
  return std::ranges::none_of(std::array{gap, -gap}, [&](double along_normal) {
    pair.move(
        1, HXL3_transform_3d::translation_by(along_normal * at.normal - at.pair.distance * at.pair.direction),
        radius);
    return pair.closest_pair().distance > 0.9 * gap;
  });
}

double radius_of(const HXL3_geo_3d& value) {
  return value.cyl()   ? value.cyl()->radius
         : value.sph() ? value.sph()->radius
         : value.cir() ? value.cir()->radius
                       : 0.0;
}

const candidate& choose(const std::vector<candidate>& found, const HXL3_geo_3d& first,
                        const HXL3_geo_3d& second) {
  // Relies on a list that isn't empty and is sorted by run(). The result refers to an element of
  // it.
  const double least = found.front().length();
  // Values that touch already stay where they are, even if they intersect elsewhere.
  if (HXL3_is_zero_length(least)) return found.front();
  HXL3_moving_pair pair(first, second);
  // The first candidate without another intersection wins, unless the front one is shorter by more
  // than the fraction allows.
  for (const candidate& each : found)
    if (!intersect_elsewhere(pair, each, radius_of(second)))
      return least < HXL3_small_fraction * each.length() ? found.front() : each;
  return found.front();
}

// Where a straight line touches a plane, small rotations in both senses end the contact.
bool is_on_straight_line(const HXL3_geo_3d& first, const HXL3_geo_3d& second, const candidate& at) {
  constexpr double small_angle = 1e-5;
  const HXL3_transform_3d to_contact = HXL3_transform_3d::translation_by(at.pair.first - at.pair.second);
  const auto is_lost = [&](const HXL3_dir_3d& axis) {
    // A fresh contact for each axis, so that parameters and error limit of one trial don't affect
    // the next.
    HXL3_moving_contact rotated(first, second, at.contact);
    const HXL3_transform_3d rotation =
        HXL3_transform_3d::rotation_about(at.pair.first, axis, std::sin(small_angle), std::cos(small_angle));
    // The translation applies first. Only then do the touching points coincide at the centre of
    // the rotation.
    rotated.move(1, rotation * to_contact, radius_of(second));
    return !rotated.closest_pair();
  };
  const HXL3_dir_3d tangent1 = any_perpendicular(at.normal), tangent2 = unit(cross(at.normal, tangent1));
  // Both senses about the same axis must lose the normal. If one sense keeps it, the contact can
  // still roll that way.
  return (is_lost(tangent1) && is_lost(-tangent1)) || (is_lost(tangent2) && is_lost(-tangent2));
}

}  // namespace

std::optional<HXL3_contact> HXL3_find_contact(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                              const HXL3_contact_test& is_acceptable) {
  const std::vector<candidate> found = contact_search(first, second, is_acceptable).run();
  if (found.empty()) return std::nullopt;
  const candidate& chosen = choose(found, first, second);
  return is_on_straight_line(first, second, chosen) ? std::nullopt : std::optional(chosen.contact);
}
