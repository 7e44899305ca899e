/*
 * Keeps which shape depends on which geometry as a graph without cycles, and lists the shapes so
 * that each stands after those it depends on. Adding a pair renews that order. The column queries
 * walk the pairs down to the unknowns, and following goes through the list once from the front.
 */
#include "numeric/dependent_shapes.h"

#include <algorithm>

#include "nodes/dimensions/d_node.h"
#include "nodes/spline_g_node.h"

namespace {

HXL3_g_node& node_of(const HXL3_subdiagram_geometry_entry& entry) { return *entry.node.as_any_g_node(); }

void keep_each_once(std::vector<int>& columns) {
  std::ranges::sort(columns);
  columns.erase(std::ranges::unique(columns).begin(), columns.end());
}

}  // namespace

// --- What follows what ---

void HXL3_dependent_shapes::add(const HXL3_d_node& by, HXL3_subdiagram_geometry_entry& followed) {
  HXL3_g_node& shape = *by.g_node_1();
  // A pair that would close a cycle is dropped without notice. The recursions below have no other
  // stop, so with a cycle they would never end.
  if (&node_of(followed) == &shape || follows(node_of(followed), shape)) return;  // no shape follows itself
  dependences_.push_back({&shape, &by, &followed});
  if (std::ranges::find(shapes_, &shape) == shapes_.end()) shapes_.push_back(&shape);
  // A new pair can deepen shapes entered earlier, so all are sorted again. If C follows B comes
  // first, C has depth 1; once B follows A is added, B has 1 and C has 2, and B moves ahead of C.
  std::ranges::stable_sort(shapes_, {}, [this](const HXL3_g_node* each) { return depth(*each); });
}

int HXL3_dependent_shapes::depth(const HXL3_g_node& shape) const {
  int most = 0;
  for (const dependence& each : dependences_)
    if (each.shape == &shape) most = std::max(most, 1 + depth(node_of(*each.followed)));
  return most;
}

bool HXL3_dependent_shapes::follows(const HXL3_g_node& shape, const HXL3_g_node& other) const {
  return std::ranges::any_of(dependences_, [&](const dependence& each) {
    const HXL3_g_node& followed = node_of(*each.followed);
    return each.shape == &shape && (&followed == &other || follows(followed, other));
  });
}

std::vector<int> HXL3_dependent_shapes::columns_of(HXL3_g_node& shape, std::optional<double> near) const {
  std::vector<int> columns;
  if (std::ranges::find(shapes_, &shape) == shapes_.end()) return columns;
  const HXL3_spline_g_node* spline = near ? shape.as_spline_g_node() : nullptr;
  for (const dependence& each : dependences_) {
    // The parameter narrows only this shape's own pairs, and only for a spline; the recursion
    // below passes none, so further shapes give all their columns.
    if (each.shape != &shape || (spline && !spline->is_bent_near(*near, *each.by))) continue;
    for (const HXL3_body::freedom& f : each.followed->carrier->body) columns.push_back(f.column);
    if (each.followed->number.column >= 0) columns.push_back(each.followed->number.column);
    const std::vector<int> further = columns_of(node_of(*each.followed));
    columns.insert(columns.end(), further.begin(), further.end());
  }
  keep_each_once(columns);
  return columns;
}

std::vector<int> HXL3_dependent_shapes::all_columns() const {
  std::vector<int> columns;
  for (HXL3_g_node* shape : shapes_) {
    const std::vector<int> more = columns_of(*shape);
    columns.insert(columns.end(), more.begin(), more.end());
  }
  keep_each_once(columns);
  return columns;
}

void HXL3_dependent_shapes::follow() const {
  for (HXL3_g_node* shape : shapes_) shape->reset_subtree(false);
}

void HXL3_follow_shapes(std::span<HXL3_d_node* const> constraints) {
  HXL3_g_node* last = nullptr;
  // Only neighbouring constraints of the same shape are taken together; a shape that comes again
  // after another one is reset again.
  for (const HXL3_d_node* d : constraints)
    if (d->is_dependence() && d->g_node_1() != last) (last = d->g_node_1())->reset_subtree(false);
}
