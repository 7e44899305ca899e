/*
 * Writes a solved state back into the nodes, and takes help points across the corners of curves
 * and sweeps. Committing changes the geometries, variables and dimensions. Passing or turning
 * corners changes only parameters in the state, and only those that are unknowns, so the nodes
 * notice nothing until a commit.
 */
#include "numeric/subdiagram_state.h"

#include <algorithm>

#include "foundation/tolerance.h"
#include "model/parameter_interval.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

// A variable takes just its number. For geometry, the motion is applied to the place where the
// node still stands, so a state is meant to be committed once.
void commit(const HXL3_subdiagram_state::mover& mover) {
  if (HXL3_variable_g_node* variable = mover.node->as_variable_g_node()) {
    variable->set_value(mover.number);
  } else {
    HXL3_geometry& geometry = *mover.node->as_any_g_node()->geometry;
    if (geometry.has_radius()) geometry.move_radius_to(mover.number);
    geometry.apply_current(mover.body.motion());
    if (HXL3_set_g_node* set = mover.node->as_set_g_node()) set->rebase_free_members();
  }
}

using help_place = HXL3_subdiagram_state::help_place;

// With one parameter, the second entry of the array has no meaning and isn't read.
HXL3_help_point place_of(const help_place& place) {
  const HXL3_geometry& geometry = *place.end->geometry;
  HXL3_help_point at(geometry);
  if (geometry.n_parameters() == 2)
    at.set_uv(place.parameters[0].value, place.parameters[1].value);
  else
    at.set_parameter(place.parameters[0].value);
  return at;
}

// The geometry to which the dimension measures from a ruling: a help point, the ruling of another sweep, or
// the centre, axis or plane of the other end.
HXL3_geo_3d beside_ruling(const help_place& on_sweep, const std::vector<help_place>& places) {
  const HXL3_g_node* other = on_sweep.dimension->other_end(on_sweep.end);
  // A dimension between two curves or surfaces has a place for each end. If the other end has
  // none, its geometry is taken as a whole.
  const auto place = std::ranges::find_if(
      places, [&](const help_place& p) { return p.dimension == on_sweep.dimension && p.end == other; });
  if (place == places.end()) return HXL3_new_geo_3d(*other->geometry, true);
  const HXL3_help_point at = place_of(*place);
  if (other->type == HXL3_g_node_type::sweep_surface)
    return HXL3_swp_3d(*other->geometry).ruling(at.parameter());
  return at.point();
}

void commit(const help_place& place, const std::vector<help_place>& places) {
  HXL3_help_point at = place_of(place);
  if (place.end->type == HXL3_g_node_type::sweep_surface) {
    // On a sweep, the parameter only selects the ruling. Where the point lies along it is no
    // unknown, so it is found here from what the dimension measures to.
    const HXL3_geo_3d ruling = HXL3_swp_3d(*place.end->geometry).ruling(at.parameter());
    HXL3_vec_3d on_ruling, beside;
    ruling.pair_solve_2(on_ruling, beside, beside_ruling(place, places));
    at.set_point(on_ruling);
  }
  place.dimension->dimension_data()->set_help_parameters_for(*place.end->geometry, at);
}

// Null for the second parameter of a curve, so that turn_corners(1) leaves curves alone.
const HXL3_parameter_interval* corners_along(const HXL3_geometry& g, int parameter) {
  if (g.n_parameters() < 2) return parameter == 0 ? g.discontinuity_record() : nullptr;
  return parameter == 0 ? g.discontinuity_record_u() : g.discontinuity_record_v();
}

}  // namespace

void HXL3_subdiagram_state::commit() const {
  for (const mover& each : movers) ::commit(each);
  // The movers have to be done first: help points and rulings are computed from the geometry at
  // its new place.
  for (const help_place& each : help_places) ::commit(each, help_places);
}

bool HXL3_subdiagram_state::pass_corners(bool upwards) {
  bool has_passed = false;
  for (help_place& place : help_places) {
    const HXL3_geometry& geometry = *place.end->geometry;
    if (geometry.n_parameters() != 1) continue;
    HXL3_scalar_unknown& t = place.parameters[0];
    if (t.column < 0) continue;
    // One whole range, so a part above 1 means that there is no corner on the way. With a range of
    // 10, t at 3 and a corner at 5, the part going upwards is 0.2 and t changes by 2.
    const double around = upwards ? t.range.length() : -t.range.length();
    const double part = geometry.curve_step_to_discontinuity(t.value, around, t.side);
    if (part > 1.0) continue;
    t.change(part * around);
    t.side = upwards ? HXL3_DS_UPPER : HXL3_DS_LOWER;  // it may be there already
    has_passed = true;
  }
  return has_passed;
}

bool HXL3_subdiagram_state::turn_corners(int parameter) {
  bool has_turned = false;
  for (help_place& place : help_places) {
    const HXL3_parameter_interval* const interval = corners_along(*place.end->geometry, parameter);
    HXL3_scalar_unknown& t = place.parameters[parameter];
    if (!interval || t.column < 0) continue;
    for (const double corner : interval->values()) {
      const double ahead = interval->range().difference(t.value, corner);
      if (!HXL3_is_zero_length(ahead / t.unit)) continue;
      // Within the tolerance, the value can't tell on which side t is, so the stored side decides.
      // That also makes a second call go back: t just below a corner at 5 becomes 5 on the upper
      // side, then 5 on the lower side.
      const bool is_before =
          std::abs(ahead) > interval->range().tolerance() ? ahead > 0.0 : t.side == HXL3_DS_LOWER;
      t.value = corner;
      t.side = is_before ? HXL3_DS_UPPER : HXL3_DS_LOWER;
      has_turned = true;
      // One corner for each help point: t has changed, so the others must not be compared with it.
      break;
    }
  }
  return has_turned;
}
