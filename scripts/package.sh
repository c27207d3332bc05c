#!/usr/bin/env bash
# Builds the program and makes a Debian package of it: build/folionix_VERSION_ARCHITECTURE.deb
set -euo pipefail
umask 022
cd "$(dirname "$0")/.."
export ALSO=Package

scripts/build.sh release Folionix
cpack --config build/release/CPackConfig.cmake -B build/package
mv build/package/folionix_*.deb build/
rm -r build/package
