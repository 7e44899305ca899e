#pragma once

#include <vector>

class HXL3_g_node;

// A drawing consists of points, lines and circles in a plane. Constraints hold them there: frames and nets in
// space have no outline.

// Part of a line or circle, between neighbouring corners.
struct HXL3_drawn_side {
  HXL3_g_node *carrier, *from, *to;
};

struct HXL3_drawn_outline {
  std::vector<HXL3_drawn_side> sides;
  // Circles without corners. Applications without circles draw a point that isn't part of anything else.
  std::vector<HXL3_g_node*> holes;
};

// Null if the body isn't in a drawing.
const HXL3_g_node* HXL3_drawing_plane_of(const HXL3_g_node& drawn);
HXL3_drawn_outline HXL3_find_outline(const HXL3_g_node& plane);

// The ends of an arc that is drawn without its circle: they are ends of sides at given distances from its
// centre.
std::vector<HXL3_g_node*> HXL3_ends_around(const HXL3_g_node& centre);
// Fixed lines with constraints on these bodies, such as the axes of a drawing.
std::vector<HXL3_g_node*> HXL3_reference_lines_of(const std::vector<HXL3_g_node*>& bodies);

// How much the outline has changed since it was drawn, where these bodies have moved: 0 if no length has
// changed, and 1 if a side has lost its length or become endless.
double HXL3_distortion_of_outline(const std::vector<HXL3_g_node*>& moved);
// If a side is reversed in its full length, sides cross or have passed each other, or an arc has turned over.
inline constexpr double HXL3_broken_outline = 2.0;
// If the outline runs over a hole, or has passed an axis of the drawing.
inline constexpr double HXL3_misplaced_outline = 1.5;
