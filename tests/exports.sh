#!/usr/bin/env bash
# Usage: exports.sh LIBRARY SOURCE_FOLDER
# Compares the names that the library exports with the lists in SOURCE_FOLDER/*/exports.map.
set -euo pipefail
listed=$(sed -nE 's/^ +([A-Za-z_0-9]+);$/\1/p' "$2"/*/exports.map | sort)
exported=$(nm -D --defined-only --without-symbol-versions "$1" | awk '$2 != "A" {print $3}' | sort)
diff <(echo "$listed") <(echo "$exported") && exit 0
echo "'<' is listed but not exported, '>' is exported but not listed."
exit 1
