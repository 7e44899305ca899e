#pragma once

// The callbacks of the host, and a function for each that calls it, with a default for a missing callback.
// Objects are host objects. Exceptions pass through.

#include <optional>
#include <string>
#include <vector>

#include "engine/host.h"
#include "values/evaluation.h"

// As registered; null by default.
struct host_functions {
  ZYR_ALIGNED (*align_cst)(void* dimension) = nullptr;
  int (*basic_clash)(int n_moved, void** moved, int n, void** all, int at_start) = nullptr;
  void (*curve_eval)(void* curve, double t, double* point, double* first, double* second) = nullptr;
  ZYR_orientation_cst (*dim_orientation)(void* dimension) = nullptr;
  ZYR_CONTINUE_SOLVE(*dim_status)
  (void* package, int& n, void**& dimensions, ZYR_dim_status*& statuses) = nullptr;
  int (*dim_tangency_level)(void* dimension) = nullptr;
  double (*dim_value)(void* dimension) = nullptr;
  int (*equality_test)(void* a, void* b) = nullptr;
  int (*extern_solve)(void* package) = nullptr;
  void (*free_constraint)(void* constraint) = nullptr;
  void (*free_leaf)(void* element) = nullptr;
  void (*free_node)(void* package) = nullptr;
  ZYR_HALF_SPACE (*half_space)(void* dimension, void* element) = nullptr;
  ZYR_CONTINUE_SOLVE(*ignored_dim)
  (void* package, int& n, void**& dimensions, int failed, int others) = nullptr;
  int (*init_param)(int degrees, double* first, double* second, void* object1, void* object2,
                    double& distance) = nullptr;
  void (*name)(void* object, char* name) = nullptr;
  void (*read_location)(void* object, double* definition) = nullptr;
  void (*reserve_constraint)(void* constraint) = nullptr;
  void (*reserve_node)(void* element) = nullptr;
  void (*surface_eval)(void* surface, double u, double v, double* point, double* du, double* dv, double* duu,
                       double* duv, double* dvv) = nullptr;
  void (*transform)(double (*matrix)[4], void* object) = nullptr;
};

namespace host {

extern host_functions functions;

// --- Objects ---

// References to the objects of constraints, elements and packages.
void reserve_constraint(void* constraint);
void free_constraint(void* constraint);
void reserve_node(void* element);
void free_leaf(void* element);
void free_node(void* package);

bool is_same(void* a, void* b);
std::string name_of(void* object);  // empty without a name

// --- Places ---

// Returns false without a callback or object.
bool transform(double (*matrix)[4], void* object);
// Returns false when the definition (room for 9 values) is unchanged.
bool read_location(void* object, double* definition);
bool clash(std::vector<void*>& moved, std::vector<void*>& all, bool at_start);

// --- Curves and surfaces ---

// No value without a callback.
std::optional<HXL3_curve_evaluation> evaluate_curve(void* curve, double t);
std::optional<HXL3_surface_evaluation> evaluate_surface(void* surface, double u, double v);
// The closest parameters of two objects, and their distance; no value when the host can't find them. An
// object without parameters has no array. For `degrees`, see EngineInitParam.
std::optional<double> nearest_parameters(int degrees, double* first, double* second, void* object1,
                                         void* object2);

// --- Dimensions: 0 means "not specified" ---

ZYR_ALIGNED alignment(void* dimension);
ZYR_orientation_cst orientation(void* dimension);
ZYR_HALF_SPACE half_space(void* dimension, void* element);
std::optional<double> value(void* dimension);
int tangency_level(void* dimension);

// --- Solving ---

void solve_extern(void* package);
// Both return whether the packages above must not be solved.
bool report_unsatisfied(void* package, std::vector<void*>& dimensions, std::vector<ZYR_dim_status>& statuses);
bool report_ignored(void* package, std::vector<void*>& dimensions, int failed, int others);

}  // namespace host
