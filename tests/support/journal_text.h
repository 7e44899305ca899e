#pragma once

#include <fstream>
#include <map>
#include <sstream>
#include <string>
#include <utility>

enum class journal_addresses { hidden, told_apart };  // as P, or each as a letter of its own

// The calls in a journal, long lines joined, with # for the number of each.
inline std::string journal_calls(const std::string& path,
                                 journal_addresses addresses = journal_addresses::hidden) {
  std::map<std::string, char> letters;
  const auto readable = [&](const std::string& item) -> std::string {
    if (!item.starts_with('%')) return item;
    if (addresses == journal_addresses::hidden) return "P";
    return {letters.try_emplace(item, static_cast<char>('A' + letters.size())).first->second};
  };

  std::ifstream file(path);
  std::string calls, line;
  for (std::string piece; std::getline(file, piece);) {
    line += piece;
    if (line.ends_with('\\')) {
      line.pop_back();
      continue;
    }
    const std::string whole = std::exchange(line, {});
    if (whole.starts_with('#')) continue;  // a note between the calls
    std::istringstream items(whole);
    std::string item;
    items >> item;
    calls += whole.substr(0, whole.find_first_not_of(' ')) + '#';
    while (items >> item) calls += ' ' + readable(item);
    calls += '\n';
  }
  return calls;
}
