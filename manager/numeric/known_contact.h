#pragma once

#include <span>

class HXL3_d_node;
class HXL3_equation_system;
class HXL3_v_node;

// Where two geometries touch, and another constraint has a point or line on both of them, that can only be
// the place of contact. The tangency then says nothing new to first order, and the iteration would only creep
// towards it. So it is stated at the contact instead: true and new. False when there is no such contact.
bool HXL3_add_tangency_at_contact(HXL3_equation_system& system, HXL3_d_node& tangency,
                                  std::span<HXL3_v_node* const> constraints);
