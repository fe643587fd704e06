// A short tour of the library on small data sets.
#include <wex/juv.h>
#include <wex/zeb.h>

#include <cmath>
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
    } throws[] = {{"thrown at random", 0x800000}, {"spread out evenly", 0x600000}};  // MT19937 and Sobol

    std::puts("Random numbers: pi, from the share of 10,000 darts that hit a round target in a square");
    for (const auto& t : throws) {
        const std::uint32_t seed = 2;  // for Sobol the coordinates of a point
        StreamState* stream;
        BrngProperties generator;
        double position[2 * DARTS];
        __zebNewStreamEx(&stream, t.generator, 1, &seed);
        __zebGetBrngProperties(t.generator, &generator);
        generator.dBRng(stream, 2 * DARTS, position, -1, 1);
        __zebDeleteStream(&stream);

        int hits = 0;
        for (int i = 0; i < 2 * DARTS; i += 2) hits += std::hypot(position[i], position[i + 1]) < 1;
        std::printf("  %-18s %.3f\n", t.how, 4.0 * hits / DARTS);
    }
}

}  // namespace

int main() {
    vector_mathematics();
    random_numbers();
}
