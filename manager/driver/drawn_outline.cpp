/*
 * Rates how badly a motion has spoilt a drawing in a plane, by comparing its present places with
 * those as drawn. Lines and circles are cut into sides between neighbouring corners, and points
 * and circles that belong to no side can count as holes. HXL3_distortion_of_outline() measures the
 * change of the sides first, and only below HXL3_broken_outline does it look for crossed sides,
 * turned centres, passed reference lines and holes run over. Geometry gives its drawn values while
 * an HXL3_as_drawn object lives, so present values have to be read before one is made.
 */
#include "driver/drawn_outline.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_set>

#include "foundation/thresholds.h"
#include "foundation/undoable.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"

namespace {

using kind = HXL3_g_node_type;
constexpr std::uint32_t line_or_circle = HXL3_kind_bit(kind::line) | HXL3_kind_bit(kind::circle);

// --- What belongs together ---

std::vector<HXL3_g_node*> find_joined(const HXL3_g_node& to, kind joined, HXL3_d_type by) {
  // A body joined by two such dimensions is listed twice, which is why greatest_distortion()
  // removes duplicates itself.
  std::vector<HXL3_g_node*> found;
  for (const HXL3_h_node& half : to.h_nodes) {
    HXL3_g_node* const other = half.d_node().other_end(&to);
    if (other->type == joined && half.d_node().is_dimension(by)) found.push_back(other);
  }
  return found;
}
std::vector<HXL3_g_node*> lines_through(const HXL3_g_node& point) {
  return find_joined(point, kind::line, HXL3_COINCIDENT);
}

// Along a line, or the angle around a circle.
double place_on(const HXL3_g_node& carrier, const HXL3_g_node& corner) {
  // Gives the present or the drawn place, depending on whether the caller has an HXL3_as_drawn
  // alive. Angles lie between -pi and pi, counted from the reference direction: with the axis
  // along z and the reference along x, a corner on +y is at pi / 2.
  const HXL3_geometry& g = *carrier.geometry;
  const HXL3_vec_3d offset = corner.geometry->position() - g.position();
  if (carrier.type == kind::line) return dot(offset, g.direction());
  return std::atan2(dot(offset, cross(g.direction(), g.reference_direction())),
                    dot(offset, g.reference_direction()));
}

// In their order as drawn. A circle that touches a line counts as a corner, unless points mark the ends of
// both.
std::vector<HXL3_g_node*> corners_on(const HXL3_g_node& carrier) {
  std::vector<HXL3_g_node*> corners = find_joined(carrier, kind::point, HXL3_COINCIDENT);
  if (corners.size() < 2 && carrier.type == kind::line)
    corners = find_joined(carrier, kind::circle, HXL3_TANGENT);
  // One corner makes no side. The upper limit leaves carriers with very many corners unmeasured.
  if (corners.size() < 2 || corners.size() > HXL3_few) return {};
  // Sorting by the drawn places keeps the order fixed whatever has moved since. A side whose ends
  // have passed each other on a line then shows as a negative length.
  const HXL3_as_drawn view;
  std::ranges::sort(corners, {}, [&](const HXL3_g_node* corner) { return place_on(carrier, *corner); });
  return corners;
}

// Two points on the same two lines have to meet where these cross.
bool have_to_meet(const HXL3_g_node& corner, const HXL3_g_node& other) {
  // A single common line is not enough, since the two ends of an ordinary side share one as well.
  const std::vector<HXL3_g_node*> lines = lines_through(corner), others = lines_through(other);
  return std::ranges::count_if(lines,
                               [&others](auto* line) { return std::ranges::count(others, line) > 0; }) > 1;
}

bool is_hole(const HXL3_g_node& drawn) {
  const auto has = [&drawn](kind joined, HXL3_d_type by) { return !find_joined(drawn, joined, by).empty(); };
  // A circle with points or tangent lines on it may be part of the outline. A point must be on no
  // line, have no ends around it, and be neither at the centre of a circle nor on one, so a hole's
  // centre point is not counted beside its circle.
  if (drawn.type == kind::circle) return !has(kind::point, HXL3_COINCIDENT) && !has(kind::line, HXL3_TANGENT);
  return drawn.type == kind::point && lines_through(drawn).empty() && HXL3_ends_around(drawn).empty() &&
         !has(kind::circle, HXL3_CONCENTRIC) && !has(kind::circle, HXL3_COINCIDENT);
}

// --- How much a side has changed ---

// 0 if the length hasn't changed, 1 for a side without length or an endless one, and more if it is reversed.
double distortion(double drawn, double now) { return now < drawn ? 1.0 - now / drawn : 1.0 - drawn / now; }

double greatest_distortion_on(const HXL3_g_node& carrier) {
  const std::vector<HXL3_g_node*> corners = corners_on(carrier);
  // A side between such corners may rightly shrink to nothing, so its length tells nothing, and
  // the carrier is left out as a whole.
  for (const HXL3_g_node* corner : corners)
    if (corner != corners.front() && have_to_meet(*corner, *corners.front())) return 0.0;
  const auto length_or_angle = [&carrier](const HXL3_g_node* from, const HXL3_g_node* to) {
    return place_on(carrier, *to) - place_on(carrier, *from);
  };
  double greatest = 0.0;
  for (std::size_t i = 1; i < corners.size(); ++i) {
    // The present length and radius are read before the view begins. The same calls below it give
    // the drawn ones.
    double now = length_or_angle(corners[i - 1], corners[i]);
    const double radius = carrier.geometry->radius();
    const HXL3_as_drawn view;
    double drawn = length_or_angle(corners[i - 1], corners[i]);
    if (carrier.type == kind::circle) {
      // Of both arcs between the corners the one that was shorter. Its angle now is the nearest to the drawn
      // one, so it is negative if the corners have passed each other.
      constexpr double full_turn = 2.0 * std::numbers::pi;
      // Corners drawn at -3 and 3 are 6 apart, and the remainder is -0.283, the short way round.
      // If they are 6.1 apart now, the sum below is -0.283 + 0.1 = -0.183, and with the sign of
      // the angle the arc becomes 0.183 times the radius, still positive.
      const double angle = std::remainder(drawn, full_turn);
      now = std::copysign(radius, angle) * (angle + std::remainder(now - angle, full_turn));
      drawn = carrier.geometry->radius() * std::abs(angle);
    }
    // Drawn 10 long, a side that is now 5 or 20 gives 0.5, and one at -5 gives 1.5. A side drawn
    // without length is skipped, since it would be the divisor.
    if (!HXL3_is_zero_length(drawn)) greatest = std::max(greatest, distortion(drawn, now));
  }
  return greatest;
}

double greatest_distortion(const std::vector<HXL3_g_node*>& moved) {
  std::vector<const HXL3_g_node*> carriers;  // among these bodies, or on which these lie
  for (const HXL3_g_node* body : moved) {
    if (body->has_type(line_or_circle)) carriers.push_back(body);
    if (body->type != kind::point) continue;
    // A moved point changes the sides on its carriers even where these have stayed in place.
    for (const kind joined : {kind::line, kind::circle})
      std::ranges::copy(find_joined(*body, joined, HXL3_COINCIDENT), std::back_inserter(carriers));
  }
  // A line may come up by itself and again for each of its moved points. Sorting brings equal
  // pointers together, so that it is measured once.
  std::ranges::sort(carriers);
  const auto duplicates = std::ranges::unique(carriers);
  carriers.erase(duplicates.begin(), duplicates.end());
  double greatest = 0.0;
  for (const HXL3_g_node* carrier : carriers) greatest = std::max(greatest, greatest_distortion_on(*carrier));
  return greatest;
}

// --- Whether anything has passed a side ---

// In the plane of the drawing.
struct flat_place {
  double x, y;
};
double cross_product(const flat_place& a, const flat_place& b) { return a.x * b.y - a.y * b.x; }
flat_place operator-(const flat_place& a, const flat_place& b) { return {a.x - b.x, a.y - b.y}; }

// A corner, or a hole with its radius.
struct mark {
  const HXL3_g_node* body;
  flat_place at;
  double radius;
};
struct edge {
  mark from, to;
  flat_place along;
  double square;  // of its length

  edge(const mark& start, const mark& end)
      : from(start), to(end), along(to.at - from.at), square(along.x * along.x + along.y * along.y) {}
  bool has_end(const mark& corner) const { return corner.body == from.body || corner.body == to.body; }
  // 1 to its left, -1 to its right, and 0 on it.
  int side_of(const mark& other) const {
    // The area is the distance from the side times its length, so the limit is a distance in
    // proportion to the length, and the result doesn't depend on the scale of the drawing.
    const double area = cross_product(along, other.at - from.at), least = HXL3_negligible * square;
    return area > least ? 1 : area < -least ? -1 : 0;
  }
  double distance_of(const mark& other) const {
    return std::abs(cross_product(along, other.at - from.at)) / std::sqrt(square);
  }
  bool is_beside(const mark& other) const {
    const flat_place offset = other.at - from.at;
    // The share is 0 at the start and 1 at the end. For a side from (0, 0) to (10, 0) and a mark
    // at (4, 3) it is 40 / 100 = 0.4, and the mark is 30 / 10 = 3 away, on the left. A side
    // without length gives 0 / 0, which fails both comparisons, so nothing is beside it.
    const double share = (offset.x * along.x + offset.y * along.y) / square;
    return share > -HXL3_negligible && share < 1.0 + HXL3_negligible;
  }
};

bool do_cross(const edge& a, const edge& b) {
  // Each must have the ends of the other strictly on both sides. An end that only touches gives 0,
  // and that is no crossing.
  return a.side_of(b.from) * a.side_of(b.to) < 0 && b.side_of(a.from) * b.side_of(a.to) < 0;
}

// As it was drawn, and now.
struct compared_mark {
  mark drawn, now;
  bool has_moved;
};
struct compared_side {
  compared_mark from, to;
  edge drawn, now;

  compared_side(const compared_mark& start, const compared_mark& end)
      : from(start), to(end), drawn(start.drawn, end.drawn), now(start.now, end.now) {}
  bool has_moved() const { return from.has_moved || to.has_moved; }
  bool has_on_same_side(const compared_mark& corner) const {
    return now.side_of(corner.now) == drawn.side_of(corner.drawn);
  }
};

bool has_passed(const compared_mark& corner, const compared_side& side) {
  // The mark has to be beside the side in both states. Otherwise one that went round its end, or
  // crossed its extension, would count as well.
  return side.now.side_of(corner.now) * side.drawn.side_of(corner.drawn) < 0 &&
         side.now.is_beside(corner.now) && side.drawn.is_beside(corner.drawn);
}
bool is_covered(const mark& hole, const edge& by) {
  // The side must reach noticeably into the hole, so one that merely touches it doesn't cover it.
  // With a radius of 0 this is never true, and such a hole can only be passed.
  return by.is_beside(hole) && by.distance_of(hole) < (1.0 - HXL3_noticeable) * hole.radius;
}
bool runs_over(const compared_side& side, const compared_mark& hole) {
  // A side that already covered the hole as drawn is not held against the motion.
  return has_passed(hole, side) || (is_covered(hole.now, side.now) && !is_covered(hole.drawn, side.drawn));
}

bool have_crossed(const compared_side& a, const compared_side& b) {
  // If no corner has changed sides, no crossing can be new and nothing can have been passed, so
  // the costlier tests are spared. Sides with a common end meet there anyway and are not compared.
  const bool is_nothing_passed = a.has_on_same_side(b.from) && a.has_on_same_side(b.to) &&
                                 b.has_on_same_side(a.from) && b.has_on_same_side(a.to);
  if (is_nothing_passed || a.now.has_end(b.now.from) || a.now.has_end(b.now.to)) return false;
  return (do_cross(a.now, b.now) && !do_cross(a.drawn, b.drawn)) || has_passed(a.from, b) ||
         has_passed(a.to, b) || has_passed(b.from, a) || has_passed(b.to, a);
}

class compared_outline {
 public:
  compared_outline(const HXL3_g_node& plane, const std::vector<HXL3_g_node*>& moved)
      : moved_(moved.begin(), moved.end()) {
    // Both states are projected on the same two axes, so that left and right mean the same in
    // each.
    complete_frame(plane.geometry->direction(), axes_[0], axes_[1]);
    const HXL3_drawn_outline outline = HXL3_find_outline(plane);
    // Every pair of sides is compared, so the work grows with the square of their number. Above
    // the limit sides and holes both stay empty, and both tests answer false.
    if (outline.sides.size() > HXL3_many) return;
    for (const HXL3_drawn_side& side : outline.sides)
      sides_.emplace_back(compare(*side.from), compare(*side.to));
    for (const HXL3_g_node* hole : outline.holes) holes_.push_back(compare(*hole));
  }

  // Arcs count as their chords.
  bool do_sides_cross() const {
    for (auto a = sides_.begin(); a != sides_.end(); ++a)
      for (auto b = a + 1; b != sides_.end(); ++b)
        if ((a->has_moved() || b->has_moved()) && have_crossed(*a, *b)) return true;
    return false;
  }
  bool do_run_over_holes() const {
    for (const compared_mark& hole : holes_)
      for (const compared_side& side : sides_)
        if ((hole.has_moved || side.has_moved()) && runs_over(side, hole)) return true;
    return false;
  }

 private:
  compared_mark compare(const HXL3_g_node& body) const {
    // This has to come before the view: the same call in the return statement gives the drawn
    // mark.
    const mark now = mark_of(body);
    const HXL3_as_drawn view;
    return {mark_of(body), now, moved_.contains(&body)};
  }
  mark mark_of(const HXL3_g_node& body) const {
    const HXL3_vec_3d at = body.geometry->position();
    return {&body, {dot(at, axes_[0]), dot(at, axes_[1])}, body.geometry->radius_or_none()};
  }

  const std::unordered_set<const HXL3_g_node*> moved_;
  HXL3_dir_3d axes_[2];
  std::vector<compared_side> sides_;
  std::vector<compared_mark> holes_;
};

// Whether the centre has gone to the other side of the chord, if both ends have the same distance from it.
bool has_turned_over(const HXL3_g_node& centre, const HXL3_dir_3d& normal) {
  const std::vector<HXL3_g_node*> ends = HXL3_ends_around(centre);
  for (std::size_t i = 1; i < ends.size(); ++i) {
    const auto offset = [&](std::size_t k) {
      return ends[k]->geometry->position() - centre.geometry->position();
    };
    // Equal distances are required in the present state, as the view begins only further down.
    if (!HXL3_is_zero_length(length(offset(i)) - length(offset(i - 1)))) continue;
    // The sine of the angle at the centre from one end to the next. Its sign tells on which side
    // of their chord the centre lies.
    const auto sine = [&] { return dot(cross(unit(offset(i - 1)), unit(offset(i))), normal); };
    const double now = sine();
    const HXL3_as_drawn view;
    // With the centre almost on the chord the sign means little, so both sines must be clearly
    // away from 0.
    if (now * sine() < 0.0 && std::min(std::abs(now), std::abs(sine())) > HXL3_nearly_parallel) return true;
  }
  return false;
}

bool has_passed_reference(const std::vector<HXL3_g_node*>& moved, const HXL3_dir_3d& normal) {
  struct moved_place {
    HXL3_vec_3d now, drawn;
  };
  std::vector<moved_place> places;
  for (const HXL3_g_node* body : moved) {
    // A line's position is merely some point on it, so it can't show whether the line has passed
    // anything.
    if (body->type == kind::line) continue;
    const HXL3_vec_3d now = body->geometry->position();
    const HXL3_as_drawn view;
    places.push_back({now, body->geometry->position()});
  }
  // Reference lines are not free to move, so one reading of their place serves for both states.
  return std::ranges::any_of(HXL3_reference_lines_of(moved), [&](const HXL3_g_node* line) {
    const HXL3_vec_3d on_line = line->geometry->position(),
                      across = cross(normal, line->geometry->direction());
    const auto distance_of = [&](const HXL3_vec_3d& place) {
      const double distance = dot(place - on_line, across);
      // A place on the line counts as on neither side. From 2 to -1 the product is negative and
      // the line was passed, but from 2 to 0 it was not.
      return HXL3_is_zero_length(distance) ? 0.0 : distance;
    };
    return std::ranges::any_of(places, [&distance_of](const moved_place& each) {
      return distance_of(each.now) * distance_of(each.drawn) < 0.0;
    });
  });
}

}  // namespace

// Null for other kinds of geometry, and for a body that lies on no plane. If there are several
// planes, the first one found is taken.
const HXL3_g_node* HXL3_drawing_plane_of(const HXL3_g_node& drawn) {
  if (drawn.type != kind::point && !drawn.has_type(line_or_circle)) return nullptr;
  for (const HXL3_h_node& half : drawn.h_nodes)
    if (const HXL3_g_node* const other = half.d_node().other_end(&drawn);
        half.d_node().is_dimension(HXL3_COINCIDENT) && other->geometry->is_plane())
      return other;
  return nullptr;
}

HXL3_drawn_outline HXL3_find_outline(const HXL3_g_node& plane) {
  HXL3_drawn_outline outline;
  for (const HXL3_h_node& half : plane.h_nodes) {
    HXL3_g_node* const drawn = half.d_node().other_end(&plane);
    if (drawn->has_type(line_or_circle)) {
      const std::vector<HXL3_g_node*> corners = corners_on(*drawn);
      // Corners 1, 2 and 3 give the sides 1-2 and 2-3. On a circle too, the last corner is not
      // joined to the first.
      for (std::size_t i = 1; i < corners.size(); ++i)
        outline.sides.push_back({drawn, corners[i - 1], corners[i]});
    }
    if (is_hole(*drawn)) outline.holes.push_back(drawn);
  }
  return outline;
}

std::vector<HXL3_g_node*> HXL3_ends_around(const HXL3_g_node& centre) {
  std::vector<HXL3_g_node*> ends = find_joined(centre, kind::point, HXL3_DISTANCE);
  // A point at a distance from the centre is an end only if a line goes through it, so points that
  // are merely dimensioned don't count.
  std::erase_if(ends, [](const HXL3_g_node* end) { return lines_through(*end).empty(); });
  return ends;
}

std::vector<HXL3_g_node*> HXL3_reference_lines_of(const std::vector<HXL3_g_node*>& bodies) {
  std::vector<HXL3_g_node*> lines;
  for (const HXL3_g_node* body : bodies)
    for (const HXL3_h_node& half : body->h_nodes) {
      HXL3_g_node* const other = half.d_node().other_end(body);
      // Only lines that can't move serve as a reference. A line met through several bodies is
      // listed once.
      if (other->type == kind::line && !HXL3_free_body_of(*other) && std::ranges::count(lines, other) == 0)
        lines.push_back(other);
    }
  return lines;
}

double HXL3_distortion_of_outline(const std::vector<HXL3_g_node*>& bodies) {
  std::vector<HXL3_g_node*> moved;
  const HXL3_g_node* plane = nullptr;
  for (HXL3_g_node* body : bodies) {
    const HXL3_g_node* const own_plane = HXL3_drawing_plane_of(*body);
    // Bodies outside a drawing or still in their place have no part in this. If no others are
    // left, the result is 0.
    if (!own_plane || !body->geometry->has_changed()) continue;
    moved.push_back(body);
    // The last plane found serves for all, so the moved bodies are expected to share one.
    plane = own_plane;
  }
  if (!plane) return 0.0;
  const double greatest = greatest_distortion(moved);
  // Nothing below could make the verdict worse than broken, so the comparison of sides is spared.
  if (greatest >= HXL3_broken_outline) return greatest;
  const HXL3_dir_3d normal = plane->geometry->direction();
  const auto is_turned = [&normal](const HXL3_g_node* body) {
    return body->type == kind::point && has_turned_over(*body, normal);
  };
  const compared_outline outline(*plane, moved);
  if (std::ranges::any_of(moved, is_turned) || outline.do_sides_cross()) return HXL3_broken_outline;
  // The fixed value replaces the measured distortion, which is returned only if no test has found
  // anything.
  return has_passed_reference(moved, normal) || outline.do_run_over_holes() ? HXL3_misplaced_outline
                                                                            : greatest;
}
