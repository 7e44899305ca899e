/*
 * Searches the constraint graph around a dimension for a plane that holds both its ends, and for
 * other constraints that make its ends perpendicular. Both searches start from the two ends,
 * spread along one kind of constraint with HXL3_reached_nodes, and compare what they find on
 * either side. The answers aren't stored, so each call searches again.
 */
#include <algorithm>
#include <vector>

#include "driver/idimension_system.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "resolve/symmetry_pairs.h"
#include "search/reached_nodes.h"

// What the graph around a dimension says about it.

namespace {

bool is_open_on_both_sides(const HXL3_h_node& half) { return half.is_open() && half.partner()->is_open(); }

bool contains(const auto& nodes, const auto* node) { return std::ranges::find(nodes, node) != nodes.end(); }

}  // namespace

// --- Planes that hold both ends ---

namespace {

std::vector<HXL3_g_node*> planes_through(const HXL3_g_node& node) {
  std::vector<HXL3_g_node*> planes;
  for (const HXL3_h_node& half : node.h_nodes) {
    HXL3_g_node* other = half.partner()->owner();
    // is_concentric includes a point or line that is coincident with the plane, but not a
    // coincident circle, because that has a radius.
    if (other->geometry->is_plane() && half.d_node().is_concentric()) planes.push_back(other);
  }
  return planes;
}

}  // namespace

HXL3_g_node* HXL3_d_node::common_coplanar_plane() const {
  const std::vector<HXL3_g_node*> planes1 = planes_through(*g_node_1()),
                                  planes2 = planes_through(*g_node_2());
  if (planes2.empty()) return nullptr;
  const auto is_identity = [](const HXL3_h_node& half) {
    return is_open_on_both_sides(half) && half.d_node().makes_identical();
  };
  // If end 1 lies in P, end 2 in Q, and constraints make P and Q identical, the answer is P, the
  // plane on the side of end 1.
  for (HXL3_g_node* plane : planes1)
    for (const HXL3_g_node& identical : HXL3_reached_nodes(*plane, is_identity))
      if (contains(planes2, &identical)) return plane;
  return nullptr;
}

// --- What else makes the ends of a dimension perpendicular ---

namespace {

// What holds a direction: the fixed geometry that parallel constraints lead to, and the angles on the way
// there.
struct direction_support {
  // Has to stay in front of `fixed`: members are initialised in the order of declaration, and the
  // initialiser of `fixed` already appends to this vector.
  std::vector<const HXL3_h_node*> angles;
  const HXL3_g_node* fixed;

  explicit direction_support(HXL3_g_node& node) : fixed(follow_parallels(node)) {
    if (!fixed) return;
    // Other fixed geometry with this direction holds it as well.
    for (HXL3_basic_g_node& other : static_cast<const HXL3_g_node_list&>(*fixed->list())) {
      HXL3_g_node* further = other.as_g_node();
      if (further && further != fixed && further->level() == HXL3_level::fixed &&
          further->is_parallel(*fixed))
        follow_parallels(*further);
    }
  }

 private:
  // Collects the angles, and answers the last fixed geometry that it has met.
  const HXL3_g_node* follow_parallels(HXL3_g_node& start) {
    const HXL3_g_node* last_fixed = nullptr;
    const auto is_parallel = [](const HXL3_h_node& half) {
      return is_open_on_both_sides(half) && half.d_node().is_dimension(HXL3_PARALLEL);
    };
    for (const HXL3_g_node& node : HXL3_reached_nodes(start, is_parallel)) {
      if (node.level() == HXL3_level::fixed) last_fixed = &node;
      for (const HXL3_h_node& half : node.h_nodes)
        if (is_open_on_both_sides(half) && !is_parallel(half) && half.d_node().is_purely_angular())
          angles.push_back(&half);
    }
    return last_fixed;
  }
};

}  // namespace

bool HXL3_d_node::perpendicular_is_supported() const {
  if (!implies_perpendicular()) return true;
  HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  if (!g1.is_perpendicular(g2)) return false;

  const direction_support support1(g1), support2(g2);
  // True if exactly one side leads to fixed geometry. Afterwards both do or neither does, so
  // testing support1.fixed is enough to dereference both.
  if (!support1.fixed != !support2.fixed) return true;
  if (support1.fixed && HXL3_directions_perpendicular(*support1.fixed->geometry, *support2.fixed->geometry))
    return true;
  // The same constraint has to be met from both sides, with one half-edge among the angles of end
  // 1 and its partner among those of end 2. It may thus join geometry that parallel constraints
  // connect to the ends.
  for (const HXL3_h_node* half : support1.angles)
    if (half->d_node().is_dimension(HXL3_PERPENDICULAR) && contains(support2.angles, half->partner()))
      return true;

  // The pair is passed in both orders, and one perpendicular constraint from either call is
  // enough.
  HXL3_ptr_array<HXL3_d_node> mirrored;
  HXL3_collect_symmetry_pair_constraints(g1, g2, mirrored);
  HXL3_collect_symmetry_pair_constraints(g2, g1, mirrored);
  for (const HXL3_d_node* d : mirrored)
    if (d->is_dimension(HXL3_PERPENDICULAR)) return true;
  return false;
}
