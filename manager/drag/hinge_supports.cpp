// What supports a dragged part that turns on a hinge.

#include <algorithm>
#include <iterator>
#include <optional>
#include <ranges>
#include <unordered_map>
#include <utility>
#include <vector>

#include "drag/mechanism.h"
#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/convergence.h"
#include "numeric/subdiagram.h"
#include "preproc/joint.h"
#include "values/motion_space.h"

namespace {

// A hinge, which may also let the body slide along its axis.
bool is_hinge(const std::optional<HXL3_motion_space>& joint) {
  const int slides = joint ? joint->translations().freedoms() : 0;
  return joint && slides <= 1 && joint->freedoms() - slides == 1;
}

}  // namespace

void HXL3_dragged_mechanism::find_supports() {
  supports_.clear();
  if (levels_.empty() || levels_.back() == 0 || dragged_.size() != 1 || !dragged_.front()->as_set_g_node())
    return;
  std::unordered_map<const HXL3_g_node*, std::size_t> index;
  for (HXL3_g_node* body : linked_.bodies) index.emplace(body, index.size());
  const auto bodies_at = [&index](HXL3_d_node* d) {
    HXL3_short_list<std::size_t, 3> bodies;
    for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
      if (const auto found = index.find(body); found != index.end()) bodies.push_back(found->second);
    return bodies;
  };
  std::vector<support> found(linked_.bodies.size());
  const auto is_dragged = [this](std::size_t i) { return levels_[i] == 0; };  // with its super set
  const auto is_support = [&found](std::size_t i) { return found[i] != support::none; };

  bool has_fixed_geometry = false;
  for (HXL3_d_node* d : linked_.constraints)
    if (const auto bodies = bodies_at(d); bodies.size() == 1) {  // between the body and fixed geometry
      has_fixed_geometry = true;
      if (!is_dragged(bodies.front())) found[bodies.front()] = support::base;
    }
  if (!has_fixed_geometry) {
    const auto age = [&](std::size_t i) { return std::pair(is_dragged(i), linked_.bodies[i]->number); };
    found[std::ranges::min(std::views::iota(std::size_t{0}, found.size()), {}, age)] = support::base;
  }

  // The constraints are in the order of their distance from the hand. So one pass from the last to the first
  // finds most carriers.
  for (bool has_grown = true; has_grown;) {
    has_grown = false;
    for (HXL3_d_node* d : linked_.constraints | std::views::reverse) {
      const auto bodies = bodies_at(d);
      if (std::ranges::none_of(bodies, is_support)) continue;
      for (const std::size_t i : bodies)
        if (!is_dragged(i) && !is_support(i)) {
          found[i] = support::carrier;
          has_grown = true;
        }
    }
  }
  std::vector<HXL3_d_node*> hinge;
  std::ranges::copy_if(linked_.constraints, std::back_inserter(hinge), [&](HXL3_d_node* d) {
    const auto bodies = bodies_at(d);
    return std::ranges::any_of(bodies, is_dragged) && std::ranges::any_of(bodies, is_support);
  });
  HXL3_g_node& body = *dragged_.front();
  if (!is_hinge(HXL3_find_joint(body, hinge, body.centroid(), size_))) return;
  const int translations = count_common_translations();
  if (translations == 0) return;
  supports_ = std::move(found);
  is_base_upright_ = translations > 1;
}

// In how many directions fixed geometry lets all moving bodies be translated together, as a floor does in
// two.
int HXL3_dragged_mechanism::count_common_translations() const {
  int count = 0;
  const auto add = [this](HXL3_subdiagram& system, HXL3_g_node& body) { add_body(system, body, false); };
  solve(add, [&](HXL3_subdiagram& system) {
    std::vector<HXL3_vec_3d> axes(system.unknown_count());  // of translations
    for (HXL3_g_node* body : moving_.bodies)
      for (const HXL3_body::freedom& f : system.entry(*body).carrier->body)
        if (!f.is_turn()) axes[f.column] = f.axis;
    if (!system.evaluate()) return false;
    HXL3_accept_rounding(system);
    HXL3_motion_space open = HXL3_motion_space::of_free_body().translations();
    for (const HXL3_subdiagram::equation& each : system.equations()) {
      HXL3_vec_3d gradient;  // by the translation of all bodies
      for (std::size_t i = 0; i < each.columns.size(); ++i)
        gradient += each.derivatives[i] * axes[each.columns[i]];
      if (length(gradient) > HXL3_negligible) open.remove_direction({{}, gradient});
    }
    // These are only derivatives: a rod that hangs on a fixed point can't go on as it begins. So a short
    // translation is tried.
    HXL3_subdiagram_state start;
    system.save(start);
    for (const HXL3_small_motion& each : open.basis()) {
      std::vector<double> step(axes.size());
      std::ranges::transform(axes, step.begin(), [&](const HXL3_vec_3d& axis) {
        return HXL3_small_fraction * size_ * dot(each.translation, axis);
      });
      system.take_step(step.data());
      count += system.evaluate() && HXL3_greatest_error(system) <= 1.0;
      system.restore(start);
    }
    return false;  // nothing moves
  });
  return count;
}
