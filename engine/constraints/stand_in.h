#pragma once

// Dimensions that the engine adds itself. Most of them stand in for a dimension of the host in the solver.

#include "engine/host.h"

class extradim : public eng_d {
 public:
  extradim(eng_n* first, eng_n* second);  // a coincidence without an original
  extradim(eng_n* first, eng_n* second, eng_d* original);
  ~extradim() override;
  eng_d* get_duplique() override;

 private:
  eng_d* original_;
};

// Stands in for a distance from a plane: a coincidence with the parallel plane at that distance, which it
// owns.
class extradim1 : public extradim {
 public:
  extradim1(eng_n* offset_plane, eng_n* other, eng_d* original);
  ~extradim1() override;
  int de_type_extra1() override;
  ZYR_type_cst type_viewforhxl() override;
};

// On the copy of a cone: see extracone.
class extradimcone : public extradim {
 public:
  extradimcone(void* second_app, eng_n* first, eng_n* second);
  extradimcone(void* second_app, eng_n* first, eng_n* second, eng_d* original);
  ~extradimcone() override;
  int de_type_extradimcone() override;
};
