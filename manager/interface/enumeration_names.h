#pragma once

// HXL3_name_of returns the name of an enumerator, as the journal and the debug transmit file show it.
//
// The name is taken from the compiler's signature of a function template whose argument is the enumerator. So
// no list of names has to be maintained.

#include <array>
#include <bit>
#include <cstddef>
#include <string_view>
#include <type_traits>
#include <utility>

#include "interface/enumerations.h"

namespace HXL3_enumeration_names {

template <auto value>
constexpr std::string_view signature() {
#ifdef _MSC_VER
  return __FUNCSIG__;
#else
  return __PRETTY_FUNCTION__;
#endif
}

// A known name tells at which position of the signature the compiler writes the argument.
constexpr std::string_view known_name = "HXL3_POINT";
constexpr std::size_t prefix = signature<HXL3_POINT>().find(known_name);
constexpr std::size_t suffix = signature<HXL3_POINT>().size() - prefix - known_name.size();

template <auto value>
constexpr std::string_view spelling() {
  constexpr std::string_view text = signature<value>();
  return text.substr(prefix, text.size() - prefix - suffix);
}

template <auto value>
constexpr auto terminated = [] {
  std::array<char, spelling<value>().size() + 1> text{};
  spelling<value>().copy(text.data(), text.size() - 1);
  return text;
}();

// For a number without an enumerator, the compiler writes a cast or the number itself.
template <auto value>
constexpr const char* name() {
  return spelling<value>().starts_with("HXL3_") ? terminated<value>.data() : nullptr;
}

template <class Enumeration>
constexpr bool is_mask = std::is_same_v<Enumeration, HXL3_bs_data_mask>;

// The names of all values from 0 to HXL3_SYMMETRIC, the highest of any enumeration. For a mask: of its bits.
template <class Enumeration>
constexpr auto names = []<std::size_t... number>(std::index_sequence<number...>) {
  return std::array{name<static_cast<Enumeration>(is_mask<Enumeration> ? 1U << number : number)>()...};
}
(std::make_index_sequence<is_mask<Enumeration> ? 12 : HXL3_SYMMETRIC + 1>());

}  // namespace HXL3_enumeration_names

// Null for a number without an enumerator, and for a mask with several bits.
template <class Enumeration>
requires std::is_enum_v<Enumeration>
constexpr const char* HXL3_name_of(Enumeration value) {
  auto index = static_cast<std::uint32_t>(value);
  if constexpr (HXL3_enumeration_names::is_mask<Enumeration>) {
    if (!std::has_single_bit(index)) return nullptr;
    index = static_cast<std::uint32_t>(std::countr_zero(index));
  }
  const auto& names = HXL3_enumeration_names::names<Enumeration>;
  return index < names.size() ? names[index] : nullptr;
}
