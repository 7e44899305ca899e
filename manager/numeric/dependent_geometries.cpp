/*
 * Keeps track of shapes that are computed from other geometry, and of the unknowns that move them.
 * After `add` has recorded what follows what, `put_in_order` sorts the shapes so that each comes
 * after those it follows, and collects their columns; the column queries and `follow` rely on
 * that. The function at the end rebuilds such shapes straight from constraints, without this
 * bookkeeping.
 */
#include "numeric/dependent_geometries.h"

#include <algorithm>
#include <utility>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/spline_g_node.h"

namespace {

HXL3_g_node& node_of(const HXL3_subdiagram_geometry_entry& entry) { return *entry.node.as_any_g_node(); }

void keep_each_once(std::vector<int>& columns) {
  std::ranges::sort(columns);
  columns.erase(std::ranges::unique(columns).begin(), columns.end());
}

}  // namespace

// --- What follows what ---

void HXL3_dependent_geometries::add(const HXL3_d_node& by, HXL3_subdiagram_geometry_entry& followed) {
  const auto [known, is_new] = numbers_.try_emplace(by.g_node_1(), shapes_.size());
  if (is_new) shapes_.push_back({by.g_node_1(), {}, {}});
  shapes_[known->second].dependences.push_back({&by, &followed});
}

void HXL3_dependent_geometries::put_in_order() {
  enum class state { open, begun, done };
  std::vector<state> states(shapes_.size(), state::open);
  std::vector<std::size_t> order;
  std::vector<std::pair<std::size_t, std::size_t>>
      begun;  // a depth-first search: each shape, and its next dependence
  for (std::size_t first = 0; first < shapes_.size(); ++first) {
    if (states[first] == state::open) begun.emplace_back(first, 0);
    while (!begun.empty()) {
      auto& [number, next] = begun.back();
      std::vector<dependence>& its = shapes_[number].dependences;
      states[number] = next == its.size() ? state::done : state::begun;
      if (next == its.size()) {
        order.push_back(number);
        begun.pop_back();
        continue;
      }
      // `next` isn't advanced when the search descends, so on return the same dependence is looked
      // at again, found done and passed.
      const auto followed = numbers_.find(&node_of(*its[next].followed));
      if (followed == numbers_.end() || states[followed->second] == state::done)
        ++next;
      else if (states[followed->second] == state::begun)  // a cycle is cut
        its.erase(its.begin() + static_cast<std::ptrdiff_t>(next));
      else
        begun.emplace_back(followed->second, 0);
    }
  }
  std::vector<shape> ordered;
  for (const std::size_t number : order) ordered.push_back(std::move(shapes_[number]));
  shapes_ = std::move(ordered);
  // The indices have changed, and `add_columns` below looks shapes up through them.
  for (std::size_t i = 0; i < shapes_.size(); ++i) numbers_[shapes_[i].node] = i;
  for (shape& each : shapes_) {
    each.columns.clear();
    for (const dependence& its : each.dependences) add_columns(its, each.columns);
    keep_each_once(each.columns);
  }
}

const HXL3_dependent_geometries::shape* HXL3_dependent_geometries::find(const HXL3_g_node& node) const {
  const auto found = numbers_.find(&node);
  return found == numbers_.end() ? nullptr : &shapes_[found->second];
}

// Copies the columns of a followed shape instead of descending further, so these must be complete
// already, as the order ensures. A held body adds none of its own.
void HXL3_dependent_geometries::add_columns(const dependence& each, std::vector<int>& columns) const {
  for (const HXL3_body::freedom& f : each.followed->carrier->body) columns.push_back(f.column);
  if (each.followed->number.column >= 0) columns.push_back(each.followed->number.column);
  if (const shape* further = find(node_of(*each.followed)))
    columns.insert(columns.end(), further->columns.begin(), further->columns.end());
}

std::vector<int> HXL3_dependent_geometries::columns_of(HXL3_g_node& node, std::optional<double> near) const {
  const shape* const known = find(node);
  // Only a spline narrows its columns to the dependences with influence near the given value;
  // other shapes give all of theirs, and a node that follows nothing gives none.
  const HXL3_spline_g_node* const spline = known && near ? node.as_spline_g_node() : nullptr;
  if (!spline) return known ? known->columns : std::vector<int>();
  std::vector<int> columns;
  for (const dependence& each : known->dependences)
    if (spline->has_influence_near(*near, *each.by)) add_columns(each, columns);
  keep_each_once(columns);
  return columns;
}

std::vector<int> HXL3_dependent_geometries::all_columns() const {
  std::vector<int> columns;
  for (const shape& each : shapes_) columns.insert(columns.end(), each.columns.begin(), each.columns.end());
  keep_each_once(columns);
  return columns;
}

// A shape may be computed from an earlier one, which has to be rebuilt by then.
void HXL3_dependent_geometries::follow() const {
  for (const shape& each : shapes_) each.node->rebuild_shape(false);
}

void HXL3_update_dependent_geometries(std::span<HXL3_d_node* const> constraints) {
  if (!HXL3_current_graph().seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  HXL3_g_node* last = nullptr;
  // Neighbouring dependences of one geometry rebuild it once; where they are scattered, it is
  // rebuilt for each run of them.
  for (const HXL3_d_node* d : constraints)
    if (d->is_dependence() && d->g_node_1() != last) (last = d->g_node_1())->rebuild_shape(false);
}
