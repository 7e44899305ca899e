/*
 * Keeps a symmetric table of relations between numbered direction classes, along with links from
 * merged numbers to the ones they went into. Queries and entries first pass their numbers through
 * merged, so callers may go on using a number that has been merged away. merge_classes hands the
 * row of the higher number to the lower one through join. related_class asks the table of the
 * current globals and answers false when there is none.
 */
#include "model/class_pair_table.h"

#include <utility>

#include "foundation/vec_3d.h"

namespace {

bool are_classes(std::int32_t i, std::int32_t j) { return i > 0 && j > 0; }

}  // namespace

void HXL3_class_pair_table::relation::add(const relation& other) {
  is_perpendicular |= other.is_perpendicular;
  if (!attached) attached = other.attached;
}

std::int32_t HXL3_class_pair_table::merged(std::int32_t number) const {
  // Follows chains: after 3 went into 2 and 2 into 1, the number 3 gives 1. Each link leads to a
  // lower number, so the loop ends.
  for (auto next = merged_into_.find(number); next != merged_into_.end(); next = merged_into_.find(number))
    number = next->second;
  return number;
}

void HXL3_class_pair_table::join(std::int32_t i, std::int32_t j, const relation& found) {
  if (!are_classes(i, j)) return;
  i = merged(i);
  j = merged(j);
  relations_[i][j].add(found);
  if (i != j) relations_[j][i].add(found);
}

HXL3_class_pair_table::relation HXL3_class_pair_table::between(std::int32_t i, std::int32_t j) const {
  if (!are_classes(i, j)) return {};
  const auto of_i = relations_.find(merged(i));
  if (of_i == relations_.end()) return {};
  const auto found = of_i->second.find(merged(j));
  return found == of_i->second.end() ? relation{} : found->second;
}

bool HXL3_class_pair_table::is_marked(std::int32_t i, std::int32_t j) const {
  return between(i, j).is_perpendicular;
}

void HXL3_class_pair_table::merge_classes(std::int32_t a, std::int32_t b) {
  if (!are_classes(a, b)) return;
  a = merged(a);
  b = merged(b);
  if (a == b) return;
  if (b < a) std::swap(a, b);
  const relations_of_class of_b = std::exchange(relations_[b], {});
  relations_.erase(b);
  // Has to be set before the loop: a relation of b with itself reaches join as the pair a and b,
  // and only through this link becomes one of a with itself.
  merged_into_[b] = a;
  for (const auto& [other, found] : of_b) {
    if (other != b) relations_[other].erase(b);
    join(a, other, found);
  }
}

bool related_class(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  const HXL3_class_pair_table* table = HXL3_current_globals().class_pair_table;
  return table && a.class_id > 0 && b.class_id > 0 && table->is_marked(a.class_id, b.class_id);
}
