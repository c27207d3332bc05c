"""People work in a window: they mark records, write into the information panel, and answer questions."""
import shutil
import tempfile
from pathlib import Path

from hypothesis import strategies as st
from hypothesis.stateful import initialize, precondition, rule

from desk import Desk
from program import Program
from world import World, story

NAMES = ["a.txt", "b.txt", "c.txt", "d.txt"]
FIELDS = ["Caption", "Notes"]
fields = st.sampled_from(FIELDS)
words = st.sampled_from(["harbour", "meadow", "summit"])
rows = st.integers(0, len(NAMES) - 1)


class Window(Desk, World):
    fixed_examples, steps = 30, 10

    @classmethod
    def open(cls, programs, root):
        cls.root, cls.pattern = root, root / "pattern.kcf"
        cls.program = cls.start(programs, root / "settings")
        for name in NAMES: (root / name).write_text(name)
        maker = Program([programs / "catalog-driver", "-"], root / "settings")
        lines, made = maker.ask("add", cls.pattern, *(root / name for name in NAMES))
        assert made, lines
        maker.close()

    @classmethod
    def close(cls): cls.program.close()

    @initialize()
    def begin(self):
        self.home = Path(tempfile.mkdtemp(dir=self.root))
        # What each record holds, in the order of FIELDS, and its stars.
        self.stored = {name: ["", "", 0] for name in NAMES}
        self.found = set(NAMES)
        self.typed = {}
        self.catalog = shutil.copy(self.pattern, self.home / "c.kcf")
        self.ask("open", self.catalog)

    def teardown(self):
        """The catalog stays until the end, as the window has it open until the next one begins."""
        if self.program.process and getattr(self, "question", ""): self.ask("answer", "Cancel")

    @rule(row=rows)
    def mark(self, row):
        if not self.typed: self.ask("click", row)

    @rule(key=st.sampled_from(["Down", "Up", "Shift+Down", "Shift+Up"]))
    def press(self, key):
        if not self.typed: self.ask("press", key)

    @rule()
    def mark_all(self):
        if not self.typed: self.ask("choose", "Select All")

    @precondition(lambda self: self.shown)
    @rule(field=fields, word=words)
    def write(self, field, word):
        self.ask("edit", field, word)
        self.typed[field] = word

    @precondition(lambda self: self.typed)
    @rule(answer=st.sampled_from(["Replace", "Add After", "Cancel"]))
    def save(self, answer):
        """Texts that differ are replaced only if the user has said so."""
        self.ask("choose", "Save")
        question = self.question
        if question: self.ask("answer", answer)
        if question and answer == "Cancel": return
        for field, word in self.typed.items():
            place = FIELDS.index(field)
            differ = len({self.stored[name][place] for name in self.shown}) > 1
            for name in self.shown:
                before = self.stored[name][place]
                joins = differ and before and answer == "Add After"
                assert joins or not differ or not before or field in question, (
                    f"{field} of {name} was replaced, but the question was: {question}")
                self.stored[name][place] = f"{before} {word}" if joins else word
        self.typed = {}

    @precondition(lambda self: self.marked and not self.typed)
    @rule(stars=st.integers(1, 3))
    def rate(self, stars):
        for name in self.marked: self.stored[name][-1] = stars
        self.ask("rate", stars)

    @precondition(lambda self: self.marked and not self.typed)
    @rule()
    def delete(self):
        for name in self.marked: del self.stored[name]
        self.found -= set(self.marked)
        self.ask("choose", "Delete")
        self.ask("answer", "Delete Records")

    @rule(field=st.sampled_from(["Name", *FIELDS]), direction=st.sampled_from(["Ascending", "Descending"]))
    def sort(self, field, direction):
        before = set(self.marked)
        self.ask("sort", field)
        self.ask("choose", direction)
        assert set(self.marked) == before, f"{self.marked} are marked instead of {before}"

    @precondition(lambda self: not self.typed)
    @rule(word=words)
    def search(self, word):
        self.found = {name for name, values in self.stored.items() if any(word in text for text in values[:-1])}
        self.ask("search", word)

    @precondition(lambda self: not self.typed)
    @rule()
    def show_all(self):
        self.found = set(self.stored)
        self.ask("choose", "Show All")

    @rule(answer=st.sampled_from(["Save", "Discard", "Cancel"]))
    def close_and_open(self, answer):
        """What was typed is saved, or given up, only if the user has said so."""
        edited = self.shown
        self.ask("close")
        if self.question: self.ask("answer", answer)
        if self.typed and answer == "Cancel": return
        assert self.is_closed, f"the window stays open, and asks: {self.question}"
        if self.typed and answer == "Save":
            for field, word in self.typed.items():
                for name in edited: self.stored[name][FIELDS.index(field)] = word
        self.typed = {}
        self.found = set(self.stored)
        self.ask("open", self.catalog)

    def check(self):
        expected = {name: self.stored[name] for name in self.found}
        assert self.records == expected, f"the window shows {self.records} instead of {expected}"
        assert set(self.shown) == set(self.marked), f"{self.marked} are marked, and the panel shows {self.shown}"


@story(Window)
def one_answer_replaces_other_texts(state):
    state.mark(row=0)
    state.write(field="Caption", word="harbour")
    state.write(field="Notes", word="summit")
    state.save(answer="Replace")
    state.mark_all()
    state.write(field="Caption", word="meadow")
    state.write(field="Notes", word="meadow")
    state.save(answer="Replace")
