// The task of summary statistics, and how a method gets at it. It lists its Needs in the order in which failures are
// reported, then reads through Selection, Observations and SymmetricMatrix.
#pragma once
#include <wex/zeb_ss.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <initializer_list>
#include <new>

#include "common/scratch.hpp"

namespace ss {

// The fields by their identifiers: P, N, X, ...
#define ZEB_SS_NUMBERS(NAME, ID, STATUS) NAME = ID,
#define ZEB_SS_INTEGERS(NAME, ID, STATUS) NAME = ID,
#define ZEB_SS_STORAGE(NAME, ID) NAME = ID,
enum Field {
#include <wex/zeb_ss_fields.h>
};
#undef ZEB_SS_NUMBERS
#undef ZEB_SS_INTEGERS
#undef ZEB_SS_STORAGE

}  // namespace ss

struct ZebSSTask {
    std::uint32_t wide_integers = 0;            // the caller's integers have 64 bits, not 32
    const void* fields[ZEB_SS_FIELD_END] = {};  // by identifier; null until they are set

    void* stream_quantiles = nullptr;  // what streaming quantiles keep between calls

    // What _zebdSSMahDistance reads and where it writes: observations `first` to `end` - 1, the centre, the inverse
    // covariance with its elements r + c p for r <= c. No editor sets them, nor any method: these use distances().
    struct {
        std::int64_t first = 0, end = 0;
        const void *centre = nullptr, *inverse = nullptr;
        void* result = nullptr;
    } distances;

    bool has(ss::Field f) const { return fields[f]; }
    // Element i of an integer field; 0 when it is not set.
    std::int64_t integer(ss::Field f, std::int64_t i = 0) const {
        if (!fields[f]) return 0;
        return wide_integers ? static_cast<const std::int64_t*>(fields[f])[i]
                             : static_cast<const std::int32_t*>(fields[f])[i];
    }
    // The numbers of a field, floats or doubles; null when it is not set.
    template <class T> T* array(ss::Field f) const { return static_cast<T*>(const_cast<void*>(fields[f])); }
};

namespace ss {

// What the list of fields says about each, by identifier.
struct FieldKind {
    int missing;    // the status when it is not there
    bool integers;  // set with the editor for integers
};
inline constexpr auto FIELDS = [] {
    std::array<FieldKind, ZEB_SS_FIELD_END> kinds{};
#define ZEB_SS_NUMBERS(NAME, ID, STATUS) kinds[ID] = {-STATUS, false};
#define ZEB_SS_INTEGERS(NAME, ID, STATUS) kinds[ID] = {-STATUS, true};
#define ZEB_SS_STORAGE(NAME, ID) kinds[ID] = {ZEB_SS_NO_STORAGE, true};
#include <wex/zeb_ss_fields.h>
#undef ZEB_SS_NUMBERS
#undef ZEB_SS_INTEGERS
#undef ZEB_SS_STORAGE
    return kinds;
}();
static_assert(std::ranges::count(FIELDS, 0, &FieldKind::missing) == 1, "every identifier but 0 names a field");

// What a method needs, in the order in which failures are reported. The first status stays, and nothing that comes
// after it is looked at.
class Needs {
    const ZebSSTask* task;
    int first_status;

  public:
    explicit Needs(const ZebSSTask* task) : task(task), first_status(task ? ZEB_SS_OK : ZEB_SS_NO_TASK) {}
    int status() const { return first_status; }

    // Any condition: a function without arguments, and the status when it doesn't hold.
    template <class Condition> Needs& that(const Condition& holds, int otherwise) {
        if (!first_status && !holds()) first_status = otherwise;
        return *this;
    }
    Needs& has(Field f) {
        return that([&] { return task->has(f); }, FIELDS[f].missing);
    }
    Needs& at_least(std::int64_t least, Field f) {
        return has(f).that([&] { return task->integer(f) >= least; }, FIELDS[f].missing);
    }
    // How observations are stored: one of the two ways, or both bits, which stand for BY_VARIABLE.
    Needs& layout(Field f) {
        return has(f).that([&] { return task->integer(f) & (ZEB_SS_BY_VARIABLE | ZEB_SS_BY_OBSERVATION); },
                           ZEB_SS_BAD_STORAGE);
    }
    // The same where only the exact value counts, one of those that are known.
    Needs& storage(Field f, std::initializer_list<std::int64_t> known) {
        return has(f).that([&] { return std::ranges::find(known, task->integer(f)) != known.end(); },
                           ZEB_SS_BAD_STORAGE);
    }
    // The bits of `method` that the function knows.
    Needs& method(std::uint64_t method, std::uint64_t known) {
        return that([&] { return method & known; }, ZEB_SS_BAD_METHOD);
    }
};

// The selected variables, in ascending order. False when there is no memory.
class Selection {
    wex::Scratch<std::int64_t> list;
    std::int64_t count = 0;

  public:
    explicit Selection(const ZebSSTask& task) : list(task.integer(P)) {
        const std::int64_t p = list ? task.integer(P) : 0;
        const bool all = !task.has(SELECTION);
        std::int64_t* next = list.data();
        for (std::int64_t j = 0; j < p; ++j) {
            *next = j;
            // Of wide integers only the lower half counts.
            next += all || std::int32_t(task.integer(SELECTION, j));
        }
        count = next - list.data();
    }
    explicit operator bool() const { return bool(list); }
    std::int64_t size() const { return count; }
    std::int64_t operator[](std::int64_t i) const { return list[i]; }
    const std::int64_t* begin() const { return list.data(); }
    const std::int64_t* end() const { return list.data() + count; }
};

// Observations in either storage: number i of variable j is x[i * next + j * apart].
template <class T> struct Observations {
    T* x;
    const T* weights;  // null: all are 1
    std::int64_t n, p, next, apart;
    // The numbers of the n observations and of the p variables that count, when not all do. Only sums.hpp regards them,
    // through the functions at the end.
    const std::int64_t *listed = nullptr, *selected = nullptr;

    explicit Observations(const ZebSSTask& task)
        : Observations(task.array<T>(X), task.integer(N), task.integer(P), task.integer(X_STORAGE),
                       task.array<T>(WEIGHTS)) {}
    Observations(T* x, std::int64_t n, std::int64_t p, std::int64_t storage, const T* weights = nullptr)
        : x(x), weights(weights), n(n), p(p) {
        const bool by_variable = storage & ZEB_SS_BY_VARIABLE && n > 1;  // one observation lies the same way in both
        next = by_variable ? 1 : p;
        apart = by_variable ? n : 1;
    }

    T& at(std::int64_t i, std::int64_t j) const { return x[i * next + j * apart]; }
    // Only the selected variables. Those without others between them need no list.
    Observations only(const Selection& selection) const {
        Observations some = *this;
        some.p = selection.size();
        if (some.p > 0 && selection[some.p - 1] - selection[0] == some.p - 1)
            some.x += selection[0] * apart;
        else
            some.selected = selection.begin();
        return some;
    }

    // Of those that count: the number of observation i, that of variable j, and their value.
    std::int64_t number(std::int64_t i) const { return listed ? listed[i] : i; }
    std::int64_t variable(std::int64_t j) const { return selected ? selected[j] : j; }
    T& value(std::int64_t i, std::int64_t j) const { return at(number(i), variable(j)); }
};

// A symmetric matrix of p rows in one of three forms: full, or one triangle row by row.
template <class T> class SymmetricMatrix {
    T* a;
    std::int64_t p;
    bool upper, lower;  // packed; neither: full

  public:
    // Only the lowest two bits of `storage` count, the upper triangle's first.
    SymmetricMatrix(T* a, std::int64_t p, std::int64_t storage)
        : a(a), p(p), upper(storage & ZEB_SS_UPPER), lower(!upper && storage & ZEB_SS_LOWER) {}

    bool full() const { return !upper && !lower; }
    std::int64_t size() const { return full() ? p * p : p * (p + 1) / 2; }
    // Element (i, j). A full matrix has two places for it: this is the one in row i.
    T& at(std::int64_t i, std::int64_t j) const {
        if (full()) return a[i * p + j];
        const auto [small, large] = std::minmax(i, j);
        return upper ? a[small * p - small * (small - 1) / 2 + large - small] : a[large * (large + 1) / 2 + small];
    }
    void set(std::int64_t i, std::int64_t j, T value) const { at(i, j) = at(j, i) = value; }
};

// What compute() returns, a ZebSSStatus. Eigen throws when memory runs out, which no caller must see.
template <class Compute> int status_of(const Compute& compute) {
    try {
        return compute();
    } catch (const std::bad_alloc&) {
        return ZEB_SS_NO_MEMORY;
    }
}

// The two exported entries of a method, from a template for both precisions.
#define ZEB_SS_ENTRIES(NAME, compute)                                                          \
    std::int32_t _zebdSS##NAME(ZebSSTask* task, std::uint64_t estimates, std::uint64_t method, \
                               const ThreadServices* services) {                               \
        return status_of([=] { return compute<double>(task, estimates, method, services); });  \
    }                                                                                          \
    std::int32_t _zebsSS##NAME(ZebSSTask* task, std::uint64_t estimates, std::uint64_t method, \
                               const ThreadServices* services) {                               \
        return status_of([=] { return compute<float>(task, estimates, method, services); });   \
    }

}  // namespace ss
