#include "place/side_assignment.h"

#include <algorithm>
#include <functional>
#include <span>
#include <utility>
#include <vector>

#include "place/constraint_sides.h"
#include "place/joint_solver.h"
#include "place/start_descents.h"

namespace {

class side_assignment {
 public:
  explicit side_assignment(HXL3_joint_solver& solver)
      : solver_(solver), open_(solver.options.open_sides), parallel_(solver.options.parallel) {}

  // Constraints without sides are solved first. A constraint that holds on neither side is tried again in the
  // next round, where constraints that are satisfied by then may change their sides for it. The search ends
  // with a round that assigns no side.
  bool run() {
    std::vector<HXL3_d_node*> unassigned = solver_.constraints_with_sides();
    if (unassigned.empty()) return false;
    solver_.go_to_start();
    HXL3_take_leaning_as_parallel(solver_);
    open_.insert(unassigned.begin(), unassigned.end());
    bool has_progress = solver_.solve();
    for (bool is_first = true; has_progress && !unassigned.empty(); is_first = false) {
      const std::vector<HXL3_d_node*> next = std::exchange(unassigned, {});
      assign(next, unassigned, !is_first);
      has_progress = is_first || unassigned.size() < next.size();
    }
    open_.clear();
    parallel_.clear();
    return has_progress;
  }

 private:
  // By bisection, since most constraints hold on their present sides.
  void assign(std::span<HXL3_d_node* const> next, std::vector<HXL3_d_node*>& unassigned,
              bool may_earlier_change) {
    for (const HXL3_d_node* d : next) open_.erase(d);
    const bool is_single = next.size() == 1;
    if (hold_on_present_sides(next) || (is_single && find_other_side(*next.front())) ||
        (is_single && may_earlier_change && change_earlier_side()))
      return;
    open_.insert(next.begin(), next.end());
    if (is_single) return unassigned.push_back(next.front());
    assign(next.first(next.size() / 2), unassigned, may_earlier_change);
    assign(next.subspan(next.size() / 2), unassigned, may_earlier_change);
  }

  bool hold_on_present_sides(std::span<HXL3_d_node* const> next) {
    HXL3_trial together(solver_.linked);
    for (HXL3_d_node* d : next) HXL3_read_sides(*d);
    return together.keep(solver_.solve());
  }

  // Tries the other side, and then both sides with parallel axes instead of crossing ones, or vice versa.
  bool find_other_side(HXL3_d_node& d) {
    const auto find = [&](bool is_across) {
      HXL3_trial other(solver_.linked);
      return other.keep((!is_across || change_side(d)) && solver_.solve());
    };
    const auto change_parallel = [&] {
      if (!parallel_.insert(&d).second) parallel_.erase(&d);
    };
    if (find(true)) return true;
    if (!HXL3_may_be_parallel(d)) return false;
    change_parallel();
    if (find(false) || find(true)) return true;
    change_parallel();
    return false;
  }

  bool change_earlier_side() {
    HXL3_trial changed(solver_.linked);
    solver_.descend();
    return changed.keep(std::ranges::any_of(find_greatest_residuals(), [this](HXL3_d_node* d) {
      return !open_.contains(d) && find_other_side(*d);
    }));
  }

  // In a local minimum, these mostly belong to constraints on wrong sides.
  std::vector<HXL3_d_node*> find_greatest_residuals() const {
    // Of 60 nets of 40 rollers, all are solved with 8, and all but one with 0. With 100, it takes longer.
    constexpr std::size_t most = 8;
    std::vector<HXL3_d_node*> found = solver_.constraints_with_sides();
    std::ranges::sort(found, std::greater(), [this](const HXL3_d_node* d) { return solver_.residual_of(d); });
    found.resize(std::min(found.size(), most));
    return found;
  }

  // The bodies only move there in the next descent. Returns false if there is no other side, or the
  // application has chosen this one.
  bool change_side(HXL3_d_node& d) const {
    const HXL3_kept_places here(solver_.linked);
    HXL3_kept_sides side;
    side.keep(d);
    HXL3_g_node& body = *HXL3_free_bodies_at(d).front();
    body.geometry->apply_current(HXL3_transform_3d::translation_by(HXL3_translation_across(d, body)));
    solver_.let_members_follow();
    HXL3_read_sides(d);
    here.put_back();
    return !side.find_changed().empty();
  }

  HXL3_joint_solver& solver_;
  std::unordered_set<const HXL3_d_node*>&open_, &parallel_;  // of the next descents
};

}  // namespace

bool HXL3_assign_sides(HXL3_joint_solver& solver) { return side_assignment(solver).run(); }
