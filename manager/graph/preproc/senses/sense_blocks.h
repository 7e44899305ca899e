#pragma once

#include <unordered_map>
#include <vector>

#include "graph/preproc/senses/align_inference.h"
#include "graph/preproc/senses/loops_of_places.h"

// Directions whose senses are tied to each other turn round together. In loops, each such block is one
// choice.
class HXL3_sense_blocks {
 public:
  HXL3_sense_blocks(HXL3_loops_of_places& loops, const HXL3_certain_senses& certain)
      : loops_(loops), certain_(certain) {}
  HXL3_sense_blocks(const HXL3_sense_blocks&) = delete;
  HXL3_sense_blocks& operator=(const HXL3_sense_blocks&) = delete;

  int choice_of(HXL3_g_node& direction);
  // Answers whether some of them have to look the other way, once the loops are closed. New dimensions tell
  // all of them which way they look.
  bool tell(HXL3_node_list& dimensions) const;

 private:
  struct block {
    int choice;
    HXL3_g_node* member;
  };

  HXL3_loops_of_places& loops_;
  const HXL3_certain_senses& certain_;
  std::unordered_map<const void*, int> choices_;
  std::vector<block> blocks_;
};
