/*
 * Keeps the state that belongs to one root: tolerances, the lists of elements and constraints,
 * pointers stored for the host, the motion of a drag and the indentation of the trace. Each listed
 * object points back to the root that lists it; `enter` and `leave` change the list and this
 * pointer together. Free functions such as `tolerances` reach the current root through the global
 * REFENGINE. A drag starts with `init_matrices`, then takes one `set_matrice_draggante` per step,
 * and the product can be read back at any time.
 */
#include "engine/root.h"

#include <algorithm>
#include <string>

#include "engine/constraints/constraint.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/lists.h"
#include "engine/mathematics/matrices.h"
#include "engine/trace/trace.h"
#include "foundation/read_motion.h"

// The constructor only raises the global USE_CYL_AND_SPH_OF_HXL. A second root with a non-zero
// `translate` therefore doesn't take back the choice of the first.
eng_a::eng_a(double tolerance, double size, int translate) : as_root(new root_data) {
  settol(tolerance, size);
  if (USE_HXL_CANONICS != nullptr || translate == 0) USE_CYL_AND_SPH_OF_HXL = 1;
}

// The listed objects aren't deleted here and may live longer than the root, so their back pointers
// are cleared before the lists go. REFENGINE is cleared only if it is this root, but
// NUMERO_COURANT is reset in either case.
eng_a::~eng_a() {
  if (REFENGINE == this) REFENGINE = nullptr;
  NUMERO_COURANT = 0;
  for (eng_n* each : as_root->roots) each->as_element->root = nullptr;
  for (eng_n* each : as_root->elements) each->as_element->registry = nullptr;
  for (eng_c* each : as_root->constraints) each->as_constraint->registry = nullptr;
  delete as_root;
}

void eng_a::settol(double tolerance, double size) {
  as_root->tolerance = tolerance;
  as_root->size = size;
}

void eng_a::gettol(double& tolerance, double& size) {
  tolerance = as_root->tolerance;
  size = as_root->size;
}

// Without a root the defaults apply: 0.001 and 1000, hence an angular tolerance of 0.001 / 1000 =
// 0.000001.
engine_tolerances tolerances() {
  if (REFENGINE == nullptr) return {};
  return {REFENGINE->as_root->tolerance, REFENGINE->as_root->size};
}

// --- Registries ---

// Every object stores the root that lists it. So it is listed only once, and is removed from the right root
// even when another root is the current one.
template <class Object>
static void enter(eng_a* root, eng_a*& listed_by, std::vector<Object*> eng_a::root_data::*list,
                  Object* object) {
  // A repeated call adds no second entry and keeps the place in the list.
  if (listed_by == root) return;
  // An object that changes roots must leave the old list first. Otherwise the destructor of the
  // old root would clear a pointer that already names the new one.
  if (listed_by != nullptr) remove_last(listed_by->as_root->*list, object);
  (root->as_root->*list).push_back(object);
  listed_by = root;
}
template <class Object>
static void leave(eng_a* root, eng_a*& listed_by, std::vector<Object*> eng_a::root_data::*list,
                  Object* object) {
  // An object that was already removed, or that another root lists, stays as it is.
  if (listed_by != root) return;
  remove_last(root->as_root->*list, object);  // searches from the end: most objects are deleted soon
  listed_by = nullptr;
}

// `root` and `registry` are separate back pointers, so an element can be in `roots` and in
// `elements` at the same time, and leaving one list doesn't affect the other.
void eng_a::add_root(eng_n* element) {
  if (element != nullptr) enter(this, element->as_element->root, &root_data::roots, element);
}
void eng_a::rem_root(eng_n* element) {
  if (element != nullptr) leave(this, element->as_element->root, &root_data::roots, element);
}
void eng_a::pushg(eng_n* element) {
  if (element != nullptr) enter(this, element->as_element->registry, &root_data::elements, element);
}
void eng_a::pullg(eng_n* element) {
  if (element != nullptr) leave(this, element->as_element->registry, &root_data::elements, element);
}
void eng_a::pushd(eng_c* constraint) {
  if (constraint != nullptr)
    enter(this, constraint->as_constraint->registry, &root_data::constraints, constraint);
}
void eng_a::pulld(eng_c* constraint) {
  if (constraint != nullptr)
    leave(this, constraint->as_constraint->registry, &root_data::constraints, constraint);
}
// Unlike the lists above, this one has no back pointer and doesn't notice a pointer that is added
// twice.
void eng_a::add(void* app) { as_root->pointers.push_back(app); }
void eng_a::substract(void* app) { remove_first(as_root->pointers, app); }

void eng_a::getinfo(int& n_elements, eng_n**& elements, int& n_constraints, eng_c**& constraints) {
  elements = lent_array(as_root->elements, n_elements);
  constraints = lent_array(as_root->constraints, n_constraints);
}

// `kind` is read and written. ZYR_NO_ELEMENT accepts every kind, another value restricts the
// search to that kind. It receives the kind of the element found and stays unchanged when there is
// none.
eng_n* eng_a::knows_as(void* app, ZYR_type_elem& kind) {
  if (app == nullptr) return nullptr;
  for (eng_n* each : as_root->elements) {
    if (kind != ZYR_NO_ELEMENT && each->identify() != kind) continue;
    if (!host::is_same(app, each->getAPP())) continue;
    kind = each->identify();
    if (each->getAPP() != nullptr && traces_in_detail()) {
      trace_file("element deja dans le solveur   : ", host::name_of(each->getAPP()).c_str());
    }
    return each;
  }
  return nullptr;
}

// Constraints are compared by pointer, not by `host::is_same`, and several may belong to the same
// host object.
eng_c** eng_a::knows_as_cst(void* app, int& n) {
  std::vector<eng_c*> found;
  if (app != nullptr) {
    for (eng_c* each : as_root->constraints) {
      if (each->getAPP() == app) found.push_back(each);
    }
  }
  return new_array(found, n);
}

eng_n* eng_a::numberednode(int number) {
  for (eng_n* each : as_root->roots) {
    if (eng_n* found = each->numberednode(number)) return found;
  }
  return nullptr;
}

// --- Packages ---

eng_s* eng_a::le_sous_paquet_de(eng_n* element, eng_s* package) {
  // Climbs from the whole element through its owners until the next owner is `package`. With an
  // element in P1, P1 in P2 and P2 in `package`, the result is P2.
  if (element == nullptr) return nullptr;
  eng_n* const whole_element = element->user(0, nullptr);
  eng_n* candidate = whole_element;
  while (package != nullptr && candidate != nullptr) {
    eng_n* const owner = candidate->getinv(nullptr);
    if (owner == package || owner == nullptr) break;
    candidate = owner;
  }
  // Null means that the element lies directly in `package`, that `package` is null, or that the
  // climb reached the top without meeting it.
  if (candidate == whole_element || candidate->getinv(nullptr) == nullptr) return nullptr;
  return static_cast<eng_s*>(candidate);  // an owner is a package
}

// --- Drags ---

void eng_a::init_matrices() { as_root->drag = as_root->step = {}; }

void eng_a::set_matrice_draggante(double* step) {
  // Null ends the drag but leaves both matrices, so the total motion can still be read afterwards.
  MODE_DRAG = step != nullptr ? DRAG_BY_MATRIX : NO_DRAG;
  if (step == nullptr) return;
  // A step that isn't a rigid motion moves nothing.
  as_root->step = HXL3_read_motion(reinterpret_cast<const double(*)[4]>(step)).value_or(HXL3_transform_3d());
  as_root->drag = as_root->drag * as_root->step;  // hosts rely on this order
}

double* eng_a::matrice_draggante() { return new_matrix(as_root->drag); }
double* eng_a::cur_matrice_draggante() { return new_matrix(as_root->step); }

int eng_a::type_de_la_matrice(double (*matrix)[4]) {
  return is_translation(read_motion(*matrix), as_root->tolerance, as_root->size);
}

// Must be called before each drag step, or objects of the former step still count as moved.
void eng_a::new_current_transformation() { as_root->moved.clear(); }
void eng_a::current_transformation(void* app) {
  if (app != nullptr) as_root->moved.push_back(app);
}
int eng_a::already_currently_transformed(void* app) { return contains(as_root->moved, app); }

// --- Flags and traces ---

void eng_a::set_dofm(int mode) { as_root->freedom_mode = mode; }
int eng_a::in_dofm() { return as_root->freedom_mode; }

int eng_a::trace_file() { return fichier_trace(0); }
void eng_a::indent(int steps) {
  // One step is two spaces: `indent(1)` goes from 0 to 2, and `indent(-2)` then stops at 0 instead
  // of going negative.
  if (traces_in_detail()) as_root->indentation = std::max(0, as_root->indentation + 2 * steps);
}
void eng_a::trace_file(const char* a, const char* b) {
  if (!traces_in_detail()) return;
  const std::string indentation(static_cast<std::size_t>(as_root->indentation), ' ');
  fichier_trace(a, b, indentation.empty() ? nullptr : indentation.c_str());
}
void eng_a::trace_matrice(int n, double* matrix, const char* title, eng_n* element, void*) {
  // Only whole rows of four are written below: n = 16 gives four rows, n = 12 gives three.
  if (matrix == nullptr || !traces_in_detail()) return;
  if (element != nullptr) trace_file(title, itoc(element->getMAXn()));
  std::ofstream out = open_trace();
  for (int row = 0; row < n / 4; ++row) {
    out << std::string(static_cast<std::size_t>(2 * as_root->indentation), ' ');
    for (int column = 0; column < 4; ++column) out << matrix[4 * row + column] << "   ";
    out << '\n';
  }
}
