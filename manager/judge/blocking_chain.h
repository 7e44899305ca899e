#pragma once

#include <optional>
#include <vector>

#include "preproc/feature_relations.h"

// Along which way the ends of a tie only have to be shifted until it holds. None where they have to turn for
// it.
std::optional<HXL3_dir_3d> HXL3_find_closing_translation(const HXL3_feature_relation& open);

// Where a single tie of a ring doesn't hold, mostly one way round tells why: what would close it pushes at
// all joints on that way, and none gives way. Answers it with those that are needed for that: mostly nobody
// else has a part in it. None where it isn't told so.
std::vector<HXL3_feature_relation> HXL3_find_blocking_chain(const std::vector<HXL3_feature_relation>& ring);
