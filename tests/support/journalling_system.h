#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "interface/journal.h"
#include "support/current_system.h"

// A fixture whose system writes its journal into a file of the test's own.
class journalling_system : public testing::Test, protected current_system {
 protected:
  journalling_system()
      : path(testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name()) {
    EXPECT_TRUE(HXL3_journal_acquire(path.c_str()));
  }
  ~journalling_system() override {
    close();
    std::filesystem::remove(path);
  }

  void close() {
    if (settings.journal != nullptr) HXL3_journal_release();
  }

  std::string file() {
    close();
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
  }

  // The calls, long lines joined, with # for the command number and P for every pointer.
  std::string calls() {
    std::istringstream text(file());
    std::string result, line;
    for (std::string piece; std::getline(text, piece);) {
      line += piece;
      if (line.ends_with('\\')) {
        line.pop_back();
        continue;
      }
      if (!line.starts_with('#')) result += without_numbers(line) + '\n';
      line.clear();
    }
    return result;
  }

  const std::string path;

 private:
  static std::string without_numbers(const std::string& call) {
    std::string result = call.substr(0, call.find_first_not_of(' ')) + '#';
    std::istringstream items(call);
    std::string item;
    items >> item;
    while (items >> item) result += ' ' + (item.starts_with('%') ? "P" : item);
    return result;
  }
};
