#include "model/last_answers.h"

#include <algorithm>

bool HXL3_last_answers::ask(void* node, refresh_function refresh) {
  asked_.clear();
  said_.clear();
  can_repeat_ = true;
  open_ = this;
  open_for_ = &HXL3_current_globals();
  const bool is_to_ask = refresh(node);
  open_ = nullptr;
  if (can_repeat_) return is_to_ask;
  asked_.clear();
  said_.clear();
  return true;
}

std::uint32_t HXL3_last_answers::form_of_asked(refresh_function refresh) {
  const auto is_this = [&](const form& each) { return each.refresh == refresh && each.questions == asked_; };
  const auto found = std::ranges::find_if(forms_, is_this);
  const auto index = static_cast<std::uint32_t>(found - forms_.begin());
  if (found == forms_.end()) forms_.push_back({refresh, asked_, said_.size()});
  return index;
}

void HXL3_last_answers::add(void* node, refresh_function refresh, bool is_forgotten, std::int32_t number) {
  if (pages_.empty() || pages_.back().entries.size() == page_size) pages_.emplace_back();
  page& last = pages_.back();
  if (number > 0) {
    if (number >= std::ssize(entry_of_)) entry_of_.resize(number + 1, none);
    entry_of_[number] = static_cast<std::int32_t>((pages_.size() - 1) * page_size + last.entries.size());
  }
  last.entries.push_back({node, form_of_asked(refresh), is_forgotten});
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
      const std::size_t word_count = forms_[each.form].word_count;
      if (each.is_forgotten || !is_same_said(forms_[each.form], at)) {
        each.is_forgotten = ask(each.node, forms_[each.form].refresh);
        if (said_.size() == word_count) {
          each.form = form_of_asked(forms_[each.form].refresh);
          std::ranges::copy(said_, at);
        } else {
          each.is_forgotten = true;  // there is no room for it
        }
      }
      at += word_count;
    }
  }
}

// A question counts as a call, as if it stood in the journal.
bool HXL3_last_answers::is_same_said(const form& asked, const word* at) {
  for (const question& each : asked.questions) {
    at = each.repeat(each.callback, at);
    ++HXL3_journal_command_counter;
    if (!at) return false;
  }
  return true;
}

const HXL3_last_answers::word* HXL3_last_answers::repeat_point(word callback, const word* at) {
  double answer[3] = {};
  read<void (*)(double*, void*)>(callback)(answer, read<void*>(at[0]));
  return std::memcmp(answer, at + 1, sizeof answer) == 0 ? at + 4 : nullptr;
}

const HXL3_last_answers::word* HXL3_last_answers::repeat_end(word callback, const word* at) {
  double point[3] = {};
  const auto ask = read<HXL3_help_points (*)(double*, void*, void*)>(callback);
  return write(ask(point, read<void*>(at[0]), read<void*>(at[1]))) == at[2] ? at + 3 : nullptr;
}
