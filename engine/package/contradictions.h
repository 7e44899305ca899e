#pragma once

// Constraints that can't hold together, as far as solves have found out.
//
// Some of them are left out of the solver, so that it solves the rest. They stay out until something of the
// contradiction changes: so what is wrong is searched for once.

#include <algorithm>
#include <cstddef>
#include <optional>
#include <vector>

#include "engine/host.h"

// Constraints that an evaluation has left unsatisfied, or that contradict these.
struct accused {
  eng_c* constraint;
  ZYR_dim_status status;
  bool has_failed = false;  // where the solver has led
};
using finding = std::vector<accused>;
inline auto find_accused(const finding& found, eng_c* constraint) {
  return std::ranges::find(found, constraint, &accused::constraint);
}

struct contradiction {
  finding found;                      // all that take part
  std::vector<eng_c*> left_out = {};  // some of these
  std::vector<double> state = {};     // what is asked of all these, once the rest has its place
  std::vector<double> places = {};    // what was measured then of what was left out
  std::ptrdiff_t n_others_out = 0;    // of these, for another reason; -1 when one has left the package
};

// Leaves out what matters least of what was found, and answers whether something may go. What the solver has
// moved for its sake goes back first.
bool leave_out_least_important(eng_s* package, finding found);

// For the time of a solve. When an error of the host ends it, all is as it was.
class present_solve {
 public:
  explicit present_solve(eng_s* package) : package_(package) {}
  ~present_solve();
  present_solve(const present_solve&) = delete;
  present_solve& operator=(const present_solve&) = delete;

  // What was left out for one contradiction joins the others again if something of that has changed, once.
  // Answers whether there was such a one: with one at a time, a search is short.
  bool take_up_changed();
  // What is left out now stays so. It is released where the host wants that; else the solve has failed.
  void end(bool has_failed);

 private:
  eng_s* const package_;
  std::vector<eng_c*> taken_up_;
  bool has_ended_ = false;  // a host's runtime may count its errors apart from ours
};

// What became of a constraint that takes part in one.
std::optional<ZYR_dim_status> status_in_contradiction(eng_c* constraint);

void take_up_all(eng_s* package);
void forget_contradictions_of(eng_c* constraint);  // it leaves its package
