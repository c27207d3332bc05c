#!/usr/bin/env bash
# Runs the benchmarks, each with its peer where it has one, and prints the ratios: bench.sh [NAME...]
# The catalog of a million records is made once, and kept in FOLIONIX_BENCH_DATA.
set -euo pipefail
cd "$(dirname "$0")/.."
names=("$@")
((${#names[@]})) || mapfile -t names < <(basename -s _bench.cpp bench/*_bench.cpp)
export FOLIONIX_BENCH_DATA=${FOLIONIX_BENCH_DATA:-$PWD/build/bench-data}
results=build/release/bench-results

ALSO='Tests|Comparisons' scripts/build.sh release "${names[@]/%/_bench}"
mkdir -p "$results"
reports=()
status=0
for name in "${names[@]}"; do
  echo "== $name"
  SECONDS=0
  server=()
  [[ $name != served ]] || server=(pg_virtualenv)
  if "${server[@]}" "build/release/bin/${name}_bench" --benchmark_out="$results/$name.json"; then
    reports+=("$results/$name.json")
    echo "== $name took $SECONDS s"
  else
    echo "== $name has failed" >&2
    status=1
  fi
done

echo "== Ratios of the times; less is better"
awk -f scripts/bench_ratios.awk "${reports[@]}" bench/ratios.txt
exit $status
