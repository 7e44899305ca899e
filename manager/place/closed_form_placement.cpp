#include "place/closed_form_placement.h"

#include "closed_forms/fixed_constraint_list.h"
#include "closed_forms/single_resolver.h"
#include "foundation/resolution_statistics.h"
#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/rows/angle_row.h"

namespace {

// What holds the body, as the closed forms want it.
class holding {
 public:
  explicit holding(HXL3_g_node& body) : list(*body.geometry, false), body_(body) {}

  // False when it isn't for closed forms.
  bool add(const HXL3_d_node& d) {
    const HXL3_h_node& half = d.g_node_1() == &body_ ? d.h_node_1() : d.h_node_2();
    const HXL3_g_node& known = *half.partner()->owner();
    const bool may_be_met_elsewhere = known.n_parameters() > 0;
    const bool parts_as_it_came = !is_zero(d.way_apart_from(known));
    if (d.type_class() > HXL3_ANGLE_LIKE || d.variable_link || may_be_met_elsewhere || parts_as_it_came)
      return false;
    const bool is_parallel = d.is_dimension(HXL3_PARALLEL);
    if (!is_parallel && !list.collect(body_, half, true)) return false;
    const int places = d.position_dof();
    const bool is_beside = is_parallel || d.implies_parallel(), is_across = d.implies_perpendicular();
    const bool holds_axis = body_.type == HXL3_g_node_type::circle && d.is_dimension(HXL3_CONCENTRIC);
    places_ += places;
    crossings_ += places > 1 && !holds_axis;
    lies_in_plane_ |= known.geometry->is_plane() && places > 0 && (is_beside || is_across);
    if (is_beside) return add_parallel(d, known);
    if (d.is_angle_like() || is_across) note_angle_to(known.geometry->direction());
    return true;
  }
  bool takes_all_freedoms() const {
    const int taken_twice = body_.type == HXL3_g_node_type::point ? circles_in_plane()
                            : lies_in_plane_                      ? crossings_
                                                                  : 0;
    return places_ + turns_ - taken_twice >= list.moving.n_dof();
  }
  // With others, a distance from an axis leads along that, and not to the nearest place.
  bool leads_far() const {
    if (list.count() < 2) return false;
    for (int i = 0; i < list.count(); ++i)
      if (list[i].fixed_geometry->has_axis() && !list[i].wall && !HXL3_is_zero_length(list[i].value))
        return true;
    return false;
  }

  HXL3_fixed_constraint_list list;

 private:
  // A point on a circle lies in its plane, which may be said besides.
  int circles_in_plane() const {
    int count = 0;
    for (int i = 0; i < list.count(); ++i)
      for (int k = 0; k < list.count(); ++k) {
        const HXL3_geometry &plane = *list[i].fixed_geometry, &circle = *list[k].fixed_geometry;
        count += plane.is_plane() && circle.solving_kind() == HXL3_g_node_type::circle &&
                 list[k].type == HXL3_COINCIDENT && parallel(plane.direction(), circle.direction());
      }
    return count;
  }
  // The closed forms know of directions only what is said of them apart.
  bool add_parallel(const HXL3_d_node& d, const HXL3_g_node& known) {
    HXL3_fixed_constraint directs(list.moving, *known.geometry, HXL3_PARALLEL);
    directs.reversed = HXL3_shall_be_opposite(d);
    turns_ = 2;
    return list.add(directs);
  }
  // The same may be said twice.
  void note_angle_to(const HXL3_dir_3d& direction) {
    if (turns_ == 0) first_ = direction;
    if (turns_ == 0 || (turns_ == 1 && !parallel(first_, direction))) ++turns_;
  }

  HXL3_g_node& body_;
  int places_ = 0, turns_ = 0;  // freedoms that are taken
  int crossings_ = 0;           // that take two places: only one of what lies in a plane
  bool lies_in_plane_ = false;
  HXL3_dir_3d first_;
};

// False when it may have any, or none that is asked for.
bool take_radius(HXL3_g_node& body) {
  if (!body.radius_free()) return true;
  std::optional<double> radius;
  for (const HXL3_hr_node& entry : body.radius_entries) {
    double asked = 0.0;
    const bool is_possible = entry.r_node.required_value(asked) && asked > 2.0 * HXL3_linear_resolution();
    if (!is_possible || !HXL3_equal_lengths(asked, radius.value_or(asked))) return false;
    radius = asked;
  }
  if (radius) body.geometry->move_radius_to(*radius);
  return radius.has_value();
}

}  // namespace

std::optional<HXL3_placed> HXL3_place_in_closed_form(HXL3_g_node& body,
                                                     std::span<HXL3_d_node* const> constraints,
                                                     bool may_be_loose) {
  HXL3_geometry& g = *body.geometry;
  // What can still turn would turn where a shift is enough.
  if (body.n_parameters() > 0 || (may_be_loose && g.has_direction())) return {};
  const HXL3_geometry_change before = g.current_change();
  const auto stay = [&](std::optional<HXL3_placed> found) {
    g.set_change(before);
    return found;
  };
  if (!take_radius(body)) return stay({});
  holding held(body);  // at that radius
  for (const HXL3_d_node* d : constraints)
    if (!held.add(*d)) return stay({});
  if (may_be_loose && held.leads_far()) return stay({});
  if (!may_be_loose && !held.takes_all_freedoms()) return stay(HXL3_placed::loose);
  HXL3_fixed_constraint_list& list = held.list;
  if (list.solve() != HXL3_closed_form::placed) return stay({});
  if (!may_be_loose && !(list.determined >= HXL3_hardly_crossing)) return stay({});
  // Some of them may be enough to place a line or plane, and the others aren't asked.
  const bool are_all_asked = may_be_loose || g.has_direction();
  for (HXL3_d_node* d : constraints) {
    if ((are_all_asked || HXL3_asks_for_more(*d)) && !d->is_met_as_given()) return stay({});
    d->remember_met(true);
  }
  return HXL3_placed::there;
}
