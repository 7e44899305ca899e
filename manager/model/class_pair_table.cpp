#include "model/class_pair_table.h"

#include <algorithm>

#include "foundation/vec_3d.h"

namespace {

bool are_classes(std::int32_t i, std::int32_t j) { return i > 0 && j > 0; }

// Of each class come its pairs with the earlier ones and with itself, so that the table can grow.
std::size_t index_of(std::int32_t i, std::int32_t j) {
  const auto low = static_cast<std::size_t>(std::min(i, j)), high = static_cast<std::size_t>(std::max(i, j));
  return high * (high - 1) / 2 + low - 1;
}

}  // namespace

void HXL3_class_pair_table::cover(std::int32_t i, std::int32_t j) {
  const std::int32_t last = std::max(i, j);
  relations_.resize(std::max(relations_.size(), index_of(last, last) + 1));
}

void HXL3_class_pair_table::set(std::int32_t i, std::int32_t j, relation found) {
  if (!are_classes(i, j)) return;
  cover(i, j);
  relations_[index_of(i, j)] |= found;
}

bool HXL3_class_pair_table::is_set(std::int32_t i, std::int32_t j, relation asked) const {
  if (!are_classes(i, j)) return i == j;
  const std::size_t index = index_of(i, j);
  return index < relations_.size() && (relations_[index] & asked) != 0;
}

void HXL3_class_pair_table::attach(std::int32_t i, std::int32_t j, HXL3_d_node* dimension) {
  if (!are_classes(i, j)) return;
  cover(i, j);
  attached_.try_emplace(index_of(i, j), dimension);
}

HXL3_d_node* HXL3_class_pair_table::attached(std::int32_t i, std::int32_t j) const {
  if (!are_classes(i, j)) return nullptr;
  const auto found = attached_.find(index_of(i, j));
  return found == attached_.end() ? nullptr : found->second;
}

void HXL3_class_pair_table::merge_classes(std::int32_t a, std::int32_t b) {
  if (!are_classes(a, b)) return;
  cover(a, b);
  for (std::int32_t k = 1; index_of(k, k) < relations_.size(); ++k) {
    std::uint8_t &with_a = relations_[index_of(k, a)], &with_b = relations_[index_of(k, b)];
    with_a = with_b = with_a | with_b;
    if (HXL3_d_node* dimension = attached(k, a)) attach(k, b, dimension);
    if (HXL3_d_node* dimension = attached(k, b)) attach(k, a, dimension);
  }
}

bool related_class(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  const HXL3_class_pair_table* table = HXL3_current_idimsys_g3_globals().class_pair_table;
  return table && a.class_id > 0 && b.class_id > 0 && table->is_marked(a.class_id, b.class_id);
}
