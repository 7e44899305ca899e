/*
 * Chooses which of several contradicting constraints to give up, and makes or takes back the two
 * changes that may save a solve. The choice adds up how many freedoms the contradicting
 * constraints take from their ends, then ranks each candidate with its group. Both changes switch
 * on and off through apply, with is_applied_ telling which state the package is in. A release also
 * leaves ignored marks on the constraint, and still_failing reads such marks to find what still
 * doesn't hold.
 */
#include "engine/package/records.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/group.h"
#include "engine/lists.h"
#include "engine/package/package.h"
#include "engine/package/solve.h"

// --- Distances as coincidences ---

bool modif_distances::retry() { return apply(1); }
bool modif_distances::apply(int level) {
  if (package() == nullptr || (level >= 1) == is_applied_) return false;
  if (level < 1) {
    package()->eventually_reset_distances();
    // Cleared after the reset, so that an error in the reset leaves the change marked as applied.
    is_applied_ = false;
    return true;
  }
  is_applied_ = true;  // also when an error ends it halfway
  // When nothing was converted, the change doesn't count as applied: a later apply(0) does
  // nothing, and retry may try again.
  is_applied_ = package()->eventually_convert_distances() != 0;
  return is_applied_;
}

// --- Constraints that leave ---

namespace {

// A group goes as a whole.
eng_c* released_with(eng_c* constraint) {
  eng_c* const group = constraint->defined_with();
  return group == nullptr ? constraint : group;
}

// How many freedoms a constraint takes from its ends.
int freedoms_taken(eng_c* constraint) {
  const auto [first, second] = ends_seen(constraint);
  const ZYR_type_cst type = constraint->type();
  if (type == ZYR_FIX) return first != nullptr && first->identify() == ZYR_LINE ? 6 : 0;
  if (type == ZYR_ANGLE) return 1;
  if (first == nullptr || second == nullptr) return 0;
  // The braces make minmax return copies; with two plain arguments it would return references to
  // temporaries. The tables are symmetric, so sorting serves the range check.
  const auto [a, b] = std::minmax({first->identify(), second->identify()});
  if (a < ZYR_POINT || b > ZYR_PLANE) return 0;
  // Between points, lines and planes.
  constexpr int by_place[3][3] = {{3, 2, 1}, {2, 4, 2}, {1, 2, 3}};
  constexpr int by_right_angle[3][3] = {{0, 0, 0}, {0, 1, 2}, {0, 2, 1}};
  constexpr int by_parallelism[3][3] = {{0, 0, 0}, {0, 2, 1}, {0, 1, 2}};
  return type == ZYR_DISTANCE || type == ZYR_COINCIDENCE ? by_place[a][b]
         : type == ZYR_PERPENDICULARITY                  ? by_right_angle[a][b]
         : type == ZYR_PARALLELISM                       ? by_parallelism[a][b]
                                                         : 0;
}

// How much the constraints in question take from each element.
using load = std::map<eng_n*, int>;
load load_of(const std::vector<eng_c*>& constraints) {
  load result;
  for (eng_c* each : constraints) {
    const auto [first, second] = ends_seen(each);
    const int taken = freedoms_taken(each);
    // Both ends get the full amount: two distances from a point to different planes put 2 on the
    // point and 1 on each plane.
    for (eng_n* end : {first, second}) result[end] += taken;
  }
  return result;
}
int load_on_ends(eng_c* constraint, const load& loads) {
  const auto on = [&loads](eng_n* element) {
    const auto found = loads.find(element);
    return found == loads.end() ? 0 : found->second;
  };
  const auto on_ends = [&on](eng_c* each) {
    ZYR_type_cst type;
    eng_n *first = nullptr, *second = nullptr;
    each->lread(type, first, second);
    return on(first) + (second == nullptr ? 0 : on(second));
  };
  eng_md* const group =
      constraint->de_type_eng_md() != 0 ? static_cast<eng_md*>(constraint) : constraint->defined_with();
  if (group == nullptr) return on_ends(constraint);
  int sum = 0;
  for (eng_d* member : group->list()) sum += on_ends(member);
  return sum;
}

// What touches a cone does so as a whole.
eng_c* judged_with(eng_c* constraint) {
  return constraint->de_type_extradimcone() == 0 ? constraint : released_with(constraint);
}

// A fix constraint never counts as met.
bool is_met(eng_c* constraint) {
  eng_c* const judged = judged_with(constraint);
  // The test for a fix constraint comes first because the cast is meant for dimensions.
  return judged->non_de_type_fixe() != 0 && holds(static_cast<eng_d*>(judged));
}

// The greatest goes first: by the user's priority, then what contradicts most, doesn't hold, and lies where
// most is asked for.
auto rank(eng_c* candidate, const load& loads) {
  eng_c* const released = released_with(candidate);
  // Compared from left to right, so the load decides only between candidates that are equal in all
  // else.
  return std::tuple(released->get_priority(), -judged_with(candidate)->get_status(), !is_met(candidate),
                    load_on_ends(released, loads));
}

}  // namespace

std::vector<eng_c*> least_important(const std::vector<eng_c*>& contradicting) {
  const load loads = load_of(contradicting);
  const auto first =
      std::ranges::max_element(contradicting, {}, [&loads](eng_c* each) { return rank(each, loads); });
  // When even the greatest priority is 0, nothing may be released.
  if (first == contradicting.end() || released_with(*first)->get_priority() == 0) return {};
  std::vector<eng_c*> result{released_with(*first)};
  if ((*first)->non_de_type_fixe() == 0 || is_met(*first)) return result;
  for (eng_c* each : contradicting) {
    eng_c* const released = released_with(each);
    // A fix constraint of the same priority goes too, since it counts as not met. A group with
    // several failing members is listed once.
    if (released->get_priority() == result[0]->get_priority() && !is_met(each) && !contains(result, released))
      result.push_back(released);
  }
  return result;
}

std::vector<eng_c*> still_failing(const std::vector<eng_c*>& constraints) {
  std::vector<eng_c*> result;
  for (eng_c* each : constraints) {
    if (each->is_ignored() == 0 || each->non_de_type_fixe() == 0 || is_met(each)) continue;
    if (!contains(result, released_with(each))) result.push_back(released_with(each));
  }
  return result;
}

bool modif_release::retry() {
  // Read before the loop below sets the marks, which would make every release look like a repeated
  // one.
  releases_anew_ = released_->is_ignored() == 0;
  apply(1);
  for (eng_c* each = released_; each != nullptr; each = each->get_duplique()) each->set_ignored();
  return true;
}

bool modif_release::apply(int level) {
  if (package() == nullptr || (level >= 1) == is_applied_) return false;
  // Changed before the call to defcst: if that throws during a release, apply(0) can still re-add
  // the constraint.
  is_applied_ = level >= 1;
  released_->logaction(is_applied_ ? "has been released" : "has been re-added");
  package()->defcst(is_applied_ ? 0 : 1, 1, &released_);
  return true;
}

void modif_release::cancel() {
  apply(0);
  // The marks go even when the constraint is already back in the package, because apply(0) alone
  // leaves them.
  for (eng_c* each = released_; each != nullptr; each = each->get_duplique()) each->unset_ignored();
}
