#pragma once

#include <type_traits>
#include <variant>

#include "interface/enumerations.h"
#include "values/cir_3d.h"
#include "values/curve_3d.h"
#include "values/cyl_3d.h"
#include "values/pla_3d.h"
#include "values/sph_3d.h"
#include "values/surface_3d.h"
#include "values/swp_3d.h"

// A value of any kind, for code that measures and pairs geometry of all kinds.
//
// Each kind knows how to pair itself with the kinds before it in HXL3_g_node_type order. For a later kind, it
// calls the operation of the other value with exchanged arguments.
class HXL3_geo_3d {
 public:
  HXL3_geo_3d(const HXL3_vec_3d& point) : value(point_value{point}) {}
  template <typename Value>
  requires requires { Value::solve_type(); }
  HXL3_geo_3d(const Value& v) : value(v) {}

  HXL3_g_node_type solve_type() const;  // the kind under which it is solved
  HXL3_g_node_type g_type() const;      // the declared kind; a torus or cone is solved as a surface
  HXL3_geo_3d geo() const;  // the axis of a circle or cylinder, the centre of a sphere, else the value itself

  // The value itself or its part of this kind. Null when it has none.
  const HXL3_vec_3d* vec() const;
  const HXL3_ray_3d* ray() const;
  const HXL3_cir_3d* cir() const;
  const HXL3_pla_3d* pla() const;
  const HXL3_cyl_3d* cyl() const;
  const HXL3_sph_3d* sph() const;
  const HXL3_swp_3d* swp() const;
  const HXL3_sur_3d* sur() const;
  const HXL3_dir_3d* dir() const;
  const HXL3_geometry* geometry() const;  // that evaluates the value, if any

  // --- Closest points ---

  // The origin for evaluated curves and surfaces, which have no closed form.
  HXL3_vec_3d project(const HXL3_vec_3d& point) const;
  // A pair of points near the hints at which the distance is stationary. False when there is none. The
  // outputs may be the hints.
  bool pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other, const HXL3_help_point& other_hint,
                  HXL3_help_point& on_this, HXL3_help_point& on_other) const;
  // The closest pair of points. False when another pair is equally close.
  bool pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const;

  // --- Curves, and the profiles of sweeps ---

  bool has_parameter() const;
  HXL3_curve_evaluation evaluate(double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  HXL3_parameter_range parameter_range() const;
  bool tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const;

  // --- Mirror images ---

  bool is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const;  // with its radius

 private:
  // Gives a plain vector the interface of the other kinds.
  struct point_value {
    HXL3_vec_3d point;

    static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::point; }
    const HXL3_vec_3d* vec() const { return &point; }
    HXL3_vec_3d project(const HXL3_vec_3d&) const { return point; }
    bool pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other, const HXL3_help_point& other_hint,
                    HXL3_help_point& on_this, HXL3_help_point& on_other) const;
    bool pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const;
    bool is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const;
  };

  std::variant<point_value, HXL3_ray_3d, HXL3_cir_3d, HXL3_ell_3d, HXL3_pla_3d, HXL3_cyl_3d, HXL3_sph_3d,
               HXL3_tor_3d, HXL3_cone_3d, HXL3_par_3d, HXL3_spl_3d, HXL3_swp_3d, HXL3_sur_3d>
      value;
};

static_assert(std::is_trivially_copyable_v<HXL3_geo_3d>);

// The present value of a geometry, or with `centre` its axis or centre.
HXL3_geo_3d HXL3_new_geo_3d(const HXL3_geometry& geometry, bool centre = false);
