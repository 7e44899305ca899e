#include "interface/transmit_file.h"

#include <cstdio>
#include <filesystem>

namespace {

// A device or a pipe can't be replaced by another file, only written to.
bool can_be_replaced(const std::string& path) {
  std::error_code error;
  const std::filesystem::file_status status = std::filesystem::status(path, error);
  return !std::filesystem::exists(status) || std::filesystem::is_regular_file(status);
}

}  // namespace

HXL3_transmit_file::HXL3_transmit_file(const char* path) {
  if (!path || !*path) return;
  path_ = written_path_ = path;
  if (can_be_replaced(path_)) written_path_ += ".part";
  file_.open(written_path_);
}

HXL3_transmit_file::~HXL3_transmit_file() {
  if (file_.is_open()) finish();
}

bool HXL3_transmit_file::finish() {
  file_.close();
  const bool is_written = !file_.fail();
  if (written_path_ == path_) return is_written;
  if (is_written) {
    if (std::rename(written_path_.c_str(), path_.c_str()) == 0) return true;
    std::remove(path_.c_str());  // on some systems, rename() doesn't replace a file
    if (std::rename(written_path_.c_str(), path_.c_str()) == 0) return true;
  }
  std::remove(written_path_.c_str());
  return false;
}
