"""Ann and Ben work in one catalog on a server. Others catalog more files meanwhile."""
import shutil
import socket
import subprocess
import time
from concurrent.futures import ThreadPoolExecutor

from hypothesis import strategies as st
from hypothesis.stateful import initialize, rule

from desk import Desk
from program import ENDS_WITH_US, PATIENCE, Program, at_home
from world import World, story

FILES = ["m1.txt", "m2.txt", "m3.txt", "m4.txt"]
NEW = ["a1.txt", "m2b.txt", "z1.txt"]  # In front of them, between them and behind them.
FIELDS = ["Caption", "Notes"]
PASSWORD = "secret"
people = st.sampled_from(["ann", "ben"])
fields = st.sampled_from(FIELDS)
words = st.sampled_from(["harbour", "meadow", "summit"])
rows = st.integers(0, len(FILES) - 1)


class Server:
    def __init__(self, programs, folder):
        self.command = [programs / "FolionixServer", "--folder", folder]
        self.environment = at_home(folder.parent / "server's home")
        self.catalog = folder / "catalogs/Trip.kcf"
        with socket.create_server(("127.0.0.1", 0)) as free: self.port = free.getsockname()[1]
        self.run("--set-password", answers=[PASSWORD])

    def run(self, *arguments, answers=()):
        subprocess.run([*self.command, *arguments], input="".join(f"{answer}\n" for answer in answers), text=True,
                       check=True, stdout=subprocess.DEVNULL, timeout=PATIENCE, env=self.environment)

    def start(self):
        self.process = subprocess.Popen([*ENDS_WITH_US, *self.command, "--port", str(self.port)], text=True,
                                        stdout=subprocess.PIPE, env=self.environment)
        assert self.process.stdout.readline().startswith("Listening"), "the server does not start"

    def stop(self):
        self.process.terminate()
        assert self.process.wait(PATIENCE) == 0, f"the server ended with status {self.process.returncode}"

    def log_on(self, name): return {"CATALOG_USER": name, "CATALOG_PASSWORD": PASSWORD}


class Person(Desk):
    def __init__(self, name, programs, root, server):
        self.name, self.question = name, ""
        self.program = self.start(programs, root / name, server.log_on(name))

    def begin(self, catalog):
        self.typed = None  # The field, the word, and what was there when it was typed.
        self.ask("open", catalog)
        self.ask("sort", "Name")

    def end(self):
        if not self.program.process: return
        if self.question: self.ask("answer", "Cancel")
        self.ask("close")
        if self.question: self.ask("answer", "Discard")


class People(World):
    fixed_examples, steps = 10, 10

    @classmethod
    def open(cls, programs, root):
        cls.root, cls.pattern = root, root / "pattern.kcf"
        cls.server = Server(programs, root / "server")
        cls.served = f"//127.0.0.1:{cls.server.port}/Trip"
        cls.driver = Program([programs / "catalog-driver", "-"], root / "settings", cls.server.log_on("pictara"))
        for name in FILES + NEW: (root / name).write_text(name)
        lines, made = cls.driver.ask("add", cls.server.catalog, *(root / name for name in FILES))
        assert made, lines
        shutil.copy(cls.server.catalog, cls.pattern)
        cls.server.run("--add", "Trip.kcf")
        cls.server.start()
        cls.people = {}
        for name in ("ann", "ben"):
            cls.server.run("--port", str(cls.server.port), "--user", name, "Managers", answers=[PASSWORD, PASSWORD])
            cls.people[name] = Person(name, programs, root, cls.server)
        cls.server.stop()

    @classmethod
    def close(cls):
        for person in cls.people.values(): person.program.close()
        cls.driver.close()

    @initialize()
    def begin(self):
        shutil.copy(self.pattern, self.server.catalog)
        self.server.start()
        # What each record holds, in the order of FIELDS, and its stars.
        self.stored = {name: ["", "", 0] for name in FILES}
        for person in self.people.values(): person.begin(self.served)

    def teardown(self):
        try:
            for person in self.people.values(): person.end()
        finally: self.server.stop()

    def mark_one(self, person, row):
        """What he sees in that row."""
        name = list(person.records)[row % len(person.records)]
        person.ask("click", row % len(person.records))
        assert person.marked == [name], f"{person.name} has clicked {name}, and {person.marked} are marked"
        return name

    @rule(who=people, row=rows, stars=st.integers(1, 3))
    def rate(self, who, row, stars):
        person = self.people[who]
        if person.typed or not self.stored: return
        self.stored[self.mark_one(person, row)][-1] = stars
        person.ask("rate", stars)

    @rule(who=people, row=rows, field=fields, word=words)
    def write(self, who, row, field, word):
        """Without saving it yet."""
        person = self.people[who]
        if person.typed or not self.stored: return
        name = self.mark_one(person, row)
        person.ask("edit", field, word)
        person.typed = name, FIELDS.index(field), word, self.stored[name][FIELDS.index(field)]

    @rule(who=people, answer=st.sampled_from(["Replace", "Cancel"]))
    def save(self, who, answer):
        """What somebody else has written meanwhile is replaced only by whoever has been told."""
        person = self.people[who]
        if not person.typed: return
        name, field, word, before = person.typed
        now = self.stored[name][field]
        person.ask("choose", "Save")
        question = person.question
        assert question or now in (before, word), f"{person.name} replaces {now}, and was not asked"
        if question: person.ask("answer", answer)
        if question and answer == "Cancel": return
        self.stored[name][field] = word
        person.typed = None

    @rule(who=people, row=rows)
    def delete(self, who, row):
        """What nobody is writing about."""
        person = self.people[who]
        if person.typed or not self.stored: return
        name = self.mark_one(person, row)
        if any(other.typed and other.typed[0] == name for other in self.people.values()): return
        person.ask("choose", "Delete")
        assert name in person.question, f"{name} is to be deleted, and the question is: {person.question}"
        person.ask("answer", "Delete Records")
        del self.stored[name]

    @rule(who=people, file=st.sampled_from(NEW), row=rows, stars=st.integers(1, 3))
    def rate_while_others_catalog(self, who, file, row, stars):
        person = self.people[who]
        if person.typed or not self.stored or file in self.stored: return
        with ThreadPoolExecutor() as others:
            cataloging = others.submit(self.driver.ask, "add", self.served, self.root / file)
            rated = self.mark_one(person, row)
            person.ask("rate", stars)
            lines, added = cataloging.result()
        assert added, lines
        self.stored[file] = ["", "", 0]
        self.stored[rated][-1] = stars

    def check(self):
        """Everybody soon sees the same."""
        end = time.monotonic() + 20
        for person in self.people.values():
            while person.records != self.stored and time.monotonic() < end: person.ask("look")
            assert person.records == self.stored, f"{person.name} sees {person.records} instead of {self.stored}"


@story(People)
def who_has_cancelled_is_asked_again(state):
    state.write(who="ann", row=0, field="Caption", word="harbour")
    state.write(who="ben", row=0, field="Caption", word="meadow")
    state.save(who="ben", answer="Replace")
    state.save(who="ann", answer="Cancel")
    state.save(who="ann", answer="Cancel")
