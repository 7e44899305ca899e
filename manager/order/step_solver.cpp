#include "order/step_solver.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/motion_within_set.h"
#include "nodes/node_lists.h"
#include "place/joint_search.h"
#include "place/open_sides.h"
#include "place/place_body.h"
#include "place/place_group.h"
#include "values/rigid_motion.h"

namespace {

// Where the bodies of a step are. Most steps have one body, and need no list.
class kept_step {
 public:
  explicit kept_step(std::span<HXL3_g_node* const> bodies)
      : first_(*bodies.front()), place_of_first_(first_.geometry->current_change()) {
    for (HXL3_g_node* body : bodies.subspan(1)) others_.emplace_back(body, body->geometry->current_change());
  }
  void put_back() const {
    HXL3_put(first_, place_of_first_);
    for (const auto& [body, place] : others_) HXL3_put(*body, place);
  }

 private:
  HXL3_g_node& first_;
  const HXL3_geometry_change place_of_first_;
  std::vector<std::pair<HXL3_g_node*, HXL3_geometry_change>> others_;
};

// Planes and axes determine a body wherever it starts, unless its neighbours have turned by more than a right
// angle: then a body that stays would turn over.
bool does_start_matter(const HXL3_construction_step& step, const HXL3_transform_3d& motion_of_neighbours) {
  return !step.is_determined() || HXL3_rotation_axis_angle(motion_of_neighbours.rotation).cosine < 0.0 ||
         !std::ranges::all_of(step.constraints, [](const HXL3_d_node* d) {
           return d->fixes_direction() || d->is_concentric();
         });
}

}  // namespace

HXL3_step_solver::HXL3_step_solver(HXL3_construction_plan& plan)
    : size(HXL3_characteristic_length(HXL3_current_graph().bounding_box)),
      plan_(plan),
      has_moved_(plan.body_count()) {}

// Starts from where the bodies are after a rigid motion with their neighbours. If there is no solution,
// starts from a prediction, or from where the bodies were.
HXL3_placed HXL3_step_solver::solve(const HXL3_construction_step& step, bool had_places) {
  if (plan_.variables_of(step) && stays(step) && solve_beside_neighbour(plan_.linked_in(step)))
    return HXL3_placed::there;
  const kept_step before(step.bodies);
  const auto is_solved_here = [&] {
    if (solve_from_here(step) == HXL3_placed::there) return true;
    before.put_back();
    return false;
  };
  if (move_with_neighbours(step) && is_solved_here()) return HXL3_placed::there;
  if (!step.is_determined() || had_places)
    predict_start(step);
  else if (follow_centre(step) && is_solved_here())
    return HXL3_placed::there;
  HXL3_placed found = solve_from_here(step);
  // To first order, a point can leave the plane of its three neighbours. So it counts as loose where the
  // prediction is exact, but not from its place before the change.
  if (found == HXL3_placed::loose && step.is_determined() && had_places) {
    before.put_back();
    found = solve_from_here(step);
  }
  if (found != HXL3_placed::there || keeps_places) before.put_back();
  return found;
}

HXL3_placed HXL3_step_solver::solve_from_here(const HXL3_construction_step& step) {
  if (step.bodies.size() == 1 && !plan_.variables_of(step))
    return HXL3_place_body(*step.bodies.front(), step.constraints, !step.is_determined());
  const HXL3_linked_bodies linked = plan_.linked_in(step);
  HXL3_assume_open_sides(linked.constraints);
  return HXL3_place_group(linked, linked.size(), !step.is_determined());
}

// --- Motions ---

bool HXL3_step_solver::note_moved(const HXL3_g_node& body) {
  const auto index = static_cast<std::size_t>(plan_.index_of(body));
  return index < has_moved_.size() && !std::exchange(has_moved_[index], true);
}

HXL3_transform_3d HXL3_step_solver::motion_of(const HXL3_g_node& body) const {
  const HXL3_transform_3d motion = body.geometry->current_transform();
  const auto before = before_increment_.find(&body);
  return before == before_increment_.end() ? motion : motion * before->second;
}

void HXL3_step_solver::begin_increment(const HXL3_g_node& body) {
  before_increment_[&body] = body.geometry->current_transform().inverse();
}

// The geometry of a body that hasn't moved yet still has the motion of the last evaluation.
bool HXL3_step_solver::has_moved(const HXL3_g_node& body) const {
  const int index = plan_.index_of(body);
  return index >= std::ssize(has_moved_) || (index >= 0 && has_moved_[index]);
}

HXL3_vec_3d HXL3_step_solver::place_before(HXL3_g_node& end) const {
  const HXL3_g_node* const body = HXL3_free_body_of(end);
  const HXL3_vec_3d now = end.geometry->position();
  return body && has_moved(*body) ? motion_of(*body).inverse().apply_to_point(now) : now;
}

bool HXL3_step_solver::stays(const HXL3_construction_step& step) const {
  return std::ranges::none_of(step.bodies, [this](const HXL3_g_node* body) {
    return has_moved(*body) && !motion_of(*body).is_identity(HXL3_strict);
  });
}

// A point has no rotation that a neighbour could follow.
HXL3_transform_3d HXL3_step_solver::motion_of_neighbour(const HXL3_g_node& body) const {
  if (!has_moved(body) || body.type == HXL3_g_node_type::point) return {};
  return motion_with_joint(body);
}

// A line slides along itself without effect. Its neighbours follow it as if it was fastened to the first
// point that places it: an arm rotates about its joint.
HXL3_transform_3d HXL3_step_solver::motion_with_joint(const HXL3_g_node& body) const {
  HXL3_transform_3d motion = motion_of(body);
  if (body.type != HXL3_g_node_type::line) return motion;
  const HXL3_construction_step step = plan_.step_placing(body);
  for (const HXL3_d_node* d : step.constraints) {
    if (!d->is_dimension(HXL3_COINCIDENT)) continue;
    HXL3_g_node& joint = *d->other_end(&body);
    const HXL3_g_node* const owner = HXL3_free_body_of(joint);
    if (joint.type != HXL3_g_node_type::point || (owner && step.includes(plan_.step_of(*owner)))) continue;
    const HXL3_vec_3d now = joint.geometry->position();
    const HXL3_dir_3d along = body.geometry->direction();
    motion.translation += dot(now - motion.apply_to_point(place_before(joint)), along) * along;
    break;
  }
  return motion;
}

// Whether a body has turned over for a new constraint, or for one whose alignment was reversed. The axis of
// this half turn is arbitrary, so bodies that are also held elsewhere don't follow it.
bool HXL3_step_solver::was_reversed(const HXL3_g_node& body, const HXL3_transform_3d& motion) const {
  const HXL3_axis_angle turn = HXL3_rotation_axis_angle(motion.rotation);
  return turn.cosine < 0.0 && HXL3_is_zero_angle(turn.sine) &&
         !std::ranges::all_of(plan_.step_placing(body).constraints, &HXL3_d_node::was_satisfied);
}

std::optional<HXL3_step_solver::rigid_motion> HXL3_step_solver::find_common_motion(
    const HXL3_construction_step& step) const {
  const bool has_moved = step.bodies.front()->geometry->has_changed();
  const HXL3_g_node* last = nullptr;
  rigid_motion common;
  bool has_any_moved = false;
  for (const HXL3_d_node* d : step.constraints) {
    if (d->is_dimension(HXL3_EQUAL_RADIUS)) continue;  // holds wherever the bodies are
    for (HXL3_g_node* end : d->ends()) {
      const HXL3_g_node* neighbour = HXL3_free_body_of(*end);
      if (neighbour && step.includes(plan_.step_of(*neighbour))) continue;
      const HXL3_transform_3d* const within = has_moved ? nullptr : HXL3_motion_within_set(*end);
      if (neighbour && neighbour == last && !within) continue;
      HXL3_transform_3d own = neighbour ? motion_of_neighbour(*neighbour) : HXL3_transform_3d();
      if (within) own = own * *within;
      if (own.is_identity(HXL3_strict)) {
        common.does_any_stay = true;
        continue;
      }
      if (has_any_moved && !(own * common.motion.inverse()).is_identity()) return {};
      has_any_moved = true;
      common.motion = own;
      common.is_reversal |= neighbour && was_reversed(*neighbour, own);
      if (!within) last = neighbour;
    }
  }
  return has_any_moved ? std::optional(common) : std::nullopt;
}

bool HXL3_step_solver::move_with_neighbours(const HXL3_construction_step& step) const {
  if (!stays(step)) return false;
  std::optional<rigid_motion> common = find_common_motion(step);
  if (!common || (common->is_reversal && common->does_any_stay) || !does_start_matter(step, common->motion))
    return false;
  if (std::ranges::all_of(step.constraints, &HXL3_d_node::is_purely_angular)) {  // only the rotation counts
    const HXL3_vec_3d centre = step.bodies.front()->centroid();
    common->motion.place_point(centre, centre);
  }

  const auto count_unsatisfied = [&step] {
    return std::ranges::count(step.constraints, false, &HXL3_d_node::is_satisfied);
  };
  const kept_step before(step.bodies);
  HXL3_move_rigidly(step.bodies, common->motion);
  const std::ptrdiff_t there = count_unsatisfied();
  before.put_back();
  if (there == std::ssize(step.constraints)) return false;  // it can't be better than here
  const bool is_carried = !step.is_determined() && !common->does_any_stay && there == 0;
  if (!is_carried && count_unsatisfied() <= there) return false;
  HXL3_move_rigidly(step.bodies, common->motion);
  return true;
}

bool HXL3_step_solver::solve_beside_neighbour(const HXL3_linked_bodies& group) const {
  if (group.bodies.empty() || !std::ranges::all_of(group.constraints, &HXL3_d_node::was_satisfied))
    return false;
  const int own_step = plan_.step_of(*group.bodies.front());
  std::vector<HXL3_g_node*> neighbours;
  for (const HXL3_d_node* d : group.constraints)
    for (HXL3_g_node* end : d->ends()) {
      HXL3_g_node* const body = HXL3_free_body_of(*end);
      if (body && plan_.step_of(*body) != own_step && has_moved(*body) && neighbours.size() < HXL3_few &&
          std::ranges::count(neighbours, body) == 0)
        neighbours.push_back(body);
    }
  const auto count_unsatisfied = [&group] {
    return std::ranges::count(group.constraints, false, &HXL3_d_node::is_satisfied);
  };
  HXL3_trial trial(group);
  std::pair fewest(count_unsatisfied(), 0.0);  // if several are equal, the neighbour that has moved farthest
  HXL3_transform_3d best;
  for (HXL3_g_node* neighbour : neighbours) {
    const HXL3_transform_3d motion = motion_with_joint(*neighbour);
    HXL3_move_rigidly(group.bodies, motion);
    const std::pair unsatisfied(count_unsatisfied(), -HXL3_motion_length(motion, *neighbour, size));
    if (unsatisfied < fewest) fewest = unsatisfied, best = motion;
    trial.before.put_back();
  }
  if (best.is_identity(HXL3_strict)) return false;
  HXL3_move_rigidly(group.bodies, best);
  return trial.keep(
      group.hold() ||
      HXL3_search_joint_place({.linked = group, .effort = HXL3_effort::descent, .is_any_enough = true}));
}

bool HXL3_step_solver::follow_centre(const HXL3_construction_step& step) const {
  const HXL3_g_node* const body = step.bodies.front();
  if (step.bodies.size() > 1 || !body->has_type(HXL3_centred_kinds) || !stays(step)) return false;
  HXL3_g_node* centred = nullptr;
  for (const HXL3_d_node* d : step.constraints) {
    if (d->is_dimension(HXL3_EQUAL_RADIUS)) continue;  // holds wherever the bodies are
    HXL3_g_node* const other = d->other_end(body);
    if (!other->has_type(HXL3_centred_kinds) || other == centred) continue;
    if (centred) return false;
    centred = other;
  }
  if (!centred) return false;
  const HXL3_vec_3d displacement = centred->geometry->position() - place_before(*centred);
  if (is_zero(displacement)) return false;
  HXL3_move_rigidly(step.bodies, HXL3_transform_3d::translation_between({}, displacement));
  return true;
}

// From where the bodies were, the solver may find a solution on the other side of their neighbours.
// Determined bodies start as if they were fastened to the points around them, so triangles keep their sense
// of rotation. Other bodies only follow neighbours that have all moved far by the same displacement, as at
// the end of a girder whose first bar grows.
void HXL3_step_solver::predict_start(const HXL3_construction_step& step) const {
  if (!stays(step)) return;
  // Chosen for this girder and for a mast: a displacement that is longer than half the distance between the
  // ends of the constraint is far, and two displacements are the same if they differ by at most 0.3 of their
  // length.
  constexpr double far = 0.5, alike = 0.3;
  const auto is_in_step = [&](const HXL3_g_node* body) {
    return body && step.includes(plan_.step_of(*body));
  };
  struct moved_place {
    HXL3_vec_3d before, now;
  };
  std::vector<moved_place> places;
  std::vector<HXL3_direction_pair> turns;
  for (const HXL3_d_node* d : step.constraints) {
    HXL3_g_node *end = d->g_node_1(), *other = d->g_node_2();
    if (!is_in_step(HXL3_free_body_of(*end))) std::swap(end, other);
    const HXL3_g_node* neighbour = HXL3_free_body_of(*other);
    if (is_in_step(neighbour)) continue;
    // Lines and planes have no point that a determined body could follow.
    const bool counts = step.is_determined() ? other->has_type(HXL3_centred_kinds) : neighbour != nullptr;
    if (!counts) {
      if (neighbour && has_moved(*neighbour)) return;
      if (other->geometry->is_plane()) {  // the body stays above its floor and doesn't tilt
        const HXL3_dir_3d normal = other->geometry->direction();
        turns.push_back({normal, normal});
      }
      continue;
    }
    const HXL3_vec_3d now = other->geometry->position(), before = place_before(*other);
    if (!step.is_determined() && distance(now, before) <= far * distance(end->geometry->position(), before))
      return;
    places.push_back({before, now});
  }
  if (places.size() < 2) return;
  const moved_place& first = places.front();
  const HXL3_vec_3d displacement = first.now - first.before;
  for (const moved_place& each : std::span(places).subspan(1)) {
    const HXL3_vec_3d from = each.before - first.before, to = each.now - first.now;
    if (!step.is_determined() && length(to - from) > alike * length(displacement)) return;
    if (step.is_determined() && !is_zero(from) && !is_zero(to)) turns.push_back({unit(from), unit(to)});
  }
  const HXL3_rotation rotation = HXL3_find_rotation(turns);
  HXL3_move_rigidly(step.bodies, {rotation, first.now - rotation * first.before});
}
