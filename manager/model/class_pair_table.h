#pragma once

#include <cstdint>
#include <unordered_map>

class HXL3_d_node;
struct HXL3_dir_3d;

// What constraints say about pairs of classes of parallel directions. The classes are numbered from 1, and of
// the pairs only those are stored that have a relation. 0 stands for no class, of which nothing is known.
class HXL3_class_pair_table {
 public:
  // From now on the two are one, which has all relations of both. Of two attached angles that of the class
  // with the lower number stays.
  void merge_classes(std::int32_t a, std::int32_t b);

  // A perpendicular constraint joins them.
  void mark(std::int32_t i, std::int32_t j) { join(i, j, {.is_perpendicular = true}); }
  bool is_marked(std::int32_t i, std::int32_t j) const;

  // An angle joins them that later stages can use; the first stays.
  void attach(std::int32_t i, std::int32_t j, HXL3_d_node* dimension) { join(i, j, {.attached = dimension}); }
  HXL3_d_node* attached(std::int32_t i, std::int32_t j) const { return between(i, j).attached; }

 private:
  struct relation {
    bool is_perpendicular = false;
    HXL3_d_node* attached = nullptr;

    void add(const relation& other);
  };
  using relations_of_class = std::unordered_map<std::int32_t, relation>;  // by the other class

  std::int32_t merged(std::int32_t number) const;
  void join(std::int32_t i, std::int32_t j, const relation& found);
  relation between(std::int32_t i, std::int32_t j) const;

  std::unordered_map<std::int32_t, relations_of_class> relations_;  // each from both sides
  std::unordered_map<std::int32_t, std::int32_t> merged_into_;      // a class with a lower number
};

// Whether the table of the current system knows the directions to be perpendicular, by their classes.
bool related_class(const HXL3_dir_3d& a, const HXL3_dir_3d& b);
