#include "engine/constraints/constraint.h"

#include "engine/constraints/constraint_type.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/lists.h"
#include "engine/package/package.h"
#include "engine/trace/trace.h"

void add_to_element(eng_c* constraint, eng_n* element) {
  if (element != nullptr) element->as_element->constraints.push_back(constraint);
}
void remove_from_element(eng_c* constraint, eng_n* element) {
  if (element != nullptr) remove_last(element->as_element->constraints, constraint);
}

void detach_end(eng_c* constraint, eng_n* element) {
  // The solver lets go of the constraint first, while its ends are still in place. The loop then
  // removes every entry, since an element that is both ends lists the constraint twice.
  eng_s* const package = constraint->inpaq();
  if (package != nullptr && package->as_package->solver != nullptr)
    package->as_package->solver->detach(*constraint);
  while (contains(element->as_element->constraints, constraint)) remove_from_element(constraint, element);
  if (constraint->non_de_type_fixe() == 0) return;
  eng_d::dimension_data& ends = *static_cast<eng_d*>(constraint)->as_dimension;
  if (ends.first == element) ends.first = nullptr;
  if (ends.second == element) ends.second = nullptr;
  while (!ends.stand_ins.empty()) delete ends.stand_ins.back();
}

void unregister(eng_c* constraint) {
  if (eng_s* const package = constraint->inpaq()) package->addcst(constraint, -1);
  constraint->eng_c::pull();
}

// A constraint between a copy and its cone exists for the constraint that needs the copy.
static eng_c* constraint_using_copy(eng_c* constraint) {
  eng_n* const end = constraint->de_type_extradimcone() == 0
                         ? nullptr
                         : static_cast<eng_d*>(constraint)->as_dimension->second;
  eng_s* const copy = end == nullptr ? nullptr : end->getinv(nullptr);
  if (copy == nullptr) return nullptr;
  for (eng_n* part : elements_of(copy))
    for (eng_c* each : part->as_element->constraints)
      // In an outer package, such constraints have stand-ins on the copy too.
      if (eng_d* const original = each->get_duplique();
          original != nullptr && original->de_type_extradimcone() == 0)
        return original;
  return nullptr;
}

eng_c* constraint_of_host(eng_c* constraint) {
  while (constraint->getAPP() == nullptr) {
    eng_c* const original = constraint->get_duplique();
    eng_c* const next = original == nullptr ? constraint_using_copy(constraint) : original;
    if (next == nullptr) break;
    constraint = next;
  }
  return constraint;
}

// --- All constraints ---

// A callback may throw here: then there is no constraint.
static eng_c::constraint_data* new_data(void* app, int host_code) {
  // Reserving comes before allocating, so a callback that throws leaves no data behind. Without
  // NNF the id is 0 and the counter stands still.
  host::reserve_constraint(app);
  return new eng_c::constraint_data{.type = constraint_type::with_code(host_code).type,
                                    .id = NNF == nullptr ? 0 : ++NUMERO_COURANT};
}

static int n_changes = 0;
void record_change(eng_c* constraint) { constraint->as_constraint->last_change = ++n_changes; }
int latest_change() { return n_changes; }
int last_change(eng_c* constraint) {
  eng_d* const original = constraint->get_duplique();
  return original == nullptr ? constraint->as_constraint->last_change : last_change(original);
}

eng_c::eng_c(void* app, int host_code) : eng_e(app), as_constraint(new_data(app, host_code)) {
  record_change(this);
  // Equal to last_change until a later change raises that one, so the two together tell whether
  // the constraint was altered after its construction.
  as_constraint->created_at = as_constraint->last_change;
}
eng_c::~eng_c() {
  host::free_constraint(getAPP());
  delete as_constraint;
}

void eng_c::push() {
  if (REFENGINE != nullptr) REFENGINE->pushd(this);
}
void eng_c::pull() {
  if (as_constraint->registry != nullptr) as_constraint->registry->pulld(this);
}

ZYR_type_cst eng_c::type() { return as_constraint->type; }
ZYR_type_cst eng_c::get_UserType() {
  return as_constraint->user_type == ZYR_NO_CONSTRAINT ? type() : as_constraint->user_type;
}
void eng_c::set_UserType(ZYR_type_cst type) { as_constraint->user_type = type; }
ZYR_type_cst eng_c::type_viewforhxl() { return ZYR_FIX; }

int eng_c::de_type_extradimcone() { return 0; }
int eng_c::de_type_extra1() { return 0; }
int eng_c::de_type_eng_md() { return 0; }
int eng_c::non_de_type_fixe() { return 0; }
void eng_c::refresh(int) {}
eng_d* eng_c::get_duplique() { return nullptr; }
eng_d* eng_c::eventually_convert_into_coincidency() { return nullptr; }
eng_md* eng_c::defined_with() { return nullptr; }
void eng_c::defined_with(eng_md*) {}
int eng_c::is_activated_in_HXL() { return as_constraint->is_active; }

// A stand-in has the priority of its original.
int eng_c::get_priority() {
  eng_d* const original = get_duplique();
  return original == nullptr ? as_constraint->priority : original->get_priority();
}

// The solver reads priorities only when it finds a new conflict, so the constraint is added again.
static void update_priority_in_solver(eng_c* constraint) {
  eng_s* const package = constraint->inpaq();
  // An inactive constraint may have no package, so is_active has to be tested before the package
  // is used.
  if (constraint->as_constraint->is_active && !package->as_package->is_busy &&
      !package->as_package->conflicts.empty()) {
    package->as_package->solver->deactivate(*constraint);
    package->as_package->solver->activate(*constraint);
  }
  if (constraint->non_de_type_fixe() == 0) return;
  for (eng_d* stand_in : static_cast<eng_d*>(constraint)->as_dimension->stand_ins)
    update_priority_in_solver(stand_in);
}
void eng_c::set_priority(int priority) {
  // The new priority is stored before the update, because the solver is to find it when the
  // constraint is added again.
  if (std::exchange(as_constraint->priority, priority) != priority) update_priority_in_solver(this);
}

void eng_c::set_ignored() { as_constraint->is_ignored = get_priority() > 0; }
void eng_c::unset_ignored() { as_constraint->is_ignored = false; }
int eng_c::is_ignored() { return as_constraint->is_ignored; }

eng_s* eng_c::inpaq() { return as_constraint->package; }
void eng_c::inpaq(eng_s* package) {
  eng_c* self = this;
  // The old package is left first. The assignment comes last, so the new package stands whatever
  // defcst does to the field.
  if (inpaq() != nullptr && inpaq() != package) inpaq()->defcst(-1, 1, &self);
  as_constraint->package = package;
}
void eng_c::resetdsp() { as_constraint->package = nullptr; }

int eng_c::getid() { return as_constraint->id; }
void eng_c::setid(int id) { as_constraint->id = id; }
void eng_c::logaction(const char* text) {
  std::ofstream* const out = text == nullptr ? nullptr : fichier_mov(0);
  if (out != nullptr) *out << "constraint Nid=" << getid() << " " << text << '\n';
}

// --- Fix constraints ---

static void detach(eng_f* fix) {
  unregister(fix);
  eng_n* const element = fix->as_constraint->fixed;
  if (element == nullptr) return;
  // Another fix constraint may have become the rivet since, and it must stay.
  if (element->rivet() == fix) element->rivet(nullptr);
  if (fix->as_constraint->has_specified) element->specify_unfix();
  remove_from_element(fix, element);
}

eng_f::eng_f(void* app, eng_n* element) : eng_c(app, ZYR_CODE_FIX) {
  as_constraint->fixed = element;
  add_to_element(this, element);
  push();
  if (element == nullptr) return;
  element->rivet(this);
  // Has to be read before specify_fix, which would make every element look as if it had been fixed
  // before.
  as_constraint->has_specified = element->is_specified_fixed() == 0;
  element->specify_fix();
  eng_c* self = this;
  try {
    // When a constructor throws, its own destructor doesn't run, so the links made above are
    // undone by hand. The data is still freed by ~eng_c.
    if (eng_s* const package = element->getinv(nullptr)) package->defcst(1, 1, &self);
  } catch (...) {
    detach(this);
    throw;
  }
}
eng_f::~eng_f() { detach(this); }

void eng_f::lread(ZYR_type_cst& type, eng_n*& first, eng_n*& second) {
  type = ZYR_FIX;
  first = as_constraint->fixed;
  second = nullptr;
}
ZYR_dim_status eng_f::get_status() { return ZYR_NOTHING_TO_REPORT; }
int eng_f::was_forced() { return was_forced_; }
void eng_f::is_forced() { was_forced_ = 1; }

void eng_f::logaction(const char* text) {
  eng_n* const element = as_constraint->fixed;
  std::ofstream* const out = text == nullptr || element == nullptr ? nullptr : fichier_mov(0);
  if (out != nullptr) *out << "fix constraint on Set P" << element->getnumero() << " " << text << '\n';
}
