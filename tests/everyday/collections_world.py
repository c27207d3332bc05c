"""People put records of two catalogs into a saved collection."""
import shutil
import tempfile
from pathlib import Path

from hypothesis import strategies as st
from hypothesis.stateful import initialize, precondition, rule

from desk import Desk
from program import Program
from world import World, story

SHELVES = ["a", "b"]  # The catalogs.
FILES = [f"{shelf}{number}.txt" for shelf in SHELVES for number in range(1, 4)]
rows = st.integers(0, len(FILES) - 1)


class Collections(Desk, World):
    fixed_examples, steps = 20, 12

    @classmethod
    def open(cls, programs, root):
        cls.root = root
        cls.program = cls.start(programs, root / "settings")
        driver = Program([programs / "catalog-driver", "-"], root / "settings")
        for name in FILES: (root / name).write_text(name)
        for shelf in SHELVES:
            lines, made = driver.ask("add", root / f"{shelf}.kcf", *(root / name for name in FILES if name[0] == shelf))
            assert made, lines
        driver.close()

    @classmethod
    def close(cls): cls.program.close()

    @initialize()
    def begin(self):
        """All records belong to it at first."""
        self.home = Path(tempfile.mkdtemp(dir=self.root))
        catalogs = [shutil.copy(self.root / f"{shelf}.kcf", self.home) for shelf in SHELVES]
        self.saved = 0
        self.ask("open", *catalogs)
        self.save()
        self.open_again()

    def teardown(self):
        """The catalog stays until the end, as the window has it open until the next one begins."""
        if self.program.process and getattr(self, "question", ""): self.ask("answer", "Cancel")

    @rule()
    def save(self):
        """Under another name. What is shown belongs to the new collection, in its order."""
        self.saved += 1
        self.file = self.home / f"{self.saved}.kfe"
        self.ask("save", self.file)
        if self.question: self.ask("answer", "Both")
        self.belonging = list(self.records)

    @rule(row=rows)
    def mark(self, row): self.ask("click", row)

    @rule(key=st.sampled_from(["Shift+Right", "Shift+Left"]))
    def press(self, key): self.ask("press", key)

    @precondition(lambda self: self.marked)
    @rule()
    def take_out(self):
        removed = set(self.marked)
        self.ask("choose", "Remove")
        self.belonging = [name for name in self.belonging if name not in removed]

    @rule(name=st.sampled_from([name for name in FILES if name[0] == SHELVES[0]]))
    def drop(self, name):
        """From a file manager, for the first catalog. A file that is cataloged already joins, too."""
        self.ask("drop", self.root / name)
        assert "Catalog" in self.question, f"{name} goes into a catalog that nobody has chosen"
        self.ask("answer", "OK")
        if name not in self.belonging: self.belonging.append(name)

    @rule(name=st.sampled_from(FILES))
    def search(self, name):
        """Finds it in the catalogs, and changes nothing. The folder is a category, so "a2" might find all that is in it:
        its name is random, but has no dot."""
        self.ask("search", name)
        assert set(self.records) == {name}, f"{name} finds {set(self.records)}"

    @rule(field=st.sampled_from(["Name", "Caption"]))
    def sort(self, field): self.ask("sort", field)

    @rule()
    def open_again(self):
        """It shows what belongs to it, in that order."""
        self.ask("close")
        self.ask("open", self.file)
        assert list(self.records) == self.belonging, f"{list(self.records)} are there instead of {self.belonging}"

    @rule(row=rows, place=rows)
    def arrange(self, row, place):
        """By hand."""
        self.open_again()
        if max(row, place) >= len(self.belonging) or row == place: return
        self.ask("drag", row, place)
        self.belonging.insert(place, self.belonging.pop(row))

    def check(self):
        found = set(self.records)
        assert found <= set(FILES), f"{found} are shown"


@story(Collections)
def a_file_that_is_cataloged_already_is_dropped(state):
    state.mark(row=1)
    state.take_out()
    state.drop(name="a2.txt")
    state.open_again()
