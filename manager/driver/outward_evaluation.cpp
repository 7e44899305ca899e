#include <algorithm>

#include "driver/idimension_system.h"
#include "judge/certain_contradiction.h"
#include "judge/contradictions.h"
#include "linked/linked_bodies.h"
#include "nodes/each_node.h"
#include "order/outward_order.h"
#include "order/told_numbers.h"

// The short road of an evaluation. Where known geometry holds other geometry to its place, one after the
// next, the graph needs neither be tidied nor resolved for these: they are well defined. What can still move
// follows them. If the rest of the model takes the long road, they stay out of its way until the results are
// told.

// True when nothing is left for the graph. What hangs together with an unsettled body is left out.
bool HXL3_evaluation::place_outward(const body_set& unsettled) {
  if (system_.mode != HXL3_driver_mode::standard || system_.p3_set || system_.drag.goes_on()) return false;
  const HXL3_timer timer("HXL3_idimension_system::place_outward");
  system_.prepare_kind = HXL3_prepare_kind::full;
  initialise_graph();
  if (node_lists_.seen.has_geometry(HXL3_kinds_seen::evaluated)) start_pass();  // for parameters
  const bool has_numbers = node_lists_.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::variable));
  const auto begin_again = [&] {
    outward_order_.forget();
    contradictions_.put_back(node_lists_);
    initialise_graph();
  };
  const auto place = [&] {
    const bool finds_numbers = has_numbers && HXL3_find_told_numbers(node_lists_);
    outward_order_.place(node_lists_, unsettled, finds_numbers);
    if (!finds_numbers || outward_order_.is_complete()) return;
    begin_again();
    outward_order_.place(node_lists_, unsettled, false);
  };
  place();
  if (!outward_order_.is_known() || !outward_order_.is_complete()) {
    // What contradicts itself finds no place in the graph either. The others may.
    const std::vector<HXL3_linked_bodies> failed = HXL3_find_failed_bodies(node_lists_);
    const bool is_hopeless = !failed.empty() && std::ranges::all_of(failed, HXL3_certainly_contradict);
    if (outward_order_.is_known()) outward_order_.take_out();
    return is_hopeless;
  }
  node_lists_.unknown_g_nodes.move_all_to(node_lists_.resolved_g_nodes);
  return true;
}

// Back among the others, before the results are told.
void HXL3_evaluation::finish_outward() {
  if (!outward_order_.is_taken_out()) return;
  outward_order_.put_back(node_lists_);
  outward_order_.settle();
}

// What is held may stand where it leaves the others no place.
HXL3_evaluation::body_set HXL3_evaluation::left_without_place() {
  body_set left;
  if (!outward_order_.is_taken_out()) return left;
  for (const HXL3_linked_bodies& linked : HXL3_find_failed_bodies(node_lists_))
    if (outward_order_.is_beside(linked)) left.insert(linked.bodies.begin(), linked.bodies.end());
  return left;
}
