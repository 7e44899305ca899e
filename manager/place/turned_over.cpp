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

// On any side, unless the application has chosen one.
bool holds_as_drawn(const HXL3_d_node& d) {
  if (d.was_satisfied && has_moved_within_set(d)) return true;  // before that motion
  const HXL3_as_drawn view;
  double target = 0.0, drawn = 0.0;
  if (!d.is_dimension(HXL3_DISTANCE) || d.dimension_data()->alignment() || d.half_space_code() != 0)
    return d.is_satisfied();
  return d.stated_value(target) &&
         HXL3_distance_between(*d.g_node_1()->geometry, *d.g_node_2()->geometry, drawn) &&
         HXL3_equal_lengths(drawn, target);
}
// With the present value, or with an earlier one.
bool has_ever_held(const HXL3_d_node& d) { return d.was_satisfied || holds_as_drawn(d); }

// Of both ends of a constraint, as signs: the sense of their directions, if these are parallel, and the side
// of a plane on which the other end lies.
struct orientation {
  int sense = 0, side = 0;
};
orientation find_orientation(const HXL3_d_node& d, bool is_before_motion_within_set) {
  HXL3_g_node *plane = d.g_node_1(), *other = d.g_node_2();
  const auto back = [&](HXL3_g_node& end) {
    const HXL3_transform_3d* const within =
        is_before_motion_within_set ? HXL3_motion_within_set(end) : nullptr;
    return within ? within->inverse() : HXL3_transform_3d();
  };
  const auto direction = [&back](HXL3_g_node& end) {
    return back(end).apply_to_direction(end.geometry->direction());
  };
  const auto point = [&back](HXL3_g_node& end) { return back(end).apply_to_point(end.geometry->position()); };
  orientation found;
  if (plane->geometry->has_direction() && other->geometry->has_direction() && d.fixes_direction())
    found.sense = dot(direction(*plane), direction(*other)) > 0.0 ? 1 : -1;
  if (!plane->geometry->is_plane()) std::swap(plane, other);
  if (plane->geometry->is_plane() && (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)))
    found.side = HXL3_length_sign(dot(point(*other) - point(*plane), direction(*plane)));
  return found;
}
// Without sides and senses that the application has chosen: these count however the bodies were drawn.
orientation find_drawn_orientation(const HXL3_d_node& d) {
  const HXL3_as_drawn view;
  orientation drawn = find_orientation(d, true);
  if (d.dimension_data() && d.dimension_data()->alignment()) drawn.sense = 0;
  if (d.half_space_code() != 0) drawn.side = 0;
  return drawn;
}

struct flip {
  bool of_sense, of_side;
};
flip find_flip(const HXL3_d_node& d) {
  const orientation now = find_orientation(d, false), drawn = find_drawn_orientation(d);
  return {now.sense * drawn.sense < 0, now.side * drawn.side < 0};
}

// Whether all constraints between its two bodies that have ever held join them rigidly.
bool joins_rigid_pair(HXL3_d_node& one) {
  const HXL3_bodies_there joined = HXL3_free_bodies_at(one);
  if (joined.empty() || !joined.front()->as_set_g_node()) return false;
  HXL3_g_node& body = *joined.front();
  HXL3_linked_bodies alone{{&body}, {}};
  HXL3_for_each_d_node_on(body, [&](HXL3_d_node& d) {
    if (!d.between_known && std::ranges::is_permutation(HXL3_free_bodies_at(d), joined) && has_ever_held(d))
      alone.constraints.push_back(&d);
  });
  if (alone.constraints.size() < 2) return false;  // coincident circles can still turn
  const HXL3_phase_scope drawn(2);  // where nothing has moved, and help points can be searched for
  return HXL3_freedoms_left(body, alone.constraints, alone.size()) == 0;
}

// Which flips the constraints allow that didn't hold as drawn, the strictest first.
enum class allowed_flips {
  none,            // a value has changed
  sides_of_loose,  // a value that has never held was corrected
  all_of_loose,    // a constraint with a value is new
  all,             // a constraint without a value is new, or one with a chosen side
};
allowed_flips find_allowed_flips(std::span<HXL3_d_node* const> constraints) {
  allowed_flips found = allowed_flips::none;
  for (const HXL3_d_node* d : constraints) {
    if (holds_as_drawn(*d)) continue;
    if (!d->has_value() || d->dimension_data()->alignment() || d->half_space_code() != 0)
      return allowed_flips::all;
    if (!d->was_satisfied)
      found = std::max(found, d->has_new_value ? allowed_flips::sides_of_loose : allowed_flips::all_of_loose);
  }
  return found;
}

// Which flips are allowed, and which pairs of bodies are joined rigidly, takes long to find on curves and
// surfaces. So it is only found for the first flip, and once for each pair.
class flip_rules {
 public:
  explicit flip_rules(std::span<HXL3_d_node* const> constraints, bool may_flip_loose = true)
      : constraints_(constraints), may_flip_loose_(may_flip_loose) {}

  bool forbid(const flip& its, HXL3_d_node& d) {
    if (!its.of_sense && !its.of_side) return false;
    if (!allowed_) allowed_ = find_allowed_flips(constraints_);
    if (allowed_ == allowed_flips::all || !has_ever_held(d)) return false;
    if (allowed_ == allowed_flips::none || !may_flip_loose_) return true;
    if (allowed_ == allowed_flips::sides_of_loose && its.of_sense) return true;
    const auto [found, is_new] = is_rigid_.try_emplace(HXL3_free_bodies_at(d));
    if (is_new) found->second = joins_rigid_pair(d);
    return found->second;
  }

 private:
  const std::span<HXL3_d_node* const> constraints_;
  const bool may_flip_loose_;
  std::optional<allowed_flips> allowed_;
  std::map<HXL3_bodies_there, bool> is_rigid_;
};

}  // namespace

bool HXL3_have_turned_over_for_value(std::span<HXL3_d_node* const> constraints, bool may_flip_loose) {
  flip_rules rules(constraints, may_flip_loose);
  return std::ranges::any_of(constraints,
                             [&rules](HXL3_d_node* d) { return rules.forbid(find_flip(*d), *d); });
}

std::vector<HXL3_feature_relation> HXL3_find_lasting_ties(const HXL3_linked_bodies& linked,
                                                          bool may_turn_over) {
  std::vector<HXL3_feature_relation> ties = HXL3_find_feature_relations(linked, may_turn_over);
  flip_rules rules(linked.constraints);
  for (HXL3_feature_relation& tie : ties) {
    using enum HXL3_feature_relation::shape;
    if (!tie.by || !tie.has(plane)) continue;
    const orientation drawn = find_drawn_orientation(*tie.by);
    const double sense = tie.is_all(plane) && drawn.sense != 0 ? drawn.sense : tie.sense;
    double& side = tie.ends[tie.ends[0].kind == plane ? 0 : 1].side;
    const double drawn_side = drawn.side != 0 ? drawn.side : side;
    if (rules.forbid({sense != tie.sense, false}, *tie.by)) tie.sense = sense;
    if (rules.forbid({false, drawn_side != side}, *tie.by)) side = drawn_side;
  }
  return ties;
}
