#!/usr/bin/env python3
"""Rewrites src/juv/exports.map after a change of include/wex/juv_functions.h."""
import pathlib
import re
import subprocess

ROOT = pathlib.Path(__file__).resolve().parent.parent
SERVICES = """GetMode SetMode GetErrStatus SetErrStatus ClearErrStatus SetErrorCallBack GetErrorCallBack
              ClearErrorCallBack SetInterfInputVectorPointer""".split()
LIST = """
#define JUV_FUNCTION(F, T, LA, EP, SHAPE) _juv##F _juv##F##_HA _juv##F##_##LA _juv##F##_##EP \\
    wex_juv_kernel_##F##_ttab wex_juv_kernel_##F##_ctab
#include <wex/juv_functions.h>
"""

preprocessed = subprocess.run(["g++", "-E", "-P", "-I", ROOT / "include", "-x", "c++", "-"],
                              input=LIST, capture_output=True, text=True, check=True).stdout
names = set(re.findall(r"\w+", preprocessed))
names |= {prefix + service for service in SERVICES for prefix in ("_juv", "wex_juv_kernel_")}
names |= {"wex_juv_kernel_GetTTableIndex", "wex_juv_kernel_GetTTableIndexM", "dll_cpu_version"}
lines = "".join(f"    {name};\n" for name in sorted(names))
(ROOT / "src/juv/exports.map").write_text(f"JUV_1.0 {{\nglobal:\n{lines}local:\n    *;\n}};\n")
