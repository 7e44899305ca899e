#pragma once

#include "interface/enumerations.h"
#include "nodes/g_node.h"

class HXL3_drag_rotate_data;

// What a dynamic evaluation drags, and how. The driver keeps it, so that the next call can continue the drag.
class HXL3_drag_data {
 public:
  virtual ~HXL3_drag_data() = default;

  virtual bool is_ray() const { return false; }
  virtual HXL3_drag_rotate_data* as_rotate_data() { return nullptr; }

  // The geometry that is pulled or moved.
  virtual int node_count() const { return 0; }
  virtual HXL3_g_node* item(int) const { return nullptr; }
  virtual bool involves_node(const HXL3_g_node&) const { return false; }

  virtual bool yields_to_drag(const HXL3_basic_g_node&) const { return false; }  // follows what is dragged
  // A start that lies a little off helps the numerical search; it is taken back afterwards.
  virtual void disturb_numerical_start() {}
  virtual void restore_numerical_start() {}

  HXL3_drag_option option = HXL3_DRAG_POSSIBLE;
};

// Turns the first geometry about the axis of the second.
class HXL3_drag_rotate_data : public HXL3_drag_data {
 public:
  HXL3_drag_rotate_data* as_rotate_data() override { return this; }

  HXL3_d_node* rotation_dimension = nullptr;
  HXL3_g_node* to_release = nullptr;
};

// Splits the problem of the dragged geometry out of the graph.
void HXL3_drag_split(HXL3_drag_data& drag);
