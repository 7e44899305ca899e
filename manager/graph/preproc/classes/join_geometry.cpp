/*
 * Turns a relation found between two nodes into merged classes and a dimension that records it,
 * and does nothing when the relation is known already. The key nodes are looked up before a class
 * changes: once two parallel groups are one, their two keys can't be told apart.
 */
#include "graph/preproc/classes/join_geometry.h"

#include "graph/preproc/classes/relation_tidying.h"
#include "model/class_pair_table.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "nodes/relation_classes.h"

namespace {

bool is_fixed(const HXL3_g_node& node) { return node.level() == HXL3_level::fixed; }

// The nodes that carry the perpendicular constraints of two parallel groups, which are about to become one.
struct key_nodes {
  HXL3_g_node* a = nullptr;
  HXL3_g_node* b = nullptr;

  key_nodes(HXL3_g_node& in_a, HXL3_g_node& in_b, bool wanted) {
    if (!wanted) return;
    a = HXL3_find_key_parallel_node(in_a);
    b = HXL3_find_key_parallel_node(in_b);
  }

  void join() const {
    if (!a || !b) return;
    // The constraints go from b to a, unless b is fixed and doesn't represent a set: then they go
    // from a to b.
    const bool b_stays = is_fixed(*b) && !b->is_set_representative();
    HXL3_move_perpendicular_constraints(b_stays ? *a : *b, b_stays ? *b : *a);
  }
};

// Given that they have the same centre.
bool are_identical(HXL3_g_node& a, HXL3_g_node& b) {
  if (a.type != b.type) return false;
  if (a.geometry->has_radius() && !a.same_radius_class(b)) return false;
  return b.type != HXL3_g_node_type::circle || HXL3_g_node::common_identical_neighbour(a, b);
}

void move_constraints(HXL3_g_node& from, HXL3_g_node& to, const key_nodes& keys) {
  // A perpendicular constraint on the key of the second group is left for join() to move. Without
  // a first key join() does nothing, so the constraint isn't held back then.
  const auto stays = [&](const HXL3_h_node& half) {
    const HXL3_g_node& far = *half.partner()->owner();
    const HXL3_d_node& d = half.d_node();
    const bool is_inside = !far.is_symmetry_star() && HXL3_g_node::same_centre(far, to);
    const bool is_on_key = keys.a && keys.b == &from && d.is_dimension(HXL3_PERPENDICULAR);
    return is_inside || is_on_key || (from.type == HXL3_g_node_type::circle && !d.can_solve_end(from));
  };
  for (HXL3_h_node& half : HXL3_removable(from.h_nodes))
    if (!stays(half)) half.move_to_g_node(to);
}

}  // namespace

std::vector<HXL3_d_node*> HXL3_make_same_centre(HXL3_g_node& a, HXL3_g_node& b, bool join_keys) {
  if (HXL3_g_node::same_centre(a, b)) return {};
  // After the swap a is fixed if either one is, so that below constraints only ever move from b to
  // a.
  if (is_fixed(b) && !is_fixed(a)) return HXL3_make_same_centre(b, a, join_keys);

  key_nodes keys(a, b, join_keys);
  HXL3_unite_classes(a.same_centre_class_record(), b.same_centre_class_record());
  if (are_identical(a, b)) HXL3_unite_classes(a.identity_class_record(), b.identity_class_record());
  HXL3_node_list& dimensions = HXL3_current_graph().d_nodes;
  std::vector<HXL3_d_node*> made{&HXL3_make_d_node(a, b, HXL3_CONCENTRIC, dimensions)};
  move_constraints(b, a, keys);
  if (!a.geometry->has_direction()) return made;

  if (a.is_parallel(b)) {
    HXL3_retidy_parallel_class(a);
  } else {
    made.push_back(&a.record_parallel(b));
  }
  // When both were in one parallel group before, b can be the key found for each of them. With a
  // put in its place, join() still has two different nodes to move between.
  if (keys.a == &b) keys.a = &a;
  keys.join();
  return made;
}

HXL3_d_node* HXL3_make_parallel(HXL3_g_node& a, HXL3_g_node& b, bool join_keys, HXL3_alignment alignment) {
  if (a.is_parallel(b)) return nullptr;
  const key_nodes keys(a, b, join_keys);
  HXL3_d_node& made = a.record_parallel(b, alignment);
  keys.join();
  return &made;
}

HXL3_d_node* HXL3_make_perpendicular(HXL3_g_node& a, HXL3_g_node& b, bool join_keys) {
  if (a.is_perpendicular(b)) return nullptr;
  const key_nodes keys(a, b, join_keys);
  HXL3_node_list& dimensions = HXL3_current_graph().d_nodes;
  // The dimension goes straight to the key nodes, so nothing has to be gathered afterwards. Where
  // no key was wanted or found, the given node is used.
  HXL3_d_node& made =
      HXL3_make_d_node(keys.a ? *keys.a : a, keys.b ? *keys.b : b, HXL3_PERPENDICULAR, dimensions);
  HXL3_current_globals().class_pair_table->mark(a.geometry->parallel_class(), b.geometry->parallel_class());
  return &made;
}
