/*
 * Formats calls and their values as text and writes them to one journal file that the systems of
 * the process share. An item passes from the call, which adds the header of a line, to the stream,
 * which sets the blanks, and on to the line buffer, which wraps. Each call ends its line twice:
 * after the arguments, and again after the work, when outputs are written with their values. The
 * file stays open from the first acquire to the release that brings the user count to zero.
 */
#include "foundation/journal.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/value_text.h"

namespace {

// Counts the newline as well, which arrives as an item like others.
constexpr std::size_t line_capacity = 80;

struct journal_file {
  explicit journal_file(const char* path, std::ios::openmode mode) : file(path, mode), stream(file) {}

  // Must be declared before the stream, whose buffer refers to it and still flushes into it when
  // destroyed.
  std::ofstream file;
  HXL3_journal_stream stream;
};

std::unique_ptr<journal_file> open_file;
int users = 0;
std::vector<std::string> known_paths;  // a journal that this process has begun is continued

// A file that can't be opened leaves the shared state as it was, and its path doesn't become
// known.
bool open_journal(const char* path) {
  const bool is_known = std::find(known_paths.begin(), known_paths.end(), path) != known_paths.end();
  auto opened = std::make_unique<journal_file>(path, is_known ? std::ios::app : std::ios::trunc);
  if (!opened->file) return false;
  open_file = std::move(opened);
  if (!is_known) {
    // The notes go to open_file, so it has to be set before them.
    HXL3_journal_note(std::string("HXL journal file ") + path + ". Written by the 3D constraint manager.");
    HXL3_journal_note("3D HXL version " + std::string(HXL3_version));
    known_paths.emplace_back(path);
  }
  return true;
}

}  // namespace

std::string HXL3_text_of(double number) {
  char text[32];
  // Sixteen significant digits without trailing zeros, whatever the locale: 0.1 gives 0.1 and 1e-8
  // gives 1e-08. The longest result fits in the 32 characters.
  const auto end = std::to_chars(text, text + sizeof text, number, std::chars_format::general, 16).ptr;
  return {text, end};
}

std::string HXL3_text_of(const void* pointer) {
  if (pointer == nullptr) return "NULL";
  char text[32];
  std::snprintf(text, sizeof text, "%%%p", pointer);
  return text;
}

void HXL3_journal_line_buffer::write(std::string_view text) {
  // A full line waits for more text before it is wrapped.
  while (line_.size() + text.size() > line_capacity) {
    // Can't be negative, as line_ never exceeds the capacity between calls. Each wrap removes at
    // least 41 characters, so the loop ends however long the text is.
    const std::size_t fitting = line_capacity - line_.size();
    line_.append(text.substr(0, fitting));
    text.remove_prefix(fitting);
    wrap();
  }
  line_.append(text);
}

void HXL3_journal_line_buffer::wrap() {
  constexpr std::size_t last = line_capacity - 3;
  // Takes the last blank that leaves room for the backslash. With 80 characters and that blank at
  // position 70, 71 are written and 9 begin the next line. A blank before position 40 would make
  // the line too short, so it is cut after 78 characters instead.
  std::size_t end = line_.rfind(' ', last);
  if (end == std::string::npos || end < line_capacity / 2) end = last;
  file_ << std::string_view(line_).substr(0, end + 1) << "\\\n";
  line_.erase(0, end + 1);
}

void HXL3_journal_line_buffer::flush() {
  // Adds no newline, which end_line has already sent as an item. The line reaches the file before
  // the journalled work starts.
  file_ << line_ << std::flush;
  line_.clear();
}

void HXL3_journal_call::item(std::string_view text) {
  if (stream_ == nullptr) return;
  // The header is written with the first item of a line, so the call line and the return line each
  // get one.
  if (state_ == line_state::ended) write_header();
  stream_->write(text);
}

void HXL3_journal_call::no_space() {
  if (stream_ != nullptr) stream_->space_pending = false;
}

void HXL3_journal_call::write_header() {
  // A no_space() from the caller is meant for the first argument, not for the header, so the flag
  // is kept and put back at the end.
  const bool space_pending = stream_->space_pending;
  // Must change before the first item() below, which would otherwise call write_header again
  // without end.
  state_ = line_state::header;
  no_space();
  // Four blanks for each outer call, up to 16: depth 1 gives none, depth 3 gives 8, and depth 5 or
  // more gives 16. The constructor has already counted this call, so the depth is at least 1.
  item(std::string(static_cast<std::size_t>(4 * (std::min(stream_->depth, 5) - 1)), ' '));
  no_space();
  item(std::to_string(number_));
  if (object_ != nullptr) {
    item(HXL3_text_of(object_));
    item("->");
  }
  item(name_);
  item("(");
  state_ = line_state::arguments;
  stream_->space_pending = space_pending;
}

void HXL3_journal_call::result_marker() {
  item(") :");
  // Tells end_line that the parenthesis is closed.
  state_ = line_state::result;
}

void HXL3_journal_call::end_line() {
  if (stream_ == nullptr) return;
  // Without arguments this is the first item of the line and brings the header with it.
  if (state_ != line_state::result) item(")");
  no_space();
  item("\n");
  stream_->flush();
  state_ = line_state::ended;
  // Set from the first line on, so the same arguments, written again, now show their outputs.
  is_returning_ = true;
}

HXL3_journal_call& operator<<(HXL3_journal_call& call, const void* pointer) {
  call.item(HXL3_text_of(pointer));
  return call;
}

HXL3_journal_call& operator<<(HXL3_journal_call& call, int number) {
  call.item(std::to_string(number));
  return call;
}

HXL3_journal_call& operator<<(HXL3_journal_call& call, double number) {
  call.item(HXL3_text_of(number));
  return call;
}

HXL3_journal_call& operator<<(HXL3_journal_call& call, bool flag) {
  call.item(flag ? "TRUE" : "FALSE");
  return call;
}

HXL3_journal_call& operator<<(HXL3_journal_call& call, const char* text) {
  if (text == nullptr) {
    call.item("NULL");
    return call;
  }
  // Built as one item, so that the stream puts no blanks inside the quotes. The text a"b is
  // written as "a\"b", and a null pointer as NULL without quotes.
  std::string quoted = "\"";
  for (const char character : std::string_view(text)) {
    const bool is_control = character >= '\a' && character <= '\r';
    if (is_control || std::string_view("\"'?\\").find(character) != std::string_view::npos) quoted += '\\';
    quoted += character;
  }
  call.item(quoted + '"');
  return call;
}

HXL3_journal_call& operator<<(HXL3_journal_call& call, const double (*matrix)[4]) {
  if (matrix == nullptr) {
    call.item("NULL");
    return call;
  }
  call.item("[");
  for (int row = 0; row < 4; ++row) call << HXL3_journal_array{matrix[row], 4};
  call.item("]");
  return call;
}

HXL3_journal_call& operator<<(HXL3_journal_call& call, HXL3_journal_vector input) {
  if (input.vector == nullptr) {
    call.item("NULL");
    return call;
  }
  call.item("&(");
  for (int i = 0; i < 3; ++i) call << input.vector[i];
  call.item(")");
  return call;
}

HXL3_journal_call& operator<<(HXL3_journal_call& call, HXL3_journal_vector_output output) {
  // The values are read only after the work is done; the call line shows just the address.
  if (call.is_returning()) return call << HXL3_journal_vector{output.vector};
  return call << static_cast<const void*>(output.vector);
}

namespace {

// How long a spline's arrays are; -1 when its description doesn't say.
struct spline_lengths {
  spline_lengths(const HXL3_bs_data& data, const HXL3_bs_data* existing) {
    // A change may give only some fields. The others count as those of the existing spline, if
    // there is one.
    const auto has = [&](std::uint32_t fields) { return (data.mask & fields) != 0; };
    const auto holder = [&](std::uint32_t fields) {
      return has(fields) || existing == nullptr ? &data : existing;
    };
    const HXL3_bs_data* counted = holder(HXL3_BS_N_POINTS);
    const HXL3_bs_data* graded = holder(HXL3_BS_DEGREE);
    // Without a point count and a degree the lengths stay -1, and an array that isn't null is then
    // written as empty brackets.
    if ((counted->mask & HXL3_BS_N_POINTS) == 0 || (graded->mask & HXL3_BS_DEGREE) == 0) return;
    constexpr std::uint32_t any_points =
        HXL3_BS_INTERP_G_NODES | HXL3_BS_INTERP_VECTORS | HXL3_BS_CP_G_NODES | HXL3_BS_CP_VECTORS;
    // One point field in the new data is enough to decide, so a spline redefined by control points
    // isn't taken for interpolated because of its existing data.
    const bool is_interpolated =
        (holder(any_points)->mask & (HXL3_BS_INTERP_G_NODES | HXL3_BS_INTERP_VECTORS)) != 0;
    const bool is_periodic = holder(HXL3_BS_PERIODICITY)->periodicity == HXL3_BS_PERIODIC;

    // With 10 points and degree 3, a periodic interpolated spline has 11 parameters, 13 control
    // points and 17 knots. One that isn't periodic has 10, 10 and 14.
    points = counted->n_points;
    parameters = points + (is_periodic ? 1 : 0);
    control_points = points + (is_periodic && is_interpolated ? graded->degree : 0);
    knots = control_points + graded->degree + 1;
  }

  int points = -1;
  int parameters = -1;
  int control_points = -1;
  int knots = -1;
};

void write_mask(HXL3_journal_call& call, std::uint32_t mask) {
  call.item("[");
  bool is_first = true;
  // HXL3_BS_KNOT_VECTOR has to be the highest bit of the mask; one above it wouldn't be written.
  for (std::uint32_t bit = 1; bit <= HXL3_BS_KNOT_VECTOR; bit <<= 1) {
    if ((mask & bit) == 0) continue;
    if (!std::exchange(is_first, false)) call.item("|");
    call << static_cast<HXL3_bs_data_mask>(bit);
  }
  call.item("]");
}

}  // namespace

HXL3_journal_call& operator<<(HXL3_journal_call& call, const HXL3_journal_spline& spline) {
  if (spline.data == nullptr) return call << static_cast<const void*>(nullptr);
  const HXL3_bs_data& data = *spline.data;
  call.item("&(");
  write_mask(call, data.mask);
  // The mask is an input even for an output spline, so it is on both lines.
  if (!spline.is_output || call.is_returning()) {
    const spline_lengths length(data, spline.existing);
    const auto write = [&](HXL3_bs_data_mask field, const auto& value) {
      if ((data.mask & field) != 0) call << value;
    };
    write(HXL3_BS_RIGIDITY, data.rigidity);
    write(HXL3_BS_PERIODICITY, data.periodicity);
    write(HXL3_BS_RATIONALITY, data.rationality);
    write(HXL3_BS_DEGREE, data.degree);
    write(HXL3_BS_N_POINTS, data.n_points);
    write(HXL3_BS_CP_G_NODES, HXL3_journal_array{data.cp_g_nodes, length.control_points});
    // Vectors are stored as three numbers each: 13 control points make 39.
    write(HXL3_BS_CP_VECTORS, HXL3_journal_array{data.cp_vectors, 3 * length.control_points});
    write(HXL3_BS_CP_WEIGHTS, HXL3_journal_array{data.cp_weights, length.control_points});
    write(HXL3_BS_INTERP_G_NODES, HXL3_journal_array{data.interp_g_nodes, length.points});
    write(HXL3_BS_INTERP_VECTORS, HXL3_journal_array{data.interp_vectors, 3 * length.points});
    write(HXL3_BS_INTERP_PARAMETERS, HXL3_journal_array{data.interp_parameters, length.parameters});
    write(HXL3_BS_KNOT_VECTOR, HXL3_journal_array{data.knot_vector, length.knots});
  }
  call.item(")");
  return call;
}

bool HXL3_journal_acquire(const char* path) {
  // A failure changes neither the count nor the current system, so no release may follow it.
  if (users == 0 && !open_journal(path)) return false;
  ++users;
  HXL3_current_globals().journal = &open_file->stream;
  return true;
}

void HXL3_journal_release() {
  // Cleared before the file may close. A call object keeps its own copy of this pointer, so none
  // that journals may outlive the last release.
  HXL3_current_globals().journal = nullptr;
  if (--users == 0) open_file.reset();
}

void HXL3_journal_note(const std::string& text) {
  // Goes past the line buffer, so it is neither wrapped nor indented and belongs between finished
  // lines.
  if (open_file != nullptr) open_file->file << "# " << text << '\n';
}
