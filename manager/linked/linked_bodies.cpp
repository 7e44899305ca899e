/*
 * Gathers bodies with the constraints, variables, equations and radii on them into one group, and
 * answers questions about it: whether it holds, how large it is, how far it has moved and whether
 * it hangs on others. Constraints name single geometries, so their ends are first traced to
 * bodies, where a member stands for its set and fixed geometry for none. Most group queries build
 * on that step. Whatever moves a set here changes the set's own geometry first and lets its free
 * members follow afterwards, so measurements belong after both steps.
 */
#include "linked/linked_bodies.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "foundation/bounding_box.h"
#include "foundation/eq_elt.h"
#include "model/dimension_data.h"
#include "model/relations.h"
#include "nodes/body_axes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

namespace {

// The point lies at a parameter of the curve.
bool ties_point_to_spline(const HXL3_d_node& d) { return d.is_internal() && d.has_fixed_p_node; }

}  // namespace

// Entries stay null where a constraint has fewer than three ends. Only the first two are put in
// order: bodies numbered 7 and 3 come back as 3, 7, while a third keeps its place.
std::array<HXL3_g_node*, 3> HXL3_ends_of(const HXL3_d_node& d) {
  std::array<HXL3_g_node*, 3> ends{};
  d.g_nodes(3, ends.data(), nullptr);
  // The older body comes first, whichever end was picked first.
  const auto age = [](HXL3_g_node* end) { return end->set_or_self()->number; };
  if (ends[0] && ends[1] && age(ends[1]) < age(ends[0])) std::swap(ends[0], ends[1]);
  return ends;
}

// Fixedness is asked of the node itself before going to its set, so a fixed member gives null even
// when other members of that set are free.
HXL3_g_node* HXL3_free_body_of(HXL3_basic_g_node& node) {
  HXL3_g_node* g = node.as_any_g_node();
  if (!g || g->is_fixed()) return nullptr;
  return g->set_or_self();
}

// Fixed ends are dropped, so the result can be empty. A body that holds two of the ends is listed
// twice.
HXL3_bodies_there HXL3_free_bodies_at(HXL3_d_node& d) {
  HXL3_bodies_there bodies;
  for (HXL3_g_node* end : HXL3_ends_of(d))
    if (HXL3_g_node* body = end ? HXL3_free_body_of(*end) : nullptr) bodies.push_back(body);
  return bodies;
}

bool HXL3_is_asked(HXL3_d_node& d) {
  return !d.is_internal() || d.is_dependence() || ties_point_to_spline(d);
}

// Looks at members only: a single body that is fixed itself gives false.
bool HXL3_has_fixed_member(HXL3_g_node* body) {
  if (const HXL3_set_g_node* set = body->as_set_g_node())
    for (const HXL3_si_node& entry : set->member_list)
      if (entry.member.is_fixed()) return true;
  return false;
}

// Both ends must exist. A point coincident with a plane counts, but a point at a distance from a
// plane does not.
bool HXL3_is_about_points(const HXL3_d_node& d) {
  const auto is_point = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::point; };
  const int points = int{is_point(d.g_node_1())} + int{is_point(d.g_node_2())};
  return points == 2 || (points == 1 && d.is_dimension(HXL3_COINCIDENT));
}

// Ends are sorted by address, so the order in which they were picked makes no difference. The
// order of the tests matters: the values are read before they are compared, and sides are asked
// for the ends of one constraint only once both are known to have the same ends. Values must agree
// exactly, without tolerance.
bool HXL3_are_duplicates(const HXL3_d_node& a, const HXL3_d_node& b) {
  const auto ends = [](const HXL3_d_node& d) {
    std::array<HXL3_g_node*, 3> sorted = HXL3_ends_of(d);
    std::ranges::sort(sorted);
    return sorted;
  };
  const auto senses = [](const HXL3_d_node& d) {
    const HXL3_dimension_data* data = d.dimension_data();
    return data ? std::pair(data->alignment(), data->surface_orientation())
                : std::pair(HXL3_ALIGNMENT_NOT_SPECIFIED, HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED);
  };
  const auto is_side_alike = [&](const HXL3_g_node* end) {
    return a.half_space_of(*end) == b.half_space_of(*end);
  };
  double value_a = 0.0, value_b = 0.0;
  return a.dimension_type() == b.dimension_type() && a.stated_value(value_a) == b.stated_value(value_b) &&
         value_a == value_b && ends(a) == ends(b) && senses(a) == senses(b) &&
         std::ranges::all_of(a.ends(), is_side_alike);
}

void HXL3_let_members_follow(std::span<HXL3_g_node* const> bodies) {
  for (HXL3_g_node* body : bodies)
    if (HXL3_set_g_node* set = body->as_set_g_node()) set->rebase_free_members();
}

// Entries are appended without a search for duplicates.
void HXL3_linked_bodies::add(const HXL3_linked_bodies& more) {
  const auto append = [](auto& to, const auto& from) { to.insert(to.end(), from.begin(), from.end()); };
  append(bodies, more.bodies);
  append(constraints, more.constraints);
  append(variables, more.variables);
  append(equations, more.equations);
  if (radii && more.radii)
    append(*radii, *more.radii);
  else
    radii.reset();  // all radii of one part count
}

void HXL3_linked_bodies::add_with_constraints(HXL3_g_node& body) {
  bodies.push_back(&body);
  HXL3_for_each_d_node_on(body, [this](HXL3_d_node& d) { constraints.push_back(&d); });
}

// A missing list means that every radius counts, while an empty one means that none does.
bool HXL3_linked_bodies::asks_for(const HXL3_r_node& radius) const {
  return !radii || std::ranges::find(*radii, &radius) != radii->end();
}

// Radii linked to a variable are passed over. Null means that nothing is asked directly of this
// geometry's radius.
HXL3_r_node* HXL3_linked_bodies::radius_asked_of(const HXL3_g_node& g) const {
  for (HXL3_hr_node& entry : g.radius_entries)
    if (asks_for(entry.r_node) && !entry.r_node.variable_link) return &entry.r_node;
  return nullptr;
}

bool HXL3_linked_bodies::hold() const {
  const auto has_its_radius = [this](const HXL3_g_node* body) {
    for (const HXL3_hr_node& entry : body->radius_entries) {
      if (asks_for(entry.r_node) && !entry.r_node.is_satisfied()) return false;
    }
    return true;
  };
  // A constraint driven by a variable counts only when the group has variables of its own or the
  // variable is already determined; otherwise its number is not known yet and the group doesn't
  // hold.
  const auto is_met = [this](const HXL3_d_node* d) {
    const bool has_value = !d->variable_link || !variables.empty() || d->variable_node()->is_determined;
    return has_value && d->is_satisfied();
  };
  return std::ranges::all_of(constraints, is_met) && std::ranges::all_of(bodies, has_its_radius) &&
         std::ranges::all_of(equations, &HXL3_e_node::is_satisfied);
}

bool HXL3_linked_bodies::are_joined_to_others() const {
  const std::unordered_set<const HXL3_g_node*> own(bodies.begin(), bodies.end());
  // A fixed end has no free body, and null is not among the group's own, so being tied to fixed
  // geometry counts as joined too.
  const auto is_other = [&own](HXL3_g_node* end) { return end && !own.contains(HXL3_free_body_of(*end)); };
  return std::ranges::any_of(bodies, HXL3_has_fixed_member) ||
         std::ranges::any_of(constraints, [&](const HXL3_d_node* d) {
           return std::ranges::any_of(HXL3_ends_of(*d), is_other);
         });
}

void HXL3_put(HXL3_g_node& body, const HXL3_geometry_change& place) {
  body.geometry->set_change(place);
  if (HXL3_set_g_node* const set = body.as_set_g_node()) set->rebase_free_members();
}

void HXL3_move_rigidly(std::span<HXL3_g_node* const> bodies, const HXL3_transform_3d& motion) {
  for (HXL3_g_node* body : bodies) body->geometry->apply_current(motion);
  HXL3_let_members_follow(bodies);
}

// Adds the longest shift of a member's position to the way of a point at half the size from the
// centre. A quarter turn about z moves the x and y axes by 1.414 each and z not at all, so the
// root below gives 0.707 * 2 = 1.414; with size 10 that adds 7.07.
double HXL3_motion_length(const HXL3_transform_3d& motion, HXL3_g_node& body, double size) {
  double moved = 0.0, turned = 0.0;
  HXL3_for_each_in_body(body, [&](const HXL3_g_node& g) {
    const HXL3_vec_3d at = g.geometry->position();
    if (g.type != HXL3_g_node_type::set) moved = std::max(moved, distance(at, motion.apply_to_point(at)));
  });
  const auto turn = [&motion](const HXL3_vec_3d& now) { return distance(motion.apply_to_vector(now), now); };
  if (body.as_set_g_node() || body.type == HXL3_g_node_type::sweep_surface)
    // The change of a direction that is perpendicular to the axis of rotation, in any coordinate system.
    turned = std::sqrt(0.5) * std::hypot(turn({1, 0, 0}), turn({0, 1, 0}), turn({0, 0, 1}));
  else if (body.geometry->has_direction() || HXL3_has_evaluated_axis(*body.geometry))
    turned = turn(body.geometry->direction());  // about which no rotation is seen
  return moved + 0.5 * size * turned;
}

double HXL3_total_motion(std::span<HXL3_g_node* const> bodies, double size) {
  double total = 0.0;
  for (HXL3_g_node* body : bodies)
    total += HXL3_motion_length(body->geometry->current_transform(), *body, size);
  return total;
}

double HXL3_linked_bodies::greatest_motion(double size) const {
  double greatest = 0.0;
  for (HXL3_g_node* body : bodies)
    greatest = std::max(greatest, HXL3_motion_length(body->geometry->current_transform(), *body, size));
  return greatest;
}

// Takes back the shift of each body's centroid but keeps its turn. A body that turned while its
// centroid went from 0 to 5 along x is moved by -5 and stays turned. Bodies with a fixed member
// are left alone, since a shift would pull them off it.
void HXL3_linked_bodies::slide_back() const {
  for (HXL3_g_node* body : bodies) {
    if (HXL3_has_fixed_member(body)) continue;
    const HXL3_vec_3d now = body->centroid();
    const HXL3_vec_3d before = body->geometry->current_transform().inverse().apply_to_point(now);
    body->geometry->apply_current(HXL3_transform_3d::translation_between(now, before));
  }
  HXL3_let_members_follow(bodies);
}

// With no constraints at all the condition holds too, and the model's axes are returned.
std::optional<HXL3_main_axes> HXL3_linked_bodies::axes_of_faces() const {
  const auto joins_faces = [](const HXL3_d_node* d) {
    return d->g_node_1()->geometry->is_plane() && d->g_node_2()->geometry->is_plane();
  };
  if (!std::ranges::all_of(constraints, joins_faces)) return {};
  return HXL3_axes_of_model();
}

namespace {

// `extend` adds a geometry to the box.
double size_of_ends(const HXL3_linked_bodies& linked,
                    void (HXL3_geometry::*extend)(HXL3_bounding_box&) const) {
  const std::optional<HXL3_main_axes> along = linked.axes_of_faces();
  const auto box_of_ends = [&](auto counts) {
    HXL3_bounding_box box(along ? *along : HXL3_current_graph().reference_axes);
    for (const HXL3_d_node* d : linked.constraints)
      for (HXL3_g_node* end : d->ends()) {
        if (!counts(*end)) continue;
        if (along)
          box.extend(end->geometry->position());
        else
          (*end->geometry.*extend)(box);
      }
    return box;
  };
  // The point of a known plane may lie anywhere in it.
  const HXL3_bounding_box near =
      box_of_ends([](HXL3_g_node& end) { return !end.geometry->is_plane() || HXL3_free_body_of(end); });
  // Known planes are left out at first. If what remains has no extent, as with one free point
  // against a known plane, all ends are measured instead.
  return HXL3_characteristic_length(near.largest_extent() > HXL3_linear_resolution()
                                        ? near
                                        : box_of_ends([](const HXL3_g_node&) { return true; }));
}

}  // namespace

// Where axes_of_faces gives axes, this and the next method return the same, because then only
// positions enter the box.
double HXL3_linked_bodies::size() const { return size_of_ends(*this, &HXL3_geometry::bounding_box); }
double HXL3_linked_bodies::size_without_walls() const {
  return size_of_ends(*this, &HXL3_geometry::add_to_size);
}

// Constraints with fewer than two free ends don't count. Distances 4 and 8 give 6; without any
// pair the result is 0, as the divisor is at least 1.
double HXL3_linked_bodies::mean_neighbour_distance() const {
  double sum = 0.0;
  int count = 0;
  for (HXL3_d_node* d : constraints)
    if (const HXL3_bodies_there joined = HXL3_free_bodies_at(*d); joined.size() > 1) {
      sum += distance(joined.front()->centroid(), joined.back()->centroid());
      ++count;
    }
  return sum / std::max(1, count);
}

// Signs are dropped, so -12 and 5 give 12. Angles are left out because they are no lengths.
double HXL3_linked_bodies::longest_asked() const {
  double longest = 0.0, asked = 0.0;
  for (const HXL3_d_node* d : constraints)
    if (!d->is_purely_angular() && d->stated_value(asked)) longest = std::max(longest, std::abs(asked));
  return longest;
}

namespace {

bool has_driven_radius(HXL3_g_node* body) {
  if (!body->radius_free()) return false;
  for (const HXL3_hr_node& entry : body->radius_entries)
    if (entry.r_node.variable_link) return true;
  return false;
}

}  // namespace

// Stricter than hold() about variables: having them in the group is not enough, each one that
// drives a constraint must be determined already.
bool HXL3_linked_bodies::can_be_placed() const {
  const auto is_plain = [&](const HXL3_d_node* d) {
    return (!d->variable_link || d->variable_node()->is_determined) && !ties_point_to_spline(*d);
  };
  return std::ranges::all_of(constraints, is_plain) && std::ranges::none_of(bodies, has_driven_radius);
}

bool HXL3_may_have_any_radius(HXL3_basic_g_node& node) {
  HXL3_g_node* g = node.as_any_g_node();
  return g && g->may_have_any_radius();
}
// The second radius is read only if the first geometry has one. A free radius on either side gives
// false even when both are equal now, since it may still change.
bool HXL3_have_one_size(HXL3_g_node& a, HXL3_g_node& b) {
  return !a.geometry->has_radius() ||
         (!a.radius_free() && !b.radius_free() && a.geometry->radius() == b.geometry->radius());
}
