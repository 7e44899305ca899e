// Two cylinders or spheres touch from inside or outside. Unless the host has specified one of them, the
// drawing decides. Where other constraints contradict the drawn contact, the opposite one is tried.

#include <algorithm>
#include <iterator>
#include <vector>

#include "engine/constraints/constraint.h"
#include "engine/elements/element.h"
#include "engine/lists.h"
#include "engine/package/package.h"
#include "engine/package/solve.h"

namespace {

std::vector<eng_n*> free_bodies_at(eng_s* package, eng_c* constraint) {
  std::vector<eng_n*> bodies = bodies_at(package, constraint);
  std::erase_if(bodies, [package](eng_n* each) { return package->as_package->solver->is_fixed(each); });
  return bodies;
}

void reverse(const std::vector<eng_d*>& contacts) {
  for (eng_d* each : contacts) {
    eng_d::dimension_data& data = *each->as_dimension;
    data.orientation = -each->get_orientation();
    data.is_reversed = !data.is_reversed;
  }
}

// The contacts with a drawn orientation on the bodies of these constraints. Contacts that were tried after
// the latest change of these constraints are left out.
std::vector<eng_d*> find_reversible_contacts(eng_s* package, const std::vector<eng_c*>& constraints) {
  std::vector<eng_n*> bodies;
  int latest = 0;
  for (eng_c* each : constraints) {
    std::ranges::copy(free_bodies_at(package, each), std::back_inserter(bodies));
    latest = std::max(latest, last_change(each));
  }
  std::vector<eng_d*> found;
  for (eng_d* each : dimensions_of(package))
    if (each->as_dimension->has_drawn_orientation && each->as_dimension->reversal_tried_at < latest &&
        std::ranges::any_of(free_bodies_at(package, each),
                            [&](eng_n* body) { return contains(bodies, body); }))
      found.push_back(each);
  return found;
}

class contact_reversal {
 public:
  contact_reversal(eng_s* package, pending_motions& motions, evaluation_result& result,
                   const std::vector<eng_d*>& restored)
      : package_(package), motions_(motions), result_(result) {
    std::vector<eng_c*> involved(result.unsatisfied.begin(), result.unsatisfied.end());
    for (const conflicting_constraint& each : result.conflicts) involved.push_back(each.constraint);
    contacts_ = find_reversible_contacts(package, involved);
    // A conflict may only name one ball of a bearing. The others are found from the ring.
    for (std::size_t n_before = 0; n_before != contacts_.size();) {
      n_before = contacts_.size();
      std::ranges::copy(contacts_, std::back_inserter(involved));
      std::vector<eng_d*> further = find_reversible_contacts(package, involved);
      if (further.size() <= most) contacts_ = std::move(further);
    }
    std::ranges::copy_if(restored, std::back_inserter(restored_), [this](eng_d* each) {
      return contains(contacts_, each) && !each->as_dimension->is_reversed;
    });
  }

  void run() {
    if (contacts_.empty() || contacts_.size() > most || result_.unsatisfied.size() > most) return;
    std::vector<std::pair<eng_n*, HXL3_transform_3d>> motions_before = motions_.all();
    // Nothing moves to a drawn side in vain.
    if (!restored_.empty() && try_reversed(restored_, result_.unsatisfied.size()))
      motions_before = motions_.all();
    const std::size_t n_unsatisfied = result_.unsatisfied.size();
    const std::vector<eng_d*> reversed_before = find_reversed();
    const bool has_found = n_unsatisfied == 0 || find_sides(n_unsatisfied);
    for (eng_d* each : contacts_) each->as_dimension->reversal_tried_at = latest_change();
    if (has_found) return;
    std::vector<eng_d*> reversed_in_vain;
    std::ranges::copy_if(contacts_, std::back_inserter(reversed_in_vain), [&](eng_d* each) {
      return each->as_dimension->is_reversed != contains(reversed_before, each);
    });
    reverse(reversed_in_vain);
    motions_.undo();
    for (const auto& [element, motion] : motions_before) motions_.add(element, motion);
    result_ = evaluate_and_check(package_);
  }

 private:
  // Sixteen balls between two rings. Each contact costs up to four evaluations.
  static constexpr std::size_t most = 32;

  std::vector<eng_d*> find_reversed() const {
    std::vector<eng_d*> found;
    std::ranges::copy_if(contacts_, std::back_inserter(found),
                         [](eng_d* each) { return each->as_dimension->is_reversed; });
    return found;
  }
  // Whether fewer constraints are unsatisfied with other sides.
  bool find_sides(std::size_t n_unsatisfied) {
    // Most often the contacts aren't the cause: as many constraints are unsatisfied without them.
    const std::size_t least = count_unsatisfied_without_contacts();
    if (least >= n_unsatisfied) return false;
    std::vector<eng_d*> nearer_reversed;
    std::ranges::copy_if(contacts_, std::back_inserter(nearer_reversed),
                         [](eng_d* each) { return nearest_orientation(*each) != each->get_orientation(); });
    if (!nearer_reversed.empty() && try_reversed(nearer_reversed, least)) return true;
    find_sides_one_by_one(least);
    if (!is_at_result_) result_ = evaluate_from_start();
    return result_.unsatisfied.size() < n_unsatisfied;
  }
  // The bodies are left where the other constraints place them.
  std::size_t count_unsatisfied_without_contacts() {
    for (eng_d* each : contacts_) release(package_, each);
    const std::size_t n_unsatisfied = evaluate_from_start().unsatisfied.size();
    for (eng_d* each : contacts_) restore(package_, each);
    is_at_result_ = false;
    return n_unsatisfied;
  }
  // Whether at most `allowed` constraints are unsatisfied then. Otherwise the contacts stay as they were.
  bool try_reversed(const std::vector<eng_d*>& contacts, std::size_t allowed) {
    reverse(contacts);
    evaluation_result reversed = evaluate_from_start();
    is_at_result_ = reversed.unsatisfied.size() <= allowed;
    if (is_at_result_)
      result_ = std::move(reversed);
    else
      reverse(contacts);
    return is_at_result_;
  }
  // Adds one contact after the other, as drawn if possible. It may also reverse an earlier one at the same
  // body: a ball that was drawn outside of its bearing touches the outer ring from outside, until its contact
  // with the inner ring is added.
  void find_sides_one_by_one(std::size_t allowed) {
    for (eng_d* each : contacts_) release(package_, each);
    for (auto next = contacts_.begin(); next != contacts_.end(); ++next) {
      restore(package_, *next);
      if (try_reversed({}, allowed) || try_reversed({*next}, allowed)) continue;
      const auto is_solved_by = [&](eng_d* earlier) {
        return try_reversed({earlier}, allowed) || try_reversed({earlier, *next}, allowed);
      };
      if (std::ranges::any_of(find_neighbours(*next, {contacts_.begin(), next}), is_solved_by)) continue;
      ++allowed;  // this contact is wrong on both sides
    }
  }
  // The contacts at the same bodies, at the body with fewer of them first: at the ball, then at the ring.
  std::vector<eng_d*> find_neighbours(eng_d* contact, const std::vector<eng_d*>& among) {
    std::vector<std::vector<eng_d*>> by_body;
    for (eng_n* body : free_bodies_at(package_, contact)) {
      std::vector<eng_d*>& there = by_body.emplace_back();
      std::ranges::copy_if(among, std::back_inserter(there),
                           [&](eng_d* each) { return contains(bodies_at(package_, each), body); });
    }
    std::ranges::stable_sort(by_body, {}, &std::vector<eng_d*>::size);
    std::vector<eng_d*> found;
    for (const auto& there : by_body) std::ranges::copy(there, std::back_inserter(found));
    return found;
  }
  evaluation_result evaluate_from_start() {
    motions_.undo();
    evaluation_result result = evaluate_and_check(package_);
    // Contacts that are still to be added don't count.
    std::erase_if(result.unsatisfied, [this](eng_d* each) {
      return each->as_constraint->is_released && contains(contacts_, each);
    });
    return result;
  }

  eng_s* const package_;
  pending_motions& motions_;
  evaluation_result& result_;
  bool is_at_result_ = true;  // the elements are at the positions of result_
  std::vector<eng_d*> contacts_;
  std::vector<eng_d*> restored_;
};

}  // namespace

void reverse_contacts(eng_s* package, pending_motions& motions, evaluation_result& result,
                      const std::vector<eng_d*>& restored) {
  contact_reversal(package, motions, result, restored).run();
}

std::vector<eng_d*> restore_drawn_contacts(eng_s* package) {
  std::vector<eng_d*> restored;
  for (eng_d* each : dimensions_of(package)) {
    if (!each->as_dimension->is_reversed) continue;
    // A constraint that was added since the reversal leaves even less freedom.
    const auto was_changed = [tried_at = each->as_dimension->reversal_tried_at](eng_c* other) {
      return last_change(other) > tried_at && other->as_constraint->created_at <= tried_at;
    };
    std::vector<eng_c*> changed;
    std::ranges::copy_if(constraints_of(package), std::back_inserter(changed), was_changed);
    if (!contains(find_reversible_contacts(package, changed), each)) continue;
    reverse({each});
    each->as_dimension->reversal_tried_at = 0;
    restored.push_back(each);
  }
  return restored;
}
