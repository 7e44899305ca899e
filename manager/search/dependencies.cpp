#include "search/dependencies.h"

#include <algorithm>

#include "nodes/v_node.h"

namespace {

using v_nodes = std::vector<HXL3_v_node*>;

bool contains(const v_nodes& nodes, const HXL3_v_node& node) {
  return std::ranges::find(nodes, &node) != nodes.end();
}

void add(v_nodes& nodes, HXL3_v_node& node) {
  if (!contains(nodes, node)) nodes.push_back(&node);
}

bool comes_of(const HXL3_v_node& node, const HXL3_v_node& source) {
  return &node == &source ||
         std::ranges::any_of(node.derived_from, [&](const HXL3_v_node* s) { return comes_of(*s, source); });
}

}  // namespace

void HXL3_add_dependent_bonds(v_nodes& sources, HXL3_v_node& source) {
  if (!source.is_internal()) add(sources, source);
  for (HXL3_v_node* further : source.derived_from) add(sources, *further);
}

void HXL3_record_dependency(HXL3_v_node& derived, HXL3_v_node& source) {
  HXL3_record_implication(source, derived);
  v_nodes sources;
  HXL3_add_dependent_bonds(sources, source);
  HXL3_record_dependencies_of_list(derived, sources);
}

// Two constraints can each come to be derived from the other. The later record is left out: verdicts are
// passed along the sources, and that has to end.
void HXL3_record_dependencies_of_list(HXL3_v_node& derived, const v_nodes& sources) {
  for (HXL3_v_node* source : sources) {
    if (comes_of(*source, derived)) continue;
    add(derived.derived_from, *source);
    HXL3_record_implication(*source, derived);
  }
}

void HXL3_record_implication(HXL3_v_node& implying, HXL3_v_node& implied) {
  add(implying.implies, implied);
  add(implied.implied_by, implying);
}

void HXL3_end_dependencies(HXL3_v_node& node) {
  for (HXL3_v_node* implied : node.implies) {
    std::erase(implied->implied_by, &node);
    std::erase(implied->derived_from, &node);
  }
  for (HXL3_v_node* implying : node.implied_by) std::erase(implying->implies, &node);
  for (v_nodes* list : {&node.derived_from, &node.implies, &node.implied_by}) list->clear();
}
