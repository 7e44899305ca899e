#pragma once

class HXL3_dimension_data;
class HXL3_geometry;

// Whether a distance ends at the edge of the geometry, a curve or surface that isn't closed, and leads beyond
// it. There the two have no common normal. Surfaces are only measured so from points and balls.
bool HXL3_leads_beyond_edge(const HXL3_dimension_data& dimension, const HXL3_geometry& g,
                            const HXL3_geometry& other);
