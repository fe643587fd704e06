// Usage: reload LIBRARY. A library that is unloaded and loaded again starts from nothing, as often as one likes, and
// leaves nothing behind that a fork would call.
#include <dlfcn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdint>
#include <cstdio>

int main(int, char** arguments) {
    for (int round = 0; round < 200; ++round) {
        void* library = dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
        if (!library) return std::printf("%s\n", dlerror()), 1;
        auto set_status = reinterpret_cast<std::int32_t (*)(std::int32_t)>(dlsym(library, "_juvSetErrStatus"));
        if (int old = set_status(7)) return std::printf("round %d finds the status %d\n", round, old), 1;
        dlclose(library);
        if (dlopen(arguments[1], RTLD_NOW | RTLD_NOLOAD)) return std::printf("the library stays loaded\n"), 1;
        if (fork() == 0) _exit(0);
        wait(nullptr);
    }
}
