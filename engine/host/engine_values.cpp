/*
 * Keeps the state shared by host and engine in plain global variables, together with functions
 * that set and read part of it. The setters only assign: no pointer is checked or freed, so a
 * stored object or array must stay alive while it is in use here. Setting the ray is the one call
 * that also changes the drag mode.
 */
#include "engine/host/engine_values.h"

#include "engine/host.h"
#include "engine/mathematics/vectors.h"

eng_a* REFENGINE = nullptr;
int MODE_SOLVE = 0;
int TOPO = 0;
eng_s* PAQUET_A_DRAGGER = nullptr;
eng_s* PAQUET_A_FIXER = nullptr;
eng_n** ELEM_A_DRAGGER = nullptr;
int NBR_ELEM_A_DRAGGER = 0;
drag_ray RAY_POUR_DRAGGING{{0, 0, 0}, {0, 0, 1}};

drag_kind MODE_DRAG = NO_DRAG;
bool TRANSFORMATION_UNIQUE = false;
eng_s* PAQUET_COURANT = nullptr;
eng_s* PAQUET_EVALUE = nullptr;
int NUMERO_COURANT = 0;

namespace {

double* MATLML = nullptr;
int NBR_PLN = 0;

}  // namespace

void setREFENGINE(eng_a* root) { REFENGINE = root; }
eng_a* getREFENGINE() { return REFENGINE; }

void setMODE_SOLVE(int mode) { MODE_SOLVE = mode; }
int getMODE_SOLVE() { return MODE_SOLVE; }

void setTOPO(int asks_for_clashes) { TOPO = asks_for_clashes; }

void setPAQUET_A_DRAGGER(eng_s* package) { PAQUET_A_DRAGGER = package; }
eng_s* getPAQUET_A_DRAGGER() { return PAQUET_A_DRAGGER; }

void setPAQUET_A_FIXER(eng_s* package) { PAQUET_A_FIXER = package; }
eng_s* getPAQUET_A_FIXER() { return PAQUET_A_FIXER; }

// The array and its count are replaced together, so that a reader never pairs one with a stale
// value of the other.
void setELEM_A_DRAGGER(eng_n**& elements, int n) {
  ELEM_A_DRAGGER = elements;
  NBR_ELEM_A_DRAGGER = n;
}
eng_n** getELEM_A_DRAGGER(int& n) {
  n = NBR_ELEM_A_DRAGGER;
  return ELEM_A_DRAGGER;
}

// Also switches MODE_DRAG, so the next drag step follows this ray even if a matrix was chosen
// before.
void setRAY_POUR_DRAGGING(double* point, double* direction) {
  RAY_POUR_DRAGGING = {read_vector(point), read_vector(direction)};
  MODE_DRAG = DRAG_BY_RAY;
}
void getRAY_POUR_DRAGGING(double* point, double* direction) {
  write_vector(RAY_POUR_DRAGGING.point, point);
  write_vector(RAY_POUR_DRAGGING.direction, direction);
}

// Stored for the host.
void setMATLML(double* matrices) { MATLML = matrices; }
double* getMATLML() { return MATLML; }
void setNBR_PLN(int n) { NBR_PLN = n; }
int getNBR_PLN() { return NBR_PLN; }
