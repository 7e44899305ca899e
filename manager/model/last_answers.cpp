/*
 * Remembers what the application's callbacks last answered for each node, so that ask_again() can
 * repeat the bare callbacks and go through ask_application() just where an answer differs. A
 * node's number leads to an entry on a page. The entry leads to its words, which are the noted
 * arguments and answers, and to a form, the chain of questions that tells how to read them.
 * note_down() fills these in, expect() adjusts them to a known motion and close_up() removes gaps.
 */
#include "model/last_answers.h"

#include <algorithm>
#include <bit>

#include "model/geometry.h"

void HXL3_last_answers::enter(HXL3_told_node& node) {
  if (pages_.empty() || pages_.back()->entries.size() == page_size) {
    const std::size_t likely = pages_.empty() ? 0 : pages_.back()->words.size();
    pages_.push_back(std::make_unique<page>());
    // Reserved in full, so that entries don't move while ask_again() holds a reference to one and
    // others are entered.
    pages_.back()->entries.reserve(page_size);
    pages_.back()->words.reserve(likely);
  }
  page& last = *pages_.back();
  // The third entry of the second page gets page_size + 2. entry_of() takes this apart again, so
  // pages before the last must be full.
  node.last_answers = static_cast<std::int32_t>((pages_.size() - 1) * page_size + last.entries.size());
  last.entries.push_back({.node = &node, .first_word = static_cast<std::uint16_t>(last.words.size())});
}

void HXL3_last_answers::leave_out(HXL3_told_node& node) {
  if (entry* const its_own = entry_of(node)) {
    // The slot stays, empty, because removing it would shift the numbers of the nodes behind it.
    its_own->node = nullptr;
    ++gone_count_;
  }
  node.last_answers = none;
}

HXL3_last_answers::entry* HXL3_last_answers::entry_of(const HXL3_told_node& node) {
  if (node.last_answers == none || pages_.empty()) return nullptr;
  return &page_of(node).entries[static_cast<std::uint32_t>(node.last_answers) % page_size];
}

// --- Asking ---

void HXL3_last_answers::ask_again() {
  // Has to come before the loop, since it renumbers the nodes and discards the old pages.
  if (gone_count_ > pages_.size() * page_size / 2) close_up();
  // Who finds no room for what is said now is entered again, behind all others.
  const std::size_t page_count = pages_.size(),
                    last_count = pages_.empty() ? 0 : pages_.back()->entries.size();
  // Up to the counts taken above, so that nodes entered meanwhile aren't asked twice.
  for (std::size_t i = 0; i < page_count; ++i) {
    page& each_page = *pages_[i];
    const std::size_t count = i + 1 < page_count ? page_size : last_count;
    for (std::size_t k = 0; k < count; ++k)
      if (const entry& each = each_page.entries[k]; each.node && has_to_ask(each, each_page))
        take_down(*each.node, [&each] { return each.node->ask_application(); });
  }
}

void HXL3_last_answers::ask_again(HXL3_told_node& node) {
  const entry* const its_own = entry_of(node);
  if (!its_own)
    node.ask_application();
  else if (has_to_ask(*its_own, page_of(node)))
    take_down(node, [&node] { return node.ask_application(); });
}

// A question counts as a call, as if it stood in the journal. There all must stand, with their answers.
bool HXL3_last_answers::has_to_ask(const entry& each, const page& its_page) const {
  if (each.is_forgotten || HXL3_current_globals().journal) return true;
  const word* const noted = its_page.words.data() + each.first_word;
  // From the last question back to the first. The words of a question begin where those before it
  // end: after a point, which takes 4 words, those of a direction begin at word 4.
  for (const form* at = &forms_[each.form]; at->before != none;) {
    const form* const before = &forms_[at->before];
    ++HXL3_journal_command_counter;
    if (!at->last.repeat(at->last.callback, noted + before->word_count)) return true;
    at = before;
  }
  return false;
}

namespace {

// Up to rounding, since the application makes the motions that it is told by itself.
bool is_near(const double* answer, const std::uint64_t* noted, double tolerance) {
  const auto expected = [noted](int i) { return std::bit_cast<double>(noted[i]); };
  return distance({answer[0], answer[1], answer[2]}, {expected(0), expected(1), expected(2)}) <= tolerance;
}

}  // namespace

bool HXL3_last_answers::repeat_point(word callback, const word* noted) {
  double answer[3] = {};
  read<void (*)(double*, void*)>(callback)(answer, read<void*>(noted[0]));
  return is_near(answer, noted + 1, HXL3_current_globals().numeric_length_tolerance);
}

bool HXL3_last_answers::repeat_direction(word callback, const word* noted) {
  double answer[3] = {};
  read<void (*)(double*, void*)>(callback)(answer, read<void*>(noted[0]));
  return is_near(answer, noted + 1, HXL3_singular);
}

bool HXL3_last_answers::repeat_end(word callback, const word* noted) {
  double point[3] = {};
  const auto ask = read<HXL3_help_points (*)(double*, void*, void*)>(callback);
  // An enumerator, so it must match exactly.
  return write(ask(point, read<void*>(noted[0]), read<void*>(noted[1]))) == noted[2];
}

// --- Noting ---

std::int32_t HXL3_last_answers::form_after(std::int32_t before, const question& asked) {
  // Forms make a tree: after leads to the first follower, beside to the next one. Nodes that are
  // asked the same questions in the same order share a form.
  for (std::int32_t each = forms_[before].after; each != none; each = forms_[each].beside)
    if (forms_[each].last == asked) return each;
  const auto made = static_cast<std::int32_t>(forms_.size());
  forms_.push_back({.last = asked,
                    .before = before,
                    .beside = forms_[before].after,
                    .word_count = static_cast<std::uint32_t>(said_count_)});
  forms_[before].after = made;
  return made;
}

void HXL3_last_answers::note_down(HXL3_told_node& node, bool is_to_ask) {
  entry* its_own = entry_of(node);
  if (!its_own) return;
  // Stays so if the answers can't be repeated; the node is then asked in full the next time.
  its_own->is_forgotten = true;
  if (!can_repeat_) return;
  if (said_count_ != forms_[its_own->form].word_count) {
    // Words lie packed in the order of the entries, so only the very last entry can change its
    // length in place. Another one leaves its slot and starts again at the end, and its_own must
    // be looked up anew.
    if (its_own != &pages_.back()->entries.back()) {
      leave_out(node);
      enter(node);
      its_own = entry_of(node);
    }
    pages_.back()->words.resize(its_own->first_word + said_count_);
  }
  std::copy_n(said_.begin(), said_count_, page_of(node).words.begin() + its_own->first_word);
  its_own->form = form_;
  its_own->is_forgotten = is_to_ask;
  its_own->moves_since = 0;
}

// Over those that have gone.
void HXL3_last_answers::close_up() {
  gone_count_ = 0;
  for (const auto& before : std::exchange(pages_, {}))
    for (const entry& each : before->entries) {
      if (!each.node) continue;
      enter(*each.node);
      page& last = *pages_.back();
      // The old entry is copied whole, but its words now start elsewhere, so the first_word that
      // enter() assigned is put back.
      const auto first_word = std::exchange(last.entries.back(), each).first_word;
      last.entries.back().first_word = first_word;
      const auto said = before->words.begin() + each.first_word;
      last.words.insert(last.words.end(), said, said + forms_[each.form].word_count);
    }
}

// --- What else changes it ---

void HXL3_last_answers::forget(const HXL3_told_node& node) {
  if (entry* const its_own = entry_of(node)) its_own->is_forgotten = true;
}

void HXL3_last_answers::forget_all() {
  for (const auto& each_page : pages_)
    for (entry& each : each_page->entries) each.is_forgotten = true;
}

void HXL3_last_answers::expect(const HXL3_told_node& node, const HXL3_geometry_data& there) {
  constexpr int most_moves = 10;  // then rounding has added up
  entry* const its_own = entry_of(node);
  if (!its_own || its_own->is_forgotten) return;
  // The eleventh move since the answers were noted makes the node forgotten.
  its_own->is_forgotten = ++its_own->moves_since > most_moves;
  word* const noted = page_of(node).words.data() + its_own->first_word;
  for (const form* at = &forms_[its_own->form]; at->before != none; at = &forms_[at->before]) {
    const bool is_direction = at->last.repeat == &repeat_direction;
    if (!is_direction && at->last.repeat != &repeat_point) continue;
    // The answers move along with the geometry; otherwise a motion that the application has made
    // as well would look like a change.
    const HXL3_vec_3d& expected = is_direction ? there.direction : there.point;
    word* const answer = noted + forms_[at->before].word_count + 1;  // behind whom it is about
    answer[0] = write(expected.x), answer[1] = write(expected.y), answer[2] = write(expected.z);
  }
}
