"""Photos as cameras take them. Each has a mark in its bytes, which editing keeps."""
import re
import subprocess

COUNT = 40
MARK = re.compile(rb"PHOTO-(\d\d)")


def mark_in(file):
    """None for other files."""
    found = MARK.search(file.read_bytes()) if file.is_file() else None
    return int(found[1]) if found else None


class Exiftool:
    """It takes long to start, so it stays open."""

    def __init__(self):
        # Alone, it would wait for ever.
        command = ["setpriv", "--pdeathsig", "TERM", "exiftool", "-stay_open", "True", "-@", "-"]
        self.process = subprocess.Popen(command, stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True)

    def change(self, file, **values):
        arguments = [f"-{name}={value}" for name, value in values.items()]
        self.process.stdin.write("\n".join([*arguments, "-overwrite_original", str(file), "-execute"]) + "\n")
        self.process.stdin.flush()
        while self.process.stdout.readline() != "{ready}\n": assert self.process.poll() is None, "exiftool has ended"

    def close(self):
        self.process.terminate()
        self.process.wait()


def make(folder, exiftool, real=()):
    """Their bytes. No two have the same size, or were taken in the same second, but real ones may not tell when."""
    file = folder / "photo.jpg"
    subprocess.run(["convert", "-size", "60x40", "xc:teal", file], check=True)
    patterns = [other.read_bytes() for other in real] or [file.read_bytes()]
    made = []
    for mark in range(COUNT):
        start, rest = patterns[mark % len(patterns)][:2], patterns[mark % len(patterns)][2:]
        comment = b"PHOTO-%02d" % mark + b"." * (3 * mark)
        file.write_bytes(start + b"\xff\xfe" + (len(comment) + 2).to_bytes(2, "big") + comment + rest)
        if mark >= len(real):
            moment = f"2024:05:{1 + mark // 3:02} 1{mark % 3}:00:{mark:02}"
            exiftool.change(file, DateTimeOriginal=moment, Model="Camera")
        made.append(file.read_bytes())
    file.unlink()
    return made
