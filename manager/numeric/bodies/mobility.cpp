#include "numeric/bodies/mobility.h"

#include <algorithm>

#include "foundation/dense_kernels.h"
#include "foundation/random.h"
#include "foundation/singular_values.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/iteration.h"
#include "numeric/redundancy.h"
#include "numeric/row_assembly.h"

namespace {

constexpr double damping = 1e-10;       // hardly matters where the equations say anything
constexpr double nothing = 1e-6;        // of a pull, or of the longest way on which it leads
constexpr double longest_trial = 1e-3;  // of the size of everything

void add_scaled(std::vector<double>& sum, double factor, const std::vector<double>& term) {
  HXL3_add_scaled(sum.data(), factor, term.data(), static_cast<int>(sum.size()));
}

// Of a small turn, right-handed.
HXL3_vec_3d angles_of(const HXL3_rotation& turn) {
  const auto& [x, y, z] = turn.row;
  return 0.5 * HXL3_vec_3d(z.y - y.z, x.z - z.x, y.x - x.y);
}

HXL3_motion_space space_of(const auto& ways) {
  std::vector<HXL3_small_motion> motions;
  for (const auto& each : ways) motions.push_back(each.motion);
  return HXL3_motion_space(motions, 1e-9);
}

std::vector<HXL3_g_node*> sets_among(const std::vector<HXL3_basic_g_node*>& all) {
  std::vector<HXL3_g_node*> sets;
  for (HXL3_basic_g_node* node : all)
    if (HXL3_set_g_node* set = node->as_set_g_node()) sets.push_back(set);
  return sets;
}

}  // namespace

HXL3_mobility::HXL3_mobility(const HXL3_linked_nodes& linked)
    : nodes_(linked.nodes), whole_({sets_among(linked.nodes), {}}), system_(linked.size()) {
  for (HXL3_basic_g_node* node : linked.nodes) {
    system_.add_unknown(*node);
    HXL3_set_g_node* set = node->as_set_g_node();
    if (!set) continue;
    stated_.state_held_members(*set);
    idle_motions_ += 6 - set->dof_count();
  }
  for (HXL3_v_node* v : linked.constraints)
    if (HXL3_d_node* d = v->as_d_node()) {
      stated_.state(*d, HXL3_current_alignment(*d->given_g_node_1(), *d->given_g_node_2(), HXL3_PARALLEL));
      if (d->symmetry_plane()) stated_.state_equal_radii(*d);
    } else {
      stated_.state_as_it_is(*v);
    }
  HXL3_add_rows(system_, stated_.nodes());
  normal_.emplace(system_);
  system_.save(start_);
  is_defined_ = system_.evaluate();
}

int HXL3_mobility::freedoms_taken() {
  system_.evaluate();
  return HXL3_rank_of(system_, *normal_);
}

int HXL3_mobility::freedoms_left() { return system_.column_count() - freedoms_taken() - idle_motions_; }

bool HXL3_mobility::read_equations() {
  constexpr double hardly_felt = 0.03;
  if (!system_.evaluate()) return false;
  units_.assign(system_.column_count(), 0.0);
  for (const HXL3_equation_system::equation& each : system_.equations())
    for (std::size_t i = 0; i < each.columns.size(); ++i)
      units_[each.columns[i]] += each.derivatives[i] * each.derivatives[i];
  for (double& unit : units_) unit = 1.0 / std::max(std::sqrt(unit), hardly_felt);
  for (const HXL3_equation_system::equation& each : system_.equations())
    for (std::size_t i = 0; i < each.columns.size(); ++i) each.derivatives[i] *= units_[each.columns[i]];
  normal_->read(system_);
  columns ignored(units_.size());
  normal_->solve(damping, ignored);
  return true;
}

// Takes out of a pull what the equations resist. What only the damping resists stays.
void HXL3_mobility::keep_what_is_free(columns& pull) {
  for (int i = 0; i < 4; ++i) {  // each time less is left of the rest
    normal_->solve_again(pull, pull);
    for (double& column : pull) column *= -damping;
  }
}

// How far it has gone from where it is in the model.
double HXL3_mobility::way_of(HXL3_basic_g_node& node) {
  const HXL3_subdiagram_geometry_entry& entry = system_.entry(node);
  const HXL3_body_place& place = entry.body.place();
  return length(place.pivot - place.start) + radius() * length(angles_of(place.turn)) +
         std::abs(entry.number.value - entry.number.start);
}

// Pulls at everything at once, by chance. Empty when nothing gives way.
HXL3_mobility::columns HXL3_mobility::random_step(HXL3_random& random) {
  if (!read_equations()) return {};
  columns step;
  for (const double unit : units_) step.push_back((2.0 * random.uniform() - 1.0) / unit);
  keep_what_is_free(step);
  double longest = 0.0;
  for (std::size_t i = 0; i < step.size(); ++i) {
    step[i] *= units_[i];
    longest = std::max(longest, std::abs(step[i]));
  }
  if (longest < nothing) return {};
  for (double& column : step) column *= longest_trial * system_.size() / longest;
  return step;
}

// Where something is stretched, it gives way at first, and then comes back. It may take others back with it,
// so these are pulled again.
std::vector<HXL3_basic_g_node*> HXL3_mobility::movable_nodes() {
  constexpr int most_pulls = 4;
  const double least_way = nothing * longest_trial * system_.size();  // near an axis, ways are short
  HXL3_random random;
  std::vector<HXL3_basic_g_node*> movable, waiting = nodes_;
  for (int i = 0; i < most_pulls && !waiting.empty(); ++i) {
    const columns step = random_step(random);
    if (step.empty()) break;
    system_.take_step(step.data());
    std::vector<std::pair<HXL3_basic_g_node*, double>> pulled;
    for (HXL3_basic_g_node* node : waiting)
      if (const double far = way_of(*node); far > least_way) pulled.emplace_back(node, far);
    HXL3_iterate(system_, *normal_);
    waiting.clear();
    for (const auto& [node, far] : pulled) (way_of(*node) > 0.03 * far ? movable : waiting).push_back(node);
    system_.restore(start_);
  }
  return movable;
}

// --- A rigid set: its columns are those of its shifts and turns, along the axes of the world ---

// All others give way as little as they can.
std::vector<HXL3_mobility::way> HXL3_mobility::find_ways(const HXL3_body& body) {
  constexpr double least_share = 1e-7;  // of all that moves when the set does
  if (!read_equations()) return {};
  const int first = body.begin()->column;
  std::vector<columns> responses;  // when the set is pulled along one of its columns
  HXL3_dense_matrix own(6, 6);
  for (int i = 0; i < 6; ++i) {
    columns& response = responses.emplace_back(units_.size());
    response[first + i] = 1.0;
    keep_what_is_free(response);
    std::copy_n(&response[first], 6, own.row(i));
  }
  HXL3_svd shares;
  if (!HXL3_svd_decompose(own, shares)) return {};
  std::vector<way> ways;
  for (int k = 0; k < 6 && shares.values.at(k) > least_share; ++k) {
    columns step(units_.size());
    for (int i = 0; i < 6; ++i) add_scaled(step, shares.left.at(k, i), responses[i]);
    for (std::size_t i = 0; i < step.size(); ++i) step[i] *= units_[i];
    const double* x = &step[first];
    const HXL3_small_motion motion{{x[3], x[4], x[5]}, {x[0], x[1], x[2]}};
    const double size = length(motion);
    for (double& column : step) column /= size;
    ways.push_back({1.0 / size * motion, std::move(step)});
  }
  return ways;
}

HXL3_mobility::motions HXL3_mobility::motions_of(HXL3_set_g_node& set) {
  constexpr double straight = 1e-3, rounding = 1e-8;
  const HXL3_body& body = system_.entry(set).body;
  const std::vector<way> ways = find_ways(body);
  const HXL3_motion_space now = space_of(ways);
  if (now.freedoms() == 6) return {now, now, now};
  HXL3_motion_space in_space = now, in_set = now;
  std::vector<HXL3_small_motion> gone;
  for (const way& tried : ways) {
    const auto [least, most] = std::ranges::minmax(tried.step);
    const double part = longest_trial * system_.size() / std::max(-least, most);
    columns step(units_.size());
    add_scaled(step, part, tried.step);
    system_.shorten_to_limit(step);
    system_.take_step(step.data());
    if (HXL3_iterate(system_, *normal_) == HXL3_iteration_end::solved) {
      const HXL3_rotation &turn = body.place().turn, back = HXL3_rotation_inverse(turn);
      const HXL3_vec_3d shift = body.pivot() - body.place().start;
      gone.push_back(1.0 / part * HXL3_small_motion{radius() * angles_of(turn), shift});
      const HXL3_motion_space there = space_of(find_ways(body));
      const double bend = rounding + straight * part / radius();
      const auto keep = [&](HXL3_motion_space& space, const HXL3_motion_space::linear_map& seen) {
        space = space.common_with(there.seen_by(seen), bend);
      };
      keep(in_space, [&](const HXL3_small_motion& m) {
        return HXL3_small_motion{m.turn, m.shift - cross(m.turn, shift) / radius()};
      });
      keep(in_set, [&](const HXL3_small_motion& m) {
        return HXL3_small_motion{back * m.turn, back * m.shift};
      });
    }
    system_.restore(start_);
  }
  // Where something is stretched, it seems to give way, and then doesn't.
  const HXL3_motion_space possible(gone, 0.1);
  return {now, in_space.common_with(possible, 0.1), in_set.common_with(possible, 0.1)};
}
