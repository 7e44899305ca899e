#pragma once

#include "foundation/node.h"

// An entry by which an object hangs in a second list, such as a member in the list of its set. An entry can
// retire: it then waits behind the live ones and isn't counted (HXL3_node_list::live_count).
class HXL3_ap_node : public HXL3_node {
 public:
  explicit HXL3_ap_node(HXL3_node_list& list) : HXL3_node(&list) { ++list.live_count; }
  void destroy() override;

  bool is_live() const { return is_live_; }
  void activate();
  void retire();
  void move_to(HXL3_node_list& target);  // to the front, or retired to the back

 private:
  bool is_live_ = true;
};
