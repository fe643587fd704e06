// Calls any vector-math function on data of its own making: what a parameter is follows from its type. Constant arrays
// are arguments, other arrays results, and single numbers stay the same for all elements.
#pragma once
#include <wex/juv.h>

#include <array>
#include <bit>
#include <complex>
#include <cstdint>
#include <cstring>
#include <limits>
#include <random>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

namespace calls {

// Arguments of every kind: zeros, subnormals, infinities and a NaN of both signs, any exponent, and common values.
template <class T> struct Draw {
    std::mt19937_64 random;
    T operator()() {
        using L = std::numeric_limits<T>;
        constexpr T SPECIAL[] = {
            0, 1, T(0.5), L::min(), L::denorm_min(), L::max(), L::infinity(), L::quiet_NaN(), L::min() / 4 * 3, 2};
        using Bits = std::conditional_t<sizeof(T) == 8, std::uint64_t, std::uint32_t>;
        const bool negative = random() % 4 == 0;
        T x = random() % 8 == 0   ? SPECIAL[random() % std::size(SPECIAL)]
              : random() % 4 == 0 ? std::bit_cast<T>(Bits(random() >> 1))
                                  : T(std::lognormal_distribution<double>(0, 3)(random));
        return negative ? -x : x;
    }
};
template <class T> struct Draw<std::complex<T>> {
    Draw<T> part;
    std::complex<T> operator()() {
        T re = part();
        return {re, part()};
    }
};
// Masks and indices for packing.
template <> struct Draw<std::int32_t> {
    std::mt19937_64 random;
    std::int32_t operator()() { return std::int32_t(random() % 4 * 7); }
};

template <class P> struct Parameter {  // a number
    P value;
    explicit Parameter(int seed, int) : value(P(1.5) + P(seed)) {}
    P at(int) { return value; }
};
template <class T> struct Parameter<const T*> {  // an argument array
    std::vector<T> elements;
    explicit Parameter(int seed, int n) : elements(n) {
        Draw<T> draw{std::mt19937_64(seed)};
        for (T& x : elements) x = draw();
    }
    const T* at(int i) { return elements.data() + i; }
};
template <class T> struct Parameter<T*> {  // a result array
    std::vector<T> elements;
    explicit Parameter(int, int n) : elements(n, T(77)) {}
    T* at(int i) { return elements.data() + i; }
};

// A function that takes one number by its address, as one that takes it by value.
template <auto f, class T> void by_value(std::int32_t n, const T* a, T b, T* r) { f(n, a, &b, r); }

// The parameters of function F for n elements.
template <class F> struct Call;
template <class... P> struct Call<void(std::int32_t, P...)> {
    std::tuple<Parameter<P>...> parameters;

    explicit Call(int n) : Call(n, std::index_sequence_for<P...>()) {}

    // Runs f on `count` elements from index i on.
    void run(void (*f)(std::int32_t, P...), int i, int count) {
        std::apply([&](auto&... p) { f(count, p.at(i)...); }, parameters);
    }

    // The bytes of all results, with every NaN made equal: which of two comes out, and with which sign, is not
    // promised.
    std::vector<unsigned char> results() const {
        std::vector<unsigned char> bytes;
        std::apply([&](auto&... p) { (append(bytes, p), ...); }, parameters);
        return bytes;
    }

  private:
    template <std::size_t... seed> Call(int n, std::index_sequence<seed...>) : parameters{Parameter<P>(seed, n)...} {}

    template <class T> static void append(std::vector<unsigned char>& bytes, const Parameter<T*>& p) {
        if constexpr (!std::is_const_v<T>) {
            for (T x : p.elements) {
                auto* part = reinterpret_cast<typename Real<T>::type*>(&x);
                for (std::size_t k = 0; k < sizeof x / sizeof *part; ++k) {
                    if (part[k] != part[k]) part[k] = std::numeric_limits<typename Real<T>::type>::quiet_NaN();
                }
                auto* byte = reinterpret_cast<unsigned char*>(&x);
                bytes.insert(bytes.end(), byte, byte + sizeof x);
            }
        }
    }
    template <class T> static void append(std::vector<unsigned char>&, const Parameter<T>&) {}

    template <class T> struct Real { using type = T; };
    template <class T> struct Real<std::complex<T>> { using type = T; };
};

}  // namespace calls
