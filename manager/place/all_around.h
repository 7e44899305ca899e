#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// What known geometry alone holds may have no place near by, or none on the sides as drawn. Then closed forms
// lead there from all around: from where it looks another way, or is on the other side of one that holds it.
// It takes the nearest place, and turns over only where there is no other. False when nothing leads there;
// then it stays.
bool HXL3_place_from_all_around(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);
// Whether it is held by that alone, so that closed forms know how to look.
bool HXL3_may_come_from_all_around(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);
