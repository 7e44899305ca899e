#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Placed bodies may touch each other in a common contact (numeric/common_contact.h), where distances
// determine only half of the digits. Corrects the bodies until the contact is exact.
void HXL3_refine_common_contacts(std::span<HXL3_g_node* const> bodies,
                                 std::span<HXL3_d_node* const> constraints);
