/*
 * Sorts the constraints on a geometry into those that place it and those that are checked once it
 * stands in its place. The constructor fills both lists, for the code centre_and_radius from the
 * node's own halves, otherwise from the two trees, whose lists must be complete by then. After
 * that, defer moves over what follows from the rest, prefer_deferred exchanges constraints for
 * equivalent ones in the other list, and drop_angular strips both lists. The lists hold pointers
 * to half edges that belong to the graph, and the same half is meant to stand in one list at a
 * time.
 */
#include "graph/resolve/placing_constraints.h"

#include <algorithm>
#include <vector>

#include "foundation/mark.h"
#include "graph/resolve/resolving_trees.h"
#include "nodes/dimensions/d_node.h"

using half_edges = HXL3_ptr_array<HXL3_h_node>;
using kind = HXL3_g_node_type;

HXL3_placing_constraints::HXL3_placing_constraints(HXL3_g_node& node, HXL3_resolution_code code,
                                                   HXL3_resolving_sctree& centre_tree,
                                                   HXL3_resolving_partree& parallel_tree)
    : splits_direction(HXL3_splits_direction(code) && node.geometry->has_direction()), node_(node) {
  if (code == HXL3_resolution_code::centre_and_radius) {
    for (HXL3_h_node& half : node.h_nodes) {
      // Stopping here relies on the order of the halves: those that are used stand behind the open
      // and pending ones. A half that is neither open nor used goes to `deferred`.
      if (half.state() == HXL3_h_state::used) break;
      if (!half.d_node().can_solve_end(node)) (half.is_open() ? placing : deferred).append(&half);
    }
    return;
  }
  // What is parallel has its angles in common, unless the direction is placed apart.
  const bool shares_angles = HXL3_resolves_relatives(code) && !splits_direction &&
                             node.geometry->has_direction() && parallel_tree.takes_fewer_than(3);
  // Copies the constraints of one sort, angular or not, from a tree: its open ones place the
  // geometry, its pending ones were put off before and stay deferred. Shared parameters go into
  // neither list.
  const auto take = [&](HXL3_tree& tree, bool angular) {
    const auto take_from = [angular](const half_edges& from, half_edges& to) {
      for (HXL3_h_node* half : from)
        if (half->d_node().is_purely_angular() == angular &&
            !half->d_node().is_dimension(HXL3_SHARED_PARAMETER))
          to.append(half);
    };
    take_from(tree.open_list, placing);
    take_from(tree.pending_list, deferred);
  };
  // Each sort is taken from one tree, so a constraint found in both trees is not listed twice. The
  // parallel tree supplies the angular ones where parallel geometry shares them.
  take(centre_tree, false);
  take(shares_angles ? static_cast<HXL3_tree&>(parallel_tree) : centre_tree, true);
}

void HXL3_placing_constraints::drop_angular() {
  for (half_edges* halves : {&placing, &deferred})
    halves->remove_if([](const HXL3_h_node* half) { return half->d_node().is_purely_angular(); });
}

// --- Constraints that follow from others ---

namespace {

HXL3_g_node& end_of(const HXL3_h_node& half) { return *half.partner()->owner(); }

// A sphere counts as a point because its centre is what lies on an axis.
bool is_point_like(const HXL3_g_node& node) { return node.type == kind::point || node.type == kind::sphere; }

// Of three axes that a point lies on, two are enough: those that cross best.
HXL3_h_node* find_spare_axis(const std::vector<HXL3_h_node*>& to_axes) {
  // Each row names the two axes to compare and then the one to spare: {1, 2, 0} compares axes 1
  // and 2 and would leave out 0.
  constexpr int pairs[][3] = {{0, 1, 2}, {1, 2, 0}, {2, 0, 1}};  // and who is left out
  const auto direction = [&](int i) { return end_of(*to_axes[i]).geometry->direction(); };
  // Parallel axes do not cross in a single point, so one of the pair can go: the first if it
  // belongs to a circle, otherwise the second.
  for (const auto& [i, j, rest] : pairs)
    if (parallel(direction(i), direction(j)))
      return to_axes[end_of(*to_axes[i]).type == kind::circle ? i : j];
  // No pair crosses better than at a right angle, so the third axis is spare without any
  // measuring.
  for (const auto& [i, j, rest] : pairs)
    if (end_of(*to_axes[i]).is_perpendicular(end_of(*to_axes[j]))) return to_axes[rest];

  const double tolerance = HXL3_angular_resolution();
  double best = -1.0;
  int spare = 0;
  for (const auto& [i, j, rest] : pairs) {
    const double sine = length(cross(direction(i), direction(j)));
    // The largest sine wins, but a later pair also replaces the best when it falls short by less
    // than the tolerance. With sines 0.5, 0.9 and 0.7 and a small tolerance, the second pair is
    // kept and axis 0 is spare. Since `best` starts at -1, the first pair is taken in any case.
    if (best - sine >= tolerance) continue;
    best = sine;
    spare = rest;
  }
  return to_axes[spare];
}

// Returns the halves in `placing` that can be put off, or none. Three situations are known: a
// cylinder with two contacts, a point or sphere with three, and a line or cylinder with at least
// one constraint in `centres`. The tests below are a chain, so a constraint is counted in the
// first group that fits and in no other.
std::vector<HXL3_h_node*> find_deferrable(const HXL3_g_node& node, const half_edges& placing) {
  std::vector<HXL3_h_node*> centres, contacts;  // by which a point is on the axis; that put it on an axis
  int rotations = 0;
  for (HXL3_h_node* half : placing) {
    const HXL3_d_node& d = half->d_node();
    const HXL3_g_node& end = end_of(*half);
    if (d.is_dimension(HXL3_PARALLEL) || d.is_dimension(HXL3_PERPENDICULAR))
      rotations += d.direction_dof();
    else if ((d.is_concentric() && is_point_like(end)) ||
             (node.type == kind::circle && d.is_coincident() && end.type == kind::point))
      centres.push_back(half);
    else if ((d.is_coincident() && end.geometry->is_curve()) ||
             (d.is_concentric() && end.type == kind::cylinder))
      contacts.push_back(half);
  }

  const bool is_cylinder = node.type == kind::cylinder;
  // Of two contacts the one with a circle stays and the other is spare. Without a circle among
  // them nothing is deferred, and the search by centres further down is not reached either.
  if (is_cylinder && contacts.size() == 2) {
    if (end_of(*contacts[0]).type == kind::circle) return {contacts[1]};
    if (end_of(*contacts[1]).type == kind::circle) return {contacts[0]};
    return {};
  }
  if (is_point_like(node) && contacts.size() == 3) return {find_spare_axis(contacts)};
  if ((node.type != kind::line && !is_cylinder) || centres.empty()) return {};

  const auto is_spare = [&](const HXL3_h_node* half) {
    const HXL3_d_node& d = half->d_node();
    if (centres.size() == 1)
      return half != centres[0] && d.is_coincident() && end_of(*half).geometry->is_surface();
    // Where parallel and perpendicular constraints already take two degrees of freedom from the
    // direction, one centre fixes the rest. So the first centre stays, together with whatever
    // constrains the direction.
    if (rotations >= 2) return half != centres[0] && !d.constrains_direction();
    // Otherwise two centres fix the axis, and everything beyond them is spare. For a line with
    // centres P and Q and a plane that holds it, P and Q stay and the plane is deferred.
    return half != centres[0] && half != centres[1];
  };
  const auto lies_on = [](const HXL3_h_node* half, kind type) {
    return half->d_node().is_coincident() && end_of(*half).type == type;
  };
  std::vector<HXL3_h_node*> found;
  bool lies_on_cylinder = false;
  // The whole list is gone through before points are kept back, because the cylinder may come
  // after them.
  for (HXL3_h_node* half : placing) {
    lies_on_cylinder |= node.type == kind::line && lies_on(half, kind::cylinder);
    if (is_spare(half)) found.push_back(half);
  }
  // On a cylinder, no point of a line can be left out.
  if (lies_on_cylinder) std::erase_if(found, [&](HXL3_h_node* half) { return lies_on(half, kind::point); });
  return found;
}

}  // namespace

void HXL3_placing_constraints::defer() {
  const std::vector<HXL3_h_node*> spare = find_deferrable(node_, placing);
  if (spare.empty()) return;
  // The spare halves were collected beforehand, so taking them out of `placing` does not disturb
  // the search. They are added to `deferred` in the order in which they were found.
  placing.remove_if([&](HXL3_h_node* half) { return std::ranges::find(spare, half) != spare.end(); });
  for (HXL3_h_node* half : spare) deferred.append(half);
}

// --- Constraints that say the same ---

namespace {

bool say_the_same(const HXL3_h_node& a, const HXL3_h_node& b) {
  const HXL3_d_node &d = a.d_node(), &other = b.d_node();
  if (!d.is_dimension(other.dimension_type())) return false;
  if (d.is_dimension(HXL3_TANGENT) && d.surface_orientation() != other.surface_orientation()) return false;
  const HXL3_g_node &near = *a.owner(), &other_near = *b.owner();
  // For an angular constraint the position does not matter: it is enough that the ends are
  // parallel in pairs. Parallelism itself is not treated this way and must pass the test for equal
  // centres below.
  if (d.is_purely_angular() && !d.is_dimension(HXL3_PARALLEL))
    return near.is_parallel(other_near) && end_of(a).is_parallel(end_of(b));
  for (const HXL3_g_node* circle : {&near, &other_near})
    if (circle->type == kind::circle && !d.can_solve_end(*circle)) return false;
  return HXL3_g_node::same_centre(near, other_near) && HXL3_g_node::same_centre(end_of(a), end_of(b));
}

// Those that stand on the geometry itself, and that lead to what is placed early.
bool is_better(HXL3_h_node& a, HXL3_h_node& b, const HXL3_g_node& node) {
  // The criteria are asked in turn, and a later one counts only on a tie: first whether the half
  // stands on the node, then the common rigid set for two of its own or the order of the owners
  // for two others, and last the order of the far ends.
  const bool is_own = a.owner() == &node;
  if (is_own != (b.owner() == &node)) return is_own;
  if (is_own) {
    const bool is_settled = a.d_node().common_rigid_set() != nullptr;
    if (is_settled != (b.d_node().common_rigid_set() != nullptr)) return is_settled;
  } else if (const int order = a.owner()->compare_resolution_order(*b.owner())) {
    return order > 0;
  }
  return end_of(a).compare_resolution_order(end_of(b)) > 0;
}

}  // namespace

void HXL3_placing_constraints::prefer_deferred() {
  if (deferred.is_empty()) return;
  // Both lists are emptied below, so their contents are kept here first, the deferred ones in
  // front. That is also the order within the new lists.
  half_edges all;
  for (const half_edges* halves : {&deferred, &placing})
    for (int i = 0; i < halves->count(); ++i) all.append((*halves)[i]);

  const HXL3_mark preferred;
  for (HXL3_h_node* half : placing) {
    const HXL3_d_node& d = half->d_node();
    // These are not exchanged, even if a deferred constraint says the same; they mark themselves
    // and so stay in `placing`.
    const bool is_bound = d.makes_identical() || d.is_dimension(HXL3_IDENTITY) || d.is_symmetry() ||
                          (splits_direction && d.is_purely_angular());
    HXL3_h_node* best = half;
    // Equality is tested against the original half, quality against the best so far. If A is
    // placing and a better B that says the same is deferred, B gets the mark, and the lists end up
    // with B placing and A deferred. Two placing halves may choose the same B; then both are
    // deferred.
    if (!is_bound)
      for (HXL3_h_node* other : deferred)
        if (say_the_same(*half, *other) && is_better(*other, *best, node_)) best = other;
    best->set_mark(preferred);
  }
  placing.clear();
  deferred.clear();
  for (int i = 0; i < all.count(); ++i) {
    (all[i]->is_marked(preferred) ? placing : deferred).append(all[i]);
    all[i]->clear_mark(preferred);
  }
}
