// Tells the dispatch layer that this build needs no processor version beyond its own.
#include <cstdint>

extern "C" [[gnu::visibility("default")]] std::int32_t dll_cpu_version() { return 0; }
