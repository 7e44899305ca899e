#include "decompose/linked_blocks.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/body_rings.h"
#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"

namespace {

using ring = HXL3_body_ring;

// By the numbers of their bodies, what constraints join.
class joining {
 public:
  explicit joining(const auto& nodes) {
    for (const auto* node : nodes) numbers_.emplace(node, static_cast<int>(numbers_.size()) + 1);
  }
  int number_of(const HXL3_basic_g_node* node) const {  // others are known
    const auto found = numbers_.find(node);
    return found == numbers_.end() ? 0 : found->second;
  }
  std::vector<int> joined_by(const HXL3_d_node& d) {
    std::vector<int> joined;
    for (HXL3_g_node* end : HXL3_ends_of(d)) {
      if (!end) continue;
      joined.push_back(number_of(HXL3_free_body_of(*end)));
      if (end->n_parameters() == 0) continue;
      const std::vector<int>& followed = followed_by(*end);
      joined.insert(joined.end(), followed.begin(), followed.end());
    }
    return joined;
  }

 private:
  // What holds a shape holds all that this follows.
  const std::vector<int>& followed_by(HXL3_g_node& shape) {
    const auto [known, is_new] = followed_.try_emplace(&shape);
    if (!is_new) return known->second;
    std::vector<HXL3_g_node*> shapes{&shape};
    std::unordered_set<const HXL3_g_node*> seen{&shape};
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
  std::unordered_map<const HXL3_g_node*, std::vector<int>> followed_;  // by each shape
};

// What a fixed member holds hangs on what is known. Such ties come after those of the constraints.
void add_held(std::vector<std::vector<int>>& joined, const auto& nodes) {
  for (int i = 0; i < std::ssize(nodes); ++i)
    if (HXL3_g_node* body = nodes[i]->as_any_g_node(); body && HXL3_has_fixed_member(body))
      joined.push_back({0, i + 1});
}

struct block {
  HXL3_linked_bodies linked;
  HXL3_g_node* top;  // on which it hangs; none when that is known
};

std::vector<block> find_blocks(const HXL3_linked_bodies& linked) {
  joining bodies(linked.bodies);
  std::vector<std::vector<int>> joined;
  for (const HXL3_d_node* d : linked.constraints) joined.push_back(bodies.joined_by(*d));
  add_held(joined, linked.bodies);
  std::vector<block> blocks;
  for (const ring& each : HXL3_find_body_rings(joined, static_cast<int>(linked.bodies.size()) + 1)) {
    auto& [alone, top] = blocks.emplace_back(block{{.radii = linked.radii}, nullptr});
    if (each.top > 0) alone.bodies.push_back(top = linked.bodies[each.top - 1]);
    for (const int body : each.bodies) alone.bodies.push_back(linked.bodies[body - 1]);
    for (const int constraint : each.constraints)
      if (constraint < std::ssize(linked.constraints))
        alone.constraints.push_back(linked.constraints[constraint]);
  }
  return blocks;
}

void carry(const HXL3_linked_bodies& linked, const HXL3_transform_3d& motion) {
  for (HXL3_g_node* body : linked.bodies) body->geometry->apply_current(motion);
  HXL3_let_members_follow(linked.bodies);
}

// Each by itself was found where these say.
void put_on_each_other(const std::vector<block>& blocks, const std::vector<HXL3_kept_places>& found) {
  for (std::size_t i = 0; i < blocks.size(); ++i) {
    const auto& [alone, top] = blocks[i];
    const HXL3_transform_3d now = top ? top->geometry->current_transform() : HXL3_transform_3d();
    found[i].put_back();
    if (top) carry(alone, now * top->geometry->current_transform().inverse());
  }
}

bool is_tied_to_others(const HXL3_linked_bodies& linked) {
  const std::unordered_set<const HXL3_g_node*> own(linked.bodies.begin(), linked.bodies.end());
  const auto is_other = [&own](HXL3_g_node* end) { return end && !own.contains(HXL3_free_body_of(*end)); };
  return std::ranges::any_of(linked.bodies, HXL3_has_fixed_member) ||
         std::ranges::any_of(linked.constraints, [&](const HXL3_d_node* d) {
           return std::ranges::any_of(HXL3_ends_of(*d), is_other);
         });
}

// Where nothing holds all of them, any could have stood: the many stay, and the few go.
void let_many_stay(const HXL3_linked_bodies& linked) {
  if (is_tied_to_others(linked)) return;
  std::vector<std::pair<HXL3_transform_3d, int>> motions{{{}, 0}};  // and how many have gone by each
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
  if (most->second <= std::max(1, motions.front().second)) return;
  carry(linked, most->first.inverse());
}

}  // namespace

bool HXL3_place_by_blocks(const HXL3_linked_bodies& linked,
                          const std::function<bool(const HXL3_linked_bodies&)>& place) {
  const HXL3_kept_places start(linked);
  const std::vector<block> blocks = find_blocks(linked);
  std::vector<HXL3_kept_places> found;
  bool have_places = true;
  for (const auto& [alone, top] : blocks) {
    const HXL3_kept_places here(alone);
    have_places &= alone.hold() || place(alone);
    found.emplace_back(alone);
    here.put_back();
  }
  put_on_each_other(blocks, found);
  if (!have_places) return false;
  if (linked.hold()) {
    let_many_stay(linked);
    return true;
  }
  start.put_back();  // they share more than places, such as a radius
  return place(linked);
}

void HXL3_bring_along(const HXL3_linked_bodies& linked, const HXL3_linked_bodies& moved,
                      const HXL3_kept_places& start) {
  if (moved.bodies.size() == linked.bodies.size()) return;
  const std::unordered_set<const HXL3_d_node*> met(moved.constraints.begin(), moved.constraints.end());
  const auto is_met = [&met](const HXL3_d_node* d) { return met.contains(d); };
  const HXL3_kept_places there(moved);
  start.put_back();
  const std::vector<block> blocks = find_blocks(linked);
  std::vector<HXL3_kept_places> found;
  for (const auto& [alone, top] : blocks) {
    const HXL3_kept_places here(alone);
    if (std::ranges::any_of(alone.constraints, is_met)) there.put_back();
    found.emplace_back(alone);
    here.put_back();
  }
  put_on_each_other(blocks, found);
}

namespace {

// By each constraint, and then by what is held.
std::vector<std::vector<int>> find_joined(const HXL3_linked_nodes& linked) {
  joining nodes(linked.nodes);
  std::vector<std::vector<int>> joined;
  for (HXL3_v_node* v : linked.constraints) {
    const HXL3_d_node* d = v->as_d_node();
    std::vector<int>& here = joined.emplace_back(d ? nodes.joined_by(*d) : std::vector<int>());
    if (d && !d->variable_link && !d->angle_axis()) continue;  // it joins nothing but its ends
    for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v))
      if (const int number = nodes.number_of(node)) here.push_back(number);
  }
  add_held(joined, linked.nodes);
  return joined;
}

}  // namespace

HXL3_linked_nodes HXL3_find_ring_around(HXL3_v_node& one, const HXL3_linked_nodes& linked) {
  const std::vector<std::vector<int>> joined = find_joined(linked);
  const auto at = std::ranges::find(linked.constraints, &one) - linked.constraints.begin();
  for (const ring& each : HXL3_find_body_rings(joined, static_cast<int>(linked.nodes.size()) + 1)) {
    if (std::ranges::find(each.constraints, at) == each.constraints.end()) continue;
    std::vector<bool> is_here(linked.nodes.size() + 1);
    is_here[each.top] = true;
    for (const int body : each.bodies) is_here[body] = true;
    HXL3_linked_nodes found;
    for (int i = 0; i < std::ssize(linked.nodes); ++i)
      if (is_here[i + 1]) found.nodes.push_back(linked.nodes[i]);
    for (int i = 0; i < std::ssize(linked.constraints); ++i)
      if (std::ranges::all_of(joined[i], [&](int body) { return is_here[body]; }))
        found.constraints.push_back(linked.constraints[i]);
    return found;
  }
  return linked;
}

std::vector<HXL3_linked_nodes> HXL3_find_split_components_around(HXL3_v_node& one,
                                                                 const HXL3_linked_nodes& ring) {
  const auto at = static_cast<int>(std::ranges::find(ring.constraints, &one) - ring.constraints.begin());
  std::vector<HXL3_linked_nodes> pieces;
  for (const std::vector<int>& each :
       HXL3_find_body_split_components(find_joined(ring), static_cast<int>(ring.nodes.size()) + 1, at)) {
    std::vector<HXL3_v_node*> own{&one};
    for (const int i : each)
      if (i != at && i < std::ssize(ring.constraints)) own.push_back(ring.constraints[i]);
    if (own.size() < ring.constraints.size()) pieces.push_back(ring.with_only(std::move(own)));
  }
  pieces.push_back(ring);
  return pieces;
}
