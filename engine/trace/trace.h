#pragma once

// Files for those who look for faults. Nothing else tests the settings: every function here does nothing
// unless its traces are on. The functions that hosts may call too stand at the end of host.h.

#include <fstream>

#include "engine/host.h"
#include "engine/host/settings.h"
#include "facade/solver.h"

inline bool traces_in_detail() { return fichier_trace(2) != 0; }

// What the package works with, whose kind names the files.
extern ZYRDimensionSystem3* DSP_COURANT;

// Where a curve or surface was evaluated: a file for each.
std::ofstream open_samples(eng_n* element, const char* text);

// --- The trace file, for whole trees ---

std::ofstream open_trace(std::ios::openmode mode = std::ios::app);
void forget_trace_file();  // the next trace begins another one
void finish_trace_file();  // and takes the first number that is free

// Whether traces show composites by their parts.
inline bool shows_parts() { return says_yes(SHOW_CD_AS_IS); }
