"""A window that stays open in window-driver, and what is to be seen there."""
from program import Program


class Desk:
    """Whoever derives from it has `program`."""

    @staticmethod
    def start(programs, home, environment=None): return Program([programs / "window-driver"], home, environment)

    def ask(self, *command):
        lines, _ = self.program.ask(*command)
        told = [line.split("\t") for line in lines]
        seen = {kind: values for kind, *values in told}
        self.is_closed = "closed" in seen
        self.marked, self.shown = seen.get("marked", []), seen.get("shown", [])
        self.question = " ".join(seen.get("asked", []))
        records = [values for kind, *values in told if kind == "record"]
        self.records = {name: [*texts, int(stars)] for name, *texts, stars in records}
        # By name, the category above it and its records.
        self.categories = {name: (above, set(members))
                           for kind, name, above, *members in (line for line in told if line[0] == "category")}
