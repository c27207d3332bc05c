"""Edits and draws slide decks through a LibreOffice of its own, which nobody sees.

A request is a line of fields with tabs between them: a name and its arguments, which are absolute paths and numbers. The
answer is one line too: "ok" and the results, or "failed" and the reason. Slides count from 1, and lengths are in inches.

No deck is changed in place: its new state goes into a draft, which the caller checks and moves. Decks stay open between
requests, so that a series of them loads each deck once. New slides gather in an open deck until it is saved, since a
deck is always written whole.

Arguments: LibreOffice's program, and an empty folder for its settings. Ends with its standard input.
"""
import collections
import contextlib
import ctypes
import itertools
import os
import queue
import re
import shutil
import signal
import subprocess
import sys
import threading
import time

import uno
import unohelper
from com.sun.star.awt import Point, Size, XCallback
from com.sun.star.beans import PropertyValue

from slide_pages import copy_page, fit_pages, items, mend_links, name_pages

PPT = "MS PowerPoint 97"
MOST_DECKS = 2  # enough to copy from one to the other
MOST_MEMORY = 512 << 20  # beyond it, LibreOffice starts anew for the next deck, since closing one gives little back
MOST_FOR_ONE_DECK = 3 * MOST_MEMORY  # beyond it, the same deck is loaded again, before the limit of the process ends it
PIXELS_PER_INCH = 96  # of a picture that does not say
UNITS_PER_INCH = 2540
TITLE_LAYOUT, TEXT_LAYOUT = 0, 1

# The version keeps LibreOffice from spending seconds on graphics tests at each start. The proxy, which nobody runs, keeps
# decks off the network. Locks would be files beside the user's own. Pictures that are not in use make room for others.
SETTINGS = (
    ("Setup/Product", "ooSetupLastVersion", "99.9"),
    ("Inet/Settings", "ooInetProxyType", "2"),
    ("Inet/Settings", "ooInetHTTPProxyName", "127.0.0.1"),
    ("Inet/Settings", "ooInetHTTPProxyPort", "9"),
    ("Inet/Settings", "ooInetHTTPSProxyName", "127.0.0.1"),
    ("Inet/Settings", "ooInetHTTPSProxyPort", "9"),
    ("Office.Common/Misc", "UseLocking", "false"),
    ("Office.Recovery/AutoSave", "Enabled", "false"),
    ("Office.Common/Cache/GraphicManager", "GraphicMemoryLimit", "50000000"),
    ("Office.Common/Cache/GraphicManager", "GraphicAllowedIdleTime", "0"),
)


def values(**named):
    return tuple(PropertyValue(name, 0, value, 0) for name, value in named.items())


def write_settings(folder):
    os.makedirs(folder + "/user", exist_ok=True)
    entry = '<item oor:path="/org.openoffice.%s"><prop oor:name="%s" oor:op="fuse"><value>%s</value></prop></item>'
    with open(folder + "/user/registrymodifications.xcu", "w") as settings:
        settings.write('<?xml version="1.0" encoding="UTF-8"?>'
                       '<oor:items xmlns:oor="http://openoffice.org/2001/registry">%s</oor:items>'
                       % "".join(entry % each for each in SETTINGS))


class Office(unohelper.Base, XCallback):
    def __init__(self, program, folder):
        self.program, self.folder = program, folder
        self.process = None
        self.answers = queue.Queue()
        self.links = itertools.count()
        write_settings(folder)

    def start(self, pipe):
        end_with_parent = ctypes.CDLL(None).prctl
        # Nothing is left elsewhere when it is killed, and it gives the memory of pictures back.
        environment = {**os.environ, "TMPDIR": self.folder, "MALLOC_MMAP_THRESHOLD_": "131072"}
        self.process = subprocess.Popen(
            [self.program, "--headless", "--norestore", "--nologo", "--nodefault", "--nolockcheck",
             "--accept=pipe,name=%s;urp" % pipe, "-env:UserInstallation=" + uno.systemPathToFileUrl(self.folder)],
            stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL,
            env=environment,
            preexec_fn=lambda: end_with_parent(1, signal.SIGKILL))

    def restart(self):
        self.process.kill()
        self.process.wait()
        for left in os.scandir(self.folder):  # such as the pictures that it has put aside
            if left.name != "user":
                (shutil.rmtree if left.is_dir(follow_symlinks=False) else os.remove)(left.path)
        self.connect()

    def connect(self):
        pipe = "slides%d" % os.getpid()
        self.start(pipe)
        local = uno.getComponentContext()
        resolver = local.ServiceManager.createInstanceWithContext("com.sun.star.bridge.UnoUrlResolver", local)
        while True:
            try:
                self.context = resolver.resolve("uno:pipe,name=%s;urp;StarOffice.ComponentContext" % pipe)
                break
            except Exception:
                if self.process.poll() == 81:  # the first start in a new folder asks for a second one
                    self.start(pipe)
                elif self.process.poll() is not None:
                    raise RuntimeError("LibreOffice ended with %s" % self.process.returncode)
                time.sleep(0.02)
        self.unlink_sockets()
        self.desktop = self.service("com.sun.star.frame.Desktop")
        self.dispatcher = self.service("com.sun.star.frame.DispatchHelper")
        self.toolkit = self.service("com.sun.star.awt.Toolkit")

    def unlink_sockets(self):
        """Nobody else is to connect, and a LibreOffice that is killed would leave them in the system's folder."""
        descriptors = "/proc/%d/fd/" % self.process.pid
        own = set()
        for number in os.listdir(descriptors):
            with contextlib.suppress(FileNotFoundError):  # closed meanwhile
                own.add(os.readlink(descriptors + number))
        with open("/proc/net/unix") as sockets:
            fields = [line.rstrip("\n").split(None, 7) for line in sockets]
        for path in {each[7] for each in fields if len(each) > 7 and "socket:[%s]" % each[6] in own}:
            if "/OSL_PIPE_" in path and os.path.exists(path):
                os.remove(path)

    def service(self, name):
        return self.context.ServiceManager.createInstanceWithContext(name, self.context)

    # LibreOffice's views crash or deadlock when another thread calls them. Calls made inside a callback run on its
    # main thread.
    def run(self, job):
        self.job = job
        self.service("com.sun.star.awt.AsyncCallback").addCallback(self, None)
        while True:
            try:
                result, error = self.answers.get(timeout=1)
                break
            except queue.Empty:
                if self.process.poll() is not None:
                    os._exit(1)
        if error:
            raise error
        return result

    def notify(self, _):
        try:
            self.answers.put((self.job(), None))
        except Exception as error:
            self.answers.put((None, error))

    def memory(self):
        with open("/proc/%d/statm" % self.process.pid) as pages:
            return int(pages.read().split()[1]) * os.sysconf("SC_PAGE_SIZE")

    def url_of(self, path):
        """LibreOffice refuses a path that is not UTF-8, so such a file is lent another one."""
        try:
            path.encode("utf-8")
        except UnicodeEncodeError:
            link = "%s/link%d" % (self.folder, next(self.links))
            os.symlink(path, link)
            path = link
        return uno.systemPathToFileUrl(path)

    def load(self, path):
        """As a new document, so that it is neither locked nor protected. The format is not guessed."""
        return self.open(self.url_of(path), AsTemplate=True, FilterName=PPT)

    def open(self, url, **more):
        deck = self.desktop.loadComponentFromURL(
            url, "_blank", 0, values(Hidden=True, MacroExecutionMode=0, UpdateDocMode=0, **more))
        if not deck:
            raise ValueError("LibreOffice cannot read it")
        return deck

    def command(self, deck, name):
        self.dispatcher.executeDispatch(deck.CurrentController.Frame, ".uno:" + name, "", 0, ())
        self.toolkit.processEventsToIdle()


def size_of(page):
    return page.Width / UNITS_PER_INCH, page.Height / UNITS_PER_INCH


def state_of(path):
    status = os.stat(path)
    return path, status.st_ino, status.st_size, status.st_mtime_ns


class Slides:
    """The requests."""

    def __init__(self, office):
        self.office = office
        self.decks = {}  # by the state of their files; the one used last comes last
        self.restored = set()  # those whose slides were removed for a while
        self.changed = None
        self.growing = {}  # by a number of the caller's: the file's state, its deck with new slides, and how many
        self.masters = collections.defaultdict(dict)  # their new names, by the deck they were copied to and their file
        self.named = set()  # the decks whose slides have names
        self.numbers = {}  # of their files, for the names
        self.picture = None, None  # the one read last, with the state of its file

    def deck(self, path):
        state = state_of(path)
        if state not in self.decks:
            while len(self.decks) >= MOST_DECKS:
                self.discard(next(iter(self.decks)))
            self.decks[state] = self.office.load(path)
        self.decks[state] = self.decks.pop(state)
        return self.decks[state]

    def pristine_deck(self, path):
        """LibreOffice would crash when it closes a restored deck that slides were copied from."""
        state = state_of(path)
        if state in self.restored:
            self.discard(state)
        deck = self.deck(path)
        if deck.RuntimeUID not in self.named:
            self.named.add(deck.RuntimeUID)
            name_pages(deck, self.numbers.setdefault(state, len(self.numbers)))
            mend_links(deck, path)
        return deck

    def discard(self, state):
        self.restored.discard(state)
        self.decks.pop(state).close(True)

    def take(self, path):
        """A deck to be changed, which no longer stands for its file."""
        deck = self.pristine_deck(path)
        del self.decks[state_of(path)]
        return deck

    def drop_change(self):
        deck, self.changed = self.changed, None
        if deck:
            deck.close(True)

    def wants_new_office(self, name, arguments):
        """Whether LibreOffice has become too large, and can end before this request without any loss."""
        memory = self.office.memory()
        if name == "keep" or self.growing or memory <= MOST_MEMORY:
            return False
        if memory > MOST_FOR_ONE_DECK:
            return True
        with contextlib.suppress(StopIteration, FileNotFoundError):
            return state_of(next(each for each in arguments if isinstance(each, str))) not in self.decks
        return False

    def answer(self, name, arguments):
        if name != "keep":
            self.drop_change()
        return getattr(self, name)(*arguments) or ()

    def write(self, deck, draft):
        """Links to files would be stored as seen from the draft, unless the base is no file."""
        deck.storeToURL(uno.systemPathToFileUrl(draft), values(FilterName=PPT, DocumentBaseURL="private:deck"))
        deck.UndoManager.clear()

    def start(self):
        pass

    def keep(self, path):
        """The draft of the last request has become this file."""
        deck, self.changed = self.changed, None
        if deck:
            self.decks[state_of(path)] = deck

    def size(self, path):
        return size_of(self.deck(path).DrawPages.getByIndex(0))

    def draw(self, path, slide, image, width):
        page = self.deck(path).DrawPages.getByIndex(slide - 1)
        size = values(PixelWidth=width, PixelHeight=round(width * page.Height / page.Width), Quality=90)
        export = self.office.service("com.sun.star.drawing.GraphicExportFilter")
        export.setSourceDocument(page)
        if not export.filter(values(URL=uno.systemPathToFileUrl(image), FilterName="JPG",
                                    FilterData=uno.Any("[]com.sun.star.beans.PropertyValue", size))):
            raise RuntimeError("LibreOffice cannot draw it")

    def extract(self, path, slide, target):
        """Writes a deck of one slide. The open deck is as before afterwards."""
        deck = self.deck(path)
        deck_pages = deck.DrawPages
        pages = items(deck_pages)  # Once: each page that is touched costs many messages to LibreOffice.
        history = deck.UndoManager
        self.restored.add(state_of(path))
        history.enterUndoContext("extract")
        for other in pages[:slide - 1] + pages[slide:]:
            deck_pages.remove(other)
        history.leaveUndoContext()
        try:
            deck.storeToURL(uno.systemPathToFileUrl(target), values(FilterName=PPT))
        finally:
            if len(pages) > 1:
                history.undo()
            history.clear()
            if deck_pages.Count != len(pages):
                self.discard(state_of(path))

    def create(self, width, height, draft):
        """With one empty slide, since LibreOffice has no deck without any."""
        deck = self.changed = self.office.open("private:factory/simpress")
        page = deck.DrawPages.getByIndex(0)
        page.Width, page.Height = round(width * UNITS_PER_INCH), round(height * UNITS_PER_INCH)
        self.write(deck, draft)

    def remove(self, path, first, last, draft):
        deck = self.changed = self.take(path)
        pages = deck.DrawPages
        unwanted = items(pages)[first - 1:last]
        if len(unwanted) == pages.Count:  # The last slide cannot be removed, so an empty one takes its place.
            pages.insertNewByIndex(last - 1)
        for page in unwanted:
            pages.remove(page)
        self.write(deck, draft)

    def grown(self, path, number):
        """How many new slides are in the open deck. None are once its file has changed."""
        state, deck, count = self.growing.get(number, (None, None, 0))
        if deck and state != state_of(path):
            del self.growing[number]
            deck.close(True)
            count = 0
        return (count,)

    @contextlib.contextmanager
    def new_slide(self, path, number, known, replaces):
        """The deck to add it to. When that fails midway, all new slides are given up."""
        state, deck, count = self.growing.pop(number, None) or (state_of(path), self.take(path), 0)
        try:
            if count != known:
                raise LookupError("Slides are missing")
            yield deck
            if replaces:
                deck.DrawPages.remove(deck.DrawPages.getByIndex(0))
            deck.UndoManager.clear()
        except Exception:
            deck.close(True)
            raise
        self.growing[number] = state, deck, count + 1

    def save(self, path, number, draft):
        """The deck with its new slides."""
        _, self.changed, _ = self.growing.pop(number)
        self.write(self.changed, draft)

    def copy(self, source_path, slide, *target):
        """Adds the slide of one deck to the end of the other."""
        source = self.pristine_deck(source_path)
        page = source.DrawPages.getByIndex(slide - 1)
        with self.new_slide(*target) as deck:
            is_resized = fit_pages(source, page, deck.DrawPages.getByIndex(0))
            try:
                masters = self.masters[deck.RuntimeUID, state_of(source_path)]
                copy_page(self.office.command, source, page, deck, masters)
            finally:
                if is_resized:
                    self.discard(state_of(source_path))

    def graphic(self, picture):
        state = state_of(picture)
        if self.picture[0] != state:
            provider = self.office.service("com.sun.star.graphic.GraphicProvider")
            self.picture = state, provider.queryGraphic(values(URL=self.office.url_of(picture)))
        if not self.picture[1]:
            raise ValueError("LibreOffice cannot read the picture")
        return self.picture[1]

    def measure(self, picture):
        graphic = self.graphic(picture)
        size = graphic.Size100thMM
        if size.Width and size.Height:
            return size.Width / UNITS_PER_INCH, size.Height / UNITS_PER_INCH
        return graphic.SizePixel.Width / PIXELS_PER_INCH, graphic.SizePixel.Height / PIXELS_PER_INCH

    def place(self, picture, left, top, width, height, *target):
        """Adds a slide with the picture to the end of the deck."""
        graphic = self.graphic(picture)
        with self.new_slide(*target) as deck:
            replaces = target[-1]
            count = deck.DrawPages.Count
            layout = deck.DrawPages.getByIndex(count - 1).Layout
            page = deck.DrawPages.insertNewByIndex(count - 1)
            page.Layout = TITLE_LAYOUT if replaces else max(layout, TEXT_LAYOUT)
            for shape in items(page):
                page.remove(shape)
            shape = deck.createInstance("com.sun.star.drawing.GraphicObjectShape")
            page.add(shape)
            shape.Graphic = graphic
            shape.setSize(Size(round(width * UNITS_PER_INCH), round(height * UNITS_PER_INCH)))
            shape.setPosition(Point(round(left * UNITS_PER_INCH), round(top * UNITS_PER_INCH)))


ESCAPES = {"\\": "\\\\", "\n": "\\n", "\t": "\\t"}


def encode(fields):
    line = "\t".join(re.sub(r"[\\\n\t]", lambda found: ESCAPES[found[0]], str(field)) for field in fields)
    return line.encode("utf-8", "surrogateescape") + b"\n"


def decode(line):
    def value(field):
        if field.startswith("/"):
            return re.sub(r"\\(.)", lambda found: {"n": "\n", "t": "\t"}.get(found[1], found[1]), field)
        return float(field) if "." in field else int(field)

    name, *arguments = line.decode("utf-8", "surrogateescape").rstrip("\n").split("\t")
    return name, [value(each) for each in arguments]


def main():
    office = Office(*sys.argv[1:])
    requests = queue.Queue()

    def listen():
        for line in sys.stdin.buffer:
            requests.put(line)
        # Whoever asked is gone, and LibreOffice may be busy for ever.
        if office.process:
            office.process.kill()
        os._exit(0)

    threading.Thread(target=listen, daemon=True).start()
    office.connect()
    slides = Slides(office)
    while office.process.poll() is None:
        name, arguments = decode(requests.get())
        if slides.wants_new_office(name, arguments):
            office.restart()
            slides = Slides(office)
        try:
            answer = ("ok", *office.run(lambda: slides.answer(name, arguments)))
        except Exception as error:
            answer = ("failed", getattr(error, "Message", "") or error)
        sys.stdout.buffer.write(encode(answer))
        sys.stdout.buffer.flush()


if __name__ == "__main__":
    main()
