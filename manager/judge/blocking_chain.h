#pragma once

#include <optional>
#include <vector>

#include "preproc/feature_relations.h"

// The direction in which the ends of an unmet relation have to be translated until it holds. None where they
// have to turn.
std::optional<HXL3_dir_3d> HXL3_find_closing_translation(const HXL3_feature_relation& unmet);

// Where a single relation of a block is unmet, mostly one chain of joints blocks the motion that would close
// it: none of its joints gives way. Answers the relations that are needed for that, and the unmet one: mostly
// that is the conflict. Empty where the joints don't tell it.
std::vector<HXL3_feature_relation> HXL3_find_blocking_chain(const std::vector<HXL3_feature_relation>& block);
