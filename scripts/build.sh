#!/usr/bin/env bash
# Installs the packages that are missing and builds: [ALSO=Tests] build.sh [PRESET [TARGET...]]
# packages.sh tells what ALSO is.
set -euo pipefail
cd "$(dirname "$0")/.."
preset=${1:-release}

scripts/packages.sh
# Once their packages are there, the tests join a build that was configured without them.
[[ build/$preset/build.ninja -nt /var/lib/dpkg/status ]] || cmake --preset "$preset"
cmake --build "build/$preset" --parallel "$(nproc)" -- "${@:2}"
