#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

class HXL3_d_node;
struct HXL3_dir_3d;

// What constraints say about pairs of classes of parallel directions. The classes are numbered from 1. 0
// stands for no class: there nothing is stored, and two directions without a class count as marked.
class HXL3_class_pair_table {
 public:
  // Before the two become one: each takes over what is known of the other.
  void merge_classes(std::int32_t a, std::int32_t b);

  // A perpendicular constraint joins them.
  void mark(std::int32_t i, std::int32_t j) { add(i, j, {perpendicular, nullptr}); }
  bool is_marked(std::int32_t i, std::int32_t j) const { return is_set(i, j, perpendicular); }

  // An angle joins them. One that later stages can use is attached; the first stays.
  void mark_second(std::int32_t i, std::int32_t j) { add(i, j, {angle, nullptr}); }
  bool is_second_marked(std::int32_t i, std::int32_t j) const { return is_set(i, j, angle); }
  void attach(std::int32_t i, std::int32_t j, HXL3_d_node* dimension) { add(i, j, {0, dimension}); }
  HXL3_d_node* attached(std::int32_t i, std::int32_t j) const { return at(i, j).dimension; }

 private:
  enum relation : std::uint8_t { perpendicular = 1, angle = 2 };
  struct entry {
    std::uint8_t relations = 0;
    HXL3_d_node* dimension = nullptr;  // that was attached
  };

  void add(std::int32_t i, std::int32_t j, entry found);
  entry at(std::int32_t i, std::int32_t j) const;
  bool is_set(std::int32_t i, std::int32_t j, relation asked) const;

  // Of each class, by the number of the other one. Few pairs of all that there could be have an entry.
  std::vector<std::unordered_map<std::int32_t, entry>> entries_;
};

// Whether the table of the current system knows the directions to be perpendicular, by their classes.
bool related_class(const HXL3_dir_3d& a, const HXL3_dir_3d& b);
