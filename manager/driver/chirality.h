#pragma once

#include <functional>
#include <vector>

#include "driver/driver_part.h"
#include "foundation/transform_3d.h"

// The mirror solutions of one geometry. The next re-evaluation takes it to the chosen one. The list is kept
// from one choice to the next, since from another place others may be found.
struct HXL3_mirror_places {
  HXL3_g_node* node;
  std::vector<HXL3_transform_3d> motions;  // to each of them from where it was found
  int present = 0;
  int chosen = 0;

  int count() const { return static_cast<int>(motions.size()); }
  int number() const { return chosen + 1; }
  void next_choice() { chosen = (chosen + 1) % count(); }
  bool is_to_move() const { return chosen != present; }
  HXL3_transform_3d motion() const { return motions[chosen] * motions[present].inverse(); }
};

// Lets the application choose among mirror solutions.
class HXL3_chirality : HXL3_driver_part {
 public:
  explicit HXL3_chirality(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  HXL3_chirality_status enquire(HXL3_g_node* node, int* n_placements, int* placement);
  HXL3_chirality_status change(HXL3_g_node* node, int* n_placements, int* placement);

  // Moves geometry to its chosen places. Returns the moved bodies.
  using preparation = std::function<void(HXL3_basic_g_node&)>;
  std::vector<HXL3_g_node*> go_to_chosen(const preparation& prepare, bool is_all_that_changes);
  bool has_chosen() const;

  std::vector<HXL3_mirror_places> mirror_places;

 private:
  HXL3_chirality_status answer(HXL3_g_node* node, int* n_placements, int* placement, bool change);
};
