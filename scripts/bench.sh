#!/usr/bin/env bash
# Runs the benchmarks, each with its peer where it has one: bench.sh [NAME...]
set -euo pipefail
cd "$(dirname "$0")/.."
names=("$@")
((${#names[@]})) || mapfile -t names < <(basename -s _bench.cpp bench/*_bench.cpp)

command -v vipsthumbnail >/dev/null || echo "The peer of the cataloging benchmark needs the package libvips-tools." >&2
scripts/build.sh release
for name in "${names[@]}"; do
  echo "== $name"
  "build/release/bin/${name}_bench"
done
