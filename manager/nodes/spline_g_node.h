#pragma once

#include <optional>
#include <vector>

#include "model/spline_curve.h"
#include "nodes/g_node.h"
#include "nodes/spline_definition.h"

// A spline curve. Its shape is stored by the manager, not by the application.
//
// A rigid spline moves like any other curve. The shape of a flexible one depends on points: on its own ones,
// if they are geometry of the model, otherwise on internal nodes at its control points. This is a dependence
// like any other (HXL3_DEPENDENCE), except that the manager computes the shape. A flexible spline that is
// fixed or in a rigid set keeps its shape.
class HXL3_spline_g_node : public HXL3_g_node {
 public:
  HXL3_spline_g_node(void* application_pointer, HXL3_g_node_list& list)
      : HXL3_g_node(application_pointer, &list, HXL3_g_node_type::spline_curve) {}
  void destroy() override;  // with its internal points

  HXL3_spline_curve& curve() const { return static_cast<HXL3_spline_curve&>(*geometry); }

  void define(HXL3_spline_definition definition, HXL3_bs_curve shape);
  HXL3_spline_definition definition() const;  // with the present points
  const std::vector<HXL3_g_node*>& given_points() const { return definition_.nodes; }
  bool is_shape_driven() const;                      // otherwise it moves as a rigid body
  std::vector<HXL3_g_node*> shaping_points() const;  // without duplicates

  // Whether the point of this dependence has a noticeable influence on the curve around t.
  bool has_influence_near(double t, const HXL3_d_node& dependence) const;

  // --- An evaluation ---

  void make_solving_structure();  // creates the constraints between the curve and its points
  void follow_points();           // updates the shape from the present points
  void rebuild_geometry() override;
  void erase_auxiliary() override;
  void output_to_application() override;

 private:
  // A point that the shape depends on. During an evaluation, its position is that of the end of the
  // dependence.
  struct shaping_point {
    HXL3_g_node* node;
    const HXL3_d_node* dependence = nullptr;

    HXL3_vec_3d place() const;
  };

  void make_points();
  void release_points();
  void keep_point_on_curve(HXL3_g_node& point, double t);

  HXL3_spline_definition definition_;  // its points aren't updated
  std::vector<shaping_point> shaping_points_;
  std::optional<HXL3_interpolation> interpolation_;  // if the points are interpolation points
  std::vector<HXL3_vec_3d> reported_points_;         // control points as last reported to the application
};

inline HXL3_spline_g_node* HXL3_basic_g_node::as_spline_g_node() {
  return type == HXL3_g_node_type::spline_curve ? static_cast<HXL3_spline_g_node*>(this) : nullptr;
}
