#include "place/turned_over.h"

#include <algorithm>
#include <map>
#include <optional>

#include "foundation/undoable.h"
#include "linked/linked_bodies.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/motion_within_set.h"
#include "nodes/set_g_node.h"
#include "place/local_subdiagram.h"
#include "preproc/feature_relations.h"

namespace {

bool has_moved_within_set(const HXL3_d_node& d) {
  return std::ranges::any_of(d.ends(), [](HXL3_g_node* end) { return HXL3_motion_within_set(*end); });
}

// On whichever side, unless the application has chosen one. It did before an end has moved within its set.
bool holds_as_drawn(const HXL3_d_node& d) {
  if (d.has_held && has_moved_within_set(d)) return true;
  const HXL3_as_drawn view;
  double asked = 0.0, drawn = 0.0;
  if (!d.is_dimension(HXL3_DISTANCE) || d.dimension_data()->alignment() || d.half_space_code() != 0)
    return d.is_satisfied();
  return d.stated_value(asked) &&
         HXL3_distance_between(*d.g_node_1()->geometry, *d.g_node_2()->geometry, drawn) &&
         HXL3_equal_lengths(drawn, asked);
}
// It may have got another value since.
bool has_place(const HXL3_d_node& d) { return d.has_held || holds_as_drawn(d); }

// Which way parallel ends look, and on which side of a plane the other one is.
struct outlook {
  int sense = 0, side = 0;
};
outlook find_outlook(const HXL3_d_node& d, bool is_before) {
  HXL3_g_node *plane = d.g_node_1(), *other = d.g_node_2();
  const auto back = [is_before](HXL3_g_node& end) {
    const HXL3_transform_3d* const within = is_before ? HXL3_motion_within_set(end) : nullptr;
    return within ? within->inverse() : HXL3_transform_3d();
  };
  const auto direction = [&back](HXL3_g_node& end) {
    return back(end).apply_to_direction(end.geometry->direction());
  };
  const auto place = [&back](HXL3_g_node& end) { return back(end).apply_to_point(end.geometry->position()); };
  outlook found;
  if (plane->geometry->has_direction() && other->geometry->has_direction() && d.fixes_direction())
    found.sense = dot(direction(*plane), direction(*other)) > 0.0 ? 1 : -1;
  if (!plane->geometry->is_plane()) std::swap(plane, other);
  if (plane->geometry->is_plane() && (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)))
    found.side = HXL3_length_sign(dot(place(*other) - place(*plane), direction(*plane)));
  return found;
}
outlook find_drawn_outlook(const HXL3_d_node& d) {
  const HXL3_as_drawn view;
  return find_outlook(d, true);
}
// Of those two, what isn't as it was drawn.
struct turn {
  bool of_sense, of_side;
};
turn find_turn(const HXL3_d_node* d) {
  const outlook now = find_outlook(*d, false), drawn = find_drawn_outlook(*d);
  return {now.sense * drawn.sense < 0, now.side * drawn.side < 0};
}

// By what holds between the same two.
bool joins_fast(HXL3_d_node& one) {
  const HXL3_bodies_there joined = HXL3_free_bodies_at(one);
  if (joined.empty() || !joined.front()->as_set_g_node()) return false;
  HXL3_g_node& body = *joined.front();
  HXL3_linked_bodies alone{{&body}, {}};
  HXL3_for_each_d_node_on(body, [&](HXL3_d_node& d) {
    if (!d.between_known && std::ranges::is_permutation(HXL3_free_bodies_at(d), joined) && has_place(d))
      alone.constraints.push_back(&d);
  });
  if (alone.constraints.size() < 2) return false;  // even rings that become one can turn
  const HXL3_phase_scope drawn(2);  // nothing has moved there, and places on curves can be looked for
  return HXL3_freedoms_left(body, alone.constraints, alone.size()) == 0;
}

// For what doesn't hold as it was drawn. For a changed value nobody may who has a place, and for one of a new
// constraint only who isn't joined fast. For a value that has never held and was corrected, these may pass a
// plane, but not turn over.
enum class who_may_turn { none, passing, loose, all };
who_may_turn find_who_may_turn(std::span<HXL3_d_node* const> constraints) {
  who_may_turn found = who_may_turn::none;
  for (const HXL3_d_node* d : constraints) {
    if (holds_as_drawn(*d)) continue;
    if (!d->has_value() || d->dimension_data()->alignment() || d->half_space_code() != 0)
      return who_may_turn::all;
    if (!d->has_held) found = std::max(found, d->is_corrected ? who_may_turn::passing : who_may_turn::loose);
  }
  return found;
}

// Whose ends have to look and lie as they were drawn. Each two bodies are asked once, and who may turn only
// when something has: that takes long where curves and surfaces touch.
class lasting_sides {
 public:
  explicit lasting_sides(std::span<HXL3_d_node* const> constraints, bool may_loose_turn = true)
      : constraints_(constraints), may_loose_turn_(may_loose_turn) {}
  bool forbid(const turn& its, HXL3_d_node& d) {
    if (!its.of_sense && !its.of_side) return false;
    if (!who_) who_ = find_who_may_turn(constraints_);
    if (who_ == who_may_turn::all || !has_place(d)) return false;
    if (who_ == who_may_turn::none || !may_loose_turn_) return true;
    if (who_ == who_may_turn::passing && its.of_sense) return true;
    const auto [found, is_new] = fast_.try_emplace(HXL3_free_bodies_at(d));
    if (is_new) found->second = joins_fast(d);
    return found->second;
  }

 private:
  const std::span<HXL3_d_node* const> constraints_;
  const bool may_loose_turn_;
  std::optional<who_may_turn> who_;
  std::map<HXL3_bodies_there, bool> fast_;
};

}  // namespace

bool HXL3_have_turned_over_for_value(std::span<HXL3_d_node* const> constraints, bool may_loose_turn) {
  lasting_sides sides(constraints, may_loose_turn);
  return std::ranges::any_of(constraints,
                             [&sides](HXL3_d_node* d) { return sides.forbid(find_turn(d), *d); });
}

std::vector<HXL3_feature_relation> HXL3_find_lasting_ties(const HXL3_linked_bodies& linked,
                                                          bool may_turn_over) {
  std::vector<HXL3_feature_relation> ties = HXL3_find_feature_relations(linked, may_turn_over);
  lasting_sides sides(linked.constraints);
  for (HXL3_feature_relation& tie : ties) {
    using enum HXL3_feature_relation::shape;
    if (!tie.by || !tie.has(plane)) continue;
    const outlook drawn = find_drawn_outlook(*tie.by);
    const double way = tie.is_all(plane) ? drawn.sense : tie.sense;
    double& side = tie.ends[tie.ends[0].kind == plane ? 0 : 1].side;
    const double drawn_side = drawn.side != 0 ? drawn.side : side;
    if (sides.forbid({way != tie.sense, false}, *tie.by)) tie.sense = way;
    if (sides.forbid({false, drawn_side != side}, *tie.by)) side = drawn_side;
  }
  return ties;
}
