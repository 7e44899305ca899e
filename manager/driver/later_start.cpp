/*
 * Restarts changed geometry from its present place on each go_on, and gives back the sources when
 * it ends.
 */
#include "driver/later_start.h"

#include <ranges>

#include "nodes/each_node.h"
#include "nodes/g_node.h"

void HXL3_later_start::go_on() {
  lists_.motions_within_sets.clear();
  HXL3_for_each_g_node(lists_, [this](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_any_g_node();
    if (!g || g->is_auxiliary() || !g->geometry->has_changed()) return;
    gone_.push_back({g->geometry.get(), g->geometry->source_data(), g->geometry->current_change()});
    g->geometry->start_from_here();
  });
}

HXL3_later_start::~HXL3_later_start() {
  // Last first: geometry noted twice must end with its oldest source.
  for (const way& each : gone_ | std::views::reverse) each.geometry->start_from(each.source, each.change);
}
