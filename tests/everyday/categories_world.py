"""People sort their records into categories."""
import re
import shutil
import tempfile
from pathlib import Path

from hypothesis import strategies as st
from hypothesis.stateful import initialize, precondition, rule

from desk import Desk
from program import Program
from world import World, story

FILES = ["a.txt", "b.txt", "c.txt", "d.txt"]
TOP = "$Keywords"
MOST = 6
rows = st.integers(0, len(FILES) - 1)
places = st.integers(0, MOST - 1)


class Categories(Desk, World):
    fixed_examples, steps = 20, 12

    @classmethod
    def open(cls, programs, root):
        cls.root, cls.pattern = root, root / "pattern.kcf"
        cls.program = cls.start(programs, root / "settings")
        cls.driver = Program([programs / "catalog-driver", "-"], root / "settings")
        for name in FILES: (root / name).write_text(name)
        lines, made = cls.driver.ask("add", cls.pattern, *(root / name for name in FILES))
        assert made, lines

    @classmethod
    def close(cls):
        cls.program.close()
        cls.driver.close()

    @initialize()
    def begin(self):
        self.home = Path(tempfile.mkdtemp(dir=self.root))
        self.above = {}    # Of each category that people have made, the one in which it lies.
        self.members = {}  # And its records.
        self.originals = {}  # Of each related category, the one for which it stands.
        self.made = 0
        self.catalog = shutil.copy(self.pattern, self.home / "c.kcf")
        self.ask("open", self.catalog)

    def teardown(self):
        """The catalog stays until the end, as the window has it open until the next one begins."""
        if self.program.process and getattr(self, "question", ""): self.ask("answer", "Cancel")

    def any(self, place): return list(self.above)[place % len(self.above)]

    def original(self, name): return self.originals.get(name, name)

    def line_above(self, name):
        """With the category itself."""
        while name != TOP:
            yield name
            name = self.above[name]

    def branch(self, name):
        """The category and all that lie in it, with the originals in place of their related ones."""
        branch, before = {self.original(name)}, set()
        while branch != before:
            before = set(branch)
            branch |= {self.original(other) for other, above in self.above.items() if above in before}
        return branch

    def choose_and_name(self, clicked, command):
        """Answers the new name."""
        self.made += 1
        name = f"c{self.made}"
        self.ask("click", clicked)
        self.ask("choose", command)
        self.ask("press", "Ctrl+A")
        self.ask("type", name)
        self.ask("press", "Return")
        return name

    @rule(place=places, below=st.booleans())
    def make(self, place, below):
        if len(self.above) == MOST: return
        above = self.any(place) if below and self.above else TOP
        if above in self.originals: return
        name = self.choose_and_name(above, "New Category")
        self.above[name], self.members[name] = above, set()

    @precondition(lambda self: self.above)
    @rule(place=places)
    def relate(self, place):
        """Beside it, and with the same records."""
        if len(self.above) == MOST: return
        name = self.any(place)
        related = self.choose_and_name(name, "New Related Category")
        self.above[related], self.members[related] = self.above[name], set()
        self.originals[related] = self.original(name)

    @precondition(lambda self: self.above)
    @rule(place=places)
    def rename(self, place):
        """Its records stay in it, and so do the categories."""
        old = self.any(place)
        new = self.choose_and_name(old, "Rename Category")
        changed = {old: new}
        self.above = {changed.get(name, name): changed.get(above, above) for name, above in self.above.items()}
        self.members[new] = self.members.pop(old)
        self.originals = {changed.get(name, name): changed.get(of, of) for name, of in self.originals.items()}

    @precondition(lambda self: self.above)
    @rule(row=rows, place=places)
    def file(self, row, place):
        """Drags the record there, with the others if it is marked."""
        if row >= len(self.records): return
        name = list(self.records)[row]
        moved = set(self.marked) if name in self.marked else {name}
        self.ask("drag", row, self.any(place))
        self.members[self.original(self.any(place))] |= moved

    @rule()
    def mark_all(self): self.ask("choose", "Select All")

    @precondition(lambda self: self.above)
    @rule(place=places, other=places, with_next=st.booleans())
    def move(self, place, other, with_next):
        """None goes into itself, or into what lies in it. What is dragged along with its category stays there."""
        name, into = self.any(place), self.any(other)
        moved = {name}
        self.ask("click", name)
        below = list(self.categories)[list(self.categories).index(name) + 1:]
        if with_next and below and below[0] in self.above:
            self.ask("press", "Shift+Down")
            moved.add(below[0])
        self.ask("drag", name, into)
        if into in self.originals or moved & set(self.line_above(into)): return
        for one in moved:
            if not moved & set(self.line_above(self.above[one])): self.above[one] = into

    @precondition(lambda self: self.above)
    @rule(place=places, answer=st.sampled_from(["Delete Category", "Cancel"]))
    def delete(self, place, answer):
        """Takes along what lies in it and what is related to that, but no records."""
        name = self.any(place)
        self.ask("click", name)
        self.ask("choose", "Delete Categories")
        gone, before = {name}, set()
        while gone != before:
            before = set(gone)
            gone |= {other for other in self.above if before & {self.above[other], self.original(other)}}
        for other in gone:
            if other == name or self.above[other] not in gone:
                assert other in self.question, f"{other} is to be deleted, and the question is: {self.question}"
        self.ask("answer", answer)
        if answer == "Cancel": return
        for other in gone:
            del self.above[other], self.members[other]
            self.originals.pop(other, None)

    @precondition(lambda self: self.above)
    @rule(place=places)
    def show(self, place):
        """A category shows its records, and those of the ones that lie in it."""
        self.ask("click", self.any(place))
        self.ask("press", "Return")
        found = set(self.records)
        self.ask("choose", "Show All")
        expected = set().union(*(self.members[name] for name in self.branch(self.any(place))))
        assert found == expected, f"{self.any(place)} shows {found} instead of {expected}"

    @rule(name=st.sampled_from(FILES))
    def catalog_again(self, name):
        """A file that has changed stays where it was filed."""
        (self.root / name).write_text(f"{name} {self.made}")
        self.ask("drop", self.root / name)

    @rule()
    def close_and_open(self):
        self.ask("close")
        self.ask("open", self.catalog)

    def check(self):
        seen = {name: value for name, value in self.categories.items() if re.fullmatch(r"c\d+", name)}
        expected = {name: (above, self.members[name]) for name, above in self.above.items()}
        assert seen == expected, f"the categories are {seen} instead of {expected}"
        assert set(self.records) == set(FILES), f"the records are {set(self.records)}"


@story(Categories)
def a_category_is_dragged_with_what_lies_in_it(state):
    state.make(place=0, below=False)
    state.make(place=0, below=True)
    state.make(place=0, below=False)
    state.file(row=0, place=1)
    state.move(place=0, other=2, with_next=True)
