#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <utility>
#include <vector>

#include "foundation/journal.h"

// What the application has said when it was last asked, one node after the other. Before an evaluation it is
// asked for everything, and mostly it says the same again, to the last bit. Then the nodes, which lie far
// apart, needn't be touched.
//
// The questions are noted where they are put (frustum.cpp), while a node asks them.
class HXL3_last_answers {
 public:
  bool is_empty() const { return pages_.empty(); }
  void clear() { *this = {}; }

  // Has the node ask, by a function without a state. That answers whether it shall also ask next time,
  // whatever is said then. Nodes that solving moves have a number, from 1.
  template <typename Node, typename Refresh>
  void take_down(Node& node, Refresh, std::int32_t number = 0) {
    const refresh_function refresh = [](void* each) { return Refresh{}(*static_cast<Node*>(each)); };
    const bool is_forgotten = ask(&node, refresh);
    if (!said_.empty() || is_forgotten) add(&node, refresh, is_forgotten, number);
  }

  // Asks everything again, and has those nodes ask for themselves to which something else is said.
  void ask_again();
  // Solving has moved the node, so what was said no longer counts: next time it asks for itself.
  void forget(std::int32_t number);

  // --- While a node asks ---

  // The application may ask other systems meanwhile.
  static HXL3_last_answers* taken_down() {
    return open_ && open_for_ == &HXL3_current_globals() ? open_ : nullptr;
  }
  template <typename Answer, typename... Objects>
  void note(Answer answer, Answer (*callback)(Objects...), Objects... about) {
    say({&repeat<Answer, Objects...>, write(callback)}, about..., answer);
  }
  void note_point(const double* answer, void (*callback)(double*, void*), void* about) {
    say({&repeat_point, write(callback)}, about, answer[0], answer[1], answer[2]);
  }
  // Where a dimension ends, unless the point is given.
  void note_end(HXL3_help_points answer, HXL3_help_points (*callback)(double*, void*, void*), void* dimension,
                void* geometry) {
    say({&repeat_end, write(callback)}, dimension, geometry, answer);
  }
  void note_other() { can_repeat_ = false; }  // the node has to ask it itself

 private:
  using word = std::uint64_t;
  using refresh_function = bool (*)(void*);
  struct question {
    // Asks once more, and answers where the next answer is noted; null when something else is said.
    const word* (*repeat)(word callback, const word* at);
    word callback;
    bool operator==(const question&) const = default;
  };
  // Many nodes are asked the same.
  struct form {
    refresh_function refresh;
    std::vector<question> questions;
    std::size_t word_count;
  };
  struct entry {
    void* node;
    std::uint32_t form;
    bool is_forgotten;
  };
  // Short pieces: to move all that is said of a large model takes longer than to ask for it.
  struct page {
    std::vector<entry> entries;
    std::vector<word> words;  // what each was asked about, and has said
  };
  static constexpr std::size_t page_size = 64;

  template <typename Value>
  static word write(Value value) {
    static_assert(sizeof value <= sizeof(word));
    word made = 0;
    std::memcpy(&made, &value, sizeof value);
    return made;
  }
  template <typename Value>
  static Value read(word from) {
    Value value;
    std::memcpy(&value, &from, sizeof value);
    return value;
  }
  void say(const question& asked, auto... values) {
    asked_.push_back(asked);
    said_.insert(said_.end(), {write(values)...});
  }

  template <typename Answer, typename... Objects>
  static const word* repeat(word callback, const word* at) {
    const auto ask_about = [&]<std::size_t... i>(std::index_sequence<i...>) {
      return read<Answer (*)(Objects...)>(callback)(read<Objects>(at[i])...);
    };
    const word* const before = at + sizeof...(Objects);
    return write(ask_about(std::index_sequence_for<Objects...>())) == *before ? before + 1 : nullptr;
  }
  static const word* repeat_point(word callback, const word* at);
  static const word* repeat_end(word callback, const word* at);

  bool ask(void* node, refresh_function refresh);  // whether it shall ask next time, too
  void add(void* node, refresh_function refresh, bool is_forgotten, std::int32_t number);
  std::uint32_t form_of_asked(refresh_function refresh);
  static bool is_same_said(const form& asked, const word* at);

  static constexpr std::int32_t none = -1;

  std::vector<page> pages_;
  std::vector<form> forms_;
  std::vector<std::int32_t> entry_of_;  // each number
  std::vector<question> asked_;         // by the node that asks now
  std::vector<word> said_;              // to it
  bool can_repeat_ = true;

  static inline HXL3_last_answers* open_ = nullptr;
  static inline const HXL3_globals* open_for_ = nullptr;
};
