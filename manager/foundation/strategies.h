#pragma once

#include <cstddef>

// Several methods for one job are the rows of a list. The first one that applies and succeeds ends the job.
//
//   constexpr HXL3_strategy<problem, std::optional<place>> strategies[] = {
//       {"closed form", is_one_body, place_in_closed_form},
//       {"descent", HXL3_always, descend},
//   };
//   return HXL3_run_strategies(strategies, its_problem);

template <typename Problem, typename Result>
struct HXL3_strategy {
  const char* name;
  bool (*applies)(const Problem&);
  Result (*run)(Problem&);  // a result that converts to false: the next strategy is tried
};

inline constexpr auto HXL3_always = [](const auto&) { return true; };

// Logs which strategy has solved a problem, or shown that there is no solution. tests/why.gdb stops here, and
// the statistics of an evaluation list the strategies that have solved one.
void HXL3_note_strategy(const char* name, bool is_solved);

// The result of the first strategy that succeeds, which is logged; else an empty result. Some results only
// tell that there is no solution: `is_solution` tells them apart.
template <typename Problem, typename Result, std::size_t Count>
Result HXL3_run_strategies(const HXL3_strategy<Problem, Result> (&strategies)[Count], Problem& problem,
                           auto is_solution) {
  for (const HXL3_strategy<Problem, Result>& each : strategies) {
    if (!each.applies(problem)) continue;
    const Result found = each.run(problem);
    if (!static_cast<bool>(found)) continue;
    HXL3_note_strategy(each.name, is_solution(found));
    return found;
  }
  return Result();
}
template <typename Problem, typename Result, std::size_t Count>
Result HXL3_run_strategies(const HXL3_strategy<Problem, Result> (&strategies)[Count], Problem& problem) {
  return HXL3_run_strategies(strategies, problem, HXL3_always);
}
