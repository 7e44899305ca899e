#pragma once

#include <algorithm>
#include <iterator>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "nodes/relation_classes.h"
#include "support/graph.h"

// A graph of lines, drawn in letters: "a=b b-c" puts a and b in the same place, and b and c at a distance.
// The constraints hang on every node in the order of the drawing.
class drawn_graph : public graph {
 public:
  explicit drawn_graph(const std::string& drawing = "") { draw(drawing); }

  void draw(const std::string& drawing) {
    std::istringstream words(drawing);
    std::vector<std::string> edges(std::istream_iterator<std::string>(words), {});
    std::reverse(edges.begin(), edges.end());  // a new half stands before the older ones
    for (const std::string& edge : edges) dimension(type_of(edge[1]), (*this)[edge[0]], (*this)[edge[2]]);
  }

  // Geometry that shall not be a line is given its letter before it is drawn.
  HXL3_g_node& operator[](char name) { return nodes_[name] ? *nodes_[name] : give(name, line()); }
  HXL3_g_node& give(char name, HXL3_g_node& node) { return *(nodes_[name] = &node); }
  HXL3_set_g_node& rigid_set(char name, const std::string& members) {
    HXL3_set_g_node& set = graph::rigid_set();
    for (char member : members) set.add_member((*this)[member]);
    give(name, set);
    return set;
  }
  // Puts them in one class, in the way of `relate(relations.parallel, "ab")`.
  template <typename Class>
  void relate(HXL3_relation_registry<Class>& registry, const std::string& members) {
    auto& made = *new Class(registry);
    for (char name : members) new HXL3_relation_node<Class>(made, (*this)[name]);
  }

  HXL3_d_node& between(char a, char b) { return *(*this)[a].find_any_d_node_to((*this)[b]); }
  // The half that hangs on the first one.
  HXL3_h_node& half(char on, char to) {
    HXL3_h_node& first = between(on, to).h_node_1();
    return first.owner() == &(*this)[on] ? first : *first.partner();
  }

  char name(const HXL3_g_node& node) const {
    for (const auto& [name, named] : nodes_)
      if (named == &node) return name;
    return '?';
  }
  std::string names(const HXL3_ptr_array<HXL3_g_node>& nodes) const {
    std::string found;
    for (int i = 0; i < nodes.count(); ++i) found += name(*nodes[i]);
    return found;
  }
  // Constraints as in the drawing, seen from the ends where the halves hang: "bc cd".
  std::string names(const HXL3_ptr_array<HXL3_h_node>& halves) const {
    std::string found;
    for (int i = 0; i < halves.count(); ++i)
      found += std::string(i > 0, ' ') + name(*halves[i]->owner()) + name(*halves[i]->partner()->owner());
    return found;
  }
  std::string names(const HXL3_d_node& dimension) const {
    return {name(*dimension.g_node_1()), name(*dimension.g_node_2())};
  }
  std::string names(const HXL3_ptr_array<HXL3_d_node>& dimensions) const {
    std::string found;
    for (int i = 0; i < dimensions.count(); ++i) found += std::string(i > 0, ' ') + names(*dimensions[i]);
    return found;
  }

  HXL3_relation_registries relations;

  bool has_marks() const {
    for (const auto& [name, node] : nodes_) {
      if (!node->is_unmarked()) return true;
      for (const HXL3_h_node& half : node->h_nodes)
        if (!half.d_node().is_unmarked()) return true;
    }
    return false;
  }

 private:
  static std::int32_t type_of(char drawn) {
    switch (drawn) {
      case '=': return HXL3_COINCIDENT;
      case '|': return HXL3_PARALLEL;
      case '<': return HXL3_ANGLE;
      case 'I': return HXL3_IDENTITY;
      default: return HXL3_DISTANCE;
    }
  }

  std::map<char, HXL3_g_node*> nodes_;
};
