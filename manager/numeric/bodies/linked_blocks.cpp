/*
 * Splits linked bodies into blocks that meet in single bodies, and places each block by itself
 * from the starting places. The results are then put together from the known geometry outwards:
 * each block is carried as a whole to where the body on which it hangs has gone. If a block can't
 * be placed, all bodies go back to their start. If the assembled whole doesn't hold, all are
 * placed at once instead.
 */
#include "numeric/bodies/linked_blocks.h"

#include <algorithm>
#include <array>
#include <map>
#include <ranges>
#include <set>
#include <unordered_map>
#include <vector>

#include "foundation/graph_blocks.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/kept_places.h"
#include "numeric/bodies/linked_bodies.h"

namespace {

struct block {
  HXL3_linked_bodies linked;
  HXL3_g_node* top;  // on which it hangs; none when that is known
};

// Each before those that hang on it. What ties a body only to itself is in none.
std::vector<block> find_blocks(const HXL3_linked_bodies& linked) {
  // All that is known counts as one body. It comes first, since the walk begins there.
  const std::set<HXL3_g_node*> free(linked.bodies.begin(), linked.bodies.end());
  std::vector<std::set<HXL3_g_node*>> joined;
  for (const HXL3_d_node* d : linked.constraints) {
    std::set<HXL3_g_node*>& here = joined.emplace_back();
    for (HXL3_g_node* end : HXL3_ends_of(*d)) {
      if (!end) continue;
      HXL3_g_node* body = HXL3_free_body_of(*end);
      // An end whose body isn't among the linked ones counts as known, and all of these share the
      // null entry.
      here.insert(free.contains(body) ? body : nullptr);
    }
  }
  std::vector<HXL3_g_node*> bodies = linked.bodies;
  if (std::ranges::any_of(joined, [](const auto& some) { return some.contains(nullptr); }))
    bodies.insert(bodies.begin(), nullptr);
  std::unordered_map<const HXL3_g_node*, int> vertices;
  for (const HXL3_g_node* body : bodies) vertices.emplace(body, static_cast<int>(vertices.size()));

  // The lower vertex comes first, so two bodies share one edge however many constraints tie them.
  // A symmetry of bodies 0, 1 and 2 is listed under (0,1), (0,2) and (1,2), which keeps the three
  // in one block.
  std::map<std::array<int, 2>, std::vector<HXL3_d_node*>> ties;
  for (std::size_t i = 0; i < joined.size(); ++i)
    for (const HXL3_g_node* a : joined[i])
      for (const HXL3_g_node* b : joined[i])
        if (vertices[a] < vertices[b]) ties[{vertices[a], vertices[b]}].push_back(linked.constraints[i]);
  const int count = static_cast<int>(bodies.size());
  HXL3_graph graph{count, {}};
  for (const auto& [ends, constraints] : ties) graph.edges.push_back(ends);

  std::vector<block> blocks;
  // Reversed, because a block can only be carried once its top has its final place.
  for (const HXL3_graph_block& each : HXL3_find_blocks(graph, count) | std::views::reverse) {
    auto& [alone, top] = blocks.emplace_back(block{{.radii = linked.radii}, bodies[each.top()]});
    // The top is placed along with its block, so it may move there too. Carrying the block makes
    // up for that later.
    if (top) alone.bodies.push_back(top);
    std::set<const HXL3_d_node*> known;  // a symmetry ties three
    for (const HXL3_graph_arc& arc : each.arcs) {
      if (arc.leads_on) alone.bodies.push_back(bodies[arc.head]);
      for (HXL3_d_node* d : ties[graph.edges[arc.edge]])
        if (known.insert(d).second) alone.constraints.push_back(d);
    }
  }
  return blocks;
}

void carry(const HXL3_linked_bodies& linked, const HXL3_transform_3d& motion) {
  for (HXL3_g_node* body : linked.bodies) {
    body->geometry->apply_current(motion);
    if (HXL3_set_g_node* set = body->as_set_g_node()) set->rebase_free_members();
  }
}

}  // namespace

bool HXL3_place_by_blocks(const HXL3_linked_bodies& linked,
                          const std::function<bool(const HXL3_linked_bodies&)>& place) {
  const HXL3_kept_places start(linked);
  const std::vector<block> blocks = find_blocks(linked);
  std::vector<HXL3_kept_places> found;
  for (const auto& [alone, top] : blocks) {
    // Each block starts from the original places. Otherwise a shared body would already have moved
    // away from neighbours that haven't.
    const HXL3_kept_places here(alone);
    if (!alone.hold() && !place(alone)) return start.put_back(), false;
    found.emplace_back(alone);
    here.put_back();
  }
  for (std::size_t i = 0; i < blocks.size(); ++i) {
    const auto& [alone, top] = blocks[i];
    // To be read before the block is put back, as that also moves the top to where this block
    // alone had it. If the top now stands at x = 5 and the block had it at x = 2, the whole block
    // is carried by 3. This breaks no constraint to known geometry, since blocks with such
    // constraints have no top and aren't carried.
    const HXL3_transform_3d now = top ? top->geometry->current_transform() : HXL3_transform_3d();
    found[i].put_back();
    if (top) carry(alone, now * top->geometry->current_transform().inverse());
  }
  if (linked.hold()) return true;
  start.put_back();  // they share more than places, such as a radius
  return place(linked);
}
