/*
 * Works out where geometry has to lie from the known geometry that it touches, and checks a place
 * against constraints. Contacts are filtered and sorted by how much they say; then either one of
 * them gives the whole place, or two or three independent ones define it together. A fit carries
 * the geometry made and the nodes it was made from, so that callers can tell which contacts were
 * used. An empty fit means that the contacts don't settle the place.
 */
#include "preproc/fixed/fitting.h"

#include <algorithm>
#include <cmath>

#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

using kind = HXL3_g_node_type;

namespace {

using nodes = std::vector<HXL3_g_node*>;

bool is_point(const HXL3_g_node& node) { return node.geometry->centre_kind() == kind::point; }
bool is_line(const HXL3_g_node& node) { return node.geometry->surface_centre_kind() == kind::line; }

// Those that say most come first.
nodes contacts_of_type(std::span<const HXL3_incidence> contacts, auto accepts) {
  // Circles come first, then lines, points and the rest, each in the order of the contacts. The
  // functions below depend on this when they look only at the first node or split the list where
  // the points end.
  nodes accepted;
  for (const auto& [node, constraint] : contacts)
    if (accepts(*node, *constraint)) accepted.push_back(node);
  std::ranges::stable_sort(accepted, {}, [](const HXL3_g_node* node) {
    return node->type == kind::circle ? 0 : is_line(*node) ? 1 : is_point(*node) ? 2 : 3;
  });
  return accepted;
}

struct choice {
  HXL3_g_node* node = nullptr;
  double quality = 0.0;
};

// The node that defines a geometry best.
choice best_of(const nodes& among, auto quality_with) {
  // Starts from the angular resolution, so candidates that are nearly dependent on the others are
  // refused, and the node stays null if there is nothing better. Among equals the first wins.
  choice best{nullptr, HXL3_angular_resolution()};
  for (HXL3_g_node* node : among)
    if (const double quality = quality_with(node->geometry.get()); quality > best.quality)
      best = {node, quality};
  return best;
}

// From one, two or three of the nodes. What starts with one of them can go on with any others that are
// independent of it, so each kind need be tried only once.
template <typename Internal>
HXL3_fit define_from(const nodes& among) {
  Internal made;
  // Defines the geometry once more, because the trials leave it as the last candidate made it, not
  // as the best one did.
  const auto fit = [&](HXL3_g_node* first, HXL3_g_node* second = nullptr, HXL3_g_node* third = nullptr) {
    made.define(first->geometry.get(), second ? second->geometry.get() : nullptr,
                third ? third->geometry.get() : nullptr);
    return HXL3_fit{std::make_unique<Internal>(made), {first, second, third}};
  };
  const HXL3_g_node* tried = nullptr;
  for (HXL3_g_node* first : among) {
    if (tried && tried->geometry->centre_kind() == first->geometry->centre_kind()) continue;
    tried = first;
    const HXL3_geometry* a = first->geometry.get();
    const auto with_second = [&](const HXL3_geometry* b) { return made.define(a, b); };
    // Two are enough, for instance two points for a line.
    if (const choice second = best_of(among, with_second); second.node) return fit(first, second.node);

    HXL3_internal_line line;
    // If no pair is enough, the second is chosen by how well it makes a line with the first, and a
    // third completes that. Three points give a plane in this way, and three planes a point.
    const auto across = [&](const HXL3_geometry* b) { return line.define(a, b); };
    const choice second = best_of(among, across);
    // Nothing here is independent of the first, so the next kind is tried.
    if (!second.node) continue;
    const auto with_third = [&](const HXL3_geometry* c) {
      return made.define(a, second.node->geometry.get(), c);
    };
    if (const choice third = best_of(among, with_third); third.node)
      return fit(first, second.node, third.node);
  }
  return {};
}

template <typename Internal>
HXL3_fit copy_of(HXL3_g_node* node) {
  Internal made;
  made.define(node->geometry.get());
  return {std::make_unique<Internal>(made), {node}};
}

// Whether only one place on the axis of the circle lies on the other geometry, too.
bool crosses_axis(const HXL3_g_node& circle, const HXL3_g_node& other) {
  // The direction of a plane is its normal, so an axis that runs along the plane has a cosine of
  // zero and doesn't cross it.
  const HXL3_geometry &axis = *circle.geometry, &g = *other.geometry;
  return g.is_plane() ? !HXL3_is_zero_angle(HXL3_direction_cosine(axis, g))
                      : !HXL3_directions_parallel(axis, g);
}

HXL3_fit fit_point(std::span<const HXL3_incidence> contacts) {
  const nodes centres =
      contacts_of_type(contacts, [](const HXL3_g_node&, const HXL3_d_node& d) { return d.is_concentric(); });
  // A concentric point settles the place alone, whatever else is there.
  for (HXL3_g_node* node : centres)
    if (is_point(*node)) return copy_of<HXL3_internal_point>(node);
  // Circles are sorted to the front, so the first node tells whether there are any.
  if (centres.empty() || centres.front()->type != kind::circle)
    return define_from<HXL3_internal_point>(centres);
  // It may be anywhere on the axis of a circle, unless something else holds it at the centre.
  const auto other = std::ranges::find_if(
      centres, [&](const HXL3_g_node* node) { return crosses_axis(*centres.front(), *node); });
  if (other == centres.end()) return {};
  HXL3_fit fit = copy_of<HXL3_internal_point>(centres.front());
  // The place is the centre of the circle alone, but the other node is named too, since without it
  // the point could slide along the axis.
  fit.defined_by[1] = *other;
  return fit;
}

HXL3_fit fit_plane(std::span<const HXL3_incidence> contacts, HXL3_g_node* direction) {
  // A circle that is only concentric tells where its axis is, not that it lies in the plane, so it
  // has to be coincident to count.
  const nodes contained = contacts_of_type(contacts, [](const HXL3_g_node& node, const HXL3_d_node& d) {
    return d.is_coincident() || (d.is_concentric() && node.type != kind::circle);
  });
  for (HXL3_g_node* node : contained)
    if (node->type == kind::plane || node->type == kind::circle) return copy_of<HXL3_internal_plane>(node);
  if (!direction) return define_from<HXL3_internal_plane>(contained);
  HXL3_internal_plane made;
  // With the normal given, one contained node is enough. The first that makes a usable plane is
  // taken; a zero quality means that it doesn't.
  for (HXL3_g_node* node : contained)
    if (!HXL3_is_zero_angle(made.define(node->geometry.get(), direction->geometry.get(), nullptr,
                                        HXL3_internal_plane::variant::normal)))
      return {std::make_unique<HXL3_internal_plane>(made), {node, direction}};
  return {};
}

// Only another circle that coincides with this one fixes centre, axis and radius at once.
HXL3_fit fit_circle(const HXL3_g_node& circle, std::span<const HXL3_incidence> contacts) {
  for (const auto& [node, constraint] : contacts)
    if (node->type == circle.type && constraint->is_dimension(HXL3_COINCIDENT))
      return {std::make_unique<HXL3_internal_circle>(HXL3_cir_3d(*node->geometry)), {node}};
  return {};
}

HXL3_fit fit_line(std::span<const HXL3_incidence> contacts, HXL3_g_node* direction) {
  const nodes centres = contacts_of_type(contacts, [](const HXL3_g_node& node, const HXL3_d_node& d) {
    return d.is_concentric() && node.type != kind::circle;
  });
  for (HXL3_g_node* node : centres)
    if (is_line(*node)) return copy_of<HXL3_internal_line>(node);
  // Lines have been dealt with and circles were left out, so a point comes first if there is one.
  if (direction && !centres.empty() && is_point(*centres.front())) {
    HXL3_internal_line made;
    made.define(centres.front()->geometry.get(), direction->geometry.get());
    return {std::make_unique<HXL3_internal_line>(made), {centres.front(), direction}};
  }
  // Through points or in planes: a point in a plane tells nothing.
  const auto planes = std::ranges::find_if(centres, [](const HXL3_g_node* node) { return !is_point(*node); });
  // Points are sorted before planes, so both parts are unbroken ranges. Two points are tried
  // first, then the line in which two planes meet.
  HXL3_fit through_points = define_from<HXL3_internal_line>({centres.begin(), planes});
  return through_points ? std::move(through_points)
                        : define_from<HXL3_internal_line>({planes, centres.end()});
}

}  // namespace

// A known direction only helps lines and planes; points and circles are fitted without it.
HXL3_fit HXL3_fit_to_contacts(const HXL3_g_node& node, std::span<const HXL3_incidence> contacts,
                              HXL3_g_node* direction) {
  switch (node.geometry->surface_centre_kind()) {
    case kind::point: return fit_point(contacts);
    case kind::line: return fit_line(contacts, direction);
    case kind::plane: return fit_plane(contacts, direction);
    case kind::circle: return fit_circle(node, contacts);
    default: return {};
  }
}

// Far ends, if given, replace the owners of the partners, one for each half in the same order.
// Without any halves the answer is true.
bool HXL3_meets_constraints(const HXL3_geometry& geometry, std::span<HXL3_h_node* const> halves,
                            std::span<HXL3_g_node* const> far_ends) {
  const auto meets = [&](const HXL3_h_node& half, const HXL3_g_node& far) {
    const HXL3_d_node& d = half.d_node();
    const double asked = d.dimension_data()->value();
    if (d.is_angle_like()) {
      const double cosine = d.is_dimension(HXL3_PARALLEL)        ? 1.0
                            : d.is_dimension(HXL3_PERPENDICULAR) ? 0.0
                                                                 : std::abs(std::cos(asked));
      // Either sense will do: for 120 degrees asked, the cosine is 0.5, and 60 degrees measured
      // pass as well.
      return HXL3_is_zero_angle(std::abs(HXL3_direction_cosine(geometry, *far.geometry)) - cosine);
    }
    double measured = 0.0;
    HXL3_closest_distance(geometry, *far.geometry, measured, d.can_solve_end(*half.owner()),
                          d.can_solve_end(far));
    // Anything but a distance has to measure zero. The sign of a distance is dropped, so the side
    // on which the geometry lies isn't checked.
    return HXL3_equal_lengths(measured, d.is_dimension(HXL3_DISTANCE) ? std::abs(asked) : 0.0);
  };
  for (std::size_t i = 0; i < halves.size(); ++i)
    if (!meets(*halves[i], far_ends.empty() ? *halves[i]->partner()->owner() : *far_ends[i])) return false;
  return true;
}
