#include "model/class_pair_table.h"

#include <algorithm>

#include "foundation/vec_3d.h"

void HXL3_class_pair_table::add(std::int32_t i, std::int32_t j, entry found) {
  if (i <= 0 || j <= 0) return;
  entries_.resize(std::max<std::size_t>(entries_.size(), std::max(i, j) + 1));
  for (entry* known : {&entries_[i][j], &entries_[j][i]}) {
    known->relations |= found.relations;
    if (!known->dimension) known->dimension = found.dimension;
  }
}

HXL3_class_pair_table::entry HXL3_class_pair_table::at(std::int32_t i, std::int32_t j) const {
  if (i <= 0 || j <= 0 || static_cast<std::size_t>(i) >= entries_.size()) return {};
  const auto found = entries_[i].find(j);
  return found == entries_[i].end() ? entry{} : found->second;
}

bool HXL3_class_pair_table::is_set(std::int32_t i, std::int32_t j, relation asked) const {
  return i <= 0 || j <= 0 ? i == j : (at(i, j).relations & asked) != 0;
}

void HXL3_class_pair_table::merge_classes(std::int32_t a, std::int32_t b) {
  const auto entries_of = [&](std::int32_t i) {
    const bool has_any = i > 0 && static_cast<std::size_t>(i) < entries_.size();
    return has_any ? entries_[i] : std::unordered_map<std::int32_t, entry>();
  };
  const auto of_a = entries_of(a), of_b = entries_of(b);
  for (const auto& [other, known] : of_a) add(b, other, known);
  for (const auto& [other, known] : of_b) add(a, other, known);
}

bool related_class(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  const HXL3_class_pair_table* table = HXL3_current_idimsys_g3_globals().class_pair_table;
  return table && a.class_id > 0 && b.class_id > 0 && table->is_marked(a.class_id, b.class_id);
}
