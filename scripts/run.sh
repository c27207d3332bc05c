#!/usr/bin/env bash
# Builds Folionix and starts it: run.sh [FOLDER]
# The program makes the user's default catalog if there is none, and catalogs FOLDER into it.
set -euo pipefail
root=$(cd "$(dirname "$0")/.." && pwd)

if [[ -z ${DISPLAY:-}${WAYLAND_DISPLAY:-}${QT_QPA_PLATFORM:-} ]]; then
  echo "There is no display for the program's window: neither DISPLAY nor WAYLAND_DISPLAY is set." >&2
  exit 1
fi
"$root/scripts/build.sh" release Folionix
exec "$root/build/release/bin/Folionix" "$@"
