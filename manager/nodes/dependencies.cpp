#include "nodes/dependencies.h"

#include <algorithm>

#include "foundation/mark.h"
#include "nodes/v_node.h"

namespace {

using v_nodes = std::vector<HXL3_v_node*>;

bool contains(const auto& nodes, const HXL3_v_node& node) {
  return std::ranges::find(nodes, &node) != nodes.end();
}

void add(auto& nodes, HXL3_v_node& node) {
  if (!contains(nodes, node)) nodes.push_back(&node);
}

// Whether the node is the source, or was derived from it by any number of steps.
bool comes_of(HXL3_v_node& node, const HXL3_v_node& source) {
  if (&node == &source) return true;
  if (source.implies.empty()) return false;  // nothing was derived from it yet
  const HXL3_mark seen;
  v_nodes reached{&node};
  node.set_mark(seen);
  for (std::size_t i = 0; i < reached.size(); ++i)
    for (HXL3_v_node* further : reached[i]->derived_from)
      if (!further->is_marked(seen)) {
        further->set_mark(seen);
        reached.push_back(further);
      }
  const bool found = source.is_marked(seen);
  for (HXL3_v_node* each : reached) each->clear_mark(seen);
  return found;
}

}  // namespace

void HXL3_add_dependent_bonds(v_nodes& sources, HXL3_v_node& source) {
  if (!source.is_internal()) return add(sources, source);
  for (HXL3_v_node* further : source.derived_from) add(sources, *further);
}

void HXL3_record_dependency(HXL3_v_node& derived, HXL3_v_node& source) {
  HXL3_record_implication(source, derived);
  v_nodes sources;
  HXL3_add_dependent_bonds(sources, source);
  HXL3_record_dependencies_of_list(derived, sources);
}

// Two constraints can each come to be derived from the other. The later record is left out, since verdicts
// are passed along the sources and that has to end; what else the source came of stands for it.
void HXL3_record_dependencies_of_list(HXL3_v_node& derived, const v_nodes& sources) {
  v_nodes ahead = sources;
  for (std::size_t i = 0; i < ahead.size(); ++i) {
    HXL3_v_node& source = *ahead[i];
    if (comes_of(source, derived)) {
      for (HXL3_v_node* further : source.derived_from) add(ahead, *further);
    } else {
      add(derived.derived_from, source);
      HXL3_record_implication(source, derived);
    }
  }
}

void HXL3_record_implication(HXL3_v_node& implying, HXL3_v_node& implied) {
  if (contains(implied.implied_by, implying)) return;
  implying.implies.push_back(&implied);
  implied.implied_by.push_back(&implying);
}

void HXL3_end_dependencies(HXL3_v_node& node) {
  for (HXL3_v_node* implied : node.implies) {
    implied->implied_by.remove(&node);
    implied->derived_from.remove(&node);
  }
  for (HXL3_v_node* implying : node.implied_by) implying->implies.remove(&node);
  HXL3_forget_dependencies(node);
}

void HXL3_forget_dependencies(HXL3_v_node& node) {
  for (auto* list : {&node.derived_from, &node.implies, &node.implied_by}) list->clear();
}
