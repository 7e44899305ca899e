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

// Caches the application's answers about each node. Before an evaluation all queries are repeated, and most
// answers are the same as last time. A node whose answers haven't changed isn't touched: the nodes of a large
// model lie far apart in memory, the cache is compact.
//
// The callers of the application's functions (frustum.cpp) record each query with its answer, while a node is
// queried.
class HXL3_answer_cache {
 public:
  void add(HXL3_queried_node& node);  // it is queried at the next refresh
  void remove(HXL3_queried_node& node);
  void clear() { pages_.clear(); }  // at the end of the system, before its nodes are destroyed

  // Repeats the queries. Nodes with changed answers read them, in the order in which they were added.
  void refresh();
  void refresh(HXL3_queried_node& node);

  // Calls `read`, which reads the application's data of the node, and records the answers. `read` returns
  // whether the node must be queried at the next refresh, even if no answer changes.
  template <typename Read>
  void record(HXL3_queried_node& node, Read read) {
    if (recording()) return read(), invalidate(node);  // called while another node is queried
    HXL3_answer_cache* const outer = std::exchange(recording_, this);
    const HXL3_globals* const outer_system = std::exchange(recorded_system_, &HXL3_current_globals());
    sequence_ = empty_sequence;
    word_count_ = 0;
    can_repeat_ = true;
    const bool must_query = read();
    recording_ = outer;
    recorded_system_ = outer_system;
    store(node, must_query);
  }

  // --- Changes that didn't come from the application ---

  // An evaluation has moved the geometry, and reported the motion: that position is the expected answer.
  void expect_position(const HXL3_queried_node& node, const HXL3_geometry_data& there);
  // The answers are out of date, or other queries apply now: the node is queried at the next refresh.
  void invalidate(const HXL3_queried_node& node);
  void invalidate_all();

  // --- While a node is queried ---

  // The cache that records the answers of the current system, or null. A callback may use other systems.
  static HXL3_answer_cache* recording() {
    return recording_ && recorded_system_ == &HXL3_current_globals() ? recording_ : nullptr;
  }
  template <typename Answer, typename... Objects>
  void record_answer(Answer answer, Answer (*callback)(Objects...), Objects... arguments) {
    append({&repeat<Answer, Objects...>, to_word(callback)}, arguments..., answer);
  }
  void record_point(const double* answer, void (*callback)(double*, void*), void* geometry) {
    append({&repeat_point, to_word(callback)}, geometry, answer[0], answer[1], answer[2]);
  }
  void record_direction(const double* answer, void (*callback)(double*, void*), void* geometry) {
    append({&repeat_direction, to_word(callback)}, geometry, answer[0], answer[1], answer[2]);
  }
  // How a dimension ends on a geometry, where the application gives no help point.
  void record_end(HXL3_help_points answer, HXL3_help_points (*callback)(double*, void*, void*),
                  void* dimension, void* geometry) {
    append({&repeat_end, to_word(callback)}, dimension, geometry, answer);
  }
  // A query that the cache can't repeat: the node is queried at each refresh.
  void record_unrepeatable() { can_repeat_ = false; }

 private:
  using word = std::uint64_t;
  struct query {
    // Calls the application again. Returns whether the answer is the recorded one.
    bool (*repeat)(word callback, const word* recorded);
    word callback;

    bool operator==(const query&) const = default;
  };
  // A sequence of queries, stored as its last query and the sequence before it. The sequences form a tree:
  // nodes of the same kind share one.
  struct query_sequence {
    query last;
    std::int32_t parent = none;
    std::int32_t first_child = none, next_sibling = none;
    std::uint32_t word_count = 0;  // arguments and answers of all its queries
  };
  struct entry {
    HXL3_queried_node* node;  // null after its removal
    std::int32_t sequence = empty_sequence;
    std::uint16_t first_word;
    bool must_query = true;
    std::uint8_t move_count = 0;  // motions reported since the node was queried
  };
  // Short pages: to copy the answers of a large model when one vector grows takes longer than to query it.
  struct page {
    std::vector<entry> entries;
    std::vector<word> words;  // arguments and answers of each query
  };
  static constexpr std::int32_t none = -1, empty_sequence = 0;
  static constexpr std::uint32_t page_size = 64;
  static constexpr std::size_t most_words = 256;  // of one node

  template <typename Value>
  static word to_word(Value value) {
    static_assert(sizeof value <= sizeof(word));
    word made = 0;
    std::memcpy(&made, &value, sizeof value);
    return made;
  }
  template <typename Value>
  static Value from_word(word from) {
    Value value;
    std::memcpy(&value, &from, sizeof value);
    return value;
  }
  void append(const query& asked, auto... values) {
    if (word_count_ + sizeof...(values) > most_words) return record_unrepeatable();
    ((words_[word_count_++] = to_word(values)), ...);
    sequence_ = extended(sequence_, asked);
  }
  template <typename Answer, typename... Objects>
  static bool repeat(word callback, const word* recorded) {
    const auto call = [&]<std::size_t... i>(std::index_sequence<i...>) {
      return from_word<Answer (*)(Objects...)>(callback)(from_word<Objects>(recorded[i])...);
    };
    return to_word(call(std::index_sequence_for<Objects...>())) == recorded[sizeof...(Objects)];
  }
  static bool repeat_point(word callback, const word* recorded);
  static bool repeat_direction(word callback, const word* recorded);
  static bool repeat_end(word callback, const word* recorded);

  page& page_of(const HXL3_queried_node& node) {
    return *pages_[static_cast<std::uint32_t>(node.answer_index) / page_size];
  }
  entry* entry_of(const HXL3_queried_node& node);
  bool must_query(const entry& each, const page& its_page) const;
  std::int32_t extended(std::int32_t sequence, const query& next);
  void store(HXL3_queried_node& node, bool must_query);
  void compact();

  std::vector<std::unique_ptr<page>>
      pages_;  // pages keep their address when nodes are added during a refresh
  std::vector<query_sequence> sequences_{1};
  std::size_t removed_count_ = 0;

  // --- Of the node that is queried ---

  std::int32_t sequence_ = empty_sequence;
  std::array<word, most_words> words_;
  std::size_t word_count_ = 0;
  bool can_repeat_ = true;

  static inline HXL3_answer_cache* recording_ = nullptr;
  static inline const HXL3_globals* recorded_system_ = nullptr;
};
