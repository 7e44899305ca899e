#include "search/edge_collectors.h"

#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"
#include "search/reached_nodes.h"

namespace {

HXL3_g_node& far_end(const HXL3_h_node& half) { return *half.partner()->owner(); }

bool leads_to_identical(const HXL3_h_node& half) { return half.is_open() && half.d_node().makes_identical(); }
bool leads_to_fully_identical(const HXL3_h_node& half) {
  return half.is_open() && half.d_node().is_identity_making();
}

// Before the classes are filled nothing is known to have the same centre.
bool leaves_centre(const HXL3_h_node& half) {
  return far_end(half).type == HXL3_g_node_type::star ||
         !HXL3_g_node::same_centre(*half.owner(), far_end(half));
}

bool is_of_type(const HXL3_d_node& d, std::int32_t type) {
  switch (type) {
    case HXL3_COINCIDENT: return d.is_coincident();
    case HXL3_CONCENTRIC: return d.is_concentric();
    default: return d.dimension_type() == type;
  }
}

}  // namespace

// --- Constraints that leave a group ---

void HXL3_collect_edges_across_identities(HXL3_g_node& node, HXL3_half_edges& out) {
  HXL3_for_each_leaving(node, HXL3_h_state::open, leads_to_identical, [&](HXL3_h_node& half) {
    if (leaves_centre(half)) out.append(&half);
  });
}

void HXL3_collect_edges_across_identity_makers(HXL3_g_node& node, HXL3_half_edges& out,
                                               HXL3_half_edges* pending) {
  const HXL3_h_state last = pending ? HXL3_h_state::pending : HXL3_h_state::open;
  HXL3_for_each_leaving(node, last, leads_to_fully_identical, [&](HXL3_h_node& half) {
    const HXL3_g_node& far = far_end(half);
    if (far.type == HXL3_g_node_type::star || !half.owner()->is_identical(far))
      (half.is_open() ? out : *pending).append(&half);
  });
}

void HXL3_collect_edges_across_coincidences(HXL3_g_node& node, std::int32_t type, HXL3_half_edges& out,
                                            bool with_pending) {
  const HXL3_h_state last = with_pending ? HXL3_h_state::pending : HXL3_h_state::open;
  HXL3_for_each_leaving(node, last, leads_to_identical, [&](HXL3_h_node& half) {
    if (is_of_type(half.d_node(), type) && leaves_centre(half)) out.append(&half);
  });
}

void HXL3_collect_edges_across_parallels(HXL3_g_node& node, HXL3_half_edges& out, const HXL3_d_node* skipped,
                                         std::optional<std::int32_t> type) {
  const bool classes_known = node.geometry->relations().same_centre_class != 0;
  if (!classes_known) {
    const auto joins = [&](const HXL3_h_node& half) {
      return half.is_open() && &half.d_node() != skipped && half.d_node().fixes_direction();
    };
    return HXL3_for_each_leaving(node, HXL3_h_state::open, joins, [&](HXL3_h_node& half) {
      if (&half.d_node() != skipped) out.append(&half);
    });
  }
  // Constraints between known geometry are used up, yet they still say what is parallel.
  const auto counts = [&](const HXL3_h_node& half) {
    const HXL3_g_node &near = *half.owner(), &far = far_end(half);
    return &half.d_node() != skipped &&
           (half.is_open() ||
            (near.level_not_0() && far.level_not_0() && near.component_number() == far.component_number()));
  };
  const auto joins = [&](const HXL3_h_node& half) {
    return counts(half) && half.d_node().is_dimension(HXL3_PARALLEL);
  };
  HXL3_for_each_leaving(node, HXL3_h_state::used, joins, [&](HXL3_h_node& half) {
    if (!counts(half)) return;
    const HXL3_g_node& far = far_end(half);
    const bool leaves = far.type == HXL3_g_node_type::star || !half.owner()->is_parallel(far);
    if (type ? is_of_type(half.d_node(), *type) : leaves) out.append(&half);
  });
}

// --- Members that stand for a group ---

namespace {

bool is_known_geometry(const HXL3_g_node& node) {
  return node.level_not_0() && !node.is_set_representative();
}

bool joins_parallel(const HXL3_h_node& half) {
  return half.is_open() && half.d_node().is_dimension(HXL3_PARALLEL);
}

}  // namespace

HXL3_g_node* HXL3_find_class_representative(HXL3_g_node& node) {
  if (!node.geometry->has_direction()) return nullptr;
  if (const HXL3_parallel_class* parallels = node.parallel_class_record()) {
    if (is_known_geometry(node)) return &node;
    for (const HXL3_parallel_node& member : parallels->members) {
      if (is_known_geometry(member.g_node())) return &member.g_node();
      if (!member.g_node().level_not_0()) break;  // known members come first
    }
    return nullptr;
  }
  HXL3_reached_nodes group(node, joins_parallel);
  for (HXL3_g_node& member : group) {
    if (member.level_not_0()) return &member;
    if (!member.is_in_rigid_set()) continue;
    for (const HXL3_si_node& entry : member.rigid_set()->member_list)
      if (entry.member.geometry->has_direction() &&
          HXL3_directions_parallel(*entry.member.geometry, *member.geometry))
        group.add_last(entry.member);
  }
  return nullptr;
}

HXL3_g_node* HXL3_find_identity_representative(HXL3_g_node& node) {
  for (HXL3_g_node& member : HXL3_reached_nodes(node, leads_to_identical))
    if (member.level_not_0()) return &member;
  return nullptr;
}
