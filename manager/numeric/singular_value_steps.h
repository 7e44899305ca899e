#pragma once

#include "numeric/subdiagram.h"

// Steps by singular values, for where least squares have come close and get stuck: what the equations hardly
// feel, as how a body is turned by directions that are nearly parallel, their squares don't feel at all. And
// what can only just be reached, they approach ever more slowly. Only in small systems; the others stay as
// they are.
void HXL3_refine(HXL3_subdiagram& system);
