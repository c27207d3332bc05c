#!/usr/bin/env bash
# Checks the formatting, builds and runs the tests: [PRESET=asan] [LABELS='engine e2e'] test.sh [CTEST OPTION...]
# With LABELS, only the tests that bear one of them are built and run.
set -euo pipefail
cd "$(dirname "$0")/.."
preset=${PRESET:-release}

read -ra labels <<<"${LABELS:-}"
((${#labels[@]} == 0)) || set -- -L "^($(tr ' ' '|' <<<"${labels[*]}"))\$" "$@"

export ALSO=Tests
scripts/packages.sh
# Other versions break some lines elsewhere.
if [[ $(clang-format --version) == *"version 14."* ]]; then
  find src tests bench fuzz \( -name '*.h' -o -name '*.cpp' \) -print0 |
    xargs -0 -n 50 -P "$(nproc)" clang-format --dry-run --Werror
fi
scripts/build.sh "$preset" "${labels[@]/#/tests_}"
ctest --test-dir "build/$preset" --parallel "$(nproc)" --output-on-failure --no-tests=error "$@"
