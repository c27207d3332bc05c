#!/usr/bin/env bash
# Installs the packages that are missing: [ALSO=Tests] packages.sh
# ALSO names groups of packages.txt beyond those of the program itself, as in 'Tests|Fuzzing'.
set -euo pipefail
cd "$(dirname "$0")"

missing=()
groups="^# (Build|Libraries|Run time|${ALSO:-Build})"
for package in $(awk -v groups="$groups" '/^#/ { wanted = $0 ~ groups; next } wanted' packages.txt); do
  # Of several names, the one that this release of Debian has.
  while [[ $package == *"|"* ]]; do
    if apt-cache show "${package%%|*}" &>/dev/null; then package=${package%%|*}; else package=${package#*|}; fi
  done
  [[ $(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null) == installed* ]] || missing+=("$package")
done
((${#missing[@]})) || exit 0

as_root=(env DEBIAN_FRONTEND=noninteractive)
if ((EUID != 0)); then
  as_root=(sudo "${as_root[@]}")
  if ! command -v sudo >/dev/null || ! sudo true; then
    echo "Run as root: apt-get update && apt-get install --no-install-recommends ${missing[*]}" >&2
    exit 1
  fi
fi
echo "Installing ${missing[*]}"
"${as_root[@]}" apt-get update -qq
"${as_root[@]}" apt-get install -y -qq --no-install-recommends "${missing[@]}"
