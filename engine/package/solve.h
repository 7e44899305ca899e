#pragma once

// What the files of a solve share.

#include <utility>
#include <vector>

#include "engine/host.h"
#include "engine/host/engine_values.h"
#include "engine/package/package.h"
#include "foundation/transform_3d.h"

// A value that holds as long as this object lives, also when an error ends it.
template <class Value>
class scoped_value {
 public:
  scoped_value(Value& place, Value value) : place_(place), before_(std::exchange(place, value)) {}
  ~scoped_value() { place_ = before_; }
  scoped_value(const scoped_value&) = delete;
  scoped_value& operator=(const scoped_value&) = delete;

  const Value& before() const { return before_; }

 private:
  Value& place_;
  Value before_;
};

// The solver of the package is at work: its questions and results are about this package. Meanwhile the host
// may ask about the package, but not have it solved again.
class current_evaluation {
 public:
  // The elements go where the solver says, or keep that until the step of a drag has succeeded.
  enum class motions { applied, kept };

  explicit current_evaluation(eng_s* package, motions received = motions::applied)
      : received_(received),
        present_(present, this),
        package_(PAQUET_EVALUE, package),
        is_at_work_(package->as_package->is_at_work, true) {
    if (is_at_work_.before()) throw ZYRInputError();
    waiting_error::forget();
  }
  void receive(eng_n* element, double (*motion)[4]);

  static inline current_evaluation* present = nullptr;

 private:
  const motions received_;
  scoped_value<current_evaluation*> present_;
  scoped_value<eng_s*> package_;
  scoped_value<bool> is_at_work_;
};

// What the solver has moved, until it is certain that it stays there. Only then the host hears of it.
class untold_motions {
 public:
  explicit untold_motions(eng_s* package) : in_package_(package->as_package->untold, this) {}
  ~untold_motions() { take_back(); }
  void add(eng_n* element, const HXL3_transform_3d& motion);
  void take_back();
  void tell();
  const auto& all() const { return list_; }

 private:
  std::vector<std::pair<eng_n*, HXL3_transform_3d>> list_;
  scoped_value<untold_motions*> in_package_;
};

// Solves the packages below and then this one. Answers whether the packages above are to stop, and adds all
// leaf elements that were looked at; none when a package below wanted to stop.
bool solve_with_all_below(eng_s* package, std::vector<eng_n*>& leaves);

// A constraint that is gone has led its elements to where a package above, which holds some of them, finds no
// place for all.
bool may_go_back(eng_s* package);

// Tells the solver what stays where it is: what the host wants to, and these.
void hold_what_stays(eng_s* package, std::vector<eng_n*> held);

// What the last evaluation has left unsatisfied. An alternative back-end may repeat it in relaxation mode,
// and move something.
finding analyse(eng_s* package);

// --- Drags ---

void look_for_clashes_at_start(eng_s* package);
bool drag_step(eng_s* package);  // answers whether the packages above are to stop
