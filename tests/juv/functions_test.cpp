// What holds for every element-wise function in every accuracy: an element's result does not depend on its neighbours,
// on its place in the array, on where the result goes or on the caller's direction of rounding, and nothing but the
// result is written.
#include <gtest/gtest.h>

#include <algorithm>
#include <cfenv>
#include <concepts>
#include <type_traits>

#include "juv/calls.hpp"

namespace {

constexpr int N = 237;  // whole passes, whole vectors and a rest

template <class F> void check_places(const char* name, F* f) {
    calls::Call<F> whole(N), single(N), shifted(N), upward(N), none(N);
    const auto untouched = none.results();
    whole.run(f, 0, N);
    for (int i = 0; i < N; ++i) single.run(f, i, 1);
    shifted.run(f, 0, 5);
    shifted.run(f, 5, N - 5);
    std::fesetround(FE_UPWARD);
    upward.run(f, 0, N);
    std::fesetround(FE_TONEAREST);
    none.run(f, 0, 0);
    none.run(f, 0, -5);
    EXPECT_EQ(whole.results(), single.results()) << name << ": one element at a time";
    EXPECT_EQ(whole.results(), shifted.results()) << name << ": in two parts";
    EXPECT_EQ(whole.results(), upward.results()) << name << ": when the caller rounds upward";
    EXPECT_EQ(none.results(), untouched) << name << ": without elements";
}

// The result takes the place of an argument, if their types allow it.
template <class T, class... Rest> void check_in_place(const char* name, void (*f)(std::int32_t, const T*, Rest...)) {
    using F = void(std::int32_t, const T*, Rest...);
    calls::Call<F> apart(N), together(N);
    apart.run(f, 0, N);
    auto result = [](auto& call) -> auto& {
        return std::get<std::tuple_size_v<decltype(call.parameters)> - 1>(call.parameters).elements;
    };
    if constexpr (std::is_same_v<std::tuple_element_t<sizeof...(Rest) - 1, std::tuple<Rest...>>, T*>) {
        std::copy_n(std::get<0>(together.parameters).elements.begin(), N, result(together).begin());
        std::apply([&](auto&, auto&... rest) { f(N, result(together).data(), rest.at(0)...); }, together.parameters);
        EXPECT_EQ(apart.results(), together.results()) << name << ": in place";
    }
}

// A missing value comes out as the one that went in: statistics programs tell it from other NaNs by its last bits.
template <std::floating_point T, std::same_as<const T*>... More>
void check_missing(const char* name, void (*f)(std::int32_t, const T*, More..., T*)) {
    using Bits = std::conditional_t<sizeof(T) == 8, std::uint64_t, std::uint32_t>;
    constexpr Bits MARK = 1954;
    for (bool negative : {false, true}) {
        std::vector<T> x(40, T(0.5)), r(40);
        for (int i : {3, 20, 39}) {
            x[i] = std::bit_cast<T>(std::bit_cast<Bits>(std::numeric_limits<T>::quiet_NaN()) | MARK);
            if (negative) x[i] = -x[i];
        }
        f(40, x.data(), static_cast<More>(x.data())..., r.data());
        for (int i : {3, 20, 39}) EXPECT_EQ(std::bit_cast<Bits>(r[i]) & 0xFFFF, MARK) << name << ": a missing value";
    }
}
template <class F> void check_missing(const char*, F*) {}

template <class F> void check(const char* name, F* f) {
    check_places(name, f);
    check_in_place(name, f);
    check_missing(name, f);
}

// Packing and unpacking move elements about and have tests of their own.
#define CHECK_ELEMENTS(F, LA, EP)    \
    check("HA " #F, _juv##F##_HA);   \
    check("LA " #F, _juv##F##_##LA); \
    check("EP " #F, _juv##F##_##EP);
#define CHECK_UNARY CHECK_ELEMENTS
#define CHECK_BINARY CHECK_ELEMENTS
#define CHECK_POWER CHECK_ELEMENTS
#define CHECK_POWER_BY_POINTER(F, LA, EP)                               \
    check("HA " #F, calls::by_value<_juv##F##_HA, JuvComplexDouble>);   \
    check("LA " #F, calls::by_value<_juv##F##_##LA, JuvComplexDouble>); \
    check("EP " #F, calls::by_value<_juv##F##_##EP, JuvComplexDouble>);
#define CHECK_COMPLEX_TO_REAL CHECK_ELEMENTS
#define CHECK_REAL_TO_COMPLEX CHECK_ELEMENTS
#define CHECK_TWO_RESULTS CHECK_ELEMENTS
#define CHECK_LINEAR_FRACTION CHECK_ELEMENTS
#define CHECK_PACK_STRIDE(...)
#define CHECK_PACK_MASK(...)
#define CHECK_PACK_INDEX(...)
#define CHECK_UNPACK_STRIDE(...)
#define CHECK_UNPACK_MASK(...)
#define CHECK_UNPACK_INDEX(...)
#define JUV_FUNCTION(F, T, LA, EP, SHAPE) CHECK_##SHAPE(F, LA, EP)

TEST(Functions, ResultsDependOnTheElementOnly) {
#include <wex/juv_functions.h>
}

}  // namespace
