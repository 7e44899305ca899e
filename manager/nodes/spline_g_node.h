#pragma once

#include <optional>
#include <vector>

#include "model/spline_curve.h"
#include "nodes/g_node.h"
#include "nodes/spline_definition.h"

// A spline curve, which the manager holds itself.
//
// A rigid one moves like other curves. The shape of a flexible one follows points: its own, if these are
// geometry of the model, else some that the node makes at its control points. That is a
// dependence like any other (HXL3_DEPENDENCE), only that the manager shapes the curve. Where a flexible
// spline is fixed, or moves with a rigid set, it keeps its shape.
class HXL3_spline_g_node : public HXL3_g_node {
 public:
  HXL3_spline_g_node(void* application_pointer, HXL3_g_node_list& list)
      : HXL3_g_node(application_pointer, &list, HXL3_g_node_type::spline_curve) {}
  void destroy() override;  // with the points that it has made

  HXL3_spline_g_node* as_spline_g_node() override { return this; }
  HXL3_spline_curve& curve() const { return static_cast<HXL3_spline_curve&>(*geometry); }

  void define(HXL3_spline_definition definition, HXL3_bs_curve shape);
  HXL3_spline_definition definition() const;  // with the points where they now are
  const std::vector<HXL3_g_node*>& given_points() const { return definition_.nodes; }
  bool is_shape_driven() const;                      // by its points; else it moves as a whole
  std::vector<HXL3_g_node*> shaping_points() const;  // each once

  // Whether the point of this dependence bends the curve around t. All others hardly reach there.
  bool is_bent_near(double t, const HXL3_d_node& dependence) const;

  // --- An evaluation ---

  void make_solving_structure();  // what ties the curve and its points to each other this time
  void follow_points();           // where they stand now
  void rebuild_geometry() override;
  void erase_auxiliary() override;
  void output_to_application() override;

 private:
  // One of the points that shape the curve. While a dependence says so, that knows where the point is.
  struct shaping_point {
    HXL3_g_node* node;
    const HXL3_d_node* dependence = nullptr;

    HXL3_vec_3d place() const;
  };

  void make_points();
  void release_points();
  void hold_point_on_curve(HXL3_g_node& point, double t);

  HXL3_spline_definition definition_;  // the points in it are out of date
  std::vector<shaping_point> shaping_points_;
  std::optional<HXL3_interpolation> interpolation_;  // where the curve runs through these
  std::vector<HXL3_vec_3d> told_points_;             // the control points as the application knows them
};
