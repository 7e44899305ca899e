#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/journal.h"
#include "foundation/node.h"

struct HXL3_geometry_data;

// What the application has said when it was last asked, one node after the other. Before an evaluation it is
// asked for everything, and mostly it says the same again. Then the nodes, which lie far apart, needn't be
// touched.
//
// The questions are noted where they are put (frustum.cpp), while a node asks them.
class HXL3_last_answers {
 public:
  void enter(HXL3_told_node& node);  // it asks when all are asked again, or before
  void leave_out(HXL3_told_node& node);
  void clear() { pages_.clear(); }  // for good

  // Where something else is said, the nodes ask for themselves, in the order in which they were entered.
  void ask_again();
  void ask_again(HXL3_told_node& node);
  // Asks for the node, and answers whether that has to be done next time, too, whatever is said then.
  template <typename Ask>
  void take_down(HXL3_told_node& node, Ask ask) {
    if (taken_down()) return ask(), forget(node);  // for another node, which asks that, too
    HXL3_last_answers* const asking = std::exchange(open_, this);
    const HXL3_globals* const asking_for = std::exchange(open_for_, &HXL3_current_globals());
    form_ = first_form;
    said_count_ = 0;
    can_repeat_ = true;
    const bool is_to_ask = ask();
    open_ = asking;
    open_for_ = asking_for;
    note_down(node, is_to_ask);
  }

  // --- What else changes it ---

  // Solving has moved the geometry, and told the application.
  void expect(const HXL3_told_node& node, const HXL3_geometry_data& there);
  // It has told it something else, or other questions make sense now: the node asks next time.
  void forget(const HXL3_told_node& node);
  void forget_all();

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
  void note_direction(const double* answer, void (*callback)(double*, void*), void* about) {
    say({&repeat_direction, write(callback)}, about, answer[0], answer[1], answer[2]);
  }
  // Where a dimension ends, unless the point is given.
  void note_end(HXL3_help_points answer, HXL3_help_points (*callback)(double*, void*, void*), void* dimension,
                void* geometry) {
    say({&repeat_end, write(callback)}, dimension, geometry, answer);
  }
  void note_other() { can_repeat_ = false; }  // the node has to ask it itself

 private:
  using word = std::uint64_t;
  struct question {
    // Asks once more, and answers whether the same is said as was noted.
    bool (*repeat)(word callback, const word* noted);
    word callback;
    bool operator==(const question&) const = default;
  };
  // The questions of a node, one after the other: this one, and those before it. Many nodes ask the same.
  struct form {
    question last;
    std::int32_t before = none;
    std::int32_t after = none, beside = none;  // after it comes that one, or those beside that
    std::uint32_t word_count = 0;              // of all
  };
  struct entry {
    HXL3_told_node* node;  // null when it has gone
    std::int32_t form = first_form;
    std::uint16_t first_word;
    bool is_forgotten = true;      // the node has to ask
    std::uint8_t moves_since = 0;  // since it did
  };
  // Short pieces: to move all that is said of a large model takes longer than to ask for it.
  struct page {
    std::vector<entry> entries;
    std::vector<word> words;  // what each was asked about, and has said
  };
  static constexpr std::int32_t none = -1, first_form = 0;
  static constexpr std::uint32_t page_size = 64;
  static constexpr std::size_t most_words = 256;  // of one node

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
    if (said_count_ + sizeof...(values) > most_words) return note_other();
    ((said_[said_count_++] = write(values)), ...);
    form_ = form_after(form_, asked);
  }

  template <typename Answer, typename... Objects>
  static bool repeat(word callback, const word* noted) {
    const auto ask_about = [&]<std::size_t... i>(std::index_sequence<i...>) {
      return read<Answer (*)(Objects...)>(callback)(read<Objects>(noted[i])...);
    };
    return write(ask_about(std::index_sequence_for<Objects...>())) == noted[sizeof...(Objects)];
  }
  static bool repeat_point(word callback, const word* noted);
  static bool repeat_direction(word callback, const word* noted);
  static bool repeat_end(word callback, const word* noted);

  page& page_of(const HXL3_told_node& node) {
    return *pages_[static_cast<std::uint32_t>(node.last_answers) / page_size];
  }
  entry* entry_of(const HXL3_told_node& node);
  bool has_to_ask(const entry& each, const page& its_page) const;
  std::int32_t form_after(std::int32_t before, const question& asked);
  void note_down(HXL3_told_node& node, bool is_to_ask);
  void close_up();

  std::vector<std::unique_ptr<page>> pages_;  // which stay where they are: who asks may enter others
  std::vector<form> forms_{1};
  std::size_t gone_count_ = 0;

  // Of the node that asks now.
  std::int32_t form_ = first_form;
  std::array<word, most_words> said_;
  std::size_t said_count_ = 0;
  bool can_repeat_ = true;

  static inline HXL3_last_answers* open_ = nullptr;
  static inline const HXL3_globals* open_for_ = nullptr;
};
