#include "engine/package/contradictions.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <tuple>
#include <utility>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/group.h"
#include "engine/constraints/measure.h"
#include "engine/host/engine_values.h"
#include "engine/lists.h"
#include "engine/package/package.h"
#include "engine/package/solve.h"
#include "engine/root.h"

namespace {

bool is_fix(eng_c* constraint) { return constraint->non_de_type_fixe() == 0; }

// --- Who is to blame ---

// A group goes as a whole.
std::vector<eng_c*> all_of(eng_c* constraint) {
  eng_md* const group = constraint->defined_with();
  if (group == nullptr) return {constraint};
  return {group->list().begin(), group->list().end()};
}
int priority_of(eng_c* constraint) {
  eng_md* const group = constraint->defined_with();
  return group == nullptr ? constraint->get_priority() : group->get_priority();
}
bool fails(eng_c* constraint) {
  return std::ranges::any_of(all_of(constraint),
                             [](eng_c* each) { return !is_fix(each) && !holds(static_cast<eng_d*>(each)); });
}

// Only what can move, or may be released from its place, is common to constraints that contradict each other.
std::vector<eng_n*> free_bodies_at(eng_s* package, eng_c* constraint) {
  std::vector<eng_n*> bodies = bodies_at(package, constraint);
  std::erase_if(bodies, [package](eng_n* each) {
    return package->as_package->solver->holds(each) && each->rivet() == nullptr;
  });
  return bodies;
}
bool have_common(const std::vector<eng_n*>& a, const std::vector<eng_n*>& b) {
  return std::ranges::find_first_of(a, b) != a.end();
}

// What doesn't hang together are several contradictions.
std::vector<finding> find_apart(eng_s* package, finding found) {
  std::vector<finding> result;
  while (!found.empty()) {
    finding& group = result.emplace_back(1, found.back());
    found.pop_back();
    for (std::size_t i = 0; i < group.size(); ++i) {
      const auto bodies = free_bodies_at(package, group[i].constraint);
      const auto members = all_of(group[i].constraint);
      const auto joined = std::ranges::stable_partition(found, [&](const accused& each) {
        return !contains(members, each.constraint) &&
               !have_common(bodies, free_bodies_at(package, each.constraint));
      });
      group.insert(group.end(), joined.begin(), joined.end());
      found.erase(joined.begin(), joined.end());
    }
  }
  return result;
}

// What is fixed may only go where the host wants constraints to be released.
bool may_go(eng_c* constraint) {
  return !constraint->as_constraint->is_left_out && priority_of(constraint) > 0 &&
         (MODE_SOLVE >= 2 || !is_fix(constraint));
}

std::vector<eng_c*> find_least_important(const finding& found) {
  // What may be released from its place gives way. Else what held before isn't wrong; of what didn't, the
  // solver has found out what is enough to leave out, or the last one that was changed goes.
  const auto rank = [](const accused& each) {
    return std::tuple(may_go(each.constraint), priority_of(each.constraint), is_fix(each.constraint),
                      fails(each.constraint), each.has_failed);
  };
  const auto full_rank = [&](const accused& each) {
    return std::pair(rank(each), last_change(each.constraint));
  };
  const accused& first = *std::ranges::max_element(found, {}, full_rank);
  std::vector<eng_c*> result;
  for (const accused& each : found) {
    const bool goes = &each == &first || (each.has_failed && rank(each) == rank(first));
    if (goes && !contains(result, each.constraint))
      std::ranges::copy(all_of(each.constraint), std::back_inserter(result));
  }
  return result;
}

// --- What it depends on ---

std::vector<double> state_of(eng_s* package, const contradiction& known) {
  std::vector<double> state;
  for (const accused& each : known.found) {
    if (is_fix(each.constraint)) continue;
    eng_d& dimension = *static_cast<eng_d*>(each.constraint);
    state.push_back(value_of_host(dimension).value_or(dimension.value()));
    state.push_back(dimension.get_cb_info());
    state.push_back(dimension.get_priority());
    for (eng_n* body : bodies_at(package, &dimension))
      state.push_back(package->as_package->solver->holds(body));
  }
  return state;
}

std::vector<double> places_of(const contradiction& known) {
  std::vector<double> places;
  for (eng_c* each : known.left_out) {
    if (is_fix(each)) continue;
    const measurement now = measure(*static_cast<eng_d*>(each));
    places.push_back(now.measured);
    places.push_back(tolerances().size * dot(now.first.direction, now.second.direction));
  }
  return places;
}
bool are_same(const std::vector<double>& a, const std::vector<double>& b) {
  return std::ranges::equal(a, b, [](double x, double y) { return std::abs(x - y) <= tolerances().linear; });
}

std::ptrdiff_t count_others_out(const contradiction& known) {
  return std::ranges::count_if(known.found, [&known](const accused& each) {
    return each.constraint->as_constraint->is_left_out && !contains(known.left_out, each.constraint);
  });
}

void remember_state(eng_s* package, contradiction& known) {
  known.state = state_of(package, known);
  known.places = places_of(known);
}

bool has_changed(eng_s* package, const contradiction& known) {
  if (std::ranges::any_of(known.left_out, is_fix)) return false;  // it waits for the end of the solve
  return count_others_out(known) != known.n_others_out || std::ranges::none_of(known.left_out, fails) ||
         state_of(package, known) != known.state ||
         (package->as_package->is_moved_by_hand && !are_same(places_of(known), known.places));
}

void take_up(eng_s* package, eng_c* constraint) {
  constraint->as_constraint->is_left_out = false;
  constraint->logaction("has been re-added");
  package->as_package->solver->activate(*constraint);
  package->as_package->is_up_to_date = false;
}

}  // namespace

bool leave_out_least_important(eng_s* package, finding found) {
  for (accused& each : found) each.has_failed = fails(each.constraint);
  std::vector<finding> all = find_apart(package, std::move(found));
  std::erase_if(all, [](const finding& apart) {
    return std::ranges::none_of(apart, may_go, &accused::constraint) ||
           std::ranges::none_of(apart, &accused::has_failed);
  });
  if (all.empty()) return false;

  if (package->as_package->untold != nullptr) package->as_package->untold->take_back();
  for (const finding& each : all) {
    contradiction known{.found = each, .left_out = find_least_important(each)};
    for (eng_c* member : known.left_out) {
      member->as_constraint->is_left_out = true;
      member->logaction("has been released");
      package->as_package->solver->deactivate(*member);
    }
    package->as_package->contradictions.push_back(std::move(known));
  }
  return true;
}

present_solve::~present_solve() {
  if (!has_ended_) take_up_all(package_);
}

bool present_solve::take_up_changed() {
  auto& all = package_->as_package->contradictions;
  for (contradiction& known : all)
    if (known.state.empty()) remember_state(package_, known);
  const auto changed = std::ranges::find_if(all, [this](const contradiction& known) {
    const auto was_taken_up = [this](eng_c* each) { return contains(taken_up_, each); };
    return std::ranges::none_of(known.left_out, was_taken_up) && has_changed(package_, known);
  });
  if (changed == all.end()) return false;
  const std::vector<eng_c*> left_out = std::move(changed->left_out);
  all.erase(changed);
  for (eng_c* each : left_out) {
    take_up(package_, each);
    taken_up_.push_back(each);
  }
  return true;
}

void present_solve::end(bool has_failed) {
  has_ended_ = true;
  package_->as_package->is_moved_by_hand = false;
  auto& all = package_->as_package->contradictions;
  for (contradiction& known : all) {
    // What a fix constraint has let go is held where it is now.
    for (eng_c* each : known.left_out)
      if (is_fix(each)) take_up(package_, each);
    std::erase_if(known.left_out, is_fix);
    remember_state(package_, known);
    known.n_others_out = count_others_out(known);
    for (eng_c* each : known.left_out)
      for (eng_c* marked = each; marked != nullptr; marked = marked->get_duplique()) {
        if (has_failed)
          marked->unset_ignored();
        else
          marked->set_ignored();
      }
  }
  std::erase_if(all, [](const contradiction& known) { return known.left_out.empty(); });
}

std::optional<ZYR_dim_status> status_in_contradiction(eng_c* constraint) {
  if (constraint->inpaq() == nullptr) return std::nullopt;
  for (const contradiction& known : constraint->inpaq()->as_package->contradictions) {
    const auto place = find_accused(known.found, constraint);
    if (place != known.found.end()) return place->status;
    if (contains(known.left_out, constraint)) return ZYR_OVER_DEFINED;  // with its group
  }
  return std::nullopt;
}

void take_up_all(eng_s* package) {
  for (const contradiction& known : std::exchange(package->as_package->contradictions, {}))
    for (eng_c* each : known.left_out) take_up(package, each);
}

void forget_contradictions_of(eng_c* constraint) {
  auto& all = constraint->inpaq()->as_package->contradictions;
  for (contradiction& known : all) {
    const auto n_removed =
        std::erase_if(known.found, [=](const accused& each) { return each.constraint == constraint; });
    if (remove_last(known.left_out, constraint) || n_removed > 0) known.n_others_out = -1;
  }
  constraint->as_constraint->is_left_out = false;
  std::erase_if(all, [](const contradiction& known) { return known.left_out.empty(); });
}
