#!/usr/bin/env bash
# Builds, checks the formatting and runs the tests: [PRESET=asan] test.sh [CTEST OPTION...]
set -euo pipefail
cd "$(dirname "$0")/.."
preset=${PRESET:-release}

ALSO=Tests scripts/build.sh "$preset"
find src tests bench fuzz \( -name '*.h' -o -name '*.cpp' \) -print0 |
  xargs -0 -n 50 -P "$(nproc)" clang-format --dry-run --Werror
ctest --test-dir "build/$preset" --parallel "$(nproc)" --output-on-failure --no-tests=error "$@"
