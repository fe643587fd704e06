// A short tour of the library on small data sets.
#include <wex/df.h>
#include <wex/juv.h>
#include <wex/zeb.h>
#include <wex/zeb_ss.h>

#include <cmath>
#include <cstdint>
#include <cstdio>

namespace {

// Vector mathematics: one call computes a function of every element, and tells which elements have no ordinary result.
void vector_mathematics() {
    const double distance[] = {120, 42.2, 15, 8}, hours[] = {1.5, 2.25, 0, 0.4};
    double speed[4];

    _juvSetErrorCallBack([](JuvErrorContext* error) {
        std::printf("  %s cannot divide element %d, %g by %g: we call that a standstill\n", error->name, error->index,
                    error->arg1, error->arg2);
        error->res1 = error->res2 = 0;  // takes the place of the infinite quotient
        return 0;
    });
    std::puts("Vector mathematics: speeds from distances and times");
    _juvdDiv(4, distance, hours, speed);
    _juvSetErrorCallBack(nullptr);

    for (int i = 0; i < 4; ++i) std::printf("  %5.1f km in %4.2f h: %5.1f km/h\n", distance[i], hours[i], speed[i]);
}

// Random numbers: a stream of any generator fills whole arrays.
void random_numbers() {
    constexpr int DARTS = 10000;
    const struct {
        const char* how;
        BrngId generator;
    } throws[] = {{"thrown at random", ZEB_MT19937}, {"spread out evenly", ZEB_SOBOL}};

    std::puts("Random numbers: pi, from the share of 10,000 darts that hit a round target in a square");
    for (const auto& t : throws) {
        const std::uint32_t seed = 2;  // for Sobol the coordinates of a point
        StreamState* stream = nullptr;
        double position[2 * DARTS];
        __zebNewStreamEx(&stream, t.generator, 1, &seed);
        _zebdRngUniform(0, stream, 2 * DARTS, position, -1, 1);
        __zebDeleteStream(&stream);

        int hits = 0;
        for (int i = 0; i < 2 * DARTS; i += 2) hits += std::hypot(position[i], position[i + 1]) < 1;
        std::printf("  %-18s %.3f\n", t.how, 4.0 * hits / DARTS);
    }
}

// Summary statistics: a task tells where the data lie and where results go; a call computes what is asked for.
void summary_statistics() {
    const double minutes[] = {12, 15, 11, 14, 131, 12, 16, 13};
    const std::int32_t variables = 1, journeys = 8, storage = ZEB_SS_BY_VARIABLE;
    std::int32_t orders = 1;
    double half = 0.5, mean, median;

    ZebSSTask* task = nullptr;
    __zebdSSNewTask(&task, &variables, &journeys, &storage, minutes, nullptr, nullptr, 0);
    __zebdSSEditTask(task, ZEB_SS_FIELD_MEAN, &mean);
    __zebdSSEditQuantiles(task, &orders, &half, &median, nullptr, nullptr);
    _zebdSSBasic(task, ZEB_SS_MEAN, ZEB_SS_ONE_PASS, nullptr);
    _zebdSSQuantiles(task, ZEB_SS_QUANTILES, ZEB_SS_SUMS_FIRST, nullptr);
    __zebSSDeleteTask(&task);

    std::puts("Summary statistics: eight journeys, one of them mistyped");
    std::printf("  mean: %.1f minutes, median: %.1f minutes\n", mean, median);
}

// Data fitting: a smooth curve through a few measurements, its values anywhere, and the area below it.
void data_fitting() {
    const double hour[] = {0, 6, 10, 14, 18, 24}, degrees[] = {9, 7, 14, 19, 16, 9};
    double coefficients[5 * 4];  // a cubic polynomial for each cell between two hours

    DFTask* task = nullptr;
    wex_df_kernel_dNewTask1D(&task, 6, hour, DF_NO_HINT, 1, degrees, DF_NO_HINT, 0);
    const double unused = 0;  // a periodic curve, on which tomorrow goes on as today began, needs no condition's value
    wex_df_kernel_dEditPPSpline1D(task, 4, 0, DF_BC_PERIODIC, &unused, 0, nullptr, coefficients, DF_NO_HINT);
    wex_df_kernel_dDFNaturalCubicSpline1D(task, 0, 0, nullptr);

    const double when[] = {3, 8, 12, 16}, midnight = 0, next = 24;
    double now[4], sum;
    wex_df_kernel_dDFInterpolate1D(task, 0, 0, 4, when, DF_NO_HINT, 0, nullptr, nullptr, now, DF_NO_HINT, nullptr,
                                   nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    wex_df_kernel_dDFIntegrate1D(task, 0, 1, &midnight, DF_NO_HINT, &next, DF_NO_HINT, nullptr, nullptr, &sum,
                                 DF_NO_HINT, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                 nullptr);
    wex_df_kernel_DeleteTask(&task);

    std::puts("Data fitting: a day's temperatures from five measurements");
    for (int i = 0; i < 4; ++i) std::printf("  %2.0f h: %4.1f degrees\n", when[i], now[i]);
    std::printf("  mean: %4.1f degrees\n", sum / 24);
}

}  // namespace

int main() {
    vector_mathematics();
    random_numbers();
    summary_statistics();
    data_fitting();
}
