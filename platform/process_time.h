#pragma once

#include <cstdint>

// The processor time that this process has used, in milliseconds.
std::int64_t HXL3_process_time();
