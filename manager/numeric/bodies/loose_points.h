#pragma once

#include "numeric/bodies/linked_nodes.h"

// A point that can keep its constraints wherever its neighbours go can move, and holds none of them. So it
// needs no question, and neither do its constraints: it is left out, and then maybe the next one.
void HXL3_leave_out_loose_points(HXL3_linked_nodes& linked);
