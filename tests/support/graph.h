/*
 * Builds nodes and dimensions directly in the node lists of a driver of its own, without an
 * application. Geometry starts among the unknown nodes, and dimensions join two nodes that exist
 * already. The helpers return references to nodes made with new, which nothing here deletes; they
 * are handed to the lists.
 */
#pragma once

#include <memory>

#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "model/internal_dimension.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "nodes/set_g_node.h"
#include "support/current_system.h"

// A constraint graph that a test builds by hand, from geometry that the application doesn't know.
class graph : public current_system {
 public:
  ~graph() {
    settings.make_current();                    // the test may have called another system
    driver.state = HXL3_driver_state::changed;  // nor does it know what the test has done
    driver.evaluation.reset();
  }

  HXL3_g_node& node(HXL3_g_node_type k, const HXL3_ray_3d& at = {}, double radius = 1) {
    return *new HXL3_g_node(&lists.unknown_g_nodes,
                            std::make_unique<HXL3_geometry>(k, HXL3_geometry_data(at, radius)));
  }
  HXL3_g_node& point(const HXL3_vec_3d& at = {}) { return node(HXL3_g_node_type::point, {at, {}}); }
  HXL3_g_node& line(const HXL3_ray_3d& at = {}) { return node(HXL3_g_node_type::line, at); }
  HXL3_g_node& plane(const HXL3_ray_3d& normal = {}) { return node(HXL3_g_node_type::plane, normal); }
  // The radius defaults to 0 here, not to 1 as in node().
  HXL3_g_node& circle(const HXL3_ray_3d& axis = {}, double radius = 0) {
    return node(HXL3_g_node_type::circle, axis, radius);
  }

  HXL3_set_g_node& rigid_set(std::initializer_list<HXL3_g_node*> members = {}) {
    auto* set = new HXL3_set_g_node(lists.unknown_g_nodes);
    for (HXL3_g_node* member : members) set->add_member(*member);
    return *set;
  }

  HXL3_d_node& dimension(std::int32_t type, HXL3_g_node& a, HXL3_g_node& b, double value = 0.0) {
    return *new HXL3_d_node(HXL3_int_dim_tv(type, value), a, b, lists.d_nodes);
  }

  // The resolution and model size match the defaults of current_system, so driver and settings
  // agree.
  HXL3_idimension_system driver{1e-8, 1000};
  // Refers into driver and therefore has to be declared after it.
  HXL3_node_lists& lists = driver.node_lists;
};
