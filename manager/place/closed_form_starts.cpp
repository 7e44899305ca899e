#include "place/closed_form_starts.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <tuple>
#include <vector>

#include "closed_forms/closed_form.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "place/constraint_sides.h"
#include "place/open_sides.h"
#include "place/turned_over.h"

namespace {

class closed_form_starts {
 public:
  closed_form_starts(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints)
      : body_(body),
        alone_{{&body}, {constraints.begin(), constraints.end()}},
        size_(alone_.size_without_walls()),
        start_(alone_) {}

  bool solve() {
    HXL3_trial solution(alone_);
    const std::vector<HXL3_transform_3d> turns = find_turns();
    solve_from({});
    if (takes_equations_ && !nearest_) return false;
    for (const HXL3_d_node* d : alone_.constraints) solve_from({}, d);
    for (const HXL3_transform_3d& turn : turns) solve_from(turn);
    if (!nearest_ && !is_overconstrained())  // else it is mostly infeasible
      for (const HXL3_d_node* d : alone_.constraints)
        for (const HXL3_transform_3d& turn : turns) solve_from(turn, d);
    if (!nearest_) return false;
    nearest_->put_back();
    return solution.keep(true);
  }

 private:
  // Rotations by right angles, about axes that change its direction.
  std::vector<HXL3_transform_3d> find_turns() const {
    constexpr double quarter = 0.5 * std::numbers::pi;
    const HXL3_geometry& g = *body_.geometry;
    const int rotational_dof = body_.as_set_g_node() ? 3 : g.n_dof() - g.n_position_dof();
    if (rotational_dof == 0) return {};
    const HXL3_main_axes& of_faces = HXL3_current_graph().reference_axes;
    std::vector<HXL3_dir_3d> axes(of_faces.axes().begin(), of_faces.axes().end());
    if (rotational_dof < 3 && g.has_direction()) axes[0] = g.direction();
    if (rotational_dof < 3 || !of_faces.are_known()) complete_frame(axes[0], axes[1], axes[2]);
    if (rotational_dof < 3) axes.erase(axes.begin());
    std::vector<HXL3_transform_3d> turns;
    for (const HXL3_dir_3d& axis : axes)
      for (const double angle : {quarter, -quarter, 2.0 * quarter})
        turns.push_back(
            HXL3_transform_3d::rotation_about(body_.centroid(), axis, std::sin(angle), std::cos(angle)));
    return turns;
  }

  bool is_overconstrained() const {
    int left = body_.free_dof();
    for (const HXL3_d_node* d : alone_.constraints) left -= d->dof();
    return left < 0;
  }

  void solve_from(const HXL3_transform_3d& turn, const HXL3_d_node* across = nullptr) {
    if (across && !HXL3_has_sides(*across)) return;
    start_.put_back();
    body_.geometry->apply_current(turn);
    if (across)
      body_.geometry->apply_current(
          HXL3_transform_3d::translation_by(HXL3_translation_across(*across, body_)));
    // A start beyond the nearest solution so far mostly leads to no nearer one.
    if (nearest_ && motion() > std::get<1>(least_)) return;
    HXL3_let_members_follow(alone_.bodies);
    for (HXL3_d_node* d : alone_.constraints) HXL3_read_sides(*d);
    HXL3_assume_open_sides(alone_.constraints);
    if (!solve_from_here() || start_.sides.find_changed().empty()) return;
    // On the sides of this solution there may be a nearer one.
    start_.places.put_back();
    solve_from_here();
  }

  // Returns whether there is a solution, and stores the nearest one.
  bool solve_from_here() {
    // A body may be loose here, so it takes the nearest solution.
    const std::optional<HXL3_placed> found = HXL3_place_in_closed_form(body_, alone_.constraints, true, true);
    takes_equations_ = !found;
    if (found != HXL3_placed::there) return false;
    slide_back();
    HXL3_assume_open_sides(alone_.constraints);  // a plane that has turned over has another side
    if (!alone_.hold() || HXL3_have_turned_over_for_value(alone_.constraints)) return false;
    const std::tuple measure(HXL3_have_turned_over_for_value(alone_.constraints, false), motion());
    const auto& [turns_over, farthest] =
        least_;  // rounding errors mustn't choose between two equally near ones
    if (nearest_ && measure >= std::tuple(turns_over, (1.0 - HXL3_negligible) * farthest)) return true;
    least_ = measure;
    nearest_.emplace(alone_);
    return true;
  }
  // Undoes translations that its shape doesn't show, such as that of a line along itself.
  void slide_back() {
    HXL3_geometry& g = *body_.geometry;
    const HXL3_vec_3d now = body_.centroid(), before = g.current_transform().inverse().apply_to_point(now);
    g.apply_current(HXL3_transform_3d::translation_by(body_.invariant_part(before - now, g.direction())));
  }
  double motion() const { return HXL3_total_motion(alone_.bodies, size_); }

  HXL3_g_node& body_;
  const HXL3_linked_bodies alone_;
  const double size_;
  const HXL3_kept_state start_;
  bool takes_equations_ = false;  // no closed form applies
  std::optional<HXL3_kept_state> nearest_;
  std::tuple<bool, double>
      least_;  // of the nearest solution: whether it turns over for a value, and its motion
};

}  // namespace

bool HXL3_has_closed_form_starts(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints) {
  const auto ends_on_curve = [](const HXL3_g_node* end) { return end->n_parameters() == 1; };
  return !HXL3_has_fixed_member(&body) && std::ranges::none_of(constraints, [&](HXL3_d_node* d) {
    return HXL3_free_bodies_at(*d).size() > 1 || std::ranges::any_of(d->ends(), ends_on_curve);
  });
}

bool HXL3_solve_from_several_starts(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints) {
  return HXL3_has_closed_form_starts(body, constraints) && closed_form_starts(body, constraints).solve();
}
