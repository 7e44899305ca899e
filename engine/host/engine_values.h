#pragma once

// Values that hold for the whole engine, since only one solve or drag runs at a time.

#include "foundation/vec_3d.h"

class eng_a;
class eng_n;
class eng_s;

// --- Set by the host ---

extern eng_a* REFENGINE;         // the current root; without one, most of the engine does nothing
extern int MODE_SOLVE;           // what is told of a solve, and what is tried to save it: see setMODE_SOLVE
extern int TOPO;                 // whether a drag asks for clashes
extern eng_s* PAQUET_A_DRAGGER;  // the package that is dragged
extern eng_s*
    PAQUET_A_FIXER;  // the package that stays where it is meanwhile; each solve sets it for the next
extern eng_n** ELEM_A_DRAGGER;  // the elements that are dragged; the host keeps the array
extern int NBR_ELEM_A_DRAGGER;

struct drag_ray {
  HXL3_vec_3d point;
  HXL3_vec_3d direction;
};
extern drag_ray RAY_POUR_DRAGGING;

// --- Set by the engine ---

enum drag_kind : int { DRAG_ENDED = -1, NO_DRAG = 0, DRAG_BY_MATRIX = 1, DRAG_BY_RAY = 2 };
extern drag_kind MODE_DRAG;         // of the drag step that comes next
extern bool TRANSFORMATION_UNIQUE;  // in a drag step, each object of the host is moved once
extern eng_s* PAQUET_COURANT;       // the package that is being solved
extern eng_s* PAQUET_EVALUE;        // the package whose solver is at work
extern int NUMERO_COURANT;          // the last number given, when everything is numbered
