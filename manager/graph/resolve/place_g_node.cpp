#include <cmath>
#include <optional>

#include "closed_forms/fixed_constraint_list.h"
#include "driver/idimension_system.h"
#include "foundation/resolution_statistics.h"
#include "foundation/undoable.h"
#include "graph/resolve/neighbour_motion.h"
#include "graph/resolve/set_members.h"
#include "model/dimension_help_points.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/quantities/r_node.h"
#include "place/iterate_geometry.h"

// A geometry that was resolved is placed here, after everything that it depends on.

namespace {

HXL3_resolution_statistics& statistics() { return *HXL3_current_globals().statistics; }

}  // namespace

bool HXL3_g_node::compute_position(bool propagate) {
  if (is_marker() || freedom_status.code == goes_along) return true;
  reopen_dimensions();
  if (solve_state != HXL3_solve_state::solved) return true;

  const bool is_placed =
      is_in_rigid_set() ? HXL3_place_set_member(*rigid_set(), *this) : place_by_constraints(propagate);
  if (is_placed) close_resolution();
  return is_placed;
}

namespace {

// One geometry, to be placed in closed form from its open constraints; where that can't be, by a numerical
// solution of this geometry alone.
class single_placement {
 public:
  single_placement(HXL3_g_node& node, bool propagate) : node_(node) {
    if (propagate) neighbours_.emplace(node);
    constraints_.reserve(node.h_count);
    for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
      const HXL3_d_node& d = half.d_node();
      if (d.dimension_type() == HXL3_SHARED_PARAMETER || d.is_dependence()) continue;
      constraints_.push_back(&half);
      sides_are_new_ |= d.is_renormalised() && !half.d_node().next_renormalised()->common_rigid_set();
    }
  }

  bool run() {
    const int steps = count_steps();
    if (steps > 1) {
      const HXL3_transform_3d start = node_.geometry->current_transform();
      if (follow_neighbours(steps)) return true;
      node_.geometry->set_transform(start);
      for (HXL3_h_node& half : HXL3_open_h_nodes(node_))
        if (HXL3_dimension_data* data = half.d_node().dimension_data()) data->reset_help_points();
    }
    return place(1);
  }

 private:
  // The place where something meets a curve or surface is found from the last one. When the neighbours have
  // turned far, it is followed there in steps.
  int count_steps() const {
    constexpr double longest_step = 0.25091725991296476;  // in radians
    const bool is_move = HXL3_current_globals().driver->prepare_kind == HXL3_prepare_kind::move;
    if (is_move || !neighbours_ || !neighbours_->has_parameters()) return 1;
    double angle = 0.0;
    for (const HXL3_h_node* half : constraints_) {
      const HXL3_geometry& other = *half->partner()->owner()->geometry;
      const HXL3_axis_angle turn = HXL3_rotation_axis_angle(other.current_transform().rotation);
      angle = std::max(angle, std::abs(std::atan2(turn.sine, turn.cosine)));
    }
    return angle > longest_step ? static_cast<int>(angle / longest_step) + 1 : 1;
  }

  bool follow_neighbours(int steps) {
    struct neighbour {
      HXL3_geometry* geometry;
      HXL3_transform_3d motion;
    };
    std::vector<neighbour> moved;
    for (const HXL3_h_node* half : constraints_) {
      HXL3_geometry* other = half->partner()->owner()->geometry.get();
      if (std::ranges::find(moved, other, &neighbour::geometry) == moved.end())
        moved.push_back({other, other->current_transform()});
    }

    for (const auto& [other, motion] : moved) other->set_transform({});
    for (int step = 1; step < steps; ++step) {
      for (const auto& [other, motion] : moved)
        other->set_transform(HXL3_part_of_motion(motion, steps) * other->current_transform());
      place(steps);
    }
    for (const auto& [other, motion] : moved) other->set_transform(motion);
    return place(steps);
  }

  bool place(int parts) {
    if (neighbours_) neighbours_->carry(*node_.geometry, parts);
    for (HXL3_h_node& half : HXL3_open_h_nodes(node_)) {
      const HXL3_d_node& d = half.d_node();
      if (HXL3_dimension_data* data = d.dimension_data())
        HXL3_initialise_help_points(*data, *d.g_node_1()->geometry, *d.g_node_2()->geometry);
    }
    if (node_.is_first_of_dependence()) {
      node_.reset_subtree(true);
      return true;
    }
    if (has_distance_from_place()) return HXL3_place_by_iteration(node_);
    switch (solve_in_closed_form()) {
      case HXL3_closed_form::placed: ++statistics().closed_form; return true;
      case HXL3_closed_form::needs_iteration: return HXL3_place_by_iteration(node_);
      case HXL3_closed_form::contradiction: return false;
      default: break;
    }
    const bool may_grow = node_.radius_free() && node_.radius_entries.is_empty();
    return may_grow && HXL3_place_by_iteration(node_);
  }

  // From further off, another place on a curve or surface may be nearer. Only the iteration sees to that.
  bool has_distance_from_place() const {
    return std::ranges::any_of(constraints_, [](const HXL3_h_node* half) {
      const HXL3_d_node& d = half->d_node();
      double value = 0.0;
      return d.is_dimension(HXL3_DISTANCE) && d.stated_value(value) && !HXL3_is_zero_length(value) &&
             (d.g_node_1()->n_parameters() > 0 || d.g_node_2()->n_parameters() > 0);
    });
  }

  HXL3_closed_form solve_in_closed_form() {
    HXL3_fixed_constraint_list list(*node_.geometry, node_.radius_entries.is_empty(), &node_.freedom_status);
    for (HXL3_h_node* half : constraints_)
      if (!list.collect(node_, *half)) return HXL3_closed_form::needs_iteration;
    if (sides_are_new_) {
      node_.freedom_status = list.freedom_status();
      list.choose(node_.freedom_status);
    }
    return list.solve();
  }

  HXL3_g_node& node_;
  std::vector<HXL3_h_node*> constraints_;
  std::optional<HXL3_neighbour_motion> neighbours_;
  bool sides_are_new_ = false;  // across a split: only now is it known on which side the geometry lies
};

}  // namespace

bool HXL3_g_node::place_by_constraints(bool propagate) {
  if (level_not_0()) return true;
  if (set_record_idle()) {
    ++statistics().held_by_set;
    return true;
  }
  if (place_radius()) {
    set_orientation_parity();
    if (!single_placement(*this, propagate).run()) return false;
  }
  return check_dimensions();
}

// The constraints that were not used to place the geometry must be met too.
bool HXL3_g_node::check_dimensions() const {
  bool are_met = true;
  for (const HXL3_h_node& half : h_nodes) {
    HXL3_d_node& d = half.d_node();
    if (half.state() == HXL3_h_state::used) break;
    if (d.between_known) continue;
    if (d.is_met())
      d.remember_met();
    else
      are_met = false;
  }
  return are_met;
}
