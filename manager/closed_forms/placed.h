#pragma once

class HXL3_d_node;

enum class HXL3_placed {
  there,  // all its constraints hold, as they were asked
  loose,  // it can still move, and hasn't gone anywhere
  lost,   // no place close by, or none at all
  stuck   // on its way; from elsewhere it may find a place
};

// Where its equations hold, it may still ask for a side, a sense or a radius. Others are surely met then.
bool HXL3_asks_for_more(const HXL3_d_node& d);
