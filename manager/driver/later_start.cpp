#include "driver/later_start.h"

#include <algorithm>
#include <ranges>

#include "nodes/each_node.h"
#include "nodes/g_node.h"

bool HXL3_later_start::go_on() {
  std::vector<HXL3_geometry*> moved;
  HXL3_for_each_g_node(lists_, [&moved](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_any_g_node();
    if (g && !g->is_auxiliary() && g->geometry->has_changed()) moved.push_back(g->geometry.get());
  });
  const auto is_spline = [](const HXL3_geometry* g) {
    return g->declared_kind() == HXL3_g_node_type::spline_curve;
  };
  if (std::ranges::any_of(moved, is_spline)) return false;
  lists_.motions_within_sets.clear();
  for (HXL3_geometry* g : moved) {
    gone_.push_back({g, g->source_data(), g->current_change()});
    g->start_from_here();
  }
  return true;
}

HXL3_later_start::~HXL3_later_start() {
  for (const way& each : gone_ | std::views::reverse) each.geometry->start_from(each.source, each.change);
}
