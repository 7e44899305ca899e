#pragma once

// What the host has lent to the engine: its functions, and for each a way to call it that knows what holds
// without it. Objects are always the host's own. What a function throws passes through.

#include <optional>
#include <string>
#include <vector>

#include "engine/host.h"
#include "values/evaluation.h"

// As they were registered: null until then.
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

// They end up as constraints, leaf elements or packages of the engine, and are let go of with these.
void reserve_constraint(void* constraint);
void free_constraint(void* constraint);
void reserve_node(void* element);
void free_leaf(void* element);
void free_node(void* package);

bool is_same(void* a, void* b);
std::string name_of(void* object);  // empty without a name

// --- Places ---

// False when the host wasn't told.
bool transform(double (*matrix)[4], void* object);
// False when the definition (room for 9 values) is still the one before.
bool read_location(void* object, double* definition);
bool clash(std::vector<void*>& moved, std::vector<void*>& all, bool at_start);

// --- Curves and surfaces ---

// Nothing when the host can't be asked.
std::optional<HXL3_curve_evaluation> evaluate_curve(void* curve, double t);
std::optional<HXL3_surface_evaluation> evaluate_surface(void* surface, double u, double v);
// The parameters where the two are closest, and how far that is; nothing when the host can't tell. There is
// no array for what has no parameters. See EngineInitParam for the degrees.
std::optional<double> nearest_parameters(int degrees, double* first, double* second, void* object1,
                                         void* object2);

// --- Dimensions: what isn't said, or isn't one of the answers, is 0 ---

ZYR_ALIGNED alignment(void* dimension);
ZYR_orientation_cst orientation(void* dimension);
ZYR_HALF_SPACE half_space(void* dimension, void* element);
std::optional<double> value(void* dimension);
int tangency_level(void* dimension);

// --- Solving ---

void solve_extern(void* package);
// What a solve has left unsatisfied, and what it has released. True: the packages above shall stop.
bool report_unsatisfied(void* package, std::vector<void*>& dimensions, std::vector<ZYR_dim_status>& statuses);
bool report_ignored(void* package, std::vector<void*>& dimensions, int failed, int others);

}  // namespace host
