#pragma once

// Global state. Only one solve or drag runs at a time.

#include "foundation/vec_3d.h"

class eng_a;
class eng_n;
class eng_s;

// --- Set by the host ---

extern eng_a* REFENGINE;         // the current root; without one, most functions do nothing
extern int MODE_SOLVE;           // see setMODE_SOLVE
extern int TOPO;                 // whether drag steps call EngineBasicClash
extern eng_s* PAQUET_A_DRAGGER;  // the package that is dragged
extern eng_s* PAQUET_A_FIXER;    // the package that was dragged last: see setPAQUET_A_FIXER
extern eng_n** ELEM_A_DRAGGER;   // the dragged elements; the host owns the array
extern int NBR_ELEM_A_DRAGGER;

struct drag_ray {
  HXL3_vec_3d point;
  HXL3_vec_3d direction;
};
extern drag_ray RAY_POUR_DRAGGING;

// --- Set by the engine ---

enum drag_kind : int { DRAG_ENDED = -1, NO_DRAG = 0, DRAG_BY_MATRIX = 1, DRAG_BY_RAY = 2 };
extern drag_kind MODE_DRAG;         // of the next drag step
extern bool TRANSFORMATION_UNIQUE;  // a drag step moves each host object only once
extern eng_s* PAQUET_COURANT;       // the package that is being solved
extern eng_s* PAQUET_EVALUE;        // the package whose solver is working
extern int NUMERO_COURANT;          // the last number that was given to an object
