// A construction with all that it takes, for the tests of constructions.
#pragma once
#include <algorithm>
#include <cstdint>

#include "df/fixture.hpp"

enum Kind { LINEAR, DEFAULT_CUBIC, NATURAL, AKIMA, BESSEL, HERMITE, HYMAN, QUADRATIC };

template <class T>
constexpr typename Entries<T>::Construct CONSTRUCT[] = {
    Entries<T>::linear, Entries<T>::default_cubic, Entries<T>::natural, Entries<T>::akima,
    Entries<T>::bessel, Entries<T>::hermite,       Entries<T>::hyman,   Entries<T>::quadratic};
constexpr int ORDER[] = {2, 4, 4, 4, 4, 4, 4, 3};

template <class T> const T* data_or_null(const std::vector<T>& v) { return v.empty() ? nullptr : v.data(); }

// Tests mostly write bc_type as a number. The sums of two conditions are 12 for the first derivative at both ends, 48
// for the second, 36 for the first on the left and the second on the right, and 24 for the other way round.
template <class T> struct Spline {
    Kind kind;
    std::vector<T> x;
    std::vector<std::vector<T>> functions;
    std::int64_t bc_type = DF_BC_NONE;
    std::vector<T> bc = {}, ic = {};
    std::int64_t type = 0, ic_type = 0, xhint = DF_NO_HINT;

    std::int64_t sites() const { return std::int64_t(functions[0].size()); }
    std::int64_t size() const { return (type == 1 ? sites() : sites() - 1) * ORDER[kind]; }

    // All coefficients, function after function, with the values stored by function or by site.
    std::vector<T> build(std::int64_t yhint, const ThreadServices* services, std::int32_t expected = DF_OK) const {
        const std::size_t ny = functions.size();
        std::vector<T> y(ny * sites()), c(ny * size(), T(-99));
        for (std::size_t f = 0; f < ny; ++f) {
            for (std::int64_t i = 0; i < sites(); ++i) {
                y[yhint == DF_VALUES_BY_SITE ? i * ny + f : f * sites() + i] = functions[f][i];
            }
        }
        Task task;
        EXPECT_EQ(Entries<T>::new_task(&task.task, sites(), x.data(), xhint, ny, y.data(), yhint, 0), DF_OK);
        EXPECT_EQ(
            Entries<T>::edit_spline(task, ORDER[kind], type, bc_type, data_or_null(bc),
                                    ic.empty() ? 0 : std::max<std::int64_t>(ic_type, 1), data_or_null(ic), c.data(), 0),
            DF_OK);
        if (ic.empty() && ic_type) wex_df_kernel_iEditVal(task, DF_IC_TYPE, ic_type);
        EXPECT_EQ(CONSTRUCT<T>[kind](task, 0, 0, services), expected);
        return c;
    }
};
