#pragma once

// Dimensions that the engine makes for itself. Most of them stand in for another one, which they remember.

#include "engine/host.h"

class extradim : public eng_d {
 public:
  extradim(eng_n* first, eng_n* second);  // a coincidence that stands for no other
  extradim(eng_n* first, eng_n* second, eng_d* original);
  ~extradim() override;
  eng_d* get_duplique() override;

 private:
  eng_d* original_;
};

// A distance from a plane, as a coincidence with one that is that far away, which ends with it.
class extradim1 : public extradim {
 public:
  extradim1(eng_n* offset_plane, eng_n* other, eng_d* original);
  ~extradim1() override;
  int de_type_extra1() override;
  ZYR_type_cst type_viewforhxl() override;
};

// On the copy of a cone.
class extradimcone : public extradim {
 public:
  extradimcone(void* second_app, eng_n* first, eng_n* second);
  extradimcone(void* second_app, eng_n* first, eng_n* second, eng_d* original);
  ~extradimcone() override;
  int de_type_extradimcone() override;
};
