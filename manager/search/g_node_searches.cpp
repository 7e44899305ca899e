#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"
#include "search/coincident_planes.h"
#include "search/edge_collectors.h"
#include "search/reached_nodes.h"

// Questions to a geometry node whose answer lies beyond its own constraints.

namespace {

// The open constraints of one type on the geometry, including those that stand on nodes identical to it.
const HXL3_h_node* first_across_coincidences(HXL3_g_node& node, std::int32_t type, auto accepts) {
  HXL3_half_edges edges;
  HXL3_collect_edges_across_coincidences(node, type, edges);
  for (int i = 0; i < edges.count(); ++i)
    if (accepts(*edges[i])) return edges[i];
  return nullptr;
}

}  // namespace

// --- Identical geometry ---

void HXL3_g_node::collect_identity_made(HXL3_ptr_array<HXL3_g_node>& group) {
  for (HXL3_g_node& node : HXL3_reached_nodes(
           *this, [](const HXL3_h_node& half) { return half.is_open() && half.d_node().makes_identical(); }))
    group.append(&node);
}

bool HXL3_g_node::same_centre_connected(HXL3_g_node& a, HXL3_g_node& b) {
  if (&a == &b) return true;
  if (!same_centre(a, b)) return false;
  for (const HXL3_g_node& node : HXL3_reached_nodes(a, [](const HXL3_h_node& half) {
         return half.partner()->is_open() && half.d_node().makes_identical();
       }))
    if (&node == &b) return true;
  return false;
}

// The plane that both lie in, say of two circles.
HXL3_g_node* HXL3_g_node::common_identical_neighbour(HXL3_g_node& a, HXL3_g_node& b) {
  HXL3_ptr_array<HXL3_g_node> around_a, around_b;
  HXL3_collect_coincident_planes(a, around_a);
  HXL3_collect_coincident_planes(b, around_b);
  for (HXL3_g_node* mine : around_a)
    for (const HXL3_g_node* other : around_b)
      if (mine->is_identical(*other)) return mine;
  return nullptr;
}

// --- Constraints to a geometry or its equals ---

HXL3_d_node* HXL3_g_node::find_dimension_to(std::int32_t dimension_type, const HXL3_g_node& other) {
  const HXL3_h_node* edge = first_across_coincidences(*this, dimension_type, [&](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    const HXL3_g_node &near = *half.owner(), &far = *half.partner()->owner();
    if (d.depends_on(near) && !near.is_identical(*this)) return false;
    return d.depends_on(far) ? far.is_identical(other) : same_centre(far, other);
  });
  return edge ? &edge->d_node() : nullptr;
}

// --- Equal radii ---

namespace {

// What follows for two round geometries that share a centre, when each is also tied to another geometry.
struct radius_proof {
  bool holds = false;
  bool are_coincident = false;
  bool is_redundant = false;  // that they are coincident; their other constraints say so
};

radius_proof prove_equal_radii(const HXL3_g_node& a, const HXL3_d_node& to_a, const HXL3_g_node& a_end,
                               const HXL3_g_node& b, const HXL3_d_node& to_b, const HXL3_g_node& b_end) {
  const auto pins = [](const HXL3_d_node& d, const HXL3_g_node& end) {
    const bool is_analytic = end.type <= HXL3_g_node_type::sphere;
    const bool moves_end = end.geometry->has_radius() && d.depends_on(end);
    return is_analytic && !moves_end && !d.is_dimension(HXL3_DISTANCE) && !d.is_dimension(HXL3_TANGENT);
  };
  const auto is = [](const HXL3_g_node& node, HXL3_g_node_type type) { return node.type == type; };
  if (!pins(to_a, a_end) || !pins(to_b, b_end)) return {};
  if (a.geometry->centre_kind() != b.geometry->centre_kind()) return {};

  const bool share_centre = HXL3_g_node::same_centre(a_end, b_end);
  if (!share_centre && !a_end.find_d_node_to(b_end)) return {};
  if (is(a, HXL3_g_node_type::circle) && is(b, HXL3_g_node_type::circle)) {
    const bool has_plane = is(a_end, HXL3_g_node_type::plane) || is(b_end, HXL3_g_node_type::plane);
    return {true, share_centre || !has_plane, false};
  }
  return {true, true, true};
}

// Some may have moved to nodes that are identical to it.
std::vector<const HXL3_h_node*> constraints_on_boundary(HXL3_g_node& round) {
  const auto joins = [](const HXL3_h_node& half) {
    return half.state() != HXL3_h_state::pending && half.d_node().is_identity_making();
  };
  std::vector<const HXL3_h_node*> found;
  HXL3_for_each_leaving(round, HXL3_h_state::used, joins, [&](const HXL3_h_node& half) {
    if (half.d_node().depends_on(round)) found.push_back(&half);
  });
  return found;
}

}  // namespace

bool HXL3_g_node::radius_equality_implied(HXL3_g_node& a, HXL3_g_node& b) {
  if (!a.geometry->has_radius() || !b.geometry->has_radius()) return false;
  HXL3_d_node* concentric = a.find_concentric_to(b);
  if (!concentric) return false;
  const auto on_b = constraints_on_boundary(b);
  for (const HXL3_h_node* at_a : constraints_on_boundary(a)) {
    for (const HXL3_h_node* at_b : on_b) {
      const radius_proof proof = prove_equal_radii(a, at_a->d_node(), *at_a->partner()->owner(), b,
                                                   at_b->d_node(), *at_b->partner()->owner());
      if (!proof.holds) continue;
      if (proof.are_coincident) {
        HXL3_node_list& dimensions = HXL3_current_graph().d_nodes;
        HXL3_d_node& coincidence = HXL3_make_d_node(a, b, HXL3_COINCIDENT, dimensions);
        if (proof.is_redundant) coincidence.make_pending();
      }
      return true;
    }
  }
  return false;
}

// --- Mirror images ---

int HXL3_g_node::is_incident(const HXL3_g_node& plane) {
  const HXL3_g_node_type kind = geometry->centre_kind();
  if (kind == HXL3_g_node_type::plane) {
    if (is_perpendicular(plane)) return 1;
    return same_centre(*this, plane) ? -1 : 0;
  }
  if (kind == HXL3_g_node_type::line && is_parallel(plane)) return -1;
  if (kind != HXL3_g_node_type::point && kind != HXL3_g_node_type::line) return 0;
  return first_across_coincidences(*this, HXL3_CONCENTRIC, [&](const HXL3_h_node& half) {
           return same_centre(*half.partner()->owner(), plane);
         }) != nullptr;
}

int HXL3_g_node::is_direction_incident(const HXL3_g_node& plane) const {
  const HXL3_g_node_type kind = geometry->centre_kind();
  if (kind != HXL3_g_node_type::line && kind != HXL3_g_node_type::plane) return 0;
  if (is_perpendicular(plane)) return 1;
  return is_parallel(plane) ? -1 : 0;
}
