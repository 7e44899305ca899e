// Conversions of constraints that the solver can't handle as they are, and reorganisation of packages.

#include <vector>

#include "engine/cones/cone.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/group.h"
#include "engine/constraints/stand_in.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/lists.h"
#include "engine/package/package.h"

namespace {

bool is_cone(eng_n* element) { return element != nullptr && element->identify() == ZYR_CONE; }

// Without defcst(), an exception of a callback waits until the next solve: it must not interrupt a
// conversion.
void add(eng_s* package, eng_c* constraint) {
  throw_if_busy(package);
  package->addcst(constraint, 1);
}
void remove(eng_s* package, eng_c* constraint) { package->defcst(-1, 1, &constraint); }

// Elements are moved in reverse order, so that the tables keep their order.
template <typename T, typename Do>
void for_each_backwards(std::vector<T> list, Do action) {
  // The list is passed by value, so the action may remove or delete members of the package while
  // the loop runs.
  for (auto each = list.rbegin(); each != list.rend(); ++each) action(*each);
}

// Undoes conversions. `action` returns whether it has undone one. The constraints are checked only after all
// conversions are undone, because a callback may throw during a check.
template <typename Do>
void undo_conversions(eng_s* package, Do action) {
  // Held at false while the actions run and then put back. The check follows only if the package
  // was up to date before and an action has changed something.
  bool& is_up_to_date = package->as_package->is_up_to_date;
  const bool was_up_to_date = std::exchange(is_up_to_date, false);
  bool is_changed = false;
  // The action stands on the left of ||, so it still runs for the remaining constraints after one
  // has returned true.
  for_each_backwards(constraints_of(package), [&](eng_c* each) { is_changed = action(each) || is_changed; });
  is_up_to_date = was_up_to_date;
  if (was_up_to_date && is_changed && package->allcst_uptodate() == 0) package->setuptodate(0);
}

}  // namespace

// --- Copies of cones ---

int eng_s::manage_cones(eng_d** list, int n) {
  // The ends of the first dimension decide which cones are replaced, at most two. Returns 0 if
  // neither lies on a cone, and then nothing has been added.
  if (list == nullptr || n < 1 || list[0] == nullptr) return 0;
  const eng_d::dimension_data& leading = *list[0]->as_dimension;
  if (leading.first == nullptr || leading.second == nullptr) return 0;
  struct pair {
    eng_n* cone;
    extracone* copy;
  };
  std::vector<pair> pairs;
  for (eng_n* end : {leading.first, leading.second}) {
    // Copies are assigned in the order in which cones are found: if only the second end lies on a
    // cone, pairs is still empty and first_cone is its copy.
    eng_n* const copy = pairs.empty() ? leading.first_cone : leading.second_cone;
    if (is_cone(composite_of(end))) pairs.push_back({composite_of(end), static_cast<extracone*>(copy)});
  }
  if (pairs.empty()) return 0;
  for (const auto& [cone, copy] : pairs) {
    if (copy == nullptr) continue;
    defgeom(1, copy, 0);
    copy->getinv(this);
  }

  // The constraints of the user end on the copies instead of the cones.
  const auto stand_in_of = [&pairs](eng_n* end) {
    // An end that belongs to a cone is exchanged for the matching element of its copy. Other ends,
    // null included, come back unchanged.
    for (const auto& [cone, copy] : pairs)
      if (end != nullptr && end->getinv(nullptr) == cone)
        return copy == nullptr ? nullptr : copy->elem_of_source_elem(end);
    return end;
  };
  std::vector<eng_d*> stand_ins;
  for (int i = 0; i < n; ++i) {
    if (list[i] == nullptr) continue;
    eng_n *const first = list[i]->as_dimension->first, *const second = list[i]->as_dimension->second;
    eng_n *const a = stand_in_of(first), *const b = stand_in_of(second);
    if (a == first && b == second) continue;
    stand_ins.push_back(new extradimcone(list[0]->getZYRI(), a, b, list[i]));
    add(this, stand_ins.back());
  }
  make_group(stand_ins);

  // Each copy is constrained to its cone.
  for (const auto& [cone, copy] : pairs) {
    if (copy == nullptr) continue;
    // Two joints tie element 0 and element 1 of the cone to the same elements of the copy, so two
    // copied cones get four joints. Only the second joint is given an alignment.
    for (const int part : {0, 1}) {
      eng_d* const joint = new extradimcone(list[0]->getZYRI(), static_cast<eng_cd*>(cone)->get_elem(part),
                                            copy->get_elem(part));
      if (part == 1) joint->set_align(1);
      add(this, joint);
    }
  }
  return 1;
}

// Reverses manage_cones for the same leading dimension; the other entries of the list aren't read.
// Returns 0 under the same conditions, before anything is deleted.
int eng_s::restore_cones(eng_d** list, int n) {
  if (list == nullptr || n < 1 || list[0] == nullptr) return 0;
  const eng_d::dimension_data& leading = *list[0]->as_dimension;
  if (leading.first == nullptr || leading.second == nullptr) return 0;
  if (!is_cone(composite_of(leading.first)) && !is_cone(composite_of(leading.second))) return 0;
  for (eng_n* copy : {leading.first_cone, leading.second_cone}) {
    if (copy == nullptr) continue;
    for_each_backwards(constraints_of(this), [copy](eng_c* each) {
      if (each->de_type_extradimcone() == 0) return;
      const eng_d::dimension_data& ends = *static_cast<eng_d*>(each)->as_dimension;
      const auto is_on_copy = [copy](eng_n* end) { return end != nullptr && end->getinv(nullptr) == copy; };
      if (is_on_copy(ends.first) || is_on_copy(ends.second)) delete each;
    });
    defgeom(0, copy, 0);
  }
  return 1;
}

// --- Distances as coincidences ---

int eng_s::eventually_convert_distances() {
  int result = 0;
  for_each_backwards(constraints_of(this), [&result](eng_c* each) {
    if (each->eventually_convert_into_coincidency() == nullptr) return;
    each->logaction("converted into coincidency");
    result = 1;
  });
  return result;
}

void eng_s::eventually_reset_distances() {
  undo_conversions(this, [this](eng_c* each) {
    if (each->de_type_extra1() == 0) return false;
    eng_d *const stand_in = static_cast<eng_d*>(each), *const original = each->get_duplique();
    add(this, original);
    original->logaction("reseted into initial distance");
    if (eng_md* const group = stand_in->defined_with()) group->replace_member(stand_in, original);
    delete stand_in;
    return true;
  });
}

// --- Packages that are reorganised ---

void eng_s::migrate_cst_and_geom(eng_s* target, eng_s* below) {
  // Empties the package below into the target. Constraints are taken out first, then the elements
  // move, and only then are constraints added again, when their ends are in the new place.
  if (target == nullptr || below == nullptr) return;
  // Checked before anything is removed. A package may own the target without listing it.
  for (eng_s* each : {this, target, below}) throw_if_busy(each);
  // If the target lay inside the package below, it would be moved into itself.
  if (is_below(target, below) || below->est_un_ancetre_de(target) != 0) throw ZYRInputError();
  // The constraints between the package below and other elements follow its elements.
  struct outer_constraint {
    eng_c* constraint;
    eng_s* package;
    bool is_active;
  };
  std::vector<outer_constraint> outer_constraints;
  for_each_backwards(constraints_of(this), [&](eng_c* each) {
    ZYR_type_cst type;
    eng_n *first = nullptr, *second = nullptr;
    each->lread(type, first, second);
    // A fix constraint has no second element to follow. The one that fixes the package below
    // itself is deleted, the others stay.
    if (each->non_de_type_fixe() == 0) {
      if (first == below) delete each;
      return;
    }
    eng_n *const a = member_of(this, first), *const b = member_of(this, second);
    // Both ends within the same member, or neither end in a member, isn't affected by the move.
    // The same goes for constraints that don't touch the package below.
    if (a == b || (a != below && b != below)) return;
    // With x in the package below, a constraint from x to an element of the target becomes
    // internal to the target. One from x to another member stays in this package.
    const bool is_inner = a == target || b == target;
    // Whether it is active has to be read before the removal, since it is added again further down
    // and activated only if it was active here.
    outer_constraints.push_back({each, is_inner ? target : this, each->is_activated_in_HXL() != 0});
    remove(this, each);
  });

  defgeom(0, below, 0);
  below->getinv(below);
  // Both lists are copied before the loops below start to empty the package.
  const std::vector<eng_c*> constraints = constraints_of(below);
  const std::vector<eng_n*> elements = elements_of(below);
  for_each_backwards(constraints, [below](eng_c* each) { remove(below, each); });
  for_each_backwards(elements, [&](eng_n* each) {
    below->defgeom(0, each, 0);
    target->defgeom(1, each, 0);
    each->getinv(target);
  });
  for_each_backwards(constraints, [target](eng_c* each) {
    // Fix constraints of the package below aren't carried over to the target.
    if (each->non_de_type_fixe() != 0) add(target, each);
  });
  // They were collected from last to first, so going backwards adds them in the order they had in
  // this package.
  for_each_backwards(outer_constraints, [](const outer_constraint& each) {
    each.package->addcst(each.constraint, 1);
    if (each.is_active) each.package->activecst(each.constraint, 1, 1);
  });
}

// Takes in an element. A package is dissolved and its members are listed here instead; anything
// else, and a package that is also an eng_cd, is moved as a whole.
void eng_s::merge_g(int delete_it, int own, eng_n* element) {
  if (element == nullptr) return;
  // Checked before anything is removed.
  throw_if_busy(this);
  // An element that contains this package can't be merged into it: the package would end up within
  // itself.
  if (element != this && is_below(this, element)) throw ZYRInputError();
  if (!is_package(element) || element->is_a_eng_cd() != 0) {
    // Taken out of its former owner first, so that it isn't listed in two packages.
    if (eng_s* const owner = element->getinv(nullptr)) owner->defgeom(0, element, 0);
    set_owner(element, nullptr);
    defgeom(1, element, 0);
    return;
  }
  eng_s* const package = static_cast<eng_s*>(element);
  for_each_backwards(elements_of(package), [&](eng_n* each) {
    package->defgeom(0, each, 0);
    defgeom(1, each, 0);
    // Unless own is 1, the members are listed here without this call for their owner.
    if (own == 1) each->getinv(this);
  });
  // By now the members have been taken out, so only the emptied package is deleted.
  if (delete_it != 0) delete package;
}
