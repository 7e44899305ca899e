/*
 * Checks that the ring of half-edges around a geometry node stays sorted by state, and that the
 * node's count of open halves and its pointer to the first pending one agree with the ring. The
 * first tests change states by hand and compare the ring as a string of letters. The last one lets
 * a generator make thousands of random changes and checks every unknown node after each.
 */
#include "nodes/h_node.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "nodes/geometry_node_kinds.h"
#include "support/graph.h"

namespace {

// First the open ones, then the pending, then the used.
bool is_in_order(const HXL3_g_node& node) {
  if (!node.h_nodes.check()) return false;
  int open = 0;
  const HXL3_h_node* pending = nullptr;
  // The comparison below uses the order of the enumerators: a state may stay the same or rise
  // along the ring, but not fall. Anything above used doesn't belong in this ring at all.
  HXL3_h_state last = HXL3_h_state::open;
  for (const HXL3_h_node& half : node.h_nodes) {
    const HXL3_h_state state = half.state();
    if (state < last || state > HXL3_h_state::used) return false;
    open += state == HXL3_h_state::open;
    if (state == HXL3_h_state::pending && !pending) pending = &half;
    last = state;
  }
  // The node keeps both of these beside the ring, so each state change has to update them too.
  // Without a pending half both pointers are null.
  return open == node.h_count && pending == node.first_pending();
}

// States of the halves in the order of the ring; the first pending one in capitals.
std::string ring(const HXL3_g_node& node) {
  std::string states;
  for (const HXL3_h_node& half : node.h_nodes)
    states += &half == node.first_pending() ? 'P' : "opu"[static_cast<int>(half.state())];
  return states;
}

TEST(half_edges, stand_in_the_order_open_pending_used) {
  graph g;
  HXL3_g_node& hub = g.point();
  std::vector<HXL3_h_node*> half;
  // All five dimensions share the hub as their first end, so h_node_1() is the half in the hub's
  // ring.
  for (int i = 0; i < 5; ++i) half.push_back(&g.dimension(HXL3_DISTANCE, hub, g.point()).h_node_1());
  EXPECT_EQ(hub.h_count, 5);

  half[2]->set_used();
  half[0]->set_pending();
  EXPECT_EQ(ring(hub), "oooPu");
  half[1]->set_pending();
  half[3]->set_pending();
  half[4]->set_pending();
  EXPECT_EQ(ring(hub), "Ppppu");
  EXPECT_EQ(hub.first_pending(), half[0]);

  half[2]->set_pending();  // used ones can't be taken up
  EXPECT_EQ(ring(hub), "Ppppu");
  // The half that leaves was the first pending one, so the marker has to pass to the next.
  half[0]->set_open();
  EXPECT_EQ(ring(hub), "oPppu");
  for (HXL3_h_node* h : half) h->set_used();
  EXPECT_EQ(ring(hub), "uuuuu");
  half[3]->set_open();
  half[3]->set_pending();  // all others are used
  EXPECT_EQ(ring(hub), "Puuuu");
}

TEST(half_edges, open_ones_can_be_walked_while_they_leave) {
  graph g;
  HXL3_g_node& hub = g.point();
  for (int i = 0; i < 4; ++i) g.dimension(HXL3_DISTANCE, hub, g.point());
  // Leaves three open halves of four, so the walk must stop before the used one.
  hub.h_nodes.first()->set_used();
  int met = 0;
  // The body takes the current half out of the open range, so the walk needs a wrapper that allows
  // for removal of the element it stands on.
  for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(hub))) {
    half.set_used();
    ++met;
  }
  EXPECT_EQ(met, 3);
  for ([[maybe_unused]] HXL3_h_node& half : HXL3_open_h_nodes(hub)) ADD_FAILURE();
}

// Makes random changes to a graph, as the stages do: new constraints, other states, halves that move to other
// nodes, copies, and nodes that end.
class restless_graph : public graph {
 public:
  // The seed fixes the whole sequence of changes, so a failure can be repeated from the seed and
  // step that the test prints.
  explicit restless_graph(unsigned seed) : random_(seed) {
    for (int i = 0; i < 6; ++i) circle();
    for (int i = 0; i < 2; ++i) rigid_set();
  }

  void change() {
    HXL3_g_node& node = any_node();
    HXL3_h_node* half = any_half(node);
    // Adds a dimension if there is no half to change, otherwise in one of five cases. Both ends
    // may turn out to be the same node.
    if (!half || below(5) == 0) {
      dimension(HXL3_DISTANCE, node, any_node());
      return;
    }
    switch (below(13)) {
      case 0: return half->set_open();
      case 1:
      case 2: return half->set_pending();
      case 3: return half->set_used();
      case 4: return half->set_aside();
      case 5: return half->restore_set_aside();
      case 6:
      case 7: return half->move_to_g_node(any_node());
      case 8:
      case 9: return half->d_node().destroy();
      case 10: return copy(node);
      case 11: return put_into_set(node);
      default:
        if (below(4) != 0) return;
        // The replacement is made before the node ends, so the list of nodes can't run empty and
        // any_node() has something to choose from.
        node.as_set_g_node() ? rigid_set() : circle();
        node.destroy();
    }
  }

  bool is_in_order() const {
    for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
      if (!::is_in_order(*node.as_any_g_node())) return false;
    return lists.unknown_g_nodes.check() && lists.d_nodes.check();
  }

 private:
  std::size_t below(std::size_t n) { return random_() % n; }

  template <typename List>
  auto& any_of(const List& list) {
    // The list must not be empty, as below(0) would divide by zero.
    auto it = list.begin();
    for (std::size_t skipped = below(list.count()); skipped > 0; --skipped) ++it;
    return *it;
  }
  HXL3_g_node& any_node() { return *any_of(lists.unknown_g_nodes).as_any_g_node(); }
  HXL3_h_node* any_half(HXL3_g_node& node) {
    // In one of three cases the choice falls on the halves set aside, so that these get restored
    // or changed as well.
    const HXL3_g_node::h_node_list& ring = below(3) ? node.h_nodes : node.set_aside_h_nodes;
    return ring.is_empty() ? nullptr : &any_of(ring);
  }
  void put_into_set(HXL3_g_node& node) {
    HXL3_set_g_node* set = any_node().as_set_g_node();
    if (set && !node.as_set_g_node()) set->add_member(node);
  }
  void copy(HXL3_g_node& node) {
    // The limit keeps copies from piling up over 2000 steps. Sets are not copied.
    if (node.as_set_g_node() || lists.unknown_g_nodes.count() > 30) return;
    if (!node.radial_copy)
      new HXL3_radial_g_node(node, lists.unknown_g_nodes);
    else if (!node.alias_copy)
      new HXL3_alias_g_node(node, lists.unknown_g_nodes);
    else
      new HXL3_angular_g_node(node, lists.unknown_g_nodes);
  }

  std::mt19937 random_;
};

TEST(half_edges, keep_their_order_through_any_changes) {
  for (unsigned seed = 0; seed < 20; ++seed) {
    restless_graph g(seed);
    for (int step = 0; step < 2000; ++step) {
      g.change();
      ASSERT_TRUE(g.is_in_order()) << "seed " << seed << ", step " << step;
    }
  }
}

}  // namespace
