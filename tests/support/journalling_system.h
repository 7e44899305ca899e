/*
 * Gives each test a journal file named after it in the temporary directory and removes it at the
 * end. file() and calls() close the journal before they read it, so calls made later are no longer
 * recorded.
 */
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "foundation/journal.h"
#include "support/current_system.h"
#include "support/journal_text.h"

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
    // The check allows a second close(), as when the destructor follows file().
    if (settings.journal != nullptr) HXL3_journal_release();
  }

  std::string file() {
    close();
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
  }

  std::string calls() {
    close();
    return journal_calls(path);
  }

  const std::string path;
};
