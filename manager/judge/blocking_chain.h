#pragma once

#include <optional>
#include <vector>

#include "preproc/feature_relations.h"

// The direction in which the ends of an unsatisfied relation have to be translated to satisfy it. No value if
// they have to rotate.
std::optional<HXL3_dir_3d> HXL3_find_closing_translation(const HXL3_feature_relation& unsatisfied);

// If a single relation of a block is unsatisfied, mostly one chain of joints between its ends blocks the
// motion that would satisfy it: no joint of the chain allows this motion. Returns the unsatisfied relation
// and those that block it. They mostly contain a conflict. Empty if a joint allows the motion.
std::vector<HXL3_feature_relation> HXL3_find_blocking_chain(const std::vector<HXL3_feature_relation>& block);
