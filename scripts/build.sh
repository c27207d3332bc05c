#!/usr/bin/env bash
# Installs the packages that are missing and builds: build.sh [PRESET [TARGET...]]
set -euo pipefail
cd "$(dirname "$0")/.."
preset=${1:-release}

missing=()
for package in $(sed 's/#.*//' scripts/packages.txt); do
  [[ $(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null) == installed* ]] || missing+=("$package")
done
if ((${#missing[@]})); then
  echo "Installing ${missing[*]}"
  as_root=(env DEBIAN_FRONTEND=noninteractive)
  ((EUID == 0)) || as_root=(sudo "${as_root[@]}")
  "${as_root[@]}" apt-get update -qq
  "${as_root[@]}" apt-get install -y -qq --no-install-recommends "${missing[@]}"
fi

[[ -f build/$preset/build.ninja ]] || cmake --preset "$preset"
cmake --build "build/$preset" --parallel "$(nproc)" -- "${@:2}"
