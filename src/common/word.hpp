// The bits of a number as an integer.
#pragma once
#include <cstdint>
#include <type_traits>

namespace wex {

// The signed integer as long as a float or a double.
template <class T> using Word = std::conditional_t<sizeof(T) == 8, std::int64_t, std::int32_t>;

}  // namespace wex
