# Sets WEX_NO_AVX512 when this machine cannot run the 512-bit backend.
include(CheckCXXSourceRuns)
check_cxx_source_runs("
  int main() {
      __builtin_cpu_init();
      return !(__builtin_cpu_supports(\"avx512f\") && __builtin_cpu_supports(\"avx512dq\") &&
               __builtin_cpu_supports(\"avx512bw\") && __builtin_cpu_supports(\"avx512vl\") &&
               __builtin_cpu_supports(\"avx512cd\"));
  }" WEX_HAVE_AVX512)
if(WEX_HAVE_AVX512)
  set(WEX_NO_AVX512 OFF)
else()
  set(WEX_NO_AVX512 ON)
endif()
