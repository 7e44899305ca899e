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

// Tests tell every name; in the output of other programs the first one is enough.
inline bool tells_every_stand_in = false;

// Told when the current test, or the program, enters its first stand-in.
inline void (*note_first_stand_in)(const char* name) = nullptr;

// Tells a name once, at once: the program may not survive an answer of zero.
inline void enter_stand_in(const char* name) {
  static stand_in_names told;
  if (entered_stand_ins().empty() && note_first_stand_in) note_first_stand_in(name);
  entered_stand_ins().insert(name);
  if (!told.insert(name).second || (told.size() > 1 && !tells_every_stand_in)) return;
  std::printf("[ UNBUILT  ] %s%s\n", name, tells_every_stand_in ? "" : " and others");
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
