/*
 * Records source and change of moved geometry before restarting it from its present place, and
 * hands them back on destruction.
 */
#include "driver/moved_start.h"

#include <ranges>

#include "nodes/each_node.h"
#include "nodes/g_node.h"

void HXL3_moved_start::move_here() {
  lists_.motions_within_sets.clear();
  HXL3_for_each_g_node(lists_, [this](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_any_g_node();
    if (!g || g->is_auxiliary() || !g->geometry->has_changed()) return;
    motions_.push_back({g->geometry.get(), g->geometry->source_data(), g->geometry->current_change()});
    g->geometry->start_from_here();
  });
}

HXL3_moved_start::~HXL3_moved_start() {
  // After two calls of move_here, a geometry can have two entries; the later one is unwound first.
  for (const motion& each : motions_ | std::views::reverse)
    each.geometry->start_from(each.source, each.change);
}
