// The tables of a package: elements, constraints, and queries about them.

#include "engine/package/package.h"

#include <algorithm>

#include "engine/answers/answer.h"
#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/group.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/lists.h"
#include "engine/package/nested_calls.h"
#include "engine/package/solve.h"
#include "engine/root.h"
#include "engine/trace/trace.h"

// --- Construction and destruction ---

eng_s::eng_s() : eng_s(nullptr, NEANT, nullptr, 0) {}

// Elements go in through list, so null entries and repeats are passed over. Listing does not make
// this package their owner; only set_owner does that.
eng_s::eng_s(void* app, type_HXL kind, eng_n** elements, int n) : eng_n(app), as_package(new package_data) {
  as_package->kind = kind;
  for (int i = 0; i < n && elements != nullptr; ++i) list(this, elements[i], 0);
}

// Global values must not refer to a deleted package.
template <class... Values>
static void clear_where(eng_s* package, Values*&... values) {
  ((values = values == package ? nullptr : values), ...);
}

// The listed elements and the constraints are not deleted here. Only their pointers back to this
// package are cleared.
eng_s::~eng_s() {
  clear_where(this, PAQUET_COURANT, PAQUET_EVALUE, PAQUET_A_FIXER, PAQUET_A_DRAGGER, SET_A_LOGGER);
  host::free_node(getAPP());
  setAPP(nullptr);
  // The solver goes first, because its destructor still walks the constraints of this package and
  // takes itself out of the elements it knows.
  as_package->solver.reset();
  for (eng_c* each : as_package->constraints) each->as_constraint->package = nullptr;
  for (eng_n* each : as_package->elements) remove_last(each->as_element->packages, this);
  // Ownership is kept apart from the lists, so an element that is owned but no longer listed is
  // reached only through this table.
  for (eng_n* each : as_package->owned) each->as_element->owner = nullptr;
  delete as_package;
}

// --- Elements ---

void set_owner(eng_n* element, eng_s* owner) {
  // A reference to the field itself, so the assignment below changes the element. An element
  // stands in the owned table of its present owner only, hence the removal before the new entry.
  eng_s*& present = element->as_element->owner;
  if (present == owner) return;
  if (present != nullptr) remove_last(present->as_package->owned, element);
  present = owner;
  if (owner == nullptr) return;
  owner->as_package->owned.push_back(element);
  // A fix constraint belongs to the owner of its element.
  eng_c* fix = element->rivet();
  if (fix != nullptr) owner->defcst(1, 1, &fix);
}

// Keeps both directions in step: the element in the package's table and the package in the
// element's. An element that is already listed keeps its place, even when another position is
// asked for.
void list(eng_s* package, eng_n* element, int position) {
  if (element == nullptr || contains(element->as_element->packages, package)) return;
  auto& elements = package->as_package->elements;
  // Positions count from 1. With three elements, 1 inserts at the front and 3 before the last one,
  // while 0, 4 or a negative position appends.
  const bool is_inside = position >= 1 && position <= static_cast<int>(elements.size());
  elements.insert(is_inside ? elements.begin() + position - 1 : elements.end(), element);
  element->as_element->packages.push_back(package);
  // The package must know the largest number below it, because numberednode gives up at once on
  // anything larger.
  if (const int number = element->getMAXn(); number > package->getMAXn()) {
    package->setMAXnfat(number);
    package->setMAXn(number);
  }
  // A package that isn't up to date makes the one that lists it stale too. Other kinds of elements
  // have no influence here.
  const bool is_stale = element->identify() == ZYR_PACKAGE && static_cast<eng_s*>(element)->isuptodate() == 0;
  if (is_stale) package->setuptodate(0);
}

// Climbs from the element through every package that lists it, with a stack instead of recursion.
// The loop stops with the other element on top of the stack, or with an empty stack when it wasn't
// met. It ends only because packages form no cycle, which defgeom checks before it lists an
// element.
bool is_below(eng_n* element, const eng_n* other) {
  std::vector<eng_n*> open{element};
  while (!open.empty() && open.back() != other) {
    // This refers to the element's own table, not to the stack, so it stays valid after the pop.
    const std::vector<eng_s*>& above = open.back()->as_element->packages;
    open.pop_back();
    open.insert(open.end(), above.begin(), above.end());
  }
  return !open.empty();
}

// A busy package also blocks changes to the packages it owns, at any depth, so the whole chain of
// owners is asked.
void throw_if_busy(eng_s* package) {
  for (; package != nullptr; package = package->as_element->owner)
    if (package->as_package->is_busy) throw ZYRInputError();
}

// Mode 0 takes the element out, any other mode puts it in. Both checks come before the first
// change, so the tables are untouched when one of them throws.
void eng_s::defgeom(int mode, eng_n* element, int position) {
  if (element == nullptr) return;
  throw_if_busy(this);
  if (mode != 0) {
    // If this package already lies below the element, or is the element itself, listing it would
    // close a cycle and the climb in is_below would not end.
    if (is_below(this, element)) throw ZYRInputError();
    list(this, element, position);
    if (REFENGINE != nullptr) REFENGINE->rem_root(element);
  } else if (remove_first(as_package->elements, element)) {
    remove_last(element->as_element->packages, this);
    // The stored motions may still name the element that has just left, so they are dropped as a
    // whole.
    as_package->last_motions.clear();
    if (REFENGINE != nullptr) REFENGINE->add_root(element);
  }
}

int eng_s::nelem() { return static_cast<int>(as_package->elements.size()); }
int eng_s::lecture_tabelem(eng_n**& elements) {
  int n;
  elements = lent_array(as_package->elements, n);
  return n;
}
// Fills two parallel arrays: kinds[i] is the kind of elements[i]. Both tables have the same
// length, so n gets the same value twice.
int eng_s::lecture_composant(eng_n**& elements, ZYR_type_elem*& kinds) {
  std::vector<ZYR_type_elem> all_kinds;
  for (eng_n* each : as_package->elements) all_kinds.push_back(each->identify());
  int n;
  elements = new_array(as_package->elements, n);
  kinds = new_array(all_kinds, n);
  return n;
}

// The same condition decides which packages are entered and which are left out of the result. A
// package of another kind is therefore not searched and counts as a leaf itself.
void add_leaves(eng_s* package, std::vector<eng_n*>& leaves) {
  const auto is_plain_package = [](eng_n* each) { return each->identify() == ZYR_PACKAGE; };
  for (eng_n* each : with_all_below(package, is_plain_package))
    if (!is_plain_package(each)) leaves.push_back(each);
}

eng_s* eng_s::lecture_des_feuilles() {
  std::vector<eng_n*> leaves;
  add_leaves(this, leaves);
  // A leaf that is reached through two packages appears twice in the vector, but list takes it
  // only once.
  return package_of(leaves);
}

eng_s* package_of(const std::vector<eng_n*>& elements) {
  if (elements.empty()) return nullptr;
  eng_s* const package = new eng_s;
  for (eng_n* each : elements) list(package, each, 0);
  return package;
}

// The elements stay listed but lose their owner, even when that owner is another package than this
// one.
void eng_s::majinv() {
  for (eng_n* each : as_package->elements) {
    set_owner(each, nullptr);
    each->resetnode();
  }
}

// --- Constraints ---

void eng_s::defcst(int mode, int n, eng_c** list) {
  throw_if_busy(this);
  // An error left over from before is dropped, so that the rethrow at the end concerns only this
  // call.
  pending_error::discard();
  for (int i = 0; i < n && list != nullptr; ++i) {
    if (list[i] == nullptr) continue;
    std::vector<eng_c*> added{list[i]};
    // A group stands for its members: they are added or removed one by one, and the group itself
    // doesn't enter the table. They are copied first, so the loop doesn't depend on the group
    // staying unchanged meanwhile.
    if (list[i]->de_type_eng_md() != 0) {
      const auto& members = static_cast<eng_md*>(list[i])->list();
      added.assign(members.begin(), members.end());
    }
    for (eng_c* each : added) addcst(each, mode);
  }
  pending_error::rethrow();
}

void eng_s::defcst(int mode, int n, eng_d** list, int multiple) {
  for (int i = 0; i < n && list != nullptr; ++i) {
    // An array of eng_d pointers can't be passed as an array of eng_c pointers, so each one is
    // converted and handed over alone. When one call throws, the dimensions after it are not
    // reached and no group is made.
    eng_c* constraint = list[i];
    defcst(mode, 1, &constraint);
  }
  if (multiple != 0 && n > 0 && list != nullptr && mode == 1) make_group({list, list + n});
}

// Mode 1 adds, any other mode removes. Adding a constraint that is already in the table only tries
// to activate it again; removing one that belongs elsewhere does nothing.
void eng_s::addcst(eng_c* constraint, int mode) {
  if (constraint == nullptr) return;
  const bool is_in = constraint->inpaq() == this;
  if (mode == 1) {
    if (!is_in) {
      constraint->inpaq(this);
      as_package->constraints.push_back(constraint);
    }
    // A callback may run while the constraint is activated. An exception may have prevented the activation
    // before.
    const scoped_value is_busy(as_package->is_busy, true);
    activecst(constraint, 1, 0);
    // The cast holds only for a dimension. This test therefore runs last in the condition below,
    // after is_dimension, and not at all when the package is already stale.
    const auto is_unsatisfied = [constraint] { return !is_satisfied(static_cast<eng_d*>(constraint)); };
    const bool is_dimension = constraint->non_de_type_fixe() != 0;
    if (as_package->is_up_to_date && is_dimension && call_without_throwing(true, is_unsatisfied))
      setuptodate(0);
  } else if (is_in) {
    // An entry left behind would name a constraint that is gone and would keep isuptodate at 0,
    // which asks for an empty list.
    std::erase_if(as_package->conflicts,
                  [=](const conflicting_constraint& each) { return each.constraint == constraint; });
    // Step 1 gives up the nodes of the ends as well, even in a sequential package. This must
    // happen while the constraint still belongs to this package, since activecst ignores all
    // others.
    activecst(constraint, -1, 1);
    constraint->resetdsp();
    remove_last(as_package->constraints, constraint);
    // Only a constraint that was there at the last solve counts. With solved_at 7, the loss of one
    // created at 7 is noted and that of one created at 8 is not. A loss noted earlier is kept.
    as_package->has_lost_constraint |= constraint->as_constraint->created_at <= as_package->solved_at;
  }
}

// In a sequential package, a constraint is active only during its step.
void eng_s::activecst(eng_c* constraint, int mode, int step) {
  if (constraint == nullptr || constraint->inpaq() != this || as_package->kind != M3D) return;
  if (!as_package->solver) {
    // Taking something out never creates a solver: without one, there is nothing to take out.
    if (mode != 1) return;
    as_package->solver = std::make_unique<package_solver>(*this);
  }
  // With step 0 in a sequential package, adding only gives the ends their nodes and removing only
  // takes out the dimension. In all other cases adding also activates, and removing also releases
  // the nodes.
  as_package->solver->update(*constraint, mode == 1, is_sequential() == 0 || step != 0);
}

int eng_s::lecture_cst(eng_c**& list, int copy) {
  int n;
  list = copy != 0 ? new_array(as_package->constraints, n) : lent_array(as_package->constraints, n);
  return n;
}

// Fix constraints are left out, which is what makes the cast to eng_d valid.
std::vector<eng_d*> dimensions_of(eng_s* package) {
  std::vector<eng_d*> dimensions;
  for (eng_c* each : constraints_of(package)) {
    if (each->non_de_type_fixe() != 0) dimensions.push_back(static_cast<eng_d*>(each));
  }
  return dimensions;
}

int eng_s::lecture_cst(eng_d**& list) {
  int n;
  list = new_array(dimensions_of(this), n);
  return n;
}

// The constraints of the package above that end on elements below this one.
eng_c** eng_s::getlist_cst(int& n) {
  std::vector<eng_c*> found;
  eng_s* const above = as_element->owner;
  for (eng_n* element : with_all_below(this)) {
    // Constraints that end on this package itself are passed over; only ends inside it count.
    if (above == nullptr || element == this) continue;
    // A constraint with both ends below this package is met twice, so it is taken only the first
    // time.
    for (eng_c* each : element->as_element->constraints)
      if (each->inpaq() == above && !contains(found, each)) found.push_back(each);
  }
  return new_array(found, n);
}

// --- Steps of a sequence ---

int eng_s::is_sequential() { return as_package->n_steps; }

// A nonzero n_steps is also the mark of a sequential package. A nonzero argument just stores the
// count; 0 starts the sequence afresh, with one step for each element in the order of the list.
void eng_s::set_sequential(int steps) {
  if (steps != 0) {
    as_package->n_steps = steps;
    return;
  }
  // An empty package still gets one step, because 0 would mean that it isn't sequential.
  as_package->n_steps = std::max(1, nelem());
  // n_steps must be set by now: activecst reads it and then only deactivates, so the nodes of the
  // ends stay for the steps to come.
  for (eng_c* each : as_package->constraints) activecst(each, -1, 0);
  for (int i = 0; i < nelem(); ++i) as_package->elements[i]->set_order(i + 1, 0);
}

// Opens a gap at this order, for elements at the order as well as after it. With the orders 1, 2,
// 3 and a gap at 2, the result is 1, 3, 4 and one more step. If nothing moves, the count stays.
void eng_s::increment_order_if_superieur_a(int order) {
  bool has_moved = false;
  for (eng_n* each : as_package->elements) {
    if (each->get_order() < order) continue;
    each->set_order(each->get_order() + 1, 0);
    has_moved = true;
  }
  if (has_moved) ++as_package->n_steps;
}

std::vector<std::pair<eng_c*, eng_n*>> constraints_to_earlier_steps(eng_n* element) {
  std::vector<std::pair<eng_c*, eng_n*>> found;
  eng_s* const owner = element->as_element->owner;
  if (owner == nullptr) return found;
  for (eng_d* each : dimensions_of(owner)) {
    eng_n* first = member_of(owner, each->as_dimension->first);
    eng_n* second = member_of(owner, each->as_dimension->second);
    // Brings the given element to the front. If it is at neither end, the comparison below fails
    // and the dimension is skipped.
    if (first != element) std::swap(first, second);
    // An equal order counts as earlier too, so constraints between elements of the same step are
    // found.
    const bool is_earlier =
        first == element && second != nullptr && second->get_order() <= element->get_order();
    if (is_earlier) found.emplace_back(each, second);
  }
  return found;
}

// --- Whether the last solve is valid ---

int eng_s::isuptodate() { return as_package->is_up_to_date && as_package->conflicts.empty(); }
void eng_s::setuptodate(int is_valid) {
  static nested_calls<> calls;
  // Must be read before the flag is overwritten. Only the change from valid to stale is passed to
  // the owner; becoming valid again concerns this package alone.
  const bool becomes_stale = is_valid == 0 && as_package->is_up_to_date;
  as_package->is_up_to_date = is_valid != 0;
  eng_s* const owner = as_element->owner;
  // The owner is captured by value, since the call may run after this function has returned.
  if (becomes_stale && owner != nullptr) calls.make([owner] { owner->setuptodate(0); });
}

void invalidate_last_solve(eng_s* package) {
  package->as_package->last_motions.clear();
  package->setuptodate(0);
}

// Released dimensions never count. What the last solve has settled is believed, and the geometry
// is checked only for the rest.
std::vector<eng_d*> unsatisfied_dimensions(eng_s* package) {
  const auto is_known_to_be_satisfied = [data = package->as_package](eng_d* each) {
    return data->is_checked && each->is_activated_in_HXL() != 0 && !is_in_conflict(data->conflicts, each);
  };
  std::vector<eng_d*> unsatisfied = dimensions_of(package);
  std::erase_if(unsatisfied, [&is_known_to_be_satisfied](eng_d* each) {
    return each->as_constraint->is_released || is_known_to_be_satisfied(each) || is_satisfied(each);
  });
  return unsatisfied;
}

// Asks only the dimensions of this package itself, not those of the packages below, and doesn't
// look at the flag set by setuptodate.
int eng_s::allcst_uptodate() { return unsatisfied_dimensions(this).empty(); }

// Collects the failing dimensions of the elements below and of this package in a new array for the
// caller, and returns 1 when there are none.
int eng_s::isuptodate(int& n, eng_d**& stale) {
  static nested_calls<std::vector<eng_d*>> calls;
  std::vector<eng_d*> failing;
  const auto ask_elements = [this](std::vector<eng_d*>& found) {
    for (eng_n* each : as_package->elements) {
      int n_below;
      eng_d** below;
      each->isuptodate(n_below, below);
      found.insert(found.end(), below, below + n_below);
      // Each element hands over an array of its own, which has been copied by now.
      delete[] below;
    }
  };
  calls.make(ask_elements, failing);
  const auto own = unsatisfied_dimensions(this);
  failing.insert(failing.end(), own.begin(), own.end());
  stale = new_array(failing, n);
  return failing.empty();
}

// --- As an element ---

ZYR_type_elem eng_s::identify() { return ZYR_PACKAGE; }
int eng_s::de_type_s() { return 1; }
int eng_s::degre() { return 5; }
int eng_s::de_type_extra() { return 0; }
int eng_s::de_type_extra1() { return 0; }
int eng_s::de_type_extern() { return 0; }
int eng_s::de_type_extra_cone() { return 0; }
int eng_s::is_temporary() { return 0; }

int eng_s::getMAXn() { return as_package->largest_number; }
// The number only grows: with 12 stored, a 9 changes nothing. It is therefore an upper bound and
// need not be the number of a present element.
void eng_s::setMAXn(int number) { as_package->largest_number = std::max(as_package->largest_number, number); }
eng_n* eng_s::numberednode(int number) {
  if (number > as_package->largest_number) return nullptr;
  if (number == getnumero()) return this;
  static nested_calls<eng_n*> calls;
  eng_n* found = nullptr;
  const auto ask_elements = [this, number](eng_n*& first) {
    // After a hit, the other elements are no longer asked, so the first match in the order of the
    // list wins.
    for (eng_n* each : as_package->elements)
      if (first == nullptr) first = each->numberednode(number);
  };
  calls.make(ask_elements, found);
  return found;
}

// Follows owners only, so an element that is merely listed here is not found. Null gives 0.
int eng_s::est_un_ancetre_de(eng_n* element) {
  while (element != nullptr && element->as_element->owner != this) element = element->as_element->owner;
  return element != nullptr;
}

// The matrix is copied: it belongs to the caller, and calls may be queued.
static void call_elements(eng_s* package, nested_calls<>& calls, void (eng_n::*function)(double (*)[4]),
                          double (*matrix)[4]) {
  struct {
    double rows[4][4];
  } copied;
  std::copy_n(*matrix, 16, *copied.rows);
  // The functions take a matrix that isn't const, hence mutable. All elements are given the same
  // copy.
  calls.make([package, function, copied]() mutable {
    for (eng_n* each : elements_of(package)) (each->*function)(copied.rows);
  });
}
void eng_s::move(double (*matrix)[4]) {
  static nested_calls<> calls;
  call_elements(this, calls, &eng_n::move, matrix);
}
void eng_s::mise_a_jour(double (*matrix)[4]) {
  static nested_calls<> calls;
  // The solver keeps the motion under the package itself. Unlike a motion of a single element, it
  // doesn't make the package stale.
  if (as_package->solver) as_package->solver->record_motion(this, matrix);
  call_elements(this, calls, &eng_n::mise_a_jour, matrix);
}

// See setMODE_SOLVE.
void eng_s::transform(double (*matrix)[4]) {
  static nested_calls<> calls;
  if (is_a_eng_cd() != 0) return transform_object(matrix, getAPP());
  const bool is_extern = de_type_extern() != 0;
  // In mode 0 the elements are transformed one by one. Otherwise the package is reported as one
  // object if it has one, and else its packages separately, in mode 3 its evaluated elements too.
  if (MODE_SOLVE == 0 && !is_extern) {
    call_elements(this, calls, &eng_n::transform, matrix);
  } else if (getAPP() != nullptr) {
    transform_object(matrix, getAPP());
  } else {
    for (eng_n* each : as_package->elements) {
      const bool is_reported = is_package(each) || (MODE_SOLVE == 3 && each->class_elem() == ZYR_EVALUATED);
      if (is_reported) transform_object(matrix, each->getAPP());
    }
  }
}

// Equal when each element and each dimension has an equal one in the other package.
int eng_s::delta(eng_n* other, int flag) {
  // The result is 0 for equal and 1 for different; a null package also gives 0.
  if (other == nullptr) return 0;
  if (other->identify() != identify()) return 1;
  if (flag != 0 && other->is_specified_fixed() != is_specified_fixed()) return 1;
  const bool is_same_size = std::abs(radius() - other->radius()) <= tolerances().linear &&
                            std::abs(angle() - other->angle()) <= tolerances().angular();
  if (!is_same_size) return 1;
  eng_s* const package = static_cast<eng_s*>(other);
  const auto& elements = elements_of(package);
  if (elements.size() != as_package->elements.size()) return 1;
  const nested_comparison of_elements(this, package);
  // The order of the elements doesn't matter: each one is compared with the candidates until one
  // is equal.
  for (eng_n* each : as_package->elements) {
    if (std::ranges::none_of(
            elements, [&](eng_n* candidate) { return nested_comparison::delta(each, candidate) == 0; }))
      return 1;
  }
  // This count includes fix constraints, while the search below compares dimensions only. A fix
  // constraint thus matters here just by its number.
  if (constraints_of(package).size() != as_package->constraints.size()) return 1;
  const auto dimensions = dimensions_of(package);
  for (eng_d* each : dimensions_of(this)) {
    if (std::ranges::none_of(dimensions, [&](eng_d* candidate) { return each->delta(candidate) == 0; }))
      return 1;
  }
  return 0;
}

// --- Its node in the solver of the package above ---

g_node* eng_s::getnode() {
  // Null without an owner, and also while the owner has no solver or doesn't know this package
  // there.
  eng_s* const owner = as_element->owner;
  return owner == nullptr ? nullptr : owner->getnode_in_DSP(this);
}
void eng_s::putnode(void*, type_HXL kind) {
  eng_s* const owner = as_element->owner;
  if (kind == M3D && owner != nullptr && owner->as_package->solver)
    owner->as_package->solver->require_node(this);
}
void eng_s::resetnode() {
  eng_s* const owner = as_element->owner;
  if (owner != nullptr && owner->as_package->solver) owner->as_package->solver->remove(this);
}
void eng_s::fix_in_HXL() { eng_n::fix_in_HXL(); }
void eng_s::unfix_in_HXL() { eng_n::unfix_in_HXL(); }
void eng_s::switch_fix_in_HXL() {
  // The node is asked for first, because the solver passes over an element it has no entry for
  // when it is to be fixed.
  putnode(nullptr, M3D);
  eng_n::switch_fix_in_HXL();
}
// Without effect: the solver needs no wrappers for single elements.
void eng_s::intercaler_paqtmp(eng_stmp*, g_node*) {}
void eng_s::elimine_paqtmp(eng_stmp*, int) {}
// Without effect: released constraints are marked themselves.
void eng_s::defcriteria(int, int, criteria**) {}

// --- Its own solver ---

void eng_s::set_version(int version) {
  // A forced solver overrides the caller: a text that begins with 0 gives version 1, any other
  // gives 2. The version is read when the solver is created, so an existing solver is not
  // exchanged.
  as_package->version = SOLVER_FORCED == nullptr ? version : *SOLVER_FORCED == '0' ? 1 : 2;
}
int eng_s::solved_by() { return as_package->solver ? (*as_package->solver)->solver_kind() : 0; }
int eng_s::GetModelSize(double& size) {
  // Without a solver the result is 0 and size is left as it was.
  return as_package->solver ? (*as_package->solver)->get_model_size(size) : 0;
}
g_node* eng_s::getnode_in_DSP(eng_n* element) {
  return as_package->solver ? as_package->solver->node_of(element) : nullptr;
}
// The solver is this package's own and null until a constraint needs it, but the returned node is
// the one in the owner's solver.
g_node* eng_s::getmot(void*& solver, type_HXL& kind) {
  solver = as_package->solver ? as_package->solver->get() : nullptr;
  kind = as_package->kind;
  return getnode();
}
// Lists each end once, in the order in which the constraints name them, with its node at the same
// index. Constraints A-B and B-C give A, B, C.
void eng_s::get_its_egrms(int& n, eng_n**& elements, g_node**& nodes) {
  std::vector<eng_n*> ends;
  std::vector<g_node*> their_nodes;
  for (eng_c* each : as_package->constraints) {
    d_node* node;
    eng_n *first = nullptr, *second = nullptr;
    g_node *first_node, *second_node;
    each->noeuds(node, first, second, first_node, second_node);
    for (const auto& [end, its_node] : {std::pair(first, first_node), std::pair(second, second_node)}) {
      if (end == nullptr || contains(ends, end)) continue;
      ends.push_back(end);
      their_nodes.push_back(its_node);
    }
  }
  elements = new_array(ends, n);
  nodes = new_array(their_nodes, n);
}
// Mode 1 makes this package's solver the current one, or null if it has none. Mode -1 clears the
// current one, whichever package it came from; other modes do nothing.
void eng_s::check(int mode) {
  if (mode == 1) DSP_COURANT = as_package->solver ? as_package->solver->get() : nullptr;
  if (mode == -1) DSP_COURANT = nullptr;
}

// --- Stored for the host ---

void eng_s::put_p3D2D(eng_pl* plane) { as_package->plane = plane; }
eng_pl* eng_s::get_p3D2D() { return as_package->plane; }
// Adds up the definitions of the constrained elements. An element with several constraints counts
// once, one without any not at all.
double eng_s::sumblocmaths() {
  int n;
  eng_n** elements;
  g_node** nodes;
  get_its_egrms(n, elements, nodes);
  double sum = 0;
  for (int i = 0; i < n; ++i) {
    double definition[9];
    // Only as many entries as the returned size are read; the rest of the array may be unset.
    const int size = elements[i]->getbmat(definition);
    for (int k = 0; k < size; ++k) sum += definition[k];
  }
  delete[] elements;
  delete[] nodes;
  return sum;
}

// --- Solved by the host ---

externpaq::externpaq() : externpaq(nullptr, nullptr, nullptr, 0, nullptr, 0) {}
// The unnamed arguments are ignored. Since its kind isn't M3D, activecst never creates a solver
// for such a package.
externpaq::externpaq(void* app, void*, eng_n** elements, int n, eng_n**, int)
    : eng_s(app, EXTERN, elements, n) {}
externpaq::~externpaq() = default;
// This keeps transform from handing a motion on to the elements in mode 0.
int externpaq::de_type_extern() { return 1; }
