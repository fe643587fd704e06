// Prints a digest of the results of every vector-math entry. Builds with different vector backends must print the same.
#include <cstdio>

#include "juv/calls.hpp"

namespace {

template <class F> void print(const char* name, F* f) {
    calls::Call<F> call(4096);
    call.run(f, 0, 1000);  // packing entries reach beyond: their strides are above 1
    std::uint64_t digest = 14695981039346656037u;
    for (unsigned char byte : call.results()) digest = (digest ^ byte) * 1099511628211u;
    std::printf("%-16s %016llx\n", name, static_cast<unsigned long long>(digest));
}

}  // namespace

#define JUV_FUNCTION(F, T, LA, EP, SHAPE)     \
    print("_juv" #F, _juv##F);                \
    print("_juv" #F "_" #LA, _juv##F##_##LA); \
    print("_juv" #F "_" #EP, _juv##F##_##EP);

int main() {
#include <wex/juv_functions.h>
}
