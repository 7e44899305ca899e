#include "linked/mobility.h"

#include <algorithm>
#include <array>
#include <numbers>
#include <unordered_map>
#include <utility>

#include "foundation/dense_kernels.h"
#include "foundation/eq_elt.h"
#include "foundation/random.h"
#include "foundation/singular_values.h"
#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/set_g_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/rank.h"
#include "numeric/rows/matrix_row.h"

namespace {

// Added to squared derivatives. A free motion is only resisted by this.
constexpr double damping = 1e-10;
// The longest translation of a pull, in sizes of the model. What is stretched returns from there, and what is
// free stays. From 0.005 to 0.3, the statuses of random mechanisms are the same.
constexpr double longest_pull = 0.05;
// The share of a pull that may be left of it where geometry has returned. With 0.001, a point that just
// reaches the floor would count as free.
constexpr double remaining = 0.02;

double cosine(const std::vector<double>& a, const std::vector<double>& b) {
  return dot(a, b) / (length(a) * length(b));
}

HXL3_motion_space space_of(const auto& set_motions) {
  std::vector<HXL3_small_motion> motions;
  for (const auto& each : set_motions) motions.push_back(each.motion);
  return HXL3_motion_space(motions, HXL3_relative_rounding);
}

}  // namespace

HXL3_mobility::HXL3_mobility(const HXL3_linked_nodes& linked, double size)
    : HXL3_linked_equations(linked, size) {
  for (HXL3_basic_g_node* node : nodes_)
    if (const HXL3_set_g_node* set = node->as_set_g_node()) idle_motions_ += 6 - set->dof_count();
}

// The help points of touching curves may slide along both of them while no geometry moves. So freedoms that
// only help points have don't count.
int HXL3_mobility::freedoms_left() {
  const int taken = freedoms_taken();
  std::vector<HXL3_eq_elt> places(system_.unknown_count() - node_columns_);
  std::vector<std::pair<HXL3_eq_elt*, const HXL3_subdiagram::equation*>> ending_there;
  for (const HXL3_subdiagram::equation& each : system_.equations()) {
    HXL3_eq_elt* first = nullptr;
    for (int column : each.columns) {
      if (column < node_columns_) continue;
      HXL3_eq_elt& place = places[column - node_columns_];
      if (first)
        HXL3_eq_elt::join(*first, place);
      else
        first = &place;
    }
    if (first) ending_there.emplace_back(first, &each);
  }
  std::unordered_map<const HXL3_eq_elt*, std::vector<const HXL3_subdiagram::equation*>> of_each;
  for (const auto& [place, equation] : ending_there) of_each[place->find()].push_back(equation);
  int places_led = 0;
  for (const auto& [place, own] : of_each) places_led += HXL3_rank_of(own, node_columns_);
  return node_columns_ - idle_motions_ - (taken - places_led);
}

bool HXL3_mobility::read_equations() {
  // Columns are scaled to a norm of 1, or to less if their norm is below this. Without a bound, bodies in
  // contact would get wrong statuses.
  constexpr double least_norm = 0.03;
  if (!system_.evaluate()) return false;
  // Equations between variables are scaled to a norm of 1: the application may multiply an equation by any
  // factor, and the same variables can move.
  for (const HXL3_subdiagram::equation& each : system_.equations())
    if (const double norm = length(each.derivatives); norm > 0.0 && each.row->constraint().as_e_node())
      for (double& derivative : each.derivatives) derivative /= norm;
  units_.assign(system_.unknown_count(), 0.0);
  for (const HXL3_subdiagram::equation& each : system_.equations())
    for (std::size_t i = 0; i < each.columns.size(); ++i)
      units_[each.columns[i]] += each.derivatives[i] * each.derivatives[i];
  for (double& unit : units_) unit = 1.0 / std::max(std::sqrt(unit), least_norm);
  for (const HXL3_subdiagram::equation& each : system_.equations())
    for (std::size_t i = 0; i < each.columns.size(); ++i) each.derivatives[i] *= units_[each.columns[i]];
  normal().read(system_);
  std::ranges::fill(normal().held(), false);
  normal().factorise(damping);
  return true;
}

// Projects a pull onto the free motions, by inverse iteration: each round leaves less of what equations
// resist.
void HXL3_mobility::project_onto_free_motions(columns& pull) {
  constexpr int rounds = 8;  // after a single one, bodies on cones would get wrong freedoms
  for (int i = 0; i < rounds; ++i) {
    normal().solve_again(pull, pull);
    for (double& column : pull) column *= -damping;
  }
}

std::vector<HXL3_mobility::item> HXL3_mobility::items() {
  std::vector<item> found;
  for (HXL3_basic_g_node* node : nodes_) {
    const HXL3_subdiagram_geometry_entry& mover = system_.entry(*node);
    const HXL3_set_g_node* set = node->as_set_g_node();
    if (!set)
      found.push_back({node, &mover});
    else
      for (HXL3_g_node* member : set->own_members())
        if (!member->is_auxiliary()) found.push_back({member, &mover});
  }
  return found;
}

HXL3_place_change HXL3_find_place_change(const HXL3_geometry& g, const HXL3_vec_3d& displacement,
                                         const HXL3_vec_3d& change_of_direction, const HXL3_vec_3d& angles) {
  using enum HXL3_g_node_type;
  const HXL3_g_node_type kind = g.declared_kind();
  const double along = dot(displacement, g.direction());
  const double moved = kind == line || kind == cylinder || kind == sweep_surface
                           ? length(displacement - along * g.direction())
                       : kind == plane ? std::abs(along)
                                       : length(displacement);
  const bool turns_about_itself =
      kind == cone || kind == torus || (g.has_direction() && g.n_rotation_dof() == 2);
  return {turns_about_itself       ? length(change_of_direction)
          : g.n_rotation_dof() > 0 ? length(angles)
                                   : 0.0,
          moved};
}

// The distance from its place in the model.
HXL3_place_change HXL3_mobility::distance_of(const item& each) const {
  const double grown = std::abs(each.mover->number.value - each.mover->number.start);
  const HXL3_g_node* g_node = each.node->as_any_g_node();
  if (!g_node) return {0.0, grown};
  const HXL3_geometry& g = *g_node->geometry;
  const HXL3_body_place& place = each.mover->body.place();
  const HXL3_vec_3d from_start = g.position() - place.start;
  const HXL3_vec_3d displacement = place.pivot - place.start + (place.turn * from_start - from_start);
  const auto [turned, moved] = HXL3_find_place_change(
      g, displacement, place.turn * g.direction() - g.direction(), HXL3_small_rotation_angles(place.turn));
  return {turned, grown + moved + radius() * turned};
}

// Forces and torques on all geometry at once, by columns. Each number makes another pull. The forces are
// waves in space, so they depend neither on the order of creation nor on rounding. Small random forces are
// added, which separate coincident geometry.
HXL3_mobility::columns HXL3_mobility::pull_at_all(int number) {
  constexpr double random_force = 1e-3;  // beside waves of amplitude 1
  // In radians over the size of the model: about one wave. From 0.5 to 50, the statuses are the same.
  constexpr double wave_number = 7.0;
  HXL3_random random;
  random.seed(number);
  const auto any = [&random] { return 2.0 * random.uniform() - 1.0; };
  const auto any_vector = [&any] {
    const double x = any(), y = any();
    return HXL3_vec_3d(x, y, any());
  };
  struct wave {
    HXL3_vec_3d across, by_direction;
    double phase;
  };
  std::array<wave, 6> waves;  // of the components of a force and a torque
  for (wave& each : waves) {
    each.across = wave_number / system_.size() * any_vector();
    each.by_direction = 2.0 * any_vector();
    each.phase = std::numbers::pi * any();
  }
  columns pull;
  for (const double unit : units_) pull.push_back(random_force * any() / unit);
  for (const item& each : items()) {
    const HXL3_g_node* g_node = each.node->as_any_g_node();
    if (!g_node) continue;
    const HXL3_geometry& g = *g_node->geometry;
    std::array<double, 6> here;
    std::ranges::transform(waves, here.begin(), [&g](const wave& w) {
      return std::sin(w.phase + dot(w.across, g.position()) + dot(w.by_direction, g.direction()));
    });
    const HXL3_body& body = each.mover->body;
    std::array<double, 6> along_freedoms{};
    body.add_force(along_freedoms.data(), body.move_point(g.position()), {here[0], here[1], here[2]});
    body.add_torque(along_freedoms.data(), radius() * HXL3_vec_3d(here[3], here[4], here[5]));
    const double* next = along_freedoms.data();
    for (const HXL3_body::freedom& f : body) pull[f.column] += *next++ / units_[f.column];
  }
  return pull;
}

// The step of the given length that this pull makes along the free motions. Empty when nothing can move.
HXL3_mobility::columns HXL3_mobility::pulled_step(int number, double length) {
  if (!read_equations()) return {};
  const columns pull = pull_at_all(number);
  for (columns step = pull;; step = pull) {
    project_onto_free_motions(step);
    double longest = 0.0;
    for (std::size_t i = 0; i < step.size(); ++i) {
      step[i] *= units_[i];
      longest = std::max(longest, std::abs(step[i]));
    }
    if (longest < HXL3_negligible) return {};
    for (double& column : step) column *= length / longest;
    columns there = step, back = step;  // a parameter at its limit can only move one way
    for (double& column : back) column = -column;
    const double part_there = system_.limit_step(there), part_back = system_.limit_step(back);
    const bool is_blocked = std::max(part_there, part_back) < HXL3_negligible;
    if (!is_blocked || !system_.hold_at_limits(step.data(), normal().held()))
      return part_there < part_back ? back : there;
    // In both senses, a parameter would leave its range. Parameters at their limits are held, and all other
    // unknowns can still move.
    normal().factorise(damping);
  }
}

// By Newton's method, damped far from a solution, so that the nearest one is found. Near a simple solution,
// each step is much shorter than the last one, and the ratio predicts the length of the next one. Returns
// false for stretched geometry: its solution is a double root, and each step only halves the distance to it.
// So steps are doubled, once the remaining distance is too short for a motion.
bool HXL3_mobility::return_to_constraints() {
  constexpr int most_steps = 48;  // from 12 to 200, the statuses are the same
  columns step(system_.unknown_count()), before;
  bool is_back = false, is_stretched = false, is_twice = false;
  for (int i = 0; i < most_steps && !is_back && system_.evaluate(); ++i) {
    if (is_stretched && HXL3_greatest_error(system_) <= 1.0) break;
    normal().read(system_);
    double square = 0.0;
    for (const HXL3_subdiagram::equation& each : system_.equations()) square += each.residual * each.residual;
    normal().solve(std::max(HXL3_relative_rounding, square / (system_.size() * system_.size())), step);
    const double now = length(step), ratio = i > 0 ? now / length(before) : HXL3_newton_contraction;
    const bool is_slow = ratio > HXL3_newton_contraction;
    is_stretched |= now < HXL3_double_root_error * system_.size() && (is_slow || is_twice);
    is_back = !is_stretched && now * ratio * ratio < HXL3_relative_rounding * system_.size();
    is_twice = is_slow && now < remaining * longest_pull * system_.size() &&
               cosine(step, before) > 1.0 - HXL3_small_fraction * HXL3_small_fraction;
    if (is_twice)
      for (double& column : step) column *= 2.0;
    system_.limit_step(step);
    system_.take_step(step.data());
    before = step;
  }
  return is_back;
}

bool HXL3_mobility::can_move(const HXL3_p_node& place) const {
  const double least = HXL3_negligible * longest_pull * system_.size();
  return std::ranges::any_of(pulled_.help_places, [&](const HXL3_subdiagram_state::help_place& each) {
    const auto has_moved = [least](const HXL3_scalar_unknown& parameter) {
      return std::abs(parameter.value - parameter.start) > least * parameter.unit;
    };
    return each.dimension->source() == place.d_node() && each.end == &place.g_node() &&
           std::ranges::any_of(each.parameters, has_moved);
  });
}

void HXL3_mobility::go_elsewhere() {
  const columns step = pulled_step(1, longest_pull * system_.size());
  if (step.empty()) return;
  system_.take_step(step.data());
  return_to_constraints();
}

HXL3_transform_3d HXL3_mobility::motion_of(HXL3_g_node& node) {
  const HXL3_g_node* body = HXL3_free_body_of(node);
  return body && body->geometry_entry ? body->geometry_entry->body.place().motion() : HXL3_transform_3d();
}

double HXL3_mobility::motion_length(const item& each, const columns& step) const {
  const double grown = std::abs(each.mover->number.change_by(step.data()));
  const HXL3_g_node* g_node = each.node->as_any_g_node();
  if (!g_node) return grown;
  const HXL3_geometry& g = *g_node->geometry;
  const HXL3_body& body = each.mover->body;
  HXL3_vec_3d shift, turn;
  for (const HXL3_body::freedom& f : body) (f.is_turn() ? turn : shift) += step[f.column] * f.axis;
  const auto [turned, moved] = HXL3_find_place_change(g, shift + cross(turn, g.position() - body.pivot()),
                                                      cross(turn, g.direction()), turn);
  return grown + moved + radius() * turned;
}

// Pulls at all geometry, returns it to its constraints, and compares the places. Stretched geometry returns
// to where it was. Geometry with a little room returns in part. Another pull may move it along another
// freedom, unless there is only one. Geometry that isn't pulled may still move with its neighbours, such as a
// plate that tilts while it slides off the top of a ball.
std::vector<HXL3_mobility::movable> HXL3_mobility::find_movable() {
  constexpr int most_in_vain = 3;  // pulls in a row that move no further geometry
  const double longest = longest_pull * system_.size();
  const int most_taken = system_.unknown_count() - idle_motions_;
  if (!system_.evaluate()) return {};
  normal().read(system_);
  const std::optional<int> rank = normal().rank();
  if (std::ssize(system_.equations()) >= most_taken && rank == most_taken) return {};
  // Independent equations can't stretch geometry: all that is pulled can move, however little.
  const double least_left = rank == std::ssize(system_.equations()) ? 0.0 : remaining;
  std::vector<movable> found;
  std::vector<item> waiting = items();
  int number = 0;
  columns before(system_.unknown_count());
  bool was_other_sense = false;
  for (int in_vain = 0; in_vain < most_in_vain && !waiting.empty(); ++in_vain) {
    columns step = pulled_step(++number, longest);
    if (step.empty()) break;
    if (const double along = cosine(step, before); std::abs(along) > 1.0 - HXL3_relative_rounding) {
      if (std::exchange(was_other_sense, true)) break;
      if (along > 0.0)
        for (double& column : step) column = -column;
      system_.limit_step(step);
    }
    before = step;
    for (item& each : waiting) each.most_pulled = std::max(each.most_pulled, motion_length(each, step));
    system_.take_step(step.data());
    const bool is_back = return_to_constraints();
    if (number == 1) system_.save(pulled_);
    std::vector<item> resting;
    bool has_come_back = false;
    for (const item& each : waiting) {
      const HXL3_place_change left = distance_of(each);
      const bool is_pulled = each.most_pulled > HXL3_negligible * longest;
      if (left.moved > std::max(least_left * each.most_pulled, HXL3_negligible * longest) &&
          (is_pulled || is_back)) {
        found.push_back({each.node, left.turned > HXL3_nearly_parallel * left.moved / radius(),
                         each.mover->body.place().motion(), is_back});
        in_vain = -1;
      } else {
        resting.push_back(each);
        has_come_back |= is_pulled;
      }
    }
    waiting = std::move(resting);
    go_back();
    if (is_back && !has_come_back) break;
  }
  return found;
}

// --- A rigid set ---

// All other bodies move as little as possible.
std::vector<HXL3_mobility::set_motion> HXL3_mobility::find_set_motions(const HXL3_body& body) {
  if (!read_equations()) return {};
  const int first = body.begin()->column;
  std::vector<columns> responses;  // when the set is pulled along one of its columns
  HXL3_dense_matrix own(6, 6);
  for (int i = 0; i < 6; ++i) {
    columns& response = responses.emplace_back(units_.size());
    response[first + i] = 1.0;
    project_onto_free_motions(response);
    std::copy_n(&response[first], 6, own.row(i));
  }
  HXL3_svd shares;
  if (!HXL3_svd_decompose(own, shares)) return {};
  std::vector<set_motion> found;
  for (int k = 0; k < 6 && shares.values.at(k) > HXL3_negligible_square; ++k) {
    columns step(units_.size());
    for (int i = 0; i < 6; ++i) add_scaled(step, shares.left.at(k, i), responses[i]);
    for (std::size_t i = 0; i < step.size(); ++i) step[i] *= units_[i];
    HXL3_small_motion motion;
    for (const HXL3_body::freedom& f : body)
      (f.is_turn() ? motion.rotation : motion.translation) += step[f.column] * unit(f.axis);
    const double size = length(motion);
    for (double& column : step) column /= size;
    found.push_back({1.0 / size * motion, std::move(step)});
  }
  return found;
}

namespace {

// The Gram-Schmidt process.
template <typename Motion>
void orthonormalise(std::vector<Motion>& motions) {
  for (auto each = motions.begin(); each != motions.end(); ++each) {
    for (auto before = motions.begin(); before != each; ++before) {
      const double share = dot(each->motion, before->motion);
      each->motion = each->motion - share * before->motion;
      add_scaled(each->step, -share, before->step);
    }
    const double size = length(each->motion);
    each->motion = 1.0 / size * each->motion;
    for (double& column : each->step) column /= size;
  }
}

}  // namespace

// The motions of a rigid set that it still has at all places to which it has moved so far.
struct HXL3_mobility::lasting_motions {
  const HXL3_subdiagram_state start;
  const HXL3_body_place start_of_set;
  HXL3_motion_space in_space, in_set;
  std::vector<HXL3_small_motion> made = {};  // to these places

  int freedoms() const { return in_space.freedoms() + in_set.freedoms(); }
};

// Moves the set, finds the motions that it has there, and returns it to the start.
void HXL3_mobility::try_motion(const HXL3_body& body, const columns& direction, lasting_motions& lasting) {
  // In sizes of the model: long enough to show that a path is curved. With 0.05, some parts of trees would
  // get other statuses.
  constexpr double longest = 1e-2;
  // Motions at two places count as one if they differ by less: relative to the distance of the places, and by
  // rounding.
  constexpr double straight = 1e-4, rounding = 1e-7;
  const auto [least, most] = std::ranges::minmax(direction);
  const double part = longest * system_.size() / std::max(-least, most);
  columns step(units_.size());
  add_scaled(step, part, direction);
  system_.limit_step(step);
  system_.take_step(step.data());
  if (!return_to_constraints()) return_to_constraints();  // to the last digits, beside what is stretched
  if (system_.evaluate() && HXL3_greatest_error(system_) <= 1.0) {
    const HXL3_rotation turn = body.place().turn * HXL3_rotation_inverse(lasting.start_of_set.turn),
                        back = HXL3_rotation_inverse(turn);
    const HXL3_vec_3d shift = body.pivot() - lasting.start_of_set.pivot;
    lasting.made.push_back(1.0 / part *
                           HXL3_small_motion{radius() * HXL3_small_rotation_angles(turn), shift});
    const HXL3_motion_space free = space_of(find_set_motions(body));
    const double tolerance = rounding + straight * part / radius();
    const auto keep = [&](HXL3_motion_space& space, const auto& as_at_start) {
      space = space.intersection_with(free.image_under(as_at_start), tolerance);
    };
    keep(lasting.in_space, [&](const HXL3_small_motion& m) {
      return HXL3_small_motion{m.rotation, m.translation - cross(m.rotation, shift) / radius()};
    });
    keep(lasting.in_set, [&](const HXL3_small_motion& m) {
      return HXL3_small_motion{back * m.rotation, back * m.translation};
    });
  }
  system_.restore(lasting.start);
}

// The set moves by random combinations of all its motions: a single one may lead to a singular place, where
// bodies are aligned and lasting freedoms seem lost. The search ends with a place that has all freedoms that
// are left.
HXL3_mobility::motions HXL3_mobility::motions_of(HXL3_set_g_node& set) {
  constexpr double exact = 1e-3;  // errors of constraints, in resolutions
  const HXL3_body& body = system_.entry(set).body;
  // In the model, constraints may be as inexact as the resolution. To satisfy them exactly is no motion.
  if (system_.evaluate() && HXL3_greatest_error(system_) > exact && !return_to_constraints()) go_back();
  HXL3_subdiagram_state start;
  system_.save(start);
  std::vector<set_motion> all = find_set_motions(body);
  orthonormalise(all);
  const HXL3_motion_space now = space_of(all);
  if (now.is_empty() || now.freedoms() == 6) return {now, now, now};
  lasting_motions lasting{std::move(start), body.place(), now, now};
  HXL3_random random;
  bool has_lost_any = true;
  for (std::size_t i = 0; i < all.size() || has_lost_any; ++i) {
    const int before = lasting.freedoms();
    columns mixed = all[i % all.size()].step;
    for (const set_motion& each : all) add_scaled(mixed, random.uniform() < 0.5 ? -0.3 : 0.3, each.step);
    try_motion(body, mixed, lasting);
    has_lost_any = lasting.freedoms() < before;
  }
  // Stretched geometry seems to have freedoms that it hasn't. Only motions that the set has really made count
  // then, and these are known to a tenth.
  constexpr double roughly = 0.1;
  const HXL3_motion_space possible(lasting.made, roughly);
  if (possible.freedoms() >= now.freedoms()) return {now, lasting.in_space, lasting.in_set};
  return {now, lasting.in_space.intersection_with(possible, roughly),
          lasting.in_set.intersection_with(possible, roughly), 1.5 * roughly};
}
