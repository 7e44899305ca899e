/*
 * Passes the engine's requests on to callbacks that the host has registered, and supplies a
 * fallback answer where a callback is absent. The registration functions at the end fill the slots
 * of one shared table, and the wrappers look a slot up at every call, so a new registration counts
 * from the next request on. Registering null brings the fallback back. Two small templates hold
 * the null checks for the simpler wrappers, while the others test their slot themselves.
 */
#include "engine/host/host_functions.h"

#include <algorithm>

#include "engine/host.h"

namespace {

// Excludes the terminating zero: name_of lends the host 51 characters. The callback isn't told
// this size, so it must keep to it by agreement.
constexpr int longest_name = 50;

// Calls a function about a host object. Returns false when there is no function or object.
template <typename... Arguments>
bool call(void (*function)(Arguments...), void* object, std::type_identity_t<Arguments>... arguments) {
  // The object is only tested here, which is why callers pass it again among the arguments. True
  // means that the callback ran, not that it succeeded.
  if (function == nullptr || object == nullptr) return false;
  function(arguments...);
  return true;
}

// Calls a function about a dimension. An answer that isn't listed counts as 0.
template <typename Answer, typename... Objects>
Answer query(Answer (*function)(Objects...), std::initializer_list<int> answers, Objects... objects) {
  // One null object is enough to give 0 without asking the host.
  if (function == nullptr || (... || (objects == nullptr))) return Answer(0);
  const Answer answer = function(objects...);
  // With the list {1, -1}, an answer of -1 is kept but 2 becomes 0, so callers needn't handle
  // unexpected values.
  return std::ranges::find(answers, int{answer}) != answers.end() ? answer : Answer(0);
}

}  // namespace

namespace host {

host_functions functions;

void reserve_constraint(void* constraint) { call(functions.reserve_constraint, constraint, constraint); }
void free_constraint(void* constraint) { call(functions.free_constraint, constraint, constraint); }
void reserve_node(void* element) { call(functions.reserve_node, element, element); }
void free_leaf(void* element) { call(functions.free_leaf, element, element); }
void free_node(void* package) { call(functions.free_node, package, package); }

// Equal pointers, two nulls included, are settled without asking the host. With no equality test
// registered, different pointers are different objects.
bool is_same(void* a, void* b) {
  return a == b || (functions.equality_test != nullptr && functions.equality_test(a, b) != 0);
}

std::string name_of(void* object) {
  // Starts empty, so a null object or a missing callback gives an empty name.
  char name[longest_name + 1] = "";
  call(functions.name, object, object, name);
  return name;
}

bool transform(double (*matrix)[4], void* object) {
  return call(functions.transform, object, matrix, object);
}
bool read_location(void* object, double* definition) {
  return call(functions.read_location, object, object, definition);
}
// Without a callback the answer is false, meaning no clash.
bool clash(std::vector<void*>& moved, std::vector<void*>& all, bool at_start) {
  return functions.basic_clash != nullptr &&
         functions.basic_clash(static_cast<int>(moved.size()), moved.data(), static_cast<int>(all.size()),
                               all.data(), at_start) != 0;
}

std::optional<HXL3_curve_evaluation> evaluate_curve(void* curve, double t) {
  HXL3_curve_evaluation at;
  if (!call(functions.curve_eval, curve, curve, t, &at.point.x, &at.first.x, &at.second.x))
    return std::nullopt;
  return at;
}
std::optional<HXL3_surface_evaluation> evaluate_surface(void* surface, double u, double v) {
  HXL3_surface_evaluation at;
  if (!call(functions.surface_eval, surface, surface, u, v, &at.point.x, &at.u.x, &at.v.x, &at.uu.x, &at.uv.x,
            &at.vv.x))
    return std::nullopt;
  return at;
}
// The distance is returned only if the callback answers nonzero. After a failure, don't rely on
// what first and second hold, as the callback had access to both.
std::optional<double> nearest_parameters(int degrees, double* first, double* second, void* object1,
                                         void* object2) {
  double distance = 0;
  if (functions.init_param == nullptr ||
      functions.init_param(degrees, first, second, object1, object2, distance) == 0)
    return std::nullopt;
  return distance;
}

ZYR_ALIGNED alignment(void* dimension) { return query(functions.align_cst, {1, 2}, dimension); }
ZYR_orientation_cst orientation(void* dimension) {
  return query(functions.dim_orientation, {1, -1, 2}, dimension);
}
ZYR_HALF_SPACE half_space(void* dimension, void* element) {
  return query(functions.half_space, {1, -1}, dimension, element);
}
// An empty result keeps "no value available" apart from a dimension whose value is really 0.
std::optional<double> value(void* dimension) {
  if (functions.dim_value == nullptr || dimension == nullptr) return std::nullopt;
  return functions.dim_value(dimension);
}
// The fallback is 3 here, not 0, and the host's answer is passed on unfiltered.
int tangency_level(void* dimension) {
  return functions.dim_tangency_level == nullptr || dimension == nullptr
             ? 3
             : functions.dim_tangency_level(dimension);
}

void solve_extern(void* package) {
  if (functions.extern_solve != nullptr && package != nullptr) functions.extern_solve(package);
}
bool report_unsatisfied(void* package, std::vector<void*>& dimensions,
                        std::vector<ZYR_dim_status>& statuses) {
  // With nobody to ask, the answer is true; otherwise only exactly 1 counts as true, so 2 gives
  // false.
  if (functions.dim_status == nullptr) return true;
  // The count comes from dimensions alone, so statuses needs at least as many entries. The
  // callback gets local copies of the count and the pointers, and can't change the vectors' size
  // or storage through them.
  int n = static_cast<int>(dimensions.size());
  void** lent_dimensions = dimensions.data();
  ZYR_dim_status* lent_statuses = statuses.data();
  return functions.dim_status(package, n, lent_dimensions, lent_statuses) == 1;
}
bool report_ignored(void* package, std::vector<void*>& dimensions, int failed, int others) {
  // Same convention as report_unsatisfied: true without a callback, otherwise true only for 1.
  if (functions.ignored_dim == nullptr) return true;
  int n = static_cast<int>(dimensions.size());
  void** lent_dimensions = dimensions.data();
  return functions.ignored_dim(package, n, lent_dimensions, failed, others) == 1;
}

}  // namespace host

// The functions by which the host registers its callbacks.
#define HXL3_REGISTER(setter, slot) \
  void setter(decltype(host_functions::slot) function) { host::functions.slot = function; }

// Each line defines one global setter. Its parameter type is taken from the slot itself, so a
// change of signature in the table carries over without edits here. A new callback needs both a
// slot and a line in this list.
HXL3_REGISTER(EngineAlignCst, align_cst)
HXL3_REGISTER(EngineBasicClash, basic_clash)
HXL3_REGISTER(EngineCurveEval, curve_eval)
HXL3_REGISTER(EngineDimOrientation, dim_orientation)
HXL3_REGISTER(EngineDimStatus, dim_status)
HXL3_REGISTER(EngineDimTangencyLevel, dim_tangency_level)
HXL3_REGISTER(EngineDimValue, dim_value)
HXL3_REGISTER(EngineEqualityTest, equality_test)
HXL3_REGISTER(EngineExternSolve, extern_solve)
HXL3_REGISTER(EngineFreeConstraint, free_constraint)
HXL3_REGISTER(EngineFreeLeaf, free_leaf)
HXL3_REGISTER(EngineFreeNode, free_node)
HXL3_REGISTER(EngineHalfSpace, half_space)
HXL3_REGISTER(EngineIgnoredDim, ignored_dim)
HXL3_REGISTER(EngineInitParam, init_param)
HXL3_REGISTER(EngineName, name)
HXL3_REGISTER(EngineReadLocation, read_location)
HXL3_REGISTER(EngineReserveConstraint, reserve_constraint)
HXL3_REGISTER(EngineReserveNode, reserve_node)
HXL3_REGISTER(EngineSurfaceEval, surface_eval)
HXL3_REGISTER(EngineTransform, transform)

#undef HXL3_REGISTER
