#!/usr/bin/env bash
# Builds the program and makes a Debian package of it: build/folionix_VERSION_ARCHITECTURE.deb
set -euo pipefail
umask 022
cd "$(dirname "$0")/.."
export ALSO=Package

scripts/build.sh release Folionix
# Without a higher number, apt would keep the build that is installed.
cpack --config build/release/CPackConfig.cmake -B build/package -D CPACK_DEBIAN_PACKAGE_RELEASE="$(date -u +%Y%m%d%H%M%S)"
rm -f build/folionix_*.deb
mv build/package/folionix_*.deb build/
rm -r build/package
