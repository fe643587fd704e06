// Abstract streams: numbers from a buffer of the caller's, which a function of the caller's refills.
#include <algorithm>

#include "zeb/rng/brng/generator.hpp"

namespace zeb {
namespace {

struct NoBounds {};
template <class T> struct Bounds {
    T LowBound, HighBound;  // between which the caller's numbers lie
};

// The buffer is a ring. Of its elements, Capacity - FreeCount are still to hand out, from ReadIndex on.
template <class T> struct Source : StreamState {
    static constexpr bool INTEGER = std::is_integral_v<T>;
    std::int32_t Capacity, ReadIndex, FreeCount;
    [[no_unique_address]] std::conditional_t<INTEGER, NoBounds, Bounds<T>> bounds;
    T* UserBuffer;
    AbstractRefillCallback Refill;

    // The parameters are addresses: of the capacity, the buffer, for floating-point numbers also of the two bounds, and
    // the function.
    static std::int32_t init_stream(std::int32_t method, StreamState* stream, const void* params) {
        if (method == 1) return ZEB_NO_LEAPFROG;
        if (method == 2) return ZEB_NO_SKIP_AHEAD;
        if (method != 0) return ZEB_BAD_METHOD;
        auto& source = static_cast<Source&>(*stream);
        auto addresses = static_cast<void* const*>(params);
        source.Capacity = source.FreeCount = *static_cast<std::int32_t*>(*addresses++);
        source.ReadIndex = 0;
        source.UserBuffer = static_cast<T*>(*addresses++);
        if constexpr (!INTEGER) {
            source.bounds.LowBound = *static_cast<T*>(*addresses++);
            source.bounds.HighBound = *static_cast<T*>(*addresses++);
        }
        source.Refill = reinterpret_cast<AbstractRefillCallback>(*addresses);
        return ZEB_OK;
    }

    // After a failure the stream is where it was before.
    std::int32_t fill(int n, auto out) {
        if (!UserBuffer) return ZEB_NULL_POINTER;
        int next = ReadIndex, ready = Capacity - FreeCount;
        while (n > 0) {
            if (ready == 0) {
                // The function gets copies: whatever it writes there, the stream's own numbers hold.
                std::int32_t capacity = Capacity, most = Capacity, least = std::min(Capacity, n), index = next;
                ready = Refill(this, &capacity, UserBuffer, &least, &most, &index);
                if (ready < 0 || ready > Capacity) return ZEB_BAD_REFILL;
                if (ready == 0) return ZEB_EMPTY_REFILL;
            }
            const int count = std::min({n, ready, Capacity - next});
            out.write(count, [x = UserBuffer + next](int i) { return x[i]; });
            next = (next + count) % Capacity;
            ready -= count;
            n -= count;
        }
        ReadIndex = next;
        FreeCount = Capacity - ready;
        return ZEB_OK;
    }

    // Takes the caller's interval to that from a to b.
    auto uniform(T a, T b) const {
        return [a, low = bounds.LowBound, scale = (b - a) / (bounds.HighBound - bounds.LowBound)](T x) {
            return std::fma(scale, x - low, a);
        };
    }
};
static_assert(sizeof(Source<std::uint32_t>) == 48 && sizeof(Source<double>) == 64 && sizeof(Source<float>) == 56);

// A new stream whose parameters init_stream gets.
std::int32_t create(StreamState** out, BrngId kind, std::span<const void* const> params) {
    const std::int32_t place = place_of(kind);
    if (std::int32_t status = __zebAllocateStream(out, __RegBrngsNew, kind, place, 0)) return status;
    return __RegBrngsNew[place].InitStream(0, *out, std::int32_t(2 * params.size()),
                                           reinterpret_cast<const std::uint32_t*>(params.data()));
}

template <class T>
std::int32_t create(StreamState** out, BrngId kind, std::int32_t n, T* buffer, T a, T b,
                    AbstractRefillCallback refill) {
    if (n == 0 || !buffer || !refill || a >= b) return ZEB_BAD_ARGUMENT;
    return create(out, kind, {{&n, buffer, &a, &b, reinterpret_cast<const void*>(refill)}});
}

template <class T, class Map> std::int32_t draw(StreamState* stream, std::int32_t n, T* r, const Map& map) {
    return static_cast<Source<T>&>(*stream).fill(n, Output<T, Map>{r, map});
}

}  // namespace

// Their states hold addresses, which mean nothing to another process.
bool valid_iAbstract(const StreamState&) { return false; }
bool valid_dAbstract(const StreamState&) { return false; }
bool valid_sAbstract(const StreamState&) { return false; }

}  // namespace zeb

using namespace zeb;

std::int32_t __zebiNewAbstractStream(StreamState** out, std::int32_t n, std::uint32_t* buffer,
                                     AbstractRefillCallback refill) {
    if (n == 0 || !buffer || !refill) return ZEB_BAD_ARGUMENT;
    return create(out, ZEB_INTEGER_SOURCE, {{&n, buffer, reinterpret_cast<const void*>(refill)}});
}
std::int32_t __zebdNewAbstractStream(StreamState** out, std::int32_t n, double* buffer, double a, double b,
                                     AbstractRefillCallback refill) {
    return create(out, ZEB_DOUBLE_SOURCE, n, buffer, a, b, refill);
}
std::int32_t __zebsNewAbstractStream(StreamState** out, std::int32_t n, float* buffer, float a, float b,
                                     AbstractRefillCallback refill) {
    return create(out, ZEB_SINGLE_SOURCE, n, buffer, a, b, refill);
}

std::int32_t __zebBRngiAbstractInitStream(std::int32_t method, StreamState* stream, std::int32_t, const void* params) {
    return Source<std::uint32_t>::init_stream(method, stream, params);
}
std::int32_t __zebBRngdAbstractInitStream(std::int32_t method, StreamState* stream, std::int32_t, const void* params) {
    return Source<double>::init_stream(method, stream, params);
}
std::int32_t __zebBRngsAbstractInitStream(std::int32_t method, StreamState* stream, std::int32_t, const void* params) {
    return Source<float>::init_stream(method, stream, params);
}

std::int32_t __zebiBRngiAbstract(StreamState* stream, std::int32_t n, std::uint32_t* r) {
    return draw(stream, n, r, Raw());
}
std::int32_t __zebdBRngdAbstract(StreamState* stream, std::int32_t n, double* r, double a, double b) {
    return draw(stream, n, r, static_cast<Source<double>*>(stream)->uniform(a, b));
}
std::int32_t __zebsBRngsAbstract(StreamState* stream, std::int32_t n, float* r, float a, float b) {
    return draw(stream, n, r, static_cast<Source<float>*>(stream)->uniform(a, b));
}

// Numbers of another type than the source has.
std::int32_t __zebsBRngiAbstract(StreamState*, std::int32_t, float*, float, float) { return ZEB_OTHER_ELEMENTS; }
std::int32_t __zebdBRngiAbstract(StreamState*, std::int32_t, double*, double, double) { return ZEB_OTHER_ELEMENTS; }
std::int32_t __zebsBRngdAbstract(StreamState*, std::int32_t, float*, float, float) { return ZEB_OTHER_ELEMENTS; }
std::int32_t __zebiBRngdAbstract(StreamState*, std::int32_t, std::uint32_t*) { return ZEB_OTHER_ELEMENTS; }
std::int32_t __zebdBRngsAbstract(StreamState*, std::int32_t, double*, double, double) { return ZEB_OTHER_ELEMENTS; }
std::int32_t __zebiBRngsAbstract(StreamState*, std::int32_t, std::uint32_t*) { return ZEB_OTHER_ELEMENTS; }
