// A short tour of the library on small data sets.
#include <wex/juv.h>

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

}  // namespace

int main() { vector_mathematics(); }
