/*
 * Gathers relations between bodies one after the other, to recognise later what is already known
 * or asked. Common places go into classes and, by pairs of bodies, into known_; demands go into
 * asked_. A query looks at the images of both ends on other bodies, so it also finds what follows
 * through them. Lines, angles and distances are turned into common places first, which may record
 * a direction on the way. Answers therefore depend on what was added before.
 */
#include "preproc/known_places.h"

#include <algorithm>
#include <numbers>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

bool is_angular(const tie& of) { return of.angle && !of.gap && !of.by->is_dimension(HXL3_TANGENT); }

// Sorted, so that two bodies have one key whichever end comes first.
std::pair<int, int> joined(const tie::end& a, const tie::end& b) { return std::minmax({a.on, b.on}); }

}  // namespace

std::optional<tie::end> HXL3_find_over(const tie& of, int plane) {
  tie::end over = of.ends[plane];
  if (!of.gap) return {};
  if (*of.gap == 0.0) return over;
  const tie::end& other = of.ends[1 - plane];
  // A stated side wins, otherwise the other end's present side decides. With a gap of 5 and the
  // other end 2 behind the plane, side is -1 and the place moves 5 back along the normal.
  const double side = over.side != 0.0
                          ? over.side
                          : HXL3_length_sign(dot(other.from + other.at - over.from - over.at, over.along));
  if (side == 0.0) return {};
  over.at += side * *of.gap * over.along;
  return over;
}

HXL3_known_places::HXL3_known_places(const HXL3_linked_bodies& linked) {
  // Entry 0 comes before the linked bodies, so the first of them has number 1.
  turns_unseen_.push_back(false);
  for (const HXL3_g_node* body : linked.bodies)
    turns_unseen_.push_back(
        body->has_type(HXL3_kind_bit(HXL3_g_node_type::line) | HXL3_kind_bit(HXL3_g_node_type::cylinder)));
  // Equal sizes form chains, and this ties the end of one to the end of another. Where both are in
  // one chain already, its end leads to itself, so size_of() has to stop there as well.
  for (const HXL3_d_node* d : linked.constraints)
    if (const HXL3_g_node* a = d->g_node_1(), *b = d->g_node_2();
        d->is_dimension(HXL3_COINCIDENT) && a->geometry->has_radius() && b->geometry->has_radius())
      sizes_[size_of(a)] = size_of(b);
}

// What two bodies have in common, others have that share it with them.
bool HXL3_known_places::for_each_image(const HXL3_common_place& of, auto step) {
  const auto first = classes_.find_images(of.here, of.is_place),
             second = classes_.find_images(of.there, of.is_place);
  for (const tie::end& here : first)
    for (const tie::end& there : second)
      if (here.on != there.on && step(HXL3_common_place{here, there, of.is_place})) return true;
  return false;
}

void HXL3_known_places::add(const HXL3_common_place& place) {
  // This uses the images from before classes_ takes in the new place. Those that arise later are
  // found by tell(), which goes through the images again.
  for_each_image(place, [this](const HXL3_common_place& each) {
    known_[joined(each.here, each.there)].add(each);
    return false;
  });
  classes_.add(place);
}

bool HXL3_known_places::tell(const HXL3_common_place& asked) {
  return classes_.tell(asked) || for_each_image(asked, [this](const HXL3_common_place& each) {
           const auto both = known_.find(joined(each.here, each.there));
           return both != known_.end() && both->second.tell(each);
         });
}

// On the body of a line, what is parallel to a plane's normal wherever both go. Nobody sees how a lone line
// is turned about itself: so it goes along with the first plane.
std::optional<HXL3_dir_3d> HXL3_known_places::find_normal(const tie::end& line, const tie::end& plane) {
  if (const auto known = classes_.find_image_on(line.on, plane, false)) return known->along;
  const HXL3_vec_3d normal = plane.along - dot(plane.along, line.along) * line.along;
  // The turn can be given away once only: after that, a plane must find its direction through
  // classes_. For a line along z, a normal of (0.6, 0, 0.8) leaves (0.6, 0, 0) and gives (1, 0,
  // 0).
  if (!std::exchange(turns_unseen_[line.on], false) || length(normal) < HXL3_clearly_less) return {};
  const HXL3_dir_3d found = unit(normal);
  add({{line.on, shape::plane, {}, found}, plane, false});
  return found;
}

std::optional<HXL3_common_place> HXL3_known_places::find_through(const tie& of) {
  const int plane = of.ends[0].is == shape::plane ? 0 : 1;
  const tie::end& line = of.ends[1 - plane];
  const auto over = HXL3_find_over(of, plane);
  const auto normal = over ? find_normal(line, *over) : std::nullopt;
  // A line in a plane is square to its normal. A direction known from before may not be, and then
  // no such plane goes through the line.
  if (!normal || !HXL3_lie_square(*normal, line.along)) return {};
  return HXL3_common_place{{line.on, shape::plane, line.at, *normal}, *over};
}

std::optional<HXL3_common_place> HXL3_known_places::find_turned(const tie& angle) {
  HXL3_common_place found{angle.ends[0], angle.ends[1], false};
  const auto normal = classes_.find_common_normal(found.here, found.there);
  double asked = 0.5 * std::numbers::pi;
  if (!normal || (angle.by->is_dimension(HXL3_ANGLE) && !angle.by->stated_value(asked))) return {};
  // A copy, as the loop overwrites found.here.along. Turning x about z by 30 degrees gives (0.87,
  // 0.5, 0) or (0.87, -0.5, 0), and the one that agrees with the other direction now is kept. None
  // where neither does.
  const HXL3_dir_3d from = found.here.along, across(cross(*normal, from));
  for (const double side : {asked, -asked}) {
    found.here.along = unit(std::cos(side) * from + std::sin(side) * across);
    if (dot(found.here.along, found.there.along) > 1.0 - HXL3_slight) return found;
  }
  return {};
}

std::optional<HXL3_common_place> HXL3_known_places::find_beside(const tie& lines) {
  HXL3_common_place found{lines.ends[0], lines.ends[1]};
  auto& [here, there, is_place] = found;
  if (!lines.is_all(shape::line) || !lines.gap || !lines.by->common_plane()) return {};
  const auto normal = classes_.find_common_normal(here, there);
  if (!normal) return {};
  const auto other = classes_.find_image_on(there.on, {here.on, shape::plane, {}, *normal}, false);
  const double cosine = dot(here.along, there.along);
  if (std::abs(cosine) < 1.0 - HXL3_slight) return {};
  // This needs the directions of the lines, so it comes before they are turned across. If the
  // lines are opposite, one is reversed, so that both normals point the same way.
  add({here, {there.on, there.is, there.at, oriented(cosine < 0.0, there.along)}, false});
  const HXL3_vec_3d way = there.from + there.at - here.from - here.at;
  here.along = unit(cross(*normal, here.along));
  there.along = unit(cross(other->along, oriented(cosine < 0.0, there.along)));
  here.is = there.is = shape::plane;
  // The sign comes from where the lines are, the length from what is stated: with a side of -4.9
  // and a gap of 5, the place moves by -5. A side that is tiny against the gap is too unclear to
  // choose by.
  const double side = dot(way, here.along);
  if (std::abs(side) < HXL3_clearly_less * *lines.gap) return {};
  here.at += std::copysign(*lines.gap, side) * here.along;
  return found;
}

void HXL3_known_places::note_asked(const tie& of) { asked_[joined(of.ends[0], of.ends[1])].push_back(of); }

bool HXL3_known_places::is_asked_again(const tie& of, const HXL3_implied& does_not_count) {
  if (of.by->is_dimension(HXL3_TANGENT) &&
      are_one(of.ends[0], *of.by->g_node_1(), of.ends[1], *of.by->g_node_2()))
    return true;
  return for_each_image({of.ends[0], of.ends[1], !is_angular(of)}, [&](const HXL3_common_place& each) {
    const auto before = asked_.find(joined(each.here, each.there));
    return before != asked_.end() && std::ranges::any_of(before->second, [&](const tie& other) {
             return other.by != of.by && !does_not_count.contains(other.by) && says_as_well(other, of);
           });
  });
}

bool HXL3_known_places::says_as_well(const tie& known, const tie& asked) {
  const bool is_contact = asked.by->is_dimension(HXL3_TANGENT);
  // Contacts are compared by their geometry alone, with places and sizes tested below.
  if (known.by->dimension_type() != asked.by->dimension_type() ||
      (!is_contact && (known.gap != asked.gap || known.angle != asked.angle)))
    return false;
  HXL3_g_node* const on_known[] = {known.by->g_node_1(), known.by->g_node_2()};
  HXL3_g_node* const on_asked[] = {asked.by->g_node_1(), asked.by->g_node_2()};
  // The ends may be given in either order, so both pairings are tried.
  for (const int first : {0, 1}) {
    if (is_angular(asked)) {
      const tie::end &here = asked.ends[first], &there = asked.ends[1 - first];
      // Both directions may be reversed, but not just one: if u and v enclose 30 degrees, so do -u
      // and -v, while -u and v enclose 150.
      if (dot(here.along, known.ends[0].along) * dot(there.along, known.ends[1].along) > 0.0 &&
          is_same_place({here, known.ends[0], false}) && is_same_place({there, known.ends[1], false}))
        return true;
      continue;
    }
    const auto is_one = [&](int end) {
      const int other = end == 0 ? first : 1 - first;
      return are_one(known.ends[end], *on_known[end], asked.ends[other], *on_asked[other]);
    };
    const auto is_touched = [&](int end) {
      const int other = end == 0 ? first : 1 - first;
      return is_contact && touches_both(known.ends[end], *on_known[end], asked.ends[other], *on_asked[other],
                                        *on_known[1 - end]);
    };
    // One end has to be the same geometry. Only the other may be merely touched, and only by a
    // contact.
    if ((is_one(0) && (is_one(1) || is_touched(1))) || (is_one(1) && is_touched(0))) return true;
  }
  return false;
}

// Round geometry has one axis, one centre and one size then.
bool HXL3_known_places::are_one(const tie::end& a, HXL3_g_node& on_a, const tie::end& b, HXL3_g_node& on_b) {
  using enum HXL3_g_node_type;
  const auto is_centred = [](const HXL3_g_node& g) { return g.geometry->declared_kind() == circle; };
  if (&on_a == &on_b) return true;
  if (on_a.geometry->declared_kind() != on_b.geometry->declared_kind() || !is_same_place({a, b}))
    return false;
  // For circles the centres are asked too, since circles of one size may sit at different heights
  // of one axis.
  return have_one_size(on_a, on_b) && (!is_centred(on_a) || is_same_place({{a.on, shape::point, a.at, {}},
                                                                           {b.on, shape::point, b.at, {}}}));
}

// A circle lies on the cylinder about it. What touches the one along the other touches both.
bool HXL3_known_places::touches_both(const tie::end& a, HXL3_g_node& on_a, const tie::end& b,
                                     HXL3_g_node& on_b, const HXL3_g_node& other) {
  using enum HXL3_g_node_type;
  const auto kind_a = on_a.geometry->declared_kind(), kind_b = on_b.geometry->declared_kind();
  // Each partner allows one direction only: a line that touches a cylinder may miss a circle on
  // it, while a plane that touches the cylinder meets the circle as well.
  const bool is_carried = (kind_a == circle && kind_b == cylinder &&
                           other.has_type(HXL3_kind_bit(line) | HXL3_kind_bit(circle))) ||
                          (kind_a == cylinder && kind_b == circle && other.has_type(HXL3_kind_bit(plane)));
  return is_carried && is_same_place({a, b}) && have_one_size(on_a, on_b);
}

bool HXL3_known_places::is_same_place(const HXL3_common_place& of) {
  // Places on one body can't move against each other, so their present position decides. Between
  // bodies only known relations count, even if the places happen to lie together now.
  if (of.here.on != of.there.on) return tell(of);
  return of.is_place ? HXL3_lie_together(of.here, of.there)
                     : HXL3_lie_parallel(of.here.along, of.there.along);
}

// Those that lie on each other, or keep theirs.
bool HXL3_known_places::have_one_size(HXL3_g_node& a, HXL3_g_node& b) const {
  return size_of(&a) == size_of(&b) || HXL3_have_one_size(a, b);
}

const HXL3_g_node* HXL3_known_places::size_of(const HXL3_g_node* round) const {
  for (auto next = sizes_.find(round); next != sizes_.end() && next->second != round;
       next = sizes_.find(round))
    round = next->second;
  return round;
}
