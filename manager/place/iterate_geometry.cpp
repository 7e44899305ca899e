/*
 * Solves for the place of one geometry numerically, with its constraints as rows of one equation
 * system. The constructor gathers unknowns, constraints and a bounding box, from which the length
 * scale of the system follows. Placing and trying share the same solve, but only placing commits
 * the result to the nodes.
 */
#include "place/iterate_geometry.h"

#include <algorithm>
#include <vector>

#include "foundation/bounding_box.h"
#include "foundation/resolution_statistics.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "numeric/iteration.h"
#include "numeric/rank.h"
#include "numeric/row_assembly.h"
#include "place/least_motion.h"

namespace {

class geometry_iteration {
 public:
  geometry_iteration(HXL3_g_node& node, const HXL3_ptr_array<HXL3_h_node>& halves) {
    add_unknown(node);
    for (HXL3_h_node* half : halves) {
      add_unknown(*half->g_node_or_set());  // also of identical geometry that goes along
      HXL3_g_node& other = *half->partner()->owner();
      // The box also takes in neighbours that are no unknowns, so the scale covers the distance to
      // them.
      other.geometry->bounding_box(box_);
      if (other.as_star_node()) add_unknown(other);
      add(constraints_, static_cast<HXL3_v_node&>(half->d_node()));
    }
    for (HXL3_hr_node& entry : HXL3_live_entries(node.radius_entries)) constraints_.push_back(&entry.r_node);
    ++HXL3_current_globals().statistics->set_and_local_systems;
  }

  bool place() {
    HXL3_equation_system system(size());
    // Nothing is committed yet, so a failed iteration leaves the nodes where they were.
    if (!solve(system)) return false;
    system.commit();
    return std::ranges::all_of(constraints_, &HXL3_v_node::is_met);
  }

  std::optional<double> try_here() {
    HXL3_equation_system system(size());
    if (!solve(system)) return {};
    return HXL3_conditioning(system);
  }

 private:
  template <typename Element>
  static bool add(std::vector<Element*>& list, Element& element) {
    // Two halves can lead to the same set or neighbour, which must be an unknown only once.
    if (std::ranges::find(list, &element) != list.end()) return false;
    list.push_back(&element);
    return true;
  }
  void add_unknown(HXL3_g_node& node) {
    if (add(unknowns_, node)) node.geometry->bounding_box(box_);
  }

  double size() const {
    const HXL3_globals& settings = HXL3_current_globals();
    const double extent = box_.is_valid() ? box_.largest_extent() : 0.0;
    // A box around a lone point has no extent to scale by. With a model size of 1000, the scale is
    // then 360.
    return extent > settings.linear_resolution ? extent : 0.36 * settings.model_size;
  }
  bool solve(HXL3_equation_system& system) const {
    for (HXL3_g_node* node : unknowns_) system.add_unknown(*node);
    HXL3_add_rows(system, constraints_);
    HXL3_normal_equations normal(system);
    // Radii are looked at only after a solution, on the same normal equations.
    return HXL3_iterate(system, normal) == HXL3_iteration_end::solved && HXL3_keep_radii(system, normal);
  }

  std::vector<HXL3_g_node*> unknowns_;
  std::vector<HXL3_v_node*> constraints_;
  HXL3_bounding_box box_;  // of all that takes part
};

}  // namespace

bool HXL3_place_by_iteration(HXL3_g_node& node) {
  HXL3_ptr_array<HXL3_h_node> constraints;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node)) constraints.append(&half);
  return geometry_iteration(node, constraints).place();
}

std::optional<double> HXL3_try_by_iteration(HXL3_g_node& node,
                                            const HXL3_ptr_array<HXL3_h_node>& constraints) {
  return geometry_iteration(node, constraints).try_here();
}
