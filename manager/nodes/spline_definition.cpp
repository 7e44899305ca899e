/*
 * Turns the spline data of the interface into a checked definition, and a definition into a curve.
 * The reader starts from a copy of the existing definition, if there is one, overwrites the fields
 * that the mask names and validates the combined result, so a partial update is also checked
 * against what it leaves in place. Its steps depend on their order: the fields tell the kind of
 * spline, the numbers give degree and count, and these determine the sizes of the arrays. If a
 * step fails, the existing definition is untouched.
 */
#include "nodes/spline_definition.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <span>
#include <type_traits>
#include <utility>

#include "nodes/g_node.h"

std::optional<HXL3_bs_curve> HXL3_spline_definition::make_curve() const {
  if (!is_interpolated()) return HXL3_bs_curve({degree, knots}, points, weights);
  const HXL3_bs_basis basis = HXL3_spline_knots_from_parameters(degree, is_periodic, parameters);
  return HXL3_spline_interpolate(basis, is_periodic, parameters, points);
}

namespace {

// Covers the bits up to and including that of the knot vector, which has to be the highest field.
// If its bit were 8, 2 * 8 - 1 = 15 would cover 1, 2, 4 and 8.
constexpr std::uint32_t all_fields = 2 * HXL3_BS_KNOT_VECTOR - 1;
constexpr std::uint32_t control_points = HXL3_BS_CP_G_NODES | HXL3_BS_CP_VECTORS;
constexpr std::uint32_t interpolation_points = HXL3_BS_INTERP_G_NODES | HXL3_BS_INTERP_VECTORS;
constexpr int most_points = 1'000'000;  // a larger count is treated as an error

// All fields of a spline that is defined by these points, except for the weights, which only a rational
// spline has.
std::uint32_t fields_with(std::uint32_t point_source) {
  const std::uint32_t others = (point_source & interpolation_points) != 0
                                   ? std::uint32_t{HXL3_BS_INTERP_PARAMETERS}
                                   : HXL3_BS_RATIONALITY | HXL3_BS_KNOT_VECTOR;
  return point_source | others | HXL3_BS_RIGIDITY | HXL3_BS_PERIODICITY | HXL3_BS_DEGREE | HXL3_BS_N_POINTS;
}

bool are_finite(const std::vector<double>& values) {
  return std::ranges::all_of(values, [](double value) { return std::isfinite(value); });
}

// Whether each value is greater than the one `places` positions before it, beyond rounding errors.
bool is_increasing(std::span<const double> values, int places = 1) {
  // The tolerance scales with the larger end value, as rounding errors do. The span must not be
  // empty, so callers check the size first.
  const double tolerance = HXL3_singular * std::max(std::abs(values.front()), std::abs(values.back()));
  for (std::size_t i = places; i < values.size(); ++i)
    if (!(values[i] - values[i - places] > tolerance)) return false;
  return true;
}

class spline_reader {
 public:
  spline_reader(const HXL3_bs_data& data, const HXL3_spline_definition* before)
      : data_(data), is_new_(!before) {
    if (before) read_ = *before;
  }

  std::optional<HXL3_spline_definition> run() {
    if (!accept_fields() || !read_numbers() || !read_arrays() || !are_points_valid()) return {};
    if (read_.is_interpolated() ? !are_parameters_valid() : !are_knots_valid()) return {};
    return std::move(read_);
  }

 private:
  bool has(std::uint32_t fields) const { return (data_.mask & fields) != 0; }

  bool accept_fields() {
    // Weights are left out because they are optional here; read_arrays() decides whether they fit.
    const std::uint32_t given = data_.mask & all_fields & ~HXL3_BS_CP_WEIGHTS;
    const std::uint32_t source = data_.mask & (control_points | interpolation_points);
    if (!is_new_) return (given & ~read_.fields) == 0;
    // A new spline needs exactly one source of points, and then the complete set of fields for it:
    // a missing field fails just like a surplus one.
    if (!std::has_single_bit(source)) return false;
    read_.fields = fields_with(source);
    return given == read_.fields;
  }

  bool read_numbers() {
    if (has(HXL3_BS_RIGIDITY)) read_.is_rigid = data_.rigidity == HXL3_BS_RIGID;
    if (has(HXL3_BS_PERIODICITY)) read_.is_periodic = data_.periodicity == HXL3_BS_PERIODIC;
    if (has(HXL3_BS_RATIONALITY)) read_.is_rational = data_.rationality == HXL3_BS_RATIONAL;
    if (has(HXL3_BS_DEGREE)) read_.degree = data_.degree;
    // Without a new count, the present points tell it. Arrays that aren't replaced have to match
    // it later.
    count_ = has(HXL3_BS_N_POINTS) ? data_.n_points : static_cast<int>(read_.points.size());
    if (read_.degree < 2 || count_ <= read_.degree || count_ > most_points) return false;
    // For degree 3, a periodic spline with control points needs at least 7 of them, while other
    // splines need 4.
    return read_.is_interpolated() || !read_.is_periodic || count_ > 2 * read_.degree;
  }

  // Returns false if the array is missing.
  template <class Value, class Element>
  bool read(HXL3_bs_data_mask field, const Value* array, int count, std::vector<Element>& values) {
    // A field outside the mask is no error: the values from the existing definition stay.
    if (!has(field)) return true;
    if (!array) return false;
    if constexpr (std::is_same_v<Element, HXL3_vec_3d>) {
      values.clear();
      for (int i = 0; i < count; ++i) values.emplace_back(array[3 * i], array[3 * i + 1], array[3 * i + 2]);
    } else {
      values.assign(array, array + count);
    }
    return true;
  }

  bool read_arrays() {
    const bool is_interpolated = read_.is_interpolated();
    // A spline that has just stopped being rational must lose its old weights, or the size check
    // would refuse it.
    if (!read_.is_rational) read_.weights.clear();
    // Weights never go with interpolation points. For control points without rationality, an
    // update with weights is refused, but a new definition just ignores them.
    if (has(HXL3_BS_CP_WEIGHTS) && (is_interpolated || (!read_.is_rational && !is_new_))) return false;
    if (!read(HXL3_BS_CP_G_NODES, data_.cp_g_nodes, count_, read_.nodes) ||
        !read(HXL3_BS_INTERP_G_NODES, data_.interp_g_nodes, count_, read_.nodes) ||
        !read(HXL3_BS_CP_VECTORS, data_.cp_vectors, count_, read_.points) ||
        !read(HXL3_BS_INTERP_VECTORS, data_.interp_vectors, count_, read_.points) ||
        !read(HXL3_BS_INTERP_PARAMETERS, data_.interp_parameters, count_ + read_.is_periodic,
              read_.parameters) ||
        !read(HXL3_BS_KNOT_VECTOR, data_.knot_vector, count_ + read_.degree + 1, read_.knots) ||
        (read_.is_rational && !read(HXL3_BS_CP_WEIGHTS, data_.cp_weights, count_, read_.weights)))
      return false;
    return !has(HXL3_BS_CP_G_NODES | HXL3_BS_INTERP_G_NODES) || read_node_positions();
  }

  bool read_node_positions() {
    read_.points.clear();
    for (HXL3_g_node* node : read_.nodes) {
      if (!node || node->type != HXL3_g_node_type::point) return false;
      node->update_dependants();
      read_.points.push_back(node->geometry->position());
    }
    return true;
  }

  // Fields that the data don't contain keep their old size, which has to match the new ones.
  bool has_size(const auto& array, int size) const { return static_cast<int>(array.size()) == size; }

  bool are_points_valid() const {
    // An infinity or NaN in one coordinate carries over to the sum, so a single test covers all
    // three.
    const auto is_finite = [](const HXL3_vec_3d& p) { return std::isfinite(p.x + p.y + p.z); };
    return has_size(read_.points, count_) && std::ranges::all_of(read_.points, is_finite) &&
           has_size(read_.weights, read_.is_rational ? count_ : 0) && are_finite(read_.weights) &&
           std::ranges::find(read_.weights, 0.0) == read_.weights.end();
  }

  bool are_parameters_valid() const {
    return has_size(read_.parameters, count_ + read_.is_periodic) && are_finite(read_.parameters) &&
           is_increasing(read_.parameters);
  }

  // The curve is only continuous if the multiplicity of inner knots is at most the degree.
  bool are_knots_valid() const {
    // The first and last knots are left out of the multiplicity check, since the ends may have one
    // more than the degree. For degree 3, the knots 0 0 0 0 .5 1 1 1 1 leave 0 0 0 .5 1 1 1, where
    // each value exceeds the one three places before it. A fourfold inner knot would fail. The
    // last test makes sure that the parameter range of the curve, from knot `degree` to knot
    // `count_`, isn't empty.
    const std::span<const double> knots = read_.knots;
    return has_size(knots, count_ + read_.degree + 1) && are_finite(read_.knots) &&
           std::ranges::is_sorted(knots) && is_increasing(knots.subspan(1, knots.size() - 2), read_.degree) &&
           is_increasing(std::array{knots[read_.degree], knots[count_]});
  }

  const HXL3_bs_data& data_;
  const bool is_new_;
  HXL3_spline_definition read_;
  int count_ = 0;
};

}  // namespace

std::optional<HXL3_spline_definition> HXL3_read_spline(const HXL3_bs_data& data,
                                                       const HXL3_spline_definition* before) {
  return spline_reader(data, before).run();
}
