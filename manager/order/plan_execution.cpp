#include "order/plan_execution.h"

#include <algorithm>
#include <limits>
#include <queue>
#include <span>
#include <utility>
#include <vector>

#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/each_node.h"
#include "nodes/motion_within_set.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "order/step_solver.h"
#include "order/value_continuation.h"
#include "place/local_change.h"
#include "place/place_group.h"

namespace {

constexpr int none = HXL3_construction_plan::none;
// Constraints that are corrected by moving few bodies. Each may move other bodies: with 20 constraints,
// cranks and frames move farther than step by step.
constexpr std::size_t most_corrected = 3;

bool has_wrong_radius(const HXL3_g_node* body) {
  for (const HXL3_hr_node& entry : body->radius_entries)
    if (!entry.r_node.is_satisfied()) return true;
  return false;
}

bool has_new_constraint(const HXL3_construction_step& block) {
  return block.bodies.size() > 1 && block.bodies.size() <= HXL3_many &&
         std::ranges::any_of(block.constraints,
                             [](const HXL3_d_node* d) { return !d->was_satisfied && !d->is_satisfied(); });
}

int count_coincident_points(const HXL3_linked_bodies& linked) {  // pairs
  int count = 0;
  for (auto each = linked.bodies.begin(); each != linked.bodies.end(); ++each)
    if ((*each)->type == HXL3_g_node_type::point)
      count += static_cast<int>(std::count_if(linked.bodies.begin(), each, [&](const HXL3_g_node* other) {
        return other->type == HXL3_g_node_type::point &&
               HXL3_is_zero_length(distance(other->geometry->position(), (*each)->geometry->position()));
      }));
  return count;
}

// A constraint places the last of the bodies that it joins.
int step_placed_by(const HXL3_construction_plan& plan, HXL3_d_node& d) {
  int last = none;
  for (const HXL3_g_node* body : HXL3_free_bodies_at(d)) last = std::max(last, plan.step_of(*body));
  return last;
}

class plan_execution;

// The steps of a block that are unsatisfied after their bodies have followed their neighbours.
struct unsolved_block {
  plan_execution& execution;
  HXL3_construction_step block;
  std::vector<int> steps;  // by their numbers; at most one more than can be corrected together
};

class plan_execution {
 public:
  using preparation = std::function<void(HXL3_basic_g_node&)>;
  plan_execution(HXL3_construction_plan& plan, HXL3_step_solver& solver, preparation prepare = {})
      : plan_(plan), solver_(solver), prepare_(std::move(prepare)) {}

  // --- Which steps are solved ---

  void enqueue(const HXL3_changes& changes) {
    if (!changes.are_known()) enqueue_all(0, plan_.step_count());
    for (HXL3_v_node* v : changes.constraints()) {
      enqueue_step_with(*v);
      if (const HXL3_e_node* e = v->as_e_node())
        for (const HXL3_cf_node* link : e->links())
          if (HXL3_v_node* driven = link->variable().main_node()) enqueue_step_with(*driven);
    }
    for (HXL3_basic_g_node* node : changes.geometry())
      if (HXL3_g_node* g = node->as_any_g_node()) {
        HXL3_for_each_d_node_at(*g, [this](HXL3_d_node& d) { enqueue_step_with(d); });
        enqueue_step_of(*g);
      }
  }
  void enqueue_all(int first, int end) {
    are_all_enqueued_ = true;
    for (int i = first; i < end; ++i)
      if (plan_.step(i).bodies.front()) enqueue(i);
  }
  void enqueue_moved() {
    for (HXL3_g_node* const& body : moved.bodies) {
      enqueue_step_of(*body);
      enqueue_dependents({&body, 1}, plan_.step_of(*body));
    }
  }

  void note_moved(std::span<HXL3_g_node* const> bodies) {
    for (HXL3_g_node* body : bodies) prepare(*body);
  }

  // Returns the first step without a solution; none when all constraints hold.
  int run();

  HXL3_linked_bodies moved;  // with all constraints on them

  // --- The strategies for a block ---

  // Few constraints are corrected by moving few bodies of the block, also those of earlier steps.
  bool move_few(const unsolved_block& unsolved);
  bool solve_together(const HXL3_construction_step& block) {
    prepare(block);
    if (!HXL3_place_many(plan_.linked_in(block))) return false;
    enqueue_dependents(block.bodies, block.number);
    return true;
  }
  // A body between two that were placed earlier may have to turn far, or have no solution: a beam that is
  // perpendicular to two nearly parallel beams. If this is for a new constraint, all bodies of the block move
  // a little instead. For a changed value, it is better to move few bodies.
  bool solve_step_by_step(const unsolved_block& unsolved) {
    if (!has_new_constraint(unsolved.block)) return solve_steps(unsolved);
    const HXL3_linked_bodies all = plan_.linked_in(unsolved.block);
    const HXL3_kept_state drawn(all);
    const double near = HXL3_small_fraction * solver_.size;
    if (!solve_steps(unsolved))  // a new model is placed component by component then
      return follows_change() && move_all_a_little(unsolved.block, drawn, near);
    const double farthest = all.greatest_motion(solver_.size), most = HXL3_clearly_less * farthest;
    // If the first body has moved as far, nothing is gained: known geometry alone determines its place.
    const HXL3_linked_bodies first = plan_.linked_in(plan_.step(unsolved.block.number));
    if (farthest >= near && first.greatest_motion(solver_.size) < most)
      move_all_a_little(unsolved.block, drawn, most, count_coincident_points(all));
    return true;
  }
  bool follows_change() const { return !are_all_enqueued_; }
  bool is_single_dependent(std::span<const int> steps) const {
    return steps.size() == 1 && plan_.step(steps.front()).kind == HXL3_step_kind::dependent;
  }

 private:
  using step = HXL3_construction_step;

  void enqueue(int number) { queue_.emplace(!plan_.step(number).is_determined(), number); }
  void enqueue_step_of(const HXL3_g_node& body) {
    if (const int own = plan_.step_of(body); own != none) enqueue(own);
  }
  void enqueue_step_with(HXL3_d_node& d, int after = none) {
    if (const int placed = step_placed_by(plan_, d); placed > after) enqueue(placed);
  }
  void enqueue_step_with(HXL3_v_node& v) {
    if (HXL3_d_node* d = v.as_d_node()) enqueue_step_with(*d);
    if (HXL3_r_node* r = v.as_r_node()) enqueue_step_of(r->g_node());
  }
  void enqueue_dependents(std::span<HXL3_g_node* const> bodies, int after) {
    if (are_all_enqueued_) return;
    for (HXL3_g_node* body : bodies)
      HXL3_for_each_d_node_on(*body, [&](HXL3_d_node& d) { enqueue_step_with(d, after); });
  }
  step take_next() {
    const int next = queue_.top().second;
    while (!queue_.empty() && queue_.top().second == next) queue_.pop();
    return plan_.step(next);
  }
  bool is_next_in(const step& steps) const { return !queue_.empty() && steps.includes(queue_.top().second); }

  // --- How they are solved ---

  bool holds(const step& next) const {
    const HXL3_linked_variables* with = plan_.variables_of(next);
    return std::ranges::none_of(next.bodies, has_wrong_radius) &&
           std::ranges::all_of(next.constraints, &HXL3_d_node::is_satisfied) &&
           (!with || std::ranges::all_of(with->equations, &HXL3_e_node::is_satisfied));
  }

  // A body moves rigidly with the bodies that place it: if the shoulder of a robot turns, so does the whole
  // arm.
  void follow_neighbours(const step& next) {
    prepare(next);
    if (!solver_.move_with_neighbours(next)) return;
    HXL3_note_strategy("plan: rigidly with neighbours", true);
    enqueue_dependents(next.bodies, next.number);
  }

  // Goes through the steps of a block, until too many are unsatisfied to be corrected together.
  std::vector<int> find_unsolved(const step& block) {
    std::vector<int> unsolved;
    while (is_next_in(block) && unsolved.size() <= most_corrected) {
      const step next = take_next();
      const bool has_held = holds(next);
      if (!next.is_determined() && (has_held ? next.bodies.size() == 1 : block.bodies.size() > 1))
        follow_neighbours(next);
      if (!has_held && !holds(next)) unsolved.push_back(next.number);
    }
    return unsolved;
  }

  // Solves all bodies of the block together, starting from where they were drawn. If a body would move as far
  // as `most`, all stay where they are. The same applies if more points become coincident: two points on the
  // same two lines mustn't meet where the lines cross.
  bool move_all_a_little(const step& block, const HXL3_kept_state& drawn, double most,
                         int most_coincident = std::numeric_limits<int>::max()) {
    const HXL3_linked_bodies all = plan_.linked_in(block);
    HXL3_trial together(all);
    drawn.put_back();
    if (!together.keep(solve_together(block) && all.greatest_motion(solver_.size) < most &&
                       count_coincident_points(all) <= most_coincident))
      return false;
    HXL3_note_strategy("plan: all a little", true);
    return true;
  }
  bool solve_steps(const unsolved_block& unsolved) {
    if (are_all_enqueued_) enqueue_all(unsolved.block.number, unsolved.block.end);
    for (const int each : unsolved.steps) enqueue(each);
    while (is_next_in(unsolved.block))
      if (!solve_next()) return false;
    return true;
  }
  bool solve_next() {
    const step next = take_next();
    if (holds(next)) {
      if (next.bodies.size() == 1 && !next.is_determined()) follow_neighbours(next);
      return true;
    }
    prepare(next);
    // After an undo, it isn't known what has changed. But bodies that an earlier evaluation has placed stay
    // on their sides all the same.
    const bool had_places =
        follows_change() || std::ranges::all_of(next.constraints, &HXL3_d_node::was_satisfied);
    if (solver_.solve(next, had_places) == HXL3_placed::there) {
      enqueue_dependents(next.bodies, next.number);
      return true;
    }
    if (follows_change() && next.bodies.size() > HXL3_many) plan_.unsolved = next.bodies.front();
    unsolved_ = next.number;
    return false;
  }

  // --- What moves ---

  void prepare(const step& next) {
    for (HXL3_g_node* body : next.bodies) prepare(*body);
    if (const HXL3_linked_variables* with = plan_.variables_of(next))
      for (HXL3_variable_g_node* variable : with->variables) {
        prepare_(*variable);
        moved.variables.push_back(variable);
      }
  }
  void prepare(HXL3_g_node& body) {
    if (!solver_.note_moved(body)) return;
    prepare_(body);
    moved.add_with_constraints(body);
  }

  HXL3_construction_plan& plan_;
  HXL3_step_solver& solver_;
  const preparation prepare_;
  bool are_all_enqueued_ = false;  // then nothing has to be enqueued for what moves
  int unsolved_ = none;            // the step without a solution
  // Determined steps come first, each in the order of the plan. A step may be queued several times.
  using entry = std::pair<bool, int>;
  std::priority_queue<entry, std::vector<entry>, std::greater<>> queue_;
};

bool plan_execution::move_few(const unsolved_block& unsolved) {
  std::vector<HXL3_d_node*> unsatisfied;
  for (const int each : unsolved.steps) {
    const step next = plan_.step(each);
    if (plan_.variables_of(next) || std::ranges::any_of(next.bodies, has_wrong_radius)) return false;
    const std::vector<HXL3_d_node*> own = HXL3_find_unsatisfied(next.constraints);
    unsatisfied.insert(unsatisfied.end(), own.begin(), own.end());
    if (unsatisfied.size() > most_corrected) return false;
  }
  if (unsatisfied.empty()) return false;
  const int block = unsolved.block.block;
  const auto block_of = [this](const HXL3_g_node& body) {
    const int at = plan_.step_of(body);
    return at == none ? none : plan_.step(at).block;
  };
  const auto may_move = [&](HXL3_g_node& body) {
    if (block_of(body) != block) return false;
    prepare(body);
    return true;
  };
  const auto counts = [&](HXL3_d_node& d) {  // later blocks follow
    return std::ranges::none_of(HXL3_free_bodies_at(d), [&](auto* body) { return block_of(*body) > block; });
  };
  const auto corrected = HXL3_correct_nearby(unsatisfied, may_move, counts, solver_.size);
  if (!corrected) return false;
  for (HXL3_g_node* const& body : *corrected) enqueue_dependents({&body, 1}, plan_.step_of(*body));
  return true;
}

// --- The strategies, in their order ---

// In a new model, a single dependent body moves alone, such as the mirror image of another one.
bool are_few(const unsolved_block& unsolved) {
  return !unsolved.block.is_determined() && unsolved.block.bodies.size() > 1 &&
         unsolved.steps.size() <= most_corrected &&
         (unsolved.execution.follows_change() || !unsolved.execution.is_single_dependent(unsolved.steps));
}
// Hundreds of coupled bodies, and a few bodies that were placed before them. After a change, these few have
// to move as well.
bool is_nearly_one_step(const unsolved_block& unsolved) {
  const HXL3_construction_step& block = unsolved.block;
  const int step_count = block.end - block.number;
  return unsolved.execution.follows_change() && block.bodies.size() > HXL3_many && step_count > 1 &&
         step_count <= static_cast<int>(HXL3_few);
}

constexpr HXL3_strategy<unsolved_block, bool> strategies[] = {
    {"plan: few bodies", are_few, [](unsolved_block& u) { return u.execution.move_few(u); }},
    // Three times as fast as a new plan for a dome of 400 points in which a bar has changed.
    {"plan: whole block", is_nearly_one_step,
     [](unsolved_block& u) { return u.execution.solve_together(u.block); }},
    {"plan: step by step", HXL3_always, [](unsolved_block& u) { return u.execution.solve_step_by_step(u); }},
};

int plan_execution::run() {
  // Far outside of the model, rounding errors leave constraints unsatisfied wherever their bodies are placed.
  constexpr int most_rounds = 10;  // for one block. All tests need at most two
  int rounds = 0;
  for (int last = none; !queue_.empty();) {
    unsolved_block next{*this, plan_.block_at(queue_.top().second), {}};
    next.steps = find_unsolved(next.block);
    if (next.steps.empty()) continue;
    rounds = next.block.number == std::exchange(last, next.block.number) ? rounds + 1 : 1;
    if (rounds > most_rounds) return next.steps.front();
    if (!HXL3_run_strategies(strategies, next)) return unsolved_;
  }
  return none;
}

// --- Continuation ---

// Whether the direction between the ends of a constraint has turned by more than 30 degrees. In trusses, a
// smaller angle takes more time and finds no further triangle that has turned over.
bool has_passed_neighbour(const HXL3_linked_bodies& moved) {
  constexpr double least_cosine = 0.87;
  const auto place_before = [](HXL3_g_node& end) {
    const HXL3_g_node* body = HXL3_free_body_of(end);
    const HXL3_transform_3d* const within = HXL3_motion_within_set(end);
    const HXL3_vec_3d now = end.geometry->position();
    const HXL3_vec_3d in_body =
        body ? body->geometry->current_transform().inverse().apply_to_point(now) : now;
    return within ? within->inverse().apply_to_point(in_body) : in_body;
  };
  return std::ranges::any_of(moved.constraints, [&](const HXL3_d_node* d) {
    HXL3_g_node &end1 = *d->g_node_1(), &end2 = *d->g_node_2();
    if (!end1.has_type(HXL3_centred_kinds) || !end2.has_type(HXL3_centred_kinds)) return false;
    const HXL3_vec_3d before = place_before(end2) - place_before(end1),
                      now = end2.geometry->position() - end1.geometry->position();
    const bool have_direction = !is_zero(before) && !is_zero(now);
    return have_direction && dot(before, now) < least_cosine * length(before) * length(now);
  });
}

// All bodies start from where they were before the change. In each increment, determined bodies start from
// the extrapolation of the last one.
bool solve_in_increments(const HXL3_construction_plan& plan, HXL3_step_solver& solver,
                         plan_execution& execution, const HXL3_changes& changes,
                         HXL3_value_continuation& values) {
  bool is_solved = true;
  for (double last = 0.0, share = 0.0; share < 1.0 && is_solved;) {
    const double next = values.share_after(share);
    for (HXL3_g_node* const& body : execution.moved.bodies) {
      const HXL3_vec_3d now = body->centroid();
      const HXL3_vec_3d displacement = now - solver.motion_of(*body).inverse().apply_to_point(now);
      solver.begin_increment(*body);
      if (share > 0.0 && plan.determines(*body))
        HXL3_move_rigidly({&body, 1},
                          HXL3_transform_3d::translation_by((next - share) / (share - last) * displacement));
    }
    values.go_to(next);
    execution.enqueue(changes);
    execution.enqueue_moved();
    is_solved = execution.run() == none;
    last = std::exchange(share, next);
  }
  values.go_to(1.0);
  return is_solved;
}

}  // namespace

int HXL3_solve_new_steps(HXL3_construction_plan& plan, HXL3_step_solver& solver,
                         const HXL3_construction_step& steps) {
  plan_execution execution(plan, solver);
  execution.enqueue_all(steps.number, steps.end);
  return execution.run();
}

// At first, values change to their targets at once. If that has no solution, or bodies have passed each
// other, they change in increments, so that each body stays on its side.
std::optional<HXL3_linked_bodies> HXL3_follow_changes(
    HXL3_construction_plan& plan, const HXL3_changes& changes, std::span<HXL3_g_node* const> moved_before,
    const std::function<void(HXL3_basic_g_node&)>& prepare) {
  plan.unsolved = nullptr;
  HXL3_step_solver solver(plan);
  plan_execution execution(plan, solver, prepare);
  HXL3_value_continuation values(changes);
  const HXL3_linked_bodies& moved = execution.moved;
  execution.note_moved(moved_before);
  execution.enqueue(changes);
  bool is_solved = execution.run() == none;
  if (values.is_useful() && moved.bodies.size() <= HXL3_many && (!is_solved || has_passed_neighbour(moved))) {
    const HXL3_kept_places reached(moved);
    const auto return_all = [&moved] {
      for (HXL3_g_node* body : moved.bodies) HXL3_put(*body, {});
    };
    return_all();
    if (solve_in_increments(plan, solver, execution, changes, values)) {
      HXL3_note_strategy("plan: values in increments", true);
      is_solved = true;
    } else {
      return_all();
      reached.put_back();
    }
  }
  // Some constraints have no step: radii of geometry that can't grow, and equations that drive nothing.
  const auto is_missed = [](HXL3_v_node* v) { return !v->as_d_node() && !v->is_satisfied(); };
  if (!is_solved || std::ranges::any_of(changes.constraints(), is_missed)) return {};
  return std::move(execution.moved);
}

bool HXL3_are_still_determined(HXL3_construction_plan& plan, const HXL3_linked_bodies& moved) {
  std::vector<int> steps;
  for (HXL3_d_node* d : moved.constraints)
    if (const int step = step_placed_by(plan, *d); step != none) steps.push_back(step);
  std::ranges::sort(steps);
  const auto twice = std::ranges::unique(steps);
  steps.erase(twice.begin(), twice.end());
  HXL3_step_solver solver(plan);
  solver.keeps_places = true;
  return std::ranges::all_of(steps, [&](int number) {
    const HXL3_construction_step step = plan.step(number);
    return !step.is_determined() || (step.bodies.size() == 1 && solver.solve(step) == HXL3_placed::there);
  });
}
