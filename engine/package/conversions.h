#pragma once

// Constraints that can't go to the solver as they are.
//
// An outer package holds a constraint on an element that an inner solve has just moved. Its solver would
// start from the new place, and might end on another side. So the constraint goes to a copy that stays in the
// old place, and the copy is tied to the element. Where something contradicts itself, all stay as they are.

#include "engine/host.h"

// The copy of an element, as a body of the outer package. It ends with its package.
class extrapaq : public eng_s {
 public:
  extrapaq(eng_n* original, eng_s* package);
  ~extrapaq() override;
  int de_type_extra() override;
  eng_n* original() const { return original_; }
  eng_n* end() const { return end_; }  // the copy, for constraints; null when there can't be one

 private:
  eng_n* original_;
  eng_n* end_ = nullptr;
};
