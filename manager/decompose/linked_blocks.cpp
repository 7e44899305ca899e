/*
 * Cuts a constraint graph at single bodies and works on the pieces, either to place bodies or to
 * narrow down the constraints around a given one. Both uses number the graph through
 * joined_vertices: vertex n is entry n - 1 of the node list, and an edge has the index of its
 * constraint. For placing, find_blocks feeds solve_apart, which relies on the order of the blocks.
 * For the search, find_joined supplies the edges, and the pieces found are turned back into lists
 * of nodes and constraints.
 */
#include "decompose/linked_blocks.h"

#include <algorithm>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/body_blocks.h"
#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"

namespace {

// The vertices that constraints join: nodes are numbered from 1 on, and vertex 0 is all known geometry.
class joined_vertices {
 public:
  explicit joined_vertices(const auto& nodes) {
    // The size is read before the insertion, so the first node gets 1. No node may be listed
    // twice: a repeat gets no number, and the later numbers would no longer be index + 1.
    for (const auto* node : nodes) numbers_.emplace(node, static_cast<int>(numbers_.size()) + 1);
  }
  int number_of(const HXL3_basic_g_node* node) const {
    const auto found = numbers_.find(node);
    // Null and nodes outside the list aren't in the map, so both count as known geometry.
    return found == numbers_.end() ? 0 : found->second;
  }
  std::vector<int> at(const HXL3_d_node& d) {
    std::vector<int> joined;
    for (HXL3_g_node* end : HXL3_ends_of(d)) {
      if (!end) continue;
      joined.push_back(number_of(HXL3_free_body_of(*end)));
      if (end->n_parameters() == 0) continue;
      const std::vector<int>& shaping = bodies_shaping(*end);
      joined.insert(joined.end(), shaping.begin(), shaping.end());
    }
    return joined;
  }
  // A body with a fixed member is joined to vertex 0. These edges come after those of the constraints.
  void add_fixed(std::vector<std::vector<int>>& joined, const auto& nodes) const {
    for (HXL3_basic_g_node* node : nodes)
      if (HXL3_g_node* body = node->as_any_g_node(); body && HXL3_has_fixed_member(body))
        joined.push_back({0, number_of(node)});
  }
  int count() const { return static_cast<int>(numbers_.size()) + 1; }

 private:
  // A curve or surface may depend on others, which then take part in its constraints.
  const std::vector<int>& bodies_shaping(HXL3_g_node& shape) {
    // The entry is made before the search, and an empty one counts as known too. So each shape is
    // searched once, and its dependences must not change while this object is in use.
    const auto [known, is_new] = bodies_shaping_.try_emplace(&shape);
    if (!is_new) return known->second;
    std::vector<HXL3_g_node*> shapes{&shape};
    std::unordered_set<const HXL3_g_node*> seen{&shape};
    // Walks by index because the list grows on the way. If a curve depends on a surface and that
    // on a point, the bodies of both are found. Shapes seen before are skipped, so a loop of
    // dependences ends.
    for (std::size_t i = 0; i < shapes.size(); ++i)
      for (const HXL3_h_node& half : shapes[i]->h_nodes) {
        if (!half.d_node().is_dependence() || half.d_node().g_node_1() != shapes[i]) continue;
        HXL3_g_node& next = *half.d_node().g_node_2();
        if (!seen.insert(&next).second) continue;
        known->second.push_back(number_of(HXL3_free_body_of(next)));
        if (next.n_parameters() > 0) shapes.push_back(&next);
      }
    return known->second;
  }

  std::unordered_map<const HXL3_basic_g_node*, int> numbers_;
  std::unordered_map<const HXL3_g_node*, std::vector<int>> bodies_shaping_;  // by curve or surface
};

struct block {
  HXL3_linked_bodies linked;  // with the cut body
  HXL3_g_node* cut_body;      // by which it is joined to earlier blocks; null where that is known geometry
};

std::vector<block> find_blocks(const HXL3_linked_bodies& linked) {
  joined_vertices vertices(linked.bodies);
  std::vector<std::vector<int>> joined;
  for (const HXL3_d_node* d : linked.constraints) joined.push_back(vertices.at(*d));
  vertices.add_fixed(joined, linked.bodies);
  std::vector<block> blocks;
  for (const HXL3_body_block& each : HXL3_find_body_blocks(joined, vertices.count())) {
    auto& [own, cut_body] = blocks.emplace_back(block{{.radii = linked.radii}, nullptr});
    // The cut body is also in an earlier block, so both blocks solve for it, and solve_apart
    // brings the two results together.
    if (each.cut_body > 0) own.bodies.push_back(cut_body = linked.bodies[each.cut_body - 1]);
    for (const int body : each.bodies) own.bodies.push_back(linked.bodies[body - 1]);
    // Edges from the number of constraints on come from add_fixed and only shape the blocks. With
    // 5 constraints, edge 5 is the first of them and has no constraint to copy.
    for (const int constraint : each.constraints)
      if (constraint < std::ssize(linked.constraints))
        own.constraints.push_back(linked.constraints[constraint]);
  }
  return blocks;
}

// Solves each block from its present place. Then the block moves rigidly with its cut body.
void solve_apart(const std::vector<block>& blocks, auto solve) {
  std::vector<HXL3_kept_places> solutions;
  for (const block& each : blocks) {
    // Each block goes back to its start once its solution is kept, so that a block with the same
    // cut body doesn't start from a place that this one gave it.
    const HXL3_kept_places start(each.linked);
    solve(each.linked);
    solutions.emplace_back(each.linked);
    start.put_back();
  }
  for (std::size_t i = 0; i < blocks.size(); ++i) {
    const auto& [own, cut_body] = blocks[i];
    // Has to be read before the solution is put back, which overwrites the place of the cut body.
    // If an earlier block left that body shifted by 5 and the solution here shifts it by 2, the
    // whole block moves by 3 and meets it at 5. So the block that places a cut body must come
    // before those that hang on it.
    const HXL3_transform_3d now = cut_body ? cut_body->geometry->current_transform() : HXL3_transform_3d();
    solutions[i].put_back();
    if (cut_body) HXL3_move_rigidly(own.bodies, now * cut_body->geometry->current_transform().inverse());
  }
}

// Without fixed geometry, any body could have stayed. So the component returns rigidly by the motion that
// most of its bodies share: most bodies stay then, and few move.
void return_most(const HXL3_linked_bodies& linked) {
  if (linked.are_joined_to_others()) return;
  // The identity stands first, so that front() counts the bodies that haven't moved.
  std::vector<std::pair<HXL3_transform_3d, int>> motions{{{}, 0}};  // with the number of bodies that share it
  for (const HXL3_g_node* body : linked.bodies) {
    const HXL3_transform_3d motion = body->geometry->current_transform(), back = motion.inverse();
    const auto same =
        std::ranges::find_if(motions, [&](const auto& each) { return (each.first * back).is_identity(); });
    if (same != motions.end())
      ++same->second;
    else if (motions.size() < HXL3_few)
      motions.emplace_back(motion, 1);
  }
  const auto most = std::ranges::max_element(motions, {}, &std::pair<HXL3_transform_3d, int>::second);
  // If 1 of 5 bodies stayed and 3 share a motion, 3 > 1, and all go back by that motion: the 3 are
  // where they began. A motion of a single body is not enough, nor is a tie with the bodies that
  // stayed.
  if (most->second > std::max(1, motions.front().second))
    return HXL3_move_rigidly(linked.bodies, most->first.inverse());
  // If a cut body had to rotate, the blocks that follow it have moved far.
  const double size = linked.size();
  // Each try moves the whole component so that one of the first few bodies is back at its start.
  // The inverse is taken inside the try, from where the body is at that moment.
  for (const HXL3_g_node* body : std::span(linked.bodies).first(std::min(linked.bodies.size(), HXL3_few)))
    HXL3_find_nearer(
        linked, size,
        [&] {
          HXL3_move_rigidly(linked.bodies, body->geometry->current_transform().inverse());
          return true;
        },
        HXL3_clearly_less);
}

}  // namespace

bool HXL3_place_by_blocks(const HXL3_linked_bodies& linked,
                          const std::function<bool(const HXL3_linked_bodies&)>& solve) {
  const HXL3_kept_places start(linked);
  bool are_all_solved = true;
  // The right side of &= is evaluated even after a failure, so the remaining blocks are still
  // solved. A block that holds already is not passed to solve.
  solve_apart(find_blocks(linked),
              [&](const HXL3_linked_bodies& block) { are_all_solved &= block.hold() || solve(block); });
  if (!are_all_solved) return false;
  if (linked.hold()) {
    return_most(linked);
    return true;
  }
  start.put_back();  // blocks share more than places, such as a radius
  return solve(linked);
}

void HXL3_let_blocks_follow(const HXL3_linked_bodies& linked, const HXL3_linked_bodies& moved,
                            const HXL3_kept_places& start) {
  // Only the counts are compared, so the moved constraints have to be some of the linked ones.
  // Equal counts then mean that no others are left to follow.
  if (moved.constraints.size() == linked.constraints.size()) return;
  const std::unordered_set<const HXL3_d_node*> solved(moved.constraints.begin(), moved.constraints.end());
  const auto is_solved = [&solved](const HXL3_d_node* d) { return solved.contains(d); };
  // Has to be kept before the return to the start, which would overwrite these places.
  const HXL3_kept_places there(moved);
  start.put_back();
  solve_apart(find_blocks(linked), [&](const HXL3_linked_bodies& block) {
    if (std::ranges::any_of(block.constraints, is_solved)) there.put_back();
  });
}

// The vertices that each constraint joins, and then each body with a fixed member.
static std::vector<std::vector<int>> find_joined(const HXL3_linked_nodes& linked) {
  joined_vertices vertices(linked.nodes);
  std::vector<std::vector<int>> joined;
  for (HXL3_v_node* v : linked.constraints) {
    const HXL3_d_node* d = v->as_d_node();
    // A constraint that is no dimension gets an entry too, so that joined[i] belongs to
    // constraints[i].
    std::vector<int>& here = joined.emplace_back(d ? vertices.at(*d) : std::vector<int>());
    if (d && !d->variable_link && !d->angle_axis()) continue;  // it joins nothing but its ends
    for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v))
      if (const int number = vertices.number_of(node)) here.push_back(number);
  }
  vertices.add_fixed(joined, linked.nodes);
  return joined;
}

HXL3_linked_nodes HXL3_find_block_around(HXL3_v_node& constraint, const HXL3_linked_nodes& linked) {
  const std::vector<std::vector<int>> joined = find_joined(linked);
  // The constraint has to be in the list, as indices from the number of constraints on belong to
  // bodies with a fixed member.
  const auto at = std::ranges::find(linked.constraints, &constraint) - linked.constraints.begin();
  for (const HXL3_body_block& each :
       HXL3_find_body_blocks(joined, static_cast<int>(linked.nodes.size()) + 1)) {
    if (std::ranges::find(each.constraints, at) == each.constraints.end()) continue;
    std::vector<bool> is_here(linked.nodes.size() + 1);
    // This is vertex 0 where the block hangs on known geometry. Only then can constraints with
    // known geometry pass the test below.
    is_here[each.cut_body] = true;
    for (const int body : each.bodies) is_here[body] = true;
    HXL3_linked_nodes found;
    for (int i = 0; i < std::ssize(linked.nodes); ++i)
      if (is_here[i + 1]) found.nodes.push_back(linked.nodes[i]);
    // Goes by the vertices and not by each.constraints. So constraints on the cut body alone come
    // along, and also those that join no vertex, for which all_of is true.
    for (int i = 0; i < std::ssize(linked.constraints); ++i)
      if (std::ranges::all_of(joined[i], [&](int body) { return is_here[body]; }))
        found.constraints.push_back(linked.constraints[i]);
    return found;
  }
  return linked;
}

std::vector<HXL3_linked_nodes> HXL3_find_split_components_around(HXL3_v_node& constraint,
                                                                 const HXL3_linked_nodes& block) {
  const auto at =
      static_cast<int>(std::ranges::find(block.constraints, &constraint) - block.constraints.begin());
  std::vector<HXL3_linked_nodes> components;
  for (const std::vector<int>& each :
       HXL3_find_body_split_components(find_joined(block), static_cast<int>(block.nodes.size()) + 1, at)) {
    std::vector<HXL3_v_node*> own{&constraint};
    for (const int i : each)
      if (i != at && i < std::ssize(block.constraints)) own.push_back(block.constraints[i]);
    // A component with all constraints would only repeat the block, which is added at the end. Of
    // 10 constraints, a component with 4 is listed here and one with 10 is not.
    if (own.size() < block.constraints.size()) components.push_back(block.with_only(std::move(own)));
  }
  components.push_back(block);
  return components;
}
