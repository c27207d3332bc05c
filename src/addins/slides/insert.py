"""Puts the assets that are selected in Folionix into the open presentation."""
import collections
import os
import shutil
import subprocess

import uno
import unohelper
from com.sun.star.awt import Point, Size
from com.sun.star.beans import PropertyValue
from com.sun.star.task import XJobExecutor

from slide_pages import copy_page, fit_pages

PLUG_IN = "com.orvid.pictara.plx.PowerPointPLX.PowerPointPLX"
TITLE = "Pictara Add-In"
SLIDE = "PPPA"
POINT = 2540 / 72  # in hundredths of a millimetre, as LibreOffice counts
PIXEL = 2540 / 96
OFFSET = 20
LARGEST_SIDE = 200

TEXTS = {
    "de": ("Bitte öffnen Sie ein PowerPoint Dokument und versuchen es erneut!", "Folgender Fehler ist aufgetreten: "),
    "en": ("Please open a presentation and try again.", "An error has occurred: "),
}


class Aborted(Exception):
    pass


def constant(name):
    return uno.getConstantByName("com.sun.star.awt." + name)


def values(**named):
    return tuple(PropertyValue(name, 0, value, 0) for name, value in named.items())


def ask(command):
    program = shutil.which("folionix") or shutil.which("Folionix")
    if not program:
        raise RuntimeError("Folionix is not installed.")
    answer = subprocess.run([program, "--call", PLUG_IN, command], capture_output=True)
    if answer.returncode != 0:
        raise RuntimeError(answer.stderr.decode("utf-8", "replace").strip() or "Folionix is not running.")
    return answer.stdout.decode("utf-8", "surrogateescape")


def fitted(width, height):
    """In points; a large picture gets smaller."""
    larger = max(width, height)
    factor = LARGEST_SIDE / larger if larger > LARGEST_SIDE else 1
    return width * factor, height * factor


def read_size(information):
    """In points; None when it is not given."""
    text = information[4:].strip()
    if not text:
        return None
    width, height = text.split("#", 1)
    width, height = float(width), float(height)
    return fitted(width, height) if width > 0 and height > 0 else None


class Helper(unohelper.Base, XJobExecutor):
    def __init__(self, context):
        self.context = context

    def service(self, name):
        return self.context.ServiceManager.createInstanceWithContext(name, self.context)

    def trigger(self, _):
        self.deck = self.service("com.sun.star.frame.Desktop").getCurrentComponent()
        is_deck = self.deck and self.deck.supportsService("com.sun.star.presentation.PresentationDocument")
        if not is_deck:
            self.show("WARNINGBOX", "BUTTONS_OK", self.text(0))
            return
        self.offset = 0
        self.masters = collections.defaultdict(dict)  # their new names, by their file
        self.wait(True)
        try:
            count = self.attempt(lambda: int(ask("ctSR") or 0)) or 0
            for index in range(count):
                self.insert(index)
        except Aborted:
            pass
        finally:
            self.wait(False)

    def insert(self, index):
        information = self.attempt(lambda: ask("gAsI %d" % index)) or ""
        if len(information) <= 3:
            return
        is_slide = information.startswith(SLIDE)
        size = None if is_slide else self.attempt(lambda: read_size(information))
        file = self.attempt(lambda: ask("gAsF %d" % index)) or ""
        if not file:
            return
        is_temporary, path, slide = file[0] == "1", file[1:], 1
        if is_slide and "#" in path:
            number, path = path.split("#", 1)
            slide = self.attempt(lambda: int(number)) or 1
        try:
            self.attempt(lambda: self.insert_slide(path, slide) if is_slide else self.insert_picture(path, size))
        finally:
            if is_temporary and os.path.exists(path):
                os.remove(path)
                self.masters.pop(path, None)

    def insert_slide(self, path, number):
        source = self.service("com.sun.star.frame.Desktop").loadComponentFromURL(
            uno.systemPathToFileUrl(path), "_blank", 0,
            values(Hidden=True, AsTemplate=True, MacroExecutionMode=0, UpdateDocMode=0))
        if not source:
            raise RuntimeError(path)
        clipboard = self.service("com.sun.star.datatransfer.clipboard.SystemClipboard")
        before = clipboard.getContents()
        try:
            page = source.DrawPages.getByIndex(number - 1)
            fit_pages(source, page, self.deck.DrawPages.getByIndex(0))
            copy_page(self.command, source, page, self.deck, self.masters[path])
        finally:
            source.close(True)
            clipboard.setContents(before, None)
            self.command(self.deck, "NormalMultiPaneGUI")
        controller = self.deck.CurrentController
        controller.setCurrentPage(self.deck.DrawPages.getByIndex(self.deck.DrawPages.Count - 1))

    def slides_in_sorter(self):
        """The selected ones, which may be none; None in another view."""
        selection = self.deck.CurrentController.getSelection()
        return selection if isinstance(selection, tuple) else None

    def insert_picture(self, path, size):
        slides = self.slides_in_sorter()
        page = self.deck.CurrentController.CurrentPage if slides is None else next(iter(slides), None)
        if not page:
            return
        pictures = self.service("com.sun.star.graphic.GraphicProvider")
        graphic = pictures.queryGraphic(values(URL=uno.systemPathToFileUrl(path)))
        if not graphic:
            raise RuntimeError(path)
        own = graphic.Size100thMM
        if size:
            width, height = (round(side * POINT) for side in size)
        elif own.Width and own.Height:
            width, height = own.Width, own.Height
        else:
            width, height = round(graphic.SizePixel.Width * PIXEL), round(graphic.SizePixel.Height * PIXEL)
        shape = self.deck.createInstance("com.sun.star.drawing.GraphicObjectShape")
        page.add(shape)
        shape.Graphic = graphic
        shape.setSize(Size(width, height))
        shape.setPosition(Point(round(self.offset * POINT), round(self.offset * POINT)))
        self.offset += OFFSET
        if slides is None:  # The slide sorter would lose its selection, and so the place of the next picture.
            self.deck.CurrentController.select(shape)

    def command(self, deck, name):
        frame = deck.CurrentController.Frame
        self.service("com.sun.star.frame.DispatchHelper").executeDispatch(frame, ".uno:" + name, "", 0, ())
        self.service("com.sun.star.awt.Toolkit").processEventsToIdle()

    def attempt(self, step):
        """The result of the step; None when it fails and the user goes on without it."""
        while True:
            try:
                return step()
            except Exception as error:
                self.wait(False)
                reason = getattr(error, "Message", "") or str(error) or type(error).__name__
                number = getattr(error, "errno", None) or 0
                answer = self.show("ERRORBOX", "BUTTONS_ABORT_IGNORE_RETRY",
                                   "%s%s\r\rError #%d" % (self.text(1), reason, number), "DEFAULT_BUTTON_RETRY")
                if answer == constant("MessageBoxResults.CANCEL"):
                    raise Aborted()
                self.wait(True)
                if answer != constant("MessageBoxResults.RETRY"):
                    return None

    def text(self, number):
        provider = self.service("com.sun.star.configuration.ConfigurationProvider")
        settings = provider.createInstanceWithArguments(
            "com.sun.star.configuration.ConfigurationAccess", values(nodepath="/org.openoffice.Setup/L10N"))
        return TEXTS["de" if str(settings.ooLocale).startswith("de") else "en"][number]

    def window(self):
        frame = self.service("com.sun.star.frame.Desktop").getCurrentFrame()
        return frame.getContainerWindow() if frame else None

    def show(self, kind, buttons, text, default=None):
        chosen = constant("MessageBoxButtons." + buttons)
        if default:
            chosen += constant("MessageBoxButtons." + default)
        kind = uno.Enum("com.sun.star.awt.MessageBoxType", kind)
        return self.service("com.sun.star.awt.Toolkit").createMessageBox(self.window(), kind, chosen, TITLE, text).execute()

    def wait(self, begins):
        pointer = self.service("com.sun.star.awt.Pointer")
        pointer.setType(constant("SystemPointer." + ("WAIT" if begins else "ARROW")))
        if self.window():
            self.window().setPointer(pointer)


g_ImplementationHelper = unohelper.ImplementationHelper()
g_ImplementationHelper.addImplementation(Helper, "folionix.Helper", ("com.sun.star.task.Job",))
