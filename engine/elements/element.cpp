/*
 * Keeps an element consistent with everything that refers to it: the owner above, the constraints
 * that end on it, the solvers that have a node for it, and the root and registry that list it. A
 * motion first goes to the solvers and the geometry through mise_a_jour, and then to the host
 * through report_motion, which moves back whatever wasn't reported if the host throws. A drag step
 * stores its motion until maj_and_apply_delayed sends it along the same path. The defaults
 * describe a plain element without geometry, for derived classes to override.
 */
#include "engine/elements/element.h"

#include <algorithm>
#include <ranges>
#include <utility>
#include <vector>

#include "engine/cones/cone.h"
#include "engine/constraints/constraint.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/host/settings.h"
#include "engine/lists.h"
#include "engine/mathematics/distances.h"
#include "engine/mathematics/matrices.h"
#include "engine/mathematics/vectors.h"
#include "engine/package/package.h"
#include "engine/package/solve.h"
#include "engine/root.h"
#include "engine/trace/trace.h"

// --- Base class of elements and constraints ---

eng_e::eng_e(void* app) : app_(app) {}
eng_e::~eng_e() = default;
void* eng_e::getAPP() { return app_; }
void* eng_e::getAPP(int) { return app_; }
int eng_e::nAPP() { return 1; }
void eng_e::setAPP(void* app) { app_ = app; }
void* eng_e::getZYRI() { return second_app_; }
void eng_e::setZYRI(void* pointer, int enter) {
  second_app_ = pointer;
  if (pointer != nullptr && enter != 0) push();
}

// --- Construction and destruction ---

// The callback may throw; then there is no element.
static eng_n::element_data* new_data(void* app) {
  // This comes before the allocation, so nothing is left behind when it throws.
  host::reserve_node(app);
  return new eng_n::element_data;
}

eng_n::eng_n(void* app) : eng_e(app), as_element(new_data(app)) {
  if (NNF != nullptr) as_element->number = ++NUMERO_COURANT;
  if (REFENGINE != nullptr) REFENGINE->add_root(this);
}

// Composites don't count as packages here.
static bool is_in_package(eng_n* element) {
  // A point in a cylinder that has no owner itself is therefore not in a package.
  eng_s* owner = element->as_element->owner;
  while (owner != nullptr && owner->is_a_eng_cd() != 0) owner = owner->as_element->owner;
  return owner != nullptr;
}

eng_n::~eng_n() {
  // An angle only points to its hinge, so the pointer is cleared before it would dangle.
  for (eng_d* angle : as_element->hinge_of) angle->as_dimension->hinge = nullptr;
  // Each pass must take the last constraint off the list, either by deleting it or by detaching
  // this end, or the loop wouldn't finish.
  while (!as_element->constraints.empty()) {
    eng_c* const constraint = as_element->constraints.back();
    const bool is_registered = constraint->as_constraint->registry != nullptr;
    const bool is_fix = constraint->non_de_type_fixe() == 0;
    // A fix has no use without its element. A dimension is deleted only if it is registered and
    // the element is in a package; otherwise it survives and merely loses this end.
    if (is_fix || (is_registered && is_in_package(this))) {
      delete constraint;
    } else {
      detach_end(constraint, this);
    }
  }
  while (!as_element->solvers.empty()) as_element->solvers.back()->remove(this);
  for (eng_s* package : as_element->packages) {
    remove_last(package->as_package->elements, this);
    package->as_package->last_motions.clear();
  }
  // The steps from here to pull still read as_element, so they must come before it is deleted.
  set_owner(this, nullptr);
  if (as_element->root != nullptr) as_element->root->rem_root(this);
  pull();
  delete as_element;
}

void eng_n::push() {
  if (REFENGINE != nullptr) REFENGINE->pushg(this);
}
void eng_n::pull() {
  // The element remembers its registry, because REFENGINE may be null or another root by now.
  if (as_element->registry != nullptr) as_element->registry->pullg(this);
}

// --- Kind; derived classes override these ---

ZYR_type_elem eng_n::identify() { return ZYR_NO_ELEMENT; }
int eng_n::de_type_s() { return 0; }
int eng_n::degre() { return 0; }
ZYR_class_elem eng_n::class_elem() { return ZYR_SIMPLE; }
double eng_n::angle() { return 0; }
double eng_n::radius() { return 0; }
eng_n* eng_n::dup(double*) { return nullptr; }
int eng_n::de_type_extern() { return 0; }
void eng_n::setextern(int) {}
int eng_n::is_temporary() { return 0; }
int eng_n::is_a_eng_cd() { return 0; }
int eng_n::use_only_one_line() { return 0; }
void eng_n::setbmat(double*) {}
int eng_n::getbmat(double*) { return 0; }

int eng_n::de_type_extra() { return 0; }
int eng_n::de_type_extra_cone() {
  // A part of a cone answers for the cone that owns it.
  eng_s* const owner = as_element->owner;
  return owner != nullptr && owner->identify() == ZYR_CONE ? owner->de_type_extra_cone() : 0;
}

// Only cylinders and spheres are represented by one part. The other composites have several.
eng_n* eng_n::user(int mode, eng_d* dimension) {
  eng_s* const owner = as_element->owner;
  if (owner == nullptr || owner->is_a_eng_cd() == 0) return this;
  const ZYR_type_elem kind = owner->identify();
  // Mode 0 gives the cylinder or sphere for its part, mode 1 any composite from axis system to
  // cone, and mode 3 a cylinder or sphere unless it is hidden from the dimension. Other modes give
  // the element itself. Mode 1 compares enum values, so it depends on their order.
  const bool represents_owner = mode == 0   ? is_round(kind)
                                : mode == 1 ? kind >= ZYR_AXIS_SYSTEM && kind <= ZYR_CONE
                                : mode == 3
                                    ? is_round(kind) && static_cast<eng_cd*>(owner)->is_hidden(dimension) == 0
                                    : false;
  return represents_owner ? owner : this;
}

ZYR_type_elem eng_n::type_viewforhxl() {
  eng_n* const shown = round_surface_of(this);
  const ZYR_type_elem kind = shown->identify();
  if (kind == ZYR_CONE || kind == ZYR_CIRCLE) return ZYR_PACKAGE;  // rigid sets
  if (!is_round(kind)) return kind;
  // A cylinder or sphere keeps its kind only if the setting allows it and it isn't hidden.
  // Otherwise the solver gets the axis as a line or the centre as a point.
  if (USE_CYL_AND_SPH_OF_HXL != 0 && static_cast<eng_cd*>(shown)->is_hidden(nullptr) == 0) return kind;
  return kind == ZYR_CYLINDER ? ZYR_LINE : ZYR_POINT;
}

// --- Curves and surfaces override these ---

int eng_n::nC1() { return 0; }
double eng_n::C1(int) { return 0; }
int eng_n::sC1(int) { return 1; }
int eng_n::evaluator1(double*, double*, double*, double) { return 0; }
int eng_n::evaluator2(double*, double*, double*, double*, double*, double*, double, double) { return 0; }
int eng_n::evaluator_onlyp(double* p, double*) {
  double definition[9];
  // getbmat fills the array while the arguments are evaluated, before anything is copied. At most
  // three numbers are written to p, and none for an element without a definition.
  std::copy_n(definition, std::min(3, getbmat(definition)), p);
  return 1;
}
void eng_n::equivaut(ZYR_type_elem, double*, ZYR_type_cst& type, ZYR_type_elem& kind, vector_3D&,
                     vector_3D&) {
  type = ZYR_NO_CONSTRAINT;
  kind = ZYR_NO_ELEMENT;
}

// --- The packages above ---

static std::vector<eng_s*> packages_above(eng_n* element) {
  std::vector<eng_s*> packages;
  // The nearest owner comes first and the outermost last.
  for (eng_s* each = element->as_element->owner; each != nullptr; each = each->as_element->owner) {
    packages.push_back(each);
  }
  return packages;
}

eng_s* eng_n::getinv(eng_s* owner) {
  // Null asks for the owner; any other argument changes it and returns null.
  if (owner == nullptr) return as_element->owner;
  throw_if_busy(as_element->owner);
  if (owner != this && is_package(owner)) throw_if_busy(owner);
  // An element must not end up inside itself, so an owner that already lies within this element is
  // refused. All checks come before set_owner, and a throw leaves the ownership as it was.
  if (contains(packages_above(owner), this)) throw ZYRInputError();
  // Passing the element itself, or something that isn't a package, takes it out of its owner.
  set_owner(this, owner != this && is_package(owner) ? owner : nullptr);
  return nullptr;
}

// Climbs to the ancestor that lies directly in the package. For a point in a cylinder in the
// package this is the cylinder; for an element outside the package it is null.
eng_n* member_of(eng_s* package, eng_n* element) {
  while (element != nullptr && element->as_element->owner != package) element = element->as_element->owner;
  return element;
}

eng_s** eng_n::getlist_inv(int& n) { return new_array(packages_above(this), n); }

int eng_n::est_un_ancetre_de(eng_n* element) { return element == this; }

void eng_n::set_order(int order, int grow) {
  eng_s* const owner = as_element->owner;
  if (grow != 0 && owner != nullptr) {
    // An order beyond the owner's current value raises that value. Otherwise the owner makes room
    // among the later orders. The element's own order is written last, so the owner's changes
    // can't affect it.
    if (order > owner->is_sequential()) {
      owner->set_sequential(order);
    } else {
      owner->increment_order_if_superieur_a(order);
    }
  }
  as_element->order = order;
}
int eng_n::get_order() { return as_element->order; }

// --- Constraints on the element ---

eng_c** eng_n::getlist_cst(int& n) {
  std::vector<eng_c*> found;
  for (eng_s* package : packages_above(this)) {
    for (eng_c* each : as_element->constraints) {
      // Constraints of packages that aren't above the element are left out. Those of the nearest
      // package come first.
      if (each->as_constraint->package == package) found.push_back(each);
    }
  }
  return new_array(found, n);
}

// Constraints on a composite end on its parts.
static void add_registered(eng_n* element, std::vector<eng_c*>& found) {
  for (eng_c* each : element->as_element->constraints) {
    // A constraint between two parts of the same composite is met twice, so duplicates are
    // filtered out.
    if (each->as_constraint->registry != nullptr && !contains(found, each)) found.push_back(each);
  }
  if (element->is_a_eng_cd() == 0) return;
  for (eng_n* part : elements_of(static_cast<eng_s*>(element))) add_registered(part, found);
}
eng_c** eng_n::getlist_ref_cst(int& n) {
  std::vector<eng_c*> found;
  if (identify() != ZYR_PACKAGE) add_registered(this, found);
  return new_array(found, n);
}

eng_c** eng_n::getlist_cst_if_seq(int& n, eng_s**& packages) {
  std::vector<eng_c*> found;
  std::vector<eng_s*> other_ends;
  for (const auto& [constraint, member] : constraints_to_earlier_steps(this)) {
    if (!is_package(member)) continue;
    found.push_back(constraint);
    other_ends.push_back(static_cast<eng_s*>(member));
  }
  // The two arrays run in parallel: entry i of packages is the other end of constraint i, and n is
  // the length of both.
  packages = new_array(other_ends, n);
  return new_array(found, n);
}

void eng_n::resetlocation() {
  as_element->has_been_set = true;
  for (eng_c* each : as_element->constraints) {
    // Fixes are in the same list but aren't dimensions, so they must be skipped before the cast
    // below.
    if (each->non_de_type_fixe() == 0) continue;
    eng_d* const dimension = static_cast<eng_d*>(each);
    const eng_d::dimension_data& data = *dimension->as_dimension;
    // Only a dimension that still lacks a value is measured, and only once both ends are located.
    // An existing value is never overwritten here.
    if (!is_measured(data.value) && data.first != nullptr && data.second != nullptr &&
        is_located(data.first) && is_located(data.second))
      set_measured_value(*dimension);
  }
}

// --- Numbers ---

int eng_n::getnumero() { return as_element->number; }
int eng_n::getMAXn() { return as_element->number; }
void eng_n::setMAXn(int) {}
void eng_n::setMAXnfat(int number) {
  for (eng_s* each : packages_above(this)) each->setMAXn(number);
}
void eng_n::setnumero(int number) {
  as_element->number = number;
  // The number is passed to all packages above and then to the element itself, which matters where
  // a derived class overrides setMAXn.
  setMAXnfat(number);
  setMAXn(number);
}
eng_n* eng_n::numberednode(int number) { return as_element->number == number ? this : nullptr; }

// --- Fixed elements ---

void eng_n::rivet(eng_f* fix) { as_element->rivet = fix; }
eng_f* eng_n::rivet() { return as_element->rivet; }
void eng_n::setfixapp(void* app) {
  if (rivet() != nullptr) rivet()->setAPP(app);
}
void* eng_n::getfixapp() { return rivet() == nullptr ? nullptr : rivet()->getAPP(); }

void eng_n::manage_fix(ZYR_type_life life, int priority) {
  if (life == ZYR_MAKE) {
    if (rivet() == nullptr) new eng_f(getAPP(), this);  // which becomes its rivet
    specify_fix();
    rivet()->set_priority(priority);
  } else if (life == ZYR_END) {
    // Without a rivet the delete does nothing and only the flag is cleared.
    delete rivet();
    specify_unfix();
  }
}

int eng_n::fixabsolute(int fixed) {
  // Values other than 0 and 1 change nothing and only ask for the state.
  if (fixed == 0 || fixed == 1) as_element->is_absolute = fixed == 1;
  return as_element->is_absolute;
}
int eng_n::fixabsolute() { return as_element->is_absolute; }

// Only the solver of the package above knows whether the element is fixed there.
static package_solver* solver_above(eng_n* element) {
  eng_s* const owner = element->as_element->owner;
  // An element without an owner, or in a package without a solver, counts as not fixed there.
  return owner == nullptr ? nullptr : owner->as_package->solver.get();
}
int eng_n::is_fixed_in_HXL() {
  const package_solver* const solver = solver_above(this);
  return solver != nullptr && solver->is_fixed(this);
}
int eng_n::is_specified_fixed() { return as_element->is_specified_fixed; }
void eng_n::specify_fix() { as_element->is_specified_fixed = true; }
void eng_n::specify_unfix() { as_element->is_specified_fixed = false; }

int eng_n::fix() {
  // The result combines two states: 0 is neither, 1 specified only, 2 specified and fixed in the
  // solver, 3 fixed in the solver only.
  if (is_fixed_in_HXL() != 0) return is_specified_fixed() != 0 ? 2 : 3;
  return is_specified_fixed();
}
void eng_n::fix(int state) {
  as_element->is_specified_fixed = state == 1 || state == 2;
  // The switch is a toggle, so it is used only if the solver's state differs from the wanted one.
  // Without a solver it has no effect, and state 2 then reads back as 1.
  if ((is_fixed_in_HXL() != 0) != (state >= 2)) switch_fix_in_HXL();
}
void eng_n::switch_fix_in_HXL() {
  if (package_solver* const solver = solver_above(this)) solver->set_fixed(this, !solver->is_fixed(this));
}
void eng_n::fix_in_HXL() {
  if (is_fixed_in_HXL() == 0) switch_fix_in_HXL();
}
void eng_n::unfix_in_HXL() {
  if (is_fixed_in_HXL() != 0) switch_fix_in_HXL();
}
void eng_n::set_uptodate_in_HXL() {
  if (is_specified_fixed() != 0) {
    fix_in_HXL();
  } else {
    unfix_in_HXL();
  }
}

// --- Nodes in solvers ---

void eng_n::resetnode() {}
void eng_n::setg(void* solver, void* node) {
  if (node != nullptr) {
    as_element->nodes[solver] = node;
    return;
  }
  as_element->nodes.erase(solver);
  for (package_solver* each : as_element->solvers) {
    // The loop ends at once, because remove changes the list that it runs over.
    if (each->get() == solver) return each->remove(this);
  }
}
void* eng_n::getg(void* solver) {
  // A node that was set through setg takes precedence over the one that the solver knows.
  if (const auto found = as_element->nodes.find(solver); found != as_element->nodes.end())
    return found->second;
  for (package_solver* each : as_element->solvers) {
    if (each->get() == solver) return each->node_of(this);
  }
  return nullptr;
}

// --- Motions ---

void eng_n::move(double (*)[4]) {}

void eng_n::mise_a_jour(double (*matrix)[4]) {
  // Every solver that has the element records the motion, so that its own position keeps up with
  // the geometry.
  for (package_solver* each : as_element->solvers) each->record_motion(this, matrix);
  move(matrix);
}

void eng_ex::mise_a_jour(double (*matrix)[4]) { eng_n::mise_a_jour(matrix); }

void move_without_report(eng_n* element, const HXL3_transform_3d& motion) {
  double matrix[4][4];
  motion.to_4x4(matrix);
  if (element->rivet() != nullptr && element->rivet()->is_activated_in_HXL() == 0)
    element->rivet()->is_forced();
  if (REFENGINE != nullptr) {
    REFENGINE->trace_matrice(TRANSFORMATION_UNIQUE ? 0 : 16, *matrix,
                             "suite appel HXL3D : transformation du noeud ", element, element->getAPP());
  }
  element->mise_a_jour(matrix);
}

static bool is_reported_by_elements(eng_n* element) {
  // Outside MODE_SOLVE the host hears about a package through its elements, one by one, unless the
  // package is extern. Otherwise the package is reported as a single element.
  return MODE_SOLVE == 0 && element->identify() == ZYR_PACKAGE && element->de_type_extern() == 0;
}
static void report_motion(eng_n* element, double (*matrix)[4], double (*back)[4]) {
  // The packages whose elements are being reported, each in the one before, and how many were reported.
  std::vector<std::pair<eng_s*, std::size_t>> packages;
  const auto find_next = [&packages]() -> eng_n* {
    while (!packages.empty()) {
      auto& [package, n_reported] = packages.back();
      // The count goes up when an element is handed out, so it already includes an element whose
      // report then fails.
      if (n_reported < elements_of(package).size()) return elements_of(package)[n_reported++];
      packages.pop_back();
    }
    return nullptr;
  };
  for (eng_n* next = element; next != nullptr; next = find_next()) {
    if (is_reported_by_elements(next)) {
      packages.emplace_back(static_cast<eng_s*>(next), 0);
      continue;
    }
    try {
      next->transform(matrix);
    } catch (...) {  // the elements that weren't reported move back
      // The element that failed is already counted as reported, so it is moved back separately.
      // Take a package of a and an inner package of b and c: if b throws, b moves back here and c
      // in the loop below, while a keeps its new position because the host has accepted it.
      next->mise_a_jour(back);
      for (const auto& [package, n_reported] : packages | std::views::reverse) {
        for (eng_n* each : elements_of(package) | std::views::drop(n_reported)) each->mise_a_jour(back);
        // The elements of this package may now disagree, so its last solution no longer holds.
        invalidate_last_solve(package);
      }
      throw;
    }
  }
}
void report_motion(eng_n* element, const HXL3_transform_3d& motion) {
  std::optional<scoped_value<bool>> at_work;
  eng_s* const owner = element->as_element->owner;
  // The owner is marked as busy until this function returns or throws, so getinv refuses to change
  // its elements while the host is being called.
  if (owner != nullptr) at_work.emplace(owner->as_package->is_busy, true);
  double matrix[4][4], back[4][4];
  motion.to_4x4(matrix);
  motion.inverse().to_4x4(back);
  report_motion(element, matrix, back);
}

void eng_n::maj_and_apply(double (*matrix)[4]) {
  const HXL3_transform_3d motion = read_motion(*matrix);
  // The order matters: report_motion assumes that the geometry has already moved, since it applies
  // the inverse to the elements that the host didn't take.
  move_without_report(this, motion);
  report_motion(this, motion);
}

// Copies of cones move too. Constraints within a package aren't affected when the whole package moves.
void eng_n::move_opt(double (*matrix)[4]) {
  // This calls move directly, so neither the solvers nor the host are told here. The packages
  // concerned have their last solution invalidated instead.
  move(matrix);
  for (eng_n* part : with_all_below(this)) {
    if (part->identify() == ZYR_CONE) move_copies_of(static_cast<eng_cn*>(part), *this, matrix);
    for (eng_c* each : part->as_element->constraints) {
      eng_s* const package = each->inpaq();
      if (package != nullptr && package->est_un_ancetre_de(this) != 0) invalidate_last_solve(package);
    }
  }
}

// The host knows a composite, not its parts.
void eng_n::transform(double (*matrix)[4]) {
  eng_s* const owner = as_element->owner;
  // An element without an owner isn't reported to the host.
  if (owner == nullptr) return;
  transform_object(matrix, owner->is_a_eng_cd() != 0 ? owner->getAPP() : getAPP());
}

void release_host_object(eng_n* element) {
  host::free_leaf(element->getAPP());
  // The pointer is cleared so that nothing later passes a released object to the host.
  element->setAPP(nullptr);
}

void transform_object(double (*matrix)[4], void* object) {
  if (object == nullptr) return;
  if (TRANSFORMATION_UNIQUE && REFENGINE != nullptr) {
    // Several parts can lead to the same composite object. It is noted as transformed at the first
    // call, and later calls return here instead of moving it again.
    if (REFENGINE->already_currently_transformed(object) != 0) return;
    REFENGINE->current_transformation(object);
  }
  if (traces_in_detail()) trace_matrice(16, *matrix, "     -> eng_n appel PF_TRANSFORM :", nullptr, object);
  host::transform(matrix, object);
}

// --- The motion of a drag step, stored until the step has succeeded ---

void eng_n::delayed(double (*matrix)[4]) {
  // A later drag step replaces the stored motion and isn't added to it.
  as_element->delayed = read_motion(*matrix);
  if (REFENGINE != nullptr) {
    REFENGINE->trace_matrice(16, *matrix, "dragging -> HXL3D : stockage transformation du noeud ", this,
                             getAPP());
  }
}
void eng_n::reset_mat_data() { as_element->delayed.reset(); }
int eng_n::has_been_really_dragged() { return as_element->delayed.has_value(); }
void eng_n::maj_and_apply_delayed() {
  // Without a stored motion nothing moves. Applying it doesn't clear it; reset_mat_data does.
  if (!as_element->delayed) return;
  double matrix[4][4];
  as_element->delayed->to_4x4(matrix);
  maj_and_apply(matrix);
}
void eng_n::getmat(double (*matrix)[4]) {
  if (!as_element->delayed) return;
  // Only the rotation is written, as three numbers in each of the first three rows. The other
  // entries stay as the caller left them.
  for (int i = 0; i < 3; ++i) write_vector(as_element->delayed->rotation.row[i], matrix[i]);
}

// --- The accumulated motion of a curve or surface; later motions are multiplied on the left ---

void eng_n::cumul(double* matrix) {
  // Only evaluated elements need this, because the host still computes them at their first
  // position.
  if (matrix == nullptr || class_elem() != ZYR_EVALUATED) return;
  as_element->cumul = read_motion(matrix) * as_element->cumul.value_or(HXL3_transform_3d{});
}
double* eng_n::cumul() { return as_element->cumul ? new_matrix(*as_element->cumul) : nullptr; }

// --- Comparison ---

int eng_n::isuptodate(int& n, eng_d**& stale) {
  n = 0;
  stale = nullptr;
  return 1;
}

int eng_n::delta(eng_n* other, int) {
  if (other == nullptr) return 0;
  const ZYR_type_elem kind = identify();
  if (other->identify() != kind) return 1;

  const double tolerance = REFENGINE == nullptr ? 0.0001 : tolerances().linear;
  // The angle is chosen so that a turn over the size of the model stays within the linear
  // tolerance: 0.01 at size 100 gives 0.0001 radians. Sizes below 1 count as 1.
  const double angle = tolerance / std::max(1.0, std::abs(tolerances().size));
  double a[9] = {}, b[9] = {};
  getbmat(a);
  other->getbmat(b);
  // The gap stays 0 for kinds other than point, line and plane, so two elements of such a kind
  // count as equal here.
  double gap = 0;
  if (kind == ZYR_POINT) gap = distance(read_vector(a), read_vector(b));
  if (kind == ZYR_LINE) gap = distance(read_line(a), read_line(b));
  if (kind == ZYR_PLANE) gap = read_plane(a).distance_to_point(read_vector(b));
  const bool has_direction = kind == ZYR_LINE || kind == ZYR_PLANE;
  return gap > tolerance || (has_direction && angle_between(read_vector(a + 3), read_vector(b + 3)) > angle);
}

// --- Traces ---

void eng_n::type_into_char(char* text) { std::copy_n("yy", 2, text); }

eng_n* eng_n::for_trace() {
  if (says_yes(SHOW_CD_AS_IS)) return this;
  eng_n* const shown = composite_of(this);
  // A copy of a cone is traced as the cone that it was made from.
  const bool is_copy = shown->identify() == ZYR_CONE && shown->de_type_extra_cone() != 0;
  return is_copy ? static_cast<extracone*>(shown)->get_source_cone() : shown;
}

void eng_n::type_for_trace(char* text, ZYR_type_elem& type) {
  if (text == nullptr) return;
  // type_into_char writes two letters without a terminator, so the text needs room for three
  // characters and is ended here.
  text[2] = '\0';
  eng_n* const shown = for_trace();
  type = shown == nullptr ? ZYR_NO_ELEMENT : shown->identify();
  if (shown != nullptr) shown->type_into_char(text);
}
