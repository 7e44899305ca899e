#pragma once

#include <unordered_set>
#include <vector>

#include "preproc/relation_classes.h"

class HXL3_d_node;
class HXL3_g_node;

// Heights over parallel planes at known distances. Each plane is on the side of the other on which it was
// drawn.
class HXL3_plane_heights {
 public:
  // Skew lines in parallel planes are as far apart as these. So lines with any other distance are parallel.
  bool make_parallel(HXL3_d_node& distance);

 private:
  void add_planes_around(HXL3_g_node& line);  // by which it is connected
  std::vector<HXL3_feature> find_planes_through(HXL3_g_node& line, const HXL3_feature& own);

  std::unordered_set<const HXL3_g_node*> known_;  // and their bodies
  HXL3_relation_classes classes_;
};
