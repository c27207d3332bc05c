#!/usr/bin/env bash
# Installs the packages that are missing and builds: [ALSO=Tests] build.sh [PRESET [TARGET...]]
# ALSO names groups of packages.txt beyond those of the program itself, as in 'Tests|Fuzzing'.
set -euo pipefail
cd "$(dirname "$0")/.."
preset=${1:-release}

missing=()
groups="^# (Build|Libraries|${ALSO:-Build})"
for package in $(awk -v groups="$groups" '/^#/ { wanted = $0 ~ groups; next } wanted' scripts/packages.txt); do
  [[ $(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null) == installed* ]] || missing+=("$package")
done
if ((${#missing[@]})); then
  echo "Installing ${missing[*]}"
  as_root=(env DEBIAN_FRONTEND=noninteractive)
  ((EUID == 0)) || as_root=(sudo "${as_root[@]}")
  "${as_root[@]}" apt-get update -qq
  "${as_root[@]}" apt-get install -y -qq --no-install-recommends "${missing[@]}"
fi

# With their packages, the tests join a build that was configured without them.
[[ -f build/$preset/build.ninja && ${#missing[@]} == 0 ]] || cmake --preset "$preset"
cmake --build "build/$preset" --parallel "$(nproc)" -- "${@:2}"
