#include "model/last_answers.h"

#include <algorithm>

void HXL3_last_answers::ask(entry& asking) {
  said_.clear();
  can_repeat_ = true;
  open_ = this;
  open_for_ = &HXL3_current_globals();
  asking.is_forgotten = asking.refresh(asking.node);
  open_ = nullptr;
  if (can_repeat_) return;
  said_.clear();
  asking.is_forgotten = true;
}

void HXL3_last_answers::add(entry asking, std::int32_t number) {
  if (pages_.empty() || pages_.back().entries.size() == page_size) pages_.emplace_back();
  page& last = pages_.back();
  if (number > 0) {
    if (number >= std::ssize(entry_of_)) entry_of_.resize(number + 1, none);
    entry_of_[number] = static_cast<std::int32_t>((pages_.size() - 1) * page_size + last.entries.size());
  }
  asking.word_count = static_cast<std::uint32_t>(said_.size());
  last.entries.push_back(asking);
  last.words.insert(last.words.end(), said_.begin(), said_.end());
}

void HXL3_last_answers::forget(std::int32_t number) {
  if (number >= std::ssize(entry_of_) || entry_of_[number] == none) return;
  pages_[entry_of_[number] / page_size].entries[entry_of_[number] % page_size].is_forgotten = true;
}

void HXL3_last_answers::ask_again() {
  for (page& each_page : pages_) {
    word* at = each_page.words.data();
    for (entry& each : each_page.entries) {
      word* const next = at + each.word_count;
      if (each.is_forgotten || !is_same_said(at, next)) {
        ask(each);
        if (said_.size() == each.word_count)
          std::ranges::copy(said_, at);
        else
          each.is_forgotten = true;  // there is no room for it
      }
      at = next;
    }
  }
}

// A question counts as a call, as if it stood in the journal.
bool HXL3_last_answers::is_same_said(const word* from, const word* to) {
  for (; from && from != to; ++HXL3_journal_command_counter)
    from = read<const word* (*)(const word*)>(*from)(from + 1);
  return from;
}

const HXL3_last_answers::word* HXL3_last_answers::repeat_point(const word* at) {
  double answer[3] = {};
  read<void (*)(double*, void*)>(at[0])(answer, read<void*>(at[1]));
  return std::memcmp(answer, at + 2, sizeof answer) == 0 ? at + 5 : nullptr;
}

const HXL3_last_answers::word* HXL3_last_answers::repeat_end(const word* at) {
  double point[3] = {};
  const auto question = read<HXL3_help_points (*)(double*, void*, void*)>(at[0]);
  return write(question(point, read<void*>(at[1]), read<void*>(at[2]))) == at[3] ? at + 4 : nullptr;
}
