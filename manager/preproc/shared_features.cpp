/*
 * Tracks which features of different bodies are known to coincide or be parallel, and answers
 * whether a further statement already follows. What is added goes to two stores: classes_, which
 * joins features by transitivity, and placements_, which holds what is known between two bodies.
 * Relations are turned into new shared features with the help of known ones, and a direction may
 * be added on the way. Other relations are stored by body pair and compared through the images of
 * their ends. Answers depend on what was added before.
 */
#include "preproc/shared_features.h"

#include <algorithm>
#include <numbers>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"

namespace {

using relation = HXL3_feature_relation;
using shape = HXL3_feature::shape;

bool is_angular(const relation& of) { return of.angle && !of.gap && !of.by->is_dimension(HXL3_TANGENT); }

// The smaller number comes first, so bodies 5 and 2 get the same key (2, 5) as 2 and 5. The braces
// matter: std::minmax of a list returns values, while two plain arguments would give references.
std::pair<int, int> bodies_of(const HXL3_feature& a, const HXL3_feature& b) {
  return std::minmax({a.body, b.body});
}

}  // namespace

std::optional<HXL3_feature> HXL3_find_offset_plane(const relation& of, int plane) {
  HXL3_feature found = of.ends[plane];
  if (!of.gap) return {};
  if (*of.gap == 0.0) return found;
  const HXL3_feature& other = of.ends[1 - plane];
  // A stated side wins over the drawn one. With a side of -1 and a gap of 4, the plane moves by 4
  // against its normal.
  const double side =
      found.side != 0.0
          ? found.side
          : HXL3_length_sign(dot(other.origin + other.at - found.origin - found.at, found.along));
  if (side == 0.0) return {};
  found.at += side * *of.gap * found.along;
  return found;
}

HXL3_shared_features::HXL3_shared_features(const HXL3_linked_bodies& linked) {
  // Body numbers start at 1 here: slot 0 is a filler, and the bodies follow in the order of
  // linked.bodies.
  may_choose_normal_.push_back(false);
  for (const HXL3_g_node* body : linked.bodies)
    may_choose_normal_.push_back(
        body->has_type(HXL3_kind_bit(HXL3_g_node_type::line) | HXL3_kind_bit(HXL3_g_node_type::cylinder)));
  // Links roots rather than the nodes themselves, so that a = b and b = c end in one root. A pair
  // that is already joined makes its root point to itself, which radius_root_of takes as an end.
  for (const HXL3_d_node* d : linked.constraints)
    if (const HXL3_g_node* a = d->g_node_1(), *b = d->g_node_2();
        d->is_dimension(HXL3_COINCIDENT) && a->geometry->has_radius() && b->geometry->has_radius())
      equal_radii_[radius_root_of(a)] = radius_root_of(b);
}

// Two bodies share what each of them shares with others.
bool HXL3_shared_features::any_image(const HXL3_shared_feature& of, auto test) {
  const auto first = classes_.find_images(of.here, of.is_coincident),
             second = classes_.find_images(of.there, of.is_coincident);
  for (const HXL3_feature& here : first)
    for (const HXL3_feature& there : second)
      if (here.body != there.body && test(HXL3_shared_feature{here, there, of.is_coincident})) return true;
  return false;
}

void HXL3_shared_features::add(const HXL3_shared_feature& shared) {
  // Comes before classes_.add, so the images are those that each side had until now. Returning
  // false keeps the search going through the remaining pairs.
  any_image(shared, [this](const HXL3_shared_feature& each) {
    placements_[bodies_of(each.here, each.there)].add(each);
    return false;
  });
  classes_.add(shared);
}

bool HXL3_shared_features::implies(const HXL3_shared_feature& asked) {
  return classes_.implies(asked) || any_image(asked, [this](const HXL3_shared_feature& each) {
           const auto both = placements_.find(bodies_of(each.here, each.there));
           return both != placements_.end() && both->second.implies(each);
         });
}

// On the body of a line, the direction that is parallel to a plane's normal. How a lone line is rotated about
// itself is invisible, so it may have that of the first plane.
std::optional<HXL3_dir_3d> HXL3_shared_features::find_normal(const HXL3_feature& line,
                                                             const HXL3_feature& plane) {
  if (const auto known = classes_.find_image_on(line.body, plane, false)) return known->along;
  // Takes away the part along the line. For a normal (0.6, 0, 0.8) and a line along z, (0.6, 0, 0)
  // is left, which gives (1, 0, 0).
  const HXL3_vec_3d normal = plane.along - dot(plane.along, line.along) * line.along;
  // The flag is cleared as it is read, so a body gets one choice; a second one could contradict
  // the first.
  if (!std::exchange(may_choose_normal_[line.body], false) || length(normal) < HXL3_clearly_less) return {};
  const HXL3_dir_3d found = unit(normal);
  add({{line.body, shape::plane, {}, found}, plane, false});
  return found;
}

// A line that is parallel to a plane lies in a plane with the same normal.
std::optional<HXL3_shared_feature> HXL3_shared_features::find_plane_through_line(const relation& of) {
  const int plane = of.ends[0].kind == shape::plane ? 0 : 1;
  const HXL3_feature& line = of.ends[1 - plane];
  const auto offset = HXL3_find_offset_plane(of, plane);
  const auto normal = offset ? find_normal(line, *offset) : std::nullopt;
  if (!normal || !HXL3_are_perpendicular(*normal, line.along)) return {};
  return HXL3_shared_feature{{line.body, shape::plane, line.at, *normal}, *offset};
}

// Two directions with a common normal differ by a rotation about it. So the angle takes one of them to a
// direction that is parallel to the other. The sense is as drawn, if that is clear.
std::optional<HXL3_shared_feature> HXL3_shared_features::find_rotated_direction(const relation& angle) {
  HXL3_shared_feature found{angle.ends[0], angle.ends[1], false};
  const auto normal = classes_.find_common_normal(found.here, found.there);
  // A right angle stands for constraints other than HXL3_ANGLE; one of that type must state its
  // value or gives nothing.
  double asked = 0.5 * std::numbers::pi;
  if (!normal || (angle.by->is_dimension(HXL3_ANGLE) && !angle.by->stated_value(asked))) return {};
  const HXL3_dir_3d from = found.here.along, across(cross(*normal, from));
  // With from = (1, 0, 0), a normal along z and 90 degrees, the candidates are (0, 1, 0) and (0,
  // -1, 0). The one that points as the other end is drawn is taken; if neither does, there is no
  // result.
  for (const double signed_angle : {asked, -asked}) {
    found.here.along = unit(std::cos(signed_angle) * from + std::sin(signed_angle) * across);
    if (dot(found.here.along, found.there.along) > 1.0 - HXL3_small_fraction) return found;
  }
  return {};
}

// Parallel lines of a sketch are as far apart as the planes through them that are perpendicular to it.
std::optional<HXL3_shared_feature> HXL3_shared_features::find_planes_through_lines(const relation& lines) {
  HXL3_shared_feature found{lines.ends[0], lines.ends[1]};
  auto& [here, there, is_coincident] = found;
  if (!lines.by->common_plane()) return {};
  const auto normal = classes_.find_common_normal(here, there);
  if (!normal) return {};
  const auto other = classes_.find_image_on(there.body, {here.body, shape::plane, {}, *normal}, false);
  const double cosine = dot(here.along, there.along);
  if (std::abs(cosine) < 1.0 - HXL3_small_fraction) return {};
  // Stays recorded even if the side turns out unclear below. The second line is turned round where
  // the two are drawn opposite, so they agree in sense.
  add({here, {there.body, there.kind, there.at, oriented(cosine < 0.0, there.along)}, false});
  const HXL3_vec_3d way = there.origin + there.at - here.origin - here.at;
  here.along = unit(cross(*normal, here.along));
  there.along = unit(cross(other->along, oriented(cosine < 0.0, there.along)));
  here.kind = there.kind = shape::plane;
  const double side = dot(way, here.along);
  // With a gap of 5 and lines drawn 4.9 apart, the plane moves by 5 to that side, not by 4.9.
  // Lines drawn almost on each other don't tell the side, so there is no result.
  if (std::abs(side) < HXL3_clearly_less * *lines.gap) return {};
  here.at += std::copysign(*lines.gap, side) * here.along;
  return found;
}

void HXL3_shared_features::add_relation(const relation& of) {
  relations_[bodies_of(of.ends[0], of.ends[1])].push_back(of);
}

// What is asked of two features is asked of all that coincide with them.
bool HXL3_shared_features::is_repeated(const relation& of, const HXL3_implied& left_out) {
  if (of.by->is_dimension(HXL3_TANGENT) &&
      coincide(of.ends[0], *of.by->g_node_1(), of.ends[1], *of.by->g_node_2()))
    return true;
  // Angles need only parallel images, other relations need coincident ones.
  return any_image({of.ends[0], of.ends[1], !is_angular(of)}, [&](const HXL3_shared_feature& each) {
    const auto known = relations_.find(bodies_of(each.here, each.there));
    return known != relations_.end() && std::ranges::any_of(known->second, [&](const relation& other) {
             return other.by != of.by && !left_out.contains(other.by) && repeats(of, other);
           });
  });
}

bool HXL3_shared_features::repeats(const relation& asked, const relation& known) {
  const bool is_contact = asked.by->is_dimension(HXL3_TANGENT);
  // Contacts are compared without gap and angle; for the rest these must match exactly, including
  // whether there is one.
  if (known.by->dimension_type() != asked.by->dimension_type() ||
      (!is_contact && (known.gap != asked.gap || known.angle != asked.angle)))
    return false;
  HXL3_g_node* const on_known[] = {known.by->g_node_1(), known.by->g_node_2()};
  HXL3_g_node* const on_asked[] = {asked.by->g_node_1(), asked.by->g_node_2()};
  // Ends may be stated in either order: with first = 1, end 0 of the known relation is held
  // against end 1 of the asked one.
  for (const int first : {0, 1}) {
    if (is_angular(asked)) {
      const HXL3_feature &here = asked.ends[first], &there = asked.ends[1 - first];
      // Turning both directions round leaves the angle as it is, turning one makes 120 degrees of
      // 60, so the product must be positive.
      if (dot(here.along, known.ends[0].along) * dot(there.along, known.ends[1].along) > 0.0 &&
          are_shared_or_one({here, known.ends[0], false}) && are_shared_or_one({there, known.ends[1], false}))
        return true;
      continue;
    }
    const auto is_one = [&](int end) {
      const int other = end == 0 ? first : 1 - first;
      return coincide(known.ends[end], *on_known[end], asked.ends[other], *on_asked[other]);
    };
    const auto is_touched = [&](int end) {
      const int other = end == 0 ? first : 1 - first;
      return is_contact && touch_alike(known.ends[end], *on_known[end], asked.ends[other], *on_asked[other],
                                       *on_known[1 - end]);
    };
    // At least one end must coincide; two ends that are merely touched alike prove nothing.
    if ((is_one(0) && (is_one(1) || is_touched(1))) || (is_one(1) && is_touched(0))) return true;
  }
  return false;
}

// Round geometry coincides if axis, centre and radius do.
bool HXL3_shared_features::coincide(const HXL3_feature& a, HXL3_g_node& on_a, const HXL3_feature& b,
                                    HXL3_g_node& on_b) {
  if (&on_a == &on_b) return true;
  const auto kind = on_a.geometry->declared_kind();
  if (kind != on_b.geometry->declared_kind() || !are_shared_or_one({a, b})) return false;
  return have_equal_radii(on_a, on_b) &&
         (kind != HXL3_g_node_type::circle ||
          are_shared_or_one({{a.body, shape::point, a.at, {}}, {b.body, shape::point, b.at, {}}}));
}

// A circle lies on the cylinder with its axis and radius. A line or circle that touches the cylinder touches
// the circle, too, and so does a plane that touches the circle.
bool HXL3_shared_features::touch_alike(const HXL3_feature& a, HXL3_g_node& on_a, const HXL3_feature& b,
                                       HXL3_g_node& on_b, const HXL3_g_node& other) {
  using enum HXL3_g_node_type;
  const auto kind_a = on_a.geometry->declared_kind(), kind_b = on_b.geometry->declared_kind();
  const bool are_round = (kind_a == circle && kind_b == cylinder &&
                          other.has_type(HXL3_kind_bit(line) | HXL3_kind_bit(circle))) ||
                         (kind_a == cylinder && kind_b == circle && other.has_type(HXL3_kind_bit(plane)));
  return are_round && are_shared_or_one({a, b}) && have_equal_radii(on_a, on_b);
}

bool HXL3_shared_features::are_shared_or_one(const HXL3_shared_feature& of) {
  // Features of one body are compared as they lie, since any_image skips pairs on the same body.
  if (of.here.body != of.there.body) return implies(of);
  return of.is_coincident ? HXL3_are_one_feature(of.here, of.there)
                          : HXL3_are_parallel(of.here.along, of.there.along);
}

bool HXL3_shared_features::have_equal_radii(HXL3_g_node& a, HXL3_g_node& b) const {
  return radius_root_of(&a) == radius_root_of(&b) || HXL3_have_one_size(a, b);
}

const HXL3_g_node* HXL3_shared_features::radius_root_of(const HXL3_g_node* round) const {
  // Stops at a node without a link or with one to itself; without the second test a self-link
  // would loop forever.
  for (auto next = equal_radii_.find(round); next != equal_radii_.end() && next->second != round;
       next = equal_radii_.find(round))
    round = next->second;
  return round;
}
