"""Programs that stay open and take commands from standard input, one a line."""
import os
import subprocess
import threading
import time

PATIENCE = 300  # Seconds, since sanitizers and busy machines are slow.
ENDS_WITH_US = ["setpriv", "--pdeathsig", "KILL"]  # A program with an open question would stay otherwise.


def at_home(home):
    """The environment of somebody who lives there."""
    for folder in ("data", "config", "cache", "run"): (home / folder).mkdir(parents=True, exist_ok=True)
    (home / "run").chmod(0o700)
    return dict(os.environ, HOME=str(home), XDG_DATA_HOME=str(home / "data"), XDG_CONFIG_HOME=str(home / "config"),
                XDG_CACHE_HOME=str(home / "cache"), XDG_RUNTIME_DIR=str(home / "run"), LC_ALL="C.UTF-8")


class Program:
    """Each answer ends with a line "done" or "failed"."""

    def __init__(self, command, home, environment=None):
        self.command = [*ENDS_WITH_US, *map(str, command)]
        self.environment = {**at_home(home), **(environment or {})}
        self.process = None

    def ask(self, *words):
        """What it prints, line by line, and whether it has succeeded."""
        if not self.process:
            self.process = subprocess.Popen(self.command, env=self.environment, stdin=subprocess.PIPE,
                                            stdout=subprocess.PIPE, stderr=subprocess.STDOUT, encoding="utf-8",
                                            errors="surrogateescape")
        watch = threading.Timer(PATIENCE, self.process.kill)
        watch.start()
        try:
            self.process.stdin.write("\t".join(map(str, words)) + "\n")
            self.process.stdin.flush()
            lines = []
            for line in self.process.stdout:
                if line in ("done\n", "failed\n"): return lines, line == "done\n"
                lines.append(line.rstrip("\n"))
        except BrokenPipeError:
            lines = []
        finally:
            watch.cancel()
        status = self.process.wait()
        self.process = None
        raise AssertionError(f"{words} ended the program with status {status}: {lines[-5:]}")

    def kill_during(self, delay, *words):
        """Starts a command, and ends the program after so many seconds, whatever it is doing."""
        self.ask("check", os.devnull)  # By then it has started.
        self.process.stdin.write("\t".join(map(str, words)) + "\n")
        self.process.stdin.flush()
        time.sleep(delay)
        self.process.kill()
        self.process.communicate()
        self.process = None

    def close(self):
        if not self.process: return
        self.process.stdin.close()
        self.process.stdout.read()
        status = self.process.wait()
        self.process = None
        assert status == 0, f"the program ended with status {status}"
