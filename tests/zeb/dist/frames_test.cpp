// The frames that serve many distributions, with laws simple enough to follow.
#include "zeb/dist/fixed_stream.hpp"
#include "zeb/rng/dist/inversion.hpp"
#include "zeb/rng/dist/rejection.hpp"

namespace {

// Two tosses: 0, 1 and 2 with 1/4, 1/2 and 1/4, so that 0.25 and 0.75 are thresholds and belong to the value above.
TEST(Frames, InversionTakesTheValueAboveAThreshold) {
    expect_sequence<double, std::int32_t>(
        "Tosses",
        [](auto s, int n, auto* r) {
            return zeb::by_inversion(
                s, n, r, [](int k) { return (3. - k) / k; }, zeb::UNKNOWN);
        },
        [](auto next) {
            const double u = next();
            return u < 0.25 ? 0 : u < 0.75 ? 1 : 2;
        });
    // A single value, and one whose table would go on for ever.
    std::int32_t r[6];
    EXPECT_EQ(zeb::by_inversion(
                  FixedStream<double>(), 6, r, [](int) { return 0.; }, 1),
              ZEB_OK);
    EXPECT_THAT(r, testing::Each(0));
    EXPECT_EQ(zeb::by_inversion(
                  FixedStream<double>(), 6, r, [](int) { return 1.; }, zeb::UNKNOWN),
              ZEB_OK);
    EXPECT_THAT(r, testing::ElementsAre(0, 159, 80, 40, 120, 0));
}

// Candidates below 1/2 are rejected.
TEST(Frames, RejectionKeepsTheOrder) {
    expect_sequence<float, double>(
        "Upper half",
        [](auto s, int n, auto* r) {
            return zeb::by_rejection<double>(n, r, [s](int m, double* x) {
                const std::int32_t status = zeb::uniform_as<float>(s, m, x);
                zeb::each(m, x, [](double u) { return u < 0.5 ? -1 : u; });
                return status;
            });
        },
        [](auto next) {
            double u = next();
            while (u < 0.5) u = next();
            return u;
        });
}

}  // namespace
