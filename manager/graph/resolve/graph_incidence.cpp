/*
 * Decides whether geometries lie on one another, by measuring them where both places are known and
 * otherwise by searching the constraints of everything identical to one of them. A test for a
 * single constraint filters that search, and the question about three axes builds on both.
 */
#include "graph/resolve/graph_incidence.h"

#include <array>
#include <limits>
#include <utility>

#include "graph/resolve/node_tests.h"
#include "graph/resolve/resolving_trees.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

namespace {

using kind = HXL3_g_node_type;

// Geometry that is the same by its centre and by its boundary.
bool is_its_own_centre(const HXL3_g_node& node) {
  return node.type == kind::point || node.type == kind::line || node.type == kind::plane;
}

// What is identical to a geometry, as far as that helps to find out where it lies.
class identical_group {
 public:
  // A node whose level isn't 0 is itself the known one, so no group is gathered around it.
  explicit identical_group(HXL3_g_node& node) : tree_(node) {
    if (node.level_not_0())
      tree_.known_node = &node;
    else
      tree_.take_group(std::numeric_limits<int>::max());
  }

  const HXL3_g_node* known() const { return tree_.known_node; }

  // Goes through the open constraints before the pending ones and stops at the first that passes;
  // null means that none did.
  template <typename Test>
  const HXL3_h_node* find(Test test) const {
    for (const HXL3_ptr_array<HXL3_h_node>* constraints : {&tree_.open_list, &tree_.pending_list})
      for (const HXL3_h_node* half : *constraints)
        if (test(*half)) return half;
    return nullptr;
  }

 private:
  HXL3_resolving_sctree tree_;
};

}  // namespace

bool HXL3_constraint_joins(const HXL3_h_node& half, bool by_centre, bool other_by_centre) {
  const HXL3_d_node& d = half.d_node();
  const HXL3_g_node &a = *half.owner(), &b = *half.partner()->owner();
  // Points, lines and planes fit either way, so their flag is ignored. A point and a sphere are
  // joined by a concentric constraint only if the sphere is meant by its centre, and by a
  // coincident one only if it isn't.
  const auto fits = [&](bool wants_centres) {
    return (is_its_own_centre(a) || by_centre == wants_centres) &&
           (is_its_own_centre(b) || other_by_centre == wants_centres);
  };
  if (d.is_concentric()) return fits(true);
  return d.is_coincident() && fits(false);
}

bool HXL3_implied_to_lie_on(HXL3_incidence_end a, HXL3_incidence_end b) {
  const identical_group around_a(a.node), around_b(b.node);
  if (around_a.known() && around_b.known())
    return HXL3_lies_on(*around_a.known()->geometry, a.by_centre, *around_b.known()->geometry, b.by_centre);

  // Known geometry may carry any number of constraints, so free geometry is asked, and the lesser of two.
  const bool asks_b = around_a.known() || (!around_b.known() && b.node.h_count < a.node.h_count);
  const HXL3_incidence_end &near = asks_b ? b : a, &far = asks_b ? a : b;
  return (asks_b ? around_b : around_a).find([&](const HXL3_h_node& half) {
    // The far end is compared by its centre, so a constraint that leads to something identical to
    // it counts as well. False only means that no such constraint was found.
    const HXL3_g_node& end = *half.partner()->owner();
    return end.type != kind::star && HXL3_g_node::same_centre(end, far.node) &&
           HXL3_constraint_joins(half, near.by_centre, far.by_centre);
  });
}

// The list must hold at least three constraints; the last three are used and none is checked for
// null.
bool HXL3_three_axes_on_surface(const HXL3_ptr_array<HXL3_h_node>& constraints) {
  std::array<const HXL3_h_node*, 3> to_axes;
  for (int i = 0; i < 3; ++i) to_axes[i] = constraints.get_from_end(i);
  const auto end_of = [](const HXL3_h_node* half) -> HXL3_incidence_end {
    HXL3_g_node& axis = *half->partner()->owner();
    // A circle stands for its axis only under a concentric constraint; otherwise its boundary is
    // meant.
    return {axis, axis.type != kind::circle || half->d_node().is_concentric()};
  };

  for (int i = 0; i < 3; ++i) {
    const HXL3_incidence_end axis = end_of(to_axes[i]);
    const identical_group around(axis.node);
    // The first axis that isn't known settles the answer, as a shared surface would have to show
    // among its constraints too. The other two follow in turn: from index 1 they are 2 and 0.
    if (around.known()) continue;
    const HXL3_incidence_end second = end_of(to_axes[(i + 1) % 3]), third = end_of(to_axes[(i + 2) % 3]);
    return around.find([&](const HXL3_h_node& half) {
      HXL3_g_node& surface = *half.partner()->owner();
      // A surface that shares its centre with one of the other axes doesn't count as one they lie
      // in.
      return surface.geometry->is_surface() && !HXL3_g_node::same_centre(surface, second.node) &&
             !HXL3_g_node::same_centre(surface, third.node) &&
             HXL3_constraint_joins(half, axis.by_centre, false) &&
             HXL3_implied_to_lie_on(second, {surface, false}) &&
             HXL3_implied_to_lie_on(third, {surface, false});
    });
  }
  // Reached only when all three axes are known; no measuring is done, and axes_fix_point then
  // denies the point a place.
  return true;
}

bool HXL3_same_identity(HXL3_g_node& a, HXL3_g_node& b) {
  if (a.type == kind::star || b.type == kind::star) return false;
  // Circles that share a centre may still differ in radius, so a circle is identical only to
  // itself.
  if (a.type == kind::circle || b.type == kind::circle) return &a == &b;
  return HXL3_g_node::same_centre_connected(a, b);
}
