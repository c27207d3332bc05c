#!/usr/bin/env bash
# Builds Folionix and starts it: run.sh [FOLDER]
# The program makes the user's default catalog if there is none, and catalogs FOLDER into it.
set -euo pipefail
root=$(cd "$(dirname "$0")/.." && pwd)

"$root/scripts/build.sh" release Folionix
exec "$root/build/release/bin/Folionix" "$@"
