#!/usr/bin/env bash
# Builds Folionix and starts it.
set -euo pipefail
root=$(cd "$(dirname "$0")/.." && pwd)

"$root/scripts/build.sh" release
program=$root/build/release/bin/Folionix
if [[ ! -x $program ]]; then
  echo "The libraries are built in build/release/bin. This version has no desktop program to start." >&2
  exit 1
fi
exec "$program" "$@"
