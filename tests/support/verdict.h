#pragma once

#include <string>

// Yes, or no with the reasons; a failed EXPECT_TRUE shows them.
struct verdict {
  std::string objections;

  explicit operator bool() const { return objections.empty(); }
  template <class Message>
  requires requires(Message message, std::string text) { Message(true) << text; }
  operator Message() const { return Message(objections.empty()) << objections; }
};
