#pragma once

#include <array>
#include <optional>
#include <span>

#include "values/contact_search.h"
#include "values/evaluation.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_parameter_interval;

// The help points of a constraint between a moving body and known geometry, on curves and surfaces. After
// each step of the body, their parameters are corrected, starting from the last ones. Then they are
// eliminated, which leaves equations for the motion alone.
class HXL3_tracked_contact {
 public:
  static bool can_track(const HXL3_d_node& d);
  // Whether a line or cylinder has to become parallel to a sweep, since it can't touch it otherwise.
  static bool has_to_lie_along(const HXL3_d_node& d);

  HXL3_tracked_contact(HXL3_d_node& d, const HXL3_g_node& body, const HXL3_transform_3d& start);

  struct equation {
    double residual = 0.0;
    HXL3_vec_3d by_translation{}, by_rotation{};  // derivatives; those of a rotation beside that of the place
    double by_growth = 0.0;
    std::array<double, 2> by_parameter{};
  };
  // Makes the equations for this motion of the body and growth of its radius. The size converts angles into
  // lengths. Returns false if there is no contact any more.
  bool update(const HXL3_transform_3d& motion, double growth, double size);
  std::span<const equation> equations() const { return {equations_.data(), count_}; }
  const HXL3_vec_3d& place() const { return place_; }
  void store() const;  // as help points of the constraint

  // Curves touch where their tangents are parallel, which doesn't depend on translations. Sets the parameters
  // to the closest such points.
  void find_parallel_tangents(const HXL3_transform_3d& motion);

  using parameters = std::array<std::array<double, 2>, 2>;  // of both ends
  parameters save() const;
  void restore(const parameters& before);

 private:
  struct parameter {
    double value = 0.0;
    std::optional<HXL3_parameter_range> range = {};  // none for a line
    const HXL3_parameter_interval* corners = nullptr;
    HXL3_discontinuity_side side = HXL3_DS_UPPER;  // on which it is evaluated at a corner

    bool stop_at_corner(double& step);  // true when it shortens the step
    bool leads_back(double step) const { return side == HXL3_DS_UPPER ? step < 0.0 : step > 0.0; }
  };
  struct end {
    const HXL3_geometry* geometry;
    HXL3_geo_3d value;
    int count = 0;  // of its parameters
    std::array<parameter, 2> parameters = {};
    double offset = 0.0;  // of the centre of round geometry from the profile of a sweep that it touches
  };
  struct evaluated;

  // A plane or sphere touches a sweep as its profile does, and so does a line along it.
  static bool can_touch_profile(const HXL3_d_node& d);
  bool touches_profile(const HXL3_transform_3d& start) const;
  void find_on_profile();
  static end read_end(const HXL3_d_node& d, const HXL3_g_node& node);
  static evaluated evaluate(const end& at);
  bool update_gap(const HXL3_transform_3d& motion, double growth);
  bool build_equations(const HXL3_transform_3d& motion, double growth, double size);
  bool build_equations_on_plane(int plane, const HXL3_transform_3d& motion, double size);
  HXL3_vec_3d outward(const HXL3_vec_3d& place) const;  // from the centre or axis at the start
  // Returns their steps. Parameters at the limit of their range are fixed.
  std::array<double, 2> eliminate_parameters(const std::array<bool, 2>& are_fixed);

  HXL3_d_node& dimension_;
  const int moving_;  // the end of the body, 0 or 1
  const bool is_on_profile_;
  double asked_ = 0.0;
  const double radius_;  // of the end that moves, where that counts
  // For a distance or touching surfaces: the last contact, and a search for another one if that is lost.
  std::optional<HXL3_moving_contact> gap_;
  std::optional<HXL3_moving_pair> pair_;
  // For all other constraints: two help points that shall coincide.
  std::optional<std::array<end, 2>> ends_;
  HXL3_vec_3d place_;
  std::array<equation, 5> equations_;
  std::size_t count_ = 0;
};
