#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Bodies that have their places may touch each other in a common contact (numeric/common_contact.h), which
// distances tell only to half of its digits. Takes them the little way to where it is exact.
void HXL3_refine_common_contacts(std::span<HXL3_g_node* const> bodies,
                                 std::span<HXL3_d_node* const> constraints);
