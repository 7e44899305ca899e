#pragma once

#include <string>

// The format of numbers and pointers in the journal and the debug transmit file.

std::string HXL3_text_of(double number);  // as "%.16g", but with a point in every locale
std::string HXL3_text_of(const void* pointer);
