/*
 * Writes diagnostic text, matrices, motions and samples of curves to files, and asks the solver to
 * write its models. `fichier_trace(level)` checks the settings and chooses the name in
 * `trace_file`; the functions that append to the trace write nothing while that name is empty. The
 * name is kept until it is forgotten or, unless TRACE_FILE sets it, until the kind of solver
 * changes. Motions go to a second file named after the first, which stays open between writes.
 * Samples go to one file per element and don't depend on `trace_file`.
 */
#include "engine/trace/trace.h"

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>

#include "engine/host/host_functions.h"
#include "engine/host/settings.h"

ZYRDimensionSystem3* DSP_COURANT = nullptr;

namespace {

std::string trace_file;  // empty until the first trace
// Isn't updated while TRACE_FILE gives the name, because such a file has no number.
int kind_of_file = 0;    // the kind of solver after which it was named
// The number last tried for each kind, so a search doesn't begin at 1 again.
int files_of_kind[3] = {};
std::unique_ptr<std::ofstream> movements;

// The result indexes `kinds` and `files_of_kind`, so a solver must return 0, 1 or 2.
int current_kind() { return DSP_COURANT == nullptr ? 0 : DSP_COURANT->solver_kind(); }

// With only QIRA set, the first file for kind 1 is QIRA/arbo_hxl1. With TRACE_QTR_OUT and a
// TRACE_QTR_OUT1 of "run" it is run_hxl1 in the folder TRACE_QTR_OUT.
std::string next_free_file(int kind) {
  constexpr const char* kinds[] = {"unk", "hxl", "pqv"};
  const char* const folder = has_text(TRACE_QTR_OUT) ? TRACE_QTR_OUT
                             : TRACE_DIR != nullptr  ? TRACE_DIR
                                                     : QIRA;
  std::string name = std::string(folder) + "/";
  name += has_text(TRACE_QTR_OUT1) ? TRACE_QTR_OUT1 : std::string("arbo_") + kinds[kind];
  if (has_text(TRACE_QTR_OUT)) name += std::string("_") + kinds[kind];
  for (;;) {
    // The counter is raised before the test, so numbers start at 1 and existing files of earlier
    // runs are skipped.
    const std::string numbered = name + itoc(++files_of_kind[kind]);
    std::error_code unreachable;  // a folder that can't be read has no such file, and will get none
    if (!std::filesystem::exists(numbered, unreachable)) return numbered;
  }
}

void write_vector(std::ostream& out, const char* label, const double* v) {
  out << "    " << label << ":";
  if (v == nullptr)
    out << "    --\n";
  else
    out << " " << v[0] << "   " << v[1] << "   " << v[2] << '\n';
}

}  // namespace

// --- The trace file ---

// The file is closed after each write, so that it is complete after a crash.
std::ofstream open_trace(std::ios::openmode mode) { return std::ofstream(trace_file, std::ios::out | mode); }

void forget_trace_file() { trace_file.clear(); }

void finish_trace_file() {
  // Steps back by one, so the next search tries the same number again. After file 3 it tries 3,
  // finds it and takes 4; if 3 has been deleted meanwhile, 3 is used again. The test keeps the
  // counter from going below 0 when no numbered file was opened.
  if (files_of_kind[kind_of_file] > 0) --files_of_kind[kind_of_file];
  forget_trace_file();
}

// Returns 1 when a trace of this level is wanted, and then `trace_file` has a name. A negative
// level is traced even without TRACE_ON, level 0 with any TRACE_ON, and level 2 only when TRACE_ON
// begins with "mor". Other positive levels give 0.
int fichier_trace(int level) {
  if (TRACE_ON == nullptr && level >= 0) return 0;
  const bool in_detail = TRACE_ON != nullptr && std::strncmp(TRACE_ON, "mor", 3) == 0;
  if (level > 0 && !(level == 2 && in_detail)) return 0;

  const int kind = current_kind();
  if (has_text(TRACE_FILE)) {
    if (trace_file.empty()) trace_file = TRACE_FILE;  // an open trace file is continued there
  } else if (trace_file.empty() || kind != kind_of_file) {
    // A change of solver kind starts a new file, so one numbered file holds traces of one kind
    // only.
    trace_file = next_free_file(kind);
    kind_of_file = kind;
  }
  return 1;
}

// `kind` tells how to read `value`: 0 is a text, 1 points to a double, 2 is an integer stored in
// the pointer itself, and 4 is an address to print. Other kinds write no value, but the line can
// still be ended.
void fichier_trace(int kind, void* value, int newline) {
  if (trace_file.empty()) return;
  std::ofstream out = open_trace();
  if (kind == 0) out << static_cast<const char*>(value) << "   ";
  if (kind == 1) out << *static_cast<double*>(value) << "   ";
  if (kind == 2) out << static_cast<std::int32_t>(reinterpret_cast<std::intptr_t>(value)) << "   ";
  if (kind == 4) out << value << "   ";
  if (newline > 0) out << '\n';
}

void fichier_trace(const char* a, const char* b, const char* c) {
  if (trace_file.empty()) return;
  std::ofstream out = open_trace();
  // `c` is the indentation, two spaces per level, and its depth is written before it: four spaces
  // give "2" and then the spaces.
  if (c != nullptr) out << std::strlen(c) / 2 << c;
  out << a << (b == nullptr ? "" : b) << '\n';
}

void fichier_trace_hist(const char* text, void* p1, void* p2, void* p3, void* p4) {
  if (!traces_in_detail()) return;
  std::ofstream out = open_trace();
  if (text != nullptr) out << text;
  for (const void* p : {p1, p2, p3, p4})
    if (p != nullptr) out << "  " << p;
  out << '\n';
}

void trace_matrice(int n, double* values, const char* title, eng_n* element, void* app) {
  // Called to choose the file. The result isn't used; the test of the name below decides.
  fichier_trace(0);
  if (trace_file.empty()) return;
  std::ofstream out = open_trace();
  out << title << '\n';
  // The end is rounded down to whole rows: with n = 18, the last two values are left out.
  for (const double* row = values; row < values + n / 4 * 4; row += 4) {
    out << "      ";
    for (int i = 0; i < 4; ++i) out << row[i] << "  ";
    out << '\n';
  }
  if (element != nullptr) out << "   sur le eng_n : " << element->getMAXn() << '\n';
  if (host::functions.name != nullptr && app != nullptr)
    out << "   correspondant a l`objet : " << host::name_of(app) << '\n';
  out << '\n';
}

// --- Movements ---

std::ofstream* fichier_mov(int mode) {
  // Only mode 0 opens the file; other modes return it if it is open, else null. The stream belongs
  // to `movements`, so callers must not delete it or use it after `close_fichier_mov`.
  if (mode == 0 && movements == nullptr && fichier_trace(0) != 0)
    movements = std::make_unique<std::ofstream>(trace_file + "_mov");
  return movements.get();
}

void close_fichier_mov() {
  // The trace file is forgotten too, so the next trace takes a new name and the next motions go to
  // a file beside it.
  movements.reset();
  forget_trace_file();
}

void eng_s::trace_mov(eng_n* element, double (*matrix)[4]) {
  // Only the package chosen by SET_A_LOGGER is logged. A null element is allowed and gives the
  // matrix without a heading.
  if (this != SET_A_LOGGER || (element != nullptr && element->de_type_extra_cone() != 0)) return;
  std::ofstream* const out = fichier_mov(0);
  if (out == nullptr) return;
  if (element != nullptr) *out << "noeud  " << element->getMAXn() << " :\n";
  out->precision(8);
  for (int i = 0; i < 4; ++i) {
    *out << "   ";
    for (const double value : {matrix[i][0], matrix[i][1], matrix[i][2], matrix[i][3]})
      *out << value << "   ";
    *out << '\n';
  }
  *out << '\n';
}

// --- Evaluations of curves and surfaces ---

std::ofstream open_samples(eng_n* element, const char* text) {
  // `element` must not be null here; the callers test it. A curve with number 12 goes to
  // QIRA/curv_3D12, and later samples are appended.
  const ZYR_type_elem kind = element->identify();
  std::string name = QIRA;
  name += kind == ZYR_SWEPT_SURFACE ? "/surf_ex" : kind == ZYR_CURVE ? "/curv_3D" : "/surf_3D";
  name += itoc(element->getMAXn());
  if (text != nullptr) name += text;
  return std::ofstream(name, std::ios::app);
}

std::ofstream* fichier_surface(void* element, const char* text) {
  // The caller owns the stream and must delete it.
  return element == nullptr ? nullptr : new std::ofstream(open_samples(static_cast<eng_n*>(element), text));
}

// The void pointers are cast back without a check: `element` must have been an eng_n* and
// `dimension` an eng_d* when they were converted.
void passage(const char* text, void* element, void* dimension, double* u, double* v) {
  if (element == nullptr) return;
  std::ofstream out = open_samples(static_cast<eng_n*>(element), nullptr);
  if (text != nullptr) out << "  " << text << "  element :" << element;
  if (dimension != nullptr) {
    out << "  dim :" << dimension;
    void* const app = static_cast<eng_d*>(dimension)->getAPP();
    if (host::functions.name != nullptr && app != nullptr) out << "->" << host::name_of(app);
  }
  out << '\n';
  if (u != nullptr) out << "                u :" << *u;
  if (v != nullptr) out << "    v :" << *v;
  out << '\n';
}

void passage(void* element, double* u, double* v, double* p, double* du, double* dv, double* duu, double* duv,
             double* dvv) {
  if (element == nullptr) return;
  std::ofstream out = open_samples(static_cast<eng_n*>(element), nullptr);
  out.precision(9);
  out << '\n';
  if (u != nullptr && v != nullptr) out << "    u,v   : " << *u << "   " << *v << '\n';
  if (u != nullptr && v == nullptr) out << "    u     : " << *u << '\n';
  // A null `v` means a curve, for which only p, du and d2u are expected. An expected vector that
  // is null appears as "--", and an unexpected one is written only if it was given.
  const struct {
    const char* label;
    const double* vector;
    bool is_expected;
  } lines[] = {
      {"p     ", p, true},   {"du    ", du, true},          {"dv    ", dv, v != nullptr},
      {"d2u   ", duu, true}, {"duv   ", duv, v != nullptr}, {"d2v   ", dvv, v != nullptr},
  };
  for (const auto& [label, vector, is_expected] : lines)
    if (is_expected || vector != nullptr) write_vector(out, label, vector);
  out << '\n';
}

// --- Models ---

char* fichier_xmit() {
  constexpr int last = 999;
  static int number = 0;
  static char name[32];
  // Numbers run from 1 to 999 and then stay at 999, so later calls return the same name. The
  // buffer is static and is overwritten by the next call.
  if (number < last) ++number;
  std::snprintf(name, sizeof name, "%s%d", "hxldebug.xmt", number);
  return name;
}

void fichier_trace_hxl(ZYRDimensionSystem3* solver, char moment) {
  constexpr int samples = 50;  // of each curve or surface
  // The first character of TRACE_HXL selects the moment. If it has exactly two characters, each
  // model gets a numbered name; otherwise the same name is passed every time.
  if (!has_text(TRACE_HXL) || solver == nullptr || TRACE_HXL[0] != moment) return;
  solver->debug_xmit(std::strlen(TRACE_HXL) == 2 ? fichier_xmit() : "hxldebug.xmt", samples);
}

// --- Names and numbers ---

char* itoc(int n) {
  // Zero gives an empty text, and longer texts keep their last eight characters: 123456789 becomes
  // "23456789". The result lies in a static buffer, so it must be used or copied before the next
  // call.
  constexpr std::size_t longest = 8;
  static char text[longest + 1];
  std::string digits = n == 0 ? "" : std::to_string(n);
  if (digits.size() > longest) digits.erase(0, digits.size() - longest);
  std::strcpy(text, digits.c_str());
  return text;
}
