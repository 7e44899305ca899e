/*
 * Computes the motions that bring one rigid set into place beside another. Each dimension is
 * turned into a figure that pairs geometry of the moving set with its partner; choose_placing
 * picks dimensions whose figures together hold all motions, and find_places solves for them under
 * each choice of side and sense. A motion counts only if all the dimensions are met after it,
 * including those that took no part in placing. Figures are built anew for each search, since they
 * copy the present positions.
 */
#include "graph/decompose/rigid_mate.h"

#include <algorithm>
#include <numbers>

#include "graph/resolve/pair_ties.h"
#include "graph/resolve/placing_transform.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

namespace {

using kind = HXL3_g_node_type;

// What a dimension wants of the body that it holds: a point, line, plane or circle of it shall lie on its
// partner, or only look the same way. The partner may be a distance off, or turned by an angle.
struct held_figure {
  kind type;
  HXL3_ray_3d moving, fixed;
  bool only_direction = false;
  HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED;
  double offset = 0.0;  // of a plane
  double angle = 0.0;   // about the axis of another figure
  const held_figure* axis = nullptr;

  // A stated alignment settles the sense, and so does an axis, because the signed angle about it
  // already gives the direction.
  bool has_free_sense() const { return type != kind::point && !axis && !alignment; }
  bool has_two_sides() const { return offset != 0.0 || axis; }
  bool is_opposed() const {
    return alignment ? alignment == HXL3_ALIGNMENT_ANTI_ALIGN : dot(moving.direction, fixed.direction) < 0.0;
  }

  HXL3_geometry moving_geometry(bool other_side) const {
    HXL3_ray_3d turned = moving;
    // Turns the moving direction by the angle beforehand, so that the solver only has to make two
    // directions parallel. The other side is the same angle turned the opposite way, hence only
    // the sine changes its sign.
    if (axis) {
      const double sine = other_side ? -std::sin(angle) : std::sin(angle);
      turned.direction = HXL3_rotate_direction(
          HXL3_rotation_from_axis_angle(axis->moving.direction, sine, std::cos(angle)), moving.direction);
    }
    return {type, HXL3_geometry_data(turned)};
  }
  HXL3_geometry fixed_geometry(bool other_side) const {
    HXL3_ray_3d shifted = fixed;
    const bool is_ahead = dot(moving.point - fixed.point, fixed.direction) > 0.0;
    // By default the shift goes to the side where the moving body lies now. With an offset of 5
    // and the body ahead of the plane, the partner moves by +5, and by -5 for the other side. A
    // body exactly in the plane counts as behind.
    shifted.point += (is_ahead != other_side ? offset : -offset) * fixed.direction;
    return {type, HXL3_geometry_data(shifted)};
  }
};

// Where constraints make directions parallel, these have one class, wherever the bodies are.
HXL3_ray_3d axis_of(const HXL3_geometry& g) { return {g.position(), HXL3_dir_3d(g.direction(), -1)}; }

// None for what can only be checked.
std::optional<held_figure> figure_of(const HXL3_h_node& end, std::span<const held_figure> others) {
  const HXL3_d_node& d = end.d_node();
  const HXL3_geometry &moving = *end.owner()->geometry, &fixed = *end.partner()->owner()->geometry;
  held_figure figure{moving.centre_kind(), axis_of(moving), axis_of(fixed)};
  if (moving.has_direction() && fixed.has_direction()) figure.alignment = d.symmetry_sign();

  if (d.makes_identical()) {
    if (d.is_dimension(HXL3_COINCIDENT)) figure.type = moving.surface_centre_kind();
    if (figure.type == kind::point || figure.type == kind::line || figure.type == kind::plane ||
        figure.type == kind::circle)
      return figure;
    return {};
  }
  if (d.is_dimension(HXL3_DISTANCE)) {
    // A distance that isn't between two planes gives no figure; is_met still checks it.
    if (!HXL3_rigid_mate::can_hold_in_place(d)) return {};
    d.stated_value(figure.offset);
    return figure;
  }
  if (!d.is_angle_like() || !moving.has_direction() || !fixed.has_direction()) return {};
  figure.type = kind::line;
  figure.only_direction = true;
  if (d.is_dimension(HXL3_PARALLEL)) return figure;

  // An angle fixes a turn only about a direction that is perpendicular to both of its sides. That
  // has to come from a figure earlier in the list, so an angle without one yields nothing.
  const auto is_axis = [&](const held_figure& other) {
    return other.type != kind::point && perpendicular(other.moving.direction, figure.moving.direction) &&
           perpendicular(other.fixed.direction, figure.fixed.direction);
  };
  const auto axis = std::ranges::find_if(others, is_axis);
  if (axis == others.end()) return {};
  figure.axis = &*axis;
  figure.angle = std::numbers::pi / 2.0;
  if (d.is_dimension(HXL3_ANGLE)) d.stated_value(figure.angle);
  return figure;
}

std::vector<held_figure> figures_of(const std::vector<HXL3_h_node*>& ends) {
  std::vector<held_figure> figures;
  figures.reserve(ends.size());  // they refer to one another
  for (const HXL3_h_node* end : ends)
    if (const std::optional<held_figure> figure = figure_of(*end, figures)) figures.push_back(*figure);
  return figures;
}

int motions_held_by(const std::vector<held_figure>& figures) {
  std::vector<HXL3_geometry> geometry;
  for (const held_figure& figure : figures) geometry.push_back(figure.fixed_geometry(false));
  std::vector<HXL3_held_geometry> held;
  for (std::size_t i = 0; i < figures.size(); ++i) held.push_back({&geometry[i], figures[i].only_direction});
  return HXL3_motions_held_by(held);
}

}  // namespace

// Later the two may be members of one outer set, and the axis of an angle no longer tells to which it
// belongs.
HXL3_rigid_mate::HXL3_rigid_mate(std::vector<HXL3_h_node*> ends) : ends_(std::move(ends)) {
  for (const HXL3_h_node* end : ends_) {
    moving_.push_back(end->owner()->geometry.get());
    const HXL3_g_node* axis = end->d_node().angle_axis();
    if (axis && axis->same_rigid_set(*end->owner())) moving_.push_back(axis->geometry.get());
  }
  // Sorting only brings duplicates together. A geometry listed twice would be moved twice by
  // is_met_after, and then put back to where it stood after the first move.
  std::ranges::sort(moving_);
  const auto twice = std::ranges::unique(moving_);
  moving_.erase(twice.begin(), twice.end());
}

std::optional<HXL3_rigid_mate> HXL3_rigid_mate::find(std::vector<HXL3_h_node*> ends) {
  HXL3_rigid_mate mate(std::move(ends));
  if (!mate.choose_placing()) return {};
  return mate;
}

bool HXL3_rigid_mate::can_hold_in_place(const HXL3_d_node& d) {
  const auto is_plane = [](const HXL3_g_node* end) { return end->geometry->is_plane(); };
  return d.makes_identical() || (d.is_dimension(HXL3_DISTANCE) && std::ranges::all_of(d.ends(), is_plane));
}

// First what holds the set in most of its motions; what turns it about an axis needs that axis before.
bool HXL3_rigid_mate::choose_placing() {
  constexpr int all_motions = 6;
  std::vector<std::pair<int, HXL3_h_node*>> candidates;
  // The count is negated so that the ascending sort puts the strongest first; equal ones keep
  // their given order. An angle finds no axis when it is looked at alone, so it adds no figure
  // here.
  for (HXL3_h_node* end : ends_) candidates.emplace_back(-motions_held_by(figures_of({end})), end);
  std::ranges::stable_sort(candidates, {}, &std::pair<int, HXL3_h_node*>::first);

  int held = 0;
  for (const auto& [order, end] : candidates) {
    placing_.push_back(end);
    const int held_with_it = motions_held_by(figures_of(placing_));
    if (held_with_it == all_motions) return true;
    // What holds nothing new is left to the final check. Three planes on planes at right angles to
    // one another hold 3, 5 and then 6 motions; a second plane parallel to the first would leave
    // the count at 3 and be dropped.
    if (held_with_it == held) placing_.pop_back();
    held = held_with_it;
  }
  return false;
}

bool HXL3_rigid_mate::is_met() const {
  return std::ranges::all_of(ends_, [](const HXL3_h_node* end) { return end->d_node().is_met_as_given(); });
}

bool HXL3_rigid_mate::is_met_after(const HXL3_transform_3d& motion) const {
  std::vector<HXL3_transform_3d> places;
  for (HXL3_geometry* g : moving_) {
    places.push_back(g->current_transform());
    g->set_transform(motion * places.back());
  }
  const bool result = is_met();
  // The trial motion is undone whatever the result, so the search leaves the geometry where it
  // was.
  for (std::size_t i = 0; i < places.size(); ++i) moving_[i]->set_transform(places[i]);
  return result;
}

bool HXL3_rigid_mate::leaves_sides_open() const {
  return !is_met() && std::ranges::any_of(figures_of(placing_), &held_figure::has_two_sides);
}

// Where the dimensions leave a choice of senses and sides, the present ones go first.
std::vector<HXL3_transform_3d> HXL3_rigid_mate::find_places(bool only_first) const {
  std::vector<HXL3_transform_3d> found;
  // A set that already fits gets the identity, so that fit() doesn't move it to another valid
  // place.
  if (is_met()) found.emplace_back();
  if (only_first && !found.empty()) return found;
  const std::vector<held_figure> figures = figures_of(placing_);
  int choices = 1;
  // One bit for each open alternative. A plane at a distance without a stated alignment has two,
  // which makes 4 choices; a line with a free sense beside it makes 8.
  for (const held_figure& figure : figures) choices <<= figure.has_free_sense() + figure.has_two_sides();

  for (int choice = 0; choice < choices; ++choice) {
    int rest = choice;
    // Takes the lowest bit only where there is an alternative, so the calls must match the bits
    // counted above. Choice 0 keeps every present side and sense. For that plane alone, choice 2
    // keeps the side and reverses the sense.
    const auto take_choice = [&rest](bool is_free) {
      const bool is_other = is_free && rest % 2 == 1;
      if (is_free) rest /= 2;
      return is_other;
    };
    std::vector<HXL3_geometry> geometry;
    // The pairs point into this vector, so it must not grow beyond what is reserved: two entries
    // for each figure.
    geometry.reserve(2 * figures.size());
    std::vector<HXL3_placing_pair> pairs;
    for (const held_figure& figure : figures) {
      const bool other_side = take_choice(figure.has_two_sides());
      const bool other_sense = take_choice(figure.has_free_sense());
      HXL3_geometry& moving = geometry.emplace_back(figure.moving_geometry(other_side));
      const HXL3_geometry& fixed = geometry.emplace_back(figure.fixed_geometry(other_side));
      pairs.push_back({.moving = &moving,
                       .fixed = &fixed,
                       .direction_only = figure.only_direction,
                       .is_turned_round = !figure.axis && figure.is_opposed() != other_sense});
    }
    HXL3_transform_3d motion;
    if (!HXL3_find_placing_transform(motion, pairs)) continue;
    const auto is_same = [&motion](const HXL3_transform_3d& known) {
      return (motion * known.inverse()).is_identity();
    };
    // Different choices can lead to the same motion, which is listed once. The placing dimensions
    // alone don't suffice either: the others may rule out a side.
    if (std::ranges::any_of(found, is_same) || !is_met_after(motion)) continue;
    found.push_back(motion);
    if (only_first) break;
  }
  return found;
}

std::optional<HXL3_transform_3d> HXL3_rigid_mate::fit() const {
  const std::vector<HXL3_transform_3d> found = find_places(true);
  return found.empty() ? std::nullopt : std::optional(found.front());
}
