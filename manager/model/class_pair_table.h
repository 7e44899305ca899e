#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

class HXL3_d_node;
struct HXL3_dir_3d;

// What constraints say about pairs of classes of parallel directions. The classes are numbered from 1, and
// the table grows with those that it hears of. 0 stands for no class: there nothing is stored, and two
// directions without a class count as marked.
class HXL3_class_pair_table {
 public:
  // Before the two become one: each takes over what is known of the other.
  void merge_classes(std::int32_t a, std::int32_t b);

  // A perpendicular constraint joins them.
  void mark(std::int32_t i, std::int32_t j) { set(i, j, perpendicular); }
  bool is_marked(std::int32_t i, std::int32_t j) const { return is_set(i, j, perpendicular); }

  // An angle joins them. One that later stages can use is attached; the first stays.
  void mark_second(std::int32_t i, std::int32_t j) { set(i, j, angle); }
  bool is_second_marked(std::int32_t i, std::int32_t j) const { return is_set(i, j, angle); }
  void attach(std::int32_t i, std::int32_t j, HXL3_d_node* dimension);
  HXL3_d_node* attached(std::int32_t i, std::int32_t j) const;

 private:
  enum relation : std::uint8_t { perpendicular = 1, angle = 2 };

  void cover(std::int32_t i, std::int32_t j);
  void set(std::int32_t i, std::int32_t j, relation found);
  bool is_set(std::int32_t i, std::int32_t j, relation asked) const;

  std::vector<std::uint8_t> relations_;  // of every pair up to the last class that has any
  std::unordered_map<std::size_t, HXL3_d_node*> attached_;
};

// Whether the table of the current system knows the directions to be perpendicular, by their classes.
bool related_class(const HXL3_dir_3d& a, const HXL3_dir_3d& b);
