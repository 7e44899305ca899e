// Two cylinders or spheres touch from inside or outside. Unless the host has specified one of them, the
// drawing decides. Where other constraints contradict the drawn contact, the opposite one is tried.

#include <algorithm>
#include <iterator>
#include <utility>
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

// Conflicts that share no free body don't depend on each other.
std::vector<std::vector<eng_c*>> find_separate(eng_s* package, const std::vector<eng_c*>& constraints) {
  struct group {
    std::vector<eng_c*> constraints;
    std::vector<eng_n*> bodies;
  };
  std::vector<group> groups;
  for (eng_c* each : constraints) {
    group joined{{each}, free_bodies_at(package, each)};
    std::erase_if(groups, [&joined](const group& other) {
      if (std::ranges::find_first_of(joined.bodies, other.bodies) == joined.bodies.end()) return false;
      std::ranges::copy(other.constraints, std::back_inserter(joined.constraints));
      std::ranges::copy(other.bodies, std::back_inserter(joined.bodies));
      return true;
    });
    groups.push_back(std::move(joined));
  }
  std::vector<std::vector<eng_c*>> found;
  for (group& each : groups) found.push_back(std::move(each.constraints));
  return found;
}

class contact_reversal {
 public:
  contact_reversal(eng_s* package, pending_motions& motions, evaluation_result& result,
                   const std::vector<eng_d*>& restored)
      : package_(package), motions_(motions), result_(result) {
    std::vector<eng_c*> in_conflict(result.unsatisfied.begin(), result.unsatisfied.end());
    for (const conflicting_constraint& each : result.conflicts)
      if (!contains(in_conflict, each.constraint)) in_conflict.push_back(each.constraint);
    std::vector<eng_c*> involved;
    for (const std::vector<eng_c*>& each : find_separate(package, in_conflict))
      if (may_help(each, restored)) std::ranges::copy(each, std::back_inserter(involved));
    contacts_ = find_reversible_contacts(package, involved);
    // A conflict may only name one ball of a bearing. The contacts of its other balls are found through the
    // rings.
    for (std::size_t n_before = 0; n_before != contacts_.size();) {
      n_before = contacts_.size();
      std::ranges::copy(contacts_, std::back_inserter(involved));
      std::vector<eng_d*> further = find_reversible_contacts(package, involved);
      if (further.size() <= most_one_by_one) contacts_ = std::move(further);
    }
    restored_ = select([&restored](eng_d* each) { return contains(restored, each); });
  }

  void run() {
    // Without a contact in any conflict, the other constraints contradict each other anyway.
    if (restored_.empty() &&
        !std::ranges::any_of(contacts_, [this](eng_d* each) { return is_involved(each); }))
      return;
    solution best = present();
    bool is_at_best = true;
    // If the restored contacts satisfy no further constraint, they are reversed again, so that nothing moves.
    if (!restored_.empty()) {
      motions_.undo();
      is_at_best = try_reversed(restored_, best.n_unsatisfied);
      if (is_at_best) best = present();
    }
    if (best.n_unsatisfied > wrong_anyway_.size()) is_at_best = find_sides(best.n_unsatisfied);
    if (!is_at_best) return_to(best);
    for (eng_d* each : contacts_) each->as_dimension->reversal_tried_at = latest_change();
  }

 private:
  // Contacts: those of 64 balls between two rings. Each contact costs a few evaluations.
  static constexpr std::size_t most_one_by_one = 128;
  // Unsatisfied constraints in one conflict, except contacts. If there are more, reversed contacts rarely
  // help. For 25 parts with as many wrong mates, they would take most of the time.
  static constexpr std::ptrdiff_t most_wrong_mates = 8;

  // Whether reversed contacts may satisfy more of the constraints in conflict. If not, the search leaves the
  // unsatisfied ones out.
  bool may_help(const std::vector<eng_c*>& conflict, const std::vector<eng_d*>& restored) {
    const std::vector<eng_d*> contacts = find_reversible_contacts(package_, conflict);
    std::vector<eng_d*> wrong = unsatisfied();
    std::erase_if(wrong, [&conflict](eng_d* each) { return !contains(conflict, each); });
    const std::ptrdiff_t n_wrong_mates =
        std::ranges::count_if(wrong, [&contacts](eng_d* each) { return !contains(contacts, each); });
    if (n_wrong_mates <= most_wrong_mates || std::ranges::find_first_of(contacts, restored) != contacts.end())
      return true;
    std::ranges::copy(wrong, std::back_inserter(wrong_anyway_));
    return false;
  }

  using places = std::vector<std::pair<eng_n*, HXL3_transform_3d>>;
  struct solution {
    std::vector<eng_d*> reversed;
    places motions;
    std::size_t n_unsatisfied;
  };
  solution present() const {
    return {select([](eng_d* each) { return each->as_dimension->is_reversed; }), motions_.all(),
            unsatisfied().size()};
  }
  void return_to(const solution& earlier) {
    reverse(select([&earlier](eng_d* each) {
      return each->as_dimension->is_reversed != contains(earlier.reversed, each);
    }));
    restore_contacts();
    move_to(earlier.motions);
    evaluate();
  }
  void move_to(const places& earlier) {
    motions_.undo();
    for (const auto& [element, motion] : earlier) motions_.add(element, motion);
  }

  // Returns whether fewer constraints are unsatisfied than before. If not, the caller has to restore the
  // earlier solution.
  bool find_sides(std::size_t n_before) {
    motions_.undo();
    leave_out(wrong_anyway_);
    const std::size_t most = n_before - left_out_.size() - 1;
    const bool has_found =
        contacts_.size() == 1 ? try_reversed(contacts_, most) : find_sides_of_several(most);
    const std::vector<eng_d*> left_out = std::exchange(left_out_, {});
    for (eng_d* each : left_out) restore(package_, each);
    if (!has_found || left_out.empty()) return has_found;
    evaluate();  // from where all others are satisfied
    return unsatisfied().size() < n_before;
  }
  bool find_sides_of_several(std::size_t most) {
    release_contacts();
    evaluate();
    // Most often the contacts aren't the cause: as many constraints are unsatisfied without them.
    const std::vector<eng_d*> wrong = unsatisfied();
    if (wrong.size() > most) return false;
    leave_out(wrong);
    most -= wrong.size();
    const std::vector<eng_d*> nearer_reversed =
        select([](eng_d* each) { return nearest_orientation(*each) != each->get_orientation(); });
    restore_contacts();
    const places without_contacts = motions_.all();
    motions_.undo();
    if (!nearer_reversed.empty() && try_reversed(nearer_reversed, 0)) return true;
    move_to(without_contacts);
    return contacts_.size() <= most_one_by_one && find_sides_one_by_one(most);
  }
  // Adds one contact after the other, as drawn if possible. Each evaluation starts from the places that
  // satisfy the earlier contacts. It may also reverse an earlier contact of the same body: a ball that was
  // drawn outside of its bearing touches the outer ring from outside, until its contact with the inner ring
  // is added.
  //
  // A contact that is unsatisfied on both sides is left out until the end, which keeps the evaluations fast.
  bool find_sides_one_by_one(std::size_t most) {
    release_contacts();
    std::vector<eng_d*> added;
    std::size_t n_wrong = 0;
    for (eng_d* next : contacts_) {
      restore(package_, next);
      const auto is_solved_by = [&](eng_d* earlier) {
        return try_reversed({earlier}, 0) || try_reversed({earlier, next}, 0);
      };
      if (try_reversed({}, 0) || try_reversed({next}, 0) ||
          std::ranges::any_of(find_neighbours(next, added), is_solved_by)) {
        added.push_back(next);
        continue;
      }
      release(package_, next);
      if (++n_wrong > most) return false;
    }
    restore_contacts();
    motions_.undo();
    evaluate();
    return unsatisfied().size() <= most;
  }
  // Constraints that are unsatisfied whatever the contacts are. Otherwise the solver would find their
  // conflicts again in each evaluation of the search.
  void leave_out(const std::vector<eng_d*>& wrong) {
    for (eng_d* each : wrong) release(package_, each);
    std::ranges::copy(wrong, std::back_inserter(left_out_));
  }
  // Earlier contacts of the same two bodies, first those of the body that has fewer: the ball, not the ring.
  std::vector<eng_d*> find_neighbours(eng_d* contact, const std::vector<eng_d*>& earlier) const {
    constexpr std::size_t most = 4;  // contacts; each costs up to two evaluations, and few at the ring help
    std::vector<std::vector<eng_d*>> by_body;
    for (eng_n* body : free_bodies_at(package_, contact)) {
      std::vector<eng_d*>& there = by_body.emplace_back(earlier);
      std::erase_if(there, [&](eng_d* each) {
        return !is_involved(each) || !contains(bodies_at(package_, each), body);
      });
    }
    std::ranges::stable_sort(by_body, {}, &std::vector<eng_d*>::size);
    std::vector<eng_d*> found;
    for (const auto& there : by_body) std::ranges::copy(there, std::back_inserter(found));
    found.resize(std::min(found.size(), most));
    return found;
  }

  bool is_involved(eng_d* contact) const {  // in a conflict of the latest evaluation
    return contains(result_.unsatisfied, contact) || is_in_conflict(result_.conflicts, contact);
  }

  template <class Condition>
  std::vector<eng_d*> select(Condition condition) const {
    std::vector<eng_d*> found;
    std::ranges::copy_if(contacts_, std::back_inserter(found), condition);
    return found;
  }
  void release_contacts() {
    for (eng_d* each : contacts_) release(package_, each);
  }
  void restore_contacts() {
    for (eng_d* each : contacts_) restore(package_, each);
  }
  // Returns whether at most `allowed` constraints are unsatisfied then. If not, contacts and places stay as
  // they were.
  bool try_reversed(const std::vector<eng_d*>& contacts, std::size_t allowed) {
    const places before = motions_.all();
    reverse(contacts);
    evaluate();
    const bool has_succeeded = unsatisfied().size() <= allowed;
    if (!has_succeeded) {
      reverse(contacts);
      move_to(before);
    }
    return has_succeeded;
  }
  void evaluate() { result_ = evaluate_and_check(package_); }
  // Of the latest evaluation. Contacts that are still to be added don't count, nor other released
  // constraints.
  std::vector<eng_d*> unsatisfied() const {
    std::vector<eng_d*> found = result_.unsatisfied;
    std::erase_if(found, [](eng_d* each) { return each->as_constraint->is_released; });
    return found;
  }

  eng_s* const package_;
  pending_motions& motions_;
  evaluation_result& result_;  // of the latest evaluation
  std::vector<eng_d*> contacts_;
  std::vector<eng_d*> restored_;      // to the drawn side, in this solve
  std::vector<eng_d*> wrong_anyway_;  // unsatisfied where reversed contacts don't help
  std::vector<eng_d*> left_out_;      // of the evaluations of a search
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
