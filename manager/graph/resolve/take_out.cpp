/*
 * Takes one geometry out of the graph and leaves its open constraints to place it. take_out first
 * moves excess demands on radius, centre or direction to copies, then analyses what is left on the
 * node. Only if that succeeds does take_out_placed mark the node solved, close its constraints at
 * both ends and move it to the resolved list. Nodes that get their place in another way go
 * straight to take_out_placed.
 */
#include "graph/resolve/take_out.h"

#include <optional>

#include "closed_forms/fixed_constraint_list.h"
#include "closed_forms/planar_angle_axis.h"
#include "closed_forms/single_resolver.h"
#include "foundation/tolerance.h"
#include "graph/resolve/split_aspects.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"

namespace {

using half_edges = HXL3_ptr_array<HXL3_h_node>;

bool has_many_rotations(const HXL3_g_node& node) {
  int taken = 0;
  // Stops as soon as the sum passes 1: two constraints that take one rotation each are enough, and
  // so is a single one that takes two.
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
    if ((taken += half.d_node().direction_dof()) > 1) return true;
  return false;
}

// Which of two crossing axes is above the other is seen along what is perpendicular to both.
void align_axis_distance(HXL3_d_node& d) {
  const HXL3_g_node &a = *d.g_node_1(), &b = *d.g_node_2();
  HXL3_dimension_data* data = d.dimension_data();
  if (!data || !d.is_dimension(HXL3_DISTANCE) || !a.geometry->has_axis() || !b.geometry->has_axis()) return;
  // Where no such direction is found, the half spaces stay as they were.
  if (const auto along = HXL3_planar_angle_axis_direction(a, b, false))
    data->half_space_pair = HXL3_dimension_half_spaces(*data, *a.geometry, *b.geometry, &*along);
}

// Finds out which of the mirror solutions is the present one.
class single_analysis {
 public:
  explicit single_analysis(HXL3_g_node& node) : node_(node), list_(*node.geometry, false) {}

  // False when there are more constraints than can be dealt with.
  bool run() {
    if (!collect()) return false;
    // A node that only shapes others has nothing in the list to judge, so it keeps the freedom
    // status it came with. A node without any open constraint isn't such a case, and gets the
    // status of the empty list.
    if (!only_shapes_others_) node_.freedom_status = list_.freedom_status();
    return node_.freedom_status.code != HXL3_TOO_MANY_CONSTRAINTS;
  }

 private:
  bool collect() {
    int shaped = 0;
    for (HXL3_h_node& half : HXL3_open_h_nodes(node_)) {
      HXL3_d_node& d = half.d_node();
      // A constraint whose other end isn't open has no say here.
      if (!half.partner()->is_open()) continue;
      if (d.is_dependence() && d.g_node_1() == &node_) {
        ++shaped;
      } else if (d.is_dimension(HXL3_SHARED_PARAMETER)) {
        ++equal_parameters_;
      } else {
        align_axis_distance(d);
        if (!list_.collect(node_, half)) return false;
        used_.append(&half);
        has_distance_ |= d.type_class() == HXL3_DISTANCE_LIKE;
      }
    }
    only_shapes_others_ = shaped > 0 && used_.is_empty() && equal_parameters_ == 0;
    return true;
  }

  HXL3_g_node& node_;
  HXL3_fixed_constraint_list list_;
  half_edges used_;
  int equal_parameters_ = 0;
  bool has_distance_ = false;
  bool only_shapes_others_ = false;
};

}  // namespace

// --- One geometry ---

namespace {

// What is said again counts once.
int count_asked_radii(const HXL3_g_node& node) {
  int count = 0;
  std::optional<double> known;
  for (const HXL3_hr_node& entry : HXL3_live_entries(node.radius_entries)) {
    const HXL3_r_node& r = entry.r_node;
    double radius = 0.0;
    const bool is_known = !r.variable_link && !r.group_link() && r.required_value(radius);
    // Known radii of 5, 5 and 7 count as 2. One that is linked, or has no value yet, can't be
    // compared and always counts.
    if (is_known && known && HXL3_equal_lengths(radius, *known)) continue;
    if (is_known) known = radius;
    ++count;
  }
  return count;
}

}  // namespace

bool HXL3_g_node::radius_nodes_satisfiable() {
  if (!geometry->has_radius() || radius_entries.live_count == 0) return true;
  return count_asked_radii(*this) <= int{radius_free()};
}

bool HXL3_resolution::take_out(HXL3_g_node& node, aspect which) {
  // The copies must be made before the analysis, which looks only at the constraints still open on
  // the node. They remain even if it then fails.
  if (!node.radius_nodes_satisfiable()) HXL3_make_radial_g_node(node);
  if (which == aspect::without_centre) HXL3_make_alias_g_node(node);
  if (which == aspect::without_direction && has_many_rotations(node)) HXL3_make_angular_g_node(node);

  if (!single_analysis(node).run()) return false;
  take_out_placed(node);
  return true;
}

void HXL3_resolution::take_out_placed(HXL3_g_node& node) {
  node.solve_state = HXL3_solve_state::solved;
  for (HXL3_h_node& half : HXL3_removable(node.h_nodes)) {
    // Ending the loop here relies on the used halves standing behind all others in the list.
    if (half.state() == HXL3_h_state::used) break;
    HXL3_d_node& d = half.d_node();
    d.mark_solved();
    half.partner()->set_used();
    d.note_solved();
  }
  node.move_to_list(&resolved);
  for (HXL3_hr_node& entry : HXL3_removable(HXL3_live_entries(node.radius_entries)))
    entry.r_node.mark_radius_solved();
}
