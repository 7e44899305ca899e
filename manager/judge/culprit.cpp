#include "judge/culprit.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>
#include <utility>

#include "foundation/tolerance.h"
#include "foundation/undoable.h"
#include "judge/conflict.h"
#include "linked/linked_bodies.h"
#include "model/frustum.h"
#include "nodes/creation_order.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"

namespace {

// How far a length or a gap is from its value, in steps of the resolution: less is rounding.
double deviation_of(HXL3_v_node& v) {
  const HXL3_d_node* d = v.as_d_node();
  double asked = 0.0, drawn = 0.0;
  if (!d || d->is_purely_angular()) return 0.0;
  if (!d->stated_value(asked) && !d->is_coincident_or_concentric()) return 0.0;
  const HXL3_geometry *moved = d->g_node_1()->geometry.get(), *other = d->g_node_2()->geometry.get();
  if (moved->is_plane() && other->is_plane()) {
    // Planes that aren't parallel are as far apart as the one that can move has to go.
    if (!HXL3_free_body_of(*d->g_node_1())) std::swap(moved, other);
    drawn = distance(moved->position(), other->closest_point_to(moved->position()));
  } else {
    d->measure(drawn);
  }
  return std::round(std::abs(std::abs(asked) - std::abs(drawn)) / HXL3_linear_resolution());
}

// Whether it is the only constraint for which a body has to turn over, or to move through a plane. If several
// constraints require that, the body was drawn upside down, and none of them is suspicious.
bool asks_alone_for_other_side(HXL3_v_node& v) {
  HXL3_d_node* d = v.as_d_node();
  if (!d || !d->dimension_data() || d->is_on_its_sides()) return false;
  bool is_alone = true;
  for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
    HXL3_for_each_d_node_on(*body, [&](const HXL3_d_node& other) {
      is_alone &= &other == d || !other.dimension_data() || other.directions_in_sense();
    });
  return is_alone;
}

}  // namespace

int HXL3_priority_of(HXL3_v_node& v) {
  return v.as_d_node() && !v.is_internal() ? HXL3_frustum::HXL3_dimension_priority(v.application_pointer())
                                           : 0;
}

HXL3_order HXL3_order_key(HXL3_v_node* v) {
  if (const HXL3_d_node* d = v->as_d_node()) return HXL3_order_key(*d);
  const HXL3_r_node* r = v->as_r_node();
  const HXL3_age on = r ? HXL3_age_of(r->g_node()) : HXL3_age(std::numeric_limits<int>::max(), 0, 0);
  return {on, on, 0, v->number};
}

HXL3_v_node* HXL3_choose_culprit(const std::vector<HXL3_v_node*>& conflict,
                                 std::span<const HXL3_conflict> known, const HXL3_v_node* unsatisfied) {
  const HXL3_as_drawn view;
  // The rules, in the order in which they count.
  const auto rank = [&](HXL3_v_node* v) {
    const auto takes_part = [v](const HXL3_conflict& each) {
      return each.is_new() && std::ranges::count(each.constraints, v) > 0;
    };
    return std::tuple(!v->is_internal(),                         // the application asks for it
                      HXL3_priority_of(*v),                      // it matters least
                      !v->is_satisfied(),                        // it was unsatisfied as drawn
                      std::ranges::count_if(known, takes_part),  // it ends the most other conflicts
                      v == unsatisfied,                          // it is unsatisfied where most are satisfied
                      deviation_of(*v),                          // it was drawn farthest off
                      asks_alone_for_other_side(*v),             // it alone was drawn on the other side
                      HXL3_order_key(v));                        // it joins the youngest geometry
  };
  return *std::ranges::max_element(conflict, {}, rank);
}

HXL3_v_node* HXL3_find_drawn_farthest_off(const std::vector<HXL3_v_node*>& some) {
  const HXL3_as_drawn view;
  return *std::ranges::max_element(some, {}, [](HXL3_v_node* v) { return deviation_of(*v); });
}
