#!/usr/bin/python3
"""Uses the programs as people do, in random order, beside a model of what they rely on.

What goes wrong is told as the shortest story. Without a number, known stories and a fixed set of examples run."""
import argparse
import shutil
import sys
import tempfile
from pathlib import Path

import cards
import world
from categories_world import Categories
from collections_world import Collections
from filing_world import Filing
from people_world import People
from photo_world import Photos
from window_world import Window

WORLDS = {"photos": Photos, "window": Window, "categories": Categories, "collections": Collections,
          "people": People, "filing": Filing}
PROJECT = Path(__file__).resolve().parents[2]


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("examples", nargs="?", type=int, help="so many other ones")
    parser.add_argument("--world", choices=WORLDS, action="append", help="only this one")
    parser.add_argument("--with", dest="faults", metavar="FAULT", action="append", default=[],
                        help="also what shows this known fault, or 'all'")
    parser.add_argument("--photos", type=Path, help="a folder of JPEG files, so that people take those")
    parser.add_argument("--programs", type=Path, default=PROJECT / "build/release/bin", help="their folder")
    chosen = parser.parse_args()
    cards.enter_own_view()
    if not cards.available(): print("There are no cards, since this process may not mount any.")
    world.asked_for.update(chosen.faults)
    if chosen.photos: Photos.real = sorted(file for file in chosen.photos.rglob("*") if file.suffix.lower() == ".jpg")
    return not all([run(WORLDS[name], chosen) for name in chosen.world or WORLDS])


def run(kind, chosen):
    root = Path(tempfile.mkdtemp(prefix="everyday"))
    try:
        kind.open(chosen.programs.resolve(), root)
        told = [world.tell(kind, steps) for of, fault, steps in world.stories
                if of is kind and not (fault and world.spared(fault))]
        return kind.explore(chosen.examples) and all(told)
    finally:
        kind.close()
        shutil.rmtree(root, ignore_errors=True)


if __name__ == "__main__": sys.exit(main())
