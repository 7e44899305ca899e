#pragma once

#include <string>

// How the journal and the debug transmit file write numbers and pointers.

std::string HXL3_text_of(double number);  // as "%.16g", but with a point in every locale
std::string HXL3_text_of(const void* pointer);
