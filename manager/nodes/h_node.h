#pragma once

#include "foundation/node.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_p_node;

// A half-edge of the constraint graph: one end of a dimension, in the list of the geometry node at this end.
// The dimension owns its half-edges.
class HXL3_h_node : public HXL3_node {
 public:
  HXL3_h_node(HXL3_d_node& dimension, HXL3_g_node& g_node);
  void destroy() override;

  HXL3_d_node& d_node() const { return d_node_; }
  // Defined in d_node.h.
  HXL3_h_node* partner() const;
  HXL3_g_node* owner() const;

  void set_aside();  // moves it to the list of half-edges that evaluations ignore
  void restore_set_aside();

  HXL3_p_node* p_node = nullptr;  // the parameter node that refers to this half-edge

 private:
  HXL3_d_node& d_node_;
};
