#!/usr/bin/env bash
# Installs the library as a user does and uses it from C, with and without CMake. The loader must take the build for
# 512-bit vectors where the processor has them, and else the other one. Then a project takes the sources in, whose own
# arithmetic is fast and loose, whose matrices lie row by row, and whose headers have names of ours: the library must
# stay what it is. .ci/run has made the builds that this goes on from.
set -euo pipefail
cd "$(dirname "$0")/.."
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
scripts/install "$place/installed" >/dev/null

cat >"$place/program.c" <<'END'
#include <float.h>
#include <wex/juv.h>
#include <wex/zeb_ss.h>
int main(void) {
    volatile double tiny = DBL_MIN;  // half of it is subnormal
    double x = 0, y = 0, covariance[] = {1, 0, 1, 2};  // the upper triangle, column by column
    _juvdExp(1, &x, &y);
    __zebdInvCov(2, covariance);
    return y != 1 || tiny / 2 == 0 || covariance[0] != 2 || covariance[2] != -1 || covariance[3] != 1;
}
END
mkdir "$place/common"
echo '#error the header of another project' >"$place/common/threads.hpp"
cat >"$place/CMakeLists.txt" <<'END'
cmake_minimum_required(VERSION 3.25)
project(program C CXX)
if(SOURCES)
  include_directories(.)
  add_subdirectory(${SOURCES} wex)
else()
  find_package(wex REQUIRED)
endif()
add_executable(by_cmake program.c)
target_link_libraries(by_cmake PRIVATE wex::wex)
END
cmake -S "$place" -B "$place" -DCMAKE_PREFIX_PATH="$place/installed" >/dev/null
cmake --build "$place" >/dev/null
libraries=$place/installed/lib
cc "$place/program.c" -I"$place/installed/include" -L"$libraries" -lwex_juv_avx512_fyx -Wl,-rpath,"$libraries" \
    -o "$place/by_hand"

# The library that a program gets, and whether the program works with it.
check() {
    local found
    found=$(ldd "$1" | sed -nE 's/.*juv_avx512_fyx.so => (.*) \(.*/\1/p')
    [ "$found" = "$2" ] && "$1" && return
    echo "$1 fails, or has '$found' instead of '$2'." >&2
    exit 1
}
for program in "$place/by_cmake" "$place/by_hand"; do
    if grep -q avx512vl /proc/cpuinfo; then
        check "$program" "$libraries/glibc-hwcaps/x86-64-v4/libwex_juv_avx512_fyx.so"
    fi
    GLIBC_TUNABLES=glibc.cpu.hwcaps=-AVX512F check "$program" "$libraries/libwex_juv_avx512_fyx.so"
done

cmake -G Ninja -S "$place" -B "$place/around" -DSOURCES="$PWD" \
    -DCMAKE_CXX_FLAGS="-ffast-math -DEIGEN_DEFAULT_TO_ROW_MAJOR" >/dev/null
cmake --build "$place/around" -- --quiet  # which shows errors alone
check "$place/around/by_cmake" "$place/around/wex/src/libwex_juv_avx512_fyx.so"
LD_LIBRARY_PATH=$place/around/wex/src build/portable/tests/juv_digest | diff build/portable/results - || {
    echo "Inside a project with -ffast-math the library gives other results." >&2
    exit 1
}
