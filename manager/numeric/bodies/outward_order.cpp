#include "numeric/bodies/outward_order.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <queue>

#include "foundation/eq_elt.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/linked_bodies.h"
#include "numeric/iteration.h"
#include "numeric/row_assembly.h"

namespace {

// --- One body among known geometry ---

enum class outcome {
  placed,
  loose,  // it can still move
  lost    // no place close by, or none at all
};

// Newton's method for the few freedoms of one body. It has to be on the way to the nearest solution from the
// start: then its steps shrink fast.
class single_body {
 public:
  single_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size) : system_(size) {
    system_.add_unknown(body);
    std::vector<HXL3_v_node*> rows(constraints.begin(), constraints.end());
    for (HXL3_hr_node& entry : body.radius_entries) rows.push_back(&entry.r_node);
    HXL3_add_rows(system_, rows);
    for (HXL3_d_node* d : constraints) HXL3_add_implied_rows(system_, *d);
  }

  outcome place() {
    constexpr double shrinking = 0.25;
    constexpr int most_steps = 20;
    if (system_.column_count() > most_columns) return outcome::lost;  // places on curves are solved for, too
    const double exact = HXL3_rounding_error();
    double last = std::numeric_limits<double>::infinity();
    for (int i = 0; i < most_steps; ++i) {
      if (!system_.evaluate()) return outcome::lost;
      const double error = HXL3_greatest_error(system_);
      if (!find_step()) return outcome::loose;
      const double length = std::sqrt(std::inner_product(step_.begin(), step_.end(), step_.begin(), 0.0));
      if (error <= exact || (error <= 1.0 && length > shrinking * last)) {
        if (i > 0) system_.commit();
        return outcome::placed;
      }
      if (!(length <= shrinking * last)) return outcome::lost;
      system_.take_step(step_.data());
      last = length;
    }
    return outcome::lost;
  }

 private:
  static constexpr int most_columns = 7;  // of a body, or a circle with its radius

  // By least squares. False when some motion changes nothing.
  bool find_step() {
    constexpr double least_share = 1e-6;   // of a column that the others don't replace, squared
    constexpr double least_effect = 1e-8;  // of a step of 1, squared: what is nearly parallel holds nothing
    const int n = system_.column_count();
    std::array<std::array<double, most_columns>, most_columns> normal{};
    step_.fill(0.0);
    for (const HXL3_equation_system::equation& equation : system_.equations())
      for (std::size_t i = 0; i < equation.columns.size(); ++i) {
        const int row = equation.columns[i];
        step_[row] -= equation.derivatives[i] * equation.residual;
        for (std::size_t k = 0; k < equation.columns.size(); ++k)
          normal[row][equation.columns[k]] += equation.derivatives[i] * equation.derivatives[k];
      }
    for (int i = 0; i < n; ++i) {
      const double whole = normal[i][i];
      for (int k = 0; k < i; ++k) {
        for (int j = 0; j < k; ++j) normal[i][k] -= normal[i][j] * normal[k][j];
        normal[i][k] /= normal[k][k];
        normal[i][i] -= normal[i][k] * normal[i][k];
        step_[i] -= normal[i][k] * step_[k];
      }
      if (!(normal[i][i] > std::max(least_share * whole, least_effect))) return false;
      normal[i][i] = std::sqrt(normal[i][i]);
      step_[i] /= normal[i][i];
    }
    for (int i = n - 1; i >= 0; --i) {
      for (int k = i + 1; k < n; ++k) step_[i] -= normal[k][i] * step_[k];
      step_[i] /= normal[i][i];
    }
    return true;
  }

  HXL3_equation_system system_;
  std::array<double, most_columns> step_;
};

outcome place(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size) {
  const outcome found = single_body(body, constraints, size).place();
  if (found != outcome::placed) return found;
  // Sides and senses may be asked that it doesn't have here.
  for (HXL3_d_node* d : constraints) {
    if (!d->is_met_as_given()) return outcome::lost;
    d->remember_met();
  }
  return found;
}

// --- What there is to place ---

// Contacts that may lie at several places, and numbers that are solved for, need the graph.
bool is_plain(const HXL3_d_node& d) {
  if (d.variable_link || d.is_rigid() || d.angle_axis()) return false;
  switch (d.dimension_type()) {
    case HXL3_DISTANCE:
    case HXL3_ANGLE:
    case HXL3_PARALLEL:
    case HXL3_PERPENDICULAR:
    case HXL3_CONCENTRIC:
    case HXL3_COINCIDENT: return true;
    default: return false;
  }
}

bool is_plain(HXL3_basic_g_node& node) {
  if (const HXL3_set_g_node* set = node.as_set_g_node()) return !set->outer_set && !set->move_record;
  HXL3_g_node* g = node.as_g_node();
  return g && !g->move_record && !g->has_type(HXL3_kinds_seen::evaluated);
}

int freedoms_taken(const HXL3_d_node& d) {
  return d.dof() + (d.implies_parallel() ? 2 : d.implies_perpendicular() ? 1 : 0);
}

// The free bodies and what joins them, by numbers. Those that hang together form a part.
class joined_bodies {
 public:
  static constexpr int none = -1;
  struct joint {
    HXL3_d_node* constraint;
    int other;  // none when it is known
  };

  explicit joined_bodies(const HXL3_node_lists& lists) {
    for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
      if (HXL3_g_node* body = HXL3_free_body_of(node); body == &node) {
        body->tag = count();
        bodies.push_back(body);
        missing.push_back(body->geometry->n_dof());
      }
    parts_ = std::vector<HXL3_eq_elt>(bodies.size());
    are_left_out_.resize(bodies.size());
    const std::vector<edge> edges = find_edges(lists);
    enter_joints(edges);
    for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
      if (!is_plain(node)) leave_out(number_of(HXL3_free_body_of(node)));
    for (const HXL3_r_node& r : lists.r_nodes)
      if (r.variable_link) leave_out(number_of(HXL3_free_body_of(r.given_g_node())));
    for (int i = 0; i < count(); ++i) {
      int taken = 0;
      for (const joint& each : joints_of(i)) taken += freedoms_taken(*each.constraint);
      if (taken < missing[i]) leave_out(i);
    }
  }

  int count() const { return static_cast<int>(bodies.size()); }
  std::span<const joint> joints_of(int body) const {
    return std::span(joints_).subspan(starts_[body], starts_[body + 1] - starts_[body]);
  }
  static int number_of(const HXL3_g_node* body) { return body ? body->tag : none; }

  // With its part.
  void leave_out(int body) {
    if (body != none) are_left_out_[parts_[body].find() - parts_.data()] = true;
  }
  bool is_left_out(int body) { return are_left_out_[parts_[body].find() - parts_.data()]; }

  std::vector<HXL3_g_node*> bodies;
  std::vector<int> missing;  // the freedoms that known geometry doesn't take from each; at most as many

 private:
  struct edge {
    HXL3_d_node* constraint;
    int first, second;
  };

  std::vector<edge> find_edges(const HXL3_node_lists& lists) {
    std::vector<edge> edges;
    std::vector<HXL3_d_node*> others;
    for (HXL3_d_node& d : lists.d_nodes) {
      if (d.between_known) continue;
      const edge made{&d, number_of(HXL3_free_body_of(*d.given_g_node_1())),
                      number_of(HXL3_free_body_of(*d.given_g_node_2()))};
      if (!is_plain(d) || made.first == made.second) {
        others.push_back(&d);
        continue;
      }
      edges.push_back(made);
      if (made.first != none && made.second != none)
        HXL3_eq_elt::join(parts_[made.first], parts_[made.second]);
    }
    for (HXL3_d_node& d : lists.minimum_d_nodes) others.push_back(&d);
    for (HXL3_d_node* d : others) {
      for (const HXL3_g_node* body : HXL3_free_bodies_at(*d)) leave_out(number_of(body));
      if (HXL3_g_node* axis = d->angle_axis()) leave_out(number_of(HXL3_free_body_of(*axis)));
    }
    return edges;
  }

  void enter_joints(const std::vector<edge>& edges) {
    starts_.assign(bodies.size() + 1, 0);
    for (const edge& each : edges)
      for (const int end : {each.first, each.second})
        if (end != none) ++starts_[end + 1];
    std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
    joints_.resize(starts_.back());
    std::vector<int> next(starts_.begin(), starts_.end() - 1);
    for (const edge& each : edges) {
      if (each.first != none) joints_[next[each.first]++] = {each.constraint, each.second};
      if (each.second != none) joints_[next[each.second]++] = {each.constraint, each.first};
    }
  }

  std::vector<int> starts_;
  std::vector<joint> joints_;
  std::vector<HXL3_eq_elt> parts_;
  std::vector<char> are_left_out_;  // by the root of each part
};

}  // namespace

void HXL3_outward_order::place(const HXL3_node_lists& lists) {
  forget();
  joined_bodies model(lists);
  size_ = HXL3_current_graph().bounding_box.largest_extent();

  std::vector<int> ready;
  std::vector<char> is_placed(model.bodies.size());
  const auto relieve = [&](int body, const HXL3_d_node& by) {
    model.missing[body] -= freedoms_taken(by);
    if (model.missing[body] <= 0) ready.push_back(body);
  };
  for (int i = 0; i < model.count(); ++i)
    for (const auto& [constraint, other] : model.joints_of(i))
      if (other == joined_bodies::none) relieve(i, *constraint);

  for (std::size_t next = 0; next < ready.size(); ++next) {
    const int number = ready[next];
    if (is_placed[number] || model.is_left_out(number)) continue;
    const auto first = static_cast<std::uint32_t>(constraints_.size());
    for (const auto& [constraint, other] : model.joints_of(number))
      if (other == joined_bodies::none || is_placed[other]) constraints_.push_back(constraint);
    const step made{model.bodies[number], first, static_cast<std::uint32_t>(constraints_.size())};
    const outcome found = ::place(*made.body, held_by(made), size_);
    if (found != outcome::placed) constraints_.resize(first);
    if (found == outcome::lost) model.leave_out(number);
    if (found != outcome::placed) continue;  // one that is loose waits until more of its neighbours are known
    steps_.push_back(made);
    is_placed[number] = true;
    for (const auto& [constraint, other] : model.joints_of(number))
      if (other != joined_bodies::none && !is_placed[other]) relieve(other, *constraint);
  }

  for (int i = 0; i < model.count(); ++i)
    if (!is_placed[i]) model.leave_out(i);
  std::erase_if(steps_, [&](const step& each) { return model.is_left_out(each.body->tag); });
  auto rank = static_cast<std::int32_t>(steps_.size());
  for (const step& each : steps_) each.body->rank = rank--;
  is_complete_ = steps_.size() == model.bodies.size();
  if (steps_.empty()) return;
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
    if (const HXL3_g_node* body = HXL3_free_body_of(node); body && !model.is_left_out(body->tag))
      nodes_.push_back(&node);
}

int HXL3_outward_order::step_of(const HXL3_g_node& body) const {
  const int found = static_cast<int>(steps_.size()) - body.rank;
  const bool is_placed = found >= 0 && found < std::ssize(steps_) && steps_[found].body == &body;
  return is_placed ? found : none;
}

std::span<HXL3_d_node* const> HXL3_outward_order::held_by(const HXL3_g_node& body) const {
  const int found = step_of(body);
  return found == none ? std::span<HXL3_d_node* const>() : held_by(steps_[found]);
}

bool HXL3_outward_order::covers(const HXL3_changes& changes) {
  if (is_complete_) return true;
  const auto is_placed = [this](const HXL3_g_node* body) { return body && step_of(*body) != none; };
  return changes.are_known() &&
         std::ranges::all_of(changes.geometry(),
                             [&](HXL3_basic_g_node* node) { return is_placed(HXL3_free_body_of(*node)); }) &&
         std::ranges::all_of(changes.constraints(), [&](HXL3_v_node* v) {
           if (HXL3_r_node* r = v->as_r_node()) return is_placed(HXL3_free_body_of(r->given_g_node()));
           return v->as_d_node() && std::ranges::any_of(HXL3_free_bodies_at(*v->as_d_node()), is_placed);
         });
}

std::optional<HXL3_linked_bodies> HXL3_outward_order::follow(const HXL3_changes& changes) {
  std::priority_queue<int, std::vector<int>, std::greater<>> waiting;
  // A constraint is kept by the last of the bodies that it joins.
  const auto have_kept = [&](HXL3_d_node& d, int after = none) {
    int last = none;
    for (const HXL3_g_node* body : HXL3_free_bodies_at(d)) last = std::max(last, step_of(*body));
    if (last > after) waiting.push(last);
  };
  const auto have_all_kept = [&](const HXL3_g_node& g, int after = none) {
    for (const HXL3_h_node& half : g.h_nodes) have_kept(half.d_node(), after);
  };
  if (!changes.are_known())
    for (int i = 0; i < std::ssize(steps_); ++i) waiting.push(i);
  for (HXL3_v_node* v : changes.constraints()) {
    if (HXL3_d_node* d = v->as_d_node()) have_kept(*d);
    if (HXL3_r_node* r = v->as_r_node()) waiting.push(std::max(step_of(r->given_g_node()), 0));
  }
  for (HXL3_basic_g_node* node : changes.geometry())
    if (HXL3_g_node* g = node->as_any_g_node()) {
      have_all_kept(*g);
      if (const int own = step_of(*g); own != none) waiting.push(own);
    }

  const auto is_held = [this](const step& placed) {
    for (const HXL3_hr_node& entry : placed.body->radius_entries)
      if (!entry.r_node.is_met()) return false;
    return std::ranges::all_of(held_by(placed), &HXL3_d_node::is_met_as_given);
  };
  HXL3_linked_bodies moved;
  while (!waiting.empty()) {
    const int next = waiting.top();
    while (!waiting.empty() && waiting.top() == next) waiting.pop();
    const step& each = steps_[next];
    if (is_held(each)) continue;
    if (::place(*each.body, held_by(each), size_) != outcome::placed) return {};
    moved.bodies.push_back(each.body);
    const auto note = [&](const HXL3_g_node& g) {
      have_all_kept(g, next);
      for (const HXL3_h_node& half : g.h_nodes) moved.constraints.push_back(&half.d_node());
    };
    note(*each.body);
    if (HXL3_set_g_node* set = each.body->as_set_g_node()) {
      set->rebase_free_members();
      for (const HXL3_si_node& entry : set->member_list) note(entry.member);
    }
  }
  return moved;
}

void HXL3_outward_order::forget() {
  put_back(HXL3_current_graph());
  steps_.clear();
  constraints_.clear();
  nodes_.clear();
  is_complete_ = false;
}

void HXL3_outward_order::settle(HXL3_solve_state of_geometry) {
  for (HXL3_basic_g_node* node : nodes_) {
    node->solve_state = of_geometry;
    node->as_any_g_node()->under_status.current = HXL3_G_UNKNOWN;
    node->defined_before = true;
    if (HXL3_set_g_node* set = node->as_set_g_node()) set->rebase_free_members();
  }
  for (const step& each : steps_) {
    for (HXL3_d_node* d : held_by(each)) d->set_status(HXL3_solve_state::solved);
    for (HXL3_hr_node& entry : each.body->radius_entries) entry.r_node.set_status(HXL3_solve_state::solved);
  }
}

void HXL3_outward_order::take_out() {
  for (HXL3_basic_g_node* node : nodes_) node->move_to_list(&nodes_out_);
  for (const step& each : steps_) {
    for (HXL3_d_node* d : held_by(each)) {
      d->set_aside(HXL3_solve_state::solved);  // also known geometry doesn't see it
      d->move_to_list(&constraints_out_);
    }
    for (HXL3_hr_node& entry : each.body->radius_entries) entry.r_node.move_to_list(&radii_out_);
  }
}

void HXL3_outward_order::put_back(HXL3_node_lists& lists) {
  for (HXL3_d_node& d : constraints_out_) d.restore_set_aside();
  nodes_out_.move_all_to(lists.resolved_g_nodes);
  constraints_out_.move_all_to(lists.d_nodes);
  radii_out_.move_all_to(lists.r_nodes);
}
