// The numbered messages. Vector mathematics prints one header for a failing element, then its arguments and results.
#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <iterator>

#include "core/core.h"

namespace {
struct Message {
    int id;
    const char* text;  // the arguments, in order, as vfprintf takes them
};

constexpr Message MESSAGES[] = {
    {737, "wex: %s: argument outside the function's domain\n"},
    {738, "wex: %s: singularity, the result is infinite\n"},
    {739, "wex: %s: overflow, the result is too large\n"},
    {740, "wex: %s: underflow, the result is too small\n"},
    // Functions of one argument with one result, of one with two results, of two with one, of two with two.
    {742, "wex:   element %d: argument %.17g\n"},
    {743, "wex:   element %d: result %.17g\n"},
    {744, "wex:   element %d: argument %.17g\n"},
    {745, "wex:   element %d: first result %.17g\n"},
    {746, "wex:   element %d: second result %.17g\n"},
    {747, "wex:   element %d: first argument %.17g\n"},
    {748, "wex:   element %d: second argument %.17g\n"},
    {749, "wex:   element %d: result %.17g\n"},
    {750, "wex:   element %d: first argument %.17g\n"},
    {751, "wex:   element %d: second argument %.17g\n"},
    {752, "wex:   element %d: first result %.17g\n"},
    {753, "wex:   element %d: second result %.17g\n"},
};
}  // namespace

void wex_serv_print(int, int id, int argument_count, ...) {
    auto message = std::ranges::find(MESSAGES, id, &Message::id);
    if (message == std::end(MESSAGES)) {
        std::fprintf(stderr, "wex: message %d\n", id);
        return;
    }
    va_list arguments;
    va_start(arguments, argument_count);
    std::vfprintf(stderr, message->text, arguments);
    va_end(arguments);
}
