/*
 * Forwards questions about a geometric value to whichever kind the variant holds. Operations that
 * every kind has go straight through std::visit; others go through `ask`, which gives a fallback
 * such as null or false when the kind lacks them. Closest pairs are found by a search from the
 * hints for evaluated shapes and by the kind's own solution for the rest, where a point hands the
 * pair over to the other value. The last function turns a geometry into the value of its kind.
 */
#include "values/geo_3d.h"

#include "model/geometry.h"
#include "values/closest_pair_near.h"
#include "values/help_point.h"

namespace {

// Calls an operation of the value, where its kind has it.
template <typename Answer, typename Value, typename Question>
Answer ask(Value& value, Answer otherwise, Question question) {
  return std::visit(
      [&](auto& v) -> Answer {
        // The trailing return type of a question is what is tested here: where a kind lacks the
        // operation, the question can't be invoked with it. A question that needs the operation
        // but has no such return type would be a compile error for that kind.
        if constexpr (std::is_invocable_v<Question, decltype(v)>)
          return question(v);
        else
          return otherwise;
      },
      value);
}

}  // namespace

// --- Kinds and parts ---

HXL3_g_node_type HXL3_geo_3d::solve_type() const {
  return std::visit([](const auto& v) { return v.solve_type(); }, value);
}

HXL3_g_node_type HXL3_geo_3d::g_type() const {
  return ask(value, solve_type(), [](const auto& v) -> decltype(v.g_type()) { return v.g_type(); });
}

HXL3_geo_3d HXL3_geo_3d::geo() const {
  switch (solve_type()) {
    // These kinds are reduced to their axis or centre, without the radius. The dereferences rely
    // on them answering `ray()` and `vec()`.
    case HXL3_g_node_type::circle:
    case HXL3_g_node_type::cylinder: return *ray();
    case HXL3_g_node_type::sphere: return *vec();
    default: return *this;
  }
}

// Null where the kind has no `vec()`, so callers have to test the answer unless they know the
// kind. The same holds for the similar methods below.
const HXL3_vec_3d* HXL3_geo_3d::vec() const {
  return ask<const HXL3_vec_3d*>(value, nullptr, [](const auto& v) -> decltype(v.vec()) { return v.vec(); });
}
const HXL3_ray_3d* HXL3_geo_3d::ray() const {
  return ask<const HXL3_ray_3d*>(value, nullptr, [](const auto& v) -> decltype(v.ray()) { return v.ray(); });
}
const HXL3_cir_3d* HXL3_geo_3d::cir() const {
  return ask<const HXL3_cir_3d*>(value, nullptr, [](const auto& v) -> decltype(v.cir()) { return v.cir(); });
}
const HXL3_pla_3d* HXL3_geo_3d::pla() const {
  return ask<const HXL3_pla_3d*>(value, nullptr, [](const auto& v) -> decltype(v.pla()) { return v.pla(); });
}
const HXL3_cyl_3d* HXL3_geo_3d::cyl() const { return std::get_if<HXL3_cyl_3d>(&value); }
const HXL3_sph_3d* HXL3_geo_3d::sph() const { return std::get_if<HXL3_sph_3d>(&value); }
const HXL3_swp_3d* HXL3_geo_3d::swp() const { return std::get_if<HXL3_swp_3d>(&value); }
const HXL3_sur_3d* HXL3_geo_3d::sur() const {
  return ask<const HXL3_sur_3d*>(value, nullptr, [](const auto& v) -> decltype(v.sur()) { return v.sur(); });
}
const HXL3_dir_3d* HXL3_geo_3d::dir() const {
  return ask<const HXL3_dir_3d*>(value, nullptr, [](const auto& v) -> decltype(v.dir()) { return v.dir(); });
}

const HXL3_geometry* HXL3_geo_3d::geometry() const {
  // The plus takes the member as a plain value in the return type, and kinds without such a member
  // fall back to null.
  return ask<const HXL3_geometry*>(value, nullptr,
                                   [](const auto& v) -> decltype(+v.geometry) { return v.geometry; });
}

// --- Closest points ---

HXL3_vec_3d HXL3_geo_3d::project(const HXL3_vec_3d& point) const {
  return std::visit([&](const auto& v) { return v.project(point); }, value);
}

bool HXL3_geo_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other) const {
  const auto is_evaluated = [](const HXL3_geo_3d& v) {
    // A circle is left out although it may have a parameter, so two circles are solved by their
    // own kind.
    return v.sur() || (v.has_parameter() && v.solve_type() != HXL3_g_node_type::circle);
  };
  if (is_evaluated(*this) || is_evaluated(other)) {
    HXL3_find_closest_pair_near(*this, hint, other, other_hint).place(on_this, on_other);
    return true;
  }
  return ask(value, false,
             [&](const auto& v) -> decltype(v.pair_solve(hint, other, other_hint, on_this, on_other)) {
               return v.pair_solve(hint, other, other_hint, on_this, on_other);
             });
}

bool HXL3_geo_3d::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const {
  return std::visit([&](const auto& v) { return v.pair_solve_2(on_this, on_other, other); }, value);
}

bool HXL3_geo_3d::point_value::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                                          const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                                          HXL3_help_point& on_other) const {
  // Hints and results are swapped along with the roles, so each stays with its value. Two points
  // are settled below, or they would hand the pair to each other without end.
  if (other.solve_type() != HXL3_g_node_type::point)
    return other.pair_solve(other_hint, point, hint, on_other, on_this);
  on_this.set_point(point);
  on_other.set_point(*other.vec());
  return true;
}

bool HXL3_geo_3d::point_value::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other,
                                            const HXL3_geo_3d& other) const {
  if (other.solve_type() != HXL3_g_node_type::point) return other.pair_solve_2(on_other, on_this, point);
  on_this = point;
  on_other = *other.vec();
  return true;
}

// --- Curves ---

bool HXL3_geo_3d::has_parameter() const {
  // Only a type is worked out here and nothing is evaluated; the comma makes it bool, whatever
  // `evaluate` returns.
  return ask(value, false, [](const auto& v) -> decltype(v.evaluate(0.0), true) { return true; });
}

HXL3_curve_evaluation HXL3_geo_3d::evaluate(double t, HXL3_discontinuity_side side) const {
  return ask(value, HXL3_curve_evaluation{},
             [&](const auto& v) -> decltype(v.evaluate(t, side)) { return v.evaluate(t, side); });
}

HXL3_parameter_range HXL3_geo_3d::parameter_range() const {
  // A kind without a range gets one of length 0, by which no parameter can be wrapped, so
  // `has_parameter` has to be asked first where the kind isn't known.
  return ask(value, HXL3_parameter_range{},
             [](const auto& v) -> decltype(v.parameter_range()) { return v.parameter_range(); });
}

bool HXL3_geo_3d::tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const {
  return ask(value, false, [&](const auto& v) -> decltype(v.tangent_at(tangent, where)) {
    return v.tangent_at(tangent, where);
  });
}

// --- Mirror images ---

bool HXL3_geo_3d::is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const {
  // A kind without a radius takes the image's own, so that the comparison passes and the shape
  // decides.
  const double radius =
      ask(value, image.radius(), [](const auto& v) -> decltype(+v.radius) { return v.radius; });
  if (!HXL3_equal_lengths(radius, image.radius())) return false;
  return ask(value, false, [&](const auto& v) -> decltype(v.is_mirror_image(image, mirror)) {
    return v.is_mirror_image(image, mirror);
  });
}

bool HXL3_geo_3d::point_value::is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const {
  return HXL3_is_mirror_image(point, image, mirror);
}

// --- From a geometry ---

HXL3_geo_3d HXL3_new_geo_3d(const HXL3_geometry& geometry, bool centre) {
  switch (centre ? geometry.centre_kind() : geometry.declared_kind()) {
    case HXL3_g_node_type::line: return HXL3_ray_3d(geometry);
    case HXL3_g_node_type::circle: return HXL3_cir_3d(geometry);
    case HXL3_g_node_type::ellipse: return HXL3_ell_3d(geometry);
    case HXL3_g_node_type::plane: return HXL3_pla_3d(geometry);
    case HXL3_g_node_type::cylinder: return HXL3_cyl_3d(geometry);
    case HXL3_g_node_type::sphere: return HXL3_sph_3d(geometry);
    case HXL3_g_node_type::torus: return HXL3_tor_3d(geometry);
    case HXL3_g_node_type::cone: return HXL3_cone_3d(geometry);
    case HXL3_g_node_type::parametric_curve: return HXL3_par_3d(geometry);
    case HXL3_g_node_type::spline_curve: return HXL3_spl_3d(geometry);
    case HXL3_g_node_type::sweep_surface: return HXL3_swp_3d(geometry);
    case HXL3_g_node_type::parametric_surface: return HXL3_sur_3d(geometry);
    // Kinds without a case of their own, such as a point, a set or a variable, become the position
    // alone.
    default: return geometry.position();
  }
}
