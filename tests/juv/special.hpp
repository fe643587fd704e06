// Special values: what a function returns for one element and what it reports. A row is an argument (or two), the
// result and the status, for one or more entries:
//
//   check_special("vdLn", std::vector{_juvdLn, _juvdLn_50}, Rows{{{0}, -INF, 2}, {{-1}, NAN, 1}, {{1}, 0, 0}});
//
// Each row is tried in a whole pass and in the rest of an array, among elements `ordinary`. Results must have the same
// bits, but any NaN does for a NaN, as long as both places have the same. A failure must raise its floating-point flag.
#pragma once
#include <gtest/gtest.h>
#include <wex/juv.h>

#include <cfenv>
#include <cmath>
#include <complex>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <limits>
#include <string>
#include <vector>

namespace special {

template <class T> struct Row {
    std::vector<T> arguments;
    T result;
    std::int32_t status = 0;
};
using Rows = std::vector<Row<double>>;
using RowsF = std::vector<Row<float>>;

// The ends of both types, for rows and ranges.
constexpr double INF = INFINITY, MAX = std::numeric_limits<double>::max(), SUBNORMAL = 0x1p-1074;
constexpr float INFF = INFINITY, MAXF = std::numeric_limits<float>::max(), SUBNORMALF = 0x1p-149f;

struct Report {
    std::int32_t status, index;
    std::string name;
};
inline thread_local std::vector<Report> reports;

template <class T> bool same(T x, T y) { return (x != x && y != y) || !std::memcmp(&x, &y, sizeof x); }
template <class T> bool same(std::complex<T> x, std::complex<T> y) {
    return same(x.real(), y.real()) && same(x.imag(), y.imag());
}

// Whether a failure has raised the flag it stands for. While subnormals are flushed, functions keep flags to
// themselves.
template <std::floating_point T> bool has_flag(const Row<T>& row) {
    const bool flushes = (_juvGetMode() & JUV_FLUSH_DENORMALS_ON) == JUV_FLUSH_DENORMALS_ON;
    const int flag = std::isnan(row.result) ? FE_INVALID
                     : row.status < 3       ? FE_DIVBYZERO
                     : row.status == 3      ? FE_OVERFLOW
                                            : FE_UNDERFLOW;
    return row.status == 0 || flushes || std::fetestexcept(flag);
}
template <class T> bool has_flag(const Row<std::complex<T>>&) { return true; }

template <class T, class F>
void check_special(const std::string& name, std::vector<F*> entries, const std::vector<Row<T>>& rows, T ordinary = 1) {
    JuvErrorCallBack callers = _juvSetErrorCallBack([](JuvErrorContext* c) {
        reports.push_back({c->status, c->index, c->name});
        return 0;
    });
    for (std::size_t e = 0; e < entries.size(); ++e) {
        for (const Row<T>& row : rows) {
            std::vector<T> results;
            for (std::size_t place : {5, 33}) {  // in the pass and in the rest
                std::vector<T> x(35, ordinary), y(35, ordinary), r(35);
                x[place] = row.arguments[0];
                if (row.arguments.size() == 2) y[place] = row.arguments[1];
                reports.clear();
                _juvClearErrStatus();
                std::feclearexcept(FE_ALL_EXCEPT);
                if constexpr (std::is_same_v<F, void(std::int32_t, const T*, T*)>)
                    entries[e](35, x.data(), r.data());
                else
                    entries[e](35, x.data(), y.data(), r.data());
                const std::string what = name + " entry " + std::to_string(e) + " of " +
                                         testing::PrintToString(row.arguments) + " in place " + std::to_string(place);
                EXPECT_TRUE(has_flag(row)) << what << " raises no flag";
                EXPECT_TRUE(same(r[place], row.result)) << what << " gives " << r[place] << ", not " << row.result;
                results.push_back(r[place]);
                EXPECT_EQ(_juvGetErrStatus(), row.status) << what;
                ASSERT_EQ(reports.size(), row.status ? 1u : 0u) << what;
                if (row.status) {
                    EXPECT_EQ(reports[0].status, row.status) << what;
                    EXPECT_EQ(reports[0].index, std::int32_t(place)) << what;
                    EXPECT_EQ(reports[0].name, name) << what;
                }
            }
            EXPECT_FALSE(std::memcmp(&results[0], &results[1], sizeof(T)))
                << name << " of " << testing::PrintToString(row.arguments)
                << ": the sign of the NaN depends on the place";
        }
    }
    _juvSetErrorCallBack(callers);
    _juvClearErrStatus();
}

}  // namespace special
using special::check_special;
