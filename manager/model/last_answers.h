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
  // Not for the first time since they were cleared: it pays where values change again and again.
  bool are_wanted() { return std::exchange(are_wanted_, true); }

  // Has the node ask, by a function without a state. That answers whether it shall also ask next time,
  // whatever is said then. Nodes that solving moves have a number, from 1.
  template <typename Node, typename Refresh>
  void take_down(Node& node, Refresh, std::int32_t number = 0) {
    entry asking{&node, [](void* each) { return Refresh{}(*static_cast<Node*>(each)); }};
    ask(asking);
    if (!said_.empty() || asking.is_forgotten) add(asking, number);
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
  void note(Answer answer, Answer (*question)(Objects...), Objects... about) {
    say(&repeat<Answer, Objects...>, question, about..., answer);
  }
  void note_point(const double* answer, void (*question)(double*, void*), void* about) {
    say(&repeat_point, question, about, answer[0], answer[1], answer[2]);
  }
  // Where a dimension ends, unless the point is given.
  void note_end(HXL3_help_points answer, HXL3_help_points (*question)(double*, void*, void*), void* dimension,
                void* geometry) {
    say(&repeat_end, question, dimension, geometry, answer);
  }
  void note_other() { can_repeat_ = false; }  // the node has to ask it itself

 private:
  using word = std::uint64_t;
  struct entry {
    void* node;
    bool (*refresh)(void*);
    std::uint32_t word_count = 0;
    bool is_forgotten = false;
  };
  // Short pieces: to move all that is said of a large model takes longer than to ask for it.
  struct page {
    std::vector<entry> entries;
    std::vector<word> words;  // their questions and answers
  };
  static constexpr std::size_t page_size = 256;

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
  void say(auto... values) { said_.insert(said_.end(), {write(values)...}); }

  // Each asks once more, and answers where the next question is noted; null when something else is said.
  template <typename Answer, typename... Objects>
  static const word* repeat(const word* at) {
    const auto ask_about = [at]<std::size_t... i>(std::index_sequence<i...>) {
      return read<Answer (*)(Objects...)>(*at)(read<Objects>(at[1 + i])...);
    };
    const word* const before = at + 1 + sizeof...(Objects);
    return write(ask_about(std::index_sequence_for<Objects...>())) == *before ? before + 1 : nullptr;
  }
  static const word* repeat_point(const word* at);
  static const word* repeat_end(const word* at);

  void ask(entry& asking);
  void add(entry asking, std::int32_t number);
  static bool is_same_said(const word* from, const word* to);

  static constexpr std::int32_t none = -1;

  std::vector<page> pages_;
  std::vector<std::int32_t> entry_of_;  // each number
  std::vector<word> said_;              // to the node that asks now
  bool can_repeat_ = true;
  bool are_wanted_ = false;

  static inline HXL3_last_answers* open_ = nullptr;
  static inline const HXL3_globals* open_for_ = nullptr;
};
