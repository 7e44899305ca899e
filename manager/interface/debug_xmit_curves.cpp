/*
 * Samples the curves, sweeps and surfaces that the application evaluates, and writes splines, so
 * that a reader of the file sees their shape without the evaluators. The range and the
 * discontinuities come first, then points with derivatives at the places where dimensions end and
 * at regular steps. Counts stand before the samples, so the parameters are collected before they
 * are evaluated. The shape record is closed before the node's record begins and refers to it by
 * tag; the node's record stays open on return, for write_model to close.
 */
#include <algorithm>

#include "foundation/parameter.h"
#include "interface/debug_xmit_writer.h"
#include "interface/enumeration_names.h"
#include "model/parameter_interval.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/spline_g_node.h"

namespace {

// The dimensions with a help point on the curve or surface.
std::vector<HXL3_d_node*> dimensions_on(HXL3_g_node& node) {
  // Without an array the call only returns the number of nodes, which sizes the vector. The second
  // call fills it.
  std::vector<HXL3_d_node*> found(HXL3_list_nodes_of_kind(node, 0, nullptr, nullptr));
  HXL3_list_nodes_of_kind(node, static_cast<int>(found.size()), found.data(), nullptr);
  // A dimension can be attached to the node without storing a place on it. Such dimensions are
  // dropped, so callers can use dimension_data() of the others without a null test.
  std::erase_if(found, [&node](const HXL3_d_node* d) {
    return !d->dimension_data() || !d->dimension_data()->has_help_point_for(*node.geometry);
  });
  return found;
}

}  // namespace

// --- Curves and sweeps ---

void HXL3_debug_xmit_writer::write_curve_sample(const HXL3_geometry& curve, double t,
                                                HXL3_discontinuity_side side) {
  // At a discontinuity the derivatives depend on the side from which it is approached, so the
  // caller chooses the side there. Calls for ordinary samples leave it out.
  const HXL3_curve_evaluation at = curve.evaluate(t, side);
  file_.begin_list("");
  file_.value(t);
  file_.end_values();
  for (const HXL3_vec_3d& vector : {at.point, at.first, at.second}) file_.value(vector);
  file_.end_list();
}

// Serves sweeps as well, for which the samples are those of the profile. The returned tag is that
// of the last record, to which constraints then refer.
int HXL3_debug_xmit_writer::write_parametric_curve(HXL3_g_node& node) {
  const HXL3_geometry& curve = *node.geometry;
  const HXL3_parameter_interval& interval = *curve.discontinuity_record();
  const HXL3_parameter_range& range = interval.range();
  const int shape = begin_record("DEBUG_PAR_GEOM");
  file_.line("FIS_PERIODIC", int{range.periodic});
  file_.line("MAX PARAMETER", range.high);
  file_.line("MIN PARAMETER", range.low);
  file_.line("NO OF DISCONS", interval.count());
  if (interval.count() > 0) file_.begin_list("DISCON DATA\n");
  // Each discontinuity gives two samples, the upper side before the lower one, so three
  // discontinuities give six samples.
  for (const double t : interval.values())
    for (const auto side : {HXL3_DS_UPPER, HXL3_DS_LOWER}) write_curve_sample(curve, t, side);

  std::vector<double> places;
  for (const HXL3_d_node* d : dimensions_on(node))
    if (d->type_class() == HXL3_DISTANCE_LIKE)
      places.push_back(d->dimension_data()->help_parameter_for(curve));
  // Sorted, but not made unique: two dimensions that end at the same parameter give two samples,
  // and the count below includes both.
  std::ranges::sort(places);
  file_.line("NO OF HELP PARAMS", static_cast<int>(places.size()));
  if (!places.empty()) file_.begin_list("HELP PARAM DATA\n");
  for (const double t : places) write_curve_sample(curve, t);

  std::vector<double> samples;
  // The steps stop short of the high end, which is added after the loop. A range from 0 to 10 with
  // 5 samples gives 0, 2, 4, 6, 8 and then 10.
  for (int i = 0; i < samples_; ++i) {
    const double t = range.low + i * (range.length() / samples_);
    // A step that falls on a discontinuity is omitted, because both of its sides have been written
    // above.
    if (!interval.find_value(t)) samples.push_back(t);
  }
  // Added without that test, so there is at least one sample even if samples_ is 0.
  samples.push_back(range.high);
  file_.line("NO OF POINTS", static_cast<int>(samples.size()));
  file_.begin_list("SAMPLE POINTS\n");
  for (const double t : samples) write_curve_sample(curve, t);
  end_record();

  if (node.type != HXL3_g_node_type::sweep_surface) {
    const int work = begin_record("DEBUG_PCURVE");
    write_node_fields(node);
    file_.line("FMY_DEBUG_PAR_GEOM TAG", shape);
    return work;
  }
  // A sweep needs two more records than a curve. SWEEP_SURFACE names the sampled shape as its base
  // curve, whereas WORK_SWEEP names this DEBUG_PARAMETRIC record, although both fields are called
  // FBASE_CURVE.
  const int profile = begin_record("DEBUG_PARAMETRIC");
  file_.line("FMY_DEBUG_PAR_GEOM TAG", shape);
  end_record();
  const int sweep = begin_record("SWEEP_SURFACE");
  file_.line("FAXIS", curve.direction());
  file_.line("FBASE_CURVE TAG", shape);
  end_record();
  const int work = begin_record("WORK_SWEEP");
  write_node_fields(node);
  file_.line("FBASE_CURVE TAG", profile);
  file_.line("FMY_SWEEP_SURFACE TAG", sweep);
  return work;
}

// --- Surfaces ---

void HXL3_debug_xmit_writer::write_surface_sample(const HXL3_geometry& surface, double u, double v,
                                                  HXL3_discontinuity_side side_u,
                                                  HXL3_discontinuity_side side_v) {
  const HXL3_surface_evaluation at = surface.evaluate_surface(u, v, side_u, side_v);
  file_.line(" U  ", u);
  file_.line(" V  ", v);
  file_.line(" Q  ", at.point);
  file_.line(" QU ", at.u);
  file_.line(" QV ", at.v);
  file_.line(" QUU", at.uu);
  file_.line(" QUV", at.uv);
  file_.line(" QVV", at.vv);
  file_.end_list();
}

namespace {

// The samples of one parameter of a surface: where dimensions end, the discontinuities, and a uniform grid.
// Sorted, without duplicates.
std::vector<double> places_along(const HXL3_parameter_interval& interval, std::vector<double> places,
                                 int samples) {
  const HXL3_parameter_range& range = interval.range();
  places.insert(places.end(), interval.values().begin(), interval.values().end());
  double t = 0.0;
  // HXL3_sample_parameter sets t and ends the loop by returning false. If no samples are wanted,
  // it isn't called, and only the given places and the discontinuities remain.
  for (int i = 0; samples > 0 && HXL3_sample_parameter(t, i, samples, !range.periodic, range.low, range.high);
       ++i)
    places.push_back(t);
  std::ranges::sort(places);
  // Relies on the sorting: b is not below a. The tolerance grows with the length of the range, so
  // the same rule fits a range of 1 and one of 1000.
  const auto is_same = [&range](double a, double b) { return b - a < HXL3_singular * range.length(); };
  places.erase(std::ranges::unique(places, is_same).begin(), places.end());
  return places;
}

}  // namespace

int HXL3_debug_xmit_writer::write_parametric_surface(HXL3_g_node& node) {
  const HXL3_geometry& surface = *node.geometry;
  const HXL3_parameter_interval &along_u = *surface.discontinuity_record_u(),
                                &along_v = *surface.discontinuity_record_v();
  const int shape = begin_record("DEBUG_PSURF");
  file_.line("FIS_U_PERIODIC", int{along_u.range().periodic});
  file_.line("U_MIN", along_u.range().low);
  file_.line("U_MAX", along_u.range().high);
  file_.line("FIS_V_PERIODIC", int{along_v.range().periodic});
  file_.line("V_MIN", along_v.range().low);
  file_.line("V_MAX", along_v.range().high);
  // The count is written even if it is 0, but the heading only if there are values. The names
  // count from 0, as in UDISCON0, whereas the application's callbacks count discontinuities from
  // 1.
  const auto write_discontinuities = [this](const HXL3_parameter_interval& interval,
                                            const std::string& name) {
    file_.line("NO OF " + name + " DISCONS", interval.count());
    if (interval.count() > 0) file_.line(name + " DISCONS:");
    for (int i = 0; i < interval.count(); ++i)
      file_.line(name + "DISCON" + std::to_string(i), interval.values()[i]);
  };
  write_discontinuities(along_u, "U");
  write_discontinuities(along_v, "V");

  std::vector<double> places_u, places_v;
  for (const HXL3_d_node* d : dimensions_on(node)) {
    double u = 0.0, v = 0.0;
    // A place without surface parameters is skipped, since the zeros in u and v would otherwise
    // become samples.
    if (!d->dimension_data()->help_uv_parameters_for(surface, u, v)) continue;
    places_u.push_back(u);
    places_v.push_back(v);
  }
  places_u = places_along(along_u, std::move(places_u), samples_);
  places_v = places_along(along_v, std::move(places_v), samples_);
  file_.end_list();
  // The grid combines each u with each v, so 6 and 4 values give 24 points. A point on a
  // discontinuity has more than one sample, which this number doesn't include.
  file_.line("NO OF POINTS", static_cast<int>(places_u.size() * places_v.size()));
  file_.line("NO OF U VALUES", static_cast<int>(places_u.size()));
  file_.line("NO OF V VALUES", static_cast<int>(places_v.size()));
  file_.line("SAMPLE POINTS");
  file_.end_list();
  // At a discontinuity, the surface is evaluated from both sides.
  const auto sides_at = [](const HXL3_parameter_interval& interval, double t) {
    return interval.find_value(t) ? std::vector{HXL3_DS_UPPER, HXL3_DS_LOWER} : std::vector{HXL3_DS_UPPER};
  };
  // v runs faster than u. Where both parameters are at a discontinuity, four samples follow each
  // other: upper and upper, upper and lower, lower and upper, lower and lower.
  for (const double u : places_u)
    for (const double v : places_v)
      for (const auto side_u : sides_at(along_u, u))
        for (const auto side_v : sides_at(along_v, v)) write_surface_sample(surface, u, v, side_u, side_v);
  end_record();
  const int work = begin_record("WORK_DEBUG_PSURF");
  write_node_fields(node);
  file_.line("FMY_PARAMETRIC_SURFACE TAG", shape);
  return work;
}

// --- Splines ---

int HXL3_debug_xmit_writer::write_spline(const HXL3_spline_g_node& spline) {
  // The degree, the flags and the given points are taken from the definition, but the control
  // points, weights and knots from the present curve.
  const HXL3_spline_definition definition = spline.definition();
  const HXL3_bs_curve& curve = spline.curve().shape();
  const auto write_list = [this](const char* name, const auto& values) {
    file_.line(name);
    file_.begin_list("");
    for (const auto& value : values) file_.value(value);
    file_.end_list();
  };
  const int shape = begin_record("SPLINE_CURVE");
  // A rational spline gets the bit for weights even if its own fields lack it.
  const std::uint32_t mask = definition.fields | (definition.is_rational ? HXL3_BS_CP_WEIGHTS : 0U);
  file_.line("MASK", static_cast<int>(mask));
  const auto write_name = [this](const char* name, auto value) {
    file_.line(name, std::string_view(HXL3_name_of(value)));
  };
  write_name("RIGIDITY", definition.is_rigid ? HXL3_BS_RIGID : HXL3_BS_FLEXIBLE);
  write_name("PERIODICITY", definition.is_periodic ? HXL3_BS_PERIODIC : HXL3_BS_NON_PERIODIC);
  // Depends on its bit in the mask, whereas the rigidity and the periodicity are written without a
  // condition.
  if ((mask & HXL3_BS_RATIONALITY) != 0)
    write_name("RATIONALITY", definition.is_rational ? HXL3_BS_RATIONAL : HXL3_BS_NON_RATIONAL);
  file_.line("DEGREE", definition.degree);
  // Counts the points of the definition. For an interpolated spline these are the INTERP_VECTORS,
  // not the control points listed next.
  file_.line("N_POINTS", static_cast<int>(definition.points.size()));
  write_list("CP_VECTORS", curve.points());
  // The weights are written for a non-rational spline too, one for each function of the basis.
  std::vector<double> weights;
  for (int i = 0; i < curve.basis().count(); ++i) weights.push_back(curve.weight(i));
  write_list("CP_WEIGHTS", weights);
  if (definition.is_interpolated()) {
    write_list("INTERP_VECTORS", definition.points);
    write_list("INTERP_PARAMETERS", definition.parameters);
  }
  write_list("KNOT_VECTOR", curve.basis().knots);
  end_record();

  const int work = begin_record("SPLINE_CV");
  write_node_fields(spline);
  file_.line("FSPLINE_CURVE TAG", shape);
  // Without nodes for its points, the spline gets no list of vertices.
  if (definition.nodes.empty()) return work;
  std::vector<int> tags;
  for (const HXL3_g_node* node : definition.nodes) tags.push_back(reference_to(node));
  write_list("CONTROL VERTICES", tags);
  return work;
}
