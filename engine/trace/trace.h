#pragma once

// Trace files. Every function checks the settings itself and does nothing when its traces are off. The
// functions that hosts may call are at the end of host.h.

#include <fstream>

#include "engine/host.h"
#include "engine/host/settings.h"
#include "facade/solver.h"

inline bool traces_in_detail() { return fichier_trace(2) != 0; }

// Trace files are named after the kind of this solver.
extern ZYRDimensionSystem3* DSP_COURANT;

// The file for the evaluations of a curve or surface.
std::ofstream open_samples(eng_n* element, const char* text);

// --- The trace file, for whole trees ---

std::ofstream open_trace(std::ios::openmode mode = std::ios::app);
void forget_trace_file();  // the next trace begins a new file
void finish_trace_file();  // the next trace begins a new file with the first free number

// Whether trees show the parts of composites.
inline bool shows_parts() { return says_yes(SHOW_CD_AS_IS); }
