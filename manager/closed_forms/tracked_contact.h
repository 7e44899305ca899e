#pragma once

#include <array>
#include <optional>
#include <span>

#include "values/contact_search.h"
#include "values/evaluation.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_parameter_interval;

// Where a body meets a curve or surface, or has one that meets something known. There its tangent line or
// plane stands in for it. Wherever the body goes, that place is found anew next to the last one.
class HXL3_tracked_contact {
 public:
  static bool can_track(const HXL3_d_node& d);
  // A line or drum on a sweep that touches it nowhere as it leans: it turns to where both run along each
  // other. There each place along it touches like a ball.
  static bool has_to_lie_along(const HXL3_d_node& d);

  // Where directions have turned the body.
  HXL3_tracked_contact(HXL3_d_node& d, const HXL3_g_node& body, const HXL3_transform_3d& turned);

  // So much is off. Moving the place of the body along `way` adds to that, and so does a turn about `turn`,
  // and a larger radius.
  struct equation {
    double off = 0.0;
    HXL3_vec_3d way{}, turn{};
    double growth = 0.0;
    std::array<double, 2> by_parameter{};
  };
  // When the body has made this motion, and its radius has grown. Directions count as lengths on an arm of
  // that size. False when there is no such place any more.
  bool go_on(const HXL3_transform_3d& motion, double growth, double size);
  std::span<const equation> equations() const { return {equations_.data(), count_}; }
  const HXL3_vec_3d& place() const { return place_; }
  void keep() const;  // as where the dimension ends

  // Curves touch where their tangents are parallel, and a shift doesn't change where that is. Goes to the
  // nearest such places.
  void find_parallel_tangents(const HXL3_transform_3d& motion);

  using parameters = std::array<std::array<double, 2>, 2>;  // of both ends
  parameters save() const;
  void restore(const parameters& before);

 private:
  // Of an end that is solved for.
  struct parameter {
    double value = 0.0;
    std::optional<HXL3_parameter_range> range = {};  // else it slides freely
    const HXL3_parameter_interval* corners = nullptr;
    HXL3_discontinuity_side side = HXL3_DS_UPPER;  // when it is at a corner

    // Shortens a step that leads past a corner, from where it then looks on.
    bool stop_at_corner(double& step);
    bool leads_back(double step) const { return side == HXL3_DS_UPPER ? step < 0.0 : step > 0.0; }
  };
  struct end {
    const HXL3_geometry* geometry;
    HXL3_geo_3d value;
    int count = 0;  // of its parameters
    std::array<parameter, 2> parameters = {};
    double apart = 0.0;  // of a sweep that touches what is round: the centre lies so far beside it
  };
  struct located;

  // What touches a sweep as its profile does: a plane or a ball, or what lies along it.
  static bool can_touch_profile(const HXL3_d_node& d);
  bool touches_profile(const HXL3_transform_3d& turned) const;
  void find_on_profile();
  static end read_end(const HXL3_d_node& d, const HXL3_g_node& node);
  static located locate(const end& at);
  bool follow_gap(const HXL3_transform_3d& motion, double growth);
  bool meet(const HXL3_transform_3d& motion, double growth, double size);
  bool meet_plane(int plane, const HXL3_transform_3d& motion, double size);
  // From its centre or axis; both as they are at the start.
  HXL3_vec_3d outward(const HXL3_vec_3d& place) const;
  std::array<double, 2> take_out_parameters(const std::array<bool, 2>& are_held);

  HXL3_d_node& dimension_;
  const int moving_;  // the end, 0 or 1
  const bool is_on_profile_;
  double asked_ = 0.0;
  const double radius_;  // of the end that moves, where that counts
  // A distance, or surfaces that touch. Where the last place leads to none, all of the pair are searched.
  std::optional<HXL3_moving_contact> gap_;
  std::optional<HXL3_moving_pair> pair_;
  // Else the two shall meet.
  std::optional<std::array<end, 2>> ends_;
  HXL3_vec_3d place_;
  std::array<equation, 5> equations_;
  std::size_t count_ = 0;
};
