#pragma once

#include "foundation/node.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_p_node;

// One half of an edge: it ties a dimension to the geometry node in whose list it hangs. It is part of the
// dimension, and ends with it.
class HXL3_h_node : public HXL3_node {
 public:
  HXL3_h_node(HXL3_d_node& dimension, HXL3_g_node& g_node);
  void destroy() override;

  HXL3_d_node& d_node() const { return d_node_; }
  // These two are told by the dimension (d_node.h).
  HXL3_h_node* partner() const;
  HXL3_g_node* owner() const;

  void set_aside();  // into a list of its own, where nobody looks for what counts
  void restore_set_aside();

  HXL3_p_node* p_node = nullptr;  // the parameter node that refers to this half

 private:
  HXL3_d_node& d_node_;
};
