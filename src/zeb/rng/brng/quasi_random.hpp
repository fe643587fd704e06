// What the Sobol and the Niederreiter sequence share: everything but their direction numbers.
//
// Coordinate i of point t is the exclusive or of the direction numbers V[i][k] over the bits k of the Gray code of t,
// so one row of V leads from a point to the next. The first point is point 1.
#pragma once
#include <bit>
#include <limits>

#include "common/scratch.hpp"
#include "core/core.h"
#include "zeb/rng/brng/generator.hpp"
#include "zeb/rng/stream/chunks.hpp"

namespace zeb {

constexpr std::uint32_t ALL_COORDINATES = 0xFFFFFFFF;
constexpr std::uint64_t LAST_POINT = 0xFFFFFFFF;
constexpr int WIDEST = 32;                       // point of which several are made at a time
constexpr std::int64_t WORTH_THREADS = 1 << 23;  // numbers in one request, where starting threads pays

inline std::uint32_t gray(std::uint32_t t) { return t ^ t >> 1; }
// Which direction numbers lead from point t to the next one.
inline int step_row(std::uint32_t t) { return std::countr_one(t); }

// Where the data of a sequence lie.
struct QuasiRandomData {
    std::uint32_t* point;       // the coordinates of the current point
    std::uint32_t* directions;  // V[i][k] at i direction_stride + k
    int direction_stride;
    std::uint32_t* rows;  // V[i][k] again, at k row_stride + i
    std::size_t row_stride;

    const std::uint32_t* row(int k) const { return rows + k * row_stride; }
    void set(std::uint32_t i, const std::uint32_t (&v)[32]) const {
        std::ranges::copy(v, directions + std::size_t(i) * direction_stride);
        for (int k = 0; k < 32; ++k) rows[k * row_stride + i] = v[k];
        point[i] = v[0];
    }
};

// The same data in a chunk, for any number of dimensions: directions, then rows.
struct ChunkLayout {
    std::uint64_t dimension, row_stride = dimension / 16 * 16 + 16;

    std::uint64_t bytes() const { return 256 * dimension + 512 * (row_stride - dimension); }
    QuasiRandomData data(void* block, void* point) const {
        auto words = static_cast<std::uint32_t*>(block);
        return {static_cast<std::uint32_t*>(point), words, 32, words + 32 * dimension, row_stride};
    }
};

// A 32-bit coordinate, of which floating-point numbers take the upper 31 bits.
template <class T> struct UpperBits : Fused<T> {
    T operator()(std::uint32_t word) const { return Fused<T>::operator()(std::int32_t(word >> 1)); }
};

// Writes `count` points from point t on, `width` coordinates each, and leaves data.point at the one after them.
template <class Out> void write_points(const QuasiRandomData& data, int width, std::uint32_t t, int count, Out out) {
    std::uint32_t* point = data.point;
    for (; count > 0; --count, ++t) {
        out.write(width, [point](int i) { return point[i]; });
        const std::uint32_t* row = data.row(step_row(t));
        for (int i = 0; i < width; ++i) point[i] ^= row[i];
    }
}

// The same for narrow points, a group of them at a time: all points of a group differ from those of the
// next one by the same bits.
template <class Out>
void write_point_groups(const QuasiRandomData& data, int width, std::uint32_t t, int count, Out out) {
    constexpr int WORDS = 256;
    const int bits = std::bit_width(unsigned(WORDS / width)) - 1, group = 1 << bits, size = group * width;
    // What two rows differ by, repeated to fill `size` words.
    auto repeat = [&](std::uint32_t* to, const std::uint32_t* a, const std::uint32_t* b, int size) {
        for (int j = 0; j < width; ++j) to[j] = a[j] ^ b[j];
        for (int done = width; done < size; done *= 2) std::copy_n(to, done, to + done);
    };

    // All points of the group that point t is in: the first one, then twice as many, and again.
    static constexpr std::uint32_t ZEROS[WIDEST] = {};
    std::uint32_t words[WORDS], difference[WORDS];
    int first = int(t % group);
    std::copy_n(data.point, width, words);
    for (int k = 0; k < bits; ++k)
        if (gray(first) >> k & 1)
            for (int j = 0; j < width; ++j) words[j] ^= data.row(k)[j];
    for (int k = 0, done = width; k < bits; ++k, done *= 2) {
        repeat(difference, data.row(k), k > 0 ? data.row(k - 1) : ZEROS, done);
        for (int i = 0; i < done; ++i) words[done + i] = words[i] ^ difference[i];
    }

    // The differences to the next group, made when they are needed for the first time.
    std::uint32_t differences[32][WORDS], known = 0;
    for (std::uint32_t number = t >> bits;; ++number) {
        const int here = std::min(count, group - first);
        out.write(here * width, [x = words + first * width](int i) { return x[i]; });
        count -= here;
        first += here;
        if (first < group) {
            std::copy_n(words + first * width, width, data.point);
            return;
        }
        first = 0;
        const int row = step_row(number);
        if (!(known >> row & 1)) repeat(differences[row], data.row(bits - 1), data.row(bits + row), size);
        known |= 1u << row;
        for (int i = 0; i < size; ++i) words[i] ^= differences[row][i];
    }
}

// A stream. Up to MOST dimensions have room in its record. More, or all those that a caller describes in full, are kept
// in chunks: the directions in chunk DIRECTIONS, which streams share, and the point in chunk POINT; or both in one.
template <int MOST, int ROW, int GAP, int DIRECTIONS, int POINT> struct QuasiRandom : StreamState {
    using OutputWord = std::uint32_t;
    std::uint32_t PointIndex;     // the number of the current point
    std::uint32_t Dimension;      // coordinates of a point
    std::uint32_t Component;      // the only coordinate handed out, or ALL_COORDINATES
    std::uint32_t PendingCoords;  // how many coordinates at the end of the current point remain, or 0 for all
    std::uint32_t unused[8];
    std::uint32_t Point[ROW];
    std::uint32_t DirectionNumbers[MOST][33];
    std::uint32_t gap[GAP];
    std::uint32_t DirectionRows[32][ROW];

    std::int32_t ready(std::int32_t n) const {
        const std::int64_t last = std::int64_t(PointIndex) + n;
        if (last < 0 || last > std::int64_t(LAST_POINT)) return ZEB_SEQUENCE_ENDS;
        return data().point ? ZEB_OK : ZEB_BAD_ARGUMENT;
    }

    void fill(int n, auto out) {
        QuasiRandomData data = this->data();
        if (Component != ALL_COORDINATES) {
            data.point += Component;
            data.rows += Component;
            write_whole_points(data, 1, n, out);
            return;
        }
        if (PendingCoords > 0) {
            const int rest = std::min(n, int(PendingCoords));
            out.write(rest, [x = data.point + Dimension - PendingCoords](int i) { return x[i]; });
            n -= rest;
            PendingCoords -= rest;
            if (PendingCoords > 0) return;
            move_on(data, 1);
        }
        const int d = int(Dimension), count = n / d, rest = n % d;
        write_whole_points(data, d, count, out);
        out.next += std::ptrdiff_t(count) * d;
        out.write(rest, [x = data.point](int i) { return x[i]; });
        if (rest > 0) PendingCoords = d - rest;
    }

    static Fused<double> scale(double a, double b) { return {(b - a) * 0x1p-31, a}; }
    static UpperBits<double> uniform(double a, double b) { return {scale(a, b)}; }
    static UpperBits<float> uniform(float a, float b) { return {{float(scale(a, b).scale), a}}; }

    // The only way to split the sequence is by coordinate.
    std::int32_t leapfrog(std::uint32_t k, std::int32_t streams) {
        const QuasiRandomData data = this->data();
        if (streams != std::numeric_limits<std::int32_t>::max() || k >= Dimension || !data.point)
            return ZEB_NO_LEAPFROG;
        if (k == Component) return ZEB_OK;
        const bool handed_out = Component != ALL_COORDINATES || (PendingCoords > 0 && k < Dimension - PendingCoords);
        if (handed_out) {  // so it goes on with the next point
            if (PointIndex == LAST_POINT) return ZEB_SEQUENCE_ENDS;
            data.point[k] = difference(data, k, 0, ++PointIndex);
        }
        PendingCoords = 0;
        Component = k;
        return ZEB_OK;
    }

    // Skips coordinates of whole points, also while only one of them is handed out.
    static bool can_skip(std::int32_t n) { return n >= 2; }
    std::int32_t skip_ahead(std::uint64_t count) {
        const QuasiRandomData data = this->data();
        if (count / Dimension >= LAST_POINT || PointIndex + count / Dimension >= LAST_POINT || !data.point)
            return ZEB_NO_SKIP_AHEAD;
        if (count < PendingCoords) {
            PendingCoords -= std::uint32_t(count);
            return ZEB_OK;
        }
        count -= PendingCoords;
        move_on(data, std::uint32_t(count / Dimension) + (PendingCoords > 0));
        const std::uint32_t rest = count % Dimension;
        PendingCoords = rest > 0 ? Dimension - rest : 0;
        return ZEB_OK;
    }

    bool valid() const {
        return Dimension > 0 && PendingCoords < Dimension && (Component == ALL_COORDINATES || Component < Dimension) &&
               data().point;
    }

  protected:
    // Begins a sequence. compute(i, v) writes the direction numbers of coordinate i, or returns false when it cannot.
    template <class Compute> std::int32_t begin(std::uint32_t dimension, bool in_chunks, const Compute& compute) {
        if (in_chunks) {
            if (std::int32_t status = add_chunks({dimension})) return status;
        }
        Dimension = dimension;
        const QuasiRandomData data = this->data();
        for (std::uint32_t i = 0; i < dimension; ++i) {
            std::uint32_t v[32];
            if (!compute(i, v)) return ZEB_BAD_ARGUMENT;
            data.set(i, v);
        }
        PointIndex = 1;
        PendingCoords = 0;
        Component = ALL_COORDINATES;
        return ZEB_OK;
    }

  private:
    static constexpr bool SHARED = DIRECTIONS != POINT;

    static std::uint64_t point_offset(ChunkLayout layout) { return SHARED ? 0 : layout.bytes(); }

    // Where the data are: null pointers when there is no room for so many dimensions.
    QuasiRandomData data() const {
        auto& state = const_cast<QuasiRandom&>(*this);
        const ChunkLayout layout{Dimension};
        const StreamChunk *directions = find_chunk(*this, DIRECTIONS), *point = find_chunk(*this, POINT);
        if (directions && point && directions->Size >= layout.bytes() &&
            point->Size == point_offset(layout) + 4 * std::uint64_t(Dimension))
            return layout.data(directions->Data, static_cast<char*>(point->Data) + point_offset(layout));
        if (Dimension > MOST) return {};
        return {state.Point, state.DirectionNumbers[0], 33, state.DirectionRows[0], ROW};
    }

    std::int32_t add_chunks(ChunkLayout layout) {
        const std::uint64_t point = 4 * layout.dimension;
        if (!SHARED) return add_chunk(DIRECTIONS, layout.bytes() + point);
        const std::int32_t status = add_chunk(DIRECTIONS, layout.bytes());
        return status ? status : add_chunk(POINT, point);
    }
    std::int32_t add_chunk(std::uint32_t id, std::uint64_t size) {
        if (size > std::numeric_limits<std::uint32_t>::max()) return ZEB_BAD_ARGUMENT;
        char* block = wex::allocate<char>(std::int64_t(size));
        if (!block) return ZEB_NO_MEMORY;
        std::fill_n(block, size, 0);
        std::uint64_t key[2] = {};
        if (SHARED && id == DIRECTIONS)
            __zebGenerateNewGlobalRODataTableEntryId(key, reinterpret_cast<std::uintptr_t>(block));
        const std::int32_t status = __zebAddChunk(this, id, key, block, std::uint32_t(size));
        if (status) wex_serv_deallocate(block);
        return status;
    }

    // What coordinate i of the points t and u differs by. Point 0 is 0.
    static std::uint32_t difference(const QuasiRandomData& data, std::uint32_t i, std::uint32_t t, std::uint32_t u) {
        std::uint32_t result = 0;
        for (std::uint32_t bits = gray(t) ^ gray(u); bits; bits &= bits - 1)
            result ^= data.row(std::countr_zero(bits))[i];
        return result;
    }

    void move_on(const QuasiRandomData& data, std::uint32_t points) {
        for (std::uint32_t i = 0; i < Dimension; ++i)
            data.point[i] ^= difference(data, i, PointIndex, PointIndex + points);
        PointIndex += points;
    }

    template <class Out> void write_whole_points(const QuasiRandomData& data, int width, int count, const Out& out) {
        if (width <= WIDEST && std::int64_t(count) * width >= 256)
            write_point_groups(data, width, PointIndex, count, out);
        else if (!write_in_threads(data, width, count, out))
            write_points(data, width, PointIndex, count, out);
        PointIndex += count;
    }

    // Shares out the points to threads, when there are so many that this pays, and threads for them.
    template <class Out> bool write_in_threads(const QuasiRandomData& data, int width, int count, const Out& out) {
        if (width < 64 || count <= 1000 || std::int64_t(count) * width < WORTH_THREADS) return false;
        auto limit =
            reinterpret_cast<ThreadLimitFn*>(wex_serv_load_thread_fun("wex_zeb_serv_threader_get_num_threads_limit"));
        auto run = reinterpret_cast<ThreadForFn*>(wex_serv_load_thread_fun("wex_zeb_serv_threader_for"));
        const std::int64_t parts = limit && run ? limit() : 1;
        const wex::Scratch<std::uint32_t> points(parts > 1 ? parts * width : 0);
        if (parts <= 1 || !points) return false;

        auto write_part = [&](std::int64_t i) {
            const int first = int(i * count / parts), last = int((i + 1) * count / parts);
            QuasiRandomData part = data;
            part.point = points.data() + i * width;
            for (int j = 0; j < width; ++j)
                part.point[j] = data.point[j] ^ difference(data, j, PointIndex, PointIndex + first);
            Out to = out;
            to.next += std::ptrdiff_t(first) * width;
            write_points(part, width, PointIndex + first, last - first, to);
        };
        run(std::int32_t(parts), 0, &write_part, [](std::int64_t i, std::int64_t, std::int64_t, void* context) {
            (*static_cast<decltype(write_part)*>(context))(i);
        });
        std::copy_n(points.data() + (parts - 1) * width, width, data.point);
        return true;
    }
};

}  // namespace zeb
