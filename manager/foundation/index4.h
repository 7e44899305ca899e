#pragma once

// Two small counts packed into one code, 4 high + low.
struct HXL3_index4 {
  int high;
  int low;
};

constexpr int HXL3_join_index4(int high, int low) { return 4 * high + low; }
constexpr HXL3_index4 HXL3_split_index4(int code) { return {code / 4, code % 4}; }
