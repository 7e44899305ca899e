/*
 * Creates, changes and queries splines for the application. The work is done by
 * HXL3_model_building; what is added here is mostly how the journal can show arguments whose
 * length or content isn't known from the argument itself. For that, some calls pass a small writer
 * function that gets the journal call and decides what can be shown at that moment.
 */
#include "interface/call.h"
#include "interface/hxl3.h"
#include "nodes/spline_g_node.h"

using system_driver = HXL3_idimension_system;

namespace {

// Writes spline data to the journal. The existing spline tells how long the arrays are if the data don't
// contain the counts.
auto write_data(HXL3_g_node* g, const HXL3_bs_data* data, bool is_output) {
  // Captures by value, because the writer outlives this function's parameters. The counts are read
  // when the writer runs, not when it is made.
  return [=](HXL3_journal_call& call) {
    HXL3_bs_data counts;
    // A null node or one that isn't a spline leaves the counts as constructed.
    if (const HXL3_spline_g_node* spline = g ? g->as_spline_g_node() : nullptr) {
      const HXL3_spline_definition definition = spline->definition();
      counts.mask = definition.fields;
      counts.periodicity = definition.is_periodic ? HXL3_BS_PERIODIC : HXL3_BS_NON_PERIODIC;
      counts.degree = definition.degree;
      counts.n_points = static_cast<std::int32_t>(definition.points.size());
    }
    call << HXL3_journal_spline{data, &counts, is_output};
  };
}

}  // namespace

HXL3_g_node* HXL3_add_spline_g(HXL3_dimension_system* system, void* geometry, const HXL3_bs_data* data,
                               HXL3_bs_status* status) {
  const auto work = [&](system_driver& current) {
    return current.building.add_spline_g(geometry, data, status);
  };
  // Before the return the status isn't filled in yet, so its address is written; on return its
  // value is, unless the caller passed null.
  const auto write_status = [status](HXL3_journal_call& call) {
    if (!call.is_returning())
      call << static_cast<const void*>(status);
    else if (status)
      call << *status;
  };
  return HXL3_call("HXL3_add_spline_g", system, work, geometry, HXL3_journal_spline{data}, write_status);
}

HXL3_bs_status HXL3_update_spline(HXL3_dimension_system* system, HXL3_g_node* spline,
                                  const HXL3_bs_data* data) {
  const auto work = [&](system_driver& current) { return current.building.update_spline(spline, data); };
  return HXL3_call("HXL3_update_spline", system, work, spline, write_data(spline, data, false));
}

HXL3_bs_status HXL3_enquire_spline(HXL3_dimension_system* system, HXL3_g_node* spline, HXL3_bs_data* data) {
  const auto work = [&](system_driver& current) { return current.building.enquire_spline(spline, data); };
  return HXL3_call("HXL3_enquire_spline", system, work, spline, write_data(spline, data, true));
}

HXL3_bs_status HXL3_transform_spline(HXL3_dimension_system* system, HXL3_g_node* spline,
                                     const double (*transform)[4]) {
  return HXL3_call("HXL3_transform_spline", system, &HXL3_model_building::transform_spline, spline,
                   transform);
}

HXL3_bs_status HXL3_spline_parameter_limits(HXL3_dimension_system* system, HXL3_g_node* spline, double* high,
                                            double* low) {
  return HXL3_call("HXL3_spline_parameter_limits", system, &HXL3_model_building::spline_parameter_limits,
                   spline, HXL3_journal_output{high}, HXL3_journal_output{low});
}

HXL3_bs_status HXL3_spline_evaluator(HXL3_dimension_system* system, HXL3_g_node* spline, double t,
                                     int n_derivatives, HXL3_discontinuity_side side, double* values) {
  // Shared by the work and the writer through references. It starts as a failure, so a writer that
  // runs before the work shows just the address of the values, which aren't filled in yet.
  HXL3_bs_status status = HXL3_BS_BAD_DATA;
  const auto work = [&](system_driver& current) {
    return status = current.building.spline_evaluator(spline, t, n_derivatives, side, values);
  };
  const auto write_values = [&](HXL3_journal_call& call) {
    // Three coordinates for the point and for each derivative: two derivatives give 3 * (2 + 1) =
    // 9 numbers.
    if (status == HXL3_BS_OK)
      call << HXL3_journal_array{values, 3 * (n_derivatives + 1)};
    else
      call << static_cast<const void*>(values);
  };
  return HXL3_call("HXL3_spline_evaluator", system, work, spline, t, n_derivatives, side, write_values);
}

HXL3_bs_status HXL3_spline_discontinuities(HXL3_dimension_system* system, HXL3_g_node* spline, int continuity,
                                           int* count, double* values) {
  const auto work = [&](system_driver& current) {
    return current.building.spline_discontinuities(spline, continuity, count, values);
  };
  // Just the address of the values is written, while the count is shown as an output.
  return HXL3_call("HXL3_spline_discontinuities", system, work, spline, continuity,
                   HXL3_journal_output{count}, static_cast<const void*>(values));
}
