"""People edit, rename, copy, file and delete what they have cataloged, or begin anew under its names, before the next
run. Such stories take long pauses, so many are told at once."""
import os
import random
import re
import shutil
import tempfile
import time
from collections import defaultdict
from concurrent.futures import ThreadPoolExecutor
from itertools import product, zip_longest
from pathlib import Path

import world
from contents import KINDS, MARK, SOME_MOMENT, WORDS, photo, picture, scan, with_segment
from program import Program

PAUSE = 2.1  # Seconds, since many disks and archives tell times in steps of two.
TOGETHER = 80
DAY = 86400


def free(file):
    """File managers add a number to a name that is taken."""
    stem, number = file.stem, 1
    while file.exists(): file = file.with_stem(f"{stem} {(number := number + 1)}")
    return file


def replace(file, data):
    """As most programs save."""
    file.with_name("new").write_bytes(data)
    file.with_name("new").replace(file)


# What people do with one file, or with three.
WITH_FILES = {
    "edit": lambda who, file: file.write_bytes(who.edited(file)),
    "save": lambda who, file: replace(file, who.edited(file)),
    "save with backup": lambda who, file: (shutil.copy2(file, f"{file}~"), replace(file, who.edited(file))),
    "tag": lambda who, file: who.kind in (photo, picture, scan) and replace(
        file, with_segment(file.read_bytes(), b"\xff\xfe", b"Ann and Bob")),
    "rename": lambda who, file: file.rename(free(file.with_stem(re.sub(r"\w+", "Rome", file.stem, count=1)))),
    "put into B": lambda who, file: file.rename(free(who.top / "B" / file.name)),
    "archive": lambda who, file: file.rename(free(who.top / "Archive" / file.name)),
    "duplicate": lambda who, file: shutil.copy2(file, free(file.with_stem(f"{file.stem} Copy"))),
    "back up": lambda who, file: shutil.copy2(file, free(who.top / "Copy" / file.name)),
    "delete": lambda who, file: file.unlink()}
WITH_FOLDER = {
    "rename folder": lambda who: who.move_to("A final"),
    "archive folder": lambda who: who.move_to("Archive/A"),
    "archive folder by date": lambda who: who.move_to("Archive/May"),
    "copy folder": lambda who: shutil.copytree(who.folder, free(who.top / "Copy/A")),
    "delete folder": lambda who: shutil.rmtree(who.folder),
    "begin anew": lambda who: (who.move_to("Archive/A"), who.fill("A", 3)),
    "make next": lambda who: who.make(next(file for name in who.names if not (file := who.folder / name).exists()))}
STEPS = [*product(WITH_FILES, (1, 3)), *product(WITH_FOLDER, (0,))]


class Filing:
    """Somebody with files of one kind, who mostly works on those in folder A."""

    def __init__(self, kind):
        self.kind, self.taken = kind, []
        self.names = [KINDS[kind].format(number, word) for number, word in enumerate(WORDS, 1)]
        # Hidden, as the program looks around for files that have gone, and would find those of others.
        self.home = Path(tempfile.mkdtemp(prefix=".", dir=self.root))
        self.catalog, self.top = self.home / "c.kcf", self.home / "files"
        self.folder = self.top / "A"
        for folder, count in ("A", 3), ("B", 2), ("Archive/Old", 1), ("Copy", 0): self.fill(folder, count, DAY)

    def fill(self, folder, count, apart=2):
        (self.top / folder).mkdir(parents=True, exist_ok=True)
        for name in self.names[:count]: self.make(self.top / folder / name, apart)

    def make(self, file, apart=2):
        """Cameras take photos some time before. Those of a full minute tell less, as people date scans so."""
        moment = time.time() // 2 * 2 + 1 - (9 - len(self.taken) % 9) * apart
        self.taken.append(time.strftime("%Y:%m:%d %H:%M:%S", time.localtime(moment)).encode())
        file.write_bytes(self.content(len(self.taken) - 1, 0))
        if self.kind in (photo, picture): os.utime(file, (moment, moment))

    def content(self, number, version): return self.kind(number, version).replace(SOME_MOMENT, self.taken[number])

    def edited(self, file):
        number, version = MARK.search(file.read_bytes()).groups()
        return self.content(int(number), int(version) + 1)

    def move_to(self, place):
        if not (self.top / place).exists(): self.folder = self.folder.rename(self.top / place)

    def take(self, name, count):
        """Nobody works on a folder that has gone."""
        if not self.folder.exists(): return
        if not count: WITH_FOLDER[name](self)
        for file in sorted(self.folder.glob("*" + Path(self.names[0]).suffix))[:count]: WITH_FILES[name](self, file)

    def numbers(self):
        """Of all files."""
        files = [file for file in self.top.rglob("*") if file.is_file()]
        return {str(file): MARK.search(file.read_bytes())[1].decode() for file in files}

    def describe(self, program):
        self.described = set(self.numbers().values())
        for file, number in self.numbers().items(): program.ask("enter", self.catalog, file, "Notes", number)

    def faults(self, program):
        """Each file must have its own note. Copies may lack it while something else has it."""
        notes, numbers = defaultdict(list), self.numbers()
        for line in program.ask("files", self.catalog, "Notes")[0]:
            file, note = line.rsplit("\t", 1)
            notes[file].append(note)
        found = {note for file in numbers for note in notes[file]}
        for file, number in numbers.items():
            own = [number if number in self.described else ""]
            may_lack = number in found and re.search("Copy|~", file)
            if notes[file] != own and not (may_lack and notes[file] == [""]):
                yield f"{Path(file).relative_to(self.top)} has the notes {notes[file]} instead of {own}"

    @classmethod
    def open(cls, programs, root): cls.root, cls.driver = root, programs / "catalog-driver"

    @classmethod
    def close(cls): pass

    @classmethod
    def explore(cls, examples):
        """Single steps hold with all kinds of files. Of longer stories, some without photos are known to fail."""
        if examples:
            chance, kinds = random.Random(), [photo] if world.spared("undated") else list(KINDS)
            stories = [(chance.choice(kinds), chance.choices(STEPS, k=chance.choice((2, 3)))) for _ in range(examples)]
        else:
            stories = [(kind, [step]) for kind in KINDS for step in STEPS]
            stories += [(photo, random.Random(number).choices(STEPS, k=2)) for number in range(120)]
        parts = len(stories) // TOGETHER + 1
        with ThreadPoolExecutor(4) as pool:
            return all(list(pool.map(cls.tell, (stories[part::parts] for part in range(parts)))))

    @classmethod
    def tell(cls, stories):
        """Whether all has held."""
        program = Program([cls.driver, "-"], Path(tempfile.mkdtemp(dir=cls.root)))
        people = [cls(kind) for kind, _ in stories]
        time.sleep(PAUSE)
        for person in people: program.ask("add", person.catalog, person.top)
        time.sleep(PAUSE)
        for person in people: person.describe(program)
        for turn in zip_longest(*(steps for _, steps in stories)):
            time.sleep(PAUSE)
            for person, step in zip(people, turn):
                if step: person.take(*step)
        time.sleep(PAUSE)
        holds = True
        for person, (kind, steps) in zip(people, stories):
            program.ask("add", person.catalog, person.top)
            for fault in person.faults(program):
                holds = print(f"After {steps} with each {kind.__name__}, {fault}", flush=True)
            shutil.rmtree(person.home)
        program.close()
        return holds
