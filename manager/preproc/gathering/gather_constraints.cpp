#include <map>
#include <tuple>
#include <vector>

#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/classes/relation_tidying.h"
#include "preproc/preproc.h"

// Where several geometries are the same in some respect, their constraints say together what none of them
// says alone. So one member of each relation class gets the constraints of all, as far as they are about what
// the members have in common.

namespace {

HXL3_relation_registries& relations() { return *HXL3_current_globals().relations; }

bool is_fixed(const HXL3_g_node& node) { return node.level() == HXL3_level::fixed; }

// In each component of a class the member of the highest rank is chosen, of equals the first. `move` takes
// one of the others and the chosen one.
template <typename Class, typename Rank, typename Move>
void gather(const HXL3_relation_registry<Class>& registry, Rank rank, Move move) {
  for (const Class& related : registry.classes) {
    if (!related.relates_anything()) continue;
    std::map<int, std::vector<HXL3_g_node*>> components;
    for (const HXL3_relation_node<Class>& member : related.members)
      components[member.g_node().component_number()].push_back(&member.g_node());
    for (const auto& [number, members] : components) {
      if (members.size() == 1) continue;
      HXL3_g_node* chosen = members.front();
      auto highest = rank(*chosen);
      for (HXL3_g_node* member : members)
        if (const auto of_member = rank(*member); of_member > highest) {
          chosen = member;
          highest = of_member;
        }
      for (HXL3_g_node* member : members)
        if (member != chosen) move(*member, *chosen);
    }
  }
}

// What ties the two together stays.
template <typename Concerns>
void move_open_constraints(HXL3_g_node& from, HXL3_g_node& to, Concerns concerns) {
  for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(from))) {
    const HXL3_g_node& far = *half.partner()->owner();
    const bool leaves_class = far.type == HXL3_g_node_type::star || !HXL3_g_node::same_centre(far, to);
    if (leaves_class && concerns(half.d_node())) half.move_to_g_node(to);
  }
}

}  // namespace

void HXL3_preproc::replace_to_same_centre() {
  const HXL3_timer timer("HXL3_preproc::replace_to_same_centre");
  gather(relations().same_centre, is_fixed, [](HXL3_g_node& from, HXL3_g_node& to) {
    move_open_constraints(from, to, [&](const HXL3_d_node& d) {
      return from.type != HXL3_g_node_type::circle || d.can_solve_end(from);
    });
  });
}

void HXL3_preproc::replace_to_identical() {
  const HXL3_timer timer("HXL3_preproc::replace_to_identical");
  gather(relations().identity, is_fixed, [](HXL3_g_node& from, HXL3_g_node& to) {
    if (from.geometry->has_radius()) move_open_constraints(from, to, [](const HXL3_d_node&) { return true; });
  });
}

void HXL3_preproc::replace_parallel() {
  const HXL3_timer timer("HXL3_preproc::replace_parallel");
  const auto rank = [](const HXL3_g_node& node) {
    if (is_fixed(node)) return std::tuple(true, 0, 0);
    int fixed_neighbours = 0;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
      fixed_neighbours += is_fixed(*half.partner()->owner());
    return std::tuple(false, fixed_neighbours, node.h_count);
  };
  gather(relations().parallel, rank, HXL3_move_perpendicular_constraints);
}

void HXL3_preproc::restore_reassigned() {
  const HXL3_timer timer("HXL3_preproc::restore_reassigned");
  for (const auto* list : {&node_lists.d_nodes, &node_lists.extra_d_nodes})
    for (HXL3_d_node& d : *list)
      if (!d.is_set_aside()) d.restore_ends();
}
