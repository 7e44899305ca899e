#pragma once

#include <fstream>
#include <string>
#include <string_view>

#include "foundation/value_text.h"
#include "foundation/vec_3d.h"

// The text of a debug transmit file. Each line starts with a name, followed by its values. A list has one
// line for its name, then lines with ten values each.
//
// The text is written to a temporary file, which replaces an existing file when it is complete. Each line is
// flushed, so that the text is complete up to the last line even if the process crashes.
class HXL3_transmit_file {
 public:
  explicit HXL3_transmit_file(const char* path);
  ~HXL3_transmit_file();
  HXL3_transmit_file(const HXL3_transmit_file&) = delete;
  HXL3_transmit_file& operator=(const HXL3_transmit_file&) = delete;

  bool is_open() const { return file_.is_open(); }
  bool finish();  // returns whether the whole text was written

  template <class... Values>
  void line(std::string_view name, const Values&... values) {
    file_ << name << ' ';
    ((file_ << text_of(values) << ' '), ...);
    file_ << std::endl;  // flushed, see above
  }
  void pointer(std::string_view name, const void* value) {
    file_ << name << ' ' << HXL3_text_of(value) << std::endl;
  }

  // Starts a list on the line of its name, or on a new line if the name is empty.
  void begin_list(std::string_view name) {
    file_ << name;
    values_on_line_ = 0;
  }
  void value(const auto& value) {
    file_ << ' ' << text_of(value);
    if (++values_on_line_ == 10) end_values();
  }
  void value(const HXL3_vec_3d& vector) {
    file_ << ' ' << text_of(vector) << '\n';
    if (++values_on_line_ == 10) end_values();
  }
  void end_values() {
    file_ << '\n';
    values_on_line_ = 0;
  }
  void end_list() { line(""); }

 private:
  static std::string text_of(double number) { return HXL3_text_of(number); }
  static std::string text_of(int number) { return std::to_string(number); }
  static std::string_view text_of(std::string_view text) { return text; }
  static std::string text_of(const HXL3_vec_3d& v) {
    return HXL3_text_of(v.x) + ' ' + HXL3_text_of(v.y) + ' ' + HXL3_text_of(v.z);
  }

  std::string path_;
  std::string written_path_;  // the temporary file
  std::ofstream file_;
  int values_on_line_ = 0;
};
