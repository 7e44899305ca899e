/*
 * Gives each block of tied directions one choice in the loop search, and afterwards states the
 * outcome as parallel dimensions between the blocks. Choices have to be asked for before the loops
 * are closed, and tell() comes after that.
 */
#include "graph/preproc/senses/sense_blocks.h"

#include <algorithm>

#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"

int HXL3_sense_blocks::choice_of(HXL3_g_node& direction) {
  const auto known = certain_.find(&direction);
  const void* key = known == certain_.end() ? &direction : known->second.block;
  const auto [choice, is_new] = choices_.try_emplace(key, 0);
  if (is_new) blocks_.push_back({choice->second = loops_.add_choice(), &direction});
  return choice->second;
}

bool HXL3_sense_blocks::tell(HXL3_node_list& dimensions) const {
  const auto is_turned = [this](const block& each) { return loops_.is_turned(each.choice); };
  if (std::ranges::none_of(blocks_, is_turned)) return false;
  const block& first = blocks_.front();
  for (const block& each : blocks_) {
    if (&each == &first) continue;
    // Only the turn relative to the first block counts. If their marks are the same now and just
    // one of the two turns, they end up anti-aligned.
    const bool turn_together = is_turned(first) == is_turned(each);
    const bool look_alike = first.member->same_geometry_mark(*each.member) == turn_together;
    HXL3_make_d_node(*first.member, *each.member, HXL3_PARALLEL, dimensions,
                     look_alike ? HXL3_ALIGNMENT_ALIGN : HXL3_ALIGNMENT_ANTI_ALIGN);
  }
  return true;
}
