#pragma once

// What the generated stand-ins are made of.

#include <cstdio>
#include <set>
#include <string>
#include <type_traits>

using stand_in_names = std::set<std::string>;

inline stand_in_names& entered_stand_ins() {  // by the current test, or the whole program when it is no test
  static stand_in_names names;
  return names;
}

// Tells every name once, at once: the program may not survive an answer of zero.
inline void enter_stand_in(const char* name) {
  static stand_in_names told;
  entered_stand_ins().insert(name);
  if (!told.insert(name).second) return;
  std::printf("[ UNBUILT  ] %s\n", name);
  std::fflush(stdout);
}

// Leaves a constructor that can't answer by doing nothing.
inline void (*refuse_stand_in)(const char* name) = std::__throw_logic_error;

template <class T>
T answer_zero() {
  using value = std::remove_reference_t<T>;
  if constexpr (std::is_void_v<T>) {
    return;
  } else if constexpr (!std::is_reference_v<T> && std::is_default_constructible_v<T>) {
    return T();
  } else {
    alignas(value) static unsigned char bytes[sizeof(value)];
    return static_cast<T&&>(reinterpret_cast<value&>(bytes));
  }
}
