/*
 * Answers whether a proposed dimension would have an effect, by measuring it in two placements. A
 * temporary constraint is built, the geometry at its ends is given another allowed place in the
 * second working copy, and the value there is compared with the present one. Cheap refusals come
 * first: foreign geometry, invalid dimensions, rigid pairs and ends without a place. The second
 * copy and the constraint list are restored before the answer is returned.
 */
#include <numbers>

#include "driver/accepted_dimensions.h"
#include "driver/idimension_system.h"
#include "foundation/parameter.h"
#include "foundation/undoable.h"
#include "linked/mobility.h"
#include "model/dimension_value.h"
#include "model/frustum.h"
#include "model/measure.h"
#include "nodes/dimensions/d_node.h"

// Whether a dimension could be added without a conflict. It could if its value changes when the free geometry
// moves.

namespace {

// Its end isn't reported to the application.
class proposed_dimension : public HXL3_d_node {
 public:
  proposed_dimension(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list, void* application_pointer,
                     std::int32_t type)
      : HXL3_d_node(nullptr, g1, g2, list, application_pointer, type) {
    is_internal_ = true;
  }
};

// Well-defined geometry is treated like fixed geometry: no other place is tried for it.
bool is_determined(const HXL3_g_node& g) { return g.is_fixed() || g.status.current == HXL3_G_WELL_DEFINED; }

// The second working copy has the geometry in another place.
class other_placement {
 public:
  other_placement(const HXL3_g_node& g, const HXL3_transform_3d& motion) : geometry_(*g.geometry) {
    const HXL3_phase_scope second_copy(2);
    before_ = geometry_.current_transform();
    // Determined geometry gets the identity, so only the free end differs between the placements.
    geometry_.set_transform(is_determined(g) ? HXL3_transform_3d() : motion);
  }
  ~other_placement() {
    const HXL3_phase_scope second_copy(2);
    geometry_.set_transform(before_);
  }
  other_placement(const other_placement&) = delete;
  other_placement& operator=(const other_placement&) = delete;

 private:
  HXL3_geometry& geometry_;
  HXL3_transform_3d before_;
};

// A value in both placements.
struct comparison {
  double present = 0.0;
  double other = 0.0;

  // The inner block ends the view as drawn before the second copy is selected. A measurement that
  // writes nothing leaves 0.0 in both values, which then don't differ.
  explicit comparison(auto measure) {
    {
      const HXL3_as_drawn view;
      measure(present);
    }
    const HXL3_phase_scope second_copy(2);
    measure(other);
  }
  bool differs_by(double tolerance) const { return std::abs(present - other) > tolerance; }
};

// How far the angle between two directions is from the one that the dimension asks for.
comparison deviation_from(double wanted_angle, const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return comparison([&](double& deviation) {
    HXL3_angle_between(g1, g2, deviation);
    const double period = std::numbers::pi, tolerance = HXL3_angular_resolution();
    deviation = period - HXL3_wrap_periodic(deviation - wanted_angle, 0.0, period, tolerance);
  });
}

HXL3_check_result compare_placements(HXL3_d_node& proposed, const HXL3_node_lists& lists) {
  HXL3_g_node &end1 = *proposed.g_node_1(), &end2 = *proposed.g_node_2();
  HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  HXL3_transform_3d motions[2];
  {
    // The motions are copied out, so the mobility is gone before the second copy is changed.
    HXL3_mobility mobility(HXL3_find_linked_with(HXL3_free_bodies_at(proposed), lists));
    mobility.go_elsewhere();
    motions[0] = mobility.motion_of(end1);
    motions[1] = mobility.motion_of(end2);
  }
  // Both objects must outlive the comparisons below, as their destructors undo the other
  // placement.
  const other_placement placement1(end1, motions[0]), placement2(end2, motions[1]);
  const HXL3_globals& settings = HXL3_current_globals();
  const int freedoms = HXL3_dimension_n_dof(*proposed.dimension_data(), g1, g2);
  // An unchanged value means not possible, whatever the count. A value that changes is possible
  // with 1 freedom removed, but unknown with 2.
  const auto judge = [](bool can_be_chosen, int removed) {
    if (!can_be_chosen) return HXL3_CHECK_NOT_POSSIBLE;
    return removed < 2 ? HXL3_CHECK_POSSIBLE : HXL3_CHECK_UNKNOWN;
  };

  // A distance between faces that aren't parallel has no value. Then the angle is compared.
  const auto is_off = [&](const comparison& deviation) {
    return deviation.present >= settings.angular_resolution || deviation.other >= settings.angular_resolution;
  };
  // Parallelism adds 2 to the count, so even a dimension that removes 0 by itself reaches 2, and a
  // changing angle gives unknown. If neither placement is off, the checks below go on to the value
  // itself.
  if (proposed.implies_parallel()) {
    const comparison deviation = deviation_from(0.0, g1, g2);
    if (is_off(deviation)) return judge(deviation.differs_by(settings.angular_resolution), freedoms + 2);
  }
  // A right angle adds only 1: a dimension that removes 0 can still be possible, while one that
  // removes 1 reaches 2 and gives unknown.
  if (proposed.implies_perpendicular()) {
    const comparison deviation = deviation_from(std::numbers::pi / 2, g1, g2);
    if (is_off(deviation)) return judge(deviation.differs_by(settings.angular_resolution), freedoms + 1);
  }
  const comparison value([&](double& measured) { proposed.measure(measured); });
  return judge(
      value.differs_by(proposed.is_angle_like() ? settings.angular_resolution : settings.linear_resolution),
      freedoms);
}

}  // namespace

HXL3_check_result HXL3_enquiries::check(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2) {
  if (!system_.building.is_mine(g1) || !system_.building.is_mine(g2)) return HXL3_CHECK_UNKNOWN;
  if (!application_pointer) return HXL3_CHECK_NOT_POSSIBLE;
  const HXL3_d_type type = HXL3_frustum::HXL3_dimension_type(application_pointer);
  g1->update_dependants();
  g2->update_dependants();
  if (!HXL3_dimension_is_valid(application_pointer, g1, g2, type)) return HXL3_CHECK_NOT_POSSIBLE;

  // The constraint joins the real list, so destroy() has to follow on every path. The early
  // returns below sit in a lambda for that reason: they end the lambda, not the enquiry.
  auto& proposed = *new proposed_dimension(*g1, *g2, node_lists_.d_nodes, application_pointer, type);
  proposed.update_from_application();
  const auto judge = [&] {
    if (g1->is_rigid_with(*g2)) return HXL3_CHECK_NOT_POSSIBLE;
    const auto has_place = [](const HXL3_g_node* g) { return g->is_fixed() || g->is_placed(); };
    if (system_.state != HXL3_driver_state::computed || !has_place(g1) || !has_place(g2))
      return HXL3_CHECK_NOT_EVALUATED;
    // With both ends determined, the value can't change. One free end is enough to go on to the
    // comparison.
    if (is_determined(*g1) && is_determined(*g2)) return HXL3_CHECK_NOT_POSSIBLE;
    return compare_placements(proposed, node_lists_);
  };
  const HXL3_check_result result = judge();
  proposed.destroy();
  return result;
}
