/*
 * Turns constraints and the geometry at their ends into numbers that stay the same when bodies
 * merely move, so that the conditions of two moments can be compared. One walk over the
 * constraints writes their values and sides, then the shape of their ends in coordinates tied to
 * each body. A second walk, over the bodies that they join, collects the other constraints there.
 * The first list is compared position by position, so its order matters, while the others are
 * looked up by number.
 */
#include "judge/conditions.h"

#include <algorithm>
#include <functional>
#include <initializer_list>
#include <limits>
#include <map>
#include <optional>

#include "foundation/short_list.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

namespace {

// Coordinates that don't change when a body moves: its origin is the first position, and its axes are the
// first directions (by Gram and Schmidt).
class frame {
 public:
  // The first position of a body becomes the origin and writes no number, as there are no axes
  // yet.
  void add_position(const HXL3_vec_3d& position, std::vector<double>& to) {
    if (!origin_) origin_ = position;
    add_vector(position - *origin_, to);
  }
  // Writes one number for each axis so far, and one more if v leaves their span. With no axes, (3,
  // 0, 4) writes 5 and gives the axis (0.6, 0, 0.8). Then (0, 2, 0) writes 0 and 2 and gives (0,
  // 1, 0), and the third axis follows. Later vectors write three numbers.
  void add_vector(const HXL3_vec_3d& v, std::vector<double>& to) {
    HXL3_vec_3d across = v;
    for (const HXL3_vec_3d& axis : axes_) {
      to.push_back(dot(v, axis));
      across = across - dot(v, axis) * axis;
    }
    // The direction of so short a remainder would be mostly rounding, so it gives no axis. The
    // bound grows with v, but doesn't shrink for vectors shorter than 1.
    if (axes_.size() == 3 || length(across) <= HXL3_nearly_parallel * std::max(1.0, length(v))) return;
    to.push_back(length(across));
    axes_.push_back(1.0 / length(across) * across);
    // The third axis follows from the first two, not from the next vector. So a height over their
    // plane keeps its sign, and a body differs from its mirror image.
    if (axes_.size() == 2) axes_.push_back(cross(axes_.front(), axes_.back()));
  }

 private:
  std::optional<HXL3_vec_3d> origin_;
  HXL3_short_list<HXL3_vec_3d, 3> axes_;
};

class stated_conditions {
 public:
  explicit stated_conditions(std::size_t constraints) {
    constexpr std::size_t mostly = 30;  // numbers for each constraint; only memory to reserve
    all_.reserve(mostly * constraints);
  }
  void add(const HXL3_d_node& d, const HXL3_dimension_data& data) {
    double value = 0.0;
    d.stated_value(value);
    const HXL3_geometry &first = *d.g_node_1()->geometry, &second = *d.g_node_2()->geometry;
    const HXL3_half_space_pair sides = HXL3_dimension_half_spaces(data, first, second);
    add({value, number(data.alignment()), number(data.surface_orientation()), number(sides.end1),
         number(sides.end2), number(HXL3_directions_opposed(first, second))});
    for (HXL3_g_node* end : HXL3_ends_of(d)) {
      if (!end) continue;
      add({number(data.half_space(*end->geometry))});
      add(*end);
    }
  }
  void add(const HXL3_r_node& r) {
    add({r.required_value()});
    add(r.g_node());
  }
  const std::vector<double>& all() const { return all_; }

 private:
  static double number(auto value) { return static_cast<double>(value); }
  void add(std::initializer_list<double> some) { all_.insert(all_.end(), some); }

  void add(const HXL3_g_node& end) {
    const HXL3_set_g_node* set = end.rigid_set();
    const bool is_fixed = end.is_fixed() || (set && set->is_fixed());
    // Fixed geometry can't move against other fixed geometry, so it shares one frame, in which a
    // changed offset between two fixed ends shows. This relies on no free body having the number
    // 0.
    const int body = is_fixed ? 0 : set ? set->number : end.number;
    const HXL3_geometry& g = *end.geometry;
    add({number(body), g.radius(), g.minor_radius(), g.cone_sin_alpha()});
    // The frame outlives this call. Ends on one body that are reached through different
    // constraints are measured in the same coordinates, so their relative places count too.
    frame& own = bodies_[body];
    own.add_position(g.position(), all_);
    if (g.has_declared_direction()) own.add_vector(g.direction(), all_);
    // Three points of the parameter range, at different distances: a symmetric curve doesn't hide a change.
    for (const double share : {0.3, 0.7, 1.0}) add_shape(g, share, own);
  }

  // Of a curve or surface that the application evaluates.
  void add_shape(const HXL3_geometry& g, double share, frame& own) {
    // With a range from 2 to 12, the shares 0.3, 0.7 and 1.0 give 5, 9 and 12.
    const auto at = [share](const HXL3_parameter_range& range) { return range.low + share * range.length(); };
    // Kinds that aren't listed add nothing: of them, only the position, direction and radii
    // written before are compared.
    switch (g.declared_kind()) {
      case HXL3_g_node_type::parametric_curve:
      case HXL3_g_node_type::spline_curve:
      case HXL3_g_node_type::sweep_surface:
        own.add_position(g.evaluate(at(g.parameter_limits())).point, all_);
        break;
      case HXL3_g_node_type::parametric_surface: {
        HXL3_parameter_range u, v;
        g.parametric_surface_limits(u, v);
        own.add_position(g.evaluate_surface(at(u), at(v)).point, all_);
        break;
      }
      default: break;
    }
  }

  std::vector<double> all_;
  std::map<int, frame> bodies_;  // by their numbers; all fixed geometry is body 0
};

// One constraint whose value comes from elsewhere, or that has no dimension data, discards the
// numbers of all others. The conditions then count as changed in every comparison.
std::vector<double> find_own(const std::vector<HXL3_v_node*>& constraints) {
  stated_conditions found(constraints.size());
  for (HXL3_v_node* v : constraints) {
    const HXL3_d_node* d = v->as_d_node();
    const HXL3_r_node* r = v->as_r_node();
    const HXL3_dimension_data* data = d ? d->dimension_data() : nullptr;
    if (r && !v->variable_link)
      found.add(*r);
    else if (data && !v->variable_link && !data->has_parameter_nodes)
      found.add(*d, *data);
    else
      return {std::numeric_limits<double>::quiet_NaN()};
  }
  return found.all();
}

}  // namespace

HXL3_conditions::HXL3_conditions(const std::vector<HXL3_v_node*>& constraints,
                                 const std::function<bool(HXL3_v_node&)>& is_set_aside)
    : own(find_own(constraints)) {
  const auto add = [&](HXL3_v_node& v) {
    if (std::ranges::find(constraints, &v) != constraints.end() || is_set_aside(v)) return;
    // A constraint between two bodies is reached from both. The second visit finds the entry and
    // stops.
    const auto [other, is_new] = beside.try_emplace(v.number);
    if (!is_new) return;
    auto& [value, joined] = other->second;
    // A dimension with a variable link keeps the 0 with which its entry starts, so a change of the
    // variable doesn't show here. That it exists, and how many nodes it joins, still counts.
    if (const HXL3_r_node* r = v.as_r_node())
      value = r->required_value();
    else if (!v.variable_link)
      v.as_d_node()->stated_value(value);
    joined = HXL3_nodes_at(v).size();
  };
  for (HXL3_basic_g_node* node : HXL3_nodes_at(constraints)) {
    HXL3_g_node* const body = node->as_any_g_node();
    if (!body) continue;
    HXL3_for_each_in_body(*body, [&add](const HXL3_g_node& g) {
      HXL3_for_each_d_node_at(g, [&add](HXL3_d_node& d) {
        if (!d.is_internal()) add(d);
      });
      for (const HXL3_hr_node& entry : g.radius_entries) add(entry.r_node);
    });
  }
}

// Each constraint beside the conflict now must have been there before, with the same value and
// number of nodes. If 4, 7 and 9 were there and 9 is gone, a proven conflict is kept, but one that
// searches found isn't. A new constraint 12 ends both.
bool HXL3_are_conditions_kept(const HXL3_conditions& before, const HXL3_conditions& now, bool is_proven) {
  const auto was_there = [&before](const auto& asked) {
    const auto old = before.beside.find(asked.first);
    return old != before.beside.end() && old->second.second == asked.second.second &&
           HXL3_equal_lengths(old->second.first, asked.second.first);
  };
  return (is_proven || now.beside.size() == before.beside.size()) &&
         std::ranges::all_of(now.beside, was_there) &&
         std::ranges::equal(before.own, now.own, HXL3_equal_lengths);
}
