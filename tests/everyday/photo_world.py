"""People keep photos in folders and on cards, and work on them with catalog-driver."""
import os
import shutil
import tempfile
from collections import Counter
from pathlib import Path

from hypothesis import strategies as st
from hypothesis.stateful import initialize, precondition, rule

import cards
import photos
from failing_disk import FailingDisk, Fault, faults
from program import Program
from world import World, story

NAMES = ["IMG_0001.JPG", "IMG_0002.JPG", "IMG_0003.JPG"]
CARD = "card"
names = st.sampled_from(NAMES)
TRIPS = ["pics/Rome", "pics/Paris"]
own_folders = st.sampled_from(["pics", *TRIPS])
folders = st.sampled_from(["pics", *TRIPS, CARD])
HOUR = 3600
START_OF_FAT = 315532800  # Cameras without a clock give this time to all their files.


class Photos(World):
    fixed_examples, steps = 50, 14
    real = []

    @classmethod
    def open(cls, programs, root):
        cls.root, cls.exiftool = root, photos.Exiftool()
        cls.stock = photos.make(root, cls.exiftool, cls.real)
        cls.disk = FailingDisk(root / "disk", programs / "failing-disk.so")
        cls.program = Program([programs / "catalog-driver", "-"], root / "settings", cls.disk.environment)
        (root / "list.txt").write_text("none")
        cls.program.ask("add", root / "small.kcf", root / "list.txt")
        cls.disk.learn_opening(lambda: cls.program.ask("list", root / "small.kcf"))
        cls.cards = [root / "cards" / name for name in ("A", "B")]
        if cards.available(): cards.make(cls.cards)

    @classmethod
    def close(cls):
        cls.program.close()
        cls.exiftool.close()
        if cards.available(): cards.destroy(cls.cards)

    @initialize()
    def begin(self):
        self.home = Path(tempfile.mkdtemp(dir=self.root))
        for folder in (*TRIPS, "central"): (self.home / folder).mkdir(parents=True)
        self.catalog = self.home / "c.kcf"
        self.inserted = None
        self.clock = 1714550400
        self.taken = 0
        self.wanted = set()  # Each photo that nobody has deleted, as it was edited last.
        self.earlier = {}    # What edited files were before, by their marks.
        self.meaning = {}    # On fixed disks, a path goes on meaning the same photo, so people don't use it for others.
        self.central = False
        self.fault = None    # What the next change of the catalog meets.
        self.insert_card(0)

    def teardown(self):
        if not hasattr(self, "home"): return
        if self.inserted is not None: cards.remove()
        for folder in self.cards: shutil.rmtree(folder / "DCIM", ignore_errors=True)
        shutil.rmtree(self.home, ignore_errors=True)

    def place(self, folder): return Path(cards.SLOT, "DCIM/100") if folder == CARD else self.home / folder

    def files(self):
        """Each photo's file and its mark."""
        for folder in (self.home, *(self.cards if cards.available() else [])):
            for file in folder.rglob("*"):
                mark = photos.mark_in(file)
                if mark is not None: yield file, mark

    def may_lie(self, folder, name, mark):
        return folder == CARD or self.meaning.setdefault((folder, name), mark) == mark

    def write(self, file, data, time):
        file.write_bytes(data)
        os.utime(file, (time, time))

    def replace(self, file, data, time):
        """What nobody has kept elsewhere is gone then."""
        before = file.read_bytes()
        self.write(file, data, time)
        if not any(other.read_bytes() == before for other, _ in self.files()): self.wanted.discard(before)
        self.wanted.add(data)

    # What people do with files.

    @rule(folder=folders, name=names, has_clock=st.booleans())
    def take(self, folder, name, has_clock=True):
        file = self.place(folder) / name
        if self.taken == photos.COUNT or not file.parent.exists() or file.exists(): return
        if not self.may_lie(folder, name, self.taken): return
        self.clock += HOUR + 7
        self.write(file, self.stock[self.taken], self.clock if has_clock else START_OF_FAT)
        self.wanted.add(self.stock[self.taken])
        self.taken += 1

    @rule(a=folders, name=names, b=own_folders, other=names, keep=st.booleans())
    def put(self, a, name, b, other, keep):
        """Moves, renames or copies it in a file manager."""
        source, target = self.place(a) / name, self.place(b) / other
        if not source.exists() or target.exists(): return
        mark = photos.mark_in(source)
        if not self.may_lie(b, other, mark): return
        self.may_lie(a, name, mark)
        shutil.copy2(source, target)
        if not keep: source.unlink()

    @rule(a=own_folders, b=own_folders)
    def merge(self, a, b):
        """Moves all photos into another folder. Those whose names are taken there stay."""
        for name in NAMES: self.put(a, name, b, name, keep=False)

    @rule(trip=st.sampled_from(TRIPS))
    def rename_folder(self, trip):
        """To what the other trip was called, if nothing lies there any more."""
        source, other = self.place(trip), TRIPS[TRIPS[0] == trip]
        marks = {file.name: photos.mark_in(file) for file in source.iterdir()}
        if any(self.place(other).iterdir()): return
        if not all([self.may_lie(other, name, mark) for name, mark in marks.items()]): return
        for name, mark in marks.items(): self.may_lie(trip, name, mark)
        source.rename(self.place(other))
        source.mkdir()

    @rule(folder=folders, name=names)
    def edit(self, folder, name):
        file = self.place(folder) / name
        if file.exists(): self.edit_file(file)

    @rule(number=st.integers(0, 2))
    def edit_copy(self, number):
        """In the central folder."""
        copies = sorted((self.home / "central").rglob("*.JPG"))
        if number < len(copies): self.edit_file(copies[number])

    def edit_file(self, file):
        before, time = file.read_bytes(), file.stat().st_mtime
        self.earlier[photos.mark_in(file)] = before, time
        self.clock += HOUR + 7
        self.exiftool.change(file, ImageDescription=f"Edited at {self.clock}")
        edited = file.read_bytes()
        self.write(file, before, time)
        self.replace(file, edited, self.clock)

    @rule(folder=folders, name=names)
    def put_back(self, folder, name):
        """As it was before it was edited."""
        file = self.place(folder) / name
        mark = photos.mark_in(file)
        if mark in self.earlier: self.replace(file, *self.earlier[mark])

    @rule(folder=folders, name=names, other=names)
    def swap(self, folder, name, other):
        """Gives two photos each other's names."""
        a, b = self.place(folder) / name, self.place(folder) / other
        if name == other or not a.exists() or not b.exists(): return
        if not self.may_lie(folder, name, photos.mark_in(b)): return
        if not self.may_lie(folder, other, photos.mark_in(a)): return
        between = a.with_name("between")
        a.rename(between)
        b.rename(a)
        between.rename(b)

    @rule(card=st.integers(0, 1))
    def insert_card(self, card):
        if not cards.available(): return
        if self.inserted is not None: cards.remove()
        (self.cards[card] / "DCIM/100").mkdir(parents=True, exist_ok=True)
        cards.insert(self.cards[card])
        self.inserted = card

    @rule(count=st.integers(1, 3))
    def new_day(self, count):
        """What lies elsewhere too goes from the card, and the camera begins again with IMG_0001."""
        if not cards.available(): return
        elsewhere = {file.read_bytes() for file, _ in self.files() if self.home in file.parents}
        for file in self.place(CARD).iterdir():
            if file.read_bytes() in elsewhere: file.unlink()
        for name in NAMES[:count]: self.take(CARD, name)

    # What people do in the program.

    def ask(self, command, *words):
        lines, succeeded = self.program.ask(command, self.catalog, *words)
        assert succeeded or lines, f"{command} has failed without a word"
        return lines

    def change(self, command, *words):
        """Whether it says that it has done all."""
        self.disk.fail(self.fault)
        try: lines, succeeded = self.program.ask(command, self.catalog, *words)
        finally: self.disk.fail(None)
        self.fault = None
        assert succeeded or lines, f"{command} has failed without a word"
        return succeeded

    @rule(fault=faults)
    def let_disk_fail(self, fault):
        """During the next change."""
        self.fault = fault

    @rule(folder=folders)
    def add(self, folder):
        """Whatever was added before is known again."""
        if not self.change("add", self.place(folder)): return
        known = {record.file for record in self.records()}
        missing = {file for file in self.place(folder).rglob("*.JPG")} - known if not self.central else None
        assert not missing, f"{missing} have no records, but nothing was said"

    @precondition(lambda self: not self.central)
    @rule()
    def use_central_folder(self):
        (self.home / "list.txt").write_text("none")
        self.change("collect", self.home / "central", self.home / "list.txt")
        self.central = True

    @rule(folder=own_folders)
    def move_all(self, folder): self.change("move", self.place(folder))

    @rule(folder=own_folders)
    def copy_all(self, folder): self.change("copy", self.place(folder))

    @rule(folder=own_folders, name=names)
    def locate(self, folder, name):
        """Shows where a photo is that was here. Those that went there with it follow."""
        former, mark = self.place(folder) / name, self.meaning.get((folder, name))
        now = [file for file, other in self.files() if other == mark and self.home / "pics" in file.parents]
        if former.exists() or not now: return
        if any(record.file and record.file.parent == now[0].parent for record in self.records()): return
        self.change("locate", former, now[0])

    @precondition(lambda self: self.central)
    @rule(folder=folders)
    def collect(self, folder):
        """The photos go to the central folder for good."""
        self.ask("collect", self.home / "central", self.place(folder))

    @rule(name=names)
    def delete(self, name):
        """With the files. Each record takes no photo but the one that it shows."""
        shown = {record.file.read_bytes() for record in self.records() if record.name == name and record.file}
        self.ask("delete", name)
        self.wanted -= shown - {file.read_bytes() for file, _ in self.files()}

    @rule(command=st.sampled_from(["add", "move", "copy", "collect"]), folder=folders, delay=st.integers(0, 60))
    def kill(self, command, folder, delay):
        """The program ends in the middle of its work."""
        if command == "collect" and not self.central or command in ("move", "copy") and folder == CARD: return
        words = [self.home / "central"] if command == "collect" else []
        self.program.kill_during(delay / 1000, command, self.catalog, *words, self.place(folder))

    @rule(name=names)
    def write_note(self, name):
        """A note names the photo that its record shows."""
        before = self.records()
        shown = {record.shown for record in before if record.name == name}
        if len(shown) != 1 or None in shown: return
        note = f"about{shown.pop():02}"
        saved = self.change("enter", name, "Notes", note)
        for old, new in zip(before, self.records(), strict=True):
            expected = {note} if old.name == name and saved else {note, old.note} if old.name == name else {old.note}
            assert new.note in expected, f"{new.name} has the note {new.note}"

    @rule(command=st.sampled_from(["backup", "duplicate"]))
    def back_up(self, command):
        """A backup or copy holds all, or there is none, or the one before."""
        if not self.catalog.exists(): return
        backup = self.home / f"{command}.bak"
        former = backup.read_bytes() if backup.exists() else None
        if self.change(command, backup):
            assert self.ask("files", "Notes") == self.program.ask("files", backup, "Notes")[0], f"the {command} differs"
        else:
            assert (backup.read_bytes() if backup.exists() else None) == former, f"the former {command} has changed"

    @rule(position=st.integers(0, 2))
    def delete_by_mistake(self, position):
        """Compacting leaves nothing else to recover."""
        records = self.records()
        if not records: return
        name = records[position % len(records)].name
        self.ask("compact")
        before = self.ask("files", "Record Name", "Notes")
        self.ask("forget", name)
        assert self.ask("files", "Record Name", "Notes") != before, f"{name} has not gone"
        if not self.change("recover"): self.ask("recover")
        assert self.ask("files", "Record Name", "Notes") == before, f"{name} has not come back as it was"

    @rule()
    def repair(self):
        if not self.catalog.exists(): return
        before = self.ask("files", "Notes")
        self.change("repair")
        assert self.ask("files", "Notes") == before, "a sound catalog has changed in its repair"

    @rule()
    def search(self):
        records = self.records()
        for note in {record.note for record in records} - {""}:
            found = Counter(line.split("\t")[0] for line in self.ask("list", note))
            assert found == Counter(record.name for record in records if record.note == note), f"{note} finds {found}"

    # What must hold.

    def expect_notes(self, notes):
        """In a story."""
        found = [record.note for record in self.records()]
        assert found == notes, f"the notes are {found} instead of {notes}"

    def records(self):
        return [Record(line) for line in self.ask("files", "Record Name", "Notes")] if self.catalog.exists() else []

    def check(self):
        lost = self.wanted - {file.read_bytes() for file, _ in self.files()}
        assert not lost, f"lost: photos {sorted(int(photos.MARK.search(photo)[1]) for photo in lost)}"
        records = self.records()
        twice = [file for file, count in Counter(record.file for record in records if record.file).items() if count > 1]
        assert not twice, f"{twice} have two records"
        for record in records:
            assert not record.note or record.shown is None or record.note == f"about{record.shown:02}", (
                f"{record.note} stands beside photo {record.shown}, {record.file}")


class Record:
    def __init__(self, line):
        *place, self.name, self.note = line.split("\t")
        self.file = Path(place[0]) if len(place) == 1 else None
        self.shown = photos.mark_in(self.file) if self.file else None


@story(Photos)
def a_card_is_emptied_and_used_again(state):
    state.use_central_folder()
    state.take(folder=CARD, name="IMG_0001.JPG")
    state.add(folder=CARD)
    state.new_day(count=1)
    state.add(folder=CARD)


@story(Photos)
def a_camera_without_a_clock_begins_anew(state):
    state.take(folder=CARD, name="IMG_0001.JPG", has_clock=False)
    state.add(folder=CARD)
    state.copy_all(folder="pics")
    state.write_note(name="IMG_0001.JPG")
    state.new_day(count=0)
    state.take(folder=CARD, name="IMG_0001.JPG", has_clock=False)


@story(Photos)
def a_note_stays_when_its_photo_goes_from_the_card(state):
    state.new_day(count=1)
    state.add(folder=CARD)
    state.copy_all(folder="pics")
    state.write_note(name="IMG_0001.JPG")
    state.new_day(count=1)


@story(Photos)
def photos_on_a_card_swap_their_names(state):
    for name in NAMES[:2]: state.take(folder=CARD, name=name)
    state.add(folder=CARD)
    state.write_note(name="IMG_0001.JPG")
    state.swap(folder=CARD, name="IMG_0001.JPG", other="IMG_0002.JPG")
    state.add(folder=CARD)


@story(Photos)
def another_card_lies_in_the_same_place(state):
    state.take(folder=CARD, name="IMG_0001.JPG")
    state.add(folder=CARD)
    state.write_note(name="IMG_0001.JPG")
    state.insert_card(card=1)
    state.take(folder=CARD, name="IMG_0001.JPG")


@story(Photos)
def folders_with_the_same_names_are_merged(state):
    state.take(folder="pics/Paris", name="IMG_0001.JPG")
    state.take(folder="pics/Paris", name="IMG_0002.JPG")
    state.add(folder="pics")
    state.write_note(name="IMG_0002.JPG")
    state.take(folder="pics/Rome", name="IMG_0002.JPG")
    state.merge(a="pics/Rome", b="pics")
    state.put(a="pics/Paris", name="IMG_0002.JPG", b="pics", other="IMG_0003.JPG", keep=False)
    state.merge(a="pics/Paris", b="pics")
    state.locate(folder="pics/Paris", name="IMG_0001.JPG")


@story(Photos)
def a_folder_gets_another_name(state):
    state.take(folder="pics/Rome", name="IMG_0001.JPG")
    state.take(folder="pics/Rome", name="IMG_0002.JPG")
    state.add(folder="pics/Rome")
    state.write_note(name="IMG_0002.JPG")
    state.rename_folder(trip="pics/Rome")
    state.locate(folder="pics/Rome", name="IMG_0001.JPG")
    state.add(folder="pics/Paris")
    state.expect_notes(notes=["", "about01"])


@story(Photos)
def the_disk_fails_while_photos_are_added_again(state):
    state.take(folder="pics", name="IMG_0001.JPG")
    state.take(folder="pics", name="IMG_0002.JPG")
    state.add(folder="pics")
    for call in range(1, 60, 7):
        state.let_disk_fail(fault=Fault("EIO", False, call, 0))
        state.add(folder="pics")
        state.let_disk_fail(fault=Fault("ENOSPC", True, call, 1000))
        state.write_note(name="IMG_0001.JPG")


@story(Photos)
def the_disk_fails_while_deleted_records_come_back(state):
    state.take(folder="pics", name="IMG_0001.JPG")
    state.take(folder="pics", name="IMG_0002.JPG")
    state.add(folder="pics")
    state.write_note(name="IMG_0001.JPG")
    for call in range(1, 60, 14):
        for fault in Fault("EIO", False, call, 0), Fault("ENOSPC", True, call, 1000):
            state.let_disk_fail(fault=fault)
            state.delete_by_mistake(position=0)
            state.let_disk_fail(fault=fault)
            state.back_up(command="duplicate")
