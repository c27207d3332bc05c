#!/usr/bin/env bash
# Runs the fuzz targets one after the other: fuzz.sh [SECONDS [NAME...]]
# Each starts from seeds of its own. build/fuzz/corpus/NAME keeps what it has learnt, and takes real files too. A finding
# is saved in build/fuzz/findings, and NAME_fuzz of any build replays it.
set -euo pipefail
cd "$(dirname "$0")/.."
seconds=${1:-600}
names=("${@:2}")
((${#names[@]})) || mapfile -t names < <(basename -s _fuzz.cpp fuzz/*_fuzz.cpp)

ALSO='Tests|Fuzzing' scripts/build.sh fuzz modules "${names[@]/%/_fuzz}"
cd build/fuzz
status=0
for name in "${names[@]}"; do
  mkdir -p findings
  "bin/${name}_fuzz" --seeds="corpus/$name"
  if "bin/${name}_fuzz" -max_total_time="$seconds" -timeout=60 -max_len=32768 -artifact_prefix="findings/$name-" \
    "corpus/$name" 2>"$name.log"; then
    echo "$name: $(grep -a '^Done' "$name.log")"
  else
    echo "$name: FAILED, see build/fuzz/$name.log"
    status=1
  fi
done
exit $status
