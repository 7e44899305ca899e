#include <algorithm>
#include <cmath>
#include <utility>

#include "driver/idimension_system.h"
#include "foundation/undoable.h"
#include "nodes/spline_g_node.h"

// The application describes a spline curve by HXL3_bs_data, also when it changes. Invalid data change
// nothing.

HXL3_g_node* HXL3_model_building::add_spline_g(void* application_pointer, const HXL3_bs_data* data,
                                               HXL3_bs_status* status) {
  HXL3_spline_g_node* const node =
      application_pointer && data ? make_spline(application_pointer, *data) : nullptr;
  if (status) *status = node ? HXL3_BS_OK : HXL3_BS_BAD_DATA;
  return node ? take_in(*node) : nullptr;
}

HXL3_spline_g_node* HXL3_model_building::make_spline(void* application_pointer, const HXL3_bs_data& data) {
  const HXL3_as_drawn view;
  std::optional<HXL3_spline_definition> definition = HXL3_read_spline(data);
  std::optional<HXL3_bs_curve> shape = make_curve(definition);
  if (!shape) return nullptr;
  if (!definition->is_rigid)
    system_.evaluation.reset();  // its points shape it: the next evaluation needs a new order
  auto* const node = new HXL3_spline_g_node(application_pointer, node_lists_.unknown_g_nodes);
  node->define(std::move(*definition), std::move(*shape));
  return node;
}

std::optional<HXL3_bs_curve> HXL3_model_building::make_curve(
    const std::optional<HXL3_spline_definition>& definition) {
  const auto is_mine = [this](const HXL3_g_node* point) { return this->is_mine(point); };
  if (!definition || !std::ranges::all_of(definition->nodes, is_mine)) return {};
  return definition->make_curve();
}

namespace {

// The work returns whether the data are valid.
template <class Work>
HXL3_bs_status with_spline(HXL3_g_node* g, const Work& work) {
  if (!g) return HXL3_BS_BAD_DATA;
  HXL3_spline_g_node* spline = g->as_spline_g_node();
  if (!spline) return HXL3_BS_NOT_A_SPLINE;
  const HXL3_as_drawn view;
  return work(*spline) ? HXL3_BS_OK : HXL3_BS_BAD_DATA;
}

}  // namespace

// Its internal control points are replaced.
void HXL3_model_building::redefine(HXL3_spline_g_node& spline, HXL3_spline_definition&& definition,
                                   HXL3_bs_curve&& shape) {
  system_.evaluation.reset();
  system_.motion_history.forget();
  spline.define(std::move(definition), std::move(shape));
}

HXL3_bs_status HXL3_model_building::update_spline(HXL3_g_node* g, const HXL3_bs_data* data) {
  if (!data) return HXL3_BS_BAD_DATA;
  return with_spline(g, [&](HXL3_spline_g_node& spline) {
    const HXL3_spline_definition before = spline.definition();
    std::optional<HXL3_spline_definition> definition = HXL3_read_spline(*data, &before);
    const bool is_reshaped = (data->mask & ~std::uint32_t{HXL3_BS_RIGIDITY}) != 0;
    std::optional<HXL3_bs_curve> shape = is_reshaped ? make_curve(definition) : spline.curve().shape();
    if (!definition || !shape) return false;
    redefine(spline, std::move(*definition), std::move(*shape));
    return true;
  });
}

HXL3_bs_status HXL3_model_building::transform_spline(HXL3_g_node* g, const double (*matrix)[4]) {
  if (!matrix) return HXL3_BS_BAD_DATA;
  return with_spline(g, [&](HXL3_spline_g_node& spline) {
    std::optional<HXL3_bs_curve> shape = spline.curve().shape().transformed(matrix);
    HXL3_spline_definition definition = spline.definition();
    // An interpolated curve has no weights.
    if (!shape || (shape->has_weights() && definition.is_interpolated())) return false;
    definition.is_rational |= shape->has_weights();
    definition.weights.clear();
    if (definition.is_rational)
      for (int i = 0; i < shape->basis().count(); ++i) definition.weights.push_back(shape->weight(i));
    redefine(spline, std::move(definition), std::move(*shape));
    return true;
  });
}

// --- Reading a spline ---

namespace {

void write(const std::vector<HXL3_vec_3d>& points, double* array) {
  for (const HXL3_vec_3d& point : points)
    for (const double coordinate : {point.x, point.y, point.z}) *array++ = coordinate;
}

}  // namespace

HXL3_bs_status HXL3_model_building::enquire_spline(HXL3_g_node* g, HXL3_bs_data* data) {
  if (!data) return HXL3_BS_BAD_DATA;
  return with_spline(g, [data](HXL3_spline_g_node& spline) {
    const HXL3_spline_definition now = spline.definition();
    const HXL3_bs_curve& shape = spline.curve().shape();
    const auto is_asked = [data](std::uint32_t field) { return (data->mask & field) != 0; };
    std::uint32_t known =
        now.fields | HXL3_BS_RATIONALITY | HXL3_BS_CP_VECTORS | HXL3_BS_CP_WEIGHTS | HXL3_BS_KNOT_VECTOR;
    if (now.is_interpolated()) known |= HXL3_BS_INTERP_VECTORS;
    const std::pair<std::uint32_t, const void*> arrays[] = {
        {HXL3_BS_CP_G_NODES, data->cp_g_nodes},         {HXL3_BS_CP_VECTORS, data->cp_vectors},
        {HXL3_BS_CP_WEIGHTS, data->cp_weights},         {HXL3_BS_INTERP_G_NODES, data->interp_g_nodes},
        {HXL3_BS_INTERP_VECTORS, data->interp_vectors}, {HXL3_BS_INTERP_PARAMETERS, data->interp_parameters},
        {HXL3_BS_KNOT_VECTOR, data->knot_vector}};
    const auto is_missing = [&](const auto& array) { return is_asked(array.first) && !array.second; };
    if ((data->mask & ~known) != 0 || std::ranges::any_of(arrays, is_missing)) return false;

    if (is_asked(HXL3_BS_RIGIDITY)) data->rigidity = now.is_rigid ? HXL3_BS_RIGID : HXL3_BS_FLEXIBLE;
    if (is_asked(HXL3_BS_PERIODICITY))
      data->periodicity = now.is_periodic ? HXL3_BS_PERIODIC : HXL3_BS_NON_PERIODIC;
    if (is_asked(HXL3_BS_RATIONALITY))
      data->rationality = now.is_rational ? HXL3_BS_RATIONAL : HXL3_BS_NON_RATIONAL;
    if (is_asked(HXL3_BS_DEGREE)) data->degree = now.degree;
    if (is_asked(HXL3_BS_N_POINTS)) data->n_points = static_cast<std::int32_t>(now.points.size());
    if (is_asked(HXL3_BS_CP_G_NODES)) std::ranges::copy(now.nodes, data->cp_g_nodes);
    if (is_asked(HXL3_BS_CP_VECTORS)) write(shape.points(), data->cp_vectors);
    if (is_asked(HXL3_BS_CP_WEIGHTS))
      for (int i = 0; i < shape.basis().count(); ++i) data->cp_weights[i] = shape.weight(i);
    if (is_asked(HXL3_BS_INTERP_G_NODES)) std::ranges::copy(now.nodes, data->interp_g_nodes);
    if (is_asked(HXL3_BS_INTERP_VECTORS)) write(now.points, data->interp_vectors);
    if (is_asked(HXL3_BS_INTERP_PARAMETERS)) std::ranges::copy(now.parameters, data->interp_parameters);
    if (is_asked(HXL3_BS_KNOT_VECTOR)) std::ranges::copy(shape.basis().knots, data->knot_vector);
    return true;
  });
}

HXL3_bs_status HXL3_model_building::spline_parameter_limits(HXL3_g_node* g, double* high, double* low) {
  return with_spline(g, [&](const HXL3_spline_g_node& spline) {
    const HXL3_parameter_range range = spline.curve().parameter_limits();
    if (high) *high = range.high;
    if (low) *low = range.low;
    return true;
  });
}

HXL3_bs_status HXL3_model_building::spline_evaluator(HXL3_g_node* g, double t, int n_derivatives,
                                                     HXL3_discontinuity_side side, double* values) {
  return with_spline(g, [&](const HXL3_spline_g_node& spline) {
    const int degree = spline.curve().shape().basis().degree;
    if (!values || !std::isfinite(t) || n_derivatives < 0 || n_derivatives > degree) return false;
    std::vector<HXL3_vec_3d> at(n_derivatives + 1);
    spline.curve().evaluate_source(t, side, at);
    write(at, values);
    return true;
  });
}

HXL3_bs_status HXL3_model_building::spline_discontinuities(HXL3_g_node* g, int continuity, int* count,
                                                           double* values) {
  return with_spline(g, [&](const HXL3_spline_g_node& spline) {
    const HXL3_bs_basis& basis = spline.curve().shape().basis();
    if (continuity < 1 || continuity >= basis.degree) return false;
    const std::vector<double> found = basis.repeated_knots(basis.degree + 1 - continuity);
    if (count) *count = static_cast<int>(found.size());
    if (values) std::ranges::copy(found, values);
    return true;
  });
}
