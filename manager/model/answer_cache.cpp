/*
 * Keeps the recorded queries and answers of nodes in pages, and finds out by repeating the queries
 * which nodes have to be read again. A refresh follows each node's query sequence back through the
 * tree in `sequences_`. The first different answer makes `record` read the node: this fills the
 * shared buffer `words_`, extends the sequence query by query, and ends in `store`. A node knows
 * its entry only by `answer_index`, so whatever moves an entry must also renew that index.
 * Reported motions overwrite the recorded coordinates instead, so that they don't count as
 * changes.
 */
#include "model/answer_cache.h"

#include <algorithm>
#include <bit>

#include "model/geometry.h"

// The index counts through all pages: 130 is slot 2 of page 2, both counted from 0, as a page has
// 64 entries.
void HXL3_answer_cache::add(HXL3_queried_node& node) {
  if (pages_.empty() || pages_.back()->entries.size() == page_size) {
    const std::size_t likely = pages_.empty() ? 0 : pages_.back()->words.size();
    pages_.push_back(std::make_unique<page>());
    pages_.back()->entries.reserve(page_size);
    pages_.back()->words.reserve(likely);
  }
  page& last = *pages_.back();
  node.answer_index = static_cast<std::int32_t>((pages_.size() - 1) * page_size + last.entries.size());
  // 16 bits are enough for `first_word`: 64 entries with at most 256 words each take 16384 words.
  last.entries.push_back({.node = &node, .first_word = static_cast<std::uint16_t>(last.words.size())});
}

// The empty entry and its words stay in the page until `compact`, because closing the gap would
// change the indices of the nodes behind it.
void HXL3_answer_cache::remove(HXL3_queried_node& node) {
  if (entry* const its_own = entry_of(node)) {
    its_own->node = nullptr;
    ++removed_count_;
  }
  node.answer_index = none;
}

// Null for a node that was never added or has been removed, and also after `clear`, when nodes may
// still hold an index.
HXL3_answer_cache::entry* HXL3_answer_cache::entry_of(const HXL3_queried_node& node) {
  if (node.answer_index == none || pages_.empty()) return nullptr;
  return &page_of(node).entries[static_cast<std::uint32_t>(node.answer_index) % page_size];
}

// --- Querying ---

void HXL3_answer_cache::refresh() {
  // This replaces all pages, so it has to happen before the loop takes references to them. With 10
  // pages, it takes more than 320 removed entries.
  if (removed_count_ > pages_.size() * page_size / 2) compact();
  // A node whose answers have become longer is moved to the end: it must not be queried a second time.
  const std::size_t page_count = pages_.size(),
                    last_count = pages_.empty() ? 0 : pages_.back()->entries.size();
  for (std::size_t i = 0; i < page_count; ++i) {
    page& each_page = *pages_[i];
    const std::size_t count = i + 1 < page_count ? page_size : last_count;
    // `add` reserves room for a whole page of entries, so `each` stays valid when nodes are
    // appended meanwhile.
    for (std::size_t k = 0; k < count; ++k)
      if (const entry& each = each_page.entries[k]; each.node && must_query(each, each_page))
        record(*each.node, [&each] { return each.node->query_application(); });
  }
}

// A node without an entry is simply read, and nothing is recorded.
void HXL3_answer_cache::refresh(HXL3_queried_node& node) {
  const entry* const its_own = entry_of(node);
  if (!its_own)
    node.query_application();
  else if (must_query(*its_own, page_of(node)))
    record(node, [&node] { return node.query_application(); });
}

// The journal shows all queries, so with a journal each node is queried. Without one, a repeated query still
// counts as a command of the journal.
bool HXL3_answer_cache::must_query(const entry& each, const page& its_page) const {
  if (each.must_query || HXL3_current_globals().journal) return true;
  const word* const recorded = its_page.words.data() + each.first_word;
  // Goes from the last query to the first. The words of a query begin where those of its parent
  // sequence end: after one point, which takes 4 words (the geometry and three coordinates), the
  // next query begins at word 4. The empty sequence has no parent and ends the loop.
  for (const query_sequence* at = &sequences_[each.sequence]; at->parent != none;) {
    const query_sequence* const parent = &sequences_[at->parent];
    ++HXL3_journal_command_counter;
    if (!at->last.repeat(at->last.callback, recorded + parent->word_count)) return true;
    at = parent;
  }
  return false;
}

namespace {

// The application applies reported motions itself, so its coordinates differ from the expected ones by
// rounding.
bool is_near(const double* answer, const std::uint64_t* recorded, double tolerance) {
  const auto expected = [recorded](int i) { return std::bit_cast<double>(recorded[i]); };
  return distance({answer[0], answer[1], answer[2]}, {expected(0), expected(1), expected(2)}) <= tolerance;
}

}  // namespace

bool HXL3_answer_cache::repeat_point(word callback, const word* recorded) {
  double answer[3] = {};
  from_word<void (*)(double*, void*)>(callback)(answer, from_word<void*>(recorded[0]));
  return is_near(answer, recorded + 1, HXL3_current_globals().numeric_length_tolerance);
}

bool HXL3_answer_cache::repeat_direction(word callback, const word* recorded) {
  double answer[3] = {};
  from_word<void (*)(double*, void*)>(callback)(answer, from_word<void*>(recorded[0]));
  return is_near(answer, recorded + 1, HXL3_singular);
}

// Only the returned kind of end is compared. The callback needs room for a point, but its
// coordinates aren't part of the recorded answer.
bool HXL3_answer_cache::repeat_end(word callback, const word* recorded) {
  double point[3] = {};
  const auto call = from_word<HXL3_help_points (*)(double*, void*, void*)>(callback);
  return to_word(call(point, from_word<void*>(recorded[0]), from_word<void*>(recorded[1]))) == recorded[2];
}

// --- Recording ---

std::int32_t HXL3_answer_cache::extended(std::int32_t sequence, const query& next) {
  for (std::int32_t each = sequences_[sequence].first_child; each != none;
       each = sequences_[each].next_sibling)
    if (sequences_[each].last == next) return each;
  const auto made = static_cast<std::int32_t>(sequences_.size());
  // `append` has already written the words of the new query, so `word_count_` includes them.
  sequences_.push_back({.last = next,
                        .parent = sequence,
                        .next_sibling = sequences_[sequence].first_child,
                        .word_count = static_cast<std::uint32_t>(word_count_)});
  // Indexed again, since `push_back` may have moved the sequences.
  sequences_[sequence].first_child = made;
  return made;
}

void HXL3_answer_cache::store(HXL3_queried_node& node, bool must_query) {
  entry* its_own = entry_of(node);
  if (!its_own) return;
  // Stays set if the queries can't be repeated. The old words and sequence then remain, and still
  // match each other for `compact`.
  its_own->must_query = true;
  if (!can_repeat_) return;
  // Words can be added or dropped only at the end of the last page. Any other entry whose length
  // changes moves there, even if it gets shorter, as the words of the next entry follow directly.
  // If two nodes are added before either is queried, the first has 0 words and moves as soon as it
  // gets some.
  if (word_count_ != sequences_[its_own->sequence].word_count) {
    if (its_own != &pages_.back()->entries.back()) {
      remove(node);
      add(node);
      // The old pointer still refers to the entry that `remove` has emptied.
      its_own = entry_of(node);
    }
    pages_.back()->words.resize(its_own->first_word + word_count_);
  }
  std::copy_n(words_.begin(), word_count_, page_of(node).words.begin() + its_own->first_word);
  its_own->sequence = sequence_;
  its_own->must_query = must_query;
  its_own->move_count = 0;
}

// Drops the entries of removed nodes.
void HXL3_answer_cache::compact() {
  // Nodes keep their order, and their answers needn't be queried again.
  removed_count_ = 0;
  for (const auto& before : std::exchange(pages_, {}))
    for (const entry& each : before->entries) {
      if (!each.node) continue;
      add(*each.node);
      page& last = *pages_.back();
      // Copies sequence and flags from the old entry, but keeps the `first_word` that `add` has
      // just set for the new page.
      const auto first_word = std::exchange(last.entries.back(), each).first_word;
      last.entries.back().first_word = first_word;
      const auto words = before->words.begin() + each.first_word;
      last.words.insert(last.words.end(), words, words + sequences_[each.sequence].word_count);
    }
}

// --- Changes that didn't come from the application ---

void HXL3_answer_cache::invalidate(const HXL3_queried_node& node) {
  if (entry* const its_own = entry_of(node)) its_own->must_query = true;
}

// This also marks the entries of removed nodes, which `refresh` skips.
void HXL3_answer_cache::invalidate_all() {
  for (const auto& each_page : pages_)
    for (entry& each : each_page->entries) each.must_query = true;
}

void HXL3_answer_cache::expect_position(const HXL3_queried_node& node, const HXL3_geometry_data& there) {
  constexpr int most_moves = 10;  // then rounding errors may have added up
  entry* const its_own = entry_of(node);
  if (!its_own || its_own->must_query) return;
  // The 11th motion since the last query sets this. Later ones return above, so the small counter
  // can't overflow.
  its_own->must_query = ++its_own->move_count > most_moves;
  word* const recorded = page_of(node).words.data() + its_own->first_word;
  for (const query_sequence* at = &sequences_[its_own->sequence]; at->parent != none;
       at = &sequences_[at->parent]) {
    const bool is_direction = at->last.repeat == &repeat_direction;
    // Other answers, such as radii, stay as they were recorded, and are still compared exactly.
    if (!is_direction && at->last.repeat != &repeat_point) continue;
    const HXL3_vec_3d& expected = is_direction ? there.direction : there.point;
    word* const answer = recorded + sequences_[at->parent].word_count + 1;  // after the geometry's pointer
    answer[0] = to_word(expected.x), answer[1] = to_word(expected.y), answer[2] = to_word(expected.z);
  }
}
