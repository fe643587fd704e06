// Products and quotients of single complex numbers, for the elements that vectors cannot serve: infinities, parts that
// are not numbers, zero divisors, and magnitudes whose products leave the range. They compute in a format wide enough
// that products of parts are exact and never leave its range.
#pragma once
#include <cmath>
#include <complex>
#include <initializer_list>
#include <limits>
#include <type_traits>

#include "frame/errors.hpp"

namespace juv {

template <class T> using Wide = std::conditional_t<std::is_same_v<T, float>, double, __float128>;

template <class T> bool has_infinity(std::complex<T> x) { return std::isinf(x.real()) || std::isinf(x.imag()); }
template <class T> bool is_finite(std::complex<T> x) { return std::isfinite(x.real()) && std::isfinite(x.imag()); }
template <class T> bool is_zero(std::complex<T> x) { return x.real() == 0 && x.imag() == 0; }

// An infinite number's direction: infinite parts count as 1, the others as 0, with their signs.
template <class T> std::complex<T> direction(std::complex<T> x) {
    auto part = [](T p) { return std::copysign(T(std::isinf(p)), p); };
    return {part(x.real()), part(x.imag())};
}

// The first of the parts that is not a number, quieted; the processor's own NaN if none is.
template <class T> T first_nan(std::initializer_list<T> parts) {
    for (T part : parts) {
        if (part != part) return part + part;
    }
    return -std::numeric_limits<T>::quiet_NaN();
}

// a b times a factor that is 0, 1 or infinite.
template <class T> std::complex<T> scaled_product(std::complex<T> a, std::complex<T> b, T factor) {
    using W = Wide<T>;
    const W a_re = a.real(), a_im = a.imag(), b_re = b.real(), b_im = b.imag();
    return {T((a_re * b_re - a_im * b_im) * factor), T((a_re * b_im + a_im * b_re) * factor)};
}

// Infinite parts of a product or quotient of finite numbers are an overflow.
template <class T> Status overflow_status(std::complex<T> r) { return has_infinity(r) ? Status::overflow : Status::ok; }

template <class T> Status multiply_scalar(std::complex<T> a, std::complex<T> b, std::complex<T>& r) {
    constexpr T INFINITE = std::numeric_limits<T>::infinity();
    if (is_finite(a) && is_finite(b)) {
        r = scaled_product(a, b, T(1));
        return overflow_status(r);
    }
    const bool a_infinite = has_infinity(a), b_infinite = has_infinity(b);
    if ((a_infinite || is_finite(a)) && (b_infinite || is_finite(b)) && !is_zero(a) && !is_zero(b)) {
        r = scaled_product(a_infinite ? direction(a) : a, b_infinite ? direction(b) : b, INFINITE);
    } else {
        r = {first_nan({b.real(), a.real(), a.imag(), b.imag()}), first_nan({a.imag(), b.real(), a.real(), b.imag()})};
    }
    return Status::ok;
}

template <class T> Status divide_scalar(std::complex<T> a, std::complex<T> b, std::complex<T>& r) {
    constexpr T INFINITE = std::numeric_limits<T>::infinity();
    if (is_zero(b) && (is_finite(a) || has_infinity(a))) {
        const T infinity = std::copysign(INFINITE, b.real());
        r = {a.real() * infinity, a.imag() * infinity};
    } else if (is_finite(a) && is_finite(b)) {
        using W = Wide<T>;
        const W a_re = a.real(), a_im = a.imag(), b_re = b.real(), b_im = b.imag();
        const W norm = b_re * b_re + b_im * b_im;
        r = {T((a_re * b_re + a_im * b_im) / norm), T((a_im * b_re - a_re * b_im) / norm)};
        return overflow_status(r);
    } else if (is_finite(a) && has_infinity(b)) {
        r = scaled_product(a, std::conj(direction(b)), T(0));
    } else if (has_infinity(a) && is_finite(b)) {
        r = scaled_product(direction(a), std::conj(b), INFINITE);
    } else {
        r = {first_nan({a.real(), b.real(), a.imag(), b.imag()}), first_nan({a.imag(), b.real(), a.real(), b.imag()})};
    }
    return Status::ok;
}

}  // namespace juv
