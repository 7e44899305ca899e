#include "judge/joint_loop.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <utility>

#include "foundation/thresholds.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "numeric/subdiagram.h"
#include "preproc/joint.h"

namespace {

// Another way in which two bodies can hold each other by their faces and axes: turned over, or on the other
// side.
class other_side {
 public:
  other_side(const HXL3_joint_link& link, std::span<HXL3_d_node* const> constraints, double size)
      : size_(size) {
    std::vector<HXL3_dir_3d> directions, with_sense;
    for (const HXL3_d_node* d : constraints) {
      const bool is_first = HXL3_free_body_of(*d->g_node_1()) == &link.moved();
      const HXL3_g_node &own = *(is_first ? d->g_node_1() : d->g_node_2()),
                        &other = *(is_first ? d->g_node_2() : d->g_node_1());
      ends_.push_back({d, own.geometry.get(), other.geometry.get()});
      if (!own.geometry->has_direction()) continue;
      directions.push_back(own.geometry->direction());
      if (d->dimension_data()->alignment()) with_sense.push_back(own.geometry->direction());
    }
    find_axes(directions, with_sense);
  }

  // Chosen by chance, since there may be many. No motion where what was chosen doesn't go together.
  HXL3_transform_3d any(HXL3_random& random, bool may_turn_over) {
    const std::size_t chosen =
        may_turn_over ? static_cast<std::size_t>(random.next()) % (axes_.size() + 1) : axes_.size();
    const HXL3_transform_3d turn =
        chosen == axes_.size()
            ? HXL3_transform_3d()
            : HXL3_transform_3d::rotation_about(ends_.front().own->position(), axes_[chosen], 0.0, -1.0);
    told_.clear();
    shift_ = {};
    bool fits = true;
    for (const auto& [d, own, other] : ends_) {
      if (d->is_purely_angular()) continue;
      const HXL3_vec_3d at = own->position(), back = at - turn.apply_to_point(at);
      if (own->is_plane()) {
        const HXL3_dir_3d normal = own->direction();
        const double through = 2.0 * dot(other->position() - at, normal);
        fits &= tell(normal, dot(back, normal) + (random.uniform() < HXL3_clearly_less ? through : 0.0));
        continue;
      }
      const HXL3_g_node_type centre =
          d->is_dimension(HXL3_CONCENTRIC) ? own->centre_kind() : own->surface_centre_kind();
      for (HXL3_vec_3d along : {HXL3_vec_3d(1, 0, 0), HXL3_vec_3d(0, 1, 0), HXL3_vec_3d(0, 0, 1)}) {
        if (centre == HXL3_g_node_type::line) along -= dot(along, own->direction()) * own->direction();
        fits &= tell(along, dot(back, along));
      }
    }
    return fits ? HXL3_transform_3d::translation_by(shift_) * turn : HXL3_transform_3d();
  }

 private:
  // What turns half round these leaves all directions, but for their sense where nobody asks for that.
  void find_axes(std::span<const HXL3_dir_3d> directions, std::span<const HXL3_dir_3d> with_sense) {
    const auto add = [&](const HXL3_dir_3d& axis) {
      const auto stays = [&axis](const HXL3_dir_3d& each) {
        return parallel(each, axis) || perpendicular(each, axis);
      };
      const auto is_it = [&axis](const HXL3_dir_3d& each) { return parallel(each, axis); };
      if (std::ranges::none_of(axes_, is_it) && std::ranges::all_of(directions, stays) &&
          std::ranges::all_of(with_sense, is_it))
        axes_.push_back(axis);
    };
    for (const HXL3_dir_3d& each : directions) {
      add(each);
      HXL3_dir_3d across;
      if (normalise(cross(directions.front(), each), across) > HXL3_hardly_any) add(across);
    }
    if (axes_.size() == 1) add(any_perpendicular(axes_.front()));
  }
  // How far it has to be shifted along a direction. False when others have told something else.
  bool tell(HXL3_vec_3d along, double way) {
    way -= dot(along, shift_);
    for (const HXL3_vec_3d& each : told_) along -= dot(along, each) * each;
    const double rest = length(along);
    if (rest < HXL3_hardly_any) return std::abs(way) < HXL3_hardly_any * size_;
    told_.push_back(1.0 / rest * along);
    shift_ += way / rest * told_.back();
    return true;
  }

  struct end {
    const HXL3_d_node* d;
    const HXL3_geometry *own, *other;
  };
  const double size_;
  std::vector<end> ends_;
  std::vector<HXL3_dir_3d> axes_;
  std::vector<HXL3_vec_3d> told_;
  HXL3_vec_3d shift_;
};

}  // namespace

HXL3_joint_loop::HXL3_joint_loop(HXL3_d_node& last, std::vector<HXL3_joint_link> row, double size)
    : last_(last), row_(std::move(row)), size_(size) {
  alone_.bodies.push_back(row_.back().to);
  alone_.constraints.push_back(&last);
  centre_ = row_.back().to->centroid();
}

std::vector<HXL3_v_node*> HXL3_joint_loop::others() const {
  std::vector<HXL3_v_node*> all;
  for (const HXL3_joint_link& each : row_)
    all.insert(all.end(), each.constraints.begin(), each.constraints.end());
  return all;
}

// Whether shifts alone lead there is known without a search. Else the numbers of starts are chosen by trying:
// with fewer, places are missed that a search for all bodies finds.
bool HXL3_joint_loop::closes(const std::vector<HXL3_v_node*>& others, look how_far) {
  constexpr int beside = 3, plain = 6, on_other_sides = 46;
  joints_.clear();
  std::vector<joint> slides;
  std::vector<std::vector<HXL3_d_node*>> held_by;
  bool do_turn = false;
  for (const HXL3_joint_link& each : row_) {
    std::vector<HXL3_d_node*>& own = held_by.emplace_back();
    std::ranges::copy_if(each.constraints, std::back_inserter(own), [&others](const HXL3_d_node* d) {
      return std::ranges::find(others, d) != others.end();
    });
    const HXL3_motion_space space = *each.find_motions(own, centre_, size_);
    if (space.freedoms() == 6) return true;
    do_turn |= space.translations().freedoms() < space.freedoms();
    joints_.push_back({space.basis(), {}});
    slides.push_back({space.translations().basis(), {}});
  }
  if (how_far != look::near_by && !do_turn) return true;
  // Shifts alone lead straight to what is far away, where turns would lead astray.
  joints_.swap(slides);
  if (closes_from_here(true)) return true;
  joints_.swap(slides);
  if (closes_from_here(true)) return true;
  // Where all may turn over, each further joint has two more ways to stand.
  const int further = last_.has_value() ? 0 : std::clamp(static_cast<int>(row_.size()) - 3, 0, 2);
  const int starts = how_far == look::near_by ? plain : on_other_sides << further;
  constexpr double a_little = 0.1, half_a_turn = 3.0;
  for (int start = 1; start < starts; ++start) {
    start_by_chance(held_by, start < beside ? a_little : half_a_turn, start >= plain);
    if (closes_from_here(false, start >= beside && how_far == look::near_by)) return true;
  }
  return false;
}

// For a value, who is held fast stays on its side. Only parts that come in for the first time may have been
// drawn upside down, and who is loose turns over for a new constraint on it. For a new one without a value,
// all may.
void HXL3_joint_loop::start_by_chance(const std::vector<std::vector<HXL3_d_node*>>& held_by, double farthest,
                                      bool on_other_sides) {
  const auto is_new = [](const HXL3_g_node* body) { return body && body->status.is_new(); };
  const bool is_last_new = !last_.has_held && !last_.is_corrected;
  for (std::size_t i = 0; i < row_.size(); ++i) {
    HXL3_small_motion any;
    for (const HXL3_small_motion& way : joints_[i].ways)
      any = any + farthest * size_ * (2.0 * random_.uniform() - 1.0) * way;
    joints_[i].gone = HXL3_go_along(any, centre_, size_);
    if (!on_other_sides || (last_.has_value() && joints_[i].ways.empty())) continue;
    const bool turns_end_alone = i + 1 == row_.size() || (i == 0 && row_[i].from);
    const bool may_turn_over = (is_last_new && (turns_end_alone || !last_.has_value())) ||
                               is_new(row_[i].from) || is_new(row_[i].to);
    const HXL3_transform_3d there = other_side(row_[i], held_by[i], size_).any(random_, may_turn_over);
    joints_[i].gone = joints_[i].gone * (row_[i].to ? there : there.inverse());
  }
}

HXL3_transform_3d HXL3_joint_loop::way_of_last() const {
  HXL3_transform_3d all;
  for (const joint& each : joints_) all = all * each.gone;
  return all;
}

// By damped steps of Newton's method (Levenberg 1944). True also where it can't tell.
bool HXL3_joint_loop::closes_from_here(bool is_as_drawn, bool keeps_sides) {
  constexpr int most_in_vain = 8;
  constexpr double least_gain = 0.05, first_damping = 1e-3, by = 8.0;
  const HXL3_trial only_a_look(alone_);
  HXL3_g_node& body = *alone_.bodies.front();
  const HXL3_transform_3d first = way_of_last();
  if (!is_as_drawn) {
    body.geometry->apply_current(first);
    HXL3_let_members_follow(alone_.bodies);
    if (!keeps_sides) only_a_look.before.sides.update();
  }
  HXL3_subdiagram system(size_);
  system.add_mover(body, HXL3_g_node_type::set);
  HXL3_v_node* const row = &last_;
  HXL3_build_rows_as_drawn(system, {&row, 1});
  if (system.unknown_count() != columns || system.equations().empty() ||
      system.equations().size() > most_equations)
    return true;  // it may end anywhere on a curve
  HXL3_subdiagram_state places;
  system.save(places);
  const HXL3_vec_3d start = places.movers.front().body.start;
  const HXL3_transform_3d back = first.inverse();

  column errors{};
  constexpr double none = std::numeric_limits<double>::infinity();
  double damping = first_damping, before = none, missing = none;
  std::vector<joint> best = joints_;
  for (int in_vain = 0; in_vain < most_in_vain;) {
    const HXL3_transform_3d now = way_of_last() * back;
    places.movers.front().body = {start, now.apply_to_point(start), now.rotation};
    system.restore(places);
    if (!system.evaluate()) return true;
    const double error = HXL3_greatest_error(system);
    if (error <= HXL3_rounding_error()) return true;
    double square = 0.0;
    for (const HXL3_subdiagram::equation& each : system.equations()) square += each.residual * each.residual;
    if (square < before) {
      // From far away it comes no nearer than rounding allows.
      if (square > (1.0 - least_gain) * before) return error <= 1.0;
      before = square;
      missing = error;
      best = joints_;
      damping /= by;
      for (std::size_t i = 0; i < system.equations().size(); ++i) errors[i] = system.equations()[i].residual;
      read_slopes(system);
    } else if (before == none) {
      return true;  // it is too far off for numbers
    } else {
      joints_ = best;
      if (missing <= 1.0) return true;  // only rounding is left
      damping *= by * by;
      ++in_vain;
    }
    take_step(errors, damping);
  }
  return false;
}

// What each way of each joint does to the last body, and so to the equations.
void HXL3_joint_loop::read_slopes(HXL3_subdiagram& system) {
  slopes_.clear();
  const HXL3_body& body = system.entry(*alone_.bodies.front()).body;
  HXL3_transform_3d before;
  for (const joint& each : joints_) {
    for (const HXL3_small_motion& way : each.ways) {
      const HXL3_vec_3d turn = before.apply_to_vector(1.0 / size_ * way.turn);
      const HXL3_vec_3d shift =
          before.apply_to_vector(way.shift) + cross(turn, body.pivot() - before.apply_to_point(centre_));
      std::array<double, columns> step{};
      for (const HXL3_body::freedom& f : body)
        step[f.column] = dot(f.is_turn() ? turn : shift, f.axis) / dot(f.axis, f.axis);
      column& slope = slopes_.emplace_back();
      for (std::size_t i = 0; i < system.equations().size(); ++i)
        slope[i] = system.equations()[i].change_by(step);
    }
    before = before * each.gone;
  }
}

// The shortest one that takes the errors away, but for the damping. Cholesky's method finds it, since there
// are mostly more ways than equations.
void HXL3_joint_loop::take_step(const column& errors, double damping) {
  std::array<column, most_equations> square{};
  for (const column& slope : slopes_)
    for (int i = 0; i < most_equations; ++i)
      for (int k = 0; k <= i; ++k) square[i][k] += slope[i] * slope[k];
  column pull = errors;
  for (int i = 0; i < most_equations; ++i) {
    square[i][i] += damping * square[i][i] + HXL3_only_rounding;
    for (int k = 0; k <= i; ++k) {
      for (int j = 0; j < k; ++j) square[i][k] -= square[i][j] * square[k][j];
      if (k == i) break;
      square[i][k] /= square[k][k];
      pull[i] -= square[i][k] * pull[k];
    }
    square[i][i] = std::sqrt(std::max(square[i][i], HXL3_only_rounding * HXL3_only_rounding));
    pull[i] /= square[i][i];
  }
  for (int i = most_equations - 1; i >= 0; --i) {
    for (int k = i + 1; k < most_equations; ++k) pull[i] -= square[k][i] * pull[k];
    pull[i] /= square[i][i];
  }
  std::size_t next = 0;
  for (joint& each : joints_) {
    HXL3_small_motion step;
    for (const HXL3_small_motion& way : each.ways) {
      const column& slope = slopes_[next++];
      double way_gone = 0.0;
      for (int i = 0; i < most_equations; ++i) way_gone -= slope[i] * pull[i];
      step = step + way_gone * way;
    }
    const double turned = length(step.turn) / size_;
    if (turned > 1.0) step = 1.0 / turned * step;
    each.gone = HXL3_go_along(step, centre_, size_) * each.gone;
  }
}

void HXL3_joint_loop::go_there() const {
  std::vector<HXL3_transform_3d> ways{{}};
  HXL3_transform_3d back;
  for (std::size_t i = 0; i < row_.size(); ++i) {
    ways.push_back(ways.back() * joints_[i].gone);
    if (!row_[i].to) back = ways.back().inverse();
  }
  std::vector<HXL3_g_node*> bodies{row_.front().from};
  for (const HXL3_joint_link& each : row_) bodies.push_back(each.to);
  for (std::size_t i = 0; i < bodies.size(); ++i)
    if (bodies[i]) bodies[i]->geometry->apply_current(back * ways[i]);
  std::erase(bodies, nullptr);
  HXL3_let_members_follow(bodies);
}
