#pragma once

#include <functional>
#include <span>

#include "linked/linked_bodies.h"

class HXL3_v_node;

// As they were drawn. What keeps the others from holding is sooner found among a few than by a search for
// all.
bool HXL3_do_most_of_many_fit(const HXL3_linked_bodies& linked);

// Searches places for the bodies from where they started: first as they were drawn, then with one after the
// other thrown elsewhere. False when it has found none; then all are where they were before.
// What leads straight to a place is tried first, and only then whether the rest is in vain. Where most of
// many hold as drawn, but don't find together near by, a single wrong one may keep them from it.
bool HXL3_search_joint_place(const HXL3_linked_bodies& linked, const std::function<bool()>& is_in_vain = {},
                             const std::function<bool()>& is_one_wrong = {});
// Once all hold: who could stay moves as well, where the others then go less far.
void HXL3_share_movement(const HXL3_linked_bodies& linked);

// From where much was drawn off, all together seldom find a place: one after the other goes to where most of
// its constraints hold to those before it. They stay there, also when some don't hold. Then it is false.
bool HXL3_place_one_by_one(const HXL3_linked_bodies& linked);
bool HXL3_was_much_drawn_off(const HXL3_linked_bodies& linked);

// Only from where they are; or with the first other starts, which seldom miss a place; that there is none
// takes many more.
enum class HXL3_look { here, first, all };
// The same for a few, first from where they are. While others don't hold there, it may be any place.
bool HXL3_find_joint_place(const HXL3_linked_bodies& linked, HXL3_look descents,
                           std::span<HXL3_v_node* const> others = {});
// Whether there is one near by. They stay wherever that was found out.
bool HXL3_have_joint_place(const HXL3_linked_bodies& linked);
