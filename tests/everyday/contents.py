"""What people keep in files. Each tells its number, and how often it was edited."""
import random
import re
import struct
import subprocess
import wave
from functools import lru_cache
from io import BytesIO
from string import ascii_lowercase
from zipfile import ZipFile

MARK = re.compile(rb"No (\d\d)/(\d)")
SOME_MOMENT = b"2020:01:01 00:00:00"


@lru_cache(None)
def drawn(number, version, *words):
    finish = ["-modulate", f"{100 + 5 * version},{100 + 10 * version}", "-set", "comment", f"No {number:02}/{version}"]
    return subprocess.run(["convert", *words, *finish, "jpg:-"], capture_output=True, check=True).stdout


def with_segment(jpeg, kind, content): return jpeg[:2] + kind + struct.pack(">H", len(content) + 2) + content + jpeg[2:]


def picture(number, version):
    return drawn(number, version, "-size", "8x6", "-seed", str(number), "xc:", "+noise", "Random", "-resize", "320x240")


def photo(number, version):
    """Tells its camera and its moment, too."""
    exif = struct.pack(">HHHL4sHHLLLHHHLLL20s", 2, 0x110, 2, 4, b"D90", 0x8769, 4, 1, 38, 0, 1, 0x9003, 2, 20, 56, 0,
                       SOME_MOMENT)
    return with_segment(picture(number, version), b"\xff\xe1", b"Exif\0\0MM\0*\0\0\0\x08" + exif)


def text(number, version):
    chance = random.Random(number)
    words = ["".join(chance.choices(ascii_lowercase, k=chance.randint(2, 9))) for _ in range(150)]
    return "\n".join([f"No {number:02}/{version}", *(" ".join(words[i::15]) for i in range(12 + version))]).encode()


def scan(number, version):
    """Its words are strokes."""
    strokes = [f"rectangle {50 * column},{20 * line} {50 * column + 4 * len(word)},{20 * line + 8}" for line, words in
               enumerate(text(number, 0).splitlines(), 3) for column, word in enumerate(words.split(), 1)]
    return drawn(number, version, "-size", "580x820", "xc:#eee", "-fill", "#444", "-draw", " ".join(strokes))


def letter(number, version):
    office = b"urn:oasis:names:tc:opendocument:xmlns:"
    paragraphs = b"<t:p>%s</t:p>" % text(number, version).replace(b"\n", b"</t:p><t:p>")
    file = BytesIO()
    with ZipFile(file, "w") as archive:
        archive.writestr("mimetype", "application/vnd.oasis.opendocument.text")
        archive.writestr("content.xml", b'<o:document-content xmlns:o="%soffice:1.0" xmlns:t="%stext:1.0"><o:body>'
                         b"<o:text>%s</o:text></o:body></o:document-content>" % (office, office, paragraphs))
    return file.getvalue()


def recording(number, version):
    sound = f"No {number:02}/{version}".encode() + random.Random(number).randbytes(9000 - 500 * version)
    file = BytesIO()
    with wave.open(file, "wb") as writer:
        writer.setparams((1, 1, 8000, 0, "NONE", None))
        writer.writeframes(sound)
    return file.getvalue()


KINDS = {photo: "IMG_{:04}.JPG", picture: "Picture {}.jpg", scan: "scan{:04}.jpg", recording: "REC_{:03}.wav",
         letter: "{1}.odt", text: "{1}.txt"}
WORDS = ["Agenda", "Budget", "Minutes", "Offer", "Report", "Summary"]
