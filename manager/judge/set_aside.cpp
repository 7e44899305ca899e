/*
 * Takes constraints out of the graph into one list for each kind and marks them, so that put_back
 * can undo the marks and return each kind to its own list.
 */
#include "judge/set_aside.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"

void HXL3_set_aside::add(HXL3_v_node& v) {
  if (v.is_set_aside()) return;
  v.set_aside();
  if (v.as_d_node())
    v.move_to_list(&d_nodes_);
  else if (v.as_r_node())
    v.move_to_list(&r_nodes_);
  else
    v.move_to_list(&e_nodes_);
}

void HXL3_set_aside::put_back() {
  const auto put_back = [](auto& from, auto& to) {
    for (auto& node : from) node.restore_set_aside();
    from.move_all_to(to);
  };
  put_back(d_nodes_, graph_.d_nodes);
  put_back(r_nodes_, graph_.r_nodes);
  put_back(e_nodes_, graph_.e_nodes);
}
