#include "place/joint_search.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>
#include <numbers>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "foundation/undoable.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"
#include "linked/stated_constraints.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/equal_size.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/row_assembly.h"
#include "place/least_motion.h"
#include "place/lined_up_places.h"
#include "place/open_sides.h"
#include "place/stretched_chain.h"

namespace {

bool is_between_points(const HXL3_d_node* d) {
  const auto is_point = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::point; };
  return is_point(d->given_g_node_1()) && is_point(d->given_g_node_2());
}

// A distance that can be kept on either side, or a mirror image that may look either way.
bool has_sides(const HXL3_d_node& d) {
  if (d.is_dimension(HXL3_SYMMETRIC)) return d.given_g_node_1()->geometry->has_direction();
  return d.is_dimension(HXL3_TANGENT) || (d.is_dimension(HXL3_DISTANCE) && !is_between_points(&d));
}

// Axes are at a distance where they lie side by side, but also where they cross; and a circle from a plane
// where it lies flat, but also where it stands upright, and from an axis beside its own, but also across.
bool may_lie_flat(const HXL3_d_node& d) {
  using enum HXL3_g_node_type;
  constexpr std::uint32_t beside_circle = HXL3_axial_kinds | HXL3_kind_bit(plane);
  const HXL3_g_node &end1 = *d.given_g_node_1(), &end2 = *d.given_g_node_2();
  if (!d.is_dimension(HXL3_TANGENT) && !d.is_dimension(HXL3_DISTANCE)) return false;
  return (end1.has_type(HXL3_axial_kinds) && end2.has_type(HXL3_axial_kinds)) ||
         (end1.type == circle && end2.has_type(beside_circle)) ||
         (end1.has_type(beside_circle) && end2.type == circle);
}

struct rotation {
  HXL3_dir_3d axis;
  double sine, cosine;
};

// Those that take a tetrahedron to itself: with no rotation, about as far from one another as twelve can be.
std::vector<rotation> spread_rotations() {
  std::vector<rotation> spread;
  for (const HXL3_dir_3d& edge : {HXL3_dir_3d(1, 0, 0), HXL3_dir_3d(0, 1, 0), HXL3_dir_3d(0, 0, 1)})
    spread.push_back({edge, 0.0, -1.0});
  for (double x : {-1.0, 1.0})
    for (double y : {-1.0, 1.0})
      for (double z : {-1.0, 1.0}) spread.push_back({unit(HXL3_vec_3d(x, y, z)), std::sqrt(0.75), -0.5});
  return spread;
}

}  // namespace

bool HXL3_has_turned_over(const HXL3_d_node* d) {
  const HXL3_geometry &g1 = *d->given_g_node_1()->geometry, &g2 = *d->given_g_node_2()->geometry;
  double asked = 0.0, drawn = 0.0;
  if (!d->is_dimension(HXL3_DISTANCE) || !g1.is_plane() || !g2.is_plane() || !d->stated_value(asked))
    return false;
  const auto look_alike = [&] { return dot(g1.direction(), g2.direction()) > 0.0; };
  const bool now = look_alike();
  const HXL3_phase_scope as_drawn(0);
  return look_alike() != now && HXL3_distance_between(g1, g2, drawn) && HXL3_equal_lengths(drawn, asked);
}

bool HXL3_has_no_wrong_side(const HXL3_d_node& d) {
  using enum HXL3_g_node_type;
  if (d.variable_link) return false;
  if (d.is_purely_angular()) return true;
  const HXL3_g_node &first = *d.given_g_node_1(), &second = *d.given_g_node_2();
  constexpr std::uint32_t straight = HXL3_kind_bit(point) | HXL3_kind_bit(line) | HXL3_kind_bit(plane);
  if (!first.has_type(straight) || !second.has_type(straight)) return false;
  // The application may have chosen how they look, and on which side of a plane the other one lies.
  const HXL3_dimension_data& data = *d.dimension_data();
  const bool may_turn_over =
      first.type == plane && second.type == plane && data.alignment() == HXL3_ALIGNMENT_NOT_SPECIFIED;
  const auto has_chosen_side = [&data](const HXL3_g_node& end) {
    return end.type == plane && data.half_space(*end.geometry) != HXL3_HALF_SPACE_NOT_SPECIFIED;
  };
  if (d.is_dimension(HXL3_COINCIDENT)) return !may_turn_over;
  return d.is_dimension(HXL3_DISTANCE) &&
         (first.type == point || second.type == point ||
          (!may_turn_over && (has_chosen_side(first) || has_chosen_side(second))));
}

namespace {

bool is_new(const HXL3_g_node* body) { return body->status.previous == HXL3_G_UNKNOWN; }

// Parts that come in for the first time may have been drawn anyhow.
bool has_placed_part_turned_over(HXL3_d_node* d) {
  return HXL3_has_turned_over(d) && std::ranges::none_of(HXL3_free_bodies_at(*d), is_new);
}

double greatest_residual(const HXL3_equation_system& system) {
  double greatest = 0.0;
  for (const HXL3_equation_system::equation& equation : system.equations())
    greatest = std::max(greatest, std::abs(equation.residual));
  return greatest;
}

constexpr std::size_t few = 30;  // constraints

class joint_search {
 public:
  enum class from { start, here };

  joint_search(const HXL3_linked_bodies& linked, from where, HXL3_look descents = HXL3_look::all)
      : linked_(linked),
        whole_(linked),
        size_(linked.size()),
        is_from_here_(where == from::here),
        is_brief_(is_from_here_ || linked.constraints.size() <= few),
        looks_only_first_(descents == HXL3_look::first),
        places_(linked) {
    for (HXL3_d_node* d : linked.constraints) sides_.keep(*d);
    for (HXL3_g_node* body : linked.bodies)
      if (HXL3_set_g_node* set = body->as_set_g_node()) held_members_.state_held_members(*set);
  }

  bool run() {
    const bool is_found = find_place();
    if (is_found)
      come_back();
    else
      put_back();
    return is_found;
  }
  bool line_up() {
    go_to_start();
    if (HXL3_go_into_line(linked_) == HXL3_line_up_end::lined_up && descend_in_line(HXL3_descend_hastily))
      return true;
    put_back();
    return false;
  }
  bool settle_here() { return descend(linked_, true, HXL3_move_least); }
  // How far from holding all is here.
  double greatest_error() {
    double error = 0.0;
    descend(linked_, true, [&error](HXL3_equation_system& system, HXL3_normal_equations&) {
      if (!system.evaluate()) return HXL3_iteration_end::undefined;
      error = greatest_residual(system);
      return HXL3_iteration_end::stuck;
    });
    return error;
  }
  // To where clearly less has turned, or else moved, since the start.
  bool move_least() {
    constexpr double clearly = 0.5;
    const auto [turned, shifted] = linked_.change_since_start();
    const double straight = static_cast<double>(linked_.bodies.size()) * HXL3_angular_resolution();
    if (turned > straight && shift_there()) return true;
    go_to_start();
    stay_flat();
    // The least motion would lay an element onto its image.
    const auto waits_for_mirror = [](const HXL3_d_node* d) {
      return d->is_dimension(HXL3_SYMMETRIC) && !d->is_met_as_given();
    };
    if (std::ranges::none_of(linked_.constraints, waits_for_mirror) &&
        descend(linked_, true, HXL3_move_least)) {
      const HXL3_linked_bodies::change now = linked_.change_since_start();
      if (now.turned < clearly * turned - straight ||
          (now.turned <= turned + straight && now.shifted < clearly * shifted))
        return true;
    }
    put_back();
    return false;
  }
  // On the sides as drawn, or else on those that were found.
  bool shift_there() {
    const auto shift = [](HXL3_equation_system& system, HXL3_normal_equations& normal) {
      std::ranges::transform(system.column_kinds(), normal.held().begin(), [](HXL3_column_kind kind) {
        return kind == HXL3_column_kind::turn || kind == HXL3_column_kind::size;
      });
      return HXL3_descend_with_held(system, normal);
    };
    go_to_start();
    if (descend(linked_, true, shift)) return true;
    put_back();
    read_sides();
    go_back();
    return descend(linked_, true, shift);
  }
  bool find_nearer() {
    constexpr double nearer = 0.3;
    const double gone = linked_.greatest_motion(size_);
    const auto approach = [gone](HXL3_equation_system& system, HXL3_normal_equations& normal) {
      if (!system.evaluate()) return HXL3_iteration_end::undefined;
      return gone > HXL3_astray * greatest_residual(system) ? HXL3_balance(system, normal)
                                                            : HXL3_iteration_end::stuck;
    };
    go_to_start();
    stay_flat();
    if (descend(linked_, true, approach) && linked_.greatest_motion(size_) < nearer * gone) return true;
    put_back();
    return false;
  }

  // To where everything was found.
  void put_back() {
    go_to_start();
    places_.put_back();
  }

 private:
  using iteration = std::function<HXL3_iteration_end(HXL3_equation_system&, HXL3_normal_equations&)>;

  bool find_place() {
    go_to_start();
    if (stay_flat() && descend(linked_, true, HXL3_descend)) return true;
    flat_.clear();
    go_to_start();
    switch (HXL3_go_into_line(linked_)) {
      case HXL3_line_up_end::impossible: return false;
      case HXL3_line_up_end::lined_up:
        if (descend_in_line()) return true;
        break;
      case HXL3_line_up_end::unknown: break;
    }
    return looks_only_first_ ? descend_from_start() : search();
  }
  void come_back() {
    constexpr double far = 2.0;
    const double gone = linked_.greatest_motion(size_);
    if (gone <= far * size_) return;
    const HXL3_kept_places found(linked_);
    linked_.slide_back();
    if (settle_here() && linked_.greatest_motion(size_) < gone) return;
    found.put_back();
    let_members_follow();
  }
  bool search() {
    if (descend_from_start()) return true;
    if (is_too_far_) return false;
    if (descend_facing_mirrors()) return true;
    if (is_brief_ ? search_few() : assemble()) return is_from_here_ || choose_nearer();
    return !is_brief_ && descend_on_other_sides();
  }
  // What finds a place soonest comes first, and they are looked at laid flat, too.
  bool search_few() {
    constexpr int first_throws = 6;
    if (lay_flat() && descend_as_drawn()) return true;
    laid_ = std::exchange(flat_, {});
    const int most_throws = laid_.empty() ? 50 : 80;
    const auto has_no_wrong_side = [](const HXL3_d_node* d) { return HXL3_has_no_wrong_side(*d); };
    // Mostly few of them tell, and among many constraints each takes longer.
    constexpr int enough = 160, most_from_here = 40;
    const int count = static_cast<int>(linked_.constraints.size());
    if (is_from_here_)
      return throw_one_by_one(std::clamp(enough / std::max(count, 1), first_throws, most_from_here));
    if (std::ranges::all_of(linked_.constraints, has_no_wrong_side)) return throw_one_by_one(most_throws);
    return throw_one_by_one(first_throws) || assemble() || throw_one_by_one(most_throws) ||
           descend_on_other_sides();
  }
  // What was found, or a place on other sides.
  bool choose_nearer() {
    const auto gone = [this] {
      const auto [turned, shifted] = linked_.change_since_start();
      return shifted + 0.5 * size_ * turned;
    };
    const HXL3_kept_places found(linked_);
    const double way = gone();
    if (descend_on_other_sides() && gone() < way) return true;
    found.put_back();
    return true;
  }
  // Axes that are nearly parallel cross far off, and on another side after the least turn.
  bool stay_flat() {
    constexpr double nearly_parallel = 0.01;
    for (HXL3_d_node* d : linked_.constraints)
      if (may_lie_flat(*d) && HXL3_direction_sine(*d->given_g_node_1()->geometry,
                                                  *d->given_g_node_2()->geometry) < nearly_parallel)
        flat_.insert(d);
    return !flat_.empty();
  }
  // Said of those that have found no place as they were drawn.
  bool lay_flat() {
    go_to_start();
    is_as_inferred_ = false;
    read_sides();
    descend(true);
    misfits_.clear();  // laid flat, they get stuck elsewhere
    for (HXL3_d_node* d : linked_.constraints)
      if (may_lie_flat(*d) && !d->is_met_as_given()) flat_.insert(d);
    return !flat_.empty();
  }

  bool descend_in_line() { return descend_in_line(once_); }
  bool descend_in_line(const iteration& iterate) {
    is_as_inferred_ = false;
    let_members_follow();
    read_sides();
    return descend(linked_, true, iterate);
  }
  bool descend_from_start() {
    return descend_as_drawn() || descend_in_other_lines() || stretch() || turn_hub();
  }
  bool stretch() {
    go_to_start();
    const HXL3_stretch end = HXL3_stretch_chain(linked_);
    is_too_far_ = end == HXL3_stretch::too_short;
    return end == HXL3_stretch::far_enough && descend_in_line();
  }
  bool descend_in_other_lines() {
    go_to_start();
    return HXL3_go_into_other_lines(linked_, [this] { return descend_in_line() || (go_to_start(), false); });
  }
  bool descend_as_drawn() {
    for (bool as_inferred : {true, false}) {
      is_as_inferred_ = as_inferred;
      go_to_start();
      if (!as_inferred) {
        const bool is_as_before = !sides_.update() && std::ranges::none_of(linked_.constraints, is_inferred);
        if (is_as_before && std::ranges::none_of(linked_.constraints, HXL3_has_open_side)) return false;
      }
      if (descend_repeatedly()) return true;
      if (!has_choices_) break;
    }
    return false;
  }
  // What takes part in most of many constraints, such as a plate on its pins, takes all others along.
  bool turn_hub() {
    HXL3_g_node* hub = linked_.constraints.size() > few ? find_hub() : nullptr;
    const auto leads_there = [this, hub](const rotation& by) {
      go_to_start();
      hub->geometry->apply_current(
          HXL3_transform_3d::rotation_about(middle_of(*hub), by.axis, by.sine, by.cosine));
      let_members_follow();
      read_sides();
      return descend(linked_, true, HXL3_descend_hastily);
    };
    return hub && std::ranges::any_of(rotations_, leads_there);
  }
  HXL3_g_node* find_hub() const {
    std::unordered_map<HXL3_g_node*, std::size_t> ties;
    for (HXL3_d_node* d : linked_.constraints)
      for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
        if (2 * ++ties[body] > linked_.constraints.size()) return body;
    return nullptr;
  }
  // Where it gets stuck, it goes on without the distances that may be on the wrong side. Then these can be
  // read off anew. When that leads to where it was stuck before, it would do so again.
  bool descend_repeatedly() {
    const int most_attempts = !has_choices_ ? 1 : is_from_here_ || looks_only_first_ ? 2 : 4;
    for (int i = 1;; ++i) {
      if (descend(true)) return true;
      if (i == most_attempts || note_misfit() > 1) return false;
      descend(false);
      read_sides();
    }
  }

  // Two faces of which one mirrors the other are mostly those on either side of a middle plane.
  bool descend_facing_mirrors() {
    go_to_start();
    std::unordered_set<const HXL3_g_node*> turned;
    for (HXL3_d_node* d : linked_.constraints) {
      if (!d->is_dimension(HXL3_SYMMETRIC) || !has_sides(*d)) continue;
      const HXL3_dir_3d normal = d->symmetry_plane()->geometry->direction();
      for (HXL3_g_node* image : {d->given_g_node_1(), d->given_g_node_2()}) {
        HXL3_g_node* body = HXL3_free_body_of(*image);
        HXL3_set_g_node* set = body ? body->as_set_g_node() : nullptr;
        if (!set || !turned.insert(set).second) continue;
        const HXL3_dir_3d direction = image->geometry->direction();
        set->geometry->apply_current(HXL3_transform_3d::align_about(
            set->centroid(), direction, dot(direction, normal) < 0 ? -normal : normal));
      }
    }
    if (turned.empty()) return false;
    let_members_follow();
    read_sides();
    return descend_repeatedly();
  }

  // Each of the few that don't hold may be meant on its other side, whatever the others are.
  bool descend_on_other_sides() {
    constexpr std::size_t most = 4;
    go_to_start();
    is_as_inferred_ = false;
    read_sides();
    descend(linked_, true, once_);
    std::vector<HXL3_d_node*> unmet;
    for (HXL3_d_node* d : linked_.constraints)
      if (has_sides(*d) && !d->is_dimension(HXL3_SYMMETRIC) && !d->is_met_as_given() &&
          !HXL3_free_bodies_at(*d).empty())
        unmet.push_back(d);
    std::ranges::sort(unmet, std::ranges::greater(), [this](const HXL3_d_node* d) { return errors_[d]; });
    unmet.resize(std::min(unmet.size(), most));
    go_to_start();
    read_sides();
    // In this order, each choice differs from the last one in a single side.
    std::vector<char> is_across(unmet.size());
    for (unsigned i = 1; i < 1u << unmet.size(); ++i) {
      const int next = std::countr_zero(i);
      go_back();
      is_across[next] = !is_across[next];
      read_side_from(*unmet[next], is_across[next]);
      if (descend(linked_, true, once_)) return true;
    }
    return false;
  }
  // As if it were there.
  void read_side_from(HXL3_d_node& d, bool is_across) {
    HXL3_g_node& body = *HXL3_free_bodies_at(d).front();
    const HXL3_kept_places here(body);
    if (is_across) body.geometry->apply_current(HXL3_transform_3d::translation_by(way_across(d, body)));
    let_members_follow();
    HXL3_read_sides(d);
    here.put_back();
    let_members_follow();
  }

  // How many descents have ended as far from a solution as the last one.
  std::ptrdiff_t note_misfit() {
    constexpr double same = 1e-2;
    misfits_.push_back(misfit_);
    return std::ranges::count_if(
        misfits_, [this](double known) { return std::abs(known - misfit_) <= same * misfit_; });
  }

  // --- From where one of them is somewhere else ---

  // Most start near a place of theirs, and one of those that are pulled at where they get stuck lies on a
  // wrong side or looks the wrong way. Every other time all go first where they hold without that pull.
  // Mostly the first ten tell, but not always: how often they end as far from a place says little. Goes on
  // until so many have been thrown.
  bool throw_one_by_one(int most) {
    is_thrown_ = true;
    bool is_found = thrown_ == 0 && find_first_pulls();
    for (; thrown_ < most && !is_found && !pulls_.empty(); ++thrown_) {
      flat_ = thrown_ % 4 < 2 ? decltype(flat_)() : laid_;
      const double which = random_.uniform() * static_cast<double>(pulls_.size());
      const auto [by, at] = pulls_[static_cast<std::size_t>(which)];
      go_to_start();
      throw_somewhere(*at);
      let_members_follow();
      read_sides();
      if (thrown_ % 2 == 1) {
        left_out_ = by;
        descend(linked_, true, HXL3_descend_hastily);
        left_out_ = nullptr;
        read_sides();
      }
      is_found = descend(linked_, true, HXL3_descend_hastily);
      if (std::vector<pull> next = find_pulls(); !next.empty()) pulls_ = std::move(next);
    }
    is_thrown_ = false;
    if (!is_found) flat_.clear();
    return is_found;
  }
  // True when it has found a place on the way.
  bool find_first_pulls() {
    constexpr double nearly = 1e-3;
    go_to_start();
    is_as_inferred_ = false;
    read_sides();
    bool is_found = descend(linked_, true, HXL3_descend_hastily);
    // Where little tells one direction from another, it goes on for long.
    if (!is_found && std::sqrt(misfit_) < nearly * size_) is_found = descend(linked_, true, HXL3_iterate);
    pulls_ = find_pulls();
    return is_found;
  }
  struct pull {
    HXL3_d_node* by;
    HXL3_g_node* at;
  };
  // Where the last descent got stuck.
  std::vector<pull> find_pulls() {
    constexpr double clearly = 1e-3;
    double greatest = 0.0;
    for (const auto& [v, error] : errors_) greatest = std::max(greatest, error);
    std::vector<pull> found;
    for (HXL3_d_node* d : linked_.constraints)
      if (errors_[d] >= clearly * greatest)
        for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
          if (std::ranges::count(linked_.bodies, body) > 0) found.push_back({d, body});
    return found;
  }
  // Across what it is held from, or not.
  void throw_somewhere(HXL3_g_node& body) {
    constexpr double beside = 0.3;
    const auto any = [this] { return 2.0 * random_.uniform() - 1.0; };
    const HXL3_vec_3d centre = middle_of(body);
    HXL3_vec_3d shift = beside * size_ * HXL3_vec_3d(any(), any(), any());
    for (HXL3_d_node* d : linked_.constraints)
      if (std::ranges::count(HXL3_free_bodies_at(*d), &body) > 0 && any() > 0.0)
        shift += way_across(*d, body);
    const double angle = std::numbers::pi * any();
    const HXL3_dir_3d axis = unit(HXL3_vec_3d(any(), any(), any()));
    body.geometry->apply_current(
        HXL3_transform_3d::rotation_about(centre, axis, std::sin(angle), std::cos(angle)));
    body.geometry->apply_current(HXL3_transform_3d::translation_by(shift));
  }

  // --- One body after the other ---

  // From far off, all bodies together seldom find the way, and none is turned over.
  bool assemble() {
    if (linked_.constraints.size() > HXL3_many_for_a_search) return false;
    go_to_start();
    is_as_inferred_ = false;
    attempts_left_ = 60;
    HXL3_linked_bodies asked = linked_;  // for what is asked so far
    std::erase_if(asked.constraints, [](const HXL3_d_node* d) { return d->variable_link; });
    const std::vector<HXL3_linked_bodies> order = HXL3_order_by_ties(asked);
    return place_next(order, {});
  }

  // Beside those that have a place. It has several places there, and the first may leave none for the others.
  bool place_next(std::span<const HXL3_linked_bodies> next, HXL3_linked_bodies placed) {
    if (next.empty()) return linked_.hold() || (!linked_.numbers.empty() && descend(linked_, true, once_));
    const HXL3_linked_bodies& alone = next.front();
    placed.add(alone);
    if (alone.constraints.empty()) return place_next(next.subspan(1), placed);

    const HXL3_kept_places start(placed);
    std::vector<HXL3_transform_3d> found;
    HXL3_g_node& body = *alone.bodies.front();
    const auto is_known = [&body](const HXL3_transform_3d& known) {
      return (body.geometry->current_transform() * known.inverse()).is_identity();
    };
    for (const HXL3_transform_3d& motion : ways_round(body, alone.constraints)) {
      if (attempts_left_-- <= 0) break;
      start.put_back();
      body.geometry->apply_current(motion);
      let_members_follow();
      for (HXL3_d_node* d : alone.constraints) HXL3_read_sides(*d);
      if ((!descend(alone, true, once_) && (placed.bodies.size() == 1 || !descend(placed, true, once_))) ||
          std::ranges::any_of(found, is_known))
        continue;
      found.push_back(body.geometry->current_transform());
      if (place_next(next.subspan(1), placed)) return true;
    }
    return false;
  }

  static HXL3_vec_3d middle_of(HXL3_g_node& body) {
    const HXL3_set_g_node* set = body.as_set_g_node();
    return set ? set->centroid() : body.geometry->position();
  }
  // That of the body first.
  static std::pair<const HXL3_geometry*, const HXL3_geometry*> ends_from(const HXL3_d_node& d,
                                                                         const HXL3_g_node& body) {
    const HXL3_geometry *end1 = d.given_g_node_1()->geometry.get(),
                        *end2 = d.given_g_node_2()->geometry.get();
    return HXL3_free_body_of(*d.given_g_node_1()) == &body ? std::pair(end1, end2) : std::pair(end2, end1);
  }
  // To the other side of what it is held from: of a plane to its back, and out of what is round or into it.
  static HXL3_vec_3d way_across(const HXL3_d_node& d, HXL3_g_node& body) {
    const auto [own, other] = ends_from(d, body);
    const HXL3_vec_3d way = own->is_plane()
                                ? other->position() - own->closest_point_to(other->position(), true)
                                : other->closest_point_to(own->position(), true) - own->position();
    const double around = own->radius_or_none() + other->radius_or_none(), apart = length(way);
    if (own->is_plane() || other->is_plane() || around == 0.0) return 2.0 * way;
    return apart < around ? -2.0 * around * unit_or(way, HXL3_dir_3d::x_axis()) : way;
  }
  // To where it may find another place: across what it is held from, or turned over.
  std::vector<HXL3_transform_3d> ways_round(HXL3_g_node& body,
                                            const std::vector<HXL3_d_node*>& constraints) const {
    const HXL3_vec_3d centre = middle_of(body);
    std::vector<HXL3_transform_3d> ways{{}};
    for (const HXL3_d_node* d : constraints)
      if (!d->is_purely_angular()) ways.push_back(HXL3_transform_3d::translation_by(way_across(*d, body)));
    if (body.as_set_g_node() || body.geometry->has_direction())
      for (const rotation& by : rotations_)
        ways.push_back(HXL3_transform_3d::rotation_about(centre, by.axis, by.sine, by.cosine));
    return ways;
  }

  // --- Where everything starts ---

  void go_to_start() {
    sides_.restore();
    go_back();
  }
  void go_back() {  // with the sides that were chosen
    if (is_from_here_)
      places_.put_back();
    else
      places_.undo_step();
    for (HXL3_g_node* body : linked_.bodies)
      if (!is_from_here_ && body->move_record) body->apply_move_record();
    let_members_follow();
  }
  void let_members_follow() { HXL3_let_members_follow(linked_.bodies); }
  void read_sides() {
    for (HXL3_d_node* d : linked_.constraints) HXL3_read_sides(*d);
  }

  // All constraints together may have told that two directions can't look as they do.
  static bool is_inferred(const HXL3_d_node* d) {
    const HXL3_g_node& g1 = *d->given_g_node_1();
    return g1.geometry->geometry_mark() != 0 && g1.is_parallel(*d->given_g_node_2());
  }
  HXL3_alignment sense_of(const HXL3_d_node& d) const {
    const HXL3_g_node &g1 = *d.given_g_node_1(), &g2 = *d.given_g_node_2();
    if (!is_as_inferred_ || !is_inferred(&d)) return HXL3_current_alignment(g1, g2, HXL3_PARALLEL);
    return g1.same_geometry_mark(g2) ? HXL3_ALIGNMENT_ALIGN : HXL3_ALIGNMENT_ANTI_ALIGN;
  }

  bool descend(bool with_sides) {
    const bool is_patient = !std::exchange(has_descended_, true) ? !is_from_here_ : !is_brief_;
    return descend(linked_, with_sides, is_patient ? HXL3_iterate : once_);
  }
  bool descend(const HXL3_linked_bodies& moving, bool with_sides, const iteration& iterate) {
    HXL3_stated_constraints stated;
    for (HXL3_d_node* d : moving.constraints) {
      if (d->is_dimension(HXL3_EQUAL_RADIUS) && !moving.radii) continue;  // the radii say that
      if (d == left_out_) continue;
      const HXL3_alignment sense = sense_of(*d);
      const bool is_stated = with_sides || !has_sides(*d);
      const bool lies_flat = flat_.contains(d);
      if (is_stated)
        stated.state(*d, sense, lies_flat);
      else
        stated.state_directions(*d, sense, lies_flat);
    }
    if (!moving.radii)
      for (HXL3_g_node* body : moving.bodies) stated.state_radii(*body);
    for (HXL3_r_node* r : moving.radii.value_or(std::vector<HXL3_r_node*>()))
      if (std::ranges::count(moving.bodies, HXL3_free_body_of(r->given_g_node())) > 0)
        stated.state_as_it_is(*r);
    for (HXL3_e_node* e : moving.equations) stated.state_as_it_is(*e);
    HXL3_iteration_end end;
    {
      // Else what can't lie at its distance would hold nearly, ever further off and ever less tilted.
      constexpr double firm = 30.0;
      HXL3_equation_system system(is_thrown_ ? firm * size_ : size_);
      for (HXL3_g_node* body : moving.bodies) system.add_unknown(*body);
      for (HXL3_equal_size* radius : stated.common_radii()) system.add_unknown(*radius);
      for (HXL3_variable_g_node* variable : moving.numbers) system.add_unknown(*variable);
      HXL3_add_rows(system, stated.nodes());
      HXL3_add_rows(system, held_members_of(moving));
      HXL3_normal_equations normal(system);
      end = iterate(system, normal);
      if (end == HXL3_iteration_end::solved && !HXL3_keep_radii(system, normal))
        end = HXL3_iteration_end::stuck;
      errors_.clear();
      misfit_ = 0.0;
      for (const HXL3_equation_system::equation& equation : system.equations()) {
        misfit_ += equation.residual * equation.residual;
        HXL3_v_node& statement = equation.row->constraint();
        if (std::ranges::count(held_members_.nodes(), &statement) > 0) continue;
        double& error = errors_[stated.original(statement)];
        error = std::max(error, std::abs(equation.residual));
      }
      if (end != HXL3_iteration_end::undefined) system.commit();
    }
    let_members_follow();
    return with_sides && end == HXL3_iteration_end::solved && moving.hold() &&
           std::ranges::none_of(moving.constraints, has_placed_part_turned_over);
  }

  std::vector<HXL3_v_node*> held_members_of(const HXL3_linked_bodies& moving) const {
    std::vector<HXL3_v_node*> held;
    std::ranges::copy_if(held_members_.nodes(), std::back_inserter(held), [&moving](HXL3_v_node* v) {
      return std::ranges::count(moving.bodies, v->as_d_node()->given_g_node_1()->rigid_set()) > 0;
    });
    return held;
  }

  const HXL3_linked_bodies& linked_;
  const HXL3_whole_bodies whole_;
  const double size_;
  const bool is_from_here_;
  const bool is_brief_;  // where there may be no place
  const bool looks_only_first_;
  const HXL3_kept_places places_;
  bool is_too_far_ = false;     // a distance, for all that leads from one end of it to the other
  bool has_descended_ = false;  // the first time it takes long where they may have been drawn nearly right
  const iteration once_ = is_brief_ ? HXL3_descend_briefly : HXL3_descend;
  HXL3_kept_sides sides_;
  // Between points there are no sides, and nothing looks one way or the other.
  const bool has_choices_ = !std::ranges::all_of(linked_.constraints, is_between_points);
  bool is_as_inferred_ = true;
  std::unordered_set<HXL3_d_node*> flat_;                  // said to be so
  std::unordered_set<HXL3_d_node*> laid_;                  // that are so for every other pair of throws
  HXL3_stated_constraints held_members_;                   // of free sets, which can only turn about them
  const HXL3_d_node* left_out_ = nullptr;                  // of a descent
  bool is_thrown_ = false;                                 // one of them, anywhere
  std::unordered_map<const HXL3_v_node*, double> errors_;  // where the last descent has ended
  double misfit_ = 0.0;
  std::vector<double> misfits_;  // of all that got stuck
  std::vector<pull> pulls_;      // where the last one that was thrown got stuck
  int thrown_ = 0;
  HXL3_random random_;
  const std::vector<rotation> rotations_ = spread_rotations();
  int attempts_left_ = 0;  // to place a body beside others
};

}  // namespace

bool HXL3_search_joint_place(const HXL3_linked_bodies& linked, HXL3_look descents) {
  return joint_search(linked, joint_search::from::start, descents).run();
}

bool HXL3_find_joint_place(const HXL3_linked_bodies& linked, HXL3_look descents) {
  return joint_search(linked, joint_search::from::here, descents).run();
}

bool HXL3_find_place_in_line(const HXL3_linked_bodies& linked) {
  return joint_search(linked, joint_search::from::here).line_up();
}

bool HXL3_search_nearer_place(const HXL3_linked_bodies& linked) {
  return joint_search(linked, joint_search::from::start).move_least() ||
         joint_search(linked, joint_search::from::start).find_nearer();
}

bool HXL3_come_back(const HXL3_linked_bodies& linked) {
  constexpr double far = 2.0, nearer = 0.5;  // in sizes, and of the way
  const auto way = [&linked] { return linked.greatest_motion(0.0); };
  const double gone = way(), size = linked.size();
  if (gone <= HXL3_linear_resolution() || size > (2.0 + 1.0 / far) * gone) return false;
  const HXL3_kept_places found(linked);
  linked.slide_back();
  if (std::min(gone, size) > far * linked.size() &&
      gone > far * joint_search(linked, joint_search::from::start).greatest_error()) {
    if (joint_search(linked, joint_search::from::start).settle_here() && way() < nearer * gone) return true;
    found.put_back();
    linked.slide_back();
    if (linked.constraints.size() <= few && joint_search(linked, joint_search::from::here).run() &&
        way() < nearer * gone)
      return true;
  }
  found.put_back();
  return false;
}
