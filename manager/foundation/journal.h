#pragma once

// The journal: a text file with every call of an interface function and of an application callback, in the
// order in which they happen, to reproduce and diagnose a run. A call writes a line with its arguments when
// it is made and another with its results when it returns; what it calls stands between them, indented.

#include <concepts>
#include <fstream>
#include <string>
#include <string_view>
#include <type_traits>

#include "foundation/globals.h"
#include "interface/enumeration_names.h"

// Wraps long lines: a continued line ends in a backslash, if possible after a blank.
class HXL3_journal_line_buffer {
 public:
  explicit HXL3_journal_line_buffer(std::ofstream& file) : file_(file) {}
  HXL3_journal_line_buffer(const HXL3_journal_line_buffer&) = delete;
  HXL3_journal_line_buffer& operator=(const HXL3_journal_line_buffer&) = delete;
  ~HXL3_journal_line_buffer() { flush(); }

  void write(std::string_view text);
  void flush();

 private:
  void wrap();

  std::ofstream& file_;
  std::string line_;
};

// The open journal file. Items are separated by single blanks.
class HXL3_journal_stream {
 public:
  explicit HXL3_journal_stream(std::ofstream& file) : buffer_(file) {}

  void write(std::string_view item) {
    if (space_pending) buffer_.write(" ");
    space_pending = true;
    buffer_.write(item);
  }
  void flush() { buffer_.flush(); }

  int depth = 0;              // of calls in progress
  bool space_pending = true;  // a blank goes before the next item

 private:
  HXL3_journal_line_buffer buffer_;
};

// The number of the last call, whether it was written or not. The first call of a process has number -1.
inline int HXL3_journal_command_counter = -2;

// One call in the journal, open while it runs. It takes a number even when its system doesn't journal.
class HXL3_journal_call {
 public:
  explicit HXL3_journal_call(const char* name, const HXL3_dimension_system* object = nullptr)
      : stream_(HXL3_current_globals().journal),
        name_(name),
        object_(object),
        number_(++HXL3_journal_command_counter) {
    if (stream_ != nullptr) ++stream_->depth;
  }
  HXL3_journal_call(const HXL3_journal_call&) = delete;
  HXL3_journal_call& operator=(const HXL3_journal_call&) = delete;
  ~HXL3_journal_call() {
    if (stream_ != nullptr) --stream_->depth;
  }

  bool is_returning() const { return is_returning_; }  // the call line is written, outputs have their values

  void item(std::string_view text);
  void no_space();       // no blank before the next item
  void result_marker();  // between the arguments and the result
  void end_line();

 private:
  enum class line_state { ended, header, arguments, result };

  void write_header();

  HXL3_journal_stream* stream_;
  const char* name_;
  const HXL3_dimension_system* object_;
  int number_;
  line_state state_ = line_state::ended;
  bool is_returning_ = false;
};

// --- How values are written ---

HXL3_journal_call& operator<<(HXL3_journal_call& call, const void* pointer);
HXL3_journal_call& operator<<(HXL3_journal_call& call, int number);
HXL3_journal_call& operator<<(HXL3_journal_call& call, double number);
HXL3_journal_call& operator<<(HXL3_journal_call& call, bool flag);
HXL3_journal_call& operator<<(HXL3_journal_call& call, const char* text);           // quoted
HXL3_journal_call& operator<<(HXL3_journal_call& call, const double (*matrix)[4]);  // of four rows

template <class Enumeration>
requires std::is_enum_v<Enumeration> HXL3_journal_call& operator<<(HXL3_journal_call& call,
                                                                   Enumeration value) {
  if (const char* name = HXL3_name_of(value)) {
    call.item(name);
    return call;
  }
  call.item("ERROR->");
  return call << static_cast<int>(value);
}
inline HXL3_journal_call& operator<<(HXL3_journal_call& call, HXL3_torus_type type) {
  return call << static_cast<int>(type);
}

// Other types are written by a function.
template <std::invocable<HXL3_journal_call&> Printer>
HXL3_journal_call& operator<<(HXL3_journal_call& call, const Printer& printer) {
  printer(call);
  return call;
}

// An input point or direction.
struct HXL3_journal_vector {
  const double* vector;
  operator const double*() const { return vector; }
};
HXL3_journal_call& operator<<(HXL3_journal_call& call, HXL3_journal_vector input);

// An output argument: a pointer on the call line, and its value on the return line.
template <class Value>
struct HXL3_journal_output {
  Value* place;
  operator Value*() const { return place; }
};
template <class Value>
HXL3_journal_output(Value*) -> HXL3_journal_output<Value>;

template <class Value>
HXL3_journal_call& operator<<(HXL3_journal_call& call, HXL3_journal_output<Value> output) {
  if (!call.is_returning() || output.place == nullptr) return call << static_cast<const void*>(output.place);
  call.item("&");
  call.no_space();
  return call << *output.place;
}

// An output point or direction.
struct HXL3_journal_vector_output {
  double* vector;
  operator double*() const { return vector; }
};
HXL3_journal_call& operator<<(HXL3_journal_call& call, HXL3_journal_vector_output output);

// An array with the count that the caller gave.
template <class Element>
struct HXL3_journal_array {
  const Element* first;
  int count;
};
template <class Element>
HXL3_journal_array(Element*, int) -> HXL3_journal_array<std::remove_const_t<Element>>;

template <class Element>
HXL3_journal_call& operator<<(HXL3_journal_call& call, HXL3_journal_array<Element> array) {
  if (array.first == nullptr) {
    if (array.count != 0) call.item("ERROR->");
    call.item("NULL");
    return call;
  }
  call.item("[");
  for (int i = 0; i < array.count; ++i) call << array.first[i];
  call.item("]");
  return call;
}

// A spline's description, with the fields that are in its mask.
struct HXL3_journal_spline {
  const HXL3_bs_data* data;
  const HXL3_bs_data* existing = nullptr;  // the present spline, for fields that `data` omits
  bool is_output = false;                  // the fields have no values on the call line
};
HXL3_journal_call& operator<<(HXL3_journal_call& call, const HXL3_journal_spline& spline);

// Calls `work` and journals the call, with its arguments before and after.
template <class Work, class... Arguments>
auto HXL3_journalled(const char* name, const HXL3_dimension_system* object, const Work& work,
                     const Arguments&... arguments) {
  if (!HXL3_current_globals().journal) [[likely]]
    return ++HXL3_journal_command_counter, work();

  HXL3_journal_call call(name, object);
  const auto write_arguments = [&] { (void)(call << ... << arguments); };
  write_arguments();
  call.end_line();
  if constexpr (std::is_void_v<decltype(work())>) {
    work();
    write_arguments();
    call.end_line();
  } else {
    const auto result = work();
    write_arguments();
    call.result_marker();
    call << result;
    call.end_line();
    return result;
  }
}

// --- The file, shared by all journalling systems of the process ---

inline constexpr const char* HXL3_version = "266o";

// Starts the journal of the current system. The first system opens the file, and the paths of later ones are
// ignored.
bool HXL3_journal_acquire(const char* path);
void HXL3_journal_release();

// Writes a comment line.
void HXL3_journal_note(const std::string& text);
