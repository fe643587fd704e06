// The elementary operations, each beside the same operation as a plain loop.
#include <cmath>
#include <cstdint>

#include "juv_compare.hpp"

COMPARE(Binary, Add, 1, 100, [](auto x, auto y) { return x + y; })
COMPARE(Binary, Sub, 1, 100, [](auto x, auto y) { return x - y; })
COMPARE(Binary, Mul, 1, 100, [](auto x, auto y) { return x * y; })
COMPARE(Binary, Div, 1, 100, [](auto x, auto y) { return x / y; })
COMPARE(Unary, Inv, 1, 100, [](auto x) { return 1 / x; })
COMPARE(Unary, Abs, -100, 100, [](auto x) { return std::abs(x); })
COMPARE(Unary, Sqr, -100, 100, [](auto x) { return x * x; })
COMPARE(Unary, Rint, -100, 100, [](auto x) { return std::rint(x); })
COMPARE(Unary, NearbyInt, -100, 100, [](auto x) { return std::nearbyint(x); })
COMPARE(Unary, Floor, -100, 100, [](auto x) { return std::floor(x); })
COMPARE(Unary, Round, -100, 100, [](auto x) { return std::round(x); })
COMPARE(Unary, Frac, -100, 100, [](auto x) { return x - std::trunc(x); })

// Complex numbers, beside the standard library's.
#define COMPARE_COMPLEX(NAME, OP)                                                  \
    static const bench::Register NAME##_complex([] {                               \
        using F = decltype([](auto x, auto y) { return x OP y; });                 \
        bench::Binary<JuvComplexDouble>* z = bench::loop<JuvComplexDouble, F>;     \
        bench::Binary<JuvComplexFloat>* c = bench::loop<JuvComplexFloat, F>;       \
        bench::add<JuvComplexDouble>("z" #NAME "/HA", _juvz##NAME, {1, 100});      \
        bench::add<JuvComplexDouble>("z" #NAME "/EP", _juvz##NAME##_26, {1, 100}); \
        bench::add<JuvComplexDouble>("z" #NAME "/loop", z, {1, 100});              \
        bench::add<JuvComplexFloat>("c" #NAME "/HA", _juvc##NAME, {1, 100});       \
        bench::add<JuvComplexFloat>("c" #NAME "/EP", _juvc##NAME##_11, {1, 100});  \
        bench::add<JuvComplexFloat>("c" #NAME "/loop", c, {1, 100});               \
    });
COMPARE_COMPLEX(Add, +)
COMPARE_COMPLEX(Sub, -)
COMPARE_COMPLEX(Mul, *)
COMPARE_COMPLEX(Div, /)

// Elements whose mask entry is set, packed and unpacked: one in two, at random.
template <class T, class Pack, class Unpack> void add_packing(const char* type, Pack* pack, Unpack* unpack) {
    using bench::N;
    std::vector<std::int32_t> mask(N);
    std::mt19937 random(1);
    for (auto& entry : mask) entry = random() % 2;
    auto add = [=](const char* name, auto f) {
        benchmark::RegisterBenchmark((type + std::string(name)).c_str(), [=](benchmark::State& state) {
            std::vector<T> a(N, T(1)), y(N);
            for (auto _ : state) {
                f(a.data(), mask.data(), y.data());
                benchmark::ClobberMemory();
            }
            state.SetItemsProcessed(state.iterations() * N);
        });
    };
    add("PackM", [=](const T* a, const std::int32_t* mask, T* y) { pack(N, a, mask, y); });
    add("PackM/loop", [](const T* a, const std::int32_t* mask, T* y) {
        for (int i = 0; i < N; ++i) {
            *y = a[i];
            y += mask[i] != 0;
        }
    });
    add("UnpackM", [=](const T* a, const std::int32_t* mask, T* y) { unpack(N, a, y, mask); });
    add("UnpackM/loop", [](const T* a, const std::int32_t* mask, T* y) {
        for (int i = 0; i < N; ++i) {
            if (mask[i]) y[i] = *a++;
        }
    });
}
static const bench::Register packing([] {
    add_packing<float>("s", _juvsPackM, _juvsUnpackM);
    add_packing<double>("d", _juvdPackM, _juvdUnpackM);
    add_packing<JuvComplexDouble>("z", _juvzPackM, _juvzUnpackM);
});

// A short call: what a call costs.
static const bench::Register short_calls([] {
    bench::add<double>("dExp of 1", _juvdExp, {1, 100}, 1);
    bench::add<double>("dAdd of 8", _juvdAdd, {1, 100}, 8);
    bench::add<double>("dDiv of 8", _juvdDiv, {1, 100}, 8);
    bench::add<JuvComplexDouble>("zMul of 8", _juvzMul, {1, 100}, 8);
});
